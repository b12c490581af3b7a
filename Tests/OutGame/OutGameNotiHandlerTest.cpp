/*
 * Feeds server notifications as JSON text to OutGameNotiHandler and checks what they do to the
 * player's record in OutGameClient. A table of cases compares the whole record after each
 * notification, so a change to a member that should have been left alone is noticed too. The other
 * tests follow the side effects: the signal for changed goods, the flight hook that takes over
 * gains, the boost and the queue of lobby popups. The server clock is fixed at second 1000, on
 * which the expected times depend.
 */
#include <gtest/gtest.h>

#include "Data/TableInfo.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Json.h"
#include "Framework/Signals.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/OutGameNotiHandler.h"

namespace {

struct NotiHandlerTest : testing::Test {
    MainLoop loop;
    NotiHandlerTest() {
        Service<Assets>().AddContent();
        OutGameClient::Instance().root = std::make_shared<DataRoot>();
        ResetCalculator::Initialize([] { return DateTime::FromUnixSeconds(1000).ToChina(); });
    }
    // Takes the fixed clock out again, since it is set through a static call and would outlive the
    // fixture.
    ~NotiHandlerTest() override { ResetCalculator::Initialize({}); }
    // The members are pasted in after a comma, so there must be at least one, as in the "a": 1 of
    // DBShopNoti. The doubled braces are fmt's escape for single ones.
    static void Notify(std::string_view name, std::string_view members) {
        OutGameNotiHandler::OnNotify(
            fmt::format(R"({{"$type":"Kaldune.Game.Shared.{0}, Kaldune.Game.Shared",{1}}})", name, members));
    }
};

}  // namespace

