// The GDRole methods with which the game server changes a player's record.
#include "Data/RewardRoll.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Data/Well512.h"
#include "Protocol/GDRole.h"

// Stamps come from the clock of ResetCalculator, so that they can be compared with its reset
// times.
static int64_t NowSeconds() { return ResetCalculator::Now().UnixSeconds(); }

// ---- inventory ------------------------------------------------------------------------------------------------------

void GDRole::AddItem(int id, int64_t count) {
    // emplace leaves an item that is already there untouched, so the arguments matter only for a
    // new one.
    GDItem& item = items.emplace(id, id, 0, NowSeconds()).first->second;
    // Has to run first, because the check and the addition below must start from the refilled
    // quantity.
    item.Refill();
    const auto* charge = Table::ChargeItem::Get(id);
    // Looks at the quantity before the addition. At the cap the clock restarts now, so the time
    // spent full does not count towards the next charge when a negative count takes some away.
    if (charge && item.quantity >= charge->MaxCount) item.lastResetTime = NowSeconds();
    item.quantity += count;
}

template <class Owned>
static void AddCopies(OrderedMap<int, Owned>& all, int id, int count) {
    Owned& owned = all[id];
    owned.id = id;
    // The first copy becomes the thing itself at level 1 and only the rest are stored: 5 copies of
    // a new unit give level 1 and a quantity of 4.
    if (owned.level < 1) owned.level = 1, --count;
    owned.quantity += count;
}
void GDRole::AddUnit(int unit, int count) { AddCopies(units, unit, count); }
void GDRole::AddRelic(int relic, int count) { AddCopies(relics, relic, count); }

// Returns true for adding as well as for removing, and false only if the list is full. Removal is
// tried first, so it also works at the limit.
bool GDRole::ToggleFavoriteUnit(int unit) {
    if (favoriteUnitIds.erase(unit)) return true;
    if (std::ssize(favoriteUnitIds) >= Table::UnitConfig::Get().MaxFavoriteUnitCount) return false;
    favoriteUnitIds[unit] = 1;
    return true;
}

// ---- counters and history -------------------------------------------------------------------------------------------

static void Count(GDRole& role, EQuest quest, auto change) {
    if (Table::DailyQuest::Has(quest)) change(FindOrAdd(role.dailyQuest.questList, quest).count);
    if (Table::AchievementQuest::Has(quest)) change(FindOrAdd(role.achievementQuest.questList, quest).count);
}
void GDRole::AddQuestCount(EQuest quest, int by) {
    // The sum is formed in 64 bits so that it cannot overflow, then kept between 0 and the largest
    // int: a count of 3 changed by -5 becomes 0.
    Count(*this, quest, [by](int& count) { count = Saturate<int>(std::max<int64_t>(0, int64_t{count} + by)); });
}
void GDRole::SetQuestCount(EQuest quest, int to) {
    Count(*this, quest, [to](int& count) { count = to; });
}

void GDRole::AddUnlockCount(int profile, int count) {
    const GDProfileItem* item = GetProfileItem(profile);
    SetUnlockCount(profile, count + (item ? item->count : 0));
}
void GDRole::SetUnlockCount(int profile, int count) {
    const auto* row = Table::Profile::Get(profile);
    if (!row) return;
    GDProfileItem& item = FindOrAdd(profileList, profile);
    // A rewarded entry is frozen, so a later, lower count cannot take the reward back.
    if (item.isRewarded) return;
    item.achieveType = row->AchieveType;
    item.achieveValue = row->AchieveValue;
    // The stored count is capped, but the reward is decided by the full one: with a NeedCount of
    // 10, a count of 12 stores 10 and sets isRewarded, while 7 stores 7 and does not.
    item.count = std::min(count, row->NeedCount);
    item.isRewarded = count >= row->NeedCount;
}

void GDRole::AddBattleHistory(GDBattleHistory battle) {
    battleHistory.push_back(std::move(battle));
    // Drops the oldest battle. One removal per added battle is enough to hold the limit, but not
    // to shrink a list that is already longer.
    if (std::ssize(battleHistory) > Table::UserConfig::Get().GameRecordCount)
        battleHistory.erase(battleHistory.begin());
}

// ---- timed resets ---------------------------------------------------------------------------------------------------

template <class Quest>
static void RenewQuest(Quest& quest, ResetPeriod period) {
    // Each quest carries its own reset time, so quests in one list can renew at different moments.
    if (!period.IsOver(ResetCalculator::LastReset(quest))) return;
    quest.count = 0;
    quest.isRewarded = false;
    quest.lastResetTime = NowSeconds();
}

