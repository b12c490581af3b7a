/*
 * Sends purchases, upgrades, marks and skins of units to the server, and decides locally whether
 * an upgrade is affordable. Requests that spend something block input until they are answered,
 * while the favourite mark and the skin choice are sent without blocking. Resetting a myth unit
 * joins both halves, as its refund is worked out here from the config tables.
 */
#include "OutGame/Controller/Unit.h"

#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Requests.h"
#include "OutGame/OutGameClient.h"

using Table::UnitConfig;

namespace Controller {

Task<bool> Unit::BuyUnit(int tableDataId) { return BlockUntilAnswered(Succeeds(Unit_Buy{tableDataId})); }
Task<bool> Unit::UpgradeUnit(int tableDataId) { return BlockUntilAnswered(Succeeds(Unit_Upgrade{tableDataId})); }
Task<bool> Unit::SetFavoriteUnit(int tableDataId) { return Succeeds(Unit_SetFavorite{tableDataId}); }
Task<bool> Unit::BuySkin(int skinId) { return BlockUntilAnswered(Succeeds(Unit_BuySkin{skinId})); }
Task<bool> Unit::SetUnitSkin(int unitId, int skinId) { return Succeeds(Unit_SetSkin{unitId, skinId}); }

bool Unit::CanUpgrade(int tableDataId) {
    const GDRole& role = OutGameClient::Role();
    const auto* row = Table::PlayerUnit::Get(tableDataId);
    if (!row || role.IsMaxLevel(tableDataId)) return false;
    // Units without a mythical form follow the role's own rule; the others are paid for with myth
    // points.
    if (!row->HasMythical()) return role.CanUpgrade(tableDataId);
    int level = role.GetUnitLevel(tableDataId);
    // Level 0 stops here, before a cost is looked up for it.
    return level > 0 && OutGameClient::MythicalPoint() >= UnitConfig::GetNeedCount(row->Grade, level) &&
           OutGameClient::Gold() >= UnitConfig::GetNeedGoldCost(row->Grade, level);
}

Task<bool> Unit::ResetMythUnit(int tableDataId) {
    // Taken before the request, because at level 1 the sum would be empty.
    auto refund = GetMythResetRefund(OutGameClient::Role().GetUnitLevel(tableDataId));
    if (!co_await CallContract(IUnitRpc::ResetMythUnit({tableDataId}))) co_return false;
    Toast::Show(LocalizationManager::GetText("toast_myth_reset_success"));
    RewardController::ShowRewardSingle(std::move(refund)).Detach();
    co_return true;
}

std::vector<FixedReward> Unit::GetMythResetRefund(int level) {
    FixedReward gold{ItemType::Gold}, points{ItemType::MythPoint};
    // Adds the cost of each step already climbed: level 4 returns the costs from 1, 2 and 3.
    for (int from = 1; from < level; ++from) {
        gold.Count += UnitConfig::GetNeedGoldCost(EUnitGradeType::Mythical, from);
        points.Count += UnitConfig::GetNeedCount(EUnitGradeType::Mythical, from);
    }
    return {gold, points};
}

}  // namespace Controller
