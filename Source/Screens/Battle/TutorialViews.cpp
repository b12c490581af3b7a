/*
 * Runs the tutorial banners and the treasure box as coroutines that wait for one animation before
 * starting the next step. The unlock banner hides itself when its icon has landed. For the box,
 * PlayUnlock starts the skeleton animation and Reach side by side, and Reach follows it by fixed
 * delays. Reach, and the bar growth that SetUnlockNum starts, are tied to the scope `playing`,
 * which PlayUnlock ends before it starts anew.
 */
#include "Screens/Battle/TutorialViews.h"

#include "Battle/Field/Effects.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Battle/GamePage.h"

REGISTER_SCREEN(TutorialMissionView);
REGISTER_SCREEN(TutorialUnlockView);
REGISTER_SCREEN(TutorialFinishView);
REGISTER_COMPONENT(TutorialBoxFlag);
REGISTER_COMPONENT(TutorialBox);

BATTLE_EXAMPLE(TutorialMissionView, Legend) { return {"获得传说伙伴 0/1"}; }
BATTLE_EXAMPLE(TutorialUnlockView, Gamble) {
    return {"祈愿", GamePage::Current()->inGameBottomView.gamblingButton.node, "Tutorial/icon_dianjiang"};
}

// ---- the task -------------------------------------------------------------------------------------------------------

Task<> TutorialMissionView::Restart(std::string state, bool ignoreTimeScale) {
    if (animator) animator->Rebind();
    return PlayAnimationAsync(std::move(state), ignoreTimeScale);
}

Task<> TutorialMissionView::PlayShow(std::string text) {
    Refresh({std::move(text)});
    co_await Restart("Show", false);
    // Listeners hear this only after the show animation, and the caller resumes one frame later
    // still.
    EventManager::emit(InGameSignal::Event_TutorialB_MissionViewShown);
    co_await NextFrame();
}

Task<> TutorialMissionView::PlayChange(std::string text) {
    if (text.empty()) co_return;
    co_await Restart("Change", false);
    // The old text stays through "Change" and is replaced before "Show2" brings the banner back,
    // so the swap falls between the two animations.
    Refresh({std::move(text)});
    co_await Restart("Show2", true);
}

void TutorialMissionView::ChangeTutorialMission(std::string text) {
    if (!text.empty()) Edit([&](Param& param) { param.text = std::move(text); });
}

// ---- a new feature, a finished stage --------------------------------------------------------------------------------

void TutorialUnlockView::OnRefresh(const Param& param) {
    unlockTitleText.SetText(param.TitleText);
    std::string_view address = param.IconResource;
    // Cuts the extension: "a/b.png" becomes "a/b". Without ".png", rfind returns npos and substr
    // keeps the whole address.
    icon.Load(address.substr(0, address.rfind(".png")));
}

Task<> TutorialUnlockView::Fly(Ref<Node> target) {
    SoundController::Play("common_ui_unlock_appear", {.Volume = 0.5f});
    anim.Rebind();
    co_await flight.ShowAndWait({
        .Target = target,
        .OnStartAfterEvent = [] { SoundController::Play("common_ui_unlock_fly", {.Volume = 0.5f}); },
        .OnEndEvent = [](Vec2 at, Ref<Node>) { EffectManager::Spawn("Fx_UI_TutoBG", at); },
    });
    Hide();
}

Task<> TutorialFinishView::Hold(std::string state, GameSeconds time) {
    if (animator) animator->Restart(state);
    co_await showing.During(Delay(time));
}

// ---- the box --------------------------------------------------------------------------------------------------------

void TutorialBoxFlag::SetIsOpen(bool isOpen, bool needAnima) {
    statusArr.Only(isOpen ? 0 : 1);
    // This must read `open` before the next line updates it, so that the check mark animates only
    // when the flag goes from locked to open.
    if (isOpen && needAnima && !open) checkAnim.Restart("Show");
    open = isOpen;
}

float TutorialBox::BarWidthAt(size_t flag) const {  // The flags are placed from the bar's left end.
    return flags[flag].node.AnchoredPosition().x;
}

// Flags with an index below `num` count as reached. With animation, a newly reached flag opens
// only when the bar has grown to it, and the count changes at that moment too. Going from 1 to 2
// leaves flag 0 as it is, grows the bar to flag 1 and then shows "2/3".
void TutorialBox::SetUnlockNum(int num, bool needAnima) {
    auto showCount = [this, num] { numText.Set("{0}/{1}", num, flags.size()); };
    bool grows = false;
    // With no flag reached, the loop below never sets a width.
    if (num <= 0) progressImg.SetWidth(0);
    for (size_t i = 0; i < flags.size(); ++i) {
        bool reached = static_cast<int>(i) < num;
        if (reached && needAnima && !flags[i].GetIsOpen()) {
            grows = true;
            // The lambda copies `i` and `showCount`, because both are gone by the time the tween
            // ends.
            Tween::Size(progressImg, {BarWidthAt(i), Tween::Same}, RealMs(500)).During(playing).OnDone([=, this] {
                flags[i].SetIsOpen(true, true);
                showCount();
            });
        } else {
            flags[i].SetIsOpen(reached, needAnima);
            if (reached) progressImg.SetWidth(BarWidthAt(i));
        }
    }
    if (!grows) showCount();
}

void TutorialBox::PlayUnlock(int lockIndex, Action<> callback, Action<> complete) {
    // An earlier run could otherwise still change the flags after they are set below.
    playing.End();
    // Starts from the stage before, so that Reach has one flag left to animate. For stage 2 one
    // flag is open at first; for 0, max keeps the number at 0.
    SetUnlockNum(std::max(lockIndex - 1, 0), false);
    if (lockIndex == 0) return skeletonBox.Play({{"idle1", true}});
    bool opens = lockIndex == static_cast<int>(flags.size());
    // Stage 2 of 3 plays "idle2", "unlock2" and then "idle3". Stage 3 plays "idle3" and "unlock3"
    // and has no idle after it, so `complete` can follow.
    std::vector<Skeleton::Step> steps{{fmt::format("idle{}", lockIndex)}, {fmt::format("unlock{}", lockIndex)}};
    if (!opens) steps.push_back({fmt::format("idle{}", lockIndex + 1), true});
    skeletonBox.Play(std::move(steps), opens ? complete : Action<>());
    // Reach calls its callback at whatever stage it is given, so stages that don't open the box
    // pass an empty one.
    playing.Start(Reach(lockIndex, opens ? callback : Action<>()));
}

Task<> TutorialBox::Reach(int stage, Action<> callback) {
    co_await Delay(RealMs(800));  // Now the lock breaks. The box bursts after the count has changed.
    SetUnlockNum(stage, true);
    // The bar needs 500 ms to grow, so it has arrived before the callback runs, 2 seconds after
    // the start.
    co_await Delay(RealMs(1200));
    callback();
}
