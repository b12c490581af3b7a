// Deployment settings for shared battles, read with Settings<RealtimeSettings>(). The game server normally provides the
// relay's address and a ticket; the address here is the fallback.
#pragma once

#include <string>

struct RealtimeSettings {
    std::string version = "1.3.4";  // Only clients with the same version are matched.
    std::string host = "127.0.0.1";
    int port = 7350;
    std::string region;
    bool allowCheats = false;  // For developers: both players may spawn any unit or wave monster for free.
};
