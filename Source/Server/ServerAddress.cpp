/*
 * Splits an address from the settings into URL, host and port, and throws unless its scheme suits
 * its host.
 */
#include "Server/ServerAddress.h"

#include <fmt/format.h>

#include <algorithm>
#include <stdexcept>

#include "Engine/Numbers.h"

ServerAddress ServerAddress::Parse(std::string_view text, std::string_view setting) {
    constexpr std::string_view Secure = "https://", Plain = "http://";
    if (text.ends_with('/')) text.remove_suffix(1);
    bool secure = text.starts_with(Secure);
    ServerAddress address{.url = std::string(text), .port = static_cast<uint16_t>(secure ? 443 : 80)};
    if (secure || text.starts_with(Plain)) {
        std::string_view authority = text.substr((secure ? Secure : Plain).size());
        size_t colon = authority.find(':');
        address.host = authority.substr(0, colon);
        // Without a colon the scheme's default port stays. An unreadable port becomes 0, which the
        // check below refuses.
        if (colon != authority.npos) address.port = ParseNumber<uint16_t>(authority.substr(colon + 1)).value_or(0);
    }
    auto allowed = [](unsigned char c) { return std::isalnum(c) || c == '.' || c == '-'; };
    // A text without either scheme leaves the host empty and fails here, as does a path straight
    // after the host, because a slash is not allowed.
    bool valid = !address.host.empty() && std::ranges::all_of(address.host, allowed) && address.port != 0;
    // The relay's client picks TLS by the host, so each kind of host has exactly one scheme.
    if (!valid || secure == address.IsLoopback()) {
        throw std::runtime_error(
            fmt::format("{} must be https://HOST[:PORT] or http://127.0.0.1:PORT, not \"{}\"", setting, text));
    }
    return address;
}
