// The battle views that only tutorials use: the task banner, the banner of a new feature, the banner of a finished
// stage, and the treasure box that the result popup opens step by step.
#pragma once

#include "Engine/Motion/Skeleton.h"
#include "Screens/Battle/Banners.h"

struct TutorialMissionParam {
    std::string text;
};
class TutorialMissionView final : public AnimationView<TutorialMissionParam> {
  public:
    Task<> PlayShow(std::string text);
    Task<> PlayChange(std::string text);                      // An empty text does nothing.
    Task<> PlayHide() { return PlayAnimationAsync("Hide"); }  // It still counts as shown afterwards.
    void ChangeTutorialMission(std::string text);             // Without animation; an empty text does nothing.

  private:
    WIDGET(Label, tutorialMissionText);
    void OnRefresh(const Param& param) override { tutorialMissionText.SetText(param.text); }
    Task<> Restart(std::string state, bool ignoreTimeScale);
};

// Names a feature, flies its icon to the button that was unlocked, and hides.
struct TutorialUnlockParam {
    std::string TitleText;
    Ref<Node> Target;
    std::string IconResource;
};
class TutorialUnlockView final : public View<TutorialUnlockParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Animator, anim);
    WIDGET(Label, unlockTitleText);
    WIDGET(UnlockAnimView, flight);
    Image& icon = flight.BindWidget<Image>("IconPath", "Image");
    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override { showing.Start(Fly(param.Target)); }
    Task<> Fly(Ref<Node> target);
};

struct TutorialFinishParam {  // No screen opens this banner.
    int wave = 0;
    static TutorialFinishParam Example() { return {2}; }
};
class TutorialFinishView final : public AnimationView<TutorialFinishParam> {
    WIDGET(Label, waveText);
    void OnRefresh(const Param& param) override { waveText.Say("tutorialb_success_popup_title", param.wave); }
    Task<> ShowAnimation() override { return Hold("Show", GameMs(2417)); }
    Task<> HideAnimation() override { return Hold("Hide", GameMs(2583)); }
    Task<> Hold(std::string state, GameSeconds time);
};

class TutorialBoxFlag final : public Component, private Bindings {
  public:
    void SetIsOpen(bool isOpen, bool needAnima);
    bool GetIsOpen() const { return open; }

  private:
    WIDGETS(Node, statusArr, 2);  // Open, locked.
    WIDGET(Animator, checkAnim);
    bool open = false;
};

class TutorialBox final : public Component, private Bindings {
  public:
    void SetUnlockNum(int num, bool needAnima);  // Shows this many stages as reached.
    // Plays the arrival at a stage, from 1; 0 is none. Only the last stage opens the box: it calls `callback` when the
    // rewards may appear, and `complete` when the animation has ended.
    void PlayUnlock(int lockIndex, Action<> callback, Action<> complete);

  private:
    WIDGET(Skeleton, skeletonBox);
    WIDGETS(TutorialBoxFlag, flags, 3);
    WIDGET(Label, numText);
    WIDGET(Node, progressImg);
    Task<> Reach(int stage, Action<> callback);
    float BarWidthAt(size_t flag) const;

    Scope playing;
};
