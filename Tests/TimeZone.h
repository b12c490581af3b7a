// Time zones for tests: of the whole process, or of each main loop, so that the machines of one test can live far
// apart. Rules are written as in the TZ variable, which needs no zone files: "CST-8", "EST5EDT,M3.2.0,M11.1.0".
#pragma once

#include <cstdlib>
#include <ctime>
#include <string>

#include "Engine/MainLoop.h"

struct TimeZone {
    explicit TimeZone(const char* rule) { Enter(rule); }
    ~TimeZone() {
        unsetenv("TZ");
        tzset();
    }
    static void Enter(const char* rule) {
        setenv("TZ", rule, 1);
        tzset();
    }
};

inline void LiveInTimeZone(const std::string& rule) {  // From its next frame on, the current loop does.
    struct Home {
        Subscription arrival;
    };
    auto enter = [rule] { TimeZone::Enter(rule.c_str()); };
    Service<Home>().arrival = Loop().On(Phase::Early, enter, 1000);
}
