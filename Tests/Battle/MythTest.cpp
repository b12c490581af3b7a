#include <gtest/gtest.h>

#include "Battle/Units/Monster.h"
#include "Battle/Units/MythUnits.h"
#include "Data/Tables/Skills.h"
#include "Match.h"

namespace {

template <class T>
T& SummonMyth(Match& match, int unitId) {
    T& unit = dynamic_cast<T&>(match.Summon(unitId));
    match.Player().SpecialPoint = 0;
    return unit;
}
float Cost(int row, size_t parameter) { return Table::Skill::Get(row)->Parameters[parameter].Value; }

TEST(Myth, Unit5002ConsumesAUnitForABonus) {
    Match match;
    auto& unit = SummonMyth<PlayerUnit_5002>(match, 5002);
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
    for (int i = 0; i < 100; ++i) unit.SpecialSkill();  // Up to the maximum level.
    float most = Cost(50031, 2);
    EXPECT_EQ(unit.AbilityLevel, static_cast<int>(most));
    EXPECT_EQ(match.Player().SpecialPoint, 1000 - most * Cost(50031, 1));
    EXPECT_GT(unit.GetPercentDamage(monster), 0);
}

TEST(Myth, Unit5004TransformsInItsCell) {
    Match match;
    auto& unit = SummonMyth<PlayerUnit_5004>(match, 5004);
    int cell = unit.CellIndex;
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
    EXPECT_EQ(match.Player().SpecialPoint, 0);
    EXPECT_EQ(match.errors, std::vector<std::string>());
}

}  // namespace
