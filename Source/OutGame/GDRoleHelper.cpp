/*
 * Answers questions about the player by combining the player's record with the game's tables.
 * Nearly all of them read the record through Role(), which also works before login. The tutorial
 * queries build on each other: the tutorials that are due decide the wave group, and the wave
 * group decides the game mode. That wave group is remembered in a service until it is reset, so
 * these calls depend on what was asked before.
 */
#include "OutGame/GDRoleHelper.h"

#include "Engine/Json.h"
#include "Framework/TimeHelper.h"
#include "OutGame/DynamicConfig.h"
#include "OutGame/EventLogger.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/Commands.h"

namespace {

constexpr int Normal = static_cast<int>(EWaveGroup::Normal), Hard = static_cast<int>(EWaveGroup::Hard);
constexpr int PlanAMode = 100;

struct PlanBStep {
    ETutorial id;
    int waveGroup, gameMode;
};
// Links a tutorial, its wave group and its game mode; GetTutorialMode() looks up by group and
// GetTutorialId() by mode. GetTutorials() takes the first row's id as its lower bound, so the
// lowest id must stay first.
constexpr PlanBStep PlanBSteps[] = {
    {ETutorial::TutorialStep_5, 3, 101},
    {ETutorial::TutorialStep_5_1, 4, 102},
    {ETutorial::TutorialStep_5_2, 5, 103},
};

struct TutorialWaveGroup {
    // 0 means that no group has been chosen yet.
    int chosen = 0;
};

// The blank record is static, so the returned reference stays valid. A login puts a new record in
// place, so read the role afresh rather than keep the reference.
const GDRole& Role() {
    static const GDRole nobody{.lv = 1, .currentWaveGroup = Normal};
    return OutGameClient::IsLoggedIn() ? OutGameClient::Role() : nobody;
}

bool IsCompleted(const Table::Tutorial& tutorial) { return Has(Role().tutorialList, tutorial.Id); }

}  // namespace

int GDRoleHelper::getLvl() { return Role().lv; }

bool GDRoleHelper::hasEnoughStamina() {
    // Stamina equal to the cost is enough. The login check is needed because Stamina() doesn't go
    // through Role().
    return OutGameClient::IsLoggedIn() && OutGameClient::Stamina() >= Table::CostConfig::Get().StaminaCost;
}

int GDRoleHelper::GetCurrentBuyStaminaCost(const GDRole& role) {
    int purchases = Saturate<int>(role.GetStatisticsByToday("paid_stamina"));
    // The number of purchases already made today is the index: with none the price is entry 0, and
    // with two it is entry 2.
    return EntryOrLast(Table::CostConfig::Get().BuyStaminaCostNew, purchases);
}

std::string GDRoleHelper::GetTodayGameLiveTime() {
    return TimeHelper::ToHoursAndMinutes(Role().GetStatisticsByToday("live_times"));
}

// ---- wave groups ----------------------------------------------------------------------------------------------------

int GDRoleHelper::GetCurrentWaveGroup() { return Role().currentWaveGroup; }
int GDRoleHelper::GetBestWaveReal(int waveGroup) { return Role().GetOrNewWaveGroup(waveGroup).bestWave; }

// Reads a statistic, not the wave group list that GetBestWaveReal() uses, so don't swap one for
// the other.
int GDRoleHelper::GetBestWave(int waveGroup) {
    return waveGroup > Normal ? 0 : Saturate<int>(Role().GetStatistics("normal_best_wave"));
}

std::string GDRoleHelper::WaveGroupToJArray() {
    struct Best {
        // Here game_mode holds the wave group, not a mode from PlanBSteps.
        int game_mode, last_wave;
    };
    std::vector<Best> all;
    for (const GDWaveGroupItem& item : Role().waveGroupList) all.push_back({item.waveGroup, item.bestWave});
    return ToJson(all);
}

bool GDRoleHelper::HadPassWaveGroup(int waveGroup) {
    return GetBestWaveReal(waveGroup) >= Table::Wave::GetMaxWave(waveGroup);
}

bool GDRoleHelper::HadCleanWaveGroup(int waveGroup) {
    return OutGameClient::IsLoggedIn() && Role().IsWaveRoadAllRewarded(waveGroup);
}

// Only the hard group has a condition; any other number is accepted, including the groups of plan
// B.
bool GDRoleHelper::CanChangeWaveGroup(int waveGroup) { return waveGroup != Hard || HadCleanWaveGroup(Normal); }

// ---- tutorials ------------------------------------------------------------------------------------------------------

bool GDRoleHelper::IsTutorialPlanB() { return Role().tutorialB; }

