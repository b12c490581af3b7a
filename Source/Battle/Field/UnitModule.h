// A unit's behaviour in pieces: buffs, looks, its cell, targets, skills, attacks, its way along a path. They run in the
// order in which the unit adds them, so each finds the work of those before it done.
#pragma once

#include <vector>

#include "Engine/Object.h"

class UnitBase;

class IUnitModule : public Object {
  public:
    virtual bool CanUpdate() const { return true; }  // asked before each of the next three
    virtual void OnUpdate() {}                       // every tick, where the unit is owned
    virtual void OnReplay() {}  // every tick on all other peers: what must look the same there, from the owner's state
    virtual void OnRender() {}  // every frame, everywhere

    virtual void OnInit() {}       // at the spawn
    virtual void OnInitAfter() {}  // with the unit's values in place
    virtual void OnRelease() {}    // at the despawn
};

template <class TUnit>
class UnitModule : public IUnitModule {
  public:
    explicit UnitModule(TUnit& unit) : Unit(unit) {}
    TUnit& Unit;
};

class ModuleMachine {
  public:
    template <class T, class TUnit>
    T& AddModule(TUnit& unit) {
        auto made = Make<T>(unit);
        T& module = *made;
        modules.push_back(std::move(made));
        return module;
    }
    void Each(void (IUnitModule::*hook)()) {
        for (size_t i = 0; i < modules.size(); ++i) (*modules[i].*hook)();
    }
    void EachReady(void (IUnitModule::*hook)()) {
        for (size_t i = 0; i < modules.size(); ++i)
            if (modules[i]->CanUpdate()) (*modules[i].*hook)();
    }
    void Clear() { modules.clear(); }

  private:
    std::vector<Own<IUnitModule>> modules;
};
