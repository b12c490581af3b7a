// The game's own talk in the log, by subsystem, which a release switches off; and how long things took.
//     constexpr GameLog Logger{"TutorialController"};
//     Logger.Log("step {} done", step);                      [TutorialController] : step 3 done
// Faults go to Log::Warning and Log::Error, which are always heard.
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
void Time(std::string label);            // one at a time for each label
void TimeEnd(const std::string& label);  // logs the microseconds since then
}  // namespace LogTimer
