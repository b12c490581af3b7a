// Parameter records of the lobby's screens that the result popup opens (see ScreenOf.h).
#pragma once

#include "Screens/Social/ChatRoomView.h"

struct MatchingParam {
    enum class EType { None, Select, Join, JoinInput, Invite, Create, Silent };
    EType CurrentType{};
    bool FromBattleReuslt = false;
};
