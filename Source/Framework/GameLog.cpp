/*
 * Keeps the release flag and the running timers in one shared LogState, and smooths the frame time
 * for an on-screen display. Timers work in pairs: Time stores a start under a label, and TimeEnd
 * removes it and logs the difference.
 */
#include "Framework/GameLog.h"

#include <chrono>
#include <map>

#include "Engine/MainLoop.h"
#include "Engine/Ui/Label.h"

namespace {

using Stopwatch = std::chrono::steady_clock;

struct LogState {
    bool release = false;
    std::map<std::string, Stopwatch::time_point> timers;
};

// Shows the frame time on the node's label: "FPSDrawer": {}
class FPSDrawer : public Component {
    double delta = 0;
    void OnUpdate() override {
        // Moves a tenth of the way to the newest frame time: from 0, steady 16 ms frames give 1.6,
        // then 3.04.
        delta += (Loop().RealDelta().value - delta) * 0.1;
        if (auto* label = node.Get<Label>()) label->Set("{0:0.0}ms, FPS: {1:0.}", delta * 1000, 1 / delta);
    }
};
REGISTER_COMPONENT(FPSDrawer);

}  // namespace

bool GameLog::IsRelease() { return Service<LogState>().release; }
void GameLog::SetRelease(bool release) { Service<LogState>().release = release; }

void LogTimer::Time(std::string label) {
    // A second start under the same label keeps the first start time.
    if (!Service<LogState>().timers.emplace(label, Stopwatch::now()).second)
        Log::Warning("Timer for '{}' is already running.", label);
}

void LogTimer::TimeEnd(const std::string& label) {
    // Extracting the entry frees the label for another Time call.
    auto timer = Service<LogState>().timers.extract(label);
    if (!timer) return Log::Warning("No timer found for '{}'.", label);
    std::chrono::duration<double, std::micro> passed = Stopwatch::now() - timer.mapped();
    Log::Info("Execution Time for '{}': {:.1f} us", label, passed.count());
}
