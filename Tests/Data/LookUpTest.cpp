// Tests of the look-ups and derived values of the tables.
#include <gtest/gtest.h>

#include "Data/ResetCalculator.h"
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
#include "Data/TrieNode.h"
#include "Sheets/Sheets.h"

using enum EUnitGradeType;
using namespace std::literals;

namespace {

// Each test supplies small sheets as text with UseSheet, links the table whose references it
// needs, and then asks the look-ups. Config tables and plain level tables are read without
// linking.
struct LookUp : testing::Test {
    MainLoop loop;

    template <class Row>
    static void Link() {
        // Linking appends what it finds wrong to the string, so an empty string means success. The
        // expectation isn't fatal: the test goes on after a failure.
        std::string problems;
        Row::Describe().link(problems);
        EXPECT_EQ(problems, "");
    }
};

template <class Row>
std::vector<int> Ids(const std::vector<const Row*>& rows) {
    std::vector<int> ids;
    // A missing row becomes 0, so a null pointer in a list shows up in the comparison instead of
    // crashing it.
    for (const Row* row : rows) ids.push_back(row ? static_cast<int>(row->Id) : 0);
    return ids;
}

}  // namespace

TEST_F(LookUp, UnitsLinkToTheirSkillsAndForms) {
    UseSheet("Skill",
             "Id\tSkillType\tHideDescription\tParameters_2.Type\tParameters_2."
             "Value\n1\tPassive\n2\tAttack\ttrue\n3\tPassive\t\tStun\t2.5\n");
    UseSheet("PlayerUnit",
             "Id\tName\tSkillIds\tAttackRange\tGrade\tIsSpawnable\n"
             "5006\tegg\t1|2|3\t3\tMythical\ttrue\n5106\tdragon\t\t3.1\tMythical\n7\tarcher\t\t\tCommon\ttrue\n");
    Link<Table::PlayerUnit>();
    const auto& egg = *Table::PlayerUnit::Get(5006);
    const auto& dragon = *Table::PlayerUnit::Get(5106);
    EXPECT_EQ(Ids(egg.PassiveSkills), (std::vector{1, 3}));
    // Skill 2 is missing here too: it is an Attack skill with HideDescription set.
    EXPECT_EQ(Ids(egg.AllSkills()), (std::vector{1, 3}));
    EXPECT_FALSE(egg.HasPassiveSkill());  // Only the per-type columns count.
    // Columns count from 1 and the array from 0, so Parameters_2 is read as Parameters[1].
    EXPECT_EQ(egg.PassiveSkills[1]->Parameters[1].Value, 2.5f);
    // No column joins the two units. Their ids are 100 apart and both are Mythical; the test of
    // DailyLuck below shows that a Rare unit 100 higher is no second form.
    EXPECT_EQ(egg.Trans, &dragon);
    EXPECT_EQ(dragon.Origin, &egg);
    // A range of exactly 3 is still melee, and 3.1 no longer is.
    EXPECT_TRUE(egg.IsMelee() && !dragon.IsMelee());
    EXPECT_EQ(egg.NameChange(), "dragon");
    EXPECT_EQ(egg.ThumbnailSkinPathChange(7), "Icon/PlayerUnit/icon_player_unit_1007");
    // The second form borrows the full picture of its origin, hence 5006 and not 5106.
    EXPECT_EQ(dragon.GetMythFullIcon(), "Icon/PlayerUnit/icon_player_unit_full_5006");
    EXPECT_EQ(Ids(Table::PlayerUnit::Get(Mythical)), (std::vector{5006, 5106}));
    // The egg is spawnable as well, but being Mythical it isn't among the default units.
    EXPECT_EQ(Ids(Table::PlayerUnit::GetDefaultUnits()), std::vector{7});
}

