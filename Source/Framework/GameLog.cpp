#include "Framework/GameLog.h"

#include <chrono>
#include <map>

#include "Engine/MainLoop.h"
#include "Engine/Ui/Label.h"

namespace {

using Stopwatch = std::chrono::steady_clock;

struct Talk {
    bool release = false;
    std::map<std::string, Stopwatch::time_point> timers;
};

// Shows on the label beside it how long frames take: "FPSDrawer": {}
class FPSDrawer : public Component {
    double delta = 0;
    void OnUpdate() override {
        delta += (Loop().RealDelta().value - delta) * 0.1;
        if (auto* label = node.Get<Label>()) label->Set("{0:0.0}ms, FPS: {1:0.}", delta * 1000, 1 / delta);
    }
};
REGISTER_COMPONENT(FPSDrawer);

}  // namespace

bool GameLog::IsRelease() { return Service<Talk>().release; }
void GameLog::SetRelease(bool release) { Service<Talk>().release = release; }

void LogTimer::Time(std::string label) {
    if (!Service<Talk>().timers.emplace(label, Stopwatch::now()).second)
        Log::Warning("Timer for '{}' is already running.", label);
}

void LogTimer::TimeEnd(const std::string& label) {
    auto timer = Service<Talk>().timers.extract(label);
    if (!timer) return Log::Warning("No timer found for '{}'.", label);
    std::chrono::duration<double, std::micro> passed = Stopwatch::now() - timer.mapped();
    Log::Info("Execution Time for '{}': {:.1f} us", label, passed.count());
}
