// Server actions on the player's account: name and avatar, settings, tutorials, stamina, gifts and the difficulty.
#pragma once

#include <functional>
#include <string>

#include "Data/Enums.h"
#include "Engine/Task.h"

struct GDConfig;

namespace Controller {

class User {
  public:
    // If the record is still yesterday's, loads the new day, and the lobby redraws the screens. Otherwise it returns at
    // once.
    static Task<> BeginDay();
    static Task<int> LoadUser();  // Loads the record again and returns the reply's code. A ban shows its popup.
    // This edition's server needs neither of these.
    static Task<bool> EnterLobby() { co_return true; }
    static Task<bool> LinkReward() { co_return true; }

    static Task<> CheckNickName();  // Asks a player who has no name yet to choose one.
    static Task<bool> SetNickName(std::string nickname);
    static Task<bool> ChangeProfile(int profileId);  // 0 is the default avatar.
    static Task<bool> ChangeFrame(int frameId);      // -1 is no frame.

    // `change` edits the settings record, which is saved if it returns true. The reply is ignored. See also Seen.h.
    static void TrySaveConfig(const std::function<bool(GDConfig&)>& change);
    // Adds marks that a newly loaded record may lack: those of an earlier record, and those that couldn't be saved.
    static void KeepMarks(const GDConfig& earlier);

    // A refusal of these two shows nothing.
    static Task<bool> CompleteTutorial(ETutorial tutorial);  // Leaves its rewards in DataHelper::TutorialRewards.
    static Task<bool> SkipTutorial();

    // These wait until the player has closed the rewards.
    static Task<bool> BuyStamina(bool isPaid);  // For diamonds, or else for a video.
    static Task<bool> FirstPurchaseBonus();
    static Task<bool> Redeem(std::string code);

    static bool IsRemainStaminaAdCount();
    static Task<bool> OpenDailyLuck();  // The caller plays the video first, and reveals the result.

    static Task<bool> ChangeWaveGroup(int waveGroup);         // Rebuilds the lobby behind the curtain.
    static Task<bool> ChangeWaveGroupBackend(int waveGroup);  // Leaves the lobby as it is.
    // Before joining a room: changes to its wave group if necessary, and returns whether the player may play it.
    static Task<bool> TryChangeWaveGroup(EWaveGroup wanted);
};

}  // namespace Controller