TEST_F(LookUp, RecipeProgressCountsHeldUnits) {
    UseSheet("PlayerUnit", "Id\tGrade\n101\tCommon\n201\tRare\n5\tMythical\n6\tMythical\n");
    UseSheet("MythicalUnit",
             "Id\tNeedUnit_1\tNeedUnit_2\tNeedUnit_3\tNeedUnit_4\n5\t101\t101\t201\t\n6\t201\t0\t101\t\n");
    Link<Table::MythicalUnit>();
    const auto& myth = *Table::MythicalUnit::Get(5);
    const std::vector some{101, 201}, all{101, 101, 201, 201};
    // GetPercentage counts pieces: 2 of 3 are held. GetAmount is no plain share: 5/6 is what comes
    // out if a Rare weighs as much as four Commons, (1 + 4) / (1 + 1 + 4).
    EXPECT_FLOAT_EQ(myth.GetAmount(some), 5.0f / 6);
    EXPECT_FLOAT_EQ(myth.GetPercentage(some), 2.0f / 3);
    EXPECT_EQ(myth.GetCurrentCount(some), 2);
    EXPECT_EQ(myth.GetMaxCount(), 3);
    EXPECT_FALSE(myth.IsCompleted(some));
    // One 201 more than the recipe needs does no harm.
    EXPECT_TRUE(myth.IsCompleted(all));
    const auto& simple = *Table::MythicalUnit::Get(6);
    EXPECT_EQ(simple.GetMaxCount(), 1);  // a 0 ends the recipe
    // The held 201 completes recipe 6, while recipe 5 still lacks a 101, so the fuller one comes
    // first.
    EXPECT_EQ(Ids(Table::MythicalUnit::GetSortedUnitsByAmount({&myth, &simple}, some)), (std::vector{6, 5}));
}

// The slots are deliberately not in the order of their levels: slot 1 opens at level 5, slot 2 at
// 1, slots 3 and 4 at 3, and slot 5 at 9. A slot without a type counts as AttackDamage.
TEST_F(LookUp, AbilitiesUnlockByLevel) {
    UseSheet("PlayerUnitAbility",
             "Id\tAbilities_1.Level\tAbilities_1.Values\tAbilities_2.Level\tAbilities_2.Values\tAbilities_3."
             "Level\tAbilities_3.Type\tAbilities_4.Level\tAbilities_5.Level\n"
             "1\t5\t100\t1\t10|7\t3\tStun\t3\t9\n");
    Link<Table::PlayerUnitAbility>();
    const auto& unit = *Table::PlayerUnitAbility::Get(1);
    // At level 4 slot 2 gives 10; the 7 after it isn't added. At level 5 slot 1 joins in with 100,
    // which makes 110.
    EXPECT_EQ(unit.GetValue(EAbilityType::AttackDamage, 4), 10);
    EXPECT_EQ(unit.GetValue(EAbilityType::AttackDamage, 5), 110);
    // Slots 2, 3 and 4 are open at level 3, even though slot 4 has neither type nor values.
    EXPECT_EQ(unit.GetAbilities(3).size(), 3u);
    EXPECT_EQ(unit.GetAbilities(EAbilityType::Stun, 3).size(), 1u);
}

