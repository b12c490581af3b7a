// What whoever runs the game may choose about shared battles: Settings<RealtimeSettings>(). The game server names the
// relay and gives the ticket for it; this one is asked only when it names none.
#pragma once

#include <string>

struct RealtimeSettings {
    std::string version = "1.3.4";  // only clients of the same one meet
    std::string host = "127.0.0.1";
    int port = 7350;
    std::string region;
};
