// Loads the player's mail into OutGameClient.
#pragma once

#include "Engine/Task.h"

namespace Controller {

class Mail {
  public:
    static Task<bool> LoadMail();  // Replaces the list. On failure the old list stays.
};

}  // namespace Controller
