/*
 * Derives the session's state from the current world's runner, so without a world all three checks
 * are false; the config comes from a shared service.
 */
#include "Battle/Session/ClientSession.h"

#include "Battle/World.h"

bool ClientSession::IsRunning() { return BattleWorld::Current() && BattleWorld::Current()->Runner().Running(); }
bool ClientSession::IsInitialized() { return IsRunning(); }
bool ClientSession::IsSetUp() { return IsRunning(); }
const GDSessionConfig& ClientSession::Config() { return Service<GDSessionConfig>(); }
bool ClientSession::IsTutorial() { return Config().IsTutorial(); }
bool ClientSession::IsTutorialB() { return Config().IsTutorialB(); }