TEST_F(NotiHandlerTest, ChangesThePlayersRecord) {
    // The record before each case. It holds values that notifications don't carry, such as curSkin
    // 9, to show that they survive an update.
    const auto before = FromJson<GDRole>(R"({
        "items": {"101": {"id": 101, "quantity": 5, "lastResetTime": 70}}, "units": {"5001": {"id": 5001, "level": 1, "curSkin": 9}},
        "tutorialList": [3], "waveRoadRewarded": [{"configId": 1}],
        "wavePass": {"wavePassLevel": 4, "wavePassPoint": 40, "isPaidWavePass": true, "wavePassRewarded": [{"configId": 2, "isFreeRewarded": true}]},
        "dailyQuest": {"lastResetTime": 900, "questList": [{"id": 2, "count": 1}]}})");
    struct Case {
        // The changes are JSON read over a copy of the record above. Members they don't name keep
        // their values, but lists and maps are written out in full: completing tutorial 4 is [3,
        // 4], not [4].
        const char *name, *members, *changes;
        int changedItem = 0;  // The item for which Event_Goods_Changed is expected.
    };
    // A LastResetTime of 1970 second 0 leaves the item's old 70 in place, while 00:01:30 is stored
    // as 90. Exp 12.5 is cut to 12, a null quest is skipped, and a tutorial already listed isn't
    // added twice. The reset of the wave pass stamps the clock in milliseconds, so second 1000
    // becomes 1000000, unlike the other times here, which are in seconds.
    const Case cases[] = {
        {"DBItemNoti",
         R"("Item": {"Id": 101, "Count": 7, "LastResetTime": "1970-01-01T00:00:00Z"}, "IsIncrease": true, "BeforeCount": 5)",
         R"({"items": {"101": {"id": 101, "quantity": 7, "lastResetTime": 70}}})", 101},
        {"DBItemNoti", R"("Item": {"Id": 1, "Count": 3, "LastResetTime": "1970-01-01T00:01:30Z"})",
         R"({"items": {"101": {"id": 101, "quantity": 5, "lastResetTime": 70}, "1": {"id": 1, "quantity": 3, "lastResetTime": 90}}})",
         1},
        {"DBShopNoti", R"("a": 1)", "{}"},
        {"DBDailyShopChangeItemNoti", R"("DailyShopItem": {"TableDataId": 5})", "{}"},
        {"DBShopProductItemNoti",
         R"("ShopProduct": {"TableDataId": 5, "BuyCount": 2, "LastResetTime": "1970-01-01T00:00:09Z"})",
         R"({"shopProducts": {"5": {"configId": 5, "buyCount": 2, "lastResetTime": 9}}})"},
        {"DBShopTriggerItemNoti",
         R"("ShopTriggers": {"$type": "", "$values": [{"TableDataId": 6, "BuyLimit": 1, "LastTriggeredTime": "1970-01-01T00:00:09Z"}]})",
         R"({"shopTriggers": [{"id": 6, "buyLimit": 1, "lastTriggeredTime": 9}], "config": {"isTriggered": true}})"},
        {"DBShopTriggerItemNoti",
         R"("ShopTriggers": [{"TableDataId": 6, "LastTriggeredTime": "1970-01-01T00:00:09Z"}], "IsRetrigger": true)",
         R"({"shopTriggers": [{"id": 6, "lastTriggeredTime": 9}]})"},
        {"DBDailyShopResetNoti", R"("DailyShopAdsResetCount": 1, "DailyShopCostResetCount": 2)",
         R"({"dailyShopAdsResetCount": 1, "dailyShopCostResetCount": 2})"},
        {"DBLevelExpNoti", R"("Level": 8, "Exp": 12.5)", R"({"lv": 8, "exp": 12})"},
        {"DBRelicItemNoti", R"("RelicItem": {"TableDataId": 7, "Level": 1})",
         R"({"relics": {"7": {"id": 7, "level": 1}}})"},
        {"DBUnitItemNoti", R"("UnitItem": {"TableDataId": 5001, "Level": 2, "Count": 3})",
         R"({"units": {"5001": {"id": 5001, "level": 2, "quantity": 3, "curSkin": 9}}})"},
        {"DBWavePassPointNoti", R"("Level": 5, "PassPoint": 55)",
         R"({"wavePass": {"wavePassLevel": 5, "wavePassPoint": 55}})", 11},
        {"DBWavePassNoti", R"("Item": {"TableDataId": 2, "IsFreeRewarded": true, "IsPaidRewarded": true})",
         R"({"wavePass": {"wavePassRewarded": [{"configId": 2, "isFreeRewarded": true, "isPaidRewarded": true}]}})"},
        {"DBWavePassResetNoti", R"("IsReset": false)", "{}"},
        {"DBWavePassResetNoti", R"("IsReset": true)",
         R"({"wavePass": {"wavePassLevel": 1, "wavePassPoint": 0, "isPaidWavePass": false, "wavePassRewarded": [], "resetCount": 1, "lastResetTime": 1000000}})"},
        {"DBPaidWavePassNoti", R"("IsPaidWavePass": false)", R"({"wavePass": {"isPaidWavePass": false}})"},
        {"DBWaveRoadNoti", R"("WaveGroup": 1, "Item": {"TableDataId": 1, "IsRewarded": true})",
         R"({"waveRoadRewarded": [{"configId": 1, "isRewarded": true}]})"},
        {"DBWaveRoadNoti", R"("WaveGroup": 2, "Item": {"TableDataId": 1, "IsRewarded": true})",
         R"({"waveRoadHardRewarded": [{"configId": 1, "isRewarded": true}]})"},
        {"DBGameResultNoti",
         R"("DBWaveGroup": {"WaveGroup": 2, "BestWave": 30, "BestWaveUpdateTime": "1970-01-01T00:00:09Z"})",
         R"({"waveGroupList": [{"waveGroup": 2, "bestWave": 30, "bestWaveUpdateTime": 9}]})"},
        {"DBTutorialCompleteNoti", R"("TutorialId": 3)", "{}"},
        {"DBTutorialCompleteNoti", R"("TutorialId": 4)", R"({"tutorialList": [3, 4]})"},
        {"DBQuestNoti",
         R"("DailyQuestItems": [null, {"TableDataId": 2, "Count": 2, "IsRewarded": true}, {"TableDataId": 3, "Count": 1}])",
         R"({"dailyQuest": {"questList": [{"id": 2, "count": 2, "isRewarded": true}, {"id": 3, "count": 1}]}})"},
        {"DBQuestNoti",
         R"("DailyQuestLastResetTime": "1970-01-01T00:16:00Z", "AchievementQuestItem": {"TableDataId": 2, "Step": 1, "Count": 4})",
         R"({"dailyQuest": {"lastResetTime": 960}, "achievementQuest": {"questList": [{"id": 2, "step": 1, "count": 4}]}})"},
        {"DBDailyQuestPointNoti", R"("DailyQuestPoint": 20)", R"({"dailyQuest": {"point": 20}})", 12},
        {"DBDailyQuestBoxNoti", R"("DailyQuestBoxItem": {"TableDataId": 1, "IsRewarded": true})",
         R"({"dailyQuest": {"questBoxList": [{"id": 1, "isRewarded": true}]}})"},
        {"DBTotalIAPCountNoti", R"("TotalIAPCount": 3)", R"({"totalIAPCount": 3})"},
        {"DBWeeklyMythPackageNoti", R"("WeeklyMythId": 3007, "LastResetTime": "1970-01-01T00:00:09Z")",
         R"({"weekShop": {"weekMythId": 3007, "lastResetTime": 9}})"},
        {"DBUserDailyResetNoti",
         R"("LastResetTime": "1970-01-01T00:00:09Z", "AdsStaminaCount": 1, "IsDailyLuckRewarded": true)",
         R"({"lastResetTime": 9, "adsStaminaCount": 1, "isDailyLuckRewarded": true})"},
        {"DBBattleHistoryNoti", R"("BattleHistory": {"Wave": 9, "Players": [{"UserId": "u", "Mythicals": [5001]}]})",
         R"({"battleHistory": [{"wave": 9, "players": [{"userId": "u", "myths": [5001]}]}]})"},
    };
    int changedItem = 0;
    // No flight hook is set in this test, so gains raise the signal as well. Points of the wave
    // pass are reported as item 11 and daily quest points as item 12.
    EventManager::on(GlobalSignal::Event_Goods_Changed, [&](int item) { changedItem = item; });
    for (const Case& one : cases) {
        SCOPED_TRACE(std::string(one.name) + " " + one.members);
        GDRole expected = before;
        ReadJson(Json::Parse(one.changes), TypeOf<GDRole>(), &expected);
        // Each case starts from the same record, so the cases don't depend on their order.
        OutGameClient::Role() = before;
        changedItem = 0;
        Notify(one.name, one.members);
        EXPECT_EQ(ToJson(OutGameClient::Role()), ToJson(expected));
        EXPECT_EQ(changedItem, one.changedItem);
    }
}

