// Plays battles through taps on the battle page.
#include <gtest/gtest.h>

#include "Battle/Field/Bars.h"
#include "Battle/Field/Board.h"
#include "Battle/Match.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/SignedMyth.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/Monster.h"
#include "Data/Tables/Units.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/Ui/Toast.h"
#include "Looking.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Battle/ClientScreens.h"
#include "Screens/Battle/GamblingSpawnPopup.h"
#include "Screens/Battle/GamePage.h"
#include "Screens/Battle/GameResultPopup.h"
#include "Screens/Battle/InteractionView.h"

namespace {

struct BattlePageTest : testing::Test {
    ClientScreens screens;
    Match match;
    NetPlayer& player = match.Player();

    explicit BattlePageTest(int waveGroup = 1)
        : match({.config = {.gameMode = PracticeMode, .waveGroup = waveGroup, .maxPlayers = 1}, .screens = &screens}) {}
    static InGameBottomView& Bar() { return Page().inGameBottomView; }
    static GamePage& Page() { return *CanvasRoot::Pages().Find<GamePage>(); }
    void Tap(const Node& node) {
        Service<Pointer>().Click(node);
        match.Run(0.6f);
    }
    void Tap(const Component& view, std::string_view name) { Tap(Part(view, name)); }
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
};

TEST_F(BattlePageTest, PlaysFromFirstSummonToResultByTaps) {
    for (int i = 0; i < 2; ++i) Tap(Bar().spawnButton.node);
    EXPECT_EQ(player.GetCount(), 2);
    EXPECT_EQ(player.SpawnCount, 2);

    // Merge: three of a kind become one of the next grade.
    while (player.GetCount() < 24 && std::ranges::none_of(player.Board()->GetAllBoardCell(), &BoardCellObject::IsFull))
        match.Summon(1005);
    auto& cells = player.Board()->GetAllBoardCell();
    BoardCellObject& full = **std::ranges::find_if(cells, &BoardCellObject::IsFull);
    int before = player.GetCount();
    Tap(full.node);
    ASSERT_TRUE(Selection().IsShow());
    EXPECT_EQ(Text(*Selection().node.FindBelow("upgradeButton")->Get<ButtonView>(), "countText"), "3/3");
    Tap(Selection(), "upgradeButton");
    EXPECT_EQ(player.GetCount(), before - 2);
    EXPECT_FALSE(Selection().IsShow());

    // Sell.
    BoardCellObject& sold = **std::ranges::find_if(cells, [](const BoardCellObject* cell) { return !cell->IsEmpty(); });
    before = player.GetCount();
    Tap(sold.node);
    bool common = sold.GetUnit()->TableData().Grade == EUnitGradeType::Common;
    Tap(Selection(), common ? "sellButton1" : "sellButton2");
    EXPECT_EQ(player.GetCount(), before - 1);

    // A gamble is refused without special points.
    match.RunUntil([&] { return match.Wave() > 0; });
    player.PaySpecialPoint(player.SpecialPoint);
    Tap(Bar(), "gamblingButton");
    auto& gamble = *CanvasRoot::Popups().Find<GamblingSpawnPopup>();
    ASSERT_TRUE(gamble.IsShow());
    before = player.GetCount();
    Tap(gamble.GetSlot(EUnitGradeType::Rare)->node);
    EXPECT_TRUE(Tween::AnyPlaying(Part(gamble, "gamblingPointText")));  // The counter shakes.
    match.Run(3);
    EXPECT_EQ(player.SpecialPoint, 0);
    EXPECT_EQ(player.TotalGambleCount(), 0);
    EXPECT_EQ(player.GetCount(), before);
    Tap(gamble, "close");
    EXPECT_FALSE(gamble.IsShow());

    // A boss spawns and is killed.
    WaveController::Instance()->StartWave(10);
    match.Run(3);
    auto& monsters = Controllers::GetOrNew<MonsterContainer>();
    ASSERT_EQ(monsters.GetBossCount(), 1);
    Node& timer = *Page().topDisplayView.node.FindBelow("bossTimeRoot");
    EXPECT_TRUE(timer.Active());
    monsters.AllBoss().front()->Destroy();
    match.Run(0.5f);
    EXPECT_TRUE(Banner<ClearAnimationView>().IsShow());
    match.Run(4);
    EXPECT_FALSE(timer.Active());
    EXPECT_GT(player.SpecialPoint, 0);

    // Too many monsters end the battle and open the result.
    while (match.Monsters() < Match::Controller().DeadCount()) match.Send(1001);
    auto& reason = Banner<GameOverReasonView>("WaveGameOverView");
    ASSERT_TRUE(match.RunUntil([&] { return reason.IsShow(); }, 30));
    EXPECT_EQ(Text(reason, "deadCountText"), "100 / 100");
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

TEST_F(BattlePageTest, BoardTakesDragsThroughTheTutorialOverlay) {
    PlayerUnit& unit = match.Summon(1005);
    BoardCellObject &from = *unit.GetBoardCell(), &to = *player.Board()->GetAllBoardCell().back();
    int presses = 0;
    player.Board()->Picker().OnStartDrag.Add([&](BoardCellObject*) { ++presses; });
    Ref<Node> overlay = Layout::Decode(R"({"Canvas": {"sorting": {"order": 100}}, "children": [
        {"anchor": "fill", "ClickArea": {}}]})",
                                       "overlay")
                            ->Build(Service<Stage>().Root());
    TutorialController::Instance().lock = true;
    Drag(from.node, to.node);
    match.Run(2);
    EXPECT_EQ(unit.GetBoardCell(), &to);
    EXPECT_EQ(presses, 1);

    Node& button = Layout::Decode(R"({"anchor": "fill", "ClickArea": {}})", "button")->Build(Page().node);
    Tap(to.node);
    EXPECT_EQ(presses, 1) << "the scene's own interface still covers the board";
    button.Destroy();

    Service<Pointer>().Press(to.node);
    match.Run(0.6f);
    overlay->Destroy();
    TutorialController::Instance().lock = false;
    Service<Pointer>().Release();
    match.Run(0.6f);
    EXPECT_EQ(presses, 2);
    EXPECT_EQ(player.Board()->Picker().StartBoardCell, nullptr) << "a press may outlast the lock";

    Screens().Select(nullptr);
    match.Run(1);
    Drag(to.node, from.node);
    match.Run(2);
    EXPECT_EQ(unit.GetBoardCell(), &from);
    EXPECT_EQ(presses, 3);
}

