// The stand-in game server. It answers all that the client asks, keeps its players in files, and tells them what
// happens. It runs wherever a main loop is stepped: in the client's process, in a test, or alone (Tools/Server.cpp).
//     auto server = Make<GameServer>(GameServerSettings{.folder = data / "Server", .publisherKey = key});
//     Sender::Default().options.url = server->Url();
// A test reaches in: it changes a player's file, pushes what it likes, says that an order was paid, drops a link or
// withholds acknowledgements. Frames are lost and delayed by Engine/Web/Faults.h; time is the main loop's.
#pragma once

#include <filesystem>

#include "Rpc/RpcServer.h"
#include "Server/Player.h"

struct GameServerSettings {
    std::filesystem::path folder;       // of the players' files; none: they last as long as the server does
    std::string address = "127.0.0.1";  // this machine only: for others, let a proxy that speaks TLS stand before it
    uint16_t port = 0;                  // 0: a free one
    std::string key;                    // signs the tokens of its players; none: another one at every start
    std::string publisherKey;           // logins and payments are signed with it: LocalServers.h
    std::string relayKey;  // Signs tickets for the battle relay.
    uint16_t relayPort = 0;  // Where the relay listens on this machine.
    std::string publicUrl;  // The TLS proxy's address; empty if all clients are on this machine.
    struct RelayAddress {
        std::string host;
        uint16_t port = 0;
    } publicRelay;  // Where clients reach the relay. By default that is at publicUrl, or else at relayPort.
    bool tutorialB = true;       // new players follow the second plan
    bool samplePlayers = false;  // new players have something of everything: SamplePlayer.h
    bool development = false;    // clients may ask for pushes, to try their screens with
    OrderedMap<std::string, std::string> dynamicConfig{{"matchTier", "2"}};
    OrderedMap<std::string, std::string> codes;  // to redeem, and what they give: "[102,100,100]"
};

class GameServer final : public Object {
  public:
    explicit GameServer(GameServerSettings settings = {});
    std::string Url() const { return fmt::format("http://127.0.0.1:{}", web->Port()); }
    WebServer& Web() { return *web; }
    const GameServerSettings settings;

    // What a command does. It may return its reply; what changed of the player comes by itself. It refuses by throwing.
    //     server.On<Unit_SetSkin>([](Player& player, const Unit_SetSkin& command) { ... });
    template <class C, class F>
    void On(F handler);
    std::optional<RpcAnswer> Answer(const RpcCall& call);
    std::map<std::string, const TypeInfo*> Commands() const;  // by name, with their records
    RpcServer& Links() { return *rpc; }

    Player* Find(int64_t role);  // to be changed; null when there is none
    const Player* Look(int64_t role) const;
    const auto& Players() const { return players; }
    // after the reply
    template <class T>
    void Push(int64_t role, const T& push) {
        outbox.push_back({role, WireName<T>(), KivUtils::O2D(push)});
    }
    void End(int64_t role, const std::string& why) { rpc->End(role, why); }
    void Paid(const std::string& order);
    Player& Enroll(const std::string& platform, const std::string& user);  // finds the user's role or makes one
    Login_AuthUserR Admit(const Player& player) const;                     // with a token for the link
    GDRoomInfo RoomInfoFor(const Player& player) const;                    // with a ticket for the relay
    int64_t NextId();                                                      // of a mail or a line of chat; they ascend

  private:
    struct Command {
        const TypeInfo* record = nullptr;
        bool isAnswered = false;
        std::function<std::optional<RpcAnswer>(Player*, std::string_view body)> run;
    };

    static RpcAnswer Reply(Player* player, KivValue reply, bool withRole);
    int64_t RoleOf(const std::string& token) const;
    void AddLoginCommands();
    void Update();
    void Load();
    void Save();
    void OnEnd() override { Save(); }

    std::map<std::string, Command, std::less<>> commands;
    std::map<int64_t, Player> players;  // by role
    struct Sealed {
        int64_t role;
        std::string name, body;
    };
    std::vector<Sealed> outbox;  // pushes
    int64_t lastId = 0;
    int64_t lastRole = 10'000;  // no number is given twice: tokens and other players' lists know them
    RealSeconds saveAt;         // a little later, after a file couldn't be written
    Own<WebServer> web;
    Own<RpcServer> rpc;
    Subscription update;
};

template <class C, class F>
void GameServer::On(F handler) {
    Command& known = commands[WireName<C>()];
    known.record = &TypeOf<C>();
    known.isAnswered = requires { typename C::Reply; };
    known.run = [handler](Player* player, std::string_view body) -> std::optional<RpcAnswer> {
        auto run = [&](const C& command) {
            if constexpr (requires { C::Http; })
                return handler(command);
            else if (player && (player->HasLoggedIn() || std::same_as<C, Role_Login>))
                return handler(*player, command);
            else
                throw Refusal(EErrorCode::LOADUSER_FAILED);
        };
        const C command = KivUtils::D2O<C>(body);
        if constexpr (!requires { typename C::Reply; }) {
            run(command);
            return std::nullopt;
        } else {
            typename C::Reply reply;
            if constexpr (std::is_void_v<decltype(run(command))>)
                run(command);
            else
                reply = run(command);
            return Reply(player, KivUtils::O2B(reply), requires { reply.role; });
        }
    };
}
