// All that the game server keeps of a player. The client has a copy, which every answer patches; screens only read it.
//     const GDRole& role = ...;
//     if (auto unit = role.units.Get(5001)) ...
// A patch changes what it names and leaves the rest where it is, so a screen may point at an entry while it draws. What it
// keeps for longer is the id, or a copy.
// The members' names are the names on the wire. Times are seconds since 1970, where nothing else is said.
#pragma once

#include "Protocol/Account.h"
#include "Protocol/Collection.h"
#include "Protocol/Quests.h"
#include "Protocol/Shop.h"
#include "Protocol/Social.h"
#include "Protocol/WavePass.h"

struct GDRole {
    int64_t id = 0;
    int64_t uId = 0, sId = 0;  // account and server
    std::string uKey;
    std::string platform, platformUId;
    int64_t platformId = 0;
    std::string loginPlatform, loginType;
    std::string gameTp;
    GDUserInfo userInfo;
    int lv = 0;
    int64_t exp = 0;
    int bestWave = 0, bestScore = 0;
    int clearCount = 0;
    int bestWaveFailCount = 0;
    int currentWaveGroup = 0;  // 1 normal, 2 hard
    std::string enteredRoomId;
    std::vector<ETutorial> tutorialList;  // done
    int adsStaminaCount = 0;              // today
    bool isDailyLuckRewarded = false;
    bool isActiveDeror = false;  // has been in another wave group
    int dailyLuckId = 0;         // counts on the day of "daily_lucky"
    bool isFirstPurchaseRewarded = false;
    int64_t totalIAP = 0;
    int totalIAPCount = 0;
    int totalAdCount = 0;
    int totalGameCount = 0;
    int dailyShopCostResetCount = 0, dailyShopAdsResetCount = 0;  // today
    int wavePassAdsCount = 0;
    int currentProfileId = 0, currentFrameId = 0;
    GDWavePass wavePass;
    GDDailyQuest dailyQuest;
    GDAchievementQuest achievementQuest;
    GDWeekShop weekShop;
    GDConfig config;
    std::vector<GDProfileItem> profileList;
    std::vector<GDFrameItem> frameList;
    std::vector<GDWaveRoadItem> waveRoadRewarded, waveRoadHardRewarded;  // of wave group 2: the latter
    std::vector<GDDailyShopItem> dailyShop;
    std::vector<GDLinkShopItem> linkShop;
    std::vector<GDShopTriggerItem> shopTriggers;
    std::vector<GDWaveGroupItem> waveGroupList;
    std::vector<GDBattleHistory> battleHistory;  // the latest last
    OrderedMap<int, GDLiveQuest> liveQuest;
    OrderedMap<int, GDSocialQuest> socialQuest;
    OrderedMap<int, GDShopProductItem> shopProducts;
    OrderedMap<int, GDRelic> relics;
    OrderedMap<int, GDUnit> units;
    OrderedMap<int, int> favoriteUnitIds;  // the keys count
    OrderedMap<int, GDItem> items;
    OrderedMap<std::string, int64_t> vipRewards;
    OrderedMap<std::string, int64_t> statistics;
    OrderedMap<std::string, int64_t> statisticsTime;  // when one that counts for a day or a week was written
    int64_t lastResetTime = 0;
    bool isLinkReward = false;
    std::vector<GDOrderItem> orderList;
    GDRoomInfo roomInfo;
    OrderedMap<std::string, std::string> customData;  // what the client wants to remember on every device
    OrderedMap<int64_t, int64_t> shieldList;          // blocked players; the keys count
    int64_t inviteRid = 0;
    int inviteCount = 0;  // new players that came by an invitation
    GDInviteInfo inviteInfo;
    bool tutorialB = false;  // follows the second plan
    int64_t chatChannel = 0;
    bool isLive = false;
    GDChatInfo chatInfo;

    // Named counters: "wave_pass_ads". One of today is 0 on the next day, one of this week from Monday on.
    int64_t GetStatistics(const std::string& key) const;
    int64_t GetStatisticsByToday(const std::string& key) const;
    int64_t GetStatisticsByWeek(const std::string& key) const;
    void IncStatistics(const std::string& key, int64_t by = 1);
    void IncStatisticsToday(const std::string& key, int64_t by = 1);
    void IncStatisticsWeek(const std::string& key, int64_t by = 1);
};

struct DataRoot {  // what the body of an answer is merged into
    GDRole role;
};
