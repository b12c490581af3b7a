// One runner of the recruit show, pooled from "Recruit/RecruitUnit". It carries the model of a unit or an item, and
// moves in the space of its parent, like the page's traps and destination.
#pragma once

#include "Battle/Units/UnitModel.h"
#include "Data/RecruitRoll.h"
#include "Engine/Scope.h"

class RecruitUnit final : public Component, public IDespawned {
  public:
    static constexpr auto Address = "Recruit/RecruitUnit";

    struct Trap {
        int index = 0;  // 1 is a spring, 2 a bat, 3 a flying saucer.
        float x = 0;
        Action<> OnSpring;
    };

    void Initialize(const RecruitReward& reward);
    void Run(float destinationX, GameSeconds duration, const Trap& trap);  // The trap catches only a fake runner.
    void Stop();                                                           // It halts, even in mid-air.

    void OnUpdate() override;
    void Despawned() override;

  private:
    Task<> RunTrapThrow(Trap trap, float offset, float landingX, GameSeconds delay, GameSeconds duration);
    Task<> RunTrapGrab(Trap trap);
    Task<> Reach(float x);
    void LeaveGround();

    RecruitReward reward;
    Ref<UnitModel> model;
    Scope running;
};