TEST_F(NotiHandlerTest, GainsGoThroughTheFlightHook) {
    std::vector<std::string> seen;
    // With this hook set, a gain is handed to it and the signal isn't raised by the handler; the
    // hook here doesn't raise it either. Both write to one list, which shows the order and that
    // nothing is reported twice.
    Service<GoodsFlight>().play = [&](int item, int64_t count) { seen.push_back(fmt::format("{} +{}", item, count)); };
    EventManager::on(GlobalSignal::Event_Goods_Changed, [&](int item) { seen.push_back(std::to_string(item)); });
    // The gain of points is counted from the record: 55 - 40 = 15.
    OutGameClient::Role().wavePass.wavePassPoint = 40;
    Notify("DBWavePassPointNoti", R"("Level": 1, "PassPoint": 55)");
    // For items the gain is counted from BeforeCount, 30 - 10 = 20, for the record has no item 101
    // yet.
    Notify("DBItemNoti", R"("Item": {"Id": 101, "Count": 30}, "IsIncrease": true, "BeforeCount": 10)");
    // Without IsIncrease the count is a loss, which skips the hook and raises the signal directly.
    Notify("DBItemNoti", R"("Item": {"Id": 101, "Count": 5}, "BeforeCount": 30)");
    EXPECT_EQ(seen, (std::vector<std::string>{"11 +15", "101 +20", "101"}));
    EXPECT_EQ(OutGameClient::Gold(), 5);
}

TEST_F(NotiHandlerTest, StartsABoostAndShowsANewLevel) {
    GDRole& role = OutGameClient::Role();
    // 00:16:00 is second 960, 40 seconds before the fixed clock, so the boost is still running.
    Notify("DBWavePassBoostNoti", R"("WavePassAdsCount": 2, "LastBoostTime": "1970-01-01T00:16:00Z")");
    EXPECT_TRUE(role.IsBoost());
    EXPECT_EQ(role.GetStatisticsByToday("wave_pass_ads"), 2);
    Notify("DBLevelUpNoti", R"("BeforeLevel": 1, "AfterLevel": 2)");
    EXPECT_EQ(LobbyPopupScheduler::Instance().QueueLength(), 1);
    // The level-up notification only queues its popup. The level itself comes with DBLevelExpNoti.
    EXPECT_EQ(role.lv, 0);
}
