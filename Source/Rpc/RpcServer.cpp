/*
 * Runs numbered, acknowledged message streams over WebSocket connections that may come and go, and
 * answers single commands over HTTP. Accept() ties a connection to a new or restored session,
 * Receive() checks the order of requests and hands them to `rules.answer`, and Send() numbers,
 * keeps and transmits what goes back. A message stays in `kept` until the client acknowledges it,
 * so that a reconnect can repeat it. Update() applies the time limits and sends overdue
 * acknowledgements.
 */
#include "Rpc/RpcServer.h"

#include "Engine/Numbers.h"
#include "Engine/Utf8.h"
#include "Rpc/Encryptor.h"
#include "Rpc/KivBytes.h"

namespace {

constexpr RealSeconds Silence{15};  // A connection without a heartbeat for this long is dropped.
constexpr RealSeconds Absence{60};  // A session without a connection for this long is discarded.
constexpr RealSeconds AckDelay{1};  // How long an acknowledgement waits for a message to ride on.
constexpr RealSeconds LeaveTime{2};
constexpr size_t MaxLeaving = 32;  // Refused connections must not take up the places of players.
constexpr int ServerError = 500;   // The code of a command that threw an unexpected exception.

RealSeconds Now() { return Loop().RealTime(); }

std::string Encode(std::string_view encoding, ServerMsg msg) {
    msg.time = Loop().UtcMicroseconds() / 1000;
    return Encryptor::Encrypt(encoding, KivUtils::O2D(msg));
}

}  // namespace

// `kept` holds consecutive numbers that end at `lastSent`, so a message's number follows from its
// position. `socket` is null between connections.
struct RpcServer::Session {
    int64_t role, login, id;
    ConnParam param;
    std::string encoding;
    Own<WebSocket> socket;
    RealSeconds lastReceivedAt = Now(), ackAt{INFINITY};
    int lastReceived = 0, lastSent = 0;
    std::deque<std::string> kept;  // Unacknowledged messages, oldest first.
    size_t keptBytes = 0;
    size_t held = 0;  // This many messages at the end of `kept` have not been released yet.

    void Confirm(int ack) {
        // With `lastSent` 10 and four kept messages the oldest is number 7, so an `ack` of 8
        // removes 7 and 8. Held messages stay whatever the client claims, because they have not
        // been sent.
        for (int oldest = lastSent - static_cast<int>(kept.size()) + 1; oldest <= ack && kept.size() > held; ++oldest) {
            keptBytes -= kept.front().size();
            kept.pop_front();
        }
    }
};

RpcServer::RpcServer(RpcRules rules)
    : rules(std::move(rules)), update(Loop().On(Phase::Early, {this, &RpcServer::Update})) {}

void RpcServer::Serve(WebServer& server) {
    server.OnSocket("/agent", [self = Ref(this)](Own<WebSocket> socket, HttpRequest request) {
        if (self) self->Accept(std::move(socket), request);
    });
    server.On("/", [self = Ref(this)](HttpRequest request) -> Task<HttpReply> {
        co_return self ? self->Answer(request) : HttpReply{.status = 503};
    });
}

// ---- Connections ---------------------------------------------------------------------------------------------------

