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
#include "Battle/Units/PlayerUnit_5010.h"
#include "Battle/Units/PlayerUnit_5012.h"
#include "Data/Tables/Units.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Draw/Visible.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Toast.h"
#include "Looking.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/SettingController.h"
#include "Screens/Battle/ChallengeViews.h"
#include "Screens/Battle/ClientScreens.h"
#include "Screens/Battle/DungeonPopup.h"
#include "Screens/Battle/GamePage.h"
#include "Screens/Battle/GameResultPopup.h"
#include "Screens/Battle/InGameMenuView.h"
#include "Screens/Battle/InGameMessageView.h"
#include "Screens/Battle/InGameUnitInformationView.h"
#include "Screens/Battle/InGameUnitUpgradePopup.h"
#include "Screens/Battle/InteractionView.h"
#include "Screens/Battle/MissionViews.h"
#include "Screens/Battle/UnitChoices.h"

namespace {

// The order of the members matters: match gets a pointer to screens and player refers into match,
// so each is built after what it uses and destroyed before it.
struct BattlePageTest : testing::Test {
    ClientScreens screens;
    Match match;
    NetPlayer& player = match.Player();

    explicit BattlePageTest(int waveGroup = 1)
        : match({.config = {.gameMode = PracticeMode, .waveGroup = waveGroup, .maxPlayers = 1}, .screens = &screens}) {}
    static InGameBottomView& Bar() { return Page().inGameBottomView; }
    static GamePage& Page() { return *CanvasRoot::Pages().Find<GamePage>(); }
    // The 0.6 seconds let popups and animations started by the click settle. Tests that need a
    // quick second tap click through the Pointer themselves.
    void Tap(const Node& node) {
        Service<Pointer>().Click(node);
        match.Run(0.6f);
    }
    void Tap(const Component& view, std::string_view name) { Tap(Part(view, name)); }
    // The target is turned into screen coordinates before the press. The match runs between the
    // move and the release so that the board sees the pointer at the new place while it is still
    // down.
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
    // The loop above is expected to have filled a cell. The first star is for the iterator, the
    // second for the pointer it holds.
    BoardCellObject& full = **std::ranges::find_if(cells, &BoardCellObject::IsFull);
    int before = player.GetCount();
    Tap(full.node);
    ASSERT_TRUE(Selection().IsShow());
    EXPECT_EQ(Text(*Selection().node.FindBelow("upgradeButton")->Get<ButtonView>(), "countText"), "3/3");
    Tap(Selection(), "upgradeButton");
    // Three units go in and one comes out, so the count falls by two.
    EXPECT_EQ(player.GetCount(), before - 2);
    EXPECT_FALSE(Selection().IsShow());

    // Sell.
    BoardCellObject& sold = **std::ranges::find_if(cells, [](const BoardCellObject* cell) { return !cell->IsEmpty(); });
    before = player.GetCount();
    Tap(sold.node);
    // The grade is read before the sale, because the sale may leave the cell without a unit. It
    // decides which of the two sell buttons is offered.
    bool common = sold.GetUnit()->TableData().Grade == EUnitGradeType::Common;
    Tap(Selection(), common ? "sellButton1" : "sellButton2");
    EXPECT_EQ(player.GetCount(), before - 1);

    // A gamble is refused without special points.
    match.RunUntil([&] { return match.Wave() > 0; });
    // Paying the whole balance brings it to exactly zero, whatever the first seconds have earned.
    player.PaySpecialPoint(player.SpecialPoint);
    Tap(Bar(), "gamblingButton");
    auto& gamble = *CanvasRoot::Popups().Find<GamblingSpawnPopup>();
    ASSERT_TRUE(gamble.IsShow());
    before = player.GetCount();
    Tap(gamble.GetSlot(EUnitGradeType::Rare)->node);
    EXPECT_TRUE(Tween::AnyPlaying(Part(gamble, "gamblingPointText")));  // The counter shakes.
    // This gives a gamble that was started by mistake the time to finish and show itself in the
    // points, the gamble count or the units.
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
    // The timer may stay up during the clear animation, so it is checked only 4 seconds after that
    // has appeared.
    monsters.AllBoss().front()->TakeAway();
    EXPECT_TRUE(match.RunUntil([] { return Banner<ClearAnimationView>().IsShow(); }, 5));
    match.Run(4);
    EXPECT_FALSE(timer.Active());
    // The balance was zero after the refused gamble, so these points have been earned since.
    EXPECT_GT(player.SpecialPoint, 0);

    // Too many monsters end the battle and open the result.
    while (match.Monsters() < Match::Controller().DeadCount()) match.Send(1001);
    auto& reason = Banner<GameOverReasonView>("WaveGameOverView");
    ASSERT_TRUE(match.RunUntil([&] { return reason.IsShow(); }, 30));
    EXPECT_EQ(Text(reason, "deadCountText"), "100 / 100");
    // The popup is looked up anew each time because it may not exist until the battle has ended;
    // the conditions below therefore test for null first. It lives on the persistent canvas and
    // can still be asked after the session is gone.
    auto result = [] { return PersistantCanvas::Popups().Find<GameResultPopup>(); };
    ASSERT_TRUE(match.RunUntil([&] { return result() && result()->IsRunning(); }, 30));
    EXPECT_EQ(Text(*result(), "waveText"), "10");
    // The end of the battle is reported once, although the crowd stays above the limit while the
    // reason is on screen.
    EXPECT_EQ(match.results.size(), 1u);
    Tap(*result(), "continueButton");
    match.Run(3);
    EXPECT_FALSE(result()->IsShow());
    EXPECT_EQ(GameSession::Current(), nullptr);
    EXPECT_EQ(match.errors, std::vector<std::string>{});
}

// While the tutorial holds its lock, the board must react through an overlay that covers the whole
// screen. The counter of started drags tells which presses have reached the board.
TEST_F(BattlePageTest, BoardTakesDragsThroughTheTutorialOverlay) {
    PlayerUnit& unit = match.Summon(1005);
    BoardCellObject &from = *unit.GetBoardCell(), &to = *player.Board()->GetAllBoardCell().back();
    int presses = 0;
    player.Board()->Picker().OnStartDrag.Add([&](BoardCellObject*) { ++presses; });
    // The overlay has its own canvas with order 100 and hangs under the stage root, outside the
    // page. That is what sets it apart from the button built later.
    Ref<Node> overlay = Layout::Decode(R"({"Canvas": {"sorting": {"order": 100}}, "children": [
        {"anchor": "fill", "ClickArea": {}}]})",
                                       "overlay")
                            ->Build(Service<Stage>().Root());
    TutorialController::Instance().lock = true;
    Drag(from.node, to.node);
    match.Run(2);
    EXPECT_EQ(unit.GetBoardCell(), &to);
    EXPECT_EQ(presses, 1);

    // This click area fills the screen too but belongs to the page, so the lock gives no way
    // through it and the counter stays at 1.
    Node& button = Layout::Decode(R"({"anchor": "fill", "ClickArea": {}})", "button")->Build(Page().node);
    Tap(to.node);
    EXPECT_EQ(presses, 1) << "the scene's own interface still covers the board";
    button.Destroy();

    // The press happens under the overlay and the release after both overlay and lock are gone.
    // The picker must still get the release, or its start cell would stay set and the next drag
    // would begin in a wrong state.
    Service<Pointer>().Press(to.node);
    match.Run(0.6f);
    overlay->Destroy();
    TutorialController::Instance().lock = false;
    Service<Pointer>().Release();
    match.Run(0.6f);
    EXPECT_EQ(presses, 2);
    EXPECT_EQ(player.Board()->Picker().StartBoardCell, nullptr) << "a press may outlast the lock";

    // With the selection cleared and the lock off, an ordinary drag has to work as before and
    // brings the unit back.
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
    // The drag moves the whole stack. Whether the two units share a cell is left open, so the
    // count is taken from the cell the drag starts in.
    int count = from.GetCount();
    Drag(from.node, to.node);
    match.Run(2);
    EXPECT_EQ(to.GetCount(), count);
    EXPECT_TRUE(from.IsEmpty());

    // The lock is set on the cell where the drag begins, so the stack stays there and the old cell
    // remains empty.
    to.IsDownLock = true;  // As in a tutorial.
    Drag(to.node, from.node);
    match.Run(2);
    EXPECT_TRUE(from.IsEmpty());
}

