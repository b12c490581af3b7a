/*
 * Exercises the player's record: how it is patched, how its inventory, quests and shop answer
 * queries, and which parts are reset as time passes. Each test writes the small tables it needs
 * with UseSheet, links those whose rows refer to others, fills the role and then moves the clock
 * by assigning to now. The reset calculator reads that clock, so every duration and reset is exact
 * and repeatable. Table rows are kept to the minimum, which means that the expected numbers can be
 * worked out from the sheets in the same test.
 */
#include <gtest/gtest.h>

#include <set>

#include "Data/Tables/Progress.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Waves.h"
#include "Mutator.h"
#include "Protocol/GDRole.h"
#include "Rpc/Kiv.h"
#include "Rpc/KivBytes.h"
#include "Sheets/Sheets.h"

namespace {

// Keeps the parsed ticks and only marks them as China time, so the text is the local time there
// and nothing is shifted.
DateTime At(const char* text) {
    DateTime moment;
    EXPECT_TRUE(moment.Parse(text)) << text;
    return DateTime{moment.ticks, DateTime::Kind::China};
}

struct GDRoleTest : testing::Test {
    MainLoop loop;
    DateTime now = At("2024-03-06 10:00:00");  // a Wednesday
    GDRole role;

    // The calculator calls back into the fixture for the time, so a new value of now takes effect
    // at the next query.
    GDRoleTest() {
        ResetCalculator::Initialize([this] { return now; });
    }

    // A Unix timestamp that many seconds before the test's clock; Ago(0) is now, and moving now
    // later doesn't change stamps already stored.
    int64_t Ago(double seconds) const { return (now - TimeSpan::Seconds(seconds)).UnixSeconds(); }
    // Runs the table's link step and fails the test with the problems it reports. Call it after
    // UseSheet has filled the tables.
    template <class Row>
    static void Link() {
        std::string problems;
        Row::Describe().link(problems);
        EXPECT_EQ(problems, "");
    }
};

using PlayerData = GDRoleTest;
using PlayerResets = GDRoleTest;
using PlayerShop = GDRoleTest;

}  // namespace

// ---- merging --------------------------------------------------------------------------------------------------------

TEST_F(PlayerData, PatchKeepsEntriesInPlace) {
    DataRoot root;
    root.role.lv = 7;
    root.role.units[5001] = {.id = 5001, .level = 3, .quantity = 2, .skins = {1, 2}};
    root.role.items[101] = {.id = 101, .quantity = 500};
    root.role.favoriteUnitIds[5001] = 1;
    root.role.wavePass.wavePassLevel = 4;
    // Taken before the patch, to show later that the entry was changed where it stands and not
    // replaced.
    const GDUnit* unit = root.role.units.Get(5001);

    DataRoot after = root;
    after.role.units[5001].level = 4;
    after.role.items[102].quantity = 9;
    after.role.favoriteUnitIds.clear();
    KivValue patch = KivUtils::Difference(root, after);
    // A changed entry is sent whole, as unit 5001 with its unchanged quantity shows, and a removed
    // one as null. Fields that are equal on both sides, such as lv and wavePass, are left out.
    // Item 102 has id 0 because only its quantity was set.
    EXPECT_EQ(KivUtils::B2J(patch),
              R"({"role":{"units":{"5001":{"id":5001,"level":4,"quantity":2,"curSkin":0,"skins":[1,2]}},)"
              R"("favoriteUnitIds":{"5001":null},"items":{"102":{"id":0,"quantity":9,"lastResetTime":0}}}})");

    KivUtils::B2O(patch, root);
    EXPECT_EQ(root.role.units.Get(5001), unit) << "pointers to entries stay valid";
    EXPECT_EQ(root, after);
}

