/*
 * Casts skills in small, controlled matches and checks what they do to units and monsters. Range
 * holds the single-player scene: Cast snapshots the stats, runs the skill for eight seconds while
 * keeping the peaks, and renders the changes as a text that is compared with the one Expected
 * builds from the same table row. The two-player tests compare what both peers saw. There,
 * ObservedMatch gives each peer a FightLog and must be advanced through its own Run, because that
 * is where buffs and deaths are sampled. Hits reach Range and FightLog through the ShowDamage
 * callback.
 */
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "Battle/Field/Buffs.h"
#include "Battle/Field/Map.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Skills/Skill.h"
#include "Data/Tables/Battle.h"
#include "Ring.h"

namespace {

// A unit with 100 attack damage, an ally beside it, and three stationary monsters without defence: A and B close
// together in front of it, C far away. Nothing attacks by itself. A skill is cast at A, and the changes after eight
// seconds are described as text: "A 120x3 slow 20".
struct Range final : BattleScreens {
    std::unique_ptr<SkillSequence> skill;  // Outlives the objects that it leaves on the field.
    Match match;
    Ref<PlayerUnit> unit, ally;
    // A Ref turns false once its monster has left the field, which Cast reports as "gone".
    std::vector<Ref<Monster>> monsters;
    std::map<size_t, std::vector<int64_t>> hits;  // By index in `monsters`.

    bool Watched() const override { return true; }
    // A hit comes with a position but no target, so it goes to the monster whose head is nearest.
    // That works because the three stand still at distinct places.
    bool ShowDamage(Vec2 at, const UnitDamageWrapper& hit) override {
        auto target = std::ranges::min_element(monsters, {}, [&](const Ref<Monster>& monster) {
            return glm::distance(monster->BodyController()->GetHeadPos(), at);
        });
        hits[static_cast<size_t>(target - monsters.begin())].push_back(hit.Damage);
        return true;
    }

    // Static, because it runs while the match is still to be constructed. It replaces the player's
    // units with this one at the wanted level.
    static match::Plan Trained(BattleScreens& screens, int unitId, int level) {
        match::Plan plan{.screens = &screens};
        plan.players[0].units = {{unitId, level, 0}};
        return plan;
    }

    explicit Range(int unitId, int level = 1) : match(Trained(*this, unitId, level)) {
        InGameController::Instance()->IsStarted = false;
        unit = match.Summon(unitId);
        // Round bases make bonuses readable as percentages: 20% more gives 120 damage, shown as
        // +20, and a speed of 1.2, which Strength multiplies by 100.
        unit->Status_AttackDamage = UnitStatusData{.baseValue = 100};
        unit->Status_AttackSpeed = UnitStatusData{.baseValue = 1};
        unit->Status_CriticalChance = 0;
        unit->Player->GlobalAttackDamage = 0;  // Remove its own global bonus.
        const PathObject& path = *unit->GetPath();
        unit->SetPosition(path.GetPosition(0.3f) - Vec2(0, 1));
        ally = match.Summon(4007);
        ally->Status_AttackDamage = UnitStatusData{.baseValue = 100};
        ally->Status_AttackSpeed = UnitStatusData{.baseValue = 1};
        ally->SetPosition(unit->Position() - Vec2(0, 1));
        // Places are fractions of the path, so the distance of 0.1 between A and B is divided by
        // its length: on a path of length 20, B stands at 0.305.
        for (float place : {0.3f, 0.3f + 0.1f / path.Length(), 0.8f}) {
            Monster& monster = match.Send(1001);
            monster.MaxHp = monster.CurrentHp = 1'000'000;
            monster.DefenseBase = 0;
            monster.Status_MoveSpeed = UnitStatusData{};
            monster.PathAmount = place;
            monster.SetPosition(path.GetPosition(place));
            monsters.emplace_back(monster);
        }
        match.Run(1);  // Let auras find their targets.
        // Area cycles are aligned to the tick count.
        do match.Step(RealSeconds(1.0 / Runner::TickRate));
        while (unit->Runner().Tick() % 240 != 1);
    }