// The pointer is not released in this test. The end of the match alone has to take away the
// cursor, the cell's panel and the selection.
TEST_F(BattlePageTest, DragEndsWithTheMatch) {
    match.Summon(1001);
    BoardObject& board = *player.Board();
    auto& pointer = Service<Pointer>();
    pointer.Press(board.GetBoardCell(0)->node);
    match.Run(0.2f);
    pointer.Move(Service<Stage>().MainCamera->ToScreen(board.GetBoardCell(7)->GetCenterPosition()));
    match.Run(0.6f);
    ASSERT_TRUE(board.PickCursor().node.ActiveSelf() && Selection().IsShow());
    Match::Controller().GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave});
    for (int i = 0; i < 15; ++i) match.Step();  // The game has slowed to a stop.
    EXPECT_FALSE(board.PickCursor().node.ActiveSelf());
    EXPECT_FALSE(board.GetBoardCell(0)->node.Find("panel")->ActiveSelf());
    EXPECT_FALSE(Selection().IsShow());
}

TEST_F(BattlePageTest, EnemyCountAlertIsRateLimited) {
    auto& alert = CanvasRoot::Instance()->Get<InGameAlertView>("WaveAlertView");
    auto& edges = CanvasRoot::Instance()->Get<InGameEmergencyView>();
    // Brings the number of monsters to exactly count from either side, then gives the page 0.3
    // seconds to notice.
    auto crowd = [&](int count) {
        while (match.Monsters() < count) match.Send(1001);
        while (match.Monsters() > count) Controllers::GetOrNew<MonsterContainer>().AllMonster().front()->TakeAway();
        match.Run(0.3f);
    };
    match.Run(0.3f);
    EXPECT_FALSE(Seen(Page().topDisplayView, "waveText"));
    match.RunUntil([&] { return match.Wave() > 0; });
    // With the waves paused no others join, so the numbers below are the ones crowd has made.
    WaveController::Instance()->IsPauseWave = true;
    crowd(60);
    EXPECT_EQ(Text(Page().topDisplayView, "enemyCountText"), "60 / 100");
    EXPECT_FALSE(alert.IsShow() || edges.IsShow());
    // 60 of 100 is still quiet and 71 raises both warnings. The alert is an event that leaves by
    // itself; the edges are a state that lasts until the crowd is small again.
    crowd(71);
    EXPECT_TRUE(alert.IsShow() && edges.IsShow());
    match.Run(6);
    EXPECT_FALSE(alert.IsShow());
    crowd(75);
    EXPECT_FALSE(alert.IsShow());  // Within the pause between alerts.
    EXPECT_TRUE(edges.IsShow());
    crowd(60);
    match.Run(1);  // They fade out.
    EXPECT_FALSE(edges.IsShow());
}

TEST_F(BattlePageTest, FloatingNumbersAreRateLimited) {
    Monster& monster = match.Send(1001);
    int shown = 0;
    // ShowDamage returns whether it has shown the number, so the sum counts them. Of eight numbers
    // in the same instant five get through, and 0.3 seconds later there is room again.
    for (int i = 0; i < 8; ++i) shown += screens.ShowDamage(monster.Position(), {.Damage = 1500 + i});
    EXPECT_EQ(shown, 5);
    match.Run(0.3f);
    EXPECT_TRUE(screens.ShowDamage(monster.Position(), {.Damage = 7}));

    // Without a critical hit the skill flag chooses the text and the attack type is ignored. With
    // one it is the other way round: a critical skill with a physical attack uses
    // criticalDamageText, and a critical magical attack without a skill uses
    // magicalCriticalDamageText.
    for (auto [type, attack, text] : {std::tuple<int, int, const char*>{DamageNormal, Magical, "phygicalDamageText"},
                                      {DamageSkill, Physical, "magicalDamageText"},
                                      {DamageSkill | DamageCritical, Physical, "criticalDamageText"},
                                      {DamageCritical, Magical, "magicalCriticalDamageText"}}) {
        match.Run(1.5f);
        screens.ShowDamage(monster.Position(), {.Damage = 2'999'999, .DamageType = type, .AttackType = attack});
        auto numbers = Service<Stage>().FindAll<FloatingDamageObject>();
        // Finished numbers can still be found on the stage, so only the running one is kept. The
        // pause of 1.5 seconds before each case has let the earlier ones end.
        std::erase_if(numbers, std::not_fn(&FloatingDamageObject::IsRunning));
        ASSERT_EQ(numbers.size(), 1u);
        // Large numbers are cut off, not rounded: 2,999,999 is shown as 2M and not as 3M.
        EXPECT_TRUE(Seen(*numbers[0], text) && Text(*numbers[0], text) == "2M") << text;
    }

    auto gains = [] { return Service<Stage>().FindAll<FloatingPointObject>(); };
    auto visible = [&] {
        return std::ranges::count_if(gains(), [](FloatingPointObject* gain) { return gain->node.Active(); });
    };
    // Three gains are asked for in one frame. The two with an amount are shown one after the
    // other, and the one of zero is left out, so the count ends at 2.
    for (auto type : {EPointType::Point, EPointType::SpecialPoint}) screens.ShowGain({0, 0}, type, 3);
    screens.ShowGain({0, 0}, EPointType::SelectPoint, 0);
    match.loop.Step(RealMs(25));
    EXPECT_EQ(visible(), 1);
    match.Run(0.9f);  // The second gain follows half a second later.
    EXPECT_EQ(visible(), 2);
}

