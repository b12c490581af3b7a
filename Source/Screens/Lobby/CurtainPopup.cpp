/*
 * Draws a curtain over the screen, runs a caller's task behind it and opens it again. PlayAround
 * sets the order: the show animation, the announcement of the difficulty if asked for, the task,
 * then the hide animation. The last step also follows a task that threw or was cancelled.
 */
#include "Screens/Lobby/CurtainPopup.h"

#include "Framework/SoundController.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(CurtainPopup);

Task<> CurtainPopup::Play(Skeleton& model, std::string animation, std::string sound) {
    SoundController::Play(sound);
    Completion<> over;
    model.Play(animation, false, [over] { over.Set(); });
    co_await over.Wait();
}

Task<> CurtainPopup::DoPlay(std::function<Task<>()> task) {
    Task<> play = PlayAround(std::move(task));
    life.Start(play);  // The curtain owns it, so that cancelling the caller ends only the wait below.
    co_await play;
}

Task<> CurtainPopup::PlayAround(std::function<Task<>()> task) {
    changeMode.SetActive(false);
    Show();
    co_await Play(ske, "show", "outgame_loading_curtainopen");
    if (task) {
        ske.Play("idle");
        try {
            if (IsChangeMode) co_await SwitchModeAni();
            co_await task();
        } catch (const Cancelled&) {  // The curtain opens all the same.
        } catch (const std::exception& error) {
            Log::Error("DoPlay encountered an exception: {}", error.what());
        }
    }
    co_await Play(ske, "hide", "outgame_loading_curtainclose");
    co_await HideAsnyc();
}

Task<> CurtainPopup::SwitchModeAni() {
    constexpr std::string_view names[] = {"普通", "困难", "地狱"};
    int group = OutGameClient::Role().currentWaveGroup;
    // Group 1 reads the first name. A group of 0 or 4 throws here, so PlayAround logs it and skips
    // the task.
    if (group < 1 || group > std::ssize(names)) throw std::out_of_range(fmt::format("no difficulty {}", group));
    changeMode.SetActive(true);
    Task<> dots = AnimateLoadingText(fmt::format("正在准备{}模式场景", names[group - 1]));
    co_await Play(*changeMode.GetBelow<Skeleton>(), "animation", "outgame_hardmode_open");
    // The text loop has no end of its own, so it has to be stopped once the animation is over.
    dots.Cancel();
    changeMode.SetActive(false);
}

Task<> CurtainPopup::AnimateLoadingText(std::string text) {
    // Steps through 0, 1, 2 and 3 dots and back to 0.
    for (size_t dots = 0;; dots = (dots + 1) % 4) {
        modeText.SetText(text + std::string(dots, '.'));
        co_await Delay(GameMs(500));
    }
}
