// The reward popup and the currency flight on a stepped clock, over a real currency bar.
#include <gtest/gtest.h>

#include "Engine/Assets/Assets.h"
#include "Framework/DataHelper.h"
#include "Framework/Ui/Rehearsal.h"
#include "Looking.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/OutGameNotiHandler.h"
#include "OutGame/RewardController.h"
#include "Screens/Common/CurrencyEffect.h"
#include "Screens/Common/Goods.h"
#include "Screens/Social/RewardResultPopup.h"
#include "Screens/Tutorial/TutorialBlocker.h"

namespace {

using Lines = std::vector<std::string>;
constexpr FixedReward Gold{ItemType::Gold, 0, 5000}, Diamonds{ItemType::Diamond, 0, 20},
    Relic{ItemType::Relic, 10001, 1};

// Sets up a canvas with a currency bar as the lobby has it, and steps the clock by 10 ms so that
// flights can be checked at exact moments. The bar is filled and handed to the controller before
// the controller is initialized.
struct FlightTest : testing::Test {
    MainLoop loop;
    Ref<TopGoodsView> bar;

    FlightTest() {
        Service<Assets>().AddContent();
        Rehearsal();
        bar = CanvasRoot::Views().Get<TopGoodsView>();
        bar->Refresh(TopGoodsParam::Example());
        GoodsController::SetLobbyBar(*bar);
        GoodsController::Initialize();
        Run(10);
    }
    void Run(int milliseconds) {
        for (; milliseconds > 0; milliseconds -= 10) loop.Step(RealMs(10));
    }
    // Collects the images below every currency effect and drops the inactive ones, so icons that
    // have landed are not counted.
    static std::vector<Image*> FlyingIcons() {
        std::vector<Image*> icons;
        for (auto* effect : CanvasRoot::Instance()->node.GetAllBelow<CurrencyEffect>())
            std::ranges::copy(effect->node.GetAllBelow<Image>(), std::back_inserter(icons));
        std::erase_if(icons, [](Image* icon) { return !icon->node.Active(); });
        return icons;
    }
    // Both centres are converted to the canvas first, so the result does not depend on how the
    // canvas is scaled.
    static float Distance(const Node& a, const Node& b) {  // In the canvas's units.
        const Node& canvas = CanvasRoot::Instance()->node;
        Vec2 way = canvas.ToLocal(a.WorldCenter()) - canvas.ToLocal(b.WorldCenter());
        return std::hypot(way.x, way.y);
    }
};

// Each kind of item has its own scale and limits. Item 104 gives one particle per unit between 1
// and 10, so 0 gives 1, 7 gives 7 and 50 gives 10. A negative gain of item 101 still gives its
// minimum of 3.
TEST(Currencies, ParticleCountFollowsTheGain) {
    struct {
        int item, gain, count;
    } cases[] = {{1, 5, 3},      {1, 6, 3},        {1, 9, 4},   {1, 200, 30},  {10, 55, 5}, {11, 450, 4},
                 {101, 2999, 3}, {101, 25000, 10}, {103, 9, 1}, {103, 55, 5},  {104, 0, 1}, {104, 7, 7},
                 {104, 50, 10},  {105, 99, 1},     {201, 1, 3}, {2000, 99, 3}, {101, -5, 3}};
    for (auto [item, gain, count] : cases)
        EXPECT_EQ(GoodsParam{item}.ParticleCount(gain), count) << item << " " << gain;
}

TEST_F(FlightTest, IconsReachTheCounterFromAnyStartAndPopIt) {
    Node& counter = bar->GetGoodsTransform(ItemType::Gold);
    Affine resting = counter.World();
    Task<> flight = CurrencyEffect::Fly(Gold, nullptr, CanvasRoot::Instance()->node.World().Apply({-300, -500}));
    // The icons exist as soon as Fly returns, before any step of the clock.
    auto icons = FlyingIcons();
    ASSERT_EQ(icons.size(), 5u);
    float nearest = 1e6;
    // Follows one icon in steps of 10 ms for at most a second and keeps its closest approach,
    // because the icon is gone once the flight ends.
    for (int i = 0; i < 100 && !flight.Finished(); ++i, Run(10))
        nearest = std::min(nearest, Distance(icons[4]->node, counter));
    EXPECT_TRUE(flight.Succeeded());
    EXPECT_LT(nearest, 1);
    Run(50);
    // Compares a point away from the origin, since scaling the counter about its origin would
    // leave the origin itself in place.
    EXPECT_NE(counter.World().Apply({40, 40}), resting.Apply({40, 40}));
    Run(300);
    EXPECT_EQ(counter.World().Apply({40, 40}), resting.Apply({40, 40}));
    EXPECT_TRUE(FlyingIcons().empty());
}

TEST_F(FlightTest, IconsEndWithoutTheirTargetOrTheirCaller) {
    Node& widget = CanvasRoot::Instance()->node.AddChild("widget");
    GoodsController::SetTarget(ItemType::PassPoint, widget);
    EXPECT_TRUE(GoodsParam{ItemType::PassPoint}.IsActiveRoot());
    widget.Show(false);
    EXPECT_FALSE(GoodsParam{ItemType::PassPoint}.IsActiveRoot());

    // This flight is finished on return, without a single step, so it adds nothing to the icons
    // counted below.
    EXPECT_TRUE(CurrencyEffect::Fly(Relic).Succeeded());
    Task<> lost = CurrencyEffect::Fly(Gold, &widget), inPlace = CurrencyEffect::Fly({ItemType::MythReset, 0, 2});
    // Cancelling the task does not remove its icons: they are part of the nine below and land by
    // themselves.
    CurrencyEffect::Fly(Diamonds).Cancel();
    Run(500);
    // The target disappears in mid-flight, and the flight towards it must still end with success.
    widget.Destroy();
    EXPECT_EQ(FlyingIcons().size(), 5u + 1 + 3);
    Run(400);
    EXPECT_TRUE(lost.Succeeded() && inPlace.Succeeded());
    EXPECT_TRUE(FlyingIcons().empty());
}

TEST_F(FlightTest, OverlappingScheduleRunsPlayEachEntryOnce) {
    Lines played;
    // The item is captured by value because the callback runs long after this call has returned.
    auto add = [&](int item) {
        CurrencyEffect::AddCurrenySchedule(item, 1, [&, item] { played.push_back(std::to_string(item)); });
    };
    GoodsController::SetRefresh(ItemType::Scroll, [&] { played.push_back("refresh"); });
    add(ItemType::Scroll), add(999);
    EXPECT_TRUE(CurrencyEffect::HasCurrencySchedule(999) && !CurrencyEffect::HasCurrencySchedule(ItemType::Gold));
    Task<> first = CurrencyEffect::RunCurrencySchedule();
    Run(50);
    // This entry joins while the first run is under way. Both runs end together with an empty
    // schedule, and each entry is played once; the refresh belongs to the scroll entry and follows
    // it directly.
    add(ItemType::Gold);
    Task<> second = CurrencyEffect::RunCurrencySchedule();
    Run(200);
    EXPECT_FALSE(second.Finished());
    Run(100);
    EXPECT_TRUE(first.Succeeded() && second.Succeeded() && !CurrencyEffect::IsCurrenySchedule());
    EXPECT_EQ(played, (Lines{"103", "refresh", "999", "101"}));
}

struct RewardResultTest : FlightTest {
    // Initialized after the base constructor, which has prepared the canvas that holds the popups.
    Ref<RewardResultPopup> popup = CanvasRoot::Popups().Get<RewardResultPopup>();
    Lines events;

