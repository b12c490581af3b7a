#include "Match.h"

#include <gtest/gtest.h>

#include <map>

#include "Battle/Field/Buffs.h"
#include "Battle/Field/Map.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Skills/Skill.h"
#include "Data/Tables/Battle.h"

namespace {

// A unit with a strength of 100 and three monsters that stand still on the road, without any defence: A and B close together
// before it, C far away. Nobody attacks by himself. A skill is cast at A, and what has changed eight seconds later is
// told in words: "A 120x3 slow 20".
struct Range final : BattleScreens {
    Match match;
    PlayerUnit* unit = nullptr;
    std::vector<Monster*> monsters;
    std::map<Monster*, std::vector<int64_t>> hits;

    bool Watched() const override { return true; }
    bool ShowDamage(Vec2 at, const UnitDamageWrapper& hit) override {
        auto* target = *std::ranges::min_element(monsters, {}, [&](Monster* monster) { return glm::distance(monster->BodyController()->GetHeadPos(), at); });
        hits[target].push_back(hit.Damage);
        return true;
    }

    static match::Plan Trained(BattleScreens& screens, int unitId, int level) {
        match::Plan plan{.screens = &screens};
        plan.players[0].units = {{unitId, level, 0}};
        return plan;
    }

    explicit Range(int unitId, int level = 1) : match(Trained(*this, unitId, level)) {
        InGameController::Instance()->IsStarted = false;
        unit = &match.Summon(unitId);
        unit->Status_AttackDamage = UnitStatusData{.baseValue = 100};
        unit->Status_CriticalChance = 0;
        unit->Player->GlobalAttackDamage = 0;  // its own bonus for all
        const PathObject& road = *unit->GetPath();
        unit->SceneObject()->SetWorldPosition(road.GetPosition(0.3f) - Vec2(0, 1));
        for (float place : {0.3f, 0.3f + 0.1f / road.Length(), 0.8f}) {
            Monster& monster = match.Send(1001);
            monster.MaxHp = monster.CurrentHp = 1'000'000;
            monster.DefenseBase = 0;
            monster.Status_MoveSpeed = UnitStatusData{};
            monster.PathAmount = place;
            monster.SceneObject()->SetWorldPosition(road.GetPosition(place));
            monsters.push_back(&monster);
        }
        match.Run(1);  // auras find whom they meet
        do match.Step(RealSeconds(1.0 / Runner::TickRate)); while (unit->Runner().Tick() % 240 != 1);  // areas act in step with the ticks
    }

    std::string Cast(int row, int seed) {
        Monster& target = *monsters[0];
        unit->TargetUnit = Ref<UnitBase>(target);
        float speed = unit->AttackSpeed(), fastest = speed, sp = unit->CurrentSp, coins = unit->Player->Point;
        std::map<Monster*, Burden> before, worst;
        for (Monster* monster : monsters) before[monster] = monster->Buff().Weigh();
        SkillController::Find(row)->Action({*Table::Skill::Get(row), *unit, &target, seed});
        match.RunUntil([&] {
            fastest = std::max(fastest, unit->AttackSpeed());
            for (Monster* monster : monsters) {
                Burden now = monster->Buff().Weigh(), &most = worst[monster];
                most = {std::max(most.defense, now.defense), std::max(most.slow, now.slow), std::max(most.stuns, now.stuns)};
            }
            return false;
        }, 8);

        std::string all;
        auto changed = [&](std::string_view name, float by) { if (by != 0) all += fmt::format("{}{} {:+.4g}", all.empty() ? "" : ", ", name, by); };
        changed("speed", fastest - speed);
        changed("sp", std::round(unit->CurrentSp - (unit->MaxSp > 0 ? unit->SpRegen() * 8 : 0) - sp));
        changed("coins", unit->Player->Point - coins);
        for (size_t i = 0; i < monsters.size(); ++i) {
            std::string one;
            auto& dealt = hits[monsters[i]];
            for (size_t k = 0, same; k < dealt.size(); k += same) {
                for (same = 1; k + same < dealt.size() && dealt[k + same] == dealt[k];) ++same;
                one += same > 1 ? fmt::format(" {}x{}", dealt[k], same) : fmt::format(" {}", dealt[k]);
            }
            const Burden &most = worst[monsters[i]], &was = before[monsters[i]];
            if (most.slow > was.slow) one += fmt::format(" slow {:.4g}", most.slow - was.slow);
            if (most.defense > was.defense) one += fmt::format(" weaker {:.4g}", most.defense - was.defense);
            if (most.stuns > was.stuns) one += " stun";
            if (!one.empty()) all += fmt::format("{}{}{}", all.empty() ? "" : ", ", static_cast<char>('A' + i), one);
        }
        return all;
    }

