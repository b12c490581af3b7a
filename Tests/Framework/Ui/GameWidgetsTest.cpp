/*
 * Builds widgets from small pieces of layout JSON, drives them through their public calls and
 * reads back what they show, such as texts, colours, positions and cell counts. Time moves when a
 * test steps it through Frames or Seconds, so a check before a step sees the immediate effect and
 * one after it sees the progress of an animation. LineParam, LineView and LinesView form a minimal
 * list, in which the number in a record tells a test what cell it has found.
 */
#include "Engine/Ui/TextInput.h"
#include "Framework/Extensions.h"
#include "Framework/TrailEffect.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/LoopScrollView.h"
#include "Framework/Ui/ValueTextView.h"
#include "Framework/Ui/Widgets.h"
#include "ScreenTest.h"

namespace {

struct GameWidgetsTest : ScreenTest {
    Node& layer = canvas.views.layer;
    template <class T>
    T& Add(std::string_view json) {
        // The layout must contain a T, since the result of the search is dereferenced unchecked.
        // The node stays in the scene, so the reference is good for the rest of the test.
        return *Build(canvas.views, json).GetBelow<T>();
    }
    // A frame is 25 ms, so 40 of them make a second. The cast drops a part of a frame: 0.25 gives
    // 10 frames.
    void Seconds(double time) { Frames(static_cast<int>(time * 40)); }
};

TEST_F(GameWidgetsTest, ButtonShowsPriceAndLock) {
    auto& button = canvas.Get<ButtonView>();
    const Label& cost = *button.node.FindBelow("countText")->Get<Label>();
    // A copy, because the label's own colour changes in the refresh below and is compared again
    // later.
    Color own = cost.color;
    int clicks = 0;
    button.Refresh({.IsLock = true, .IsNotEnough = true, .CountText = "800", .OnClick = [&] { ++clicks; }});
    EXPECT_EQ(cost.Text(), "800");
    EXPECT_NE(cost.color, own);
    EXPECT_TRUE(button.node.FindBelow("lockPanel")->Active());
    EXPECT_EQ(button.node.Get<Image>()->color, Color());
    // Swallows a single click: the first one below leaves the count at 0 and the second reaches
    // OnClick.
    button.SetDiscardClickOnce();
    button.node.Get<Button>()->Click();
    EXPECT_EQ(clicks, 0);
    button.node.Get<Button>()->Click();
    EXPECT_EQ(clicks, 1);
    // Edit changes the parameters already stored, so the lock set by Refresh is still on. With
    // UseColockLock the lock now tints the image, which kept its plain colour before, and an empty
    // CountText hides the price.
    button.Edit(
        [](ButtonParam& param) { param.IsNotEnough = false, param.UseColockLock = true, param.CountText.clear(); });
    EXPECT_FALSE(cost.node.Active());
    EXPECT_NE(button.node.Get<Image>()->color, Color());
    button.Edit([](ButtonParam& param) { param.CountText = "500"; });
    EXPECT_EQ(cost.color, own);
    // Refreshing with no parameters hides the button.
    button.Refresh(std::nullopt);
    EXPECT_FALSE(button.node.ActiveSelf());
}

TEST_F(GameWidgetsTest, GaugeShowsAFraction) {
    // An amount is clamped to 0..1 for display. A loop shows the fraction of 2.25 as 0.25 but a
    // negative amount as 0, and a special gauge raises 0.03 to 0.1 while leaving 0 empty. The
    // percent text follows the unclamped amount, so 1.5 fills the gauge and reads 150%; without
    // that option the label keeps its authored text.
    struct Case {
        const char* authored;
        float amount, shown;
        const char* text;
    } cases[] = {
        {"{}", 0.5f, 0.5f, "-"},
        {"{}", 7, 1, "-"},
        {"{}", -1, 0, "-"},
        {R"({"isLoop": true})", 2.25f, 0.25f, "-"},
        {R"({"isLoop": true})", -0.5f, 0, "-"},
        {R"({"isSpecial": true})", 0.03f, 0.1f, "-"},
        {R"({"isSpecial": true})", 0, 0, "-"},
        {R"({"isPercentValue": true})", 0.456f, 0.456f, "45.6%"},
        {R"({"isPercentValue": true})", 1.5f, 1, "150%"},
    };
    for (const auto& [authored, amount, shown, text] : cases) {
        // Doubled braces come out of fmt as single ones; the lone {} takes the case's settings.
        auto& gauge = Add<GaugeView>(fmt::format(
            R"({{"use": "UI/Kit/Gauge", "GaugeView": {}, "changes": {{"label": {{"Label": {{"text": "-"}}}}}}}})",
            authored));
        gauge.SetAmount(amount);
        EXPECT_FLOAT_EQ(gauge.node.Get<Gauge>()->Part(), shown) << authored << amount;
        EXPECT_EQ(gauge.Text(), text);
        // The amount is stored as given, so 7 reads back as 7 although the gauge shows 1.
        EXPECT_EQ(gauge.Amount(), amount);
    }
    auto& gauge = Add<GaugeView>(R"({"use": "UI/Kit/GaugeView"})");
    int done = 0;
    gauge.SetGage(1, RealMs(500)).OnDone([&] { ++done; });
    Frames(3);
    // Starts 75 ms into the 500 ms change and replaces it. The replaced change doesn't report its
    // end, so done is 1 after both durations have passed.
    gauge.SetGage(0.5f, RealMs(200), Ease::Linear, true).OnDone([&] { ++done; });
    Seconds(1);
    EXPECT_EQ(gauge.Amount(), 0.5f);
    EXPECT_EQ(done, 1);
}

TEST_F(GameWidgetsTest, ValueTextCountsToItsNewValue) {
    auto& gold = Add<ValueTextView>(R"({"Label": {"color": "#00FF00"}, "ValueTextView": {}})");
    const Label& label = *gold.node.Get<Label>();
    gold.format = "{0}/30";
    gold.Set(100);
    EXPECT_EQ(label.Text(), "100/30");
    // A float holds whole numbers exactly up to 16,777,216, so counting in floats would end at
    // 20000000.
    gold.SetValueEffect(20'000'001);  // More than a float holds exactly.
    // 50 ms in, the value is on its way and the label is enlarged; a second later both have
    // settled.
    Frames(2);
    EXPECT_GT(gold.Value(), 100);
    EXPECT_GT(gold.node.Scale().x, 1);
    Seconds(1);
    EXPECT_EQ(label.Text(), "20000001/30");
    EXPECT_EQ(gold.node.Scale(), Vec2(1));
    // The fraction is dropped rather than rounded, so 99.75 doesn't read as 100.
    gold.Set(99.75);
    EXPECT_EQ(label.Text(), "99/30") << "it can't be paid with yet";
    // Counting down reddens the label, whose authored colour has no red. Set must bring back that
    // colour as well as stop the count.
    gold.SetValueEffect(80);
    Frames(2);
    EXPECT_GT(label.color.r, 0.5f);
    gold.Set(7);  // Interrupts the counting.
    Seconds(1);
    EXPECT_EQ(label.Text(), "7/30");
    EXPECT_EQ(label.color, (Color{0, 1, 0, 1}));

    auto& points = Add<ValueTextView>(R"({"Label": {}, "ValueTextView": {"isShort": true}})");
    // The first element names std::pair so that the braced ones can take its type. Shortening
    // begins above 1000, and 1001 loses its remainder to become 1K.
    for (auto [value, text] : {std::pair(1000, "1000"), {1001, "1K"}, {1500, "1.5K"}, {2'500'000, "2.5M"}}) {
        points.Set(value);
        EXPECT_EQ(points.node.Get<Label>()->Text(), text);
    }
}

struct LineParam {
    int number = 0;
};
class LineView final : public View<LineParam> {
  public:
    OPTIONAL_WIDGET(Label, text);
    void OnRefresh(const Param& param) override { text.Set("{0}", param.number); }
};
REGISTER_SCREEN(LineView);
// The empty class gives the list a name under which the layouts below can ask for it.
class LinesView final : public LoopScrollView<LineView> {};
REGISTER_SCREEN(LinesView);

TEST_F(GameWidgetsTest, ListCreatesOnlyVisibleCells) {
    auto& lines = Add<LinesView>(R"({"use": "UI/Kit/RecyclingList", "size": [400, 300], "LinesView": {}})");
    std::vector<LineParam> params(100);
    for (int i = 0; i < 100; ++i) params[static_cast<size_t>(i)].number = i;
    lines.Refresh(params);
    Frames(3);
    Node& content = lines.scrollRect.content;
    // The children of the content are the cells, so this counts those that exist, not the 100
    // records.
    size_t few = content.ChildCount();
    EXPECT_GT(few, 1u);
    EXPECT_LT(few, 20u);
    // Makes a predicate for a record number. It finds just the records that have a cell now, which
    // is why 99 isn't found at the start.
    auto number = [](int wanted) { return [wanted](const LineView& line) { return line.Data.number == wanted; }; };
    EXPECT_TRUE(lines.GetViewByData(number(0)));
    EXPECT_FALSE(lines.GetViewByData(number(99)));

    bool done = false;
    // Index 99 is the last of 100, so there is no cell to go to; the scroll after it must still
    // work.
    lines.ScrollToCell(100, RealMs(200)).Detach();  // Out of range.
    // The comma sets done after the awaited scroll is over. That takes 200 ms, well within the 500
    // ms stepped below.
    auto scrolling = Start([&]() -> Task<> { co_await lines.ScrollToCell(50, RealMs(200)), done = true; });
    Seconds(0.5);
    EXPECT_TRUE(done);
    EXPECT_TRUE(lines.GetViewByData(number(50)));
    params[50].number = 1050;
    lines.Refresh(params);  // The same count keeps the scroll position.
    // No frame has passed since Refresh, so it must have updated the visible cells itself.
    EXPECT_TRUE(lines.GetViewByData(number(1050)));
    // The new record lands at index 100 while the list stands near 50, so finding its cell shows
    // that adding scrolls to the end.
    lines.Add({1234});
    Frames(3);
    EXPECT_TRUE(lines.GetViewByData(number(1234)));
    lines.Hide();
    Frames(3);
    EXPECT_EQ(content.ChildCount(), 0u);
}

TEST_F(GameWidgetsTest, ListKeepsItsPlaceWhenItemsComeAndGo) {
    auto& lines = Add<LinesView>(R"({"use": "UI/Kit/RecyclingList", "size": [400, 300], "LinesView": {}})");
    // Refreshes the list with count records numbered from 0 and returns the sorted numbers of the
    // cells in view. The three frames let the list settle before its cells are read.
    auto inView = [&](int count) {
        std::vector<LineParam> params;
        for (int i = 0; i < count; ++i) params.push_back({i});
        lines.Refresh(params);
        Frames(3);
        std::vector<int> numbers;
        const Node& view = lines.scrollRect.viewport;
        // The index runs over the existing cells, not the records, and a null ends the loop. With
        // the list at record 15, index 0 still gives a cell.
        for (size_t i = 0; const LineView* line = lines.GetViewByIndex(i); ++i) {
            // Testing the centre leaves out cells that exist beyond the edge or are more than half
            // outside it.
            if (view.LocalRect().Contains(view.ToLocal(line->node.WorldCenter()))) numbers.push_back(line->Data.number);
        }
        std::ranges::sort(numbers);
        return numbers;
    };
    using Numbers = std::vector<int>;
    EXPECT_EQ(inView(1), Numbers{0});
    EXPECT_EQ(inView(30), (Numbers{0, 1, 2}));
    lines.ScrollToCell(15, RealMs(0)).Detach();
    // The position survives a change of count as long as there are enough records after it. With
    // 16 records the last three are 13 to 15, so the list moves back to them, and growing to 17
    // leaves it there.
    EXPECT_EQ(inView(29), (Numbers{15, 16, 17}));
    EXPECT_EQ(inView(31), (Numbers{15, 16, 17}));
    EXPECT_EQ(inView(16), (Numbers{13, 14, 15}));
    EXPECT_EQ(inView(17), (Numbers{13, 14, 15}));
    EXPECT_EQ(inView(5), (Numbers{2, 3, 4}));
    EXPECT_EQ(inView(0), Numbers{});
    // Emptying the list loses the place, so it starts from the top again.
    EXPECT_EQ(inView(30), (Numbers{0, 1, 2}));
}

TEST_F(GameWidgetsTest, ShortListShrinksToItsCells) {
    auto& lines = Add<LinesView>(
        R"({"use": "UI/Kit/RecyclingList", "size": [400, 900], "LinesView": {"verticalScrollInNeed": true}})");
    lines.node.SetAnchoredPosition({0, 50});  // As a layout does that uses the list's.
    lines.Refresh(std::vector<LineParam>(1));
    Frames(3);
    // One cell doesn't fill the authored 900, so the list takes the height of that cell. With 100
    // records it must return to 900, so the authored height has to outlive the shrinking.
    EXPECT_EQ(lines.node.Size(), Vec2(400, lines.GetViewByIndex(0)->node.Size().y));
    lines.Refresh(std::vector<LineParam>(100));
    Frames(3);
    EXPECT_EQ(lines.node.Size(), Vec2(400, 900));
    // Resizing must leave the position alone.
    EXPECT_EQ(lines.node.AnchoredPosition(), Vec2(0, 50));
}

TEST_F(GameWidgetsTest, APanelSlidesOutAndBack) {
    auto& panel = Add<SlideComponent>(R"({"size": [100, 200], "SlideComponent": {"direction": "Down"}})");
    panel.Toggle();
    panel.Toggle();  // Ignored while sliding.
    Seconds(0.5);
    EXPECT_TRUE(panel.GetIsShow());
    // The panel moves by its own height, 200, in the authored direction. Had the second Toggle
    // counted, it would be hidden by now.
    EXPECT_EQ(panel.node.AnchoredPosition(), Vec2(0, -200));
    panel.Hide();
    Seconds(0.5);
    EXPECT_EQ(panel.node.AnchoredPosition(), Vec2(0, 0));
    EXPECT_FALSE(panel.node.ActiveSelf());
}

TEST_F(GameWidgetsTest, TextLinkReportsPresses) {
    auto& text = Add<RichTextHyperLink>(
        R"({"size": [400, 60], "Label": {"text": "<link=skill_7>陨石雨陨石雨陨石雨</link>", "markup": true}, "RichTextHyperLink": {}})");
    std::string pressed;
    int ups = 0;
    // The id is the value in the link tag, and the release comes without one.
    text.down.Add([&](std::string id, Vec2) { pressed = id; });
    text.up.Add([&] { ++ups; });
    Frames();
    Service<Pointer>().Click(text.node);
    Frames(4);
    EXPECT_EQ(pressed, "skill_7");
    EXPECT_EQ(ups, 1);
}

TEST_F(GameWidgetsTest, ATrailEndsNearItsTarget) {
    auto& effect = root.AddChild("effect").Add<TrailEffect>();
    bool arrived = false;
    auto flight = effect.PlayTrail(GameMs(500), {10, 0}, 2, [&] { arrived = true; });
    Seconds(0.25);
    // Halfway through the 500 ms the effect is well above the target's height of 0, so it flies in
    // an arc.
    EXPECT_GT(effect.node.Position().y, 1);
    // Brings the total to 22 frames, or 550 ms, just past the end of the flight.
    Seconds(0.3);
    EXPECT_TRUE(arrived);
    EXPECT_NEAR(effect.node.Position().x, 10, 0.5);
}

TEST_F(GameWidgetsTest, TextsAreShortenedAndLimited) {
    // The limit counts characters, not bytes, and the dots come on top of it: six characters
    // become four and the dots. A text of exactly four stays whole, 0 leaves just the dots and a
    // negative limit gives an empty text.
    EXPECT_EQ(TrimString("击败首领三次", 4), "击败首领...");
    EXPECT_EQ(TrimString("击败首领", 4), "击败首领");
    EXPECT_EQ(TrimString("abc", 0), "...");
    EXPECT_EQ(TrimString("abc", -1), "");
    auto& input = Add<TextInput>(R"({"TextInput": {}})");
    // The first argument of accepts is the present text and the second the addition. A Latin
    // letter weighs 1 and a Chinese character 2, so "ab" with one is 4 and fits, while "abc" with
    // one is 5 and doesn't.
    LimitWeight(input, 4);
    EXPECT_TRUE(input.accepts("ab", "金"));
    EXPECT_FALSE(input.accepts("abc", "金"));
    EXPECT_FALSE(input.accepts("a", "😀")) << "an emoji counts as two Chinese characters";
}

TEST_F(GameWidgetsTest, AMessageFieldKeepsTheFocusOutsideBattles) {
    for (bool isInGameChat : {false, true}) {
        // fmt writes a bool as true or false, which is valid JSON as it stands.
        auto& input = Add<TextInput>(fmt::format(
            R"({{"TextInput": {{}}, "UIInputOverride": {{"isInGameChat": {}, "maxInputLen": 3}}}})", isInGameChat));
        // In the second pass the field from the first still has the focus and must give it up.
        input.Focus();
        Service<Keyboard>().Type("abcd");
        Frames(2);
        EXPECT_EQ(input.Text(), "abc");
        Service<Keyboard>().Press(Keyboard::Key::Enter);
        Frames(2);
        EXPECT_EQ(input.Focused(), !isInGameChat);
    }
}

TEST_F(GameWidgetsTest, AnAnimationIsHeldAtAFrame) {
    auto& animator = Add<Animator>(
        R"({"Animator": {"states": {"Fill": {"frameRate": 10, "tracks": [{"position": "0 0 0, 1 90 0 Linear"}]}}}})");
    // Frames count from 1, and the ten of them span the whole movement: frame 4 is 3/9 of the way
    // to 90, which is 30. Frames 11 and 0 are out of range and leave the position of frame 4, so
    // the order of the cases matters.
    for (auto [frame, x] : {std::pair(1, 0.0f), {10, 90.0f}, {4, 30.0f}, {11, 30.0f}, {0, 30.0f}}) {
        SetAnimationFrameTo(animator, "Fill", frame);
        // Time passes without moving the node, which shows that the animation is held and not
        // playing.
        Frames(3);
        EXPECT_NEAR(animator.node.Position().x, x, 0.1f) << frame;
    }
}

}  // namespace
