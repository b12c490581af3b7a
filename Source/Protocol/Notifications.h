// Change notifications from the studio's account server. Each is a JSON text that names its record type:
//     {"$type": "Kaldune.Game.Shared.DBLevelExpNoti, Kaldune.Game.Shared", "Level": 5, "Exp": 12.5}
// Only the alternatives of DBNotification are accepted. Member names are the JSON keys. OutGameNotiHandler applies them
// to the player's record.
#pragma once

#include "Data/Enums.h"
#include "Data/Reward.h"
#include "Engine/DateTime.h"
#include "Engine/OrderedMap.h"
#include "Protocol/DBMail.h"

// ---- that server's records of a player; a time before 1970 means "not set"

struct DBItemElement {
    int Id = 0, Count = 0;
    // Times are DateTime in these records, whereas the GD records of the game server keep them as
    // int64_t counts, so applying one to the other needs a conversion.
    DateTime LastResetTime;
};
struct DBShopProductItem {
    int TableDataId = 0, BuyCount = 0, Seed = 0;
    DateTime LastResetTime;
};
struct DBShopTriggerItem {
    int TableDataId = 0, BuyLimit = 0;
    DateTime LastTriggeredTime;
};
struct DBDailyShopItem {
    int TableDataId = 0;
    float Efficient = 0;
};
struct DBRelicItem {
    int TableDataId = 0, Level = 0, Count = 0;
};
struct DBUnitItem {
    int TableDataId = 0, Level = 0, Count = 0;
};
struct DBWavePassItem {
    int TableDataId = 0;
    // The two flags are independent: a level's free reward can be claimed while its paid one is
    // not.
    bool IsFreeRewarded = false, IsPaidRewarded = false;
};
struct DBWaveRoadItem {
    int TableDataId = 0;
    bool IsRewarded = false;
};
struct DBWaveGroupItem {
    int WaveGroup = 0, BestWave = 0, BestScore = 0, ClearCount = 0, BestWaveFailCount = 0;
    DateTime BestWaveUpdateTime;
};
struct DBDailyQuestItem {
    // The braces set the enum to zero, so a default record never holds an indeterminate quest id.
    EQuest TableDataId{};
    int Count = 0;
    bool IsRewarded = false;
};
struct DBDailyQuestBoxItem {
    int TableDataId = 0;
    bool IsRewarded = false;
};
struct DBAchievementQuestItem {
    EQuest TableDataId{};
    int Step = 0, Count = 0;
};
struct DBProfileItem {
    int TableDataId = 0;
    EQuest AchieveType{};
    int AchieveValue = 0, CurrentCount = 0;
    bool IsRewarded = false;
};
struct DBBattleHistoryPlayerData {
    std::string UserId;
    int ProfileId = 0;
    std::string Nickname;
    int Level = 0;
    std::vector<int> Mythicals;
};
struct DBBattleHistory {
    int WaveGroup = 0, Wave = 0, Score = 0;
    float Amount = 0;
    // Records nest here down to each player's Mythicals. DropTypes recurses, so the tags at every
    // depth are gone before the fields are read.
    std::vector<DBBattleHistoryPlayerData> Players;
};

// ---- the notifications

