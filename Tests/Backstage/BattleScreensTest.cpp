// A whole client plays a hard battle and uses every screen on the way. All actions of the player are real input; the
// test only hands out currencies and units, and skips waiting. With SCREENSHOTS=FOLDER it saves each step.
#include <gtest/gtest.h>

#include "Battle/Field/Board.h"
#include "Battle/Field/Effects.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/SignedMyth.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Rules/WaveRewardController.h"
#include "Battle/Units/PlayerUnit_5012.h"
#include "Data/Tables/Progress.h"
#include "Engine/Log.h"
#include "Engine/Ui/Pointer.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/SettingController.h"
#include "Screens/Battle/DungeonPopup.h"
#include "Screens/Battle/GamePage.h"
#include "Screens/Battle/InteractionView.h"
#include "Screens/Battle/UnitChoices.h"
#include "Server/GameServer.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"

namespace {

using Lines = std::vector<std::string>;
constexpr int Myth = 5003;  // It has a special.

// Means the player of the client in whose context it is called. Inside host.Do it is the host,
// inside player.Do the tested player, so it has to stay within Do or WaitUntil.
NetPlayer& Me() { return *PlayerContainer::LocalPlayer(); }

// The steps below are meant to be called in sequence by a test. What runs inside player.Do reads
// or prepares the state of the client, while taps, drags and typing go through the screen and fail
// if something covers the target.
struct BattleScreensTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};
    int shots = 0;
    // Any error that is logged fails the test, even if all expectations hold. As the last member
    // it is destroyed first, so nothing is reported any more while the player and the world are
    // taken down.
    Subscription listening = Log::Listen([](LogLevel level, const std::string& line) {
        if (level == LogLevel::Error) ADD_FAILURE() << line;
    });

    // Waits for the target and gives its animation 0.6 seconds to settle, since a screen in motion
    // could be taken for a faulty one. The pictures are numbered in the order of the calls, from
    // 01.png.
    void Look(std::string_view target) {
        player.WaitFor(target);
        world.Run(0.6);
        EXPECT_EQ(player.LookFaults(), Lines{}) << target;
        if (const char* folder = std::getenv("SCREENSHOTS"))
            player.Screenshot(fmt::format("{}/{:02}.png", folder, ++shots));
    }
    // Waiting until the screen is gone matters for what follows: the next tap would otherwise hit
    // a popup that is still fading.
    void Close(const std::string& screen, std::string_view button = "close") {
        player.Tap(fmt::format("{}/{}", screen, button));
        player.WaitUntilGone(screen);
    }
    // Places the unit without payment or chance. The second afterwards lets it arrive on the
    // board, so that PlaceOf can find it.
    void Give(int unitId) {
        player.Do([&] { UnitSpawnHelper::SpawnPlayer(Me(), unitId).Detach(); });
        world.Run(1);
    }
    int Count() {
        return player.Do([] { return Me().GetCount(); });
    }
    // Gives the position of the first unit with this id, so at least one must be on the board. The
    // result is a value and doesn't follow a unit that moves later.
    Vec2 PlaceOf(int unitId) {
        return player.Do([&] { return Me().GetPlayerUnits(unitId).at(0)->BoardCenterPosition(); });
    }
    // Waits for the exact number, so a count of 0 means that all have come back. The extra second
    // lets the units finish moving before they are tapped or dragged.
    void WaitForHunters(size_t count) {
        player.WaitUntil([=] {
            return static_cast<size_t>(
                       std::ranges::count_if(Me().Units(), [](auto* unit) { return unit->IsHunting.Get(); })) == count;
        });
        world.Run(1);
    }
    static void KillAll() {
        for (Monster* monster : Controllers::GetOrNew<MonsterContainer>().All()) {
            // The monster of the hunt must survive, because the dungeon is tested separately and
            // depends on it.
            if (dynamic_cast<HuntMonster*>(monster)) continue;
            monster->CurrentHp = 0;
            monster->Destroy();
        }
    }

    static void ChooseHard(GDRole& role) {  // Hard opens once the normal wave road is collected.
        // Emptied first, so that no row of the road is listed twice.
        role.waveRoadRewarded.clear();
        for (const auto* row : Table::WaveRoad::All(1))
            role.waveRoadRewarded.push_back({.configId = row->Id, .isRewarded = true});
        role.currentWaveGroup = static_cast<int>(EWaveGroup::Hard);
    }

    void Enter() {
        player.EditRole(ChooseHard);
        player.Tap("MainTabView/customButton");
        player.WaitForBattle();
        // The battle is paused in its first wave, not before it. From then on the steps can take
        // as long as they like, until ReachWaveReward lifts the pause. The points have to cover
        // the upgrades, the gambling and the first reroll.
        player.WaitUntil([] { return WaveController::Instance()->Wave > 0; });
        player.Do([] {
            WaveController::Instance()->IsPauseWave = true;
            Me().AddTempUnit(Myth, 5);
            Me().AddPoint(450);
            Me().AddSpecialPoint(14);
        });
    }

    void Upgrade() {
        player.Tap("InGameBottomView/upgradeButton");
        player.Tap("InGameUnitUpgradePopup/史诗");
        player.WaitFor("InGameUpgradeView");
        player.Tap("InGameUnitUpgradePopup/spawnButton");
        Look("InGameSpawnPercentageView");
        // Checks both taps at once: one level for the attack of the chosen grade, and one for the
        // chances of summoning.
        player.Do([] { EXPECT_TRUE(Me().AttackDamageUpgradeLevels[1] == 1 && Me().SpawnUpgradeLevel == 1); });
        // This view disappears by itself, unlike the popup below it, which has to be closed.
        player.WaitUntilGone("InGameSpawnPercentageView");
        Close("InGameUnitUpgradePopup");
    }

    void SummonMyth() {
        // With each unit of the recipe on the board, the popup shows the myth as complete, and the
        // button can be tapped.
        for (const auto* unit : player.Do([] { return Table::MythicalUnit::Get(Myth)->NeedUnits; })) Give(unit->Id);
        player.Tap("InGameBottomView/mythicalButton");
        // The number after # picks one of several matches and counts from zero, so #1 is the
        // second one.
        player.Tap("InGameMythicalUnitPopup/集结 100%#1");
        player.Tap("InGameMythicalUnitPopup/toggle");
        EXPECT_EQ(player.Do(SignedMyth::Id), Myth);
        Look("InGameMythicalUnitPopup");
        player.Tap("InGameMythicalUnitPopup/spawnButton");
        Look("InGameMythicalUnitSpawnPopup");
        player.WaitUntilGone("InGameMythicalUnitSpawnPopup");

        // The popup of the summoning must be gone by now, as it would catch this tap. Selecting
        // the myth brings up both its details and the button of its special.
        player.TapAt(PlaceOf(Myth));
        player.Tap("InGameUnitInformationView/SkillButtonView#1");
        Look("InGameUnitInformationView");
        // Whether the special was used is seen from the points spent on it, which must grow. The
        // 14 points from Enter pay for it.
        float before = player.Do([] { return Me().ConsumeSpecialPoint.Get(); });
        player.Tap("InteractionView/specialButton");
        player.WaitUntil([=] { return Me().ConsumeSpecialPoint > before; });
    }

    void Gamble() {
        player.Tap("InGameBottomView/gamblingButton");
        // The details of the myth are still open from SummonMyth. Opening the gambling has to
        // close them.
        player.WaitUntilGone("InGameUnitInformationView");
        player.Tap("GamblingSpawnPopup/GamblingSpawnSlotView#2");
        player.WaitUntil([] { return Me().TotalGambleCount() == 1; });
        world.Run(2);
        Look("GamblingSpawnPopup/GamblingSpawnSlotView#2/dice");
        Close("GamblingSpawnPopup");
    }

    void Hunt() {
        Give(3002);
        player.Tap("GamePage/huntButton");
        player.WaitFor("DungeonPopup");
        // The popup slides in, and the positions of its slots are only right when it has stopped.
        world.Run(0.5);
        Vec2 slot = player.Do([] { return GamePage::Current()->HuntPopup->GetSlotPositions()[1]; });
        // Earlier steps summon units by chance, so there may be more than the one given here.
        // Units of a kind go hunting together, hence their number is counted instead of being
        // taken as 1.
        size_t hunters = player.Do([] { return Me().GetPlayerUnits(3002).size(); });
        player.Drag(PlaceOf(3002), slot);
        WaitForHunters(hunters);
        // The share in the popup stays at 0% until the units have dealt damage.
        player.WaitUntil([] { return InGameController::Instance()->GetDeal(Me().PlayerIndex) > 0; });
        Look("DungeonPopup");
        EXPECT_NE(player.Text("DungeonPopup/myAmountText"), "0%");
        player.Do([] { Screens().Chat(*PlayerContainer::OtherPlayer(), "emoji_6"); });
        Look("playerChat_2/👍");
        player.Tap("playerChat_2/👍");
        // There are two ways back from the hunt. A tap on the slot recalls its units; then they
        // are sent again, and the button recalls them.
        player.TapAt(slot);
        WaitForHunters(0);
        player.Drag(PlaceOf(3002), slot);
        WaitForHunters(hunters);
        player.Tap("DungeonPopup/returnButton");
        WaitForHunters(0);
        // A tap on the board closes the popup.
        player.TapAt(player.Do([] { return Me().Board()->GetAllBoardCell().back()->GetCenterPosition(); }));
        player.WaitUntilGone("DungeonPopup");

        player.Do([] { InGameController::Instance()->Rpc_NoticeDungeonReward(Ref(Me()), 0, 2, 1); });
        Look("DungeonRewardBallonView");
    }

    void Challenge(int rowId) {
        // Brings the wanted challenge to the front without waiting for it. The fight itself begins
        // with the button in the popup, and the boss must exist before KillAll, which kills just
        // what is there at that moment.
        player.Do([=] {
            Me().StartChallengeBoss(rowId, false);
            Me().SkipChallengeBoss();
        });
        world.Run(3);
        player.Tap("GamePage/challengeButton");
        Look("ChallengeBossDetailPopup");
        Close("ChallengeBossDetailPopup", "startButton");
        player.WaitUntil([] { return Me().HasChallengeBoss(); });
        player.Do(KillAll);
    }

    // The first challenge gives a random unit and the second one a choice, so the count rises by 1
    // and then by 2 in total. Both rely on the pause, as no other source may add units meanwhile.
    void WinUnitsFromChallenges() {
        int before = Count();
        Challenge(203);
        Look("InGameRandomUnitPopup");
        player.WaitUntilGone("InGameRandomUnitPopup");
        EXPECT_EQ(Count(), before + 1);

        Challenge(205);
        Look("InGameUnitSelectPopup");
        float paid = player.Do([] { return Me().ConsumePoint.Get(); });
        player.Tap("InGameUnitSelectPopup/rerollButton");
        world.Run(1);
        player.Do([=] { EXPECT_EQ(Me().ConsumePoint - paid, Table::GameConfig::Get().SelectUnitRerollCost); });
        // Spends all that is left, so that the next reroll can't be paid. It must show the message
        // and leave the popup open, since a unit is still chosen from it.
        player.Do([] { Me().PayPoint(Me().Point); });
        player.Tap("InGameUnitSelectPopup/rerollButton");
        Look("ToastView/缺乏硬币.");
        Close("InGameUnitSelectPopup", "InGameUnitSelectItemView#2");
        player.WaitUntil([=] { return Me().GetCount() == before + 2; });
    }

    void ReachWaveReward(int wave) {
        // The pause has to end, because the reward is offered when the wave is over. It isn't
        // restored afterwards.
        player.Do([=] {
            WaveController::Instance()->IsPauseWave = false;
            WaveController::Instance()->StartWave(wave);
        });
        player.WaitUntil([] {
            // The condition kills by itself each time it is checked. Monsters appear one after
            // another, so killing them once would leave the later ones, and the wave would not
            // end.
            KillAll();
            return Me().OfferedWaveReward == WaveController::Instance()->Wave;
        });
    }

    void TakeWaveRewards() {
        ReachWaveReward(10);
        int before = Count();
        player.Tap("WaveRewardPopup/WaveRewardItemView#1");
        Look("WaveRewardPopup");
        Close("WaveRewardPopup", "okButton");
        player.WaitUntil([=] { return Me().GetCount() == before + 1; });

        // The game must have moved on by itself before the next jump, or its own step to wave 11
        // could get in the way of wave 20.
        player.WaitUntil([] { return WaveController::Instance()->Wave == 11; });
        ReachWaveReward(20);
        player.Tap("WaveRewardPopup/gamebleView");
        Close("WaveRewardPopup", "okButton");
        Look("InGameRandomUnitPopup");
        EXPECT_TRUE(player.Sees("InGameRandomUnitPopup/传说"));
        player.WaitUntilGone("InGameRandomUnitPopup");
        // One from Gamble and one from the reward, so this step needs Gamble to have run before.
        player.Do([] { EXPECT_EQ(Me().TotalGambleCount(), 2); });
    }

    void Chat() {
        player.Tap("InGameBottomView/chatButton");
        // A ready-made phrase is sent with one tap and closes the popup, whereas typed text needs
        // the button and leaves it open.
        Close("ChatPopup", "干得漂亮！");
        player.Tap("InGameBottomView/chatButton");
        player.Type("ChatPopup/chatInput", "左边交给我，你去守右边吧");
        player.Tap("ChatPopup/sendButton");
        player.Do([] { Screens().Chat(*PlayerContainer::OtherPlayer(), "emoji_6"); });
        Look("playerChat_1/左边交给我，你去守右边吧");
        // A new line must not replace the earlier one of the same player: both of the player's
        // lines and the partner's emoji are visible together.
        EXPECT_TRUE(player.Sees("playerChat_1/干得漂亮！") && player.Sees("playerChat_2/👍"));
        Close("ChatPopup");
    }

    void UseMenu() {
        player.Tap("InGameBottomView/menuButton");
        player.Tap("InGameMenuView/damageFontButton");
        // The setting must be kept as soon as the button is tapped, and not only when the menu
        // closes.
        EXPECT_TRUE(player.Do([] { return SettingController::Kept().IsIgnoreDamageFont.Get(); }));
        Look("InGameMenuView");
        player.Tap("InGameMenuView/missionButton");
        player.Tap("InGameMissionPopup/已完成");
        Look("InGameMissionPopup/拆礼物专家");
        Close("InGameMissionPopup");
        player.Tap("InGameMenuView/recordButton");
        Look("GameResultRecordPopup");
        Close("GameResultRecordPopup");
        Close("InGameMenuView", "closeButton");
    }

    void Finish() {
        player.Do([] { InGameController::Instance()->GameFinish({.Wave = 20, .Reason = EGameOverReason::Wave}); });
        player.Tap("GameResultPopup/recordButton");
        Look("GameResultRecordPopup");
        EXPECT_EQ(player.Text("GameResultRecordPopup/nameTexts"), player.Role().userInfo.name);
        EXPECT_EQ(player.Text("GameResultRecordPopup/rows/GaugeView#16"), "1") << "one myth unit";
        Close("GameResultRecordPopup");
        player.Tap("GameResultPopup/返回营地");
        player.WaitForLobby();
    }
};

