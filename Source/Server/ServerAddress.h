// The address at which clients reach a game server, as written in the server's or a client's settings:
// "https://HOST[:PORT]", or "http://127.0.0.1:PORT" on the server's own machine.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct ServerAddress {
    std::string url;  // Without a trailing slash.
    std::string host;
    uint16_t port = 0;

    // Throws an error that names `setting` if the text has another form.
    static ServerAddress Parse(std::string_view text, std::string_view setting);
    bool IsLoopback() const { return host == "127.0.0.1" || host == "localhost"; }
};