TEST_F(BattlePageTest, GambleButtonHasADotWhileThereAreSpecialPointsAlsoAfterASkippedTutorial) {
    TutorialController::Instance().curSessionSkip = true;
    match.Run(1);
    for (float points : {0, 2}) {
        // Adding the difference sets the balance to exactly points; the amount may be negative.
        player.AddSpecialPoint(points - player.SpecialPoint);
        match.Run(1);
        EXPECT_EQ(Seen(Bar(), "gamblingReddotView"), points > 0);
    }
}

TEST_F(BattlePageTest, DoubleTapOnAGamblePaysOnce) {
    match.Run(8);  // Gambling starts with the first wave.
    player.AddSpecialPoint(20);
    Tap(Bar(), "gamblingButton");
    for (EUnitGradeType grade : {EUnitGradeType::Rare, EUnitGradeType::Epic, EUnitGradeType::Legend}) {
        // ConsumeSpecialPoint is a running total, so each grade is measured by its growth. A
        // second payment would make the difference twice the cost.
        float paid = player.ConsumeSpecialPoint;
        const Node& slot = CanvasRoot::Popups().Find<GamblingSpawnPopup>()->GetSlot(grade)->node;
        for (int tap = 0; tap < 2; ++tap) {
            Service<Pointer>().Click(slot);
            match.Run(0.2f);
        }
        // The wheel has to come to rest before the next grade is tried, or that tap would be
        // refused for another reason.
        match.Run(5);
        EXPECT_EQ(player.ConsumeSpecialPoint - paid, static_cast<float>(player.GetGamblingSpawn(grade)->Cost));
    }
}

TEST_F(BattlePageTest, DoubleTapOnAUnitsButtonActsOnce) {
    player.AddSpecialPoint(50);
    // The taps are 0.2 seconds apart, closer than Tap allows. The second one meets a button that
    // is still there while the first is being carried out.
    auto doubleTap = [&](int unitId, std::string_view button) {
        screens.Select(player.GetPlayerUnits(unitId).at(0)->GetBoardCell());
        match.Run(1);
        for (int tap = 0; tap < 2; ++tap) {
            Service<Pointer>().Click(Part(Selection(), button));
            match.Run(0.2f);
        }
        match.Run(1);
    };
    for (auto [unitId, button] : {std::pair(1005, "sellButton1"), {4003, "sellButton2"}}) {
        // Of three units one sale leaves 2; if both taps counted, only 1 would be left.
        for (int i = 0; i < 3; ++i) match.Summon(unitId);
        doubleTap(unitId, button);
        EXPECT_EQ(player.GetCount(unitId), 2);
    }
    auto& dentist = dynamic_cast<PlayerUnit_5003&>(match.Summon(5003));
    doubleTap(5003, "specialButton");
    EXPECT_EQ(dentist.AbilityLevel, 1);

    // Without points the ability stays where it was. The refusal is shown at the counter in the
    // bar, not in the selection.
    player.PaySpecialPoint(player.SpecialPoint);
    Tap(Selection(), "specialButton");
    EXPECT_EQ(dentist.AbilityLevel, 1);
    EXPECT_TRUE(Tween::AnyPlaying(Part(Bar(), "specialPointText"))) << "the counter tells why";
}

TEST_F(BattlePageTest, TapsForAnUpgradeDontPayForARepair) {
    constexpr int Level = 8, Repairs = 2;
    player.AddPoint(100'000);
    // The points cover two repairs on purpose. A tap that paid for one by mistake would be carried
    // out and show up in ConsumeSpecialPoint.
    player.AddSpecialPoint(static_cast<float>(PlayerUnit_5010::BuyCost() * Repairs));
    auto& robot = dynamic_cast<PlayerUnit_5010&>(match.Summon(5010));
    screens.Select(robot.GetBoardCell());
    match.Run(1);
    auto tap = [&] {
        Service<Pointer>().Click(Part(Selection(), "specialButton"));
        match.Run(0.3f);
    };
    // Whether an upgrade breaks the robot is a matter of chance. Each try puts back the level and
    // clears the protection, and the limit of 100 keeps the test from running for ever.
    for (int tries = 0; tries < 100 && robot.UpgradeLevel != PlayerUnit_5010::Broken; ++tries) {
        robot.ProtectCount = 0;
        robot.SetLevel(Level);
        tap();
    }
    // These taps were meant for the upgrade and come within 0.6 seconds of the break, so they must
    // do nothing. After another second without taps the same button does repair, which brings the
    // level back to 0.
    for (int i = 0; i < 2; ++i) tap();
    EXPECT_EQ(robot.UpgradeLevel, PlayerUnit_5010::Broken);
    EXPECT_EQ(player.ConsumeSpecialPoint, 0);
    match.Run(1);
    tap();
    EXPECT_EQ(robot.UpgradeLevel, 0);
}

TEST_F(BattlePageTest, NothingCoversTheReasonOfADefeat) {
    match.Run(8);
    Tap(Bar(), "gamblingButton");
    Match::Controller().Rpc_NoticeDungeonReward(Ref(player), 0, 2, 1);  // Its banner waits for the popup to close.
    match.Run(1);
    Match::Controller().GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave});
    auto& reason = Banner<GameOverReasonView>("WaveGameOverView");
    auto& last = Banner<WaveStartView>();
    // Another banner is started after the end of the match, so that it competes with the reason.
    last.Play({.Wave = 2});
    for (int i = 0; i < 30; ++i) {  // A hurried player taps on.
        if (i % 3 == 0) Service<Pointer>().Click(Part(Bar(), "upgradeButton"));
        match.Step();
        // The conditions are checked after every single step, because an overlap of one frame
        // would already be seen. The click on the upgrade button tries to open a popup over the
        // reason. The wave banner may overlap with the reason only while it is on its way out.
        ASSERT_FALSE(Banner<DungeonRewardBallonView>().IsShow());
        ASSERT_FALSE(reason.IsShow() && CanvasRoot::Popups().GetCount() > 0);
        ASSERT_FALSE(reason.IsShow() && last.IsShow() && !last.IsHiding());
    }
    EXPECT_TRUE(reason.IsShow());
}

TEST_F(BattlePageTest, RefreshAfterTheLossOfTheConnectionKeepsTheDifficulty) {
    // The text is read while the match is still connected, so a refresh that falls back to another
    // name is noticed.
    const std::string difficulty = Text(Page(), "waveGroupNameText");
    match.Disconnect();
    screens.Refresh();  // As after a login in the background.
    match.Run(1);
    EXPECT_EQ(Text(Page(), "waveGroupNameText"), difficulty);
}