// The order matters. Gamble expects the details that SummonMyth left open, TakeWaveRewards counts
// the gamble made before, and Finish expects exactly one myth in the record. The spawn button adds
// a random unit, which is why later steps compare counts instead of using fixed ones.
TEST_F(BattleScreensTest, UsesEveryScreenOfAHardBattle) {
    Enter();
    Upgrade();
    SummonMyth();
    Gamble();
    player.Tap("InGameBottomView/spawnButton");
    Hunt();
    WinUnitsFromChallenges();
    TakeWaveRewards();
    Chat();
    UseMenu();
    Finish();
}

TEST_F(BattleScreensTest, LoadingPageHidesThatTheBattlefieldDisappears) {
    player.Tap("MainTabView/customButton");
    player.WaitForBattle();
    player.Do([] { InGameController::Instance()->GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave}); });
    player.Tap("GameResultPopup/返回营地");
    // Checked right after the tap. The loading page must already be there while the result is
    // still visible, or the empty battlefield would show between them.
    EXPECT_TRUE(player.Sees("GameResultPopup") && player.Sees("LoadingPage")) << "while the result fades";
    player.WaitUntil([] { return !InGameController::Instance(); });
    EXPECT_TRUE(player.Sees("LoadingPage"));
}

TEST_F(BattleScreensTest, MenuSwitchesEffectsAtOnce) {
    Enter();
    // Spawning gives nothing while effects are switched off, so a null result tells the state
    // without looking at the picture.
    auto shows = [&] {
        return player.Do([] { return EffectManager::Spawn("fx_buff_attackup01", {0, 0}) != nullptr; });
    };
    EXPECT_TRUE(shows());
    player.Tap("InGameBottomView/menuButton");
    // The first tap switches the effects off and the second one on again. Each must count for the
    // very next effect, while the menu is still open.
    for (bool on : {false, true}) {
        player.Tap("InGameMenuView/effectButton");
        EXPECT_EQ(shows(), on);
    }
}

