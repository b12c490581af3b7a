// The current battle's session, as its rules and screens see it. It counts as not running as soon as it has ended or
// was asked to end.
#pragma once

#include "Engine/Task.h"
#include "Protocol/Battle.h"

class Runner;

enum GameModes {
    NormalMode = 0,
    SingleModes = 100,
    TutorialA = 100,
    TutorialB1 = 101,
    TutorialB2 = 102,
    TutorialB3 = 103,
    PracticeMode = 300
};

class ClientSession {
  public:
    static bool IsRunning();
    static bool IsInitialized();  // The battle is set up on this peer, so units and screens may act.
    static bool IsSetUp();        // The match controller exists.
    static bool IsReconnecting();
    static ::Runner* Runner();  // Null without a session.
    static const GDSessionConfig& Config();
    static const Room* RoomRecord();  // The participants; null until the game server has replied.
    static bool IsTutorial() { return Config().IsTutorial(); }
    static bool IsTutorialB() { return Config().IsTutorialB(); }
    static bool IsTutorialA() { return Config().gameMode == TutorialA; }
    static bool IsTutorialB3() { return Config().gameMode == TutorialB3; }
    static bool IsSharedMasterOrSingle();  // Whether this peer is the host.
    static bool IsSharedClient() { return !IsSharedMasterOrSingle(); }

    // The group that defines the waves, map and challenges: the tutorial's, or else the session's. It is not read from
    // the player's record, because both peers must agree on it.
    static int WaveGroup();
};

// What a match needs from the session that runs it; GameSession implements it, one library above. Most code asks
// ClientSession instead, which also answers without a session.
class BattleSession : public Object {
  public:
    static BattleSession* Current();  // Null without a session.

    virtual ::Runner& Runner() const = 0;
    virtual const GDSessionConfig& Config() const = 0;
    virtual const Room* RoomRecord() const = 0;
    virtual bool IsRunning() const = 0;
    virtual bool IsLost() const = 0;  // It ended without a local request.
    virtual bool IsInitialized() const = 0;
    virtual bool IsReconnecting() const = 0;  // True until a rejoining player is back in the match.
    virtual Task<> Shutdown() = 0;            // Ends it gracefully; does nothing if it is already ending.

    std::string roomName;  // The battle's name on the game server; the same for both players.
};
