/*
 * Checks text in two ways: by measuring, through preferred sizes, caret positions and links, and
 * by drawing it and counting pixels. Measuring works without a screen or a camera, so the fixture
 * sets up neither, and the tests that look at pixels open their own. The label's fields are
 * changed directly between checks, so measurements and drawing must follow them without being
 * told.
 */
#include <gtest/gtest.h>

#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Draw/Text.h"
#include "Engine/Log.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Label.h"

namespace {

struct LabelTest : testing::Test {
    MainLoop loop;
    Node& node = Service<Stage>().Root().AddChild("text");
    Label& label = node.Add<Label>();

    LabelTest() {
        label.Apply({.text = "", .size = 20});
        // The node is centred on its position, so its text area reaches from -100 to 100.
        node.SetSize({200, 50});
    }
    float Width(std::string_view markup) {
        label.SetText(std::string(markup), true);
        return label.PreferredSize().x;
    }
    // Draws a frame first, so each call also moves the label on by one frame.
    size_t Ink() {  // pixels that are not black
        loop.Step(RealMs(25));
        std::vector<uint32_t> pixels = Service<Screen>().ReadPixels();
        return pixels.size() - static_cast<size_t>(std::ranges::count(pixels, 0xFF000000u));
    }
};

TEST_F(LabelTest, ReadsMarkupAndNothingElse) {
    float plain = Width("塔防");
    // Known tags take up no width, and neither does a closing tag that was never opened.
    EXPECT_EQ(Width("<color=#FF0000>塔</color><link=7>防</link></b>"), plain);
    EXPECT_GT(Width("<size=200%>塔防</size>"), plain * 1.9f);
    EXPECT_GT(Width("塔<3防"), plain * 1.4f) << "no tag";
    EXPECT_EQ(Width("<br>塔防"), plain);

    // The value holds a tag on purpose. If it were read as markup, its characters would vanish and
    // leave one large character; the tolerance of 20 allows for the bold type.
    label.SetMarkup("<b>{0}</b>", "<size=90>塔");
    float escaped = label.PreferredSize().x;
    label.Set("<size=90>塔");
    EXPECT_NEAR(escaped, label.PreferredSize().x, 20) << "values are escaped";
    // Bytes that aren't valid UTF-8 must still give something to show.
    label.SetText("\xFF\xE5 broken");
    EXPECT_GT(label.PreferredSize().x, 0);
}

TEST(LabelFontTest, IsFoundInAChineseLocale) {       // It has a Chinese name there.
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // A process keeps the locale in which it has used fonts first.
    // Runs in a process of its own, which the "threadsafe" style starts afresh. The locale is set
    // before fonts are touched, and the exit code is 1 if anything was logged.
    auto draw = [] {
        setenv("LC_ALL", "zh_CN.UTF-8", 1);
        MainLoop loop;
        bool complains = false;
        Subscription listening = Log::Listen([&](LogLevel, const std::string&) { complains = true; });
        TextBlock("塔防", false, {});
        std::_Exit(complains);
    };
    EXPECT_EXIT(draw(), testing::ExitedWithCode(0), "");
}

TEST_F(LabelTest, BoldKeepsTheGapsOfDenseCharacters) {
    Service<Screen>().OpenHidden(200, 200);
    Service<Stage>().Root().AddChild("camera").Add<Camera>().size = 100;
    label.color = Color::Rgb(0xFFFFFF);
    label.size = 100;
    // Counts the changes from dark to light down column 85. If bold type closed the gap between
    // two strokes, they would count as one and the number would drop.
    auto strokes = [&](std::string text) {  // crossed from top to bottom, left of the character's middle
        label.SetText(std::move(text), true);
        loop.Step(RealMs(25));
        auto pixels = Service<Screen>().ReadPixels();
        int count = 0;
        // Starts at 1 because each row is compared with the one above it.
        for (size_t y = 1; y < 200; ++y) {
            auto isLight = [&](size_t row) { return (pixels[row * 200 + 85] & 0xFF) > 128; };
            count += isLight(y) && !isLight(y - 1);
        }
        return count;
    };
    int thin = strokes("量");
    EXPECT_GT(thin, 5);
    EXPECT_EQ(strokes("<b>量</b>"), thin);
    label.bold = true;
    EXPECT_EQ(strokes("量"), thin);
}

TEST_F(LabelTest, OutlinedTextStaysLightWhenSmall) {
    Service<Screen>().OpenHidden(200, 200);
    Service<Stage>().Root().AddChild("camera").Add<Camera>().size = 100;
    label.Apply({.text = "守卫 12/30",
                 .size = 30,
                 .color = Color::Rgb(0xFFFFFF),
                 .outline = Color::Rgb(0),
                 .bold = true,
                 .fit = Label::Fit::Shrink});
    // Divides the light pixels by the area of the shown text, which makes different sizes
    // comparable. Height decides the size here, since the label shrinks to fit.
    auto lightPart = [&](float height) {
        node.SetHeight(height);
        loop.Step(RealMs(25));
        auto light = std::ranges::count_if(Service<Screen>().ReadPixels(), [](uint32_t p) { return (p & 255) > 150; });
        return static_cast<float>(light) / (label.ShownSize().x * label.ShownSize().y);
    };
    float large = lightPart(50);
    // If the dark outline kept its width while the letters shrank, it would eat up their light
    // part.
    for (float height : {22, 20, 18, 16, 14}) EXPECT_GT(lightPart(height), large * 0.9f) << height;
}

TEST_F(LabelTest, FindsLinks) {
    label.SetMarkup("攻击 <link=skill_1>火球</link> 伤害");
    // Away from the origin, so that the test notices if positions were taken relative to the node.
    node.SetPosition(Vec2(500, 300));
    auto at = [&](float x) { return label.LinkAt(node.WorldCenter() + Vec2(x, 0)); };
    EXPECT_EQ(at(0), "skill_1");
    EXPECT_EQ(at(-45), "");
    // The text is about 130 units wide, so 90 lies beside it but still within the node's 100.
    EXPECT_EQ(at(90), "") << "beside the text";
}

TEST_F(LabelTest, FitsItsRectangle) {
    std::string text = "守护城堡的英雄们每天都要战斗很多很多次";
    label.SetText(text);
    // 19 characters of size 20 need about 380 units, nearly twice the node's width.
    EXPECT_GT(label.PreferredSize().x, 300);
    label.wrap = true;
    EXPECT_EQ(label.PreferredSize().x, 200);
    EXPECT_GT(label.PreferredSize().y, 40) << "two lines";
    node.SetWidth(100);
    EXPECT_GT(label.PreferredSize().y, 80) << "follows the node";
    node.SetWidth(200);
    label.wrap = false;
    label.fit = Label::Fit::Shrink;
    EXPECT_GT(label.PreferredSize().x, 300) << "its preferred size";
    // Shrinking leaves the preferred size alone, so the caret behind the last character shows the
    // real size: it must lie within the node's right edge at 100.
    EXPECT_LT(label.CaretAt(text.size()).min.x, 101) << "its actual size";
}

TEST_F(LabelTest, KeepsOneLineInItsMeasuredWidth) {
    label.SetText("第12波 Lv.7 勇者");
    // The uneven steps try many fractional sizes, where a width rounded down would push the last
    // character onto a second line.
    for (float size = 11; size < 90; size += 3.7f) {
        label.size = size;
        label.wrap = false;
        Vec2 line = label.PreferredSize();
        node.SetWidth(line.x);
        label.wrap = true;
        EXPECT_EQ(label.PreferredSize().y, line.y) << size;
    }
}

TEST_F(LabelTest, ReportsCaretPositions) {
    label.align = Label::Align::Left;
    label.SetText("a塔👨‍👩‍👧b");
    // Positions are byte offsets: 1 for "a", 3 for the Chinese character, and 18 for the family,
    // which is three emojis of 4 bytes and two joiners of 3.
    std::vector<size_t> stops{0};
    while (stops.back() < label.Text().size()) stops.push_back(label.Step(stops.back(), 1));
    EXPECT_EQ(stops, (std::vector<size_t>{0, 1, 4, 22, 23})) << "a family emoji is one character";
    EXPECT_EQ(label.Step(22, -1), 4u);
    // Steps beyond the end stop there.
    EXPECT_EQ(label.Step(23, 5), 23u);
    for (size_t stop : stops) EXPECT_EQ(label.IndexAt(label.CaretAt(stop).Center()), stop);
    EXPECT_EQ(label.IndexAt({999, 0}), 23u);
    EXPECT_FLOAT_EQ(label.CaretAt(0).min.x, -100);
    label.SetText("");
    // An empty text still has a caret about as high as a line.
    EXPECT_GT(label.CaretAt(0).size.y, 15);
}

TEST_F(LabelTest, PaintsOnlyWhatChanges) {
    Service<Screen>().OpenHidden(400, 400);
    auto& camera = Service<Stage>().Root().AddChild("camera").Add<Camera>();
    camera.size = 200;
    EXPECT_EQ(Ink(), 0u);
    label.color = Color::Rgb(0xFFFFFF);
    label.Set("塔防");
    size_t ink = Ink();
    EXPECT_GT(ink, 200u);
    node.SetScale(2);
    // Twice the scale covers about four times the area. The first frame may still show the old
    // picture enlarged, so the final amount is taken from the next one.
    EXPECT_GT(Ink(), ink * 3) << "stretched";
    size_t sharp = Ink();
    EXPECT_EQ(Ink(), sharp);
    // A change of the colour alone must reach the screen too.
    label.color.a = 0;
    EXPECT_EQ(Ink(), 0u);
}

}  // namespace
