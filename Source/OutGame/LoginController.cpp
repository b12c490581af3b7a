#include "OutGame/LoginController.h"

#include "Engine/Preferences.h"
#include "Framework/Signals.h"
#include "Framework/TimeHelper.h"
#include "Framework/TryHelper.h"
#include "Framework/Ui/WaitNetworkPopup.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/OutGameNotiHandler.h"
#include "OutGame/PlatformController.h"
#include "OutGame/SettingController.h"
#include "Platform/DeveloperServices.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"

namespace {

constexpr const char* PlatformName = "vemmel-mix";

struct Session {
    std::string info;    // the publisher's word for the player; a secret, good for further logins
    Task<bool> login;    // the one under way, or the last
    bool recovering = false;
    Scope listening;
    std::optional<CloseReason> missed;  // while nobody listened
};
Session& Current() { return Service<Session>(); }

bool IsLoggingIn() { return Current().login && !Current().login.Finished(); }

bool IsRefusal(int code) { return code > 0 || code < RpcCode::Canceled; }  // the server's own: the same words won't do again

// ---- one login, step by step; an empty token or false ends it

Task<std::string> AuthenticateAsKnown(std::string token, int64_t roleId) {
    auto reply = co_await Send(Login_SAuth{.token = token, .roleId = roleId});
    if (!reply.Ok()) Log::Info("~~~~ start sLogin code: {} {}", reply.code, reply.error);
    if (IsRefusal(reply.code)) Service<Preferences>().Delete("s_login_token");
    co_return reply.data.roleToken;
}

Task<std::string> Authenticate() {
    constexpr int banned = -20006, refused = -20007;
    auto call = Send(Login_AuthUser{.platform = PlatformName, .info = Current().info});
    try {
        co_await Limit(Start([call]() -> Task<> { co_await call; }), GameSeconds(10));
    } catch (const TimedOut&) {
        Log::Info("authuser timeout");
        co_return "";
    }
    auto reply = co_await call;
    if (reply.Ok()) co_return reply.data.roleToken;
    Log::Info("~~~~ start Login code: {} {}", reply.code, reply.error);
    if (IsRefusal(reply.code)) Current().info.clear();  // the next login begins at the publisher
    if (reply.code == banned || reply.code == refused) GameErrorHandler::ShowErrorAndQuit(reply.error);
    co_return "";
}

Task<bool> Connect(std::string token) {
    try {
        co_await TryHelper::TryCatchDo({"connect failed", "-1"}, 30, 1, [token]() -> Task<bool> {
            co_await Until([] { return !GameErrorHandler::IsAsking(); });  // the server has said why not
            co_return co_await Sender::Default().Connect({.token = token, .lang = "zh-Hans"});
        });
        co_return true;
    } catch (const std::exception& error) {
        Log::Info("no connection: {}", error.what());
        co_return false;
    }
}

Task<bool> LogIn(bool anew) {
    Log::Info("~~~~ start Login 1");
    co_await Until([] { return !GameErrorHandler::IsAsking(); });
    if (anew || Current().info.empty()) Current().info = co_await PlatformController::Login(Vemmel::LoginType::Weak);
    EventLogger::LoginStep("Platform.Login");

    const auto& kept = Service<Preferences>();
    std::string known = kept.GetInt("s_login_state") == 1 ? kept.GetText("s_login_token") : "";
    std::string token = co_await (known.empty() ? Authenticate() : AuthenticateAsKnown(known, kept.GetInt("s_login_role_id")));
    if (token.empty()) co_return false;
    EventLogger::LoginStep("AuthUser");

    auto root = std::make_shared<DataRoot>();  // screens keep the old one until this is whole
    Sender::Default().Sync(root);
    Current().missed.reset();
    LoginController::AddListeners();
    if (!co_await Connect(token)) co_return false;
    EventLogger::LoginStep("Connect");

    auto reply = co_await Send(Role_Login{.platform = PlatformName, .inviteType = PlatformController::GetMiniGameSharedType()});
    if (!reply.Ok()) {
        Log::Warning("role_login: {} {}", reply.code, reply.error);
        co_return false;
    }
    OutGameClient::Instance().root = root;
    Service<KalduneAccount>().onNotify = &OutGameNotiHandler::OnNotify;
    WaitNetworkPopup::HideWait();
    BusinessHelper::FisrtCreateRole();
    SettingController::UpdateGameLiveInfo();
    SettingController::OnGameLiveStatusChanged();
    EventLogger::LoginStep("Game.Login");
    TimeHelper::Initialize(DateTime::FromUnixMs(reply.time));
    Log::Info("role {} uId {} platformUId {} platformId {}", root->role.id, root->role.uId, root->role.platformUId, root->role.platformId);
    Log::Info("Game Version: {}", PlatformController::GetVersionString());
    co_return true;
}

Task<bool> Join(bool anew) {
    if (!IsLoggingIn()) Current().login = LogIn(anew);
    return Current().login;
}

// ---- the way back after the session was lost

Task<> Recover() {
    auto& session = Current();
    if (session.recovering) co_return;
    session.recovering = true;
    std::shared_ptr<void> over(nullptr, [&](void*) { session.recovering = false; });
    for (int tries = 1;; ++tries) {
        Log::Info("_tryReLogin: {}", tries);
        co_await Delay(GameMs(2000));
        try {
            if (co_await Join(false)) break;
        } catch (const std::exception& error) {
            Log::Info("{}", error.what());
        }
        Log::Info("_tryReLogin fail");
    }
    Log::Info("_tryReLogin success");
    EventManager::emit(GlobalSignal::Event_NetReconnectOk);
}

void OnClose(const CloseReason& reason) {
    struct Known { std::string_view part, title, text; };
    constexpr Known known[] = {
        {"kick", "掉线", "已离线，请重新登录！！！"},
        {"other login", "账号重复登录", "您的账号在其他地方重复登录，点击退出！！！"},
        {"redirect", "账号重复登录", "您的账号在其他地方重复登录，点击退出！！！"},
        {"stopped", "游戏维护", "游戏维护中，点击退出！！！"},
        {"服务器正在停机维护中", "提示", ""},
        {"session busy", "游戏拥挤", "当前登陆人数过多，服务器拥挤，请稍后再试！！！"},
    };
    Log::Info("Socket OnClose: {}", reason.error);
    for (const Known& one : known) {
        if (reason.error.contains(one.part)) {
            return GameErrorHandler::ShowErrorAndQuit(std::string(one.title), one.text.empty() ? reason.error : std::string(one.text));
        }
    }
    if (!IsLoggingIn()) Recover().Detach();  // else that login finds out by itself
}

}  // namespace

Task<bool> LoginController::Login() { return Join(true); }

void LoginController::HandleErrorCode(int code) {
    if (code == RpcCode::Canceled && !IsLoggingIn()) Recover().Detach();
}

Task<bool> LoginController::IsPingOk(int timeoutSec) {
    auto answered = []() -> Task<> {
        auto login = OutGameClient::Instance().root;
        auto reply = co_await Send(Role_Ping{});
        HandleErrorCode(reply.code);
        if (!reply.Ok()) co_await Until([login] { return OutGameClient::Instance().root != login; });
    };
    try {
        co_await Limit(answered(), GameSeconds(timeoutSec));
        co_return true;
    } catch (const TimedOut&) {
        co_return false;
    }
}

void LoginController::AddListeners() {
    Scope& listening = Current().listening;
    listening.End();
    Sender& sender = Sender::Default();
    listening.Listen(sender.OnMsg, [](const ServerMsg& msg) { HandleErrorCode(msg.code); });
    listening.Listen(sender.OnClose, OnClose);
    listening.Listen(sender.OnPreconnect, [](int times) {
        Log::Info("~~~~~OnPreconnect: {}", times);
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
}
