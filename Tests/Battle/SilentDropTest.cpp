// Two-player matches in which a connection goes silent and the player rejoins.
// SILENT_DROP_SEEDS=1-200 plays those seeds instead of the usual ones.
#include <gtest/gtest.h>

#include "Battle/Field/BattleController.h"
#include "Battle/Field/Buffs.h"
#include "Battle/Rules/Ledger.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Rules/WaveRewardController.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Data/Well512.h"
#include "Engine/Random.h"
#include "Outage.h"
#include "ScreenLog.h"
#include "Seeds.h"

namespace {

constexpr RealSeconds PastTheTimeout{20};

InGameController& Game() { return *InGameController::Instance(); }
WaveController& Waves() { return *WaveController::Instance(); }
MonsterContainer& Monsters() { return Controllers::GetOrNew<MonsterContainer>(); }
void Kill(Monster& monster) { monster.TakeDamage({.Damage = monster.CurrentHp, .AttackType = Magical}); }

// ---- at random moments ----------------------------------------------------------------------------------------------

// A short match: the start, a challenge boss for each player, the bosses of wave 10 and its reward, with speed changes
// throughout. The script reacts to the state, because a new host continues from what the silent one last sent.
class Scenario {
  public:
    // The choices come from the seed, in the order of the draws, so a new draw in the middle
    // changes what the later ones decide for the same seed. The battle has not started yet when
    // this returns; Play waits for it.
    explicit Scenario(uint32_t seed) : battle(Seat(0, seed), Seat(1, seed), false), hasNewcomer(HasNewcomer(seed)) {
        random.Seed(seed);
        for (match::Client* client : clients) client->lag = random.Range(0, 8);
        bossSeconds = random.Range(1.0f, 20.0f);
        challengeSeconds = random.Range(1.0f, 30.0f);
        challengeRow = std::array{101, 103, 105}[random.Below(3)];
        challengeIsWon = random.Below(4) > 0;
    }

    // Waits for the chosen moment, cuts one connection and perhaps another, lets the script reach
    // its end and then compares the peers. Each long wait is asserted, so a match that hangs fails
    // here and does not reach the checks.
    void Play() {
        bool atTheStart = random.Below(4) == 0;
        match::Client& victim = *clients[random.Below(2)];
        if (atTheStart) {
            ASSERT_TRUE(RunUntil([&] { return victim.Do(HasReachedLastBarrier); }));
            RunSteps(random.Range(1, 12));
        } else {
            ASSERT_TRUE(RunUntil([&] { return battle.first.Started() && battle.second.Started(); }));
            RunSteps(random.Range(0, 1400));
        }
        ASSERT_TRUE(Drop(victim));
        // Half of the draws add a second outage. Its victim is drawn anew, so it may be the same
        // client or the one that took over.
        if (random.Below(2)) {
            RunSteps(random.Range(10, 400));
            ASSERT_TRUE(Drop(*clients[random.Below(2)]));
        }
        ASSERT_TRUE(RunUntil([&] { return battle.first.Do(IsDone) && battle.second.Do(IsDone); }));
        // A speed change during the checks could leave the two peers with different time scales.
        changesSpeed = false;
        RunSteps(40);
        // Messages are delayed, so a change may have reached only one of the peers.
        for (int step = 0; step < 20 && !battle.Differences().empty(); ++step) RunSteps(1);
        Check();
        Finish();
    }

  private:
    static constexpr std::array Units{4004, 3005, 3002, 4005, 4006, 3007};  // With buffs, auras and global bonuses.

