// Tables of lobby progress: the wave pass, the wave road, tutorials and offer schedules.
#pragma once

#include "Data/Enums.h"
#include "Data/Lists.h"
#include "Data/Reward.h"
#include "Engine/DateTime.h"

namespace Table {

struct WavePass {
    KEYED_TABLE(WavePass, int);
    static constexpr int Unread[] = {1};

    int Level = 0;
    int NeedPoint = 0;  // Points needed to complete this level.
    Reward FreeReward;
    Reward PaidReward;

    bool IsEnd() const { return this == &Items().back(); }
    static int GetMaxLevel() { return static_cast<int>(Items().size()); }
    static int GetNeedPassPoint(int level);  // The last row applies to all higher levels.
};

struct WavePassConfig {
    CONFIG_TABLE(WavePassConfig);
    float WavePassResetCooltime = 0;  // The length of a season in seconds.
    int WavePassProductId = 0;
    int WavePassAdsCount = 0;  // Boosts per day.
    float WavePassBoostTime = 0;
    float WavePassBoostRatio = 0;
    int WavePassBoostTimeNew = 0;  // The number of battles that a boost lasts.
};

struct WaveRoad {  // A reward on a wave group's wave road.
    KEYED_TABLE(WaveRoad, int);
    int Id = 0;
    int WaveGroup = 0;
    int Index = 0;  // The stop number, from 1.
    int Wave = 0;
    Reward WaveReward;

    const WaveRoad* Next = nullptr;

    ::FixedReward FixedReward() const { return WaveReward.GetFixedReward(); }
    bool IsEnd(int waveGroup) const;
    static const std::vector<const WaveRoad*>& All(int waveGroup) { return GroupOf<WaveRoad>(waveGroup); }
    static const WaveRoad* Get(int waveGroup, int step) { return Entry(All(waveGroup), step); }
    static void LinkAll() { MakeGroups(&WaveRoad::WaveGroup, &WaveRoad::Wave); }
};

struct Tutorial {
    KEYED_TABLE(Tutorial, ETutorial);
    ETutorial Id{};
    ETutorial NextTutorialId{};
    bool IsHead = false;      // The first of its chain.
    bool IsAutoNext = false;  // The next tutorial starts at once.
    bool IsInGame = false;    // It runs in a battle, not in the lobby.
    Reward CompleteReward_1, CompleteReward_2, CompleteReward_3, CompleteReward_4;
    int UsedWaveGroup = 0;

    std::vector<Reward> Rewards;
    const Tutorial* Next = nullptr;
    const Tutorial* Prev = nullptr;

    bool HasNext() const { return Next != nullptr; }
    bool HasPrev() const { return Prev != nullptr; }
    static std::vector<const Tutorial*> InGameTutorials() { return Heads(true); }
    static std::vector<const Tutorial*> LobbyTutorials() { return Heads(false); }
    static void LinkAll();

  private:
    static std::vector<const Tutorial*> Heads(bool inGame);
};

struct TutorialStep {  // The guide's pose for one line of dialogue.
    KEYED_TABLE(TutorialStep, std::string);
    std::string Id;
    std::string mod;  // idle, happy_idle, distrust_idle or angry_idle
    int direction = 0;
    bool ShowHead = false;
};

struct TutorialConfig {
    CONFIG_TABLE(TutorialConfig);
    std::vector<ETutorial> SkipTutorialIds;  // Skipping marks these as completed.
};

struct Schedule {
    KEYED_TABLE(Schedule, int);
    static constexpr int Unread[] = {1};

    int Id = 0;
    DateTime StartDate;
    DateTime EndDate;
    int Duration = 0;
};

struct ReviewConfig {
    CONFIG_TABLE(ReviewConfig);
    int ReviewUserLevel = 0;
};

}  // namespace Table
