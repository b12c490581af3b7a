// Plays tutorials as an obedient player: it reads the overlay's prompt and answers with a real tap or drag.
//     TestWorld world(Accounts::TutorialB);
//     TestPlayer player(world, {.waitsForLobby = false});
//     TutorialDriver driver(world, player);
//     driver.PlayUntil([] { return TutorialRunner::IsCompletedTutorial(ETutorial::TutorialStep_5); });
// It taps where the hand points. It fails the test if that gets nowhere, or if the bubble covers that spot.
// With TUTORIAL_SHOTS=folder it saves a screenshot of every prompt and unlock banner.
#pragma once

#include "Screens/Tutorial/TutorialObject.h"
#include "Support/TestPlayer.h"

// Lets a new account go straight to the lobby. Call it on the client's loop before the login.
void TurnOffTutorials();

class TutorialDriver {
  public:
    TutorialDriver(TestWorld& world, TestPlayer& player) : world(world), player(player) {}

    std::function<void()> whileFree;    // Called twice a second while nothing is asked: free play, closing popups.
    std::vector<std::string> answered;  // One line per prompt: "tap GamePage/.../spawnButton", "read 干得漂亮…".
    bool tapsTwice = false;             // Like an impatient player.

    TutorialPrompt Prompt();
    // Obeys until the condition holds. It runs on the client's loop between prompts, and only while logged in.
    void PlayUntil(const std::function<bool()>& done, double seconds = 900,
                   TestPlayer::Caller = TestPlayer::Caller::current());
    void Skip();  // Makes the hidden gesture, taps the skip button and confirms. The screen must be locked.

  private:
    void Obey(TestPlayer::Caller caller);
    [[noreturn]] void Fail(const std::string& failure, TestPlayer::Caller caller);

    TestWorld& world;
    TestPlayer& player;
};
