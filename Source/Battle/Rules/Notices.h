// What a battle tells its players: short messages, and banners that wait for one another.
//     InGameMessage::Show("ingame_message_sell_failed", InGameMessage::Bad);
//     InGameMessage::Show("ingame_message_sell", InGameMessage::Gain(4));          its text has a place for "+4"
//     InGameAnimation::Show([] { return Screens().DungeonRewarded(EPointType::Point, 20, 0); },
//     PopupPriority::NoticePoint);
#pragma once

#include "Battle/World.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Ui/PopupScheduler.h"

class InGameMessage {
  public:
    static constexpr Color Good{0, 1, 1, 1}, Bad{1, 0, 0, 1};
    static std::string Gain(int count);

    // To the player before the screen. Values are markup.
    static void Show(std::string_view textKey, Color color = {1, 1, 1, 1});
    static void Show(std::string_view textKey, const std::string& value) {
        Screens().Message(LocalizationManager::GetText(textKey, value));
    }

    // With the player's name before it. The message is markup
    static void ShowPlayerMessage(const NetPlayer& player, const std::string& message, bool toAll);
    static void ShowOther(std::string_view textKey);  // about the other player; only here
};

// the most important banner that waits comes next
class InGameAnimation final : public PopupScheduler<InGameAnimation> {
  public:
    static void Show(std::function<Task<>()> banner, PopupPriority priority);
    static void ShowClear(std::string title, EPointType type, int count);
    static void ShowQuickKill(std::string title, EPointType type, int count);
};
