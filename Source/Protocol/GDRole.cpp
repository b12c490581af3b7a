/*
 * Answers what a player owns and may upgrade, buy or claim, by joining the entries of the record
 * with the static tables. The queries leave the record unchanged; a missing entry is answered with
 * a default that is not stored. Several of them rest on the named counters, where
 * SetStatisticsToday writes a value together with its time and CountSince reads it as 0 once its
 * period is over, so a stale value may stay in the map.
 */
#include "Protocol/GDRole.h"

#include "Data/Tables/Collection.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"

using ItemType::Gold;

// ---- units, relics, items -------------------------------------------------------------------------------------------

bool GDRole::IsMaxLevel(int unit) const {
    const auto* row = Table::PlayerUnit::Get(unit);
    return row && GetUnitLevel(unit) >= Table::UnitConfig::GetMaxLevel(row->Grade);
}

bool GDRole::CanUpgrade(int id) const {
    using Table::UnitConfig;
    const GDUnit* unit = GetUnit(id);
    const auto* row = Table::PlayerUnit::Get(id);
    // The ownership test has to stay ahead of the next statement, which reads through unit without
    // a null check.
    if (!row || !IsUnitOwned(id) || IsMaxLevel(id)) return false;
    return unit->quantity >= UnitConfig::GetNeedCount(row->Grade, unit->level) &&
           GetItemCount(Gold) >= UnitConfig::GetNeedGoldCost(row->Grade, unit->level);
}

bool GDRole::IsUnitUnlocked(int unit) const {
    const auto* row = Table::PlayerUnit::Get(unit);
    // Only a wave lock with both parameters can hold a unit back. With {2, 40} the player needs a
    // best wave of 40 in wave group 2.
    if (!row || row->UnlockType != EUnlockType::WaveClear || row->UnlockParams.size() < 2) return true;
    return GetOrNewWaveGroup(row->UnlockParams[0]).bestWave >= row->UnlockParams[1];
}
bool GDRole::IsUnitNew(int unit) const {
    const auto* row = Table::PlayerUnit::Get(unit);
    return row && row->IsMythical() && IsUnitOwned(unit) && GetUnit(unit)->quantity < 1;
}

bool GDRole::IsUnitSkinNew(int unit) const {
    return Table::PlayerUnit::Has(unit) &&
           std::ranges::any_of(Entry(units, unit).skins, [&](int skin) { return !config.IsSeenSkins(skin); });
}

int GDRole::GetUnitCurrentSkin(int unit) const {  // A transformed unit wears the twin of its base form's skin.
    // Unit 5101 looks at unit 5001: if that one wears skin 12, the answer is 1012. If it wears
    // none, the unit's own skin counts. The offsets are 64-bit so that the sums can't overflow
    // before Saturate clamps them.
    constexpr int64_t toFormerUnit = -100, toTwinSkin = 1000;
    int former = Entry(units, Saturate<int>(unit + toFormerUnit)).curSkin;
    return former > 0 ? Saturate<int>(former + toTwinSkin) : Entry(units, unit).curSkin;
}

static int TotalLevel(const auto& owned) {
    // Summed in 64 bits and clamped at the end, so a huge total stops at the int limit instead of
    // wrapping.
    int64_t total = 0;
    for (const auto& [id, item] : owned) total += item.level;
    return Saturate<int>(total);
}
int GDRole::GetTotalUnitLevel() const { return TotalLevel(units); }
int GDRole::GetTotalRelicLevel() const { return TotalLevel(relics); }

bool GDRole::RelicIsMaxLevel(int relic) const { return GetRelicLevel(relic) >= Table::RelicConfig::GetMaxLevel(); }

bool GDRole::RelicCanUpgrade(int id) const {
    const GDRelic* relic = GetRelic(id);
    if (!RelicIsOwned(id) || RelicIsMaxLevel(id)) return false;
    return relic->quantity >= Table::RelicConfig::GetNeedCount(relic->level) &&
           GetItemCount(Gold) >= Table::RelicConfig::GetNeedGoldCost(relic->level);
}

// ---- shop -----------------------------------------------------------------------------------------------------------

bool GDRole::HasVIP() const { return HasProduct(Table::ShopConfig::Get().VIPProductId); }
bool GDRole::HasVVIP() const { return HasProduct(Table::ShopConfig::Get().VVIPProductId); }

