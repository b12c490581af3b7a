// A player's wave pass, claimed wave road rewards and best results.
#pragma once

#include <cstdint>
#include <vector>

#include "Data/Lists.h"
#include "Data/ResetCalculator.h"

namespace Table {
struct WavePass;
}
struct GDWavePass;

struct GDWavePassItem {
    int configId = 0;  // The pass level.
    bool isFreeRewarded = false, isPaidRewarded = false;

    const Table::WavePass* TableData() const;  // These three return null if there is no such level.
    const Table::WavePass* Prev() const;
    const Table::WavePass* Next() const;
    bool IsFirst() const { return TableData() && !Prev(); }
    bool IsEnd() const { return TableData() && !Next(); }
    bool IsCompleted(const GDWavePass& pass) const;
    bool CanReward(const GDWavePass& pass, int reached) const { return !IsCompleted(pass) && reached >= configId; }
};

struct GDWavePass {
    int wavePassLevel = 0;
    int wavePassPoint = 0;  // Points towards the next level.
    bool isPaidWavePass = false;
    std::vector<GDWavePassItem> wavePassRewarded;
    int resetCount = 0;  // Completed seasons.
    int boostTimes = 0;
    int64_t lastResetTime = 0;  // The season's start in Unix milliseconds.
    static constexpr bool InMilliseconds = true;

    const GDWavePassItem* GetWavePassItem(int level) const {
        return Find(wavePassRewarded, &GDWavePassItem::configId, level);
    }
    bool IsWavePassRewarded(int level) const;  // All rewards available at this level are claimed.
    bool CanRewardWavePassItem(int level) const { return GDWavePassItem{level}.CanReward(*this, wavePassLevel); }
    bool CanRewardWavePassFreeItem(int level) const {
        return !GetWavePassItem(level) || !GetWavePassItem(level)->isFreeRewarded;
    }
    bool CanRewardWavePassPaidItem(int level) const {
        return !GetWavePassItem(level) || !GetWavePassItem(level)->isPaidRewarded;
    }
    int LastWavePassForcusIndex() const;  // The row to scroll the level list to; -1 is before the first.
    bool CheckEarlyReset() const;         // A paid pass is fully claimed, so its season may end early.

    ResetPeriod Period() const;
    void OnReset();
};

struct GDWaveRoadItem {
    int configId = 0;
    bool isRewarded = false;
};

struct GDWaveGroupItem {
    int waveGroup = 0;
    int bestWave = 0, bestScore = 0;
    int clearCount = 0;
    int bestWaveFailCount = 0;
    int64_t bestWaveUpdateTime = 0;
};
