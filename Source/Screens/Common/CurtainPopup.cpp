/*
 * Closes a curtain, runs a task behind it and opens it again, with an optional announcement of the
 * difficulty. DoPlay() hands each play to PlayAround(), and overlapping plays share the tasks
 * `closing`, `switching` and `opening`. The counter `plays` decides who moves the curtain: the
 * first play closes it and the last one opens it.
 */
#include "Screens/Common/CurtainPopup.h"

#include "Framework/SoundController.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(CurtainPopup);

Task<> CurtainPopup::Play(Skeleton& model, std::string animation, std::string sound) {
    SoundController::Play(sound);
    // Turns the animation's end callback into something a coroutine can await.
    Completion<> over;
    model.Play(animation, false, [over] { over.Set(); });
    co_await over.Wait();
}

Task<> CurtainPopup::DoPlay(std::function<Task<>()> task) {
    Task<> play = PlayAround(std::move(task));
    life.Start(play);  // The curtain owns it, so that cancelling the caller ends only the wait below.
    co_await play;
}

Task<> CurtainPopup::PlayModeChange(std::function<Task<>()> task) {
    auto& curtain = CanvasRoot::Instance()->Get<CurtainPopup>();
    curtain.IsChangeMode = true;
    return curtain.DoPlay(std::move(task));
}

Task<> CurtainPopup::PlayAround(std::function<Task<>()> task) {
    // The flag is read and cleared before the first wait, so it counts for this play only and not
    // for one that starts meanwhile.
    bool changesMode = std::exchange(IsChangeMode, false);
    while (opening && !opening.Finished()) co_await opening;
    // Only the play that finds the count at 0 starts the closing; later ones wait for the same
    // task below.
    if (plays++ == 0) life.Start(closing = Close());
    // Gives the count back even if this play is cancelled before it reaches End(); otherwise the
    // curtain would never open again. The popup may be gone by then, hence the Ref.
    Subscription counted([self = Ref(this)] {
        if (self) --self->plays;
    });
    co_await closing;
    if (task) {
        ske.Play("idle");
        try {
            // Mode changes that overlap share one announcement instead of restarting it.
            if (changesMode && (!switching || switching.Finished())) life.Start(switching = SwitchModeAni());
            if (changesMode) co_await switching;
            co_await task();
        } catch (const Cancelled&) {  // The curtain opens all the same.
        } catch (const std::exception& error) {
            Log::Error("DoPlay encountered an exception: {}", error.what());
        }
    }
    // The count must drop before the test. With two plays, the first to end leaves 1 and returns;
    // the second leaves 0 and opens the curtain.
    counted.End();
    if (plays > 0) co_return;
    // Stored so that a play arriving now waits for the opening to end before it closes the curtain
    // again.
    life.Start(opening = Reopen());
    co_await opening;
}

Task<> CurtainPopup::Close() {
    changeMode.SetActive(false);
    Show();
    co_await Play(ske, "show", "outgame_loading_curtainopen");
}

Task<> CurtainPopup::Reopen() {
    co_await Play(ske, "hide", "outgame_loading_curtainclose");
    // The popup is hidden only after its animation, or the opening wouldn't be seen.
    co_await HideAsnyc();
}

Task<> CurtainPopup::SwitchModeAni() {
    constexpr int Hell = 3;  // The last difficulty that has a name.
    int group = OutGameClient::Role().currentWaveGroup;
    // Only groups 1 to 3 have a name to announce. PlayAround() logs the exception and still opens
    // the curtain.
    if (group < 1 || group > Hell) throw std::out_of_range(fmt::format("no difficulty {}", group));
    changeMode.SetActive(true);
    Task<> dots = AnimateLoadingText(
        LocalizationManager::GetText("mode_loading", LocalizationManager::GetText(fmt::format("mode_{}", group))));
    co_await Play(*changeMode.GetBelow<Skeleton>(), "animation", "outgame_hardmode_open");
    // The dots loop forever, so they are stopped once the animation they accompany is over.
    dots.Cancel();
    changeMode.SetActive(false);
}

Task<> CurtainPopup::AnimateLoadingText(std::string text) {
    // Shows 0, 1, 2 and 3 dots in turn, half a second each, then starts again at 0.
    for (size_t dots = 0;; dots = (dots + 1) % 4) {
        modeText.SetText(text + std::string(dots, '.'));
        co_await Delay(GameMs(500));
    }
}
