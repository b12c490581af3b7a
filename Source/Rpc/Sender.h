// Requests to the game server, and what it says by itself. A command is a record with its reply, and called as it is:
//     struct Unit_Upgrade {
//         using Reply = RespSync;             // without one, nothing is answered and Send returns nothing
//         static constexpr bool Http = true;  // only those that need no login
//         int configId = 0;
//     };
//     auto reply = co_await Send(Unit_Upgrade{.configId = 5});
//     if (!reply.Ok()) Toast::Show(reply.error);
//     scope.Add(Sender::Default().On<LevelUpNotify>({this, &Lobby::OnLevelUp}));
// Whoever waits for a reply goes on after the player's data has it and everybody was told.
#pragma once

#include "Engine/Action.h"
#include "Engine/Task.h"
#include "Engine/Web/Http.h"
#include "Rpc/Messages.h"

template <class T>
struct ReceiveMsg {
    int code = 0;       // 0 is success; see RpcCode for those below 0
    std::string error;  // to be shown
    T data;
    int64_t time = 0;  // the server's, in milliseconds since 1970

    bool Ok() const { return code == 0; }
};

struct CmdOption {                // of one call; hardly any needs one
    std::optional<bool> useHttp;  // none: as the command says
    RealSeconds httpTimeout;      // 0: that of the start-up options
    HttpHeaders httpHeaders;
};

struct SendMsg {  // a command by its name, as the two channels take it
    std::string cmd;
    int64_t c = 0;  // a number and a text of the caller's own
    std::string hint;
    std::string body{EmptyRecord};
    bool useHttp = false;
    HttpHeaders headers;  // these two only over HTTP
    RealSeconds timeout;
};

struct StartupOptions {
    bool debug = false;  // log every message, without its secrets
    std::string url;     // "https://..."; what is not encrypted goes to this machine only

    RealSeconds connectTimeoutTotal{10};
    RealSeconds connectTimeoutOnce{3};
    RealSeconds connectRetryMinInterval{1};
    RealSeconds heartbeatInterval{5};
    RealSeconds heartbeatTimeout{10};  // of silence; then the link is made anew
    RealSeconds httpTimeout{15};
    int maxSendOnce = 10;  // messages in one pump; 0 is a hundred
    int maxRecvOnce = 10;
    std::function<int()> networkState;  // 0: no network; another kind than before needs a new link
};

struct ConnectOptions {
    std::string token;  // the role's, from the login
    std::string encoding = "x";
    std::string url;  // none: the one of the start-up options
    std::string lang, sid2;
    std::string connVer;  // "2": a heartbeat comes first on every link
};

struct CloseReason {
    int code = 0;
    std::string error;
};

class MsgConnClient;

class Sender final : public Object {
  public:
    Sender();
    static Sender& Default();  // the client's own; a test may make others

    StartupOptions options;

    // Answers every request of the session in the place of a server, within the call. For programs that play without
    // one.
    std::function<ServerMsg(const std::string& cmd, std::string_view body)> answer;

    // A new session. False when there is no link in time; it is kept up from then on, until OnClose.
    Task<bool> Connect(ConnectOptions options);
    void Interrupt();  // makes the link anew
    void Close();      // the session ends with {-1, "destroy"}

    Event<int> OnPreconnect;                // number of the try
    Event<const std::string&> OnConnected;  // the address
    Event<const CloseReason&> OnClose;      // the session is over
    Event<const ServerMsg&> OnMsg;          // everything that arrives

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
    void SendOneWay(const SendMsg& msg);  // never over HTTP

    // Pushes, by the name of their record. Those that carry a code other than 0 are passed over.
    template <class T>
    Subscription On(std::type_identity_t<Action<const T&>> listener) {
        return Listen(WireName<T>(), [listener](const ServerMsg& msg) {
            if (msg.code == 0) listener(KivUtils::D2O<T>(msg.body ? ViewOf(*msg.body) : EmptyRecord));
        });
    }
    // The next one only, whatever its code.
    template <class T>
    Task<ReceiveMsg<T>> Once() {
        return Typed<T>(Next(WireName<T>()));
    }

    // From now on everything that arrives is merged into this record.
    template <class T>
    void Sync(std::shared_ptr<T> root) {
        merge = [root](std::string_view body) { KivUtils::D2O(body, *root); };
    }

    int64_t ServerTime() const;  // in milliseconds since 1970; the device's until the server has told

  private:
    template <class T>
    static Task<ReceiveMsg<T>> Typed(Task<ServerMsg> call) {
        ServerMsg msg = co_await std::move(call);
        ReceiveMsg<T> reply{.code = msg.code, .error = std::move(msg.error), .data = {}, .time = msg.time};
        try {
            if (msg.body) KivUtils::Read(ViewOf(*msg.body), TypeOf<T>(), &reply.data);
        } catch (const std::exception& error) {
            reply = {.code = RpcCode::Unknown, .error = error.what(), .data = {}};
        }
        co_return reply;
    }

    Task<ServerMsg> Post(SendMsg request);
    Task<ServerMsg> Next(std::string name);
    Subscription Listen(const std::string& name, Action<const ServerMsg&> listener);
    void Dispatch(const ServerMsg& msg);
    void OnEnd() override;

    Own<MsgConnClient> client;
    std::unordered_map<std::string, Event<const ServerMsg&>> listeners;
    std::function<void(std::string_view)> merge;
    int lastPost = 0;
    int64_t serverTime = 0;  // when it was last told
    RealSeconds toldAt;
};

template <class C>
auto Send(const C& command, CmdOption option = {}) {
    return Sender::Default().Send(command, std::move(option));
}
