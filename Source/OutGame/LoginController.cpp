#include "OutGame/LoginController.h"

#include "Engine/Preferences.h"
#include "Framework/Signals.h"
#include "Framework/TimeHelper.h"
#include "Framework/TryHelper.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/SystemPopup.h"
#include "Framework/Ui/WaitNetworkPopup.h"
#include "OutGame/Controller/User.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "OutGame/SettingController.h"
#include "Platform/RuntimeEnv.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"

namespace {

// All waits use real time, because game time is paused after a match.
constexpr RealSeconds AuthUserLimit(10);
constexpr RealSeconds ReplyLimit(10);        // For the requests of the previous session.
constexpr RealSeconds ReLoginTime(2);        // The delay before each silent attempt.
constexpr int ConnectTries = 30;             // One second apart.
constexpr int ReLoginTries = 2'147'483'646;  // Then the player is asked. That takes more than a century.

struct Session {
    std::string info;                   // The publisher's credential. It is secret and reusable for later logins.
    std::string token;                  // The last login's.
    RealSeconds begunAt;                // The start or last RestartWait(). The first login may wait for a network.
    Task<bool> login;                   // The current or last login.
    Task<ReceiveMsg<RespSync>> record;  // Its request for the player's record.
    Task<> recovery;                    // The current or last silent re-login loop.
    bool lost = false;                  // There is no usable session.
    Scope listening;
    std::optional<CloseReason> missed;  // A close that arrived while the listeners were removed.
};
Session& Current() { return Service<Session>(); }

bool IsLoggingIn() { return Current().login && !Current().login.Finished(); }

// True for the server's own error codes, for which retrying with the same credential is useless.
bool IsRefusal(int code) { return code > 0 || code < RpcCode::Canceled; }

// ---- the steps of one login; an empty token or false aborts it

Task<std::string> AuthenticateAsKnown(std::string token, int64_t roleId) {
    auto reply = co_await Send(Login_SAuth{.token = token, .roleId = roleId});
    if (!reply.Ok()) Log::Info("~~~~ start sLogin code: {} {}", reply.code, reply.error);
    if (IsRefusal(reply.code)) Service<Preferences>().Delete("s_login_token");
    co_return reply.data.roleToken;
}

Task<std::string> Authenticate() {
    constexpr int banned = -20006, refused = -20007;
    const std::string& token = Current().token;
    auto waited = static_cast<int64_t>((Loop().RealTime() - Current().begunAt).value * 1000);
    auto call = Send(Login_AuthUser{.platform = RuntimeEnv::GAME_SERVER_PLATFORM,
                                    .info = Current().info,
                                    .referrerInfo = token.empty() ? std::to_string(waited) : token});
    try {
        co_await Limit(Start([call]() -> Task<> { co_await call; }), AuthUserLimit);
    } catch (const TimedOut&) {
        Log::Info("authuser timeout");
        co_return "";
    }
    auto reply = co_await call;
    if (reply.Ok()) co_return reply.data.roleToken;
    Log::Info("~~~~ start Login code: {} {}", reply.code, reply.error);
    if (IsRefusal(reply.code)) {
        Log::Warning("{} refuses the login: {}", Sender::Default().options.url, reply.error);
        Current().info.clear();  // The next login asks the publisher again.
    }
    if (reply.code == banned || reply.code == refused) GameErrorHandler::ShowErrorAndQuit(reply.error);
    co_return "";
}

Task<bool> Connect(std::string token) {
    try {
        co_await TryHelper::TryCatchDo({"connect failed", "-1"}, ConnectTries, 1, [token]() -> Task<bool> {
            co_await Until([] { return !GameErrorHandler::IsAsking(); });  // Wait while a dialog shows a refusal.
            Task<bool> connected = Sender::Default().Connect({.token = token, .lang = "zh-Hans"});
            // The server refuses any request before this one, and the game may send some while it connects.
            Current().record = Send(Role_Login{.platform = RuntimeEnv::GAME_SERVER_PLATFORM,
                                               .inviteType = PlatformController::GetMiniGameSharedType()});
            co_return co_await connected;
        });
        co_return true;
    } catch (const std::exception& error) {
        Log::Info("no connection: {}", error.what());
        co_return false;
    }
}

Task<bool> LogIn(bool anew) {
    Log::Info("~~~~ start Login 1");
    if (Current().missed) LoginController::AddListeners();  // Shows why the session ended in the background.
    co_await Until([] { return !GameErrorHandler::IsAsking(); });
    if (anew || Current().info.empty()) Current().info = co_await PlatformController::Login(Vemmel::LoginType::Weak);
    if (Current().info.empty()) {
        Log::Info("Platform login failed");
        co_return false;
    }
    EventLogger::LoginStep("Platform.Login");

    const auto& preferences = Service<Preferences>();
    std::string known = preferences.GetInt("s_login_state") == 1 ? preferences.GetText("s_login_token") : "";
    int roleId = preferences.GetInt("s_login_role_id");
    std::string token = co_await (known.empty() ? Authenticate() : AuthenticateAsKnown(known, roleId));
    if (token.empty()) co_return false;
    Current().token = token;
    EventLogger::LoginStep("AuthUser");

    // Connecting ends the old session. Whoever claims rewards at the start of a day must still see them.
    const RealSeconds limit = Loop().RealTime() + ReplyLimit;
    co_await Until([=] { return !Sender::Default().IsWaiting() || Loop().RealTime() >= limit; });

    auto root = std::make_shared<DataRoot>();  // Screens keep the old data until this is complete.
    Sender::Default().Sync(root);
    LoginController::AddListeners();
    Current().lost = true;  // Connecting ends the old session.
    if (!co_await Connect(token)) co_return false;
    Current().lost = false;
    EventLogger::LoginStep("Connect");

    auto reply = co_await Current().record;
    if (!reply.Ok()) {
        Log::Warning("role_login: {} {}", reply.code, reply.error);
        Current().lost = true;
        co_return false;
    }
    auto earlier = std::exchange(OutGameClient::Instance().root, root);
    bool isSamePlayer = earlier && earlier->role.id == root->role.id;
    Controller::User::KeepMarks(isSamePlayer ? earlier->role.config : GDConfig());
    WaitNetworkPopup::HideWait();
    BusinessHelper::FisrtCreateRole();
    SettingController::UpdateGameLiveInfo();
    SettingController::OnGameLiveStatusChanged();
    EventLogger::LoginStep("Game.Login");
    TimeHelper::Initialize(DateTime::FromUnixMs(reply.time));
    const GDRole& role = root->role;
    Log::Info("role {} uId {} platformId {}", role.id, role.uId, role.platformId);
    Log::Info("Game Version: {}", PlatformController::GetVersionString());
    co_return true;
}

void Recover();

// Before the first successful login there is nothing to recover: the start-up retries by itself.
Task<> RecoverAfter(Task<bool> login) {
    co_await Until([login] { return login.Finished(); });
    if (Current().lost && OutGameClient::IsLoggedIn()) Recover();
    try {
        co_await login;
    } catch (const std::exception& error) {  // The screen that asked for it may have closed.
        Log::Info("the login failed: {}", error.what());
    }
}

Task<bool> Join(bool anew) {
    if (IsLoggingIn()) return Current().login;
    Current().login = LogIn(anew);
    RecoverAfter(Current().login).Detach();
    return Current().login;
}

// ---- silent re-login after the session was lost

Task<> TryUntilLoggedIn() {
    for (int tries = 1;; ++tries) {
        if (tries > ReLoginTries) {
            co_await SystemPopup::OkWait("popup_close_offline_title", "popup_close_offline");
            tries = 1;
        }
        Log::Info("_tryReLogin: {}", tries);
        co_await Delay(ReLoginTime);
        try {
            // Another login may have succeeded meanwhile; logging in again would end its session.
            if ((!Current().lost && !IsLoggingIn()) || co_await Join(false)) break;
        } catch (const std::exception& error) {
            Log::Info("{}", error.what());
        }
        Log::Info("_tryReLogin fail");
    }
    Log::Info("_tryReLogin success");
    EventManager::emit(GlobalSignal::Event_NetReconnectOk);
}

void Recover() {
    Current().lost = true;
    Task<>& recovery = Current().recovery;
    if (IsLoggingIn() || (recovery && !recovery.Finished())) return;  // RecoverAfter() checks again.
    recovery = TryUntilLoggedIn();
    recovery.Detach();
}

void OnClose(const CloseReason& reason) {
    struct Known {
        std::string_view part, title, text;
    };
    constexpr Known known[] = {
        {"kick", "popup_close_kicked_title", "popup_close_kicked"},
        {"other login", "popup_close_duplicated_title", "popup_close_duplicated"},
        {"redirect", "popup_close_duplicated_title", "popup_close_duplicated"},
        {"stopped", "popup_close_stopped_title", "popup_close_stopped"},
        {"服务器正在停机维护中", "popup_close_maintenance_title", ""},
        {"session busy", "popup_close_busy_title", "popup_close_busy"},
    };
    Log::Info("Socket OnClose: {}", reason.error);
    for (const Known& one : known) {
        if (!reason.error.contains(one.part)) continue;
        std::string text = one.text.empty() ? reason.error : std::string(one.text);
        return GameErrorHandler::ShowErrorAndQuit(std::string(one.title), text);
    }
    Recover();
}

}  // namespace

