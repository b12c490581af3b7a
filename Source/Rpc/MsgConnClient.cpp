/*
 * Keeps one numbered conversation with the server going over a series of WebSocket connections. A
 * state machine, updated from the main loop, dials until a socket opens, then pumps messages, and
 * returns to dialing when the connection fails. Requests wait encoded in `sent` until the server
 * acknowledges them, and `written` marks how far the current connection has got. Incoming bytes
 * pass from `inbox` through Receive, which checks their order, to Deliver, which informs listeners
 * and completes the matching Call. End is the single exit and cancels the calls still waiting.
 */
#include "Rpc/MsgConnClient.h"

#include "Engine/Encoding.h"
#include "Engine/Random.h"
#include "Engine/Utf8.h"
#include "Rpc/Encryptor.h"

namespace {

// OnReceived drops messages of this length after noting that the peer is alive.
const std::string Heartbeat(1, '\0');
constexpr RealSeconds ShortestPause{0.1};  // Between two connection attempts.

// A limit of 0 or less means the default of 100.
int PumpLimit(int chosen) { return chosen > 0 ? chosen : 100; }

struct LastConnection {
    int64_t id = 0;
};

int64_t UtcMs() { return Loop().UtcMicroseconds() / 1000; }
RealSeconds Now() { return Loop().RealTime(); }

int64_t NewSessionId() {  // The id must be unguessable.
    uint8_t bytes[8];
    Random::Secret(bytes);
    int64_t id;
    std::memcpy(&id, bytes, sizeof id);
    // Clearing the sign bit and setting the lowest bit keeps the id positive and nonzero, which
    // leaves 62 random bits.
    return (id & INT64_MAX) | 1;
}

}  // namespace

MsgConnClient::MsgConnClient(const StartupOptions& tuning, ConnectOptions chosen)
    : tuning(tuning), options(std::move(chosen)) {
    param = {.roleToken = options.token, .sessId = NewSessionId()};
    address = options.url;
    if (address.empty()) {
        address = tuning.url + "/agent";
        // Only four characters are replaced, so "https" turns into "wss".
        if (address.starts_with("http")) address.replace(0, 4, "ws");
    }
    Action<> tryToConnect{this, &MsgConnClient::TryToConnect};
    states.Register(State::Connecting, {.enter = {this, &MsgConnClient::OnConnecting}, .update = tryToConnect});
    states.Register(State::Reconnecting, {.enter = {this, &MsgConnClient::OnReconnecting}, .update = tryToConnect});
    states.Register(State::Running,
                    {.enter = {this, &MsgConnClient::OnRunning}, .update = {this, &MsgConnClient::Pump}});
    hooks.Add(Loop().On(Phase::Early, {this, &MsgConnClient::Update}));
    hooks.Add(Loop().On(Phase::FixedEarly, {this, &MsgConnClient::Update}));
    // This comes last because the handlers and the address must be in place before the first state
    // is entered.
    states.ChangeState(State::Connecting);
}

void MsgConnClient::Trace(std::string_view step) const {
    if (tuning.debug) Log::Info("~~~~ {}{}", options.sid2.empty() ? "" : "[ " + options.sid2 + "]", step);
}

// ---- Connecting ----------------------------------------------------------------------------------------------------

void MsgConnClient::OnConnecting() {
    Trace(param.isRestore ? "OnReconnectingEnter" : "OnConnectingEnter");
    // TryToConnect dials only while there is no socket.
    socket.Reset();
    // Unread messages may be dropped because lastReceived doesn't count them yet; the next
    // connection reports that number, and the server sends them again.
    inbox.clear();
    tries = 0;
    nextTry = Now();
    // One deadline covers the whole series of attempts, and a later reconnect gets a fresh one.
    giveUpAt = Now() + tuning.connectTimeoutTotal;
}

void MsgConnClient::OnReconnecting() {
    // It stays 1 for the rest of the session, since this state is entered only after a connection
    // has been running.
    param.isRestore = 1;
    OnConnecting();
}

void MsgConnClient::Retry(const std::string& why) {
    Log::Error("connecting again: {}", why);
    states.ChangeState(State::Reconnecting);
}

void MsgConnClient::Interrupt() {
    // While connecting this does nothing, so the current attempt and its deadline stand.
    if (Is(State::Running)) states.ChangeState(State::Reconnecting);
}

void MsgConnClient::TryToConnect() {
    // The deadline also applies while an attempt is in flight or the network is down.
    if (Now() > giveUpAt) return End({RpcCode::Timeout, "connect timeout"});
    if (!socket && Now() >= nextTry && NetworkState() != 0) Dial();
}

