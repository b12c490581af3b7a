// One battle's session, from the search for the other player to its end. The SessionLauncher starts it; everybody else
// sees it through ClientSession.
//     Start():    relay -> session -> both players have said who they are
//     RunGame():  in the battle scene: the match's own objects -> who plays with what -> his player object -> the match
//     runs
// A player who comes back finds all of that as it is; it is set up for him only when the battlefield has been loaded.
#pragma once

#include "Battle/Session/BattleObjects.h"
#include "Battle/Session/ReadyContainer.h"
#include "Engine/Scope.h"
#include "Protocol/Battle.h"

struct GameSessionInitException : std::runtime_error {
    enum Code {
        LOAD_GAMEDATA_FAIL = 0,
        ROOM_IS_NULL = 1,
        MATCHING_PLAYER_FAIL = 1000,
        LOAD_PLAYER_FAIL = 1001,
        MATCHING_CANCELED = 1002,
        UNKNOWN_ERROR = 10000
    };
    GameSessionInitException(Code code, const std::string& message) : std::runtime_error(message), code(code) {}
    Code code;
};

class GameSession final : public Object, public RunnerEvents {
  public:
    GameSession(SessionMode mode, GDSessionConfig config, bool isReconnect);

    static GameSession* Current();  // null without one
    // in the place of the last one
    static GameSession& Open(SessionMode mode, GDSessionConfig config, bool isReconnect = false);
    static void Drop();                                       // at once, whatever it does
    static Event<const SessionInfo&>& OnGlobalJoinSession();  // a session was entered: its name is a friend's room code
    static Dial& Relay();                                     // how to reach one; a test has its own

    Task<ShutdownReason> Start();
    static Task<> RunGame();      // of the current one; when that fails, the player is told and led on
    static Task<> TryShutdown();  // ends the current one in order; does nothing when it is ending already

    enum class State { Connect, Matching, Play, End };
    State GetGameState() const;
    bool IsReconnecting() const;  // he is not yet back in the match

    ::Runner& Runner() const { return *runner; }
    const GDSessionConfig& Config() const { return config; }
    const Room* RoomRecord() const { return room ? &*room : nullptr; }
    bool IsRunning() const { return !isTryShutdown && !over; }
    bool IsLost() const { return over && !isTryShutdown; }  // it has ended though nobody here asked for that
    bool IsInitialized() const { return initialized; }

    std::string roomName;  // of the battle at the game server; both players have the same

  private:
    void OnEnd() override;
    void Pump();

    Task<std::optional<Endpoint>> FindRelay();
    Task<ShutdownReason> MakeRoomCode(const Endpoint& relay);
    Task<> WaitMatchingPlayers();
    SessionProperties GetSessionProperties() const;

    Task<> Initialize();
    Task<> LoadPlayers();
    Task<> CreateNetPlayers();

    void PlayerJoined(PlayerId player) override;
    void PlayerLeft(PlayerId player) override;
    void SessionsListed(const std::vector<SessionInfo>& all) override { sessions = all; }
    void Closed(ShutdownReason reason) override;
    void RequestStateAuthority(bool includePlayer);

    SessionMode mode;
    GDSessionConfig config;
    bool isReconnect;
    BattleObjects objects;
    Own<::Runner> runner;
    Own<BattleWorld> world;
    std::optional<Room> room;
    std::optional<std::vector<SessionInfo>> sessions;  // of the relay's lobby

    bool isTryShutdown = false, over = false;
    bool connected = false, initializing = false, initialized = false, cancelled = false;
    Scope setUp;              // of the waits before the match runs
    bool told = false;        // the player knows why it ends
    Completion<bool> closed;  // whether he does
    Subscription pump, end;
};
