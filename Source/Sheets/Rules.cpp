/*
 * Checks the loaded data tables for broken links, lacking texts, values out of range and rows that
 * contradict each other. A rule is a function that gets a Report and calls it for each fault it
 * finds, so one fault doesn't hide the next. A few rules walk the descriptions of all tables and
 * read cells by their offset, while the others are built from a pointer to a column, a message and
 * a predicate. The small functions before the array are the predicates that need more than one
 * line or serve several rules. General hands out the finished array, and ForEachReward also serves
 * the reachability rules.
 */
#include "Sheets/Rules.h"

#include "Data/Reward.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Skills.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"

using namespace Table;

namespace Rules {

// Tests a reward in two steps: its type must be a row of Item, and for the types listed here its
// id must also lead to something in the table that the type stands for.
static bool Exists(const RewardExpress& given) {
    if (!Item::Has(given.ItemType)) return false;  // It would have no icon.
    switch (given.ItemType) {
        // The id names a group of boxes, and the group must have a level 1. The pointer turns into
        // false if there is none.
        case 300: return Box::GetBox(given.ItemId, 1);
        // Here the id is a grade and not a unit, so the grade must hold at least one unit that
        // players can own.
        case 500: return !PlayerUnit::GetOwnable(static_cast<EUnitGradeType>(given.ItemId)).empty();
        case 1000: return Relic::Has(given.ItemId);
        case 2000: return PlayerUnit::Has(given.ItemId);
        case 2001: return UnitSkin::Has(given.ItemId);
        case 3001: return ProfileFrame::Has(given.ItemId);
        // For other types the id isn't looked at: type 1 with id 7 passes if item 1 exists.
        default: return true;
    }
}

// Calls f for each single alternative of each reward, table by table, then column by column, then
// row by row. A new table or reward column is covered without a change here, as long as AllTables
// lists it.
void ForEachReward(const std::function<void(const TableInfo&, int, const TableColumn&, const RewardExpress&)>& f) {
    for (const TableInfo* info : AllTables()) {
        auto rows = info->rows();
        for (const TableColumn& column : info->columns) {
            // Type descriptions are compared by address, so only columns declared as exactly
            // Reward go on. The cast below relies on this test.
            if (column.type != &TypeOf<Reward>()) continue;
            for (size_t i = 0; i < rows.size(); ++i) {
                // The rows come as untyped pointers. The cell lies column.offset bytes after the
                // start of its row, hence the step through const char*.
                auto& reward = *reinterpret_cast<const Reward*>(static_cast<const char*>(rows[i]) + column.offset);
                // For a config table the column's position takes the place of the row index, so
                // that a report can tell its settings apart. EnumeratorsExist numbers its rows in
                // the same way, and the two must stay alike.
                int row = info->isConfig ? column.position : static_cast<int>(i);
                for (const RewardExpress& given : reward.RewardExpresses) f(*info, row, column, given);
            }
        }
    }
}

static void RewardsExist(const Report& report) {
    ForEachReward([&](const TableInfo& table, int row, const TableColumn& column, const RewardExpress& given) {
        // This test and the one for the counts are independent, so one reward can be reported
        // twice.
        if (!Exists(given))
            report(table.name, row, column.name,
                   fmt::format("there is no {} of type {}", given.ItemId, given.ItemType));
        // Counts of 5 to 3 are reported as reversed and go no further. After this test the minimum
        // is at most the maximum, which the next one builds on.
        if (given.StartCount > given.EndCount)
            report(table.name, row, column.name, "the minimum count is above the maximum");
        else if (given.StartCount < 0 || given.EndCount == 0)
            report(table.name, row, column.name, "gives nothing, or takes something away");
    });
}

// The parser accepts any number for an enumeration, so unknown ones are caught here.
static void EnumeratorsExist(const Report& report) {
    for (const TableInfo* info : AllTables()) {
        auto rows = info->rows();
        for (const TableColumn& column : info->columns) {
            // Only columns that are an enumeration themselves are read; ReadInt and enumeration()
            // below depend on that kind.
            if (column.type->kind != TypeInfo::Kind::Enum) continue;
            for (size_t i = 0; i < rows.size(); ++i) {
                // Read as 64 bits, so that the value is compared and printed whole, whatever the
                // size of the enumeration.
                int64_t value = column.type->ReadInt(static_cast<const char*>(rows[i]) + column.offset);
                // 0 passes even if no enumerator has that value. Any other number needs a name: in
                // an enumeration of 1, 2 and 3, a cell with 4 is reported.
                if (value == 0 || !column.type->enumeration()->Name(value).empty()) continue;
                int row = info->isConfig ? column.position : static_cast<int>(i);
                report(info->name, row, column.name, fmt::format("{} is no {}", value, column.type->name));
            }
        }
    }
}

static void NoneIsEmpty(const Report& report) {
    for (const TableInfo* info : AllTables()) {
        // The fault belongs to the whole table, so the report gets row -1 and no column name.
        if (info->rows().empty()) report(info->name, -1, "", "needs a row at least");
    }
}

static bool GivesCurrency(const Reward& reward) {
    // Every alternative must be a currency, not just the first. A reward without alternatives
    // passes too, which is why the columns checked with this also have a Filled rule.
    return std::ranges::all_of(reward.RewardExpresses, IsCurrency, &RewardExpress::ItemType);
}
// Looks only at the fixed reward, so it suits columns that give one certain thing and not a
// choice.
static bool IsUnit(const Reward& reward) { return reward.GetFixedReward().ItemType == ItemType::Unit; }
static bool HasWeight(const Reward& reward) {
    // One weight above 0 is enough; the other alternatives may have 0. A reward without
    // alternatives fails.
    return std::ranges::any_of(reward.RewardExpresses, AboveZero, &RewardExpress::Weight);
}
static int CountOf(int item, const std::vector<Reward>& rewards) {  // The minimum that the rewards give.
    int count = 0;
    for (const Reward& reward : rewards) {
        // Adds up the rewards of the wanted type and passes over the rest: gold 600, experience 5
        // and gold 400 make 1000 for gold. The result is 0 if no reward matches.
        if (reward.GetFixedReward().ItemType == item) count += reward.GetFixedReward().Count;
    }
    return count;
}
// The first battle reaches two stops, and the next tutorial spends their rewards on a myth upgrade.
static bool RoadPaysTheTutorial() {
    // Get counts the stops from 0, while the column WaveRoad::Index counts from 1. Both stops
    // belong to wave group 1.
    const WaveRoad *first = WaveRoad::Get(1, 0), *second = WaveRoad::Get(1, 1);
    // A road without a second stop fails here, before the pointer is used. A second stop at wave
    // 20 is still allowed.
    if (!second || second->Wave > 20) return false;
    std::vector<Reward> given{first->WaveReward, second->WaveReward};
    // The limits hold for both stops together, so 400 gold at the first and 600 at the second are
    // enough.
    return CountOf(ItemType::Gold, given) >= 1000 && CountOf(ItemType::MythPoint, given) >= 5;
}
// A battle on hard that reaches the last wave earns the most experience for its stamina.
static bool CostsMoreStaminaThanItBrings(const UserLevel& level) {
    // 64 bits from the start, so that the products below are computed in 64 bits too.
    int64_t exp = 0;
    // Sums the least experience of each wave from 1 to the last of group 2, as one battle passes
    // through all of them.
    for (int wave = 1; wave <= Wave::GetMaxWave(2); ++wave)
        exp += CountOf(ItemType::Exp, Wave::GetWave(2, wave)->Rewards);
    const auto& cost = CostConfig::Get();
    // The question is whether the level's diamonds buy enough stamina to earn the next level. Say
    // a battle brings 100 experience for 5 stamina, the level gives 10 diamonds, and 20 diamonds
    // buy 30 stamina. Then 10 diamonds make 15 stamina, 3 battles and 300 experience, so NeedExp
    // must be above 300.
    int64_t earned = exp * StaminaConfig::Get().PaidStaminaGiveCount * CountOf(ItemType::Diamond, level.Rewards);
    // Both divisors, the stamina for a battle and the price of the stamina, are multiplied into
    // this side, so nothing is lost to integer division. In the example, 100 * 30 * 10 = 30000
    // must be below NeedExp * 5 * 20. The price is the first in the list. Equality fails, since
    // the level would then pay for itself.
    return earned < int64_t{level.NeedExp} * cost.StaminaCost * Entry(cost.BuyStaminaCostNew, 0);
}
// With less_equal an equal neighbour counts as out of order, so 1, 2, 3 passes and 1, 2, 2 fails.
// A list with no number or just one passes.
static bool Ascend(const std::vector<int>& list) { return std::ranges::is_sorted(list, std::less_equal()); }
static bool IsPaidBy(int product, EShopProductPayType type) {
    const ShopProduct* row = ShopProduct::Get(product);
    // An id without a product gives false, so the rules that use this fail and don't crash.
    return row && row->PayType == type;
}
static int PointsOfADay() {
    int points = 0;
    // Adds the counts without a look at the item type. The sum means points only because another
    // rule demands that DailyQuest::Reward_1 be quest points.
    for (const DailyQuest& quest : DailyQuest::Items()) points += quest.Reward_1.GetFixedReward().Count;
    return points;
}

// Joins two rules into one: the key must not be empty, and it must exist in Text. Columns whose
// text may be left out, such as Item::Description, use Links alone.
template <class Row>
static Rule Says(std::string Row::* key) {  // The key of a text that no row may lack.
    // Both rules are built once and stored in the lambda, so the result refers to nothing that
    // ends with this call.
    return [filled = Filled(key), links = Links<Text>(key)](const Report& report) {
        filled(report);
        links(report);
    };
}

// The entries hold functions and not results. Lookups such as WavePassConfig::Get() stand inside
// the lambdas, so building this array reads no table. Filled and Links are separate rules: a
// column that must name an existing row needs both. A predicate can meet a row that another rule
// rejects, so it must cope with missing rows by itself. Each hands a predicate the value, and Rows
// hands it the whole row.
static const Rule rules[] = {
    NoneIsEmpty,
    EnumeratorsExist,

    // ---- links ------------------------------------------------------------------------------------------------------
    RewardsExist,
    Filled(&Wave::WaveGroup),
    Filled(&WaveRoad::WaveGroup),
    Filled(&ChallengeMonster::MonsterId),
    Filled(&HuntMonster::MonsterId),
    Filled(&UnitSkin::UnitId),
    Filled(&ShopProduct::ShopId),
    Filled(&ShopSubscribe::MaillFormatId),
    Filled(&ShopConfig::RecruitBoxId),
    Filled(&WavePassConfig::WavePassProductId),
    Links<Item>(&GameConfig::BonusItemId),
    Links<Monster>(&Wave::MonsterId),
    Links<Monster>(&Wave::BossMonsterId),
    Links<WaveGroup>(&Wave::WaveGroup),
    Links<WaveGroup>(&WaveRoad::WaveGroup),
    Links<WaveGroup>(&ChallengeMonster::WaveGroup),
    Links<WaveGroup>(&HuntMonster::WaveGroup),
    Links<Monster>(&ChallengeMonster::MonsterId),
    Links<Monster>(&HuntMonster::MonsterId),
    Links<Monster>(&BonusMonster::MonsterId),
    Links<Skill>(&PlayerUnit::SkillIds),
    Links<Skill>(&PlayerUnit::InitializeSkillIds),
    Links<Skill>(&PlayerUnit::PassiveSkillIds),
    Links<Skill>(&PlayerUnit::AttackSkillIds),
    Links<Skill>(&PlayerUnit::ChanceSkillIds),
    Links<Skill>(&PlayerUnit::ActiveSkillIds),
    Links<ShopProduct>(&PlayerUnit::ProductMoveToId),
    Links<PlayerUnit>(&PlayerUnitAbility::Id),
    Links<PlayerUnit>(&MythicalUnit::Id),
    Links<PlayerUnit>(&MythicalUnit::NeedUnit),
    Links<PlayerUnit>(&UnitSkin::UnitId),
    Links<Item>(&UnitSkin::CostId),
    Links<Item>(&ChargeItem::Id),
    Links<Shop>(&ShopProduct::ShopId),
    Links<Item>(&ShopProduct::CostId),
    Links<ShopProduct>(&ShopTrigger::Id),
    Links<Schedule>(&ShopTrigger::ScheduleId),
    Links<ShopProduct>(&ShopSubscribe::Id),
    Links<MailFormat>(&ShopSubscribe::MaillFormatId),
    Links<ShopProduct>(&ShopConfig::RelicBoxIds),
    Links<ShopProduct>(&ShopConfig::Relic10BoxIds),
    Links<ShopProduct>(&ShopConfig::MythicalProductIds),
    Links<ShopProduct>(&ShopConfig::DailyShopFreeProductIds),
    Links<ShopProduct>(&ShopConfig::FreeGoldProductId),
    Links<ShopProduct>(&ShopConfig::AdsGoldProductId),
    Links<ShopProduct>(&ShopConfig::GoldProductIds),
    Links<ShopProduct>(&ShopConfig::MythicStoneProductIds),
    Links<ShopProduct>(&ShopConfig::VIPProductId),
    Links<ShopProduct>(&ShopConfig::VVIPProductId),
    Links<ShopProduct>(&ShopConfig::StepPackageIds),
    Links<ShopProduct>(&ShopConfig::UnitPackage1Id),
    Links<ShopProduct>(&ShopConfig::UnitPackage2Id),
    Links<ShopProduct>(&ShopConfig::NewbeePackageId),
    Links<ShopProduct>(&WavePassConfig::WavePassProductId),
    Links<Profile>(&HiddenProfile::Id),
    Links<PlayerUnit>(&HiddenProfile::UnitId),
    Links<Box>(&Box::Group),
    Links<Box>(&ShopConfig::RecruitBoxId),
    Links<Tutorial>(&Tutorial::NextTutorialId),
    Links<Tutorial>(&TutorialConfig::SkipTutorialIds),

    // ---- texts ------------------------------------------------------------------------------------------------------
    Needs<Text, std::string>({"popup_system_quit", "popup_system_server_mainternence", "system_popup_guset_login",
                              "days", "hours", "minutes", "seconds", "dailyluck_unit", "unit_grade_common",
                              "unit_grade_rare", "unit_grade_epic", "unit_grade_legend", "unit_grade_mythical",
                              "social_des_9"}),
    Says(&Skill::Name),
    Says(&Skill::Description),
    Links<Text>(&Skill_5012_Ability::TreasureName),
    Links<Text>(&Skill_5012_Ability::TreasureDesc),
    Says(&PlayerUnit::Name),
    Says(&PlayerUnit::Description),
    Says(&Monster::Name),
    Says(&Monster::Description),
    Says(&Mission::TitleName),
    Says(&Mission::Description),
    Says(&Relic::TitleName),
    Says(&Relic::Description),
    Says(&Relic::Description2),
    Says(&UnitSkin::Name),
    Says(&UnitSkin::Description),
    Says(&DailyLuck::Text),
    Says(&DailyLuck::Description),
    Says(&Item::Name),
    Links<Text>(&Item::Description),
    Says(&Profile::Name),
    Says(&Profile::Desc),
    Says(&ProfileFrame::Name),
    Says(&ProfileFrame::Desc),
    Says(&AchievementQuest::Text),
    Says(&AchievementQuest::MissionDone),
    Says(&DailyQuest::Text),
    Says(&GameLiveQuest::name),
    Says(&SocialQuest::Name),
    Says(&ShareQuest::Text),
    Says(&PlayerRequest::TitleName),
    Says(&ShopProduct::Name),
    Links<Text>(&ShopProduct::DescL),
    Links<Text>(&ShopProduct::DescR),
    Rows(&PlayerUnit::Id, "lacks its text player_unit_description_ID",
         [](auto& unit) { return Text::Has(fmt::format("player_unit_description_{}", unit.Id)); }),
    Rows(&PlayerUnit::Id, "lacks the text title_player_unit_ID_change of what it becomes",
         [](auto& unit) { return !unit.Origin || Text::Has(fmt::format("title_player_unit_{}_change", unit.Id)); }),
    Rows(&ShopProduct::Reward_2, "lacks the text product_skin_name_ID of its skin",
         [](auto& product) {
             // Only shop 400 sells skins by this scheme. The id comes from the second reward: skin
             // 20001 needs the text product_skin_name_20001.
             return product.ShopId != 400 ||
                    Text::Has(fmt::format("product_skin_name_{}", product.Reward_2.GetFixedReward().ItemId));
         }),
    Rows(&WaveGroup::Id, "lacks its text wavegroup_name_ID",
         [](auto& group) { return Text::Has(fmt::format("wavegroup_name_{}", group.Id)); }),

    // ---- items, boxes, prices ---------------------------------------------------------------------------------------
    Needs<Item>({1, 10, 11, 12, 101, 102, 103, 104, 105, 201, 1000, 2000, 2001, 3001}),
    Needs<MailFormat>({3, 4, 5}),  // The welcome mail and notice, and the end of a season.
    Each(&MailFormat::KeepTime, "must be above 0", AboveZero),
    Needs<ChargeItem>({1}),
    Each(&ChargeItem::Cooltime, "must be above 0", AboveZero),
    Each(&ChargeItem::ChargeCount, "must be above 0", AboveZero),
    Each(&ChargeItem::MaxCount, "must be above 0", AboveZero),
    Rows(&ChargeItem::MaxCount, "the lobby shows stamina as full at 30",
         [](auto& item) { return item.Id != 1 || item.MaxCount == 30; }),
    Rows(&Box::Level, "the levels of a group must be 1, 2, 3 ...",
         [](auto& box) { return box.Level >= 1 && Box::GetBox(box.Group, box.Level) == &box; }),
    Rows(&Box::Id, "the first level of a group must have the group's number",
         [](auto& box) { return box.Level != 1 || box.Id == box.Group; }),
    Needs<Box>({1000}),  // The relic box, whose popup shows equal odds for all relics.
    Rows(&Box::Reward_1, "must draw relics by [400,...]",
         [](auto& box) { return box.Group != 1000 || box.Reward_1.GetFixedReward().ItemType == 400; }),
    Each(&CostConfig::RecruitCost, "must be above 0", AboveZero),
    Filled(&CostConfig::ChangeNickNameCostNew),
    Filled(&CostConfig::BuyStaminaCostNew),
    Cell(&CostConfig::ChangeNickNameCostNew, "the first name must be free",
         [](auto& prices) { return Entry(prices, 0) == 0; }),
    Each(&ConfigVer::Version, "must have up to 4 characters", [](std::string_view label) { return label.size() <= 4; }),

    // ---- players ----------------------------------------------------------------------------------------------------
    Counts(&UserLevel::Level),
    Each(&UserLevel::NeedExp, "must be at least 300", [](int exp) { return exp >= 300; }),
    Each(&UserConfig::GameRecordCount, "must be above 0", AboveZero),
    Each(&UserConfig::RecruitManyCount, "must be above 1", [](int count) { return count > 1; }),
    Rows(&NicknameConfig::MaxLength, "is below MinLength", [](auto& name) { return name.MinLength <= name.MaxLength; }),
    Rows(&UserLevel::Reward_1, "the second level must bring a relic key: a tutorial uses it",
         [](auto& level) { return level.Level != 1 || CountOf(ItemType::RelicKey, level.Rewards) >= 1; }),
    Rows(&UserLevel::Reward_1, "repeats for ever, so its diamonds must not buy the stamina that it takes",
         [](auto& level) { return &level != &UserLevel::Items().back() || CostsMoreStaminaThanItBrings(level); }),
    Needs<Profile>({0, 200001, 200002}),
    Rows(&Profile::NeedCount, "must be 0: this is the default avatar",
         [](auto& profile) { return profile.Id != 0 || profile.NeedCount == 0; }),
    Rows(&Profile::isCanView, "must be true: players can't select this avatar",
         [](auto& profile) { return profile.Id < 200000 || profile.isCanView; }),
    Rows(
        &Profile::AchieveType, "hidden avatars, and no others, need a row in HiddenProfile",
        [](auto& profile) { return HiddenProfile::Has(profile.Id) == (profile.AchieveType == EQuest::HiddenProfile); }),
    Needs<HiddenProfile>({150051, 150091, 150101}),
    Filled(&HiddenProfile::Params),
    Needs<ProfileFrame>({0}),
    Rows(&ProfileFrame::Name, "its name must be profile_frame_ followed by its id",
         [](auto& frame) { return frame.Name == fmt::format("profile_frame_{}", frame.Id); }),

    // ---- quests -----------------------------------------------------------------------------------------------------
    Needs<DailyQuest>({EQuest::Login, EQuest::TryShare}),
    Cell(&DailyQuest::Reward_1, "must be quest points; the boxes of DailyQuestReward give all else",
         [](const Reward& reward) { return reward.GetFixedReward().ItemType == 12; }),
    Each(&DailyQuestReward::NeedPoint, "is more than a day's quests give",
         [](int points) { return points <= PointsOfADay(); }),
    Whole<DailyQuestReward>(
        "their points must ascend",
        [] { return std::ranges::is_sorted(DailyQuestReward::Items(), {}, &DailyQuestReward::NeedPoint); }),
    Filled(&DailyQuestReward::Reward_1),
    Filled(&AchievementQuest::NeedCount),
    Rows(&AchievementQuest::NeedCount, "its steps must ascend", [](auto& quest) { return Ascend(quest.NeedCount); }),
    Filled(&AchievementQuest::Reward_1),
    Cell(&AchievementQuest::Reward_1, "must be a currency", GivesCurrency),
    Needs<GameLiveQuest>({1, 2, 108, 109}),
    Rows(&GameLiveQuest::questMode, "its id doesn't fit its mode",
         [](auto& quest) {
             using enum GameliveQuestMode;
             // Ids up to 10 are weekly, 11 to 200 are live quests, and those from 201 on are
             // chains. Row 108 must therefore be a LiveQuest.
             return quest.questMode == (quest.id < 11 ? WeeklyLiveQuest : quest.id > 200 ? ChainLiveQuest : LiveQuest);
         }),
    Filled(&GameLiveQuest::Reward_1),
    Needs<SocialQuest>({1, 4, 9}),
    Each(&SocialQuest::NeedPoint, "must be above 0", AboveZero),
    Filled(&SocialQuest::Reward_1),
    Cell(&SocialQuest::Reward_1, "must be a currency", GivesCurrency),
    Filled(&ShareQuest::Reward_1),
    Rows(&ShareQuest::Reward_1, "must be a currency, but not in row 2",
         [](auto& quest) { return GivesCurrency(quest.Reward_1) == (quest.Id != 2); }),
    Filled(&InviteReward::Reward_1),
    Cell(&InviteReward::Reward_1, "must be a currency", GivesCurrency),

    // ---- recruiting, pass, road -------------------------------------------------------------------------------------
    Counts(&Recruit::Days),
    Cell(&Recruit::Reward, "needs alternatives with a weight", HasWeight),
    Rows(&Recruit::GivePercentage, "needs a chance for each alternative",
         [](auto& day) { return day.GivePercentage.size() == day.Reward.RewardExpresses.size(); }),
    Counts(&WavePass::Level),
    Each(&WavePass::NeedPoint, "must be above 0", AboveZero),
    Filled(&WavePass::FreeReward),
    Filled(&WavePass::PaidReward),
    Each(&WavePassConfig::WavePassResetCooltime, "must be above 0", AboveZero),
    Filled(&WaveRoad::WaveReward),
    Each(&WaveRoad::Index, "must be 1 to 18, the stops of a wave road",
         [](int stop) { return stop >= 1 && stop <= 18; }),
    Rows(&WaveRoad::Index, "its stops must be 1, 2, 3 ... in order of their waves",
         [](auto& stop) { return WaveRoad::Get(stop.WaveGroup, stop.Index - 1) == &stop; }),
    Rows(&WaveRoad::Wave, "its wave doesn't exist",
         [](auto& stop) { return stop.Wave >= 1 && stop.Wave <= Wave::GetMaxWave(stop.WaveGroup); }),
    Whole<WaveRoad>("the first two stops must lie within 20 waves, and give 1000 gold and 5 myth points",
                    RoadPaysTheTutorial),
    Rows(&Schedule::EndDate, "ends before it starts",
         [](auto& schedule) { return schedule.EndDate > schedule.StartDate; }),

    // ---- shops ------------------------------------------------------------------------------------------------------
    Needs<Shop>({1, 2, 3, 4, 5, 6, 7, 200, 300, 400, 1000}),
    Rows(&Shop::IsResettable, "must be resettable", [](auto& shop) { return shop.Id != 2 || shop.IsResettable; }),
    Rows(&Shop::Duration, "needs a duration", [](auto& shop) { return shop.Id != 1000 || shop.Duration > 0; }),
    Each(&ShopProduct::Sale, "must be below 100", [](float sale) { return sale < 100; }),
    Rows(&ShopProduct::PayType, "has no price",
         [](auto& product) {
             using enum EShopProductPayType;
             // Real money needs a price in USD, and Cost needs both an item to pay with and an
             // amount. The other ways to pay, such as Free and Ads, need no price and pass.
             return product.PayType == IAP ? product.USD > 0
                                           : product.PayType != Cost || (product.CostId && product.CostPrice > 0);
         }),
    Filled(&ShopProduct::Reward_1),
    Rows(
        &ShopProduct::Id, "needs a row in ShopTrigger",
        [](auto& product) { return (product.ShopId != 200 && product.ShopId != 400) || ShopTrigger::Has(product.Id); }),
    Rows(&ShopProduct::Id, "must be its unit's id + 10000",
         [](auto& product) {
             // Unit 123 must be sold as product 10123. The type is tested first, because the id of
             // another kind of item could fit by chance.
             return product.ShopId != 300 ||
                    (IsUnit(product.Reward_1) && product.Reward_1.GetFixedReward().ItemId + 10000 == product.Id);
         }),
    Rows(&ShopProduct::Reward_1, "must not be the unit that the first payment gives for free",
         [](auto& product) {
             // Applies to products for real money only. FirstPurchaseReward must be a unit by a
             // rule further down, so its id is a unit's id.
             return product.PayType != EShopProductPayType::IAP ||
                    product.Reward_1.GetFixedReward().ItemId !=
                        ShopConfig::Get().FirstPurchaseReward.GetFixedReward().ItemId;
         }),
    Rows(&ShopProduct::Reward_2, "must give a unit and its skin",
         [](auto& product) {
             // The order matters: the unit comes first and its skin second. Type 2001 is the one
             // that Exists looks up in UnitSkin.
             return product.ShopId != 400 ||
                    (IsUnit(product.Reward_1) && product.Reward_2.GetFixedReward().ItemType == 2001);
         }),
    Rows(&ShopProduct::SlotIndex, "the steps must be 1, 2, 3 ... in file order",
         [](auto& product) {
             // SlotIndex counts from 1 and Entry from 0. Comparing addresses catches gaps,
             // duplicates and a wrong order at once: if the slots are 1, 3, 2, the second product
             // finds the third in its place and fails.
             return product.ShopId != 1000 || Entry(Shop::GetProducts(1000), product.SlotIndex - 1) == &product;
         }),
    Rows(&ShopProduct::Id, "needs a trigger with a schedule",
         [](auto& product) { return product.ShopId != 400 || !product.Trigger || product.Trigger->ScheduleId; }),
    Rows(&ShopProduct::Id, "must not be 400: the shop would treat every offer as a skin",
         [](auto& product) { return product.Id != 400 || product.ShopId != 400; }),
    Rows(&ShopProduct::ShopId, "subscriptions belong in shop 7",
         [](auto& product) { return !IsOneOf(product.Id, {7001, 7002}) || product.ShopId == 7; }),
    Rows(&ShopProduct::Reward_1, "shop 6 sells diamonds",
         [](auto& product) { return product.ShopId != 6 || CountOf(ItemType::Diamond, product.Rewards) > 0; }),
    Rows(&ShopProduct::BuyLimit, "must be 1: the pass is bought once per season",
         [](auto& product) { return product.Id != WavePassConfig::Get().WavePassProductId || product.BuyLimit == 1; }),
    Needs<ShopSubscribe>({7001, 7002}),
    Each(&ShopSubscribe::DurationDays, "must be above 0", AboveZero),
    Each(&ShopTrigger::Duration, "must be above 0", AboveZero),
    Cell(&ShopConfig::RelicBoxIds, "the second box must take keys, the third and the last a video",
         [](auto& boxes) {
             // Index 1 is the second box. The pointer is tested before its CostId is read, because
             // the id may have no product.
             const ShopProduct* byKey = ShopProduct::Get(Entry(boxes, 1));
             return byKey && byKey->CostId == ItemType::RelicKey &&
                    IsPaidBy(Entry(boxes, 2), EShopProductPayType::Ads) &&
                    IsPaidBy(boxes.back(), EShopProductPayType::Ads);
         }),
    Cell(&ShopConfig::DailyShopFreeProductIds, "must be two: one that is free, then one for a video",
         [](auto& gifts) {
             // The size is tested first, since the two accesses after it would otherwise go past
             // the end. Swapping the two ids fails.
             return gifts.size() == 2 && IsPaidBy(gifts[0], EShopProductPayType::Free) &&
                    IsPaidBy(gifts[1], EShopProductPayType::Ads);
         }),
    Cell(&ShopConfig::StepPackageIds, "must be three", [](auto& steps) { return steps.size() == 3; }),
    Cell(&ShopConfig::DailyShopMaxCount, "the daily shop has fewer products with a weight",
         [](int count) {
             // Products with a weight of 0 in shop 2 don't count. With six weighted products a
             // maximum of 6 passes and 7 fails.
             return std::ranges::count_if(Shop::GetProducts(2), AboveZero, &ShopProduct::Weight) >= count;
         }),
    Rows(&ShopConfig::DailyEfficientWeights, "each discount needs a weight",
         [](auto& shop) { return shop.DailyEfficients.size() == shop.DailyEfficientWeights.size(); }),
    Cell(&ShopConfig::FirstPurchaseReward, "must be a unit", IsUnit),
    Each(&ShopConfig::VIPProductId, "must be 7001", [](int id) { return id == 7001; }),
    Each(&ShopConfig::VVIPProductId, "must be 7002", [](int id) { return id == 7002; }),
};

// Returns a view of the static array and no copy, so it stays valid until the program ends.
std::span<const Rule> General() { return rules; }

}  // namespace Rules
