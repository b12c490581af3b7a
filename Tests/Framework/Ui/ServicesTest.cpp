/*
 * Tests the services that put screens on top of the game: the popup queue, the blocker, dialogs,
 * toasts, loading pages and the persistent canvas. The fixture installs its own texts and builds
 * the persistent canvas before each test. Dialogs are answered by tapping their real buttons, and
 * the results come back through tasks or through callbacks that append to a string, so order is
 * checked as well. Many steps wait 40 frames, a full second, for animations to end before the next
 * tap.
 */
#include "../TextTables.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/PopupScheduler.h"
#include "Framework/Ui/SystemPopup.h"
#include "Framework/Ui/Toast.h"
#include "Framework/Ui/WaitNetworkPopup.h"
#include "ScreenTest.h"

namespace {

struct ServicesTest : ScreenTest {
    void SetUp() override {
        ScreenTest::SetUp();
        // The dialog tests pass "ask" as a key and expect its text; strings without an entry, such
        // as "next", are shown as they are.
        SetTexts({{"button_yes", "是"}, {"button_no", "否"}, {"ask", "真的吗？"}});
        Build("UI/PersistantCanvas", root);
        Frames(2);
    }
    // This declaration hides the fixture's Build for JSON; the leading :: reaches the free
    // function, which takes an address.
    static Node& Build(std::string_view address, Node& parent) { return *::Build(address, parent); }
    // The half second after the click keeps two Taps in a row from passing for a double tap.
    void Tap(const Node& node) {
        Service<Pointer>().Click(node);
        Frames(20);
    }
    SystemPopup& Dialog() { return canvas.Get<SystemPopup>(); }
    Node& Part(std::string_view name) { return *Dialog().node.FindBelow(name); }
    // Meant for a finished task, whose result is stored before Start returns. For a pending one it
    // would return false and the coroutine would outlive the local it writes to, so callers check
    // Succeeded first or know that the button was tapped.
    bool Answer(Task<bool> task) {
        bool answer = false;
        Start([&]() -> Task<> { answer = co_await task; }).Detach();
        return answer;
    }
};

}  // namespace

// ---- the queue of popups --------------------------------------------------------------------------------------------

namespace {
class TestScheduler final : public PopupScheduler<TestScheduler> {};
struct NoteParam {
    int number = 0;
};
class NotePopup final : public Popup<NoteParam> {};
REGISTER_SCREEN(NotePopup);

int asked = 0;
// A plain function, so that queueing it twice can be recognised as the same entry.
Task<> AskOnce() {
    ++asked;
    co_return;
}
}  // namespace

TEST_F(ServicesTest, QueuedPopupsOpenOneAtATimeByPriority) {
    auto& scheduler = TestScheduler::Instance();
    // Wraps the opening in a function, so a popup opens when its turn comes and not when it is
    // queued.
    auto note = [](int number) { return [number] { return Open(NoteParam{number}); }; };
    scheduler.AddQueue(note(1), PopupPriority::Reward);
    scheduler.AddQueue(note(2), PopupPriority::Error);
    scheduler.AddQueue(note(3), PopupPriority::Reward);
    // Position 0 is within the Reward entries: number 4 goes ahead of 1 and 3 but stays behind
    // number 2, an Error.
    scheduler.InsertQueue(note(4), PopupPriority::Reward, 0);
    scheduler.AddQueue(AskOnce, PopupPriority::LottoSpawn);
    scheduler.AddQueue(AskOnce, PopupPriority::LottoSpawn);
    Task<> run = scheduler.RunQueue();
    std::vector<int> order;
    for (int i = 0; i < 4; ++i) {
        auto& popup = canvas.Get<NotePopup>();
        order.push_back(popup.Data.number);
        if (i == 0) scheduler.AddQueue(note(5), PopupPriority::LevelUp, true);  // Sorted in with the rest.
        popup.Hide();
        Frames(20);
    }
    EXPECT_EQ(order, (std::vector{2, 4, 1, 3}));
    // Number 5, added during the run, is open now; the run ends after it closes.
    EXPECT_FALSE(run.Finished());
    canvas.Get<NotePopup>().Hide();
    Frames(20);
    EXPECT_TRUE(run.Succeeded());
    EXPECT_EQ(asked, 1) << "the same function is queued only once";

    scheduler.AddQueue(
        []() -> Task<> {
            // The co_return below is not reached, but it makes the lambda a coroutine, so the
            // exception ends up in its task and not in the code that calls it.
            throw std::runtime_error("no");
            co_return;
        },
        PopupPriority::Error, true);
    // AskOnce is accepted again because its earlier entry has already run. RunQueue isn't called
    // here, so the last argument must start the queue.
    scheduler.AddQueue(AskOnce, PopupPriority::Error, true);
    Frames(2);
    EXPECT_EQ(asked, 2) << "a failed run doesn't stop the next";
}

