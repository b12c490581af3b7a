/*
 * Claims the rewards of the wave pass and the wave road, matching the server's answers with table
 * rows to know what to show.
 */
#include "OutGame/Controller/WavePass.h"

#include "OutGame/Controller/Requests.h"

namespace Controller {

Task<bool> WavePass::GiveWavePassReward() {
    constexpr int Free = 1, Paid = 2;
    auto reply = co_await RequestRewards(WavePass_Reward{});
    if (!reply) co_return false;
    std::vector<Reward> claimed;
    // A level can come once per track: (3, 1) and (3, 2) add row 3's free and paid rewards.
    // Unknown levels are skipped.
    for (const auto& [level, track] : reply->configId) {
        const auto* row = Table::WavePass::Get(level);
        if (row && track == Free) claimed.push_back(row->FreeReward);
        if (row && track == Paid) claimed.push_back(row->PaidReward);
    }
    Present(std::move(claimed), reply->reward);
    co_return true;
}

Task<bool> WavePass::GiveWaveRoadReward(int rowId) {
    const auto* row = Table::WaveRoad::Get(rowId);
    // Without a row, nothing is sent.
    co_return row&& co_await Claim(WavePass_RoadReward{rowId}, {row->WaveReward});
}

Task<bool> WavePass::WavePassBoost() { return Succeeds(WavePass_Boost{}); }

}  // namespace Controller
