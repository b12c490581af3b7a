// New players who follow the tutorials, and play freely in between.
#pragma once

#include <initializer_list>
#include <optional>
#include <string_view>

#include "Data/Tables/Progress.h"
#include "Protocol/GDRole.h"
#include "Support/TutorialDriver.h"

struct Beginner {
    TestWorld world;
    TestPlayer player;
    TutorialDriver driver{world, player};
    bool isEager = false;  // Also summons whenever the coins allow it, and merges before being shown how.

    explicit Beginner(Accounts plan, uint64_t seed = 1);
    void BeEager() { isEager = driver.tapsTwice = true; }
    void BePassive();  // Does nothing without being asked. Has a 9:20 screen.

    bool TapIfOffered(std::string_view name);  // Taps this button of the topmost screen, if a tap reaches it now.
    bool CloseDialog();
    // What the tutorials leave to the player: merging, gambling for legends, and closing dialogs. Eager players also
    // fight in ordinary battles.
    void PlayFreely();
    void PlayToTheLobby() { driver.PlayUntil(IsPastTheBattles, 1500); }
    static bool IsPastTheBattles();

    GDRole Stored();  // A copy of the server's record.
    void ExpectRecordedOnce(std::initializer_list<ETutorial> tutorials);
    void ExpectNoWarnings();
    void ExpectUsableLobby();

  private:
    bool TryTap(const std::function<Node*()>& find);
};

// These run on the client's loop.
bool IsInLobby();
bool IsLobbyIdle();
bool HasLearnedAll();

// A beginner who also answers the lobby's popups, and starts battles while a tutorial is left.
struct Newcomer : Beginner {
    bool isHasty = false;  // Ends each ordinary battle by code in its first wave.

    explicit Newcomer(Accounts plan);
    void UseLobby();
    void Fight();
    // Restarts with the record that plan A's battle leaves, except that any further battle brings level 2.
    void SkipTheFirstBattle(int bestWave = 20);
    void ExpectFreeLobby();
};
