// The waves of a match: when the next one starts, which monsters it spawns, and whether the match is won or lost.
#pragma once

#include "Battle/Field/Timers.h"
#include "Battle/World.h"

class Monster;
namespace Table {
struct Wave;
struct WaveGroup;
}  // namespace Table

class WaveController final : public NetController<WaveController> {
  public:
    struct WaveUnit {  // A monster to be spawned.
        int16_t UnitId = 0;
        int16_t Level = 0;
        uint8_t PathIndex = 0;
        float PathAmount = 0;
    };

    Net<int> WaveGroup{this, "WaveGroup", 1};
    Net<int> Wave{this, "Wave"};             // Starts at 1; 0 before the first wave.
    Net<bool> IsStarted{this, "IsStarted"};  // The wave is spawning its monsters.
    Net<bool> IsEndWave{this, "IsEndWave"};
    Net<int> SpawnIndex{this, "SpawnIndex"};
    Net<int16_t> NowBossCount{this, "NowBossCount"};
    Net<bool> IsQukckKillBoss{this, "IsQukckKillBoss"};
    Net<TavrinTimer> SpawnTimer{this, "SpawnTimer"};
    Net<TavrinTimer> NextWaveTimer{this, "NextWaveTimer"};
    NetList<WaveUnit, 45> WaveUnits{this, "WaveUnits"};

    int CusGetWaveGroup() const;  // The host's wave group, once it has been replicated.
    const Table::Wave& TableData() const;
    const Table::WaveGroup& WaveGroupTable() const;
    int GetWaveCnt() const { return Root().Valid() ? Wave : 0; }
    bool IsBossWave() const;
    int GetCurrentBossId() const;
    bool HasBoss() const;  // Whether a boss of this wave is alive.
    std::vector<Monster*> GetBosses() const;
    float GetRemainTime() const { return NextWaveTimer->GetRemainingTime(); }
    int GetRemainingWaveCount() const;  // Counts living monsters and those not yet spawned.
    bool IsInfiniteWave() const;

    void StartTimer(float seconds) { NextWaveTimer = TavrinTimer::Create(seconds); }
    void Skip();
    void StartWave(int wave);
    void SpawnOneMore();  // Adds one of the wave's ordinary monsters.
    void OnBossDead();    // After the last boss, shortens the countdown and pays the quick-kill bonus.
    std::string GetPointRecord() const;

    bool IsPauseWave = false, StopInfiniteWave = false;
    bool IsLowPerform() const { return lowPerform; }
    void SetLowPerform(bool on, bool notify = true);

  private:
    bool IsStateValid() const override;
    void OnStart(bool isReconnect) override;
    void Tick() override;
    void Frame() override;
    void NextWave();
    void CurrentWave();
    void Spawn(const WaveUnit& unit);

    std::unique_ptr<Changes> changes;
    std::vector<std::string> points;  // The local player's currencies at every tenth wave.
    int gatesShownFor = -1;
    bool lowPerform = false;
};
