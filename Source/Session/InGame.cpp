/*
 * Brings the player into a battle from outside the lobby, by rejoining a running one or by
 * following an invitation. Reconnect() asks the game server what is running, retries through
 * SessionLauncher, and closes the battle if that fails. An invitation is read from the
 * preferences, used up, and passed to TryIntoRoom(). The start-up shares its outcome with the
 * waiting intro through one completion in the Launch service, which BeginLaunch() must renew
 * before handleReconnectLaunch() waits on it.
 */
#include "Session/InGame.h"

#include "Data/Tables/Battle.h"
#include "Engine/Preferences.h"
#include "Framework/Constants.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/BattleResults.h"
#include "OutGame/Controller/Controller.h"
#include "OutGame/Controller/User.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/Contracts.h"
#include "Rpc/Sender.h"
#include "Session/SessionLauncher.h"

namespace Controller {

namespace {

struct Launch {
    std::string flag;
    Completion<bool> isInBattle;
    bool skipAchiveNotice = false;
};

struct Room {
    std::string code;
    int waveGroup = 1;
};

// Parses "1234", or "21234" with the wave group in front. Invalid input gives an empty code.
Room LaunchRoom() {
    auto& preferences = Service<Preferences>();
    if (preferences.GetInt("s_login_state") != 1) return {};
    std::string text = preferences.GetText("s_login_room");
    // Text of any other length, also empty, is passed on unchanged with wave group 1. Only five
    // characters are split, and only if the first names a known wave group.
    if (text.size() != 5) return {text};
    int waveGroup = text[0] - '0';
    bool exists = waveGroup == static_cast<int>(EWaveGroup::Normal) || waveGroup == static_cast<int>(EWaveGroup::Hard);
    return exists ? Room{text.substr(1), waveGroup} : Room{};
}

}  // namespace

std::string& InGame::IsReconnectFlag() { return Service<Launch>().flag; }
bool& InGame::skipTutorialOnInvite() { return Service<BattleEntry>().skipTutorialOnInvite; }
bool& InGame::skipAchiveNotice() { return Service<Launch>().skipAchiveNotice; }
bool InGame::IsSelf(std::string_view playerId) { return playerId == OutGameClient::UserId(); }

// ---- returning to a battle ------------------------------------------------------------------------------------------

static InGame_Finish Abandoned(int wave) {
    return {.wave = wave, .context = {.remainingMonsterCount = -1}, .roomName = OutGameClient::Role().enteredRoomId};
}

Task<bool> InGame::Reconnect() {
    auto reply = co_await Send(InGame_AlreadyGame{});
    // Delivering a kept result can change what the server considers running, so the first reply is
    // then out of date and the question is asked again.
    if (co_await BattleResults::DeliverKept(reply.data)) reply = co_await Send(InGame_AlreadyGame{});
    Log::Info("重新连接 Rpc : {}", reply.code);
    // Only a cancelled request counts as an outage and throws. Other failures return false, as if
    // no battle were running.
    if (reply.code == RpcCode::Canceled) throw std::runtime_error("网络中断..");
    const auto& running = reply.data.config;
    if (!reply.Ok() || !running || running->IsTutorial()) co_return false;
    if (Service<BattleEntry>().isTutorialDue()) co_return false;  // The intro is about to start it.

    if (!running->IsSingleMode()) {  // The relay keeps a battle for two running.
        PersistantCanvas::Pages().Get<LoadingPageReconnect>().Show();
        const auto& settings = Table::MatchingConfig::Get();
        for (int tries = 0; tries < settings.TryReconnectCount; ++tries) {
            auto reason = co_await SessionLauncher::StartSession(SessionMode::Shared, *running, true);
            Log::Info("重新连接结果 : {}", EnumName(reason));
            if (reason == ShutdownReason::Ok) co_return true;
            // The battle is gone for good, so more tries can't help. Other reasons are retried
            // after the interval, up to TryReconnectCount times.
            if (reason == ShutdownReason::GameClosed || reason == ShutdownReason::GameNotFound) break;
            co_await Delay(RealSeconds(settings.TryReconnectInterval));
        }
    }

    // Reached at once for a single-player battle, and otherwise when rejoining has failed. The
    // battle is given up with the wave that the server reported.
    if (co_await BattleResults::Close(Abandoned(reply.data.wave))) co_return false;
    GameErrorHandler::ShowInGameNetworkError();
    Blocker::ForceHide();
    throw std::runtime_error("重新连接未知错误.");
}

Task<bool> InGame::CloseReconnect() {
    auto response = co_await InGameRpcImpl::AlreadyGame({});
    const auto& config = response.data.Config;
    // A battle for two without a session name is left alone, while a single-player one is closed
    // even without a name.
    if (response.HasError() || !config || (config->sessionName.empty() && !config->IsSingleMode())) co_return false;
    if (!(co_await Send(Abandoned(response.data.Wave))).Ok()) Log::Error("CloseReconnect 没有解决");
    co_return false;
}

// ---- the start of the game ------------------------------------------------------------------------------------------

Completion<bool> InGame::BeginLaunch() {
    Completion<bool>& isInBattle = Service<Launch>().isInBattle;
    // Releases whoever still waits for an earlier launch; replacing the completion alone would
    // leave them waiting. The stored and the returned completion share one result.
    isInBattle.Cancel();
    return isInBattle = {};
}

Task<bool> InGame::handleReconnectLaunch() { return Service<Launch>().isInBattle.Wait(); }

bool InGame::hasJoinRoomOnLaunch() { return !LaunchRoom().code.empty(); }

Task<bool> InGame::handleJoinOnLaunch() {
    Room room = LaunchRoom();
    auto& preferences = Service<Preferences>();
    // Cleared after LaunchRoom() has read it and before joining, so that a failed attempt isn't
    // repeated from the same invitation.
    if (preferences.GetInt("s_login_state") == 1) preferences.SetText("s_login_room", "");
    return TryIntoRoom(room.code, room.waveGroup);
}

// Takes the room id by value, because handleJoinOnLaunch() returns this task without awaiting it,
// and its local `room` is gone by then.
Task<bool> InGame::TryIntoRoom(std::string roomId, int waveGroup) {
    if (roomId.empty()) co_return false;
    if (!GDRoleHelper::hasEnoughStamina()) {
        ShowError(EErrorCode::CURRENCY_NEED_STAMINA);
        co_return false;
    }
    if (!co_await User::TryChangeWaveGroup(static_cast<EWaveGroup>(waveGroup))) {
        Log::Info("change wg failed: {}", waveGroup);
        co_return false;
    }
    IsReconnectFlag() = Constants::ingame_byshare;
    // Read again after the change, so that the name has the form that MakeRoomCode() creates:
    // group 2 and "1234" give "21234".
    const int group = GDRoleHelper::GetCurrentWaveGroup();
    auto reason = co_await MatchingHelper::JoinCoOp(fmt::format("{}{}", group, roomId), group);
    MatchingHelper::HandleCoOpFailedResult(reason);
    co_return reason == ShutdownReason::Ok;
}

}  // namespace Controller
