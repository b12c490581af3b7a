// The records of the popup that reports a player, and of the one that reveals granted avatars. The player's own profile
// and the nickname popup open with ProfilePopupParam and NickNameParam.
#pragma once

#include "Protocol/Notifications.h"
#include "Protocol/Social.h"
#include "Screens/Common/ProfileView.h"

struct ReportParam {
    std::string UserId;
    ProfileParam Player;
    std::vector<EMTipOff> eMTipOffs{};  // The reasons that are switched on, in the order in which they were.
    static ReportParam Example();
};

struct RewardProfileParam {  // No screen opens it.
    std::vector<DBProfileItem> RewardedProfileItems;
    std::string TitleText{};  // Empty for the usual title.
    static RewardProfileParam Example();
};
