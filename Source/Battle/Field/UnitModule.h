// A unit's behaviour is split into modules: buffs, animation, cell, targeting, skills, attacks and path movement. They
// run in the order in which the unit adds them, so each can rely on the results of the earlier ones.
#pragma once

#include <algorithm>
#include <vector>

#include "Engine/Object.h"

class UnitBase;

class IUnitModule : public Object {
  public:
    virtual bool CanUpdate() const { return true; }  // Checked before each of the next three hooks.
    virtual void OnUpdate() {}                       // Every tick on the owner.
    virtual void OnReplay() {}                       // Every tick on the other peers, from the owner's state.
    virtual void OnRender() {}                       // Every frame on all peers.

    virtual void OnInit() {}              // On spawn.
    virtual void OnInitAfter() {}         // After the unit's stats are set.
    virtual void OnAuthorityChanged() {}  // Runs on every peer when the unit has a new owner.
    virtual void OnRelease() {}           // On despawn.
};

template <class TUnit>
class UnitModule : public IUnitModule {
  public:
    explicit UnitModule(TUnit& unit) : Unit(unit) {}
    TUnit& Unit;
};

class ModuleMachine {  // Finds a module by the unit's own pointer to it.
  public:
    template <class T, class TUnit>
    void AddModule(T*& module, TUnit& unit) {
        modules.push_back(Make<T>(unit));
        module = static_cast<T*>(modules.back().Get());
    }
    // A subclass of a unit replaces or removes a module of its base in SetUpModule(), before any module runs. The new
    // module takes the old one's place in the order.
    template <class T, std::derived_from<IUnitModule> TBase, class TUnit>
    void OverrideModule(TBase*& module, TUnit& unit) {
        auto place = PlaceOf(*module);
        *place = Make<T>(unit);
        module = static_cast<T*>(place->Get());
    }
    template <class T>
    void RemoveModule(T*& module) {
        modules.erase(PlaceOf(*std::exchange(module, nullptr)));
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
    std::vector<Own<IUnitModule>>::iterator PlaceOf(const IUnitModule& module) {
        return std::ranges::find(modules, &module, &Own<IUnitModule>::Get);
    }
    std::vector<Own<IUnitModule>> modules;
};
