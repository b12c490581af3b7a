// Starts battles, one at a time, and finds a partner: first a player in the same level tier, then one in the next
// tiers, and finally the computer. The lobby calls MatchingHelper; Controller::InGame rejoins a running battle.
//     auto reason = co_await MatchingHelper::PlayCoOp(waveGroup);
//     MatchingHelper::HandleCoOpResult(reason);
#pragma once

#include "Session/GameSession.h"

class SessionLauncher {
  public:
    // Returns Ok once both players have joined and the battle scene is loading, and Error if another start is running.
    static Task<ShutdownReason> StartSession(SessionMode mode, GDSessionConfig config, bool isReconnect = false);
    static void Cancel();  // Ends the start or the session immediately.

    // The level tiers in search order.
    static std::vector<int> MakeMatchingIndexPools();
    static int GetMatchingIndex(int tryMatchingCount);
    static float GetAIMatchingDelay();  // Unused: the computer joins when the last tier has been searched.
    // Moves on to the next tier when the search takes too long, and from the last to the computer.
    static Task<> WaitExpendMatching(GDSessionConfig config, Token found);

    static bool& CancelFlag();  // Set when the friend has closed the room that was to be joined.

    static Task<> ShowReconnect();  // Handles a connection lost during a battle.

    static void Init();  // Sets the hooks of BattleEntry that lead to the session. Call it once.
};

class MatchingHelper {
  public:
    static void PlayTutorial();                 // The tutorial battle that is due for the player.
    static void PlayTutorialAI(int waveGroup);  // The computer is the partner.
    static void PlayPractice(int waveGroup) { PlayTutorialAI(waveGroup); }
    static Task<ShutdownReason> PlayCoOp(int waveGroup);  // Returns Error when the search moves to another tier.
    // Friends who name the same ended battle meet in one room.
    static Task<ShutdownReason> CraeteCoOp(int waveGroup, std::string endedBattle = {});
    static Task<ShutdownReason> JoinCoOp(std::string sessionName, int waveGroup);
    static Task<bool> createAndInviteSilent();
    static void Cancel() { SessionLauncher::Cancel(); }

    enum class EType { Join = 2, Invite = 4, Silent = 6 };  // The popup that started the request.
    static void HandleCoOpResult(ShutdownReason reason, EType type = {});
    static void HandleCoOpFailedResult(ShutdownReason reason) { HandleCoOpResult(reason, EType::Silent); }
};
