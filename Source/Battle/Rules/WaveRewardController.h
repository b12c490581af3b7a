// After some waves every player chooses a unit, or gambles for a better one. Who doesn't in time gets what the host
// draws.
#pragma once

#include "Battle/World.h"

class NetPlayer;
namespace Table {
struct PlayerUnit;
struct WaveReward;
}  // namespace Table

class WaveRewardController final : public NetController<WaveRewardController> {
  public:
    Net<int> TableDataId{this, "TableDataId"};  // the wave
    Net<int> Seed{this, "Seed"};                // each player's choice is drawn with it and his seat
    Net<bool> IsOpen{this, "IsOpen"};

    Call<int> Rpc_StartReward{this, &WaveRewardController::Started, From::Owner};
    // Each player for himself, the host for who is late
    Call<Ref<NetPlayer>, int> Rpc_SelectUnitReward{this, &WaveRewardController::SelectUnit, From::Any};
    Call<Ref<NetPlayer>> Rpc_SelectGamble{this, &WaveRewardController::SelectGamble, From::Any};

    // ---- the host's waves
    bool CanReward(int wave) const;
    void StartReward(int wave) { Rpc_StartReward(wave); }
    void SelectExpired();  // the time is over

    const Table::WaveReward& TableData() const;
    std::vector<const Table::PlayerUnit*> MakeSelectUnitPool(const NetPlayer& player) const;

  private:
    void Frame() override;
    void Started(const Caller& caller, int wave);
    void SelectUnit(const Caller& caller, Ref<NetPlayer> who, int index);
    void SelectGamble(const Caller& caller, Ref<NetPlayer> who);
    NetPlayer* Chooser(const Caller& caller, const Ref<NetPlayer>& who) const;  // null: he has, or may not
    int GetSeed(const NetPlayer& player) const;
    void Offer();
    void Refund(NetPlayer& player) const;

    int shownFor = 0;  // the wave whose choice this screen has shown
};
