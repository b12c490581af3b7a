/*
 * Checks the life of a screen from loading to release. HookRecorder adds a log entry for each
 * hook, and TakeCalls returns and clears the log, so a test can compare exactly what ran since its
 * last look. AskPopup has 0.2 second show and hide animations, which makes 8 frames: steps of 12
 * finish one, shorter ones stop inside it. Later parts use plain views for traits, the order of
 * popups, covering pages and the back key.
 */
#include "Engine/Ui/Pointer.h"
#include "ScreenTest.h"

namespace {

std::string calls;  // The hooks that were called, in order.
std::string TakeCalls() { return std::exchange(calls, {}); }

// Sits between a screen and its base, replacing the hooks with ones that log "node.hook". Entries
// are separated by spaces, as in "ask.beforeShow ask.show".
template <class Base>
class HookRecorder : public Base {
  public:
    using Param = typename Base::Param;
    void OnLoad() override { Note("load"); }
    void OnBeforeShow() override { Note("beforeShow"); }
    void OnShow() override { Note("show"); }
    void OnAfterShow() override { Note("afterShow"); }
    void OnBeforeHide() override { Note("beforeHide"); }
    void OnHide() override { Note("hide"); }
    void OnAfterHide() override { Note("afterHide"); }
    void Release() override { Note("release"); }
    void OnRefresh(const Param&) override { Note("refresh"); }
    void OnOpen(const Param&) override { Note("open"); }
    void ShowSound() override { Note("sound"); }

  private:
    void Note(std::string_view what) {
        // Needs this-> because node comes from a base that depends on the template parameter.
        calls += fmt::format("{}{}.{}", calls.empty() ? "" : " ", this->node.name, what);
    }
};

// Result sets the type that Hide passes to those who wait, here an int.
struct AskParam {
    using Result = int;
    std::string text;
};
class AskPopup final : public HookRecorder<Popup<AskParam>> {};
REGISTER_SCREEN(AskPopup);

class CellView final : public HookRecorder<View<int>> {};
REGISTER_SCREEN(CellView);

// Three cells are nested in the popup, but the tests leave "c" without data, so its hooks must not
// appear in the log.
constexpr std::string_view Ask =
    R"({"name": "ask", "Animator": {"states": {"Show": {"length": 0.2}, "Hide": {"length": 0.2}}},
    "children": [{"name": "a", "CellView": {}}, {"name": "b", "CellView": {}}, {"name": "c", "CellView": {}}], "AskPopup": {}})";

struct ViewTest : ScreenTest {
    // The log is shared by the tests, so entries left by the previous one are dropped.
    ViewTest() { TakeCalls(); }
    AskPopup& Place() {
        Build(canvas.popups, Ask);
        return canvas.Get<AskPopup>();
    }
};

}  // namespace

TEST_F(ViewTest, HooksRunInOrder) {
    AskPopup& ask = Place();
    EXPECT_EQ(TakeCalls(), "ask.load");
    ask.Show({"?"});
    // These four run inside Show itself; the sound needs a frame and afterShow the end of the
    // animation.
    EXPECT_EQ(TakeCalls(), "ask.beforeShow ask.show ask.refresh ask.open");
    Frames(12);
    EXPECT_EQ(TakeCalls(), "ask.sound ask.afterShow");
    EXPECT_TRUE(ask.IsRunning());

    ask.Show();  // A second show runs no hooks and plays no sound.
    Frames(12);
    EXPECT_EQ(TakeCalls(), "ask.refresh");

    for (const char* name : {"a", "b"}) ask.node.Find(name)->Get<CellView>()->Refresh(1);
    // A nested view loads on its first refresh, not when its parent is built.
    EXPECT_EQ(TakeCalls(), "a.load a.refresh a.open b.load b.refresh b.open");
    EventManager::emit(GlobalSignal::Event_Data_Refresh);
    EXPECT_EQ(TakeCalls(), "ask.refresh") << "only the parent redraws a nested view";

    ask.Hide();
    ask.Hide();  // A double tap.
    // The parent comes before its children at each stage, and the second Hide adds nothing. The
    // popup still counts as shown until the animation ends.
    EXPECT_EQ(TakeCalls(), "ask.beforeHide a.beforeHide b.beforeHide ask.hide a.hide b.hide");
    EXPECT_TRUE(ask.IsShow());
    Frames(12);
    EXPECT_EQ(TakeCalls(), "ask.afterHide a.afterHide b.afterHide");
    EXPECT_FALSE(ask.IsShow() || ask.IsRunning() || ask.node.Find("a")->Get<CellView>()->IsShow());
    // A hidden screen reacts neither to the signal nor to another hide.
    EventManager::emit(GlobalSignal::Event_Data_Refresh);
    ask.Hide();
    EXPECT_EQ(TakeCalls(), "");
}

