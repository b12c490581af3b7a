// The shop's rules that need no widgets: the spelling of prices and the shell game.
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "OutGame/Yuan.h"
#include "Screens/Shop/CupGame.h"

// Checks the shop's pure functions: amounts in hundredths of a yuan become text, and a cup game is
// dealt, shuffled and drawn without a screen. Deal picks the units, NextSwap and Finish change
// which cup stands where, and OnArc places a cup on its way. Randomness comes from seeds passed
// in, so a failing case repeats.
TEST(YuanTest, SpellsPlainPrices) {
    EXPECT_EQ(Yuan(600), "6元");
    EXPECT_EQ(Yuan(6450), "64.5元");
    EXPECT_EQ(Yuan(650, YuanStyle::Symbol), "¥6.5");
}

TEST(YuanTest, SpellsPackagePrices) {
    struct Case {
        float usd, sale;
        const char *price, *before;
    };
    // The price before a sale is usd / (1 - sale / 100): 600 at 65 gives 1714, spelled 17.14元, and
    // 1200 at 55 gives 2667, spelled 27元. At 100 the divisor would be zero, so a fixed text stands
    // in, and above 100 there is no price.
    for (auto [usd, sale, price, before] : {Case{0, 0, "None", "None"},
                                            {0, 100, "None", "None"},
                                            {990, 0, "9.9元", "9.9元"},
                                            {1000, 0, "10元", "10元"},
                                            {1099, 0, "11元", "11元"},
                                            {600, 50, "6元", "12元"},
                                            {600, 65, "6元", "17.14元"},
                                            {1200, 55, "12元", "27元"},
                                            {600, 100, "6元", "648元"},
                                            {600, 120, "6元", "None"}}) {
        EXPECT_EQ(Yuan(usd, YuanStyle::Package), price);
        EXPECT_EQ(YuanBeforeSale(usd, sale), before) << usd << " at " << sale;
    }
}

TEST(CupGameTest, DealsTheGrantedUnitAndTwoOthers) {
    const std::vector<int> myths{1, 2, 3, 4, 5};
    std::set<int> decoys;
    std::set<ptrdiff_t> places;
    for (int seed = 0; seed < 100; ++seed) {
        std::vector<int> units = CupGame::Deal(3, myths, seed, seed * 31);
        ASSERT_EQ(std::set(units.begin(), units.end()).size(), 3u);
        ASSERT_EQ(std::ranges::count(units, 3), 1);
        EXPECT_EQ(units, CupGame::Deal(3, myths, seed, seed * 31));
        // The granted unit goes in as well, so the set must reach all five units, not four.
        decoys.insert(units.begin(), units.end());
        places.insert(std::ranges::find(units, 3) - units.begin());
    }
    EXPECT_EQ(decoys.size(), myths.size());
    EXPECT_EQ(places.size(), 3u);
    EXPECT_EQ(CupGame::Deal(3, {3}, 1, 2), std::vector<int>{3});
}

TEST(CupGameTest, SlotsAndDrawOrderFollowTheSwaps) {
    for (int32_t seed : {0, 77, std::numeric_limits<int32_t>::max() - 5}) {  // The last one wraps around.
        CupGame game(3);
        std::vector<int> table{0, 1, 2};  // The cup in each slot.
        std::set<std::pair<int, int>> pairs;
        for (int round = 0; round < 60; ++round) {
            CupGame::Swap swap = game.NextSwap(seed);
            ASSERT_NE(swap.source, swap.destination);
            pairs.insert(std::minmax(swap.source, swap.destination));
            // A swap names cups, not slots, so the table is searched for both before their places
            // are exchanged.
            std::iter_swap(std::ranges::find(table, swap.source), std::ranges::find(table, swap.destination));
            game.Finish(swap);
            for (int slot = 0; int cup : table) {
                ASSERT_EQ(game.CupAt(slot), cup);
                // Slot 0 has draw order 2 and slot 2 has 0. The slot advances only here, after
                // both checks have used it.
                ASSERT_EQ(game.DrawOrderOf(cup), 2 - slot++);
            }
        }
        EXPECT_EQ(pairs.size(), 3u);
    }
}

TEST(CupGameTest, CupsPassOnOppositeSidesAndEndOnTheirSlots) {
    const Vec2 a{-100, 10}, b{100, 10};
    // Halfway is (0, 10). The height of 30 is added in one direction and subtracted in the other,
    // which keeps swapping cups apart.
    EXPECT_EQ(CupGame::OnArc(a, b, 0.5f, 30), Vec2(0, 40));
    EXPECT_EQ(CupGame::OnArc(b, a, 0.5f, 30), Vec2(0, -20));
    // Progress beyond 1 is held at the destination.
    EXPECT_EQ(CupGame::OnArc(a, b, 1.4f, 0), b);
    EXPECT_EQ(CupGame::OnArc(a, a, 0.5f, 30), a);
}
