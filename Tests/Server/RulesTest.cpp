/*
 * Sends commands for a player in a small test world and checks the reply together with the exact
 * changes to the player's record. Most tests are tables of Case rows run by Rules::Check, which
 * merges a start state, asks for the command, compares, and puts player->file back, so that rows
 * don't build on each other. Whatever lies outside that file, such as a second player, stays as it
 * is from row to row. RecruitsCantBeForeseen goes round Check because it compares two replies with
 * each other, and TimedResets builds its rows from times relative to the test clock.
 */
#include "Engine/Random.h"
#include "SmallWorld.h"

namespace {

// Rows are filled in the order of the fields, so a new field belongs at the end, with a default,
// or the tables below shift. The two states are patches: objects merge member by member, a null
// drops a map entry (the favourite that is unset), and a list replaces the old one whole, which is
// why [10] becomes [10,20] by naming both.
struct Case {
    const char* about;
    std::string before;         // Merged into the player's record first.
    std::string command, with;  // The command's name and its members as JSON.
    // Compared as text, so the order of the members and the spacing count too.
    std::string reply;          // The expected reply, or the error code's name.
    // Applied on top of the state that "before" gives, with final values and not differences: 150
    // gold less 100 is written as 50. Left out, it demands that the record stays untouched, which
    // is how the refused commands are shown to take nothing.
    std::string after = {};     // The expected changes to the record.
};

struct Rules : SmallWorld {
    void Check(const std::vector<Case>& cases) {
        for (const Case& one : cases) {
            SCOPED_TRACE(one.about);
            // The whole file is kept and not just the role, since commands also leave marks
            // outside the role; see the codes at the end of OneTimeRewards.
            PlayerFile start = player->file;
            KivUtils::J2O(one.before, player->role);
            // Copied before the command runs, so that anything the command changes beyond the
            // row's "after" shows up as a difference.
            GDRole expected = player->role;
            if (!one.after.empty()) KivUtils::J2O(one.after, expected);
            EXPECT_EQ(Ask(one.command, one.with), one.reply);
            // An empty difference is the pass mark. The full record is printed on failure because
            // the difference alone doesn't show the state it came from.
            EXPECT_EQ(KivUtils::B2J(KivUtils::Difference(expected, player->role)), "{}") << KivUtils::O2J(player->role);
            // EXPECT_ macros let the function go on, so a failed row still restores the file. An
            // ASSERT_ above would return early and leak this row's state into whatever follows.
            player->file = start;
        }
    }
};

// Unit ids and item ids are separate ranges that overlap: under "items" 101 is gold and 102
// diamonds, under "units" they are units. The first upgrade takes 2 copies and 100 gold (5 to 3,
// 150 to 50), so the next row's 99 gold falls short by one. For the myth unit the step to level 2
// takes 1000 gold and 10 of item 104. A reset from level 3 gives back 3000 and 30, the sum of both
// steps, at the price of one item 105.
TEST_F(Rules, UnitsAndSkins) {
    // Two commands have a second meaning that the rows pin down. A skinId equal to the unit's own
    // id takes the skin off, stored as curSkin 0, and unit_setfavorite on a unit that is already a
    // favourite removes it. The removal works at the limit of one favourite, where adding another
    // unit is refused.
    Check({
        {"an upgrade takes copies and gold", R"({"units":{"101":{"quantity":5}},"items":{"101":{"quantity":150}}})",
         "unit_upgrade", R"({"configId":101})", "{}",
         R"({"units":{"101":{"level":2,"quantity":3}},"items":{"101":{"quantity":50}}})"},
        {"too little gold", R"({"units":{"101":{"quantity":5}},"items":{"101":{"quantity":99}}})", "unit_upgrade",
         R"({"configId":101})", "CURRENCY_NEED_GOLD"},
        {"too few copies", R"({"items":{"101":{"quantity":150}}})", "unit_upgrade", R"({"configId":101})",
         "UNIT_NOT_ENOUGH_UPGRADE_COUNT"},
        {"the highest level", R"({"units":{"101":{"level":3,"quantity":50}}})", "unit_upgrade", R"({"configId":101})",
         "UNIT_MAXLEVEL"},
        {"somebody else's unit", "{}", "unit_upgrade", R"({"configId":5001})", "UNIT_NOT_FOUND"},
        {"a myth unit takes points",
         R"({"units":{"5001":{"id":5001,"level":1}},"items":{"101":{"quantity":1000},"104":{"quantity":12}}})",
         "unit_upgrade", R"({"configId":5001})", "{}",
         R"({"units":{"5001":{"level":2}},"items":{"101":{"quantity":0},"104":{"quantity":2}}})"},
        {"a reset refunds the upgrades", R"({"units":{"5001":{"id":5001,"level":3}},"items":{"105":{"quantity":1}}})",
         "unit_resetmyth", R"({"configId":5001})", "{}",
         R"({"units":{"5001":{"level":1}},"items":{"101":{"quantity":3000},"104":{"quantity":30},"105":{"quantity":0}}})"},
        {"a reset needs an hourglass", R"({"units":{"5001":{"id":5001,"level":3}}})", "unit_resetmyth",
         R"({"configId":5001})", "NOT_ENOUGH_RESET_COUNT"},
        {"a myth unit for diamonds", R"({"items":{"102":{"quantity":600}}})", "unit_buy", R"({"configId":5001})", "{}",
         R"({"units":{"5001":{"id":5001,"level":1}},"items":{"102":{"quantity":100}}})"},
        {"only myth units", R"({"items":{"102":{"quantity":600}}})", "unit_buy", R"({"configId":101})",
         "UNIT_NOT_MYTHICAL"},
        {"a skin", R"({"items":{"102":{"quantity":300}}})", "unit_buyskin", R"({"skinId":7})", "{}",
         R"({"units":{"101":{"skins":[7]}},"items":{"102":{"quantity":0}}})"},
        {"not one that is sold for money", R"({"items":{"102":{"quantity":300}}})", "unit_buyskin", R"({"skinId":8})",
         "SHOP_NOT_EXISTS_DBDATA"},
        {"twice", R"({"units":{"101":{"skins":[7]}},"items":{"102":{"quantity":300}}})", "unit_buyskin",
         R"({"skinId":7})", "SHOP_BUY_LIMIT"},
        {"worn", R"({"units":{"101":{"skins":[7]}}})", "unit_setskin", R"({"configId":101,"skinId":7})", "{}",
         R"({"units":{"101":{"curSkin":7}}})"},
        {"the unit's own look", R"({"units":{"101":{"skins":[7],"curSkin":7}}})", "unit_setskin",
         R"({"configId":101,"skinId":101})", "{}", R"({"units":{"101":{"curSkin":0}}})"},
        {"a favourite", "{}", "unit_setfavorite", R"({"configId":101})", "{}", R"({"favoriteUnitIds":{"101":1}})"},
        {"no more", R"({"favoriteUnitIds":{"101":1}})", "unit_setfavorite", R"({"configId":102})",
         "UNIT_MAX_FAVORITE_COUNT"},
        {"no longer", R"({"favoriteUnitIds":{"101":1}})", "unit_setfavorite", R"({"configId":101})", "{}",
         R"({"favoriteUnitIds":{"101":null}})"},
    });
}

// A reward of type 2000 is a unit, with its id in itemId and the copies in value. Other types seen
// here, such as 101, name the item itself and leave itemId at 0.
TEST_F(Rules, RelicsAndRecruits) {
    // The recruit reply holds two lists, but only the first is paid out: 2 + 2 copies give unit
    // 101 a quantity of 4, while the three entries for 5001 leave no trace in the record. Two
    // recruits take 20 of the 25 scrolls. The count of -1 comes with enough scrolls, so the
    // refusal is due to the count and not to the price.
    Check({
        {"a relic", R"({"relics":{"1":{"id":1,"level":1,"quantity":1}},"items":{"101":{"quantity":50}}})",
         "relic_upgrade", R"({"configId":1})", "{}",
         R"({"relics":{"1":{"level":2,"quantity":0}},"items":{"101":{"quantity":0}}})"},
        {"two runners of the first day arrive, none of the second", R"({"items":{"103":{"quantity":25}}})",
         "unit_recruit", R"({"count":2})",
         R"({"reward":[[{"type":2000,"itemId":101,"value":2,"ext":0},{"type":2000,"itemId":101,"value":2,"ext":0}],)"
         R"([{"type":2000,"itemId":5001,"value":2,"ext":1},{"type":2000,"itemId":5001,"value":2,"ext":1},{"type":2000,"itemId":5001,"value":2,"ext":1}]]})",
         R"({"units":{"101":{"quantity":4}},"items":{"103":{"quantity":5}}})"},
        {"none without scrolls", "{}", "unit_recruit", R"({"count":1})", "CURRENCY_NEED_SCROLL"},
        {"nor fewer than one", R"({"items":{"103":{"quantity":25}}})", "unit_recruit", R"({"count":-1})",
         "UNKOWN_ERROR"},
    });
}

// The seed sent to the client must not follow from the state of the shared Random service. Both
// requests start from the same generator state, so a seed drawn from it would come out the same
// twice.
TEST_F(Rules, RecruitsCantBeForeseen) {
    auto recruit = [&] {
        Service<Random>().Seed(1);
        // Sets the scrolls back to 10 for each call. Nothing restores the record between the two,
        // and the second must be able to pay as well.
        KivUtils::J2O(R"({"items":{"103":{"quantity":10}}})", player->role);
        Unit_BuyRecruitR reply;
        KivUtils::J2O(Ask("unit_buyrecruit", R"({"count":1})"), reply);
        // Makes sure that a real reply was read. Otherwise a refused command could leave the seeds
        // meaningless and the comparison below would say nothing.
        EXPECT_EQ(reply.boxId, 2000);
        return reply.seed;
    };
    // The order in which the two calls are evaluated is unspecified, which doesn't matter as both
    // do the same.
    EXPECT_NE(recruit(), recruit());
}

// The rows also fix which check wins. "Sent twice" has the same record as "too few diamonds", yet
// answers with the same-name error, so an unchanged name is noticed before the price is looked at.
TEST_F(Rules, NameAvatarAndSettings) {
    // Another player has to hold the name for the duplicate row. Check restores only the first
    // player's file, so this name lasts through the table.
    Enter("second").role.userInfo.name = "Taken";
    // Banned words are found inside longer ones and whatever the case. A nickname is refused for
    // it, while a text comes back masked: in "b-a-d" the letters turn into stars and the hyphens
    // stay, giving "*-*-*". The hard difficulty needs both road entries rewarded; with entry 1
    // alone it stays locked.
    Check({
        {"the first name is free", "{}", "role_changenickname", R"({"nickName":"Milo"})", "{}",
         R"({"userInfo":{"name":"Milo"}})"},
        {"the next one isn't", R"({"userInfo":{"name":"Milo"},"items":{"102":{"quantity":100}}})",
         "role_changenickname", R"({"nickName":"Mia"})", "{}",
         R"({"userInfo":{"name":"Mia"},"items":{"102":{"quantity":0}},"statistics":{"paid_rename":1}})"},
        {"too few diamonds", R"({"userInfo":{"name":"Milo"}})", "role_changenickname", R"({"nickName":"Mia"})",
         "CURRENCY_NEED_DIAMOND"},
        {"sent twice", R"({"userInfo":{"name":"Milo"}})", "role_changenickname", R"({"nickName":"Milo"})",
         "NICKNAME_SAME_NAME"},
        {"taken", "{}", "role_changenickname", R"({"nickName":"Taken"})", "NICKNAME_DUPLICATE"},
        {"short", "{}", "role_changenickname", R"({"nickName":"x"})", "NICKNAME_INVALID_LENGTH"},
        {"an invalid character", "{}", "role_changenickname", R"({"nickName":"a<b>"})", "NICKNAME_INVALID_CHARACTER"},
        {"a banned word", "{}", "role_changenickname", R"({"nickName":"xBADx"})", "NICKNAME_INVALID_WORD"},
        {"a text", "{}", "role_checkcontent", R"({"content":"a Bad b-a-d day"})",
         R"({"pass":false,"content":"a *** *-*-* day"})"},
        {"an avatar", R"({"profileList":[{"id":1,"isRewarded":true}],"statistics":{"sync_avatar":1}})",
         "role_changeprofile", R"({"profileId":1})", "{}", R"({"currentProfileId":1,"statistics":{"sync_avatar":0}})"},
        {"not yet", "{}", "role_changeprofile", R"({"profileId":1})", "PROFILE_NOT_REWARDED"},
        {"a frame", R"({"frameList":[{"id":1,"isRewarded":true}]})", "role_changeframe", R"({"frameId":1})", "{}",
         R"({"currentFrameId":1})"},
        {"data", "{}", "role_setcustomdata", R"({"key":"a","value":"b"})", "{}", R"({"customData":{"a":"b"}})"},
        {"too much", "{}", "role_setcustomdata", R"({"key":"a","value":")" + std::string(3000, 'x') + R"("})",
         "UNKOWN_ERROR"},
        {"the hard difficulty",
         R"({"waveRoadRewarded":[{"configId":1,"isRewarded":true},{"configId":2,"isRewarded":true}]})", "role_movemode",
         R"({"waveGroup":2})", "{}", R"({"currentWaveGroup":2,"isActiveDeror":true})"},
        {"hard is still locked", R"({"waveRoadRewarded":[{"configId":1,"isRewarded":true}]})", "role_movemode",
         R"({"waveGroup":2})", "USER_NOT_CLEAR_NORMAL"},
    });
}

// Rewards that can be claimed once, each with rows for the claim and mostly for the refusals
// around it: already taken, not reached or out of turn. The thresholds are tested from both sides
// where it matters, as with the daily box that opens at 10 points and stays closed at 9.
TEST_F(Rules, OneTimeRewards) {
    // The same reward seen from two sides: "gold" is the complete reply, "more" the matching
    // change to the record. The latter has no outer braces so that it can be joined to other
    // members, which is why the strings before it end in a comma and a "}" follows.
    const std::string gold = R"({"reward":[{"type":101,"itemId":0,"value":10,"ext":0}]})",
                      more = R"("items":{"101":{"quantity":10}})";
    // Type 12 is no item: its value goes to dailyQuest.point, and those points open the box.
    // Claiming all achievement steps adds their rewards up, 10 + 10 as one entry of 20. Reported
    // social counts are cut to the task's limit, so 99 is stored as 1, and the unknown task 77 is
    // dropped without an error. For the pass, level 1 lacks only its paid half and level 2 both,
    // and the reply sums them by type.
    Check({
        {"a tutorial", "{}", "role_completetutorial", R"({"tutorialId":10})", gold,
         R"({"tutorialList":[10],)" + more + "}"},
        {"again", R"({"tutorialList":[10]})", "role_completetutorial", R"({"tutorialId":10})",
         "TUTORIAL_ALEADY_COMPLETED"},
        {"before its turn", "{}", "role_completetutorial", R"({"tutorialId":20})", "TUTORIAL_NOT_COMPLETE_PREV"},
        {"skipped", R"({"tutorialList":[10]})", "role_skiptutorial", "{}", R"({"reward":[]})",
         R"({"tutorialList":[10,20]})"},
        {"an invitation", R"({"inviteInfo":{"inviteTimes":1}})", "role_claiminvitereward", R"({"configId":5})", gold,
         R"({"inviteInfo":{"claimIds":{"5":1}},)" + more + "}"},
        {"the second needs two", R"({"inviteInfo":{"inviteTimes":1}})", "role_claiminvitereward", R"({"configId":6})",
         "QUEST_NEEDCOUNT"},
        {"once", R"({"inviteInfo":{"inviteTimes":1,"claimIds":{"5":1}}})", "role_claiminvitereward",
         R"({"configId":5})", "QUEST_AREALDY_REWARDED"},
        {"the first purchase", R"({"totalIAPCount":1})", "role_firstpurchasebonus", "{}",
         R"({"reward":[{"type":102,"itemId":0,"value":100,"ext":0}]})",
         R"({"isFirstPurchaseRewarded":true,"items":{"102":{"quantity":100}}})"},
        {"no purchase yet", "{}", "role_firstpurchasebonus", "{}", "USER_FIRST_PURCHASE_NOT_BUY_IAP"},
        {"a quest", R"({"dailyQuest":{"questList":[{"id":7,"count":1}]}})", "quest_dailyreward", R"({"configId":7})",
         R"({"reward":[{"type":12,"itemId":0,"value":10,"ext":0}]})",
         R"({"dailyQuest":{"point":10,"questList":[{"id":7,"count":1,"isRewarded":true}]}})"},
        {"not done", "{}", "quest_dailyreward", R"({"configId":7})", "QUEST_NEEDCOUNT"},
        {"its box", R"({"dailyQuest":{"point":10}})", "quest_dailyboxreward", R"({"configId":1})",
         R"({"reward":[{"type":101,"itemId":0,"value":70,"ext":0}]})",
         R"({"dailyQuest":{"questBoxList":[{"id":1,"isRewarded":true}]},"items":{"101":{"quantity":70}}})"},
        {"closed", R"({"dailyQuest":{"point":9}})", "quest_dailyboxreward", R"({"configId":1})",
         "QUEST_DAILY_BOX_NEEDPOINT"},
        {"a step", R"({"achievementQuest":{"questList":[{"id":16,"count":6}]}})", "quest_achievementreward",
         R"({"configId":16})", R"({"reward":[{"type":102,"itemId":0,"value":10,"ext":0}]})",
         R"({"achievementQuest":{"questList":[{"id":16,"step":1,"count":6}]},"items":{"102":{"quantity":10}}})"},
        {"all steps", R"({"achievementQuest":{"questList":[{"id":16,"count":6}]}})", "quest_achievementallreward", "{}",
         R"({"reward":[{"type":102,"itemId":0,"value":20,"ext":0}]})",
         R"({"achievementQuest":{"questList":[{"id":16,"step":2,"count":6}]},"items":{"102":{"quantity":20}}})"},
        {"no more", R"({"achievementQuest":{"questList":[{"id":16,"step":2,"count":6}]}})", "quest_achievementreward",
         R"({"configId":16})", "QUEST_ACHIEVEMENT_FINISH_STEP"},
        {"a social task", R"({"socialQuest":{"2":{"count":1}}})", "quest_socialreward", R"({"configId":2})", gold,
         R"({"socialQuest":{"2":{"isRewarded":true}},)" + more + "}"},
        {"counts are bounded", "{}", "quest_setsocialquest", R"({"quest":{"1":99,"77":1}})", "{}",
         fmt::format(R"({{"socialQuest":{{"1":{{"count":1,"lastResetTime":{}}}}}}})", Now())},
        {"a live stream", R"({"liveQuest":{"1":{"id":1,"count":600,"lastResetTime":)" + std::to_string(Now()) + "}}}",
         "quest_livequestreward", R"({"configId":1})", gold, R"({"liveQuest":{"1":{"isRewarded":true}},)" + more + "}"},
        {"no stream yet", "{}", "quest_livequestreward", R"({"configId":1})", "QUEST_NEEDCOUNT"},
        {"a code", "{}", "role_redeem", R"({"code":"GOLD"})", gold, "{" + more + "}"},
        {"one for an avatar", R"({"profileList":[]})", "role_redeem", R"({"code":"FACE"})",
         R"({"reward":[{"type":3000,"itemId":1,"value":1,"ext":1}]})",
         R"({"profileList":[{"id":1,"achieveType":22,"achieveValue":2,"count":1,"isRewarded":true}]})"},
        {"an unknown code", "{}", "role_redeem", R"({"code":"gold"})", "TABLE_DATA_NOT_EXISTS"},
        {"a shared game", R"({"inviteCount":1})", "quest_sharequestreward", R"({"configId":1})", gold,
         R"({"statistics":{"share_quest_1":1},)" + more + "}"},
        {"a stop on the road", R"({"waveGroupList":[{"waveGroup":1,"bestWave":2}]})", "wavepass_roadreward",
         R"({"configId":1})", gold, R"({"waveRoadRewarded":[{"configId":1,"isRewarded":true}],)" + more + "}"},
        {"too far", R"({"waveGroupList":[{"waveGroup":1,"bestWave":2}]})", "wavepass_roadreward", R"({"configId":2})",
         "WAVE_ROAD_NOT_ARRIVED_WAVE"},
        {"the pass: every reward that is due",
         R"({"wavePass":{"wavePassLevel":2,"isPaidWavePass":true,"wavePassRewarded":[{"configId":1,"isFreeRewarded":true}]}})",
         "wavepass_reward", "{}",
         R"({"configId":{"1":2,"2":2},"reward":[{"type":102,"itemId":0,"value":30,"ext":0},{"type":101,"itemId":0,"value":20,"ext":0}]})",
         R"({"wavePass":{"wavePassRewarded":[{"configId":1,"isFreeRewarded":true,"isPaidRewarded":true},{"configId":2,"isFreeRewarded":true,"isPaidRewarded":true}]},)"
         R"("items":{"101":{"quantity":20},"102":{"quantity":30}}})"},
        {"nothing due", "{\"wavePass\":{\"wavePassRewarded\":[{\"configId\":1,\"isFreeRewarded\":true}]}}",
         "wavepass_reward", "{}", "WAVE_PASS_ALREADY_REWARDED"},
    });
    // The table has redeemed this code already, yet it works again, because the mark of a used
    // code went back with player->file. That mark isn't among the changes to the role, as the row
    // for the code lists nothing but the gold.
    EXPECT_EQ(Ask("role_redeem", R"({"code":"GOLD"})"), gold);
    // Without Check in between nothing is restored, so the call above counts and this one is
    // refused.
    EXPECT_EQ(Ask("role_redeem", R"({"code":"GOLD"})"), "QUEST_AREALDY_REWARDED");
}

// Purchases leave a buyCount and a time under shopProducts, and the count decides about the limit
// and the first-purchase bonus. What is on sale depends on the record: the slot needs its
// dailyShop entry, an offer its shopTriggers entry, and a linked step the one before it. Product
// 15002 stands for unit 5002, an offset of 10000, and sells only while that unit is weekMythId.
TEST_F(Rules, StaminaShopAndPass) {
    // Read once for the whole table. The expected times match only as long as the test clock
    // stands still while the rows run.
    const std::string now = std::to_string(Now());
    // Without isPaid, stamina is bought with an ad and counts against a limit of two; the paid row
    // turns 60 diamonds into 50 stamina. Products for money look for an order with their goodsId
    // and use it up, so the list is empty afterwards and the same payment can't be spent twice.
    // The pass product pays no reward and sets isPaidWavePass instead. The daily luck is judged by
    // the daily_lucky statistic, which is all that its refusal row sets.
    Check({
        {"stamina for diamonds, dearer each time",
         R"({"items":{"1":{"quantity":30},"102":{"quantity":100}},"statistics":{"paid_stamina":1}})", "role_buystamina",
         R"({"isPaid":true})", "{}",
         R"({"items":{"1":{"quantity":80},"102":{"quantity":40}},"statistics":{"paid_stamina":2},"statisticsTime":{"paid_stamina":)" +
             now + "}}"},
        {"stamina for an ad", "{}", "role_buystamina", "{}", "{}",
         R"({"items":{"1":{"quantity":40}},"adsStaminaCount":1,"totalAdCount":1,"statistics":{"ads_stamina":1},"statisticsTime":{"ads_stamina":)" +
             now + "}}"},
        {"enough ads", R"({"adsStaminaCount":2})", "role_buystamina", "{}", "STAMINA_FULL_ADS_COUNT"},
        {"the luck of the day", "{}", "role_dailyluck", "{}",
         R"({"reward":[{"type":101,"itemId":0,"value":50,"ext":0}]})",
         R"({"dailyLuckId":1,"isDailyLuckRewarded":true,"totalAdCount":1,"items":{"101":{"quantity":50}},"statistics":{"daily_lucky":1},"statisticsTime":{"daily_lucky":)" +
             now + "}}"},
        {"once", R"({"statistics":{"daily_lucky":1}})", "role_dailyluck", "{}", "QUEST_AREALDY_REWARDED"},
        {"a boost", "{}", "wavepass_boost", "{}", "{}",
         R"({"wavePass":{"boostTimes":3},"totalAdCount":1,"statistics":{"wave_pass_ads":1},"statisticsTime":{"wave_pass_ads":)" +
             now + "}}"},
        {"while one lasts", R"({"wavePass":{"boostTimes":1},"statistics":{"wave_pass_ads":1}})", "wavepass_boost", "{}",
         "WAVE_PASS_ALREADY_BOOST"},
        {"no more today", R"({"statistics":{"wave_pass_ads":2}})", "wavepass_boost", "{}",
         "WAVE_PASS_NOT_ENOUGH_BOOST_COUNT"},

        {"the first purchase of a product counts double", R"({"items":{"102":{"quantity":50}}})", "shop_buyproduct",
         R"({"configId":10})", R"({"reward":[{"type":101,"itemId":0,"value":1000,"ext":0}],"isFirstBuy":true})",
         R"({"items":{"101":{"quantity":1000},"102":{"quantity":0}},"shopProducts":{"10":{"configId":10,"buyCount":1,"lastResetTime":)" +
             now + "}}}"},
        {"its limit", R"({"items":{"102":{"quantity":50}},"shopProducts":{"10":{"configId":10,"buyCount":1}}})",
         "shop_buyproduct", R"({"configId":10})", "SHOP_BUY_LIMIT"},
        {"the slot of the day, at its price", R"({"items":{"101":{"quantity":50}}})", "shop_buyproduct",
         R"({"configId":20})", R"({"reward":[{"type":2000,"itemId":102,"value":3,"ext":0}],"isFirstBuy":true})",
         R"({"items":{"101":{"quantity":0}},"units":{"102":{"quantity":3}},"shopProducts":{"20":{"configId":20,"buyCount":1,"lastResetTime":)" +
             now + "}}}"},
        {"not today", R"({"dailyShop":[],"items":{"101":{"quantity":50}}})", "shop_buyproduct", R"({"configId":20})",
         "SHOP_NOT_EXISTS_DBDATA"},
        {"the week's myth", R"({"weekShop":{"weekMythId":5002},"items":{"102":{"quantity":400}}})", "shop_buyproduct",
         R"({"configId":15002})", R"({"reward":[{"type":2000,"itemId":5002,"value":1,"ext":1}],"isFirstBuy":true})",
         R"({"items":{"102":{"quantity":0}},"units":{"5002":{"id":5002,"level":1}},"shopProducts":{"15002":{"configId":15002,"buyCount":1,"lastResetTime":)" +
             now + "}}}"},
        {"last week's", R"({"weekShop":{"weekMythId":5001},"items":{"102":{"quantity":400}}})", "shop_buyproduct",
         R"({"configId":15002})", "SHOP_NOT_EXISTS_DBDATA"},
        {"an offer that was not triggered", R"({"items":{"102":{"quantity":10}}})", "shop_buyproduct",
         R"({"configId":200})", "SHOP_NOT_EXISTS_DBDATA"},
        {"an offer",
         R"({"shopTriggers":[{"id":200,"lastTriggeredTime":)" + now + R"(}],"items":{"102":{"quantity":10}}})",
         "shop_buyproduct", R"({"configId":200})",
         R"({"reward":[{"type":103,"itemId":0,"value":10,"ext":0}],"isFirstBuy":true})",
         R"({"items":{"102":{"quantity":0},"103":{"quantity":10}},"shopProducts":{"200":{"configId":200,"buyCount":1,"lastResetTime":)" +
             now + "}}}"},
        {"step by step", "{}", "shop_buyproduct", R"({"configId":1001})",
         R"({"reward":[{"type":101,"itemId":0,"value":1,"ext":0}],"isFirstBuy":true})",
         R"({"linkShop":[{"shopId":1000,"currentIndex":1,"lastResetTime":)" + now +
             R"(}],"items":{"101":{"quantity":1}},"shopProducts":{"1001":{"configId":1001,"buyCount":1,"lastResetTime":)" +
             now + "}}}"},
        {"no step left out", R"({"items":{"102":{"quantity":5}}})", "shop_buyproduct", R"({"configId":1002})",
         "SHOP_NOT_EXISTS_DBDATA"},
        {"money was not paid", "{}", "shop_buyproduct", R"({"configId":60})", "IAP_EXCEPTION_EMPTY_RECEIPT"},
        {"money was paid", R"({"orderList":[{"goodsId":60}]})", "shop_buyproduct", R"({"configId":60})",
         R"({"reward":[{"type":102,"itemId":0,"value":60,"ext":0}],"isFirstBuy":true})",
         R"({"orderList":[],"totalIAP":600,"totalIAPCount":1,"items":{"102":{"quantity":60}},"shopProducts":{"60":{"configId":60,"buyCount":1,"lastResetTime":)" +
             now + "}}}"},
        {"the paid pass", R"({"orderList":[{"goodsId":900}]})", "shop_buyproduct", R"({"configId":900})",
         R"({"reward":[],"isFirstBuy":true})",
         R"({"orderList":[],"totalIAP":3000,"totalIAPCount":1,"wavePass":{"isPaidWavePass":true},"shopProducts":{"900":{"configId":900,"buyCount":1,"lastResetTime":)" +
             now + "}}}"},
        {"a new draw of the day", R"({"items":{"102":{"quantity":20}}})", "shop_dailyshopreset", "{}", "{}",
         R"({"items":{"102":{"quantity":0}},"dailyShopCostResetCount":1})"},
        {"one for an ad", R"({"dailyShopAdsResetCount":1})", "shop_dailyshopreset", R"({"isAds":true})",
         "NOT_ENOUGH_ADS_COUNT"},
        {"no such product", "{}", "shop_buyproduct", R"({"configId":-5})", "TABLE_DATA_NOT_EXISTS"},
        {"pushes on demand are for development", "{}", "quest_testnotify", "{}", "UNKOWN_ERROR"},
    });
}

// Resets are applied before any command runs.
TEST_F(Rules, TimedResets) {
    // Works on a copy and returns it. With the default of 0 the time is now, which is what a
    // renewed record is expected to carry.
    auto at = [](std::string json, int64_t ago = 0) {  // Replaces :T by a time, and :M by one in ms.
        std::string seconds = std::to_string(Now() - ago);
        // The colon keeps member names such as lastResetTime intact, and only the letter behind it
        // is replaced. A digit then follows the colon, so the search moves on and the loop ends.
        // The JSON must have no space between the colon and the letter.
        for (size_t i; (i = json.find(":T")) != json.npos;) json.replace(i + 1, 1, seconds);
        // The season's time is kept in milliseconds, unlike the others here, so three zeros are
        // added to the seconds.
        for (size_t i; (i = json.find(":M")) != json.npos;) json.replace(i + 1, 1, seconds + "000");
        return json;
    };
    // Builds a row around role_ping, which answers "{}" and is expected to change nothing itself,
    // so any difference comes from the resets. The time in "before" lies the given seconds back,
    // the one in "after" is now.
    auto renews = [&](const char* about, int64_t ago, const char* before, const char* after) {
        return Case{about, at(before, ago), "role_ping", "{}", "{}", at(after)};
    };
    // Noon makes the midnight rows work: 13 hours back is 23:00 of the day before and renews, 11
    // hours back is 01:00 of the same day and doesn't. With weeks that start on Monday, the clock
    // also has to stand on a Wednesday, as 2 days back is still this week and 3 days back is
    // Sunday.
    constexpr int64_t Hour = 3600, Day = 24 * Hour;  // The test clock starts at noon.
    // What a row leaves out must survive. The new day clears the counts of products 10 and 20 but
    // not of offer 200, and social task 2 keeps its count while task 1 starts over. Stamina grows
    // by one per 600 seconds, so 1200 turn 5 into 7 and move its time to now. A frame that ran out
    // a second ago leaves the list and is also taken off, or currentFrameId would point to a frame
    // the player no longer has.
    Check({
        renews(
            "the day", 13 * Hour,
            R"({"lastResetTime":T,"adsStaminaCount":2,"dailyLuckId":1,"isDailyLuckRewarded":true,)"
            R"("dailyShopAdsResetCount":1,"dailyShopCostResetCount":1,"shopProducts":{"10":{"configId":10,"buyCount":1},)"
            R"("20":{"configId":20,"buyCount":1},"200":{"configId":200,"buyCount":1}}})",
            R"({"lastResetTime":T,"adsStaminaCount":0,"dailyLuckId":-1,"isDailyLuckRewarded":false,)"
            R"("dailyShopAdsResetCount":0,"dailyShopCostResetCount":0,)"
            R"("shopProducts":{"10":{"buyCount":0},"20":{"buyCount":0}}})"),
        renews("not before midnight", 11 * Hour, R"({"lastResetTime":T,"adsStaminaCount":2})", "{}"),
        renews(
            "its quests", Day,
            R"({"dailyQuest":{"lastResetTime":T,"point":10,"questList":[{"id":7,"count":1}],"questBoxList":[{"id":1}]}})",
            R"({"dailyQuest":{"lastResetTime":T,"point":0,"questList":[{"id":0,"count":1}],"questBoxList":[]}})"),
        renews("invitations", Day, R"({"inviteInfo":{"lastResetTime":T,"inviteTimes":1,"claimIds":{"5":1}}})",
               R"({"inviteInfo":{"lastResetTime":T,"inviteTimes":0,"claimIds":{"5":null}}})"),
        renews(
            "social tasks of the day", Day,
            R"({"socialQuest":{"1":{"lastResetTime":T,"count":1,"isRewarded":true},"2":{"lastResetTime":T,"count":1}}})",
            R"({"socialQuest":{"1":{"lastResetTime":T,"count":0,"isRewarded":false}}})"),
        renews("the week's myth", 3 * Day, R"({"weekShop":{"lastResetTime":T,"weekMythId":5001}})",
               R"({"weekShop":{"lastResetTime":T,"weekMythId":5002}})"),
        renews("not since Monday", 2 * Day, R"({"weekShop":{"lastResetTime":T,"weekMythId":5001}})", "{}"),
        renews("the season", 30 * Day,
               R"({"wavePass":{"lastResetTime":M,"wavePassLevel":3,"isPaidWavePass":true,"wavePassRewarded":[{}]}})",
               R"({"wavePass":{"lastResetTime":M,"wavePassLevel":1,"isPaidWavePass":false,"wavePassRewarded":[],)"
               R"("resetCount":1}})"),
        renews("a subscription", 30 * Day, R"({"shopProducts":{"70":{"configId":70,"buyCount":1,"lastResetTime":T}}})",
               R"({"shopProducts":{"70":{"buyCount":0,"lastResetTime":T}}})"),
        renews("stamina", 1200, R"({"items":{"1":{"quantity":5,"lastResetTime":T}}})",
               R"({"items":{"1":{"quantity":7,"lastResetTime":T}}})"),
        renews("a frame", 1, R"({"currentFrameId":1,"frameList":[{"id":1,"isRewarded":true,"expireTime":T}]})",
               R"({"currentFrameId":0,"frameList":[]})"),
    });
}

}  // namespace
