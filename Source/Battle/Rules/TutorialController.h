// The overrides that a tutorial applies to the rules of a battle. All are unset outside a tutorial.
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
    static constexpr int MythWaveGroup = 5;  // That of the last tutorial of plan B.

    // The result of the local player's next summon, merge or gamble; null keeps the roll.
    std::function<const Table::PlayerUnit*()> OnTutorialSpawn;
    std::function<const Table::PlayerUnit*(EUnitGradeType merged)> OnTutorialUpgradeSpawn;
    std::function<std::pair<const Table::PlayerUnit*, bool>(EUnitGradeType grade)> OnTutorialGamblingSpawn;

    std::optional<int> TutorialUnitId;  // Overrides the wave monsters' row.
    std::optional<float> TutorialLevel;
    std::optional<float> TutorialWeak;  // A factor for their hit points.
    bool tutorialBStart = false;        // Allows the computer's seat to act.
    bool isTutorialObjEnter = false;    // Makes the bottom bar show its "new" marks.
    bool curSessionSkip = false;
    bool lock = false;  // Nothing on the boards can be selected; units can be dragged from cells that aren't locked.

    std::function<void()> TryStartTutorial = [] {};  // Called when a tutorial battle starts.
    const Table::Tutorial* CurrentTutorial = nullptr;
    Ref<Node> TutorialObj;  // The tutorial's overlay in the current scene.

    static TutorialController& Instance() { return Service<TutorialController>(); }
    static bool IsTutorialLock() { return Instance().lock; }
    static void SetTutorialObject(Ref<Node> overlay);  // Called on entering a scene; clears the overrides.
};
