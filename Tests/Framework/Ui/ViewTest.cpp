#include "ScreenTest.h"

namespace {

std::string said;  // which hooks were called, in order
std::string Said() { return std::exchange(said, {}); }

template <class Base>
class Talker : public Base {
  public:
    using Param = typename Base::Param;
    void OnLoad() override { Say("load"); }
    void OnBeforeShow() override { Say("beforeShow"); }
    void OnShow() override { Say("show"); }
    void OnAfterShow() override { Say("afterShow"); }
    void OnBeforeHide() override { Say("beforeHide"); }
    void OnHide() override { Say("hide"); }
    void OnAfterHide() override { Say("afterHide"); }
    void Release() override { Say("release"); }
    void OnRefresh(const Param&) override { Say("refresh"); }
    void OnOpen(const Param&) override { Say("open"); }
    void ShowSound() override { Say("sound"); }

  private:
    void Say(std::string_view what) { said += fmt::format("{}{}.{}", said.empty() ? "" : " ", this->node.name, what); }
};

struct AskParam {
    using Result = int;
    std::string text;
};
class AskPopup final : public Talker<Popup<AskParam>> {};
REGISTER_SCREEN(AskPopup);

class CellView final : public Talker<View<int>> {};
REGISTER_SCREEN(CellView);

constexpr std::string_view Ask =
    R"({"name": "ask", "Animator": {"states": {"Show": {"length": 0.2}, "Hide": {"length": 0.2}}},
    "children": [{"name": "a", "CellView": {}}, {"name": "b", "CellView": {}}, {"name": "c", "CellView": {}}], "AskPopup": {}})";

struct ViewTest : ScreenTest {
    ViewTest() { Said(); }
    AskPopup& Place() {
        Build(canvas.popups, Ask);
        return canvas.Get<AskPopup>();
    }
};

}  // namespace

TEST_F(ViewTest, ItsHooksRunInOrder) {
    AskPopup& ask = Place();
    EXPECT_EQ(Said(), "ask.load");
    ask.Show({"?"});
    EXPECT_EQ(Said(), "ask.beforeShow ask.show ask.refresh ask.open");
    Frames(12);
    EXPECT_EQ(Said(), "ask.sound ask.afterShow");
    EXPECT_TRUE(ask.IsRunning());

    ask.Show();  // again: no hooks, no sound
    Frames(12);
    EXPECT_EQ(Said(), "ask.refresh");

    for (const char* name : {"a", "b"}) ask.node.Find(name)->Get<CellView>()->Refresh(1);
    EXPECT_EQ(Said(), "a.load a.refresh a.open b.load b.refresh b.open");
    EventManager::emit(GlobalSignal::Event_Data_Refresh);
    EXPECT_EQ(Said(), "ask.refresh") << "what stands on a screen is drawn by that screen";

    ask.Hide();
    ask.Hide();  // a double tap
    EXPECT_EQ(Said(), "ask.beforeHide a.beforeHide b.beforeHide ask.hide a.hide b.hide");
    EXPECT_TRUE(ask.IsShow());
    Frames(12);
    EXPECT_EQ(Said(), "ask.afterHide a.afterHide b.afterHide");
    EXPECT_FALSE(ask.IsShow() || ask.IsRunning() || ask.node.Find("a")->Get<CellView>()->IsShow());
    EventManager::emit(GlobalSignal::Event_Data_Refresh);
    ask.Hide();
    EXPECT_EQ(Said(), "");
}

TEST_F(ViewTest, EveryWaiterGetsTheAnswerOfItsShowing) {
    AskPopup& ask = Place();
    Task<int> first = ask.ShowAndWait({"?"}), second = Open(AskParam{"?"});
    Frames(12);
    EXPECT_FALSE(first.Finished());
    ask.Hide(5);
    ask.Hide(6);
    Task<int> next = ask.ShowAndWait({"!"});  // while it still hides
    Frames(15);
    int answers = 0;
    Start([&]() -> Task<> { answers = co_await first * 10 + co_await second; }).Detach();
    EXPECT_EQ(answers, 55);
    EXPECT_TRUE(ask.IsShow());
    EXPECT_EQ(ask.Data.text, "!");
    EXPECT_FALSE(next.Finished());

    ask.Hide(7);  // during its show animation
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
        if (param.offers == 0) Hide(9);
    }
};
REGISTER_SCREEN(OfferPopup);
}  // namespace

TEST_F(ViewTest, AScreenMayGoWhileItIsDrawn) {
    Task<int> answer = Open(OfferParam{});
    auto& popup = canvas.Get<OfferPopup>();
    EXPECT_NE(popup.animator->State(), "Show");
    Frames(20);
    EXPECT_TRUE(answer.Succeeded());
    EXPECT_FALSE(popup.IsShow() || popup.node.Get<TransparencyGroup>()->hidden == false);
}

TEST_F(ViewTest, ReleaseEndsItsShowing) {
    AskPopup& ask = Place();
    Task<int> waiting = ask.ShowAndWait({"?"});
    Frames(12);
    ask.Hide(3);
    Frames(2);
    Said();
    ask.OnRelease();
    EXPECT_EQ(Said(), "ask.afterHide ask.release");
    EXPECT_FALSE(ask.IsShow() || ask.IsLoaded());
    EXPECT_EQ(canvas.popups.GetCount(), 0);
    ask.Show();  // as one from a pool: the hiding of before doesn't reach it
    EXPECT_EQ(Said(), "ask.beforeShow ask.show ask.load ask.refresh ask.open");
    Frames(20);
    EXPECT_TRUE(ask.IsShow());
    EXPECT_TRUE(waiting.Succeeded());

    Task<int> last = ask.ShowAndWait();
    canvas.node.Destroy();
    loop.Settle();
    EXPECT_TRUE(last.Succeeded()) << "whoever waits goes on, however a screen ends";
}

