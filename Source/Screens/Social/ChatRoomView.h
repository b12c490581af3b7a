// The lobby's chat room, opened from the battle tab and from the battle result. A tap on the battle tab closes it.
#pragma once

#include <cstdint>
#include <string>

struct ChatRoomParam {
    int CountDown = 0;
    std::string Code;
    int64_t PrivateTalkId = 0;  // The chat partner to open; 0 opens the world chat.
};
