// The parameter records of the popups that Controller::User opens.
#pragma once

#include <string>

#include "Engine/Action.h"

struct NickNameParam {
    using Result = std::string;  // The new name. The popup saves it with Controller::User::SetNickName.
};

struct BanParam {
    Action<> OnHelp, OnClose;
};