TEST_F(LookUp, PricesOfABattle) {
    using Table::GameConfig;
    UseSheet("GameConfig",
             "NeedSpawnCost\t10|20|30\nIncreaseSpawnPoint\t2\nSpawnPercentages\t70|25|4|1\nSpawnLevelPlusBounus\t-5|3|"
             "1.5|0.5\n"
             "SpawnLevelNeedCosts\t5|10\nAttackSpeedUpgradeNeedCost\t1|2|3\nEpicShopCost\t8\nLegendSpawnCost\t3\n"
             "AttackDamageUpgradeNeedCost1\t100\nAttackDamageUpgradeIncreaseCost1\t50\nAttackDamageUpgradeMax2\t9\n");
    // The second entry plus the increase per spawn: 20 + 5 * 2 = 30. An index beyond the list,
    // such as 7, takes the last entry.
    EXPECT_EQ(GameConfig::GetSpawnCost(1, 5), 30);
    EXPECT_EQ(GameConfig::GetSpawnCost(7, 0), 30);
    // Each level adds the bonus once: 70 - 2 * 5 = 60, 25 + 2 * 3 = 31, 4 + 2 * 1.5 = 7 and 1 + 2
    // * 0.5 = 2. The bonuses add up to 0, so the sum stays 100.
    EXPECT_EQ(GameConfig::GetSpawnPercentage(2), (std::vector{60.0f, 31.0f, 7.0f, 2.0f}));
    EXPECT_EQ(GameConfig::GetSpawnUpgradeNeedCost(4), 10);
    // Two costs lead through three levels, so the maximum is one more than the length of the list.
    EXPECT_EQ(GameConfig::GetSpawnLevelMax(), 3);
    EXPECT_EQ(GameConfig::GetAttackSpeedUpgradeNeedCost(4), 3);
    // The index 0 selects the columns that end in 1: 100 + 3 * 50 = 250. Likewise index 1 reads
    // AttackDamageUpgradeMax2 in the next check.
    EXPECT_EQ(GameConfig::GetAttackDamageUpgradeNeedCost(0, 3), 250);
    EXPECT_EQ(GameConfig::GetMaxAttackDamageUpgrade(1), 9);
    EXPECT_EQ(GameConfig::GetShopCost(Epic), 8);
    // The sheet has no shop cost for Legend, so it stays 0; LegendSpawnCost belongs to the special
    // spawn alone.
    EXPECT_EQ(GameConfig::GetShopCost(Legend), 0);
    EXPECT_EQ(GameConfig::GetSpecialSpawn(Legend)->Cost, 3);
    EXPECT_FALSE(GameConfig::GetSpecialSpawn(Common));
    // The costs 5 and 10 are thresholds for the total count and aren't summed: 12 already reaches
    // level 2, although 5 + 10 is 15.
    for (auto [count, level] : {std::pair{4, 0}, {5, 1}, {12, 2}}) EXPECT_EQ(GameConfig::GetSpawnLevel(count), level);
    // Progress within the current level: 7 - 5 = 2 out of 10 - 5 = 5.
    EXPECT_EQ(GameConfig::GetSpawnCount(7), std::pair(2, 5));

    UseSheet("UnitConfig", "RareUpgradeNeedCount\t2|4|8\nRareUpgradeNeedGoldCost\t20|40|80\n");
    // Levels start at 1, so three upgrade costs allow level 4. The cost of leaving level n is
    // entry n - 1, and at level 0 or at the maximum it is 0.
    EXPECT_EQ(Table::UnitConfig::GetMaxLevel(Rare), 4);
    EXPECT_EQ(Table::UnitConfig::GetMaxLevel(None), 0);
    EXPECT_EQ(Table::UnitConfig::GetMaxLevel(EUnitGradeType{7}), 0);
    for (auto [level, count] : {std::pair{0, 0}, {1, 2}, {3, 8}, {4, 0}})
        EXPECT_EQ(Table::UnitConfig::GetNeedCount(Rare, level), count);
    EXPECT_EQ(Table::UnitConfig::GetNeedGoldCost(Rare, 2), 40);
}

TEST_F(LookUp, GroupsKeepTheirOrder) {
    UseSheet("Wave", "Id\tWaveGroup\tWaveNumber\n1\t1\t4\n2\t1\t1\n3\t2\t1\n4\t1\t2\n");
    Link<Table::Wave>();
    // The number is a position in the group after sorting by WaveNumber, not the WaveNumber
    // itself: position 3 finds row 1, whose number is 4. Positions below 1 fall back to the first
    // wave, but one past the end gives null.
    for (auto [number, id] : {std::pair{-5, 2}, {0, 2}, {1, 2}, {2, 4}, {3, 1}})
        EXPECT_EQ(Table::Wave::GetWave(1, number)->Id, id);
    EXPECT_EQ(Table::Wave::GetWave(1, 4), nullptr);
    EXPECT_EQ(Table::Wave::GetMaxWave(1), 3);
    EXPECT_EQ(Table::Wave::GetMaxWave(9), 0);

    UseSheet("ChallengeMonster", "Id\tWaveGroup\tStep\n7\t1\t2\n8\t2\t0\n9\t1\t1\n");
    Link<Table::ChallengeMonster>();
    const auto* first = Table::ChallengeMonster::Get(1, 0);
    EXPECT_EQ(first->Id, 7);  // File order decides, not the step.
    EXPECT_EQ(first->Next->Id, 9);
    EXPECT_EQ(first->Next->Next, nullptr);
    // Row 8 exists but belongs to group 2, so the group must match as well as the id.
    EXPECT_EQ(Table::ChallengeMonster::GetByGroupAndId(1, 8), nullptr);

    UseSheet("WaveRoad", "Id\tWaveGroup\tWave\tWaveReward\n1\t1\t20\t[101,5,9]\n2\t1\t5\n3\t1\t10\n");
    Link<Table::WaveRoad>();
    // Unlike ChallengeMonster, this group is sorted, by Wave: 5, 10, 20.
    EXPECT_EQ(Ids(Table::WaveRoad::All(1)), (std::vector{2, 3, 1}));
    // With two arguments Get takes a group and a position from 0, with one argument an id. The
    // third row is row 1, and its fixed reward is the lower bound of 5 to 9.
    EXPECT_EQ(Table::WaveRoad::Get(1, 0)->Next->Next->FixedReward().Count, 5);
    EXPECT_TRUE(Table::WaveRoad::Get(1)->IsEnd(1));
    EXPECT_FALSE(Table::WaveRoad::Get(1)->IsEnd(2));
}