Task<bool> LoginController::Login() { return Join(true); }

void LoginController::RestartWait() { Current().begunAt = Loop().RealTime(); }

void LoginController::HandleErrorCode(int code) {
    if (code == RpcCode::Canceled) Recover();
}

Task<bool> LoginController::IsPingOk(int timeoutSec) {
    auto answered = []() -> Task<> {
        auto login = OutGameClient::Instance().root;
        auto reply = co_await Send(Role_Ping{});
        HandleErrorCode(reply.code);
        if (!reply.Ok()) co_await Until([login] { return OutGameClient::Instance().root != login; });
    };
    try {
        co_await Limit(answered(), RealSeconds(timeoutSec));
        co_return true;
    } catch (const TimedOut&) {
        co_return false;
    }
}

Task<> LoginController::WaitForServer() {
    constexpr int QuietSeconds = 1, PingSeconds = 10;
    for (int seconds = QuietSeconds; !co_await Blocker::Block(IsPingOk(seconds)); seconds = PingSeconds)
        WaitNetworkPopup::ShowWait();
    WaitNetworkPopup::HideWait();
}

void LoginController::AddListeners() {
    Scope& listening = Current().listening;
    listening.End();
    Sender& sender = Sender::Default();
    listening.Listen(sender.OnMsg, [](const ServerMsg& msg) { HandleErrorCode(msg.code); });
    listening.Listen(sender.OnClose, OnClose);
    listening.Listen(sender.OnPreconnect, [](const ConnectAttempt& attempt) {
        Log::Info("~~~~~OnPreconnect: {}", attempt.times);
        WaitNetworkPopup::ShowWait();
    });
    listening.Listen(sender.OnConnected, [](const std::string& address) {
        Log::Info("~~~~~OnConnected: url: {}", address);
        WaitNetworkPopup::HideWait();
    });
    if (auto missed = std::exchange(Current().missed, {})) OnClose(*missed);
}

void LoginController::RemoveListeners() {
    Scope& listening = Current().listening;
    listening.End();
    listening.Listen(Sender::Default().OnClose, [](const CloseReason& reason) { Current().missed = reason; });
    listening.Listen(Sender::Default().OnConnected, [](const std::string&) { WaitNetworkPopup::HideWait(); });
}
