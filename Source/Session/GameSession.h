// The session of one battle, from matchmaking to its end. SessionLauncher starts it; other code uses ClientSession.
//     Start():    connects to the relay, joins a session, and waits until both players have identified themselves
//     RunGame():  in the battle scene, spawns the controllers, loads and spawns the players, and starts the match
// A rejoining player receives the existing objects, which are spawned once the battlefield is loaded.
#pragma once

#include "Battle/BattleObjects.h"
#include "Battle/ClientSession.h"
#include "Engine/Scope.h"
#include "Session/ReadyContainer.h"
#include "Simulation/Runner.h"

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

class GameSession final : public BattleSession, public RunnerEvents {
  public:
    GameSession(SessionMode mode, GDSessionConfig config, bool isReconnect);

    static GameSession* Current();  // Null without a session.
    // Replaces the current session.
    static GameSession& Open(SessionMode mode, GDSessionConfig config, bool isReconnect = false);
    static void Drop();                                       // Destroys the current session immediately.
    static Event<const SessionInfo&>& OnGlobalJoinSession();  // Raised on joining; the name is the room code.
    static Dial& Relay();                                     // Connects to the relay; tests replace it.

    Task<ShutdownReason> Start();
    static Task<> RunGame();  // Runs the current session. On failure it shows an error and leaves the scene.
    // The session ended before the match began. The computer takes the place of a partner who was found by random
    // matching and has left. Otherwise it tries to rejoin, or returns to the lobby with an error.
    static Task<> ReplaceSession();
    static Task<> TryShutdown();  // Ends the current session gracefully; does nothing if it is already ending.
    Task<> Shutdown() override { return TryShutdown(); }

    enum class State { Connect, Matching, Play, End };
    State GetGameState() const;
    bool IsReconnecting() const override;

    ::Runner& Runner() const override { return *runner; }
    const GDSessionConfig& Config() const override { return config; }
    void SkipTutorialB() { config.SkipTutorialB(); }
    const Room* RoomRecord() const override { return room ? &*room : nullptr; }
    bool IsRunning() const override { return phase < Phase::Leaving; }
    bool IsLost() const override { return phase == Phase::Lost; }
    bool IsInitialized() const override { return phase >= Phase::Playing; }
    bool HasLostPartner() const { return hasLostPartner; }  // Before the players had identified themselves.

  private:
    enum class Phase {  // It only moves forward.
        Joining,        // Finds the partner.
        Loading,        // Enters the battle scene.
        SettingUp,      // Spawns the players.
        Playing,
        Leaving,  // Shuts down at a local request.
        Left,
        Lost,
    };
    void MoveTo(Phase next) { phase = std::max(phase, next); }
    void End() { MoveTo(IsRunning() ? Phase::Lost : Phase::Left); }  // The session is dropped in the next frame.

    void OnEnd() override;
    void Pump();

    Task<std::optional<Endpoint>> FindRelay();
    Task<ShutdownReason> MakeRoomCode(const Endpoint& relay);
    Task<> WaitMatchingPlayers();
    Task<> Meet();                              // Exchanges user ids with the partner.
    void LosePartner(std::string_view userId);  // The partner has left before that was done.
    static Task<> LimitSetUp(RealSeconds limit);
    SessionProperties GetSessionProperties() const;

    Task<> Initialize();
    Task<> LoadPlayers();
    Task<> CreateNetPlayers();

    void PlayerJoined(PlayerId player) override;
    void PlayerLeft(PlayerId player) override;
    void SessionsListed(const std::vector<SessionInfo>& all) override { sessions = all; }
    void Closed(ShutdownReason reason) override;
    void ContinueAlone();
    void RequestStateAuthority(bool includePlayer);

    SessionMode mode;
    GDSessionConfig config;
    bool isReconnect;
    BattleObjects objects;
    Own<::Runner> runner;
    Own<BattleWorld> world;
    std::optional<Room> room;
    std::optional<std::vector<SessionInfo>> sessions;  // The relay's session list.

    Phase phase = Phase::Joining;
    bool hasLostPartner = false;
    Scope setUp;              // The scope of the waits before the match runs.
    Completion<bool> closed;  // Completes at the end; true if the player already knows why.
    Subscription pump, end;
};
