// The game server's end of the wire. It keeps a session for each role over as many links as it takes, hands over every
// command once and in order, and sees to it that replies and pushes arrive the same way.
//     auto rpc = Make<RpcServer>(RpcRules{.roleOf = ..., .answer = ...});
//     rpc->Serve(*webServer);
//     rpc->Push(role, LevelUpNotify{.lv = 5});
#pragma once

#include "Engine/Web/WebServer.h"
#include "Rpc/Messages.h"

struct RpcCall {
    int64_t role = 0;  // whose session; 0 over HTTP, where nobody is known and only a login may be answered
    std::string cmd;
    std::string_view body;
};

struct RpcAnswer {
    int code = 0;  // below 0 ends the client's session
    std::string error;
    std::string body{EmptyRecord};  // in Kiv
};

struct RpcRules {
    std::function<int64_t(const std::string& token)> roleOf;         // 0: no valid token
    std::function<std::optional<RpcAnswer>(const RpcCall&)> answer;  // none for commands that expect nothing
};

class RpcServer final : public Object {
  public:
    explicit RpcServer(RpcRules rules);

    void Serve(WebServer& server);
    void Accept(Own<WebSocket> socket, const HttpRequest& request);
    HttpReply Answer(const HttpRequest& request);

    // To the role's session, if it has one.
    void Push(int64_t role, const std::string& name, std::string_view body);
    template <class T>
    void Push(int64_t role, const T& push) {
        Push(role, WireName<T>(), KivUtils::O2D(push));
    }
    void End(int64_t role, const std::string& why);  // see the client's login for texts that it knows
    bool HasSession(int64_t role) const { return sessions.contains(role); }

    // For tests.
    void DropLink(int64_t role);  // the session stays
    bool withholdsAcks = false;   // so that clients keep their requests, and send them again on the next link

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
    std::unordered_map<int64_t, std::shared_ptr<Session>> sessions;  // by role
    std::vector<Leaving> leaving;                                    // told that it is over; it is for them to close
    Subscription update;
};
