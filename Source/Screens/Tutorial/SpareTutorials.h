// Scripts that no tutorial row starts. To use one, give it a row in Tutorial.tsv and a REGISTER_TUTORIAL, or run it
// directly:
//     TutorialRunner::StartTutorial(row, MakeSpareTutorial(SpareTutorial::Recruit));
#pragma once

#include "Engine/Object.h"

class TutorialBase;

enum class SpareTutorial {
    // In a tutorial battle
    EffectTest,   // A test run with dictated units, a challenge monster and two bosses.
    ForcedRolls,  // Dictates summons, merges and gambles, and pauses the waves.
    // In the lobby
    Empty,
    Recruit,
    UnitUpgrade,
    Quests,
    WavePass,
};

Own<TutorialBase> MakeSpareTutorial(SpareTutorial script);
