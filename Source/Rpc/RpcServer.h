// The server side of the RPC transport. It keeps one session per role across reconnects, and delivers commands, replies
// and pushes exactly once and in order.
//     auto rpc = Make<RpcServer>(RpcRules{.open = ..., .answer = ...});
//     rpc->Serve(*webServer);
//     rpc->Push(role, LevelUpNotify{.lv = 5});
#pragma once

#include "Engine/Web/WebServer.h"
#include "Rpc/Messages.h"

struct RpcCall {
    int64_t role = 0;  // The session's role. It is 0 over HTTP, which is anonymous and may only serve a login.
    std::string cmd;
    std::string_view body;
    int64_t session = 0;  // Differs for each session and survives reconnects. It is 0 for a call outside any session.
};

struct RpcAnswer {
    int code = 0;  // A negative code ends the client's session.
    std::string error;
    std::string body{EmptyRecord};  // Encoded as Kiv.
};

struct RpcLogin {
    int64_t role = 0;                       // 0 if the token is refused.
    int64_t number = 0;                     // The same for all sessions of one client.
    std::string refusal = "not logged in";  // The client's login code recognises certain texts.
};

struct RpcRules {
    std::function<RpcLogin(const std::string& token)> open;          // Called for each connection.
    std::function<std::optional<RpcAnswer>(const RpcCall&)> answer;  // Returns nothing for one-way commands.
    bool holdsMessages = false;  // Replies and pushes wait for Release(), so that their effects can be saved first.
};

class RpcServer final : public Object {
  public:
    explicit RpcServer(RpcRules rules);

    // Unpacked. A longer message ends the session. Commands without a session only log in, and are shorter.
    static constexpr size_t MaxMessageBytes = 64 * 1024, MaxLoginBytes = 4 * 1024;
    // Of unacknowledged messages to one client. A client further behind loses its session.
    static constexpr size_t MaxKeptBytes = 2 * 1024 * 1024;

    void Serve(WebServer& server);
    void Accept(Own<WebSocket> socket, const HttpRequest& request);
    HttpReply Answer(const HttpRequest& request);

    // Does nothing if the role has no session.
    void Push(int64_t role, const std::string& name, std::string_view body);
    template <class T>
    void Push(int64_t role, const T& push) {
        Push(role, WireName<T>(), KivUtils::O2D(push));
    }
    void End(int64_t role, const std::string& why);                  // For `why`, see RpcLogin::refusal.
    void Release(const std::function<bool(int64_t role)>& isReady);  // Sends the held messages of these roles.
    bool HasSession(int64_t role) const { return sessions.contains(role); }
    bool IsConnected(int64_t role) const;

    // For tests.
    void Disconnect(int64_t role);  // Keeps the session.
    bool withholdsAcks = false;     // Makes clients keep their requests and resend them after a reconnect.

  private:
    struct Session;
    struct Leaving {
        Own<WebSocket> socket;
        RealSeconds until;
    };

    void Update();
    void Receive(const std::shared_ptr<Session>& session, std::string_view bytes);
    void Send(Session& session, ServerMsg msg);
    void Refuse(Own<WebSocket> socket, const std::string& encoding, const std::string& why);

    RpcRules rules;
    std::unordered_map<int64_t, std::shared_ptr<Session>> sessions;  // Keyed by role.
    int64_t lastSession = 0;
    std::vector<Leaving> leaving;  // Refused connections, kept open until the client has read the reason.
    Subscription update;
};
