/*
 * Plays short matches and checks the rules of a battle: the computer player's decisions, relics
 * and statistics, missions, rewards and the hunt. A test builds a Match or a two-client CoOp, sets
 * coins, units or the wave directly, and mostly lets time pass with Run or RunUntil before it
 * compares. In co-op tests, code that needs a controller runs inside a client's Do, because
 * Instance() then reaches that client's own copy. A Run between such calls carries the changes to
 * the other peer.
 */
#include <gtest/gtest.h>

#include "Battle/Field/Board.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/Ledger.h"
#include "Battle/Rules/Missions.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Rules/Rewards.h"
#include "Battle/Rules/StaticsController.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Rules/WaveRewardController.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Data/Well512.h"
#include "Engine/Random.h"
#include "OutGame/OutGameClient.h"
#include "Outage.h"
#include "ScreenLog.h"

namespace {

const std::vector<std::string> None;

// ---- the computer player --------------------------------------------------------------------------------------------

match::Plan WithComputer(int waveGroup = 1) {
    return {.config = {.gameMode = PracticeMode, .waveGroup = waveGroup, .maxPlayers = 1},
            .players = {match::Participant("1"), match::Participant("2", 1, true)}};
}

NetPlayer& PracticedComputer() {  // It doesn't demonstrate a myth unit, as it does for a new player.
    OutGameClient::Instance().root->role.totalGameCount = 1;
    NetPlayer& mate = *PlayerContainer::OtherPlayer();
    mate.SetAIPlayer(true);
    return mate;
}

TEST(Computer, PlaysItsOwnSeatAndPaysForIt) {
    Match match(WithComputer());
    // A fixed seed gives the same draws in each run, so the thresholds below don't depend on luck.
    Service<Random>().Seed(1);
    NetPlayer& mate = PracticedComputer();
    match.Run(90);
    EXPECT_GT(mate.SpawnCount, 5);
    EXPECT_GT(mate.TotalKill, 0);
    EXPECT_GE(mate.Point, 0);
    // Earned minus spent must equal the balance, so coins can't come or go without being booked.
    EXPECT_EQ(mate.TotalPoint - mate.ConsumePoint, mate.Point);
    // Neither number goes below 0, so a sum of 0 means that the human's seat has no unit and made
    // no summon.
    EXPECT_EQ(match.Player().GetCount() + match.Player().SpawnCount, 0);
    EXPECT_EQ(match.errors, None);
}

TEST(Computer, DemonstratesAMythUnitToANewPlayer) {
    Match match(WithComputer());
    NetPlayer& mate = *PlayerContainer::OtherPlayer();
    mate.AddPoint(2000);
    EXPECT_TRUE(match.RunUntil([&] { return mate.SpawnCount > 5; }, 120));
    EXPECT_EQ(mate.GetCount(4003), 1);
    EXPECT_TRUE(match.RunUntil([&] { return mate.GetCount(5004) == 1; }, 300));
    // The upper limit shows that the myth unit came within a few summons, not after a long run of
    // lucky draws.
    EXPECT_LE(mate.SpawnCount, 15);
    EXPECT_EQ(match.errors, None);
}

TEST(Computer, SendsHelpersHomeWhenTheyFillTheBoard) {
    Match match(WithComputer());
    NetPlayer& mate = PracticedComputer();
    while (!mate.IsFull()) UnitSpawnHelper::SpawnPlayer(mate, BoardController::Helper).Detach();
    // Units placed with SpawnPlayer don't count in SpawnCount. On a full board the count can only
    // reach 3 if helpers leave to make room.
    EXPECT_TRUE(match.RunUntil([&] { return mate.SpawnCount == 3; }, 120));
}

TEST(Computer, MergesUnitsBehindAFullCellOfLegends) {
    Match match(WithComputer());
    NetPlayer& mate = *PlayerContainer::OtherPlayer();
    // Without coins or waves the computer can't buy a unit, so the number of units can only fall
    // through what it does with those it has.
    mate.Point = 0;
    WaveController::Instance()->IsPauseWave = true;
    for (int id : {4003, 4003, 4003, 1001, 1001, 1001}) UnitSpawnHelper::SpawnPlayer(mate, id).Detach();
    // Six units become four when three 1001 turn into one unit of another kind: 6 - 3 + 1.
    EXPECT_TRUE(match.RunUntil([&] { return mate.GetCount() == 4; }, 120));
    EXPECT_EQ(std::pair(mate.GetCount(4003), mate.GetCount(1001)), std::pair(3, 0));
}

TEST(Computer, SellsOnlyWhenItCanPayForAnotherUnit) {
    Match match(WithComputer());
    NetPlayer& mate = PracticedComputer();
    WaveController::Instance()->IsPauseWave = true;
    while (!mate.IsFull()) UnitSpawnHelper::SpawnPlayer(mate, 4003).Detach();  // Legends can't be merged.
    // Sets both currencies again at each poll, so that income can't add up between steps and the
    // computer keeps deciding on the same balance.
    auto sells = [&](int coins) {
        mate.Point = static_cast<float>(coins);
        mate.SpecialPoint = 0;
        return mate.SellCount > 0;
    };
    EXPECT_FALSE(match.RunUntil([&] { return sells(0); }, 120));
    EXPECT_TRUE(match.RunUntil([&] { return sells(mate.GetSpawnCost()); }, 120));
    // The direct spawns above don't count, so this one is the summon that the sale made room for.
    EXPECT_EQ(mate.SpawnCount, 1);
}

TEST(Computer, CombinesAMythUnitBeforeItSellsAPart) {
    Match match(WithComputer());
    NetPlayer& mate = PracticedComputer();
    WaveController::Instance()->IsPauseWave = true;
    for (int id : {1005, 1005}) UnitSpawnHelper::SpawnPlayer(mate, id).Detach();
    while (!mate.IsFull()) UnitSpawnHelper::SpawnPlayer(mate, 4003).Detach();
    mate.AddPoint(100);
    // Stops at whichever comes first, the myth unit or a sale. The check of SellCount below then
    // tells which it was.
    EXPECT_TRUE(match.RunUntil([&] { return mate.GetCount(5004) + mate.SellCount > 0; }, 120));
    EXPECT_EQ(mate.SellCount, 0);
}

TEST(Computer, KeepsSummoningToTheLastWave) {
    constexpr int LastWave = 80, MostIdleWaves = 4;
    constexpr float Income = 5;  // Per second. Fight() removes monsters without paying for them.
    Match match(WithComputer());
    NetPlayer& mate = PracticedComputer();
    int summons = 0, waveOfLast = 0;
    while (match.Wave() < LastWave) {
        match.Fight();
        mate.AddPoint(Income);
        match.Run(1);
        // The exchange returns the previous count and stores the new one. They differ if the last
        // second brought a summon.
        if (std::exchange(summons, mate.SpawnCount) != mate.SpawnCount) waveOfLast = match.Wave();
        // With the last summon in wave 12, wave 16 still passes and wave 17 fails.
        ASSERT_LE(match.Wave() - waveOfLast, MostIdleWaves) << "since wave " << waveOfLast;
    }
    EXPECT_EQ(match.errors, None);
}

TEST(Computer, HuntsWithItsStrongestUntilABossComes) {
    Match match(WithComputer(2));
    NetPlayer& mate = *PlayerContainer::OtherPlayer();
    mate.Point = 0;
    WaveController::Instance()->IsPauseWave = true;
    for (int id : {1001, 4003, 1002}) UnitSpawnHelper::SpawnPlayer(mate, id).Detach(), match.Run(1);
    OutGameClient::Instance().root->role.totalGameCount = 1;
    // Looks the unit up by its id at each poll, so the test holds no pointer to a unit that may be
    // gone by then.
    auto hunting = [&](int id) {
        return std::ranges::any_of(mate.Units(),
                                   [&](PlayerUnit* unit) { return unit->UnitId == id && unit->IsHunting; });
    };
    EXPECT_TRUE(match.RunUntil([&] { return hunting(4003); }, 500));
    match.Send(1003, 10'000);
    // Whoever went hunting must be back, not just the strongest, hence all three ids.
    EXPECT_TRUE(match.RunUntil([&] { return !hunting(4003) && !hunting(1001) && !hunting(1002); }, 500));
}

TEST(Computer, CallsItsHuntersBackAsSoonAsTheFieldIsCrowded) {
    Match match(WithComputer(2));
    NetPlayer& mate = PracticedComputer();
    mate.Point = 0;
    WaveController::Instance()->IsPauseWave = true;
    UnitSpawnHelper::SpawnPlayer(mate, 4003).Detach();
    match.Run(1);
    const PlayerUnit& unit = *mate.Units().front();
    // The test sends the unit out itself, so it needn't wait for the computer's own decision to
    // hunt.
    mate.Units().front()->MoveHunt(-1, false, false);
    ASSERT_TRUE(unit.IsHunting);
    while (match.Monsters() < 70) match.Send(1001, 10'000);
    // Five seconds, against the 500 that the boss test allows, is what "as soon as" means here.
    match.Run(5);
    EXPECT_FALSE(unit.IsHunting);
}

// ---- player setup and results ---------------------------------------------------------------------------------------

TEST(Players, GetTheirRelicAndDailyLuckBonuses) {
    match::Plan plan;
    plan.players[0].relics = {{10010, 3}, {10011, 2}, {10012, 1}, {10014, 1},
                              {10021, 7}, {10027, 1}, {10030, 1}, {99, 1}};
    plan.players[0].dailyLuckId = 8;  // A bonus to epic gambles.
    plan.players[0].units = {{5004, 7, 3}};
    plan.players[0].nickName = "a name of more than twelve";
    Match match(plan);
    NetPlayer& player = match.Player();
    // The name is cut to twelve characters, spaces included.
    EXPECT_EQ(player.NickName.Get(), "a name of mo");
    // A player starts with 100 coins, and the bonuses of 10 and 2 * 5 make it 120.
    EXPECT_EQ(player.Point, 100 + 10 + 2 * 5);
    EXPECT_EQ(Match::Controller().DeadCount(), 103);
    EXPECT_EQ(player.GetMaxPopluation(), 25);
    // The epic chance comes to 30. The daily luck is for epic gambles only, so it must not show in
    // the rare chance, which is checked next.
    EXPECT_EQ(player.GetGamblingSpawn(EUnitGradeType::Epic)->Percentage, 20 + 8 + 2);
    EXPECT_EQ(player.GetGamblingSpawn(EUnitGradeType::Rare)->Percentage, 60);
    // The plan sets level and skin for 5004, but 5104 is asked: the forms of a unit share both.
    EXPECT_EQ(std::pair(player.GetUnitLevel(5104), player.GetCurUnitSkin(5104)), std::pair(7, 1003)) << "another form";

    player.Point = 200;
    player.Rpc_AddWaveAddPoint(2);
    PlayerContainer::AddRoundPoint(10);
    // The calls hand in 2 and 10 coins. The other 2 + 3 are bonuses on top, which makes 217.
    EXPECT_FLOAT_EQ(player.Point, 200 + 2 + 2 + 3 + 10);

    std::vector<int> luckyWaves;
    for (int wave = 1; wave <= 20; ++wave) {
        // Compares the special points right around StartWave, so only what is paid during that
        // call counts for the wave.
        float before = player.SpecialPoint;
        WaveController::Instance()->StartWave(wave);
        if (player.SpecialPoint > before) luckyWaves.push_back(wave);
    }
    EXPECT_EQ(luckyWaves, (std::vector{10, 20})) << "a relic pays every ten waves";
}

TEST(Players, GetTheFractionsOfTheirRelicsOnceTheyAddUp) {
    match::Plan plan;
    plan.players[0].relics = {{10021, 4}, {10022, 3}};  // 1.75 and 1.5 special points.
    Match match(plan);
    NetPlayer& player = match.Player();
    float before = player.SpecialPoint;
    for (int bossWave = 0; bossWave < 4; ++bossWave) PlayerContainer::AddRelicSpecialPoint();
    // Four calls at 1.75 make exactly 7, so no fraction is lost on the way. The other relic's 1.5
    // isn't part of this payment.
    EXPECT_EQ(player.SpecialPoint, before + 7);
    for (int id : {1001, 1002, 1003, 1004, 1005}) match.Summon(id);  // Completes a mission that pays coins.
    // The completed mission brings the second relic's share: 7 + 1.5.
    EXPECT_EQ(player.SpecialPoint, before + 8.5f);
}

TEST(Players, PartnerOfABeginnerGetsABonus) {
    match::Plan plan = WithComputer();
    plan.players[0].isFirstEnter = true;
    Match match(plan);
    // The beginner gets the usual 100 coins. The bonus of 200 goes to the partner, who starts with
    // 300.
    EXPECT_EQ(match.Player().TotalPoint, 100);
    EXPECT_EQ(PlayerContainer::OtherPlayer()->TotalPoint, 300);
}

TEST(Players, ReportTheirStatistics) {
    Match match;
    NetPlayer& player = match.Player();
    EXPECT_FLOAT_EQ(player.ContributionAmount(nullptr), 0) << "a missing partner counts as one kill";
    player.TotalKill = 9;
    StaticsController::Instance()->AddDamage(0, 120);
    // Kills give 9 / (9 + 1) = 0.9 and damage gives 120 / 120 = 1. The mean of the two is 0.95.
    EXPECT_FLOAT_EQ(player.ContributionAmount(nullptr), 0.95f);

    // 5014, 5114 and 5214 are forms of one unit and are reported together under 5014. That is why
    // the report has a single entry, with 2 + 1 spawns and the value 3.
    for (int id : {5014, 5014, 5114}) player.AddMythSpawnCount(id);
    player.AddProfileValue(5214, 3);
    player.GambleCounts.Set(2, 300);
    player.Point = 12.9f;
    GDPlayerContext report = player.ToPlayerContext();
    // The fraction is dropped, not rounded: 12.9 coins are reported as 12.
    EXPECT_EQ(report.point, 12);
    EXPECT_EQ(report.gambleCount, 300);
    ASSERT_EQ(report.profileUnlockInfos.size(), 1u);
    EXPECT_EQ(std::pair(report.profileUnlockInfos[5014].spawnCount, report.profileUnlockInfos[5014].value),
              std::pair(3, 3));
}

// ---- missions -------------------------------------------------------------------------------------------------------

const Mission::RoomMission& MissionOf(EMissionType type) {
    // Returns the first mission of that type. One must be in the list, as the iterator is
    // dereferenced directly.
    return *std::ranges::find(Mission::Missions(), type,
                              [](const Mission::RoomMission& mission) { return mission.TableData->MissionType; });
}

TEST(Missions, PayOnceWhenAllUnitsAreOnTheField) {
    Match match;
    NetPlayer& player = match.Player();
    const auto& mission = MissionOf(EMissionType::Unit);  // Asks for one of each common unit.
    for (int id : {1001, 1002, 1003, 1004, 1004}) match.Summon(id);
    // The second 1004 adds nothing: five units, but four different ones.
    EXPECT_EQ(Mission::GetCount(player, mission), 4);
    EXPECT_FALSE(player.IsClearMission(mission.TableData->Id));
    float before = player.Point;
    match.Summon(1005);
    EXPECT_TRUE(player.IsClearMission(mission.TableData->Id));
    EXPECT_EQ(player.Point, before + static_cast<float>(mission.TableData->GivePoint));
    // The mission still holds after this summon, but a cleared mission must not pay again.
    match.Summon(1005);
    EXPECT_EQ(player.Point, before + static_cast<float>(mission.TableData->GivePoint));
}

TEST(Missions, PayWithTheEventThatCompletesThem) {
    Match match;
    NetPlayer& player = match.Player();
    auto isClear = [&](EMissionType type) { return player.IsClearMission(MissionOf(type).TableData->Id); };
    // The goal is 75 monsters. 74 leave the mission open, and the next one must clear it at once,
    // without a step in between.
    for (int i = 0; i < 74; ++i) match.Send(1001);
    EXPECT_FALSE(isClear(EMissionType::Dead));
    match.Send(1001);
    EXPECT_TRUE(isClear(EMissionType::Dead));

    player.AddPoint(100);
    player.LottoEpicSpawnCount = 1;
    int epic = 1;
    // Searches for a seed whose first roll lies between 97 and 99. The initial 0 forces a first
    // pass, so the search starts with seed 2, and it ends with the fitting seed in `epic`.
    for (float roll = 0; roll < 97 || roll > 99; roll = Well512(epic).NextPercentage()) ++epic;
    // The summon draws from the seed that it is given. This makes the draw an epic one, which
    // raises the count from 1 to 2 and completes the mission.
    Match::Controller().Rpc_Spawn(player.UserId, epic);
    EXPECT_EQ(player.LottoEpicSpawnCount, 2);
    EXPECT_TRUE(isClear(EMissionType::Lotto));
}

TEST(Missions, CountProgressByType) {
    Match match;
    NetPlayer& player = match.Player();
    player.Point = 499.9f;
    player.SellCount = 3;
    for (size_t grade : {1, 2, 3})
        player.GambleCounts.Set(grade, 4), player.GambleSuccessCounts.Set(grade, static_cast<int>(grade));
    struct Case {
        EMissionType type;
        int count, goal;
    };
    // Four gambles in each of three grades make 12, and with 1 + 2 + 3 successes 6 of them failed.
    // 499.9 coins count as 499, which is still short of the goal. Progress isn't capped, as 12 of
    // 10 shows. The last case is 0 because no unit is on the board.
    for (auto [type, count, goal] :
         {Case{EMissionType::HasPoint, 499, 500}, Case{EMissionType::Sell, 3, 5}, Case{EMissionType::Gambling, 12, 10},
          Case{EMissionType::GamblingSuccess, 3, 1}, Case{EMissionType::GamblingFailed, 6, 5},
          Case{EMissionType::GradeAllFindUnit, 0, 3}}) {
        EXPECT_EQ(Mission::GetCount(player, MissionOf(type)), count) << EnumName(type);
        EXPECT_EQ(Mission::MaxCount(MissionOf(type)), goal) << EnumName(type);
    }
}

TEST(Missions, AreTheSameForBothPlayers) {
    CoOp battle;
    auto list = [] {
        // Puts into the text whether a seed is set. Otherwise two lists that agree only because
        // neither client has a seed would pass.
        std::string all = fmt::format("seed {}:", InGameController::Instance()->Seed.Get() != 0);
        for (const auto& mission : Mission::Missions()) all += fmt::format(" {}", fmt::join(mission.Parameters, "|"));
        return all;
    };
    std::string one = battle.first.Do(list);
    EXPECT_EQ(one, battle.second.Do(list));
    EXPECT_TRUE(one.starts_with("seed true")) << one;
}

// ---- rewards --------------------------------------------------------------------------------------------------------

TEST(WaveReward, EachPlayerGetsTheirChoiceOrADraw) {
    CoOp battle;
    battle.Run(10);
    auto rewards = [] { return WaveRewardController::Instance(); };
    battle.second.Do([&] { rewards()->StartReward(20); });  // A guest may not start a reward.
    battle.Run(1);
    EXPECT_FALSE(battle.first.Do([&] { return rewards()->IsOpen.Get(); }));
    // Either client can turn out to be the host, so the test asks who owns the reward controller
    // and names the two accordingly.
    bool firstHosts = battle.first.Do([&] { return rewards()->Mine(); });
    match::Client &host = firstHosts ? battle.first : battle.second, &guest = firstHosts ? battle.second : battle.first;

    host.Do([&] {
        EXPECT_TRUE(rewards()->CanReward(10));
        EXPECT_FALSE(rewards()->CanReward(11));
        rewards()->StartReward(10);
    });
    battle.Run(1);
    // Of the four selections below only the third is valid, as the pool's indexes run from 0 to 2.
    // The guest must therefore end up with pool[1], whose id is kept for the comparison.
    int chosen = guest.Do([&] {
        auto pool = rewards()->MakeSelectUnitPool(guest.Player());
        EXPECT_EQ(pool.size(), 3u);
        rewards()->Rpc_SelectUnitReward(Ref(guest.Player()), 3);                   // Out of range.
        rewards()->Rpc_SelectUnitReward(Ref(*PlayerContainer::OtherPlayer()), 0);  // For the other player.
        rewards()->Rpc_SelectUnitReward(Ref(guest.Player()), 1);
        rewards()->Rpc_SelectUnitReward(Ref(guest.Player()), 2);  // A second choice.
        return pool[1]->Id;
    });
    battle.Run(1);
    EXPECT_EQ(host.Do([&] { return host.Player().GetCount(); }), 0);
    // The host's player has not chosen, so the expiry draws a unit for them, and the seed makes
    // that draw repeatable. It must not replace the guest's choice.
    host.Do([&] { Service<Random>().Seed(1), rewards()->SelectExpired(); });
    battle.Run(3);
    guest.Do([&] { EXPECT_EQ(guest.Player().UnitIds(), std::vector{chosen}); });
    EXPECT_TRUE(host.Player().IsSelectedWaveReward);
    EXPECT_FALSE(host.Do([&] { return rewards()->IsOpen.Get(); }));
    EXPECT_EQ(battle.Differences(), "");
}

TEST(WaveReward, PaysSpecialPointsWhenTheBoardIsFull) {
    Match match;
    while (!match.Player().IsFull()) match.Summon(1001);
    float before = match.Player().SpecialPoint;
    int units = match.Player().GetCount();
    WaveRewardController::Instance()->StartReward(20);
    // Ends the choice at once instead of waiting for its time to run out. The unit drawn finds no
    // room, so 3 special points are paid in its place.
    WaveRewardController::Instance()->SelectExpired();
    match.Run(3);
    EXPECT_EQ(match.Player().SpecialPoint, before + 3);
    EXPECT_EQ(match.Player().GetCount(), units);
}

TEST(WaveReward, OpensBetweenWavesAndIsNeverLost) {
    for (bool fillsBoard : {false, true}) {
        ScreenLog screens;
        Match match({.screens = &screens});
        auto& waves = *WaveController::Instance();
        NetPlayer& player = match.Player();
        waves.Wave = 40;  // This wave's reward has no gamble that could be lost.
        ASSERT_TRUE(match.RunUntil([&] { return screens.Contains("choice of 3"); }, 10));
        while (fillsBoard && !player.IsBoardFull()) match.Summon(5004);
        // Taken after the board was filled, so that the differences below come from the reward
        // alone. The choice was already open by then, so the board fills up between the offer and
        // the payment.
        float before = player.SpecialPoint;
        int units = player.GetCount();
        // The next wave waits for the choice to run out: after 14 seconds it is still wave 40, and
        // 2 more bring wave 41.
        match.Run(14);
        EXPECT_EQ(match.Wave(), 40);
        match.Run(2);
        EXPECT_EQ(match.Wave(), 41);
        // The bool compares as 1 or 0: one unit if there is room, none on a full board, where the
        // table's refund is paid instead.
        EXPECT_EQ(player.GetCount() - units, !fillsBoard);
        EXPECT_EQ(player.SpecialPoint - before, fillsBoard ? Table::WaveReward::Get(40)->Refund : 0);
        EXPECT_EQ(screens.Count("choice"), 1);
    }
}

TEST(WaveReward, StaysOpenForARejoiningPlayer) {
    ScreenLog screens;
    CoOp battle(1, nullptr, &screens);
    battle.second.Disconnect();
    battle.first.Do([] {  // The host has not noticed the disconnect yet.
        WaveController::Instance()->IsPauseWave = true;
        WaveRewardController::Instance()->StartReward(10);
    });
    battle.Run(2);
    battle.second.Rejoin();
    // The log belongs to the second client alone, which was disconnected before the reward
    // started. A choice in it can therefore only come from the rejoin.
    ASSERT_TRUE(battle.RunUntil([&] { return screens.Contains("choice"); }, 10));
    battle.second.Do([&] {
        WaveRewardController::Instance()->Rpc_SelectUnitReward(battle.second.Player(), 0);
        // Checked inside the same Do: the selection hands over the unit at once, without a step in
        // between.
        EXPECT_EQ(battle.second.Player().GetCount(), 1);
    });
}

TEST(ChallengeReward, PaysSpecialPointsWhenTheBoardIsFull) {
    ScreenLog screens;
    Match match({.screens = &screens});
    while (!match.Player().IsFull()) match.Summon(1001);
    float before = match.Player().SpecialPoint;
    const auto& row = *Table::ChallengeMonster::Get(103);
    ChallengeReawrdController::GiveUnit(match.Player(), row).Detach();
    EXPECT_EQ(match.Player().SpecialPoint - before, row.ElseSpecialPoint);
    // The message spells out 5, while the check above reads the amount from the table. If the row
    // changes, this text has to change with it.
    EXPECT_TRUE(screens.Contains("伙伴已满，换成幸运石 <color=#00FFFFFF>+5</color>")) << screens.lines.back();
}

TEST(ChallengeReward, PointsForAllAndUnitsForTheChallenger) {
    CoOp battle;
    auto reward = [&](match::Client& client, int id) {  // Every peer sees the boss die.
        client.Do([&] {
            NetPlayer& challenger = *Controllers::GetOrNew<PlayerContainer>().GetNetPlayer("2");
            // Comes before GiveReward and names the challenger, which the call below is not told.
            Ledger::Instance()->EndChallenge(challenger, *Table::ChallengeMonster::Get(id), true);
            ChallengeReawrdController::GiveReward(*Table::ChallengeMonster::Get(id), {0, 0});
        });
    };
    auto reachBoth = [&](int id) { reward(battle.first, id), reward(battle.second, id), battle.Run(2); };
    float first = battle.first.Player().SpecialPoint, second = battle.second.Player().SpecialPoint;
    reachBoth(101);
    EXPECT_EQ(battle.first.Player().SpecialPoint, first + 3);
    EXPECT_GE(battle.second.Player().SpecialPoint, second + 3);  // A mission pays extra.
    reachBoth(103);
    reachBoth(105);
    battle.second.Do([&] {
        std::vector<int> grades;
        for (const PlayerUnit* unit : battle.second.Player().Units())
            grades.push_back(static_cast<int>(unit->TableData().Grade));
        // Both peers ran both rewards, yet the challenger has just one unit from each: grade 2
        // from 103 and grade 3 from 105.
        EXPECT_EQ(grades, (std::vector{2, 3}));
    });
    EXPECT_EQ(battle.first.Do([&] { return battle.first.Player().GetCount(); }), 0);
    EXPECT_EQ(battle.Differences(), "");
}

// A myth unit's skill can hit it in the tick in which it appears.
TEST(ChallengeReward, BossThatDiesAtOnceCountsAsBeatenForBoth) {
    ScreenLog ofFirst, ofSecond;
    CoOp battle(1, &ofFirst, &ofSecond);
    battle.Run(1);
    match::Client& host = battle.first.Do([] { return Match::Controller().Mine(); }) ? battle.first : battle.second;
    host.Do([] {
        const auto& row = *Table::ChallengeMonster::Get(101);
        UnitSpawnHelper::SpawnMonster(1, row.MonsterId, 1, 0, [&](Monster& boss) {
            dynamic_cast<ChallengeMonster&>(boss).SetUpChallenge(*PlayerContainer::OtherPlayer(), row);
        }).Detach();
        // The boss dies inside the same Do in which it was spawned, so no step has passed between
        // the two.
        Monster& boss = *Controllers::GetOrNew<MonsterContainer>().AllBoss().front();
        boss.TakeDamage({.Damage = boss.CurrentHp, .AttackType = Magical});
    });
    battle.Run(1);
    // Each player's screen must report the success, and neither may also report a failure.
    for (const ScreenLog* screens : {&ofFirst, &ofSecond}) {
        EXPECT_TRUE(screens->Contains("挑战成功"));
        EXPECT_FALSE(screens->Contains("挑战失败"));
    }
}

// ---- hunt -----------------------------------------------------------------------------------------------------------

void KillHunted() {
    // Loops over a copy, since a death can change the list of bosses. The cast leaves bosses alone
    // that don't belong to the hunt, and damage equal to the remaining health kills in one hit.
    for (Monster* boss : std::vector(Controllers::GetOrNew<MonsterContainer>().AllBoss()))
        if (dynamic_cast<HuntMonster*>(boss)) boss->TakeDamage({.Damage = boss->CurrentHp, .AttackType = Magical});
}

TEST(Hunt, PaysBothForEveryStepAndEndsWithTheLast) {
    CoOp battle(2);
    battle.Run(10);
    match::Client& host = battle.first.Do([] { return Match::Controller().Mine(); }) ? battle.first : battle.second;
    auto step = [&] { return host.Do([] { return Match::Controller().DungeonTableDataId.Get(); }); };
    auto kill = [&] {
        host.Do(KillHunted);
        battle.Run(5);
    };
    ASSERT_EQ(step(), 201);
    EXPECT_EQ(host.Do([] { return Match::Controller().DungeonTables().size(); }), 5u);
    EXPECT_FALSE(host.Do([] { return Match::Controller().IsEndDungeon(); }));
    // Seat 1 deals more damage than seat 0, 20 against 10, so the second player should get 3
    // points and the first 2.
    host.Do([] { Match::Controller().AddDeal(0, 10), Match::Controller().AddDeal(1, 20); });
    float first = battle.first.Player().SpecialPoint, second = battle.second.Player().SpecialPoint;
    float left = host.Do([] { return Match::Controller().DungeonTimer->GetRemainingTime(); });
    kill();
    EXPECT_EQ(battle.first.Player().SpecialPoint, first + 2);
    EXPECT_EQ(battle.second.Player().SpecialPoint, second + 3);  // This player dealt the most damage.
    EXPECT_EQ(step(), 202);
    // The next step goes on with the time that was left. A timer that started afresh for each
    // monster would show more than before the kill.
    EXPECT_LT(host.Do([] { return Match::Controller().DungeonTimer->GetRemainingTime(); }), left);
    EXPECT_EQ(battle.Differences(), "");
    // With the kill above, four more make up the hunt's five steps.
    for (int i = 0; i < 4; ++i) kill();
    for (match::Client* client : {&battle.first, &battle.second})
        EXPECT_TRUE(client->Do([] { return Match::Controller().IsClearDungeon(); }));
}

TEST(Hunt, IsWonWhenItsLastMonsterDiesInTheLastMoment) {
    for (bool isHostLost : {false, true}) {
        CoOp battle(2);
        battle.Run(10);
        // Takes the hunt through four of its five steps and leaves the last monster for the short
        // timer below.
        for (int step = 1; step < 5; ++step) {
            battle.first.Do(KillHunted);
            battle.Run(5);
        }
        battle.first.Do([] {
            // With half a second left, the kill still comes in time. The 5 seconds that run before
            // the checks outlast the timer, so a countdown that went on after the win would have
            // expired by then.
            Match::Controller().DungeonTimer = TavrinTimer::Create(0.5f);
            KillHunted();
        });
        battle.Step();
        // The client that killed the monster falls silent one step later and returns after 20
        // seconds with new objects. It too must then find the hunt won, as must the peer that
        // stayed.
        if (isHostLost) Outage(battle.first, RealSeconds(20)).PlayThrough(battle);
        battle.Run(5);
        for (match::Client* client : {&battle.first, &battle.second}) {
            EXPECT_FALSE(client->Do([] { return Match::Controller().IsEnd.Get(); }));
            EXPECT_TRUE(client->Do([] { return Match::Controller().IsClearDungeon(); }));
        }
    }
}

}  // namespace