TEST_F(ViewTest, EveryWaiterGetsTheResultOfItsShowing) {
    AskPopup& ask = Place();
    // Open finds the popup already showing, so both tasks wait for the same showing.
    Task<int> first = ask.ShowAndWait({"?"}), second = Open(AskParam{"?"});
    Frames(12);
    EXPECT_FALSE(first.Finished());
    ask.Hide(5);
    // Comes too late: the result was settled as 5 by the first hide.
    ask.Hide(6);
    Task<int> next = ask.ShowAndWait({"!"});  // During the hide animation.
    // The 375 ms cover the 200 ms hide and 175 ms of the show queued behind it, so that show is
    // still running when Hide(7) comes.
    Frames(15);
    int answers = 0;
    // Both waiters got 5, and 5 * 10 + 5 is 55; a different result for either would show in the
    // number.
    Start([&]() -> Task<> { answers = co_await first * 10 + co_await second; }).Detach();
    EXPECT_EQ(answers, 55);
    EXPECT_TRUE(ask.IsShow());
    EXPECT_EQ(ask.Data.text, "!");
    EXPECT_FALSE(next.Finished());

    ask.Hide(7);  // During the show animation.
    Frames(12);
    Start([&]() -> Task<> { answers = co_await next; }).Detach();
    EXPECT_EQ(answers, 7);
    EXPECT_FALSE(ask.IsShow());
}

namespace {
struct OfferParam {
    using Result = int;
    int offers = 0;
};
class OfferPopup final : public Popup<OfferParam> {
    void OnRefresh(const Param& param) override {
        // Hides from within the show sequence, before the animation has started. The show must
        // then stop there and not go on to play it.
        if (param.offers == 0) Hide(9);
    }
};
REGISTER_SCREEN(OfferPopup);
}  // namespace

TEST_F(ViewTest, ScreenMayHideItselfInOnRefresh) {
    Task<int> answer = Open(OfferParam{});
    auto& popup = canvas.Get<OfferPopup>();
    EXPECT_NE(popup.animator->State(), "Show");
    Frames(20);
    EXPECT_TRUE(answer.Succeeded());
    // The transparency group has to be hidden too, so nothing of the aborted show stays visible.
    EXPECT_FALSE(popup.IsShow() || popup.node.Get<TransparencyGroup>()->hidden == false);
}

TEST_F(ViewTest, ReleaseEndsItsShowing) {
    AskPopup& ask = Place();
    Task<int> waiting = ask.ShowAndWait({"?"});
    Frames(12);
    ask.Hide(3);
    Frames(2);
    TakeCalls();
    // Two frames into the hide animation. Releasing finishes the hide at once, so afterHide still
    // comes before release.
    ask.OnRelease();
    EXPECT_EQ(TakeCalls(), "ask.afterHide ask.release");
    EXPECT_FALSE(ask.IsShow() || ask.IsLoaded());
    EXPECT_EQ(canvas.popups.GetCount(), 0);
    ask.Show();  // Reused as if from a pool; the earlier hide must not affect it.
    // Load runs again because the release undid it, and it comes after show, just before the first
    // refresh.
    EXPECT_EQ(TakeCalls(), "ask.beforeShow ask.show ask.load ask.refresh ask.open");
    // Longer than the interrupted hide would have taken, so a leftover of it would close the popup
    // here.
    Frames(20);
    EXPECT_TRUE(ask.IsShow());
    EXPECT_TRUE(waiting.Succeeded());

    Task<int> last = ask.ShowAndWait();
    canvas.node.Destroy();
    loop.Settle();
    EXPECT_TRUE(last.Succeeded()) << "a waiter resumes however the screen ends";
}

