// Lets the game server look at what a player wants to tell others. The chat of a battle sends what comes back.
#pragma once

#include <string>

#include "Engine/Task.h"

class BanWordController {
  public:
    // The text itself, or what the server puts in its place; empty when it couldn't be checked.
    static Task<std::string> CheckAndConvertBanWord(std::string text);
};