void RpcServer::Accept(Own<WebSocket> socket, const HttpRequest& request) {
    std::string encoding = request.Query("e");
    ConnParam param;
    RpcLogin login;
    try {
        KivUtils::J2O(request.Query("p"), param);
        login = rules.open(param.roleToken);
    } catch (const std::exception&) {
    }
    // If the parameters can't be decoded or `rules.open` throws, `login` still has its defaults,
    // so role 0 leads here with the default refusal.
    if (!login.role) return Refuse(std::move(socket), encoding, login.refusal);

    auto known = sessions.find(login.role);
    bool isSameClient = known != sessions.end() && known->second->login == login.number;
    // An older attempt, which the client has abandoned. It may even arrive after the client's next session began.
    if (isSameClient && param.connId <= known->second->param.connId) return;
    bool isSameSession = isSameClient && known->second->param.sessId == param.sessId;
    if (param.isRestore && !isSameSession) return Refuse(std::move(socket), encoding, "session expired");
    if (!isSameSession) End(login.role, "other login");

    auto& session = sessions[login.role];
    // Restoring keeps the counters and the unacknowledged messages, and `ack` tells which of those
    // arrived. Otherwise the counters start at 0 under a new id.
    if (param.isRestore)
        session->Confirm(ParseNumber<int>(request.Query("ack")).value_or(0));
    else
        session = std::make_shared<Session>(login.role, login.number, ++lastSession);
    session->param = param;
    session->encoding = encoding;
    session->lastReceivedAt = Now();
    session->socket = std::move(socket);
    // The session owns the socket and the socket holds this handler, so a strong pointer here
    // would keep both alive.
    session->socket->received.Add([this, weak = std::weak_ptr(session)](std::string_view bytes) {
        if (auto session = weak.lock()) Receive(session, bytes);
    });
    auto lost = [weak = std::weak_ptr(session)](const std::string&) {
        if (auto session = weak.lock()) session->socket.Reset();
    };
    session->socket->failed.Add(lost);
    session->socket->closed.Add(lost);
    // Unacknowledged messages go out again in their old order, except for the held tail: with five
    // kept and two held, the first three are sent.
    for (size_t i = 0; i < session->kept.size() - session->held; ++i) session->socket->Send(session->kept[i]);
}

void RpcServer::Refuse(Own<WebSocket> socket, const std::string& encoding, const std::string& why) {
    socket->Send(Encode(encoding, {.cmd = SysCmd::Fatal, .code = RpcCode::AuthError, .error = why, .body = {}}));
    leaving.push_back({std::move(socket), Now() + LeaveTime});
    // The oldest entry comes first. With 33 entries, index 33 - 32 - 1 = 0 gets a deadline of
    // zero, so the next Update() cuts it.
    if (leaving.size() > MaxLeaving) leaving[leaving.size() - MaxLeaving - 1].until = {};
}

void RpcServer::End(int64_t role, const std::string& why) {
    auto found = sessions.find(role);
    if (found == sessions.end()) return;
    // Taken out of the map first, but kept alive here because Refuse() still needs its socket and
    // encoding.
    auto session = std::move(found->second);
    sessions.erase(found);
    if (session->socket) Refuse(std::move(session->socket), session->encoding, why);
}

bool RpcServer::IsConnected(int64_t role) const {
    auto found = sessions.find(role);
    return found != sessions.end() && found->second->socket;
}

void RpcServer::Disconnect(int64_t role) {
    if (auto found = sessions.find(role); found != sessions.end()) found->second->socket.Reset();
}

void RpcServer::Update() {
    std::erase_if(leaving, [](const Leaving& one) {
        if (Now() >= one.until) one.socket->Cut();
        return Now() >= one.until;
    });
    // Both limits count from the last received bytes. A silent connection goes after 15 seconds
    // and its session after 60, which leaves the client about 45 seconds to restore it.
    std::erase_if(sessions, [](const auto& entry) {
        Session& session = *entry.second;
        if (session.socket && Now() > session.lastReceivedAt + Silence) session.socket.Reset();
        return Now() > session.lastReceivedAt + Absence;
    });
    if (withholdsAcks) return;
    for (auto& [role, session] : sessions) {
        if (session->socket && Now() >= session->ackAt) Send(*session, {.cmd = SysCmd::Ack, .body = {}});
    }
}

// ---- Messages ------------------------------------------------------------------------------------------------------

