// What the studio's settings service says about this version of the client, and the package of content tables that comes with
// it. Usually the client has all that by itself.
#pragma once

#include "Engine/Task.h"

struct AppDataSettings {
    bool local = true;               // nothing is asked for
    std::string folder = "Tables";  // where packages are unpacked, in the data folder
};

namespace AppDataController {
Task<bool> LoadAppData();  // false: the start ends here, and a dialog leads on
}