TEST_F(BattlePageTest, GambleCompletesWhenItsPopupCloses) {
    match.Run(8);  // Gambling starts with the first wave.
    player.AddSpecialPoint(5);
    Tap(Bar(), "gamblingButton");
    auto& gamble = *CanvasRoot::Popups().Find<GamblingSpawnPopup>();
    Tap(gamble.GetSlot(EUnitGradeType::Rare)->node);
    EXPECT_EQ(player.TotalGambleCount(), 0);  // The wheel is still spinning.
    // Closing the popup cuts the animation short, not the gamble: it is completed, and once only.
    gamble.Hide();
    match.Run(1);
    EXPECT_EQ(player.TotalGambleCount(), 1);
    // The count is taken after the gamble, as that may or may not have brought a unit. The summon
    // then shows that the interrupted wheel no longer holds anything up.
    int before = player.GetCount();
    Tap(Bar().spawnButton.node);
    EXPECT_EQ(player.GetCount(), before + 1);
}

TEST_F(BattlePageTest, ShowsTheWholeBoardOnAnyScreen) {
    // The board needs about 10.8 by 19.2 units, which is just what the first size shows. Keeping
    // only the width would leave 10.8 * 2048 / 1536 = 14.4 units of height on the last one;
    // keeping only the height would leave 19.2 * 1080 / 2400 = 8.64 units of width on the second.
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
        // The wave is captured by value because play returns while the task is still waiting. The
        // counter is reached only when the awaited banner has let go of its caller.
        Start([&, wave]() -> Task<> {
            co_await screens.WaveStarted(wave, false);
            ++done;
        }).Detach();
    };
    auto& banner = CanvasRoot::Instance()->Get<WaveStartView>();
    match.Run(8);  // Lets the first wave's banner finish.
    // The commas keep the order: wave 4 takes over the banner 0.6 seconds into wave 3. Both
    // callers must resume, the interrupted one too, so done reaches 2.
    play(3), match.Run(0.6f), play(4);
    match.Run(1.5f);
    EXPECT_TRUE(banner.IsShow());  // The end of the first play doesn't hide the second.
    match.Run(4);
    EXPECT_EQ(done, 2);
    EXPECT_FALSE(banner.IsShow());
    // Here the banner is hidden from outside, with no other play to follow it.
    play(5), match.Run(0.3f), banner.Hide();
    match.Run(3);
    EXPECT_EQ(done, 3);

    // The point type is forced from a bare number. Whatever the view makes of it, the task has to
    // finish and the view must not stay on the screen.
    auto failing = screens.Cleared("", static_cast<EPointType>(7), 1, false);
    match.Run(1);
    EXPECT_TRUE(failing.Finished());
    EXPECT_FALSE(Banner<ClearAnimationView>().IsShow());
}

TEST_F(BattlePageTest, BannersAreShownWhileTheyAreNewsAndNothingCoversThem) {
    auto& balloon = Banner<DungeonRewardBallonView>();
    auto hunt = [&](int reward) { Match::Controller().Rpc_NoticeDungeonReward(player, reward, 0, 0); };
    match.Run(8);
    Tap(Bar(), "gamblingButton");
    hunt(30);
    // The first reward grows old behind the open popup while the second is fresh when it closes.
    // Only the 40 is shown, and the 30 doesn't follow after it.
    match.Run(25);
    hunt(40);
    Tap(*CanvasRoot::Popups().Find<GamblingSpawnPopup>(), "close");
    EXPECT_TRUE(balloon.IsShow());
    EXPECT_EQ(balloon.Data.GivePoint, 40);
    match.Run(4);
    EXPECT_FALSE(balloon.IsShow());

    // The two banners begin at the same time. The reward is announced on top of them and has to
    // wait until both tasks have finished.
    Task<> covers[]{screens.MythSpawned(player, *Table::PlayerUnit::Get(5001), 0), screens.WaveStarted(10, true)};
    hunt(50);
    EXPECT_TRUE(match.RunUntil([&] { return balloon.IsShow(); }, 10));
    EXPECT_TRUE(covers[0].Finished() && covers[1].Finished());
}

TEST_F(BattlePageTest, BossAlertShowsAtThirtySeconds) {
    auto& edges = Banner<InGameEmergencyView>();
    auto& alert = Banner<InGameAlertView>("BossAlertView");
    WaveController::Instance()->StartWave(10);
    ASSERT_TRUE(match.RunUntil([&] { return alert.IsShow(); }, 90));
    EXPECT_NEAR(WaveController::Instance()->GetRemainTime(), 30, 0.5);
    match.Run(1.5f);
    // About 28.5 seconds are left by now, and the text cuts off the fraction.
    EXPECT_EQ(Text(alert, "titleText"), "00:28");  // The alert follows the timer.
    EXPECT_EQ(edges.animator->State(), "Pulse");   // Show() on every frame would never reach this state.
}

TEST_F(BattlePageTest, QuickBossKillLeavesBothTimersRight) {
    std::vector<int> signals;
    // Records the signal in the order it is sent: 1 from the wave, 1 from the second call for the
    // partner, 0 from the kill. The repeated 1 is sent on but doesn't open the timer again.
    auto listening =
        EventManager::Of(InGameSignal::Event_InGameBossAlert).Subscribe([&](int on) { signals.push_back(on); });
    const Component& top = Page().topDisplayView;
    const Animator& bossTimer = *Part(top, "bossTimeAnim").Get<Animator>();
    WaveController::Instance()->StartWave(10);
    match.Run(3);
    screens.ShowBossTimer(true);  // As for the partner's boss, which follows a little later.
    match.Run(0.2f);
    EXPECT_EQ(bossTimer.State(), "Idle") << "it opens only once";

    WaveController::Instance()->GetBosses().front()->TakeAway();
    // The text is kept right after the kill. The clock must stand still while the timer plays its
    // closing animation.
    std::string last = Text(top, "bossTimeText");
    match.Run(1.5f);
    EXPECT_EQ(bossTimer.State(), "Hide");
    EXPECT_EQ(Text(top, "bossTimeText"), last);
    EXPECT_EQ(signals, (std::vector{1, 1, 0}));

    // The wave's own timer runs on after the boss is gone. It has to reach 00:00 and then leave it
    // again for the next wave.
    EXPECT_TRUE(match.RunUntil([&] { return Text(top, "remainingTimeText") == "00:00"; }, 30));
    match.Run(1.2f);
    EXPECT_NE(Text(top, "remainingTimeText"), "00:00");
}

