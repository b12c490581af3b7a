// How a server action is written: send a command, handle a refusal, present the rewards.
//     Task<bool> Relic::UpgradeRelic(int id) { return Succeeds(Relic_Upgrade{id}); }
//     Task<bool> Quest::LiveReward(int id) { return Claim(Quest_LiveQuestReward{id}, {row.Reward_1}); }
//     auto reply = co_await Request(Mail_List{}, OnRefusal::Nothing);      empty if refused
#pragma once

#include "Framework/Ui/Blocker.h"
#include "OutGame/Controller/Controller.h"
#include "OutGame/RewardController.h"
#include "Protocol/Commands.h"
#include "Protocol/Contracts.h"
#include "Rpc/Sender.h"

namespace Controller {

enum class OnRefusal { Toast, ToastAndLogIn, Nothing };  // ToastAndLogIn also renews a lost session.
void HandleRefusal(OnRefusal policy, int code, std::string_view error);

// The player's items before a request. A reply changes them without an event.
class Balances {
  public:
    Balances();
    void AnnouncePayments() const;  // Updates the counters that have dropped. Gains wait for their reward popup.

  private:
    std::vector<std::pair<int, int>> counts;  // By item.
};

constexpr RealSeconds LongWait{30};  // A lost connection is noticed sooner.

// Registers a request until the result is destroyed. Empty if the same request has been without an answer for LongWait,
// and the player has tapped again: the server may still run the first one, and must not charge for it twice.
std::optional<Subscription> BeginRequest(std::string request);

template <class Command>
Task<std::optional<typename Command::Reply>> Request(Command command, OnRefusal policy = OnRefusal::Toast) {
    auto running = BeginRequest(WireName<Command>() + KivUtils::O2D(command));
    if (!running) {
        HandleRefusal(policy, RpcCode::Timeout, {});
        co_return std::nullopt;
    }
    Balances before;
    auto reply = co_await Send(command);
    before.AnnouncePayments();
    if (reply.Ok()) co_return std::move(reply.data);
    HandleRefusal(policy, reply.code, reply.error);
    co_return std::nullopt;
}

template <class Command>
Task<bool> Succeeds(Command command, OnRefusal policy = OnRefusal::Toast) {
    co_return (co_await Request(std::move(command), policy)).has_value();
}

// Blocks input until the server has answered, but not for longer than LongWait, because it may never do so.
template <class T>
Task<T> BlockUntilAnswered(Task<T> request) {
    const RealSeconds limit = Loop().RealTime() + LongWait;
    co_await Blocker::Block(Until([&] { return request.Finished() || Loop().RealTime() >= limit; }), false);
    co_return co_await std::move(request);
}

// For a command whose reply has rewards to show. Input is blocked until it arrives: it may be slow, and a player who
// had started a battle meanwhile would never see them.
template <class Command>
Task<std::optional<typename Command::Reply>> RequestRewards(Command command, OnRefusal policy = OnRefusal::Toast) {
    return BlockUntilAnswered(Request(std::move(command), policy));
}

// Claims the rewards of these table cells, and waits until the player has closed their popups.
template <class Command>
Task<bool> Claim(Command command, std::vector<Reward> rewards, OnRefusal policy = OnRefusal::Toast) {
    auto reply = co_await RequestRewards(std::move(command), policy);
    if (reply) co_await RewardController::ShowReward(std::move(rewards), RewardController::Granted(reply->reward));
    co_return reply.has_value();
}

// Starts the presentation of granted rewards without waiting for it.
void Present(std::vector<Reward> rewards, const std::vector<GDRewardData>& granted);

// Blocks input while it exists, and reports its lifetime as a round trip.
class RpcWrapper {
  public:
    RpcWrapper();
    RpcWrapper(const RpcWrapper&) = delete;
    ~RpcWrapper();

  private:
    RealSeconds startTime;
};

// Like Request, for an operation of Protocol/Contracts.h. A refusal is shown by its code.
template <class T>
Task<std::optional<T>> CallContract(Task<GameResponse<T>> call) {
    RpcWrapper running;
    GameResponse<T> response = co_await std::move(call);
    if (!response.HasError()) co_return std::move(response.data);
    ShowError(response.ErrorCode());
    co_return std::nullopt;
}

}  // namespace Controller
