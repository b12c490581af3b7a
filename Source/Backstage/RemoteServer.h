// The counterpart of Backstage for a client whose ServerSettings name a server that somebody hosts. It starts no server
// and sends the stand-in publisher's logins and payments to that server's guest service (Server/Publisher.h).
#pragma once

#include <filesystem>

// The player's secret for the server is created in `accounts` on first use. Throws if the address can't be used.
void UseRemoteServer(const std::filesystem::path& accounts);