TEST_F(BattlePageTest, SelectedCellShowsItsActions) {
    // Summons count units, taps the cell of the last one and lists the active buttons in the order
    // of the tree. The earlier selection is closed first and given a second to go, so that its
    // buttons don't end up in the list.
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
    // With no coins left the special of 5003 is still offered, but locked. The upgrade of 1005 is
    // locked because two units are one short of a merge.
    player.PayPoint(player.Point);
    EXPECT_EQ(offered(5003, 1), "specialButton(locked) ");
    EXPECT_EQ(offered(1005, 2), "upgradeButton(locked) sellButton1 ");

    // A reference and not a copy, so that the checks below see the value change: 10 while the unit
    // is selected, 0 once the selection has closed.
    const auto& order = Selection().Data.Unit()->SceneObject()->Get<SortingGroup>()->sorting.order;
    EXPECT_EQ(order, 10);
    Tap(Bar().spawnButton.node);  // Any button closes the selection.
    EXPECT_FALSE(Selection().IsShow());
    EXPECT_EQ(order, 0);

    EXPECT_EQ(offered(1001, 2), "upgradeButton(locked) sellButton1 ");
    // The selection stays open while the cell still has a unit and counts down to 1/3. Selling the
    // last one closes it.
    Tap(Selection(), "sellButton1");
    EXPECT_TRUE(Selection().IsShow());
    EXPECT_EQ(Text(Selection().upgradeButton, "countText"), "1/3");
    Tap(Selection(), "sellButton1");
    EXPECT_FALSE(Selection().IsShow());
}

TEST_F(BattlePageTest, ASpecialBelongsToTheUnitThatWasTapped) {
    for (int id : {5002, 5003, 5009, 5010, 5012, 5013}) {  // What their specials change stays with the unit.
        // Two copies of each unit stand on the board, and the pointer comparison demands the very
        // one that was tapped. If the two shared a cell, both taps would give the same unit and
        // one of the checks would fail.
        for (const PlayerUnit* unit : {&match.Summon(id), &match.Summon(id)}) {
            screens.Select(nullptr);
            match.Run(1);
            Tap(unit->GetBoardCell()->node);
            EXPECT_EQ(Selection().Data.Unit(), unit) << id;
        }
    }
}

TEST_F(BattlePageTest, UpgradePopupReplacesTheGambleAndBlocksSummons) {
    match.Run(1);
    // The three actions follow each other without a step between them, as with several fingers.
    // The upgrade popup must win over the gamble at once and already swallow the summon.
    Bar().GamblingPopup().Show();
    Bar().upgradeButton.Data.OnClick();
    Bar().spawnButton.Data.OnClick();
    match.Run(1);
    EXPECT_TRUE(Bar().IsUpgradePopupShow());
    EXPECT_FALSE(Bar().GamblingPopup().IsShow());
    EXPECT_EQ(player.GetCount(), 0);
    // The coins are set directly, with no event from the test. The open popup must pick up the new
    // value by itself.
    player.Point = 150;
    match.Run(0.2f);
    EXPECT_EQ(Text(Bar().UnitUpgradePopup(), "pointText"), "150") << "it follows the coins";
    Bar().upgradeButton.Data.OnClick();
    match.Run(1);
    EXPECT_FALSE(Bar().IsUpgradePopupShow());
}

TEST_F(BattlePageTest, ChallengeStartsOnlyOnce) {
    auto& detail = CanvasRoot::Popups().Get<ChallengeBossDetailPopup>();
    // With the waves paused the test can wait for the challenge button without the battle moving
    // on.
    WaveController::Instance()->IsPauseWave = true;
    ASSERT_TRUE(match.RunUntil([] { return Page().challengeButton.IsShow(); }));
    Tap(Page().challengeButton.node);
    ASSERT_TRUE(detail.IsShow());
    EXPECT_TRUE(Text(detail, "nameText").starts_with("Lv.1 "));
    Tap(detail, "startButton");
    EXPECT_TRUE(player.HasChallengeBoss());
    match.Run(0.4f);
    // One second after the start the button can still be tapped. The answer is a toast saying that
    // the challenge is already on, and a little later both the button and the popup are gone.
    Tap(Page().challengeButton.node);
    EXPECT_EQ(Toast::LastToastText(), "挑战已开启.");
    match.Run(2);
    EXPECT_FALSE(detail.IsShow() || Page().challengeButton.IsShow());
}

TEST_F(BattlePageTest, SummonsAMythUnitWhoseRecipeIsComplete) {
    auto first = [] { return Bar().mythicalQuickButtonViews[0].Data.TableData->Id; };
    // Summons every part of three recipes, so that several myths are ready at once and their order
    // can be compared.
    for (int myth : {5001, 5002, 5003}) {
        for (const auto* unit : Table::MythicalUnit::Get(myth)->NeedUnits) match.Summon(unit->Id);
    }
    match.Run(1);
    EXPECT_LE(first(), 5001);  // In collection order.
    // A favourite goes before the collection order, and the signed myth before a favourite. Both
    // are changed behind the bar's back, so the buttons have to be refreshed by hand.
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
    // Once 5003 has been summoned its button is gone and the favourite moves up to the first
    // place.
    EXPECT_EQ(first(), 5002);
}

TEST_F(BattlePageTest, ShowsGlobalBuffBadges) {
    auto& badge = *Part(Bar(), "globalBuff_AttackDamage").Get<InGameGlobalBuffView>();
    // Halves are rounded to the even neighbour: 12.5 becomes 12 and 37.5 becomes 38. The 0.5 of
    // the second case becomes 0, and a badge without an effect is hidden.
    for (auto [bonus, text] : {std::pair(0.125f, "12%"), {0.005f, ""}, {0.375f, "38%"}}) {
        player.GlobalAttackDamage = bonus;
        match.Run(1.5f);
        screens.RefreshGlobalBuff("GlobalAttackDamage");
        match.Run(1.5f);
        EXPECT_EQ(badge.IsShow() ? Text(badge, "valueText") : "", text);
    }
    // The description closes on a tap anywhere else, both on the board and on another button. It
    // still shows the last bonus set above.
    for (const Node* next : {&player.Board()->GetAllBoardCell().front()->node, &Bar().gamblingButton.node}) {
        Tap(badge.node);
        EXPECT_TRUE(Seen(badge, "descriptionRoot"));
        EXPECT_EQ(Text(badge, "descriptionText"), "当前效果 38%");
        Tap(*next);
        EXPECT_FALSE(Seen(badge, "descriptionRoot"));
    }
}

