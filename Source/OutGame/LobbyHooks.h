// Hooks through which server actions and red-dot rules reach the lobby's screens, which are a higher layer and set
// them. The defaults do nothing and report nothing.
//     Service<LobbyHooks>().refreshProfile = {this, &LobbyPage::RefreshProfile};
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "Engine/Action.h"
#include "Engine/MainLoop.h"
#include "Engine/Task.h"

struct LobbyHooks {
    // ---- set by the lobby page
    Action<> refreshProfile;  // The player has chosen a name.
    // Rebuilds the wave road for the current wave group and redraws the battle tab. It runs behind the curtain.
    std::function<Task<>()> refreshWaveRoad = []() -> Task<> { co_return; };
    Action<> moveLobbyPlayer;  // Starts the avatar's walk once the curtain is open again.

    // ---- set by the tutorials
    std::function<bool()> isTutorialDue = [] { return false; };  // A lobby tutorial can start.
    Action<> tryStartTutorial;

    // ---- set by the chat
    Action<> startChat, clearChat;  // The lobby page is shown, or hidden.
    std::function<bool()> isChatReady = [] { return false; };
    std::function<std::vector<int64_t>()> chatPartners = [] { return std::vector<int64_t>(); };
    // The id of the newest private message with that partner, or 0.
    std::function<int64_t(int64_t roleId)> lastPrivateMessage = [](int64_t) { return int64_t{0}; };

    // ---- set by the application root
    using Change = std::function<Task<>()>;
    std::function<Task<>(Change)> playModeCurtain = [](Change change) { return Start(std::move(change)); };
};
