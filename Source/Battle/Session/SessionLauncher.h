// Starts battles, one at a time, and finds the other player: those of a like level first, then the next ones, and at
// last the computer. The lobby calls MatchingHelper; Controller::InGame leads back into a battle that still runs.
//     auto reason = co_await MatchingHelper::PlayCoOp(waveGroup);
//     MatchingHelper::HandleCoOpResult(reason);
#pragma once

#include "Battle/Session/GameSession.h"

class SessionLauncher {
  public:
    // Ok once both players are there and the battle scene is on its way. A start while another one runs is an Error.
    static Task<ShutdownReason> StartSession(SessionMode mode, GDSessionConfig config, bool isReconnect = false);
    static void Cancel();  // the start or the session, at once

    // tiers of player levels, in the order in which they are searched
    static std::vector<int> MakeMatchingIndexPools();
    static int GetMatchingIndex(int tryMatchingCount);
    static float GetAIMatchingDelay();  // until the computer's team mate "was found"
    // goes on to the next tier when it takes too long
    static Task<> WaitExpendMatching(GDSessionConfig config, Token found);

    static bool& CancelFlag();  // the friend whose room was to be joined has given up

    static Task<bool> Rejoin(GDSessionConfig config);                // a battle that still runs
    static Task<bool> TryReconnect();                                // asks the game server for it first
    static Task<> ShowReconnect();                                   // the connection was lost in the middle of it
    static Task<bool> TryIntoRoom(std::string room, int waveGroup);  // of a friend, by a link

    static void Init();  // once: start-up, login and error dialogs reach battles from then on
};

class MatchingHelper {
  public:
    static void PlayTutorial(int gameMode);
    static void PlayTutorialAI(int waveGroup);  // with the computer
    static void PlayPractice(int waveGroup) { PlayTutorialAI(waveGroup); }
    static Task<ShutdownReason> PlayCoOp(int waveGroup);  // Error when the search goes on with others
    static Task<ShutdownReason> CraeteCoOp(int waveGroup);
    static Task<ShutdownReason> JoinCoOp(std::string sessionName, int waveGroup);
    static Task<bool> createAndInviteSilent();
    static void Cancel() { SessionLauncher::Cancel(); }

    enum class EType { Join = 2, Invite = 4, Silent = 6 };  // which popup asked; others have their own numbers
    static void HandleCoOpResult(ShutdownReason reason, EType type = {});
    static void HandleCoOpFailedResult(ShutdownReason reason) { HandleCoOpResult(reason, EType::Silent); }
};
