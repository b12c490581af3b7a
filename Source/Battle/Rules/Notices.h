// In-battle notifications: short messages, and banners that are shown one at a time.
//     InGameMessage::Show("ingame_message_gambling_failed", InGameMessage::Bad);
//     InGameMessage::Show("ingame_message_sell", InGameMessage::Gain(4));     fills the text's placeholder with "+4"
//     InGameAnimation::Show([] { return Screens().DungeonRewarded(EPointType::Point, 20, 0); },
//                           PopupPriority::NoticePoint);
#pragma once

#include "Battle/World.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Ui/PopupScheduler.h"

class InGameMessage {
  public:
    static constexpr Color Good{0, 1, 1, 1}, Bad{1, 0.56f, 0.48f, 1};
    static std::string Gain(int count);

    // Shows a message to the local player. Values are markup.
    static void Show(std::string_view textKey, Color color = {1, 1, 1, 1});
    static void Show(std::string_view textKey, const std::string& value) {
        Screens().Message(LocalizationManager::GetText(textKey, value));
    }

    // Prefixes the player's name. The message is markup.
    static void ShowPlayerMessage(const NetPlayer& player, const std::string& message, bool toAll);
    static void ShowOther(std::string_view textKey);  // A local message about the other player.
};

// The banner queue; the pending banner with the highest priority is shown next.
class InGameAnimation final : public PopupScheduler<InGameAnimation> {
  public:
    static void Show(std::function<Task<>()> banner, PopupPriority priority);
    static void ShowClear(std::string title, EPointType type, int count);
    static void ShowQuickKill(std::string title, EPointType type, int count);
};
