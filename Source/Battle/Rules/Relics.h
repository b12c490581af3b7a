// What a player's relics do in a battle: one record of named bonuses, and sums for a single unit.
#pragma once

class NetPlayer;
class PlayerUnit;

struct PlayerRelicStatus {  // as the relics were when he came to the field; a factor is 1 without any
    explicit PlayerRelicStatus(const NetPlayer& player);

    float PlusAttackDamagePercentage, PlusAttackSpeedPercentage, PlusMoveSpeedParcentage, PlusCriticalPercentage;
    float PlusStunDurationPercentage, PlusBossDamagePercentage, PlusSkillDamagePercentage;                   // factors
    float PlusPhysicalDamagePercentage, PlusMagicalDamagePercentage, PlusStuningAdditionalDamagePercentage;  // factors
    float MagicalCriticalDamagePercentage;  // above 0: magic can be critical
    float PlusGlobalSlowValue, PlusGlobalDefenseValue;
    float PlusSkillChance;
    float SpPaybackPercentage;
    float PlusSpawnRarePercentage, PlusSpecialSpawnEpicPercentage, PlusSpecialSpawnLegendPercentage;
    float GamblingFailedSelectPointChance;  // to get the stake back
    // No relic changes these yet: the chances of a lesser unit for a lost gamble and of a sale, a factor for missions.
    float PlusGamblingFailedBonus = 0, PlusSellPercentage = 0, PlusMissionRewardPercentage = 1;
    float PlusStartPoint, PlusRoundPoint, PlusKillPoint, PlusSellBonusPercentage, PlusInterestPercentage;
    float PlusPointDamagePercentage, PlusCriticalGivePointPercentage;
    int PlusDeadCount, Plus10RoundSpecialPoint, PlusMissionClearSpecialPoint, PlusPopulationCount;
};

class RelicController {
  public:
    // at its level; 0 if he hasn't got it
    static float GetValue(int relicId, const NetPlayer& player, int position = 0);
    static float GetPercentage(int relicId, const NetPlayer& player, int position = 0);  // as a part of 1
    static int GetNumber(int relicId, const NetPlayer& player, int position = 0);

    // Parts of 1, by the relics whose kind of unit this is.
    static float GetAttackDamage(const NetPlayer& player, const PlayerUnit& unit);
    static float GetAttackSpeed(const NetPlayer& player, const PlayerUnit& unit);
    static float GetSkillDamage(const NetPlayer& player, const PlayerUnit& unit);
    static float GetStun(const NetPlayer& player, const PlayerUnit& unit);
    static float GetSlow(const NetPlayer& player, const PlayerUnit& unit);
    static float GetDefense(const NetPlayer& player, const PlayerUnit& unit);
    static float GetBuff(const NetPlayer& player, const PlayerUnit& unit);
};
