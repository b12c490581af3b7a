// All that the game server keeps of a player. The client has a copy, which every answer patches; screens only read it.
//     const GDRole& role = ...;
//     if (auto unit = role.units.Get(5001)) ...
// A patch changes what it names and leaves the rest where it is, so a screen may point at an entry while it draws. What
// it keeps for longer is the id, or a copy. The members' names are the names on the wire. Times are seconds since 1970,
// where nothing else is said.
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

    // ---- units, relics, items

    const GDUnit* GetUnit(int unit) const { return units.Get(unit); }
    int GetUnitLevel(int unit) const { return Entry(units, unit).level; }
    bool IsUnitOwned(int unit) const { return GetUnitLevel(unit) > 0; }
    bool IsMaxLevel(int unit) const;
    bool CanUpgrade(int unit) const;      // has the copies and the gold
    bool IsUnitUnlocked(int unit) const;  // its wave is cleared, if it waits for one
    bool IsUnitNew(int unit) const;       // a myth unit of which there was only one so far
    bool IsFavorite(int unit) const { return favoriteUnitIds.contains(unit); }
    bool HasUnitSkin(int unit, int skin) const { return Has(Entry(units, unit).skins, skin); }
    bool IsSkinNew(int skin) const { return skin > 0 && config.IsSeenSkins(skin); }  // false while its card is marked
    bool IsUnitSkinNew(int unit) const;                                              // one of its skins wasn't seen yet
    int GetUnitCurrentSkin(int unit) const;
    int GetTotalUnitLevel() const;

    const GDRelic* GetRelic(int relic) const { return relics.Get(relic); }
    int GetRelicLevel(int relic) const { return Entry(relics, relic).level; }
    bool RelicIsOwned(int relic) const { return GetRelicLevel(relic) > 0; }
    bool RelicIsMaxLevel(int relic) const;
    bool RelicCanUpgrade(int relic) const;
    bool RelicIsNew(int relic) const { return RelicIsOwned(relic) && Entry(relics, relic).quantity < 1; }
    int GetTotalRelicLevel() const;

    const GDItem* GetItem(int item) const { return items.Get(item); }
    int GetItemCount(int item) const { return Saturate<int>(Entry(items, item).quantity); }
    bool HasItem(int item) const { return GetItemCount(item) > 0; }

    // ---- shop

    bool HasVIP() const;
    bool HasVVIP() const;
    bool HasProduct(int product) const { return GetBuyCount(product) > 0; }
    int GetBuyCount(int product) const { return Entry(shopProducts, product).buyCount; }
    int GetBuyLimit(int product) const;
    bool CanBuyProduct(int product) const;
    GDShopProductItem GetOrNewShopProduct(int product) const;
    void AddOrSetShopProduct(const GDShopProductItem& item) { shopProducts[item.configId] = item; }
    const GDShopTriggerItem* GetShopTriggerItem(int product) const {
        return Find(shopTriggers, &GDShopTriggerItem::id, product);
    }
    void AddOrSetShopTrigger(const GDShopTriggerItem& item) { FindOrAdd(shopTriggers, item.id) = item; }

    const GDDailyShopItem* GetDailyProduct(int product) const { return Find(dailyShop, &GDDailyShopItem::id, product); }
    bool HasDailyProduct(int product) const { return GetDailyProduct(product) != nullptr; }
    float GetEfficient(int product) const;  // per cent off today
    int GetPrice(int product) const;
    FixedReward GetDailyFixedReward(int product) const;
    int GetProductSeed(int product) const;
    void ResetDailyShop();  // today's products can be bought again

    // ---- road, avatar, luck

    const std::vector<GDWaveRoadItem>& GetWaveRoad(int waveGroup) const;
    const GDWaveRoadItem* GetWaveRoadItem(int waveGroup, int row) const;
    bool IsWaveRoadRewarded(int waveGroup, int row) const;
    bool IsWaveRoadAllRewarded(int waveGroup) const;
    GDWaveGroupItem GetOrNewWaveGroup(int waveGroup) const;
    GDWaveGroupItem GetWaveGroup() const { return GetOrNewWaveGroup(currentWaveGroup); }
    GDWaveGroupItem LastWaveGroup() const;  // the hardest one that was played; the first without any

    const GDProfileItem* GetProfileItem(int profile) const { return Find(profileList, &GDProfileItem::id, profile); }
    const GDFrameItem* GetFrameItem(int frame) const { return Find(frameList, &GDFrameItem::id, frame); }
    std::vector<GDProfileItem> GetProfileItems(EQuest unlockType, int unlockValue) const;
    bool IsProfileNew(int profile) const;  // owned, and not from the start
    bool IsFrameNew(int frame) const;
    std::string GetAvatarUrl(bool isCurrentUse) const;  // the platform's picture; empty: none, or an avatar is in use
    bool UseAvatarUrl() const { return !GetAvatarUrl(true).empty(); }

    bool IsDailyLuckyRewarded() const { return GetStatisticsByToday("daily_lucky") > 0; }
    int GetDailyLuckyId() const { return IsDailyLuckyRewarded() ? dailyLuckId : -1; }
    bool IsWavePassBoostable() const;
    bool IsBoost() const { return GetStatisticsByToday("wave_pass_ads") != 0 && wavePass.boostTimes > 0; }

    // ---- social tasks and invitations

    const GDSocialQuest* GetSocialQuest(int quest) const { return socialQuest.Get(quest); }
    bool SocialQuestCanReward(int quest) const;
    bool SocialQuestIsRewarded(int quest) const { return Entry(socialQuest, quest).isRewarded; }
    int64_t GetShareQuestValue(int quest) const;
    int GetShareQuestCurrent() const { return inviteCount; }
    bool ShareQuestCanReward(int quest) const;
    bool ShareQuestIsRewarded(int quest) const { return GetShareQuestValue(quest) > 0; }
    bool IsInviteRewarded(int reward) const { return Entry(inviteInfo.claimIds, reward) > 0; }
    bool IsInviteRewardFinish(int index) const { return inviteInfo.inviteTimes > index; }
    bool ResetInviteReward() { return ResetCalculator::Reset(inviteInfo); }

    // ---- what is kept by name

    std::string GetCustomData(const std::string& key) const { return Entry(customData, key); }
    bool HasCustomData(const std::string& key) const { return customData.contains(key); }

    // Counters: "wave_pass_ads". One of today is 0 on the next day, one of this week from Monday on.
    int64_t GetStatistics(const std::string& key) const { return Entry(statistics, key); }
    int64_t GetStatisticsByToday(const std::string& key) const;
    int64_t GetStatisticsByWeek(const std::string& key) const;
    void SetStatistics(const std::string& key, int64_t value) { statistics[key] = value; }
    void IncStatistics(const std::string& key, int64_t by = 1) { statistics[key] += by; }
    void SetStatisticsToday(const std::string& key, int64_t value);
    void SetStatisticsWeek(const std::string& key, int64_t value) { SetStatisticsToday(key, value); }
    void IncStatisticsToday(const std::string& key, int64_t by = 1);
    void IncStatisticsWeek(const std::string& key, int64_t by = 1);

    // ---- what the game server changes

    void AddItem(int item, int64_t count);  // or takes; one that refills starts to when it falls below its maximum
    void AddUnit(int unit, int count);      // the first copy is the unit itself
    void AddRelic(int relic, int count);
    bool ToggleFavoriteUnit(int unit);  // false: there are too many

    void AddQuestCount(EQuest quest, int count);  // of today's quest and of the achievement
    void SetQuestCount(EQuest quest, int count);
    void AddUnlockCount(int profile, int count);  // towards an avatar
    void SetUnlockCount(int profile, int count);
    void AddBattleHistory(GDBattleHistory battle);

    void Renew();  // whatever is due: the day, the week, the season, what refills. Before anything is decided
    void DrawDailyShop(int32_t seed);
    void DrawWeeklyMyth(int32_t seed);  // one that the player doesn't have

    ResetPeriod Period() const { return ResetPeriod::Daily(); }
    void OnReset() { adsStaminaCount = 0; }  // all that a client may do by itself; Renew() does the rest
};

struct DataRoot {  // what the body of an answer is merged into
    GDRole role;
};

// Describing this record takes the compiler seconds, so only GDRole.cpp does it.
extern template const TypeInfo& TypeOf<GDRole>();