    using Values = std::vector<std::pair<std::string_view, float>>;
    Values Strength() const {  // The stats of the players' side.
        const InGameController& all = Match::Controller();
        // Cast pairs these by index and prints them in this order, so a reordering changes the
        // texts that the catalogue has to expect.
        return {{"damage", unit->AttackDamage()},
                {"speed", unit->AttackSpeed() * 100},
                {"critical", unit->Status_CriticalChance},
                {"ally damage", ally->AttackDamage()},
                {"ally speed", ally->AttackSpeed() * 100},
                {"ally buffs", static_cast<float>(ally->Buff().All().size())},
                {"regen", unit->SpRegen() * 100},
                {"all slow", all.GlobalSlow()},
                {"all weaker", all.GlobalDefense()},
                {"coins", unit->Player->Point},
                {"gauge off", unit->MaxSp == 0}};
    }

    // Needs a fresh Range: hits are only added, so a second cast would also print those of the
    // first.
    std::string Cast(const Table::Skill& row, int seed) {
        Monster& target = *monsters[0];
        unit->TargetUnit = Ref<UnitBase>(target);
        // Starting the peaks at the present values means that only increases show; a stat that
        // falls prints nothing.
        Values was = Strength(), most = was;
        float sp = unit->CurrentSp, allySp = ally->CurrentSp, stones = unit->Player->SpecialPoint;
        // What the monsters carried before the cast is subtracted below, so only the skill's own
        // effect is printed.
        std::map<size_t, BuffTotals> before, worst;
        for (size_t i = 0; i < monsters.size(); ++i) before[i] = monsters[i]->Buff().Weigh();
        // Created from the row instead of looked up by its id, so a row with a replaced
        // SkillSpecificName runs that class.
        skill = SkillController::Create(row);
        skill->Action({row, *unit, &target, seed});
        // The condition never holds; it serves to sample the stats during the eight seconds. Short
        // effects have ended by then and would be missed by a comparison at the end.
        match.RunUntil(
            [&] {
                Values values = Strength();
                for (size_t i = 0; i < most.size(); ++i) most[i].second = std::max(most[i].second, values[i].second);
                for (size_t i = 0; i < monsters.size(); ++i) {
                    // A monster that is gone counts with empty totals, so its earlier peak stays.
                    BuffTotals now = monsters[i] ? monsters[i]->Buff().Weigh() : BuffTotals{}, &all = worst[i];
                    all = {std::max(all.defense, now.defense), std::max(all.slow, now.slow),
                           std::max(all.stuns, now.stuns)};
                }
                return false;
            },
            8);

        std::string all;
        // Leaves out what did not change. Four digits hide rounding noise: a gain of 19.99999
        // prints as +20.
        auto changed = [&](std::string_view name, float by) {
            if (by != 0) all += fmt::format("{}{} {:+.4g}", all.empty() ? "" : ", ", name, by);
        };
        // For 8 seconds at 1.5 per second, a gauge that went from 0 to 15 gained 15 - 12 - 0 = 3.
        // Rounding absorbs the fraction of a step; a unit without a gauge has no regeneration to
        // subtract.
        auto gained = [](const PlayerUnit& who, float had) {  // Excludes passive regeneration.
            return std::round(who.CurrentSp - (who.MaxSp > 0 ? who.SpRegen() * 8 : 0) - had);
        };
        for (size_t i = 0; i < most.size(); ++i) changed(most[i].first, most[i].second - was[i].second);
        // Compared at the end only, so points that were spent again would not show.
        changed("stones", unit->Player->SpecialPoint - stones);
        changed("sp", gained(*unit, sp));
        changed("ally sp", gained(*ally, allySp));
        for (size_t i = 0; i < monsters.size(); ++i) {
            std::string one;
            auto& dealt = hits[i];
            // Joins equal neighbours: 120, 120, 50 becomes "120x2 50", while 120, 50, 120 stays as
            // three entries. k jumps by the length of each run, which is at least 1, so the loop
            // ends.
            for (size_t k = 0, same; k < dealt.size(); k += same) {
                for (same = 1; k + same < dealt.size() && dealt[k + same] == dealt[k];) ++same;
                one += same > 1 ? fmt::format(" {}x{}", dealt[k], same) : fmt::format(" {}", dealt[k]);
            }
            // These hide the outer names and hold this monster's buff totals instead of the stats.
            const BuffTotals &most = worst[i], &was = before[i];
            if (most.slow > was.slow) one += fmt::format(" slow {:.4g}", most.slow - was.slow);
            if (most.defense > was.defense) one += fmt::format(" weaker {:.4g}", most.defense - was.defense);
            if (most.stuns > was.stuns) one += " stun";
            if (!monsters[i]) one += " gone";
            if (!one.empty()) all += fmt::format("{}{}{}", all.empty() ? "" : ", ", static_cast<char>('A' + i), one);
        }
        return all;
    }

