/*
 * Compares emitting a signal with calling 100 std::function objects in a loop. Hundred ties each
 * counter to both paths, so either side increments the same objects.
 */
#include "Benchmark.h"
#include "Framework/EventManager.h"

namespace {

struct Counter : Object {
    int total = 0;
    void Count() { ++total; }
};

struct Hundred {
    std::vector<Own<Counter>> counters;
    std::vector<std::function<void()>> calls;

    Hundred() {
        for (int i = 0; i < 100; ++i) {
            // The closures keep this plain pointer, so the counters must live as long as they do.
            Counter* counter = counters.emplace_back(Make<Counter>()).Get();
            calls.emplace_back([counter] { counter->Count(); });
            EventManager::on(Signal<>("Count"), {counter, &Counter::Count});
        }
    }
};

}  // namespace

BENCHMARK_RATIO("a signal to 100 listeners, against a loop of std::function", 3) {
    auto hundred = std::make_shared<Hundred>();
    return {[hundred] { EventManager::emit(Signal<>("Count")); },
            [hundred] {
                for (auto& call : hundred->calls) call();
            }};
}
