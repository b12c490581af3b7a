/*
 * Checks the JSON form of the DBNotification variant in both directions. Text that names its type
 * in "$type" is read into the matching alternative, and a written notification reads back equal.
 * Text without a known type, or with a value of the wrong kind, has to throw JsonError.
 */
#include <gtest/gtest.h>

#include "Engine/Json.h"
#include "Engine/MainLoop.h"
#include "Protocol/Notifications.h"

TEST(Notifications, ReadTheAccountServersFormat) {
    auto news = DBNotify::Read(
        R"({"$type": "Kaldune.Game.Shared.DBLevelUpNoti, Kaldune.Game.Shared", "AfterLevel": 6, "New": {"a": []},
        "LevelRewards": {"$type": "Some.List`1[[Any]], Core", "$values": [
            {"$type": "Game.Framework.RewardSystem.FixedReward, Kaldune.Game.Shared", "ItemType": 101, "Count": 50}]}})");
    // The text has no value for the first field, which stays 0. The rewards come from "$values",
    // and the "$type" beside it isn't kept.
    EXPECT_EQ(std::get<DBLevelUpNoti>(news), (DBLevelUpNoti{0, 6, {{.ItemType = 101, .Count = 50}}}));

    // A null is accepted for Id, unlike the null Item that the last test rejects.
    news = DBNotify::Read(R"({"$type": "Kaldune.Game.Shared.DBToastNoticeNoti, Kaldune.Game.Shared", "Id": null,
        "EndTime": "2024-03-06T10:00:00Z", "Messages": {"$type": "Some.Map, Core", "default": "Hi"}})");
    const auto& toast = std::get<DBToastNoticeNoti>(news);
    EXPECT_EQ(toast.EndTime.UnixSeconds(), 1709719200);
    EXPECT_EQ(ToJson(toast.Messages), R"({"default":"Hi"})");
}

TEST(Notifications, AreWrittenWithTheirTypes) {
    MainLoop loop;
    EXPECT_EQ(DBNotify::Write(DBLevelExpNoti{5, 12.5f}),
              R"({"$type":"Kaldune.Game.Shared.DBLevelExpNoti, Kaldune.Game.Shared","Level":5,"Exp":12.5})");
    // The fractions 0.5 and 0.25 are exact in binary, so the round trip can compare for equality.
    const DBNotification full[] = {
        DBMailNoti{
            {{.MailId = "m", .TitleMap = {{"ko", "t"}}, .KeepTime = 0.5f, .FixedReward = MaillReward{1, 2, 3}}, {}}},
        DBQuestNoti{.DailyQuestItems = {std::nullopt, DBDailyQuestItem{EQuest::Login, 1, true}}},
        DBBattleHistoryNoti{{.Amount = 0.25f, .Players = {{.UserId = "u", .Mythicals = {5001, 5002}}}}},
    };
    for (const DBNotification& news : full)
        EXPECT_TRUE(Equal(DBNotify::Read(DBNotify::Write(news)), news)) << DBNotify::Write(news);
    // Goes by index, so an alternative added to the variant is covered without a change here. Each
    // one is written with default values and must come back as the same alternative.
    for (size_t i = 0; i < std::variant_size_v<DBNotification>; ++i) {
        DBNotification news;
        TypeOf<DBNotification>().select(&news, i);
        EXPECT_EQ(DBNotify::Read(DBNotify::Write(news)).index(), i);
    }
}

TEST(Notifications, OtherTypesAreRejected) {
    for (const char* text : {
             "",
             "7",
             "[]",
             "{}",
             R"({"$type":)",
             R"({"Level": 5})",
             R"({"$type": 5})",
             R"({"$type": "DBLevelExpNoti"})",
             R"({"$type": "Kaldune.Game.Shared.DBLevelExpNoti, Another"})",
             R"({"$type": "Kaldune.Game.Shared.DBRelicItem, Kaldune.Game.Shared"})",  // A nested record.
             R"({"$type": "Kaldune.Game.Shared.DBLevelExpNoti, Kaldune.Game.Shared", "Level": "five"})",
             R"({"$type": "Kaldune.Game.Shared.DBItemNoti, Kaldune.Game.Shared", "Item": null})",
         }) {
        EXPECT_THROW(DBNotify::Read(text), JsonError) << text;
    }
}