TEST_F(BattleScreensTest, MergeButtonCountsUnitsThatArriveLater) {
    Enter();
    for (int i = 0; i < 2; ++i) Give(1004);
    player.TapAt(PlaceOf(1004));
    EXPECT_EQ(player.Text("InteractionView/upgradeButton/countText"), "2/3");
    // The unit stays selected while the third one arrives, so the text has to change by itself
    // from 2/3 to 3/3.
    Give(1004);
    EXPECT_EQ(player.Text("InteractionView/upgradeButton/countText"), "3/3");
}

TEST_F(BattleScreensTest, TapOnAnotherUnitShowsItsInformation) {
    Enter();
    for (int id : {1001, 1004}) Give(id);
    // Moved away from the first unit, so that the buttons around one selected unit don't cover the
    // other.
    player.Drag(PlaceOf(1004), player.Do([] { return Me().Board()->GetBoardCell(16)->GetCenterPosition(); }));
    world.Run(2);
    // Three taps without closing anything in between: each must switch the details to the other
    // unit, and the last one returns to the first.
    for (int id : {1001, 1004, 1001}) {
        player.TapAt(PlaceOf(id));
        world.Run(1);
        EXPECT_TRUE(player.Sees("InGameUnitInformationView")) << id;
    }
    player.Back();
    player.WaitUntilGone("InGameUnitInformationView", 1);
    // Back may close one thing only. If it went further, the question about leaving the battle
    // would appear. The same holds below, where a popup lies above the selected unit.
    EXPECT_FALSE(player.Sees("InteractionView") || player.Sees("SystemPopup"));

    player.TapAt(PlaceOf(1004));
    player.Tap("GamePage/challengeButton");
    player.WaitFor("ChallengeBossDetailPopup");
    world.Run(0.5);
    player.Back();
    player.WaitUntilGone("ChallengeBossDetailPopup", 1);
}

