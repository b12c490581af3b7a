/*
 * Puts the units numbered above 5000 into battles and checks what their specials cost and change,
 * what their skills do to monsters, and whether two peers agree on the result. Chance is
 * controlled, not avoided: AwaitRolls steps the battle until the unit's seed gives the wanted
 * rolls, and the special has to follow before another step changes the seed. Describe turns a
 * player's units into one line of text, which both the test for one player and the one for two
 * compare with the Specials table. Tests of single skills skip the unit's own timing and cast
 * through CastAt or deal damage through Strike.
 */
#include <gtest/gtest.h>

#include "Battle/Field/Board.h"
#include "Battle/Field/Map.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/PlayerUnit_5010.h"
#include "Battle/Units/PlayerUnit_5011.h"
#include "Battle/Units/UnitModel.h"
#include "Battle/Units/UnitModules.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Monsters.h"
#include "Engine/Scene/Stage.h"
#include "Myths.h"
#include "Outage.h"
#include "Ring.h"

namespace {

// The cast to a reference throws if the id makes a unit of another class. The special points are
// set to zero, so that a test pays only with what it grants itself.
template <class T>
T& SummonMyth(Match& match, int unitId) {
    T& unit = dynamic_cast<T&>(match.Summon(unitId));
    match.Player().SpecialPoint = 0;
    return unit;
}
// Reads the amount from the skill table, so expected values follow a change there.
float Cost(int row, size_t parameter) { return Table::Skill::Get(row)->Parameters[parameter].Value; }

TEST(Myth, Unit5002ConsumesAUnitForABonus) {
    Match match;
    auto& unit = SummonMyth<PlayerUnit_5002>(match, 5002);
    // There is no other unit to consume yet.
    EXPECT_FALSE(unit.Condition());
    for (int i = 0; i < 2; ++i) match.Summon(1004);
    unit.SpecialSkill();
    EXPECT_EQ(match.Player().GetCount(1004), 1);
    EXPECT_EQ(unit.Gathered(), Cost(50021, 0));
    EXPECT_NE(SkillController::Find(50021)->GetDescription(unit).find("已累积"), std::string::npos);
}

TEST(Myth, Unit5003BuysPercentDamage) {
    Match match;
    auto& unit = SummonMyth<PlayerUnit_5003>(match, 5003);
    Monster& monster = match.Send(1001);
    monster.MaxHp = monster.CurrentHp = 1'000'000;
    EXPECT_FALSE(unit.Condition());
    EXPECT_EQ(unit.GetPercentDamage(monster), 0);
    match.Player().SpecialPoint = 1000;
    // More presses than there are levels; those beyond the maximum must cost nothing. With ten
    // levels at 2 points, 980 of the 1000 points are left.
    for (int i = 0; i < 100; ++i) unit.SpecialSkill();  // Up to the maximum level.
    float most = Cost(50031, 2);
    EXPECT_EQ(unit.AbilityLevel, static_cast<int>(most));
    EXPECT_EQ(match.Player().SpecialPoint, 1000 - most * Cost(50031, 1));
    EXPECT_GT(unit.GetPercentDamage(monster), 0);
    EXPECT_TRUE(SkillController::Find(50031)->GetDescription(unit).ends_with("：3%"));  // Ten times 0.3.
}

TEST(Myth, Unit5004TransformsInItsCell) {
    Match match;
    auto& unit = SummonMyth<PlayerUnit_5004>(match, 5004);
    int cell = unit.CellIndex;
    // A tenth of a point too little must not do, while the exact price below must.
    match.Player().SpecialPoint = Cost(50040, 0) - 0.1f;
    EXPECT_FALSE(unit.Condition());
    match.Player().SpecialPoint = Cost(50040, 0);
    unit.SpecialSkill();
    unit.SpecialSkill();  // Ignored: the change has begun.
    EXPECT_FALSE(unit.CanMove());
    match.Run(5);
    ASSERT_EQ(match.Player().GetCount(), 1);
    EXPECT_EQ(match.Player().Units()[0]->UnitId, 5104);
    EXPECT_EQ(match.Player().Units()[0]->CellIndex, cell);
    // The exact price has been paid, and no part of it came back.
    EXPECT_EQ(match.Player().SpecialPoint, 0);
    EXPECT_EQ(match.errors, std::vector<std::string>());
}

// ---- the specials ---------------------------------------------------------------------------------------------------

match::Plan Trained(int unitId, int level, BattleScreens* screens = nullptr) {
    match::Plan plan{.screens = screens};
    // The middle number is the unit's level, which changes prices and outcomes of some specials.
    plan.players[0].units = {{unitId, level, 0}};
    return plan;
}

// Runs the skill at once, whatever the unit's range, cooldown or energy would allow. The result
// depends on the seed, which is fixed unless a test varies it; the target may be null for skills
// that need none.
void CastAt(PlayerUnit& unit, int row, Monster* target, int seed = 1) {
    SkillController::Find(row)->Action({*Table::Skill::Get(row), unit, target, seed});
}

int ProfileValue(const NetPlayer& player, int unitId) {
    // A unit without an entry counts like one with a default entry, so tests can expect 0 before
    // anything is unlocked.
    return player.ProfileUnlockMap.Find(unitId).value_or(GDProfileUnlockData{}).value;
}

// Waits for a tick in which the unit's next two rolls, in per cent, are as wanted.
void AwaitRolls(match::Client& client, const PlayerUnit& unit, const std::function<void()>& step,
                const std::function<bool(float, float)>& wanted) {
    // Rolls on a generator of its own made from the unit's seed, so looking ahead uses up none of
    // the unit's rolls. Each step leads to another seed.
    for (int tries = 0; tries < 5000; ++tries, step()) {
        Well512 random(client.Do([&] { return unit.Seed(); }));
        // Drawn into a variable first, because C++ does not fix the order in which the arguments
        // of a call are evaluated.
        float first = random.NextPercentage();
        if (wanted(first, random.NextPercentage())) return;
    }
    // Ends only this helper; the calling test goes on with whatever rolls it has.
    FAIL() << "no such rolls";
}
// The first roll decides between success and failure, the second whether something more happens.
// The limits keep a distance from each other: a first roll from 30 to 80 or a second one from 15
// to 20 fits none of the four, so small changes to the odds do not matter.
bool Lucky(float first, float second) { return first < 30 && second > 20; }
bool VeryLucky(float first, float second) { return first < 30 && second < 15; }
bool Unlucky(float first, float second) { return first > 80 && second > 20; }
bool VeryUnlucky(float first, float second) { return first > 80 && second < 15; }

// The player's units, with what their specials have changed.
std::string Describe(const NetPlayer& player) {
    // Stays empty for a player without units, which is the expected outcome when a unit 5009 fails
    // and vanishes.
    std::string all;
    for (const PlayerUnit* unit : player.Units()) {
        all += fmt::format("{}{}", all.empty() ? "" : ", ", unit->UnitId.Get());
        // Only the units up to 5003 show it here, and only above zero, so a unit that has gathered
        // nothing is described by its id alone.
        if (unit->UnitId <= 5003 && unit->Gathered() > 0) all += fmt::format(" gathered {:.3g}", unit->Gathered());
        if (auto* robot = dynamic_cast<const PlayerUnit_5010*>(unit))
            all += fmt::format(" level {}", robot->UpgradeLevel.Get());
        // A digger that holds nothing is described by its id alone.
        if (auto* digger = dynamic_cast<const PlayerUnit_5012*>(unit); digger && digger->TreasureTableData())
            all += " treasure";
        if (auto* android = dynamic_cast<const PlayerUnit_5013*>(unit); android && android->IsChanged)
            all += fmt::format(" changed with {}", android->Energy());
        if (unit->UnitId == 5011) all += fmt::format(" rolls {}", unit->ExtraValue.Get());
        // A unit without range cannot attack, as a robot that has dropped to level -1.
        if (unit->Status_AttackRange <= 0) all += " harmless";
        // Reveals a special that never finished: the unit is still locked or hidden although there
        // was time enough.
        if (!unit->CanMove() || !unit->IsShow()) all += " stuck";
    }
    return all;
}

// One use of a special: the state before it, the rolls it gets, and the result and price that must
// follow. Rows leave out what equals the defaults, so a row that names no rolls is a lucky one.
struct Special {
    int unit;
    std::string_view outcome;
    int stones = 0, coins = 0;  // What it costs.
    bool (*rolls)(float, float) = Lucky;
    int level = 1, upgrade = 0;  // `upgrade` is the level of a unit 5010 beforehand.
    // The value expected in the player's profile entry for the unit afterwards.
    int profile = 0;
};

// The first row of each unit must be the lucky use at level 1, because MythInCoOp looks up its
// expectation there. For unit 5010 a lucky roll adds one level and a very lucky one at unit level
// 12 adds two. A plain failure keeps the level, while a very unlucky one drops it from 8 to -1, or
// only to 0 at unit level 6. From -1 the way back to 0 costs 6 stones and no coins, and at 10
// nothing more happens or is paid.
constexpr Special Specials[] = {
    {5002, "5002 gathered 1"},
    {5003, "5003 gathered 0.3", 2},
    {5004, "5104", 12},
    {.unit = 5004, .outcome = "5104", .stones = 9, .level = 6},
    {5006, "5106"},
    {5009, "5109"},
    {.unit = 5009, .outcome = "", .rolls = Unlucky},
    {5010, "5010 level 1", 0, 40},
    {.unit = 5010, .outcome = "5010 level 9", .coins = 330, .upgrade = 8, .profile = 1},
    {.unit = 5010, .outcome = "5010 level 8", .coins = 330, .rolls = Unlucky, .upgrade = 8},
    {.unit = 5010, .outcome = "5010 level -1 harmless", .coins = 330, .rolls = VeryUnlucky, .upgrade = 8},
    {.unit = 5010, .outcome = "5010 level 0", .coins = 330, .rolls = VeryUnlucky, .level = 6, .upgrade = 8},
    {.unit = 5010, .outcome = "5010 level 0", .stones = 6, .upgrade = -1},
    {.unit = 5010, .outcome = "5010 level 2", .coins = 40, .rolls = VeryLucky, .level = 12},
    {.unit = 5010,
     .outcome = "5010 level 10",
     .coins = 400,
     .rolls = VeryLucky,
     .level = 12,
     .upgrade = 9,
     .profile = 1},
    {.unit = 5010, .outcome = "5010 level 10", .upgrade = 10},
    {.unit = 5011, .outcome = "5011 rolls 1", .profile = 1},
    {5012, "5012 treasure"},
    {5013, "5013 changed with 10"},
};

TEST(Myth, OutcomesOfTheSpecials) {
    for (const Special& each : Specials) {
        // Names the row in each failure message, as the checks below are shared by the whole
        // table.
        SCOPED_TRACE(fmt::format("unit {} to {}", each.unit, each.outcome));
        Watcher watcher;
        Ring ring(each.unit, Trained(each.unit, each.level, &watcher));
        NetPlayer& player = ring.match.Player();
        // The cast gives null for other units, so their rows may leave `upgrade` at 0.
        if (auto* robot = dynamic_cast<PlayerUnit_5010*>(&ring.unit)) robot->SetLevel(each.upgrade);
        ring.match.Run(1);
        // Nothing may step between this and the use of the special, or the seed would be another
        // one.
        AwaitRolls(ring.match, ring.unit, [&] { ring.Ticks(1); }, each.rolls);
        UseSpecial(ring.match, ring.unit);
        ring.match.Run(15);
        EXPECT_EQ(Describe(player), each.outcome);
        // Compares what was spent, not what is left, so income during the run does not matter.
        EXPECT_EQ(player.ConsumeSpecialPoint, static_cast<float>(each.stones));
        EXPECT_EQ(player.ConsumePoint, static_cast<float>(each.coins));
        EXPECT_EQ(ProfileValue(player, each.unit), each.profile);
        EXPECT_EQ(player.ToPlayerContext().mythicalSpawnCount, 1) << "another form is no new unit";
        EXPECT_EQ(ring.match.errors, std::vector<std::string>());
    }
}

TEST(Myth, TransformationWithoutRoomKeepsTheUnit) {
    Ring ring(5004);
    ring.match.Summon(5004);  // It shares the cell, so the new form needs another one.
    while (!ring.match.Player().IsBoardFull()) ring.match.Summon(5005);
    ring.match.Run(1);
    UseSpecial(ring.match, ring.unit);
    // With a full board the special must refuse before it starts: the unit is not locked and
    // nothing is paid.
    EXPECT_TRUE(ring.unit.CanMove());
    EXPECT_EQ(ring.match.Player().ConsumeSpecialPoint, 0);

    // Frees one cell, so that the special can begin and take its price.
    UnitSpawnHelper::DespawnPlayer(*ring.match.Player().Units().back());
    UseSpecial(ring.match, ring.unit);
    EXPECT_GT(ring.match.Player().ConsumeSpecialPoint, 0);
    ring.match.Summon(5005);  // It takes the last free cell.
    ring.match.Run(3);
    EXPECT_EQ(ring.match.Player().GetCount(5004), 2);
    // The cell was taken during the change, so the price must have been given back when it failed,
    // and the unit must be free to act again.
    EXPECT_EQ(ring.match.Player().ConsumeSpecialPoint, 0);
    EXPECT_TRUE(ring.unit.IsRun() && ring.unit.CanMove());
}

TEST(Myth, SpecialsCloseTheGapsThatTheyLeave) {
    // In the second pair both units are 5004: one changes its form and leaves, and the other must
    // move up to slot 0.
    for (auto [eater, left] : {std::pair(5002, 1004), {5004, 5004}}) {
        Ring ring(eater);
        ring.match.Summon(left);
        UseSpecial(ring.match, ring.unit);
        ring.match.Run(5);
        ASSERT_EQ(ring.match.Player().GetCount(left), 1);
        EXPECT_EQ(ring.match.Player().GetPlayerUnits(left)[0]->SlotIndex, 0) << eater;
    }
}

TEST(Myth, AnEggThatHatchesDuringADragLeavesACleanModel) {
    Watcher watcher;
    Ring ring(5006, {.screens = &watcher});
    // The drag begins and is never ended, so the egg hatches while its model is being moved.
    BoardController::StartPickBoard(*ring.unit.GetBoardCell(), {0, 5});
    UseSpecial(ring.match, ring.unit);
    ring.match.Run(4);
    PlayerUnit& next = ring.match.Summon(5006);  // Reuses the model.
    // Had the model kept the drag's offset, it would now stand beside its new unit.
    EXPECT_EQ(Vec2(next.SceneNode().WorldPosition()), next.Position());
}

TEST(Myth, Unit5009CountsThreeSuccessesOnce) {
    Ring ring;
    // The failure in second place starts the row of successes anew. Counted without that, the
    // third success would come with the third unit 5109, but three in a row are complete only with
    // the fourth.
    for (auto rolls : {Lucky, Unlucky, Lucky, Lucky, Lucky, Lucky}) {
        PlayerUnit& unit = ring.match.Summon(5009);
        ring.match.Run(1);
        AwaitRolls(ring.match, unit, [&] { ring.Ticks(1); }, rolls);
        UseSpecial(ring.match, unit);
        ring.match.Run(2);
        EXPECT_EQ(ProfileValue(ring.match.Player(), 5009), ring.match.Player().GetCount(5109) >= 4);
    }
    // Two more successes follow the third in a row, one of them the last of the list, and none may
    // send the quest again.
    EXPECT_EQ(std::ranges::count(ring.match.commands, WireName<InGame_SetLiveQuest>()), 1);
}

TEST(Myth, Unit5012HoldsOneTreasureUntilItLeaves) {
    Ring ring(5012);
    auto& digger = dynamic_cast<PlayerUnit_5012&>(ring.unit);
    NetPlayer& player = ring.match.Player();
    // Adds up the player's global bonuses. The last three are fractions, so they are multiplied by
    // 100 to match per cent values: 0.05 counts as 5.
    auto bonuses = [&] {
        return player.GlobalDefense + player.WaveAddPoint + player.WaveAddSpecialPoint +
               100 * (player.GlobalAttackDamage + player.GlobalAttackSpeed + player.GlobalRegenSp);
    };
    for (int dig = 0; dig < 12; ++dig) {
        const auto* before = digger.TreasureTableData();
        // The number of the dig serves as seed, so the rounds differ and yet repeat in each run.
        CastAt(digger, 50122, nullptr, dig);
        EXPECT_FALSE(digger.Condition());
        // The special becomes usable only after the digger has moved to the cell picked for the
        // dig.
        BoardController::MoveAndSwap(*digger.GetBoardCell(), *player.Board()->GetBoardCell(digger.ExcavationCellIndex));
        ASSERT_TRUE(ring.match.RunUntil([&] { return digger.Condition(); }, 5));
        digger.SpecialSkill();
        ASSERT_TRUE(ring.match.RunUntil([&] { return digger.CanMove(); }, 15));
        const auto* found = digger.TreasureTableData();
        // A new treasure must differ from the one held before.
        ASSERT_TRUE(found && found != before);
        float lasting = 0;
        // Buffs with ids up to 6 are the ones that stay in the bonuses; others are left out of the
        // expected sum.
        for (size_t i = 0; i < found->BuffIds.size(); ++i) lasting += found->BuffIds[i] <= 6 ? found->BuffValues[i] : 0;
        // Equal to the new treasure's values alone, so the former treasure's bonus must have been
        // taken back.
        EXPECT_NEAR(bonuses(), lasting, 0.01);
        EXPECT_EQ(digger.MaxSp, digger.TableData().Sp);
    }
    UnitSpawnHelper::DespawnPlayer(digger);
    EXPECT_NEAR(bonuses(), 0, 0.01);

    const auto* crown = PlayerUnit_5012::Treasure::Get(9);
    // After treasure 9, drawn with this flag, the result must not depend on the seed, which is why
    // many are tried.
    for (int seed = 0; seed < 50; ++seed) EXPECT_EQ(PlayerUnit_5012::Draw(crown, true, seed)->TreasureId, 10);
}

TEST(Myth, Unit5013SpendsItsEnergyAndChangesBack) {
    Ring ring(5013);
    auto& unit = dynamic_cast<PlayerUnit_5013&>(ring.unit);
    const auto& objects = unit.Runner().Objects();
    // Counts the energy objects in the battle by their address, to show that a change of form
    // makes no second one and that none outlives the unit.
    auto energyObjects = [&] {
        return std::ranges::count(objects, PlayerUnit_5013_Energy::Address, &NetObject::Address);
    };
    // Full skill points alone are not enough; the special also needs energy.
    unit.CurrentSp = unit.MaxSp;
    EXPECT_FALSE(unit.Condition());
    ring.match.Run(10);
    EXPECT_GT(unit.Energy(), 0);
    // Far more than fits, so the checks below also show that the energy stops at its maximum.
    unit.AddEnergy(1000);
    unit.Rpc_ProcessFormChange(false);  // Ignored: it has not changed.
    unit.SpecialSkill();
    ring.match.Run(10);
    // Each point of energy adds 4 per cent: a maximum of 10 would give 1.4.
    EXPECT_FLOAT_EQ(unit.AttackDamage(), 1 + 0.04f * PlayerUnit_5013_Energy::Max());
    EXPECT_FLOAT_EQ(unit.AttackSpeed(), 1.5f);
    unit.Rpc_ProcessFormChange(false);  // Ignored: it has energy left.
    for (int i = 0; i < 30; ++i) {
        // Checked before each cast, so the change back must not begin within the first 29.
        ASSERT_FALSE(unit.IsFormChanging);
        CastAt(unit, 50134, &ring.monster);
    }
    ring.match.Run(2);
    EXPECT_FALSE(unit.IsChanged);
    EXPECT_EQ(unit.MaxSp, unit.TableData().Sp);
    EXPECT_EQ(energyObjects(), 1);
    UnitSpawnHelper::DespawnPlayer(unit);
    EXPECT_EQ(energyObjects(), 0);
}

// ---- kills ----------------------------------------------------------------------------------------------------------

void Strike(PlayerUnit& unit, Monster& monster, int64_t damage) {
    // Naming the unit as the source is what credits it with the kill.
    monster.TakeDamage({.Damage = damage, .SourceActorId = unit.ActorId(), .AttackType = Magical});
}

TEST(Myth, Unit5005GrowsWithEachMonsterButNoBoss) {
    Watcher watcher;
    Ring ring(5005, {.screens = &watcher});
    Strike(ring.unit, ring.monster, 1'000'000);
    ring.match.Run(0.5f);
    EXPECT_LT(glm::distance(ring.monster.Position(), ring.unit.Position()), 0.3f) << "it is pulled in";
    // Together with the first one these are 31 monsters. The boss below must not make it 32, so
    // the bonus is exactly 31 times the parameter.
    for (int i = 0; i < 30; ++i) Strike(ring.unit, ring.Send(), 1'000'000);
    Strike(ring.unit, ring.Send(1003), 1'000'000);
    ring.match.Run(3);
    EXPECT_EQ(ring.unit.AttackDamage(), 1 + 31 * Cost(50051, 0));
    EXPECT_EQ(ring.unit.Gathered(), 31 * Cost(50051, 0));
    EXPECT_GT(ring.unit.SceneNode().Scale().y, 1.1f);
    EXPECT_EQ(ProfileValue(ring.match.Player(), 5005), 1);
    EXPECT_EQ(ring.match.Monsters(), 0);
}

TEST(Myth, Unit5106CountsItsRace) {
    Ring ring(5106);
    for (int id : {5002, 1004, 1001}) ring.match.Summon(id);  // The last is of another race.
    ring.match.Run(1.5f);
    EXPECT_FLOAT_EQ(ring.unit.AttackDamage(), 1.12f);
    // The text must show the same 12 per cent that the attack damage has gained.
    EXPECT_TRUE(SkillController::Find(51062)->GetDescription(ring.unit).ends_with("12%"));
}

TEST(Myth, Unit5007TakesAMonsterAsOneKillButNoBoss) {
    Ring ring(5007);
    Ref<Monster> boss = ring.Send(1003);
    // Damages the monster first, so that a hit and the taking together still count as one kill.
    Strike(ring.unit, ring.monster, 1);
    CastAt(ring.unit, 50071, &ring.monster);
    CastAt(ring.unit, 50071, boss.Get());
    ring.match.Run(3);
    EXPECT_EQ(ring.match.Kills(), 1);
    EXPECT_TRUE(IsValid(boss.Get()));
}

TEST(Myth, Unit5008CallsAHelperOnlyForAKill) {
    Ring ring(5008);
    for (int helpers : {0, 1}) {
        CastAt(ring.unit, 50082, &ring.monster);
        ring.match.Run(1);
        EXPECT_EQ(ring.match.Player().GetCount(5108), helpers);
        EXPECT_EQ(ring.match.Player().ToPlayerContext().mythicalSpawnCount, 1);
        // The first cast leaves the monster alive and so brings no helper. With one hit point
        // left, the second cast kills it.
        if (helpers == 0) ring.monster.CurrentHp = 1;
    }
}

TEST(Myth, Unit5109FinishesOffWeakMonsters) {
    Ring ring(5109);
    // The monster has a million hit points, so 61,000 or 6.1% are left and it lives. The next hit
    // leaves 59,000 or 5.9%, which finishes it off.
    Strike(ring.unit, ring.monster, 939'000);
    EXPECT_TRUE(ring.monster.IsLife());
    Strike(ring.unit, ring.monster, 2'000);  // It falls below 6%.
    EXPECT_EQ(ring.match.Kills(), 1);
}

TEST(Myth, Unit5010KnocksItsKillsOffTheField) {
    Ring ring(5010);
    // Turns empty once the monster is gone, while the plain reference in `ring` could not be
    // asked.
    Ref<Monster> monster = ring.monster;
    monster->CurrentHp = 1;
    ring.unit.SetPosition(monster->Position() + Vec2(1, 0));
    CastAt(ring.unit, 50103, monster.Get());
    EXPECT_EQ(ring.match.Kills(), 1);
    EXPECT_EQ(ring.match.Monsters(), 0);
    // The kill counts at once, but the body is still flying; four seconds are enough for it to be
    // removed.
    ring.match.Run(4);
    EXPECT_FALSE(monster);
}

TEST(Myth, LingeringSkillsOutliveTheirUnit) {
    for (auto [unitId, row] : {std::pair(5003, 50032), {5106, 51063}, {5009, 50093}, {5109, 51091}, {5011, 50112}}) {
        Watcher watcher;
        Ring ring(unitId, {.screens = &watcher});
        ring.unit.Status_AttackDamage = UnitStatusData{.baseValue = 100};
        ring.unit.SetPosition(ring.monster.Position() + Vec2(2, 0));
        CastAt(ring.unit, row, &ring.monster);
        // The unit leaves right after the cast, so what remains of the skill has to work without
        // it.
        UnitSpawnHelper::DespawnPlayer(ring.unit);
        ring.match.Run(8);
        EXPECT_LT(ring.monster.CurrentHp, ring.monster.MaxHp.Get()) << row;
        // The slow must be lifted again although its unit no longer exists to do so.
        EXPECT_EQ(ring.monster.DecreaseMoveSpeed, 0) << row;
        EXPECT_EQ(ring.match.errors, std::vector<std::string>()) << row;
    }
}

TEST(Myth, EveryTemplateShowsOneBodyOutsideABattle) {
    Match match;
    std::vector<int> ids;
    for (const auto& unit : Table::PlayerUnit::Items())
        if (unit.Id > 5000) ids.push_back(unit.Id);
    for (const auto& skin : Table::UnitSkin::Items())
        if (skin.UnitId > 5000) ids.push_back(skin.Id);
    for (int id : ids) {
        std::string address = UnitModel::AddressOf(id);
        // Each of these templates must have a layout of its own and not borrow that of another
        // address.
        EXPECT_EQ(UnitModel::LayoutOf(address), address);
        auto bodies = UnitModel::Create(address, Service<Stage>().Root()).node.GetAllBelow<UnitBodyController>();
        // A template may contain several bodies, but only one of them may be active when nothing
        // has chosen between them.
        EXPECT_EQ(std::ranges::count_if(bodies, [](auto* body) { return body->node.Active(); }), 1) << id;
    }
    match.Run(1);
    EXPECT_EQ(match.errors, std::vector<std::string>());
}

// ---- two players ----------------------------------------------------------------------------------------------------

TEST(Myth, GuestArcherShootsEveryThirdArrowInGoldUnderLag) {
    // Records the damage shown on the host's screen in order, although it is the guest's unit that
    // shoots.
    struct Hits final : Watcher {
        std::vector<int64_t> all;
        bool ShowDamage(Vec2, const UnitDamageWrapper& hit) override {
            all.push_back(hit.Damage);
            return true;
        }
    } hits;
    match::Plan host = CoOp::Seat(0, 1, &hits), guest = CoOp::Seat(1);
    // Each plan lists its own player first, so the guest is at index 1 for the host and at index 0
    // for itself. Both must name the same unit level.
    host.players[1].units = guest.players[0].units = {{5011, 12, 0}};
    CoOp battle(host, guest);
    battle.first.Do([] {
        WaveController::Instance()->IsPauseWave = true;
        // Goes over a copy of the list, which may change as monsters are destroyed.
        for (Monster* monster : std::vector(Controllers::GetOrNew<MonsterContainer>().AllMonster())) monster->Destroy();
    });
    PlayerUnit& archer = battle.second.Summon(5011);
    battle.second.Do([&] {
        // Fixed damage, no critical hits and no skill points leave the kind of arrow as the only
        // thing that changes a hit.
        archer.Status_AttackDamage = UnitStatusData{.baseValue = 100};
        archer.Status_AttackRange = 100;
        archer.Status_CriticalChance = archer.MaxSp = 0;
        archer.Move(4, 0, {0, 0, 0}, false, false);
    });
    battle.first.lag = battle.second.lag = 10;
    battle.Run(2);
    Monster& monster = battle.first.Send(1001, 1e6f);
    // Without defense or speed the monster takes the full damage and stays in place, and its huge
    // level lets it outlive the arrows.
    monster.DefenseBase = 0;
    monster.Status_MoveSpeed = UnitStatusData{};
    ASSERT_TRUE(battle.RunUntil([&] { return hits.all.size() == 7; }, 30));
    // A plain arrow does 100 and a gold one three times that, so 300 must come third and sixth. A
    // shot counted twice or lost under lag would move them.
    EXPECT_EQ(hits.all, (std::vector<int64_t>{500, 100, 300, 100, 100, 300, 100}));  // The first follows its roll.
}

class MythInCoOp : public testing::TestWithParam<std::tuple<int, bool>> {};  // The unit, and whether the host has it.

// The connection dies just after the special has begun, so the other peer finishes it. Then the unit fights.
TEST_P(MythInCoOp, SurvivesASilentDrop) {
    auto [unitId, isHost] = GetParam();
    Watcher watcher;
    // The watcher goes to the peer that does not own the unit.
    CoOp battle(1, isHost ? nullptr : &watcher, isHost ? &watcher : nullptr);
    match::Client &owner = isHost ? battle.first : battle.second, &other = isHost ? battle.second : battle.first;
    for (auto* peer : {&owner, &other}) peer->Do([] { WaveController::Instance()->IsPauseWave = true; });
    const auto& recipe = owner.Do([&]() -> auto& { return *Table::MythicalUnit::Get(unitId); });
    // The unit is made from its ingredients by the game's own call and not summoned directly, so
    // the ingredients are used up and it is the only unit left to describe.
    for (const auto* need : recipe.NeedUnits) owner.Summon(need->Id);
    owner.Do([&] { Match::Controller().Rpc_MythicalSpawn(Ref(owner.Player()), unitId); });
    battle.Run(1);
    PlayerUnit& unit = *owner.Do([&] { return owner.Player().GetPlayerUnits(unitId).at(0); });
    AwaitRolls(owner, unit, [&] { battle.Step(); }, Lucky);
    UseSpecial(owner, unit);
    // Lets the start of the special go out without any time passing, just before the connection
    // dies.
    battle.Step(RealSeconds(0));
    Outage(owner, RealSeconds(20)).PlayThrough(battle);
    battle.Run(15);

    const Special* special = std::ranges::find(Specials, unitId, &Special::unit);
    // Units without a row, such as 5001 and 5005, must come through unchanged and are described by
    // their id alone.
    std::string expected = special == std::end(Specials) ? std::to_string(unitId) : std::string(special->outcome);
    EXPECT_EQ(owner.Do([&] { return Describe(owner.Player()); }), expected);
    // The other peer must describe the same units, seen there as those of the other player.
    EXPECT_EQ(other.Do([&] { return Describe(*PlayerContainer::OtherPlayer()); }), expected);
    EXPECT_EQ(battle.Differences(), "");

    owner.lag = other.lag = 4;
    owner.Do([&] { owner.Player().Units()[0]->Status_AttackRange = 100; });
    // The levels rise from 100 and 150 to 66,650 (100 + 11 * 11 * 11 * 50), so the first monsters
    // are weak and the last ones keep the unit busy.
    for (int i = 0; i < 12; ++i) other.Send(1001, static_cast<float>(100 + i * i * i * 50));
    battle.Run(40);
    EXPECT_GT(owner.Do([&] { return owner.Player().Units()[0]->AttackCount.Get(); }), 10);
    EXPECT_EQ(battle.Differences(), "");
    EXPECT_EQ(owner.errors, std::vector<std::string>());
    EXPECT_EQ(other.errors, std::vector<std::string>());
}
// The upper end of the range is excluded: units 5001 to 5013, each owned once by the guest and
// once by the host, make 26 tests.
INSTANTIATE_TEST_SUITE_P(, MythInCoOp, testing::Combine(testing::Range(5001, 5014), testing::Bool()));

}  // namespace