// ---- blocks ---------------------------------------------------------------------------------------------------------

TEST_F(ServicesTest, BlocksOverlap) {
    Node& button = canvas.pages.layer.AddChild("button");
    button.SetFrame({.size = {200, 200}});
    int clicks = 0;
    button.Add<Button>().clicked.Add([&] { ++clicks; });
    Completion<int> reply;
    // Two blocks wait for the same reply and both end when it fails, so a failed request doesn't
    // leave the screen blocked.
    Task<int> first = Blocker::Block(reply.Wait()), second = Blocker::Block(reply.Wait(), false);
    Tap(button);
    EXPECT_TRUE(Blocker::IsShow() && !BackManager::CanBack());
    reply.Fail("no");
    Frames();
    EXPECT_FALSE(Blocker::IsShow());
    Blocker::UnBlock();  // One too many.
    Tap(button);
    EXPECT_EQ(clicks, 1);
    Blocker::Block();
    Blocker::Block();
    // Lifts both blocks at once, where UnBlock would be needed twice.
    Blocker::ForceHide();
    Tap(button);
    EXPECT_EQ(clicks, 2);
}

// ---- dialogs --------------------------------------------------------------------------------------------------------

TEST_F(ServicesTest, DialogReturnsTheTappedButton) {
    Task<bool> yes = SystemPopup::YesNoWait("ask");
    Frames(40);
    EXPECT_EQ(Part("txtMessage").Get<Label>()->Text(), "真的吗？");
    EXPECT_EQ(Part("txtYesButton").Get<Label>()->Text(), "是");
    EXPECT_FALSE(Part("okButton").Active());
    Tap(Part("yesButton"));
    EXPECT_TRUE(Answer(yes));

    Task<bool> no = SystemPopup::YesNoWait("ask");
    Frames(40);
    Tap(Part("noButton"));
    EXPECT_TRUE(no.Succeeded() && !Answer(no));

    Task<bool> closed = SystemPopup::OkWait("ask");
    // Closing without a tap still completes the task, with false, even for a dialog that has just
    // an OK button.
    Dialog().Hide();
    Frames(40);
    EXPECT_TRUE(closed.Succeeded() && !Answer(closed));
}

TEST_F(ServicesTest, NewDialogClosesThePreviousOne) {
    std::string calls;
    // The next dialog closes this one, which must answer false: it was replaced, not confirmed.
    Task<bool> purchase = SystemPopup::YesNoWait("buy?");
    Frames(40);
    SystemPopup::Ok("error", [&] { calls += "ok "; });
    Frames(40);
    EXPECT_TRUE(purchase.Succeeded() && !Answer(purchase)) << "the error dialog's OK must not confirm the purchase";
    SystemPopup::YesNo("again?", [&] { calls += "yes "; }, [&] { calls += "no "; });
    Frames(40);
    EXPECT_EQ(calls, "ok ") << "the OK callback runs however the dialog is closed";
    Tap(Part("yesButton"));
    EXPECT_EQ(calls, "ok yes ");
    // The callback opens a dialog while the first is closing. That closing must not take the new
    // one down with it.
    SystemPopup::YesNo("first", [] { SystemPopup::Ok("next"); });
    Frames(40);
    Tap(Part("yesButton"));
    Frames(40);
    EXPECT_EQ(Part("txtMessage").Get<Label>()->Text(), "next");
    EXPECT_TRUE(Dialog().IsShow());
}

