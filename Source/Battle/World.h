// One match. Everything that there is one of in a match belongs to its BattleWorld and ends with it; units, rules and
// screens find one another by class.
//     Controllers::GetOrNew<ActorContainer>().Get<Monster>(id)      a plain controller, made when first asked for
//     WaveController::Instance()                                    a replicated one; null until its object exists here
// A client has one match at a time. A test of two peers gives each a main loop of its own (UseLoop), and so a match.
#pragma once

#include <stdexcept>
#include <vector>

#include "Battle/BattleScreens.h"
#include "Engine/MainLoop.h"
#include "Simulation/Runner.h"

class Controllers final {
  public:
    struct Controller : Object {
        virtual bool CanUpdate() const { return false; }  // asked once, when it is made
        virtual void OnCreate() {}                        // it can be found already
        virtual void OnUpdate() {}                        // once a frame
        virtual void OnLateUpdate() {}
        virtual void OnRelease() {}  // the last one made is the first to go
    };

    template <class T>
    static T& GetOrNew();

  private:
    template <class T>
    struct Place {
        Controller* made = nullptr;
    };
};

class BattleWorld final : public Object {
  public:
    // from now on the current match; no screens: nobody looks
    BattleWorld(Runner& runner, BattleScreens* screens = nullptr);

    static BattleWorld* Current();  // null between matches
    ::Runner& Runner() const { return runner; }
    BattleScreens& Screens() const { return screens; }

    bool reconnecting = false;  // this player comes back into a running match; the session says so

  private:
    friend Controllers;
    struct Entry {
        Own<Controllers::Controller> controller;
        Controllers::Controller** place;
    };
    void OnEnd() override;
    void Add(Own<Controllers::Controller> controller, Controllers::Controller*& place);
    void Pump(void (Controllers::Controller::*hook)());

    ::Runner& runner;
    BattleScreens& screens;
    std::vector<Entry> entries;  // in the order in which they came
    std::vector<Controllers::Controller*> updated;
    Subscription update, late;
};

inline BattleScreens& Screens() {  // of the current match; without one, nobody looks
    BattleWorld* world = BattleWorld::Current();
    return world ? world->Screens() : BattleScreens::None();
}

template <class T>
T& Controllers::GetOrNew() {
    Controller*& made = Service<Place<T>>().made;
    if (!made) {
        if (!BattleWorld::Current()) throw std::logic_error("there is no match");
        BattleWorld::Current()->Add(Make<T>(), made);
    }
    return static_cast<T&>(*made);
}

// ---- replicated controllers -----------------------------------------------------------------------------------------

// Base of those of which a match has one on every peer: the match itself, waves, boards, statistics.
template <class T>
class NetController : public Behaviour {
  public:
    static T* Instance() { return Service<Latest>().controller.Get(); }
    static bool IsValid() { return Instance() && Instance()->Root().Valid(); }

  protected:
    virtual void OnCreate() {}     // the object is there, its state not yet
    virtual void OnStart(bool) {}  // with the state; whether this player comes back into a running match
    virtual void OnStartAfter(bool) {}
    virtual void OnRelease() { isReleased = true; }

    void Wake() override {
        Service<Latest>().controller = static_cast<T&>(*this);
        OnCreate();
    }
    void Spawned() override { OnStart(BattleWorld::Current()->reconnecting); }
    void AfterSpawned() override { OnStartAfter(BattleWorld::Current()->reconnecting); }
    void Despawned() override { OnRelease(); }

    bool isReleased = false;

  private:
    struct Latest {
        Ref<T> controller;
    };
};

// ---- game time in ticks ---------------------------------------------------------------------------------------------

// Ticks come at a fixed rate of real time. A battle runs at 1.5 times the speed of its own seconds, or 2.5 when fast;
// all durations of rules and tables are such game seconds.
namespace NetworkRunnerExtensions {
float DeltaTime(const Runner& runner);             // game seconds that a tick stands for
int GetTick(const Runner& runner, float seconds);  // ticks of so many game seconds
bool IsTickInterval(const Runner& runner, float seconds, float offsetSec = 0, int tickOffset = 0);
}  // namespace NetworkRunnerExtensions

namespace NetTimer {
TickTimer CreateFromSeconds(const Runner& runner, float seconds);  // game seconds, at the present speed
}
namespace TickTimerExtensions {
std::optional<float> RemainingSecond(const TickTimer& timer, const Runner& runner);  // none when it isn't running
}
