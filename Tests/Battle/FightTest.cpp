/*
 * Checks the rules of combat against a simulated match: stats, damage, critical hits, defence,
 * buffs, stuns, targeting, attack timing, memory use, and the texts of skills and relics. Many
 * tests build a Ring, which joins a match with one unit and one monster, write the stats they need
 * straight onto those two, advance the match by ticks, and compare the outcome with numbers worked
 * out by hand. Tests that need the unit to attack on its own set IsStarted on the shared
 * InGameController, and some pause the waves through the shared WaveController. Ticks advances a
 * fixed number of steps, while Lasts counts how many steps a condition holds, so durations are
 * checked in ticks.
 */
#include <gtest/gtest.h>
#include <malloc.h>
#include <sanitizer/allocator_interface.h>

#include "Battle/Field/Board.h"
#include "Battle/Field/Buffs.h"
#include "Battle/Field/Map.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Skills/Skill.h"
#include "Battle/Units/Monster.h"
#include "Battle/Units/UnitModules.h"
#include "Battle/Units/UnitTexts.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Skills.h"
#include "Data/Tables/Waves.h"
#include "Data/Well512.h"
#include "Ring.h"

namespace {

TEST(Fight, StatsFollowLevelAndAbilities) {
    // Unit 1001 unlocks damage +20% at level 3, speed +15% at 9, critical damage +30% at 12, and +25% of both at 15.
    struct Case {
        int level;
        float damage, speed, critical;
    };
    for (const Case& each :
         {Case{1, 1, 1, 0}, {2, 1, 1, 0}, {3, 1.2f, 1, 0}, {9, 1.2f, 1.15f, 0}, {15, 1.45f, 1.4f, 0.3f}}) {
        match::Plan plan;
        plan.players[0].units = {{1001, each.level, 0}};
        Match match(plan);
        const PlayerUnit& unit = match.Summon(1001);
        const Table::PlayerUnit& row = unit.TableData();
        // Level 1 is the untrained base, so a unit of level 3 has gained the upgrade amount twice.
        float trained = row.AttackDamage + row.UpgradeAttackDamage * static_cast<float>(each.level - 1);
        EXPECT_FLOAT_EQ(unit.AttackDamage(), trained * each.damage) << each.level;
        EXPECT_FLOAT_EQ(unit.AttackSpeed(), row.AttackSpeed * each.speed) << each.level;
        // The table holds critical damage as a percentage and the unit holds it as a fraction. The
        // ability bonus is added to that fraction rather than multiplied with it.
        EXPECT_FLOAT_EQ(unit.Status_CriticalDamage, Table::GameConfig::Get().CriticalDamage / 100 + each.critical);
    }
}

// Fractions are dropped: 123 * 1.25 = 153.75 deals 153. 16'777'217 is 2^24 + 1, the first whole
// number a float cannot hold, so it comes out one lower. 3'000'000'000 exceeds a 32-bit int and is
// held at its maximum.
TEST(Fight, DamageIsRoundedAndClamped) {
    struct Case {
        int64_t damage;
        float more, chance;
        int64_t dealt;
    };
    for (const Case& each : {Case{100, 0.5f, 100, 150},
                             {123, 0.25f, 100, 153},
                             {123, 0.25f, 0, 123},
                             {16'777'217, 0, 0, 16'777'216},
                             {3'000'000'000, 0, 0, 2'147'483'647}}) {
        UnitDamageContext request{.Damage = each.damage, .CriticalDamage = each.more, .CriticalChance = each.chance};
        // Chances of 100 and 0 settle the critical roll in advance, so the seed 7 has no influence
        // on these results.
        EXPECT_EQ(request.ToWrapper(7).Damage, each.dealt);
        EXPECT_EQ(request.ToWrapper(7).DamageType, each.chance > 0 ? DamageNormal | DamageCritical : DamageNormal);
    }
}

TEST(Fight, DamageGrowsWithUpgradesBonusesAndCoins) {
    Ring ring;
    NetPlayer& player = ring.match.Player();
    // The three parts combine as (80 + 20) * 1.5 = 150.
    ring.unit.Status_AttackDamage = UnitStatusData{.baseValue = 80, .increaseValue = 20, .increaseMultiply = 1.5f};
    EXPECT_FLOAT_EQ(ring.unit.AttackDamage(), 150);
    ring.unit.AttackDamagePercentage = 0.2f;
    player.GlobalAttackDamage = 0.5f;
    ring.Ticks(2);
    // The player's global bonus is itself enlarged by the unit's own percentage: 0.5 * 1.2 = 0.6,
    // so 150 becomes 240. The unit's 20% is not a bonus of its own here.
    EXPECT_FLOAT_EQ(ring.unit.AttackDamage(), 150 * (0.5f * 1.2f + 1));

    ring.unit.Status_AttackSpeed = UnitStatusData{.baseValue = 6};
    EXPECT_FLOAT_EQ(ring.unit.AttackSpeed(), 6);
    player.GlobalAttackSpeed = 0.5f;
    ring.Ticks(2);
    EXPECT_FLOAT_EQ(ring.unit.AttackSpeed(), 8);  // Capped; it would be 9.
}

// The skill percentage raises DamageSkill only, so 100 becomes 120 there and stays 100 for normal
// and constant damage. An attack with the Magical flag gets no critical chance, even when it is
// also Physical, unless the critical is forced, which sets the chance to 100.
TEST(Fight, DamageContextDependsOnTheHitType) {
    Ring ring;
    ring.unit.Status_CriticalChance = 30;
    ring.unit.Status_CriticalDamage = 0.5f;
    ring.unit.SkillDamagePercentage = 1.2f;
    struct Case {
        int type, attack;
        bool forced;
        int64_t damage;
        float chance;
    };
    for (const Case& each : {Case{DamageNormal, Physical, false, 100, 30},
                             {DamageNormal, Magical, false, 100, 0},
                             {DamageNormal, Physical | Magical, false, 100, 0},
                             {DamageSkill, Physical, false, 120, 30},
                             {DamageConstant, Physical, false, 100, 30},
                             {DamageSkill, Magical, true, 120, 100}}) {
        auto request = ring.unit.MakeDamageContext(100, each.type, each.attack, each.forced);
        EXPECT_EQ(request.Damage, each.damage);
        EXPECT_EQ(request.CriticalChance, each.chance);
    }
    auto request = ring.unit.MakeDamageContext(101, DamageNormal, Physical, false);
    for (int seed = 0; seed < 20; ++seed) {  // A critical hit deals 50% more.
        // Repeats the roll ToWrapper makes: the first percentage drawn from a generator with the
        // same seed, critical when it is at most the chance. A change in the number or order of
        // draws inside ToWrapper breaks this match. A critical of 101 gives 151.5, dealt as 151.
        bool critical = Well512(seed).NextPercentage() <= 30;
        EXPECT_EQ(request.ToWrapper(seed).Damage, critical ? 151 : 101);
        EXPECT_EQ(request.ToWrapper(seed).Is(DamageCritical), critical);
    }
}

TEST(Fight, RelicPaysForItsShareOfCriticalHits) {
    match::Plan plan;
    plan.players[0].relics = {{10026, 10}};  // 12%
    Ring ring(1005, plan);
    ring.unit.Status_CriticalChance = 20;
    auto request = ring.unit.MakeDamageContext(Physical | Melee);
    float before = ring.match.Player().Point;
    int criticals = 0;
    for (int tick = 0; tick < 4000; ++tick) {
        auto hit = request.ToWrapper(ring.unit.Seed());  // As a melee unit hits on the host.
        criticals += hit.Is(DamageCritical);
        ring.monster.TakeDamage(hit);
        ring.Ticks(1);
    }
    EXPECT_NEAR((ring.match.Player().Point - before) / static_cast<float>(criticals), 0.12f, 0.03f);
}

// A defence of 100 halves a hit, 0 leaves it unchanged, and negative defence strengthens it, up to
// 1.5 times at -100.
TEST(Fight, DefenceWeakensPhysicalHits) {
    EXPECT_FLOAT_EQ(Monster::CalculateEfficiencyPercentage(100, 1), 0.5f);
    EXPECT_FLOAT_EQ(Monster::CalculateEfficiencyPercentage(0, 1), 1);
    EXPECT_FLOAT_EQ(Monster::CalculateEfficiencyPercentage(-100, 1), 1.5f);
    Ring ring;
    // Dividing by the configured efficiency makes the effective defence exactly 100 whatever the
    // table says, so 101 physical damage becomes 50.5 and is dealt as 50. Magical damage ignores
    // defence.
    ring.monster.DefenseBase = 100 / Table::GameConfig::Get().DefenseEfficiency;
    EXPECT_EQ(ring.monster.TakeDamage({.Damage = 101, .AttackType = Physical}).damage, 50);
    EXPECT_EQ(ring.monster.TakeDamage({.Damage = 101, .AttackType = Magical}).damage, 101);
    // Taking away twice the base leaves the defence at minus its base, an effective -100, so 100
    // damage becomes 150.
    ring.monster.Buff().AddReplace<Debuff_Defense>("test", 0, 0, {2 * ring.monster.DefenseBase});
    EXPECT_EQ(ring.monster.TakeDamage({.Damage = 100, .AttackType = Physical}).damage, 150);
    EXPECT_EQ(ring.monster.CurrentHp, 1'000'000 - 50 - 101 - 150);
}

// Buffs under different keys add to one multiplier, 1 + 0.3 + 0.3 = 1.6, and ending one must take
// away just its own share.
TEST(Fight, BonusesAddUpAndAreFullyRemoved) {
    Ring ring;
    auto damage = [&] { return ring.unit.Status_AttackDamage->increaseMultiply; };
    BuffModule& buffs = ring.unit.Buff();
    buffs.AddReplace<Buff_AttackDamage>("one", 0, 0, {0.3f});
    buffs.AddReplace<Buff_AttackDamage>("two", 0, 0, {0.3f});
    EXPECT_FLOAT_EQ(damage(), 1.6f);
    buffs.EndBuffObject("one");
    EXPECT_FLOAT_EQ(damage(), 1.3f);
    buffs.EndBuffObject("two");

    ring.unit.BuffPercentage = 1.5f;  // Its buffs are 50% stronger, and are removed at the strength they were applied.
    buffs.AddReplace<Buff_AttackDamage>("own", 0, ring.unit.ActorId(), {0.2f});
    // The strength is reset while the buff is still active. It was applied as 0.2 * 1.5 = 0.3, so
    // if ending it worked the amount out again, only 0.2 would be removed and the multiplier would
    // stay at 1.1.
    ring.unit.BuffPercentage = 1;
    EXPECT_FLOAT_EQ(damage(), 1.3f);
    buffs.EndBuffObject("own");
    EXPECT_FLOAT_EQ(damage(), 1);

    // Stacks multiply the power: 0.2 at two stacks beats 0.3 at one, and 0.1 does not.
    buffs.AddReplace<Buff_AttackDamage>("same", 0, 0, {0.3f});
    buffs.AddReplace<Buff_AttackDamage>("same", 0, 0, {0.1f});
    EXPECT_FLOAT_EQ(damage(), 1.3f);
    // The comparison counts stacks, so 0.2 * 2 = 0.4 replaces 0.3, whereas 0.1 * 2 = 0.2 did not.
    // The multiplier still gains the plain 0.2, not the stacked 0.4.
    buffs.AddReplace<Buff_AttackDamage>("same", 0, 0, {0.2f});
    EXPECT_FLOAT_EQ(damage(), 1.2f);
}

TEST(Fight, BuffsOfOneTypeEndTogetherAndCanBeRefused) {
    Ring ring;
    BuffModule& buffs = ring.monster.Buff();
    buffs.Add<Debuff_Slow>(0, 0, {20});
    buffs.Add<Debuff_Stun>(5, 0);
    buffs.AddReplace<Buff_SpRegen>("aura", 0, 0, {1});
    buffs.ClearBuffType(BuffType::Debuff);
    // The sum checks two things at once: the slow is gone and so is the stun, although its five
    // seconds have not passed.
    EXPECT_EQ(ring.monster.DecreaseMoveSpeed + static_cast<float>(ring.monster.IsStun->RefCount), 0);
    EXPECT_TRUE(buffs.HasBuff("aura"));
    // While this flag is set, new buffs are refused, debuffs included.
    buffs.IsDisableBuff = true;
    buffs.Add<Debuff_Slow>(0, 0, {20});
    EXPECT_EQ(ring.monster.DecreaseMoveSpeed, 0.0f);
}

// Stuns added without a key are counted separately, and the monster stays stunned until the count
// is back at 0. A duration is multiplied by the source's StunPercentage and by the resistance
// factor of the wave group, so the longer stun here lasts 1 * 1.5 * resistance seconds.
TEST(Fight, StunsOverlapAndScaleWithSourceAndTarget) {
    Ring ring;
    auto stunned = [&] { return ring.monster.IsStun->RefCount > 0; };
    float resistance = ring.monster.WaveGroup().StunResistancePercentage();
    ring.unit.StunPercentage = 1.5f;
    ring.monster.Buff().Add<Debuff_Stun>(1, ring.unit.ActorId());
    ring.monster.Buff().Add<Debuff_Stun>(0.2f, 0);
    EXPECT_EQ(ring.monster.IsStun->RefCount, 2);
    EXPECT_NEAR(ring.Lasts(stunned), 1.5 * resistance * Runner::TickRate, 2);

    ring.monster.Buff().AddReplace<Debuff_Stun>("own", 0.5f, 0);  // The longer duration wins.
    ring.Ticks(10);
    ring.monster.Buff().AddReplace<Debuff_Stun>("own", 0.1f, 0);
    // Using the key again keeps a single stun. The shorter one must not cut the first short, so
    // what remains is the first duration less the 10 ticks already spent.
    EXPECT_EQ(ring.monster.IsStun->RefCount, 1);
    EXPECT_NEAR(ring.Lasts(stunned), 0.5 * resistance * Runner::TickRate - 10, 2);

    ring.monster.Buff().AddReplace<Debuff_Slow>("slow", 0, 0, {20.3f});
    ring.monster.Buff().AddReplace<Debuff_Slow>("other", 0, 0, {0.1f});
    ring.monster.Buff().EndBuffObject("slow");
    ring.monster.Buff().EndBuffObject("other");
    // The comparison is exact on purpose. Adding 20.3 and 0.1 as floats and subtracting them again
    // can leave a tiny remainder, which would slow the monster for good.
    EXPECT_EQ(ring.monster.DecreaseMoveSpeed, 0.0f);
}

TEST(Fight, DamageOverTimeEndsAfterItsLastHit) {
    Ring ring;
    // The parameters are 100 damage, 3 hits and 0.5 seconds between hits, which is 30 ticks. After
    // 31 ticks one hit has landed, and the other two need about 60 more. The duration of 0 does
    // not end the debuff early; it goes when its hits are used up.
    ring.monster.Buff().AddReplace<Debuff_Skill_4001>("Debuff_Skill_4001", 0, ring.unit.ActorId(), {100, 3, 0.5f});
    auto burns = [&] { return ring.monster.Buff().HasBuff("Debuff_Skill_4001"); };
    ring.Ticks(31);
    EXPECT_EQ(ring.monster.CurrentHp, 1'000'000 - 100);
    EXPECT_NEAR(ring.Lasts(burns), 60, 3);
    EXPECT_EQ(ring.monster.CurrentHp, 1'000'000 - 300);
    EXPECT_EQ(ring.monster.IsStun->RefCount, 0);
}

// Once a monster is dead, a further hit reports 0 damage and must not count a second kill.
TEST(Fight, OnlyTheFirstLethalHitKills) {
    Ring ring;
    ring.monster.CurrentHp = 100;
    EXPECT_FALSE(ring.monster.TakeDamage({.Damage = 99}).killed);
    EXPECT_TRUE(ring.monster.TakeDamage({.Damage = 1, .SourceActorId = ring.unit.ActorId()}).killed);
    EXPECT_EQ(ring.monster.TakeDamage({.Damage = 1}).damage, 0);
    EXPECT_EQ(ring.match.Kills(), 1);
}

TEST(Fight, AttackIntervalRestartsAfterACancel) {
    Ring ring;
    ring.unit.Status_AttackRange = 100;
    ring.unit.Status_AttackSpeed = UnitStatusData{.baseValue = 2};
    int period = NetworkRunnerExtensions::GetTick(ring.unit.Runner(), 0.5f), last = 0;
    std::vector<int> begun;
    // Records the tick of each new attack by noting when AttackTick changes. The list is emptied
    // on every call but last is kept, so an attack already seen is not recorded again.
    auto watch = [&](int ticks) {
        begun.clear();
        for (; ticks > 0; --ticks) {
            ring.Ticks(1);
            if (std::exchange(last, ring.unit.AttackTick.Get()) != ring.unit.AttackTick) begun.push_back(last);
        }
    };
    InGameController::Instance()->IsStarted = true;
    watch(4 * period);
    ASSERT_GE(begun.size(), 3u);
    for (size_t i = 1; i < begun.size(); ++i) EXPECT_EQ(begun[i] - begun[i - 1], period);
    // Stops partway through an interval, so that the cancel comes while the unit would still be
    // waiting for its next attack.
    ring.Ticks(period - 7);
    ring.unit.Attack().Cancel();
    watch(2 * period);
    ASSERT_GE(begun.size(), 2u);
    // The right-hand side is the first tick watched after the cancel. The attack must begin at
    // once instead of waiting out the old interval, and the one after it must come a full period
    // later.
    EXPECT_EQ(begun[0], ring.unit.Runner().Tick() - 2 * period + 1);
    EXPECT_EQ(begun[1] - begun[0], period);
}

TEST(Fight, BossesAreTargetedFirst) {
    Ring ring;
    int boss = 0;
    for (const auto& row : Table::Monster::Items())
        if (row.IsBoss && !boss) boss = row.Id;
    // The boss arrives after 70 other monsters, all within the range of 100, so it cannot be
    // chosen merely for being the oldest.
    for (int older = 0; older < 70; ++older) ring.Send();
    Monster& big = ring.match.Send(boss);
    ring.unit.Status_AttackRange = 100;
    EXPECT_EQ(ring.unit.Target().FindTarget(), &big);
    // Priority does not override range: with nothing in reach there is no target, not even the
    // boss.
    ring.unit.Status_AttackRange = 0.1f;
    EXPECT_EQ(ring.unit.Target().FindTarget(), nullptr);
}

TEST(Fight, UnitsKeepTheirPaceInTheMiddleOfTheBoard) {
    constexpr int Crowd = 50, Seconds = 10;
    for (int id : {1003, 1005}) {  // From there, they only just reach the path.
        Ring ring(id);
        WaveController::Instance()->IsPauseWave = true;
        // Spreads the monsters evenly along the path, from 0 to 0.98 of its length, so that some
        // part of the crowd is always near the stretch the unit can reach.
        for (int i = 0; i < Crowd; ++i) ring.Send().PathAmount = static_cast<float>(i) / Crowd;
        for (int cell : {4, 7, 10, 13}) {
            ring.unit.Move(cell, 0, {0, 0, 0}, false, true);
            int before = ring.unit.AttackCount;
            InGameController::Instance()->IsStarted = true;
            ring.Ticks(Seconds * Runner::TickRate);
            InGameController::Instance()->IsStarted = false;
            // Ten seconds must bring at least nine attacks. The one missing allows for an attack
            // that has not begun when the count stops.
            EXPECT_GE(ring.unit.AttackCount - before, Seconds - 1) << id << " in cell " << cell;
        }
    }
}

TEST(Fight, ActiveSkillNeedsFullSpAndIsCancelledByAMove) {
    Ring ring(4004);
    PlayerUnit& unit = ring.unit;
    // One point short of the maximum is not enough to make the active skill ready.
    unit.CurrentSp = unit.MaxSp - 1;
    unit.Skill().RunSkill(ring.monster, 1);
    EXPECT_FALSE(unit.IsReadyActiveSkill);
    unit.Skill().Cancel();
    unit.CurrentSp = unit.MaxSp.Get();
    unit.Skill().RunSkill(ring.monster, 1);
    EXPECT_EQ(unit.Skill().GetSkillAnimation(), EUnitAnimation::Skill_3);

    // Starts the unit 3 to the left of its destination. At a speed of 2 that takes 1.5 seconds, or
    // 90 ticks.
    unit.SetPosition(unit.GetMovePosition(1, {0, 0}, false) - Vec2(3, 0));
    unit.Status_MoveSpeed = UnitStatusData{.baseValue = 2};
    unit.Move(1, 0, {0, 0, 0}, false, false);
    EXPECT_NEAR(ring.Lasts([&] { return !unit.IsRun(); }), 90, 1);
    EXPECT_EQ(unit.Position(), unit.BoardCenterPosition());
    // The move broke off the skill before it was paid for, so the SP is still full and the skill
    // can be used again.
    EXPECT_GE(unit.CurrentSp, unit.MaxSp);

    unit.Skill().RunSkill(ring.monster, 1);
    // IsRun stays false while the skill plays, so this waits for its end. Uninterrupted, the skill
    // uses up the SP.
    ring.Lasts([&] { return !unit.IsRun(); });
    EXPECT_LT(unit.CurrentSp, 1);
}

TEST(Fight, Unit4004PicksItsCriticalAttackOneTimeInThree) {
    Ring ring(4004);
    int first = 0;
    for (int i = 0; i < 300; ++i) {
        ring.Ticks(1);
        first += ring.unit.ChooseAttackAnimation() == EUnitAnimation::Attack_1;
    }
    // One in three of 300 picks is 100, with a standard deviation of about 8, so 25 allows roughly
    // three deviations.
    EXPECT_NEAR(first, 100, 25);
}

// The furthest point of its path at which the unit, in its present cell, attacks a monster.
float FurthestInSight(const PlayerUnit& unit) {
    // Tries 100 points from 0 to 0.99 of the path and keeps the most distant one within 1.1 times
    // the attack range, the earliest on a tie. If none is in reach the result is 0, the start of
    // the path.
    const PathObject& path = *unit.GetPath();
    float furthest = 0, most = 0;
    for (int step = 0; step < 100; ++step) {
        float amount = static_cast<float>(step) / 100;
        float away = glm::distance(path.GetPosition(amount), unit.BoardCenterPosition());
        if (away <= most || away > unit.Status_AttackRange * 1.1f) continue;
        most = away;
        furthest = amount;
    }
    return furthest;
}

TEST(Fight, EveryUnitHitsWhatItAttacksFromEveryPlace) {
    // Created before the loop because the unit table is read before the first Ring exists.
    Match tables;
    for (const Table::PlayerUnit& row : Table::PlayerUnit::Items()) {
        Ring ring(row.Id, {.config = {.gameMode = PracticeMode, .waveGroup = 2, .maxPlayers = 1}});
        WaveController::Instance()->IsPauseWave = true;
        UnitSpawnHelper::SpawnHuntMonster(*Table::HuntMonster::Get(2, 0)).Detach();
        PlayerUnit& unit = ring.unit;
        unit.Status_AttackDamage = UnitStatusData{.baseValue = 100};
        std::vector<Monster*> crowd{&ring.monster};   // The unit attacks the youngest.
        const size_t size = row.Id == 5109 ? 1 : 40;  // Each blow of 5109 hits a random monster.
        while (crowd.size() < size) crowd.push_back(&ring.Send());
        for (BoardObject* board : {unit.Player->Board(), unit.Player->HuntBoard()}) {
            for (const BoardCellObject* cell : board->GetAllBoardCell()) {
                SCOPED_TRACE(
                    fmt::format("unit {} in {} {}", row.Id, board->IsHunt() ? "dungeon" : "cell", cell->CellIndex));
                InGameController::Instance()->IsStarted = false;
                unit.Move(cell->CellIndex, 0, {0, 0, 0}, board->IsHunt(), true);
                Monster& monster =
                    board->IsHunt() ? *Controllers::GetOrNew<MonsterContainer>().AllBoss().front() : *crowd.back();
                // The whole crowd stands on one spot at the edge of the unit's reach, which makes
                // it hardest to hit the intended monster. The spot depends on the cell, so it is
                // worked out after the move.
                for (Monster* each : crowd) each->PathAmount = FurthestInSight(unit);
                unit.TargetUnit = Ref<UnitBase>(monster);
                ring.Ticks(2);
                std::vector<const Table::Skill*> skills{nullptr};  // First its attack.
                // Keeps only the skills that are aimed at a target and cover several monsters.
                for (const auto& rows : {row.ChanceSkills, row.ActvieSkills})
                    for (const Table::Skill* skill : rows)
                        if (skill->TargetType >= ETargetType::Target && skill->RangeType == ERangeType::Multi)
                            skills.push_back(skill);
                for (const Table::Skill* skill : skills) {
                    // Full health and no buffs before each try, so the effect of one skill is not
                    // taken for that of the next.
                    monster.CurrentHp = monster.MaxHp = 1'000'000;
                    monster.Buff().ClearAll();
                    // Ordinary attacks run only for the first entry. During a skill they are off,
                    // so whatever reaches the monster comes from the skill.
                    InGameController::Instance()->IsStarted = !skill;
                    if (skill) SkillController::Find(skill->Id)->Action({*skill, unit, &monster, 1});
                    // Lost health or any buff counts as a hit, because some skills may do no
                    // damage. It has to come within 200 ticks.
                    EXPECT_LT(
                        ring.Lasts([&] { return monster.CurrentHp == monster.MaxHp && monster.Buff().All().empty(); }),
                        200)
                        << (skill ? skill->Id : 0);
                }
            }
        }
        EXPECT_EQ(ring.match.errors, std::vector<std::string>()) << row.Id;
    }
}

size_t BytesInUse() {
#if __has_feature(address_sanitizer)  // The sanitizer has its own allocator.
    return __sanitizer_get_current_allocated_bytes();
#else
    return mallinfo2().uordblks;
#endif
}

TEST(Fight, LongFightDoesNotLeakMemory) {
    // Declared before the match, which keeps a pointer to it, so it is destroyed after the match.
    Watcher watcher;  // Enables all effects.
    Match match({.screens = &watcher});
    WaveController::Instance()->IsPauseWave = true;
    for (const auto& row : Table::PlayerUnit::Items())
        if (row.IsDefaultUnit() && row.Id != 1001) match.Summon(row.Id);
    auto after = [&](int seconds) {
        for (; seconds > 0; --seconds) {
            for (int i = 0; i < 3; ++i) match.Send(1001 + i, 40);
            match.Run(1);
        }
        match.commands = {};  // The fixture's own log must not count.
        return BytesInUse();
    };
    size_t early = after(300);  // The pools have filled by then.
    // Another 450 seconds may add at most 2% to the memory in use. A leak on each monster or
    // attack would grow with time and pass that limit.
    EXPECT_LT(after(450), early + early / 50);
    // 2250 monsters are sent in all. This makes sure that the fight really took place, since an
    // idle match would pass the memory check too.
    EXPECT_GT(match.Kills(), 1000);
}

// ---- descriptions ---------------------------------------------------------------------------------------------------

TEST(Fight, DescriptionsShowValuesAndBonuses) {
    Match match;  // Loads the texts.
    Table::Skill skill{.Id = 1,
                       .Description = "{0}|{Damage}|{Stun}|{Chance}|{7}|{x}",
                       .Chance = 12.5f,
                       .DamageType = Table::EDamageType::Physical};
    skill.Parameters[0] = {ESkillParamType::Damage, 150};
    skill.Parameters[1] = {ESkillParamType::Stun, 2};
    auto value = [](const std::string& text) { return "<color=#FFAB41>" + text + "</color>"; };
    auto more = [](const std::string& text) { return "<color=#59EE35>" + text + "</color>"; };
    std::string damage = value("150% 物理伤害");
    // {0} and {Damage} lead to the same parameter, {Chance} is the skill's own field, an index
    // without a value shows 0, and an unknown name is left as written.
    EXPECT_EQ(SkillTextExtensions::GetDescription(skill),
              damage + "|" + damage + "|" + value("2秒") + "|" + value("12.5%") + "|" + value("0") + "|{x}");
    struct Case {
        ESkillParamType type;
        float value, bonus;
        std::string shown;
    };
    // The place of the bonus depends on the type: inside the number for damage, with its own unit
    // for a stun, before the percent sign for attack speed. A cost bonus is shown as a reduction,
    // 1.234 is cut to two decimals, and a bonus of 0 or below is not shown.
    for (const Case& each : {Case{ESkillParamType::Damage, 100, 20, "100(+20)% 物理伤害"},
                             {ESkillParamType::Stun, 2, 0.5f, "2秒" + more("(+0.5秒)")},
                             {ESkillParamType::AttackSpeed, 20, 5, "20" + more("(+5)") + "%"},
                             {ESkillParamType::Count, 3, 1.234f, "3" + more("(+1.23)")},
                             {ESkillParamType::Cost, 10, 2, "10" + more("(-2)")},
                             {ESkillParamType::Percent, 5, 0, "5%"},
                             {ESkillParamType::PlusDamage, 5, -1, "+5"}}) {
        EXPECT_EQ(SkillTextExtensions::GetParamText(skill, each.type, each.value, each.bonus), each.shown);
    }
    // {Name} becomes a link to the skill whose id is the first parameter, and {2} is the third
    // parameter, counted from 0.
    Table::PlayerUnitAbility::Ability learnt{EAbilityType::SkillUpgrade, 6, {30021, 3, 2}, "{Name}+{2}"};
    EXPECT_EQ(
        SkillTextExtensions::GetAbilityText(learnt),
        "<color=#FFDF34><link=30021><u>[溜冰场]</u></link></color><color=#FFB44F>+</color><color=#FFB44F>2</color>");
}

TEST(Fight, DescriptionsShowARelicsBonusToTheChance) {
    match::Plan plan;
    plan.players[0].relics = {{10017, 1}};  // 1% more.
    Match match(plan);
    // The unit is passed in so that its player's relic counts: the base chance of 15 is followed
    // by the 1 it adds.
    EXPECT_NE(SkillController::Find(10041)->GetDescription(match.Summon(1004)).find("15<color=#59EE35>(+1)</color>%"),
              std::string::npos);
}

TEST(Fight, RelicDescriptionsShowTheNextLevel) {
    Match match;
    int most = Table::RelicConfig::GetMaxLevel();
    Table::Relic relic{.Description = "+{0} {0}% {0} {1}", .Parameters = {5}, .UpgradeParameters = {1}};
    auto grows = [](const std::string& text) { return "<color=#27981B>" + text + "</color>"; };
    // Level 1 shows the base of 5 and the gain of the next level. A percent sign goes with both
    // numbers, the plus sign before {0} is dropped, and {1} stays because the relic has no second
    // parameter.
    EXPECT_EQ(RelicTextExtensions::GetDescription(relic, 1),
              "5" + grows("(+1)") + " 5%" + grows("(+1%)") + " 5" + grows("(+1)") + " {1}");
    // Level 3 is two upgrades above the base, 5 + 2 * 1 = 7, and false leaves out the next level's
    // gain.
    EXPECT_EQ(RelicTextExtensions::GetDescription(relic, 3, false), "7 7% 7 {1}");
    relic.Description = "{0}%";
    // At the highest level there is no gain left to show, and the value gets a colour of its own:
    // 5 + (most - 1) = 4 + most.
    EXPECT_EQ(RelicTextExtensions::GetDescription(relic, most), fmt::format("<color=#DB570A>{}%</color>", 4 + most));
}

}  // namespace
