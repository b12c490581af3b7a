// The gate that closes over the title page. An event of its animation continues into a running battle, a friend's room
// or the lobby, which opens the gate again.
#pragma once

#include "Framework/Ui/Loading.h"

class LoadingPageIntro final : public Page<> {
  public:
    bool CanBack() const override { return false; }
    void Enter();
    void EnterTutorial();
    Task<bool> JoinRoom();                      // Joins the friend's room that the game was opened for, if any.
    void PlayHideAnimation(Action<> callback);  // Opens over a battle, then calls the callback.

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
    void PlayTransAniamtion();  // Played while joining a room.

    bool tutorial = false;
    Action<> hideAction;
};