TEST_F(ServicesTest, EachCanvasHasItsOwnDialog) {
    Task<bool> quit = SystemPopup::YesNoWait("ask");
    Frames(40);
    // The last argument puts the dialog on the persistent canvas, so it doesn't replace the
    // question on the ordinary one, which stays unanswered.
    Task<bool> error = SystemPopup::OkWait("title", "error", true);
    Blocker::Block();
    Frames(40);
    auto& persistent = PersistantCanvas::Instance()->Get<SystemPopup>();
    EXPECT_NE(&persistent, &Dialog());
    // Works although the blocker is up: this dialog has to stay usable above it.
    Tap(*persistent.node.FindBelow("okButton"));
    EXPECT_TRUE(Answer(error));
    EXPECT_FALSE(quit.Finished());
}

TEST_F(ServicesTest, ADoubleTapDoesNotAnswerTheNextQuestion) {
    std::string calls;
    SystemPopup::YesNo("log out?", [&] { SystemPopup::YesNo("delete the account?", [&] { calls += "deleted "; }); });
    Frames(40);
    // Clicks without the long wait of Tap, so the next tap comes just 75 ms later, when the second
    // question has taken the place of the first.
    Service<Pointer>().Click(Part("yesButton"));
    Frames(3);
    Tap(Part("yesButton"));
    EXPECT_EQ(calls, "");
    Frames(40);
    Tap(Part("yesButton"));
    EXPECT_EQ(calls, "deleted ");
}

TEST_F(ServicesTest, OnlyTheLastOfSimultaneousDialogsIsShown) {
    std::string calls;
    SystemPopup::Ok("hello");
    Frames(40);
    Task<bool> purchase = SystemPopup::YesNoWait("buy?");
    // Opened with no frame in between. Both the purchase and the first error end at once: the
    // purchase with false, the error by running its callback.
    SystemPopup::Ok("first error", [&] { calls += "first "; });
    SystemPopup::Ok("second error", [&] { calls += "second "; });
    Frames(40);
    Tap(Part("okButton"));
    Frames(40);
    EXPECT_TRUE(purchase.Succeeded() && !Answer(purchase));
    EXPECT_EQ(calls, "first second ");
}

// ---- toasts, loading pages, the wait for the network ----------------------------------------------------------------

TEST_F(ServicesTest, TenToastsAtOnce) {
    int after = 0;
    Toast::OnAfter() = [&] { ++after; };
    // With the game's time stopped, toasts must still disappear.
    loop.SetTimeScale(0);
    for (int i = 0; i < 11; ++i) Toast::Show(fmt::format("{}", i));
    // Counts by IsShow, as a toast that has ended may still be in the scene.
    auto shown = [&] {
        return std::ranges::count_if(stage.FindAll<ToastView>(),
                                     [](const ToastView* toast) { return toast->IsShow(); });
    };
    // Eleven calls leave ten toasts on screen, the limit, yet OnAfter runs for each call and the
    // last text is "10", counting from 0.
    EXPECT_EQ(shown(), 10);
    EXPECT_EQ(after, 11);
    EXPECT_EQ(Toast::LastToastText(), "10");
    Frames(100);
    EXPECT_EQ(shown(), 0);
    Toast::Show("again");
    EXPECT_EQ(shown(), 1);
}

