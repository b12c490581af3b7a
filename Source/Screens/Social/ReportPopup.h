// The popup in which the player reports another player. The battle result opens it.
#pragma once

#include <string>

struct ReportParam {
    std::string UserId, NickName;
    int ProfileId = 0, ProfileFrameId = 0, Level = 0;
};
