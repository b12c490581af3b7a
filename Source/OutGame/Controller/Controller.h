// The client's server actions are in the headers beside this one, one class per domain; this one has what screens share
// with them. Unless its comment says otherwise, an action shows a refusal as a toast and returns false. When it
// returns, the player's record is up to date.
#pragma once

#include <string>
#include <string_view>

#include "Engine/Task.h"
#include "Protocol/ErrorCodes.h"

namespace Controller {

void ShowError(std::string_view error);  // Shows the server's text as a toast.

// Shows the code's text as a toast. Codes below 1001 show the network error and return to the intro instead.
void ShowError(EErrorCode errorCode);

// Plays a rewarded video for one of SAdvertPlacement. If it isn't watched to the end, a toast says why.
Task<bool> WatchVideo(std::string placement);

}  // namespace Controller
