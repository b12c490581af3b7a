// The effects of a player's relics in a battle: one record of named bonuses, and sums for a single unit.
#pragma once

class NetPlayer;
class PlayerUnit;

struct PlayerRelicStatus {  // Computed when the player is spawned. A factor is 1 without its relic.
    explicit PlayerRelicStatus(const NetPlayer& player);

    float PlusAttackDamagePercentage, PlusAttackSpeedPercentage, PlusMoveSpeedParcentage, PlusCriticalPercentage;
    float PlusStunDurationPercentage, PlusBossDamagePercentage, PlusSkillDamagePercentage;                   // Factors.
    float PlusPhysicalDamagePercentage, PlusMagicalDamagePercentage, PlusStuningAdditionalDamagePercentage;  // Factors.
    float MagicalCriticalDamagePercentage;  // Above 0, magical hits can be critical.
    float PlusGlobalSlowValue, PlusGlobalDefenseValue;
    float PlusSkillChance;
    float SpPaybackPercentage;
    float PlusSpawnRarePercentage, PlusSpecialSpawnEpicPercentage, PlusSpecialSpawnLegendPercentage;
    float GamblingFailedSelectPointChance;  // The chance that a lost gamble is refunded.
    // No relic sets these yet: the chance of a consolation unit, a bonus to the chance that a sale pays, and a mission
    // reward factor.
    float PlusGamblingFailedBonus = 0, PlusSellPercentage = 0, PlusMissionRewardPercentage = 1;
    float PlusStartPoint, PlusRoundPoint, PlusKillPoint, PlusSellBonusPercentage, PlusInterestPercentage;
    float PlusPointDamagePercentage, PlusCriticalGivePointPercentage;
    float Plus10RoundSpecialPoint, PlusMissionClearSpecialPoint;  // A player's special points add up the fractions.
    int PlusDeadCount, PlusPopulationCount;
};

class RelicController {
  public:
    // The value at the player's relic level; 0 if they do not own the relic.
    static float GetValue(int relicId, const NetPlayer& player, int position = 0);
    static float GetPercentage(int relicId, const NetPlayer& player, int position = 0);  // As a fraction.
    static int GetNumber(int relicId, const NetPlayer& player, int position = 0);

    // Each returns the sum, as a fraction, over the relics that apply to the unit.
    static float GetAttackDamage(const NetPlayer& player, const PlayerUnit& unit);
    static float GetAttackSpeed(const NetPlayer& player, const PlayerUnit& unit);
    static float GetSkillDamage(const NetPlayer& player, const PlayerUnit& unit);
    static float GetStun(const NetPlayer& player, const PlayerUnit& unit);
    static float GetSlow(const NetPlayer& player, const PlayerUnit& unit);
    static float GetDefense(const NetPlayer& player, const PlayerUnit& unit);
    static float GetBuff(const NetPlayer& player, const PlayerUnit& unit);
};
