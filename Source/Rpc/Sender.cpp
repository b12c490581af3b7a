#include "Rpc/Sender.h"

#include "Engine/Encoding.h"
#include "Engine/Web/Http.h"
#include "Engine/Utf8.h"
#include "Rpc/Encryptor.h"
#include "Rpc/MsgConnClient.h"

namespace {

struct DefaultSender {
    Own<Sender> sender = Make<Sender>();
};

}  // namespace

Sender::Sender() = default;
Sender& Sender::Default() { return *Service<DefaultSender>().sender; }

Task<bool> Sender::Connect(ConnectOptions chosen) {
    Close();
    client = Make<MsgConnClient>(options, std::move(chosen));
    client->OnPreconnect.Add([this](int tries) { OnPreconnect(tries); });
    client->OnConnected.Add([this](const std::string& address) { OnConnected(address); });
    client->OnClose.Add([this](const CloseReason& reason) { OnClose(reason); });
    client->OnMsg.Add({this, &Sender::Dispatch});
    return client->Connected();
}

void Sender::Interrupt() { if (client) client->Interrupt(); }
void Sender::Close() { client.Reset(); }
void Sender::OnEnd() {  // at the program's end; those who listen may have gone before
    OnClose.Clear();
    Close();
}

// ---- ways out ----------------------------------------------------------------------------------------------------------

void Sender::SendOneWay(std::string cmd, std::string body) {
    if (answer) answer(cmd, body);
    else if (client) client->Send(cmd, body);
}

Task<ServerMsg> Sender::Call(std::string cmd, std::string body) {
    if (client && !answer) return client->Call(cmd, body);
    Completion<ServerMsg> reply;
    ServerMsg msg{.cmd = cmd, .code = RpcCode::Canceled, .error = "offline"};
    if (answer) Dispatch(msg = answer(cmd, body));
    reply.Set(msg);
    return reply.Wait();
}

Task<ServerMsg> Sender::Post(std::string cmd, std::string body) {
    std::string path = cmd;
    std::ranges::replace(path, '_', '/');
    if (options.debug) Log::Info(">>>> http send: {} {}", cmd, KivUtils::D2J(body, {.hideSecrets = true}));
    ServerMsg answer;
    try {
        HttpReply reply = co_await Http::Post(
            fmt::format("{}/{}?_seq={}", options.url, path, ++lastPost), Encryptor::Encrypt("x", body),
            {.headers = {{"Rux-Encoding", "x"}, {"Content-Type", "application/octet-stream"}}, .timeout = options.httpTimeout});
        if (!reply.Ok()) throw std::runtime_error(reply.error);

        std::vector<ServerMsg> all(1);
        KivUtils::D2O(Encryptor::Decrypt("x", reply.body), all[0]);
        if (Utf8::Lower(all[0].cmd) == "_resppak") {  // several in one
            std::string pack(ViewOf(all[0].body.value_or(KivBinary())));
            KivUtils::D2O(pack, all);
            if (all.empty()) throw std::runtime_error("an empty answer");
        }
        for (ServerMsg& msg : all) {
            msg.cmd = Utf8::Lower(msg.cmd);
            if (options.debug) {
                Log::Info("<<<< http recieve: {} {} {} {}", msg.cmd, msg.code, msg.error,
                          msg.body ? KivUtils::D2J(ViewOf(*msg.body), {.hideSecrets = true}) : "");
            }
            Dispatch(msg);
        }
        answer = std::move(all[0]);
    } catch (const std::exception& error) {
        Log::Error("{}: {}", cmd, error.what());
        answer = {.code = RpcCode::Unknown, .error = error.what()};
        Dispatch(answer);
    }
    co_return answer;
}

// ---- what arrives ------------------------------------------------------------------------------------------------------

int64_t Sender::ServerTime() const {
    if (!serverTime) return Loop().UtcMicroseconds() / 1000;
    return serverTime + std::llround((Loop().RealTime() - toldAt).value * 1000);
}

void Sender::Dispatch(const ServerMsg& msg) {
    int64_t told = DateTime::FromUnixMs(msg.time).UnixMs(), behind = ServerTime() - told;
    if (told > 0 && !(serverTime && behind > 0 && behind < 1000)) {  // a late message doesn't turn the clock back
        serverTime = told;
        toldAt = Loop().RealTime();
    }
    if (merge && msg.body) merge(ViewOf(*msg.body));
    Log::Guard("a message from the server", [&] {
        if (auto found = listeners.find(msg.cmd); found != listeners.end()) found->second(msg);
        OnMsg(msg);
    });
}

Subscription Sender::Listen(const std::string& name, Action<const ServerMsg&> listener) {
    return listeners[name].Subscribe(std::move(listener));
}
