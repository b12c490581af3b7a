// A curtain that covers the screen while the lobby changes behind it.
//     curtain.DoPlay(ShowRanking());
#pragma once

#include "Engine/Motion/Skeleton.h"
#include "Framework/Ui/View.h"

class CurtainPopup final : public Popup<> {
  public:
    // Completes when the curtain has reopened, which it also does if the task fails.
    Task<> DoPlay(std::function<Task<>()> task = {});
    bool IsChangeMode = false;  // First announces the difficulty being prepared.

  private:
    WIDGET(Skeleton, ske);
    WIDGET(Node, changeMode);
    WIDGET(Label, modeText);

    bool CanBack() const override { return false; }
    void ShowSound() override {}
    void HideSound() override {}
    Task<> Play(Skeleton& model, std::string animation, std::string sound);
    Task<> SwitchModeAni();
    Task<> AnimateLoadingText(std::string text);  // Runs until it is cancelled.
};