static void BeginDay(GDRole& role) {
    role.isDailyLuckRewarded = false;
    role.dailyLuckId = -1;
    role.dailyShopCostResetCount = role.dailyShopAdsResetCount = 0;
    role.chatInfo.roleList.clear();
    for (auto& [id, product] : role.shopProducts) {
        // A product in the record may have no table row, hence the null check.
        const auto* row = product.TableData();
        if (row && row->Shop && row->Shop->IsResettable) product.OnReset();
    }
    role.DrawDailyShop(Well512::MakeSeed());
}

// Brings whatever depends on time up to date. Each part compares its own reset time, so a repeated
// call within the same period does not start the day or draw the weekly myth again.
void GDRole::Renew() {
    if (ResetCalculator::Reset(*this)) BeginDay(*this);
    ResetCalculator::Reset(dailyQuest);
    ResetCalculator::Reset(wavePass);
    if (int last = weekShop.weekMythId; ResetCalculator::Reset(weekShop)) {
        weekShop.weekMythId = last;  // The reset has cleared it, but the draw must leave it out.
        DrawWeeklyMyth(Well512::MakeSeed());
    }
    ResetInviteReward();
    for (auto& [id, product] : shopProducts) ResetCalculator::Reset(product);
    for (auto& [id, item] : items) item.Refill();
    for (auto& [id, quest] : socialQuest) {
        const auto* row = Table::SocialQuest::Get(id);
        if (row && row->ResetType == ESocialQuestType::DailyReset) RenewQuest(quest, ResetPeriod::Daily());
    }
    for (auto& [id, quest] : liveQuest) {
        const auto* row = Table::GameLiveQuest::Get(id);
        if (row && row->resetType == Table::ResetType::DailyReset) RenewQuest(quest, ResetPeriod::Daily());
        if (row && row->resetType == Table::ResetType::WeeklyReset) RenewQuest(quest, ResetPeriod::Weekly(1));
    }
}

// Fills the daily shop by weighted draws without repeats, and stops early when the products run
// out. The random steps take their seeds from the one passed in.
void GDRole::DrawDailyShop(int32_t seed) {
    ResetDailyShop();
    dailyShop.clear();
    const auto& config = Table::ShopConfig::Get();
    std::vector<const Table::ShopProduct*> products;
    std::vector<float> weights;
    for (const auto* product : Table::Shop::GetProducts(2)) {
        if (product->Weight > 0) products.push_back(product), weights.push_back(product->Weight);
    }
    auto seedOf = [seed](int place) {
        // Added as unsigned numbers, because a seed near the largest int would overflow, which is
        // undefined for signed ones. Here it wraps around.
        return static_cast<int32_t>(static_cast<uint32_t>(seed) + static_cast<uint32_t>(place));
    };
    for (int i = 0; i < config.DailyShopMaxCount && !products.empty(); ++i) {
        int drawn = RandomExtensions::RandomRatio(weights, seedOf(i));
        int percent =
            Entry(config.DailyEfficients, RandomExtensions::RandomRatio(config.DailyEfficientWeights, seedOf(i)));
        const auto* product = products[static_cast<size_t>(drawn)];
        // Seeded by the product's slot and not by the place in the draw, so the order of drawing
        // does not affect the reward.
        auto given = Rewards::GetReward(product->Rewards, seedOf(product->SlotIndex), {.Level = lv});
        FixedReward reward = Entry(given, 0);
        dailyShop.push_back({product->Id, static_cast<float>(percent), reward.ItemType, reward.ItemId, reward.Count});
        // Both lists must lose the same index, or the remaining weights would belong to the wrong
        // products.
        products.erase(products.begin() + drawn);
        weights.erase(weights.begin() + drawn);
    }
}

// Chooses among the myths on sale that the player does not own, each listed once, so that several
// products with the same myth do not raise its chance.
void GDRole::DrawWeeklyMyth(int32_t seed) {
    std::vector<int> myths;
    for (const auto* product : Table::Shop::GetProducts(300)) {
        int myth = product->Reward_1.GetFixedReward().ItemId;
        if (!Has(myths, myth) && !IsUnitOwned(myth)) myths.push_back(myth);
    }
    // A single candidate stays even if it was last week's: with last week's 5, the list {5, 9}
    // leaves 9, but {5} gives 5 again. Only an empty list yields -1.
    if (myths.size() > 1) std::erase(myths, weekShop.weekMythId);  // Another one than last week.
    weekShop.weekMythId = myths.empty() ? -1 : RandomExtensions::Random(myths, seed);
}