TEST_F(ViewTest, ARecordIsOpenedOnce) {
    auto& cell = *Build(canvas.views, R"({"name": "cell", "CellView": {}})").Get<CellView>();
    cell.Refresh(1);
    EXPECT_EQ(Said(), "cell.load cell.refresh cell.open");
    cell.Refresh(1);
    cell.Redraw();
    EXPECT_EQ(Said(), "cell.refresh cell.refresh");
    cell.Refresh(2);
    EXPECT_EQ(Said(), "cell.refresh cell.open");
    cell.Show(false);
    cell.Redraw();
    EXPECT_FALSE(cell.node.ActiveSelf());
    EXPECT_EQ(Said(), "");
    cell.Edit([](int& value) { value = 3; });
    EXPECT_EQ(Said(), "cell.refresh") << "whether it is shown or not";
    cell.Show(true);
    EXPECT_EQ(cell.Data, 3);
    EXPECT_EQ(Said(), "cell.refresh cell.open");
}

TEST_F(ViewTest, FactoriesFindMakeAndReuse) {
    Build(canvas.popups, R"({"name": "Other", "AskPopup": {}})");
    auto& other = canvas.popups.Get<AskPopup>("Other");
    EXPECT_EQ(other.node.name, "Other");
    EXPECT_EQ(&canvas.popups.Get<AskPopup>("Other"), &other);
    EXPECT_EQ(canvas.popups.Find<AskPopup>("Third"), nullptr);

    auto& first = canvas.views.CreateInstance<CellView>();
    auto& second = canvas.views.CreateInstance<CellView>();
    EXPECT_NE(&first, &second);
    EXPECT_FALSE(first.node.ActiveSelf());
    canvas.views.Release(first);
    Said();
    EXPECT_EQ(canvas.views.Find<CellView>(), &second) << "not one that waits in a pool";
    EXPECT_EQ(&canvas.views.CreateInstance<CellView>(), &first);
    EXPECT_EQ(Said(), "CellView.load");

    canvas.Release();
    EXPECT_FALSE(other.IsLoaded());
    EXPECT_TRUE(errors.empty()) << errors.front();
}

TEST_F(ViewTest, AFailingHookKeepsNoScreenOpen) {
    struct Stubborn final : Popup<> {
        void OnHide() override { throw std::runtime_error("no"); }
    };
    auto& popup = canvas.popups.layer.AddChild("stubborn").Add<Stubborn>();
    popup.Show();
    popup.Hide();
    EXPECT_FALSE(popup.IsShow());
    EXPECT_EQ(errors.size(), 1u);
}

// ---- traits ---------------------------------------------------------------------------------------------------------

namespace {
class CounterView final : public View<int> {
  public:
    TRAIT(ActiveWhileVisible());
    TRAIT(RefreshOncePerFrame());
    TRAIT(HiddenBy(GlobalSignal::Event_ReadyMyth));
    int drawn = 0, seconds = 0;
    void OnRefresh(const int&) override { ++drawn; }
    void OnOpen(const int&) override {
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
    EXPECT_EQ(view.drawn, 0);
    Frames(90);
    EXPECT_EQ(view.drawn, 1);
    EXPECT_EQ(view.seconds, 2);

    EventManager::emit(GlobalSignal::Event_ReadyMyth, 1);
    EXPECT_FALSE(view.IsShow() || view.node.ActiveSelf());
    Frames(90);
    EXPECT_EQ(view.seconds, 2) << "what it began while it was shown has ended with that";
}

// ---- popups, pages, the back key ------------------------------------------------------------------------------------

namespace {
struct FirstParam {};
struct SecondParam {};
class FirstPopup final : public Popup<FirstParam> {};
class SecondPopup final : public Popup<SecondParam> {
  public:
    bool free = false, blocked = false;
    bool CanBack() const override { return free; }
    void Block() override { blocked = true; }
};
class FirstPage final : public Page<> {
  public:
    bool IsBackable() const override { return false; }
};
class SecondPage final : public Page<> {};
REGISTER_SCREEN(FirstPopup);
REGISTER_SCREEN(SecondPopup);
REGISTER_SCREEN(FirstPage);
REGISTER_SCREEN(SecondPage);
}  // namespace

TEST_F(ViewTest, PopupsStandInTheirList) {
    auto& first = canvas.Get<FirstPopup>();
    auto& second = canvas.Get<SecondPopup>();
    first.Refresh();  // opens in full, too
    Open(SecondParam{}).Detach();
    first.Show();
    EXPECT_EQ(canvas.popups.GetCount(), 2);
    EXPECT_EQ(canvas.popups.GetCurrent(), &second);
    EXPECT_GT(second.node.SiblingIndex(), first.node.SiblingIndex());
    canvas.popups.CloseAll();
    EXPECT_EQ(canvas.popups.GetCount(), 0);
    Frames(20);
    EXPECT_FALSE(first.IsShow() || second.IsShow());
}

TEST_F(ViewTest, APageCoversTheOneBefore) {
    auto& first = canvas.Get<FirstPage>();
    auto& second = canvas.Get<SecondPage>();
    first.Show();
    second.Show();
    Frames(20);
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

TEST_F(ViewTest, TheBackKeyAsksTheNewest) {
    int exits = 0;
    BackManager::OnExitGame() = [&] { ++exits; };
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
