/*
 * Turns a ticket into a line of text and back. The line holds the realm, user and expiry joined by
 * dots, then a dot and the hex HMAC-SHA256 of all before it. Sign and Check share one helper for
 * that signature, and Check compares it before it reads a field.
 */
#include "Simulation/Ticket.h"

#include <fmt/format.h>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <stdexcept>

#include "Engine/Numbers.h"

namespace {
std::string Signature(std::string_view text, std::string_view key) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int size = 0;
    auto* bytes = reinterpret_cast<const unsigned char*>(text.data());
    if (key.empty() ||
        !HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), bytes, text.size(), digest, &size)) {
        throw std::runtime_error("tickets need a key");
    }
    std::string hex;
    for (unsigned int i = 0; i < size; ++i) hex += fmt::format("{:02x}", digest[i]);
    return hex;
}
}  // namespace

std::string Ticket::Sign(std::string_view key) const {
    if (realm.contains('.')) throw std::invalid_argument("a realm name must not contain a dot");
    std::string text = fmt::format("{}.{}.{}", realm, user, expires);
    return text + '.' + Signature(text, key);
}

std::optional<Ticket> Ticket::Check(std::string_view text, std::string_view key, int64_t now) {
    size_t signature = text.rfind('.');
    if (signature == text.npos || signature == 0) return std::nullopt;
    std::string_view given = text.substr(signature + 1);
    text = text.substr(0, signature);
    std::string expected = Signature(text, key);
    // The sizes must match first, because CRYPTO_memcmp reads the same number of bytes from both.
    if (given.size() != expected.size() || CRYPTO_memcmp(given.data(), expected.data(), expected.size()) != 0)
        return std::nullopt;

    // The first and last dots enclose the user, whose name may thus contain dots: "eu.a.b.99"
    // gives realm "eu", user "a.b" and expiry 99.
    size_t user = text.find('.'), expiry = text.rfind('.');
    if (user == text.npos || user == expiry) return std::nullopt;
    Ticket ticket;
    ticket.realm = text.substr(0, user);
    ticket.user = text.substr(user + 1, expiry - user - 1);
    ticket.expires = ParseNumber<int64_t>(text.substr(expiry + 1)).value_or(0);
    return ticket.expires > now ? std::optional(ticket) : std::nullopt;
}
