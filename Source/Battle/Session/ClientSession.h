// The running battle as everybody else finds it. What arrives after its end, or after it was asked to end, does nothing.
#pragma once

#include "Protocol/Battle.h"

class GameSession;
class Runner;

enum GameModes { NormalMode = 0, SingleModes = 100, TutorialA = 100, TutorialB1 = 101, TutorialB2 = 102, TutorialB3 = 103 };

class ClientSession {
  public:
    static bool IsRunning();
    static bool IsInitialized();     // the battle has been set up on this peer: units and screens may act
    static ::Runner* Runner();       // null without a session
    static const GDSessionConfig& Config();
    static const Room* RoomRecord();  // who plays, from the game server
    static bool IsTutorial();
    static bool IsTutorialB();
    static bool IsSetUp();
};
