// Records the rewards that are due to each player. Only a player's owner can change that player, and a call to an owner
// whose connection has died silently is lost. So the host records grants and challenge results here, the player records
// how much of them has been applied, and whichever peer owns the player applies the difference, exactly once.
//     Ledger::Instance()->AddPoint(player, 20);
#pragma once

#include <array>

#include "Battle/Rules/NetPlayer.h"

namespace Table {
struct ChallengeMonster;
}

class Ledger final : public NetController<Ledger> {
  public:
    struct ChallengeResult {
        int count = 0;  // How many of the player's challenges have ended.
        int rowId = 0;  // The latest one.
        bool won = false;
    };
    // By seat, since the start of the match.
    NetArray<double, NetPlayer::Seats> Points{this, "Points"};
    NetArray<double, NetPlayer::Seats> SpecialPoints{this, "SpecialPoints"};
    NetArray<ChallengeResult, NetPlayer::Seats> Challenges{this, "Challenges"};

    // Every peer may call these; they do nothing except on the match's owner.
    void AddPoint(NetPlayer& player, float point) { Add(Points, player, point); }
    void AddSpecialPoint(NetPlayer& player, float point) { Add(SpecialPoints, player, point); }
    void EndChallenge(NetPlayer& player, const Table::ChallengeMonster& row, bool won);

    void OnPlayerGained(NetPlayer& player);

  private:
    void Frame() override;
    void Add(NetArray<double, NetPlayer::Seats>& totals, NetPlayer& player, float amount);
    void Settle(NetPlayer& player);
    void SettleChallenge(NetPlayer& player, const ChallengeResult& result);
    void DeliverUnits(NetPlayer& player);
    Task<> DeliverChallengeReward(Ref<NetPlayer> player);

    std::array<size_t, NetPlayer::Seats> inheritedUnits{};  // How many of a player's OwedUnits a former owner left.
    bool delivering = false;                                // The local player is receiving a challenge reward.
};
