// Content rules against dead rows: every quest has a counter that can reach its goal, every item and frame has a
// source, and every offer can be triggered and bought.
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Sheets/Rules.h"

using namespace Table;

namespace Rules {

// Searches the reward columns of all tables for an exact match of type and id. Plain items use the
// default id 0, so a reward that carries another id doesn't count for them. A reward whose maximum
// count is 0 is no source.
static bool IsRewarded(int itemType, int itemId = 0) {
    bool found = false;
    ForEachReward([&](const TableInfo& table, int, const TableColumn&, const RewardExpress& given) {
        // Leaves the lambda for this one reward only; the walk itself can't be stopped early.
        if (IsOneOf(table.name, {"GameLiveQuest", "WaveClearReward"})) return;  // Players get none of these.
        found |= given.ItemType == itemType && given.ItemId == itemId && given.EndCount > 0;
    });
    return found;
}

static bool ItemHasSource(int item) {
    // An item without a context has no known use as a reward and fails. Only the kind Item needs a
    // search; the other kinds pass at once.
    const RewardContext* context = GetRewardContext(item);
    return context && (context->Kind != RewardKind::Item || IsRewarded(item));
}

static bool SkinHasSource(const UnitSkin& skin) {
    // Skin 5001 of unit 350 is the twin of skin 4001 of unit 250. Has comes first because the
    // result of Get is dereferenced. The twin's own source is checked at its own row.
    bool isTwin = UnitSkin::Has(skin.Id - 1000) && UnitSkin::Get(skin.Id - 1000)->UnitId == skin.UnitId - 100;
    return isTwin || IsOneOf(skin.PayType, {ESkinPayType::FREE, ESkinPayType::DIAMOND}) ||
           IsRewarded(ItemType::Skin, skin.Id);
}

// The highest value that the game server's counter can reach; 0 if it has no such counter.
static int MaxCount(EQuest counter) {
    auto units = PlayerUnit::GetOwnable();
    int unitLevels = 0;
    // Two units with maximum levels 10 and 15 give 25 here, and 25 - 2 = 23 upgrades below, as a
    // unit's first level takes no upgrade.
    for (const PlayerUnit* unit : units) unitLevels += UnitConfig::GetMaxLevel(unit->Grade);
    auto relics = static_cast<int>(Relic::Availiable().size());
    switch (counter) {
        case EQuest::TryMythical: return static_cast<int>(std::ranges::count_if(units, &PlayerUnit::IsMythical));
        case EQuest::TotalUnitLevel: return unitLevels;
        case EQuest::UpgradeUnit: return unitLevels - static_cast<int>(units.size());
        case EQuest::TotalRelicLevel: return relics * RelicConfig::GetMaxLevel();
        case EQuest::UpgradeRelic: return relics * (RelicConfig::GetMaxLevel() - 1);
        case EQuest::ClearTargetWave: return Wave::GetMaxWave(1);
        case EQuest::ClearTargetWaveHard: return Wave::GetMaxWave(2);
        case EQuest::UpgradeAttackSpeed: return 0;  // No screen offers this upgrade.
        // Counters from Unit50051 on get 0, so a goal above 0 fails for them; the earlier ones
        // have no upper limit.
        default: return counter < EQuest::Unit50051 ? INT_MAX : 0;
    }
}

static bool CanBeTriggered(const ShopTrigger::TriggerContext& context) {
    auto parameter = [&](int index) { return static_cast<int>(Entry(context.TriggerParams, index)); };
    switch (context.TriggerType) {
        case EShopTriggerType::None: return false;
        case EShopTriggerType::BestWaveFailed: return parameter(0) <= Wave::GetMaxWave(1);
        case EShopTriggerType::UserLevel: return parameter(0) > 1;
        case EShopTriggerType::MythUpgrade:
            return parameter(0) > 1 && parameter(0) <= UnitConfig::GetMaxLevel(EUnitGradeType::Mythical);
        // The wave group comes first here and the wave second, while BestWaveFailed has its wave
        // first and is held against group 1.
        case EShopTriggerType::ClearWave: return parameter(1) > 0 && parameter(1) <= Wave::GetMaxWave(parameter(0));
        default: return true;
    }
}

static const Rule rules[] = {
    Each(&Item::Id, "is given by no reward", ItemHasSource),
    Each(&ProfileFrame::Id, "is given by no reward", [](int id) { return id == 0 || IsRewarded(ItemType::Frame, id); }),
    Rows(&UnitSkin::PayType, "is neither sold nor given by a reward", SkinHasSource),

    Rows(&DailyQuest::NeedCount, "is more than the server's counter can reach",
         [](auto& quest) { return quest.NeedCount <= MaxCount(quest.Id); }),
    Rows(&AchievementQuest::NeedCount, "is more than the server's counter can reach",
         [](auto& quest) { return quest.GetNeedCount(quest.GetMaxStep()) <= MaxCount(quest.Id); }),
    Rows(&Profile::NeedCount, "is more than the server's counter can reach",
         [](auto& avatar) { return avatar.IsHidden() || avatar.NeedCount <= MaxCount(avatar.AchieveType); }),
    Each(&GameLiveQuest::type, "is not counted: the platform reports no likes or viewers",
         [](auto type) { return !IsOneOf(type, {QuestType::StreamingLikeNum, QuestType::ViewerNum}); }),
    Rows(&GameLiveQuest::type, "is reported by the client, which knows only the rows 108 and 109",
         [](auto& quest) {
             // Each comparison works both ways: row 108 with another type fails, and so does
             // WeaponMax in another row.
             return (quest.type == QuestType::WeaponMax) == (quest.id == 108) &&
                    (quest.type == QuestType::TransferSuccess) == (quest.id == 109);
         }),
    Rows(&GameLiveQuest::condCount, "must be a hard wave for ClearHardWave, and empty for the server's other counters",
         [](auto& quest) {
             if (quest.type == QuestType::ClearHardWave) return quest.condCount <= Wave::GetMaxWave(2);
             return quest.condCount == 0 || IsOneOf(quest.id, {108, 109});
         }),

    Rows(&ShopTrigger::Id, "has no condition that can come true",
         [](auto& offer) { return std::ranges::any_of(offer.TriggerContexts, CanBeTriggered); }),
    Rows(&ShopTrigger::IsExpendBuyLimit, "must be true, or the offer can't be bought when it is repeated",
         [](auto& offer) {
             // A missing product passes here, since the link rule for ShopTrigger::Id covers it.
             const ShopProduct* product = ShopProduct::Get(offer.Id);
             // A repeated offer with a BuyLimit of 1 fails if IsExpendBuyLimit is false; with a
             // BuyLimit of 0 it passes.
             return !offer.IsRepeatBuy || offer.IsExpendBuyLimit || !product || product->BuyLimit == 0;
         }),
};

// The span points into the static array, so callers may keep it.
std::span<const Rule> OfReachability() { return rules; }

}  // namespace Rules