    // In the expected text, {0} to {8} are the row's parameters, {9} and {10} the unit's ability values, and {11} a hit
    // on a target whose defence the skill has lowered. {12} is 1% of the second parameter, {13} half of the first, and
    // {14} 1% of the first.
    std::string Expected(const Table::Skill& row, std::string_view text) const {
        const auto& p = row.Parameters;
        auto value = [&](size_t i) { return p[i].Value; };
        // Offers the same fifteen values to each text; fmt ignores those that the text does not
        // mention. With 120 and 5 at {0} and {3}, "A {0}x{3}" becomes "A 120x5". A lowered defence
        // goes in as minus the second parameter, and the hit is truncated because recorded damage
        // is a whole number.
        return fmt::format(fmt::runtime(text), value(0), value(1), value(2), value(3), value(4), value(5), value(6),
                           value(7), value(8), unit->GetAbilityValue(0), unit->GetAbilityValue(1),
                           std::trunc(value(0) * Monster::CalculateEfficiencyPercentage(
                                                     -value(1), Table::GameConfig::Get().DefenseEfficiency)),
                           value(1) / 100, value(0) / 2, value(0) / 100);
    }
};

struct Case {
    int row, unit;
    std::string_view happens;
    int level = 1, seed = 1;
    std::string_view as = {};  // Runs this class, which no row uses yet, with the row's values.
};
constexpr std::string_view A = "A {0}", AB = "A {0}, B {0}", Stunned = "A {0} stun, B {0} stun";
constexpr std::string_view Cycles = "A {0}x{3}, B {0}x{3}", Slowed = "A {0} slow {1}, B {0} slow {1}";
constexpr int Plain = 1005;  // Casts the skills that their own unit would already apply at its spawn.

// Some rows repeat for a level or a seed: 10011 hits A and B with seed 1 but only A with seed 2,
// and 20011 reaches B at level 6. Each class that SkillController names needs a case here, or the
// test fails.
constexpr Case Catalogue[] = {
    {10011, 1001, AB},
    {10011, 1001, A, 1, 2},
    {10021, 1002, AB},
    {10031, 1003, A},
    {10041, 1004, Slowed},
    {10051, 1005, "coins +{0}"},

    {20011, 2001, A},
    {20011, 2001, AB, 6},
    {20021, 2002, Stunned},
    {20031, 2003, AB},
    {20032, 2003, AB},
    {20041, 2004, Cycles},
    {20041, 2004, "A {0}x{3} slow {9}, B {0}x{3} slow {9}", 6},
    {20051, 2005, Stunned},

    {30011, 3001, AB},
    {30012, 3001, Stunned},
    {30021, 3002, "A {0}x{3} slow {1}, B {0}x{3} slow {1}"},
    {30021, 3002, "A {0}x12 slow {1}, B {0}x12 slow {1}", 6},
    {30022, 3002, A},
    {30031, 3003, AB},
    {30032, 3003, AB},
    {30032, 3003, "A {0}x2, B {0}x2", 6},
    {30033, 3003, Cycles},
    {30041, 3004, Stunned},
    {30051, 3005, A, 1, 2},
    {30051, 3005, AB, 6, 2},
    {30052, 3005, "speed +{0}"},
    {30053, 3005, A},
    {30061, 3006, "A {0}x2, B {0}x2"},
    {30061, 3006, "A {0}x3, B {0}x3", 12},
    {30062, 3006, AB},
    {30062, 3006, Stunned, 6},
    {30071, 3007, A},
    {30072, 3007, "A {0} stun"},

    {40011, 4001, Cycles},
    {40011, 4001, "A {0}x{3} weaker {9}, B {0}x{3} weaker {9}", 6},
    {40021, 4002, AB},
    {40022, 4002, "A {0}x{4} stun, B {0}x{4} stun"},
    {40023, 4002, AB},
    {40031, 4003, Cycles},
    {40042, 4004, "A 200"},
    {40043, 4004, "speed +{0}"},
    {40044, 4004, "A {11}x2 weaker {1}, B {11} weaker {1}"},
    {40044, 4004, "A {11}x2 weaker {1}, B {11}x2 weaker {1}", 6},
    {40051, 4005, "A {0}x2 slow {1}, B {0}x2 slow {1}"},
    {40061, 4006, "sp +{1}, A {0}, B {0}"},
    {40061, 4006, "sp +3, A {0}, B {0}", 6},
    {40062, 4006, "ally sp +{0}"},
    {40071, 4007, AB},
    {40072, 4007, AB},
    {40073, 4007, "A {0}x{4}, B {0}x{4}"},

    // Generic skills
    {50013, 5001, AB},
    {50072, 5007, AB},
    {50073, 5007, "A weaker {0}, B weaker {0}"},
    {51081, 5108, "speed +{0}"},
    {.row = 40044, .unit = Plain, .happens = "A {11} weaker {1}, B {11} weaker {1}", .as = "Skill_DefenseDamage"},

    // Permanent skills
    {30073, Plain, "critical +{0}"},
    {40041, Plain, "damage +{0}"},
    {50012, Plain, "damage +{0}, ally damage +{0}"},
    {30042, Plain, "regen +{0}"},
    {40052, Plain, "all slow +{0}"},
    {.row = 50012, .unit = Plain, .happens = "speed +{0}, ally speed +{0}", .as = "Skill_GlobalAttackSpeed"},
    {.row = 40052, .unit = Plain, .happens = "all weaker +{0}", .as = "Skill_GlobalDefense"},
    {40032, Plain, "A slow {14}, B slow {14}"},
    {40012, Plain, "A weaker {0}, B weaker {0}"},
    {40063, Plain, "speed +{0}, ally speed +{0}, ally buffs +1"},
    {.row = 40063,
     .unit = Plain,
     .happens = "damage +{0}, ally damage +{0}, ally buffs +1",
     .as = "Skill_PassiveAttackDamage"},
    {.row = 40063, .unit = Plain, .happens = "ally buffs +1", .as = "Skill_PassiveSpRegen"},

    {50011, 5001, AB},
    {50022, 5002, Stunned},
    {50023, 5002, "A {0} slow {12}, B {0} slow {12}"},
    {50032, 5003, AB},
    {50033, 5003, AB},
    {50034, 5003, Cycles},
    {50041, 5004, AB},
    {51041, 5104, AB},
    {51042, 5104, AB},
    {51043, 5104, Cycles},
    {50052, 5005, "A {13}x2, B {13}x2"},
    {50024, 5002, "A {0}x3, B {0}x2"},  // Of eight strikes along the path.
    {50053, 5005, "A {0}x2, B {0}x2"},  // Of six, each further back.
    {51061, 5104, AB},                  // Cast by a unit without the dragon's damage bonus.
    {51063, 5104, "A {0} {3}x12, B {0} {3}x12"},
    {50071, 5007, "coins +2, stones +{0}, A gone"},  // The coins are those of any kill.
    {50081, 5008, "A {0} weaker {1}, B {0} weaker {1}"},
    {50082, 5008, A},
    {50092, 5009, "A {0}x2, B {0}x2"},
    {50092, 5009, "A {0}x2 stun, B {0}x2 stun", 6},
    {50093, 5009, "A {0}x{3} slow {1}, B {0}x{3} slow {1}"},
    {51091, 5109, "A {0}x3, B {0}x2"},
    {51093, 5109, "A {0}x{2}, B {0}x{2}"},
    {50102, 5010, AB},
    {50103, 5010, AB},
    {50112, 5011, A},
    {50114, 5011, "damage +{0}, speed +{1}"},
    {50121, 5012, "A {0} slow {2}, B {0} slow {2}"},
    {50122, 5012, "gauge off +1"},
    {50132, 5013, "A {1}"},
    {50134, 5013, "A 100"},

    // These change only their unit, or hold its values; MythTest checks what the unit makes of them.
    {50021, 5002, ""},
    {50031, 5003, ""},
    {50040, 5004, ""},
    {50051, 5005, ""},
    {50061, 5006, "", 1, 2},  // With this seed it does not hatch.
    {51062, 5106, ""},
    {50091, 5009, ""},
    {51092, 5109, ""},
    {50101, 5010, ""},
    {50111, 5011, ""},
    {50113, 5011, ""},
    {50120, 5012, ""},
    {50131, 5013, ""},
    {50133, 5013, ""},
};

TEST(Skill, Catalogue) {
    std::set<std::string, std::less<>> tried;
    for (const Case& each : Catalogue) {
        Table::Skill row;  // Outlives the match.
        Range range(each.unit, each.level);
        row = *Table::Skill::Get(each.row);
        // Changes the local copy only; the table keeps its row.
        if (!each.as.empty()) row.SkillSpecificName = each.as;
        EXPECT_EQ(range.Cast(row, each.seed), range.Expected(row, each.happens))
            << each.row << " " << row.SkillSpecificName;
        // Noted under the replaced name, so a case that sets another class counts for that class.
        tried.insert(row.SkillSpecificName);
    }
    for (std::string_view name : SkillController::ClassNames()) {
        EXPECT_TRUE(tried.contains(name)) << name << " has no case";
    }
}

TEST(Skill, PermanentEffectsEndWithTheirUnit) {
    Range range(Plain);
    auto before = range.Strength();
    std::vector<PlayerUnit*> givers;
    // 5001 comes three times, so that bonuses of the same kind have to be removed one by one.
    for (int id : {3004, 4001, 4003, 4005, 4006, 5001, 5001, 5001}) givers.push_back(&range.match.Summon(id));
    // Brings their auras within reach of the unit and the monsters.
    for (PlayerUnit* giver : givers) giver->SetPosition(range.unit->Position());
    range.match.Run(1);
    // Makes sure that there was something to remove; otherwise the comparison at the end would
    // prove nothing.
    EXPECT_NE(range.Strength(), before);
    EXPECT_EQ(range.monsters[0]->Buff().All().size(), 2u);
    for (PlayerUnit* giver : givers) giver->Root().Despawn();
    range.match.Run(1);
    EXPECT_EQ(range.Strength(), before);
    EXPECT_EQ(range.unit->Player->GlobalAttackDamage, 0);
    EXPECT_EQ(range.monsters[0]->Buff().All().size(), 0u);
}

TEST(Skill, AnAreasBuffLastsUntilNoAreaOfItsSkillHoldsTheUnit) {
    for (auto [unitId, row, seconds] : {std::tuple(3002, 30021, 4.0f), {5009, 50093, 6.0f}}) {
        Ring ring(unitId);
        auto cast = [&, row = row] {
            SkillController::Find(row)->Action({*Table::Skill::Get(row), ring.unit, &ring.monster, 1});
        };
        int slowed = 0, ticks = 0;
        // Counts tick by tick, so even a gap of a single tick between two areas shows.
        auto watch = [&](float time) {
            for (int left = NetworkRunnerExtensions::GetTick(ring.unit.Runner(), time); left > 0; --left) {
                ring.Ticks(1);
                ++ticks;
                slowed += ring.monster.DecreaseMoveSpeed > 0;
            }
        };
        // Each cast comes after 0.4 of an area's duration, so the areas overlap and the slow must
        // not end with the first: for 4 seconds, casts are 1.6 apart.
        for (int i = 0; i < 6; ++i) {
            cast();
            watch(seconds * 0.4f);
        }
        // This brings the last area to 0.4 + 0.5 = 0.9 of its duration, where it must still slow;
        // after a further 0.2, at 1.1, it has ended. For 4 seconds that is 3.6 and 4.4.
        watch(seconds * 0.5f);
        // One tick is allowed for the first area to take hold.
        EXPECT_GE(slowed, ticks - 1) << row;
        watch(seconds * 0.2f);
        EXPECT_EQ(ring.monster.DecreaseMoveSpeed, 0) << row;
    }
}

TEST(Skill, AnAuraStaysWhenAnotherOfItsKindLeaves) {
    enum class Way { Moves, Hunts, IsUsedUp };
    for (Way way : {Way::Moves, Way::Hunts, Way::IsUsedUp}) {
        Ring ring(1005, {.config = {.gameMode = PracticeMode, .waveGroup = 2, .maxPlayers = 1}});
        PlayerUnit &leaves = ring.match.Summon(4006), &stays = ring.match.Summon(4006);
        // Gives the two units different strengths, so the total tells whose aura is in force: 0.3
        // with both, 0.15 with only the other.
        leaves.BuffPercentage = 2;
        auto bonus = [&] { return ring.unit.Buff().Weigh().attackSpeed; };
        ring.Ticks(2);
        EXPECT_FLOAT_EQ(bonus(), 0.3f);
        if (way == Way::Moves) leaves.Move(17, 0, {0, 0, 0}, false, true);
        if (way == Way::Hunts) leaves.MoveHunt(-1, true, false);
        if (way == Way::IsUsedUp) UnitSpawnHelper::DespawnPlayer(leaves);
        ring.Ticks(2);
        EXPECT_FLOAT_EQ(bonus(), 0.15f) << "of the one that stays";
        UnitSpawnHelper::DespawnPlayer(stays);
        ring.Ticks(2);
        EXPECT_EQ(bonus(), 0);
    }
}

// ---- two players ----------------------------------------------------------------------------------------------------

// Records the hits, buffs and deaths of monsters on one peer.
struct FightLog final : BattleScreens {
    std::vector<std::string> hits;  // In order.
    // Without skill damage, so that it can be compared with a unit's AttackCount.
    std::map<int, int> hitsBy;
    std::map<std::string, int> buffs;  // The number of frames in which each was seen.
    // A set, because a dying monster can be seen in several frames.
    std::set<std::string> deaths;

