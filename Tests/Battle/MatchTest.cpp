/*
 * Plays whole battles in simulated time and checks how waves, bosses, the end, speed, pause and
 * changes of host turn out. Tests for one player drive a Match; tests for two drive a CoOp, whose
 * first client starts as the host and whose second is the guest. An action is taken on one client
 * inside Do, then the battle runs on so that the other client can follow, and then the results,
 * commands, screen lines or Differences are compared. Waves() and Monsters() name no client, so in
 * a CoOp they belong inside the Do of the client that is meant.
 */
#include <gtest/gtest.h>

#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Skills/Skill.h"
#include "Data/Tables/Waves.h"
#include "Framework/LocalizationManager.h"
#include "Outage.h"
#include "ScreenLog.h"

namespace {

// Comparing an error list with this, instead of asking whether it is empty, makes a failed check
// print the errors themselves.
const std::vector<std::string> None;

// Looked up at each call and not kept, since each test builds its own battle.
WaveController& Waves() { return *WaveController::Instance(); }
MonsterContainer& Monsters() { return Controllers::GetOrNew<MonsterContainer>(); }
// The list is taken by value, so the loop does not depend on a container that may change while its
// monsters are destroyed.
void Kill(std::vector<Monster*> monsters) {
    for (Monster* monster : monsters) monster->Destroy();
}
// Compares whole names, so a command that merely contains the text is not counted.
int Times(const match::Client& client, std::string_view command) {
    return static_cast<int>(std::ranges::count(client.commands, command));
}

// Changes its own copy and marks the players of that one plan, so each seat of a CoOp needs its
// own call.
match::Plan WithSubscription(match::Plan plan) {
    for (GDRoomPlayer& player : plan.players) player.hasVVIP = true;
    return plan;
}

TEST(Match, UnitsKillMonsters) {
    Match match;
    for (int i = 0; i < 3; ++i) match.Summon(1005);
    match.Run(40);
    EXPECT_EQ(match.Wave(), 2);
    EXPECT_GT(match.Kills(), 5);
    EXPECT_EQ(match.errors, None);
}

TEST(Match, TooManyMonstersEndItWithOneReport) {
    Match match;
    EXPECT_TRUE(match.RunUntil([&] { return !match.results.empty(); }, 300));
    // Goes on after the first report, so that a second one would have time to arrive and fail the
    // size check.
    match.Run(10);
    ASSERT_EQ(match.results.size(), 1u);
    const InGame_Finish& result = match.results[0];
    EXPECT_FALSE(result.isClear);
    EXPECT_EQ(result.wave, 4);
    EXPECT_GE(result.context.remainingMonsterCount, 100);
    EXPECT_EQ(result.context.playerContexts.size(), 1u);
    EXPECT_EQ(GameSession::Current(), nullptr);
    EXPECT_EQ(match.errors, None);
}

TEST(Match, PeersAgreeAcrossARejoinAndEachReports) {
    CoOp battle;
    battle.first.Summon(1005);
    battle.second.Summon(1004);
    battle.Run(20);
    EXPECT_GT(battle.first.Kills() + battle.second.Kills(), 2);
    EXPECT_EQ(battle.Differences(), "");

    battle.second.Disconnect();
    battle.Run(10);
    battle.first.Do([&] {  // The host takes over the guest's player and units.
        // A failed ASSERT in here leaves only the lambda; the test itself goes on.
        ASSERT_EQ(Controllers::GetOrNew<PlayerContainer>().GetPlayerCount(), 2);
        EXPECT_TRUE(PlayerContainer::OtherPlayer()->IsMine());
        EXPECT_EQ(PlayerContainer::OtherPlayer()->GetCount(), 1);
    });
    battle.second.Rejoin();
    EXPECT_TRUE(battle.RunUntil([&] { return battle.second.Started(); }, 20));
    // Gives the two peers time to settle before their states are compared again.
    battle.Run(2);
    // The host held this player during the absence, so the guest must have got it back.
    EXPECT_TRUE(battle.second.Player().IsMine());
    EXPECT_EQ(battle.Differences(), "");

    EXPECT_TRUE(battle.RunUntil([&] { return !battle.first.results.empty() && !battle.second.results.empty(); }, 300));
    battle.Run(10);
    for (match::Client* client : {&battle.first, &battle.second}) {
        EXPECT_EQ(client->results.size(), 1u);
        EXPECT_EQ(client->results[0].context.playerContexts.size(), 2u);
        EXPECT_EQ(client->errors, None);
    }
    // Both values are flags, so being unequal means that exactly one report comes from the master
    // client.
    EXPECT_NE(battle.first.results[0].isMasterClient, battle.second.results[0].isMasterClient);
}

// ---- waves and bosses -----------------------------------------------------------------------------------------------

TEST(Waves, StartOnTimeAndAreReportedWhenCleared) {
    Match match;
    match.Run(4.5f);
    EXPECT_EQ(match.Wave(), 0);
    // 4.5 + 0.8 makes 5.3 seconds: the first wave starts between the two checks and has sent a
    // single monster by the second one.
    match.Run(0.8f);
    EXPECT_EQ(std::pair(match.Wave(), match.Monsters()), std::pair(1, 1));
    std::vector<int> killed;
    Monsters().OnKillWave.Add([&](int wave) { killed.push_back(wave); });
    Kill(Monsters().AllMonster());
    EXPECT_EQ(killed, std::vector<int>()) << "more are to come";

    // Waits until the wave has stopped sending, so that the list taken next holds the rest of wave
    // 1.
    match.RunUntil([&] { return !Waves().IsStarted; });
    // Copied before wave 2 begins, as its monsters would be in the list too. No unit has been
    // summoned that could kill one of these in the meantime.
    auto ofFirstWave = Monsters().AllMonster();
    match.RunUntil([&] { return match.Wave() == 2; });
    Kill(ofFirstWave);
    EXPECT_EQ(killed, std::vector{1});
    EXPECT_EQ(Times(match, "ingame_killwave"), 1);
    EXPECT_EQ(Times(match, "ingame_clearwave"), 1);
}

TEST(Waves, QuickBossKillPaysAndNotifiesBothPlayers) {
    for (bool quick : {true, false}) {
        // Declared before the battle that gets pointers to them, so they are destroyed after it.
        ScreenLog screens[2];
        CoOp battle(1, &screens[0], &screens[1]);
        battle.first.Do([] { Waves().StartWave(10); });
        battle.Run(quick ? 5 : 30);
        // Taken after the run, so that points earned up to here do not enter the difference below.
        float before = battle.second.Player().SpecialPoint;
        // Takes the first boss of the list, so the second call relies on the first boss having
        // left it. The half second lets the kill reach the guest.
        auto killOne = [&] {
            battle.first.Do([] { Waves().GetBosses().at(0)->TakeAway(); });
            battle.Run(0.5f);
        };
        killOne();
        EXPECT_FALSE(screens[1].Contains("boss cleared")) << "one for each seat";
        EXPECT_GT(battle.first.Do([] { return Waves().GetRemainTime(); }), 10) << "the other boss keeps its time";
        killOne();
        for (const ScreenLog& player : screens) {
            EXPECT_EQ(player.Count("boss cleared"), 1);
            EXPECT_EQ(player.Count("quick kill"), quick);
        }
        float forEach = battle.first.Do([] { return Waves().TableData().KillSpecialPoint; });
        // quick counts as 1 or 0, so a quick win adds one point to the two rewards: with 2 points
        // for each boss it would be 5 instead of 4.
        EXPECT_EQ(battle.second.Player().SpecialPoint - before, 2 * forEach + quick);
        // killOne ran for half a second after the last boss had gone, so 4.5 fits a wait of 5
        // seconds that starts with that kill.
        EXPECT_NEAR(battle.second.Do([] { return Waves().GetRemainTime(); }), 4.5, 0.2);
        // Summed over both clients, because it does not matter which one reports a kill, only that
        // two kills do not make four reports.
        EXPECT_EQ(Times(battle.first, "ingame_killboss") + Times(battle.second, "ingame_killboss"), 2);
    }
}

TEST(Waves, BossesKnockedOffTheFieldInTheLastMomentAreDead) {
    for (bool isHostLost : {false, true}) {
        CoOp battle;
        PlayerUnit& robot = battle.first.Summon(5010);
        battle.first.Do([&] {
            // Without any range the robot does not attack by itself, and the bosses live until the
            // cast below.
            robot.Status_AttackRange = 0;
            Waves().StartWave(10);
        });
        ASSERT_TRUE(battle.RunUntil([&] { return battle.first.Do([] { return Waves().GetRemainTime(); }) < 2; }));
        battle.first.Do([&] {
            for (Monster* boss : Waves().GetBosses()) {
                // One hit point is left, so the hit itself kills, and the robot stands right
                // beside the boss to reach it.
                boss->CurrentHp = 1;
                robot.SetPosition(boss->Position() + Vec2(1, 0));
                SkillController::Find(50103)->Action({*Table::Skill::Get(50103), robot, boss, 1});
            }
            // They must stop counting as bosses at once, within the same moment as the hit, or the
            // time running out would lose the match.
            EXPECT_FALSE(Waves().HasBoss());
        });
        battle.Step();
        // The host drops out one step after the kills, so the guest has to carry the wave on from
        // what it knows by then.
        if (isHostLost) Outage(battle.first, RealSeconds(20)).PlayThrough(battle);
        battle.Run(25);  // The wave's reward comes first.
        EXPECT_EQ(battle.Differences(), "");
        EXPECT_EQ(battle.first.Monsters(), battle.second.Monsters());
        for (match::Client* client : {&battle.first, &battle.second}) {
            EXPECT_FALSE(client->Do([] { return Match::Controller().IsEnd.Get(); }));
            EXPECT_EQ(client->Wave(), 11);
        }
    }
}

TEST(Waves, ABeginnerGetsATipWhenTheFieldGetsCrowded) {
    // The two levels on either side of the limit: 3 still gets the tip, 4 no longer does.
    for (int level : {3, 4}) {
        ScreenLog screens;
        match::Plan plan{.screens = &screens};
        plan.players[0].level = level;
        Match match(plan);
        Waves().StartWave(14);
        EXPECT_EQ(screens.Contains("performance tip"), level == 3);
    }
}

// ---- the end --------------------------------------------------------------------------------------------------------

TEST(MatchEnd, ShowsTheReasonAndReportsOnce) {
    struct Case {
        int waveGroup;
        // A plain function pointer is enough, as the lambdas below capture nothing.
        void (*bringAbout)();
        std::vector<std::string> shown;
    };
    // The first case does nothing, so the monsters pile up until their number ends the match. The
    // others start a boss wave that nobody fights, put in a dungeon timer that soon runs out, or
    // jump to the last wave.
    const Case cases[]{
        {1, [] {}, {"WaveGameOverView 0 100", "result: lost"}},
        {1, [] { Waves().StartWave(10); }, {"BossGameOverView 1003 0", "result: lost"}},
        {2,
         [] { Match::Controller().DungeonTimer = TavrinTimer::Create(1); },
         {"DungeonGameOverView 0 0", "result: lost"}},
        {1, [] { Waves().StartWave(79), Waves().Wave = 80; }, {"result: won"}},  // Won although monsters are left.
    };
    for (const Case& end : cases) {
        ScreenLog screens;
        Match match(
            {.config = {.gameMode = PracticeMode, .waveGroup = end.waveGroup, .maxPlayers = 1}, .screens = &screens});
        match.Run(1);
        end.bringAbout();
        ASSERT_TRUE(match.RunUntil([] { return Match::Controller().IsEnd.Get(); })) << end.shown[0];
        // Drops the lines logged before the end, because the comparison below is exact and covers
        // the order too.
        screens.Take();
        match.Run(10);
        EXPECT_EQ(screens.lines, end.shown);
        ASSERT_EQ(match.results.size(), 1u);
        // Only the won case shows a single line, so the number of lines tells whether the match
        // was won.
        EXPECT_EQ(match.results[0].isClear, end.shown.size() == 1);
        EXPECT_EQ(match.errors, None);
    }
}

TEST(MatchEnd, BothReportTheSameFieldDespiteLag) {
    CoOp battle;
    battle.first.Summon(5004);
    battle.Run(12);
    // Set just before the end, so that the guest's view of the field is behind the host's when the
    // match finishes.
    battle.second.lag = 30;
    battle.first.Do([] { Match::Controller().GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave}); });
    battle.Run(10);
    ASSERT_EQ(battle.second.results.size(), 1u);
    const auto &ofHost = battle.first.results.at(0).context, &ofGuest = battle.second.results[0].context;
    EXPECT_EQ(ofGuest.remainingMonsterCount, ofHost.remainingMonsterCount);
    // In the guest's report the host comes at index 1, and it was the host who summoned unit 5004.
    EXPECT_EQ(ofGuest.playerContexts.at(1).mythUnitList.size(), 1u);
    // Each report holds the share of its own player, so the two must add up to the whole.
    EXPECT_FLOAT_EQ(ofGuest.contributionAmount + ofHost.contributionAmount, 1);
}

