// A player's account at the platform, and bans.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Rpc/KivValue.h"

enum class EMSex { unknown, male, female };

struct GDUserInfo {
    std::string name;
    std::string img;  // The avatar's URL.
    EMSex sex{};
    std::string province, city;
};

struct GDBanInfo {
    std::string reason;
    int64_t endTime = 0;
};

// ---- account records that a game server may send; this client requests none of them

struct GDServerRole {
    int64_t id = 0, sId = 0;
    std::string name;
    int lv = 0;
    int64_t loginAt = 0;
};

struct GDUser {
    int64_t id = 0;
    std::string key;
    std::string platform, platformUId;
    int64_t platformId = 0;
    std::string openId, unionId;
    std::string userName, userImg;
    EMSex userSex{};
    std::string shareCode;
    std::string loginPlatform, loginType;
    std::string province, city;
    bool isSubscribe = false, authed = false;
    std::string channel;
    int scene = 0;
    std::string referrerInfo;
    int64_t regTime = 0;
    std::string deviceId;
    GDBanInfo ban;
    OrderedMap<std::string, KivValue> platformInfos;
    std::vector<std::string> morePlatformUIds;
    OrderedMap<int64_t, GDServerRole> roles;
};

struct GDRoleIdToUserKey {
    int64_t roleId = 0;
    std::string uKey;
};
