// Tables of monsters, and of each wave group's challenge bosses and hunts.
#pragma once

#include "Data/Enums.h"
#include "Data/Lists.h"

namespace Table {

struct Monster {
    KEYED_TABLE(Monster, int);
    static constexpr int Unread[] = {2, 6, 12};

    int Id = 0;
    std::string SpecificName;  // Its layout is "Monster/" + this name.
    std::string Name;
    std::string Description;
    std::string BossIcon;
    int64_t Hp = 0;
    int64_t PlusHp = 0;  // Per level.
    float MoveSpeed = 0;
    int Defense = 0;
    float PercentDamageResistance = 0;  // In per cent; reduces damage that is a share of the hit points.
    bool IsWave = false;
    bool IsBoss = false;  // The death of a wave's boss ends the boss phase.

    std::string IconPath() const;
    std::string IconProfilePath() const;
};

struct ChallengeMonster {  // A boss that players summon.
    KEYED_TABLE(ChallengeMonster, int);
    int Id = 0;
    int WaveGroup = 0;
    int Step = 0;
    int MonsterId = 0;
    int Level = 0;
    float Duration = 0;  // The time limit in seconds.
    float Cooltime = 0;
    float FailedCooltime = 0;
    int ElseSpecialPoint = 0;  // Paid instead of a unit when the board is full.
    EChallengeReward RewardType{};
    std::vector<float> Parameters;  // The special points, or the unit's grade.
    std::string IconResourceName;
    std::string IconButtonName;

    const ChallengeMonster* Next = nullptr;

    const Monster* MonsterTableData() const { return Monster::Get(MonsterId); }
    static const std::vector<const ChallengeMonster*>& All(int waveGroup) {
        return GroupOf<ChallengeMonster>(waveGroup);
    }
    static const ChallengeMonster* Get(int waveGroup, int step) { return Entry(All(waveGroup), step); }
    static const ChallengeMonster* GetByGroupAndId(int waveGroup, int id);
    static void LinkAll();
};

struct HuntMonster {  // One stage of the dungeon.
    KEYED_TABLE(HuntMonster, int);
    int Id = 0;
    int WaveGroup = 0;
    int Step = 0;
    int MonsterId = 0;
    int GivePoint = 0;
    int GiveSpecialPoint = 0;
    int GiveSelectPoint = 0;
    int TimeLimit = 0;

    const HuntMonster* Next = nullptr;

    const Table::Monster* Monster() const { return Table::Monster::Get(MonsterId); }
    static const std::vector<const HuntMonster*>& All(int waveGroup) { return GroupOf<HuntMonster>(waveGroup); }
    static const HuntMonster* Get(int waveGroup, int step) { return Entry(All(waveGroup), step); }
    static void LinkAll();
};

struct BonusMonster {
    KEYED_TABLE(BonusMonster, int);
    int Id = 0;
    int MonsterId = 0;
    int Level = 0;
    float Duration = 0;
    float StartCooltime = 0;
    float Cooltime = 0;
    int GivePoint = 0;
    int GiveSpecialPoint = 0;
};

struct RewardMonsterConfig {  // A monster that pays out each time its hit points reach 0.
    CONFIG_TABLE(RewardMonsterConfig);
    int UnitId = 0;
    float StartCooltime = 0;
    float Cooltime = 0;
    float Duration = 0;
    float PointChance = 0, SpecialPointChance = 0;  // Weights.
    float GivePoint = 0, GiveSpecialPoint = 0;
    float NoDamageTime = 0;
};

}  // namespace Table
