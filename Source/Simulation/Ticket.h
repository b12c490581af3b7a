// The proof of identity that the game server issues and the relay checks. It is signed with a key that only they share.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct Ticket {
    std::string realm;  // The player may only enter sessions of this realm. It contains no dot.
    std::string user;
    int64_t expires = 0;  // Unix time in seconds.

    std::string Sign(std::string_view key) const;
    // Returns nothing for a forged or expired ticket.
    static std::optional<Ticket> Check(std::string_view text, std::string_view key, int64_t now);
};