TEST_F(ServicesTest, LoadingPagesAreCounted) {
    auto* page = Loading::Show<LoadingPage>();
    Loading::Show<LoadingPage>();
    // The first of two hides leaves the page open; the 40 frames rule out that it is merely
    // fading.
    Loading::Hide();
    Frames(40);
    EXPECT_TRUE(page->IsShow());
    Loading::Hide();
    Frames(40);
    EXPECT_FALSE(Loading::IsShow());

    Loading::Show<LoadingPage>();
    Loading::Show<LoadingPageReconnect>();  // Replaces the first page.
    EXPECT_FALSE(PersistantCanvas::Pages().Find<LoadingPage>());
    // A single hide is enough, so the count of the replaced page isn't carried over to the new
    // one.
    Loading::HideReconnectLoading();
    Frames(40);
    EXPECT_FALSE(Loading::IsShow());
}

TEST_F(ServicesTest, NetworkWaitPopupShowsAndHides) {
    EXPECT_FALSE(WaitNetworkPopup::IsWaiting());
    // A hide with no wait to end must not cancel the one that follows.
    WaitNetworkPopup::HideWait();
    WaitNetworkPopup::ShowWait();
    Frames(5);
    EXPECT_TRUE(WaitNetworkPopup::IsWaiting());
    EXPECT_EQ(canvas.Get<WaitNetworkPopup>().animator->State(), "Idle");
    WaitNetworkPopup::HideWait();
    // Waiting ends at once, without a frame.
    EXPECT_FALSE(WaitNetworkPopup::IsWaiting());
}

TEST_F(ServicesTest, FirstPersistentCanvasSurvives) {
    Ref<PersistantCanvas> first = PersistantCanvas::Instance();
    PersistantCanvas::SetVersionText("1.15.2", "a3f09bc");
    PersistantCanvas::SetConfigVersionText("77b1d5");
    // The revision is cut to five characters and the config version to four.
    EXPECT_EQ(first->node.FindBelow("versionText")->Get<Label>()->Text(), "v:1.15.2|a3f09|77b1");
    EXPECT_TRUE(first->node.IsBelow(stage.Persistent()));
    // The second canvas removes itself within the next frames, which empties this reference.
    Ref<Node> second = Build("UI/PersistantCanvas", root);
    Frames(3);
    EXPECT_EQ(PersistantCanvas::Instance(), first);
    EXPECT_FALSE(second);
    // The message is evaluated just when the check fails, so front() isn't called on an empty
    // list.
    EXPECT_TRUE(errors.empty()) << errors.front();
}

TEST_F(ServicesTest, TapShowsAClickEffect) {
    auto marks = [&] { return PersistantCanvas::Instance()->node.FindBelow("clicks")->ChildCount(); };
    Service<Pointer>().Press({300, 300});
    Service<Pointer>().Release();
    Frames(3);
    EXPECT_EQ(marks(), 1u);
    // A little over four seconds, by which time the mark must have been removed.
    Frames(170);
    EXPECT_EQ(marks(), 0u);
}

TEST_F(ServicesTest, CanvasesFitTheScreen) {
    Node& area = canvas.views.layer.AddChild("area");
    area.Add<SafeAreaApplier>();
    auto& screen = Service<Screen>();
    // A width of 0.75 of the height gives match 1; the narrower 1080 by 1920, 0.5625, gives 0.
    screen.SetSize(1536, 2048);
    EXPECT_EQ(canvas.canvas.match, 1);
    screen.SetSize(1080, 1920);
    EXPECT_EQ(canvas.canvas.match, 0);
    screen.SetSafeArea({{0, 100}, {1080, 1720}});
    // The anchors are fractions of the screen: 100 / 1920 = 0.0520833 and (100 + 1720) / 1920 =
    // 0.9479167. They follow the change without a frame.
    EXPECT_NEAR(area.GetFrame().anchorMin.y, 0.0520833f, 1e-6);
    EXPECT_NEAR(area.GetFrame().anchorMax.y, 0.9479167f, 1e-6);
}
