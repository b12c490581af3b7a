// Localized texts for units, skills and relics: names in their grade's colour, and descriptions with their values
// filled in. The results are markup.
//     text.SetText(UnitTextExtensions::GetSkillDescription(row, *skill, level), true);
//     text.SetText(SkillController::Find(skill->Id)->GetDescription(unit), true);         for a unit on the field
#pragma once

#include <map>
#include <string>

#include "Data/Enums.h"
#include "Data/Tables/Units.h"

class NetPlayer;
namespace Table {
struct Relic;
}

using SkillBonus = std::map<ESkillParamType, float>;  // Bonuses shown beside a skill's values.

class UnitTextExtensions {
  public:
    static std::string GetColorFormat(EUnitGradeType grade);  // A format string with one placeholder.
    static std::string GetUnitColorName(const Table::PlayerUnit& unit);
    static std::string GetUnitColorNameNoBR(const Table::PlayerUnit& unit);  // Without line breaks.

    // Includes the abilities unlocked at that level and, in a battle, the owner's relics.
    static std::string GetSkillDescription(const Table::PlayerUnit& unit, const Table::Skill& skill, int level,
                                           const NetPlayer* owner = nullptr, SkillBonus plus = {});
};

class SkillTextExtensions {
  public:
    static std::string GetDescription(const Table::Skill& skill, const SkillBonus& plus = {});
    static std::string GetParamText(const Table::Skill& skill, ESkillParamType type, float value, float bonus = 0);
    static std::string GetAbilityText(const Table::PlayerUnitAbility::Ability& ability);
    static bool CanShowParamType(ESkillParamType type);  // Whether it appears in a list of values.
    static std::vector<ESkillParamType> GetShowableSkillParamType(const Table::Skill& skill);
};

class RelicTextExtensions {
  public:
    // displayUpgrade also shows what the next level adds.
    static std::string GetDescription(const Table::Relic& relic, int level, bool displayUpgrade = true);
};