    // Static, because the plans are made while battle is being constructed, before the hasNewcomer
    // member has its value.
    static bool HasNewcomer(uint32_t seed) { return seed % 2; }
    static match::Plan Seat(int seat, uint32_t seed) {
        match::Plan plan = CoOp::Seat(seat);
        plan.seed = seed;
        for (GDRoomPlayer& player : plan.players) {
            player.hasVVIP = true;
            player.isFirstEnter = HasNewcomer(seed) && player.playerIndex == 0;
        }
        return plan;
    }
    static bool HasReachedLastBarrier() {
        return Controllers::GetOrNew<ReadyContainer>().IsAllReady(PlayerReadyType::SpawendPlayer);
    }
    static bool IsDone() { return Waves().Wave > 10 && PlayerContainer::LocalPlayer()->SettledChallenges > 0; }

    // Lasts 2 to 25 seconds, so it can be shorter or longer than PastTheTimeout. The battle goes
    // on in RunUntil meanwhile, with the script acting for each client that has started.
    bool Drop(match::Client& client) {
        Outage outage(client, RealSeconds(random.Range(2.0f, 25.0f)), random.Range(0, 10));
        return RunUntil([&] { return outage.Update(); });
    }
    // Checks before it steps, so a condition that already holds costs no time. After 5000 steps it
    // gives up and returns false.
    bool RunUntil(const std::function<bool()>& done) {
        for (int step = 0; step < 5000; ++step) {
            if (done()) return true;
            RunSteps(1);
        }
        return false;
    }
    // Offers the host's part to each started client after each step, because the host can change;
    // ActAsHost returns at once on the others. A client that has not started does nothing.
    void RunSteps(int count) {
        while (count-- > 0) {
            battle.Step();
            for (match::Client* client : clients) {
                if (client->Started()) client->Do([&] { ActAsHost(), ActAsPlayer(*client); });
            }
        }
    }

    void ActAsHost() {
        if (!Game().Mine()) return;
        // Jumps from wave 1 to wave 10 to keep the match short. A host that takes over in wave 1
        // makes the jump itself.
        if (Waves().Wave == 1 && Game().GameTimer > 10) Waves().StartWave(10);
        // Iterates over a copy, since a killed or destroyed boss may leave the list during the
        // loop.
        for (Monster* boss : std::vector(Monsters().AllBoss())) {
            auto* challenge = dynamic_cast<ChallengeMonster*>(boss);
            if (!challenge) {
                // The difference is how long the wave has run: with a delay of 60 and 52 left, 8
                // seconds have passed, and a boss meant to live 7.5 dies now.
                if (Waves().TableData().NextDelay - Waves().GetRemainTime() > bossSeconds) Kill(*boss);
            } else if (challenge->ChallengeMonsterTimer < 60 - challengeSeconds) {
                // The timer runs down from 60, so with challengeSeconds at 20 this happens as soon
                // as it is below 40.
                challengeIsWon ? Kill(*boss) : boss->Destroy();
            } else {
                boss->CurrentHp = 1'000'000'000;  // The units must not decide it.
            }
        }
        while (Monsters().GetWaveCount() > 40) Kill(*Monsters().AllMonster().front());
    }

    void ActAsPlayer(match::Client& client) {
        NetPlayer& player = client.Player();
        if (!player.CanReceiveUnits()) return;
        // The count of summoned units tells whether this was done already. It has to survive a
        // rejoin, or the six would be summoned again and CheckPlayer would find too many.
        if (player.TotalSpawnCount < std::ssize(Units)) {
            for (int unitId : Units) client.Summon(unitId);
            player.StartChallengeBoss(challengeRow, false);
            player.SkipChallengeBoss();
        }
        if (player.SettledChallenges == 0 && random.Below(200) == 0) Game().ChallengeMonsterSpawn();
        if (changesSpeed && random.Below(250) == 0) Game().ChangeGameSpeed();
        auto& rewards = *WaveRewardController::Instance();
        if (rewards.IsOpen && random.Below(400) == 0) rewards.Rpc_SelectUnitReward(player, random.Below(3));
    }

