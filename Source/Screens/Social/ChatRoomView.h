// The lobby's chat room, opened from the battle tab, a friend room and the battle result. It leaves the tab bar free; a
// tap on a tab closes it.
#pragma once

#include <cstdint>
#include <string>

struct ChatRoomParam {
    // With both of these, the room advertises a friend room: `Code` is ready to send, and it closes with the room.
    int CountDown = 0;  // In seconds.
    std::string Code;
    int64_t PrivateTalkId = 0;  // The player to talk to; with 0 it opens on the tab it was left on.
};
