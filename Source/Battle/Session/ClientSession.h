// The running battle as everybody else finds it. What arrives after its end, or after it was asked to end, does
// nothing.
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
    static bool IsInitialized();  // the battle has been set up on this peer: units and screens may act
    static bool IsSetUp();        // there is a match
    static ::Runner* Runner();    // null without a session
    static const GDSessionConfig& Config();
    static const Room* RoomRecord();  // who plays, from the game server; null until it has told
    static bool IsTutorial() { return Config().IsTutorial(); }
    static bool IsTutorialB() { return Config().IsTutorialB(); }
    static bool IsTutorialA() { return Config().gameMode == TutorialA; }
    static bool IsTutorialB3() { return Config().gameMode == TutorialB3; }
    static bool IsSharedMasterOrSingle();  // this peer carries the match
    static bool IsSharedClient() { return !IsSharedMasterOrSingle(); }

    // Whose waves, map and challenges the battle has: a tutorial's own, else the session's. The lobby starts a session
    // with the player's current group, and two peers must agree even if their records don't.
    static int WaveGroup();
};
