// What start-up, login and error dialogs ask of battles, which are a higher room's affair: it fills this in. Without
// battles there is none to go back to, and no tutorial that must come first.
#pragma once

#include <functional>

#include "Engine/MainLoop.h"
#include "Protocol/Battle.h"

struct BattleEntry {
    std::function<bool()> isRunning = [] { return false; };
    std::function<bool()> isTutorialRunning = [] { return false; };
    std::function<Task<>()> tryShutdown = []() -> Task<> { co_return; };  // ends the running battle in order
    std::function<Task<bool>(GDSessionConfig)> rejoin = [](GDSessionConfig) -> Task<bool> { co_return false; };
    std::function<Task<bool>(std::string room, int waveGroup)> joinRoom = [](std::string, int) -> Task<bool> {
        co_return false;
    };
    std::function<bool()> isTutorialDue = [] { return false; };  // a first battle that teaches the game
    std::function<Task<>()> startTutorial = []() -> Task<> { co_return; };
    // What the running tutorial shows as its rewards, beside those that the server gives.
    std::function<std::vector<FixedReward>()> tutorialFakeRewards = [] { return std::vector<FixedReward>(); };

    // The other way round, from the application's root: loads the lobby for a player who hasn't seen it yet.
    std::function<Task<>()> preloadLobby = []() -> Task<> { co_return; };
};
