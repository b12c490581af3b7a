// A test fixture: a game server with a few rows of content, called directly without a connection.
//     Ask("unit_upgrade", R"({"configId":101})")
#pragma once

#include <gtest/gtest.h>

#include "Engine/MainLoop.h"
#include "Protocol/Pushes.h"
#include "Server/GameServer.h"
#include "Sheets/Sheets.h"

// Gives each test a game server over a handful of table rows, small enough to work out results by
// hand. The constructor sets the clock, installs the sheets, loads the tables, makes the server
// and enters one player. Ask then takes a command by its wire name with JSON text, hands it to the
// server and returns the outcome as one string to compare. What the command changed in the
// player's record is kept apart in received. More players can join through Enter and act by being
// passed to Ask.
struct SmallWorld : testing::Test {
    // Declared before the server, so it is there before the server is made and is destroyed after
    // it.
    MainLoop loop;
    Own<GameServer> server;
    // The one who acts when Ask gets no other player. It is null until the constructor's last line
    // has finished.
    Player* player = nullptr;

    SmallWorld() {
        // A Wednesday.
        loop.SetUtcMicroseconds(DateTime::Of(2026, 3, 4, 12, 0, 0, DateTime::Kind::China)->UnixMs() * 1000);
        // The sheets must be in place before LoadTable reads them, and the tables before the
        // server is made.
        for (const auto& [name, text] : sheets) UseSheet(name, text);
        TableSheetHelper::LoadTable();
        server = Make<GameServer>(
            GameServerSettings{.publisherKey = "key", .codes = {{"GOLD", "[101,10,10]"}, {"FACE", "[3000,1,1,1]"}}});
        player = &Enter("first");
    }

    // Enrolls a user and logs them in. The player is passed to Ask explicitly because the
    // constructor calls this before the member player is set. The login also overwrites received,
    // so read the changes of an earlier command before entering someone.
    Player& Enter(const std::string& user) {
        Player& one = server->Enroll("vemmel-mix", user);
        Ask("role_login", "{}", &one);
        return one;
    }

    // Returns the reply as JSON without the player's record and the roll's seed, or the error code's name.
    std::string Ask(const std::string& command, std::string_view json = "{}", Player* who = nullptr) {
        // Turns the JSON text into the encoded document that the server takes as a command's body.
        std::string body = KivUtils::B2D(KivUtils::J2B(json));
        auto answer = server->Answer({(who ? who : player)->role.id, command, body});
        // No answer at all gives an empty string, which a test can tell from an empty reply,
        // written as a pair of braces.
        if (!answer) return "";
        // Returns before received is touched, so after a refusal it still holds the changes from
        // the last command that succeeded.
        if (answer->code) return std::string(EnumName(static_cast<EErrorCode>(answer->code)));
        KivValue reply = KivUtils::D2B(answer->body);
        // Has to be copied out before the next line removes it from the reply.
        received = KivUtils::B2J((*reply.AsDocument())["role"]);
        reply.AsDocument()->erase("role");
        // Only a reply that has a reward loses its seed; in others a field of that name stays and
        // is compared.
        if (reply.AsDocument()->contains("reward")) reply.AsDocument()->erase("seed");  // Random.
        return KivUtils::B2J(reply);
    }
    std::string received;  // The record changes in the last reply.

