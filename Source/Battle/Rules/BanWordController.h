// Has the game server filter a chat message before the battle sends it.
#pragma once

#include <string>

#include "Engine/Task.h"

class BanWordController {
  public:
    // Returns the text or the server's replacement; empty if the check failed.
    static Task<std::string> CheckAndConvertBanWord(std::string text);
};