TEST_F(BattleScreensTest, DoubleTapOnAUnitSellsNothing) {
    Enter();
    Give(1004);
    const Vec2 unit = PlaceOf(1004);
    player.TapAt(unit);
    // The button only has a place while the unit is selected, so the tap comes before this.
    const Vec2 sell = player.Do([] { return CanvasRoot::Instance()->node.FindBelow("sellButton1")->WorldCenter(); });
    for (float way = 0.2f; way < 0.9f; way += 0.1f) {  // Each time, the finger slips a little towards the button.
        SCOPED_TRACE(way);
        player.Do([] { EventManager::emit(GlobalSignal::Event_InGameAnyUI); });  // Deselects it.
        world.Run(1);
        // The first tap selects the unit and the second one lands nearer to the button that has
        // just appeared. At the start these are 20% and 35% of the way to it. The unit must still
        // be there after each pair.
        player.TapAt(Lerp(unit, sell, way));
        player.TapAt(Lerp(unit, sell, way + 0.15f));
        world.Run(1);
        ASSERT_EQ(Count(), 1);
    }
}

TEST_F(BattleScreensTest, QuickTapSelectsTheUnitUnderANewSellButton) {
    Enter();
    // Cells are numbered down the columns, three to a column: 0 and 1 are above each other, and 4
    // is the middle of the second column.
    constexpr int Upper = 0, Lower = 1, Diagonal = 4;
    auto cell = [](int index) { return Me().Board()->GetBoardCell(index); };
    auto tapQuickly = [&](int first, int second) {
        player.Do([] { Screens().Select(nullptr); });
        world.Run(1);
        for (int index : {first, second}) player.TapAt(player.Do([&] { return cell(index)->GetCenterPosition(); }));
        world.Run(1);
    };
    for (int id : {1004, 1001}) Give(id);
    player.Do([=] { BoardController::MoveAndSwap(*Me().GetPlayerUnits(1001).at(0)->GetBoardCell(), *cell(Lower)); });
    // Selecting the upper unit puts its sell button over the lower one. A quick second tap is
    // meant for the lower unit, which must be selected instead of the upper one being sold.
    tapQuickly(Upper, Lower);
    EXPECT_EQ(Count(), 2);
    EXPECT_EQ(player.Do([] { return GamePage::Current()->Interaction().Data.Unit()->UnitId.Get(); }), 1001);

    for (int i = 0; i < 2; ++i) Give(1001);
    // Now there are three units below and one above. The merge button appears over the upper one
    // and does take the tap: three become one, so 4 units become 2.
    tapQuickly(Lower, Upper);
    EXPECT_EQ(Count(), 2) << "the merge button works at once";

    // Empties the lower cell. A tap on it after selecting the upper unit can then only be meant
    // for the sell button, which works at once and leaves 1 unit.
    player.Do([=] { BoardController::MoveAndSwap(*cell(Lower), *cell(Diagonal)); });
    tapQuickly(Upper, Diagonal);
    EXPECT_EQ(Count(), 2);
    tapQuickly(Upper, Lower);
    EXPECT_EQ(Count(), 1) << "no unit is under the finger";
}

