// Static access to the current battle session. It counts as not running as soon as it has ended or was asked to end.
#pragma once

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
