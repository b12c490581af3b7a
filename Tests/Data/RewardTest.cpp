/*
 * Checks the way from a table cell to the items a player gets: ParseCell turns text into a Reward,
 * and Rewards::GetReward rolls a list of them with a seed. Some types also draw from the unit,
 * relic and box tables, which the test supplies as small sheets. The last test covers the
 * shortening of numbers and strings.
 */
#include <gtest/gtest.h>

#include "Data/Cell.h"
#include "Data/RewardRoll.h"
#include "Data/ShortTexts.h"
#include "Data/Tables/Items.h"
#include "Engine/MainLoop.h"
#include "Sheets/Sheets.h"

namespace {

std::vector<FixedReward> Given(const std::vector<const char*>& cells, int seed,
                               const RewardParameters& parameters = {}) {
    std::vector<Reward> rewards;
    for (const char* cell : cells) rewards.push_back(ParseCell<Reward>(cell));
    return Rewards::GetReward(rewards, seed, parameters);
}

std::vector<int> Ids(const std::vector<FixedReward>& rewards) {
    std::vector<int> ids;
    for (const FixedReward& reward : rewards) ids.push_back(reward.ItemId);
    return ids;
}

}  // namespace

TEST(Reward, ParsesATableCell) {
    // Rewards and weights alternate between the bars, and spaces around the numbers are ignored.
    // The weight lands in the last field of RewardExpress.
    Reward either = ParseCell<Reward>(" [101, 5 ,10]|30|[500,2,1,3,2,5]|70");
    ASSERT_EQ(either.RewardExpresses.size(), 2u);
    EXPECT_EQ(either.RewardExpresses[0],
              (RewardExpress{.ItemType = 101, .StartCount = 5, .EndCount = 10, .Weight = 30}));
    EXPECT_EQ(either.RewardExpresses[1], (RewardExpress{500, 2, 1, 3, 2, 5, 70}));
    EXPECT_EQ(ParseCell<Reward>("101,5,10"), ParseCell<Reward>("[101,5,10]|"));
    EXPECT_FALSE(ParseCell<Reward>("|"));
    // A fixed reward isn't rolled: its count is the lower bound of the last pair, here 2 of 2 to
    // 5.
    EXPECT_EQ(ParseCell<Reward>("[500,2,1,3,2,5]").GetFixedReward(), (FixedReward{500, 2, 2, 0}));

    const std::pair<const char*, const char*> broken[] = {
        {"[101,1,1]|10|[102,1,1]", "weight是空还是错."},
        {"gold", "itemType 解析失败."},
        {"[999,1,1]", "Context找不到 : [999,1,1]"},
        {"[101,5]", "长度 3 必须. [101,5] needs 3 fields: type, least, greatest"},
        {"[200,5,1,1,1]", "长度 4 必须."},
        {"[101,x,1]", "数数 解析失败"},
        {"[101,1,1]|often", "often is no number"},
        {"[101,1,1]|[102,1,1]", "[102,1,1] is no number. A reward's chance or weight follows it"},
    };
    for (auto [cell, problem] : broken) {
        try {
            ParseCell<Reward>(cell);
            // Reached only if the parser accepts a broken cell.
            ADD_FAILURE() << cell;
        } catch (const std::exception& error) {
            EXPECT_TRUE(std::string_view(error.what()).contains(problem)) << error.what();
        }
    }
}

TEST(Reward, SameSeedGivesSameRoll) {
    // The exact counts pin down the order of random draws, so one draw more or less in the roll
    // can break them.
    EXPECT_EQ(Given({"[101,10,20]|50", "[101,10,20]|30|[102,10,20]|70"}, 7),
              (Rewards::List{{101, 0, 15, 0}, {102, 0, 16, 0}}));
    // The two rewards of type 101 merge into 5 + 3 = 8 at the place of the first. Equal types with
    // different ids stay apart.
    EXPECT_EQ(Given({"[101,5,5]", "[2000,7,1,1]", "[101,3,3]", "[2000,8,1,1]"}, INT32_MAX),
              (Rewards::List{{101, 0, 8, 0}, {2000, 7, 1, 0}, {2000, 8, 1, 0}}));
    int given = 0;
    for (int seed = 0; seed < 1000; ++seed) given += !Given({"[101,1,1]|30"}, seed).empty();
    // Of 1000 rolls at 30 percent about 300 succeed, with a standard deviation of about 14.5, so
    // 50 is more than three of them.
    EXPECT_NEAR(given, 300, 50);
}