TEST_F(ViewTest, OnOpenRunsOncePerRecord) {
    auto& cell = *Build(canvas.views, R"({"name": "cell", "CellView": {}})").Get<CellView>();
    cell.Refresh(1);
    EXPECT_EQ(TakeCalls(), "cell.load cell.refresh cell.open");
    cell.Refresh(1);
    cell.Redraw();
    // Neither the same value nor a redraw counts as a new record, so OnOpen stays quiet.
    EXPECT_EQ(TakeCalls(), "cell.refresh cell.refresh");
    cell.Refresh(2);
    EXPECT_EQ(TakeCalls(), "cell.refresh cell.open");
    cell.Show(false);
    // Redrawing a hidden view does nothing.
    cell.Redraw();
    EXPECT_FALSE(cell.node.ActiveSelf());
    EXPECT_EQ(TakeCalls(), "");
    // Edit redraws even a hidden view, but OnOpen for the new value waits until the view is shown.
    cell.Edit([](int& value) { value = 3; });
    EXPECT_EQ(TakeCalls(), "cell.refresh") << "whether it is shown or not";
    cell.Show(true);
    EXPECT_EQ(cell.Data, 3);
    EXPECT_EQ(TakeCalls(), "cell.refresh cell.open");
}

TEST_F(ViewTest, FactoriesFindCreateAndReuse) {
    Build(canvas.popups, R"({"name": "Other", "AskPopup": {}})");
    auto& other = canvas.popups.Get<AskPopup>("Other");
    EXPECT_EQ(other.node.name, "Other");
    EXPECT_EQ(&canvas.popups.Get<AskPopup>("Other"), &other);
    EXPECT_EQ(canvas.popups.Find<AskPopup>("Third"), nullptr);

    auto& first = canvas.views.CreateInstance<CellView>();
    auto& second = canvas.views.CreateInstance<CellView>();
    EXPECT_NE(&first, &second);
    EXPECT_FALSE(first.node.ActiveSelf());
    // Gives the instance back for reuse; the next CreateInstance returns the same object and loads
    // it afresh.
    canvas.views.Release(first);
    TakeCalls();
    EXPECT_EQ(canvas.views.Find<CellView>(), nullptr) << "instances belong to their creator";
    EXPECT_EQ(&canvas.views.CreateInstance<CellView>(), &first);
    EXPECT_EQ(TakeCalls(), "CellView.load");

    canvas.Release();
    EXPECT_FALSE(other.IsLoaded());
    EXPECT_TRUE(errors.empty()) << errors.front();
}

TEST_F(ViewTest, FactoryDoesNotTakeANestedViewUnlessNamed) {
    Node& nested = *Place().node.Find("a");
    // Asking by type alone gives a view outside the popup, as the nested ones belong to their
    // parent. Asking by name reaches the nested one.
    EXPECT_FALSE(canvas.Get<CellView>().node.Parent()->Get<AskPopup>());
    EXPECT_EQ(&canvas.Get<CellView>("a").node, &nested);
}

TEST_F(ViewTest, HideCancelsAShowThatWaitsForTheHideAnimation) {
    AskPopup& ask = Place();
    ask.Show();
    Frames(12);
    ask.Hide();
    // Queued behind the running hide animation, and joined by the waiter below. The last Hide
    // cancels the queued show and must still complete the waiter's task.
    ask.Show();
    Task<int> waiting = ask.ShowAndWait();
    ask.Hide();
    Frames(30);
    EXPECT_FALSE(ask.IsShow());
    EXPECT_TRUE(waiting.Succeeded());
}

TEST_F(ViewTest, NestedViewsEndWithTheirParent) {
    AskPopup& ask = Place();
    auto& cell = *ask.node.Find("a")->Get<CellView>();
    // Four ways to end the parent. The loop shows the same popup again after each, so they must
    // also leave it reusable.
    const std::function<void()> ways[] = {[&] { ask.Show(false); }, [&] { ask.Refresh(std::nullopt); },
                                          [&] { ask.OnRelease(); }, [&] { ask.Hide(); }};
    for (const auto& hide : ways) {
        ask.Show();
        TakeCalls();
        cell.Refresh(1);
        // Compares just the end, because the log may or may not begin with a load, depending on
        // how the previous turn ended.
        EXPECT_TRUE(TakeCalls().ends_with("a.open"));
        // Belongs to this showing of the cell, so it must have ended once the parent is gone.
        Token showing = cell.Showing().Token();
        hide();
        Frames(12);
        EXPECT_TRUE(showing.Ended() && !cell.IsShow());
        EXPECT_EQ(canvas.popups.GetCount(), 0);
    }
}

