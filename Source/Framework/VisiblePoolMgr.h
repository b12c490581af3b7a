// Keeps the battlefield readable: of some effects only a few show at once, and a new one hides the oldest.
#pragma once

#include <string>

#include "Engine/Scene/Node.h"
#include "Engine/Time.h"

class VisiblePoolMgr {
  public:
    static constexpr std::string_view Aoe_5106_2 = "aoe_5106_2";
    static constexpr std::string_view Fx_5002_Skill_Frozen = "Fx_5002_Skill_Frozen";

    // Shows the object within its group, which keeps the limits that it was first given. One that the group has hidden
    // can't come back before the delay is over. Without `isShow` the object leaves the group, and stays as it is.
    static void ShowObject(bool isShow, Node& object, std::string_view group, size_t maxShowCount = 3,
                           GameSeconds reAddDelay = GameSeconds(5));
    static void ClearAllObject();  // forgets everything, and changes no object
};