TEST_F(BattlePageTest, EffectQualityToggleHasACooldownAndIsSaved) {
    auto low = [] { return WaveController::Instance()->IsLowPerform(); };
    match.Run(1);
    Tap(Bar().highPeformButton.node);
    Tap(Bar().highPeformButton.node);
    EXPECT_TRUE(low() && !Seen(Bar(), "lowImage"));
    // The second tap came 0.6 seconds after the first and fell into the cooldown, so the mode has
    // changed only once and has been saved only once.
    EXPECT_EQ(std::ranges::count(match.commands, WireName<Role_SetCustomData>()), 1);

    // By now the first cooldown is over, so this tap switches back to high quality and starts
    // another. Closing the bar cancels that one; otherwise the next tap would be ignored and low()
    // would stay false.
    Tap(Bar().highPeformButton.node);
    Bar().SetActive(false);  // Cancels the cooldown.
    Bar().Refresh();
    Tap(Bar().highPeformButton.node);
    EXPECT_TRUE(low());

    // The saved value speaks of high performance, so low() is its opposite. Capital letters make
    // no difference, and a new bar applies the value as it is created.
    for (auto [saved, wanted] : {std::pair("true", false), {"False", true}, {"True", false}}) {
        OutGameClient::Role().customData["switch_high_performance"] = saved;
        CanvasRoot::Views().CreateInstance<InGameBottomView>();
        EXPECT_EQ(low(), wanted) << saved;
    }
}

TEST_F(BattlePageTest, DrawsHpAndSpBars) {
    auto& hp = *Build("GameMode/MonsterHpBar", Service<Stage>().Root())->Get<MonsterHpBar>();
    auto width = [](const HpBar& bar) { return Part(bar, "fill").Scale().x; };
    // More health than the maximum fills the bar and no further.
    hp.SetHp(150, 100);
    Color full = Part(hp, "fill").Get<Graphic>()->color;
    EXPECT_EQ(width(hp), 1);
    hp.SetHpEffect(25, 100);
    hp.SetHpEffect(60, 100);  // The effect never rises.
    EXPECT_EQ(width(hp), 0.25f);
    // The colour depends on how much is left, so a quarter looks different from a full bar.
    EXPECT_NE(Part(hp, "fill").Get<Graphic>()->color, full);

    auto& sp = *Build("GameMode/SpBar", Service<Stage>().Root())->Get<SpBar>();
    // The bar moves in 16 whole steps, and halves go to the even one: 1/32 is half a step and
    // becomes 0, 3/32 is one and a half and becomes 2. Amounts outside 0 to 1 end at the nearest
    // limit.
    for (auto [amount, steps] : {std::pair(0.5f, 8), {1 / 32.f, 0}, {3 / 32.f, 2}, {7, 16}, {-1, 0}}) {
        sp.Amount(amount);
        EXPECT_EQ(width(sp) * SpBar::Steps, steps) << amount;
    }
}

TEST_F(BattlePageTest, GambleSlotEndsWithoutItsEventAndShowsItsDieAgain) {
    Bar().GamblingPopup().Show();
    match.Run(1);
    GamblingSpawnSlotView& slot = *Bar().GamblingPopup().GetSlot(EUnitGradeType::Rare);
    for (bool hasEvent : {true, false}) {
        // At speed 0 the animation stands still and its event doesn't come. The turn must still
        // end by itself and put the die back to its full size, or the slot would stay blocked.
        slot.animator->speed = hasEvent ? 1 : 0;
        Task<> turn = slot.Turn(nullptr, nullptr);
        EXPECT_TRUE(slot.IsRunningGambling());
        match.Run(4);
        EXPECT_TRUE(turn.Finished() && !slot.IsRunningGambling());
        EXPECT_EQ(Part(slot, "dice").Scale().x, 1);
    }
}

TEST_F(BattlePageTest, SpinningWheelReservesAPlace) {
    match.Run(8);
    player.AddSpecialPoint(5);
    // Fills the board up to one free place, changing between five kinds of unit.
    for (int i = 0; player.GetCount() < player.GetMaxPopluation() - 1; ++i) match.Summon(1001 + i % 5);
    GamblingSpawnPopup& gamble = Bar().GamblingPopup();
    gamble.Show();
    match.Run(1);
    float before = player.SpecialPoint;
    Task<> turn = gamble.GetSlot(EUnitGradeType::Epic)->Turn(nullptr, nullptr);
    // The Epic wheel is spinning for the last place, so this click is refused and costs nothing.
    // Two seconds later the wheel has given the place back, without a unit in this test, and the
    // same click pays.
    gamble.GetSlot(EUnitGradeType::Rare)->Data.OnClick();
    match.Run(2);
    EXPECT_EQ(player.SpecialPoint, before);
    gamble.GetSlot(EUnitGradeType::Rare)->Data.OnClick();
    match.Run(0.2f);
    EXPECT_LT(player.SpecialPoint, before);
}

TEST_F(BattlePageTest, UnitInformationFollowsUpgradesAndKeepsItsTabPerUnit) {
    auto& view = *CanvasRoot::Views().Find<InGameUnitInformationView>();
    auto select = [&](BoardCellObject* cell) {
        screens.Select(cell);
        match.Run(1);
    };
    match.Summon(4001);
    BoardCellObject *pair = match.Summon(4001).GetBoardCell(), *other = match.Summon(4002).GetBoardCell();
    select(pair);
    // The cell holds two units, so the third image is off.
    EXPECT_FALSE(Part(view, "unitImages").Child(2).Active());
    EXPECT_FALSE(Seen(view, "plusAttackDamageText"));
    player.AddSpecialPoint(2);
    player.UpgradeAttackDamage(2);
    // The view is not selected again here. It has to notice the upgrade while it is open, as it
    // does further down with the treasure.
    match.Run(0.6f);
    EXPECT_TRUE(Seen(view, "plusAttackDamageText"));

    auto tabs = view.node.GetAllBelow<SkillButtonView>();
    Tap(tabs[1]->node);
    EventManager::emit(GlobalSignal::Event_InGameAnyUI);
    match.Run(1);
    EXPECT_FALSE(view.IsShow() || Selection().IsShow());
    // The chosen tab is remembered for this unit even though the view was closed in between. A
    // unit that had no choice yet starts with the first tab.
    select(pair);
    EXPECT_TRUE(tabs[1]->Data.IsSelect);
    select(other);
    EXPECT_TRUE(tabs[0]->Data.IsSelect);

    auto& digger = dynamic_cast<PlayerUnit_5012&>(match.Summon(5012));
    select(digger.GetBoardCell());
    EXPECT_FALSE(Seen(view, "treasureInfoView"));
    digger.OwnedTreasureId = TreasureInfoParam::Example().TableData->TreasureId;
    match.Run(0.6f);
    EXPECT_TRUE(Seen(view, "treasureInfoView"));
}

