// Applies notifications from the studio's account server to the player's record and notifies the screens. It is a
// callback of the login option in AccountLogin.h.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

// A screen that animates gains flying to their counters sets this hook, and updates each counter on arrival. Without
// it, counters update immediately.
struct GoodsFlight {
    std::function<void(int item, int64_t count)> play;
};

struct DBToastNoticeNoti;
struct ServerToast {  // The strip that shows the operator's notices sets this hook.
    std::function<void(const DBToastNoticeNoti&)> play;
};

namespace OutGameNotiHandler {
void OnNotify(const std::string& json);  // Throws, and changes nothing, if the JSON is not a notification.
}
