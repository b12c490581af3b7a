// The player's letters, which OutGameClient keeps.
#pragma once

#include "Engine/Task.h"

namespace Controller {

class Mail {
  public:
    static Task<bool> LoadMail();  // all anew; when it fails, the old ones stay
};

}  // namespace Controller
