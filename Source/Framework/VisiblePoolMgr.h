// Keeps the battlefield readable by limiting how many instances of an effect are visible. A new one hides the oldest.
#pragma once

#include <string>

#include "Engine/Scene/Node.h"
#include "Engine/Time.h"

class VisiblePoolMgr {
  public:
    static constexpr std::string_view Aoe_5106_2 = "aoe_5106_2";
    static constexpr std::string_view Fx_5002_Skill_Frozen = "Fx_5002_Skill_Frozen";

    // Shows the object in its group, whose limits are fixed by the first call. An object that the group hid cannot
    // return before `reAddDelay`. With `isShow` false, the object leaves the group and keeps its visibility.
    static void ShowObject(bool isShow, Node& object, std::string_view group, size_t maxShowCount = 3,
                           GameSeconds reAddDelay = GameSeconds(5));
    static void SetMaxShowCount(std::string_view group, size_t count);  // Hides the oldest objects beyond it.
    static void ClearAllObject();  // Clears all groups without changing any object.
};
