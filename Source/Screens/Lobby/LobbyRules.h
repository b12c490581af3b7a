// The lobby page's decisions, as functions of the player's record and the game's clock: stamina recharge, the offers
// that open by themselves, and who may change the difficulty.
#pragma once

#include <string>
#include <string_view>

struct GDRole;
namespace Table {
struct PlayerUnit;
}

namespace LobbyRules {

// Credits the recharge intervals that have passed. Only the client's copy changes; the server computes the same.
void RechargeStamina(GDRole& role);

// True if the player's subscription is about to end or has ended, and the offer has not been shown today.
// `lastShown` is the saved preference: Unix seconds as text, or empty.
bool IsRenewalDue(const GDRole& role, int productId, std::string_view lastShown);

const Table::PlayerUnit* NewHeroToShow(const GDRole& role);  // Null if no showcase is due.
std::string NewHeroKey(const Table::PlayerUnit& unit);       // The custom data that marks its showcase as shown.

enum class ModeSwitch { Locked, RewardsUnclaimed, Open };
ModeSwitch CheckModeSwitch(const GDRole& role);
bool HasChangedDifficult(const GDRole& role);

}  // namespace LobbyRules
