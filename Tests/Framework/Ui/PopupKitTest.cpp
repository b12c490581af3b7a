// The self-arranging popup, text styles, and click handlers that await.
#include "../TextTables.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Widgets.h"
#include "ScreenTest.h"

namespace {

// Counts a purchase in two places: requests grows when the handler starts and bought when it
// finishes. The gap between them shows what happens to taps, redraws and hiding while the handler
// waits for reply.
class KitPopup final : public Popup<> {
  public:
    WIDGET(Label, text);
    WIDGET(ButtonView, buy);
    WIDGET(Burst, effect);
    Completion<> reply;
    std::vector<int> requests;
    int bought = 0;

    // Runs again on each redraw and binds an equal handler, which must not make a waiting button
    // accept taps.
    void OnRefresh(const Param&) override { buy.Refresh({.OnClick = {this, &KitPopup::OnClickBuy, 7}}); }
    Task<> OnClickBuy(int product) {
        requests.push_back(product);
        // Ties the wait to the current showing: if the popup hides first, the line after it
        // doesn't run.
        co_await showing.During(reply.Wait());
        ++bought;
    }
};
REGISTER_SCREEN(KitPopup);

struct PopupKitTest : ScreenTest {
    Ref<KitPopup> popup;

    void SetUp() override {
        ScreenTest::SetUp();
        Build(canvas.popups, R"({"use": "UI/Kit/Popup", "KitPopup": {}, "changes": {
            "shade": {"Shade": {"closes": true}},
            "window": {"children": [{"name": "effect", "ignoreLayout": true, "size": [50, 5000], "Burst": {}}]},
            "content": {"children": [{"name": "text", "use": "UI/Kit/Text", "Label": {"style": "note", "size": 50}}]},
            "buttons": {"children": [{"name": "buy", "use": "UI/Views/ButtonView", "changes": {
                "titleText": {"Label": {"key": "button_ok"}}}}]}}})");
        popup = canvas.Get<KitPopup>();
        popup->Show();
        // Half a second, for the show animation to end before a test taps.
        Frames(20);
    }
    // A logged error fails the test even if its own checks pass.
    void TearDown() override { EXPECT_EQ(errors, std::vector<std::string>()); }
    Node& Part(std::string_view name) { return *popup->node.FindBelow(name); }
    void Tap(const Node& node) {
        Service<Pointer>().Click(node);
        Frames(4);
    }
};

TEST_F(PopupKitTest, WindowFitsItsContent) {
    // The effect is 5000 high but ignores the layout, so the window must stay below 500 even while
    // it plays.
    popup->effect.Play();
    popup->text.SetText("one");
    Frames(2);
    float window = Part("window").Size().y, text = popup->text.node.Size().y;
    EXPECT_LT(window, 500);
    popup->text.SetText("one\ntwo\nthree");
    Frames();
    EXPECT_GT(popup->text.node.Size().y, 2 * text);
    // The window grows by as much as the text does, with its other parts unchanged.
    EXPECT_NEAR(Part("window").Size().y - window, popup->text.node.Size().y - text, 0.1);
    EXPECT_GT(Part("close").WorldCenter().x, Part("title").WorldCenter().x);
}

TEST_F(PopupKitTest, OnlyATapOnTheShadeClosesIt) {
    Tap(popup->text.node);
    EXPECT_EQ(canvas.popups.GetCount(), 1);
    // A point in the corner of the screen, outside the window, where the shade takes the tap.
    Service<Pointer>().Press(Vec2(5, 5));
    Service<Pointer>().Release();
    Frames(4);
    EXPECT_EQ(canvas.popups.GetCount(), 0);
}

TEST_F(PopupKitTest, ButtonIgnoresTapsWhileItsHandlerAwaits) {
    Tap(popup->buy.node);
    // Redrawing during the wait must leave the button waiting; otherwise the next tap would add a
    // second 7.
    popup->Redraw();
    Tap(popup->buy.node);
    EXPECT_EQ(popup->requests, std::vector{7});
    popup->reply.Set();
    Frames();
    Tap(popup->buy.node);  // The second half of a double tap, after a quick reply.
    EXPECT_EQ(popup->bought, 1);
    // Lets the time for a double tap run out. The reply stays set, so the last handler finishes
    // without waiting.
    Frames(20);
    Tap(popup->buy.node);
    EXPECT_EQ(popup->bought, 2);
}

TEST_F(PopupKitTest, SteadyTapsCountExceptTheRestOfADoubleTap) {
    popup->reply.Set();                   // The handler finishes at once.
    for (int tap = 0; tap < 11; ++tap) {  // Five a second.
        Tap(popup->buy.node);
        Frames(6);
    }
    // One of the eleven taps is taken for the rest of a double tap. Those after it count although
    // they come at the same pace, so an ignored tap must not hold up its successors.
    EXPECT_EQ(popup->bought, 10);
}

TEST_F(PopupKitTest, HandlerAndEffectEndWithTheShowing) {
    Tap(popup->buy.node);
    popup->effect.Play();
    Frames(2);
    EXPECT_TRUE(popup->effect.node.ActiveSelf());
    popup->Hide();
    popup->Show();
    Frames(20);
    // The reply comes in the second showing, while the handler belonged to the first and ended
    // with it, so nothing is bought.
    popup->reply.Set();
    Frames();
    EXPECT_EQ(popup->bought, 0);
    EXPECT_FALSE(popup->effect.node.ActiveSelf());
}

TEST_F(PopupKitTest, BoundCallbacksCompareByValue) {
    // Two callbacks are equal if object, method and bound argument are, even when they were made
    // separately.
    auto buy = [&](int product) { return Action<>(popup.Get(), &KitPopup::OnClickBuy, product); };
    EXPECT_TRUE(buy(1) == buy(1));
    EXPECT_FALSE(buy(1) == buy(2));
}

TEST_F(PopupKitTest, ButtonFallsBackToItsLayout) {
    const Label& title = *Part("buy").FindBelow("titleText")->Get<Label>();
    popup->buy.Refresh({.TitleText = "buy", .CountText = "800"});
    EXPECT_EQ(title.Text(), "buy");
    // The popup's OnRefresh gives the button a handler but no texts, so the title returns to its
    // authored key and the price is hidden.
    popup->Redraw();
    EXPECT_EQ(title.Text(), "确认");
    EXPECT_TRUE(title.node.Active());
    EXPECT_FALSE(Part("countText").Active());
}

TEST_F(PopupKitTest, LabelTakesItsStyleAndEscapesValues) {
    Color soft;
    soft.Parse("textSoft");
    EXPECT_EQ(popup->text.color, soft);
    // The layout's own size wins over the style, which still supplies the colour.
    EXPECT_EQ(popup->text.size, 50);

    SetTexts({{"hello", "<b>{0}</b> {1}"}});
    // The tags of the template work as markup, but a "<" in a value is escaped so that it shows as
    // text. SetText takes its text as plain, so the tag given to it below isn't markup.
    popup->text.Say("hello", std::string("<i>"), 3);
    EXPECT_EQ(popup->text.Text(), "<b>&lt;i></b> 3");
    EXPECT_TRUE(popup->text.HasMarkup());
    popup->text.SetText("<b>");
    EXPECT_FALSE(popup->text.HasMarkup());

    auto& rich = *Build(canvas.views, R"({"Label": {"markup": true}})").Get<Label>();
    rich.Set("<b>{0}</b>", "<i>");
    EXPECT_EQ(rich.Text(), "<b>&lt;i></b>");
    EXPECT_TRUE(rich.HasMarkup());
}

}  // namespace
