// The server side of the publisher's stand-in. The game server accepts only logins and payments that are signed with
// its publisher key. A client on the server's machine reads that key and signs for itself (Backstage.cpp). A remote
// client never gets the key and asks the guest service instead; docs/hosting.md explains whom that service trusts.
#pragma once

#include <string>
#include <string_view>

class GameServer;

namespace Publisher {

std::string NewSecret();  // 64 unguessable hex digits, for keys, accounts and order ids.
std::string SignLogin(const std::string& player, std::string_view key);
std::string SignPayment(const std::string& order, std::string_view key);

bool IsSecret(std::string_view text);

// The body is the client's secret of 64 hex digits, and the reply is a GuestLogin as JSON. The account's name is a hash
// of the secret, so the server stores no credentials.
inline constexpr auto GuestLoginPath = "/guest/login";
// The body is an order id, which only the buyer has received. No money is involved.
inline constexpr auto GuestPayPath = "/guest/pay";

struct GuestLogin {
    std::string user, sign;
};

void ServeGuests(GameServer& server);  // Refuses them if the server's settings say so.

}  // namespace Publisher
