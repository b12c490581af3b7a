// A new player's tutorials, played by real input against the real server, and what happens when they are
// interrupted. TUTORIAL_ALL=1 interrupts at every prompt instead of a seeded sample.
#include <gtest/gtest.h>

#include "Backstage/Newcomer.h"
#include "Battle/ClientSession.h"
#include "Battle/Field/Board.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Units.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Random.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Pointer.h"
#include "Engine/Web/Faults.h"
#include "Framework/DataHelper.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardController.h"
#include "OutGame/RewardParams.h"
#include "Screens/Battle/GamePage.h"
#include "Screens/Battle/InteractionView.h"
#include "Screens/Lobby/LobbyPage.h"
#include "Screens/Tutorial/SpareTutorials.h"
#include "Screens/Tutorial/TutorialBase.h"
#include "Seeds.h"
#include "Server/GameServer.h"
#include "Support/LookCheck.h"

namespace {

using enum ETutorial;

class TutorialBattleTest : public testing::TestWithParam<bool> {};
// True plays eagerly, false passively. Each battle test below runs once in both ways, since a
// script has to cope with a player who is ahead of it and with one who does nothing unasked.
INSTANTIATE_TEST_SUITE_P(, TutorialBattleTest, testing::Bool(),
                         [](const auto& test) { return test.param ? "Eager" : "Passive"; });

// Plays up to the result popup, checks the last text and the gold shown there, and then compares
// the same 700 with the server. The popup has to be checked before PlayToTheLobby, which leaves it
// behind.
TEST_P(TutorialBattleTest, PlanAIsPlayedThrough) {
    Beginner beginner(Accounts::TutorialA);
    GetParam() ? beginner.BeEager() : beginner.BePassive();
    beginner.driver.PlayUntil([&] { return beginner.player.Sees("GameResultPopup"); }, 1500);
    EXPECT_TRUE(beginner.driver.answered.back().contains("我们赢了"));
    beginner.player.WaitFor("GameResultPopup/700");  // Gold for the waves and for the completed tutorial.
    beginner.PlayToTheLobby();
    beginner.ExpectRecordedOnce({TutorialStep_1});
    EXPECT_EQ(beginner.Stored().GetItemCount(ItemType::Gold), 700);
    beginner.ExpectUsableLobby();
    beginner.ExpectNoWarnings();
}

TEST_P(TutorialBattleTest, PlanBIsPlayedThroughAndPaidOnce) {
    Beginner beginner(Accounts::TutorialB);
    GetParam() ? beginner.BeEager() : beginner.BePassive();
    beginner.driver.PlayUntil([] { return TutorialRunner::IsCompletedTutorial(TutorialStep_5_2); }, 1500);
    // Read as soon as the last tutorial counts as completed, before the lobby presents the
    // rewards.
    auto shown = beginner.player.Do([] { return Service<DataHelper>().TutorialRewards; });
    EXPECT_EQ(std::ranges::count(shown, 3007, &FixedReward::ItemId), 1);
    beginner.PlayToTheLobby();
    beginner.ExpectRecordedOnce({TutorialStep_5, TutorialStep_5_1, TutorialStep_5_2});

    // Adds up the rewards of the three tutorials per item type. The same sums are compared twice
    // below: with what the server stored and with what the reward popup shows.
    std::map<int, int64_t> rewards;
    for (ETutorial id : {TutorialStep_5, TutorialStep_5_1, TutorialStep_5_2}) {
        for (const Reward& reward : beginner.player.Do([=] { return Table::Tutorial::Get(id)->Rewards; }))
            rewards[reward.RewardExpresses.at(0).ItemType] += reward.RewardExpresses.at(0).StartCount;
    }
    // The myth unit is presented first and the reward popup after it, so the reveals have to be
    // skipped before the amounts can be looked for.
    beginner.player.WaitFor("GiveMythicalUnitPopup");
    beginner.player.SkipRevealsUntil("RewardResultPopup");
    for (auto [item, count] : rewards) {
        EXPECT_EQ(beginner.Stored().GetItemCount(item), count) << item;
        beginner.player.WaitFor(fmt::format("RewardResultPopup/{}", count));
    }
    // The rewards have to be taken before the lobby is checked, since their popup still lies over
    // it.
    beginner.player.TakeRewards();
    beginner.ExpectUsableLobby();
    beginner.ExpectNoWarnings();
}

// Asks the tutorial's rules for 400 rolls: 100 rounds of two merges and two gambles. A unit of the
// recipe may come up once at most, because with the one that the script gives that makes two, one
// short of the three that can be merged.
TEST(TutorialRollsTest, CantMergeAwayTheFirstMythsRecipe) {
    Beginner beginner(Accounts::TutorialA);
    // The first prompt shows that the battle runs, so the tutorial controller can be asked.
    beginner.driver.PlayUntil([&] { return static_cast<bool>(beginner.driver.Prompt()); });
    std::map<int, int> rolled = beginner.player.Do([] {
        using enum EUnitGradeType;
        const auto& rules = TutorialController::Instance();
        std::map<int, int> units;
        for (int i = 0; i < 100; ++i) {
            for (EUnitGradeType merged : {Common, Rare}) ++units[rules.OnTutorialUpgradeSpawn(merged)->Id];
            for (EUnitGradeType grade : {Rare, Epic}) ++units[rules.OnTutorialGamblingSpawn(grade).first->Id];
        }
        return units;
    });
    // A cell of three can be merged, and the script gives one of each itself.
    for (int unit : {2003, 2005, 3006}) EXPECT_LT(rolled[unit], 2) << unit;
}

// Ends the battle as if the player had just completed its tutorial, without a connection.
void CompleteOffline(Beginner& beginner, ETutorial tutorial) {
    beginner.driver.PlayUntil([&] { return static_cast<bool>(beginner.driver.Prompt()); });
    beginner.player.SetFault({.cut = true});
    beginner.player.Do([=] {
        TutorialRunner::SaveTutorial(tutorial).Detach();
        TutorialRunner::CancelTutorial();
        InGameController::Instance()->GameFinish({.IsForce = true});
    });
}

class TutorialCompletionTest : public testing::TestWithParam<bool> {};
// True closes and restarts the game while it is offline; false keeps it running through the whole
// outage.
INSTANTIATE_TEST_SUITE_P(, TutorialCompletionTest, testing::Bool(),
                         [](const auto& test) { return test.param ? "AndARestart" : "Alone"; });

TEST_P(TutorialCompletionTest, IsSavedAfterALostConnection) {
    Beginner beginner(Accounts::TutorialA);
    CompleteOffline(beginner, TutorialStep_1);
    // A long wait of 45 covers a client that stays offline. Before a restart 5 is enough, because
    // the restart is what interrupts the save.
    beginner.world.Run(GetParam() ? 5 : 45);
    // The restart comes before the fault is lifted. The server can't know of the completion yet,
    // so the client itself has to remember it across the restart.
    if (GetParam()) beginner.player.Restart();
    beginner.player.SetFault({});
    beginner.PlayToTheLobby();
    // CompleteOffline waits for a prompt but never answers it, so a single answered prompt means
    // that a tutorial battle was started again.
    EXPECT_TRUE(beginner.driver.answered.empty()) << "the battle was played again";
    beginner.ExpectRecordedOnce({TutorialStep_1});
}

TEST_P(TutorialCompletionTest, StillPresentsTheFirstMyth) {
    Beginner beginner(Accounts::TutorialB);
    beginner.player.WaitUntil(OutGameClient::IsLoggedIn);
    // Storing the first two tutorials leaves TutorialStep_5_2 as the one still due. The restart is
    // needed because the running client has already loaded the old list.
    beginner.player.OnServer([](Player& stored) { stored.role.tutorialList = {TutorialStep_5, TutorialStep_5_1}; });
    beginner.player.Restart();
    CompleteOffline(beginner, TutorialStep_5_2);
    beginner.world.Run(GetParam() ? 5 : 45);
    if (GetParam()) beginner.player.Restart();
    beginner.player.SetFault({});
    beginner.PlayToTheLobby();
    // The presentation has to follow although the completion was saved late, and in one case by a
    // different run of the game.
    beginner.player.WaitFor("GiveMythicalUnitPopup");
    beginner.player.SkipRevealsUntil("RewardResultPopup/50");
}

TEST_P(TutorialCompletionTest, IsSavedForAllAfterAnOfflineSkip) {
    Beginner beginner(Accounts::TutorialB);
    // A skip needs the lock and a prompt. The connection is cut after that, so the battle has
    // started normally and just the skip is made offline.
    beginner.driver.PlayUntil([&] { return TutorialController::IsTutorialLock() && beginner.driver.Prompt(); });
    beginner.player.SetFault({.cut = true});
    beginner.driver.Skip();
    beginner.world.Run(GetParam() ? 5 : 45);
    if (GetParam()) beginner.player.Restart();
    beginner.player.SetFault({});
    beginner.player.WaitFor("GiveMythicalUnitPopup");
    // Besides the battles of plan B, a lobby tutorial is checked, since one skip completes them
    // together.
    beginner.ExpectRecordedOnce({TutorialStep_4_1, TutorialStep_5, TutorialStep_5_2});
}

// The completed tutorial can't be played again, so its battle must count as soon as the player has read the last text.
TEST(TutorialResultTest, IsPaidAlthoughTheGameIsClosedWhileOffline) {
    Beginner beginner(Accounts::TutorialA);
    auto& [world, player, driver, isEager] = beginner;
    beginner.BePassive();
    // Stops while the last text is showing but not yet answered. The cut comes next, so the answer
    // below is given offline and the result can't have been sent before it.
    driver.PlayUntil([&] { return driver.Prompt().text.contains("我们赢了"); }, 1500);
    player.SetFault({.cut = true});
    driver.PlayUntil([&] { return driver.answered.back().contains("我们赢了"); });
    // Restarts as soon as the text has been answered, without running the world in between. Wave,
    // gold and completion have to survive on the client until the next login.
    player.Restart();
    beginner.PlayToTheLobby();
    player.WaitFor("GiveMythicalUnitPopup");
    player.SkipRevealsUntil("RewardResultPopup/700");
    beginner.ExpectRecordedOnce({TutorialStep_1});
    // The stored wave proves that the battle's result arrived, and not just the completion of the
    // tutorial.
    EXPECT_EQ(beginner.Stored().bestWave, 20);
    EXPECT_EQ(beginner.Stored().GetItemCount(ItemType::Gold), 700);
}

// What a selected unit shows would cover the boss that the guide announces.
TEST(TutorialBubbleTest, DeselectsTheUnit) {
    Beginner beginner(Accounts::TutorialA);
    auto& [world, player, driver, isEager] = beginner;
    auto isSelected = [] { return GamePage::Current() && GamePage::Current()->Interaction().IsShow(); };
    bool wasSelected = false;
    // In each free moment the hero is selected by a tap unless something is selected already. The
    // last state is noted in wasSelected, so the test can show that there was a selection for the
    // bubble to clear.
    driver.whileFree = [&] {
        if (player.Do(TutorialController::IsTutorialLock)) return;
        // Before the battle there is no local player, and before the summon no unit 3006; both
        // give an empty result, and nothing is tapped.
        auto hero = player.Do([]() -> std::optional<Vec2> {
            const NetPlayer* me = PlayerContainer::LocalPlayer();
            auto heroes = me ? me->GetPlayerUnits(3006) : std::vector<PlayerUnit*>();
            return heroes.empty() ? std::nullopt : std::optional(heroes.front()->BoardCenterPosition());
        });
        if (hero && !player.Do(isSelected)) player.TapAt(*hero);
        wasSelected = player.Do(isSelected);
    };
    driver.PlayUntil([&] { return driver.Prompt().text.contains("第一批怪物"); });
    EXPECT_TRUE(wasSelected);
    EXPECT_FALSE(player.Do(isSelected));
}

// The button of a panel that still closes does nothing, so the script would point into a closed panel for good.
TEST(TutorialPanelTest, IsReopenedByAHurriedPlayer) {
    Beginner beginner(Accounts::TutorialA);
    auto& [world, player, driver, isEager] = beginner;
    // The player opens the panel again whenever it is closed, so it is already open when the
    // script comes to speak about it.
    driver.whileFree = [&] {
        if (!player.Sees("InGameUnitUpgradePopup")) beginner.TapIfOffered("upgradeButton");
    };
    driver.PlayUntil([&] { return driver.Prompt().text.contains("提升召唤等级"); });
    ASSERT_TRUE(player.Sees("InGameUnitUpgradePopup"));
    // Presses and releases within one Do and lets just 0.05 pass, which leaves a closing panel no
    // time to finish its animation.
    auto tapFast = [&] {
        player.Do([&] {
            Service<Pointer>().Press(Service<Stage>().MainCamera->ToScreen(driver.Prompt().at));
            Service<Pointer>().Release();
        });
        world.Run(0.05);
    };
    while (driver.Prompt().kind != TutorialPrompt::Kind::Button) tapFast();
    // This tap hits the button right away, while the panel may still be moving.
    tapFast();
    // The script has to get as far as the spawn button within the limit of 10. Waiting on a closed
    // panel would exceed it.
    driver.PlayUntil([&] { return driver.answered.back().contains("spawnButton"); }, 10);
    EXPECT_TRUE(player.Sees("InGameUnitUpgradePopup"));
}

// ---- players whom the scripts don't expect --------------------------------------------------------------------------

void StartPlanBAt(ETutorial battle, Beginner& beginner) {
    beginner.player.WaitUntil(OutGameClient::IsLoggedIn);
    beginner.player.OnServer([=](Player& stored) {
        for (ETutorial id : {TutorialStep_5, TutorialStep_5_1})
            if (id < battle) stored.role.tutorialList.push_back(id);
    });
    beginner.player.Restart();
}

// Plays plan B from this battle on, and does something in it as soon as the player could.
void PlayAndAct(ETutorial battle, const std::function<bool()>& isDue, void (*act)()) {
    Beginner beginner(Accounts::TutorialB);
    beginner.BePassive();
    StartPlanBAt(battle, beginner);
    // The start flag is tested first, so isDue is never asked before the tutorial battle has begun
    // and may use its controllers without null checks.
    beginner.driver.PlayUntil([&] { return TutorialController::Instance().tutorialBStart && isDue(); });
    beginner.player.Do(act);
    beginner.driver.PlayUntil([=] { return TutorialRunner::IsCompletedTutorial(battle); }, 300);
    beginner.ExpectNoWarnings();
}

bool IsFree() { return !TutorialController::IsTutorialLock(); }

TEST(FullBoardTest, LeavesRoomForGambles) {
    PlayAndAct(TutorialStep_5_1, IsFree, [] {
        // The points pay for the summons. The loop then fills the board, so the guided gambles
        // would have no room unless the script makes some.
        PlayerContainer::LocalPlayer()->AddPoint(10000);
        while (!PlayerContainer::LocalPlayer()->IsFull()) InGameController::Instance()->SpawnPlayerUnit();
    });
}

TEST(FullBoardTest, LeavesRoomForTheRecipe) {
    PlayAndAct(TutorialStep_5_2, IsFree, [] {  // There is nothing to merge.
        NetPlayer& player = *PlayerContainer::LocalPlayer();
        // Goes from the highest grade down and spawns each unit once, until the board is full or
        // the units run out. No cell gets three equal units, so the script can't gain room by a
        // merge.
        for (int grade = 3; grade >= 0; --grade) {
            for (const Table::PlayerUnit* unit : Table::PlayerUnit::GetSpawnable(static_cast<EUnitGradeType>(grade)))
                if (!player.IsFull()) UnitSpawnHelper::SpawnPlayer(player, unit->Id).Detach();
        }
    });
}

TEST(MythChangeTest, MayHaveBegunBeforeItIsTaught) {
    auto isDue = [] {
        const WaveController& waves = *WaveController::Instance();
        // True in the last half second of wave 4 once no boss is left, so the change begins just
        // before the next wave.
        return waves.Wave == 4 && !waves.HasBoss() && waves.GetRemainTime() < 0.5f;
    };
    PlayAndAct(TutorialStep_5_2, isDue, [] {
        NetPlayer& player = *PlayerContainer::LocalPlayer();
        player.AddSpecialPoint(20);
        // Starts the change directly through the unit's skill, after giving the points for it. The
        // front of the list needs a unit 5004 on the board, and the cast throws if that unit has
        // no special skill.
        dynamic_cast<ISpecialSkill&>(*player.GetPlayerUnits(5004).front()).SpecialSkill();
    });
}

// Turns a cell index of the local board into the world position that taps and drags take. It needs
// a running battle.
Vec2 PlaceOf(Beginner& beginner, int cell) {
    return beginner.player.Do([=] { return PlayerContainer::LocalBoard()->GetBoardCell(cell)->GetCenterPosition(); });
}

bool IsEmpty(Beginner& beginner, int cell) {
    return beginner.player.Do([=] { return PlayerContainer::LocalBoard()->GetBoardCell(cell)->IsEmpty(); });
}

// Makes the guided gambles, closes their panel and summons three units that can be merged.
void PlayToFreeGambling(Beginner& beginner) {
    auto& [world, player, driver, isEager] = beginner;
    beginner.BePassive();
    StartPlanBAt(TutorialStep_5_1, beginner);
    auto gambles = [] {
        // The count is asked from the start of the game on, when there is no local player yet;
        // that gives 0.
        return PlayerContainer::LocalPlayer() ? PlayerContainer::LocalPlayer()->TotalGambleCount() : 0;
    };
    driver.PlayUntil([&] { return gambles() == 3; });
    player.Tap("GamblingSpawnPopup/close");
    for (int i = 0; i < 3; ++i) player.Tap("InGameSpawnButtonView");
}

TEST(GamblingTutorialTest, LeavesThePanelOpenWhileThereIsRoom) {
    Beginner beginner(Accounts::TutorialB);
    auto& [world, player, driver, isEager] = beginner;
    PlayToFreeGambling(beginner);
    player.Tap("gamblingButton");
    // Four more gambles, each with time for its result. After each one the panel has to be open
    // and the player free, so the script may not step in while there is room.
    for (int wish = 0; wish < 4; ++wish) {
        player.Tap("GamblingSpawnPopup/GamblingSpawnSlotView");
        world.Run(6);
        EXPECT_TRUE(player.Sees("GamblingSpawnPopup"));
        EXPECT_TRUE(player.Do(IsFree));
    }
    player.Tap("GamblingSpawnPopup/close");
    // Closing the panel is the sign that the player is done, so the hint to merge has to follow
    // within 10.
    driver.PlayUntil([&] { return driver.answered.back().contains("upgradeButton"); }, 10);
}

TEST(GamblingTutorialTest, LetsADragUnderWayReachItsCell) {
    Beginner beginner(Accounts::TutorialB);
    auto& [world, player, driver, isEager] = beginner;
    StartPlanBAt(TutorialStep_5_1, beginner);
    player.WaitUntil([] { return TutorialController::Instance().tutorialBStart; }, 60);
    // Puts a unit on the board that the test can drag from cell 0.
    player.Do([] { UnitSpawnHelper::SpawnPlayer(*PlayerContainer::LocalPlayer(), 1004).Detach(); });
    world.Run(1.8);  // The wishes are unlocked after two seconds.
    // The drag starts before the unlock and ends after it begins. Seeing the unlock view proves
    // that the two overlapped, and the filled cell 15 proves that the drag was still carried out.
    player.Drag(PlaceOf(beginner, 0), PlaceOf(beginner, 15));
    EXPECT_TRUE(player.Sees("TutorialUnlockView"));
    EXPECT_FALSE(IsEmpty(beginner, 15));
}

TEST(GamblingTutorialTest, HelpsWhoeverArrangesOrReadsOnlyAfterAWhile) {
    Beginner beginner(Accounts::TutorialB);
    auto& [world, player, driver, isEager] = beginner;
    PlayToFreeGambling(beginner);
    for (int i = 0; i < 12; ++i) {
        // Even rounds drag from cell 0 to cell 1, odd ones back again. Each drag has to put the
        // script's help off, so the player is still free after twelve of them.
        player.Drag(PlaceOf(beginner, i % 2), PlaceOf(beginner, 1 - i % 2));
        ASSERT_TRUE(player.Do(IsFree)) << i;
    }
    // Now the player reads about a unit. After 7 its information is still open, and the help has
    // to come after that, within a further 20.
    player.TapAt(PlaceOf(beginner, 0));
    world.Run(7);
    EXPECT_TRUE(player.Sees("InGameUnitInformationView"));
    driver.PlayUntil([&] { return driver.answered.back().contains("upgradeButton"); }, 20);
}

TEST(MythTutorialTest, AQuickTapChangesAMythBelowAnotherUnit) {
    Beginner beginner(Accounts::TutorialB);
    auto& [world, player, driver, isEager] = beginner;
    beginner.BePassive();
    StartPlanBAt(TutorialStep_5_2, beginner);
    driver.PlayUntil([&] { return WaveController::Instance() && WaveController::Instance()->Wave == 4; });
    // Moves the units of cells 0 and 1 before the myth is taught. The assertion makes sure that
    // cell 0 isn't left empty by it, as the test is about a myth with another unit above it.
    player.Drag(PlaceOf(beginner, 0), PlaceOf(beginner, 1));
    ASSERT_FALSE(IsEmpty(beginner, 0));
    // A text prompt has no button, so the pointer is tested before its name is read.
    driver.PlayUntil([&] { return driver.Prompt().button && driver.Prompt().button->name == "specialButton"; });
    // Taps at once, without the driver's own pace, and the tutorial still has to be completed.
    player.TapAt(driver.Prompt().at);
    driver.PlayUntil([] { return TutorialRunner::IsCompletedTutorial(TutorialStep_5_2); }, 120);
}

TEST(MythTutorialTest, LetsUnitsBeMovedWhileTheGuideSpeaks) {
    // Reads the overlay directly. There is none between two scripts, hence the null check.
    auto isSpeaking = [] { return TutorialObject::Current() && !TutorialObject::Current()->Prompt().text.empty(); };
    Beginner beginner(Accounts::TutorialB);
    auto& [world, player, driver, isEager] = beginner;
    beginner.BePassive();
    StartPlanBAt(TutorialStep_5_2, beginner);
    driver.PlayUntil(isSpeaking);
    // The drag happens while a text is up. Afterwards the text has to be there still and the unit
    // in its new cell, so the input reached the board without counting as an answer.
    player.Drag(PlaceOf(beginner, 0), PlaceOf(beginner, 15));
    EXPECT_TRUE(player.Do(isSpeaking));
    EXPECT_FALSE(IsEmpty(beginner, 15));
}

// Rolls 1000 legend gambles and keeps the longest run of losses. For lose, lose, win, lose the
// counter goes 1, 2, 0, 1, and most stays 2. The random rolls alone would allow longer runs, so
// the rules have to end them.
TEST(UnluckyGamblerTest, LosesAtMostTwentyTimesInARow) {
    PlayAndAct(TutorialStep_5_1, IsFree, [] {
        int losses = 0, most = 0;
        for (int gamble = 0; gamble < 1000; ++gamble) {
            bool wins = TutorialController::Instance().OnTutorialGamblingSpawn(EUnitGradeType::Legend).second;
            losses = wins ? 0 : losses + 1;
            most = std::max(most, losses);
        }
        EXPECT_LE(most, 20);
    });
}

TEST(IdleTutorialTest, NoMonstersPileUpWhileTheRecipesSummonsWait) {
    Beginner beginner(Accounts::TutorialA);
    auto& [world, player, driver, isEager] = beginner;
    beginner.BePassive();
    driver.PlayUntil([&] { return driver.Prompt().text.contains("看看谁会来"); });
    // First the text that announces the summons, then the button prompt after it. From there on
    // the script waits for the player, who does nothing.
    driver.PlayUntil([&] { return driver.Prompt().kind == TutorialPrompt::Kind::Button; });
    auto count = [] { return Controllers::GetOrNew<MonsterContainer>().GetWaveCount(); };
    int before = player.Do(count);
    // A wait of 300 would bring many monsters if the waves ran on. The count may not grow, and the
    // battle still has to be playable to its end afterwards.
    world.Run(300);
    EXPECT_LE(player.Do(count), before);
    beginner.PlayToTheLobby();
    beginner.ExpectRecordedOnce({TutorialStep_1});
}

// ---- stray input ----------------------------------------------------------------------------------------------------

class StrayFinger {  // Does whatever a finger can, apart from what the tutorial asks for.
  public:
    // Builds the list of gestures once, in a fixed order, so a seed replays the same input. Two
    // boards times empty or filled cells times four gestures give 16, and four general ones make
    // 20. The gestures capture this, so a finger must not be copied or moved.
    StrayFinger(Beginner& beginner, uint64_t seed) : world(beginner.world), player(beginner.player) {
        random.Seed(seed);
        for (size_t board : {0u, 1u}) {
            for (bool isEmpty : {false, true}) {
                // The cell is drawn when the gesture is made, not here, so it fits the board of
                // that moment. A drag draws twice and can thus join two different cells.
                auto cell = [=, this] { return Cell(board, isEmpty); };
                gestures.push_back([=, this] { player.TapAt(cell()); });
                gestures.push_back([=, this] { player.Drag(cell(), cell()); });
                gestures.push_back([=, this] { TapTwice(cell()); });
                gestures.push_back([=, this] { Hold(cell()); });
            }
        }
        gestures.push_back([this] { player.TapAt(Somewhere()); });
        gestures.push_back([this] { player.Drag(Somewhere(), Somewhere()); });
        gestures.push_back([this] { TapAButton(); });
        gestures.push_back([this] { player.Back(); });
    }

