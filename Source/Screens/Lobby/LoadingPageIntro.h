// The gate between the title and what comes after it. It closes over the title, and its own movement leads on: into a
// battle that still runs, into a friend's room, or into the lobby, which opens it again.
#pragma once

#include "Framework/Ui/Loading.h"

class LoadingPageIntro final : public Page<> {
  public:
    bool CanBack() const override { return false; }
    void Enter();
    void EnterTutorial();
    void PlayTransAniamtion();                  // while a room is joined
    void PlayHideAnimation(Action<> callback);  // over a battle; calls it when it is open

  private:
    OPERATION(OnForceIdle);
    OPERATION(OnEventIdleBegin);
    OPERATION(OnEventEnter);
    OPERATION(OnEventHide);
    OPERATION(PlaySteel);

    void OnForceIdle();
    void OnEventIdleBegin() { std::exchange(hideAction, nullptr)(); }
    void OnEventEnter();
    void OnEventHide() {
        if (tutorial) OnEventIdleBegin();
    }
    void PlaySteel() {}
    Task<> LeadOn();

    bool tutorial = false;
    Action<> hideAction;
};