TEST(MatchEnd, ResultIsReportedAfterLosingTheRelay) {
    ScreenLog screens;
    CoOp battle(1, nullptr, &screens);
    battle.first.Do([] { Match::Controller().GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave}); });
    // The guest has to hear of the end before its connection is cut; the rest of the way to the
    // report it must manage alone.
    battle.Run(0.3f);
    battle.second.Cut();
    battle.Run(5);
    EXPECT_EQ(battle.second.results.size(), 1u);
    EXPECT_TRUE(screens.Contains("result"));
}

// ---- speed, pause and host changes ----------------------------------------------------------------------------------

TEST(Speed, ChangesForBothWithACooldownAndSurvivesARejoin) {
    ScreenLog screens;
    CoOp battle(WithSubscription(CoOp::Seat(0, 1, &screens)), WithSubscription(CoOp::Seat(1)));
    // Presses the button on the host, waits a second and returns the speed of both clients, so a
    // pair also shows whether the guest followed.
    auto press = [&] {
        battle.first.Do([] { Match::Controller().ChangeGameSpeed(); });
        battle.Run(1);
        return std::pair(battle.first.loop.TimeScale(), battle.second.loop.TimeScale());
    };
    EXPECT_EQ(press(), std::pair(2.5, 2.5));
    EXPECT_EQ(press(), std::pair(2.5, 2.5)) << "too soon";
    EXPECT_TRUE(screens.Contains(battle.first.Do([] { return LocalizationManager::GetText("ingame_message_retry"); })));

    battle.second.Disconnect();
    // Resets the guest's own clock, so that the 2.5 found after the rejoin can only come from the
    // battle.
    battle.second.loop.SetTimeScale(1);
    // The cooldown passes during the absence, which is why the next press works and switches back
    // to 1.5.
    battle.Run(4);
    battle.second.Rejoin();
    ASSERT_TRUE(battle.RunUntil([&] { return battle.second.Started(); }, 20));
    EXPECT_EQ(battle.second.loop.TimeScale(), 2.5);
    EXPECT_EQ(press(), std::pair(1.5, 1.5));
}

