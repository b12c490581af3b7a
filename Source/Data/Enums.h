// Enumerations that content tables, player records and rules share. Cells hold a member's name or its number.
#pragma once

#include <fmt/format.h>

#include <stdexcept>

#include "Engine/Reflect.h"

// Converts an untrusted number; throws if it is no enumerator.
template <class E>
E SafeInt2Enum(int value) {
    // An empty name means that no enumerator has this value, so the cast alone proves nothing.
    // With ETutorial, 21 gives TutorialStep_2_1, while 0 and 23 throw.
    if (!EnumName(static_cast<E>(value)).empty()) return static_cast<E>(value);
    throw std::out_of_range(fmt::format("Value {} is not defined in enum {}", value, NameOf<E>()));
}

// The item types that code refers to; Table::Item lists all of them.
namespace ItemType {
// Unscoped and based on int, so that members compare directly with the plain int item types of
// rewards. Members without a number follow the one before: PassPoint is 11, Diamond 102, Skin
// 2001. The list in Reward.cpp has to stay sorted by these values.
enum : int {
    Stamina = 1,
    Exp = 10,
    PassPoint,
    QuestPoint,
    Gold = 101,
    Diamond,
    Scroll,
    MythPoint,
    MythReset,
    RelicKey = 201,
    Relic = 1000,
    Unit = 2000,
    Skin,
    Frame = 3001,  // Relics, units, skins and frames also have an item id.
};
}  // namespace ItemType

// ---- units and skills -----------------------------------------------------------------------------------------------

enum class EUnitGradeType { None = -1, Common, Rare, Epic, Legend, Mythical };
// None is -1, so zero is a real race: an empty table cell reads as Human, and None has to be
// written out.
enum class ERaceType { None = -1, Human, Robot, Elemental, Animal, Devil };
enum class EUnitAttackType { None = -1, Melee, Ranged };
enum class EUnlockType { None, WaveClear };
// There is no None, so an empty cell reads as AttackDamage. New members belong at the end: cells
// may hold numbers, and an insertion would shift the meaning of those after it.
enum class EAbilityType {
    AttackDamage,
    AttackSpeed,
    AttackAll,
    CriticalChance,
    CriticalDamage,
    SkillDamage,
    Stun,
    Slow,
    Defense,
    RegenSp,
    SkillChance,
    MaxSp,
    BossDamage,
    AttackDamageBuff,
    SkillUnlock,   // Values: skill.
    SkillUpgrade,  // Values: skill, parameter index, amount.
};

enum class ESkillType { Initialize, Passive, Attack, Chance, Active };
enum class ESkillPosition { Source, Target };
enum class ETargetType { Me, Ally, AllyRandom, Target, TargetRandom };
enum class ERangeType { Single, Multi };
// None is 0 here, so an empty cell means no parameter, unlike in the enumerations that put None at
// -1.
enum class ESkillParamType {
    None,
    Damage,
    SubDamage,
    AttackDamage,
    AttackSpeed,
    Stun,
    Slow,
    Defense,
    Range,
    Distance,
    Duration,
    Interval,
    Count,
    Chance,
    Cooltime,
    AttackRange,
    MoveSpeed,
    Critical,
    SpRegen,
    Special,
    PlusDamage,
    Percent,
    Cost,
};

// ---- battle ---------------------------------------------------------------------------------------------------------

enum class EWaveGroup { None = -1, Normal = 1, Hard = 2 };
enum class EChallengeReward { SpecialPoint, RandomUnit, SelectUnit };
enum class EWaveReward { None, SelectUnit, Gamble, SpecialPoint };
// Zero is FastSpeedMode, so a value-initialised request asks for fast speed; start from None where
// nothing is requested.
enum class EPlayerRequest { None = -1, FastSpeedMode, NormalSpeedMode, ChallengeBoss };
enum class EMissionType {
    Unit,
    GradeAllFindUnit,
    RaceAllFindUnit,
    GradeOwnUnit,
    RaceOwnUnit,
    RandomUnit,
    ChallengeCount,
    HasPoint,
    DungeonTimeAttack,
    ChallengeTimeAttack,
    Dead,
    Lotto,
    Gambling,
    GamblingSuccess,
    GamblingFailed,
    Sell,
};
enum class EMissionCheckType { Spawn, GivePoint, Challenge, Dungeon, WaveCount, Gambling, Sell };

// ---- lobby ----------------------------------------------------------------------------------------------------------

enum class EQuest {  // The counters behind quests, achievements and avatars.
    Login,
    BuyDailyProduct,
    UpgradeUnit,
    UpgradeRelic,
    TryRecruit,
    TryGiveRelic,
    TryMythical,
    GamePlay,
    TryAds,
    TryPurchase,
    SpawnUnit,
    SpawnEpicUnit,
    SpawnLegendUnit,
    SpawnMythicalUnit,
    KillBossMonster,
    KillMonster,
    TryGamble,
    MissionClear,
    UpgradeAttackDamage,
    UpgradeAttackSpeed,
    UpgradeSpawnLevel,
    PayDiamond,
    ClearTargetWave,
    ClearWave,
    UserLevel,
    BusGuide,
    PayStamina,
    PayGold,
    GameClear,
    TotalUnitLevel,
    TotalRelicLevel,
    WithFriend,
    ClearTargetWaveHard,
    ClearDungeonHard,
    ClearHard,
    TryShare,
    // The jump leaves 36 to 999 free, so counters can be added after TryShare, which is 35,
    // without moving these.
    Unit50051 = 1000,
    Unit50061,
    Unit50111,
    HiddenProfile,
};
// The upper bound is the value of HiddenProfile, 1000 plus three. A later enumerator has to raise
// it, or the name look-up that SafeInt2Enum relies on may miss the new member.
template <>
inline constexpr EnumBounds EnumRange<EQuest> = {0, 1003};

enum class EHiddenCountType { None, PassCount, TotalValue, SpawnCount };
enum class ESocialQuestType { LifeLong, DailyReset };
enum class EFrameGradeType { Common, Special, Limit };
// NONE comes last, as 3, so zero and an empty cell mean FREE.
enum class ESkinPayType { FREE, DIAMOND, IAP, NONE };
enum class ESkinGradeType { Common, Rare, Epic, Legend, Mythical };
enum class ERelicStatusType { None, AttackDamage, AttackSpeed, SkillDamage, Stun, Slow, Buff, Defense };
enum class ELuckBuffType {
    None,
    DailyShopResetCount,  // Parameters: extra refreshes.
    GameReward,
    AttackDamage,       // Unit (0 for all), bonus.
    AttackSpeed,        // Unit (0 for all), bonus.
    StartPoint,         // Points.
    StartSpecialPoint,  // Special points.
    SpawnBonusUnit,     // Chance.
    SpecialSpawn,       // Grade, per cent.
};
enum class EShopProductPayType { Cost, Ads, Free, IAP };
enum class EShopTriggerType { None, BestWaveFailed, UserLevel, NewMyth, MythUpgrade, ClearWave, MythSeenInRecruit };
// Main steps are multiples of ten and sub-steps count up from them, so TutorialStep_2_2 is 22 and
// another sub-step fits in without renumbering. Zero is no member.
enum class ETutorial {
    TutorialStep_1 = 10,
    TutorialStep_2 = 20,
    TutorialStep_2_1,
    TutorialStep_2_2,
    TutorialStep_3 = 30,
    TutorialStep_4 = 40,
    TutorialStep_4_1,
    TutorialStep_5 = 50,
    TutorialStep_5_1,
    TutorialStep_5_2,
};
