/*
 * Decides from the player's role data whether a red dot applies. The two rules for new things go
 * through Shown(), and a null role makes them answer false; the upgrade and unlock rules read the
 * role directly. Nothing is cached here, so each call reflects the role at that moment.
 */
#include "OutGame/Reddot.h"

#include "Data/Tables/Units.h"
#include "Framework/DataHelper.h"
#include "Framework/EventManager.h"
#include "Framework/Signals.h"
#include "OutGame/OutGameClient.h"

static const GDRole* Shown() {  // Null during a tutorial, which shows no badges.
    return OutGameClient::IsLoggedIn() && !Service<DataHelper>().IsTutorial ? &OutGameClient::Role() : nullptr;
}

void Reddot::Refresh() { EventManager::emit(GlobalSignal::Event_Refresh_Lobby_Tab_Reddot); }

bool Reddot::CanNewUnit(int unit) {
    const GDRole* role = Shown();
    return role && role->IsUnitNew(unit) && !role->config.IsSeenUnit(unit);
}

bool Reddot::CanNewUnitSkin(int unit) {
    const GDRole* role = Shown();
    return role && role->IsUnitSkinNew(unit);
}

bool Reddot::CanUpgradeUnit(int unit) {
    const GDRole& role = OutGameClient::Role();
    const auto* row = Table::PlayerUnit::Get(unit);
    if (!row || role.IsMaxLevel(unit)) return false;
    if (!row->HasMythical()) return role.CanUpgrade(unit);
    int level = role.GetUnitLevel(unit);
    // A myth unit at level 0 never qualifies. Above that, both costs for its grade and current
    // level must be covered, and holding exactly the needed amount is enough.
    return level > 0 && role.GetItemCount(104) >= Table::UnitConfig::GetNeedCount(row->Grade, level) &&
           role.GetItemCount(101) >= Table::UnitConfig::GetNeedGoldCost(row->Grade, level);
}

bool Reddot::IsWaveCleanOk(const Table::PlayerUnit& unit) { return OutGameClient::Role().IsUnitUnlocked(unit.Id); }
