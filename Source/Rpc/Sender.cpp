/*
 * Sends commands over the WebSocket session or as HTTP posts, and brings what comes back through
 * one place. Dispatch() adjusts the clock, merges the body into the player's data and then
 * notifies the listeners, in that order. Session requests need an earlier Connect(), unless
 * `answer` stands in for the server; HTTP requests need neither.
 */
#include "Rpc/Sender.h"

#include "Engine/Encoding.h"
#include "Engine/Utf8.h"
#include "Rpc/Encryptor.h"
#include "Rpc/MsgConnClient.h"

namespace {

struct DefaultSender {
    Own<Sender> sender = Make<Sender>();
};

// An HTTP response holds one message, or a pack of messages with the reply first.
std::vector<ServerMsg> Unpack(std::string_view bytes) {
    std::vector all{KivUtils::D2O<ServerMsg>(bytes)};
    // The body of a pack is itself an encoded list of messages. An empty list is an error, because
    // callers take the first element as the reply.
    if (Utf8::Lower(all.front().cmd) == "_resppak") {
        all = KivUtils::D2O<std::vector<ServerMsg>>(ViewOf(all.front().body.value_or(KivBinary())));
        if (all.empty()) throw std::runtime_error("empty response");
    }
    // Dispatch() looks commands up by their exact text, so differences in case must be gone by
    // then.
    for (ServerMsg& msg : all) msg.cmd = Utf8::Lower(msg.cmd);
    return all;
}

}  // namespace

Sender::Sender() = default;
Sender& Sender::Default() { return *Service<DefaultSender>().sender; }

Task<bool> Sender::Connect(ConnectOptions chosen) {
    Close();
    client = Make<MsgConnClient>(options, std::move(chosen));
    client->OnPreconnect.Add([this](ConnectAttempt& attempt) { OnPreconnect(attempt); });
    client->OnConnected.Add([this](const std::string& address) { OnConnected(address); });
    client->OnClose.Add([this](const CloseReason& reason) { OnClose(reason); });
    client->OnMsg.Add({this, &Sender::Dispatch});
    return client->Connected();
}

void Sender::Interrupt() {
    if (client) client->Interrupt();
}
void Sender::Close() { client.Reset(); }
bool Sender::IsWaiting() const { return client && client->IsWaiting(); }
void Sender::OnEnd() {  // At program exit the listeners may already be destroyed.
    OnClose.Clear();
    Close();
}

// ---- Sending -------------------------------------------------------------------------------------------------------

void Sender::SendOneWay(const SendMsg& msg) {
    if (answer)
        answer(msg.cmd, msg.body);
    else if (client)
        client->Send(msg);
}

// HTTP requests go to the server even if `answer` is set. Otherwise `answer` comes before the
// connection, and with neither of them the caller at once gets a Canceled reply, which is not
// dispatched.
Task<ServerMsg> Sender::SendAsync(SendMsg request) {
    if (request.useHttp) return Post(std::move(request));
    if (client && !answer) return client->Call(request);
    ServerMsg msg{.cmd = request.cmd, .code = RpcCode::Canceled, .error = "offline"};
    if (answer) {
        msg = answer(request.cmd, request.body);
        Dispatch(msg);
    }
    Completion<ServerMsg> reply;
    reply.Set(std::move(msg));
    return reply.Wait();
}

Task<ServerMsg> Sender::Post(SendMsg request) {
    std::string path = Utf8::Lower(request.cmd);
    std::ranges::replace(path, '_', '/');
    // For the command `User_Login` the first post goes to `<url>/user/login?_seq=1`.
    std::string url = fmt::format("{}/{}?_seq={}", options.url, path, ++lastPost);
    if (!request.hint.empty()) url += "&_hint=" + EscapeUrl(request.hint);
    HttpOptions httpOptions{.headers = options.httpHeaders,
                            .timeout = request.timeout.value > 0 ? request.timeout : options.httpTimeout};
    std::ranges::copy(request.headers, std::back_inserter(httpOptions.headers));
    // Read from the combined headers, because the server picks its decoding by the same header.
    std::string encoding(Http::Find(httpOptions.headers, "Rux-Encoding"));
    RealSeconds start = Loop().RealTime();
    if (options.debug) Log::Info(">>>> http send: {} {}", request.cmd, LogText(request.body));

    auto take = [this, start](ServerMsg& msg) {
        msg.rtt = MillisecondsSince(start);
        if (options.debug) {
            std::string body = msg.body ? LogText(ViewOf(*msg.body)) : "";
            Log::Info("<<<< http recieve: {} {} {} {}", msg.cmd, msg.code, msg.error, body);
        }
        Dispatch(msg);
    };
    try {
        HttpReply reply = co_await Http::Post(url, Encryptor::Encrypt(encoding, request.body), httpOptions);
        if (!reply.Ok()) throw std::runtime_error(reply.error);
        std::vector<ServerMsg> all = Unpack(Encryptor::Decrypt(encoding, reply.body));
        // The whole pack is dispatched before the caller resumes with its first message, so pushes
        // that came along have already taken effect.
        for (ServerMsg& msg : all) take(msg);
        co_return std::move(all.front());
    } catch (const std::exception& error) {
        Log::Error("{}: {}", request.cmd, error.what());
        ServerMsg failure{.code = RpcCode::Unknown, .error = error.what()};
        // Failures are dispatched too, so listeners of OnMsg also learn of requests that never got
        // a reply.
        take(failure);
        co_return failure;
    }
}

// ---- Receiving -----------------------------------------------------------------------------------------------------

int64_t Sender::ServerTime() const {
    if (!serverTime) return Loop().UtcMicroseconds() / 1000;
    // If the last synchronisation gave 1000000 and was 2.5 seconds ago, the result is 1002500.
    return serverTime + std::llround((Loop().RealTime() - syncedAt).value * 1000);
}

void Sender::Dispatch(const ServerMsg& msg) {
    int64_t stamp = DateTime::FromUnixMs(msg.time).UnixMs(), behind = ServerTime() - stamp;
    // Once the clock is set, a stamp 300 ms behind it is ignored, while one ahead of it, or at
    // least a second behind, is adopted.
    if (stamp > 0 && !(serverTime && behind > 0 && behind < 1000)) {  // A delayed message must not turn the clock back.
        serverTime = stamp;
        syncedAt = Loop().RealTime();
    }
    // Merged first, so that listeners see the new data. This is outside the guard below, so an
    // exception from a merge reaches the caller; in Post() it turns the reply into a failure.
    if (merge && msg.body && (syncAllCmd || syncCmds.contains(msg.cmd))) merge(ViewOf(*msg.body));
    Log::Guard("a message from the server", [&] {
        ServerEvent event{msg};
        if (auto found = listeners.find(msg.cmd); found != listeners.end()) found->second(event);
        OnMsg(msg);
    });
}

Task<ServerMsg> Sender::Next(std::string name) {
    Completion<ServerMsg> next;
    // The subscription lives in this coroutine, so it ends once the first message has been
    // returned.
    Subscription listening = Listen(name, [next](const ServerEvent& event) { next.Set(event.msg); });
    co_return co_await next;
}

Subscription Sender::Listen(const std::string& name, Action<ServerEvent&> listener) {
    return listeners[name].Subscribe([listener](ServerEvent& event) {
        // A canceled event still passes through the remaining wrappers, and each of them checks
        // the flag itself.
        if (!event.cancel) listener(event);
    });
}
