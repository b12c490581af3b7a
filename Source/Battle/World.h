// One match. BattleWorld owns the match's singletons and destroys them with it; units, rules and screens look them up
// by class.
//     Controllers::GetOrNew<ActorContainer>().Get<Monster>(id)      a local controller, created on first use
//     WaveController::Instance()                                    a replicated one; null until it is spawned here
// A client has one match at a time. A two-peer test gives each peer its own main loop (UseLoop), and so its own match.
#pragma once

#include <stdexcept>
#include <vector>

#include "Battle/BattleScreens.h"
#include "Engine/MainLoop.h"
#include "Simulation/Runner.h"

class Controllers final {
  public:
    struct Controller : Object {
        virtual bool CanUpdate() const { return false; }  // Queried once, at creation.
        virtual void OnCreate() {}                        // The controller can already be looked up.
        virtual void OnUpdate() {}                        // Runs once per frame.
        virtual void OnLateUpdate() {}
        virtual void OnRelease() {}  // Controllers are released in reverse order of creation.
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
    // Becomes the current match. Without screens the match runs headless.
    BattleWorld(Runner& runner, BattleScreens* screens = nullptr);

    static BattleWorld* Current();  // Null between matches.
    ::Runner& Runner() const { return runner; }
    BattleScreens& Screens() const { return screens; }

    bool reconnecting = false;  // Set by the session when the local player rejoins a running match.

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
    std::vector<Entry> entries;  // In creation order.
    std::vector<Controllers::Controller*> updated;
    Subscription update, late;
};

inline BattleScreens& Screens() {  // The current match's screens, or the headless default.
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

// The base of replicated singletons: the match, wave, board and statistics controllers.
template <class T>
class NetController : public Behaviour {
  public:
    static T* Instance() { return Service<Latest>().controller.Get(); }
    static bool IsValid() { return Instance() && Instance()->Root().Valid(); }

  protected:
    virtual void OnCreate() {}     // The state is not readable yet.
    virtual void OnStart(bool) {}  // The state is readable. The argument is true on a rejoin.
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

// Ticks run at a fixed real-time rate. Game time runs at 1.5 times real time, or 2.5 in fast mode. All durations in
// rules and tables are game seconds.
namespace NetworkRunnerExtensions {
float DeltaTime(const Runner& runner);             // Game seconds per tick.
int GetTick(const Runner& runner, float seconds);  // Converts game seconds to ticks.
bool IsTickInterval(const Runner& runner, float seconds, float offsetSec = 0, int tickOffset = 0);
}  // namespace NetworkRunnerExtensions

namespace NetTimer {
TickTimer CreateFromSeconds(const Runner& runner, float seconds);  // Game seconds at the current speed.
}
namespace TickTimerExtensions {
std::optional<float> RemainingSecond(const TickTimer& timer, const Runner& runner);  // Empty when not running.
}
