/*
 * Issues signed tickets for logins and payments, and offers them to guests over HTTP. A guest's
 * secret is hashed into an account name, for which the login handler signs a ticket. The payment
 * handler signs the order id and posts the ticket to the game server's own callback, whose status
 * it passes on.
 */
#include "Server/Publisher.h"

#include <fmt/format.h>
#include <openssl/sha.h>

#include "Engine/Json.h"
#include "Engine/Random.h"
#include "Server/GameServer.h"
#include "Simulation/Ticket.h"

namespace {

constexpr int64_t LoginLasts = 7 * 86400;  // A client reuses its login for as long as it runs.
constexpr int64_t PaymentLasts = 3600;
constexpr size_t SecretLength = 64, LongestOrderId = 128;

std::string Sign(const char* realm, const std::string& what, int64_t seconds, std::string_view key) {
    return Ticket{.realm = realm, .user = what, .expires = DateTime::UtcNow().UnixSeconds() + seconds}.Sign(key);
}

// The same secret always gives the same name: "guest-" and the 64 hex digits of the hash.
std::string GuestName(std::string_view secret) {
    std::array<unsigned char, SHA256_DIGEST_LENGTH> hash;
    SHA256(reinterpret_cast<const unsigned char*>(secret.data()), secret.size(), hash.data());
    return fmt::format("guest-{:02x}", fmt::join(hash, ""));
}

}  // namespace

// 32 random bytes become 64 digits. The padding to two digits matters, because IsSecret() demands
// the exact length.
std::string Publisher::NewSecret() {
    std::array<uint8_t, SecretLength / 2> bytes;
    Random::Secret(bytes);
    return fmt::format("{:02x}", fmt::join(bytes, ""));
}

// Capital hex digits are refused, too; they would hash to another account name.
bool Publisher::IsSecret(std::string_view text) {
    return text.size() == SecretLength && text.find_first_not_of("0123456789abcdef") == text.npos;
}

std::string Publisher::SignLogin(const std::string& player, std::string_view key) {
    return Sign("login", player, LoginLasts, key);
}

std::string Publisher::SignPayment(const std::string& order, std::string_view key) {
    return Sign("payment", order, PaymentLasts, key);
}

void Publisher::ServeGuests(GameServer& server) {
    if (!server.settings.guests) {
        server.Web().On("/guest/", [](HttpRequest) -> Task<HttpReply> { co_return HttpReply{.status = 404}; });
        return;
    }
    const std::string& key = server.settings.publisherKey;
    // The handler keeps its own copy of the key, so it doesn't depend on the reference above.
    server.Web().On(GuestLoginPath, [key](HttpRequest request) -> Task<HttpReply> {
        if (!IsSecret(request.body)) co_return HttpReply{.status = 400};
        std::string user = GuestName(request.body);
        co_return HttpReply{.body = ToJson(GuestLogin{user, SignLogin(user, key)})};
    });
    // Like a real publisher, it reports the payment to the game server's callback.
    server.Web().On(GuestPayPath, [key, url = server.Url()](HttpRequest request) -> Task<HttpReply> {
        if (request.body.size() > LongestOrderId) co_return HttpReply{.status = 400};
        HttpReply reply = co_await Http::Post(url + "/publisher/paid", SignPayment(request.body, key));
        // A status of 0 is no valid HTTP answer, so it becomes 502.
        co_return HttpReply{.status = reply.status ? reply.status : 502};
    });
}
