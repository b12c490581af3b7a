// Queries on the logged-in player for lobby, battle and tutorial code: stamina, best waves, the tutorial plan and
// custom data. Before the first login they answer as for a new player without stamina.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Data/Enums.h"

struct GDRole;
namespace Table {
struct PlayerUnit;
struct Tutorial;
}  // namespace Table

class GDRoleHelper {
  public:
    static int getLvl();
    static bool hasEnoughStamina();                           // For one battle.
    static int GetCurrentBuyStaminaCost(const GDRole& role);  // In diamonds; it rises with each purchase of the day.
    static std::string GetTodayGameLiveTime();                // "1时2分"

    // ---- wave groups
    static int GetCurrentWaveGroup();
    static int GetBestWaveReal(int waveGroup);
    static int GetBestWave(int waveGroup);         // For analytics: 0 in any group but the normal one.
    static std::string WaveGroupToJArray();        // All best waves, as analytics events hold them.
    static bool HadPassWaveGroup(int waveGroup);   // The player has reached its last wave.
    static bool HadCleanWaveGroup(int waveGroup);  // The player has claimed its whole wave road.
    static bool CanChangeWaveGroup(int waveGroup);

    // ---- tutorials
    static bool IsTutorialPlanB();
    static std::vector<const Table::Tutorial*> GetTutorials();  // The battle tutorials; in plan B only those now due.
    // The wave group of the next battle. A plan-B tutorial keeps its answer until ResetTutorialWG().
    static int GetTutorialWG(bool inTutorial);
    static void ResetTutorialWG();
    static int GetTutorialMode();  // The game mode of the tutorial battle that is due.
    static int GetTutorialId(int gameMode);
    static bool HasMythHelperNextGame();  // The next battle introduces myth units to a plan-B beginner.
    static bool ImmediateStartAIGame();   // The battle button starts a battle with the computer at once.
    static void LogFirstGame(bool isStart);

    // ---- custom data, which the server stores for the client
    // T is std::string, int, int64_t, float or bool. Throws if the stored text can't be parsed.
    template <class T>
    static T GetCustomData(std::string_view key, T defaultValue);
    // The record changes when the reply arrives. A failure is not reported.
    static void SetCustomData(std::string_view key, std::string_view value);
    template <std::same_as<bool> Bool>
    static void SetCustomData(std::string_view key, Bool value) {
        SetCustomData(key, value ? "True" : "False");
    }
};

namespace ConditionHelper {
bool IsCondOk(EUnlockType type, const std::vector<int>& param);  // WaveClear takes a wave group and a wave.
bool IsWaveCleanOk(const Table::PlayerUnit& unit);               // The wave that unlocks the unit has been reached.
}  // namespace ConditionHelper