    // The tutorial is asked for again before each gesture, because the one before may have ended
    // it.
    void Fidget(int times) {
        while (times-- > 0 && IsInTutorial()) Any(gestures)();
    }
    // Makes each gesture once in list order, as long as the tutorial runs. A prompt may be
    // answered or replaced on the way; the remaining gestures then meet the next state.
    void TryEverything() {
        for (const auto& gesture : gestures)
            if (IsInTutorial()) gesture();
    }
    // The upper end of Range is exclusive for whole numbers, so the added one makes most itself
    // possible.
    int UpTo(int most) { return random.Range(0, most + 1); }

  private:
    bool IsInTutorial() { return player.Do(TutorialRunner::IsRunningTutorial); }
    // The list must not be empty. The result refers into it, so it is valid only as long as the
    // list.
    template <class T>
    const T& Any(const std::vector<T>& all) {
        return all[static_cast<size_t>(random.Below(all.size()))];
    }
    Vec2 Somewhere() { return {random.Range(-5.4f, 5.4f), random.Range(-9.6f, 9.6f)}; }

    // Draws among the cells of one board that are empty, or filled, as asked. Without a battle, or
    // without such a cell, it falls back to any point of the view, so a gesture is made in each
    // case.
    Vec2 Cell(size_t board, bool isEmpty) {
        std::vector<Vec2> cells = player.Do([=] {
            std::vector<Vec2> found;
            if (!InGameController::IsValid()) return found;
            for (const BoardCellObject* cell : InGameController::Instance()->Map().Boards()[board]->GetAllBoardCell())
                if (cell->IsEmpty() == isEmpty) found.push_back(cell->GetCenterPosition());
            return found;
        });
        return cells.empty() ? Somewhere() : Any(cells);
    }

