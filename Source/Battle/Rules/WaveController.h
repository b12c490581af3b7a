// The waves of a match: when the next one is due, what it sends, and whether the match is lost or won by it.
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
    struct WaveUnit {        // a monster to come
        int16_t UnitId = 0;  // 0: none
        int16_t Level = 0;
        uint8_t PathIndex = 0;
        float PathAmount = 0;
    };

    Net<int> WaveGroup{this, "WaveGroup", 1};
    Net<int> Wave{this, "Wave"};             // from 1; 0 before the first
    Net<bool> IsStarted{this, "IsStarted"};  // it is sending its monsters
    Net<bool> IsEndWave{this, "IsEndWave"};
    Net<int> SpawnIndex{this, "SpawnIndex"};
    Net<int16_t> NowBossCount{this, "NowBossCount"};
    Net<bool> IsQukckKillBoss{this, "IsQukckKillBoss"};
    Net<TavrinTimer> SpawnTimer{this, "SpawnTimer"};
    Net<TavrinTimer> NextWaveTimer{this, "NextWaveTimer"};
    NetList<WaveUnit, 45> WaveUnits{this, "WaveUnits"};

    int CusGetWaveGroup() const;  // the host's, as soon as he has said it
    const Table::Wave& TableData() const;
    const Table::WaveGroup& WaveGroupTable() const;
    int GetWaveCnt() const { return Root().Valid() ? Wave : 0; }
    bool IsBossWave() const;
    int GetCurrentBossId() const;
    bool HasBoss() const;  // of this wave, still alive
    std::vector<Monster*> GetBosses() const;
    float GetRemainTime() const { return NextWaveTimer->GetRemainingTime(); }
    int GetRemainingWaveCount() const;  // alive and still to come
    bool IsInfiniteWave() const;

    void StartTimer(float seconds) { NextWaveTimer = TavrinTimer::Create(seconds); }
    void Skip();
    void StartWave(int wave);
    void OnBossDead();  // after the last one the next wave is soon due; haste is paid for
    std::string GetPointRecord() const;

    bool IsPauseWave = false, StopInfiniteWave = false;
    bool IsLowPerform() const { return lowPerform; }
    void SetLowPerform(bool on, bool tell = true);

  private:
    void OnStart(bool isReconnect) override;
    void Tick() override;
    void Frame() override;
    void NextWave();
    void CurrentWave();
    void Spawn(const WaveUnit& unit);

    std::unique_ptr<Changes> changes;
    std::vector<std::string> points;  // of the player before the screen, every tenth wave
    int gatesShownFor = -1;
    bool lowPerform = false;
};
