// Presents granted rewards, one popup after the other: myth units, units, skins, frames, and last the relics or the
// remaining items. Each call completes when its last popup has closed. RewardParams.h has the popups' records.
//     co_await RewardController::ShowRewardSingle(RewardController::Granted(reply.data.reward));
#pragma once

#include <optional>
#include <vector>

#include "Data/Reward.h"
#include "Engine/Task.h"

struct GDRewardData;

class RewardController {
    using List = std::vector<FixedReward>;

  public:
    static List Granted(const std::vector<GDRewardData>& rewards);  // Converts a reply's rewards.

    // `rewards` are the table cells that were claimed. They select the relic box's show, and no popup at all for other
    // boxes and for quest points. If the result popup is open, it is reopened and the call doesn't wait for it.
    static Task<> ShowReward(std::vector<Reward> rewards, List fixedRewards, std::optional<int> boxId = {});
    static Task<> ShowRewardSingle(List fixedRewards, bool isFromLobby = false);  // Queues behind an open result popup.

    // These reveal one kind first, and then the rest.
    static Task<> ShowUnitReward(List fixedRewards);
    static Task<> ShowSkinReward(List fixedRewards);
    static Task<> ShowFrameReward(List fixedRewards);

    static std::optional<int> IsBox(const std::vector<Reward>& rewards);  // The box, if they name exactly one.
    static bool IsQuestPoint(const std::vector<Reward>& rewards);
    static bool IsRandomUnit(const std::vector<Reward>& rewards);
};
