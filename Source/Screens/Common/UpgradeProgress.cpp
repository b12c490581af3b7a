/*
 * Gathers the level, the stock and the price of one unit or relic from the player's role and the
 * config tables, and turns them into a gauge or a price button. Both factories treat something
 * unowned as level 1 and not ready. The result holds plain copies, so a screen has to build a new
 * one once the role has changed.
 */
#include "Screens/Common/UpgradeProgress.h"

#include "Data/Tables/Collection.h"
#include "Data/Tables/Units.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/GaugeView.h"
#include "OutGame/Controller/Unit.h"
#include "OutGame/OutGameClient.h"

UpgradeProgress UpgradeProgress::OfUnit(const Table::PlayerUnit& unit) {
    const GDRole& role = OutGameClient::Role();
    bool owned = role.IsUnitOwned(unit.Id);
    int level = owned ? role.GetUnitLevel(unit.Id) : 1, gold = Table::UnitConfig::GetNeedGoldCost(unit.Grade, level);
    // Without ownership there is no record to read, so the test on owned has to come before the
    // dereference.
    int copies = owned ? role.GetUnit(unit.Id)->quantity : 0;
    // A mythical unit draws on one balance that isn't tied to its id, so have can be above 0 even
    // when the unit isn't owned.
    return {.level = level,
            .have = unit.HasMythical() ? OutGameClient::MythicalPoint() : copies,
            .need = Table::UnitConfig::GetNeedCount(unit.Grade, level),
            .gold = gold,
            .owned = owned,
            .max = role.IsMaxLevel(unit.Id),
            .lacksGold = OutGameClient::Gold() < gold,
            .ready = owned && Controller::Unit::CanUpgrade(unit.Id)};
}

UpgradeProgress UpgradeProgress::OfRelic(int id) {
    const GDRole& role = OutGameClient::Role();
    bool owned = role.RelicIsOwned(id);
    int level = owned ? role.GetRelicLevel(id) : 1, gold = Table::RelicConfig::GetNeedGoldCost(level);
    return {.level = level,
            .have = owned ? role.GetRelic(id)->quantity : 0,
            .need = Table::RelicConfig::GetNeedCount(level),
            .gold = gold,
            .owned = owned,
            .max = role.RelicIsMaxLevel(id),
            .lacksGold = role.GetItemCount(ItemType::Gold) < gold,
            .ready = owned && role.RelicCanUpgrade(id)};
}

void UpgradeProgress::Draw(GaugeView& gauge) const { max ? gauge.SetMax() : gauge.Set(have, need); }

// The lock and the price mark are separate: a player with enough gold but 3 of 10 copies gets a
// locked button whose price isn't marked.
ButtonParam UpgradeProgress::PriceButton(Action<> onClick) const {
    return {
        .IsLock = !ready, .IsNotEnough = lacksGold, .CountText = Format("{0}", gold), .OnClick = std::move(onClick)};
}