    RewardResultTest() {
        EventManager::on(GlobalSignal::Event_DailyLuck_Reward, [this] { events.push_back("luck"); });
        EventManager::on(GlobalSignal::Event_Close_RewardResultPopup, [this] { events.push_back("closed"); });
        EventManager::on(GlobalSignal::Event_Goods_Changed, [this](int) { events.push_back("gain"); });
        EventManager::on(GlobalSignal::Event_SpecialShopBuyOk, [this] { events.push_back("myth"); });
    }
    void Tap(std::string_view name) { Service<Pointer>().Click(Part(*popup, name)); }
    Node& Card(size_t index) { return Part(*popup, "itemViews").Child(index); }
    // Being active is not enough: a card whose transparency group is hidden is not counted as
    // revealed.
    int VisibleCards() {
        return static_cast<int>(std::ranges::count_if(Part(*popup, "itemViews").Children(), [](const Ref<Node>& card) {
            return card->Active() && !card->Get<TransparencyGroup>()->hidden;
        }));
    }
    void ExpectLaidOut(size_t cards) {
        EXPECT_TRUE(Seen(*popup, "Btn") && !Seen(*popup, "skipButton"));
        EXPECT_EQ(VisibleCards(), static_cast<int>(cards));
        for (size_t i = 0; i < cards; ++i) {
            // The slots form rows of four, so card 5 belongs in row 1, column 1.
            EXPECT_LT(Distance(Card(i), Part(*popup, "slots").Child(i / 4).Child(i % 4)), 1) << i;
            EXPECT_NEAR(Card(i).Scale().x, 1, 0.01) << i;
        }
    }
};

TEST_F(RewardResultTest, RevealsOneByOneThroughDataRefreshes) {
    popup->Show({{Gold, Diamonds}});
    // The waits add up: the first card appears between 400 and 500 ms, the second between 1000 and
    // 1100 ms, and the button by 2000 ms. A refresh after each wait must neither restart the
    // sequence nor reveal a card early.
    for (auto [wait, cards] : {std::pair(400, 0), {100, 1}, {500, 1}, {100, 2}, {750, 2}}) {
        Run(wait);
        EventManager::emit(GlobalSignal::Event_Data_Refresh);
        EXPECT_EQ(VisibleCards(), cards);
        EXPECT_FALSE(Seen(*popup, "Btn"));
    }
    Run(150);
    ExpectLaidOut(2);
}

TEST_F(RewardResultTest, SkipLaysOutAtOnceAndTheNextTapCloses) {
    for (int wait : {100, 500, 1150}) {  // Before the first card, while it rises, and while it goes to its slot.
        // One reward more than the popup has cards for; the surplus gets no card.
        popup->Show({std::vector(RewardResultPopup::MaxCards + 1, Gold)});
        Run(wait);
        // The same call first skips the reveal and, once everything is laid out, closes the popup.
        popup->OnClickDoubleCheck();
        Run(500);
        ExpectLaidOut(RewardResultPopup::MaxCards);
        GoodsController::Release();  // Without the lobby nothing flies.
        popup->OnClickDoubleCheck();
        Run(350);
        EXPECT_TRUE(popup->IsShow() && FlyingIcons().empty());
        Run(100);
        EXPECT_FALSE(popup->IsShow());
    }
}

TEST_F(RewardResultTest, TapRightAfterTheSkipClosesOnceTheRewardsWereSeen) {
    popup->Show({{Gold}});
    Run(100);
    popup->OnClickDoubleCheck();
    // The second tap falls into the same frame as the skip. Closing waits until the card has been
    // visible for a while: at 250 ms nothing flies yet, and by 350 ms the five gold icons do.
    popup->OnClickDoubleCheck();
    Run(250);
    EXPECT_EQ(VisibleCards(), 1);
    EXPECT_TRUE(FlyingIcons().empty());
    Run(100);
    EXPECT_EQ(FlyingIcons().size(), 5u);
}

TEST_F(RewardResultTest, DoubleCloseFliesOnceAndSparesTheNextPopup) {
    popup->Show({.FixedRewards = {Gold, Relic}, .isDailyLuck = true});
    Run(300);
    Tap("skipButton");
    Run(500);
    Tap("Btn");
    Run(50);
    // Joins the close that the button has started instead of beginning another, so this task ends
    // along with it. The two calls after it must not launch more icons: five are the gold's alone.
    Task<> joined = popup->OnClickHide();
    popup->OnClickDoubleCheck();
    popup->Back();
    Run(300);
    EXPECT_EQ(FlyingIcons().size(), 5u);
    EXPECT_FALSE(joined.Finished());
    Run(100);
    EXPECT_TRUE(joined.Succeeded() && !popup->IsShow());

    // Nothing left over from the previous close may hide this popup, and no further event may be
    // recorded.
    popup->Show({{Diamonds}});
    Run(5000);
    ExpectLaidOut(1);
    EXPECT_EQ(events, (Lines{"luck", "closed"}));
}

TEST_F(RewardResultTest, NewRewardsDuringTheCloseAreShownInFull) {
    popup->Show({{Gold, Gold, Gold}});
    popup->OnClickHide().Detach();
    Run(300);
    // Arrives while the close is still running. The new reward takes over the popup, and the
    // interrupted close reports no event.
    popup->Show({{Diamonds}});
    Run(5000);
    ExpectLaidOut(1);
    EXPECT_EQ(Text(*popup, "CountText"), "20");
    EXPECT_EQ(events, Lines{});
}

TEST_F(RewardResultTest, LaterGrantClosesItFirst) {
    Task<> first = RewardController::ShowReward({}, {Gold});
    Run(100);
    // The second grant closes the first popup, which completes the task of the first grant with a
    // single close event.
    RewardController::ShowReward({}, {Diamonds}).Detach();
    Run(5000);
    EXPECT_TRUE(first.Succeeded());
    ExpectLaidOut(1);
    EXPECT_EQ(popup->Data.FixedRewards, std::vector{Diamonds});
    EXPECT_EQ(events, Lines{"closed"});
}

TEST_F(RewardResultTest, AutoModeCannotBeSkippedAndClosesItself) {
    popup->Show({.FixedRewards = {Gold}, .isAuto = true});
    // A skip has no effect in this mode. The popup is still there after 1650 ms and has closed
    // itself by 1800 ms.
    popup->OnClickJump();
    EXPECT_EQ(VisibleCards(), 0);
    Run(1650);
    EXPECT_TRUE(popup->IsShow());
    Run(150);
    EXPECT_EQ(events, Lines{"closed"});
}

TEST_F(RewardResultTest, HidingResumesTheLobbyOnce) {
    Task<> gate = TutorialBlocker::WrapByCompletionSource();
    popup->Show({});
    popup->Hide();
    // Hiding a popup without rewards must leave the waiting task blocked.
    EXPECT_FALSE(gate.Finished());

    events.clear();
    Service<DataHelper>().IsTutorial = Service<DataHelper>().BuyMythOnly = true;
    OutGameClient::Role().AddItem(ItemType::Gold, Gold.Count);
    Service<GoodsFlight>().play(ItemType::Gold, Gold.Count);
    popup->Show({{Gold}});
    Run(500);
    EXPECT_EQ(events, Lines{});
    // Closes the popup in three ways in a row. The waiting task is released and the events are
    // sent once, and the last call finishes at once because nothing is left to close.
    CanvasRoot::Popups().CloseAll();
    popup->Hide();
    EXPECT_TRUE(popup->OnClickHide().Succeeded());
    Run(3000);
    EXPECT_TRUE(gate.Succeeded());
    EXPECT_EQ(events, (Lines{"closed", "gain", "myth"}));
    EXPECT_FALSE(Service<DataHelper>().BuyMythOnly);
    EXPECT_EQ(Part(*bar, "goodsViews").Child(1).GetBelow<Label>()->Text(), "17500");
}

}  // namespace
