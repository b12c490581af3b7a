#include "Match.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "Battle/Field/Buffs.h"
#include "Battle/Field/Map.h"
#include "Battle/Skills/Skill.h"

namespace {

// A unit with a strength of 100 and five monsters that stand still on the road, without any defence: A before it, B half a unit
// further, then C, D and E at 1, 2 and 5. Nobody attacks by himself. Every skill is cast at A, and what has happened to
// each of them eight seconds later is told in words: "A 120x3 slow 20".
struct Range final : BattleScreens {
    Match match;
    PlayerUnit* unit = nullptr;
    std::vector<Monster*> monsters;
    std::map<Monster*, std::vector<int64_t>> hits;

    bool Watched() const override { return true; }
    void ShowDamage(Vec2 at, const UnitDamageWrapper& hit) override {
        auto* target = *std::ranges::min_element(monsters, {}, [&](Monster* monster) { return glm::distance(monster->BodyController()->GetHeadPos(), at); });
        hits[target].push_back(hit.Damage);
    }

    std::string Cast(int row) {
        Monster& target = *monsters[0];
        unit->TargetUnit = Ref<UnitBase>(target);
        const Table::Skill& skill = *Table::Skill::Get(row);
        match.Run(1);  // auras find their units
        float speed = unit->AttackSpeed(), fastest = speed, sp = unit->CurrentSp, coins = unit->Player->Point;
        SkillController::Find(row)->Action({skill, *unit, &target, 1});
        std::map<Monster*, Burden> worst;
        match.RunUntil([&] {
            fastest = std::max(fastest, unit->AttackSpeed());
            for (Monster* monster : monsters) {
                Burden now = monster->Buff().Weigh(), &most = worst[monster];
                most = {std::max(most.defense, now.defense), std::max(most.slow, now.slow), most.stuns + now.stuns};
            }
            return false;
        }, 8);
        std::string all;
        auto changed = [&](std::string_view name, float value, float before) { if (value != before) all += fmt::format("{}{} {:+.4g}", all.empty() ? "" : ", ", name, value - before); };
        changed("speed", fastest, speed);
        changed("sp", std::round(unit->CurrentSp - (unit->MaxSp > 0 ? unit->SpRegen() * 8 : 0) - sp), 0);
        changed("coins", unit->Player->Point, coins);
        for (size_t i = 0; i < monsters.size(); ++i) {
            std::string one;
            const Burden& most = worst[monsters[i]];
            auto& dealt = hits[monsters[i]];
            for (size_t k = 0, same; k < dealt.size(); k += same) {
                for (same = 1; k + same < dealt.size() && dealt[k + same] == dealt[k];) ++same;
                one += same > 1 ? fmt::format(" {}x{}", dealt[k], same) : fmt::format(" {}", dealt[k]);
            }
            if (most.slow > 0) one += fmt::format(" slow {:.4g}", most.slow);
            if (most.defense > 0) one += fmt::format(" defence -{:.4g}", most.defense);
            if (most.stuns > 0) one += " stun";
            if (!one.empty()) all += fmt::format("{}{}{}", all.empty() ? "" : ", ", static_cast<char>('A' + i), one);
        }
        return all;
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
        unit->SceneObject()->SetWorldPosition(unit->BoardCenterPosition());
        const PathObject& road = *unit->GetPath();
        float before = 0;  // the place on the road that is next to the unit
        for (float at = 0; at < 1; at += 0.001f) if (glm::distance(road.GetPosition(at), unit->Position()) < glm::distance(road.GetPosition(before), unit->Position())) before = at;
        for (float ahead : {0.0f, 0.5f, 1.0f, 2.0f, 5.0f}) {
            Monster& monster = match.Send(1001);
            monster.MaxHp = monster.CurrentHp = 1'000'000;
            monster.DefenseBase = 0;
            monster.Status_MoveSpeed = UnitStatusData{};
            monster.PathAmount = before + ahead / road.Length();
            monster.SceneObject()->SetWorldPosition(road.GetPosition(monster.PathAmount));
            monsters.push_back(&monster);
        }
    }
};

TEST(Skill, Catalogue) {
    struct Case { int row, unit; std::string_view happens; int level = 1; };
    for (const Case& each : {
        Case{10011, 1001, "A 100, B 100, C 100"},
        {10021, 1002, "A 100, B 100, C 100"},
        {10031, 1003, "A 100"},
        {10041, 1004, "A 120 slow 20, B 120 slow 20"},
        {10051, 1005, "coins +1"},
        {20011, 2001, "A 350"},
        {20021, 2002, "A 150 stun, B 150 stun, C 150 stun"},
        {20031, 2003, "A 160, B 160, C 160, D 160"},
        {20032, 2003, "A 180, B 180"},
        {20041, 2004, "A 40x6, B 40x6, C 40x6"},
        {20051, 2005, "A 180 stun, B 180 stun"},
        {30011, 3001, "A 80, B 80, C 80"},
        {30012, 3001, "A 180 stun, B 180 stun, C 180 stun"},
        {30021, 3002, "A 30x8 slow 40, B 30x8 slow 40, C 30x8 slow 40"},
        {30022, 3002, "A 260"},
        {30031, 3003, "A 80, B 80"},
        {30032, 3003, "A 200, B 200, C 200"},
        {30033, 3003, "A 40x5, B 40x5, C 40x5"},
        {30051, 3005, "A 100, B 100, C 100"},
        {30052, 3005, "speed +0.6"},
        {30053, 3005, "A 350"},
        {30061, 3006, "A 55x2, B 55x2"},
        {30062, 3006, "A 260 stun, B 260 stun, C 260 stun"},
        {40031, 4003, "A 45x8 slow 20, B 45x8 slow 20, C 45x8 slow 20, D 45x8 slow 20"},
        {40042, 4004, "A 200"},
        {40043, 4004, "speed +0.6"},
        {40044, 4004, "A 525x2 defence -20, B 525 defence -20, C 525 defence -20"},
        {40051, 4005, "A 170x2 slow 25, B 170x3 slow 25, C 170x3 slow 25, D 170x3 slow 25"},
        {40071, 4007, "A 70, B 70"},
        {40072, 4007, "A 280, B 280, C 280"},
        {40073, 4007, "A 90x12, B 90x12, C 90x12"},
        {30041, 3004, "A 220 stun, B 220 stun, C 220 stun"},
        {30071, 3007, "A 260"},
        {30072, 3007, "A 1600 stun"},
        {40011, 4001, "A 40x8 defence -15, B 40x8 defence -15, C 40x8 defence -15, D defence -15"},
        {40021, 4002, "A 45, B 45, C 45, D 45"},
        {40022, 4002, "A 40x6 stun, B 40x6 stun, C 40x6 stun"},
        {40023, 4002, "A 700, B 700, C 700, D 700"},
        {40061, 4006, "sp +2, A 250, B 250, C 250"},
        {40062, 4006, ""},
        {10021, 1002, "A 100, B 100, C 100", 6},
        {20011, 2001, "A 350, B 350, C 350", 6},
        {20041, 2004, "A 40x6 slow 25, B 40x6 slow 25, C 40x6 slow 25", 6},
        {30012, 3001, "A 180 stun, B 180 stun, C 180 stun", 6},
        {30021, 3002, "A 30x12 slow 40, B 30x12 slow 40, C 30x12 slow 40", 6},
        {30032, 3003, "A 200x2, B 200x2, C 200x2", 6},
        {30051, 3005, "A 100, B 100, C 100, D 100", 6},
        {30062, 3006, "A 260 stun, B 260 stun, C 260 stun", 6},
        {30061, 3006, "A 55x3, B 55x3", 12},
        {40044, 4004, "A 525x2 defence -20, B 525x2 defence -20, C 525x2 defence -20", 6},
        {40011, 4001, "A 40x8 defence -40, B 40x8 defence -40, C 40x8 defence -40, D defence -15", 6},
        {40061, 4006, "sp +3, A 250, B 250, C 250", 6}}) {
        EXPECT_EQ(Range(each.unit, each.level).Cast(each.row), each.happens) << each.row;
    }
}

// What happened to the monsters, as one of two players saw it: every hit in its order, every buff, every death.
struct Witness final : BattleScreens {
    std::vector<std::string> hits;
    std::set<std::string> buffs;
    bool Watched() const override { return true; }
    void ShowDamage(Vec2, const UnitDamageWrapper& hit) override {
        hits.push_back(fmt::format("{} by {} of type {} {}", hit.Damage, hit.SourceActorId, hit.DamageType, hit.AttackType));
    }
    void Look() {
        for (IActor* actor : Controllers::GetOrNew<ActorContainer>().All()) {
            if (!dynamic_cast<Monster*>(actor)) continue;
            for (const auto& buff : actor->AsUnit()->Buff().All()) buffs.insert(fmt::format("{} on {} from {}", buff->BuffId, actor->ActorId(), buff->SourceActorId));
        }
    }
};

TEST(Skill, TwoPlayersSeeTheSameFight) {
    Witness one, two;
    CoOp battle(1, &one, &two);
    for (int i = 0; i < 40; ++i) battle.first.Send(1001 + i % 3, 3000);
    battle.first.lag = battle.second.lag = 5;  // a tenth of a second
    int summoned = 0;
    for (int id : {1001, 1003, 1004, 2002, 2004, 3001, 3002, 3003, 3005, 4001, 4003, 4004, 4007, 4006}) (summoned++ % 2 ? battle.first : battle.second).Summon(id);
    battle.RunUntil([&] {
        battle.first.Do([&] { one.Look(); });
        battle.second.Do([&] { two.Look(); });
        return false;
    }, 60);
    EXPECT_EQ(battle.Differences(), "");
    EXPECT_GT(one.hits.size(), 500u);
    EXPECT_EQ(one.hits, two.hits);
    EXPECT_GT(one.buffs.size(), 50u);
    battle.first.Do([&] { one.Look(); });
    battle.second.Do([&] { two.Look(); });
    std::vector<std::string> different;
    std::ranges::set_symmetric_difference(one.buffs, two.buffs, std::back_inserter(different));
    EXPECT_EQ(different, std::vector<std::string>());
}

}  // namespace
