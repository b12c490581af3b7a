// A fixture with one unit and one stationary monster, both with round stats. Nothing acts unless the test makes it.
#pragma once

#include "Battle/Units/Monster.h"
#include "Battle/Units/PlayerUnit.h"
#include "Match.h"

struct Watcher : BattleScreens {  // Turns the field's visuals on, without a battle page.
    bool Watched() const override { return true; }
};

struct Ring {
    Match match;
    PlayerUnit& unit;
    Monster& monster;

    explicit Ring(int unitId = 1005, match::Plan plan = {})
        : match(std::move(plan)), unit(Start(unitId)), monster(Send()) {
        unit.Status_AttackDamage = unit.Status_AttackSpeed = UnitStatusData{.baseValue = 1};
        unit.Status_CriticalChance = 0;
    }
    Monster& Send(int monsterId = 1001) {  // Spawns another such monster.
        Monster& sent = match.Send(monsterId);
        sent.MaxHp = sent.CurrentHp = 1'000'000;
        sent.DefenseBase = 0;
        sent.Status_MoveSpeed = UnitStatusData{};
        return sent;
    }
    void Ticks(int count) {
        while (count-- > 0) match.Step(RealSeconds(1.0 / Runner::TickRate));
    }
    int Lasts(const std::function<bool()>& state) {  // Returns the number of ticks for which `state` holds.
        int ticks = 0;
        for (; state() && ticks < 1000; ++ticks) Ticks(1);
        return ticks;
    }

  private:
    PlayerUnit& Start(int unitId) {
        InGameController::Instance()->IsStarted = false;
        return match.Summon(unitId);
    }
};