    bool Watched() const override { return true; }
    bool ShowDamage(Vec2, const UnitDamageWrapper& hit) override {
        hits.push_back(
            fmt::format("{} by {} of type {} {}", hit.Damage, hit.SourceActorId, hit.DamageType, hit.AttackType));
        if (!hit.Is(DamageSkill)) ++hitsBy[hit.SourceActorId];
        return true;
    }
    // Reads the current client's actors, so it must run inside that client's Do, once per frame.
    // The buff counts are frame counts only because of that.
    void Look() {
        for (IActor* actor : Controllers::GetOrNew<ActorContainer>().All()) {
            auto* monster = dynamic_cast<Monster*>(actor);
            if (!monster) continue;
            for (const auto& buff : monster->Buff().All()) {
                ++buffs[fmt::format("{} has {} from {}", actor->ActorId(), buff->BuffId, buff->SourceActorId)];
            }
            if (!monster->GetIsDestroyed()) continue;
            // May be null, which is written as killer 0.
            const UnitBase* killer = monster->LastDamageSource();
            deaths.insert(fmt::format("{} by {}", actor->ActorId(), killer ? killer->ActorId() : 0));
        }
    }
};

// Returns the buffs of each unit in these groups. Their stacks may differ: a buff that is renewed just before it ends
// has ended on the other peer before the renewal arrives.
std::map<int, std::string> Buffs(match::Client& client, const std::vector<uint8_t>& groups) {
    return client.Do([&] {
        std::map<int, std::string> all;
        for (IActor* actor : Controllers::GetOrNew<ActorContainer>().All()) {
            if (!std::ranges::count(groups, actor->GroupId())) continue;
            for (const auto& buff : actor->AsUnit()->Buff().All()) {
                // Only units with a buff get an entry, so a unit with none equals one that is
                // absent.
                all[actor->ActorId()] += fmt::format(" {} from {}", buff->BuffId, buff->SourceActorId);
            }
        }
        return all;
    });
}

struct ObservedMatch {
    // Declared before the battle, which takes their addresses and must be destroyed first.
    FightLog one, two;
    CoOp battle{1, &one, &two};