TEST_F(BattleScreensTest, QuickTapsDownAColumnSellNothing) {
    Enter();
    for (int id : {1001, 1002, 1003}) Give(id);
    // Each tap falls where the previous selection has put its buttons, only 0.15 seconds later.
    // The last cell is tapped twice, since no further unit lies below it.
    for (int cell : {0, 1, 2, 2}) {
        player.TapAt(player.Do([=] { return Me().Board()->GetBoardCell(cell)->GetCenterPosition(); }));
        world.Run(0.15);
    }
    world.Run(1);
    EXPECT_EQ(Count(), 3);
}

TEST_F(BattleScreensTest, UnitChoiceIgnoresTapsThatWereMeantForTheBoard) {
    Enter();
    Challenge(205);
    auto popup = [] { return CanvasRoot::Popups().Find<InGameUnitSelectPopup>(); };
    player.WaitUntil([=] { return popup() && popup()->IsShow(); });
    // A copy, to compare with the choice after the taps. An accepted reroll would change it, and
    // an accepted unit would close the popup.
    auto units = player.Do([=] { return popup()->Data.UnitPools; });
    for (const char* button : {"rerollButton", "itemViews"}) {
        // The clicks go directly to the pointer, so that they fall into the first moments of the
        // popup, when a player is still tapping the board.
        player.Do([=] { Service<Pointer>().Click(*popup()->node.FindBelow(button)); });
        world.Run(0.1);
    }
    world.Run(1);
    EXPECT_TRUE(player.Do([=] { return popup()->IsShow() && popup()->Data.UnitPools == units; }));
}