TEST_F(LookUp, TutorialsFollowEachOther) {
    // NextTutorialId takes a number or the name of a step. Row 21 points to 99, which has no row;
    // that ends the chain without a problem being reported by Link.
    UseSheet("Tutorial",
             "Id\tNextTutorialId\tIsHead\tIsInGame\n10\t20\ttrue\ttrue\n20\tTutorialStep_2_1\ttrue\n21\t99\n");
    Link<Table::Tutorial>();
    const auto* second = Table::Tutorial::Get(ETutorial::TutorialStep_2);
    EXPECT_EQ(second->Prev->Id, ETutorial::TutorialStep_1);
    EXPECT_EQ(second->Next->Id, ETutorial::TutorialStep_2_1);
    EXPECT_FALSE(second->Next->HasNext());
    EXPECT_EQ(Ids(Table::Tutorial::InGameTutorials()), std::vector{10});
    // Row 21 is in neither list because it isn't a head. Row 20 is one, even though another
    // tutorial leads to it.
    EXPECT_EQ(Ids(Table::Tutorial::LobbyTutorials()), std::vector{20});
}

TEST_F(LookUp, BannedWordsIgnoreCaseAndFiller) {
    UseSheet("BanWord", "Text\nab\nXY\n坏蛋\nAB\n");
    Link<Table::BanWord>();
    // Other characters may stand between those of a word, even letters as in the fourth text, but
    // the order counts. The text xab is banned although its x could begin XY.
    for (const char* text : {"ab", " a-B ", "xab", "你是坏大蛋", "xxy"})
        EXPECT_TRUE(Table::BanWord::IsBanned(text)) << text;
    for (const char* text : {"", "a", "ba", "蛋坏"}) EXPECT_FALSE(Table::BanWord::IsBanned(text)) << text;
    // Chinese characters and digits pass; an empty name, spaces, punctuation and emoji don't.
    EXPECT_FALSE(Table::NicknameConfig::HasInvalidCharacter("勇士007〇"));
    for (const char* text : {"", "a b", "a!", "😀"})
        EXPECT_TRUE(Table::NicknameConfig::HasInvalidCharacter(text)) << text;
}

TEST(TrieNode, FindsExactWordsAndWordsWithFiller) {
    TrieNode<char> words;
    EXPECT_FALSE(words.Search(""sv));
    for (auto word : {"xy"sv, "ab"sv, "abc"sv}) words.Insert(word);
    EXPECT_TRUE(words.Search("ab"sv) && words.Search("abc"sv));
    EXPECT_FALSE(words.Search("a"sv) || words.Search("abcd"sv));
    // The result holds the positions of the matched characters: a at 1, b at 2, then x is skipped
    // and c is found at 4. The walk goes on past the complete word ab to the longer abc.
    EXPECT_EQ(words.SearchWord("-abxc"sv), (std::vector<size_t>{1, 2, 4}));
    EXPECT_TRUE(words.SearchWord("xabc"sv).empty());  // The walk has entered "xy" and never returns.
}

