// What a player's relics do in a battle: one record of named bonuses, and sums for a single unit.
#pragma once

class NetPlayer;
class PlayerUnit;

struct PlayerRelicStatus {  // as the relics were when he came to the field; a factor is 1 without any
    explicit PlayerRelicStatus(const NetPlayer& player);

    float PlusAttackDamagePercentage, PlusAttackSpeedPercentage, PlusMoveSpeedParcentage, PlusCriticalPercentage;
    float PlusStunDurationPercentage, PlusBossDamagePercentage, PlusSkillDamagePercentage;  // factors
    float PlusPhysicalDamagePercentage, PlusMagicalDamagePercentage, PlusStuningAdditionalDamagePercentage;  // factors
    float MagicalCriticalDamagePercentage;  // above 0: magic can be critical
    float PlusGlobalSlowValue, PlusGlobalDefenseValue;
    float PlusSkillChance;
    float SpPaybackPercentage;
    float PlusSpawnRarePercentage, PlusSpecialSpawnEpicPercentage, PlusSpecialSpawnLegendPercentage;
    float GamblingFailedSelectPointChance;  // to get the stake back
    float PlusGamblingFailedBonus = 0;      // to get a lesser unit; no relic does that yet
    float PlusStartPoint, PlusRoundPoint, PlusKillPoint, PlusSellBonusPercentage, PlusInterestPercentage;
    float PlusPointDamagePercentage, PlusCriticalGivePointPercentage;
    int PlusDeadCount, Plus10RoundSpecialPoint, PlusMissionClearSpecialPoint, PlusPopulationCount;
};

class RelicController {  // parts of 1, by the relics whose kind of unit this is
  public:
    static float GetAttackDamage(const NetPlayer& player, const PlayerUnit& unit);
    static float GetAttackSpeed(const NetPlayer& player, const PlayerUnit& unit);
    static float GetSkillDamage(const NetPlayer& player, const PlayerUnit& unit);
    static float GetStun(const NetPlayer& player, const PlayerUnit& unit);
    static float GetSlow(const NetPlayer& player, const PlayerUnit& unit);
    static float GetDefense(const NetPlayer& player, const PlayerUnit& unit);
    static float GetBuff(const NetPlayer& player, const PlayerUnit& unit);
};
