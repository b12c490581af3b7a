/*
 * Answers tutorial prompts with real input until a condition holds. PlayUntil checks the
 * condition, then either hands the current prompt to Obey or runs the world in short waits until
 * one appears. Obey notes the prompt, lets it settle, and repeats its tap or drag until the
 * prompt's number changes. The client's objects are read through player.Do, on that client's loop.
 */
#include "Support/TutorialDriver.h"

#include "Engine/Draw/Camera.h"
#include "Engine/Preferences.h"
#include "Engine/Scene/Stage.h"
#include "Framework/Signals.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Tutorial/TutorialRunner.h"
#include "Support/LookCheck.h"

using Kind = TutorialPrompt::Kind;

void TurnOffTutorials() { Service<Preferences>().SetBool(TutorialRunner::OffSetting, true); }

static std::string Describe(const TutorialPrompt& prompt) {
    switch (prompt.kind) {
        case Kind::Bubble: return "read " + prompt.text;
        case Kind::Button: return "tap " + PathOf(*prompt.button);
        case Kind::TapAt: return "tap at the hand";
        case Kind::Drag: return "drag";
        case Kind::None: return "nothing";
    }
}

// A bubble without a pointer is itself what the player reads and taps, so it has nothing to cover.
// Otherwise the spot is tested in the bubble's own coordinates.
static bool BubbleCoversTarget(const TutorialPrompt& prompt) {
    if (!prompt.bubble || (prompt.kind == Kind::Bubble && !prompt.pointer)) return false;
    Vec2 target = prompt.pointer ? Vec2(prompt.pointer->WorldPosition()) : prompt.at;
    return prompt.bubble->LocalRect().Contains(prompt.bubble->ToLocal(target));
}

TutorialPrompt TutorialDriver::Prompt() {
    return player.Do([] { return TutorialObject::Current() ? TutorialObject::Current()->Prompt() : TutorialPrompt(); });
}

void TutorialDriver::PlayUntil(const std::function<bool()>& done, double seconds, TestPlayer::Caller caller) {
    // Login is tested first, so `done` may use records that exist only after it.
    auto isDone = [&] { return player.Do([&] { return OutGameClient::IsLoggedIn() && done(); }); };
    auto now = [&] { return player.Do([] { return Loop().RealTime().value; }); };
    for (double end = now() + seconds; !isDone();) {
        if (now() > end) Fail("the tutorial is stuck", caller);
        if (const char* folder = std::getenv("TUTORIAL_SHOTS"); folder && player.Sees("TutorialUnlockView"))
            player.Screenshot(fmt::format("{}/{:03}-banner-{:.1f}.png", folder, answered.size(), now()));
        // Without a prompt, whileFree runs only after half a second in which neither a prompt nor
        // the end came.
        if (Prompt())
            Obey(caller);
        else if (!world.RunUntil([&] { return Prompt() || isDone(); }, 0.5) && whileFree)
            whileFree();
    }
}

void TutorialDriver::Obey(TestPlayer::Caller caller) {
    constexpr int Tries = 20;  // A popup may still be opening, and a bubble needs two taps.
    const TutorialPrompt first = Prompt();
    // Numbers tell prompts apart even when the next one follows at once with the same text.
    auto hasPassed = [&] { return !Prompt() || Prompt().number != first.number; };
    answered.push_back(player.Do([&] { return Describe(first); }));

    const char* folder = std::getenv("TUTORIAL_SHOTS");
    // A prompt that passes by itself needs no input. With pictures on, a bubble gets 1.8 seconds
    // instead of 0.4.
    if (world.RunUntil(hasPassed, folder && first.bubble ? 1.8 : 0.4)) return;
    if (folder) player.Screenshot(fmt::format("{}/{:03}.png", folder, answered.size()));
    if (player.Do([&] { return BubbleCoversTarget(Prompt()); })) Fail("the bubble covers its target", caller);

    for (int tries = 0; tries < Tries; ++tries) {
        // Read again at each try, since the hand may have moved.
        TutorialPrompt prompt = Prompt();
        prompt.kind == Kind::Drag ? player.Drag(prompt.at, prompt.to) : player.TapAt(prompt.at);
        if (tapsTwice && prompt.kind != Kind::Drag) player.TapAt(prompt.at);
        if (world.RunUntil(hasPassed, 0.25)) return;
    }
    Fail("obeying the prompt has no effect", caller);
}

void TutorialDriver::Skip() {
    constexpr int Presses = 12;
    // The gesture would dismiss a bubble. A player who skips here has made it at an earlier prompt.
    if (Prompt().kind == Kind::Bubble) player.Do([] { EventManager::emit(GlobalSignal::Event_SkipTutorial_1); });
    // At most 24 taps. If the button still isn't there, the Tap below fails the test.
    for (int press = 0; press < 2 * Presses && !player.Sees("skipButton"); ++press) {
        player.TapAt(player.Do([] {  // Near the upper left corner, where no prompt points.
            const Camera& camera = *Service<Stage>().MainCamera;
            return Vec2(camera.node.WorldPosition()) + camera.WorldSize() * Vec2(-0.48f, 0.3f);
        }));
    }
    player.Tap("skipButton");
    player.Tap("SystemPopup/yesButton");
}

void TutorialDriver::Fail(const std::string& failure, TestPlayer::Caller caller) {
    player.Fail(fmt::format("{}; prompt {}: {}", failure, answered.size(), answered.empty() ? "none" : answered.back()),
                caller);
}