TEST_F(PlayerData, QueriesSurviveMutatedRecords) {
    UseSheet("PlayerUnit", "Id\tGrade\n1\tMythical\n");
    UseSheet("ChargeItem", "Id\tCooltime\tChargeCount\tMaxCount\n1\t300\t1\t30\n");
    UseSheet("ShopTrigger", "Id\tDuration\tCooltime\n1\t600\t3600\n");
    UseSheet("ShopProduct", "Id\tShopId\tBuyLimit\tCooltime\tCostPrice\n1\t2\t1\t60\t5\n");
    UseSheet("AchievementQuest", "Id\tNeedCount\nLogin\t1|2\n");
    Link<Table::ShopProduct>();
    // The records below put something into many of the role's maps and lists, so that mutations
    // have varied data to damage.
    role.units[1] = role.units[101] = {1, 1, 1, 1, {1}};
    role.relics[1] = {1, 1, 1};
    role.items[1] = {1, 5, Ago(700)};
    role.shopProducts[1] = {1, 1, Ago(10)};
    role.shopTriggers = {{1, 1, Ago(10)}};
    role.dailyShop = {{1, 50, 101, 0, 5}};
    role.achievementQuest.questList = {{EQuest::Login, 1, 2}};
    // One assignment fills both the counter and its timestamp.
    role.statistics["a"] = role.statisticsTime["a"] = Ago(5);
    const std::vector<std::string> corpus = {KivUtils::O2D(role)};
    PlaySeeds([&](Mutator& mutator) {
        for (int i = 0; i < 1000; ++i) {
            GDRole mutated;
            try {
                KivUtils::D2O(mutator.Mutate(corpus[0], corpus), mutated);
            } catch (const KivError&) {
                // Refusing damaged bytes with KivError is correct. Whatever does decode must then
                // get through the queries below, however odd its values are.
                continue;
            }
            // The results don't matter here, only that the calls return.
            mutated.GetTotalUnitLevel(), mutated.GetUnitCurrentSkin(101), mutated.GetPrice(1);
            mutated.CanUpgrade(1), mutated.RelicCanUpgrade(1), mutated.CanBuyProduct(1),
                mutated.achievementQuest.CanReward(EQuest::Login);
            for (const GDShopTriggerItem& offer : mutated.shopTriggers) offer.CanShowTrigger(), offer.CanRetrigger();
            for (auto& [id, product] : mutated.shopProducts) ResetCalculator::Reset(product);
            for (auto& [id, item] : mutated.items) item.Refill();
            mutated.GetStatisticsByWeek("a"), mutated.ResetInviteReward();
        }
    });
}

// ---- inventory ------------------------------------------------------------------------------------------------------

TEST_F(PlayerData, UnitsUpgradeWithCopiesAndGold) {
    UseSheet("PlayerUnit", "Id\tGrade\n1\tRare\n5\tMythical\n");
    // Going from level 1 to 2 takes 2 copies and 20 gold, from 2 to 3 takes 4 and 40. Two steps
    // make level 3 the highest.
    UseSheet("UnitConfig", "RareUpgradeNeedCount\t2|4\nRareUpgradeNeedGoldCost\t20|40\n");
    role.AddUnit(1, 3);
    EXPECT_EQ(role.GetUnitLevel(1), 1);
    EXPECT_EQ(role.GetUnit(1)->quantity, 2) << "the first copy is the unit";
    EXPECT_FALSE(role.CanUpgrade(1)) << "no gold";
    // Item 101 is the gold that upgrades cost.
    role.AddItem(101, 20);
    EXPECT_TRUE(role.CanUpgrade(1));
    role.units[1].level = 3;
    // Plenty of copies and gold, so that only the maximum level can prevent the upgrade.
    role.AddUnit(1, 100);
    role.AddItem(101, 1000);
    EXPECT_TRUE(role.IsMaxLevel(1));
    EXPECT_FALSE(role.CanUpgrade(1));
    EXPECT_FALSE(role.CanUpgrade(5) || role.CanUpgrade(99)) << "not owned, not known";

    role.AddUnit(5, 1);
    EXPECT_TRUE(role.IsUnitNew(5));
    EXPECT_FALSE(role.IsUnitNew(1)) << "only myth units are announced";
    // A second copy ends the unit's status as new.
    role.AddUnit(5, 1);
    EXPECT_FALSE(role.IsUnitNew(5));
    // Unit 1 at level 3 plus unit 5 at level 1.
    EXPECT_EQ(role.GetTotalUnitLevel(), 4);
}