TEST(Pause, StopsBothPeersUntilItTimesOut) {
    ScreenLog screens;
    CoOp battle(1, &screens);
    battle.second.Do([] { Match::Controller().Rpc_InGamePause(ClientSession::Runner()->Local(), true); });
    // The first wave would normally start after about five seconds, so wave 0 after fifteen shows
    // that the pause holds.
    battle.Run(15);
    EXPECT_EQ(battle.first.Wave(), 0);
    EXPECT_TRUE(screens.Contains("waits"));
    // Nobody ends the pause; it must have run out by itself within these 30 seconds for wave 1 to
    // begin.
    battle.Run(15);
    EXPECT_EQ(screens.Count("goes on"), 1);
    EXPECT_EQ(battle.second.Wave(), 1);
    EXPECT_EQ(battle.second.loop.TimeScale(), 1.5);
}

TEST(Match, ContinuesWithoutTheHostWhoRejoinsAsAGuest) {
    ScreenLog screens;
    CoOp battle(2, &screens);
    battle.first.Summon(1005);
    battle.Run(8);
    battle.first.Disconnect();
    auto huntTime = [&] {
        return battle.second.Do([] { return Match::Controller().DungeonTimer->GetRemainingTime(); });
    };
    float before = huntTime();
    battle.Run(25);
    EXPECT_EQ(battle.second.Wave(), 2);
    // The hunt's timer must go on under the new host: neither restarted nor stopped, it loses the
    // 25 seconds that were played.
    EXPECT_NEAR(before - huntTime(), 25, 1);

    // Done while the first client is away. Its screen must still show the cleared hunt after the
    // rejoin, as the log belongs to that client.
    battle.second.Do([] { Match::Controller().ClearDungeonMonster(); });
    battle.first.Rejoin();
    ASSERT_TRUE(battle.RunUntil([&] { return battle.first.Started(); }, 20));
    battle.Run(1);
    EXPECT_TRUE(battle.first.Do([] { return ClientSession::IsSharedClient(); }));
    EXPECT_TRUE(battle.first.Player().IsMine());
    EXPECT_TRUE(screens.Contains("hunt cleared"));
    EXPECT_EQ(battle.Differences(), "");
    EXPECT_EQ(battle.first.errors, None);
}

}  // namespace