int GDRole::GetBuyLimit(int product) const {
    const auto* row = Table::ShopProduct::Get(product);
    if (!row) return 0;
    const GDShopTriggerItem* offer = row->HasTrigger() ? GetShopTriggerItem(product) : nullptr;
    // An active offer adds to the table's limit: 1 in the row and 2 in the offer allow 3
    // purchases.
    return Saturate<int>(int64_t{row->BuyLimit} + (offer ? offer->buyLimit : 0));
}

static bool IsOpen(const Table::ShopProduct& product) {
    if (product.ShopId != static_cast<int>(Table::ShopTriggerType::SkinType)) return true;
    // A skin product without a trigger or a schedule counts as closed.
    const auto* schedule = product.Trigger ? Table::Schedule::Get(product.Trigger->ScheduleId) : nullptr;
    return schedule && schedule->EndDate > ResetCalculator::Now();
}

bool GDRole::CanBuyProduct(int product) const {
    const auto* row = Table::ShopProduct::Get(product);
    // A table limit below 1 means unlimited, and then neither the schedule nor the purchase count
    // is looked at.
    return row && (row->BuyLimit < 1 || (IsOpen(*row) && GetBuyCount(product) < GetBuyLimit(product)));
}

GDShopProductItem GDRole::GetOrNewShopProduct(int product) const {
    const auto* known = shopProducts.Get(product);
    // A copy either way: changes reach the record only through AddOrSetShopProduct.
    return known ? *known : GDShopProductItem{.configId = product};
}

float GDRole::GetEfficient(int product) const {
    const GDDailyShopItem* today = GetDailyProduct(product);
    return today ? today->efficient : 0;
}

int GDRole::GetPrice(int product) const {
    const auto* row = Table::ShopProduct::Get(product);
    float price = row ? static_cast<float>(row->CostPrice) : 0;
    // The discount is in per cent: 200 with 30 off gives 200 * (-0.3 + 1) = 140. A product that
    // isn't in today's shop has a discount of 0 and keeps its full price.
    return RoundToInt(static_cast<double>(price * (GetEfficient(product) * -0.01f + 1)));
}

FixedReward GDRole::GetDailyFixedReward(int product) const {
    const GDDailyShopItem* today = GetDailyProduct(product);
    return today ? FixedReward{today->itemType, today->itemId, today->count} : FixedReward();
}

int GDRole::GetProductSeed(int product) const {
    const auto* row = Table::ShopProduct::Get(product);
    return row ? row->SlotIndex : 0;
}

void GDRole::ResetDailyShop() {
    for (const GDDailyShopItem& today : dailyShop) {
        // Products without a purchase record are skipped; looking them up with Get adds no empty
        // entries.
        if (auto* product = shopProducts.Get(today.id)) product->OnReset();
    }
}

// ---- wave road, avatar, daily luck ----------------------------------------------------------------------------------

const std::vector<GDWaveRoadItem>& GDRole::GetWaveRoad(int waveGroup) const {
    // Every group except 2 shares the normal list.
    return waveGroup == 2 ? waveRoadHardRewarded : waveRoadRewarded;
}
const GDWaveRoadItem* GDRole::GetWaveRoadItem(int waveGroup, int row) const {
    return Find(GetWaveRoad(waveGroup), &GDWaveRoadItem::configId, row);
}
bool GDRole::IsWaveRoadRewarded(int waveGroup, int row) const {
    const GDWaveRoadItem* item = GetWaveRoadItem(waveGroup, row);
    return item && item->isRewarded;
}
bool GDRole::IsWaveRoadAllRewarded(int waveGroup) const {
    // True for a group whose road has no rows.
    return std::ranges::all_of(Table::WaveRoad::All(waveGroup),
                               [&](const auto* row) { return IsWaveRoadRewarded(waveGroup, row->Id); });
}

GDWaveGroupItem GDRole::GetOrNewWaveGroup(int waveGroup) const {
    const auto* known = Find(waveGroupList, &GDWaveGroupItem::waveGroup, waveGroup);
    return known ? *known : GDWaveGroupItem{.waveGroup = waveGroup};
}

GDWaveGroupItem GDRole::LastWaveGroup() const {
    if (waveGroupList.empty()) return {.waveGroup = 1};
    return std::ranges::max(waveGroupList, {}, &GDWaveGroupItem::waveGroup);
}