TEST_F(BattleScreensTest, OpenWaveRewardMarksUnitsThatCanMerge) {
    Enter();
    ReachWaveReward(10);
    player.WaitFor("WaveRewardPopup");
    // Nothing on the board matches the offer yet. With two units of the first card's kind, that
    // card would be the third, and the mark must appear although the popup is already open.
    EXPECT_FALSE(player.Sees("WaveRewardPopup/canMergeRoot"));
    int offered = player.Do([] { return CanvasRoot::Popups().Find<WaveRewardPopup>()->Data.UnitPool.at(0)->Id; });
    for (int i = 0; i < 2; ++i) Give(offered);  // Such as units that a wheel still owed the player.
    EXPECT_TRUE(player.Sees("WaveRewardPopup/canMergeRoot"));
}

// Shows that the screens also work on the client that isn't in charge. Its actions have to travel
// to the host and back, so more can be late here than in the practice battle.
struct GuestScreensTest : BattleScreensTest {  // `player` joins a hard battle of a second person, the host.
    TestPlayer host{world, "second"};

    void SetUp() override {
        // The host asks first and gets a second's lead, which puts it in charge of the battle. The
        // assertion below checks this, because pausing and starting waves works through the host
        // alone.
        for (TestPlayer* each : {&host, &player}) {
            each->EditRole(ChooseHard);
            each->Do([] { MatchingHelper::PlayCoOp(static_cast<int>(EWaveGroup::Hard)).Detach(); });
            world.Run(1);
        }
        player.WaitForBattle();
        host.WaitUntil([] { return WaveController::Instance()->Wave > 0; });
        ASSERT_TRUE(host.Do([] { return WaveController::Instance()->Mine(); }));
        host.Do([] { WaveController::Instance()->IsPauseWave = true; });
        host.Do(KillAll);
        world.Run(2);
    }
    // The title is part of the target, so the tap also checks that the button names the expected
    // special.
    void TapSpecial(int unitId, std::string_view title) {
        player.TapAt(PlaceOf(unitId));
        player.Tap(fmt::format("InteractionView/specialButton/{}", title));
    }
};

TEST_F(GuestScreensTest, BottomBarFollowsSpecials) {
    Give(5002);
    Give(1004);
    // Two units count before the special. It eats the other one, and the bar must then show 1.
    EXPECT_TRUE(player.Text("InGameBottomView/populationText").starts_with("2/"));
    TapSpecial(5002, "收集水滴");
    world.Run(1);
    EXPECT_TRUE(player.Text("InGameBottomView/populationText").starts_with("1/"));

    player.Do([] { Screens().Select(nullptr); });  // The selection's buttons cover the next cell.
    Give(5012);
    auto digger = []() -> auto& { return dynamic_cast<PlayerUnit_5012&>(*Me().GetPlayerUnits(5012).at(0)); };
    // The digger can only dig in a certain cell. It is fixed here as cell 10, and the drag then
    // brings the unit there.
    player.Do([&] { digger().SetExtractionField(10); });
    player.Drag(PlaceOf(5012), player.Do([] { return Me().Board()->GetBoardCell(10)->GetCenterPosition(); }));
    player.WaitUntil([&] { return digger().Condition(); });
    TapSpecial(5012, "挖宝");
    player.Do([&] {
        ASSERT_TRUE(digger().IsExcavating());
        constexpr int Attack = static_cast<int>(PlayerUnit_5012::ETreasureBuffType::Atk);
        for (const auto& treasure : PlayerUnit_5012::Treasure::Items()) {
            // The treasure is normally a matter of chance. It is replaced while the digging goes
            // on by one that raises the attack, so that both clients must show this buff.
            if (std::ranges::count(treasure.BuffIds, Attack)) digger().ExcavationTreasureId = treasure.TreasureId;
        }
    });
    for (TestPlayer* each : {&player, &host}) each->WaitFor("InGameBottomView/globalBuff_AttackDamage");
}

