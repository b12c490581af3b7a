// A battle as a player has it: by taps on its page.
#include "Battle/Match.h"

#include <gtest/gtest.h>

#include "Battle/Field/Board.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/Monster.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Ui/Pointer.h"
#include "Screens/Battle/ClientScreens.h"
#include "Screens/Battle/GamblingSpawnPopup.h"
#include "Screens/Battle/GamePage.h"
#include "Screens/Battle/GameResultPopup.h"
#include "Screens/Battle/InteractionView.h"

namespace {

struct BattlePageTest : testing::Test {
    ClientScreens screens;
    Match match{{.screens = &screens}};
    NetPlayer& player = match.Player();

    static GamePage& Page() { return *CanvasRoot::Pages().Find<GamePage>(); }
    void Tap(const Node& node) {
        Service<Pointer>().Click(node);
        match.Run(0.6f);
    }
    void Tap(const Component& view, std::string_view name) { Tap(*view.node.FindBelow(name)); }
    void Drag(const Node& from, const Node& to) {
        auto& pointer = Service<Pointer>();
        Vec2 end = Service<Stage>().MainCamera->ToScreen(to.WorldPosition());
        pointer.Press(from);
        pointer.Move(end);
        match.Run(0.6f);
        pointer.Release();
        match.Run(0.6f);
    }
    static InteractionView& Selection() { return CanvasRoot::Instance()->Get<InteractionView>(); }
    static std::string Text(const Component& view, std::string_view name) { return view.node.FindBelow(name)->GetBelow<Label>()->Text(); }
};

TEST_F(BattlePageTest, IsPlayedByHandFromTheFirstSummonToTheResult) {
    for (int i = 0; i < 2; ++i) Tap(Page().inGameBottomView.spawnButton.node);
    EXPECT_EQ(player.GetCount(), 2);
    EXPECT_EQ(player.SpawnCount, 2);

    // merge: three of a kind become one of the next grade
    while (player.GetCount() < 24 && std::ranges::none_of(player.Board()->GetAllBoardCell(), &BoardCellObject::IsFull)) match.Summon(1005);
    auto& cells = player.Board()->GetAllBoardCell();
    BoardCellObject& full = **std::ranges::find_if(cells, &BoardCellObject::IsFull);
    int before = player.GetCount();
    Tap(full.node);
    ASSERT_TRUE(Selection().IsShow());
    EXPECT_EQ(Text(*Selection().node.FindBelow("upgradeButton")->Get<ButtonView>(), "countText"), "3/3");
    Tap(Selection(), "upgradeButton");
    EXPECT_EQ(player.GetCount(), before - 2);
    EXPECT_FALSE(Selection().IsShow());

    // sell
    BoardCellObject& sold = **std::ranges::find_if(cells, [](const BoardCellObject* cell) { return !cell->IsEmpty(); });
    before = player.GetCount();
    Tap(sold.node);
    Tap(Selection(), "sellButton");
    EXPECT_EQ(player.GetCount(), before - 1);

    // no lucky stone, no gamble
    player.PaySpecialPoint(player.SpecialPoint);
    Tap(Page().inGameBottomView, "gamblingButton");
    auto& gamble = *CanvasRoot::Popups().Find<GamblingSpawnPopup>();
    ASSERT_TRUE(gamble.IsShow());
    before = player.GetCount();
    Tap(gamble.GetSlot(EUnitGradeType::Rare)->node);
    EXPECT_EQ(player.SpecialPoint, 0);
    EXPECT_EQ(player.TotalGambleCount(), 0);
    EXPECT_EQ(player.GetCount(), before);
    Tap(gamble, "close");
    EXPECT_FALSE(gamble.IsShow());

    // a boss comes, and falls
    WaveController::Instance()->StartWave(10);
    match.Run(3);
    auto& monsters = Controllers::GetOrNew<MonsterContainer>();
    ASSERT_EQ(monsters.GetBossCount(), 1);
    Node& timer = *Page().topDisplayView.node.FindBelow("bossTimeRoot");
    EXPECT_TRUE(timer.Active());
    monsters.AllBoss().front()->Destroy();
    match.Run(4);
    EXPECT_FALSE(timer.Active());
    EXPECT_GT(player.SpecialPoint, 0);

    // too many monsters: the end, and its result
    while (match.Monsters() < Match::Controller().DeadCount()) match.Send(1001);
    auto result = [] { return PersistantCanvas::Popups().Find<GameResultPopup>(); };
    ASSERT_TRUE(match.RunUntil([&] { return result() && result()->IsRunning(); }, 30));
    EXPECT_EQ(Text(*result(), "waveText"), "10");
    EXPECT_EQ(match.results.size(), 1u);
    Tap(*result(), "continueButton");
    match.Run(3);
    EXPECT_FALSE(result()->IsShow());
    EXPECT_EQ(GameSession::Current(), nullptr);
    EXPECT_EQ(match.errors, std::vector<std::string>{});
}

TEST_F(BattlePageTest, CarriesUnitsToAnotherCell) {
    for (int i = 0; i < 2; ++i) match.Summon(1005);
    auto& cells = player.Board()->GetAllBoardCell();
    BoardCellObject &from = *player.Units()[0]->GetBoardCell(), &to = *cells.back();
    int count = from.GetCount();
    Drag(from.node, to.node);
    match.Run(2);
    EXPECT_EQ(to.GetCount(), count);
    EXPECT_TRUE(from.IsEmpty());

    to.IsDownLock = true;  // a tutorial keeps them there
    Drag(to.node, from.node);
    match.Run(2);
    EXPECT_TRUE(from.IsEmpty());
}

TEST_F(BattlePageTest, WarnsOfTheCrowdOnceInAWhile) {
    auto& alert = CanvasRoot::Instance()->Get<InGameAlertView>("WaveAlertView");
    auto& edges = CanvasRoot::Instance()->Get<InGameEmergencyView>();
    auto crowd = [&](int count) {
        while (match.Monsters() < count) match.Send(1001);
        match.Run(0.3f);
    };
    crowd(60);
    EXPECT_EQ(Text(Page().topDisplayView, "enemyCountText"), "60 / 100");
    EXPECT_FALSE(alert.IsShow() || edges.IsShow());
    crowd(71);
    EXPECT_TRUE(alert.IsShow() && edges.IsShow());
    match.Run(6);
    EXPECT_FALSE(alert.IsShow());
    crowd(75);
    EXPECT_FALSE(alert.IsShow());  // still known
    EXPECT_TRUE(edges.IsShow());
}

TEST_F(BattlePageTest, ShowsNoMoreNumbersThanOneCanRead) {
    Monster& monster = match.Send(1001);
    int shown = 0;
    for (int i = 0; i < 8; ++i) shown += screens.ShowDamage(monster.Position(), {.Damage = 1500 + i});
    EXPECT_EQ(shown, 5);
    match.Run(0.3f);
    EXPECT_TRUE(screens.ShowDamage(monster.Position(), {.Damage = 7}));

    auto gains = [] { return Service<Stage>().FindAll<FloatingPointObject>(); };
    auto visible = [&] { return std::ranges::count_if(gains(), [](FloatingPointObject* gain) { return gain->node.Active(); }); };
    for (auto type : {EPointType::Point, EPointType::SpecialPoint}) screens.ShowGain({0, 0}, type, 3);
    screens.ShowGain({0, 0}, EPointType::SelectPoint, 0);
    match.loop.Step(RealMs(25));
    EXPECT_EQ(visible(), 1);
    match.Run(0.9f);  // the next one comes half a second later
    EXPECT_EQ(visible(), 2);
}

TEST_F(BattlePageTest, EndsAGambleWhoseWheelIsClosed) {
    match.Run(8);  // nobody gambles before the first wave
    player.AddSpecialPoint(5);
    Tap(Page().inGameBottomView, "gamblingButton");
    auto& gamble = *CanvasRoot::Popups().Find<GamblingSpawnPopup>();
    Tap(gamble.GetSlot(EUnitGradeType::Rare)->node);
    EXPECT_EQ(player.TotalGambleCount(), 0);  // it still turns
    gamble.Hide();
    match.Run(1);
    EXPECT_EQ(player.TotalGambleCount(), 1);
    int before = player.GetCount();
    Tap(Page().inGameBottomView.spawnButton.node);
    EXPECT_EQ(player.GetCount(), before + 1);
}

TEST_F(BattlePageTest, ShowsTheWholeBoardOnAnyScreen) {
    for (auto [width, height] : {std::pair(1080, 1920), {1080, 2400}, {1536, 2048}}) {
        Service<Screen>().SetSize(width, height);
        match.Run(0.2f);
        EXPECT_GE(Service<Stage>().MainCamera->WorldSize().x, 10.79f) << width << " x " << height;
        EXPECT_GE(Service<Stage>().MainCamera->WorldSize().y, 19.19f) << width << " x " << height;
    }
}

// However a banner is disturbed, whoever waits for it goes on.
TEST_F(BattlePageTest, NeverWaitsForABannerInVain) {
    int done = 0;
    auto play = [&](int wave) {
        Start([&, wave]() -> Task<> {
            co_await screens.WaveStarted(wave, false);
            ++done;
        }).Detach();
    };
    auto& banner = CanvasRoot::Instance()->Get<WaveStartView>();
    match.Run(8);  // the first wave's own is over
    play(3), match.Run(0.6f), play(4);
    match.Run(1.5f);
    EXPECT_TRUE(banner.IsShow());  // the first one's end doesn't take the second one away
    match.Run(4);
    EXPECT_EQ(done, 2);
    EXPECT_FALSE(banner.IsShow());
    play(5), match.Run(0.3f), banner.Hide();
    match.Run(3);
    EXPECT_EQ(done, 3);
}

}  // namespace