std::vector<const Table::Tutorial*> GDRoleHelper::GetTutorials() {
    auto tutorials = Table::Tutorial::InGameTutorials();
    if (!IsTutorialPlanB()) return tutorials;
    // Drops rows before plan B's first step, finished rows and rows whose predecessor is
    // unfinished. If TutorialStep_5 is done and is the Prev of TutorialStep_5_1, the former goes
    // and the latter stays. HasPrev() must be tested before Prev is dereferenced.
    std::erase_if(tutorials, [](const Table::Tutorial* row) {
        return row->Id < PlanBSteps[0].id || IsCompleted(*row) || (row->HasPrev() && !IsCompleted(*row->Prev));
    });
    return tutorials;
}

int GDRoleHelper::GetTutorialWG(bool inTutorial) {
    if (!inTutorial || !IsTutorialPlanB()) return GetCurrentWaveGroup();
    int& chosen = Service<TutorialWaveGroup>().chosen;
    // Looks for a due tutorial only while nothing is chosen. Completing the tutorial during its
    // battle would otherwise move the answer on to the next step's group. If none is due, the
    // choice stays 0 and the next call looks again.
    if (const Table::Tutorial* due = chosen ? nullptr : Entry(GetTutorials(), 0)) chosen = due->UsedWaveGroup;
    return chosen ? chosen : GetCurrentWaveGroup();
}

void GDRoleHelper::ResetTutorialWG() { Service<TutorialWaveGroup>() = {}; }

int GDRoleHelper::GetTutorialMode() {
    // This call can fix the choice for later GetTutorialWG() calls. In plan B, group 4 gives mode
    // 102. In plan A the call returns the current group, so the plan is checked below even when a
    // row matches.
    auto step = std::ranges::find(PlanBSteps, GetTutorialWG(true), &PlanBStep::waveGroup);
    return IsTutorialPlanB() && step != std::end(PlanBSteps) ? step->gameMode : PlanAMode;
}

int GDRoleHelper::GetTutorialId(int gameMode) {
    auto step = std::ranges::find(PlanBSteps, gameMode, &PlanBStep::gameMode);
    // Mode 103 gives TutorialStep_5_2; a mode without a row, such as 100, gives TutorialStep_1.
    return static_cast<int>(step != std::end(PlanBSteps) ? step->id : ETutorial::TutorialStep_1);
}

bool GDRoleHelper::HasMythHelperNextGame() {
    const GDRole& role = Role();
    int games = role.totalGameCount;
    // After the first game this stays true until special_confirm is no longer 0; from the second
    // game on it is false.
    return role.tutorialB && (games == 0 || (games == 1 && role.GetStatistics("special_confirm") == 0));
}

bool GDRoleHelper::ImmediateStartAIGame() {
    return OutGameClient::IsLoggedIn() && (Role().totalGameCount == 0 || HasMythHelperNextGame());
}

void GDRoleHelper::LogFirstGame(bool isStart) {
    if (HasMythHelperNextGame()) EventLogger::TutorialLog(isStart ? "tutorial_1b_ai1Start" : "tutorial_1b_ai1End");
}

// ---- custom data ----------------------------------------------------------------------------------------------------

template <class T>
T GDRoleHelper::GetCustomData(std::string_view key, T defaultValue) {
    // Null means that the key isn't stored, and only then is the default used. A stored text is
    // converted even if it is empty.
    const std::string* text = Role().customData.Get(std::string(key));
    return text ? DynamicConfig::ConvertToType<T>(*text) : defaultValue;
}
// The template's body is in this source file, so another type needs its own line here or its
// callers won't link.
template std::string GDRoleHelper::GetCustomData(std::string_view, std::string);
template int GDRoleHelper::GetCustomData(std::string_view, int);
template int64_t GDRoleHelper::GetCustomData(std::string_view, int64_t);
template float GDRoleHelper::GetCustomData(std::string_view, float);
template bool GDRoleHelper::GetCustomData(std::string_view, bool);

void GDRoleHelper::SetCustomData(std::string_view key, std::string_view value) {
    // The views are copied into strings because the request goes on after this method has
    // returned.
    Send(Role_SetCustomData{std::string(key), std::string(value)}).Detach();
}

// ---- unlock conditions ----------------------------------------------------------------------------------------------

bool ConditionHelper::IsCondOk(EUnlockType type, const std::vector<int>& param) {
    // Types other than WaveClear pass without a check. For the parameters {1, 20} the best wave in
    // group 1 must be at least 20, so 20 passes and 19 doesn't.
    return type != EUnlockType::WaveClear || GDRoleHelper::GetBestWaveReal(Entry(param, 0)) >= Entry(param, 1);
}

bool ConditionHelper::IsWaveCleanOk(const Table::PlayerUnit& unit) {
    return IsCondOk(unit.UnlockType, unit.UnlockParams);
}