    // The coins and special points that came from grants to both players.
    std::pair<float, float> SharedIncome(const NetPlayer& player) const {
        // Player 0 is the newcomer, but the 200 coins go to the partner, player 1. Of 750 coins
        // with one mission worth 50, player 1 then has 500 shared ones.
        float coins = player.TotalPoint - (hasNewcomer && player.PlayerIndex == 1 ? 200.0f : 0);
        float special = player.TotalSpecialPoint;
        for (int id : player.MissionClearList.Get()) {
            coins -= static_cast<float>(Table::Mission::Get(id)->GivePoint);
            special -= static_cast<float>(Table::Mission::Get(id)->GiveSpecialPoint);
        }
        return {coins, special};
    }

    // Not only as planned: a myth unit can beat a boss in the tick in which it appears.
    static bool HasWon(const NetPlayer& player) { return Ledger::Instance()->Challenges[player.PlayerIndex].won; }

    void CheckPlayer(const NetPlayer& player) const {
        EXPECT_EQ(SharedIncome(player), SharedIncome(*PlayerContainer::OtherPlayer()));
        const auto& row = *Table::ChallengeMonster::Get(challengeRow);
        bool paysPoints = row.RewardType == EChallengeReward::SpecialPoint;
        const bool won = HasWon(player);
        // Adds two booleans, so it is 0 to 2. With both challenges won, four bosses are expected.
        const int wins = won + HasWon(*PlayerContainer::OtherPlayer());
        EXPECT_EQ(Game().KillBossCount, 2 + wins) << "with the wave's bosses";
        const auto& config = Table::GameConfig::Get();
        // Both players are paid for either victory. Starting with 1 point, with 2 for each of the
        // wave's two bosses and two victories worth 3, the least is 1 + 4 + 6 = 11.
        float least = static_cast<float>(config.StartSpecialPoint) + 2 * Table::Wave::GetWave(1, 10)->KillSpecialPoint +
                      (paysPoints ? static_cast<float>(wins) * row.Parameters[0] : 0);
        // What remains is the reward for a fast clear, which depends on how long the bosses lived.
        // It is there once or not at all; twice would mean a repeated payment.
        float more = SharedIncome(player).second - least;
        EXPECT_TRUE(more == 0 || more == config.BossFastClearGiveReward) << more;

        EXPECT_TRUE(won || !challengeIsWon);
        EXPECT_EQ(player.SettledChallenges, 1);
        EXPECT_FALSE(player.IsRunningChallengeBoss);
        // A victory moves on to the next row, if there is one; a defeat keeps the row.
        EXPECT_EQ(player.ChallengeTableDataId, won && row.Next ? row.Next->Id : row.Id);

        // The wave's reward brings one unit unless its gamble fails, and a won challenge brings
        // one if it does not pay points. A failed gamble and such a victory give 1 - 1 + 1 = 1, so
        // seven units.
        int lostGambles =
            player.TotalGambleCount() - player.GambleSuccessCounts[static_cast<size_t>(EUnitGradeType::Epic)];
        int rewards = 1 - lostGambles + (won && !paysPoints);
        EXPECT_EQ(player.GetCount(), std::ssize(Units) + rewards);
    }

    void Check() {
        battle.RunUntil([&] { return battle.Differences().empty(); }, 1);  // The last hits may still be under way.
        EXPECT_EQ(battle.Differences(), "");
        for (match::Client* client : clients) {
            client->Do([&] {
                EXPECT_TRUE(Game().IsRunning && Game().Runner().Session().locked);
                EXPECT_EQ(Loop().TimeScale(), Game().IsFastMode ? FastSpeed : DefaultSpeed);
                CheckPlayer(client->Player());
            });
        }
        EXPECT_EQ(battle.first.Monsters(), battle.second.Monsters());
        for (match::Client* client : clients) ExpectFreshStats(*client);
    }

