// Decides whether a URL from outside points to a host that the operator trusts.
//     if (!IsWithin(HostOf(url), Settings<AvatarSettings>().hosts)) ...
#pragma once

#include <span>
#include <string>
#include <string_view>

// The host of an HTTP or HTTPS URL. It is empty for any other URL, and for one with more than a host and a port before
// its path: "known.example:1@other.example" leads to other.example.
std::string_view HostOf(std::string_view url);

bool IsWithin(std::string_view host, std::span<const std::string> domains);  // Subdomains count.
