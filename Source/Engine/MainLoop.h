// The main loop: the phases of a frame, the clocks, and the services (singletons) of a program.
// One loop is current. A test creates its own and steps it, with no window and no real time passing. A test with two
// clients switches between two loops, which share nothing.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "Engine/Action.h"
#include "Engine/Task.h"
#include "Engine/Time.h"

// Listed in the order in which a frame runs them.
enum class Phase {
    Early,       // network and native callbacks
    FixedEarly,  // these three run once per 20 ms of game time, so several times in a slow frame
    Fixed,       // physics
    FixedLate,
    Ticks,   // the battle simulation
    Update,  // per-frame hooks of components
    Motion,  // tweens and animators; tasks resume right after them
    Late,    // late hooks
    Layout,  // followed by end-of-frame waits
    Draw,
    End,  // runs once at shutdown, while the services still exist
};

namespace task {
class Timers {  // the coroutines that sleep on one clock
  public:
    std::map<std::pair<int64_t, uint64_t>, Routine*> sleeping;
    int64_t now = 0;  // nanoseconds
    uint64_t count = 0;
    void Wake();
};
}  // namespace task

class MainLoop {
  public:
    static constexpr double FixedStep = 0.02;
    static constexpr int TargetRate = 40;

    MainLoop();
    ~MainLoop();
    MainLoop(const MainLoop&) = delete;

    void Step(RealSeconds passed);  // runs one frame
    void Settle();                  // resumes ready coroutines without running a frame

    // Hooks of a phase run by descending priority, then in order of registration. An exception from a hook is logged.
    Subscription On(Phase phase, Action<> hook, int priority = 0);

    GameSeconds GameTime() const { return GameSeconds(static_cast<double>(game.now) * 1e-9); }
    GameSeconds GameDelta() const { return gameDelta; }
    RealSeconds RealTime() const { return RealSeconds(static_cast<double>(real.now) * 1e-9); }
    RealSeconds RealDelta() const { return realDelta; }
    double Time(Clock clock) const { return clock == Clock::Game ? GameTime().value : RealTime().value; }
    double Delta(Clock clock) const { return clock == Clock::Game ? gameDelta.value : realDelta.value; }
    uint64_t Frame() const { return frame; }

    double TimeScale() const { return timeScale; }
    void SetTimeScale(double scale) { timeScale = scale < 0 ? 0 : scale; }

    // The device clock in microseconds since 1970 UTC. Once a test has set it, it advances only with the frames.
    int64_t UtcMicroseconds() const;
    void SetUtcMicroseconds(int64_t now);

    bool Quitting() const { return quitting; }
    void Quit() { quitting = true; }

    // This loop's instance of T, created on first use and destroyed with the loop. It replaces global state.
    template <class T>
    static T& Get();

    task::Timers game, real;

  private:
    struct Hook {
        int priority;
        uint64_t order;
        Action<> action;
    };
    struct Service {
        virtual ~Service() = default;
        virtual void Enter() = 0;
        virtual void Leave() = 0;
    };
    template <class T>
    struct Holder final : Service {
        static inline Holder* current = nullptr;  // caches the current loop's instance
        T value;
        Holder() { Enter(); }
        ~Holder() { Leave(); }
        void Enter() override { current = this; }
        void Leave() override { current = nullptr; }
    };
    friend class UseLoop;
    static void Switch(MainLoop* to);

    void Run(Phase phase);

    std::array<std::shared_ptr<std::vector<Hook>>, static_cast<size_t>(Phase::End) + 1> hooks;
    uint64_t hookCount = 0;
    uint64_t frame = 0;
    double timeScale = 1;
    GameSeconds gameDelta, fixedDebt;
    RealSeconds realDelta;
    int64_t utcOffset = 0;  // added to the stepped clock once a test has set it
    bool utcStepped = false;
    bool quitting = false;
    std::vector<std::unique_ptr<Service>> services;  // in order of creation
    task::Queues away;                               // this loop's tasks, parked while another loop is current
};

class UseLoop {  // makes a loop current for its own lifetime; null allows a further loop to be created
  public:
    explicit UseLoop(MainLoop* loop);
    ~UseLoop();
    UseLoop(const UseLoop&) = delete;

  private:
    MainLoop* before;
};

MainLoop& Loop();  // the current loop; throws if there is none
bool HasLoop();

template <class T>
T& MainLoop::Get() {
    if (!Holder<T>::current) [[unlikely]]
        Loop().services.push_back(std::make_unique<Holder<T>>());
    return Holder<T>::current->value;
}
template <class T>
T& Service() {
    return MainLoop::Get<T>();
}
