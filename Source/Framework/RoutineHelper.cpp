/*
 * Runs callbacks over time as coroutines, and those that outlast the starting call are held by the
 * scope in one Waits service. Begin() frees the key, registers it under a new number and starts
 * Run(), which waits, reports progress and calls the end. The number lets a run tell its own entry
 * from that of a newer wait with the same key. Stop() cancels through the entry, AllStop() through
 * the scope.
 */
#include "Framework/RoutineHelper.h"

#include <unordered_map>

#include "Engine/MainLoop.h"
#include "Engine/Scope.h"

namespace {

struct Waits {
    struct Keyed {
        uint64_t number;
        Task<> task;
    };
    std::unordered_map<std::string, Keyed> keyed;
    uint64_t count = 0;
    Scope all;

    Keyed* Find(const std::string& key, uint64_t number) {  // Null if a newer wait has taken the key.
        auto it = keyed.find(key);
        return it != keyed.end() && it->second.number == number ? &it->second : nullptr;
    }
};

// The overload picks the clock by the type of the duration; its value is not used.
double Delta(GameSeconds) { return Loop().GameDelta().value; }
double Delta(RealSeconds) { return Loop().RealDelta().value; }

template <class Time>
Task<> Run(std::string key, uint64_t number, Time duration, Action<> end, Action<float> progress, Time delay) {
    if (delay.value > 0) co_await Delay(delay);
    if (duration.value > 0) {
        // With a duration of 1 second and frames of 0.4, progress gets 0.4, 0.8 and 1.2, and the
        // end follows on the next frame.
        for (float passed = 0; passed <= 1; co_await NextFrame()) {
            passed += static_cast<float>(Delta(duration) / duration.value);
            progress(passed);
        }
    } else if (std::is_same_v<Time, RealSeconds>) {
        progress(1);
    }
    end();
    auto& waits = Service<Waits>();
    // The end callback may have started a new wait with this key, whose entry must stay.
    if (waits.Find(key, number)) waits.keyed.erase(key);
}

template <class Time>
void Begin(std::string key, Time duration, Action<> end, Action<float> progress, Time delay) {
    RoutineHelper::Stop(key);
    auto& waits = Service<Waits>();
    uint64_t number = ++waits.count;
    // The entry must exist before Run(), which executes up to its first wait inside the call and
    // whose progress callback may stop or replace the key.
    if (!key.empty()) waits.keyed[key] = {number, {}};
    Task<> task = Run(key, number, duration, std::move(end), std::move(progress), delay);
    if (task.Finished()) return;
    if (auto* keyed = waits.Find(key, number))
        keyed->task = task;
    else if (!key.empty())
        task.Cancel();  // Its first progress callback stopped or replaced it.
    waits.all.Start(std::move(task));
}

}  // namespace

void RoutineHelper::WaitCallEvent(std::string key, GameSeconds duration, Action<> end, Action<float> progress,
                                  GameSeconds delay) {
    Begin(std::move(key), duration, std::move(end), std::move(progress), delay);
}
void RoutineHelper::WaitCallEvent(std::string key, RealSeconds duration, Action<> end, Action<float> progress,
                                  RealSeconds delay) {
    Begin(std::move(key), duration, std::move(end), std::move(progress), delay);
}

void RoutineHelper::MyStartRoutine(std::string key, Task<> routine) {
    Stop(key);
    auto& waits = Service<Waits>();
    waits.keyed[std::move(key)] = {++waits.count, routine};
    waits.all.Start(std::move(routine));
}

void RoutineHelper::WaitForNextFrame(Action<> end) {
    Service<Waits>().all.Start([end]() -> Task<> {
        co_await NextFrame();
        end();
    });
}

bool RoutineHelper::IsStarted(const std::string& key) { return Service<Waits>().keyed.contains(key); }

void RoutineHelper::Stop(const std::string& key) {
    if (auto stopped = Service<Waits>().keyed.extract(key)) stopped.mapped().task.Cancel();
}

void RoutineHelper::AllStop() {
    Service<Waits>().keyed.clear();
    Service<Waits>().all.End();
}
