// After certain waves each player chooses a unit or gambles for a better one. Once the reward has closed, the owner of
// a player who has not chosen takes what the player has marked, or draws for them, so the reward survives any
// disconnect.
#pragma once

#include "Battle/World.h"

class NetPlayer;
namespace Table {
struct PlayerUnit;
struct WaveReward;
}  // namespace Table

class WaveRewardController final : public NetController<WaveRewardController> {
  public:
    Net<int> TableDataId{this, "TableDataId"};  // The wave number.
    Net<int> Seed{this, "Seed"};                // With the seat, it determines each player's options.
    Net<bool> IsOpen{this, "IsOpen"};

    Call<int> Rpc_StartReward{this, &WaveRewardController::Started, From::Owner};
    // Sent by each player, or by their owner when time has run out.
    Call<Ref<NetPlayer>, int> Rpc_SelectUnitReward{this, &WaveRewardController::SelectUnit, From::Any};
    Call<Ref<NetPlayer>> Rpc_SelectGamble{this, &WaveRewardController::SelectGamble, From::Any};

    // ---- used by the host's WaveController
    bool CanReward(int wave) const;
    void StartReward(int wave) { Rpc_StartReward(wave); }
    void SelectExpired();  // Called when time runs out.

    const Table::WaveReward& TableData() const;
    std::vector<const Table::PlayerUnit*> MakeSelectUnitPool(const NetPlayer& player) const;

  private:
    void Frame() override;
    void Started(const Caller& caller, int wave);
    void SelectUnit(const Caller& caller, Ref<NetPlayer> who, int index);
    void SelectGamble(const Caller& caller, Ref<NetPlayer> who);
    // Null if already chosen or not allowed.
    NetPlayer* Chooser(const Caller& caller, const Ref<NetPlayer>& who) const;
    int GetSeed(const NetPlayer& player) const;
    void Offer();
    void Draw(NetPlayer& player);
    void Refund(NetPlayer& player) const;

    int shownFor = 0;  // The wave whose reward this peer has shown.
};
