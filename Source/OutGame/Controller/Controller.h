// What all server actions share: how a refusal is shown. The actions are in the headers beside this one, by domain.
//     Task<bool> Controller::Relic::UpgradeRelic(int id) { return SendOrShowError(Relic_Upgrade{.configId = id}); }
#pragma once

#include <string_view>

#include "Protocol/ErrorCodes.h"
#include "Rpc/Sender.h"

namespace Controller {

void ShowError(std::string_view error);  // Shows the server's text as a toast.

// Shows the code's text as a toast. Codes below 1001 show the network error and return to the intro instead.
void ShowError(EErrorCode errorCode);

// Sends a command and shows the server's text if it fails. On success the player data is already updated.
template <class Command>
Task<bool> SendOrShowError(Command command) {
    auto reply = co_await Send(std::move(command));
    if (!reply.Ok()) ShowError(reply.error);
    co_return reply.Ok();
}

}  // namespace Controller
