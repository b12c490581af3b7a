// A one-shot gate that holds a lobby tutorial back until the player has closed the reward popup. The lobby scene sets
// DataHelper::IsTutorial and waits here; the popup opens the gate when it hides.
#pragma once

#include "Engine/Task.h"

class TutorialBlocker {
  public:
    static void StartBlocking();             // Closes a new gate.
    static Task<> WrapByCompletionSource();  // Closes a new gate and completes when it opens.
    static void StopBlocking();              // Does nothing unless a gate is closed.
};