TEST_F(BattlePageTest, RecipeCountsCopiesAndOffersHintAtIt) {
    match.Summon(2001);
    std::string owned;
    for (const auto& unit : InGameMythicalUnitChildrenParam::Of({2001, 1001, 2001}, player))
        owned += fmt::format("{}{} ", unit.TableData->Id, unit.IsOwned ? "+" : "-");
    // Equal parts are put side by side, and each unit on the board counts for one of them only:
    // the single 2001 ticks off the first of the two.
    EXPECT_EQ(owned, "2001+ 2001- 1001- ");

    // Tells whether one more unitId would complete the recipe of 5001. That holds only if it is
    // the one part still missing: 3005 gives no hint while 4004 is missing, and with the whole
    // recipe on the board nothing does.
    auto completes = [&](int unitId) {
        auto myths = WaveRewardPopup::GetCanSpawnMyths(player, *Table::PlayerUnit::Get(unitId));
        return std::ranges::count(myths, Table::PlayerUnit::Get(5001)) == 1;
    };
    EXPECT_FALSE(completes(4004)) << "two are missing";
    match.Summon(3005);
    EXPECT_TRUE(completes(4004));
    EXPECT_FALSE(completes(3005));
    match.Summon(4004);
    EXPECT_FALSE(completes(4004)) << "it is complete already";
    match.Summon(4004), match.Summon(2001);
    EXPECT_TRUE(WaveRewardPopup::CanMerge(player, *Table::PlayerUnit::Get(2001)));
    // There are two of each by now. A third 2001 would make a merge, but 4004 has none, however
    // many there are.
    EXPECT_FALSE(WaveRewardPopup::CanMerge(player, *Table::PlayerUnit::Get(4004)));
}

TEST_F(BattlePageTest, ChatShowsOnlyValidLinesAsPlainText) {
    auto& column = *Part(Page(), "playerChat_1").Get<InGameChatGroupView>();
    auto shown = [&] {
        std::string all;
        for (const Label* label : column.node.GetAllBelow<Label>()) {
            if (label->node.Active()) all += label->Text() + "|";
        }
        return all;
    };
    match.Run(1);
    // The first four lines are dropped: an empty one, and emojis without a valid number. The names
    // work in capitals too. The newest line stands on top.
    for (const char* line : {"", "emoji_x", "emoji_8", "emoji_-2", "EMOJI_3", "QUICK_MESSAGE_1", "<b>hi</b>"})
        screens.Chat(player, line);
    EXPECT_EQ(shown(), "<b>hi</b>|干得漂亮！|😎|");
    // The tags a player types are shown as they are and not taken as formatting.
    EXPECT_FALSE(Part(column, "chatViews").Child(0).GetBelow<Label>()->HasMarkup());
    // The dropped lines above don't count towards the limit, so "fourth" is accepted as the fourth
    // line and only "fifth" is refused.
    for (const char* line : {"fourth", "fifth"}) screens.Chat(player, line);
    EXPECT_TRUE(shown().starts_with("fourth|"));
    EXPECT_EQ(Toast::LastToastText(), LocalizationManager::GetText("ingame_message_send_limit"));
    match.Run(8);
    EXPECT_EQ(shown(), "");

    Part(column, "muteButton").Get<Button>()->Click();
    screens.Chat(player, "muted");
    EXPECT_EQ(shown(), "");
}

TEST_F(BattlePageTest, MessagesLeaveWhenPushedOutOrOld) {
    match.Run(8);
    auto count = [] { return Part(Page(), "messageRoot").GetAllBelow<InGameMessageView>().size(); };
    for (int i = 0; i < 6; ++i) screens.Message("news");
    // The sixth message is there at first. The one it pushes out needs a moment to leave, so the
    // limit of five holds only after 0.6 seconds.
    EXPECT_EQ(count(), 6u);
    match.Run(0.6f);
    EXPECT_EQ(count(), 5u);
    match.Run(7);
    EXPECT_EQ(count(), 0u);
}

TEST_F(BattlePageTest, MenuRefusesDetailSwitchesInLowPerformanceMode) {
    match.Run(1);
    WaveController::Instance()->SetLowPerform(true, false);
    Tap(Bar(), "menuButton");
    auto& menu = *CanvasRoot::Popups().Find<InGameMenuView>();
    // Low performance already decides about the effects, so the tap must leave the player's kept
    // setting alone and the button shows that it is forced. The formation switch isn't affected by
    // the mode.
    Tap(menu, "effectButton");
    EXPECT_FALSE(SettingController::Kept().IsIgnoreEffect.Get());
    EXPECT_TRUE(Seen(*Part(menu, "effectButton").Get<ButtonView>(), "forced"));
    Tap(menu, "formationButton");
    EXPECT_TRUE(SettingController::IsCloseFormation());
}

TEST_F(BattlePageTest, RecordKeepsAMissingPlayersColumnEmpty) {
    player.GambleCounts.Set(1, 3), player.GambleSuccessCounts.Set(1, 2);
    player.SpawnUpgradeLevel = 3;
    auto& record = CanvasRoot::Popups().Get<GameResultRecordPopup>();
    // A missing player gets a record too, made from nullptr, and so keeps the first column. The
    // real player stays in the second.
    record.Show({.Players = {PlayerRecord::Of(nullptr), PlayerRecord::Of(&player)}});
    auto row = [&](size_t index) {
        auto gauges = Part(record, "rows").Child(index).GetAllBelow<GaugeView>();
        return fmt::format("{} {} {} {}", gauges[0]->Text(), gauges[0]->Amount(), gauges[1]->Text(),
                           gauges[1]->Amount());
    };
    EXPECT_EQ(Text(record, "nameTexts"), "None");
    EXPECT_EQ(row(0), "0 0 0 0");
    // Two successes in three gambles are 67%, yet the gauge is full: its length is relative to the
    // larger value of the row. Where both are 0, as in row 0, both gauges stay empty.
    EXPECT_EQ(row(9), "0% 0 67% 1");
    // The live record is given no players. It reads the battle itself, with the player in the
    // first column and nothing in the second.
    record.Show({.IsLive = true});
    match.Run(0.3f);
    EXPECT_EQ(row(13), "3 1 0 0");
}

TEST_F(BattlePageTest, MissionListPutsClearedMissionsLast) {
    int first = Mission::Missions().front().TableData->Id;
    auto& list = CanvasRoot::Popups().Get<InGameMissionPopup>();
    list.Show();
    // The mission is cleared while the list is open, so the refresh has to move the existing entry
    // from the front to the end.
    player.ClearMission(first);
    screens.RefreshMissions();
    EXPECT_EQ(list.node.GetAllBelow<InGameMissionItemView>().back()->Data.RoomMission.TableData->Id, first);
}

