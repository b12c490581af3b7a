// Tests of every kind of monster: stats, movement, debuff markers and death.
#include <gtest/gtest.h>

#include "Battle/Field/Bars.h"
#include "Battle/Field/Buffs.h"
#include "Battle/Field/Map.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/UnitHelper.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Engine/Ui/Image.h"
#include "Engine/Ui/Label.h"
#include "Ring.h"

namespace {

constexpr int Boss = 1003;

TEST(Monster, HitPointsGrowWithItsLevel) {
    Match match;
    const Table::Monster& row = *Table::Monster::Get(Boss);
    EXPECT_EQ(match.Send(Boss, 0).MaxHp, row.Hp);
    Monster& boss = match.Send(Boss, 2.5f);
    // Level 2.5 adds two and a half times PlusHp. Multiplying before dividing loses nothing early:
    // a PlusHp of 100 gives 250 more.
    EXPECT_EQ(boss.CurrentHp, row.Hp + row.PlusHp * 5 / 2);
    // Unlike the hit points, the defense has no part that depends on the level.
    EXPECT_EQ(boss.Defense(),
              boss.WaveGroup().DefenseIncrease + static_cast<float>(row.Defense + boss.WaveTableData().Defense));
}

TEST(Monster, AppliesBossAndStunFactorsAndResistsPercentDamage) {
    Ring ring;
    Monster& boss = ring.Send(Boss);
    // The two extra factors are for bosses and for stunned targets: the same hit does 100 to a
    // plain monster, 100 * 1.5 = 150 to a boss and 150 * 2 = 300 to a stunned boss.
    UnitDamageWrapper hit{.Damage = 100, .Extra = {1.5f, 2}, .AttackType = Magical};
    EXPECT_EQ(ring.monster.TakeDamage(hit).damage, 100);
    EXPECT_EQ(boss.TakeDamage(hit).damage, 150);
    boss.Buff().Add<Debuff_Stun>(1, 0);
    EXPECT_EQ(boss.TakeDamage(hit).damage, 300);

    boss.CurrentHp = 1000;
    // The resistances of the monster and of its wave group are added before they apply: 20 and 30
    // would leave 0.5, and so 250 of the 500.
    float rest = 1 - (boss.TableData().PercentDamageResistance + boss.WaveGroup().PercentDamageResistance) / 100;
    EXPECT_NEAR(UnitHelper::GetCurrentHpDamage(boss, 0.5f), 500 * rest, 1);
    EXPECT_NEAR(UnitHelper::GetMaxHpDamage(boss, 0.5f), 500'000 * rest, 1);
}

TEST(Monster, WalksAtAFifthOfItsSpeedAndShowsDebuffMarkers) {
    Watcher watcher;
    Ring ring(1005, {.screens = &watcher});
    Monster& monster = ring.monster;
    // The monster does not run at once, and standing time would spoil the first measurement.
    ring.Lasts([&] { return !monster.IsRun(); });
    monster.Status_MoveSpeed = UnitStatusData{.baseValue = 10};
    auto walked = [&] {  // The distance in one game second.
        // PathAmount is a fraction of the path, so the difference is multiplied by the path's
        // length to get a distance.
        float from = monster.PathAmount;
        ring.Ticks(40);
        return (monster.PathAmount - from) * ring.unit.GetPath()->Length();
    };
    auto marks = [&] {
        const Node& scene = *monster.SceneObject();
        return std::pair(scene.FindBelow("slow")->Active(), scene.FindBelow("stun")->Active());
    };
    EXPECT_NEAR(walked(), 2, 0.06);
    EXPECT_EQ(marks(), std::pair(false, false));

    // The strength at which a slow takes half of the speed, derived from the tables so that new
    // values there do not break the test. Negated, it adds half: a distance of 2 becomes 1 or 3.
    float halves =
        100 / Table::GameConfig::Get().MoveSpeedEfficiency / monster.WaveGroup().MoveSpeedResistancePercentage();
    monster.Buff().AddReplace<Debuff_Slow>("slow", 0, 0, {halves});
    EXPECT_NEAR(walked(), 1, 0.03);
    monster.Buff().AddReplace<Debuff_Stun>("stun", 0, 0);
    EXPECT_EQ(walked(), 0);
    EXPECT_EQ(marks(), std::pair(true, true));

    // Slow and stun must go first, or the haste would be measured on top of them.
    monster.Buff().ClearAll();
    monster.Buff().AddReplace<Debuff_Slow>("haste", 0, 0, {-halves});
    EXPECT_NEAR(walked(), 3, 0.09);
}

TEST(Monster, SlidesInsteadOfJumpingWhenTheGuestLearnsOfItsStun) {
    Watcher watcher;
    CoOp battle(1, nullptr, &watcher);
    battle.first.Do([] { WaveController::Instance()->IsPauseWave = true; });
    battle.first.lag = battle.second.lag = 10;
    Monster& monster = battle.first.Send(1001, 1e6f);
    battle.Run(3);
    // Each client has its own object for the monster; the shared actor id leads to the guest's.
    auto* copy = battle.second.Do(
        [&] { return dynamic_cast<Monster*>(Controllers::GetOrNew<ActorContainer>().GetUnit(monster.ActorId())); });
    float longest = 0;
    for (int step = 0; step < 120; ++step) {
        // 20 steps are a third of a second. Because of the lag the guest's copy walks on for a
        // while after the stun and ends up too far ahead; the other 100 steps leave it time to
        // slide back.
        if (step == 20) battle.first.Do([&] { monster.Buff().Add<Debuff_Stun>(5, 0); });
        Vec2 before = copy->Position();
        battle.Step(RealSeconds(1.0 / 60));
        longest = std::max(longest, glm::distance(before, copy->Position()));
    }
    EXPECT_LT(longest, 0.1f);
    // In the end the copy must stand exactly where the host's path values put it.
    EXPECT_EQ(copy->Position(), battle.second.Do([&] {
        return InGameController::Instance()->GetPath(monster.PathIndex)->GetPosition(monster.PathAmount);
    }));
}

TEST(Monster, DiesOnceWhenKnockedOffTheField) {
    Ring ring;
    // Kept as a Ref because it turns empty when the monster is gone, which the wait below relies
    // on.
    Ref<Monster> monster = ring.monster;
    monster->Rpc_Homerun(Ref<UnitBase>(ring.unit));
    EXPECT_FALSE(monster->DestroyTimer->IsRunning()) << "it has hit points";
    monster->TakeDamage({.Damage = 1'000'000, .SourceActorId = ring.unit.ActorId()});
    // The damage has already counted as the kill, so the flight must not add another one.
    monster->Rpc_Homerun(Ref<UnitBase>(ring.unit));
    EXPECT_EQ(ring.match.Kills(), 1);
    EXPECT_EQ(ring.match.Monsters(), 0);
    // About 120 ticks, three seconds at 40 ticks each, pass between leaving the count and the end
    // of the object.
    EXPECT_NEAR(ring.Lasts([&] { return static_cast<bool>(monster); }), 120, 2);
    EXPECT_EQ(ring.match.Kills(), 1);
}

TEST(Monster, HomeRunFlightStopsAfterASecond) {
    Watcher watcher;
    Ring ring(1005, {.screens = &watcher});
    ring.monster.TakeDamage({.Damage = 1'000'000});
    Vec2 from = ring.monster.Position();
    ring.monster.Rpc_Homerun(Ref<UnitBase>(ring.unit));
    // 100 ticks are two and a half seconds, well beyond the flight, so the distance also shows
    // that the monster has stopped.
    ring.Ticks(100);
    EXPECT_NEAR(glm::distance(ring.monster.Position(), from), 10, 0.6);
}

// A match for one player with a challenge boss in it, which is also the Watcher of that match.
// Bases are constructed before members, so `this` can be handed to `match`, and `match` is
// declared first because the row and the boss need a running battle.
struct Challenge : Watcher {
    Match match{{.screens = this}};
    const Table::ChallengeMonster& row = *Table::ChallengeMonster::Get(1, 0);
    Ref<ChallengeMonster> boss;

    Challenge() {
        // The boss arrives through the callback and nobody awaits the spawn, so `boss` may be
        // empty until the step below has run.
        UnitSpawnHelper::SpawnMonster(1, row.MonsterId, 1, 0, [this](Monster& made) {
            boss = dynamic_cast<ChallengeMonster&>(made);
            boss->SetUpChallenge(match.Player(), row);
        }).Detach();
        match.Step();
    }
};

TEST(Monster, AChallengeCountsDownAndIsLostAtItsEnd) {
    Challenge c;
    NetPlayer& player = c.match.Player();
    EXPECT_TRUE(player.IsRunningChallengeBoss);
    float points = player.SpecialPoint, coins = player.Point;
    c.boss->TakeDamage({.Damage = 1, .SourceActorId = c.match.Summon(1001).ActorId()});
    c.boss->ChallengeMonsterTimer = 12.5f;
    // A step of no length updates the display without moving the timer, so the text can be
    // compared exactly.
    c.match.Step(RealSeconds(0));
    Node& alert = *c.boss->SceneObject()->FindBelow("alert");
    EXPECT_EQ(alert.GetBelow<Label>()->Text(), "12.5s");
    EXPECT_FLOAT_EQ(alert.GetBelow<HpBar>()->Amount(), 12.5f / c.row.Duration);
    c.boss->ChallengeMonsterTimer = 0.1f;
    c.match.Run(0.5f);
    EXPECT_FALSE(player.IsRunningChallengeBoss);
    EXPECT_FALSE(IsValid(c.boss.Get())) << "it can no longer be targeted";
    // A loss sets the row's own cooldown for failures; a win takes the cooldown of the next row
    // instead.
    EXPECT_EQ(player.ChallengeBossCooltime->TargetCount, c.row.FailedCooltime);
    EXPECT_EQ(player.SpecialPoint, points);
    EXPECT_EQ(player.Point, coins);
    EXPECT_EQ(player.TotalKillBoss + Match::Controller().KillBossCount, 0);
    EXPECT_EQ(std::ranges::count(c.match.commands, WireName<InGame_KillBoss>()), 0);
}

TEST(Monster, AChallengeWonInTheLastMomentPays) {
    Challenge c;
    NetPlayer& player = c.match.Player();
    float points = player.SpecialPoint;
    c.boss->ChallengeMonsterTimer = 0.1f;
    c.boss->TakeDamage({.Damage = c.boss->MaxHp});
    // Runs far past the 0.1 seconds that were left, so a timer that went on after the death would
    // turn the win into a loss.
    c.match.Run(3);
    EXPECT_GE(player.SpecialPoint, points + c.row.Parameters[0]);  // A mission may pay extra.
    EXPECT_EQ(player.ChallengeBossCooltime->TargetCount, c.row.Next->Cooltime);
}

TEST(Monster, PooledModelKeepsNoTintFromItsDeath) {
    struct : BattleScreens {
        bool Watched() const override { return true; }
    } screens;
    Match match({.screens = &screens});
    // Keeps the waves from sending monsters that could take the pooled model in between.
    WaveController::Instance()->IsPauseWave = true;
    for (int i = 0; i < 3; ++i) {
        Monster& monster = match.Send(1001);
        match.Run(1);
        EXPECT_EQ(monster.SceneNode().GetBelow<Image>()->color, Color(1, 1, 1)) << "monster " << i;
        monster.SetRandomColor();
        EXPECT_NE(monster.SceneNode().GetBelow<Image>()->color, Color(1, 1, 1));
        monster.TakeDamage({.Damage = 1'000'000});
        // 120 frames of 0.016 make 1.92 seconds, in which the body goes and its model returns to
        // the pool for the next round.
        for (int frame = 0; frame < 120; ++frame) match.Step(RealSeconds(0.016));
    }
}

TEST(Monster, RewardMonsterPaysAndHealsAtZeroHp) {
    Ring ring;
    const auto& config = Table::RewardMonsterConfig::Get();
    Monster& pig = ring.Send(config.UnitId);
    const NetPlayer& player = ring.match.Player();
    float coins = player.Point, special = player.SpecialPoint, level = pig.Level;
    for (int i = 0; i < 20; ++i) pig.TakeDamage({.Damage = 2'000'000});
    EXPECT_EQ(pig.CurrentHp, pig.MaxHp);
    EXPECT_EQ(pig.Level, level + 20);
    // A payment is either coins or special points. Dividing each sum by the size of one payment
    // gives their number: 15 of one kind and 5 of the other make 20, one for each hit.
    EXPECT_EQ((player.Point - coins) / config.GivePoint + (player.SpecialPoint - special) / config.GiveSpecialPoint,
              20);
}

}  // namespace
