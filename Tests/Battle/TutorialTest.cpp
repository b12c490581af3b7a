// The battle behaviour that tutorial scripts rely on.
#include <gtest/gtest.h>

#include "Battle/Field/Board.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/WaveController.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Match.h"
#include "ScreenLog.h"

namespace {

// Modes other than TutorialA get a second participant while maxPlayers stays 1. The plan keeps
// only a pointer to screens, so a log passed here must outlive the match, which is why the test
// that uses one declares it first.
match::Plan TutorialPlan(int gameMode, BattleScreens* screens = nullptr) {
    match::Plan plan{.config = {.gameMode = gameMode, .waveGroup = 1, .maxPlayers = 1}, .screens = screens};
    if (gameMode != TutorialA) plan.players.push_back(match::Participant("2", 1, true));
    return plan;
}

// Called once the match exists and before its first monster appears, so that monster already gets
// the unit id and the halved health. Each hook returns a different id, so a unit on the board
// tells which hook supplied it.
void DictateOutcomes() {
    auto& tutorial = TutorialController::Instance();
    tutorial.OnTutorialSpawn = [] { return Table::PlayerUnit::Get(1003); };
    tutorial.OnTutorialUpgradeSpawn = [](EUnitGradeType) { return Table::PlayerUnit::Get(4003); };
    tutorial.OnTutorialGamblingSpawn = [](EUnitGradeType) { return std::pair(Table::PlayerUnit::Get(5004), true); };
    tutorial.TutorialUnitId = 1012;
    tutorial.TutorialLevel = 1000;
    tutorial.TutorialWeak = 0.5f;
}

TEST(Tutorial, BeginsWithItsBattle) {
    match::Client client(TutorialPlan(TutorialA));
    int begun = 0;
    // The hook is in place before Begin, so a start during Begin is counted too.
    client.Do([&] { TutorialController::Instance().TryStartTutorial = [&] { ++begun; }; });
    client.Begin();
    // The extra frames give a repeated start the chance to raise the count to 2.
    for (int frame = 0; frame < 30; ++frame) client.Step();
    EXPECT_EQ(begun, 1);
}

TEST(Tutorial, OverridesRollsWhileTheMatchIsPaused) {
    Match match(TutorialPlan(TutorialA));
    InGameController& game = Match::Controller();
    NetPlayer& player = match.Player();
    DictateOutcomes();
    match.RunUntil([&] { return match.Monsters() == 1; });
    const Monster& monster = *Controllers::GetOrNew<MonsterContainer>().AllMonster()[0];
    EXPECT_EQ(monster.UnitId, 1012);
    // The factor is 255 although TutorialLevel is 1000, and TutorialWeak then halves the product.
    // A PlusHp of 10 gives 2550 / 2 = 1275.
    EXPECT_EQ(monster.MaxHp, 255 * monster.TableData().PlusHp / 2);

    game.Runner().Pause(true);
    // Read after pausing, so the comparison at the end shows that twenty more frames did not
    // advance it.
    int tick = game.Runner().Tick();
    for (int i = 0; i < 3; ++i) game.SpawnPlayerUnit();
    EXPECT_EQ(player.UnitIds(), (std::vector{1003, 1003, 1003}));
    // The upgrade turns the three 1003 units into one 4003, and the gambling spawn then adds the
    // 5004.
    BoardController::Instance()->OnUpgrade(*player.Units()[0]->GetBoardCell());
    game.GamblingSpawn(EUnitGradeType::Rare);
    EXPECT_EQ(player.UnitIds(), (std::vector{4003, 5004}));
    BoardController::MoveAndSwap(*player.Units()[0]->GetBoardCell(), *player.Board()->GetBoardCell(17));
    match.Run(20);
    // The move was accepted during the pause but cannot complete, because the tick stands still.
    EXPECT_TRUE(player.Units()[0]->IsMoving());
    EXPECT_TRUE(ClientSession::IsRunning());
    // Pausing stops the ticks and leaves the loop's speed at 1.5.
    EXPECT_EQ(std::pair(game.Runner().Tick(), match.loop.TimeScale()), std::pair(tick, 1.5));
}

TEST(Tutorial, OverridesNothingInOtherBattles) {
    Match match;
    DictateOutcomes();
    match.RunUntil([&] { return match.Monsters() == 1; });
    const Monster& monster = *Controllers::GetOrNew<MonsterContainer>().AllMonster()[0];
    // The level comes from the current wave's row instead of the dictated 1000, and nothing is
    // halved.
    EXPECT_EQ(monster.MaxHp,
              Table::Monster::Get(1001)->PlusHp * static_cast<int>(WaveController::Instance()->TableData().Level));
    Match::Controller().GamblingSpawn(EUnitGradeType::Rare);
    // The gambling hook returns 5004 for every grade, so a single such unit would mean it had been
    // consulted.
    EXPECT_EQ(match.Player().GetCount(5004), 0);
}

TEST(Tutorial, CannotBeLostAndIsEndedByItsScript) {
    ScreenLog screens;
    Match match(TutorialPlan(TutorialA, &screens));
    match.Run(400);
    // The battle goes on with more monsters alive than DeadCount.
    EXPECT_GT(match.Monsters(), Match::Controller().DeadCount());
    EXPECT_EQ(match.Wave(), 10) << "its boss still lives";
    // Detached because the test does not wait for the preparation to end before it forces the
    // finish.
    Match::Controller().GameFinishPrepare().Detach();
    Match::Controller().GameFinish({.IsForce = true});
    match.Run(5);
    EXPECT_EQ(match.Monsters(), 0);
    EXPECT_TRUE(match.results.empty()) << "it was skipped";
    EXPECT_FALSE(screens.Contains("result"));
}

TEST(Tutorial, HasItsOwnWavesAndAWaitingPartner) {
    Match match(TutorialPlan(TutorialB1));
    NetPlayer &player = match.Player(), &mate = *PlayerContainer::OtherPlayer();
    // The plan asks for wave group 1, so the 3 comes from the game mode.
    EXPECT_EQ(WaveController::Instance()->CusGetWaveGroup(), 3);
    EXPECT_EQ(player.GetMythicalUnitIds(), std::vector{5004});
    EXPECT_GT(player.GetUnitLevel(4003), mate.GetUnitLevel(4003));

    match.Run(70);
    EXPECT_EQ(mate.SpawnCount, 0);
    EXPECT_EQ(std::pair(match.Wave(), WaveController::Instance()->IsStarted.Get()), std::pair(2, true))
        << "it is endless";
    EXPECT_EQ(match.Monsters(), 30);
    // The partner has spawned nothing until this flag is set, and must then do so before RunUntil
    // reaches its limit of 60.
    TutorialController::Instance().tutorialBStart = true;
    EXPECT_TRUE(match.RunUntil([&] { return mate.SpawnCount > 0; }, 60));
    EXPECT_EQ(match.errors, std::vector<std::string>());
}

}  // namespace
