// What a tutorial decides in a battle instead of the rules. Everything is unset while none runs.
#pragma once

#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "Data/Enums.h"
#include "Engine/MainLoop.h"

class Node;
struct FixedReward;
namespace Table {
struct PlayerUnit;
struct Tutorial;
}  // namespace Table

struct TutorialController {
    // What the next summon, merge or gamble of the player before the screen brings; none: what he rolls.
    std::function<const Table::PlayerUnit*()> OnTutorialSpawn;
    std::function<const Table::PlayerUnit*(EUnitGradeType merged)> OnTutorialUpgradeSpawn;
    std::function<std::pair<const Table::PlayerUnit*, bool>(EUnitGradeType grade)> OnTutorialGamblingSpawn;

    std::optional<int> TutorialUnitId;  // of the monsters that come
    std::optional<float> TutorialLevel;
    std::optional<float> TutorialWeak;  // a factor for their hit points
    bool tutorialBStart = false;        // the computer's team mate may act
    bool isTutorialObjEnter = false;    // the bottom bar shows what is new
    bool curSessionSkip = false;
    bool lock = false;  // cells take presses only where the tutorial wants them

    std::function<void()> TryStartTutorial = [] {};  // a battle that teaches has begun
    const Table::Tutorial* CurrentTutorial = nullptr;
    std::function<std::vector<FixedReward>()> GetFakeRewards;  // that it shows at its end, and doesn't give
    Ref<Node> TutorialObj;                                     // what covers the present scene for it

    static TutorialController& Instance() { return Service<TutorialController>(); }
    static bool IsTutorialLock() { return Instance().lock; }
    static void SetTutorialObject(Ref<Node> overlay);  // a scene is entered: nothing is decided for it yet
};