    // The sheets by name, as tab-separated text. Most begin with a line of column names, while
    // those ending in Config hold a name and its value on each line. A bar separates the values of
    // a list: BuyStaminaCostNew has 30 and 60. Ids must agree across sheets: VIPProductId 70 needs
    // its rows in ShopProduct and ShopSubscribe, and WavePassProductId 900 its product. The
    // schedule of trigger 200 ends on 8 March 2026, so it is open on the fixture's date but closes
    // four days later. Adjacent literals are joined, so a break inside a word changes nothing.
    static inline const std::vector<std::pair<const char*, const char*>> sheets = {
        {"Item", "Id\n1\n10\n11\n12\n101\n102\n103\n104\n105\n201\n"},
        {"ChargeItem", "Id\tCooltime\tChargeCount\tMaxCount\n1\t600\t1\t30\n"},
        {"BanWord", "Text\nbad\n"},
        {"MailFormat", "Id\tTitle\tContent\tKeepTime\n1\tVIP\tToday's goods\t86400\n"},
        {"Schedule", "Id\tStartDate\tEndDate\n1\t2026-01-01 00:00:00\t2026-03-08 00:00:00\n"},

        {"StaminaConfig", "StaminaAdsCount\t2\nAdsStaminaGiveCount\t10\nPaidStaminaGiveCount\t50\n"},
        {"CostConfig",
         "StaminaCost\t5\nBuyStaminaCostNew\t30|"
         "60\nChangeNickNameCostNew\t100\nRecruitCost\t10\nDailyShopResetCost\t20\n"},
        {"NicknameConfig", "MinLength\t2\nMaxLength\t6\n"},
        {"UserConfig", "GameRecordCount\t2\n"},
        {"UserLevel", "Level\tNeedExp\tReward_1\n1\t100\t[102,10,10]\n2\t200\t[102,20,20]\n3\t300\t\n"},
        {"Profile", "Id\tAchieveType\tAchieveValue\tNeedCount\n0\t0\t0\t0\n1\tClearTargetWave\t2\t1\n"},
        {"ProfileFrame", "Id\tLimitTime\n0\t0\n1\t60\n"},

        {"PlayerUnit",
         "Id\tGrade\tIsSpawnable\tIsOwnable\n101\tCommon\ttrue\ttrue\n102\tCommon\ttrue\ttrue\n"
         "5001\tMythical\t\ttrue\n5002\tMythical\t\ttrue\n"},
        {"MythicalUnit", "Id\tPrice\n5001\t500\n5002\t500\n"},
        {"UnitConfig",
         "CommonUpgradeNeedCount\t2|4\nCommonUpgradeNeedGoldCost\t100|200\nMythicalUpgradeNeedCount\t10|20\n"
         "MythicalUpgradeNeedGoldCost\t1000|2000\nMythicalExchangePoint\t5\nMaxFavoriteUnitCount\t1\n"},
        {"UnitSkin", "Id\tUnitId\tPayType\tCostId\tPrice\n7\t101\tDIAMOND\t102\t300\n8\t101\tIAP\t\t\n"},
        {"Relic", "Id\n1\n"},
        {"RelicConfig", "UpgradeNeedCount\t1\nUpgradeNeedGoldCost\t50\n"},
        {"Recruit",
         "Days\tSpawnCount\tNeedCount\tReward\tGivePercentage\n1\t2\t2\t[2000,101,1,1]\t100\n2\t3\t1\t[2000,5001,1,1]"
         "\t0\n3\t1\t1\t[101,9,9]\t100\n"},
        {"DailyLuck", "Id\tReward_1\tBuffType\tBuffParams\n1\t[101,50,50]\tGameReward\t102|3\n"},

        {"DailyQuest", "Id\tNeedCount\tReward_1\nGamePlay\t1\t[12,10,10]\n"},
        {"DailyQuestReward", "Id\tNeedPoint\tReward_1\n1\t10\t[101,70,70]\n"},
        {"AchievementQuest", "Id\tNeedCount\tReward_1\nTryGamble\t2|5\t[102,10,10]\nWithFriend\t1\t[102,10,10]\n"},
        {"SocialQuest",
         "Id\tNeedPoint\tResetType\tReward_1\n1\t1\tDailyReset\t[101,10,10]\n2\t1\tLifeLong\t[101,10,10]\n"},
        {"GameLiveQuest",
         "id\ttype\tneedCount\tresetType\tReward_1\n1\tStreamingDuration\t600\tWeeklyReset\t[101,10,10]\n"},
        {"ShareQuest", "Id\tNeedCount\tReward_1\n1\t1\t[101,10,10]\n"},
        {"InviteReward", "Id\tNeedCount\tReward_1\n5\t1\t[101,10,10]\n6\t2\t[101,20,20]\n"},
        {"Tutorial",
         "Id\tNextTutorialId\tIsHead\tCompleteReward_1\nTutorialStep_1\tTutorialStep_2\ttrue\t[101,10,10]"
         "\nTutorialStep_2\t\t\t[102,10,10]\n"},
        {"TutorialConfig", "SkipTutorialIds\tTutorialStep_1|TutorialStep_2\n"},

        {"WavePass",
         "Level\tNeedPoint\tFreeReward\tPaidReward\n1\t10\t[101,10,10]\t[102,10,10]\n2\t10\t[101,20,20]\t[102,20,20]"
         "\n3\t10\t\t\n"},
        {"WavePassConfig",
         "WavePassResetCooltime\t2592000\nWavePassProductId\t900\nWavePassAdsCount\t2\nWavePassBoostRatio\t2\nWavePassB"
         "oostTimeNew\t3\n"},
        {"WaveRoad", "Id\tWaveGroup\tWave\tWaveReward\n1\t1\t2\t[101,10,10]\n2\t1\t9\t[101,10,10]\n"},
        {"WaveGroup", "Id\n1\n2\n"},
        {"Monster", "Id\n1\n"},
        {"Wave",
         "Id\tWaveNumber\tWaveGroup\tMonsterId\tSpawnCount\tReward_1\tReward_2\n1\t1\t1\t1\t10\t[10,40,40]\t[101,10,10]"
         "\n"
         "2\t2\t1\t1\t10\t[10,40,40]\t[11,4,4]\n3\t3\t1\t1\t10\t[10,40,40]\t[11,4,4]\n"},
        {"GameConfig", "BonusItemId\t101\nBonusRatioValues\t0.5\nBonusRatioWeights\t1\nGameResultBonusTime\t1\n"},
        {"AIName", "Text\nMilo\n"},

        {"Shop", "Id\tIsResettable\tDuration\n1\ttrue\t0\n2\ttrue\t0\n7\t\t0\n200\t\t0\n300\t\t0\n1000\t\t86400\n"},
        {"ShopProduct",
         "Id\tSlotIndex\tShopId\tPayType\tCostId\tCostPrice\tUSD\tBuyLimit\tWeight\tReward_1\tIsFirstDouble\n"
         "10\t0\t1\tCost\t102\t50\t\t1\t0\t[101,500,500]\ttrue\n"
         "11\t0\t1\tAds\t\t\t\t1\t0\t[101,5,5]\t\n"
         "20\t1\t2\tCost\t101\t100\t\t1\t1\t[2000,102,3,3]\t\n"
         "60\t0\t1\tIAP\t\t\t600\t0\t0\t[102,60,60]\t\n"
         "70\t0\t7\tIAP\t\t\t3000\t1\t0\t[102,300,300]\t\n"
         "200\t0\t200\tCost\t102\t10\t\t1\t0\t[103,10,10]\t\n"
         "900\t0\t1\tIAP\t\t\t3000\t1\t0\t\t\n"
         "1001\t0\t1000\tFree\t\t\t\t1\t0\t[101,1,1]\t\n1002\t1\t1000\tCost\t102\t5\t\t1\t0\t[101,2,2]\t\n"
         "15002\t0\t300\tCost\t102\t400\t\t1\t0\t[2000,5002,1,1]\t\n"},
        {"ShopSubscribe", "Id\tMaillFormatId\tDurationDays\tReward_1\n70\t1\t30\t[102,50,50]\n"},
        {"ShopTrigger",
         "Id\tScheduleId\tTriggerContexts_1.TriggerType\tTriggerContexts_1."
         "TriggerParams\tDuration\tCooltime\n200\t1\tUserLevel\t2\t3600\t86400\n"},
        {"Box", "Id\tGroup\tLevel\tReward_1\n2000\t2000\t1\t[2000,101,1,1]\n"},
        {"ShopConfig",
         "RecruitBoxId\t2000\nDailyShopMaxCount\t1\nDailyEfficients\t50\nDailyEfficientWeights\t1\nDailyShopAdsResetCou"
         "nt\t1\n"
         "DailyShopCostResetCount\t1\nVIPProductId\t70\nVipEarlyBuyDays\t3\nVipRepurchaseBonusDays\t2\nFirstPurchaseRew"
         "ard\t[102,100,100]\n"},
    };
};
