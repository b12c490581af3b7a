/*
 * Builds small node trees from JSON and drives the widgets in them by clicks, invoked actions and
 * passing frames. Each test keeps references into its tree and then reads back texts, positions
 * and active flags. Timed and sliding results need Frames to advance the fixture's loop first,
 * while a tab selection or a carousel's Reset is checked at once.
 */
#include "Data/ResetCalculator.h"
#include "Framework/Ui/Widgets.h"
#include "ScreenTest.h"

namespace {
class ClockView final : public View<> {
  public:
    // The field names match the node names in the test's JSON, which is how rest and text reach
    // their widgets.
    WIDGET(CountDown, rest);
    WIDGET(Label, text);
};
REGISTER_SCREEN(ClockView);
}  // namespace

using WidgetsTest = ScreenTest;

TEST_F(WidgetsTest, ACountDownEndsWithItsScreen) {
    Node& node =
        Build(canvas.views,
              R"({"children": [{"name": "rest", "Label": {}, "CountDown": {"text": "还剩 {0}", "format": "mm\\:ss"}},
        {"name": "text", "Label": {}}], "ClockView": {}})");
    auto& view = *node.Get<ClockView>();
    const Label& label = *view.rest.node.Get<Label>();
    int over = 0;
    loop.SetUtcMicroseconds(1'700'000'000'000'000);
    view.Show();
    view.rest.Start(ResetCalculator::Now() + TimeSpan::Seconds(70), [&] { ++over; });
    Frames(50);
    EXPECT_EQ(label.Text(), "还剩 01:08");
    view.Hide();
    // Twice as many frames pass as before, yet the text must stay at 01:08, so a hidden screen's
    // count no longer writes to its label.
    Frames(100);
    EXPECT_EQ(label.Text(), "还剩 01:08");
    view.Show();
    view.rest.Start(ResetCalculator::Now() + TimeSpan::Seconds(1), [&] { ++over; });
    Frames(60);
    EXPECT_EQ(label.Text(), "还剩 00:00");
    view.rest.Start(ResetCalculator::Now() - TimeSpan::Seconds(1), [&] { ++over; });
    Frames(60);
    // Three callbacks were handed over and one call is allowed. The first count was hidden long
    // before its 70 seconds were up; the other two, one running out and one whose end had already
    // passed, add up to a single call.
    EXPECT_EQ(over, 1);
}

TEST_F(WidgetsTest, TabStripSelectsOneTab) {
    Node& node = Build(canvas.views, R"({"children": [
        {"name": "tabs", "TabStrip": {"index": 1, "pages": "sheets"}, "children": [{"repeat": 3, "children": [{"name": "on"}, {"name": "off"}]}]},
        {"name": "sheets", "children": [{"repeat": 3}]}]})");
    auto& tabs = *node.GetBelow<TabStrip>();
    const Node& sheets = *node.Find("sheets");
    EXPECT_TRUE(sheets.Child(1).ActiveSelf() && !sheets.Child(0).ActiveSelf());
    std::vector<int> notified;
    // Added after the build, so the list holds what the clicks cause. The second click on tab 2
    // changes nothing and must not notify.
    tabs.changed.Add([&](int tab) { notified.push_back(tab); });
    tabs.node.Child(2).Get<Button>()->Click();
    tabs.node.Child(2).Get<Button>()->Click();
    EXPECT_EQ(notified, std::vector{2});
    EXPECT_TRUE(sheets.Child(2).ActiveSelf() && tabs.node.Child(2).Find("on")->ActiveSelf() &&
                tabs.node.Child(1).Find("off")->ActiveSelf());
}

TEST_F(WidgetsTest, PagesSlide) {
    Node& node = Build(canvas.views, R"({"Carousel": {"pagesDistance": 500}, "children": [
        {"name": "pages", "children": [{"repeat": 4}]}, {"name": "left"}, {"name": "right"}]})");
    auto& carousel = *node.Get<Carousel>();
    std::vector<int> notified;
    carousel.OnChange.Add([&](int page) { notified.push_back(page); });
    // Three pages give the indexes 0 to 2, although the layout has four page nodes.
    carousel.SetPages(3);
    EXPECT_TRUE(node.Find("right")->ActiveSelf() && !node.Find("left")->ActiveSelf());
    carousel.Invoke("Next");
    carousel.Invoke("Next");  // Ignored while sliding.
    carousel.Go(3);           // Beyond the page count.
    Frames(30);
    EXPECT_FLOAT_EQ(node.Find("pages")->Position().x, -500);
    carousel.Invoke("Go", "2");
    Frames(30);
    // The offset is the index times pagesDistance: page 2 lies at -(2 * 500) = -1000.
    EXPECT_FLOAT_EQ(node.Find("pages")->Position().x, -1000);
    EXPECT_FALSE(node.Find("right")->ActiveSelf());
    EXPECT_EQ(notified, (std::vector{1, 2}));
    carousel.Reset();
    // No frames run after Reset, so it must jump to the first page without sliding.
    EXPECT_FLOAT_EQ(node.Find("pages")->Position().x, 0);
    EXPECT_EQ(carousel.Index(), 0);
}

TEST_F(WidgetsTest, PagesStayWhereAnotherLayoutPutsThem) {
    Node& node = Build(canvas.views, R"({"children": [
        {"Carousel": {}, "children": [{"name": "bar"}]}], "changes": {"bar": {"at": [0, -100]}}})");
    // Reset must leave alone the position that the outer layout's changes gave to bar.
    node.GetBelow<Carousel>()->Reset();
    EXPECT_FLOAT_EQ(node.FindBelow("bar")->AnchoredPosition().y, -100);
}

TEST_F(WidgetsTest, ASlotHoldsOneObject) {
    auto& slot = canvas.views.layer.AddChild("slot").Add<ObjectSlot>();
    Ref<Node> first = slot.Load("Effect/ClickEffect");
    // Loading the address that the slot already holds returns the same node.
    EXPECT_EQ(slot.Load("Effect/ClickEffect"), first.Get());
    EXPECT_TRUE(first->IsBelow(slot.node));
    slot.Load("UI/Kit/Badge");
    EXPECT_FALSE(first->Active());
    slot.Load("");
    EXPECT_EQ(slot.node.ChildCount(), 0u);
    EXPECT_TRUE(errors.empty()) << errors.front();
}
