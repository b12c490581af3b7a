// What a tutorial decides in a battle instead of the rules. Everything is unset while none runs.
#pragma once

#include <functional>
#include <optional>
#include <utility>

#include "Data/Enums.h"
#include "Engine/MainLoop.h"

namespace Table { struct PlayerUnit; }

struct TutorialController {
    // What the next summon, merge or gamble of the player before the screen brings; none: what he rolls.
    std::function<const Table::PlayerUnit*()> OnTutorialSpawn;
    std::function<const Table::PlayerUnit*(EUnitGradeType merged)> OnTutorialUpgradeSpawn;
    std::function<std::pair<const Table::PlayerUnit*, bool>(EUnitGradeType grade)> OnTutorialGamblingSpawn;

    std::optional<int> TutorialUnitId, TutorialLevel;  // of the monsters that come
    std::optional<float> TutorialWeak;                 // a factor for their hit points
    bool tutorialBStart = false;     // the computer's team mate may act
    bool isTutorialObjEnter = false;  // the bottom bar shows what is new
    bool curSessionSkip = false;
    bool lock = false;               // cells take presses only where the tutorial wants them

    static TutorialController& Instance() { return Service<TutorialController>(); }
};
