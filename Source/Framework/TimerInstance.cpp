#include "Framework/TimerInstance.h"

void TimerInstance::Start(DateTime until, Action<> onRefresh, Action<> onComplete) {
    refresh = std::move(onRefresh);
    complete = std::move(onComplete);
    Start(until);
}

void TimerInstance::Start(DateTime until) {
    bool isRestart = IsRunning() && end == until;
    Stop();
    DateTime now = ResetCalculator::Now();
    start = now;
    end = until;
    if (!isRestart && (start <= DateTime::FromUnixMs(0) || end < now)) return;
    // A timer that is restarted may have ended since its last tick. Then the next one completes it.
    remain = std::max(end - now, TimeSpan{1});
    running.Start(Run());  // Started first, so that the callbacks below can stop or restart it.
    refresh();
    started();
}

Task<> TimerInstance::Run() {
    for (co_await NextFrame();; co_await Delay(RealSeconds(1))) {
        TimeSpan left = end - ResetCalculator::Now();
        if (left <= TimeSpan()) co_return Complete();
        remain = left;
        refresh();
    }
}

void TimerInstance::Stop() {
    running.End();
    start = {};
    remain = {};
    refresh();
    stopped();
}

void TimerInstance::Complete() {
    running.End();
    remain = {};
    refresh();
    complete();
}

float TimerInstance::Progress() const {
    double total = TotalTime().TotalSeconds();
    return total > 0 ? static_cast<float>(std::clamp(remain.TotalSeconds() / total, 0.0, 1.0)) : 0;
}

std::string TimerInstance::ToStringFormat(std::string_view format) const {
    return remain.Text(format).value_or(remain.Text());
}