TEST_F(BattlePageTest, ChoicesEndWithoutAnAnswer) {
    // With nothing to choose from the task has to end without a tap, and so must the drawn unit.
    // Neither may leave a popup behind.
    Task<int> empty = screens.SelectUnit({});
    Task<> drawn = screens.RandomUnitDrawn(*Table::PlayerUnit::Get(3002));
    match.Run(4);
    EXPECT_TRUE(empty.Finished() && drawn.Finished());
    EXPECT_EQ(CanvasRoot::Popups().GetCount(), 0);

    screens.Wait(12.4f);
    auto& wait = *CanvasRoot::Popups().Find<InGameWaitPopup>();
    EXPECT_EQ(Text(wait, "countDownText"), "12");
    // A negative time takes the countdown away.
    screens.Wait(-1);
    match.Run(1);
    EXPECT_FALSE(wait.IsShow());
}

TEST_F(BattlePageTest, TutorialTaskChangesItsText) {
    TutorialMissionView& task = Page().TutorialMission();
    Task<> shown = task.PlayShow("first");
    match.Run(3);
    // An empty text changes nothing and is finished at once, without waiting for an animation.
    EXPECT_TRUE(shown.Finished() && task.PlayChange("").Finished());
    task.PlayChange("second").Detach();
    // The old text stays until the animation reaches the point where it is replaced.
    EXPECT_EQ(Text(task, "tutorialMissionText"), "first");
    match.Run(3);
    EXPECT_EQ(Text(task, "tutorialMissionText"), "second");
}

// The same page with the second wave group, whose monsters are tougher and which has the hunt.
struct HardPageTest : BattlePageTest {
    HardPageTest() : BattlePageTest(2) {}
};

TEST_F(HardPageTest, GlobalBuffsDescribeTheirEffectOnTougherMonsters) {
    match.RunUntil([&] { return match.Wave() > 0; });
    player.GlobalSlow = 25;     // The monsters resist a fifth of it,
    player.GlobalDefense = 35;  // and begin with a defence of 10.
    match.Run(1.5f);
    Monster& monster = match.Send(1101);
    // The slow that remains is 25 * 0.8 = 20. It works as a divisor, 1 / 1.2 = 0.83, and not as
    // 20% off; so the badge says 17%.
    EXPECT_NEAR(monster.MoveSpeed() / monster.Status_MoveSpeed.Get(), 0.83f, 0.005f);
    // The defence falls to 10 - 35 = -25. Below zero it adds to the damage: 100 becomes 120, the
    // +20% on the badge.
    EXPECT_EQ(monster.TakeDamage({.Damage = 100, .AttackType = Physical}).damage, 120);
    EXPECT_EQ(Text(*Part(Bar(), "globalBuff_SlowRoot").Get<InGameGlobalBuffView>(), "descriptionText"), "当前效果 17%");
    EXPECT_EQ(Text(*Part(Bar(), "globalBuff_DefenseRoot").Get<InGameGlobalBuffView>(), "descriptionText"),
              "<color=#00FF00FF>受到物理伤害 +20%</color>");
}

TEST_F(HardPageTest, ShortestRangeReachesTheHuntMonsterFromEveryCell) {
    match.RunUntil([&] { return match.Wave() > 0; });
    PlayerUnit& unit = match.Summon(1005);
    for (int cell : {0, 1, 2}) {
        unit.MoveHunt(cell, false, false);
        match.Run(2);
        // The damage dealt is a running total, so only its growth shows that the unit hits from
        // this cell. The 2 seconds before let the move finish.
        int64_t before = Match::Controller().GetDeal(0);
        match.Run(4);
        EXPECT_GT(Match::Controller().GetDeal(0), before) << cell;
        unit.MoveHome(-1);
    }
}

TEST_F(HardPageTest, BannersCoverTheGoalAndUrgentOnesTheHunt) {
    const std::vector<std::string> fromTheBack{"TutorialMissionView", "WaveStartView", "DungeonPopup", "WaveAlertView",
                                               "WaveBossStartView"};
    match.Run(8);
    Page().HuntPopup->Show();
    Page().TutorialMission().PlayShow("goal").Detach();
    match.Run(1);
    // The banners start in another order than the expected one, so the result can't come from the
    // order of the calls.
    Banner<WaveStartView>().Play({3});
    Banner<WaveBossStartView>().Play({10});
    Banner<InGameAlertView>("WaveAlertView").Play({});
    match.Run(0.6f);
    std::vector<std::string> drawn;
    // Walks through the graphics in the order they are drawn and takes the nearest view above each
    // one. Views that aren't in the list are skipped.
    for (const Visible& each : FindVisible(*Service<Stage>().MainCamera)) {
        const ViewBase* view = each.graphic->node.GetAbove<ViewBase>();
        if (view && std::ranges::count(fromTheBack, view->Name())) drawn.push_back(view->Name());
    }
    // Only neighbours are joined. A view whose graphics were mixed with those of another would
    // therefore appear twice and fail the comparison.
    drawn.erase(std::ranges::unique(drawn).begin(), drawn.end());
    EXPECT_EQ(drawn, fromTheBack);
}

TEST_F(HardPageTest, HuntWidgetShowsProgress) {
    match.Run(3);
    EXPECT_FALSE(Banner<InGameDungeonStartView>().IsShow());
    EXPECT_EQ(Text(*Part(Bar(), "globalBuff_StunResistanceRoot").Get<ViewBase>(), "valueText"), "25%");
    const HuntWidgetView& widget = Page().huntWidgetView;
    ASSERT_TRUE(widget.IsShow());
    EXPECT_TRUE(Text(widget, "bossStepText").starts_with("1/"));
    EXPECT_TRUE(Text(widget, "remainingTimeText").starts_with("24:5"));
    Tap(widget.node);
    EXPECT_TRUE(Page().HuntPopup->IsShow());
    screens.RefreshHuntHp(-5, 100, false);
    const DungeonPopup& popup = *Page().HuntPopup;
    // Health below zero is shown as 0, and the widget's gauge further down stays at 0 too.
    EXPECT_EQ(Text(popup, "hpText"), "0");
    // The shares have one decimal place, which is left out for whole numbers: 1 of 3 is 33.3%, 3
    // of 4 is 75%. With no damage on either side both are 0% instead of a division by zero.
    for (auto [own, other, mine, theirs] :
         {std::tuple(3, 1, "75%", "25%"), {1, 2, "33.3%", "66.7%"}, {5, 0, "100%", "0%"}, {0, 0, "0%", "0%"}}) {
        screens.RefreshDeal(own, other);
        EXPECT_EQ(Text(popup, "myAmountText") + Text(popup, "otherAmountText"), std::string(mine) + theirs);
    }
    EXPECT_EQ(widget.node.GetBelow<GaugeView>()->Amount(), 0);
    EXPECT_EQ(match.errors, std::vector<std::string>{});
}

}  // namespace
