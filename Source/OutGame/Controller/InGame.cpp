/*
 * Decides at launch whether the player returns to a running battle or enters a friend's room.
 * Reconnect asks the server what is running, after results kept on the device have been delivered,
 * and passes its outcome to handleReconnectLaunch through the Completion in Launch. A battle that
 * can't be resumed is closed with an Abandoned result; if that fails too, an exception ends the
 * attempt. The invitation is read from the preferences and leads through TryIntoRoom.
 */
#include "OutGame/Controller/InGame.h"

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

namespace Controller {

namespace {

struct Launch {
    std::string flag;
    Completion<bool> rejoined;
    bool skipTutorialOnInvite = false;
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
    // Text of any other length, even empty, is taken whole as the code, with the wave group left
    // at 1.
    if (text.size() != 5) return {text};
    int waveGroup = text[0] - '0';
    // This also rejects a first character that isn't a digit, since the subtraction gives a number
    // for those too: 'A' becomes 17.
    bool exists = waveGroup == static_cast<int>(EWaveGroup::Normal) || waveGroup == static_cast<int>(EWaveGroup::Hard);
    return exists ? Room{text.substr(1), waveGroup} : Room{};
}

}  // namespace

std::string& InGame::IsReconnectFlag() { return Service<Launch>().flag; }
bool& InGame::skipTutorialOnInvite() { return Service<Launch>().skipTutorialOnInvite; }
bool& InGame::skipAchiveNotice() { return Service<Launch>().skipAchiveNotice; }
bool InGame::IsSelf(std::string_view playerId) { return playerId == OutGameClient::UserId(); }

void InGame::BeginLaunch() {
    // Whoever still waits for the previous launch is released before its Completion is replaced.
    // Nobody would settle that one afterwards.
    EndLaunch();
    Service<Launch>().rejoined = {};
}

void InGame::EndLaunch() { Service<Launch>().rejoined.Cancel(); }

Task<bool> InGame::handleReconnectLaunch() { return Service<Launch>().rejoined.Wait(); }

Task<bool> InGame::Reconnect() {
    // A settled Completion belongs to an earlier attempt, so this one needs its own.
    if (Service<Launch>().rejoined.Settled()) BeginLaunch();
    // Held locally, because BeginLaunch may replace the shared one during the wait. This attempt
    // then can't answer for the next launch.
    Completion<bool> rejoined = Service<Launch>().rejoined;
    bool back = co_await TryReconnect();  // If this fails, so does the start-up, and the lobby doesn't open.
    if (back) IsReconnectFlag() = Constants::ingame_reconnect;
    rejoined.Set(back);
    co_return back;
}

Task<bool> InGame::TryReconnect() {
    constexpr int firstTutorial = 100, lastTutorial = 103, alone = 300;  // Game modes.
    auto reply = co_await Send(InGame_AlreadyGame{});
    // A delivered result may have ended the very battle that the first reply reported, so the
    // server is asked again.
    if (co_await BattleResults::DeliverKept(reply.data)) reply = co_await Send(InGame_AlreadyGame{});
    Log::Info("重新连接 Rpc : {}", reply.code);
    // Returning false would mean that there is no battle to rejoin, which a canceled request can't
    // tell.
    if (reply.code == RpcCode::Canceled) throw std::runtime_error("网络中断..");
    if (!reply.Ok() || !reply.data.config) co_return false;
    if (Service<BattleEntry>().isTutorialDue() || skipTutorialOnInvite()) co_return false;
    const GDSessionConfig& config = *reply.data.config;
    // Without a session name, modes 100 to 103 are neither rejoined nor closed, and mode 300 or a
    // battle for one player is closed. Anything else, such as mode 200 with two players, goes on
    // to the rejoin below.
    if (config.sessionName.empty()) {
        if (config.gameMode >= firstTutorial && config.gameMode <= lastTutorial) co_return false;
        if (config.gameMode == alone || config.maxPlayers == 1) {  // No other player kept the battle running.
            co_await TryFinishLastGame(reply.data.wave);
            co_return false;
        }
    }
    PersistantCanvas::Pages().Get<LoadingPageReconnect>().Show();
    bool back = co_await Service<BattleEntry>().rejoin(config);
    Log::Info("重新连接结果 : {}", back);
    if (!back) co_await TryFinishLastGame(reply.data.wave);
    co_return back;
}

// The room comes from the player's record and not from the server's reply, so the record must be
// loaded.
static InGame_Finish Abandoned(int wave) {
    return {.wave = wave, .context = {.remainingMonsterCount = -1}, .roomName = OutGameClient::Role().enteredRoomId};
}

// Closes a battle that the server still considers running.
Task<> InGame::TryFinishLastGame(int wave) {
    if (co_await BattleResults::Close(Abandoned(wave))) co_return;
    GameErrorHandler::ShowInGameNetworkError();
    // The exception passes through TryReconnect and Reconnect, so the screen has to be unblocked
    // before it is thrown.
    Blocker::ForceHide();
    throw std::runtime_error("重新连接未知错误.");
}

Task<bool> InGame::CloseReconnect() {
    auto response = co_await InGameRpcImpl::AlreadyGame({});
    const auto& config = response.data.Config;
    if (response.HasError() || !config || (config->sessionName.empty() && !config->IsSingleMode())) co_return false;
    // Unlike in TryFinishLastGame, a failure is only logged and the caller carries on.
    if (!(co_await Send(Abandoned(response.data.Wave))).Ok()) Log::Error("CloseReconnect 没有解决");
    co_return false;
}

bool InGame::hasJoinRoomOnLaunch() { return !LaunchRoom().code.empty(); }

Task<bool> InGame::handleJoinOnLaunch() {
    Room room = LaunchRoom();
    auto& preferences = Service<Preferences>();
    // Cleared before the attempt, so the invitation is used up even if joining fails. `room`
    // already holds its own copy.
    if (preferences.GetInt("s_login_state") == 1) preferences.SetText("s_login_room", "");
    return TryIntoRoom(room.code, room.waveGroup);
}

Task<bool> InGame::TryIntoRoom(std::string roomId, int waveGroup) {
    if (roomId.empty()) co_return false;
    // Checked before the wave group changes, so that a player who can't enter isn't moved for
    // nothing.
    if (!GDRoleHelper::hasEnoughStamina()) {
        ShowError(EErrorCode::CURRENCY_NEED_STAMINA);
        co_return false;
    }
    if (!co_await User::TryChangeWaveGroup(static_cast<EWaveGroup>(waveGroup))) {
        Log::Info("change wg failed: {}", waveGroup);
        co_return false;
    }
    IsReconnectFlag() = Constants::ingame_byshare;
    co_return co_await Service<BattleEntry>().joinRoom(std::move(roomId), GDRoleHelper::GetCurrentWaveGroup());
}

}  // namespace Controller
