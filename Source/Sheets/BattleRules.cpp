// Content rules for units, monsters, waves, relics and tutorials: what the battle code and the tutorial scripts assume
// about those tables.
#include <climits>
#include <cmath>
#include <map>
#include <set>

#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Skills.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Engine/Numbers.h"
#include "Sheets/Rules.h"

using namespace Table;
using enum EUnitGradeType;

namespace Rules {

static bool NotNegative(double value) { return value >= 0; }
// Ids and levels are replicated in 16 bits.
static bool FitsInBattle(double value) { return value >= 0 && value <= INT16_MAX; }
// The board has 18 cells, numbered 0 to 17. The MaxUnitCount rule in the table below uses the same
// 18, so the two must change together.
static bool IsCell(int cell) { return cell >= 0 && cell < 18; }
// Replicated in 8 bits.
static bool HasFewLevels(const std::vector<int>& upgrades) { return upgrades.size() < INT8_MAX; }

// ---- units and skills -----------------------------------------------------------------------------------------------

static bool TransformedIsNotOwnable(const PlayerUnit& unit) {
    return !unit.Origin || (!unit.IsSpawnable && !unit.IsOwnable);
}

static bool SkillListsAgree(const PlayerUnit& unit) {
    // Compares the ids with the Id of each linked skill, in order and in number: ids {1, 2} match
    // the skills 1, 2, but neither 2, 1 nor 1 alone. A skill that stands in the wrong column
    // therefore shows up as a difference.
    auto same = [](const std::vector<int>& ids, const std::vector<const Skill*>& skills) {
        return std::ranges::equal(ids, skills, {}, {}, &Skill::Id);
    };
    return same(unit.InitializeSkillIds, unit.InitializeSkills) && same(unit.PassiveSkillIds, unit.PassiveSkills) &&
           same(unit.AttackSkillIds, unit.AttackSkills) && same(unit.ChanceSkillIds, unit.ChanceSkills) &&
           same(unit.ActiveSkillIds, unit.ActvieSkills);
}

static bool IsInTriggeredOffer(const PlayerUnit& unit) {
    const ShopProduct* offer = ShopProduct::Get(unit.ProductMoveToId);
    return offer && ShopTrigger::Has(offer->Id) && std::ranges::any_of(offer->Rewards, [&](const Reward& reward) {
               return reward.GetFixedReward().ItemId == unit.Id;
           });
}

static bool HasFewCooldowns(const PlayerUnit& unit) {
    return std::ranges::count_if(unit.SkillIds, [](int id) {
               const Skill* skill = Skill::Get(id);
               return skill && skill->Cooltime > 0;
           }) <= 7;
}

// Most skill classes work with any trigger; these need a particular one.
static bool HasRightTrigger(const Skill& skill) {
    // The class name decides which trigger is required, and the first group that matches gives the
    // answer. A name that begins with Skill_Passive needs the type Initialize, not Passive: such a
    // row with ESkillType::Passive fails.
    std::string_view name = skill.SkillSpecificName;
    if (name.starts_with("Skill_Global") || name.starts_with("Skill_Passive") ||
        IsOneOf<std::string_view>(name, {"Skill_4004_Passive", "Skill_CriticalUp", "Skill_5011_1"}))
        return skill.SkillType == ESkillType::Initialize;  // Otherwise its bonus would stack with each trigger.
    if (IsOneOf<std::string_view>(name, {"Skill_5006_Ability", "Skill_5013_Ability"}))
        return skill.SkillType == ESkillType::Passive && skill.Cooltime > 0;
    if (IsOneOf<std::string_view>(name, {"Skill_5011_Active", "Skill_5012_2"}))
        return skill.SkillType == ESkillType::Active;
    // For the remaining names only the suffix counts: Skill_1002_Attack has to be an Attack skill,
    // while Skill_1001_1 may have any type.
    return !name.ends_with("_Attack") || skill.SkillType == ESkillType::Attack;
}

// Myth units look up these rows by id.
static bool HasItsClass(const Skill& skill) {
    // The same twelve ids stand in the Needs<Skill> rule of the table below. An id added here but
    // not there would be checked only if its row happens to exist.
    static const std::map<int, std::string_view> known{
        {50021, "Skill_5002_Ability"}, {50031, "Skill_5003_Ability"}, {50040, "Skill_5004_Ability"},
        {50051, "Skill_5005_Ability"}, {50091, "Skill_5009_Ability"}, {50101, "Skill_5010_Ability"},
        {50111, "Skill_5011_Ability"}, {50113, "Skill_5011_1"},       {50120, "Skill_5012_Ability"},
        {50133, "Skill_5013_2"},       {51062, "Skill_5106_Ability"}, {51092, "Skill_5109_Ability"}};
    auto it = known.find(skill.Id);
    return it == known.end() || it->second == skill.SkillSpecificName;
}

using Ability = PlayerUnitAbility::Ability;

template <class Test>
static Rule Abilities(std::string reason, Test test) {
    return Each(&PlayerUnitAbility::Abilities, std::move(reason), test);
}

static bool NamesItsSkill(const Ability& ability) {
    // An upgrade needs three values, an unlock one, and other types none, in which case Values
    // isn't looked at. The size is tested before Values[0] is read. An upgrade with {50111, 1}
    // fails for its missing third value; an unlock with {50113} passes if that skill exists.
    size_t needed = ability.Type == EAbilityType::SkillUpgrade ? 3 : ability.Type == EAbilityType::SkillUnlock ? 1 : 0;
    return needed == 0 || (ability.Values.size() >= needed && Skill::Has(ToWhole<int>(ability.Values[0])));
}

static bool HasWhatItsUnitReads(const PlayerUnitAbility& row) {
    // Unit 5011 is a case of its own: it needs an unlock whose first value is 50113. Upgrades,
    // however many, can't make up for it, because this branch returns before they are counted.
    if (row.Id == 5011) {
        return std::ranges::any_of(row.GetAbilities(EAbilityType::SkillUnlock, INT_MAX),
                                   [](const Ability* unlock) { return Entry(unlock->Values, 0) == 50113; });
    }
    // These four ids match the class names in the `second` set of ReadsUpgrade: a class that reads
    // the second upgrade needs a row that has two. A class added to that set needs its unit here.
    return !IsOneOf(row.Id, {3006, 5009, 5010, 5106}) ||
           row.GetAbilities(EAbilityType::SkillUpgrade, INT_MAX).size() >= 2;
}

// A skill class reads its unit's first or second upgrade, or both.
static bool ReadsUpgrade(const Skill& skill, int place) {
    static const std::set<std::string_view> first{
        "Skill_1001_1",       "Skill_1002_Attack",  "Skill_2001_1",      "Skill_2004_1",       "Skill_3001_1",
        "Skill_3002_1",       "Skill_3003_1",       "Skill_3005_Attack", "Skill_3006_1",       "Skill_4001_1",
        "Skill_4004_2",       "Skill_4006_1",       "Skill_5002_3",      "Skill_5003_Ability", "Skill_5004_Ability",
        "Skill_5005_Ability", "Skill_5006_Ability", "Skill_5007_1",      "Skill_5009_1",       "Skill_5010_Ability",
        "Skill_5011_Ability", "Skill_5012_Ability"};
    static const std::set<std::string_view> second{"Skill_3006_Attack", "Skill_5009_Ability", "Skill_5010_Ability",
                                                   "Skill_5106_Ability"};
    // `place` counts from 0: Skill_3006_1 reads place 0 and Skill_3006_Attack place 1. A third
    // upgrade has place 2, which neither set covers, so it is reported whatever skill it names.
    return place < 2 && (place == 0 ? first : second).contains(skill.SkillSpecificName);
}

static bool HasSkillInAForm(const PlayerUnit& unit, int skill) {
    // A missing form counts as one without the skill. Both directions are searched, so an ability
    // of the base unit may improve a skill that only its transformed form has, and the other way
    // round.
    auto has = [=](const PlayerUnit* form) { return form && std::ranges::count(form->SkillIds, skill) > 0; };
    return has(&unit) || has(unit.Trans) || has(unit.Origin);
}

// Tells whether something in the unit makes use of the ability. FindUnread calls it only after
// NamesItsSkill has returned true; the SkillUpgrade case depends on that, as it reads Values[0]
// and dereferences the skill without a test.
static bool IsRead(const PlayerUnit& unit, const Ability& ability, int upgradesBefore) {
    auto anySkill = [&](auto test) {
        return std::ranges::any_of(unit.SkillIds, [&](int id) { return Skill::Has(id) && test(*Skill::Get(id)); });
    };
    auto has = [](const Skill& skill, ESkillParamType type) {
        return std::ranges::any_of(skill.Parameters, [=](auto& parameter) { return parameter.Type == type; });
    };
    auto anyHas = [&](ESkillParamType type) { return anySkill([&](const Skill& skill) { return has(skill, type); }); };
    switch (ability.Type) {
        case EAbilityType::SkillDamage:
            // Both conditions must hold for the same skill: one skill with IsSkill and another
            // with a Damage parameter aren't enough.
            return anySkill([&](const Skill& skill) { return skill.IsSkill && has(skill, ESkillParamType::Damage); });
        case EAbilityType::Stun: return anyHas(ESkillParamType::Stun);
        case EAbilityType::Slow: return anyHas(ESkillParamType::Slow);
        case EAbilityType::Defense: return anyHas(ESkillParamType::Defense);
        case EAbilityType::SkillChance: return anySkill([](const Skill& skill) { return skill.Chance > 0; });
        case EAbilityType::MaxSp: return unit.Sp > 0;
        case EAbilityType::RegenSp:  // It scales the energy that the unit gives to others, not its own.
            return anySkill([](const Skill& skill) {
                return IsOneOf<std::string_view>(skill.SkillSpecificName,
                                                 {"Skill_GlobalRegenSp", "Skill_4006_1", "Skill_4006_2"});
            });
        case EAbilityType::SkillUpgrade: {
            // Being on one of the forms isn't enough: the skill's class must also read the upgrade
            // at this position. An upgrade of Skill_3006_1 that stands second is refused, since
            // that class reads the first.
            const Skill& skill = *Skill::Get(ToWhole<int>(ability.Values[0]));
            return HasSkillInAForm(unit, skill.Id) && ReadsUpgrade(skill, upgradesBefore);
        }
        // SkillUnlock ends up here as well, since NamesItsSkill has already looked at its skill. A
        // new ability type passes until it gets a case.
        default: return true;
    }
}

static std::string FindUnread(const PlayerUnitAbility& row) {
    const PlayerUnit* unit = PlayerUnit::Get(row.Id);
    if (!unit) return "belongs to no unit";
    // `upgrades` is the number of upgrades before the current ability, so the first upgrade is
    // tested with 0 and the second with 1. It is raised after the test, and also for an upgrade
    // that names no skill: that one is left to its own rule but still takes a position.
    for (int upgrades = 0; const Ability& ability : row.Abilities) {
        if (NamesItsSkill(ability) && !IsRead(*unit, ability, upgrades))
            return fmt::format("none of its unit's skills reads {}", EnumName(ability.Type));
        upgrades += ability.Type == EAbilityType::SkillUpgrade;
    }
    return "";
}

// The effects of the first relics are in code, but for two. These and any other need a StatusType.
static bool HasEffect(const Relic& relic) {
    constexpr int SkillDamage = 10005, Buffs = 10029, LastInCode = 10031;
    // Relic 10006 passes by its id alone. 10005, 10029 and the ids from 10032 on need a
    // StatusType, or IsDisable, which excuses a row whatever its id.
    bool isInCode = relic.Id <= LastInCode && !IsOneOf(relic.Id, {SkillDamage, Buffs});
    return relic.IsDisable || relic.StatusType != ERelicStatusType::None || isInCode;
}
static bool GrowsByWholeNumbers(const Relic& relic) {
    constexpr int MoreMonsters = 10011, MoreUnits = 10030;
    // A value is whole if cutting off its fraction changes nothing: 2 passes, 0.5 doesn't. Both
    // the base values and the upgrade values are tested, because whole steps on a base of 1.5
    // would still give fractions.
    auto isWhole = [](float value) { return value == std::trunc(value); };
    return !IsOneOf(relic.Id, {MoreMonsters, MoreUnits}) ||
           (std::ranges::all_of(relic.Parameters, isWhole) && std::ranges::all_of(relic.UpgradeParameters, isWhole));
}

static bool HasItsValues(const Skill& skill) {
    if (skill.Id == 50101) return skill.Parameters[0].Value > 0;
    return skill.Id != 50133 || (skill.Parameters[1].Value > 0 && skill.Parameters[3].Value > 0);
}

static bool HasValidUnlockWave(const PlayerUnit& unit) {
    if (unit.UnlockType != EUnlockType::WaveClear) return true;
    // The pair is a wave group and a wave, and its size is tested before the entries are read.
    // With 80 waves in group 1, {1, 80} passes while {1, 0} and {1, 81} fail.
    const auto& wave = unit.UnlockParams;
    return wave.size() == 2 && wave[1] >= 1 && wave[1] <= Wave::GetMaxWave(wave[0]);
}

// Order doesn't matter but repeats do: for {4003, 1005, 1005} the myth must list 1005 twice, and
// just 4003, 1005 fails.
static bool IsMadeOf(const MythicalUnit& myth, std::initializer_list<int> units) {
    return std::ranges::is_permutation(myth.NeedUnits, units, {}, &PlayerUnit::Id);
}

// Takes the two columns as member pointers, so that one function serves all five grades. The card
// list sets the number of upgrades and the gold list must be equally long: ten entries for cards
// and nine for gold fail. The complaint is filed under the gold column.
static Rule PricesEach(std::vector<int> UnitConfig::* cards, std::vector<int> UnitConfig::* gold) {
    return Rows(gold, "needs a price for each upgrade: from 1 to 126 of them", [=](const UnitConfig& all) {
        return !(all.*cards).empty() && HasFewLevels(all.*cards) && (all.*cards).size() == (all.*gold).size();
    });
}

// ---- monsters and waves ---------------------------------------------------------------------------------------------

static bool HasRightMonsters(const Wave& wave) {
    // The boss is optional: without a row for BossMonsterId, the wave passes on its normal monster
    // alone. If there is one, it has to be a wave monster as well as a boss.
    const Monster *monster = Monster::Get(wave.MonsterId), *boss = Monster::Get(wave.BossMonsterId);
    return monster && monster->IsWave && !monster->IsBoss && (!boss || (boss->IsWave && boss->IsBoss));
}

static bool HasBoss(int group, int wave) {
    const Wave* row = Wave::GetWave(group, wave);
    return row && row->IsBossWave();
}
// A SpawnMaxCount above 0 is what marks a wave as endless. A caller can raise the bar with
// `above`, which must be exceeded and not just reached.
static bool IsEndless(int group, int wave, float above = 0) {
    const Wave* row = Wave::GetWave(group, wave);
    return row && static_cast<float>(row->SpawnMaxCount) > above;
}

static bool PilesUp() {  // The first tutorial battle lets monsters pile up from wave 11 on.
    int count = 0;
    for (int number = 11; number < 20; ++number) {
        // A missing wave adds nothing. Nine waves with 3 spawns each give 27 and fail; with 4 each
        // they give 36 and pass.
        if (const Wave* wave = Wave::GetWave(1, number)) count += wave->SpawnCount;
    }
    return count > 29;
}
static bool ComesWithoutWave(int monster) { return !Monster::Has(monster) || !Monster::Get(monster)->IsWave; }

template <class Row>
static bool StepMatchesPosition(const Row& row) {
    // Compares addresses, not contents: the lookup by group and step has to lead back to this very
    // row. If two rows of a group share a step, the lookup can return only one of them, and the
    // other one fails.
    return Row::Get(row.WaveGroup, row.Step) == &row;
}

static bool OffersEnough(const WaveReward& reward) {
    // The upper bound is what the grade can supply: with four spawnable units, a Count of 4 passes
    // and 5 fails. The lower bound of 3 agrees with the rule that each grade up to legend has
    // three units to summon.
    return reward.Count >= 3 && reward.Count <= std::ssize(PlayerUnit::GetSpawnable(reward.SelectUnitGrade));
}

// ---- missions, luck, tutorials --------------------------------------------------------------------------------------

static bool AsksForUnits(const Mission& mission) {  // Such a mission shows the units' portraits.
    using enum EMissionType;
    // The IconName rule uses this in both directions: these four types must have no icon, and the
    // others must have one. A type added here is therefore also forbidden to have an icon.
    return IsOneOf(mission.MissionType, {Unit, GradeAllFindUnit, RaceAllFindUnit, RandomUnit});
}

// Checks a goal against the units and monsters that the tables contain; what the two leading
// parameters mean depends on the mission type. Reaching the end without a matching case returns
// false, so a new mission type is rejected until it gets one here.
static bool CanBeCleared(const Mission& mission) {
    using enum EMissionType;
    auto parameter = [&](int place) { return ToWhole<int>(Entry(mission.Parameters, place)); };
    int first = parameter(0), goal = parameter(1);
    auto grade = static_cast<EUnitGradeType>(first);
    auto units = PlayerUnit::GetDefaultUnits();
    auto ofGrade = std::ranges::count(units, grade, &PlayerUnit::Grade);
    auto isOfRace = [&](const PlayerUnit* unit) { return unit->RaceType == static_cast<ERaceType>(first); };
    auto isSummoned = [&](float id) { return std::ranges::count(units, ToWhole<int>(id), &PlayerUnit::Id) > 0; };
    switch (mission.MissionType) {
        case Unit: return std::ranges::all_of(mission.Parameters, isSummoned);
        case GradeAllFindUnit: return goal > 0 && goal <= ofGrade;
        case RaceAllFindUnit:
            // Units from Legend up are removed before the count, so they can't help to reach the
            // goal. With six default units of a race, two of them Legend, a goal of 4 passes and 5
            // fails.
            std::erase_if(units, [](const PlayerUnit* unit) { return unit->Grade >= Legend; });
            return goal > 0 && goal <= std::ranges::count_if(units, isOfRace);
        // Unlike in the two cases above, the goal may exceed the number of matching units; it is
        // enough that the grade isn't empty.
        case RandomUnit: return goal > 0 && goal <= 12 && ofGrade > 0;
        case GradeOwnUnit: return goal > 0 && !PlayerUnit::Get(grade).empty();
        case RaceOwnUnit: return goal > 0 && std::ranges::any_of(units, isOfRace);
        case HasPoint: return goal > 0;
        // The second parameter is the id of a hunt monster here, not an amount, so it is looked up
        // instead of compared.
        case DungeonTimeAttack: return first > 1 && HuntMonster::Has(goal);
        case ChallengeTimeAttack: return first > 1 && goal > 0;
        case Lotto: return goal > 0 && IsOneOf(grade, {Epic, Legend});
        case Gambling:
        case GamblingSuccess:
        case GamblingFailed: return goal > 0 && IsOneOf(grade, {None, Rare, Epic, Legend});
        case ChallengeCount:
        case Dead:
        case Sell: return first > 0;
    }
    return false;
}

static bool HasItsParameters(const DailyLuck& luck) {
    // Both types take a pair. The first value is 0 or the id of an existing unit: {0, 10} passes,
    // while {10} fails for its size.
    if (luck.BuffType == ELuckBuffType::AttackDamage || luck.BuffType == ELuckBuffType::AttackSpeed)
        return luck.BuffParams.size() == 2 &&
               (luck.BuffParams[0] == 0 || PlayerUnit::Has(static_cast<int>(luck.BuffParams[0])));
    if (luck.BuffType == ELuckBuffType::SpecialSpawn)
        return luck.BuffParams.size() == 2 && luck.BuffParams[0] >= 1 && luck.BuffParams[0] <= 3;
    return !luck.BuffParams.empty();
}

static bool Ends(const Tutorial& first) {
    size_t steps = 0;
    // A chain without a loop visits no row twice, so it can't have more steps than the table has
    // rows. With 9 rows, a tenth step proves that a row has come up again; without this limit, the
    // loop would never end.
    for (const Tutorial* next = &first; next; next = next->Next)
        if (++steps > Tutorial::Items().size()) return false;
    return true;
}

// The tutorial scripts rely on this chain and these wave groups.
static bool MatchesItsScript(const Tutorial& tutorial) {
    struct Place {
        int next, waveGroup;  // The group is 0 for a lobby tutorial.
        bool isHead, isAutoNext;
    };
    // Reads as id, then next id, wave group, isHead and isAutoNext. The battle 10 leads to the
    // lobby tutorial 20, which goes on to 21 and 22, where the chain ends with 0. The battles 50,
    // 51 and 52 use the wave groups 3, 4 and 5, for which the wave rules below set limits of their
    // own.
    static const std::map<int, Place> places{
        {10, {20, 1, true, false}}, {20, {21, 0, true, true}},  {21, {22, 0, false, true}},
        {22, {0, 0, false, false}}, {40, {41, 0, true, true}},  {41, {0, 0, false, false}},
        {50, {51, 3, true, false}}, {51, {52, 4, true, false}}, {52, {0, 5, true, false}}};
    auto known = places.find(static_cast<int>(tutorial.Id));
    if (known == places.end()) return true;
    const Place& place = known->second;
    // A lobby tutorial is compared as group 0 whatever its UsedWaveGroup says, so a group left in
    // that column isn't reported.
    return static_cast<int>(tutorial.NextTutorialId) == place.next && tutorial.IsHead == place.isHead &&
           tutorial.IsAutoNext == place.isAutoNext &&
           (tutorial.IsInGame ? tutorial.UsedWaveGroup : 0) == place.waveGroup;
}

// Each entry ties a table, or one of its columns, to a test and mostly a complaint. The forms
// differ in what the test gets: for Whole nothing, so it looks at the table itself; for Rows a
// row; for Cell the complete value of a column; for Each a single entry of a list. The test of
// Column writes the complaint itself. Some tests let a row pass when a linked row is missing, so
// that they complain only of their own subject.
static const Rule rules[] = {
    // ---- units ------------------------------------------------------------------------------------------------------
    Needs<PlayerUnit>({1001, 1002, 1003, 1004, 1005, 2001, 2002, 2003, 2004, 2005, 3001, 3002, 3003,
                       3005, 3006, 3007, 4003, 4005, 5002, 5004, 5006, 5009, 5104, 5106, 5108, 5109}),
    Each(&PlayerUnit::Id, "is too large", FitsInBattle),
    Each(&PlayerUnit::BestPositions, "is not a board cell", IsCell),
    Rows(&PlayerUnit::Id, "is a transformed form, which can't be spawnable or ownable", TransformedIsNotOwnable),
    Rows(&PlayerUnit::SkillIds,
         "must have the same skills as the columns after it, each in the column of its SkillType", SkillListsAgree),
    Rows(&PlayerUnit::ChanceSkillIds, "has more than 3 chance skills",
         [](auto& unit) { return unit.ChanceSkills.size() <= 3; }),
    Rows(&PlayerUnit::SkillIds, "has more than the 5 skills that its popup can show",
         [](auto& unit) { return unit.AllSkills().size() <= 5; }),
    Rows(&PlayerUnit::SkillIds, "has more than 7 skills with a cooldown", HasFewCooldowns),
    Rows(&PlayerUnit::AttackSoundNames, "needs none or 3 attack sounds",
         [](auto& unit) {
             // Only unit 5010 is tested. No sounds at all is fine, one or two fail, and three or
             // more pass.
             return unit.Id != 5010 || unit.AttackSoundNames.empty() || unit.AttackSoundNames.size() >= 3;
         }),
    Whole<PlayerUnit>("each grade up to legend needs 3 units to summon",
                      [] {
                          return std::ranges::all_of(std::array{Common, Rare, Epic, Legend}, [](auto grade) {
                              return PlayerUnit::GetSpawnable(grade).size() >= 3;
                          });
                      }),
    Whole<PlayerUnit>("a player can own 97 at most", [] { return PlayerUnit::GetOwnable().size() <= 97; }),
    Whole<PlayerUnit>("only one can be shown as new",
                      [] { return std::ranges::count_if(PlayerUnit::Items(), &PlayerUnit::IsShowHero) <= 1; }),
    Rows(&PlayerUnit::ProductMoveToId, "a unit that is shown as new must lead to a triggered offer that has it",
         [](auto& unit) { return !unit.IsShowHero || IsInTriggeredOffer(unit); }),
    Rows(&PlayerUnit::UnlockParams, "must be a wave group and one of its waves", HasValidUnlockWave),
    Rows(&PlayerUnit::IsOnlySingle, "tutorials put three of these into a cell",
         [](auto& unit) { return !unit.IsOnlySingle || unit.Grade > Epic; }),
    Rows(&PlayerUnit::IsOwnable, "the tutorials need the player to own it",
         [](auto& unit) { return unit.IsOwnable || !IsOneOf(unit.Id, {3007, 5004}); }),
    Abilities("lacks its text", [](auto& ability) { return Text::Has(ability.Text); }),
    Abilities("has the text of another type",
              [](auto& ability) {
                  // These two types may have texts of their own. For the others the key follows
                  // from the type, so a Stun ability must use ability_Stun.
                  return IsOneOf(ability.Type, {EAbilityType::SkillUpgrade, EAbilityType::SkillUnlock}) ||
                         ability.Text == fmt::format("ability_{}", EnumName(ability.Type));
              }),
    Abilities("must name a skill; an upgrade also a parameter and an amount", NamesItsSkill),
    Abilities("needs four values: skill, parameter, damage, stun",
              [](auto& ability) { return Entry(ability.Values, 0) != 50111 || ability.Values.size() == 4; }),
    Rows(&PlayerUnitAbility::Id, "its unit reads two skill upgrades, or for 5011 the unlocking of 50113",
         HasWhatItsUnitReads),
    Column(&PlayerUnitAbility::Abilities, FindUnread),
    Needs<MythicalUnit>({3007, 5004}),
    Rows(&MythicalUnit::Id, "must be of the highest grade",
         [](auto& myth) { return !myth.Unit || myth.Unit->IsMythical(); }),
    Filled(&MythicalUnit::Price),
    Rows(&MythicalUnit::NeedUnit, "needs ingredients", [](auto& myth) { return !myth.NeedUnits.empty(); }),
    Rows(&MythicalUnit::NeedUnit, "must be the units that its tutorial gives: 4003, 1005, 1005",
         [](auto& myth) { return myth.Id != 5004 || IsMadeOf(myth, {4003, 1005, 1005}); }),
    Rows(&MythicalUnit::NeedUnit, "must be what the first battle leaves: 2003, 2005, 3006, 4003",
         [](auto& myth) { return myth.Id != 3007 || IsMadeOf(myth, {2003, 2005, 3006, 4003}); }),
    PricesEach(&UnitConfig::CommonUpgradeNeedCount, &UnitConfig::CommonUpgradeNeedGoldCost),
    PricesEach(&UnitConfig::RareUpgradeNeedCount, &UnitConfig::RareUpgradeNeedGoldCost),
    PricesEach(&UnitConfig::EpicUpgradeNeedCount, &UnitConfig::EpicUpgradeNeedGoldCost),
    PricesEach(&UnitConfig::LegendUpgradeNeedCount, &UnitConfig::LegnedUpgradeNeedGoldCost),
    PricesEach(&UnitConfig::MythicalUpgradeNeedCount, &UnitConfig::MythicalUpgradeNeedGoldCost),
    Cell(&UnitConfig::MythicalUpgradeNeedCount, "a tutorial has 5 points for the first",
         [](auto& points) { return Entry(points, 0) <= 5; }),
    Cell(&UnitConfig::MythicalUpgradeNeedGoldCost, "a tutorial has 1000 gold for the first",
         [](auto& gold) { return Entry(gold, 0) <= 1000; }),
    Needs<UnitSell, EUnitGradeType>({Common, Rare, Epic, Legend}),
    Rows(&UnitSell::GiveSpecialPoint, "pays coins: leave its lucky stones empty",
         [](auto& sale) { return sale.Grade != Common || sale.GiveSpecialPoint == 0; }),
    Rows(&UnitSkin::Id, "the unit's transformed form needs a skin with this id + 1000",
         [](auto& skin) {
             // An unknown unit, or one without a transformed form, needs no second skin. Otherwise
             // skin 2001 calls for a skin 3001, as the second id is always found by adding 1000.
             const PlayerUnit* unit = PlayerUnit::Get(skin.UnitId);
             return !unit || !unit->Trans || UnitSkin::Has(skin.Id + 1000);
         }),

    // ---- skills -----------------------------------------------------------------------------------------------------
    Needs<Skill>({50021, 50031, 50040, 50051, 50091, 50101, 50111, 50113, 50120, 50133, 51062, 51092}),
    Filled(&Skill::SkillSpecificName),
    Filled(&Skill::IconName),
    Rows(&Skill::SkillType, "doesn't suit the skill's class", HasRightTrigger),
    Rows(&Skill::SkillSpecificName, "a unit expects another class here", HasItsClass),
    Rows(&Skill::IsAbilityLock, "an ability unlocks it: it must be locked",
         [](auto& skill) { return skill.Id != 50113 || skill.IsAbilityLock; }),
    Rows(&Skill::Parameters, "lacks what its unit reads: the first of 50101, the second and fourth of 50133",
         HasItsValues),
    Counts(&Skill_5010_Ability::Level, -1),
    Rows(&Skill_5012_Ability::Grade, "each grade needs two treasures",
         [](auto& treasure) { return Skill_5012_Ability::GetGradeGroup(treasure.Grade).size() >= 2; }),
    Rows(&Skill_5012_Ability::BuffIds, "needs 1 to 5 buffs with a value each",
         [](auto& treasure) {
             // Each buff needs its own value, so the two lists must be equally long: three ids
             // with two values fail, and so does a sixth buff even if it has its value.
             size_t count = treasure.BuffIds.size();
             return count >= 1 && count <= 5 && count == treasure.BuffValues.size();
         }),
    Each(&Skill_5012_Ability::ExcavatePercentage, "must be above 0", AboveZero),

    // ---- monsters and waves -----------------------------------------------------------------------------------------
    Needs<Monster>({2003}),
    Each(&Monster::Id, "is too large", FitsInBattle),
    Rows(&Wave::WaveNumber, "must equal its position in the group",
         [](auto& wave) { return wave.WaveNumber >= 1 && Wave::GetWave(wave.WaveGroup, wave.WaveNumber) == &wave; }),
    Rows(&Wave::MonsterId, "needs a wave monster here, and a wave boss in BossMonsterId", HasRightMonsters),
    Each(&Wave::Level, "is not a valid level", FitsInBattle),
    Rows(&Wave::SpawnCount, "must be 43 at most: 45 spawns can be pending, two of them bosses",
         [](auto& wave) { return wave.SpawnCount <= 43; }),
    Rows(&Wave::NextDelay, "is too short to spawn all monsters before the next wave",
         [](auto& wave) { return static_cast<float>(wave.SpawnCount) * wave.SpawnInterval <= wave.NextDelay; }),
    Whole<Wave>("the first group must have 80 waves, with bosses in 10 and 20",
                [] { return Wave::GetMaxWave(1) == 80 && HasBoss(1, 10) && HasBoss(1, 20); }),
    Whole<Wave>("the first battle needs more than 29 monsters in the waves 11 to 19", PilesUp),
    Rows(&Wave::SpawnMaxCount, "only a tutorial can end an endless wave",
         [](auto& wave) { return wave.SpawnMaxCount == 0 || IsOneOf(wave.WaveGroup, {3, 4, 5}); }),
    Rows(&Wave::Level, "a tutorial has levels up to 255",
         [](auto& wave) { return wave.Level <= 255 || !IsOneOf(wave.WaveGroup, {3, 4, 5}); }),
    Whole<Wave>("the first tutorial needs 3 waves, the second endless",
                [] { return Wave::GetMaxWave(3) == 3 && IsEndless(3, 2); }),
    Whole<Wave>("the second tutorial needs 5 waves, the third endless",
                [] { return Wave::GetMaxWave(4) == 5 && IsEndless(4, 3); }),
    Whole<Wave>("the third tutorial needs 5 waves or more, the first or second endless and above the alert",
                [] {
                    // Scales AlertAmount by 100 to compare it with SpawnMaxCount. An AlertAmount
                    // of 0.5 gives 50, so a SpawnMaxCount of 50 fails and 51 passes. It is enough
                    // if one of the two waves gets there.
                    float alert = GameConfig::Get().AlertAmount * 100;
                    return Wave::GetMaxWave(5) >= 5 && (IsEndless(5, 1, alert) || IsEndless(5, 2, alert));
                }),
    Needs<WaveGroup>({1, 2, 3, 4, 5}),
    Cell(&WaveGroup::Id, "has no waves", [](int group) { return Wave::GetMaxWave(group) > 0; }),
    Filled(&WaveGroup::MapResourceName),
    Rows(&WaveGroup::WaveRoadResourceName, "must be ClearRewardMap_ followed by the group's id",
         [](auto& group) { return group.WaveRoadResourceName == fmt::format("ClearRewardMap_{}", group.Id); }),
    Rows(&WaveGroup::Id, "needs challenge bosses",
         [](auto& group) { return !ChallengeMonster::All(group.Id).empty(); }),
    Rows(&WaveGroup::EnableDungeon, "needs monsters, a time, and an alert within it",
         [](auto& group) {
             // The alert must fall strictly between 0 and DungeonTime: with 60, an alert of 20
             // passes, but 0 and 60 fail. This also rules out a DungeonTime of 0.
             bool isTimed = group.DungeonAlertTime > 0 && group.DungeonAlertTime < group.DungeonTime;
             return !group.EnableDungeon || (isTimed && !HuntMonster::All(group.Id).empty());
         }),
    Rows(&ChallengeMonster::Step, "must equal its position in the group, from 0",
         StepMatchesPosition<ChallengeMonster>),
    Each(&ChallengeMonster::Level, "is not a valid level", FitsInBattle),
    Each(&ChallengeMonster::Duration, "must be above 0", AboveZero),
    Rows(&ChallengeMonster::Parameters, "needs its lucky stones, or a grade from 0 to 3",
         [](auto& boss) {
             if (boss.Parameters.empty() || boss.Parameters[0] < 0) return false;
             // The limit of 3 holds only where the value is a grade. A boss that gives
             // SpecialPoint may have 10 here; with another reward type, 10 fails.
             return boss.RewardType == EChallengeReward::SpecialPoint || boss.Parameters[0] <= 3;
         }),
    Each(&ChallengeMonster::MonsterId, "must not be a wave monster", ComesWithoutWave),
    Each(&HuntMonster::MonsterId, "must not be a wave monster", ComesWithoutWave),
    Rows(&HuntMonster::Step, "must equal its position in the group, from 0", StepMatchesPosition<HuntMonster>),
    Whole<HuntMonster>("their ids must ascend",
                       [] { return std::ranges::is_sorted(HuntMonster::Items(), {}, &HuntMonster::Id); }),
    Each(&HuntMonster::Id, "must be above 0", AboveZero),
    Each(&RewardMonsterConfig::PointChance, "must be above 0", AboveZero),
    Each(&RewardMonsterConfig::SpecialPointChance, "must be above 0", AboveZero),
    Needs<WaveReward>({10}),
    Rows(&WaveReward::Count, "must offer 3 units or more, and no more than there are", OffersEnough),
    Each(&WaveReward::GambleGrade, "must be common (none), epic or legend",
         [](auto grade) { return IsOneOf(grade, {Common, Epic, Legend}); }),

    // ---- the battle -------------------------------------------------------------------------------------------------
    Cell(&GameConfig::SpawnPercentages, "must be four", [](auto& weights) { return weights.size() == 4; }),
    Cell(&GameConfig::SpawnLevelPlusBounus, "must be four", [](auto& weights) { return weights.size() == 4; }),
    Each(&GameConfig::SpawnPercentages, "must not be negative", NotNegative),
    Each(&GameConfig::SpawnLevelPlusBounus, "must not be negative", NotNegative),
    Filled(&GameConfig::NeedSpawnCost),
    Filled(&GameConfig::AttackSpeedUpgradeNeedCost),
    Cell(&GameConfig::SpawnLevelNeedCosts, "the first battle buys five", [](auto& costs) { return costs.size() >= 5; }),
    Rows(&GameConfig::StartSpawnPoint, "the first battle starts with four summons",
         [](auto& game) { return game.GetSpawnCost(0, 0) * 4 + game.IncreaseSpawnPoint * 6 <= game.StartSpawnPoint; }),
    Rows(&GameConfig::StartSpecialPoint, "must pay a gamble",
         [](auto& game) { return game.StartSpecialPoint >= game.RareSpawnCost; }),
    Each(&GameConfig::MaxUnitCount, "must let a player fill the 18 cells", [](int count) { return count >= 18; }),
    Each(&GameConfig::RareSpawnUnlockWave, "must be 1: a tutorial needs it", [](int wave) { return wave <= 1; }),
    Each(&GameConfig::EpicSpawnUnlockWave, "must be 1: a tutorial needs it", [](int wave) { return wave <= 1; }),
    Each(&GameConfig::LegendSpawnUnlockWave, "must be 1: a tutorial needs it", [](int wave) { return wave <= 1; }),
    Cell(&GameConfig::GradePlusAttack, "must be at least four", [](auto& bonuses) { return bonuses.size() >= 4; }),
    Cell(&GameConfig::GradeColors, "must be five", [](auto& colors) { return colors.size() == 5; }),
    Each(&GameConfig::GradeColors, "must be six hex digits",
         [](auto& color) {
             // Either case is accepted, but no prefix: FFcc00 passes, while #FFcc00 has seven
             // characters and fails.
             return color.size() == 6 && color.find_first_not_of("0123456789ABCDEFabcdef") == color.npos;
         }),
    Cell(&GameConfig::BonusRatioValues, "the wheel has 6 sectors, each with a value of its own",
         [](auto& values) { return values.size() == 6 && std::set(values.begin(), values.end()).size() == 6; }),
    Cell(&GameConfig::BonusRatioWeights, "the wheel has 6 sectors", [](auto& weights) { return weights.size() == 6; }),
    Cell(&AIConfig::BehaviourWeights, "there are 10 behaviours", [](auto& weights) { return weights.size() == 10; }),
    Rows(&AIConfig::BehaviourInterval, "must be above its range",
         [](auto& computer) { return computer.BehaviourInterval > computer.BehaviourRandomIntervalRange; }),
    Cell(&MatchingConfig::MatchingTiers, "must ascend", [](auto& tiers) { return std::ranges::is_sorted(tiers); }),
    Each(&MatchingConfig::AIMatchingTierCount, "must be above 0", AboveZero),
    Each(&MatchingConfig::MatchingTimeout, "must be above 0", AboveZero),
    Each(&MatchingConfig::ConnectionTimeout, "must be above 0", AboveZero),
    Needs<PlayerRequest, EPlayerRequest>(
        {EPlayerRequest::FastSpeedMode, EPlayerRequest::NormalSpeedMode, EPlayerRequest::ChallengeBoss}),

    // ---- missions, relics, luck -------------------------------------------------------------------------------------
    Whole<Mission>("a player can clear 16 at most", [] { return Mission::Items().size() <= 16; }),
    Rows(&Mission::Parameters, "has more than 12 parameters",
         [](auto& mission) { return mission.Parameters.size() <= 12; }),
    Rows(&Mission::IconName, "needs an icon, unless it shows units",
         [](auto& mission) { return mission.IconName.empty() == AsksForUnits(mission); }),
    Each(&Mission::MissionCheckType, "is never raised", [](auto check) { return check != EMissionCheckType::Dungeon; }),
    Filled(&Mission::Parameters),
    Rows(&Mission::Parameters, "describe an empty or impossible goal", CanBeCleared),
    Rows(&Mission::GivePoint, "must pay coins or special points",
         [](auto& mission) { return mission.GivePoint > 0 || mission.GiveSpecialPoint > 0; }),
    Each(&Relic::Id, "is too large", FitsInBattle),
    Whole<Relic>("those that can be won must be 10001, 10002 ...",
                 [] {
                     // Starts one below the first id, because the inner lambda raises it before it
                     // compares. It is local, so each run of the rule begins anew.
                     int id = 10000;
                     // The relics must come in ascending order without a gap: 10001, 10003 fails
                     // at the second. Afterwards `id` is the last one found, so the limit of 10097
                     // allows 97 relics; an empty list leaves it at 10000 and passes.
                     return std::ranges::all_of(Relic::Availiable(), [&](auto* relic) { return relic->Id == ++id; }) &&
                            id <= 10097;
                 }),
    Filled(&Relic::Parameters),
    Rows(&Relic::StatusType, "has no effect: no code knows its id, and it has no StatusType", HasEffect),
    Rows(&Relic::UpgradeParameters, "counts monsters or units, so it must be whole", GrowsByWholeNumbers),
    Cell(&RelicConfig::UpgradeNeedCount, "has too many levels", HasFewLevels),
    Rows(&RelicConfig::UpgradeNeedGoldCost, "needs a price for each upgrade",
         [](auto& relics) { return relics.UpgradeNeedCount.size() == relics.UpgradeNeedGoldCost.size(); }),
    Counts(&DailyLuck::Id),
    Rows(&DailyLuck::BuffParams, "its parameters don't suit its kind", HasItsParameters),

    // ---- tutorials --------------------------------------------------------------------------------------------------
    Needs<Tutorial, ETutorial>({ETutorial::TutorialStep_1, ETutorial::TutorialStep_2, ETutorial::TutorialStep_2_1,
                                ETutorial::TutorialStep_2_2, ETutorial::TutorialStep_4, ETutorial::TutorialStep_4_1,
                                ETutorial::TutorialStep_5, ETutorial::TutorialStep_5_1, ETutorial::TutorialStep_5_2}),
    Rows(&Tutorial::NextTutorialId, "the chain never ends", Ends),
    Rows(&Tutorial::IsInGame, "a battle must be a tutorial by itself: a head without IsAutoNext, with its group",
         [](auto& tutorial) {
             // Lobby tutorials pass. MatchesItsScript lists its battles 10, 50, 51 and 52 as heads
             // without IsAutoNext too; both places must agree, or no row could satisfy them.
             return !tutorial.IsInGame ||
                    (tutorial.IsHead && !tutorial.IsAutoNext && WaveGroup::Has(tutorial.UsedWaveGroup));
         }),
    Rows(&Tutorial::Id, "its script expects another chain, or another wave group", MatchesItsScript),
    Whole<Tutorial>("row 10 must come before row 50",
                    [] { return Tutorial::Get(ETutorial::TutorialStep_1) < Tutorial::Get(ETutorial::TutorialStep_5); }),
    Cell(&TutorialConfig::SkipTutorialIds, "a skip must complete all",
         [](auto& skipped) { return std::ranges::is_permutation(skipped, Tutorial::Items(), {}, {}, &Tutorial::Id); }),
    Links<Text>(&TutorialStep::Id),
    Each(&TutorialStep::mod, "is not a mood of the guide",
         [](std::string_view mood) {
             return IsOneOf<std::string_view>(mood, {"idle", "happy_idle", "distrust_idle", "angry_idle"});
         }),
};

// The span only refers to `rules`, which is static, so it stays valid after the call. The table is
// built during static initialization, so call this no earlier than main.
std::span<const Rule> OfBattles() { return rules; }

}  // namespace Rules