struct DBLevelExpNoti {
    // For the example at the top of this header, the tag selects this alternative, and then Level
    // becomes 5 and Exp 12.5.
    int Level = 0;
    float Exp = 0;
};
struct DBLevelUpNoti {
    int BeforeLevel = 0, AfterLevel = 0;
    // These elements are tagged with another namespace than the notification around them; TypeName
    // handles that case when writing.
    std::vector<FixedReward> LevelRewards;
};
struct DBItemNoti {
    // The key "Item" also occurs in DBWavePassNoti and DBWaveRoadNoti with other record types. The
    // notification's own tag decides which one is meant.
    DBItemElement Item;
    bool IsIncrease = false;
    int BeforeCount = 0;
};
// Has no fields, so its JSON is the type tag alone and its arrival is the whole message.
struct DBShopNoti {};
struct DBShopProductItemNoti {
    DBShopProductItem ShopProduct;
};
struct DBShopTriggerItemNoti {
    // The same record travels singly in DBShopProductItemNoti under the key "ShopProduct".
    // Changing DBShopProductItem therefore changes the text format of both notifications.
    std::vector<DBShopProductItem> ShopProductItems;
    std::vector<DBShopTriggerItem> ShopTriggers;
    bool IsRetrigger = false;
};
struct DBDailyShopResetNoti {
    int DailyShopAdsResetCount = 0, DailyShopCostResetCount = 0;
};
struct DBDailyShopChangeItemNoti {
    DBDailyShopItem DailyShopItem;
};
struct DBRelicItemNoti {
    DBRelicItem RelicItem;
};
struct DBUnitItemNoti {
    DBUnitItem UnitItem;
    bool IsExchange = false;
};
struct DBWavePassPointNoti {
    int Level = 0, PassPoint = 0;
};
struct DBWavePassNoti {
    DBWavePassItem Item;
};
struct DBWavePassResetNoti {
    bool IsReset = false;
};
struct DBWavePassBoostNoti {
    int WavePassAdsCount = 0;
    DateTime LastBoostTime;
};
struct DBWaveRoadNoti {
    int WaveGroup = 0;
    // The item holds just an id and a flag, so the group it belongs to is sent beside it.
    DBWaveRoadItem Item;
};
struct DBPaidWavePassNoti {
    bool IsPaidWavePass = false;
};
struct DBGameResultNoti {
    // The key really has the "DB" prefix, unlike the other nested records. Renaming the member
    // would change the JSON.
    DBWaveGroupItem DBWaveGroup;
};
struct DBTutorialCompleteNoti {
    ETutorial TutorialId{};
};
struct DBQuestNoti {
    DateTime DailyQuestLastResetTime;
    // An element can be empty, so test each one before reading it.
    std::vector<std::optional<DBDailyQuestItem>> DailyQuestItems;
    // May be empty independently of the daily list, so one notification can carry either kind of
    // progress, both or neither.
    std::optional<DBAchievementQuestItem> AchievementQuestItem;
};
struct DBDailyQuestPointNoti {
    int DailyQuestPoint = 0;
};
struct DBDailyQuestBoxNoti {
    DBDailyQuestBoxItem DailyQuestBoxItem;
};
struct DBTotalIAPCountNoti {
    int TotalIAPCount = 0;
};
struct DBWeeklyMythPackageNoti {
    int WeeklyMythId = 0, Seed = 0;
    DateTime LastResetTime;
};
struct DBMailNoti {
    // One notification can carry several mails, or none.
    std::vector<DBMailItem> DBMailItems;
};
struct DBToastNoticeNoti {
    std::string Id;
    DateTime StartTime, EndTime;
    // The type tag of a map stands among its entries as the first key. DropTypes removes it, so it
    // doesn't show up as a message.
    OrderedMap<std::string, std::string> Messages;
    int RepeatNum = 0;
};
struct DBProfileNoti {
    std::vector<DBProfileItem> AddedProfileItems;
};
struct DBUserDailyResetNoti {
    DateTime LastResetTime;
    int AdsStaminaCount = 0;
    bool IsDailyLuckRewarded = false;
};
struct DBBattleHistoryNoti {
    DBBattleHistory BattleHistory;
};

using DBNotification =
    std::variant<DBLevelExpNoti, DBLevelUpNoti, DBItemNoti, DBShopNoti, DBShopProductItemNoti, DBShopTriggerItemNoti,
                 DBDailyShopResetNoti, DBDailyShopChangeItemNoti, DBRelicItemNoti, DBUnitItemNoti, DBWavePassPointNoti,
                 DBWavePassNoti, DBWavePassResetNoti, DBWavePassBoostNoti, DBWaveRoadNoti, DBPaidWavePassNoti,
                 DBGameResultNoti, DBTutorialCompleteNoti, DBQuestNoti, DBDailyQuestPointNoti, DBDailyQuestBoxNoti,
                 DBTotalIAPCountNoti, DBWeeklyMythPackageNoti, DBMailNoti, DBToastNoticeNoti, DBProfileNoti,
                 DBUserDailyResetNoti, DBBattleHistoryNoti>;

namespace DBNotify {
// Compares the full type name, namespace and suffix included, with each alternative in turn. The
// order of the alternatives in DBNotification therefore has no effect on the text.
DBNotification Read(std::string_view text);  // Throws a JsonError for any other text.
// Writes the alternative that the variant holds, with its full type name first, as Read expects
// it. The variant must hold a value, because its index selects the type description.
std::string Write(const DBNotification& notification);
}  // namespace DBNotify
