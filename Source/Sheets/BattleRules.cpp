// What units, monsters, waves, relics and lessons must be like, so that the rules and scripts of a battle work with
// them.
#include <map>
#include <set>

#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Skills.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Sheets/Rules.h"

using namespace Table;
using enum EUnitGradeType;

namespace Rules {

static bool AboveZero(double value) { return value > 0; }
static bool NotNegative(double value) { return value >= 0; }
static bool FitsInBattle(double value) { return value >= 0 && value <= INT16_MAX; }  // ids and levels travel in 16 bits
static bool IsCell(int cell) { return cell >= 0 && cell < 18; }
static bool IsOneOf(auto value, std::initializer_list<decltype(value)> list) {
    return std::ranges::count(list, value) > 0;
}

// ---- units and skills
// ------------------------------------------------------------------------------------------------

static bool HasNoTwin(const PlayerUnit& unit) { return !unit.Origin || (!unit.IsSpawnable && !unit.IsOwnable); }

static bool SortsItsSkills(const PlayerUnit& unit) {
    auto same = [](const std::vector<int>& ids, const std::vector<const Skill*>& skills) {
        return std::ranges::equal(ids, skills, {}, {}, &Skill::Id);
    };
    return same(unit.InitializeSkillIds, unit.InitializeSkills) && same(unit.PassiveSkillIds, unit.PassiveSkills) &&
           same(unit.AttackSkillIds, unit.AttackSkills) && same(unit.ChanceSkillIds, unit.ChanceSkills) &&
           same(unit.ActiveSkillIds, unit.ActvieSkills);
}

static bool HasFewCooldowns(const PlayerUnit& unit) {
    return std::ranges::count_if(unit.SkillIds, [](int id) {
               const Skill* skill = Skill::Get(id);
               return skill && skill->Cooltime > 0;
           }) <= 7;
}

// Most skills may come at any time; with these, only one kind makes sense.
static bool ComesInTime(const Skill& skill) {
    std::string_view name = skill.SkillSpecificName;
    if (name.starts_with("Skill_Global") || name.starts_with("Skill_Passive") ||
        IsOneOf<std::string_view>(name, {"Skill_4004_Passive", "Skill_CriticalUp", "Skill_5011_1"}))
        return skill.SkillType == ESkillType::Initialize;  // else its bonus would grow with each time
    if (IsOneOf<std::string_view>(name, {"Skill_5006_Ability", "Skill_5013_Ability"}))
        return skill.SkillType == ESkillType::Passive && skill.Cooltime > 0;
    if (IsOneOf<std::string_view>(name, {"Skill_5011_Active", "Skill_5012_2"}))
        return skill.SkillType == ESkillType::Active;
    return !name.ends_with("_Attack") || skill.SkillType == ESkillType::Attack;
}

// Myth units ask for these rows by their ids.
static bool HasItsClass(const Skill& skill) {
    static const std::map<int, std::string_view> known{
        {50021, "Skill_5002_Ability"}, {50031, "Skill_5003_Ability"}, {50040, "Skill_5004_Ability"},
        {50051, "Skill_5005_Ability"}, {50091, "Skill_5009_Ability"}, {50101, "Skill_5010_Ability"},
        {50111, "Skill_5011_Ability"}, {50113, "Skill_5011_1"},       {50120, "Skill_5012_Ability"},
        {50133, "Skill_5013_2"},       {51062, "Skill_5106_Ability"}, {51092, "Skill_5109_Ability"}};
    auto it = known.find(skill.Id);
    return it == known.end() || it->second == skill.SkillSpecificName;
}

template <class Test>
static Rule Abilities(std::string reason, Test test) {
    return Rows<PlayerUnitAbility>(std::move(reason),
                                   [=](auto& row) { return std::ranges::all_of(row.Abilities, test); });
}

static bool NamesItsSkill(const PlayerUnitAbility::Ability& ability) {
    bool isOfSkill = ability.Type == EAbilityType::SkillUnlock || ability.Type == EAbilityType::SkillUpgrade;
    return !isOfSkill || (!ability.Values.empty() && Skill::Has(static_cast<int>(ability.Values[0])));
}

static bool IsMadeOf(int myth, std::initializer_list<int> units) {
    const MythicalUnit* recipe = MythicalUnit::Get(myth);
    return recipe && std::ranges::is_permutation(recipe->NeedUnits, units, {}, &PlayerUnit::Id);
}

static bool PricesEachUpgrade() {
    for (EUnitGradeType grade : {Common, Rare, Epic, Legend, Mythical}) {
        int last = UnitConfig::GetMaxLevel(grade) - 1;
        if (last < 1 || !UnitConfig::GetNeedGoldCost(grade, last) || UnitConfig::GetNeedGoldCost(grade, last + 1))
            return false;
    }
    return true;
}

// ---- monsters and waves
// ----------------------------------------------------------------------------------------------

static bool SendsTheRightOnes(const Wave& wave) {
    const Monster *monster = Monster::Get(wave.MonsterId), *boss = Monster::Get(wave.BossMonsterId);
    return monster && monster->IsWave && !monster->IsBoss && (!boss || (boss->IsWave && boss->IsBoss));
}

static bool HasBoss(int group, int wave) {
    const Wave* row = Wave::GetWave(group, wave);
    return row && row->IsBossWave();
}
static bool IsEndless(int group, int wave, float above = 0) {
    const Wave* row = Wave::GetWave(group, wave);
    return row && static_cast<float>(row->SpawnMaxCount) > above;
}

template <class Row>
static bool StandsAtItsStep(const Row& row) {
    return Row::Get(row.WaveGroup, row.Step) == &row;
}

static bool OffersEnough(const WaveReward& reward) {
    return reward.Count >= 3 && reward.Count <= std::ssize(PlayerUnit::GetSpawnable(reward.SelectUnitGrade));
}

// ---- missions, luck, lessons
// -----------------------------------------------------------------------------------------

static bool AsksForUnits(const Mission& mission) {  // and shows their faces
    using enum EMissionType;
    return IsOneOf(mission.MissionType, {Unit, GradeAllFindUnit, RaceAllFindUnit, RandomUnit});
}

static bool HasItsParameters(const DailyLuck& luck) {
    if (luck.BuffType == ELuckBuffType::AttackDamage || luck.BuffType == ELuckBuffType::AttackSpeed)
        return luck.BuffParams.size() == 2 &&
               (luck.BuffParams[0] == 0 || PlayerUnit::Has(static_cast<int>(luck.BuffParams[0])));
    if (luck.BuffType == ELuckBuffType::SpecialSpawn)
        return luck.BuffParams.size() == 2 && luck.BuffParams[0] >= 1 && luck.BuffParams[0] <= 3;
    return !luck.BuffParams.empty();
}

static bool Ends(const Tutorial& first) {
    size_t steps = 0;
    for (const Tutorial* next = &first; next; next = next->Next)
        if (++steps > Tutorial::Items().size()) return false;
    return true;
}

static const Rule rules[] = {
    // ---- units ----
    Needs<PlayerUnit>({1001, 1002, 1003, 1004, 1005, 2001, 2002, 2003, 2004, 2005, 3001, 3002, 3003,
                       3005, 3006, 3007, 4003, 4005, 5002, 5004, 5006, 5009, 5104, 5106, 5108, 5109}),
    Each(&PlayerUnit::Id, "is too great", FitsInBattle),
    Each(&PlayerUnit::BestPositions, "is no cell", IsCell),
    Rows<PlayerUnit>("is what another one changes into: it can't be summoned or owned", HasNoTwin),
    Rows<PlayerUnit>("its lists by kind aren't those of SkillIds", SortsItsSkills),
    Rows<PlayerUnit>("has more than 3 chance skills", [](auto& unit) { return unit.ChanceSkills.size() <= 3; }),
    Rows<PlayerUnit>("has more than 7 skills with a cooldown", HasFewCooldowns),
    Rows<PlayerUnit>("needs none or 3 attack sounds",
                     [](auto& unit) {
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
    Abilities("an ability lacks its text", [](auto& ability) { return Text::Has(ability.Text); }),
    Abilities("an ability names no skill", NamesItsSkill),
    Abilities("needs four values: skill, parameter, damage, stun",
              [](auto& ability) {
                  return ability.Values.empty() || ability.Values[0] != 50111 || ability.Values.size() == 4;
              }),
    Needs<MythicalUnit>({3007, 5004}),
    Rows<MythicalUnit>("must be of the highest grade", [](auto& myth) { return !myth.Unit || myth.Unit->IsMythical(); }),
    Filled(&MythicalUnit::Price),
    Rows<MythicalUnit>("needs ingredients", [](auto& myth) { return !myth.NeedUnits.empty(); }),
    Whole<MythicalUnit>("5004 must be made of what its lesson deals",
                        [] { return IsMadeOf(5004, {4003, 1005, 1005}); }),
    Whole<MythicalUnit>("3007 must be made of what the first battle leaves",
                        [] { return IsMadeOf(3007, {2003, 2005, 3006, 4003}); }),
    Whole<UnitConfig>("each upgrade needs its cards and its gold", PricesEachUpgrade),
    Whole<UnitConfig>(
        "the lesson can't pay the first upgrade of a myth unit",
        [] { return UnitConfig::GetNeedCount(Mythical, 1) <= 5 && UnitConfig::GetNeedGoldCost(Mythical, 1) <= 1000; }),
    Needs<UnitSell, EUnitGradeType>({Common, Rare, Epic, Legend}),
    Rows<UnitSell>("pays coins: leave its lucky stones empty",
                   [](auto& sale) { return sale.Grade != Common || sale.GiveSpecialPoint == 0; }),
    Rows<UnitSkin>("what its unit changes into needs a skin, too: this id and 1000",
                   [](auto& skin) {
                       const PlayerUnit* unit = PlayerUnit::Get(skin.UnitId);
                       return !unit || !unit->Trans || UnitSkin::Has(skin.Id + 1000);
                   }),

    // ---- skills ----
    Needs<Skill>({50021, 50031, 50040, 50051, 50091, 50101, 50111, 50113, 50120, 50133, 51062, 51092}),
    Filled(&Skill::SkillSpecificName),
    Rows<Skill>("its kind doesn't suit its class", ComesInTime),
    Rows<Skill>("a unit expects another class here", HasItsClass),
    Rows<Skill>("an ability unlocks it: it must be locked",
                [](auto& skill) { return skill.Id != 50113 || skill.IsAbilityLock; }),
    Whole<Skill_5010_Ability>("its levels must be -1, 0, 1 ...",
                              [] {
                                  int level = -2;
                                  return std::ranges::all_of(Skill_5010_Ability::Items(),
                                                             [&](auto& row) { return row.Level == ++level; });
                              }),
    Rows<Skill_5012_Ability>(
        "each grade needs two treasures",
        [](auto& treasure) { return Skill_5012_Ability::GetGradeGroup(treasure.Grade).size() >= 2; }),
    Rows<Skill_5012_Ability>("needs 1 to 5 buffs with a value each",
                             [](auto& treasure) {
                                 size_t count = treasure.BuffIds.size();
                                 return count >= 1 && count <= 5 && count == treasure.BuffValues.size();
                             }),
    Each(&Skill_5012_Ability::ExcavatePercentage, "must be above 0", AboveZero),

    // ---- monsters and waves ----
    Needs<Monster>({2003}),
    Each(&Monster::Id, "is too great", FitsInBattle),
    Rows<Wave>(
        "its place in the group must be its number",
        [](auto& wave) { return wave.WaveNumber >= 1 && Wave::GetWave(wave.WaveGroup, wave.WaveNumber) == &wave; }),
    Rows<Wave>("needs a monster of waves that is no boss, and a boss of waves", SendsTheRightOnes),
    Each(&Wave::Level, "is no level", FitsInBattle),
    Rows<Wave>("sends more than 45 with its bosses",
               [](auto& wave) { return wave.SpawnCount + (wave.IsBossWave() ? 2 : 0) <= 45; }),
    Rows<Wave>("isn't all there when the next one starts",
               [](auto& wave) { return static_cast<float>(wave.SpawnCount) * wave.SpawnInterval <= wave.NextDelay; }),
    Whole<Wave>("the first group must have 80 waves, with bosses in 10 and 20",
                [] { return Wave::GetMaxWave(1) == 80 && HasBoss(1, 10) && HasBoss(1, 20); }),
    Whole<Wave>("the first lesson needs 3 waves, the second endless",
                [] { return Wave::GetMaxWave(3) == 3 && IsEndless(3, 2); }),
    Whole<Wave>("the second lesson needs 5 waves, the third endless",
                [] { return Wave::GetMaxWave(4) == 5 && IsEndless(4, 3); }),
    Whole<Wave>("the third lesson needs 5 waves or more, the first or second endless and above the alert",
                [] {
                    float alert = GameConfig::Get().AlertAmount * 100;
                    return Wave::GetMaxWave(5) >= 5 && (IsEndless(5, 1, alert) || IsEndless(5, 2, alert));
                }),
    Needs<WaveGroup>({1, 2, 3, 4, 5}),
    Filled(&WaveGroup::MapResourceName),
    Rows<WaveGroup>(
        "its road must be ClearRewardMap_ and its id",
        [](auto& group) { return group.WaveRoadResourceName == fmt::format("ClearRewardMap_{}", group.Id); }),
    Rows<WaveGroup>("needs bosses that players can call",
                    [](auto& group) { return !ChallengeMonster::All(group.Id).empty(); }),
    Rows<WaveGroup>("its dungeon needs monsters and time",
                    [](auto& group) {
                        return !group.EnableDungeon || (group.DungeonTime > 0 && !HuntMonster::All(group.Id).empty());
                    }),
    Rows<ChallengeMonster>("its step must be its place in the group, from 0", StandsAtItsStep<ChallengeMonster>),
    Each(&ChallengeMonster::Level, "is no level", FitsInBattle),
    Each(&ChallengeMonster::Duration, "must be above 0", AboveZero),
    Rows<ChallengeMonster>("needs its lucky stones, or a grade from 0 to 3",
                           [](auto& boss) {
                               return !boss.Parameters.empty() &&
                                      (boss.RewardType == EChallengeReward::SpecialPoint || boss.Parameters[0] <= 3);
                           }),
    Rows<HuntMonster>("its step must be its place in the group, from 0", StandsAtItsStep<HuntMonster>),
    Whole<HuntMonster>("their ids must ascend",
                       [] { return std::ranges::is_sorted(HuntMonster::Items(), {}, &HuntMonster::Id); }),
    Each(&HuntMonster::Id, "must be above 0", AboveZero),
    Needs<BonusMonster>({1}),
    Each(&RewardMonsterConfig::PointChance, "must be above 0", AboveZero),
    Each(&RewardMonsterConfig::SpecialPointChance, "must be above 0", AboveZero),
    Needs<WaveReward>({10}),
    Rows<WaveReward>("must offer 3 units or more, and no more than there are", OffersEnough),
    Each(&WaveReward::GambleGrade, "must be common (none), epic or legend",
         [](auto grade) { return IsOneOf(grade, {Common, Epic, Legend}); }),

    // ---- the battle ----
    Whole<GameConfig>("SpawnPercentages, SpawnLevelPlusBounus: one for each of four grades",
                      [] {
                          return GameConfig::Get().SpawnPercentages.size() == 4 &&
                                 GameConfig::Get().SpawnLevelPlusBounus.size() == 4;
                      }),
    Each(&GameConfig::SpawnPercentages, "must not be negative", NotNegative),
    Each(&GameConfig::SpawnLevelPlusBounus, "must not be negative", NotNegative),
    Filled(&GameConfig::NeedSpawnCost),
    Filled(&GameConfig::AttackSpeedUpgradeNeedCost),
    Whole<GameConfig>("SpawnLevelNeedCosts: the first battle buys five",
                      [] { return GameConfig::Get().SpawnLevelNeedCosts.size() >= 5; }),
    Whole<GameConfig>("StartSpawnPoint: the first battle starts with four summons",
                      [] {
                          return GameConfig::GetSpawnCost(0, 0) * 4 + GameConfig::Get().IncreaseSpawnPoint * 6 <=
                                 GameConfig::Get().StartSpawnPoint;
                      }),
    Whole<GameConfig>("StartSpecialPoint: must pay a gamble",
                      [] { return GameConfig::Get().StartSpecialPoint >= GameConfig::Get().RareSpawnCost; }),
    Each(&GameConfig::RareSpawnUnlockWave, "must be 1: a lesson needs it", [](int wave) { return wave <= 1; }),
    Each(&GameConfig::EpicSpawnUnlockWave, "must be 1: a lesson needs it", [](int wave) { return wave <= 1; }),
    Each(&GameConfig::LegendSpawnUnlockWave, "must be 1: a lesson needs it", [](int wave) { return wave <= 1; }),
    Whole<GameConfig>(
        "GradeColors, GradePlusAttack: one for each grade",
        [] { return GameConfig::Get().GradeColors.size() == 5 && GameConfig::Get().GradePlusAttack.size() >= 4; }),
    Each(&GameConfig::GradeColors, "must be six hex digits",
         [](auto& color) {
             return color.size() == 6 && color.find_first_not_of("0123456789ABCDEFabcdef") == color.npos;
         }),
    Whole<GameConfig>("BonusRatioValues: the wheel has 6 sectors, each with a value of its own",
                      [] {
                          auto& values = GameConfig::Get().BonusRatioValues;
                          return values.size() == 6 && std::set(values.begin(), values.end()).size() == 6;
                      }),
    Whole<AIConfig>("BehaviourWeights: there are 10 behaviours",
                    [] { return AIConfig::Get().BehaviourWeights.size() == 10; }),
    Whole<AIConfig>("BehaviourInterval: must be above its range",
                    [] { return AIConfig::Get().BehaviourInterval > AIConfig::Get().BehaviourRandomIntervalRange; }),
    Whole<MatchingConfig>("MatchingTiers: must ascend",
                          [] { return std::ranges::is_sorted(MatchingConfig::Get().MatchingTiers); }),
    Each(&MatchingConfig::AIMatchingTierCount, "must be above 0", AboveZero),
    Each(&MatchingConfig::MatchingTimeout, "must be above 0", AboveZero),
    Each(&MatchingConfig::ConnectionTimeout, "must be above 0", AboveZero),
    Needs<PlayerRequest, EPlayerRequest>(
        {EPlayerRequest::FastSpeedMode, EPlayerRequest::NormalSpeedMode, EPlayerRequest::ChallengeBoss}),

    // ---- missions, relics, luck ----
    Whole<Mission>("a player can clear 16 at most", [] { return Mission::Items().size() <= 16; }),
    Rows<Mission>("has more than 12 parameters", [](auto& mission) { return mission.Parameters.size() <= 12; }),
    Rows<Mission>("needs an icon, unless it shows units",
                  [](auto& mission) { return mission.IconName.empty() == AsksForUnits(mission); }),
    Each(&Mission::MissionCheckType, "never comes", [](auto check) { return check != EMissionCheckType::Dungeon; }),
    Filled(&Mission::Parameters),
    Whole<Relic>("those that can be won must be 10001, 10002 ...",
                 [] {
                     int id = 10000;
                     return std::ranges::all_of(Relic::Availiable(), [&](auto* relic) { return relic->Id == ++id; }) &&
                            id <= 10097;
                 }),
    Filled(&Relic::Parameters),
    Whole<RelicConfig>(
        "each upgrade needs its relics and its gold",
        [] { return RelicConfig::Get().UpgradeNeedCount.size() == RelicConfig::Get().UpgradeNeedGoldCost.size(); }),
    Counts(&DailyLuck::Id),
    Rows<DailyLuck>("its parameters don't suit its kind", HasItsParameters),

    // ---- lessons ----
    Needs<Tutorial, ETutorial>({ETutorial::TutorialStep_1, ETutorial::TutorialStep_2, ETutorial::TutorialStep_2_1,
                                ETutorial::TutorialStep_2_2, ETutorial::TutorialStep_4, ETutorial::TutorialStep_4_1,
                                ETutorial::TutorialStep_5, ETutorial::TutorialStep_5_1, ETutorial::TutorialStep_5_2}),
    Rows<Tutorial>("the chain never ends", Ends),
    Rows<Tutorial>("a battle must be a lesson by itself: a head without IsAutoNext, with its group",
                   [](auto& lesson) {
                       return !lesson.IsInGame ||
                              (lesson.IsHead && !lesson.IsAutoNext && WaveGroup::Has(lesson.UsedWaveGroup));
                   }),
    Whole<TutorialConfig>("SkipTutorialIds: a skip must complete all",
                          [] { return TutorialConfig::Get().SkipTutorialIds.size() == Tutorial::Items().size(); }),
    Links<Text>(&TutorialStep::Id),
    Each(&TutorialStep::mod, "is no mood of the guide",
         [](std::string_view mood) {
             return IsOneOf<std::string_view>(mood, {"idle", "happy_idle", "distrust_idle", "angry_idle"});
         }),
};

std::span<const Rule> OfBattles() { return rules; }

}  // namespace Rules