TEST_F(ViewTest, FadingPopupIgnoresTaps) {
    AskPopup& ask = Place();
    Node& buy = ask.node.AddChild("buy");
    buy.SetFrame({.size = {200, 200}});
    int bought = 0;
    buy.Add<Button>().clicked.Add([&] { ++bought, ask.Hide(); });
    for (int showings = 1; showings <= 2; ++showings) {
        ask.Show();
        Frames(12);
        Service<Pointer>().Click(buy);
        // Falls in the same frame as the first click, when the popup is already fading, and must
        // not buy again. The second turn checks that a new showing takes taps.
        Service<Pointer>().Click(buy);
        Frames(20);
        EXPECT_EQ(bought, showings);
    }
}

TEST_F(ViewTest, FadesInItsLatestLookAndReturnsInItsFirst) {
    // "Open" switches the prize on and "Hide" fades the popup over 0.2 seconds.
    Build(canvas.popups, R"({"name": "gift", "AskPopup": {}, "Animator": {"states": {
        "Open": {"tracks": [{"node": "prize", "active": "0 on"}]},
        "Hide": {"tracks": [{"alpha": "0 1, 0.2 0"}]}}}, "children": [{"name": "prize", "active": false}]})");
    AskPopup& gift = canvas.Get<AskPopup>();
    Node& prize = *gift.node.Find("prize");
    for (int showing = 1; showing <= 2; ++showing) {
        gift.Show();
        EXPECT_FALSE(prize.ActiveSelf());
        gift.animator->Play("Open");
        Frames(4);
        gift.Hide();
        Frames(4);
        // Halfway through the fade the prize must still be there, or the popup would visibly
        // change while it disappears. Once it is hidden the prize returns to its authored inactive
        // state, ready for the next turn.
        EXPECT_TRUE(gift.IsHiding() && prize.ActiveSelf());
        Frames(8);
        EXPECT_FALSE(gift.IsShow() || prize.ActiveSelf());
    }
}

TEST_F(ViewTest, AFailingHookKeepsNoScreenOpen) {
    struct ThrowingPopup final : Popup<> {
        void OnHide() override { throw std::runtime_error("no"); }
    };
    auto& popup = canvas.popups.layer.AddChild("stubborn").Add<ThrowingPopup>();
    popup.Show();
    popup.Hide();
    // The exception is logged and the hide goes on to its end.
    EXPECT_FALSE(popup.IsShow());
    EXPECT_EQ(errors.size(), 1u);
}

// ---- traits ---------------------------------------------------------------------------------------------------------

namespace {
// Combines three traits: the node is active just while the view is shown, refreshes are gathered
// into one a frame, and a signal hides the view.
class CounterView final : public View<int> {
  public:
    TRAIT(ActiveWhileVisible());
    TRAIT(RefreshOncePerFrame());
    TRAIT(HiddenBy(GlobalSignal::Event_ReadyMyth));
    int drawn = 0, seconds = 0;
    void OnRefresh(const int&) override { ++drawn; }
    void OnOpen(const int&) override {
        // Belongs to the showing, which is what ends the endless loop in Count.
        showing.Start([this] { return Count(); });
    }
    Task<> Count() {
        while (true) {
            co_await Delay(RealSeconds(1));
            ++seconds;
        }
    }
};
REGISTER_SCREEN(CounterView);
}  // namespace

TEST_F(ViewTest, TraitsAndShowing) {
    auto& view = canvas.Get<CounterView>();
    EXPECT_FALSE(view.node.ActiveSelf());
    view.Show(1);
    view.Redraw();
    view.Refresh(2);
    // Three requests are pending and none is drawn before a frame runs. They are then drawn once,
    // with the latest value.
    EXPECT_EQ(view.drawn, 0);
    Frames(90);
    EXPECT_EQ(view.drawn, 1);
    // 90 frames are 2.25 seconds, so two whole seconds have been counted.
    EXPECT_EQ(view.seconds, 2);

    EventManager::emit(GlobalSignal::Event_ReadyMyth, 1);
    EXPECT_FALSE(view.IsShow() || view.node.ActiveSelf());
    Frames(90);
    EXPECT_EQ(view.seconds, 2) << "hiding cancels the showing's tasks";
}