    void Run(float seconds) {
        // The condition is used as a hook for each frame and returns false, so the full time
        // passes.
        battle.RunUntil(
            [&] {
                battle.first.Do([&] { one.Look(); });
                battle.second.Do([&] { two.Look(); });
                return false;
            },
            seconds);
    }
    void End() {  // Stops the waves and kills all monsters.
        battle.first.Do([] {
            // Paused first, so that no new monsters replace those destroyed.
            WaveController::Instance()->IsPauseWave = true;
            for (Monster* monster : std::vector(Controllers::GetOrNew<MonsterContainer>().AllMonster()))
                monster->Destroy();
        });
        Run(1);
    }
};

TEST(Skill, TwoPlayersSeeTheSameFight) {
    ObservedMatch observed;
    CoOp& battle = observed.battle;
    // Health from 20 to 20 + 39 * 39 = 1541 spreads the deaths over the fight.
    for (int i = 0; i < 40; ++i) battle.first.Send(1001, static_cast<float>(20 + i * i));
    battle.first.lag = battle.second.lag = 5;  // About a tenth of a second.
    // Alternates between the peers, guest first, so each owns seven of the fourteen units.
    int summoned = 0;
    for (int id : {1001, 1003, 1004, 2002, 2004, 3001, 3002, 3003, 3005, 4001, 4003, 4004, 4007, 4006}) {
        (summoned++ % 2 ? battle.first : battle.second).Summon(id);
    }
    auto compare = [&](const std::vector<uint8_t>& groups) {
        EXPECT_EQ(battle.Differences(), "");
        // Buffs are compared only when both peers are at the same tick; one tick apart, a buff may
        // have just begun or ended on one of them.
        auto tick = [](match::Client& client) { return client.Do([] { return ClientSession::Runner()->Tick(); }); };
        if (tick(battle.first) == tick(battle.second))
            EXPECT_EQ(Buffs(battle.first, groups), Buffs(battle.second, groups));
    };
    for (int look = 0; look < 20; ++look) {
        observed.Run(5);
        compare({MonsterGroup});
    }
    observed.End();  // A unit's own buffs reach the other peer one latency later.
    compare({PlayerGroup, MonsterGroup});
    // Lower bounds, so that two empty logs can't pass as equal.
    EXPECT_GT(observed.one.buffs.size(), 100u);
    EXPECT_GT(observed.one.hits.size(), 500u);
    EXPECT_GT(observed.one.deaths.size(), 100u);
    EXPECT_EQ(observed.one.hits, observed.two.hits);
    for (auto [one, other] : {std::pair(&observed.one, &observed.two), {&observed.two, &observed.one}}) {
        // The connection delivers up to three frames at once, so a shorter buff may be missed.
        for (const auto& [buff, frames] : one->buffs) EXPECT_TRUE(frames <= 3 || other->buffs.contains(buff)) << buff;
    }
    EXPECT_EQ(observed.one.deaths, observed.two.deaths);
}

TEST(Skill, NoGuestAttackIsLostUnderLag) {
    ObservedMatch observed;
    CoOp& battle = observed.battle;
    battle.first.Do([] { WaveController::Instance()->IsPauseWave = true; });
    battle.first.Send(1001, 1e7f);
    PlayerUnit& tiger = battle.second.Summon(4004);  // Its attack is a skill, and often triggers another.
    battle.second.Do([&] { tiger.Status_AttackRange = 100; });
    // More than twice the lag of the fight above, close to a quarter of a second.
    battle.first.lag = battle.second.lag = 12;
    observed.Run(60);
    // Ends the attacks and leaves time for those under way, because the counts below must match
    // exactly.
    battle.second.Do([&] { tiger.Status_AttackRange = 0; });
    observed.Run(2);
    EXPECT_GT(tiger.AttackCount, 40);
    EXPECT_EQ(observed.one.hitsBy[tiger.ActorId()], tiger.AttackCount);
}

TEST(Skill, RejoinKeepsUnitStats) {
    CoOp battle;
    for (int id : {4004, 4005, 4006, 3007, 5001}) battle.second.Summon(id);
    auto strength = [&] {
        return battle.second.Do([] {
            std::string all = fmt::format("slow {};", Match::Controller().GlobalSlow());
            for (const PlayerUnit* unit : PlayerContainer::LocalPlayer()->Units()) {
                all += fmt::format(" {:.1f} {:.1f}", unit->AttackDamage(), unit->Status_CriticalChance.Get());
                // Takes out what passing buffs add, since they may differ at the two moments: 0.45
                // with 0.15 from buffs gives 0.300.
                float fromBuffs = unit->Buff().Weigh().attackSpeed;
                all += fmt::format(" {:.3f}", unit->Status_AttackSpeed->increaseMultiply - fromBuffs);
            }
            return all;
        });
    };
    battle.Run(2);
    std::string before = strength();
    battle.second.Disconnect();
    battle.Run(10);
    battle.second.Rejoin();
    ASSERT_TRUE(battle.RunUntil([&] { return battle.second.Started(); }, 20));
    battle.Run(2);
    EXPECT_EQ(strength(), before);
}

TEST(Skill, GuestCannotMoveHostUnitsOrKillMonsters) {
    CoOp battle;
    PlayerUnit &own = battle.second.Summon(1005), &others = battle.first.Summon(1005);
    Monster& monster = battle.first.Send(1001, 1000);
    battle.Run(0.2f);
    battle.second.Do([&] {
        // The guest acts on its own copies, found by id; others and monster are the host's
        // objects.
        auto& actors = Controllers::GetOrNew<ActorContainer>();
        constexpr float Nan = std::numeric_limits<float>::quiet_NaN();
        dynamic_cast<PlayerUnit&>(*actors.Get(others.ActorId())).Rpc_Move(5, 0, {0, 0, 0}, {}, false, true);
        // From here the guest moves its own unit, so ownership no longer explains a refusal; the
        // arguments have to, such as a position that is not a number.
        own.Rpc_Move(18, 0, {0, 0, 0}, {}, false, true);
        own.Rpc_Move(5, 3, {0, 0, 0}, {}, false, true);
        own.Rpc_Move(5, 0, {Nan, 0, 0}, {}, false, true);
        own.Rpc_Move(0, 0, {0, 0, 0}, {}, true, true);  // This map has no hunt board.
        auto& copy = dynamic_cast<Monster&>(*actors.Get(monster.ActorId()));
        // The monster belongs to the host, so the guest's calls on its copy must change nothing
        // there.
        copy.Rpc_Dead();
        copy.Rpc_Homerun(Ref<UnitBase>(own));
        copy.Rpc_Buff({.kind = 10, .id = 1});
    });
    battle.Run(0.2f);
    // Both units should still be in cell 0, so an accepted move to 5 or 18 makes the sum positive.
    EXPECT_EQ(own.CellIndex + others.CellIndex, 0);
    EXPECT_FALSE(own.IsHunting || monster.GetIsDestroyed() || monster.IsInvincible() || monster.IsStun->RefCount);
    EXPECT_EQ(battle.Differences(), "");
}

}  // namespace