TEST_F(PlayerData, TransformedUnitKeepsItsSkin) {
    role.units[5006] = {.id = 5006, .level = 1, .curSkin = 7};
    role.units[5106] = {.id = 5106, .level = 1, .curSkin = 3};
    EXPECT_EQ(role.GetUnitCurrentSkin(5006), 7);
    // Unit 5106 takes the skin of unit 5006 plus 1000, so 7 becomes 1007. When 5006 wears skin 0,
    // as below, 5106 shows its own skin 3.
    EXPECT_EQ(role.GetUnitCurrentSkin(5106), 1007);
    role.units[5006].curSkin = 0;
    EXPECT_EQ(role.GetUnitCurrentSkin(5106), 3);
}

TEST_F(PlayerData, FavouritesHaveALimit) {
    UseSheet("UnitConfig", "MaxFavoriteUnitCount\t2\n");
    EXPECT_TRUE(role.ToggleFavoriteUnit(1) && role.ToggleFavoriteUnit(2));
    // Adding a third is refused because the limit is 2. Removing one always works at the limit and
    // frees the place that unit 3 takes below.
    EXPECT_FALSE(role.ToggleFavoriteUnit(3));
    EXPECT_TRUE(role.ToggleFavoriteUnit(1));
    EXPECT_FALSE(role.IsFavorite(1));
    EXPECT_TRUE(role.ToggleFavoriteUnit(3));
}