TEST_F(BattlePageTest, DragMovesUnitsToAnotherCell) {
    for (int i = 0; i < 2; ++i) match.Summon(1005);
    auto& cells = player.Board()->GetAllBoardCell();
    BoardCellObject &from = *player.Units()[0]->GetBoardCell(), &to = *cells.back();
    int count = from.GetCount();
    Drag(from.node, to.node);
    match.Run(2);
    EXPECT_EQ(to.GetCount(), count);
    EXPECT_TRUE(from.IsEmpty());

    to.IsDownLock = true;  // As in a tutorial.
    Drag(to.node, from.node);
    match.Run(2);
    EXPECT_TRUE(from.IsEmpty());
}

TEST_F(BattlePageTest, EnemyCountAlertIsRateLimited) {
    auto& alert = CanvasRoot::Instance()->Get<InGameAlertView>("WaveAlertView");
    auto& edges = CanvasRoot::Instance()->Get<InGameEmergencyView>();
    auto crowd = [&](int count) {
        while (match.Monsters() < count) match.Send(1001);
        match.Run(0.3f);
    };
    match.Run(0.3f);
    EXPECT_FALSE(Seen(Page().topDisplayView, "waveText"));
    match.RunUntil([&] { return match.Wave() > 0; });
    WaveController::Instance()->IsPauseWave = true;
    crowd(60);
    EXPECT_EQ(Text(Page().topDisplayView, "enemyCountText"), "60 / 100");
    EXPECT_FALSE(alert.IsShow() || edges.IsShow());
    crowd(71);
    EXPECT_TRUE(alert.IsShow() && edges.IsShow());
    match.Run(6);
    EXPECT_FALSE(alert.IsShow());
    crowd(75);
    EXPECT_FALSE(alert.IsShow());  // Within the pause between alerts.
    EXPECT_TRUE(edges.IsShow());
}