TEST_F(GuestScreensTest, MarkedWaveRewardIsTakenWhenTimeRunsOut) {
    // Everything sent takes 0.4 seconds longer for both players. A mark made on the guest's screen
    // must still reach the host before the reward is decided.
    for (TestPlayer* each : {&host, &player}) {
        each->Do([] {
            Service<Faults>().plan = [](ConnectionStep step, std::string_view) {
                return Fault{.delay = RealSeconds(step == ConnectionStep::Send ? 0.4 : 0)};
            };
        });
    }
    host.Do([] {
        WaveController::Instance()->IsPauseWave = false;
        WaveController::Instance()->StartWave(10);
    });
    host.WaitUntil([] {
        KillAll();
        return WaveRewardController::Instance()->IsOpen.Get();
    });
    // Only marks a card and never taps okButton, so the unit can only come from the end of the
    // time. The mark is returned as the id of the offered unit.
    auto mark = [](TestPlayer& who, size_t card) {
        who.Tap(fmt::format("WaveRewardPopup/WaveRewardItemView#{}", card));
        return who.Do([=] { return CanvasRoot::Popups().Find<WaveRewardPopup>()->Data.UnitPool.at(card)->Id; });
    };
    // Both marks are made before the loop begins to wait. The players choose different cards, and
    // each must get exactly the marked unit and nothing else.
    for (auto [who, unit] : {std::pair(&host, mark(host, 1)), std::pair(&player, mark(player, 2))}) {
        who->WaitUntil([] { return Me().GetCount() > 0; });
        EXPECT_EQ(who->Do([] { return Me().UnitIds(); }), std::vector{unit}) << (who == &host ? "host" : "guest");
    }
}

// The panel with the unit's details, its buttons, and the ring and mark on the ground.
TEST_F(GuestScreensTest, SelectionEndsWhenItsUnitsAreGone) {
    constexpr int Imp = 1005;
    auto give = [&](TestPlayer& who, std::vector<int> units) {
        who.Do([&] {
            // Works on a copy, because each removal changes the list of units.
            for (PlayerUnit* unit : std::vector(Me().Units())) UnitSpawnHelper::DespawnPlayer(*unit);
            for (int id : units) UnitSpawnHelper::SpawnPlayer(Me(), id).Detach();
        });
        world.Run(2);
    };
    // Looks the cell up anew on each call, since units move between the cases and the cell is
    // different for each client.
    auto cellOf = [](int id) -> BoardCellObject& { return *Me().GetPlayerUnits(id).at(0)->GetBoardCell(); };
    struct Case {
        std::string_view what;
        std::vector<int> units;
        std::function<void()> happens;
    };
    // The first unit of each case is the one that gets selected, and the action then removes or
    // moves it. In "eaten" this is 1004, while the special belongs to 5002.
    const Case cases[]{
        {"sold", {Imp}, [&] { BoardController::Instance()->OnSell(cellOf(Imp)); }},
        {"merged", {Imp, Imp, Imp}, [&] { BoardController::Instance()->OnUpgrade(cellOf(Imp)); }},
        {"moved", {Imp}, [&] { BoardController::MoveAndSwap(cellOf(Imp), *Me().Board()->GetBoardCell(9)); }},
        {"swapped", {Imp, 1001}, [&] { BoardController::MoveAndSwap(cellOf(Imp), cellOf(1001)); }},
        {"sent hunting", {Imp}, [&] { BoardController::Instance()->OnHunt(cellOf(Imp)); }},
        {"used for a myth", {Imp, Imp, 4003}, [&] { InGameController::Instance()->Rpc_MythicalSpawn(Me(), 5004); }},
        {"eaten", {1004, 5002}, [&] { dynamic_cast<ISpecialSkill&>(*cellOf(5002).GetUnit()).SpecialSkill(); }},
    };
    // The selection is always on the guest's screen, but the units belong to either player. With
    // the host's units, the guest learns of the change only through the relay, and its selection
    // must end all the same.
    for (TestPlayer* owner : {&host, &player}) {
        for (const Case& each : cases) {
            SCOPED_TRACE(fmt::format("{} by {}", each.what, owner == &player ? "the player" : "the partner"));
            owner->Do([] { Me().AddTempUnit(5004, 1); });
            give(*owner, each.units);
            player.TapAt(player.Do([&] {
                const NetPlayer& who = owner == &player ? Me() : *PlayerContainer::OtherPlayer();
                return who.GetPlayerUnits(each.units[0]).at(0)->BoardCenterPosition();
            }));
            player.WaitFor("InGameUnitInformationView");
            owner->Do(each.happens);
            world.Run(1);
            // The three expectations belong to separate parts of the selection, and each could
            // stay behind alone: the details, the buttons and the ring on the ground.
            EXPECT_FALSE(player.Sees("InGameUnitInformationView"));
            EXPECT_FALSE(player.Do([] { return GamePage::Current()->Interaction().IsShow(); }));
            EXPECT_FALSE(player.Do([] { return GamePage::Current()->Interaction().BottomCircle->Active(); }));
        }
    }
}

