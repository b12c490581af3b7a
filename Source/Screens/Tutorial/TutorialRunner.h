// The registry of tutorial scripts and their runner. The start-up, the lobby and a tutorial battle ask it whether a
// tutorial is due and let it start one. It runs one script at a time, records its completion on the server and follows
// the table's chain. What the battle rules need of a running tutorial is in Battle/Rules/TutorialController.h.
#pragma once

#include "Data/Enums.h"
#include "Engine/Task.h"

class TutorialBase;
namespace Table {
struct Tutorial;
}

class TutorialRunner {
  public:
    // A preference. While it is true, no tutorial is due on this device. Only tests and tools write it.
    static constexpr const char* OffSetting = "教程_跳过";

    static void Init();                // Sets the hooks through which the lower libraries reach the runner.
    static void InitializeTutorial();  // Checks the scripts against the tables, once they are loaded.

    static bool CanStartTutorial(bool isInGame);  // Whether a battle tutorial, or else a lobby tutorial, is due.
    static bool TryStartTutorial(bool isInGame);
    static bool TryStartTutorial(ETutorial id);  // If it is completed, tries the next of its automatic chain.
    static void TryStartTutorialInGame();        // Starts the tutorial battle, if one is due.
    // Runs this script as the tutorial of this row. Leaving the scene cancels it.
    static Task<> StartTutorial(const Table::Tutorial& row, Own<TutorialBase> script);

    static Task<> SaveTutorial(ETutorial id);  // Records it on the server, unless it is completed.
    static Task<> SaveMissed();                // Repeats the last save if it failed, also after a restart of the game.
    static Task<> SkipTutorial();              // Skips all tutorials; in a battle it shows the result.
    static void CancelTutorial();

    static bool IsRunningTutorial();
    static bool IsCompletedTutorial(ETutorial id);

    struct Registration {
        Registration(ETutorial id, Own<TutorialBase> (*make)());
    };
};

// Put this in the script's .cpp. A tutorial without a script is never due.
#define REGISTER_TUTORIAL(Class, id)                                             \
    static const TutorialRunner::Registration Class##Registration(ETutorial::id, \
                                                                  []() -> Own<TutorialBase> { return Make<Class>(); })
