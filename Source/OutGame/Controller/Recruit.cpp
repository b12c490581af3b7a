/*
 * Recruits units and turns the answer into rewards. RecruitNew converts the rewards that the
 * server lists, while the two contract calls receive a seed and roll the outcome here from it.
 * What the player owned is recorded before the call goes out, because the record could already
 * contain the new units afterwards, and none would look new.
 */
#include "OutGame/Controller/Recruit.h"

#include "Data/RewardRoll.h"
#include "Framework/DataHelper.h"
#include "OutGame/Controller/Requests.h"
#include "OutGame/OutGameClient.h"

namespace Controller {

// A record at level 0 doesn't count as owned.
static std::vector<int> OwnedUnits() {
    std::vector<int> owned;
    for (const auto& [id, unit] : OutGameClient::Role().units)
        if (unit.level > 0) owned.push_back(id);
    return owned;
}

static void NoteOwnedMyths() {
    std::vector<int>& myths = Service<DataHelper>().OwnMythRole = OwnedUnits();
    std::erase_if(myths, [](int id) { return !Table::MythicalUnit::Has(id); });
}

Task<std::optional<RecruitDays>> Recruit::RecruitNew(int count) {
    NoteOwnedMyths();
    auto reply = co_await RequestRewards(Unit_Recruit{count});
    if (!reply) co_return std::nullopt;
    RecruitDays days;
    for (const auto& runners : reply->reward) {
        auto& day = days.emplace_back();
        for (const FixedReward& runner : RewardController::Granted(runners))
            day.push_back({runner.ItemType, runner.ItemId, runner.Count, runner.flag == 1});
    }
    co_return days;
}

Task<std::optional<RecruitDays>> Recruit::BuyRecruitNew(int count) {
    // The product is widened to 64 bits, so a large count can't overflow it. A shortfall is
    // refused here without a call.
    if (OutGameClient::ScrollCount() < int64_t{Table::CostConfig::Get().RecruitCost} * count) {
        ShowError(EErrorCode::CURRENCY_NEED_SCROLL);
        co_return std::nullopt;
    }
    NoteOwnedMyths();
    auto response = co_await CallContract(IRecruitRpc::BuyRecruitNew({count}));
    if (!response) co_return std::nullopt;
    co_return RollRecruit(response->Seed, count);
}

Task<bool> Recruit::BuyRecruit(int count) {
    const RewardParameters before{.Level = OutGameClient::Role().lv, .Owned = OwnedUnits()};
    auto response = co_await CallContract(IRecruitRpc::BuyRecruit({count}));
    if (!response) co_return false;
    const auto* box = Table::Box::Get(response->BoxId);
    if (!box) throw std::runtime_error(fmt::format("the recruit opened the unknown box {}", response->BoxId));

    Rewards::List goods = Rewards::GetReward(box->Rewards, response->Seed, before);
    for (FixedReward& one : goods) {
        // The box is rolled once for all recruits: a roll of 2 with a count of 10 gives 20.
        one.Count *= count;
        // Marks a unit as new by the snapshot from before the call.
        one.flag = one.ItemType == ItemType::Unit && !Has(*before.Owned, one.ItemId);
    }
    RewardController::ShowReward(box->Rewards, std::move(goods)).Detach();
    co_return true;
}

}  // namespace Controller
