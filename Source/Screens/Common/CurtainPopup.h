// A curtain that covers the screen while the lobby changes behind it.
//     curtain.DoPlay(ShowRanking());
#pragma once

#include "Engine/Motion/Skeleton.h"
#include "Framework/Ui/View.h"

class CurtainPopup final : public Popup<> {
  public:
    // Closes the curtain, runs the task and finishes when the curtain is open again. It opens even if the task fails or
    // is cancelled. Cancelling the caller stops neither, so the task may hide the page that started it.
    // Overlapping plays share the closed curtain: the last to end opens it, and the others finish with their task.
    Task<> DoPlay(std::function<Task<>()> task = {});
    bool IsChangeMode = false;  // The next play first announces the difficulty being prepared.

    static Task<> PlayModeChange(std::function<Task<>()> task);  // DoPlay() on the scene's curtain, with IsChangeMode.

  private:
    WIDGET(Skeleton, ske);
    WIDGET(Node, changeMode);
    WIDGET(Label, modeText);
    int plays = 0;  // The plays that keep the curtain closed.
    Task<> closing, switching, opening;

    bool CanBack() const override { return false; }
    void ShowSound() override {}
    void HideSound() override {}
    Task<> Play(Skeleton& model, std::string animation, std::string sound);
    Task<> PlayAround(std::function<Task<>()> task);
    Task<> Close();
    Task<> Reopen();
    Task<> SwitchModeAni();
    Task<> AnimateLoadingText(std::string text);  // Runs until it is cancelled.
};