TEST_F(LookUp, BannedPrefixOfALongerWordMatchesOnlyThatWord) {
    // The last word makes a chain 200,000 nodes deep, so code that recursed once per letter would
    // risk running out of stack here.
    UseSheet("BanWord", "Text\nab\nabc\nv5\n" + std::string(200'000, 'z') + "\n");
    Link<Table::BanWord>();
    EXPECT_FALSE(Table::BanWord::IsBanned("ab"));
    // Matched characters become stars one by one, while the filler between them and the text
    // around them stay.
    EXPECT_EQ(Table::BanWord::Masked("金AB-c!"), "金**-*!");
    // The stars cover abc and then ab-c. The final ab remains, since no c follows it.
    EXPECT_EQ(Table::BanWord::Masked("aabcab-cab"), "a*****-*ab");
    EXPECT_EQ(Table::BanWord::Masked("v 5, v6, V5"), "* *, v6, **");
    EXPECT_EQ(Table::BanWord::Masked("abdc"), "abdc") << "other letters in between make it an ordinary line";
}

TEST_F(LookUp, ItemsRefill) {
    // The clock below is a lambda without captures, which can read this variable because it is
    // static.
    static DateTime now = *DateTime::Of(2024, 1, 1, 12);
    ResetCalculator::Initialize([] { return now; });
    UseSheet("ChargeItem", "Id\tCooltime\tChargeCount\n1\t600\t3\n");
    UseSheet("Item", "Id\n1\n2\n");
    Link<Table::Item>();
    // 1500 seconds hold two whole cooldowns of 600, each worth 3 charges. The result of 6 shows
    // that ChargeCount is an amount per cooldown and no upper limit.
    EXPECT_EQ(Table::Item::Get(1)->Charge->CalculateChargeCount(now - TimeSpan::Seconds(1500)), 6);
    EXPECT_EQ(Table::Item::Get(2)->Charge, nullptr);
}

TEST_F(LookUp, LastLevelRowAppliesToHigherLevels) {
    UseSheet("UserLevel", "Level\tNeedExp\n1\t300\n2\t400\n");
    // Levels below the first row need 0, and level 3 repeats the last row's 400.
    for (auto [level, need] : {std::pair{-1, 0}, {0, 0}, {1, 300}, {2, 400}, {3, 400}})
        EXPECT_EQ(Table::UserLevel::GetNeedExp(level), need);
    UseSheet("WavePass", "Level\tNeedPoint\n1\t30\n2\t40\n");
    EXPECT_EQ(Table::WavePass::GetNeedPassPoint(9), 40);
    EXPECT_TRUE(Table::WavePass::Get(2)->IsEnd() && !Table::WavePass::Get(1)->IsEnd());

    UseSheet("RelicConfig", "UpgradeNeedCount\t1|2|3|4\n");
    // Four costs lead to level 5, where nothing more is needed.
    EXPECT_EQ(Table::RelicConfig::GetMaxLevel(), 5);
    EXPECT_EQ(Table::RelicConfig::GetNeedCount(4), 4);
    EXPECT_EQ(Table::RelicConfig::GetNeedCount(5), 0);
    UseSheet("Relic", "Id\tParameters\tUpgradeParameters\tStatusType\n1\t10|5\t2\tStun\n");
    Link<Table::Relic>();
    // The first upgrade comes at level 2: 10 + 2 * (3 - 1) = 14. The second parameter has no
    // upgrade value and stays 5.
    EXPECT_EQ(Table::Relic::Stuns().at(0)->GetParam(0, 3), 14);
    EXPECT_EQ(Table::Relic::Stuns().at(0)->GetParam(1, 3), 5);

    UseSheet("AchievementQuest", "Id\tNeedCount\nGamePlay\t5|20|100\n");
    const auto* quest = Table::AchievementQuest::Get(EQuest::GamePlay);
    // Steps count from 0, so the last of three is 2; a step beyond it needs 0.
    EXPECT_EQ(quest->GetMaxStep(), 2);
    EXPECT_EQ(quest->GetNeedCount(1), 20);
    EXPECT_EQ(quest->GetNeedCount(3), 0);
    UseSheet("DailyQuestReward", "Id\tNeedPoint\n1\t30\n2\t100\n3\t100\n");
    // Rows 2 and 3 share the greatest NeedPoint, and the earlier one wins.
    EXPECT_EQ(Table::DailyQuestReward::Last()->Id, 2);
}

TEST_F(LookUp, ProductsLinkToTheirShop) {
    UseSheet("Shop", "Id\tIsResettable\n2\ttrue\n3\ttrue\n4\n");
    UseSheet("ShopProduct", "Id\tShopId\n20\t2\n21\t2\n30\t3\n40\t4\n50\t5\n400\t4\n");
    UseSheet("ShopTrigger", "Id\tTriggerContexts_1.TriggerType\tTriggerContexts_1.TriggerParams\n20\tUserLevel\t5|6\n");
    UseSheet("ShopSubscribe", "Id\n");
    UseSheet("ShopConfig", "DailyShopFreeProductIds\t20|30|99\nDailyShopAdsResetCount\t2\n");
    UseSheet("DailyLuck", "Id\tBuffType\tBuffParams\n1\tDailyShopResetCount\t3\n2\tStartPoint\t9\n");
    Link<Table::ShopProduct>();
    // Shops 2 and 3 are resettable, shop 4 isn't and shop 5 has no row. Product 20 is excluded by
    // its trigger; being free doesn't matter, as product 30 shows.
    const std::pair<int, bool> daily[] = {{20, false}, {21, true}, {30, true}, {40, false}, {50, false}};
    for (auto [id, expected] : daily) EXPECT_EQ(Table::ShopProduct::Get(id)->IsDailyProduct(), expected) << id;
    EXPECT_EQ(Ids(Table::Shop::GetProducts(2)), (std::vector{20, 21}));
    // The list keeps a place for 99, which is no product: its pointer is null, shown as 0 by Ids.
    EXPECT_EQ(Ids(Table::ShopConfig::DailyShopFreeProducts()), (std::vector{20, 30, 0}));
    EXPECT_FALSE(Table::ShopProduct::IsTypeOfShopTrigger(Table::ShopTriggerType::SkinType));
    EXPECT_EQ(Table::ShopProduct::Get(20)->Trigger->GetTriggerParams(EShopTriggerType::UserLevel),
              (std::vector{5.0f, 6.0f}));
    EXPECT_TRUE(Table::ShopTrigger::GetShopTriggers(EShopTriggerType::ClearWave).empty());
    // Luck 1 adds its 3 to the configured 2. Luck 2 has another buff type and adds nothing.
    EXPECT_EQ(Table::ShopConfig::GetDailyShopAdsResetCount(1), 5);
    EXPECT_EQ(Table::ShopConfig::GetDailyShopAdsResetCount(2), 2);
}

TEST_F(LookUp, DailyLuckAppliesToBothFormsOfAUnit) {
    UseSheet("PlayerUnit", "Id\tGrade\n5001\tMythical\n5101\tMythical\n5002\tMythical\n5102\tRare\n");
    UseSheet("DailyLuck",
             "Id\tBuffType\tBuffParams\n1\tAttackDamage\t0|15\n2\tAttackDamage\t5001|15\n3\tAttackDamage\t5002|15\n");
    UseSheet("Skill", "Id\n");
    Link<Table::PlayerUnit>();
    // A unit of 0 in BuffParams means any unit, so luck 1 helps even unit 7, which has no row.
    // Lucks 0 and 9 don't exist and give 0.
    const struct {
        int luck, unit;
        float bonus;
    } cases[] = {{0, 5001, 0}, {1, 7, 15}, {2, 5001, 15}, {2, 5101, 15}, {2, 5002, 0}, {3, 5102, 0}, {9, 1, 0}};
    for (auto [luck, unit, bonus] : cases) {
        EXPECT_EQ(Table::DailyLuck::GetUnitStatus(luck, ELuckBuffType::AttackDamage, unit), bonus)
            << luck << ' ' << unit;
        EXPECT_EQ(Table::DailyLuck::GetUnitStatus(luck, ELuckBuffType::AttackSpeed, unit), 0);
    }
    // Two of the same unit become two single rewards, while the 100 of type 101 stay in one piece.
    EXPECT_EQ(Table::Recruit::SelectMany({{2000, 7, 2, 0}, {101, 0, 100, 0}}),
              (std::vector<FixedReward>{{2000, 7, 1, 0}, {2000, 7, 1, 0}, {101, 0, 100, 0}}));
}