std::vector<GDProfileItem> GDRole::GetProfileItems(EQuest unlockType, int unlockValue) const {
    std::vector<GDProfileItem> found;
    std::ranges::copy_if(profileList, std::back_inserter(found), [&](const GDProfileItem& item) {
        return item.achieveType == unlockType && item.achieveValue == unlockValue;
    });
    return found;
}

bool GDRole::IsProfileNew(int profile) const {
    const auto* row = Table::Profile::Get(profile);
    const GDProfileItem* item = GetProfileItem(profile);
    // A NeedCount of 0 marks a default avatar, which is never shown as new.
    return row && row->NeedCount != 0 && item && item->isRewarded;
}

bool GDRole::IsFrameNew(int frame) const {
    const GDFrameItem* item = GetFrameItem(frame);
    return frame != 0 && Table::ProfileFrame::Has(frame) && item && item->isRewarded;
}

std::string GDRole::GetAvatarUrl(bool isCurrentUse) const {
    // The "sync_avatar" switch matters only when asking for the avatar in use; otherwise the
    // address is returned even while the switch is off.
    return isCurrentUse && GetStatistics("sync_avatar") == 0 ? "" : userInfo.img;
}

bool GDRole::IsWavePassBoostable() const {
    return wavePass.wavePassLevel < Table::WavePass::GetMaxLevel() &&  // More points would count for nothing.
           GetStatisticsByToday("wave_pass_ads") < Table::WavePassConfig::Get().WavePassAdsCount;
}

// ---- social tasks and counters --------------------------------------------------------------------------------------

bool GDRole::SocialQuestCanReward(int id) const {
    const GDSocialQuest* quest = GetSocialQuest(id);
    const auto* row = Table::SocialQuest::Get(id);
    // A row that needs no points can't be claimed, or it would be claimable from the start.
    return quest && row && row->NeedPoint > 0 && quest->count >= row->NeedPoint && !quest->isRewarded;
}

int64_t GDRole::GetShareQuestValue(int quest) const { return GetStatistics(fmt::format("share_quest_{}", quest)); }

bool GDRole::ShareQuestCanReward(int quest) const {
    const auto* row = Table::ShareQuest::Get(quest);
    // The counter doubles as the claim mark, so any value but 0 blocks a second claim. A quest
    // without a row asks for 100 invitations.
    return GetShareQuestValue(quest) == 0 && inviteCount >= (row ? row->NeedCount : 100);
}

static int64_t CountSince(const GDRole& role, const std::string& key, ResetPeriod period) {
    const int64_t* stamp = role.statisticsTime.Get(key);
    // A counter that was never stamped doesn't expire. The stamp is converted to China time before
    // the period is tested.
    return stamp && period.IsOver(DateTime::FromUnixSeconds(*stamp).ToChina()) ? 0 : role.GetStatistics(key);
}
int64_t GDRole::GetStatisticsByToday(const std::string& key) const {
    return CountSince(*this, key, ResetPeriod::Daily());
}
int64_t GDRole::GetStatisticsByWeek(const std::string& key) const {
    return CountSince(*this, key, ResetPeriod::Weekly(1));
}

void GDRole::SetStatisticsToday(const std::string& key, int64_t value) {
    // Value and stamp must change together: with an old stamp the new value would still read as 0.
    statistics[key] = value;
    statisticsTime[key] = ResetCalculator::Now().UnixSeconds();
}
void GDRole::IncStatisticsToday(const std::string& key, int64_t by) {
    // Reads through the daily filter before the stamp is renewed. If yesterday left 3, adding 1
    // today stores 1; adding to the raw value would bring the old 3 back as 4.
    SetStatisticsToday(key, GetStatisticsByToday(key) + by);
}
void GDRole::IncStatisticsWeek(const std::string& key, int64_t by) {
    // The same with the weekly filter. A key must stay with one period, since the stamp doesn't
    // tell which one it was written for.
    SetStatisticsWeek(key, GetStatisticsByWeek(key) + by);
}

// The header declares this instantiation extern, so this is the one place that generates it;
// without it, users of TypeOf<GDRole>() would fail to link.
template const TypeInfo& TypeOf<GDRole>();
