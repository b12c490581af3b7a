/*
 * Registers the skill tables and groups the 5012 rows by Grade for GetGradeGroup().
 */
#include "Data/Tables/Skills.h"

#include "Data/TableInfo.h"

namespace Table {

REGISTER_TABLE(Skill);
REGISTER_TABLE(Skill_5010_Ability);
REGISTER_TABLE(Skill_5012_Ability);

void Skill_5012_Ability::LinkAll() { MakeGroups(&Skill_5012_Ability::Grade); }

}  // namespace Table