void MsgConnClient::Dial() {
    lastTry = Now();
    int64_t& last = Service<LastConnection>().id;  // It increases over all sessions of this client.
    // The clock may stand still or go back: with a last id of 1000 and a clock at 900, the next id
    // is 1001.
    last = param.connId = std::max(UtcMs(), last + 1);
    std::string url = address + "?p=" + EscapeUrl(KivUtils::O2J(param)) + "&e=" + EscapeUrl(options.encoding);
    if (param.isRestore) url += fmt::format("&ack={}", lastReceived);
    if (!options.sid2.empty()) url += "&sid2=" + EscapeUrl(options.sid2);
    if (!options.lang.empty()) url += "&lang=" + EscapeUrl(options.lang);
    if (!options.connVer.empty()) url += "&cv=" + EscapeUrl(options.connVer);

    // The count is raised before it scales the handshake limit below, so a connectTimeoutOnce of 5
    // s allows 5, 10 and then 15 s. Listeners get the attempt by reference, and the URL is read
    // from it afterwards, so they can change it.
    ConnectAttempt attempt{++tries, std::move(url)};
    Log::Guard("a listener of OnPreconnect", [&] { OnPreconnect(attempt); });
    if (Is(State::Ended)) return;  // A listener ended the session.
    // A slow network needs more time, but a lost packet is replaced sooner by another attempt.
    socket = WebSocket::Connect(attempt.url, {.handshake = tuning.connectTimeoutOnce * tries});
    socket->opened.Add({this, &MsgConnClient::OnOpened});
    socket->received.Add({this, &MsgConnClient::OnReceived});
    socket->failed.Add({this, &MsgConnClient::OnLost});
    socket->closed.Add({this, &MsgConnClient::OnLost});
}

void MsgConnClient::OnRunning() {
    Trace("OnRunningEnter");
    if (options.connVer == "2") socket->Send(Heartbeat);
    written = 0;  // Every unacknowledged request is sent again.
    heartbeatAt = Now() + tuning.heartbeatInterval;
    silentAt = Now() + tuning.heartbeatTimeout;
    // Pump compares against this value; a stale one from before the reconnect would look like a
    // network change and drop the new connection.
    network = NetworkState();
    Log::Guard("a listener of OnConnected", [&] { OnConnected(address); });
    connected.Set(true);
}

void MsgConnClient::OnLost(const std::string& why) {
    if (Is(State::Running)) return Retry(why);
    Log::Warning("no connection to {}: {}", address, why);
    socket.Reset();
    // An attempt that already used up its time is followed almost at once, while a quick refusal
    // waits longer. With a timeout of 5 s and a minimum interval of 2 s, a failure after 0.2 s
    // pauses for 2 s, and one after 5 s for 0.1 s.
    bool tookTooLong = Now() >= lastTry + tuning.connectTimeoutOnce;
    nextTry = Now() + (tookTooLong ? ShortestPause : std::max(ShortestPause, tuning.connectRetryMinInterval));
}

void MsgConnClient::Fail(const CloseReason& reason) {
    Log::Error("the game server ends the session: {} {}", reason.code, reason.error);
    Trace("OnErrorEnter");
    End(reason);
}

void MsgConnClient::End(CloseReason reason) {
    if (Is(State::Ended)) return;
    // The state changes before anything else, so a listener or caller that calls End again returns
    // at the check above, and a new request is refused as offline.
    states.ChangeState(State::Ended);
    hooks.End();
    socket.Reset();
    sent.clear();
    connected.Set(false);
    // The queue is emptied first, so the loop runs over its own copy whatever the completed
    // callers do.
    for (const Waiting& call : std::exchange(waiting, {})) {
        call.reply.Set(ServerMsg{.code = RpcCode::Canceled, .error = "canceled"});
    }
    Log::Guard("a listener of OnClose", [&] { OnClose(reason); });
}

// ---- Per-frame update ----------------------------------------------------------------------------------------------

void MsgConnClient::Pump() {
    RealSeconds now = Now();
    if (now > silentAt) return Retry("connection timeout");
    int before = std::exchange(network, NetworkState());
    // A switch from 1 to 2, or a return from 0 to 1, needs a new connection. A drop from 1 to 0
    // only stops sending, and the silence limit keeps running.
    if (network != before && network > 0) return states.ChangeState(State::Reconnecting);
    if (network > 0) {
        if (now >= heartbeatAt) SendHeartbeat();
        WriteQueued();
    }
    // Only delivered messages count towards the limit, not acknowledgements or duplicates. The
    // state is checked on each pass because a message can end or restart the connection.
    for (int count = 0; Is(State::Running) && !inbox.empty() && count < PumpLimit(tuning.maxRecvOnce);) {
        // The message leaves the inbox before it is handled, because a reconnect clears the inbox.
        std::string bytes = std::move(inbox.front());
        inbox.pop_front();
        try {
            count += Receive(bytes);
        } catch (const std::exception& error) {
            Retry(error.what());
        }
    }
}

// ---- Sending -------------------------------------------------------------------------------------------------------

std::string MsgConnClient::Encode(const ClientMsg& msg) const {
    return Encryptor::Encrypt(options.encoding, KivUtils::O2D(msg));
}

