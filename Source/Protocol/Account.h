// Who a player is, as the platform knows him, and whether he may play.
#pragma once

#include <cstdint>
#include <string>

enum class EMSex { unknown, male, female };

struct GDUserInfo {
    std::string name;
    std::string img;  // address of the picture
    EMSex sex{};
    std::string province, city;
};

struct GDBanInfo {
    std::string reason;
    int64_t endTime = 0;
};