void RpcServer::Receive(const std::shared_ptr<Session>& session, std::string_view bytes) {
    session->lastReceivedAt = Now();
    if (bytes.size() < 2) return session->socket->Send(std::string(bytes));

    ClientMsg msg;
    try {
        KivUtils::D2O(Encryptor::Decrypt(session->encoding, bytes, MaxMessageBytes), msg);
    } catch (const std::exception& error) {
        return End(session->role, error.what());
    }
    // Runs before the duplicate check, since a repeated request can still bring a newer
    // acknowledgement. A missing one counts as 0 and confirms nothing, because numbers start at 1.
    session->Confirm(msg.ack.value_or(0));
    if (msg.cmd == SysCmd::Ack) return session->socket->Send(std::string(1, 0));  // It replaces a heartbeat.
    // With `lastReceived` at 4, request 4 is ignored, 5 is handled, and 6 is reported as a gap
    // without being counted.
    if (msg.seq <= session->lastReceived) return;                                 // A duplicate.
    if (msg.seq > session->lastReceived + 1) {
        return Send(*session, {.cmd = SysCmd::Error, .error = "a request is missing", .body = {}});
    }
    // Counted before the command runs, so a command that throws is not run again when the client
    // repeats it.
    session->lastReceived = msg.seq;
    session->ackAt = Now() + AckDelay;

    // This answer stands if the command throws. A one-way command empties it, and the delayed
    // acknowledgement then confirms the request.
    std::optional<RpcAnswer> answer = RpcAnswer{.code = ServerError, .error = "服务器错误"};
    std::string_view body = msg.body ? ViewOf(*msg.body) : EmptyRecord;
    Log::Guard("a command", [&] { answer = rules.answer({session->role, msg.cmd, body, session->id}); });
    if (!answer) return;
    Send(*session, {.resp = msg.seq,
                    .cmd = std::move(msg.cmd),
                    .code = answer->code,
                    .error = std::move(answer->error),
                    .body = BinaryOf(answer->body)});
    if (session->keptBytes > MaxKeptBytes) End(session->role, "session expired");
}

// Replies and ordinary commands are numbered and kept. A `_sys/` message that answers no request
// is neither, so it is lost if there is no connection.
void RpcServer::Send(Session& session, ServerMsg msg) {
    bool counted = msg.resp > 0 || !msg.cmd.starts_with("_sys/");
    if (counted) msg.seq = ++session.lastSent;
    if (!withholdsAcks) msg.ack = session.lastReceived;
    session.ackAt = RealSeconds(INFINITY);
    std::string bytes = Encode(session.encoding, std::move(msg));
    if (counted && rules.holdsMessages)
        ++session.held;
    else if (session.socket)
        session.socket->Send(bytes);
    if (!counted) return;
    session.keptBytes += bytes.size();
    session.kept.push_back(std::move(bytes));
}

// `isReady` must not open or end sessions, because the loop runs over their map. With five kept
// and two held, sending starts at index 3. Without a connection the messages still count as
// released, and Accept() sends them after a reconnect.
void RpcServer::Release(const std::function<bool(int64_t role)>& isReady) {
    for (auto& [role, session] : sessions) {
        if (session->held == 0 || !isReady(role)) continue;
        size_t first = session->kept.size() - std::exchange(session->held, 0);
        if (!session->socket) continue;
        for (size_t i = first; i < session->kept.size(); ++i) session->socket->Send(session->kept[i]);
    }
}

void RpcServer::Push(int64_t role, const std::string& name, std::string_view body) {
    auto found = sessions.find(role);
    if (found == sessions.end()) return;
    Send(*found->second, {.cmd = name, .body = BinaryOf(body)});
    if (found->second->keptBytes > MaxKeptBytes) End(role, "session expired");
}

HttpReply RpcServer::Answer(const HttpRequest& request) {
    std::string_view encoding = Http::Find(request.headers, "Rux-Encoding");
    // The path `/user/login` becomes the command `user_login`. An empty path stays empty, where a
    // plain substr(1) would throw.
    ServerMsg msg{.cmd = request.path.substr(std::min<size_t>(1, request.path.size())), .body = {}};
    std::ranges::replace(msg.cmd, '/', '_');
    try {
        std::string body = Encryptor::Decrypt(encoding, request.body, MaxLoginBytes);
        BytesDecoder(body).Skip();
        if (auto answer = rules.answer({0, msg.cmd, body})) {
            msg.code = answer->code;
            msg.error = std::move(answer->error);
            msg.body = BinaryOf(answer->body);
        }
    } catch (const std::exception& error) {
        msg.code = RpcCode::Unknown;
        msg.error = error.what();
    }
    return {.headers = {{"Content-Type", "application/octet-stream"}}, .body = Encode(encoding, std::move(msg))};
}
