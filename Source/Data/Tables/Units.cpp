/*
 * Registers the unit tables, links their rows and computes what the raw columns don't hold. The
 * Link() methods come first: they resolve skill ids, recipes and transformed forms into pointers
 * and sort the abilities, and the skill and recipe queries read those results. Recipe progress is
 * measured against a list of held unit ids passed in by the caller. Upgrade counts and prices are
 * picked from UnitConfig by grade, then by level.
 */
#include "Data/Tables/Units.h"

#include <algorithm>
#include <climits>

#include "Data/Lists.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Skills.h"
#include "Engine/Utf8.h"

namespace Table {

REGISTER_TABLE(PlayerUnit);
REGISTER_TABLE(PlayerUnitAbility);
REGISTER_TABLE(UnitSell);
REGISTER_TABLE(MythicalUnit);
REGISTER_TABLE(UnitConfig);

// ---- PlayerUnit -----------------------------------------------------------------------------------------------------

template <class Test>
static std::vector<const PlayerUnit*> UnitsWhere(Test test) {
    std::vector<const PlayerUnit*> units;
    for (const PlayerUnit& unit : PlayerUnit::Items()) {
        if (test(unit)) units.push_back(&unit);
    }
    return units;
}

std::vector<const PlayerUnit*> PlayerUnit::Get(EUnitGradeType grade) {
    return UnitsWhere([=](auto& unit) { return unit.Grade == grade; });
}
std::vector<const PlayerUnit*> PlayerUnit::GetSpawnable(EUnitGradeType grade) {
    return UnitsWhere([=](auto& unit) { return unit.IsSpawnable && unit.Grade == grade; });
}
std::vector<const PlayerUnit*> PlayerUnit::GetDefaultUnits() {
    return UnitsWhere([](auto& unit) { return unit.IsSpawnable && unit.IsDefaultUnit(); });
}
std::vector<const PlayerUnit*> PlayerUnit::GetOwnable() {
    return UnitsWhere([](auto& unit) { return unit.IsOwnable; });
}
std::vector<const PlayerUnit*> PlayerUnit::GetOwnable(EUnitGradeType grade) {
    return UnitsWhere([=](auto& unit) { return unit.IsOwnable && unit.Grade == grade; });
}

std::vector<const Skill*> PlayerUnit::AllSkills() const {
    std::vector<const Skill*> all;
    // The result follows this order of lists, not the order of SkillIds. Link() never stores a
    // null skill, so the filter can dereference each one.
    for (const auto* skills : {&InitializeSkills, &PassiveSkills, &AttackSkills, &ChanceSkills, &ActvieSkills}) {
        std::ranges::copy_if(*skills, std::back_inserter(all),
                             [](const Skill* skill) { return !skill->HideDescription; });
    }
    return all;
}

const Skill* PlayerUnit::GetSkill(int id) const {
    auto skills = AllSkills();
    auto found = std::ranges::find(skills, id, &Skill::Id);
    return found == skills.end() ? nullptr : *found;
}

std::string PlayerUnit::GetCurSkinIconPath(int skin) { return fmt::format("Icon/PlayerUnit/icon_{}_uiprofile", skin); }
std::string PlayerUnit::GetSkinThumbnailIconPath(int skin) {
    return fmt::format("Icon/PlayerUnit/icon_player_unit_{}", skin);
}
std::string PlayerUnit::IconRaceResoucePath() const { return "Icon/Race/icon_race_" + Utf8::Lower(EnumName(RaceType)); }
std::string PlayerUnit::GetMythFullIcon() const {
    // These two transformed forms use the picture of the unit 100 below, so 5106 gives
    // icon_player_unit_full_5006.
    return fmt::format("Icon/PlayerUnit/icon_player_unit_full_{}", Id == 5106 || Id == 5109 ? Id - 100 : Id);
}
std::string PlayerUnit::NameChange() const {
    // Unit 5006 takes the name of 5106, and keeps its own if that row doesn't exist.
    const PlayerUnit* shown = Get(ChangeId());
    return shown ? shown->Name : Name;
}

void PlayerUnit::Link() {
    // The numeric value of a skill's SkillType is the index into this array, so the order here
    // must match ESkillType.
    std::vector<const Skill*>* lists[] = {&InitializeSkills, &PassiveSkills, &AttackSkills, &ChanceSkills,
                                          &ActvieSkills};
    // Without this, linking a row again would add each of its skills twice.
    for (auto* list : lists) list->clear();
    for (int id : SkillIds) {
        const Skill* skill = Skill::Get(id);
        if (!skill) throw std::runtime_error(fmt::format("{} has no skill {}", Id, id));
        auto kind = static_cast<size_t>(skill->SkillType);
        // A skill whose type lies beyond the five lists is left out without an error.
        if (kind < std::size(lists)) lists[kind]->push_back(skill);
    }
    Mythical = MythicalUnit::Get(Id);
    Ability = PlayerUnitAbility::Get(Id);
    // Two forms of a unit are 100 ids apart: 5006 has 5106 as Trans, and 5106 has 5006 as Origin.
    // The bounds keep the sum and the difference from overflowing an int.
    Origin = Id >= INT_MIN + 100 ? Get(Id - 100) : nullptr;
    Trans = Id <= INT_MAX - 100 ? Get(Id + 100) : nullptr;
}

// ---- PlayerUnitAbility ----------------------------------------------------------------------------------------------

void PlayerUnitAbility::Link() { std::ranges::stable_sort(Abilities, {}, &Ability::Level); }

// Includes abilities unlocked exactly at this level. The result is in ascending order of level
// because Link() has sorted the array.
std::vector<const PlayerUnitAbility::Ability*> PlayerUnitAbility::GetAbilities(int level) const {
    std::vector<const Ability*> found;
    for (const Ability& ability : Abilities) {
        if (ability.Level <= level) found.push_back(&ability);
    }
    return found;
}

std::vector<const PlayerUnitAbility::Ability*> PlayerUnitAbility::GetAbilities(EAbilityType type, int level) const {
    auto found = GetAbilities(level);
    std::erase_if(found, [=](const Ability* ability) { return ability->Type != type; });
    return found;
}

float PlayerUnitAbility::GetValue(EAbilityType type, int level) const {
    float sum = 0;
    // Only the first value of each ability counts towards the sum; an ability without values adds
    // 0.
    for (const Ability* ability : GetAbilities(type, level)) sum += ability->Values.empty() ? 0 : ability->Values[0];
    return sum;
}

// ---- MythicalUnit ---------------------------------------------------------------------------------------------------

void MythicalUnit::Link() {
    // Both lists are rebuilt from NeedUnit, so that linking again doesn't double the recipe. A
    // recipe of A, A, B, 0 gives three NeedUnits and the groups A with 2 and B with 1.
    NeedUnits.clear();
    NeedUnitGroup.clear();
    for (int id : NeedUnit) {
        // Ids after the first 0 are ignored, even if they aren't 0.
        if (!id) break;
        const PlayerUnit* needed = PlayerUnit::Get(id);
        if (!needed) throw std::runtime_error(fmt::format("{} 该单元不存在", id));
        NeedUnits.push_back(needed);
        auto known = std::ranges::find(NeedUnitGroup, needed, &Need::TableData);
        if (known == NeedUnitGroup.end())
            NeedUnitGroup.push_back({needed, 1});
        else
            ++known->Count;
    }
    // A recipe shares its Id with the unit that it makes, so that unit has to exist.
    Unit = PlayerUnit::Get(Id);
    if (!Unit) throw std::runtime_error(fmt::format("{} 没有神话单位", Id));
}

template <class Weight>
static float Matched(const std::vector<const PlayerUnit*>& needed, std::span<const int> held, Weight weight) {
    // A working copy: each match is removed below, so one held A fills only one slot of a recipe
    // that needs two.
    std::vector<int> rest(held.begin(), held.end());
    int matched = 0, total = 0;
    for (const PlayerUnit* unit : needed) {
        total += weight(*unit);
        auto it = std::ranges::find(rest, unit->Id);
        if (it == rest.end()) continue;
        matched += weight(*unit);
        rest.erase(it);
    }
    // With every slot matched the two sums are equal and the result is exactly 1, which
    // IsCompleted() relies on. An empty recipe gives 0 rather than dividing by zero, so it never
    // counts as complete.
    return total ? static_cast<float>(matched) / static_cast<float>(total) : 0;
}

float MythicalUnit::GetAmount(std::span<const int> held) const {
    return Matched(NeedUnits, held, [](const PlayerUnit& unit) {
        // The weight grows with the square of the grade. For a recipe of one unit with grade value
        // 0 and one with 3, the weights are 1 and 16, so holding only the second gives 16/17,
        // while GetPercentage() gives 1/2.
        int rank = static_cast<int>(unit.Grade) + 1;
        return rank * rank;
    });
}

float MythicalUnit::GetPercentage(std::span<const int> held) const {
    return Matched(NeedUnits, held, [](const PlayerUnit&) { return 1; });
}

int MythicalUnit::GetCurrentCount(std::span<const int> held) const {
    int count = 0;
    // Surplus copies don't count: three held where two are needed add 2.
    for (const Need& need : NeedUnitGroup)
        count += std::min(need.Count, static_cast<int>(std::ranges::count(held, need.TableData->Id)));
    return count;
}

MythicalUnit::List MythicalUnit::GetSortedUnitsByAmount(List units, std::span<const int> held) {
    // Recipes with equal amounts keep the order they came in. The list is a copy, so the caller's
    // own order doesn't change.
    std::ranges::stable_sort(units, std::greater(), [&](const MythicalUnit* unit) { return unit->GetAmount(held); });
    return units;
}

// ---- UnitConfig -----------------------------------------------------------------------------------------------------

using Upgrades = std::vector<int> UnitConfig::*;
// The lists must be in the order of the grade values, as the grade is the index. A grade outside
// them gets the shared empty list; a negative one becomes a huge size_t and ends there too.
static const std::vector<int>& OfGrade(EUnitGradeType grade, const std::array<Upgrades, 5>& lists) {
    static const std::vector<int> none;
    auto index = static_cast<size_t>(grade);
    return index < lists.size() ? UnitConfig::Get().*lists[index] : none;
}

static const std::vector<int>& Counts(EUnitGradeType grade) {
    using C = UnitConfig;
    return OfGrade(grade, {&C::CommonUpgradeNeedCount, &C::RareUpgradeNeedCount, &C::EpicUpgradeNeedCount,
                           &C::LegendUpgradeNeedCount, &C::MythicalUpgradeNeedCount});
}

static const std::vector<int>& Costs(EUnitGradeType grade) {
    using C = UnitConfig;
    return OfGrade(grade, {&C::CommonUpgradeNeedGoldCost, &C::RareUpgradeNeedGoldCost, &C::EpicUpgradeNeedGoldCost,
                           &C::LegnedUpgradeNeedGoldCost, &C::MythicalUpgradeNeedGoldCost});
}

int UnitConfig::GetMaxLevel(EUnitGradeType grade) {
    bool isGrade = grade >= EUnitGradeType::Common && grade <= EUnitGradeType::Mythical;
    // Each entry is one upgrade, so nine entries lead to level 10. Without the check, an unknown
    // grade would get 1 from the empty list instead of 0.
    return isGrade ? static_cast<int>(Counts(grade).size()) + 1 : 0;
}
// The level is the one being upgraded from: level 1 reads entry 0, and the maximum level has no
// entry.
int UnitConfig::GetNeedCount(EUnitGradeType grade, int level) { return Entry(Counts(grade), level - 1); }
int UnitConfig::GetNeedGoldCost(EUnitGradeType grade, int level) { return Entry(Costs(grade), level - 1); }

}  // namespace Table
