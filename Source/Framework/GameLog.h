// Debug logging with a subsystem prefix, which is silent in release mode, and simple named timers.
//     constexpr GameLog Logger{"TutorialController"};
//     Logger.Log("step {} done", step);                      [TutorialController] : step 3 done
// Report problems with Log::Warning and Log::Error, which are never silenced.
#pragma once

#include "Engine/Log.h"

class GameLog {
  public:
    constexpr explicit GameLog(std::string_view systemName) : systemName(systemName) {}

    template <class... A>
    void Log(fmt::format_string<A...> format, A&&... values) const {
        if (!IsRelease()) ::Log::Info("[{}] : {}", systemName, fmt::format(format, std::forward<A>(values)...));
    }
    static void SetRelease(bool release);

  private:
    static bool IsRelease();
    std::string_view systemName;
};

namespace LogTimer {
void Time(std::string label);            // Starts a timer. Only one can run per label.
void TimeEnd(const std::string& label);  // Logs the elapsed microseconds.
}  // namespace LogTimer
