/*
 * Lets rules and screens ask about the current battle without checking for one: each query tests
 * the session first and otherwise gives false, null or an empty config.
 */
#include "Battle/ClientSession.h"

#include "Battle/Rules/InGameController.h"

BattleSession* BattleSession::Current() { return HasLoop() ? Service<Own<BattleSession>>().Get() : nullptr; }

namespace {
BattleSession* Session() { return BattleSession::Current(); }
}  // namespace

bool ClientSession::IsRunning() { return Session() && Session()->IsRunning(); }
bool ClientSession::IsInitialized() { return Session() && Session()->IsInitialized(); }
bool ClientSession::IsSetUp() { return Session() && InGameController::IsValid(); }
bool ClientSession::IsReconnecting() { return Session() && Session()->IsReconnecting(); }
::Runner* ClientSession::Runner() { return Session() ? &Session()->Runner() : nullptr; }
// False without a session, so IsSharedClient is true then.
bool ClientSession::IsSharedMasterOrSingle() { return Session() && Session()->Runner().Host(); }
const Room* ClientSession::RoomRecord() { return Session() ? Session()->RoomRecord() : nullptr; }

const GDSessionConfig& ClientSession::Config() {
    // Static, so that the returned reference outlives the call.
    static const GDSessionConfig none;
    return Session() ? Session()->Config() : none;
}

int ClientSession::WaveGroup() {
    constexpr int FirstTutorialWaveGroup = 3;  // The tutorial groups are in the order of their modes.
    // If IsTutorialB holds for gameMode 102, the group is 102 - 101 + 3 = 4.
    return IsTutorialB() ? Config().gameMode - TutorialB1 + FirstTutorialWaveGroup : Config().waveGroup;
}