    // Aims at nodes that take taps now, including those no prompt points at. The skip button is
    // left out, since pressing it could end the tutorial under test. TapPoint gives a screen
    // position, which is converted because TapAt expects a world position.
    void TapAButton() {
        std::vector<Vec2> buttons = player.Do([] {
            std::vector<Vec2> found;
            for (const Node* node : NodesInView()) {
                auto point = TakesTaps(*node) && node->name != "skipButton" ? TapPoint(*node) : std::nullopt;
                if (point) found.push_back(Service<Stage>().MainCamera->ToWorld(*point));
            }
            return found;
        });
        if (!buttons.empty()) player.TapAt(Any(buttons));
    }

    // These two touch the pointer directly and let no time pass, unlike the player's own gestures.
    // They have to run inside Do.
    static void Press(Vec2 at) { Service<Pointer>().Press(Service<Stage>().MainCamera->ToScreen(at)); }
    static void Release() { Service<Pointer>().Release(); }

    void TapTwice(Vec2 at) {  // Faster than the screen can answer.
        player.Do([=] { Press(at), Release(), Press(at), Release(); });
        world.Run(0.2);
    }
    void Hold(Vec2 at) {  // Prompts may come and go meanwhile.
        // Press and release are separate calls with the world running in between, so the finger
        // stays down across whole frames, for 0.1 to 2.
        player.Do([=] { Press(at); });
        world.Run(random.Range(0.1f, 2.0f));
        player.Do(Release);
        world.Run(0.1);
    }