int MsgConnClient::Enqueue(const SendMsg& request) {
    if (Is(State::Ended)) return 0;
    ClientMsg msg{.seq = ++lastSent, .time = UtcMs(), .cmd = request.cmd, .body = BinaryOf(request.body)};
    // The request carries the pending acknowledgement, and clearing it keeps the next heartbeat
    // from repeating it.
    if (ack) msg.ack = std::exchange(ack, 0);
    if (request.c) msg.c = request.c;
    if (!request.hint.empty()) msg.hint = request.hint;
    if (tuning.debug) Log::Info(">>>> send: {} {} {}", msg.seq, msg.cmd, LogText(request.body));
    // The encoded form is kept, so a resend has the same bytes and sequence number. Requests made
    // while disconnected wait here too.
    sent.push_back(Encode(msg));
    if (Is(State::Running) && network > 0) WriteQueued();
    return msg.seq;
}

Task<ServerMsg> MsgConnClient::Call(const SendMsg& request) {
    Completion<ServerMsg> reply;
    // Calls join `waiting` in rising sequence order, which Deliver relies on. A plain Send isn't
    // listed there.
    if (int seq = Enqueue(request))
        waiting.push_back({seq, request.cmd, Now(), reply});
    else
        reply.Set(ServerMsg{.code = RpcCode::Canceled, .error = "offline"});
    return reply.Wait();
}

void MsgConnClient::WriteQueued() {
    for (int count = 0; written < sent.size() && count < PumpLimit(tuning.maxSendOnce); ++count) {
        // A written request stays in the queue, since only an acknowledgement removes it.
        socket->Send(sent[written++]);
    }
}

void MsgConnClient::SendHeartbeat() {
    Trace(fmt::format("sendHeartbeat {}", ack));
    heartbeatAt = Now() + tuning.heartbeatInterval;
    // An acknowledgement goes out with sequence number 0 and bypasses `sent`, so it isn't resent.
    if (ack)
        socket->Send(Encode({.time = UtcMs(), .ack = std::exchange(ack, 0), .cmd = SysCmd::Ack, .body = {}}));
    else
        socket->Send(Heartbeat);
}

// ---- Receiving -----------------------------------------------------------------------------------------------------

void MsgConnClient::OnReceived(std::string_view bytes) {
    silentAt = Now() + tuning.heartbeatTimeout;
    if (bytes.size() > 1) inbox.emplace_back(bytes);
}

bool MsgConnClient::Receive(const std::string& bytes) {
    auto msg = KivUtils::D2O<ServerMsg>(Encryptor::Decrypt(options.encoding, bytes));
    msg.cmd = Utf8::Lower(msg.cmd);

    // The number of the front entry follows from the queue's length: with lastSent 10 and three
    // entries they are 8, 9 and 10. An acknowledgement of 9 removes two, and `written` drops by
    // two to keep its place.
    int oldest = lastSent - static_cast<int>(sent.size()) + 1;
    for (; written > 0 && oldest <= msg.ack; ++oldest, --written) sent.pop_front();

    if (msg.cmd == SysCmd::Error) Retry(msg.error);
    if (msg.cmd == SysCmd::Fatal) Fail({msg.code, msg.error});
    if (msg.cmd == SysCmd::Ack || !Is(State::Running)) return false;
    if (msg.seq > 0) {
        // With lastReceived at 5, a repeated 5 is dropped, 6 is accepted, and 7 throws, which
        // makes Pump reconnect to fetch the gap. Number 0 skips these checks.
        if (msg.seq <= lastReceived) return false;
        int expected = lastReceived + 1;
        if (msg.seq > expected) throw std::runtime_error(fmt::format("over seq: {} > ${}", msg.seq, expected));
        // This is set before delivery, so a request sent by a listener already carries the
        // acknowledgement.
        ack = lastReceived = msg.seq;
    }
    Deliver(std::move(msg));
    return true;
}

void MsgConnClient::Deliver(ServerMsg msg) {
    auto call = std::ranges::find(waiting, msg.resp, &Waiting::seq);
    // False for a push and for the answer to a plain Send; such messages reach only the listeners.
    bool answers = msg.resp > 0 && call != waiting.end();
    msg.rtt = answers ? std::optional(MillisecondsSince(call->since)) : std::nullopt;
    if (tuning.debug) {
        Log::Info("<<<< recieve: {} {} {} {} after {} ms {}", msg.resp, msg.cmd, msg.code, msg.error,
                  msg.rtt.value_or(0), msg.body ? LogText(ViewOf(*msg.body)) : "");
    }
    Log::Guard("a message from the server", [&] { OnMsg(msg); });
    if (Is(State::Ended)) return;  // A listener ended the session.
    // Copied now because the message may be moved into the reply below.
    CloseReason reason{msg.code, msg.error};
    // Earlier calls are given up: if 3, 5 and 7 wait and 5 is answered, 3 gets Skip, 5 gets the
    // message and 7 stays. The match found above guarantees that the loop stops.
    while (answers) {
        Waiting first = std::move(waiting.front());
        waiting.pop_front();
        if (first.seq == msg.resp) {
            first.reply.Set(std::move(msg));
            break;
        }
        Log::Warning("{} has no response, use send instead", first.cmd);
        first.reply.Set(ServerMsg{.code = RpcCode::Skip, .error = "skip"});
    }
    // A negative code ends the session, but only after the caller has its answer; otherwise End
    // would report that call as canceled.
    if (reason.code < 0) Fail(reason);
}
