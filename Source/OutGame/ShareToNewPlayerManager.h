// Shares cards through the publisher, builds their ids and queries, and reports the state of the share quests.
#pragma once

#include <string>
#include <string_view>

#include "Engine/Task.h"

namespace ShareToNewPlayerManager {

bool isAllComplete();  // Every share quest has been rewarded. Also true before the login.
bool hasAnyReward();   // Some share quest can be claimed.

// `shType` names the place that the card is shared from, such as "BattleCard".
std::string GetShareParams(std::string_view activityType, std::string_view shType);
std::string GetShareParamsWithRoomCode(std::string_view roomCode, std::string_view shType);
std::string GetShareIdFromWaveGroup();

// These complete when the publisher has answered, and throw if it refuses or a newer share replaces this one.
Task<> TryShareToWx(std::string id, std::string shType, std::string activityType);
Task<> TryShareToWx_DailyTask();  // Also reports the share to the server, which counts it for the daily quest.
Task<> TryShareToWx_NewerGift();  // Invites a new player.

// Waits for a share and returns whether it succeeded. The player may close the publisher's screen. A click handler must
// not wait for this, because the publisher may never answer; another tap shares anew.
Task<bool> Completes(Task<> share);

}  // namespace ShareToNewPlayerManager
