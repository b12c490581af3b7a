/*
 * Compares formatted numbers, dates and time spans with the exact text expected, using patterns in
 * the style of .NET. A pattern that can't be read is shown unchanged instead of throwing, so a
 * mistake in a text stays visible to the player without stopping the game.
 */
#include <gtest/gtest.h>

#include "Engine/Format.h"

TEST(Format, FormatsNumbers) {
    // Rounding works on the decimal digits, with halves going away from zero: 1.005 gives 1.01
    // although its binary value lies slightly below, and 0.125 gives 13%. A result that rounds to
    // zero loses its minus sign. Floats drop the noise of arithmetic, so 11.3f - 10 shows 1.3.
    // INT64_MIN is included because its positive counterpart doesn't fit into int64_t.
    struct {
        std::string_view format;
        FormatValue value;
        std::string_view shown;
    } cases[] = {
        {"{0}", 2.5f, "2.5"},
        {"{0}", 11.3f - 10, "1.3"},
        {"{0}", 0.1 + 0.2, "0.3"},
        {"{0}", 0.00025f, "0.00025"},
        {"{0}", 123456789.0f, "123456792"},
        {"{0}", 100000.0, "100000"},
        {"{0}", int64_t{-7}, "-7"},
        {"{0}", true, "True"},
        {"{0:0}", 2.5, "3"},
        {"{0:0}", -0.4, "0"},
        {"{0:0}", 0.5, "1"},
        {"{0:0}", 9.5, "10"},
        {"{0:00}", int64_t{7}, "07"},
        {"{0:0.#}", 10.0f, "10"},
        {"{0:0.#}", 0.35f, "0.4"},
        {"{0:0.#}", 99.96, "100"},
        {"{0:0.#}", 0.04, "0"},
        {"{0:0.##}", 1.005, "1.01"},
        {"{0:0.##}", 0.1 + 0.2, "0.3"},
        {"{0:0.0}", int64_t{3}, "3.0"},
        {"{0:0.###}", 0.0005, "0.001"},
        {"{0:0.}", 59.7, "60"},
        {"{0:#.##}", 0.25, ".25"},
        {"{0:.0}", 12.34, "12.3"},
        {"{0:#}", int64_t{0}, ""},
        {"{0:0%}", 0.125, "13%"},
        {"{0:0.#}%", 12.5, "12.5%"},
        {"{0:#,##0}", int64_t{1234567}, "1,234,567"},
        {"{0:#,##0.0}", 999.96, "1,000.0"},
        {"{0:N0}", int64_t{-1234567}, "-1,234,567"},
        {"{0:N0}", int64_t{999}, "999"},
        {"{0:F2}", 3.14159, "3.14"},
        {"{0:F0}", 1e20, "100000000000000000000"},
        {"{0:N0}", INT64_MIN, "-9,223,372,036,854,775,808"},
        {"{0:X2}", int64_t{10}, "0A"},
        {"{0:x4}", int64_t{255}, "00ff"},
        {"{0:0 'Lv'\\0}", int64_t{5}, "5 Lv0"},
        {"[{0,5}]", int64_t{42}, "[   42]"},
        {"[{0,-4}]", std::string("金币"), "[金币  ]"},
        {"{0:0.0}", std::numeric_limits<double>::infinity(), "Infinity"},
    };
    for (const auto& c : cases) EXPECT_EQ(FormatText(c.format, {&c.value, 1}), c.shown) << c.format;
}

TEST(Format, LeavesBadPatternsAlone) {
    for (std::string_view bad :
         {"{1}", "{", "}", "a{0", "{x}", "{-1}", "{0:Q2}", "{0,99999999}", "{0:'open}", "{99999999999}", "{}"}) {
        EXPECT_EQ(Format(bad, 5), bad);
        const FormatValue five = int64_t{5};
        // Format hides the failure by returning the pattern; this variant reports it to the
        // caller.
        EXPECT_FALSE(TryFormatText(bad, {&five, 1})) << bad;
    }
    // In a time span's pattern the colon has to be escaped, so this one counts as unreadable.
    EXPECT_EQ(Format("{0:mm:ss}", TimeSpan::Seconds(5)), "{0:mm:ss}");
    // Doubled braces stand for literal ones: "{{{1}}}" is a brace, the second value and a brace. A
    // value may be used more than once.
    EXPECT_EQ(Format("第{0}波 {{{1}}} {0}", 3, "x"), "第3波 {x} 3");
}

TEST(Format, FormatsTimes) {
    // One day, 02:03:04 and a half second. The patterns below drop the parts they don't name, so
    // "hh" shows 2 and not 26, and the half second is cut off, not rounded.
    TimeSpan span = TimeSpan::Days(1) + TimeSpan::Seconds(2 * 3600 + 3 * 60 + 4.5);
    EXPECT_EQ(Format("{0:hh\\:mm\\:ss}", span), "02:03:04");
    EXPECT_EQ(Format("{0:d' 天'}", span), "1 天");
    EXPECT_EQ(Format("{0}", span), "1.02:03:04.5000000");
    // The sign isn't part of a custom pattern, so minus 61 seconds shows as plain 01:01.
    EXPECT_EQ(Format("{0:mm\\:ss}", -TimeSpan::Seconds(61)), "01:01");
    DateTime moment = *DateTime::Of(2024, 3, 5, 0, 7, 9);
    // Hour 0 is 12 in the "h" form with AM, and 00 in the "HH" form below.
    EXPECT_EQ(Format("{0:yyyy年M月d日 tt h:mm}", moment), "2024年3月5日 AM 12:07");
    EXPECT_EQ(Format("{0:yyyy/MM/dd HH:mm:ss}", moment), "2024/03/05 00:07:09");
}
