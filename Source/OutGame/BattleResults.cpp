#include "OutGame/BattleResults.h"

#include "Data/ResetCalculator.h"
#include "Engine/Json.h"
#include "Engine/Preferences.h"
#include "Framework/DataHelper.h"
#include "OutGame/LoginController.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardController.h"
#include "Protocol/ErrorCodes.h"

namespace {

using Reply = ReceiveMsg<InGame_FinishR>;

constexpr std::string_view Setting = "s_battle_results";
constexpr size_t MaxKept = 10;  // Several accounts may use this device.
constexpr RealSeconds RetryTime{1};

struct KeptResult {
    InGame_Finish result;
    std::vector<FixedReward> alsoGranted;
    bool isAnswered = false;
};

struct Delivery {
    Task<Reply> last;                 // Held here, so that it goes on when the battle's scene is left.
    std::vector<std::string> missed;  // The rooms whose rewards were added to MissedRewards.
};

std::vector<KeptResult> AllKept() {
    try {
        return FromJson<std::vector<KeptResult>>(Service<Preferences>().GetText(Setting, "[]"));
    } catch (const std::exception& error) {
        Log::Warning("the kept battle results can't be read: {}", error.what());
        return {};
    }
}

// Removes the result of that room, and adds `instead`.
void Replace(const std::string& room, std::optional<KeptResult> instead) {
    std::vector<KeptResult> all = AllKept();
    std::erase_if(all, [&](const KeptResult& kept) { return kept.result.roomName == room; });
    if (instead) all.push_back(std::move(*instead));
    if (all.size() > MaxKept) all.erase(all.begin());
    Service<Preferences>().SetText(Setting, ToJson(all));
}

// False if the request was lost with its session.
bool IsAnswer(int code) { return code != RpcCode::Canceled && code != static_cast<int>(EErrorCode::LOADUSER_FAILED); }

Task<Reply> SendUntilAnswered(InGame_Finish result) {
    const std::string player = OutGameClient::UserId();
    for (;; co_await Delay(RetryTime)) {
        co_await Until(OutGameClient::IsLoggedIn);
        if (OutGameClient::UserId() != player) co_return Reply{.code = RpcCode::Canceled};
        // The server pays only for waves that were reported, and the last report may have been lost.
        if (result.wave > 0) {
            Send(InGame_ClearWave{result.wave, ResetCalculator::Now().UnixSeconds(), result.roomName}).Detach();
        }
        Reply reply = co_await Send(result);
        if (IsAnswer(reply.code)) co_return reply;
        LoginController::HandleErrorCode(reply.code);
    }
}

// The player didn't see how the match ended.
bool IsUnfinished(const InGame_Finish& result) { return result.context.remainingMonsterCount == -1; }

Task<Reply> KeepAndSend(KeptResult kept, bool isTutorial = false) {
    const std::string room = kept.result.roomName;
    // The reply that brings a completed tutorial's rewards may still be under way.
    auto update = [&] {
        if (isTutorial) kept.alsoGranted = Service<DataHelper>().TutorialRewards;
    };
    update();
    Replace(room, kept);
    Reply reply = co_await (IsUnfinished(kept.result) ? Send(kept.result) : SendUntilAnswered(kept.result));
    update();
    kept.isAnswered = true;
    if (IsAnswer(reply.code)) Replace(room, reply.Ok() ? std::optional(std::move(kept)) : std::nullopt);
    co_return reply;
}

// A network error can lead to another login, and the same reply, before the player is in the lobby.
void AddMissed(const std::string& room, const Reply& reply, const std::vector<FixedReward>& alsoGranted = {}) {
    auto& rooms = Service<Delivery>().missed;
    if (!reply.Ok() || std::ranges::count(rooms, room) > 0) return;
    rooms.push_back(room);
    auto& missed = Service<DataHelper>().MissedRewards;
    std::ranges::copy(RewardController::Granted(reply.data.rewardList), std::back_inserter(missed));
    std::ranges::copy(alsoGranted, std::back_inserter(missed));
}

}  // namespace

Task<Reply> BattleResults::Deliver(InGame_Finish result, bool isTutorial) {
    return Service<Delivery>().last = KeepAndSend({.result = std::move(result)}, isTutorial);
}

void BattleResults::Seen() {
    for (const KeptResult& kept : AllKept())
        if (kept.isAnswered) Replace(kept.result.roomName, {});
}

Task<bool> BattleResults::DeliverKept(InGame_AlreadyGameR open) {
    bool any = false;
    for (const KeptResult& kept : AllKept()) {
        const std::string& room = kept.result.roomName;
        if (std::ranges::count(open.rooms, room) == 0) continue;
        bool isRunning = open.config && room == OutGameClient::Role().enteredRoomId;
        if (isRunning && IsUnfinished(kept.result)) continue;  // By now, the player may be able to rejoin it.
        any = true;
        AddMissed(room, co_await KeepAndSend(kept), kept.alsoGranted);
    }
    co_return any;
}

Task<bool> BattleResults::Close(InGame_Finish result) {
    Reply reply = co_await KeepAndSend({.result = result});
    AddMissed(result.roomName, reply);
    co_return reply.Ok();
}
