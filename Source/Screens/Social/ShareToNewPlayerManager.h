// The state of the share quests, and the ids and queries of the cards that a player shares.
#pragma once

#include <string>
#include <string_view>

namespace ShareToNewPlayerManager {

bool isAllComplete();  // Every share quest has been rewarded. Also true before the login.

// `shType` names the place that the card is shared from, such as "BattleCard".
std::string GetShareParams(std::string_view activityType, std::string_view shType);
std::string GetShareParamsWithRoomCode(std::string_view roomCode, std::string_view shType);
std::string GetShareIdFromWaveGroup();

}  // namespace ShareToNewPlayerManager