TEST_F(GuestScreensTest, UnitsRefusedByAHuntSlotStayInTheirCell) {
    for (int id : {3002, 3003, 3005}) Give(id);
    player.Tap("GamePage/huntButton");
    player.WaitFor("DungeonPopup");
    world.Run(0.5);
    Vec2 slot = player.Do([] { return GamePage::Current()->HuntPopup->GetSlotPositions()[0]; });
    // The slot is taken from here on. The other units are dropped on it in vain, so the number of
    // hunters must stay at 1.
    player.Drag(PlaceOf(3003), slot);
    WaitForHunters(1);
    for (int id : {3002, 3005}) {  // From the top row, and across other cells.
        Vec2 home = PlaceOf(id);
        player.Drag(home, slot);
        WaitForHunters(1);
        // Back in exactly the same place, and without being selected, since a refused drag must
        // not count as a tap.
        EXPECT_EQ(PlaceOf(id), home);
        EXPECT_FALSE(player.Sees("InGameUnitInformationView"));
    }
}

// The arrow above three units that can merge, and the marks of the pinned recipe.
TEST_F(GuestScreensTest, MarksFollowUnitsDraggedToTheHuntAndBack) {
    // Counts what is visible: the arrows on units for "merge", otherwise the marks on cells.
    auto marked = [&](std::string_view mark) {
        return player.Do([=] {
            int count = 0;
            for (PlayerUnit* unit : Me().Units()) count += unit->SceneObject()->Find("merge")->ActiveSelf();
            if (mark == "merge") return count;
            return static_cast<int>(std::ranges::count_if(
                Me().Board()->GetAllBoardCell(), [](auto* cell) { return cell->node.Find("combine")->ActiveSelf(); }));
        });
    };
    player.Do([] { SignedMyth::Set(Myth); });
    for (int id : {1004, 1004, 3003}) Give(id);
    player.Tap("GamePage/huntButton");
    player.WaitFor("DungeonPopup");
    world.Run(0.5);
    auto slots = player.Do([] { return GamePage::Current()->HuntPopup->GetSlotPositions(); });
    // Read while the units are at home. The empty cells are later the targets for dragging them
    // back.
    const Vec2 home = PlaceOf(1004), other = PlaceOf(3003);
    player.Drag(home, slots[0]);
    WaitForHunters(2);
    Give(1004);  // It joins none of them, because they hunt.
    // The two hunters return to the cell of the third one, which makes three of a kind and thus
    // one arrow. On the hunt they can't merge, so it must vanish when they leave together.
    player.Drag(slots[0], home);
    WaitForHunters(0);
    EXPECT_EQ(marked("merge"), 1);
    player.Drag(home, slots[0]);
    WaitForHunters(3);
    EXPECT_EQ(marked("merge"), 0);

    // The fourth hunter is part of the pinned recipe. Its cell is marked only while it is at home,
    // so the mark goes with it and comes back with it.
    player.Drag(other, slots[1]);
    WaitForHunters(4);
    EXPECT_EQ(marked("recipe"), 0);
    player.Drag(slots[1], other);
    WaitForHunters(3);
    EXPECT_EQ(marked("recipe"), 1);
}

TEST_F(GuestScreensTest, MergeButtonCountsUnitsThatAreRecalled) {
    for (int i = 0; i < 3; ++i) Give(1004);
    player.TapAt(PlaceOf(1004));
    player.Tap("InteractionView/huntButton");
    WaitForHunters(1);
    player.Tap("GamePage/huntButton");
    player.WaitFor("DungeonPopup");
    world.Run(0.5);
    // The cell is named by its number, because the first unit that PlaceOf finds may be the one
    // that hunts. Two are left in it, which gives 2/3 until the third is recalled, and the
    // selection must notice that without another tap.
    player.TapAt(player.Do([] { return Me().Board()->GetBoardCell(0)->GetCenterPosition(); }));
    EXPECT_EQ(player.Text("InteractionView/upgradeButton/countText"), "2/3");
    player.Tap("DungeonPopup/returnButton");
    WaitForHunters(0);
    EXPECT_EQ(player.Text("InteractionView/upgradeButton/countText"), "3/3");
}

}  // namespace
