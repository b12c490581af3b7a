// Hooks through which lower libraries reach the battle, its tutorials and the lobby. Higher libraries set them. The
// defaults report no running battle and no pending tutorial.
#pragma once

#include <functional>

#include "Engine/MainLoop.h"
#include "Protocol/Battle.h"

struct BattleEntry {
    std::function<bool()> isRunning = [] { return false; };
    std::function<bool()> isTutorialRunning = [] { return false; };
    std::function<Task<>()> tryShutdown = []() -> Task<> { co_return; };  // Shuts down the running battle cleanly.
    std::function<bool()> isTutorialDue = [] { return false; };           // The first tutorial battle must be played.
    std::function<Task<>()> startTutorial = []() -> Task<> { co_return; };
    // The rewards that a completed tutorial displays in addition to the server's.
    std::function<std::vector<FixedReward>(ETutorial)> tutorialFakeRewards = [](ETutorial) {
        return std::vector<FixedReward>();
    };

    // Set by the application root. Preloads the lobby for a player who has not been there yet.
    std::function<Task<>()> preloadLobby = []() -> Task<> { co_return; };

    // Set through Controller::InGame: an invited new player went straight into the friend's battle.
    bool skipTutorialOnInvite = false;
};
