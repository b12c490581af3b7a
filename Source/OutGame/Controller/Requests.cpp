/*
 * Holds the parts that Request and CallContract are built on. Request registers itself with
 * BeginRequest, takes a Balances snapshot, sends, compares the snapshot with the changed record,
 * and passes a failure to HandleRefusal. CallContract wraps its wait in an RpcWrapper instead,
 * without the repeat check or the snapshot.
 */
#include "OutGame/Controller/Requests.h"

#include "Framework/DataHelper.h"
#include "Framework/GameSceneManager.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Signals.h"
#include "OutGame/LoginController.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/StatsCalculator.h"

namespace Controller {

namespace {

struct RunningRequest {
    std::string request;
    RealSeconds since;
};
struct RunningRequests {
    std::map<int, RunningRequest> all;  // By a number that ascends.
    int last = 0;
};

}  // namespace

// If a request began at 100 s and is still unanswered, the same text is let through up to 130 s
// and refused after that. Each one let through gets its own number, so the end of one doesn't
// unregister its twin.
std::optional<Subscription> BeginRequest(std::string request) {
    auto& [all, last] = Service<RunningRequests>();
    for (const auto& [id, one] : all)
        if (one.request == request && Loop().RealTime() > one.since + LongWait) return std::nullopt;
    all[++last] = {std::move(request), Loop().RealTime()};
    return Subscription([id = last] { Service<RunningRequests>().all.erase(id); });
}

void HandleRefusal(OnRefusal policy, int code, std::string_view error) {
    bool isLost = code < 0 || code == RpcCode::Skip;  // The transport's own texts aren't meant for players.
    if (policy != OnRefusal::Nothing)
        ShowError(isLost ? LocalizationManager::GetText("popup_system_network_error") : std::string(error));
    if (policy == OnRefusal::ToastAndLogIn) LoginController::HandleErrorCode(code);
}

Balances::Balances() {
    if (!OutGameClient::IsLoggedIn()) return;
    for (const auto& [item, record] : OutGameClient::Role().items)
        counts.emplace_back(item, OutGameClient::Role().GetItemCount(item));
}

void Balances::AnnouncePayments() const {
    for (auto [item, count] : counts) {
        // A drop from 10 to 7 emits the event, a rise to 12 doesn't. The login is tested again
        // because the session may have ended during the wait.
        if (OutGameClient::IsLoggedIn() && OutGameClient::Role().GetItemCount(item) < count)
            EventManager::emit(GlobalSignal::Event_Goods_Changed, item);
    }
}

void Present(std::vector<Reward> rewards, const std::vector<GDRewardData>& granted) {
    std::vector<FixedReward> fixedRewards = RewardController::Granted(granted);
    if (!GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene)) {  // The player left it before the reply came.
        std::ranges::move(fixedRewards, std::back_inserter(Service<DataHelper>().MissedRewards));
        return;
    }
    RewardController::ShowReward(std::move(rewards), std::move(fixedRewards)).Detach();
}

RpcWrapper::RpcWrapper() : startTime(Loop().RealTime()) { Blocker::Block(false); }

// Runs on every way out of CallContract, even by an exception, so the block is lifted. A lifetime
// of 0.25 s is sent as 250.
RpcWrapper::~RpcWrapper() {
    Blocker::UnBlock();
    StatsCalculator::SendRTT(static_cast<float>((Loop().RealTime() - startTime).value * 1000));
}

}  // namespace Controller
