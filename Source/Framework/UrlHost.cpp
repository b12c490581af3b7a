/*
 * Cuts the host out of a URL without copying, so the result points into the caller's text, and
 * matches it against domains by whole labels.
 */
#include "Framework/UrlHost.h"

#include <algorithm>
#include <cctype>

std::string_view HostOf(std::string_view url) {
    if (!url.starts_with("https://") && !url.starts_with("http://")) return {};
    url.remove_prefix(url.find("//") + 2);
    std::string_view authority = url.substr(0, url.find('/'));
    auto plain = [](unsigned char c) { return std::isalnum(c) || c == '.' || c == '-' || c == ':'; };
    return std::ranges::all_of(authority, plain) ? authority.substr(0, authority.find(':')) : std::string_view();
}

bool IsWithin(std::string_view host, std::span<const std::string> domains) {
    // The added dot keeps "badknown.example" from matching "known.example".
    auto covers = [&](const std::string& domain) { return host == domain || host.ends_with("." + domain); };
    return !host.empty() && std::ranges::any_of(domains, covers);
}
