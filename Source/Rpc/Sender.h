// Sends requests to the game server and receives its pushes. A command is a record that names its reply type:
//     struct Unit_Upgrade {
//         using Reply = RespSync;             // Without it the command is one-way and Send returns void.
//         static constexpr bool Http = true;  // Only for commands that need no login.
//         int configId = 0;
//     };
//     auto reply = co_await Send(Unit_Upgrade{.configId = 5});
//     if (!reply.Ok()) Toast::Show(reply.error);
//     scope.Add(Sender::Default().On<LevelUpNotify>({this, &Lobby::OnLevelUp}));
// The caller resumes after the reply has been merged into the player's data and all listeners have been notified.
#pragma once

#include <set>

#include "Engine/Action.h"
#include "Engine/Task.h"
#include "Engine/Web/Http.h"
#include "Rpc/Messages.h"

template <class T>
struct ReceiveMsg {
    int code = 0;       // 0 means success; RpcCode lists the negative codes.
    std::string error;  // A text for the player.
    T data;
    int64_t time = 0, receiveTime = 0;  // The server's Unix time in milliseconds.
    int64_t rtt = 0;                    // The milliseconds from the request to this reply.

    bool Ok() const { return code == 0; }
};

struct CmdOption {                // Rarely needed options of a single call.
    std::optional<bool> useHttp;  // Overrides the command's own choice.
    RealSeconds httpTimeout;      // 0 uses StartupOptions::httpTimeout.
    HttpHeaders httpHeaders;
};

struct SendMsg {  // An untyped command, as the WebSocket and HTTP channels take it.
    std::string cmd;
    int64_t c = 0;  // `c` and `hint` are values of the caller's choice.
    std::string hint;
    std::string body{EmptyRecord};
    bool useHttp = false;
    HttpHeaders headers;  // `headers` and `timeout` apply only to HTTP.
    RealSeconds timeout;
};

struct StartupOptions {
    bool debug = false;  // Logs every message, without secrets.
    std::string url;     // "https://..."; plain HTTP is allowed only on loopback.
    // Sent with every HTTP request. "Rux-Encoding" also selects the encoding of the bodies; see Encryptor.h.
    HttpHeaders httpHeaders{{"Rux-Encoding", "x"}, {"Content-Type", "application/octet-stream"}};

    RealSeconds connectTimeoutTotal{10};
    RealSeconds connectTimeoutOnce{3};
    RealSeconds connectRetryMinInterval{1};
    RealSeconds heartbeatInterval{5};
    RealSeconds heartbeatTimeout{10};  // After this much silence the client reconnects.
    RealSeconds httpTimeout{15};
    int maxSendOnce = 10;  // Messages per update; 0 means 100.
    int maxRecvOnce = 10;
    std::function<int()> networkState;  // Returns the network type, or 0 when offline. A change causes a reconnect.
};

struct ConnectOptions {
    std::string token;  // The role token from the login.
    std::string encoding = "x";
    std::string url;  // If empty, it is derived from StartupOptions::url.
    std::string lang, sid2;
    std::string connVer;  // With "2", every connection starts with a heartbeat.
};

struct CloseReason {
    int code = 0;
    std::string error;
};

struct ConnectAttempt {
    int times = 0;    // Counted from 1 for each connect or reconnect.
    std::string url;  // A listener may change it. Its query holds the role token, so never log it.
};

struct ServerEvent {  // A message on its way to the listeners of its command or push.
    const ServerMsg& msg;
    bool cancel = false;  // Set by a listener to leave out those after it.
};

class MsgConnClient;

class Sender final : public Object {
  public:
    Sender();
    static Sender& Default();  // The client's sender. Tests may create others.

    StartupOptions options;

    // If set, it answers every session request synchronously in place of a server. Tools that run without a server use
    // it.
    std::function<ServerMsg(const std::string& cmd, std::string_view body)> answer;

    // Starts a new session, and returns false if no connection is made in time. The session then reconnects by itself
    // until OnClose.
    Task<bool> Connect(ConnectOptions options);
    void Interrupt();        // Forces a reconnect.
    void Close();            // Ends the session with {-1, "destroy"}. Replies that are still missing are lost.
    bool IsWaiting() const;  // For the reply to a session request.

    Event<ConnectAttempt&> OnPreconnect;
    Event<const std::string&> OnConnected;  // Receives the address.
    Event<const CloseReason&> OnClose;      // The session has ended.
    Event<const ServerMsg&> OnMsg;          // Receives every incoming message.

    template <class C>
    auto Send(const C& command, CmdOption option = {}) {
        SendMsg msg{.cmd = WireName<C>(), .body = KivUtils::O2D(command), .useHttp = option.useHttp.value_or(requires {
                        C::Http;
                    }), .headers = std::move(option.httpHeaders), .timeout = option.httpTimeout};
        if constexpr (requires { typename C::Reply; })
            return Typed<typename C::Reply>(SendAsync(std::move(msg)));
        else
            SendOneWay(msg);
    }
    Task<ServerMsg> SendAsync(SendMsg msg);
    void SendOneWay(const SendMsg& msg);  // Never uses HTTP.

    // Subscribes to the pushes of type T. Pushes with a non-zero code are skipped.
    template <class T>
    Subscription On(std::type_identity_t<Action<const T&>> listener) {
        return Listen(WireName<T>(), [listener](const ServerEvent& event) {
            const auto& [code, body] = std::tie(event.msg.code, event.msg.body);
            if (code == 0) listener(KivUtils::D2O<T>(body ? ViewOf(*body) : EmptyRecord));
        });
    }
    // Subscribes to the replies of a command, or to a push, by its wire name.
    Subscription Listen(const std::string& name, Action<ServerEvent&> listener);
    // Waits for the next push of type T, whatever its code.
    template <class T>
    Task<ReceiveMsg<T>> Once() {
        return Typed<T>(Next(WireName<T>()));
    }

    // Merges every incoming message into this record from now on, or without `syncAllCmd` only those of `syncCmds`.
    template <class T>
    void Sync(std::shared_ptr<T> root) {
        merge = [root](std::string_view body) { KivUtils::D2O(body, *root); };
    }
    bool syncAllCmd = true;
    std::set<std::string> syncCmds{"respsync"};

    int64_t ServerTime() const;  // Unix time in milliseconds. It is the device's time until the first message arrives.

  private:
    template <class T>
    static Task<ReceiveMsg<T>> Typed(Task<ServerMsg> call) {
        ServerMsg msg = co_await std::move(call);
        ReceiveMsg<T> reply{.code = msg.code,
                            .error = std::move(msg.error),
                            .data = {},
                            .time = msg.time,
                            .receiveTime = msg.receiveTime.value_or(0),
                            .rtt = msg.rtt.value_or(0)};
        try {
            if (msg.body) KivUtils::Read(ViewOf(*msg.body), TypeOf<T>(), &reply.data);
        } catch (const std::exception& error) {
            reply = {.code = RpcCode::Unknown, .error = error.what(), .data = {}};
        }
        co_return reply;
    }

    Task<ServerMsg> Post(SendMsg request);
    Task<ServerMsg> Next(std::string name);
    void Dispatch(const ServerMsg& msg);
    void OnEnd() override;

    Own<MsgConnClient> client;
    std::unordered_map<std::string, Event<ServerEvent&>> listeners;
    std::function<void(std::string_view)> merge;
    int lastPost = 0;
    int64_t serverTime = 0;  // The server's time at the last synchronisation.
    RealSeconds syncedAt;
};

template <class C>
auto Send(const C& command, CmdOption option = {}) {
    return Sender::Default().Send(command, std::move(option));
}