TEST_F(BattlePageTest, FloatingNumbersAreRateLimited) {
    Monster& monster = match.Send(1001);
    int shown = 0;
    for (int i = 0; i < 8; ++i) shown += screens.ShowDamage(monster.Position(), {.Damage = 1500 + i});
    EXPECT_EQ(shown, 5);
    match.Run(0.3f);
    EXPECT_TRUE(screens.ShowDamage(monster.Position(), {.Damage = 7}));

    for (auto [type, attack, text] : {std::tuple<int, int, const char*>{DamageNormal, Magical, "phygicalDamageText"},
                                      {DamageSkill, Physical, "magicalDamageText"},
                                      {DamageSkill | DamageCritical, Physical, "criticalDamageText"},
                                      {DamageCritical, Magical, "magicalCriticalDamageText"}}) {
        match.Run(1.5f);
        screens.ShowDamage(monster.Position(), {.Damage = 2'999'999, .DamageType = type, .AttackType = attack});
        auto numbers = Service<Stage>().FindAll<FloatingDamageObject>();
        std::erase_if(numbers, std::not_fn(&FloatingDamageObject::IsRunning));
        ASSERT_EQ(numbers.size(), 1u);
        EXPECT_TRUE(Seen(*numbers[0], text) && Text(*numbers[0], text) == "2M") << text;
    }

    auto gains = [] { return Service<Stage>().FindAll<FloatingPointObject>(); };
    auto visible = [&] {
        return std::ranges::count_if(gains(), [](FloatingPointObject* gain) { return gain->node.Active(); });
    };
    for (auto type : {EPointType::Point, EPointType::SpecialPoint}) screens.ShowGain({0, 0}, type, 3);
    screens.ShowGain({0, 0}, EPointType::SelectPoint, 0);
    match.loop.Step(RealMs(25));
    EXPECT_EQ(visible(), 1);
    match.Run(0.9f);  // The second gain follows half a second later.
    EXPECT_EQ(visible(), 2);
}