    // Both refer to the Beginner's fields, so the finger must not outlive it.
    TestWorld& world;
    TestPlayer& player;
    Random random;
    std::vector<std::function<void()>> gestures;
};

using PlanAndSeed = std::tuple<Accounts, uint32_t>;
class StrayInputTest : public testing::TestWithParam<PlanAndSeed> {};

// Seed 0 tries every gesture at every prompt; the others fidget between the prompts too. TUTORIAL_SEEDS=1-200 plays
// more of them.
TEST_P(StrayInputTest, LeavesNobodyStuck) {
    auto [plan, seed] = GetParam();
    Beginner beginner(plan, seed);
    auto& [world, player, driver, isEager] = beginner;
    StrayFinger finger(beginner, seed);
    // Odd seeds play eagerly, even ones don't, so the default seeds 0 to 3 cover both styles. The
    // name is bound to the Beginner's own field, so this changes how PlayFreely acts.
    isEager = seed % 2;
    if (seed > 0) {
        // Replaces the free play with the same play plus one stray gesture. Seed 0 keeps the plain
        // one, so its gestures fall at prompts.
        driver.whileFree = [&] {
            beginner.PlayFreely();
            finger.Fidget(1);
        };
    }
    auto isOver = [] { return OutGameClient::IsLoggedIn() && Beginner::IsPastTheBattles(); };
    while (!player.Do(isOver)) {
        size_t answered = driver.answered.size();
        ASSERT_LT(answered, 400u);
        // Stops after each answered prompt. The second condition is needed because the lobby can
        // be reached without a further one.
        driver.PlayUntil([&] { return driver.answered.size() > answered || isOver(); }, 240);
        if (seed > 0)
            finger.Fidget(finger.UpTo(3));
        else if (world.RunUntil([&] { return static_cast<bool>(driver.Prompt()); }, 2))
            finger.TryEverything();
    }
    beginner.ExpectNoWarnings();
}

std::string NameOfSeed(const testing::TestParamInfo<PlanAndSeed>& test) {
    return fmt::format("{}_{}", EnumName(std::get<0>(test.param)), std::get<1>(test.param));
}
// Two plans times four default seeds give eight tests.
INSTANTIATE_TEST_SUITE_P(, StrayInputTest,
                         testing::Combine(testing::Values(Accounts::TutorialA, Accounts::TutorialB),
                                          testing::ValuesIn(Seeds("TUTORIAL_SEEDS", {0, 1, 2, 3}))),
                         NameOfSeed);

// ---- interruptions --------------------------------------------------------------------------------------------------

enum class Mishap { Skip, RefusedSkip, Restart, LostConnection };

// Works on any Beginner, including a Newcomer in the lobby. Where the case is a skip, the driver
// may answer further prompts until one comes up under the tutorial lock.
void Interrupt(Beginner& beginner, Mishap mishap) {
    auto& [world, player, driver, isEager] = beginner;
    switch (mishap) {
        case Mishap::RefusedSkip:
            // The handler stays in place for the rest of the test, so a repeated skip would be
            // refused as well.
            world.OnServer([](GameServer& server) {
                server.On<Role_SkipTutorial>(
                    [](Player&, const Role_SkipTutorial&) { Demand(false, EErrorCode::TABLE_DATA_NOT_EXISTS); });
            });
            [[fallthrough]];
        case Mishap::Skip:
            driver.PlayUntil([&] { return TutorialController::IsTutorialLock() && driver.Prompt(); });
            return driver.Skip();
        case Mishap::Restart: return player.Restart();
        case Mishap::LostConnection:
            player.SetFault({.cut = true});
            // The outage lasts for 45, and the cleared fault afterwards lets the client recover by
            // itself.
            world.Run(45);
            player.SetFault({});
    }
}

struct Interruption {
    Accounts plan;
    Mishap mishap;
    size_t prompt;  // The number of prompts that are answered first.
};

// Runs while the tests are being registered, so the draw has to be the same in each process: a
// test that is listed in one run can be started by name in another. The fixed seed ensures this.
std::vector<Interruption> Interruptions() {
    constexpr std::pair<Accounts, size_t> Plans[] = {{Accounts::TutorialA, 50}, {Accounts::TutorialB, 50}};
    std::vector<Interruption> all;
    Random random;
    random.Seed(7);
    for (auto [plan, prompts] : Plans) {
        for (Mishap mishap : {Mishap::Skip, Mishap::Restart, Mishap::LostConnection}) {
            auto chosen = static_cast<size_t>(random.Below(prompts));
            // The chosen prompt is drawn even if the variable is set, and is then one of the 50
            // that are added anyway.
            for (size_t prompt = 0; prompt < prompts; ++prompt)
                if (prompt == chosen || std::getenv("TUTORIAL_ALL")) all.push_back({plan, mishap, prompt});
        }
        all.push_back({plan, Mishap::RefusedSkip, 1});
    }
    return all;
}

class InterruptedTutorialTest : public testing::TestWithParam<Interruption> {};

TEST_P(InterruptedTutorialTest, EndsInTheLobby) {
    auto [plan, mishap, prompt] = GetParam();
    Beginner beginner(plan);
    auto isThere = [&] { return beginner.driver.answered.size() >= prompt && beginner.driver.Prompt(); };
    beginner.driver.PlayUntil([&] { return isThere() || Beginner::IsPastTheBattles(); }, 1500);
    // Tells a finished playthrough from a prompt that was reached. Interrupting in the lobby would
    // test something else.
    if (beginner.player.Do(Beginner::IsPastTheBattles)) GTEST_SKIP() << "there were fewer prompts";
    Interrupt(beginner, mishap);
    beginner.PlayToTheLobby();
    // After a refused skip the record isn't compared, just the usable lobby. Otherwise the last
    // tutorial of the plan's battles stands for the rest.
    if (mishap != Mishap::RefusedSkip)
        beginner.ExpectRecordedOnce({plan == Accounts::TutorialA ? TutorialStep_1 : TutorialStep_5_2});
    if (mishap == Mishap::Skip) beginner.ExpectNoWarnings();
    beginner.ExpectUsableLobby();
    // A skip also completes the lobby lessons, so a tab that their layout hides has to be shown at
    // once.
    if (mishap == Mishap::Skip)
        EXPECT_TRUE(beginner.player.Do([] { return Lobby::TabMenu()->IsTabShown(MainTabIndex::Unit); }));
}

std::string NameOfCase(const testing::TestParamInfo<Interruption>& test) {
    return fmt::format("{}_{}_{}", EnumName(test.param.plan), EnumName(test.param.mishap), test.param.prompt);
}
INSTANTIATE_TEST_SUITE_P(, InterruptedTutorialTest, testing::ValuesIn(Interruptions()), NameOfCase);

constexpr Vec2 SkipSpot{-4.5f, 6};  // In the upper half, where no prompt points.

class SkipGestureTest : public testing::TestWithParam<Accounts> {};
INSTANTIATE_TEST_SUITE_P(, SkipGestureTest, testing::Values(Accounts::TutorialA, Accounts::TutorialB),
                         [](const auto& test) { return std::string(EnumName(test.param)); });

// Looks for the button before each tap, so it fails if the button comes early; after the twelfth
// tap it has to be there.
TEST_P(SkipGestureTest, TakesTwelveTapsWhileTheHandAsksForAMerge) {
    Beginner beginner(GetParam());
    auto& [world, player, driver, isEager] = beginner;
    beginner.BePassive();
    driver.PlayUntil([&] { return driver.Prompt().kind == TutorialPrompt::Kind::TapAt; });
    for (int tap = 1; tap <= 12; ++tap) {
        EXPECT_FALSE(player.Sees("skipButton")) << tap;
        player.TapAt(SkipSpot);
    }
    EXPECT_TRUE(player.Sees("skipButton"));
    // Waits until the player has been free and is locked again. A button brought up in one locked
    // stretch must not still be there in the next.
    driver.PlayUntil(IsFree);
    driver.PlayUntil(TutorialController::IsTutorialLock);
    EXPECT_FALSE(player.Sees("skipButton"));
}

TEST_P(SkipGestureTest, IsNotMadeByTappingTextsAway) {
    Beginner beginner(GetParam());
    auto& [world, player, driver, isEager] = beginner;
    // Under the lock the finger adds five taps each time it is free, fewer than the twelve of the
    // gesture. Otherwise it plays on as usual, so the battle goes forward.
    driver.whileFree = [&] {
        if (!player.Do(TutorialController::IsTutorialLock)) return beginner.PlayFreely();
        for (int tap = 0; tap < 5; ++tap) player.TapAt(SkipSpot);
    };
    auto isReading = [&] { return driver.Prompt().kind == TutorialPrompt::Kind::Bubble; };
    // Goes through each text up to the lobby. The taps that finish one text must not be added to
    // those of the next, or the skip button would come up on a player who just reads fast.
    while (!player.Do([] { return OutGameClient::IsLoggedIn() && Beginner::IsPastTheBattles(); })) {
        driver.PlayUntil([&] { return isReading() || Beginner::IsPastTheBattles(); }, 1500);
        while (isReading()) player.TapAt(SkipSpot);
        ASSERT_FALSE(player.Sees("skipButton")) << "after " << driver.answered.size() << " prompts";
    }
}

TEST(TutorialSkipTest, ShowsThatItWaitsForTheServer) {
    Beginner beginner(Accounts::TutorialA);
    auto& [world, player, driver, isEager] = beginner;
    // The delay is set once the skip is possible, so it slows the skip's requests and not the
    // start.
    driver.PlayUntil([&] { return TutorialController::IsTutorialLock() && driver.Prompt(); });
    player.SetFault({.delay = RealSeconds(1.5)});
    driver.Skip();
    player.WaitFor("BlockerView/spinner", 2);
    player.WaitUntilGone("BlockerView/spinner");
    // Checked right after the spinner has gone: if a second request followed, the blocker would
    // have to stay up through both.
    EXPECT_FALSE(player.Do(Blocker::IsShow)) << "the shade flickers between two requests";
    player.WaitFor("GameResultPopup");
}

TEST(TutorialEndTest, PlanBShowsThatItWaitsForTheServer) {
    Beginner beginner(Accounts::TutorialB);
    auto& [world, player, driver, isEager] = beginner;
    beginner.BePassive();
    player.WaitForBattle();
    auto setDiskFull = [&](bool isFull) {  // The server answers only what it has saved.
        // A full disk holds the server's answer back without breaking the connection, so the
        // client waits and doesn't reconnect.
        world.OnServer([=](GameServer&) { Service<Faults>().diskIsFull = isFull; });
    };
    setDiskFull(true);
    // The battle is played to its end with nothing saved. The spinner has to show by then, and the
    // result has to wait until the disk has room again.
    driver.PlayUntil([&] { return player.Sees("BlockerView/spinner"); });
    EXPECT_FALSE(player.Sees("GameResultPopup"));
    setDiskFull(false);
    player.WaitFor("GameResultPopup");
}

TEST(TutorialSkipTest, PlanBStillPresentsTheFirstMythOnce) {
    Beginner beginner(Accounts::TutorialB);
    auto& [world, player, driver, isEager] = beginner;
    driver.PlayUntil([&] { return TutorialController::IsTutorialLock() && driver.Prompt(); });
    driver.Skip();
    // Leaving the result leads to the lobby, where the myth unit is presented as it is after a
    // full playthrough.
    player.Tap("GameResultPopup/continueButton");
    player.WaitFor("GiveMythicalUnitPopup");
    auto shown = player.Do([] { return Service<DataHelper>().TutorialRewards; });
    EXPECT_EQ(std::ranges::count(shown, FirstMythReward.ItemId, &FixedReward::ItemId), 1);
    player.TakeRewards();
}

// The connection is cut while the intro is loading, so the lobby comes up before the client knows
// whether a tutorial is due.
TEST(TutorialStartTest, ShowsThatItWaitsForTheServer) {
    TestWorld world(Accounts::TutorialA);
    TestPlayer player(world, {.waitsForLobby = false});
    player.WaitFor("LoadingPageIntro");
    player.SetFault({.cut = true});
    player.WaitFor("LobbyPage");
    player.WaitFor("WaitNetworkPopup", 2);
    // Looks once per step, 30 times, so a popup that disappears for a while in between fails the
    // test too.
    for (int second = 0; second < 30; ++second) {
        world.Run(1);
        ASSERT_TRUE(player.Sees("WaitNetworkPopup")) << second;
    }
    player.SetFault({});
    player.WaitForBattle();
}

TEST(TutorialStartTest, GateOpensOverTheFirstBattle) {
    TestWorld world(Accounts::TutorialA);
    TestPlayer player(world, {.waitsForLobby = false});
    // Catches the moment when the game page already exists and the fade has begun. Shortly after
    // it the curtain still has to be up, with the battle already behind it.
    player.WaitUntil([] { return GamePage::Current() && Loading::IsFading(); });
    world.Run(0.3);
    EXPECT_TRUE(player.Do(Loading::IsCurtainShow));
    player.WaitForBattle();
    player.WaitUntilGone("LoadingPageIntro", 1);
}

TEST(TutorialStartTest, ShowsThatTheFirstBattleWaitsForTheServer) {
    TestWorld world(Accounts::TutorialA);
    TestPlayer player(world, {.waitsForLobby = false});
    // The delay begins with the client session, so it slows the start of the battle and not the
    // login. The blocker has to be gone once the game page is there.
    player.WaitUntil(ClientSession::IsInitialized);
    player.SetFault({.delay = RealSeconds(3)});
    player.WaitFor("BlockerView/spinner", 2);
    player.WaitFor("GamePage");
    EXPECT_FALSE(player.Sees("BlockerView"));
}

// Before the server's answer, the battle button would start an ordinary battle.
TEST(TutorialStartTest, ComesBeforeTheBattleOfAnImpatientPlayer) {
    // With 0 the fault changes to a slow connection as soon as the lobby is there; with 3 the
    // lobby is offline for a while first.
    for (double offline : {0, 3}) {
        Beginner beginner(Accounts::TutorialA);
        auto& [world, player, driver, isEager] = beginner;
        player.WaitFor("LoadingPageIntro");
        player.SetFault({.cut = true});
        player.WaitFor("LobbyPage");
        world.Run(offline);
        player.SetFault({.delay = RealSeconds(1)});
        // Presses the battle button whenever it is offered. The run ends once it is no longer
        // offered and the game page shows, or at the limit of 60.
        world.RunUntil([&] { return !beginner.TapIfOffered("quickButton") && player.Sees("GamePage"); }, 60);
        player.WaitForBattle();
        EXPECT_TRUE(player.Do(ClientSession::IsTutorial)) << "after " << offline << " seconds without a connection";
    }
}

TEST(TutorialStartTest, WaitsUntilTheLastCompletionIsSaved) {
    Beginner beginner(Accounts::TutorialB);
    auto& [world, player, driver, isEager] = beginner;
    // Ends the battle with its completion unsaved. The wait of 45 is spent offline, and the slow
    // connection afterwards leaves a gap in which the player can press on.
    CompleteOffline(beginner, TutorialStep_5);
    world.Run(45);
    player.SetFault({.delay = RealSeconds(1)});
    player.Tap("GameResultPopup/continueButton");
    player.WaitFor("LobbyPage");
    // At most one of the two taps is made per look: a dialog is closed before the battle button is
    // tried.
    auto tap = [&] { return beginner.CloseDialog() || beginner.TapIfOffered("quickButton"); };
    world.RunUntil([&] { return !tap() && player.Sees("GamePage"); }, 60);
    player.WaitForBattle();
    EXPECT_TRUE(player.Do(ClientSession::IsTutorial));
    // The next tutorial battle has started by now, and the completion before it has to be stored
    // once, neither lost nor repeated.
    beginner.ExpectRecordedOnce({TutorialStep_5});
}

// ---- the lobby ------------------------------------------------------------------------------------------------------

class LobbyTutorialTest : public testing::TestWithParam<Accounts> {};
INSTANTIATE_TEST_SUITE_P(, LobbyTutorialTest, testing::Values(Accounts::TutorialA, Accounts::TutorialB),
                         [](const auto& test) { return std::string(EnumName(test.param)); });

// Plays from a new account to the end of the lobby lessons and compares two copies of the role,
// taken before and after the relic lesson.
TEST_P(LobbyTutorialTest, LeadsFromANewAccountToTheFreeLobby) {
    bool isPlanA = GetParam() == Accounts::TutorialA;
    Newcomer newcomer(GetParam());
    auto& driver = newcomer.driver;
    // The list is tested for emptiness first, since back needs at least one answer. The copy below
    // is taken here so that the later gain of gold can be measured by itself.
    driver.PlayUntil([&] { return !driver.answered.empty() && driver.answered.back().contains("升级啦"); }, 4000);
    GDRole before = newcomer.Stored();
    driver.PlayUntil([&] { return newcomer.player.Sees("RewardResultPopup/300"); }, 400);
    // Unlike HasLearnedAll, without the second battle of a player whose first one brought no myth unit.
    driver.PlayUntil([] { return TutorialRunner::IsCompletedTutorial(TutorialStep_4_1) && IsLobbyIdle(); }, 400);
    newcomer.ExpectFreeLobby();

    GDRole after = newcomer.Stored();
    EXPECT_TRUE(std::ranges::any_of(driver.answered, [](const auto& line) { return line.contains("同样的遗物"); }));
    EXPECT_EQ(after.userInfo.name, "滚滚");
    EXPECT_EQ(after.relics.size(), 1u);
    // Compared as a difference, because the gold from before depends on the plan and its battles.
    EXPECT_EQ(after.GetItemCount(ItemType::Gold), before.GetItemCount(ItemType::Gold) + 300);
    EXPECT_EQ(after.GetUnitLevel(3007), isPlanA ? 2 : 1);
    // Plan A ends with 20 + 20 = 40, plan B with 20 + 50 = 70.
    EXPECT_EQ(after.GetItemCount(ItemType::Diamond), 20 + (isPlanA ? 20 : 50));  // The level's, and the tutorials'.
    newcomer.ExpectRecordedOnce({TutorialStep_4, TutorialStep_4_1});
    if (isPlanA) newcomer.ExpectRecordedOnce({TutorialStep_2, TutorialStep_2_1, TutorialStep_2_2});
    newcomer.ExpectNoWarnings();
}

TEST(LobbyTutorialEdgeTest, ADataRefreshKeepsTheScriptsLayout) {
    Newcomer newcomer(Accounts::TutorialA);
    newcomer.SkipTheFirstBattle();
    newcomer.driver.PlayUntil([&] { return static_cast<bool>(newcomer.driver.Prompt()); });
    // Refreshes the lobby in the middle of a script. The Unit tab is one that the script hides, so
    // it would reappear if the refresh put the normal layout back.
    newcomer.player.Do(Lobby::Refresh);
    EXPECT_FALSE(newcomer.player.Do([] { return Lobby::TabMenu()->IsTabShown(MainTabIndex::Unit); }));
}

TEST(LobbyTutorialEdgeTest, ASavedCompletionKeepsTheScriptsLayout) {
    Newcomer newcomer(Accounts::TutorialA);
    newcomer.SkipTheFirstBattle();
    bool isShopOffered = false;
    // The condition is evaluated again and again while the lessons run, so it also notices a shop
    // tab that shows up just briefly. It stops at the first sighting or when the lesson is
    // completed.
    newcomer.driver.PlayUntil([&] {
        isShopOffered = Lobby::TabMenu() && Lobby::TabMenu()->IsTabShown(MainTabIndex::Shop);
        return isShopOffered || TutorialRunner::IsCompletedTutorial(TutorialStep_2_2);
    });
    EXPECT_FALSE(isShopOffered);
}

TEST(LobbyTutorialEdgeTest, StopsOutOfReachAreNotTaught) {
    Newcomer newcomer(Accounts::TutorialA);
    // With 0 the player has reached nothing that these lessons point at. They still have to count
    // as completed, without a single prompt.
    newcomer.SkipTheFirstBattle(0);
    newcomer.driver.PlayUntil([] { return TutorialRunner::IsCompletedTutorial(TutorialStep_2_2); });
    EXPECT_EQ(newcomer.driver.answered, std::vector<std::string>{});
    newcomer.ExpectFreeLobby();
}

// One case of a lesson whose request the server turns down. The function pointer holds an instance
// of Refuse for one command.
struct RefusedRequest {
    std::string name;
    void (*refuse)(GameServer&);
    std::string_view asked;  // The prompt whose request is refused.
    // The tutorials that the server has stored after the refusal, in order. The refused one is
    // missing, so it can start again.
    std::vector<ETutorial> stillStored;
};
template <class Command>
void Refuse(GameServer& server) {
    // The return type has to be spelled out: the body just throws, so it would be deduced as void
    // and not as the command's reply.
    server.On<Command>([](Player&, const Command&) ->
                       typename Command::Reply { throw Refusal(EErrorCode::TABLE_DATA_NOT_EXISTS); });
}
// Claim and Completion are refused at the same prompt and leave the same list, because either one
// failing must keep the lesson from being recorded. The later rows include the lessons completed
// on the way there.
const RefusedRequest RefusedRequests[] = {
    {"Claim", Refuse<WavePass_RoadReward>, "rewardButton", {TutorialStep_1}},
    {"Completion", Refuse<Role_CompleteTutorial>, "rewardButton", {TutorialStep_1}},
    {"Upgrade", Refuse<Unit_Upgrade>, "CloseButtonRoot", {TutorialStep_1, TutorialStep_2, TutorialStep_2_1}},
    {"Purchase",
     Refuse<Shop_BuyProduct>,
     "keyButton",
     {TutorialStep_1, TutorialStep_2, TutorialStep_2_1, TutorialStep_2_2, TutorialStep_4}},
};

class RefusedLobbyTutorialTest : public testing::TestWithParam<RefusedRequest> {};
INSTANTIATE_TEST_SUITE_P(, RefusedLobbyTutorialTest, testing::ValuesIn(RefusedRequests),
                         [](const auto& test) { return test.param.name; });

TEST_P(RefusedLobbyTutorialTest, FreesTheLobbyAndLeavesTheTutorialDue) {
    Newcomer newcomer(Accounts::TutorialA);
    newcomer.SkipTheFirstBattle();
    // The handler is replaced after the first battle has been skipped, so that part still works
    // normally.
    newcomer.world.OnServer(GetParam().refuse);
    auto& answered = newcomer.driver.answered;
    newcomer.driver.PlayUntil(
        [&] { return !answered.empty() && answered.back().contains(GetParam().asked) && IsLobbyIdle(); });
    EXPECT_EQ(newcomer.Stored().tutorialList, GetParam().stillStored);
    newcomer.ExpectFreeLobby();
}

TEST(LobbyTutorialEdgeTest, TheRelicTutorialWaitsBehindPlayAgain) {
    Newcomer newcomer(Accounts::TutorialA);
    newcomer.SkipTheFirstBattle(0);
    newcomer.driver.PlayUntil([&] { return newcomer.player.Sees("GameResultPopup"); });
    // Asking for another battle leaves the result open beneath the matching popup. For the run of
    // 8 the relic lesson must not start there, since it would lie over the popup that is closed
    // next.
    newcomer.player.Tap("GameResultPopup/againButton");
    newcomer.player.WaitFor("MatchingPopup");
    newcomer.world.Run(8);
    newcomer.player.Tap("MatchingPopup/close");
    newcomer.player.Tap("GameResultPopup/closeButton");
    newcomer.driver.PlayUntil(HasLearnedAll, 400);
    EXPECT_EQ(newcomer.Stored().relics.size(), 1u);
    newcomer.ExpectFreeLobby();
}

TEST(LobbyTutorialEdgeTest, ShowsThatItWaitsForTheServer) {
    Newcomer newcomer(Accounts::TutorialA);
    // The binding names the fields of the base class, so the Newcomer is viewed as a Beginner
    // first.
    auto& [world, player, driver, isEager] = static_cast<Beginner&>(newcomer);
    newcomer.SkipTheFirstBattle();
    auto setDiskFull = [&](bool isFull) {  // The server answers only what it has saved.
        world.OnServer([=](GameServer&) { Service<Faults>().diskIsFull = isFull; });
    };
    for (std::string_view asked : {"rewardButton", "upgradeButton", "升级啦"}) {
        driver.PlayUntil([&] {
            TutorialPrompt prompt = driver.Prompt();
            // The first two entries are found by the path of the button, the third by the prompt's
            // text. A prompt without a button is handled by the null check.
            return prompt.text.contains(asked) || (prompt.button && PathOf(*prompt.button).contains(asked));
        });
        // Each round fills the disk just before the prompt is answered and frees it once the
        // spinner shows, so three different requests are tested one by one.
        setDiskFull(true);
        driver.PlayUntil([&] { return player.Sees("BlockerView/spinner"); }, 10);
        setDiskFull(false);
    }
}

TEST(LobbyTutorialEdgeTest, ASlowSaveDoesNotDimTheRewards) {
    Newcomer newcomer(Accounts::TutorialA);
    auto& player = newcomer.player;
    newcomer.SkipTheFirstBattle();
    player.SetFault({.delay = RealSeconds(0.5)});
    for (const char* reveal : {"RewardResultPopup", "RelicOpenPopup"}) {
        newcomer.driver.PlayUntil([&] { return player.Sees(reveal); });
        // The save runs on behind the reveal for about 0.5. During the next 2 no spinner may come
        // up, as it would darken what the player has just got.
        EXPECT_FALSE(newcomer.world.RunUntil([&] { return player.Sees("BlockerView/spinner"); }, 2)) << reveal;
    }
}

// Splits the 28 prompts in two halves of 14 and takes the same place in both: if 5 is drawn,
// prompts 5 and 19 are interrupted. That gives six cases, or 3 * 28 = 84 with TUTORIAL_ALL.
std::vector<Interruption> LobbyInterruptions() {
    constexpr size_t Prompts = 28;
    std::vector<Interruption> all;
    Random random;
    random.Seed(7);
    for (Mishap mishap : {Mishap::Skip, Mishap::Restart, Mishap::LostConnection}) {
        auto chosen = static_cast<size_t>(random.Below(Prompts / 2));  // And its counterpart in the second half.
        for (size_t prompt = 0; prompt < Prompts; ++prompt) {
            if (prompt % (Prompts / 2) == chosen || std::getenv("TUTORIAL_ALL"))
                all.push_back({Accounts::TutorialA, mishap, prompt});
        }
    }
    return all;
}

class InterruptedLobbyTutorialTest : public testing::TestWithParam<Interruption> {};
INSTANTIATE_TEST_SUITE_P(, InterruptedLobbyTutorialTest, testing::ValuesIn(LobbyInterruptions()), NameOfCase);

// Whatever happens at the prompt, the lessons have to end with each one recorded once and the
// lobby free.
TEST_P(InterruptedLobbyTutorialTest, EndsInTheFreeLobby) {
    auto [plan, mishap, prompt] = GetParam();
    Newcomer newcomer(plan);
    newcomer.SkipTheFirstBattle();
    newcomer.driver.PlayUntil([&] { return newcomer.driver.answered.size() >= prompt && newcomer.driver.Prompt(); });
    Interrupt(newcomer, mishap);
    newcomer.driver.PlayUntil(HasLearnedAll, 400);
    newcomer.ExpectFreeLobby();
    newcomer.ExpectRecordedOnce({TutorialStep_2, TutorialStep_2_1, TutorialStep_2_2, TutorialStep_4, TutorialStep_4_1});
    // After a skip the rewards of played lessons aren't compared, but the log has to be clean. In
    // the other cases the lessons are resumed, so diamonds and relic must have been given exactly
    // once.
    if (mishap == Mishap::Skip) return newcomer.ExpectNoWarnings();
    EXPECT_EQ(newcomer.Stored().GetItemCount(ItemType::Diamond), 40);
    EXPECT_EQ(newcomer.Stored().relics.size(), 1u);
}

// The connection is slow, and at every prompt something intrudes: double taps, the back key, redraws, a new day,
// popups.
TEST(LobbyTutorialEdgeTest, IntrusionsDontDisturbTheLesson) {
    Newcomer newcomer(Accounts::TutorialA);
    auto& [world, player, driver, isEager] = static_cast<Beginner&>(newcomer);
    // Six intrusions, used in turn. The list refers to the locals above it, so it can't be used
    // after the test has ended.
    const std::vector<std::function<void()>> intrusions{
        [&] {
            // The position is copied first: the first tap may change the prompt, and the second is
            // meant for the same spot.
            Vec2 at = driver.Prompt().at;
            player.TapAt(at), player.TapAt(at);
        },
        [&] { player.Back(); },
        [&] { player.Do([] { EventManager::emit(GlobalSignal::Event_NetReconnectOk); }); },
        [&] { world.MoveClock(TimeSpan::Days(1)); },
        [&] { player.Do([] { RewardController::ShowRewardSingle({{ItemType::Gold, 0, 5}}).Detach(); }); },
        [&] {
            player.Do([] {
                auto levelUp = [] { return Open(LevelUpParam{.Level = 2}); };
                // Goes through the lobby's own queue, so this popup competes with the lesson as a
                // real one does, whereas the reward above is opened directly.
                LobbyPopupScheduler::Instance().AddQueue(levelUp, PopupPriority::Reward, true);
            });
        },
    };
    newcomer.SkipTheFirstBattle();
    player.SetFault({.delay = RealMs(400)});
    size_t count = 0;
    // The number of the last prompt is remembered so that each prompt is disturbed once, however
    // long it stays. The loop asks for the login first, as nothing has been learned before it.
    for (int last = 0; !player.Do([] { return OutGameClient::IsLoggedIn() && HasLearnedAll(); });) {
        driver.PlayUntil([&] { return HasLearnedAll() || (driver.Prompt() && driver.Prompt().number != last); }, 400);
        last = driver.Prompt().number;
        // The count grows with each intrusion and wraps around after six, so neighbouring prompts
        // meet different ones. After the last lesson there is no prompt, and nothing is done.
        if (driver.Prompt()) intrusions[count++ % intrusions.size()]();
    }
    newcomer.ExpectFreeLobby();
    newcomer.ExpectRecordedOnce({TutorialStep_2, TutorialStep_2_1, TutorialStep_2_2, TutorialStep_4, TutorialStep_4_1});
    // Gold isn't compared, as one intrusion shows a gold reward. Diamonds and the unit's level
    // would reveal a reward or an upgrade that a double tap had caused twice.
    EXPECT_EQ(newcomer.Stored().GetItemCount(ItemType::Diamond), 40);
    EXPECT_EQ(newcomer.Stored().GetUnitLevel(3007), 2);
    EXPECT_TRUE(std::ranges::any_of(driver.answered, [](const auto& line) { return line.contains("变强了"); }));
    newcomer.ExpectNoWarnings();
}

// ---- scripts without a row ------------------------------------------------------------------------------------------

void StartSpare(TestPlayer& player, SpareTutorial script, ETutorial row) {
    player.Do([=] { TutorialRunner::StartTutorial(*Table::Tutorial::Get(row), MakeSpareTutorial(script)).Detach(); });
}

TEST(SpareTutorialTest, LobbyScriptsArePlayedThrough) {
    TestWorld world;
    TestPlayer player(world);
    TutorialDriver driver(world, player);
    // These scripts leave some buttons to the player. One target is tapped per call, because the
    // tap can change the screen and make the rest of the list outdated.
    driver.whileFree = [&] {
        for (const std::string& target : player.Tappable()) {
            if (target.contains("freeButton") || target.contains("touchScreen") || target.ends_with("Btn"))
                return player.Tap(target);
        }
    };
    auto play = [&](SpareTutorial script) {
        StartSpare(player, script, TutorialStep_4_1);
        driver.PlayUntil([] { return !TutorialRunner::IsRunningTutorial(); }, 300);
    };
    // Sums the levels of the units that can be owned, so the test needn't know which unit the
    // script upgrades.
    auto levels = [&] {
        int sum = 0;
        for (const auto* unit : player.Do([] { return Table::PlayerUnit::GetOwnable(); }))
            sum += player.Role().GetUnitLevel(unit->Id);
        return sum;
    };
    player.SetItemCount(ItemType::Gold, 1'000'000);
    // Without scrolls the recruiting script has nothing to teach. Like the empty one, it has to
    // end without asking for an answer.
    player.SetItemCount(ItemType::Scroll, 0);
    play(SpareTutorial::Empty);
    play(SpareTutorial::Recruit);
    EXPECT_TRUE(driver.answered.empty());

    // With scrolls the same script runs in full, and having fewer of them afterwards proves that a
    // real recruitment was made.
    player.SetItemCount(ItemType::Scroll, 100);
    play(SpareTutorial::Recruit);
    EXPECT_LT(player.Role().GetItemCount(ItemType::Scroll), 100);
    EXPECT_TRUE(world.RunUntil([&] { return player.Do(IsLobbyIdle); }, 1));

    play(SpareTutorial::Quests);
    // The quest script leaves the pass button hidden and the next one brings it into view, so
    // their order matters here.
    EXPECT_FALSE(player.Sees("passButton"));
    play(SpareTutorial::WavePass);
    EXPECT_TRUE(player.Sees("passButton"));

    int before = levels();
    play(SpareTutorial::UnitUpgrade);
    // Exactly one level more: the upgrade has reached the role, and just once.
    EXPECT_EQ(levels(), before + 1);
    EXPECT_FALSE(world.Warnings().contains("教程")) << world.Warnings();
}

TEST(SpareTutorialTest, BattleScriptsTakeOverATutorialBattle) {
    Beginner beginner(Accounts::TutorialA);
    auto& [world, player, driver, isEager] = beginner;
    // The battle's own script is already waiting at its first prompt, so the spare ones have to
    // take over from a running tutorial.
    driver.PlayUntil([&] { return static_cast<bool>(driver.Prompt()); });
    StartSpare(player, SpareTutorial::ForcedRolls, TutorialStep_1);
    EXPECT_TRUE(player.Sees("gamblingButton"));

    // Lets the waves run again, as the script that was replaced may have left them paused.
    player.Do([] { WaveController::Instance()->IsPauseWave = false; });
    player.Do([] { UnitSpawnHelper::SpawnPlayer(*PlayerContainer::LocalPlayer(), 3006).Detach(); });
    StartSpare(player, SpareTutorial::EffectTest, TutorialStep_1);
    EXPECT_FALSE(player.Sees("gamblingButton"));
    // From here on the player also merges and summons unasked, which keeps the battle going until
    // the script ends.
    isEager = true;
    driver.PlayUntil([] { return !TutorialRunner::IsRunningTutorial(); });
    EXPECT_EQ(player.Do([] { return PlayerContainer::LocalPlayer()->GetPlayerUnits(5002).size(); }), 1u);
    // The braces turn the wave into a plain int inside Do, so that a value and not a part of the
    // controller is handed out.
    EXPECT_EQ(player.Do([] { return int{WaveController::Instance()->Wave}; }), 20);
    beginner.ExpectNoWarnings();
}

}  // namespace
