// A player's record on the game server. The client holds a copy that every reply patches; screens only read it.
//     const GDRole& role = ...;
//     if (auto unit = role.units.Get(5001)) ...
// A patch changes members in place, so a screen may point at an entry while it draws; for longer it keeps the id or a
// copy. Member names are wire names. Times are Unix seconds unless noted.
#pragma once

#include "Protocol/Account.h"
#include "Protocol/Collection.h"
#include "Protocol/Quests.h"
#include "Protocol/Shop.h"
#include "Protocol/Social.h"
#include "Protocol/WavePass.h"

struct GDRole {
    int64_t id = 0;
    int64_t uId = 0, sId = 0;  // Account id and server id.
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
    int currentWaveGroup = 0;  // 1 is normal, 2 is hard.
    std::string enteredRoomId;
    std::vector<ETutorial> tutorialList;  // Completed tutorials.
    int adsStaminaCount = 0;              // Today's count.
    bool isDailyLuckRewarded = false;
    bool isActiveDeror = false;  // The player has switched the wave group at least once.
    int dailyLuckId = 0;         // Valid only on the day of the "daily_lucky" counter.
    bool isFirstPurchaseRewarded = false;
    int64_t totalIAP = 0;
    int totalIAPCount = 0;
    int totalAdCount = 0;
    int totalGameCount = 0;
    int dailyShopCostResetCount = 0, dailyShopAdsResetCount = 0;  // Today's counts.
    int wavePassAdsCount = 0;
    int currentProfileId = 0, currentFrameId = 0;
    GDWavePass wavePass;
    GDDailyQuest dailyQuest;
    GDAchievementQuest achievementQuest;
    GDWeekShop weekShop;
    GDConfig config;
    std::vector<GDProfileItem> profileList;
    std::vector<GDFrameItem> frameList;
    std::vector<GDWaveRoadItem> waveRoadRewarded, waveRoadHardRewarded;  // Wave groups 1 and 2.
    std::vector<GDDailyShopItem> dailyShop;
    std::vector<GDLinkShopItem> linkShop;
    std::vector<GDShopTriggerItem> shopTriggers;
    std::vector<GDWaveGroupItem> waveGroupList;
    std::vector<GDBattleHistory> battleHistory;  // Oldest first.
    OrderedMap<int, GDLiveQuest> liveQuest;
    OrderedMap<int, GDSocialQuest> socialQuest;
    OrderedMap<int, GDShopProductItem> shopProducts;
    OrderedMap<int, GDRelic> relics;
    OrderedMap<int, GDUnit> units;
    OrderedMap<int, int> favoriteUnitIds;  // A set: only the keys matter.
    OrderedMap<int, GDItem> items;
    OrderedMap<std::string, int64_t> vipRewards;
    OrderedMap<std::string, int64_t> statistics;
    OrderedMap<std::string, int64_t> statisticsTime;  // When each daily or weekly counter was last written.
    int64_t lastResetTime = 0;
    bool isLinkReward = false;
    std::vector<GDOrderItem> orderList;
    GDRoomInfo roomInfo;
    OrderedMap<std::string, std::string> customData;  // Client data, shared between devices.
    OrderedMap<int64_t, int64_t> shieldList;          // The keys are the blocked players.
    int64_t inviteRid = 0;
    int inviteCount = 0;  // New players who followed this player's invitation.
    GDInviteInfo inviteInfo;
    bool tutorialB = false;  // The player follows tutorial plan B.
    int64_t chatChannel = 0;
    bool isLive = false;
    GDChatInfo chatInfo;

    // ---- units, relics, items

    const GDUnit* GetUnit(int unit) const { return units.Get(unit); }
    int GetUnitLevel(int unit) const { return Entry(units, unit).level; }
    bool IsUnitOwned(int unit) const { return GetUnitLevel(unit) > 0; }
    bool IsMaxLevel(int unit) const;
    bool CanUpgrade(int unit) const;      // The player has the copies and the gold.
    bool IsUnitUnlocked(int unit) const;  // The player has reached its unlock wave, if any.
    bool IsUnitNew(int unit) const;       // A myth unit without spare copies.
    bool IsFavorite(int unit) const { return favoriteUnitIds.contains(unit); }
    bool HasUnitSkin(int unit, int skin) const { return Has(Entry(units, unit).skins, skin); }
    bool IsSkinSeen(int skin) const { return skin > 0 && config.IsSeenSkins(skin); }
    bool IsUnitSkinNew(int unit) const;  // One of the unit's skins is unseen.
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
    float GetEfficient(int product) const;  // Today's discount in per cent.
    int GetPrice(int product) const;
    FixedReward GetDailyFixedReward(int product) const;
    int GetProductSeed(int product) const;
    void ResetDailyShop();  // Makes today's products available again.

