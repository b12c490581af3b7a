// What the game server gives a player, and the relay asks for: who this is, signed with a key that only the two know.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct Ticket {
    std::string realm;  // whose sessions the player may enter; contains no dot
    std::string user;
    int64_t expires = 0;  // UTC seconds since 1970

    std::string Sign(std::string_view key) const;
    // none: forged or too old
    static std::optional<Ticket> Check(std::string_view text, std::string_view key, int64_t now);
};
