// Measures what one hostile client costs everybody else: ten players play in pairs on a server on this machine, while
// another process repeats one kind of attack. Nobody should wait for half a second, and no battle should end.
//     server-attack build/release/Tools/server [SECONDS [WORD]]      only attacks whose name contains WORD
#include <fmt/format.h>

#include <deque>

#include "Data/TableInfo.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Files.h"
#include "Engine/Json.h"
#include "Engine/Log.h"
#include "Engine/Scope.h"
#include "Rpc/Encryptor.h"
#include "Rpc/Sender.h"
#include "Server/LocalServers.h"
#include "ServerProcess.h"
#include "Simulation/Relay.h"
#include "Simulation/Runner.h"

namespace {

constexpr int Port = 17360;
const std::string Url = fmt::format("http://127.0.0.1:{}", Port);
constexpr size_t Megabyte = 1024 * 1024;
constexpr double Patience = 30;  // Seconds.

Task<std::string> Authenticate(Sender& sender, std::string secret) {
    sender.options.url = Url;
    HttpReply reply = co_await Http::Post(Url + Publisher::GuestLoginPath, std::move(secret));
    if (!reply.Ok()) co_return "";
    auto [user, sign] = FromJson<Publisher::GuestLogin>(reply.body);
    std::string info = fmt::format(R"({{"encryptCombUser":"{}","sign":"{}"}})", user, sign);
    co_return (co_await sender.Send(Login_AuthUser{.info = info})).data.roleToken;
}

// The player's record, or null if the server refuses or doesn't answer.
Task<std::shared_ptr<GDRole>> LogIn(Sender& sender, std::string secret) {
    std::string token = co_await Authenticate(sender, std::move(secret));
    if (token.empty() || !co_await sender.Connect({.token = token})) co_return nullptr;
    co_return (co_await sender.Send(Role_Login{})).data.role;
}

// ---- attacks, each repeated until the process ends ------------------------------------------------------------------

Task<> PostLargeLogins() {
    std::string info = "[";
    while (info.size() < 15 * Megabyte) info += "{},";
    std::string body = Encryptor::Encrypt("gx", KivUtils::O2D(Login_AuthUser{.info = info}));
    for (;;) co_await Http::Post(Url + "/login/authuser", body, {.headers = {{"Rux-Encoding", "gx"}}});
}

Task<> MakeAccounts() {
    auto sender = Make<Sender>();
    for (;;) co_await Authenticate(*sender, Publisher::NewSecret());
}

Task<> OpenConnections() {
    for (;;) {
        auto socket = WebSocket::Connect("ws" + Url.substr(4) + "/agent?p={}");
        bool isOpen = true;
        auto end = [&](const std::string&) { isOpen = false; };
        socket->failed.Add(end);
        socket->closed.Add(end);
        co_await Until([&] { return !isOpen; });
    }
}

// Sends the command again and again, without waiting for the answers.
template <class Command>
Task<> Flood(Command command) {
    constexpr int AtOnce = 100;
    std::string secret = Publisher::NewSecret();
    for (;;) {
        auto sender = Make<Sender>();
        bool isOpen = co_await LogIn(*sender, secret) != nullptr;
        sender->options.maxSendOnce = AtOnce;
        sender->OnClose.Add([&](const CloseReason&) { isOpen = false; });
        while (isOpen) {
            for (int i = 0; i < AtOnce && isOpen; ++i) sender->Send(command).Detach();
            co_await NextFrame();
        }
    }
}

Task<> SendLargeCommands() {
    auto sender = Make<Sender>();
    std::string token = co_await Authenticate(*sender, Publisher::NewSecret());
    for (;;) {
        co_await sender->Connect({.token = token, .encoding = "gx"});
        co_await sender->Send(Role_Login{});
        co_await sender->Send(Role_CheckContent{std::string(15 * Megabyte, 'x')});
    }
}

Task<> HoldConnectionToRelay() {
    for (;;) {
        auto connection = OpenSocket({.host = "127.0.0.1", .port = Port + 10});
        co_await Until([&] { return !connection->Open(); });
    }
}

Task<> FloodRelay(std::string ticket, std::string message) {
    for (;;) {
        auto connection = OpenSocket({.host = "127.0.0.1", .port = Port + 10});
        if (!ticket.empty()) {
            connection->Send(relay::Write(relay::Hello{.ticket = ticket}));
            connection->Send(relay::Write(relay::Join{.maxPlayers = 16}));
        }
        while (connection->Open()) {
            for (int i = 0; i < 5; ++i) connection->Send(message);
            co_await NextFrame();
            for (std::string reply; connection->Receive(reply);) {
            }
        }
    }
}

Task<> FloodRelayAsPlayer(std::string message) {
    auto sender = Make<Sender>();
    auto role = co_await LogIn(*sender, Publisher::NewSecret());
    co_await FloodRelay(role->roomInfo.license, std::move(message));
}

Task<> SendCalls() {
    std::string packet(4, '\0');
    while (packet.size() < RelayLimits().message - 10) packet.append("\1\1\1\x7e\0", 5);  // With 126 empty arguments.
    return FloodRelayAsPlayer(std::move(packet));
}

struct Attack {
    std::string_view name;
    int atOnce;
    Task<> (*repeat)();
};

const Attack Attacks[] = {
    {"nothing", 0, nullptr},
    {"logins that unpack to 15 MB", 4, PostLargeLogins},
    {"commands that unpack to 15 MB", 1, SendLargeCommands},
    {"new accounts", 20, MakeAccounts},
    {"connections without a token", 300, OpenConnections},
    {"lines in the world chat", 1, [] { return Flood(Chat_WorldChat{.channelId = 1, .content = "attack"}); }},
    {"requests for the whole record", 1, [] { return Flood(Role_Login{}); }},
    {"the same by 30 accounts", 30, [] { return Flood(Role_Login{}); }},
    {"silent connections to the relay", 2500, HoldConnectionToRelay},
    {"large messages to the relay", 1, [] { return FloodRelay("", "Hello{\"a\":[" + std::string(200'000, '[')); }},
    {"requests for the list of battles", 1, [] { return FloodRelayAsPlayer(relay::Write(relay::List{})); }},
    {"packets full of calls", 30, SendCalls},
};

// ---- the players ----------------------------------------------------------------------------------------------------

// Measures how long the relay takes to answer a player's pings, which wait behind the battle's packets.
class TimedConnection final : public Connection {
  public:
    TimedConnection(std::unique_ptr<Connection> connection, double& longest)
        : connection(std::move(connection)), longest(longest) {}
    void Send(std::string_view message) override {
        if (message.starts_with("Ping")) pings.push_back(WallSeconds());
        connection->Send(message);
    }
    bool Receive(std::string& message) override {
        if (!pings.empty()) longest = std::max(longest, WallSeconds() - pings.front());
        bool received = connection->Receive(message);
        if (received && message.starts_with("Ping")) pings.pop_front();
        return received;
    }
    bool Open() const override { return connection->Open(); }

  private:
    std::unique_ptr<Connection> connection;
    double& longest;
    std::deque<double> pings;  // When those without an answer were sent.
};

struct Guest : ObjectProvider, RunnerEvents {
    std::string secret = Publisher::NewSecret();
    Own<Sender> sender;
    Own<Runner> battle;
    double askedAt = 0;  // 0 while this player isn't waiting for an answer.
    double longest = 0;  // Seconds for one answer, of the game server or the relay.
    int answers = 0, lost = 0;
    bool isPlaying = false, hasEnded = false;

    Answer Acquire(NetObject&) override { return Answer::Failed; }
    void PlayerLeft(PlayerId) override { hasEnded = true; }
    void Closed(ShutdownReason) override { hasEnded = true; }

    template <class T>
    Task<T> Time(Task<T> request) {
        askedAt = WallSeconds();
        T reply = co_await std::move(request);
        longest = LongestWait();
        askedAt = 0;
        ++answers;
        co_return reply;
    }
    double LongestWait() const { return std::max(longest, askedAt > 0 ? WallSeconds() - askedAt : 0); }

    Task<> Play(std::string room) {
        sender = Make<Sender>();
        auto role = co_await LogIn(*sender, secret);
        if (!role) co_return;
        const GDRoomInfo& relay = role->roomInfo;
        battle = Make<Runner>(*this, *this, [this](const Endpoint& relay) {
            return std::make_unique<TimedConnection>(OpenSocket(relay), longest);
        });
        co_await battle->Start(
            {.mode = SessionMode::Shared,
             .endpoint = {.ticket = relay.license, .host = relay.nameServer, .port = static_cast<uint16_t>(relay.port)},
             .session = room,
             .maxPlayers = 2});
        co_await Until([&] { return battle->Players().size() == 2; });
        isPlaying = true;
        for (int i = 0;; ++i) {
            auto reply = co_await Time(sender->Send(Role_SetCustomData{"key", std::to_string(i)}));
            if (!reply.Ok() && ++lost) co_await LogIn(*sender, secret);
            co_await Delay(RealMs(100));
        }
    }

    Task<> LogInAgainAndAgain() {
        for (isPlaying = true;;) {
            sender = Make<Sender>();
            if (!co_await Time(LogIn(*sender, secret))) ++lost;
            co_await Delay(RealMs(500));
        }
    }
};

void Measure(const Attack& attack, const std::string& server, const std::string& self, double seconds) {
    ServerProcess process(server, Port);
    process.Start();
    std::vector<Guest> players(11);
    Guest& newcomer = players.back();
    Scope running;
    for (size_t i = 0; i < players.size() - 1; ++i) running.Start(players[i].Play(std::to_string(i / 2)));
    running.Start(newcomer.LogInAgainAndAgain());
    Subscription pump = Loop().On(Phase::Ticks, [&] {
        for (Guest& player : players)
            if (player.battle) player.battle->Pump(Loop().RealDelta());
    });
    bool canPlay = RunUntil([&] { return std::ranges::all_of(players, &Guest::isPlaying); }, Patience);
    if (!canPlay) throw std::runtime_error("the players can't begin");
    {
        Process attacker({self, "--attack", std::string(attack.name)});
        RunFor(seconds);
    }
    RunUntil([&] { return std::ranges::all_of(players, [](const Guest& one) { return one.askedAt == 0; }); }, Patience);

    int lost = 0, answers = 0, ended = 0;
    double longest = 0;
    for (const Guest& player : players) {
        if (&player != &newcomer) longest = std::max(longest, player.LongestWait());
        answers += player.answers;
        lost += player.lost;
        ended += player.hasEnded;
    }
    fmt::print("{:<36}{:>9}{:>9.0f} ms{:>9.0f} ms{:>9}{:>9}\n", attack.name, answers, longest * 1000,
               newcomer.LongestWait() * 1000, lost, ended / 2);
    fflush(stdout);
}

}  // namespace

int main(int count, char** words) {
    if (count < 2) {
        fmt::print(stderr, "server-attack SERVER_PROGRAM [SECONDS [WORD]]\n");
        return 2;
    }
    MainLoop loop;
    Log::SetConsole(LogLevel::Error);
    std::string_view word = count > 2 ? words[count - 1] : "";
    if (std::string_view(words[1]) == "--attack") {
        const Attack& attack = *std::ranges::find(Attacks, word, &Attack::name);
        RaiseFileLimit();
        Scope running;
        for (int i = 0; i < attack.atOnce; ++i) running.Start(attack.repeat());
        RunUntil([parent = getppid()] { return getppid() != parent; });
        return 0;
    }
    Service<Assets>().AddContent();
    TableSheetHelper::LoadTable();
    double seconds = count > 2 ? std::atof(words[2]) : 60;
    fmt::print("{:<36}{:>9}{:>12}{:>12}{:>9}{:>9}\n", "", "answers", "longest", "newcomer", "refused", "battles");
    for (const Attack& attack : Attacks) {
        if (count < 4 || attack.name.contains(word)) Measure(attack, words[1], words[0], seconds);
    }
}