    // ---- wave road, avatar, daily luck

    const std::vector<GDWaveRoadItem>& GetWaveRoad(int waveGroup) const;
    const GDWaveRoadItem* GetWaveRoadItem(int waveGroup, int row) const;
    bool IsWaveRoadRewarded(int waveGroup, int row) const;
    bool IsWaveRoadAllRewarded(int waveGroup) const;
    GDWaveGroupItem GetOrNewWaveGroup(int waveGroup) const;
    GDWaveGroupItem GetWaveGroup() const { return GetOrNewWaveGroup(currentWaveGroup); }
    GDWaveGroupItem LastWaveGroup() const;  // The hardest group played so far, or group 1.

    const GDProfileItem* GetProfileItem(int profile) const { return Find(profileList, &GDProfileItem::id, profile); }
    const GDFrameItem* GetFrameItem(int frame) const { return Find(frameList, &GDFrameItem::id, frame); }
    std::vector<GDProfileItem> GetProfileItems(EQuest unlockType, int unlockValue) const;
    bool IsProfileNew(int profile) const;  // Owned, and not a default avatar.
    bool IsFrameNew(int frame) const;
    // The platform avatar; empty if there is none or it is not in use.
    std::string GetAvatarUrl(bool isCurrentUse) const;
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

    // ---- custom data and named counters

    std::string GetCustomData(const std::string& key) const { return Entry(customData, key); }
    bool HasCustomData(const std::string& key) const { return customData.contains(key); }

    // Named counters such as "wave_pass_ads". Daily ones read 0 on the next day, weekly ones from Monday on.
    int64_t GetStatistics(const std::string& key) const { return Entry(statistics, key); }
    int64_t GetStatisticsByToday(const std::string& key) const;
    int64_t GetStatisticsByWeek(const std::string& key) const;
    // Whether the next battle is one of a beginner's, in which the computer shows a myth unit.
    bool NeedsMythDemonstration() const { return GetStatistics("special_mythical") == totalGameCount; }
    void SetStatistics(const std::string& key, int64_t value) { statistics[key] = value; }
    void IncStatistics(const std::string& key, int64_t by = 1) { statistics[key] += by; }
    void SetStatisticsToday(const std::string& key, int64_t value);
    void SetStatisticsWeek(const std::string& key, int64_t value) { SetStatisticsToday(key, value); }
    void IncStatisticsToday(const std::string& key, int64_t by = 1);
    void IncStatisticsWeek(const std::string& key, int64_t by = 1);

    // ---- changes made by the game server

    void AddItem(int item, int64_t count);  // The count may be negative. Refilling starts below the maximum.
    void AddUnit(int unit, int count);      // The first copy unlocks the unit.
    void AddRelic(int relic, int count);
    bool ToggleFavoriteUnit(int unit);  // False if the favourites are full.

    void AddQuestCount(EQuest quest, int count);  // Counts for the daily quest and the achievement.
    void SetQuestCount(EQuest quest, int count);
    void AddUnlockCount(int profile, int count);  // Counts towards an avatar.
    void SetUnlockCount(int profile, int count);
    void AddBattleHistory(GDBattleHistory battle);

    void Renew();  // Applies all resets and refills that are due. Call it before deciding anything.
    void DrawDailyShop(int32_t seed);
    void DrawWeeklyMyth(int32_t seed);  // Picks a myth unit that the player doesn't own.

    ResetPeriod Period() const { return ResetPeriod::Daily(); }
    void OnReset() { adsStaminaCount = 0; }  // Renew() does the rest.
};

struct DataRoot {  // The body of each reply is merged into this.
    GDRole role;
};

// Describing this record takes the compiler seconds, so only GDRole.cpp does it.
extern template const TypeInfo& TypeOf<GDRole>();
