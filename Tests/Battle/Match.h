// Fixtures that play whole matches without a window, a game server or real time.
//
//     Match match;                        a started single-player match in wave group 1
//     match.Summon(3002);
//     match.Run(30);                      game seconds
//     EXPECT_GT(match.Kills(), 0);
//
//     CoOp battle;                        two clients connected through a relay
//     battle.first.Summon(3002);
//     battle.Run(30);
//     EXPECT_EQ(battle.Differences(), "");
//     battle.second.Do([&] { EXPECT_EQ(InGameController::Instance()->KillBossCount, 0); });
//
// A client's singletons belong to its main loop, so code that touches one of two clients runs inside Do().
#pragma once

#include "Battle/ClientSession.h"
#include "Battle/Rules/BattleReports.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Session/GameSession.h"
#include "Simulation/Relay.h"

namespace match {

constexpr RealSeconds Frame{0.1};
constexpr std::string_view RelayKey = "key of the tests";
constexpr int64_t Epoch = 1'700'000'000;  // Unix time in seconds.

// A level 5 player. One without units is given every unit.
GDRoomPlayer Participant(std::string userId, int seat = 0, bool isAI = false);

struct Plan {
    GDSessionConfig config{.gameMode = PracticeMode, .waveGroup = 1, .maxPlayers = 1};
    std::vector<GDRoomPlayer> players{Participant("1")};  // The first is the local player.
    BattleScreens* screens = nullptr;                     // Null runs headless.
    uint64_t seed = 1;                                    // Seeds the client's random numbers.
};

struct TestConnection;

class Client {  // One player's client.
  public:
    explicit Client(Plan plan, Relay* relay = nullptr);
    ~Client();

    template <class F>
    decltype(auto) Do(F&& code) {
        UseLoop mine(&loop);
        return code();
    }

    void Begin();  // Starts the session; the match starts a few frames later.
    void Step(RealSeconds passed = Frame);
    bool Started();  // Whether its match has started.

    NetPlayer& Player();
    PlayerUnit& Summon(int unitId);  // Spawns a free unit in any cell with room.
    Monster& Send(int monsterId, float level = 1);
    // Call once per second to keep a match going: adds ever better units and removes bosses and excess monsters.
    void Fight();
    int Kills();     // By the local player's units.
    int Monsters();  // Living monsters, without bosses.
    int Wave();

    void Disconnect();          // Closes the connection and drops the session.
    void Rejoin();              // Rejoins the match.
    void Cut() { cut = true; }  // Closes the connection and lets the client notice.
    // From now on the connection loses everything that the client sends, and after `incomingSteps` everything that it
    // would receive. Neither end sees it close. A later Rejoin() uses a new connection.
    void GoSilent(int incomingSteps = 0);
    void Inject(std::string_view message);  // Sends raw bytes to the relay on the client's connection.

    Plan plan;

  private:
    std::unique_ptr<MainLoop> own;

  public:
    MainLoop& loop;
    std::vector<std::string> commands;   // The commands that the game server received.
    std::vector<InGame_Finish> results;  // The result reports.
    std::vector<std::string> errors;     // The logged errors.
    size_t sent = 0;                     // Bytes sent to the relay.
    bool cut = false;
    int lag = 0, steps = 0;  // Incoming messages are delayed by about `lag` steps.
    int loadingSteps = 0;    // How long the battle scene takes to load once the session has been joined.

  private:
    friend TestConnection;
    ServerMsg Answer(const std::string& command, std::string_view body);
    void Start(bool isReconnect);

    Relay* relay;
    TestConnection* connection = nullptr;
    std::vector<std::unique_ptr<Connection>> abandoned;  // Silent connections, which must stay open.
    GDSessionConfig running;                             // The session's config as the game server stored it.
    Subscription log;
};

}  // namespace match

class Match : public match::Client {
  public:
    explicit Match(match::Plan plan = {});
    void Run(float gameSeconds);
    bool RunUntil(const std::function<bool()>& done, float mostGameSeconds = 600);
    static InGameController& Controller() { return *InGameController::Instance(); }

  private:
    std::unique_ptr<UseLoop> here;
};

class CoOp {
  public:
    explicit CoOp(int waveGroup = 1, BattleScreens* screensOfFirst = nullptr, BattleScreens* screensOfSecond = nullptr);
    CoOp(match::Plan ofFirst, match::Plan ofSecond, bool waitForStart = true);
    static match::Plan Seat(int own, int waveGroup = 1, BattleScreens* screens = nullptr);
    void Run(float gameSeconds);
    bool RunUntil(const std::function<bool()>& done, float mostGameSeconds = 600);
    void Step(RealSeconds passed = RealSeconds(0.025));
    void PumpRelay(RealSeconds passed);
    const Relay& Core() const { return relay; }
    std::string Differences();  // Compares both peers' objects word by word; empty when they agree.

  private:
    Relay relay{std::string(match::RelayKey)};  // Declared first, because the clients connect to it.

  public:
    match::Client first, second;
};
