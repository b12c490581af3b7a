// What a player owns: units, relics, items, avatars and frames. GDConfig lists what the player has seen, so that no
// device marks it as new again.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Data/Enums.h"
#include "Data/Lists.h"

struct GDUnit {
    int id = 0;
    int level = 0;     // 0 if not owned.
    int quantity = 0;  // Spare copies for the next upgrade.
    int curSkin = 0;   // 0 is the base look.
    std::vector<int> skins;
};

struct GDRelic {
    int id = 0;
    int level = 0;     // 0 if not owned.
    int quantity = 0;  // Spare copies.
};

struct GDItem {
    int id = 0;
    int64_t quantity = 0;
    int64_t lastResetTime = 0;  // For refilling items: the start of the current interval.

    void Refill();  // Credits the completed intervals and keeps the running one.
};

struct GDProfileItem {  // An avatar and the progress towards it.
    int id = 0;
    EQuest achieveType{};  // The counter that unlocks it.
    int achieveValue = 0;
    int count = 0;
    bool isRewarded = false;  // Owned.
};

struct GDFrameItem {  // An avatar frame.
    int id = 0;
    bool isRewarded = false;
    int64_t expireTime = 0;  // 0 or below for a permanent frame.

    bool IsExpired() const;
};

struct GDConfig {
    std::vector<int> seenUnitList, seenRelicList, seenProfileList, seenSkinList, seenFrameList;
    std::vector<int> seenUnlockUnitList;
    std::vector<std::string> seenVideoList;
    bool isReview = false;     // The player was asked for a store review.
    bool isTriggered = false;  // A shop offer was triggered.

    bool IsSeenUnit(int id) const { return Has(seenUnitList, id); }
    bool IsSeenRelic(int id) const { return Has(seenRelicList, id); }
    bool IsSeenProfile(int id) const { return Has(seenProfileList, id); }
    bool IsSeenSkins(int id) const { return Has(seenSkinList, id); }
    bool IsSeenFrame(int id) const { return Has(seenFrameList, id); }
    bool IsSeenVideo(const std::string& id) const { return Has(seenVideoList, id); }
};