TEST_F(PlayerData, StaminaRefillsInSteps) {
    // One point every 300 seconds, up to 30.
    UseSheet("ChargeItem", "Id\tCooltime\tChargeCount\tMaxCount\n1\t300\t1\t30\n");
    role.AddItem(1, 30);
    // Five hours at full stamina would be 60 points if the time were stored.
    now = now + TimeSpan::Hours(5);
    role.AddItem(1, -5);
    EXPECT_EQ(role.GetItemCount(1), 25) << "full stamina stores no refills";
    auto after = [&](double seconds) {
        now = now + TimeSpan::Seconds(seconds);
        role.items[1].Refill();
        return role.GetItemCount(1);
    };
    EXPECT_EQ(after(299), 25);
    // 299 + 351 = 650 seconds make two steps of 300 and leave 50 over, which complete the next
    // step with the 250 below.
    EXPECT_EQ(after(351), 27);
    EXPECT_EQ(after(250), 28) << "the 50 seconds left over from the last refill count";
    role.AddItem(1, -10);
    // Spending 10 leaves 18, and one full step makes it 19.
    EXPECT_EQ(after(300), 19) << "and are not lost by a battle";
    EXPECT_EQ(after(1e6), 30);
    role.AddItem(1, 20);
    EXPECT_EQ(after(1e6), 50) << "stamina granted above the maximum is kept";

    // The amount doesn't fit into 32 bits; the count stops at the largest value instead of
    // wrapping round.
    role.AddItem(101, int64_t{5'000'000'000});
    EXPECT_EQ(role.GetItemCount(101), INT32_MAX);
}

TEST_F(PlayerData, OnlyQuestsInTheTablesAreCounted) {
    UseSheet("DailyQuest", "Id\tNeedCount\nGamePlay\t3\n");
    UseSheet("AchievementQuest", "Id\tNeedCount\nGamePlay\t5|10\nLogin\t7\n");
    UseSheet("Profile", "Id\tNeedCount\tAchieveType\tAchieveValue\n1\t0\n2\t5\tSpawnUnit\t77\n");
    role.AddQuestCount(EQuest::GamePlay, 3);
    role.AddQuestCount(EQuest::GamePlay, 4);
    role.AddQuestCount(EQuest::Login, 1);
    // TryAds is in neither quest table, so it leaves no entry. Login is only in the achievement
    // table, which gives one daily entry and two achievements.
    role.AddQuestCount(EQuest::TryAds, 1);
    EXPECT_EQ(role.dailyQuest.questList.size(), 1u);
    EXPECT_EQ(role.achievementQuest.questList.size(), 2u);
    EXPECT_TRUE(role.dailyQuest.CanReward(EQuest::GamePlay));
    Find(role.dailyQuest.questList, &GDDailyQuestItem::id, EQuest::GamePlay)->isRewarded = true;
    EXPECT_FALSE(role.dailyQuest.CanReward(EQuest::GamePlay));

    auto& achievement = role.achievementQuest.questList[0];
    // GamePlay stands at 3 + 4 = 7: enough for the first step, which needs 5, but not for the
    // second, which needs 10.
    EXPECT_TRUE(achievement.CanReward());
    achievement.step = 1;
    EXPECT_FALSE(achievement.CanReward());
    role.SetQuestCount(EQuest::GamePlay, 100);
    // Step 2 lies past the last of the two steps, so nothing can be claimed however high the count
    // is.
    achievement.step = 2;
    EXPECT_TRUE(role.achievementQuest.IsEnd(EQuest::GamePlay));
    EXPECT_FALSE(role.achievementQuest.CanReward(EQuest::GamePlay));

    role.SetUnlockCount(1, 0);
    // Four is one short of the 5 that the profile needs, so it isn't new until the next call.
    role.AddUnlockCount(2, 4);
    EXPECT_FALSE(role.IsProfileNew(1)) << "a default avatar";
    EXPECT_FALSE(role.IsProfileNew(2));
    role.AddUnlockCount(2, 3);
    EXPECT_TRUE(role.IsProfileNew(2));
    // The item shows 5, the needed count, although 4 + 3 = 7 were added.
    EXPECT_EQ(*role.GetProfileItem(2), (GDProfileItem{2, EQuest::SpawnUnit, 77, 5, true}));
}

// ---- resets ---------------------------------------------------------------------------------------------------------

TEST_F(PlayerResets, DailyAndWeeklyCountersReset) {
    role.IncStatisticsToday("ads", 2);
    role.IncStatisticsWeek("lives", 5);
    role.IncStatistics("games", 7);
    // The daily counter falls to 0 at midnight and the weekly one at midnight on Monday, 11 March;
    // each is tried one second before and at that moment. The total never resets.
    const struct {
        const char* now;
        int ads, lives;
    } cases[] = {
        {"2024-03-06 23:59:59", 2, 5},
        {"2024-03-07 00:00:00", 0, 5},
        {"2024-03-10 23:59:59", 0, 5},
        {"2024-03-11 00:00:00", 0, 0},
    };
    for (const auto& [time, ads, lives] : cases) {
        now = At(time);
        EXPECT_EQ(role.GetStatisticsByToday("ads"), ads) << time;
        EXPECT_EQ(role.GetStatisticsByWeek("lives"), lives) << time;
        EXPECT_EQ(role.GetStatistics("games"), 7) << time;
    }
    role.IncStatisticsToday("ads");
    // Counting starts again from 0, not from the 2 stored days ago.
    EXPECT_EQ(role.GetStatisticsByToday("ads"), 1);
    role.SetStatistics("old", 3);
    EXPECT_EQ(role.GetStatisticsByToday("old"), 3) << "a counter without a timestamp counts for today";
}

TEST_F(PlayerResets, EachRecordResetsOnItsOwnPeriod) {
    UseSheet("WavePassConfig", "WavePassResetCooltime\t2592000\n");  // 30 days
    UseSheet("Shop", "Id\tIsResettable\n2\ttrue\n7\tfalse\n300\tfalse\n");
    UseSheet("ShopSubscribe", "Id\tDurationDays\n70\t7\n");
    // One product for each way of resetting: 20 is in the daily shop, 70 is a subscription of 7
    // days, 71 has a cooldown of an hour and 72 has none, so it keeps its count. Products 15001
    // and 15002 offer units 5001 and 5002.
    UseSheet(
        "ShopProduct",
        "Id\tShopId\tWeight\tCooltime\tReward_1\n20\t2\t1\t0\t[101,5,5]\n70\t7\t0\t0\n71\t7\t0\t3600\n72\t7\t0\t0\n"
        "15001\t300\t0\t0\t[2000,5001,1,1]\n15002\t300\t0\t0\t[2000,5002,1,1]\n");
    // A single discount with a single weight leaves nothing to chance, so the drawn shop can be
    // compared exactly.
    UseSheet("ShopConfig", "DailyShopMaxCount\t3\nDailyEfficients\t50\nDailyEfficientWeights\t1\n");
    UseSheet("SocialQuest", "Id\tResetType\n1\tDailyReset\n2\tLifeLong\n");
    UseSheet("GameLiveQuest", "id\tresetType\n1\tWeeklyReset\n");
    Link<Table::ShopProduct>();
    // Owning 5001 leaves 5002 as the only myth unit that the weekly offer can choose.
    role.AddUnit(5001, 1);
    // The first call on a new role sets up everything that resets, including the shop and the
    // pass.
    role.Renew();
    EXPECT_EQ(role.weekShop.weekMythId, 5002);
    EXPECT_EQ(role.dailyShop, (std::vector<GDDailyShopItem>{{20, 50, 101, 0, 5}})) << "no more than there is";
    EXPECT_EQ(role.wavePass.wavePassLevel, 1);

    // Gives each counter and claim a value that a reset would visibly change.
    role.adsStaminaCount = 3;
    role.dailyShopAdsResetCount = 1;
    role.dailyQuest.point = 60;
    role.dailyQuest.questList = {{EQuest::GamePlay, 3}};
    role.wavePass.wavePassLevel = 9;
    role.inviteInfo.claimIds[1] = 1;
    for (int id : {20, 70, 71, 72}) role.shopProducts[id] = {id, 1, Ago(0)};
    for (int id : {1, 2}) role.socialQuest[id] = {5, true, Ago(0)};
    role.liveQuest[1] = {1, 5, true, Ago(0)};
    auto bought = [&] {
        std::vector<int> ids;
        for (const auto& [id, product] : role.shopProducts)
            if (product.buyCount) ids.push_back(id);
        return ids;
    };

    GDRole before = role;
    role.Renew();
    EXPECT_EQ(role, before) << "nothing is due";

    // Only 14 hours later, but past midnight: daily parts are due, weekly ones and the
    // subscription are not.
    now = At("2024-03-07 00:00:00");
    role.Renew();
    EXPECT_EQ(role.adsStaminaCount, 0);
    EXPECT_EQ(role.dailyShopAdsResetCount, 0);
    EXPECT_EQ(role.dailyQuest.point, 0);
    // The emptied list starts again with the day's login already counted.
    EXPECT_EQ(role.dailyQuest.questList, (std::vector<GDDailyQuestItem>{{EQuest::Login, 1}}));
    EXPECT_FALSE(role.IsInviteRewarded(1));
    EXPECT_FALSE(role.socialQuest[1].isRewarded);
    EXPECT_TRUE(role.socialQuest[2].isRewarded && role.liveQuest[1].isRewarded);
    EXPECT_EQ(bought(), (std::vector{70, 72})) << "the daily shop and the hourly product were reset";
    EXPECT_EQ(role.weekShop.weekMythId, 5002);

    role.DrawWeeklyMyth(1);
    EXPECT_EQ(role.weekShop.weekMythId, 5002) << "the last one that the player lacks is offered again";

    role.AddUnit(5002, 1);
    // A Tuesday, so Monday's weekly reset has passed, while the subscription has one second left.
    now = At("2024-03-12 23:59:59");
    role.Renew();
    EXPECT_EQ(role.weekShop.weekMythId, -1) << "the player owns every myth unit";
    EXPECT_FALSE(role.liveQuest[1].isRewarded);
    EXPECT_EQ(bought(), (std::vector{70, 72}));
    // Bought on 6 March at 10:00, it ends at midnight, since the day of purchase counts as the
    // first of the seven.
    EXPECT_EQ(ResetCalculator::GetEndDate(role.shopProducts[70]), At("2024-03-13 00:00:00"))
        << "a subscription counts whole days";
    now = At("2024-03-13 00:00:00");
    role.Renew();
    EXPECT_EQ(bought(), std::vector{72});

    EXPECT_EQ(role.wavePass.wavePassLevel, 9);
    // Exactly 30 days after the first Renew, which is when the pass becomes due.
    now = At("2024-04-05 10:00:00");
    role.Renew();
    EXPECT_EQ(role.wavePass.wavePassLevel, 1);
    // The setup by the first Renew was counted too, so this is the second.
    EXPECT_EQ(role.wavePass.resetCount, 2);
    EXPECT_EQ(ResetCalculator::LastReset(role.wavePass), now);
}

// ---- shop -----------------------------------------------------------------------------------------------------------

TEST_F(PlayerShop, LimitsAndOffersDecideWhatCanBeBought) {
    UseSheet("Schedule", "Id\tEndDate\n1\t2024-03-07 00:00:00\n");
    // Trigger 5 refers to schedule 2, which the Schedule sheet lacks.
    UseSheet("ShopTrigger", "Id\tScheduleId\tDuration\tCooltime\n3\t1\t600\t3600\n4\t1\n5\t2\n");
    UseSheet("ShopProduct",
             "Id\tShopId\tBuyLimit\tCanTrigger\n1\t1\t0\n2\t1\t1\n3\t200\t1\ttrue\n4\t400\t1\ttrue\n5\t400\t1\ttrue\n");
    Link<Table::ShopProduct>();
    auto canBuy = [&] {
        std::string ids;
        for (int id = 1; id <= 6; ++id)
            if (role.CanBuyProduct(id)) ids += std::to_string(id);
        return ids;
    };
    // Product 5 is missing because its schedule doesn't exist, and 6 because it isn't in the
    // table.
    EXPECT_EQ(canBuy(), "1234");
    for (int id = 1; id <= 5; ++id) role.shopProducts[id] = {.configId = id, .buyCount = 1};
    // A BuyLimit of 0 means no limit, so only product 1 can be bought again.
    EXPECT_EQ(canBuy(), "1");
    // A triggered offer lets products 3 and 4 be bought once more although their limit is reached.
    for (int id : {2, 3, 4}) role.AddOrSetShopTrigger({id, 1, Ago(10)});
    EXPECT_EQ(canBuy(), "134") << "product 2 has no trigger";
    now = At("2024-03-07 00:00:00");
    // Trigger 3 names the same schedule, yet its product stays on sale; only product 4, in shop
    // 400, depends on it.
    EXPECT_EQ(canBuy(), "13") << "the schedule is over";

    // The offer shows for less than 600 seconds after it was triggered and can be triggered again
    // from 3600 seconds on, so both limits belong to the later state.
    GDShopTriggerItem offer{3, 1, Ago(599)};
    EXPECT_TRUE(offer.CanShowTrigger());
    EXPECT_FALSE(offer.CanRetrigger());
    offer.lastTriggeredTime = Ago(600);
    EXPECT_FALSE(offer.CanShowTrigger());
    offer.lastTriggeredTime = Ago(3600);
    EXPECT_TRUE(offer.CanRetrigger());
    EXPECT_FALSE((GDShopTriggerItem{99}.CanShowTrigger())) << "an unknown trigger";
}

TEST_F(PlayerShop, TodaysPricesRoundToTheEvenNumber) {
    UseSheet("ShopProduct", "Id\tCostPrice\n1\t100\n2\t5\n3\t7\n4\t80\n");
    // Efficient is the percentage taken off: 100 at 30 costs 70. Half of 5 is 2.5 and gives 2,
    // half of 7 is 3.5 and gives 4. Product 4 isn't in today's shop and keeps its full price; an
    // unknown product costs 0.
    role.dailyShop = {{.id = 1, .efficient = 30}, {.id = 2, .efficient = 50}, {.id = 3, .efficient = 50}};
    EXPECT_EQ(role.GetPrice(1), 70);
    EXPECT_EQ(role.GetPrice(2), 2);
    EXPECT_EQ(role.GetPrice(3), 4);
    EXPECT_EQ(role.GetPrice(4), 80);
    EXPECT_EQ(role.GetPrice(99), 0);
}

TEST_F(PlayerShop, TheDailyShopIsDrawnFromItsSeed) {
    std::string products = "Id\tShopId\tSlotIndex\tWeight\tReward_1\n";
    // The weight equals the number of the product, except for product 5, whose weight of 0 must
    // keep it from being drawn.
    for (int i = 1; i <= 12; ++i) products += fmt::format("{}\t2\t{}\t{}\t[101,1,1000]\n", i, i, i == 5 ? 0 : i);
    UseSheet("ShopProduct", products);
    UseSheet("ShopConfig", "DailyShopMaxCount\t6\nDailyEfficients\t10|30|50\nDailyEfficientWeights\t1|1|1\n");
    Link<Table::ShopProduct>();
    std::vector<std::vector<GDDailyShopItem>> drawn;
    // The repeated 7 must give the same shop again, and the largest int is a seed like the others.
    for (int seed : {7, 7, INT32_MAX}) {
        // Product 1 was bought from the old shop; a new draw must clear that purchase.
        role.shopProducts[1] = {.configId = 1, .buyCount = 1};
        role.dailyShop = {{.id = 1}};
        role.DrawDailyShop(seed);
        EXPECT_EQ(role.GetBuyCount(1), 0);
        std::set<int> ids;
        for (const auto& item : role.dailyShop) ids.insert(item.id);
        // Six different products, as many as DailyShopMaxCount asks for.
        EXPECT_EQ(ids.size(), 6u) << "none twice";
        EXPECT_FALSE(ids.contains(5));
        drawn.push_back(role.dailyShop);
    }
    EXPECT_EQ(drawn[0], drawn[1]);
    EXPECT_NE(drawn[0], drawn[2]);
}

// ---- pass, road, battles, mail --------------------------------------------------------------------------------------

TEST_F(PlayerData, PaidPassUnlocksPaidRewards) {
    UseSheet("WavePass", "Level\n1\n2\n3\n");
    GDWavePass pass{.wavePassLevel = 2};
    // Lists the levels with something left to claim, so "12" means levels 1 and 2.
    auto open = [&] {
        std::string levels;
        for (int level = 1; level <= 3; ++level)
            if (pass.CanRewardWavePassItem(level)) levels += std::to_string(level);
        return levels;
    };
    // The pass has reached level 2, so level 3 stays closed.
    EXPECT_EQ(open(), "12");
    EXPECT_EQ(pass.LastWavePassForcusIndex(), -1);
    EXPECT_TRUE(GDWavePassItem{1}.IsFirst() && GDWavePassItem{3}.IsEnd());
    EXPECT_FALSE(GDWavePassItem{2}.IsFirst() || GDWavePassItem{2}.IsEnd());
    pass.wavePassRewarded = {{1, true}, {2, true}};
    EXPECT_EQ(open(), "");
    // An index into the levels counted from 0, so 1 is level 2; with nothing claimed it was -1.
    EXPECT_EQ(pass.LastWavePassForcusIndex(), 1);
    // Paying opens the paid rewards of levels already passed, although their free ones are gone.
    pass.isPaidWavePass = true;
    EXPECT_EQ(open(), "12");
    EXPECT_TRUE(pass.CanRewardWavePassPaidItem(1) && !pass.CanRewardWavePassFreeItem(1));
    pass.wavePassRewarded[0].isPaidRewarded = true;
    EXPECT_EQ(open(), "2");
}

TEST_F(PlayerData, OnlyAFullyClaimedPaidPassEndsEarly) {
    UseSheet("WavePass", "Level\n1\n2\n");
    // The two flags are the free and the paid reward; only level 2's paid one is still open.
    GDWavePass pass{.wavePassRewarded = {{1, true, true}, {2, true, false}}};
    EXPECT_FALSE(pass.CheckEarlyReset());
    // Paying isn't enough while one paid reward remains, and claims don't count while the pass is
    // unpaid.
    pass.isPaidWavePass = true;
    EXPECT_FALSE(pass.CheckEarlyReset());
    pass.wavePassRewarded[1].isPaidRewarded = true;
    EXPECT_TRUE(pass.CheckEarlyReset());
}

TEST_F(PlayerData, LastWaveGroupIsTheHardestPlayed) {
    // A player without battles gets group 1 at wave 0, not an empty result.
    EXPECT_EQ(role.LastWaveGroup(), (GDWaveGroupItem{1, 0}));
    role.waveGroupList = {{2, 12}, {1, 30}};
    // The group counts before the wave: group 2 at wave 12 beats group 1 at wave 30.
    EXPECT_EQ(role.LastWaveGroup(), (GDWaveGroupItem{2, 12}));
}

TEST_F(PlayerData, HardWaveRoadIsClaimedSeparately) {
    UseSheet("WaveRoad", "Id\tWaveGroup\tWave\tWaveReward\n1\t1\t5\t[101,1,1]\n2\t2\t5\t[101,1,1]\n");
    Link<Table::WaveRoad>();
    // Both entries have the same flag set. It settles the road of group 1, but the one of group 2
    // needs its own claim.
    role.waveRoadRewarded = {{1, true}, {2, true}};
    EXPECT_TRUE(role.IsWaveRoadAllRewarded(1));
    EXPECT_FALSE(role.IsWaveRoadAllRewarded(2));
    EXPECT_TRUE(role.IsWaveRoadAllRewarded(3)) << "that group has no wave road";
}

TEST_F(PlayerData, ScoreCountsWavesAndSpeed) {
    UseSheet("Wave", "Id\tWaveGroup\tWaveNumber\tBossMonsterId\n1\t1\t1\t0\n2\t1\t2\t9\n");
    Link<Table::Wave>();
    // Without a boss, 14 seconds still give the full 100 points; after that 20.7 seconds cost 6.7,
    // so 93.3 becomes 93, and at 114 seconds nothing is left. The boss wave starts at 120 and
    // loses 60 in 30 seconds. A wave that wasn't cleared, or isn't in the table, adds nothing.
    const struct {
        GDClearWaveItem wave;
        int score;
    } cases[] = {
        {{1, 0, 14'000, true}, 100}, {{1, 0, 20'700, true}, 93},  {{1, 0, 114'000, true}, 0},
        {{1, 5'000, 0, true}, 100},  {{1, 0, 14'000, false}, 0},  {{2, 0, 0, true}, 120},
        {{2, 0, 30'000, true}, 60},  {{2, 60'000, 0, true}, 220}, {{2, 0, 0, false}, 0},
        {{9, 0, 0, true}, 0},
    };
    for (const auto& [wave, score] : cases) {
        // Reaching wave 12 gives 12 * 10,000 points, to which the score of the one listed wave is
        // added.
        GDInGame battle{.sessionConfig = {.waveGroup = 1}, .waveList = {wave}, .currentWave = 12};
        EXPECT_EQ(battle.CalculateRoomScore(), 120'000 + score) << ToText(wave);
    }
}

TEST_F(PlayerData, GameModeDecidesTheKindOfBattle) {
    // Modes 100 to 103 are tutorials, and all but 100 belong to the second one. Mode 300 is played
    // with the AI. Both kinds are single mode, and only mode 100 lowers the monster limit to 50.
    const struct {
        int mode;
        bool single, tutorial, second, ai;
        int monsters;
    } cases[] = {
        {0, false, false, false, false, 100}, {99, false, false, false, false, 100},
        {100, true, true, false, false, 50},  {101, true, true, true, false, 100},
        {103, true, true, true, false, 100},  {300, true, false, false, true, 100},
    };
    for (const auto& c : cases) {
        GDSessionConfig config{.gameMode = c.mode};
        EXPECT_EQ(config.IsSingleMode(), c.single) << c.mode;
        EXPECT_EQ(config.IsTutorial(), c.tutorial) << c.mode;
        EXPECT_EQ(config.IsTutorialB(), c.second) << c.mode;
        EXPECT_EQ(config.IsAIMode(), c.ai) << c.mode;
        EXPECT_EQ(config.GetMaxMonsterCount(), c.monsters) << c.mode;
    }
    // Mode 102 matches step 5_1 alone, not its neighbour 5 or the first step.
    GDSessionConfig second{.gameMode = 102};
    EXPECT_TRUE(second.IsTutorialBSub(ETutorial::TutorialStep_5_1));
    EXPECT_FALSE(second.IsTutorialBSub(ETutorial::TutorialStep_5) || second.IsTutorialBSub(ETutorial::TutorialStep_1));
}

TEST_F(PlayerData, MailStateDecidesClaimAndDelete) {
    using enum RMailState;
    // Attachments must be claimed before the mail can be deleted, and a mail already marked
    // deleted allows neither. Without attachments there is nothing to claim, and deleting is
    // allowed in both states tried.
    const struct {
        RMailState state;
        bool attachments, receive, remove;
    } cases[] = {
        {newMail, true, true, false},  {read, true, true, false},     {attachmentGot, true, false, true},
        {deleted, true, false, false}, {newMail, false, false, true}, {deleted, false, false, true},
    };
    for (const auto& c : cases) {
        // A mail that expires at this very moment counts as expired. That doesn't change the
        // answer of CanReceiveMail, so a caller must ask IsExpired as well.
        RMailUserMail mail{.expireAt = now.UnixMs(), .state = c.state, .haveAttachments = c.attachments};
        EXPECT_EQ(mail.CanReceiveMail(), c.receive);
        EXPECT_EQ(mail.CanDeleteMail(), c.remove);
        EXPECT_TRUE(mail.IsExpired());
    }
}