    void Finish() {
        for (match::Client* client : clients) {
            // Only the host ends the game, yet each client must get one result, including one that
            // has rejoined.
            client->Do([] {
                if (Game().Mine()) Game().GameFinish({.Wave = Waves().Wave, .Reason = EGameOverReason::Wave});
            });
        }
        battle.Run(10);
        for (match::Client* client : clients) {
            EXPECT_EQ(client->results.size(), 1u);
            EXPECT_EQ(client->errors, std::vector<std::string>());
        }
    }

    CoOp battle;
    std::array<match::Client*, 2> clients{&battle.first, &battle.second};
    Random random;
    bool hasNewcomer, challengeIsWon = false, changesSpeed = true;
    float bossSeconds = 0, challengeSeconds = 0;  // How long they live.
    int challengeRow = 0;
};

struct SilentDrop : testing::TestWithParam<uint32_t> {};
TEST_P(SilentDrop, LosesNothingAndPaysNothingTwice) { Scenario(GetParam()).Play(); }
INSTANTIATE_TEST_SUITE_P(Seed, SilentDrop, testing::ValuesIn(Seeds("SILENT_DROP_SEEDS", {1, 2, 3, 4, 5, 6})),
                         testing::PrintToStringParamName());

// ---- at chosen moments ----------------------------------------------------------------------------------------------

struct HitCounter final : BattleScreens {
    int hits = 0;
    bool Watched() const override { return true; }
    bool ShowDamage(Vec2, const UnitDamageWrapper& hit) override { return hits += !hit.Is(DamageSkill); }
};

TEST(SilentDropAt, RejoinRepeatsNoAttack) {
    HitCounter onHost;
    CoOp battle(1, &onHost);
    battle.first.Do([] { Waves().IsPauseWave = true; });
    battle.first.Send(1001, 1e7f);
    battle.second.Summon(1005).Status_AttackRange = 100;
    battle.Run(3);
    Outage(battle.second, RealSeconds(30)).PlayThrough(battle);
    // Fetched again, because the rejoined client has new objects.
    PlayerUnit& unit = *battle.second.Do([&] { return battle.second.Player().Units()[0]; });
    battle.Run(3);
    // Stops the attacks, and the next two seconds let the last hits arrive before the counts are
    // compared.
    unit.Status_AttackRange = 0;
    battle.Run(2);
    EXPECT_GT(unit.AttackCount, 15);
    EXPECT_NEAR(onHost.hits, unit.AttackCount, 1);
}

// The rejoiner holds no buff, so a bonus either was left behind by the old one or comes from a repeated cast.
TEST(SilentDropAt, RejoinDuringABuffNeitherKeepsNorRepeatsIt) {
    CoOp battle;
    battle.first.Do([] { Waves().IsPauseWave = true; });
    Monster& monster = battle.first.Send(1001, 1e8f);
    PlayerUnit& unit = battle.second.Summon(4004);
    unit.Status_AttackRange = 100;
    float speed = unit.Status_AttackSpeed.Get();
    ASSERT_TRUE(battle.RunUntil([&] { return unit.Status_AttackSpeed.Get() > speed; }));
    // With no target left the unit has no reason to cast again, so a bonus after the rejoin can't
    // be a fresh one.
    battle.first.Do([&] { Kill(monster); });
    battle.Run(0.2f);
    Outage(battle.second, RealSeconds(0.2)).PlayThrough(battle);
    battle.Run(0.2f);
    battle.second.Do([&] { EXPECT_FLOAT_EQ(battle.second.Player().Units()[0]->Status_AttackSpeed.Get(), speed); });
}

TEST(SilentDropAt, ChallengeBossThatAppearedInTheGapCountsAsRunning) {
    CoOp battle;
    battle.second.Do([&] { battle.second.Player().SkipChallengeBoss(); });
    battle.Run(1);
    battle.second.Do([] { Game().ChallengeMonsterSpawn(); });
    // Only the guest moves, just enough to send its request. The answer then falls into the
    // outage.
    battle.second.Step(RealSeconds(0.025));
    Outage(battle.second, RealSeconds(2)).PlayThrough(battle);
    battle.Run(1);
    battle.second.Do([&] {
        ASSERT_TRUE(battle.second.Player().HasChallengeBoss());
        EXPECT_FALSE(battle.second.Player().CanChallengeBoss());
    });
}

TEST(SilentDropAt, AreaDebuffsMatchTheAreasThatRemain) {
    for (bool areaRemains : {false, true}) {
        CoOp battle;
        battle.first.Do([] { Waves().IsPauseWave = true; });
        int monsterId = battle.first.Send(1001, 1e7f).ActorId();
        battle.Run(1);
        auto find = [](int id) { return Controllers::GetOrNew<ActorContainer>().GetUnit(id); };
        for (match::Client* client : {&battle.first, &battle.second}) {
            client->Do([&] {
                // During the 20 seconds of the outage the area of 5 seconds ends and the one of
                // 100 stays. Entering costs 100 health once, so a second entry after the host
                // change would show as 200.
                AreaParam ice{.range = 100, .cycle = areaRemains ? 100 : 5, .interval = 1};
                ice.onEnter = [](UnitBase& unit) { unit.TakeDamage({.Damage = 100}); };
                ice.buff = BuffModule::OfArea<Debuff_Slow>("ice", 0, {40});
                BattleController::SpawnArea("aoe_default", {0, 0}, ice);
            });
        }
        battle.Run(1);
        // Taken from the guest, which stays connected, so the reference remains valid through the
        // host's outage.
        auto& monster = dynamic_cast<Monster&>(*battle.second.Do([&] { return find(monsterId); }));
        ASSERT_EQ(monster.DecreaseMoveSpeed, 40);
        Outage(battle.first, PastTheTimeout).PlayThrough(battle);
        EXPECT_EQ(monster.DecreaseMoveSpeed, areaRemains ? 40 : 0);
        EXPECT_EQ(monster.CurrentHp, monster.MaxHp - 100) << "it has entered once";
    }
}

// The guest starts a gamble that wins a rare unit. Its wheel is still spinning.
void SpinAndWin(CoOp& battle, ScreenLog& screens) {
    battle.RunUntil([&] { return battle.second.Wave() == 1; });
    // Looks for a seed whose first roll is at most 10. If seeds 1 and 2 roll 57 and 31 and seed 3
    // rolls 8, the loop stops at 3, and the call below passes that seed on.
    int wins = 1;
    while (Well512(wins).NextPercentage() > 10) ++wins;
    battle.second.Do([&] {
        // Must be set before the call, or the gamble would go straight through. The tests leave it
        // uncompleted, so the unit has to arrive by way of the rejoin.
        screens.wheel.emplace();
        Game().Rpc_GamblingSpawn(battle.second.Player().UserId, EUnitGradeType::Rare, wins);
    });
}

TEST(SilentDropAt, UnitWonOnASpinningWheelArrivesOnce) {
    ScreenLog screens;
    CoOp battle(1, nullptr, &screens);
    SpinAndWin(battle, screens);
    battle.Run(0.5f);
    Outage(battle.second, RealSeconds(5)).PlayThrough(battle);
    battle.Run(1);
    EXPECT_EQ(battle.second.Do([&] { return battle.second.Player().GetCount(); }), 1);
}

TEST(SilentDropAt, UnitWonForAFullBoardIsPaidOut) {
    ScreenLog screens;
    CoOp battle(1, nullptr, &screens);
    SpinAndWin(battle, screens);
    while (battle.second.Do([&] { return !battle.second.Player().IsBoardFull(); })) battle.second.Summon(5003);
    battle.Run(0.5f);
    float before = battle.second.Do([&] { return battle.second.Player().SpecialPoint.Get(); });
    Outage(battle.second, RealSeconds(5)).PlayThrough(battle);
    battle.Run(1);
    EXPECT_EQ(battle.second.Do([&] { return battle.second.Player().SpecialPoint.Get(); }), before + 1);
}

TEST(SilentDropAt, RejoinerDoesNotCountADyingMonster) {
    CoOp battle;
    battle.first.Do([] { Waves().IsPauseWave = true; });
    Monster& monster = battle.first.Send(1001);
    battle.first.Do([&] {
        Kill(monster);
        // Keeps the dead monster on the field for 10 seconds, longer than the outage, so it is
        // still there when the guest rejoins.
        monster.DestroyTimer = NetTickTimer::CreateFromSeconds(monster.Runner(), 10);
    });
    Outage(battle.second, RealSeconds(2)).PlayThrough(battle);
    EXPECT_EQ(battle.second.Monsters(), 0);
}

TEST(SilentDropAt, RejoinKeepsTheProgressTowardsAvatars) {
    CoOp battle;
    battle.second.Summon(5003);
    battle.second.Do([&] { battle.second.Player().AddProfileValue(5003, 7); });
    battle.Run(1);
    Outage(battle.second, PastTheTimeout).PlayThrough(battle);
    auto progress = battle.second.Do([&] { return battle.second.Player().ToPlayerContext().profileUnlockInfos[5003]; });
    // Restoring the unit must not count as another spawn.
    EXPECT_EQ(progress.spawnCount, 1);
    EXPECT_EQ(progress.value, 7);
}

TEST(SilentDropAt, RejoinerTakesOverFromAPartnerWhoLeavesWhileItLoads) {
    CoOp battle;
    battle.first.Do([] { Waves().IsPauseWave = true; });
    battle.first.Summon(3007);
    Monster& monster = battle.first.Send(1001, 1e7f);
    int64_t wounded = monster.MaxHp / 2;
    monster.CurrentHp = wounded;
    int monsterId = monster.ActorId();
    battle.Run(1);
    battle.second.Disconnect();
    battle.Run(1);

    // Loading takes 40 steps and the partner leaves after 20, so the rejoiner is left alone in the
    // middle of it.
    battle.second.loadingSteps = 40;
    battle.second.Rejoin();
    for (int step = 0; step < 20; ++step) battle.Step();
    battle.first.Disconnect();
    ASSERT_TRUE(battle.RunUntil([&] { return battle.second.Started(); }, 5));
    battle.Run(1);
    battle.second.Do([&] {
        EXPECT_TRUE(std::ranges::all_of(Game().Runner().Objects(), &NetObject::Mine));
        // The unit may have hit it meanwhile, but a monster that was set up anew would be back at
        // full health.
        EXPECT_LE(Controllers::GetOrNew<ActorContainer>().GetUnit(monsterId)->CurrentHp, wounded);
    });

    battle.first.Rejoin();
    ASSERT_TRUE(battle.RunUntil([&] { return battle.first.Started(); }, 5));
    battle.Run(1);
    EXPECT_EQ(battle.Differences(), "");
    ExpectFreshStats(battle.first);
}

TEST(HostChange, NewcomerBonusIsPaidOnce) {
    struct SlowStart final : BattleScreens {
        // Holds the partner's start back for a second, so that the host can change after the
        // newcomer has started but before the partner has.
        Task<> Show() override { co_await Delay(RealSeconds(1)); }
    } screens;
    match::Plan beginner = CoOp::Seat(0), partner = CoOp::Seat(1, 1, &screens);
    beginner.players[0].isFirstEnter = partner.players[1].isFirstEnter = true;
    CoOp battle(beginner, partner, false);
    ASSERT_TRUE(battle.RunUntil([&] { return battle.first.Started(); }, 10));
    battle.first.Do([] { Game().Runner().SetMaster(Game().Runner().Players().back()); });
    battle.Run(3);
    ASSERT_TRUE(battle.second.Started() && battle.second.Do([] { return Game().Mine(); }));
    // Two payments would make the difference 400.
    EXPECT_EQ(battle.second.Player().Point, battle.first.Player().Point + 200);
}

}  // namespace
