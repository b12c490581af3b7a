// Whole matches for tests, without a window, a server or a real second passing.
//
//     Match match;                        a player alone in wave group 1, and his match has begun
//     match.Summon(3002);
//     match.Run(30);                      game seconds
//     EXPECT_GT(match.Kills(), 0);
//
//     CoOp battle;                        two players on two devices, with a relay between them
//     battle.first.Summon(3002);
//     battle.Run(30);
//     EXPECT_EQ(battle.Differences(), "");
//     battle.second.Do([&] { EXPECT_EQ(InGameController::Instance()->KillBossCount, 0); });
//
// Everything that a client has once hangs on its main loop: code that touches the match of one of two goes through
// Do().
#pragma once

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Session/BattleReports.h"
#include "Battle/Session/ClientSession.h"
#include "Battle/Session/GameSession.h"
#include "Simulation/Relay.h"

namespace match {

constexpr RealSeconds Frame{0.1};
constexpr std::string_view RelayKey = "key of the tests";
constexpr int64_t Epoch = 1'700'000'000;  // UTC seconds

// of level 5; without units he gets all that there are
GDRoomPlayer Participant(std::string userId, int seat = 0, bool isAI = false);

struct Plan {
    GDSessionConfig config{.gameMode = PracticeMode, .waveGroup = 1, .maxPlayers = 1};
    std::vector<GDRoomPlayer> players{Participant("1")};  // the first one sits here
    BattleScreens* screens = nullptr;                     // none: nobody looks
    uint64_t seed = 1;                                    // of his luck
};

class Client {  // a player's device
  public:
    explicit Client(Plan plan, Relay* relay = nullptr);
    ~Client();

    template <class F>
    decltype(auto) Do(F&& code) {
        UseLoop mine(&loop);
        return code();
    }

    void Begin();  // of the session; the match runs some frames later
    void Step(RealSeconds passed = Frame);
    bool Started();  // its match

    NetPlayer& Player();
    PlayerUnit& Summon(int unitId);  // for nothing, wherever it fits
    Monster& Send(int monsterId, float level = 1);
    // once a second: ever better units, and neither bosses nor the crowd end the match. For pictures and figures
    void Fight();
    int Kills();     // of his units
    int Monsters();  // alive, without bosses
    int Wave();

    void Lose();                // his connection
    void Return();              // and comes back
    void Cut() { cut = true; }  // the relay is gone, and his client finds out by itself

    Plan plan;

  private:
    std::unique_ptr<MainLoop> own;

  public:
    MainLoop& loop;
    std::vector<std::string> told;       // commands that the game server got
    std::vector<InGame_Finish> results;  // reports of the end
    std::vector<std::string> errors;     // lines of the log
    size_t sent = 0;                     // bytes
    bool cut = false;                    // his link
    int lag = 0, steps = 0;              // what others say takes about so many steps to arrive

  private:
    ServerMsg Answer(const std::string& command, std::string_view body);
    void Start(bool isReconnect);

    Relay* relay;
    GDSessionConfig running;  // as the game server knows it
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
    CoOp(match::Plan ofFirst, match::Plan ofSecond);
    static match::Plan Seat(int own, int waveGroup = 1, BattleScreens* screens = nullptr);
    void Run(float gameSeconds);
    bool RunUntil(const std::function<bool()>& done, float mostGameSeconds = 600);
    std::string Differences();  // between the objects on both devices, word by word; empty when there are none

  private:
    Relay relay{std::string(match::RelayKey)};  // before the clients: their links lead to it

  public:
    match::Client first, second;

  private:
    void Step(RealSeconds passed);
};
