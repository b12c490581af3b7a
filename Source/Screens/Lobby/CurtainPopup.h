// The curtain that falls while the lobby is rearranged behind it:
//     curtain.DoPlay(ShowRanking());
#pragma once

#include "Engine/Motion/Skeleton.h"
#include "Framework/Ui/View.h"

class CurtainPopup final : public Popup<> {
  public:
    // Done when the curtain has opened again. A task that fails doesn't keep it closed.
    Task<> DoPlay(std::function<Task<>()> task = {});
    bool IsChangeMode = false;  // tells first which difficulty is being prepared

  private:
    WIDGET(Skeleton, ske);
    WIDGET(Node, changeMode);
    WIDGET(Label, modeText);

    bool CanBack() const override { return false; }  // the task behind it isn't done
    void ShowSound() override {}
    void HideSound() override {}
    Task<> Play(Skeleton& model, std::string animation, std::string sound);
    Task<> SwitchModeAni();
    Task<> AnimateLoadingText(std::string text);  // until it is cancelled
};