    // {0} to {8} are the parameters of the row, {9} and {10} what the unit has learnt for it, and {11} is a hit on somebody whose
    // defence it has taken; {12} is a hundredth of the second parameter, {13} half of the first.
    std::string Expected(int row, std::string_view text) const {
        const auto& p = Table::Skill::Get(row)->Parameters;
        auto value = [&](size_t i) { return p[i].Value; };
        return fmt::format(fmt::runtime(text), value(0), value(1), value(2), value(3), value(4), value(5), value(6), value(7), value(8),
                           unit->GetAbilityValue(0), unit->GetAbilityValue(1),
                           std::trunc(value(0) * Monster::CalculateEfficiencyPercentage(-value(1), Table::GameConfig::Get().DefenseEfficiency)),
                           value(1) / 100, value(0) / 2);
    }
};

TEST(Skill, Catalogue) {
    struct Case { int row, unit; std::string_view happens; int level = 1, seed = 1; };
    constexpr std::string_view A = "A {0}", AB = "A {0}, B {0}", Stunned = "A {0} stun, B {0} stun";
    for (const Case& each : {
        Case{10011, 1001, AB}, {10011, 1001, A, 1, 2}, {10021, 1002, AB}, {10031, 1003, A}, {10041, 1004, "A {0} slow {1}, B {0} slow {1}"}, {10051, 1005, "coins +{0}"},

        {20011, 2001, A}, {20011, 2001, AB, 6}, {20021, 2002, Stunned}, {20031, 2003, AB}, {20032, 2003, AB},
        {20041, 2004, "A {0}x{3}, B {0}x{3}"}, {20041, 2004, "A {0}x{3} slow {9}, B {0}x{3} slow {9}", 6}, {20051, 2005, Stunned},

        {30011, 3001, AB}, {30012, 3001, Stunned}, {30021, 3002, "A {0}x{3} slow {1}, B {0}x{3} slow {1}"}, {30021, 3002, "A {0}x12 slow {1}, B {0}x12 slow {1}", 6},
        {30022, 3002, A}, {30031, 3003, AB}, {30032, 3003, AB}, {30032, 3003, "A {0}x2, B {0}x2", 6}, {30033, 3003, "A {0}x{3}, B {0}x{3}"},
        {30041, 3004, Stunned}, {30051, 3005, A, 1, 2}, {30051, 3005, AB, 6, 2}, {30052, 3005, "speed +0.6"}, {30053, 3005, A},
        {30061, 3006, "A {0}x2, B {0}x2"}, {30061, 3006, "A {0}x3, B {0}x3", 12}, {30062, 3006, AB}, {30062, 3006, Stunned, 6}, {30071, 3007, A}, {30072, 3007, "A {0} stun"},

        {40011, 4001, "A {0}x{3}, B {0}x{3}"}, {40011, 4001, "A {0}x{3} weaker {9}, B {0}x{3} weaker {9}", 6},
        {40021, 4002, AB}, {40022, 4002, "A {0}x{4} stun, B {0}x{4} stun"}, {40023, 4002, AB}, {40031, 4003, "A {0}x{3}, B {0}x{3}"},
        {40042, 4004, "A 200"}, {40043, 4004, "speed +0.6"}, {40044, 4004, "A {11}x2 weaker {1}, B {11} weaker {1}"}, {40044, 4004, "A {11}x2 weaker {1}, B {11}x2 weaker {1}", 6},
        {40061, 4006, "sp +{1}, A {0}, B {0}"}, {40061, 4006, "sp +3, A {0}, B {0}", 6}, {40071, 4007, AB}, {40072, 4007, AB}, {40073, 4007, "A {0}x{4}, B {0}x{4}"},

        {50011, 5001, AB}, {50013, 5001, AB}, {50022, 5002, Stunned}, {50023, 5002, "A {0} slow {12}, B {0} slow {12}"}, {50032, 5003, AB}, {50033, 5003, AB},
        {50034, 5003, "A {0}x{3}, B {0}x{3}"}, {50041, 5004, AB}, {51041, 5104, AB}, {51042, 5104, AB}, {51043, 5104, "A {0}x{3}, B {0}x{3}"},
        {50052, 5005, "A {13}x2, B {13}x2"}}) {
        Range range(each.unit, each.level);
        EXPECT_EQ(range.Cast(each.row, each.seed), range.Expected(each.row, each.happens)) << each.row;
    }
}

// Every hit on a monster, in its order, as one of two players saw it.
struct Witness final : BattleScreens {
    std::vector<std::string> hits;
    bool Watched() const override { return true; }
    bool ShowDamage(Vec2, const UnitDamageWrapper& hit) override {
        hits.push_back(fmt::format("{} by {} of type {} {}", hit.Damage, hit.SourceActorId, hit.DamageType, hit.AttackType));
        return true;
    }
};

std::map<int, std::string> Buffs(match::Client& client, const std::vector<uint8_t>& groups) {  // by the unit that has them
    return client.Do([&] {
        std::map<int, std::string> all;
        for (IActor* actor : Controllers::GetOrNew<ActorContainer>().All()) {
            if (!std::ranges::count(groups, actor->GroupId())) continue;
            for (const auto& buff : actor->AsUnit()->Buff().All()) all[actor->ActorId()] += fmt::format(" {}x{} from {}", buff->BuffId, buff->Stack, buff->SourceActorId);
        }
        return all;
    });
}

TEST(Skill, TwoPlayersSeeTheSameFight) {
    Witness one, two;
    CoOp battle(1, &one, &two);
    for (int i = 0; i < 40; ++i) battle.first.Send(1001 + i % 3, 3000);
    battle.first.lag = battle.second.lag = 5;  // a tenth of a second
    int summoned = 0;
    for (int id : {1001, 1003, 1004, 2002, 2004, 3001, 3002, 3003, 3005, 4001, 4003, 4004, 4007, 4006}) (summoned++ % 2 ? battle.first : battle.second).Summon(id);
    auto compare = [&](const std::vector<uint8_t>& groups) {
        EXPECT_EQ(battle.Differences(), "");
        auto tick = [](match::Client& client) { return client.Do([] { return ClientSession::Runner()->Tick(); }); };
        if (tick(battle.first) == tick(battle.second)) EXPECT_EQ(Buffs(battle.first, groups), Buffs(battle.second, groups));
    };
    for (int look = 0; look < 12; ++look) {
        battle.Run(5);
        compare({MonsterGroup});
    }
    battle.first.Do([] { for (Monster* monster : std::vector(Controllers::GetOrNew<MonsterContainer>().AllMonster())) monster->Destroy(); });
    battle.Run(1);  // what units do for themselves is seen as late as it is heard of
    compare({PlayerGroup, MonsterGroup});
    EXPECT_GT(one.hits.size(), 500u);
    EXPECT_EQ(one.hits, two.hits);
}

}  // namespace