// ---- popups, pages, the back key ------------------------------------------------------------------------------------

namespace {
struct FirstParam {};
struct SecondParam {};
class FirstPopup final : public Popup<FirstParam> {};
// The back key may close it when free is set; otherwise Block is called, and blocked records that.
class SecondPopup final : public Popup<SecondParam> {
  public:
    bool free = false, blocked = false;
    bool CanBack() const override { return free; }
    void Block() override { blocked = true; }
};
class FirstPage final : public Page<> {
  public:
    // The back key can't close this page, so with no popup left the press asks to leave the game.
    bool IsBackable() const override { return false; }
};
class SecondPage final : public Page<> {};
REGISTER_SCREEN(FirstPopup);
REGISTER_SCREEN(SecondPopup);
REGISTER_SCREEN(FirstPage);
REGISTER_SCREEN(SecondPage);
}  // namespace

TEST_F(ViewTest, OpenPopupsAreListedInOrder) {
    auto& first = canvas.Get<FirstPopup>();
    auto& second = canvas.Get<SecondPopup>();
    first.Refresh();  // Runs the full show sequence too.
    Open(SecondParam{}).Detach();
    // Showing an open popup again doesn't bring it to the front, so second stays current.
    first.Show();
    EXPECT_EQ(canvas.popups.GetCount(), 2);
    EXPECT_EQ(canvas.popups.GetCurrent(), &second);
    EXPECT_GT(second.node.SiblingIndex(), first.node.SiblingIndex());
    canvas.popups.CloseAll();
    // The list is empty at once, while the popups need some frames to finish hiding.
    EXPECT_EQ(canvas.popups.GetCount(), 0);
    Frames(20);
    EXPECT_FALSE(first.IsShow() || second.IsShow());
}

TEST_F(ViewTest, PageCoversThePreviousPage) {
    auto& first = canvas.Get<FirstPage>();
    auto& second = canvas.Get<SecondPage>();
    first.Show();
    second.Show();
    Frames(20);
    // A page is seen if its node is active and its transparency group, if it has one, isn't
    // hidden. A covered page fails this although IsShow stays true for it.
    auto seen = [](ViewBase& page) {
        return page.node.ActiveSelf() &&
               (!page.node.Get<TransparencyGroup>() || !page.node.Get<TransparencyGroup>()->hidden);
    };
    EXPECT_TRUE(first.IsShow());
    EXPECT_FALSE(seen(first));
    EXPECT_TRUE(seen(second));
    second.Hide();
    Frames(20);
    EXPECT_TRUE(seen(first));
    EXPECT_FALSE(seen(second));
    EXPECT_EQ(canvas.pages.GetCount(), 1);
    second.Show();
    Frames(20);
    EXPECT_TRUE(seen(second) && !seen(first)) << "also the second time";
}

TEST_F(ViewTest, BackKeyGoesToTheNewestScreen) {
    int exits = 0;
    BackManager::OnExitGame() = [&] { ++exits; };
    // The 20 frames let a closing screen finish before the next press.
    auto press = [&] {
        Service<Keyboard>().Press(Keyboard::Key::Back);
        Frames(20);
    };
    canvas.Get<FirstPage>().Show();
    canvas.Get<FirstPopup>().Show();
    auto& second = canvas.Get<SecondPopup>();
    second.Show();
    press();
    EXPECT_TRUE(second.IsShow() && second.blocked);
    second.free = true;
    // The first press closes the second popup and the next one the first popup; neither reaches
    // the exit.
    press();
    press();
    EXPECT_FALSE(second.IsShow() || canvas.Get<FirstPopup>().IsShow());
    EXPECT_EQ(exits, 0);
    press();
    EXPECT_EQ(exits, 1);
    EXPECT_TRUE(canvas.Get<FirstPage>().IsShow());
    BackManager::IsDisable() = true;
    press();
    EXPECT_EQ(exits, 1);
}
