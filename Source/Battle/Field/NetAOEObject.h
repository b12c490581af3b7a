// A replicated area of effect. Skills use the local AreaObject, which every peer spawns for itself; this one also
// reaches a peer that joins later, and survives the disconnect of the peer that spawned it. A subclass overrides the
// hooks.
//     NetAOEObject::Spawn("aoe_default", at, source, nullptr, {.Cycle = 5, .Interval = 1});
#pragma once

#include "Battle/Field/BattleController.h"
#include "Simulation/Net.h"

class NetAOEObject : public Behaviour {
  public:
    struct Param {
        int Cycle = 0;
        float Interval = 0;  // Game seconds per cycle. With 0, the area lasts as long as the unit in `attach`.
        CastFilterType FilterType = CastFilterType::Enemy;
    };
    static constexpr std::string_view Folder = "AOE/";

    Net<int> SourceActorId{this, "SourceActorId", NetRule::Unbounded};  // For the hooks; the unit may be gone.
    Net<int> AttachActorId{this, "AttachActorId", NetRule::Unbounded};  // 0 if it stays where it was spawned.
    Net<int> Seed{this, "Seed", NetRule::Unbounded};                    // For the rolls of the hooks.
    Net<int> cycle{this, "cycle"};                                      // The cycles left.
    Net<Param> Data{this, "Data", NetRule::Fixed};

    // Does nothing except on the match's owner. With `attach`, the area follows that unit.
    static void Spawn(std::string_view asset, Vec2 at, PlayerUnit& source, UnitBase* attach, const Param& param);
    const AreaObject* Area() const { return area.Get(); }

  protected:
    // The first of each pair runs on the owner, the second on every peer.
    virtual void OnEnter(UnitBase&) {}
    virtual void OnEnterRender(UnitBase&) {}
    virtual void OnExit(UnitBase&) {}
    virtual void OnExitRender(UnitBase&) {}
    virtual void OnCycleEvent(UnitBase&) {}
    virtual void OnCycleEventRender(UnitBase&) {}

    void Spawned() override;
    void Tick() override;

  private:
    using Hook = void (NetAOEObject::*)(UnitBase&);
    std::function<void(UnitBase&)> Report(Hook onOwner, Hook everywhere);

    PooledRef<AreaObject> area;  // This peer's part of it.
};
