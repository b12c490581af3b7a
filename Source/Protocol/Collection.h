// What a player owns: units, relics, items, avatars, frames. And what of it was seen, so that no device marks it as new
// again.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Data/Enums.h"
#include "Data/Lists.h"

struct GDUnit {
    int id = 0;
    int level = 0;     // 0: not owned
    int quantity = 0;  // spare copies, for the next upgrade
    int curSkin = 0;   // 0: its own look
    std::vector<int> skins;
};

struct GDRelic {
    int id = 0;
    int level = 0;     // 0: not owned
    int quantity = 0;  // spare copies
};

struct GDItem {
    int id = 0;
    int64_t quantity = 0;
    int64_t lastResetTime = 0;  // of one that refills: since when the current step runs

    void Refill();  // by the steps that are over; the current one goes on
};

struct GDProfileItem {  // an avatar, owned or on the way
    int id = 0;
    EQuest achieveType{};  // what unlocks it
    int achieveValue = 0;
    int count = 0;
    bool isRewarded = false;  // owned
};

struct GDFrameItem {  // around the avatar
    int id = 0;
    bool isRewarded = false;
    int64_t expireTime = 0;  // 0 or below: never

    bool IsExpired() const;
};

struct GDConfig {
    std::vector<int> seenUnitList, seenRelicList, seenProfileList, seenSkinList, seenFrameList;
    std::vector<int> seenUnlockUnitList;
    std::vector<std::string> seenVideoList;
    bool isReview = false;     // was asked for a review in the store
    bool isTriggered = false;  // an offer came up by itself

    bool IsSeenUnit(int id) const { return Has(seenUnitList, id); }
    bool IsSeenRelic(int id) const { return Has(seenRelicList, id); }
    bool IsSeenProfile(int id) const { return Has(seenProfileList, id); }
    bool IsSeenSkins(int id) const { return Has(seenSkinList, id); }
    bool IsSeenFrame(int id) const { return Has(seenFrameList, id); }
    bool IsSeenVideo(const std::string& id) const { return Has(seenVideoList, id); }
};
