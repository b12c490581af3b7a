/*
 * Rewards pass through this code in two steps. Grants and challenge results are first written into
 * shared totals by seat. Settle then pays a player whatever those totals hold beyond the player's
 * own collected amounts. It runs right after each write and again every frame, so a player owned
 * by another peer is paid there once the totals arrive. Units won take a separate path: the owner
 * queues them on the player, and DeliverUnits hands them out when the player can receive them.
 */
#include "Battle/Rules/Ledger.h"

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/Rewards.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Engine/Log.h"

namespace {

const Table::ChallengeMonster* ChallengeRow(int id) {
    return Table::ChallengeMonster::GetByGroupAndId(InGameController::Instance()->WaveGroupTable().Id, id);
}

// Returns the part of `total` that was not collected before.
float Collect(Net<double>& collected, double total) {
    // With 50 granted and 30 collected this returns 20 and moves the mark to 50, so a second call
    // returns 0.
    double due = total - collected;
    if (due <= 0) return 0;
    collected = total;
    return static_cast<float>(due);
}

}  // namespace

void Ledger::Add(NetArray<double, NetPlayer::Seats>& totals, NetPlayer& player, float amount) {
    // Written as a negated range check so that NaN is refused along with zero, negative and
    // oversized amounts. A single bad value would spoil the running total for good.
    if (!Mine() || !(amount > 0 && amount <= NetPlayer::LargestGrant)) return;
    totals.Set(player.PlayerIndex, totals[player.PlayerIndex] + amount);
    Settle(player);
}

void Ledger::EndChallenge(NetPlayer& player, const Table::ChallengeMonster& row, bool won) {
    if (!Mine()) return;
    Challenges.Set(player.PlayerIndex, {Challenges[player.PlayerIndex].count + 1, row.Id, won});
    Settle(player);
}

void Ledger::OnPlayerGained(NetPlayer& player) {
    inheritedUnits[player.PlayerIndex] = player.OwedUnits.Size();
    Settle(player);
}

void Ledger::Frame() {
    for (NetPlayer* player : Controllers::GetOrNew<PlayerContainer>().GetNetPlayers()) {
        Settle(*player);
        DeliverUnits(*player);
    }
}

void Ledger::Settle(NetPlayer& player) {
    if (!player.IsMine()) return;
    size_t seat = player.PlayerIndex;
    player.AddPoint(Collect(player.CollectedPoint, Points[seat]));
    player.AddSpecialPoint(Collect(player.CollectedSpecialPoint, SpecialPoints[seat]));
    if (Challenges[seat].count > player.SettledChallenges) SettleChallenge(player, Challenges[seat]);
}

// A player cannot call another boss before this has run, so at most one result is ever pending.
void Ledger::SettleChallenge(NetPlayer& player, const ChallengeResult& result) {
    // Counted as settled before the row is looked up, so an unknown row still frees the player for
    // another challenge and is not retried every frame.
    player.SettledChallenges = result.count;
    player.IsRunningChallengeBoss = false;
    const auto* row = ChallengeRow(result.rowId);
    if (!row) return;
    if (!result.won) return player.StartChallengeBoss(row->Id, true);
    if (row->Next)
        player.StartChallengeBoss(row->Next->Id, false);
    else
        player.ChallengeBossCooltime = TavrinTimer{};
    bool givesUnit = row->RewardType != EChallengeReward::SpecialPoint && !player.IsAIPlayer();
    if (givesUnit && !player.OwedChallengeRewards.Full()) player.OwedChallengeRewards.Add(row->Id);
}

void Ledger::DeliverUnits(NetPlayer& player) {
    size_t& inherited = inheritedUnits[player.PlayerIndex];
    if ((inherited == 0 && player.OwedChallengeRewards.Empty()) || !player.CanReceiveUnits()) return;
    // The count is taken once and capped by the list: 3 inherited with 2 still owed gives 2
    // deliveries. Entries added after the takeover stay untouched.
    for (size_t left = std::min(std::exchange(inherited, 0), player.OwedUnits.Size()); left > 0; --left) {
        const auto* unit = Table::PlayerUnit::Get(player.OwedUnits[0]);
        player.OwedUnits.RemoveAt(0);
        if (unit) UnitSpawnHelper::SpawnWon(player, *unit).Detach();
    }
    // A challenge reward may need the player's choice, so it waits for their return.
    if (player.IsLocalPlayer() && !player.OwedChallengeRewards.Empty() && !delivering)
        DeliverChallengeReward(player).Detach();
}

Task<> Ledger::DeliverChallengeReward(Ref<NetPlayer> player) {
    delivering = true;
    try {
        const auto* row = ChallengeRow(player->OwedChallengeRewards[0]);
        if (row) co_await ChallengeReawrdController::GiveUnit(player, *row);
    } catch (const Cancelled&) {
    } catch (const std::exception& error) {
        Log::Error("challenge reward failed: {}", error.what());
    }
    // Reached after a failure or cancellation too, so one bad reward cannot block those queued
    // behind it.
    delivering = false;
    if (player) player->OwedChallengeRewards.RemoveAt(0);
}
