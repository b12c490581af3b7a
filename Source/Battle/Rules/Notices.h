// What a battle tells its players: short messages, and banners that wait for one another.
//     InGameMessage::Show("ingame_message_boss_dead", Color::Rgb(0xFFE15A));
//     InGameAnimation::Show([] { return Screens().WaveStarted(3, false); });
#pragma once

#include <functional>

#include "Engine/Format.h"
#include "Engine/Geometry.h"
#include "Engine/Task.h"
#include "Framework/LocalizationManager.h"

class NetPlayer;
namespace Table { struct PlayerUnit; }

class InGameMessage {
  public:
    static void Show(std::string_view textKey, Color color = {1, 1, 1, 1});  // to the player before the screen
    static void ShowOther(std::string_view textKey);  // about the other player, with his name before it; only here
    // To everybody, with the player's name before it. {0}: the chance, {1}: the unit in the colour of its grade.
    static void ShowPlayerMessage(NetPlayer& player, std::string text, float chance, const Table::PlayerUnit& unit);
};

class InGameAnimation {  // one banner at a time; the most important one that waits comes next, then the oldest
  public:
    static void Show(std::function<Task<>()> banner, int priority = 0);
    static void Release();
};
