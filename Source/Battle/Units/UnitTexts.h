// What is written about units, their skills and relics, in the player's language: names in the colour of their grade,
// and descriptions with their values. Ready for labels with markup.
//     text.SetText(UnitTextExtensions::GetSkillDescription(row, *skill, level), true);
//     text.SetText(SkillController::Find(skill->Id)->GetDescription(unit), true);         of a unit on the field
#pragma once

#include <map>
#include <string>

#include "Data/Enums.h"
#include "Data/Tables/Units.h"

class NetPlayer;
namespace Table {
struct Relic;
}

using SkillBonus = std::map<ESkillParamType, float>;  // what is added to a skill's values, shown beside them

class UnitTextExtensions {
  public:
    static std::string GetColorFormat(EUnitGradeType grade);  // with a place for the text
    static std::string GetUnitColorName(const Table::PlayerUnit& unit);
    static std::string GetUnitColorNameNoBR(const Table::PlayerUnit& unit);  // in one line

    // With what the unit has learnt by that level, and in a battle with its owner's relics.
    static std::string GetSkillDescription(const Table::PlayerUnit& unit, const Table::Skill& skill, int level,
                                           const NetPlayer* owner = nullptr, SkillBonus plus = {});
};

class SkillTextExtensions {
  public:
    static std::string GetDescription(const Table::Skill& skill, const SkillBonus& plus = {});
    static std::string GetParamText(const Table::Skill& skill, ESkillParamType type, float value, float bonus = 0);
    static std::string GetAbilityText(const Table::PlayerUnitAbility::Ability& ability);
    static bool CanShowParamType(ESkillParamType type);  // in a list of values
    static std::vector<ESkillParamType> GetShowableSkillParamType(const Table::Skill& skill);
};

class RelicTextExtensions {
  public:
    // displayUpgrade: with what the next level adds.
    static std::string GetDescription(const Table::Relic& relic, int level, bool displayUpgrade = true);
};