TEST_F(BattlePageTest, GambleCompletesWhenItsPopupCloses) {
    match.Run(8);  // Gambling starts with the first wave.
    player.AddSpecialPoint(5);
    Tap(Bar(), "gamblingButton");
    auto& gamble = *CanvasRoot::Popups().Find<GamblingSpawnPopup>();
    Tap(gamble.GetSlot(EUnitGradeType::Rare)->node);
    EXPECT_EQ(player.TotalGambleCount(), 0);  // The wheel is still spinning.
    gamble.Hide();
    match.Run(1);
    EXPECT_EQ(player.TotalGambleCount(), 1);
    int before = player.GetCount();
    Tap(Bar().spawnButton.node);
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

// A caller waiting for a banner resumes however the banner is interrupted.
TEST_F(BattlePageTest, InterruptedBannerResumesItsCaller) {
    int done = 0;
    auto play = [&](int wave) {
        Start([&, wave]() -> Task<> {
            co_await screens.WaveStarted(wave, false);
            ++done;
        }).Detach();
    };
    auto& banner = CanvasRoot::Instance()->Get<WaveStartView>();
    match.Run(8);  // Lets the first wave's banner finish.
    play(3), match.Run(0.6f), play(4);
    match.Run(1.5f);
    EXPECT_TRUE(banner.IsShow());  // The end of the first play doesn't hide the second.
    match.Run(4);
    EXPECT_EQ(done, 2);
    EXPECT_FALSE(banner.IsShow());
    play(5), match.Run(0.3f), banner.Hide();
    match.Run(3);
    EXPECT_EQ(done, 3);

    auto failing = screens.Cleared("", static_cast<EPointType>(7), 1, false);
    match.Run(1);
    EXPECT_TRUE(failing.Finished());
    EXPECT_FALSE(Banner<ClearAnimationView>().IsShow());
}

TEST_F(BattlePageTest, BossAlertShowsAtThirtySeconds) {
    auto& edges = Banner<InGameEmergencyView>();
    auto& alert = Banner<InGameAlertView>("BossAlertView");
    WaveController::Instance()->StartWave(10);
    ASSERT_TRUE(match.RunUntil([&] { return alert.IsShow(); }, 90));
    EXPECT_NEAR(WaveController::Instance()->GetRemainTime(), 30, 0.5);
    match.Run(1.5f);
    EXPECT_EQ(Text(alert, "titleText"), "00:28");  // The alert follows the timer.
    EXPECT_EQ(edges.animator->State(), "Pulse");   // Show() on every frame would never reach this state.
}

TEST_F(BattlePageTest, SelectedCellShowsItsActions) {
    auto offered = [&](int unitId, int count) {
        BoardCellObject* cell = nullptr;
        while (count--) cell = match.Summon(unitId).GetBoardCell();
        screens.Select(nullptr);
        match.Run(1);
        Tap(cell->node);
        std::string all;
        for (ButtonView* button : Selection().node.GetAllBelow<ButtonView>()) {
            if (button->node.Active()) all += button->node.name + (button->Data.IsLock ? "(locked) " : " ");
        }
        return all;
    };
    EXPECT_EQ(offered(3002, 3), "upgradeButton sellButton2 ");
    EXPECT_EQ(offered(4003, 1), "sellButton2 ");
    EXPECT_EQ(offered(5001, 1), "");
    player.PayPoint(player.Point);
    EXPECT_EQ(offered(5003, 1), "specialButton(locked) ");
    EXPECT_EQ(offered(1005, 2), "upgradeButton(locked) sellButton1 ");

    const auto& order = Selection().Data.Unit()->SceneObject()->Get<SortingGroup>()->sorting.order;
    EXPECT_EQ(order, 10);
    Tap(Bar().spawnButton.node);  // Any button closes the selection.
    EXPECT_FALSE(Selection().IsShow());
    EXPECT_EQ(order, 0);

    EXPECT_EQ(offered(1001, 2), "upgradeButton(locked) sellButton1 ");
    Tap(Selection(), "sellButton1");
    EXPECT_TRUE(Selection().IsShow());
    EXPECT_EQ(Text(Selection().upgradeButton, "countText"), "1/3");
    Tap(Selection(), "sellButton1");
    EXPECT_FALSE(Selection().IsShow());
}

TEST_F(BattlePageTest, OpensOnlyRegisteredScreens) {
    match.Run(1);
    EXPECT_FALSE(Seen(Bar(), "chatButton") || Seen(Bar(), "shopButton"));
    Bar().GamblingPopup().Show();
    Bar().upgradeButton.Data.OnClick();
    Bar().spawnButton.Data.OnClick();
    match.Run(1);
    EXPECT_TRUE(Bar().IsUpgradePopupShow());
    EXPECT_FALSE(Bar().GamblingPopup().IsShow());
    EXPECT_EQ(player.GetCount(), 0);
    Bar().upgradeButton.Data.OnClick();
    match.Run(1);
    EXPECT_FALSE(Bar().IsUpgradePopupShow());

    ScreenOf<InGameMenuParam> menu;
    Tap(Bar(), "menuButton");
    EXPECT_TRUE(menu.IsShow() && !Seen(Bar(), "menuButton"));
    menu.Hide();
    match.Run(0.5f);
    EXPECT_TRUE(Seen(Bar(), "menuButton"));
}

TEST_F(BattlePageTest, ChallengeStartsOnlyOnce) {
    ScreenOf<ChallengeBossDetailParam> detail;
    WaveController::Instance()->IsPauseWave = true;
    ASSERT_TRUE(match.RunUntil([] { return Page().challengeButton.IsShow(); }));
    Tap(Page().challengeButton.node);
    ASSERT_TRUE(detail.IsShow());
    EXPECT_EQ(Given(detail).TableDatId, player.ChallengeTableDataId);
    detail.Hide();
    Match::Controller().ChallengeMonsterSpawn();
    match.Run(1);
    Tap(Page().challengeButton.node);
    EXPECT_EQ(Toast::LastToastText(), "挑战已开启.");
    match.Run(2);
    EXPECT_FALSE(detail.IsShow() || Page().challengeButton.IsShow());
}

TEST_F(BattlePageTest, SummonsAMythUnitWhoseRecipeIsComplete) {
    auto first = [] { return Bar().mythicalQuickButtonViews[0].Data.TableData->Id; };
    for (int myth : {5001, 5002, 5003}) {
        for (const auto* unit : Table::MythicalUnit::Get(myth)->NeedUnits) match.Summon(unit->Id);
    }
    match.Run(1);
    EXPECT_LE(first(), 5001);  // In collection order.
    OutGameClient::Role().favoriteUnitIds[5002] = 1;
    Bar().RefreshButtons();
    EXPECT_EQ(first(), 5002);
    SignedMyth::Set(5003);
    Bar().RefreshButtons();
    EXPECT_EQ(first(), 5003);

    match.Run(1);
    Tap(Bar().mythicalQuickButtonViews[0].node);
    match.Run(2);
    EXPECT_EQ(player.GetCount(5003), 1);
    ASSERT_TRUE(Bar().mythicalQuickButtonViews[0].IsShow());
    EXPECT_EQ(first(), 5002);
}

TEST_F(BattlePageTest, ShowsGlobalBuffBadges) {
    auto& badge = *Part(Bar(), "globalBuff_AttackDamage").Get<InGameGlobalBuffView>();
    for (auto [bonus, text] : {std::pair(0.125f, "12%"), {0.005f, ""}, {0.375f, "38%"}}) {
        player.GlobalAttackDamage = bonus;
        match.Run(1.5f);
        screens.RefreshGlobalBuff("GlobalAttackDamage");
        match.Run(1.5f);
        EXPECT_EQ(badge.IsShow() ? Text(badge, "valueText") : "", text);
    }
    Tap(badge.node);
    EXPECT_TRUE(Seen(badge, "descriptionRoot"));
    EXPECT_EQ(Text(badge, "descriptionText"), "当前效果 38%");
    Tap(player.Board()->GetAllBoardCell().front()->node);
    EXPECT_FALSE(Seen(badge, "descriptionRoot"));
}

TEST_F(BattlePageTest, EffectQualityToggleHasACooldownAndIsSaved) {
    auto low = [] { return WaveController::Instance()->IsLowPerform(); };
    match.Run(1);
    Tap(Bar().highPeformButton.node);
    Tap(Bar().highPeformButton.node);
    EXPECT_TRUE(low() && !Seen(Bar(), "lowImage"));
    EXPECT_EQ(std::ranges::count(match.commands, WireName<Role_SetCustomData>()), 1);

    Tap(Bar().highPeformButton.node);
    Bar().SetActive(false);  // Cancels the cooldown.
    Bar().Refresh();
    Tap(Bar().highPeformButton.node);
    EXPECT_TRUE(low());

    for (auto [saved, wanted] : {std::pair("true", false), {"False", true}, {"True", false}}) {
        OutGameClient::Role().customData["switch_high_performance"] = saved;
        CanvasRoot::Views().CreateInstance<InGameBottomView>();
        EXPECT_EQ(low(), wanted) << saved;
    }
}

TEST_F(BattlePageTest, DrawsHpAndSpBars) {
    auto& hp = *Build("GameMode/MonsterHpBar", Service<Stage>().Root())->Get<MonsterHpBar>();
    auto width = [](const HpBar& bar) { return Part(bar, "fill").Scale().x; };
    hp.SetHp(150, 100);
    Color full = Part(hp, "fill").Get<Graphic>()->color;
    EXPECT_EQ(width(hp), 1);
    hp.SetHpEffect(25, 100);
    hp.SetHpEffect(60, 100);  // The effect never rises.
    EXPECT_EQ(width(hp), 0.25f);
    EXPECT_NE(Part(hp, "fill").Get<Graphic>()->color, full);

    auto& sp = *Build("GameMode/SpBar", Service<Stage>().Root())->Get<SpBar>();
    for (auto [amount, steps] : {std::pair(0.5f, 8), {1 / 32.f, 0}, {3 / 32.f, 2}, {7, 16}, {-1, 0}}) {
        sp.Amount(amount);
        EXPECT_EQ(width(sp) * SpBar::Steps, steps) << amount;
    }
}

struct HardPageTest : BattlePageTest {
    HardPageTest() : BattlePageTest(2) {}
};

TEST_F(HardPageTest, HuntWidgetShowsProgress) {
    match.Run(3);
    EXPECT_FALSE(Banner<InGameDungeonStartView>().IsShow());
    EXPECT_EQ(Text(*Part(Bar(), "globalBuff_StunResistanceRoot").Get<ViewBase>(), "valueText"), "25%");
    const HuntWidgetView& widget = Page().huntWidgetView;
    ASSERT_TRUE(widget.IsShow());
    EXPECT_TRUE(Text(widget, "bossStepText").starts_with("1/"));
    EXPECT_TRUE(Text(widget, "remainingTimeText").starts_with("24:5"));
    Tap(widget.node);
    EXPECT_TRUE(Page().HuntPopup.IsShow());
    screens.RefreshHuntHp(-5, 100, false);
    EXPECT_EQ(Given(Page().HuntPopup).Hp, 0);
    EXPECT_EQ(widget.node.GetBelow<GaugeView>()->Amount(), 0);
    EXPECT_EQ(match.errors, std::vector<std::string>{});
}

}  // namespace
