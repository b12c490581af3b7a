// The wave pass of a season, the rewards along the road, and a player's best results.
#pragma once

#include <cstdint>
#include <vector>

struct GDWavePassItem {
    int configId = 0;  // the level
    bool isFreeRewarded = false, isPaidRewarded = false;
};

struct GDWavePass {
    int wavePassLevel = 0;
    int wavePassPoint = 0;  // towards the next level
    bool isPaidWavePass = false;
    std::vector<GDWavePassItem> wavePassRewarded;
    int resetCount = 0;  // seasons that are over
    int boostTimes = 0;
    int64_t lastResetTime = 0;  // in milliseconds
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
