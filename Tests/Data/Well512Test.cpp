/*
 * Pins the exact output of the generator and of the helpers built on it, because any other number
 * for the same seed would change every roll derived from it.
 */
#include <gtest/gtest.h>

#include "Data/Well512.h"

TEST(Well512, MatchesTheReferenceSequence) {
    Well512 one(1);
    EXPECT_EQ(one.Next(), 204323235);
    EXPECT_EQ(one.Next(), 1858299644);
    EXPECT_EQ(one.Next(), 1089373338);
    EXPECT_EQ(Well512(0).Next(), 1256448078);
    Well512 negative(-5);
    // Discards 999 values, so the check below sees the thousandth.
    for (int i = 1; i < 1000; ++i) negative.Next();
    EXPECT_EQ(negative.Next(), 872695168);

    Well512 percent(1);
    // The raw value modulo the width: 204323235 % 100 is 35, and the next two raw values end in 44
    // and 38.
    EXPECT_EQ(percent.Next(0, 100), 35);
    EXPECT_EQ(percent.Next(0, 100), 44);
    EXPECT_EQ(percent.Next(0, 100), 38);
    EXPECT_EQ(Well512(1).NextFloat(), 0.095145419f);
    Vec2 direction = Well512(3).NextDirection();
    EXPECT_FLOAT_EQ(direction.x, 0.6813525f);
    EXPECT_FLOAT_EQ(direction.y, -0.05782764f);
}

TEST(Well512, HandlesUnusualRanges) {
    EXPECT_EQ(Well512(1).Next(0), 204323235);
    EXPECT_EQ(Well512(1).Next(-1), 0);
    // An empty range skips the modulo and adds the lower bound to the raw value: 204323235 + 7.
    EXPECT_EQ(Well512(1).Next(7, 7), 204323242);
    EXPECT_EQ(Well512(1).Next(5, 4), 5);
    EXPECT_GE(Well512(1).Next(INT32_MIN, INT32_MAX), INT32_MIN);
}

TEST(RandomExtensions, RollOnceFromASeed) {
    using namespace RandomExtensions;
    EXPECT_EQ(Shuffle(std::vector{0, 1, 2, 3, 4, 5, 6, 7}, 42), (std::vector{7, 4, 0, 1, 2, 3, 6, 5}));
    EXPECT_EQ((Random(std::vector{5, 6, 7}, 1)), 5);
    EXPECT_EQ(Random(std::vector<const char*>{}, 1), nullptr);
    EXPECT_EQ(RandomRatio({30, 70}, 8), 1);
    // An entry of weight 0 is not picked while another has weight.
    EXPECT_EQ(RandomRatio({0, 5}, 3), 1);
    EXPECT_EQ(RandomRatio({0, 0}, 3), 0);
    EXPECT_EQ(RandomRatio({}, 3), 0);
}
