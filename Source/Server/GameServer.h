// The stand-in game server. It handles all of the client's commands, saves each player to a file and sends pushes. It
// runs wherever a main loop is stepped: in the client's process, in a test, or on its own (Tools/Server.cpp).
//     auto server = Make<GameServer>(GameServerSettings{.folder = data / "Server", .publisherKey = key});
//     Sender::Default().options.url = server->Url();
// Tests can edit a player's file, send any push, mark an order as paid, drop a connection or withhold acknowledgements.
// Engine/Web/Faults.h drops and delays messages. All time comes from the main loop.
#pragma once

#include <filesystem>
#include <set>

#include "Protocol/Contracts.h"
#include "Rpc/RpcServer.h"
#include "Server/Player.h"
#include "Server/PlayerStore.h"

struct GameServerSettings {
    std::filesystem::path folder;  // Holds the player files; empty keeps players in memory only.
    uint16_t port = 0;             // On loopback; remote clients go through a TLS proxy. 0 picks a free one.
    std::string key;               // Signs session tokens; empty generates a new key at every start.
    std::string publisherKey;      // Verifies logins and payments; see Publisher.h.
    std::string relayKey;          // Signs tickets for the battle relay.
    uint16_t relayPort = 0;        // Where the relay listens on this machine.
    std::string publicUrl;         // The TLS proxy's address; empty if all clients are on this machine.
    struct RelayAddress {
        std::string host;
        uint16_t port = 0;
    } publicRelay;          // Where clients reach the relay. By default that is at publicUrl, or else at relayPort.
    bool guests = true;     // Anybody can create an account, and payments are free; see Publisher.h.
    bool tutorialB = true;  // New players follow tutorial plan B.
    bool samplePlayers = false;  // New players start as sample players; see SamplePlayer.h.
    bool development = false;    // Clients may use the debug commands.
    OrderedMap<std::string, std::vector<DBRequestVideoData>> videos;  // About the game, by language code.
    OrderedMap<std::string, std::string> dynamicConfig{{"matchTier", "2"}};
    // Redeem codes and their rewards, in the syntax of Data/Reward.h.
    OrderedMap<std::string, std::string> codes{{"TUMBLE", "[102,100,100]"}};
};

class GameServer final : public Object {
  public:
    explicit GameServer(GameServerSettings settings = {});
    std::string Url() const { return fmt::format("http://127.0.0.1:{}", web->Port()); }
    WebServer& Web() { return *web; }
    const GameServerSettings settings;

    // Registers a command handler. It may return the reply; changes to the player's record are added automatically. It
    // refuses the command by throwing a Refusal.
    //     server.On<Unit_SetSkin>([](Player& player, const Unit_SetSkin& command) { ... });
    template <class C, class F>
    void On(F handler);
    // Returns the seed of a player's next roll. The client learns it or can work it out from the reward, so by default
    // it comes from the system's secure generator. A test may replace it to repeat a run.
    std::function<int32_t()> newSeed;
    std::function<void(std::string_view command)> beforeCommand;  // A test may refuse a command by throwing a Refusal.
    std::optional<RpcAnswer> Answer(const RpcCall& call);
    std::map<std::string, const TypeInfo*> Commands() const;  // The record type of each command, by name.

    Player* Find(int64_t role);  // Marks the player as modified; null if there is no such role.
    const Player* Look(int64_t role) const;
    const auto& Players() const { return players; }
    // Queues a push, which is sent after the current command's reply. Does nothing if the role has no session.
    template <class T>
    void Push(int64_t role, const T& push) {
        if (rpc->HasSession(role)) outbox.push_back({role, WireName<T>(), KivUtils::O2D(push)});
    }
    void End(int64_t role, const std::string& why) { rpc->End(role, why); }
    // Runs `changes` as if the player were offline: its pushes are dropped, and the next reply carries the difference.
    void WhileOffline(Player& player, const std::function<void()>& changes);
    Player* Paid(const std::string& order);  // Returns the buyer, or null for an unknown order. Repeats are harmless.
    Player& Enroll(const std::string& platform, const std::string& user);  // Finds or creates the user's role.
    // Issues a session token. A client that names an earlier token goes on as the same login. Any other was started by
    // a person, and names the milliseconds since then: it takes the account over from devices that were started before.
    Login_AuthUserR Admit(const Player& player, const std::string& referrer = {});
    GDRoomInfo RoomInfoFor(const Player& player) const;  // Includes a ticket for the relay.
    int64_t NextId();                                    // Ascending ids for mails and chat messages.
    float timeOffset = 0;  // Seconds added to the clock of all resets. Developers can change it.

  private:
    struct Command {
        const TypeInfo* record = nullptr;
        bool isAnswered = false, isHttp = false;
        std::function<std::optional<RpcAnswer>(Player*, std::string_view body)> run;
    };

    static RpcAnswer Reply(Player* player, KivValue reply, bool withRole);
    const Player* PlayerOf(const std::string& user) const;
    RpcLogin LoginOf(const std::string& token, int64_t now) const;
    RpcLogin Open(const std::string& token);
    void DemandUndamaged(const std::string& user) const;
    void DemandChatPause(const RpcCall& call);
    void AddLoginCommands();
    void Update();
    void Load();
    void SaveDue();
    bool Save(const std::vector<Player*>& group);  // Returns false if it fails; the players then stay in `unsaved`.
    void OnEnd() override;

    std::map<std::string, Command, std::less<>> commands;
    std::map<int64_t, Player> players;               // By role id.
    std::unordered_map<std::string, int64_t> roles;  // Role ids by user.
    std::set<int64_t> unsaved;                       // Roles that were modified since their last save.
    std::optional<PlayerStore> store;                // None without a folder.
    struct PendingPush {
        int64_t role;
        std::string name, body;
    };
    std::vector<PendingPush> outbox;
    int64_t lastId = 0;
    std::map<int64_t, int64_t> lastLogins;      // The highest login number that was issued, by role id.
    std::map<int64_t, RealSeconds> chatPauses;  // When each role's pauses so far are over.
    int64_t lastRole = 10'000;  // Role ids are never reused: tokens and other players' lists refer to them.
    Own<WebServer> web;
    Own<RpcServer> rpc;
    Subscription update;
};

template <class C, class F>
void GameServer::On(F handler) {
    Command& known = commands[WireName<C>()];
    known.record = &TypeOf<C>();
    known.isAnswered = requires { typename C::Reply; };
    known.isHttp = requires { C::Http; };
    known.run = [handler](Player* player, std::string_view body) -> std::optional<RpcAnswer> {
        auto run = [&](const C& command) {
            if constexpr (requires { C::Http; })
                return handler(command);
            else
                return handler(*player, command);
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
            if constexpr (requires {
                              reply.seed;
                              reply.reward;
                          })
                reply.seed = player->rollSeed;
            return Reply(player, KivUtils::O2B(reply), requires { reply.role; });
        }
    };
}