TEST(Reward, DrawsFromTheTables) {
    MainLoop loop;
    UseSheet("PlayerUnit",
             "Id\tGrade\tIsOwnable\n1\tRare\ttrue\n2\tRare\ttrue\n3\tRare\tfalse\n4\tRare\ttrue\n"
             "11\tMythical\ttrue\n12\tMythical\ttrue\n");
    UseSheet("Relic", "Id\tIsDisable\n51\t\n52\ttrue\n53\t\n");
    UseSheet("Box", "Id\tGroup\tLevel\tReward_2\n1\t9\t2\t[101,20,20]\n2\t9\t1\t[101,10,10]\n3\t7\t1\t[300,7,1,1]\n");
    Table::Box::LinkAll();

    for (int seed = 0; seed < 50; ++seed) {
        // Unit 3 has the right grade but isn't ownable, so it must never be drawn.
        for (int id : Ids(Given({"[500,1,0,0,5,5]"}, seed))) EXPECT_TRUE(id == 1 || id == 2 || id == 4);
        EXPECT_EQ(Ids(Given({"[500,1,1,1,5,5]"}, seed)).size(), 1u);  // one kind, merged
        // Unit 11 is passed over as owned, which leaves 12 as the one other Mythical unit.
        EXPECT_EQ(Ids(Given({"[600,1,1]"}, seed, {.Owned = {{11, 1}}})), std::vector{12});
        EXPECT_EQ(Given({"[600,1,1]"}, seed, {.Owned = {{11, 12}}}).size(), 1u);
        for (int id : Ids(Given({"[400,3,3]"}, seed))) EXPECT_NE(id, 52);
    }
    // Box group 9 has levels 1 and 2. Level 0 uses the lowest and 99 the highest, and the 3 in the
    // cell doesn't multiply the gold.
    for (auto [level, gold] : {std::pair{0, 10}, {1, 10}, {2, 20}, {99, 20}}) {
        EXPECT_EQ(Given({"[300,9,3,3]"}, 1, {.Level = level}), (Rewards::List{{101, 0, gold, 0}}));
    }
    EXPECT_TRUE(Given({"[300,8,1,1]", "[500,3,1,1,9,9]"}, 1).empty());  // no such box, no such units
    EXPECT_TRUE(Given({"[300,7,1,1]"}, 1).empty());                     // a box that contains itself
}

TEST(ShortTexts, AbbreviateNumbersAndTruncateStrings) {
    // A unit takes over only above its threshold, so exactly 1000 and 1,000,000 keep the smaller
    // one. Whole numbers lose the decimals of millions, while a float keeps them.
    EXPECT_EQ(ToShortString(1000), "1000");
    EXPECT_EQ(ToShortString(1500), "1.5K");
    EXPECT_EQ(ToShortString(1'000'000), "1000K");
    EXPECT_EQ(ToShortString(2'500'000), "2M");
    EXPECT_EQ(ToShortString(2'500'000.0f), "2.5M");
    EXPECT_EQ(ToShortString(int64_t{7'000'000'000}), "7B");
    // Positions count characters, not bytes. A length beyond the end is cut off, and a negative or
    // exhausted start gives an empty string.
    EXPECT_EQ(SafeSubString("金色的龙", 1, 2), "色的");
    EXPECT_EQ(SafeSubString("abc", 1, 10), "bc");
    EXPECT_EQ(SafeSubString("abc", -1, -1), "");
    EXPECT_EQ(SafeSubString("abc", 3, 1), "");
}
