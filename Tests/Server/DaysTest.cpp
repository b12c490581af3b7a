// What time does to a player's record with the content that ships: days without a login, a clock that was wrong, and
// the end of a season.
#include <gtest/gtest.h>

#include <random>

#include "Data/TableInfo.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Shops.h"
#include "Engine/Assets/Assets.h"
#include "Server/GameServer.h"

namespace {

// Plays a single player's record through days, weeks and seasons with the shipped tables. A test
// moves the clock with MoveTo, then sends a command such as Role_Login or Role_Ping, and that is
// when the server settles the days gone by. The outcome is read from the record and the mailbox,
// which tests often clear to count only what comes next. Many of them move the clock back again,
// to show that a wrong date neither loses nor repeats what was paid for.
struct DaysTest : testing::Test {
    MainLoop loop;
    // The order matters: the clock is set before anything reads it, and the tables are loaded
    // before the server is made. The loop is declared above because MoveTo already uses it here.
    Own<GameServer> server = [this] {
        MoveTo("2026-03-04 12:00:00");
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
        return Make<GameServer>();
    }();
    Player& player = server->Enroll("test", "me");
    GDRole& role = player.role;

    void SetUp() override {
        Ask(Role_Login{});
        // Mail from the first login would upset the counts in the tests.
        player.file.mail.clear();
    }

    static DateTime At(const char* china) {
        DateTime moment;
        EXPECT_TRUE(moment.Parse(china));
        // The texts are China time, eight hours ahead of UTC.
        return moment.ToChina();
    }
    void MoveTo(const char* china) { loop.SetUtcMicroseconds(At(china).UnixMs() * 1000); }

    // Sends a command under the name that belongs to its type and returns the code, where zero
    // means success. Ask is the variant for commands that must succeed.
    template <class C>
    EErrorCode Try(const C& command) {
        return static_cast<EErrorCode>(server->Answer({role.id, WireName<C>(), KivUtils::O2D(command)})->code);
    }
    template <class C>
    void Ask(const C& command) {
        EXPECT_EQ(Try(command), EErrorCode{}) << WireName<C>();
    }
    void Buy(int product) {
        // Stands for a paid order, without creating or paying one. Shop_BuyProduct then hands out
        // the goods.
        role.orderList.push_back({product});
        Ask(Shop_BuyProduct{product});
    }
    std::vector<std::string> MailDates() const {
        std::vector<std::string> dates;
        for (const RMailUserMail& mail : player.file.mail)
            dates.push_back(DateTime::FromUnixMs(mail.createdAt).ToChina().Text("M-d"));
        return dates;
    }
    int64_t Claim(int item) {  // Claims all mail, and returns how much of the item it held.
        int64_t before = role.GetItemCount(item);
        Ask(Mail_ClaimAllAttachment{MailCategory});
        return role.GetItemCount(item) - before;
    }
};

TEST_F(DaysTest, SubscriptionPaysForEveryDayWithoutALogin) {
    const int vip = Table::ShopConfig::Get().VIPProductId;
    Buy(vip);
    MoveTo("2026-03-10 09:00:00");
    Ask(Role_Login{});
    // One login writes a mail for each missed day, dated to that day. The first is from the
    // purchase itself, so March 4 to 10 makes seven.
    EXPECT_EQ(MailDates(), (std::vector<std::string>{"3-4", "3-5", "3-6", "3-7", "3-8", "3-9", "3-10"}));
    Ask(Role_Ping{});
    EXPECT_EQ(player.file.mail.size(), 7u);

    // It ends on April 2, after 30 days. The mails of the last days can still be claimed weeks later.
    MoveTo("2026-05-20 09:00:00");
    Ask(Role_Login{});
    EXPECT_FALSE(role.HasVIP());
    EXPECT_EQ(MailDates().back(), "4-2");
    // The first seven mails were delivered by March 10, the other 23 only by this login. At 30
    // diamonds each that is 690.
    EXPECT_EQ(Claim(ItemType::Diamond), 23 * 30) << "the first seven have expired";
    MoveTo("2026-05-21 09:00:00");
    Ask(Role_Login{});
    EXPECT_EQ(Claim(ItemType::Diamond), 0);
}

TEST_F(DaysTest, SubscriptionPaysForEveryDayAfterAClockThatWasAhead) {
    for (const char* time : {"2026-03-08 12:00:00", "2026-03-04 13:00:00"}) {
        MoveTo(time);
        Ask(Role_Login{});
    }
    // The days up to March 8 were already seen by the wrong clock, yet March 4 to 10 must still
    // bring seven mails.
    Buy(Table::ShopConfig::Get().VIPProductId);  // In the second in which the clock was found to be wrong.
    MoveTo("2026-03-10 12:00:00");
    Ask(Role_Login{});
    EXPECT_EQ(player.file.mail.size(), 7u);
}

TEST_F(DaysTest, RenewedSubscriptionPaysToItsNewEnd) {
    const auto& shop = Table::ShopConfig::Get();
    Buy(shop.VIPProductId);
    MoveTo("2026-04-02 09:00:00");
    Buy(shop.VIPProductId);
    // April 2 is the last of the first 30 days and has been paid by now. Clearing the mail leaves
    // only the renewal's days to count.
    player.file.mail.clear();
    Ask(Role_Ping{});
    MoveTo("2026-07-01 09:00:00");
    Ask(Role_Login{});
    EXPECT_EQ(std::ssize(player.file.mail), 30 + shop.VipRepurchaseBonusDays);
}

TEST_F(DaysTest, ClockThatWasAheadStopsNothing) {
    MoveTo("2026-04-10 12:00:00");
    Ask(Role_Login{});
    // Stamina has to be below its limit to grow, which is checked after the clock has gone back.
    role.AddItem(ItemType::Stamina, -role.GetItemCount(ItemType::Stamina));
    Buy(Table::ShopConfig::Get().VIPProductId);
    Ask(Role_BuyStamina{});
    Ask(Role_DailyLuck{});
    Ask(Quest_SetSocialQuest{{{1, 1}}});
    Ask(Shop_BuyProduct{Table::ShopConfig::Get().FreeGoldProductId});
    Ask(Role_StartLive{});

    MoveTo("2026-03-04 13:00:00");
    Ask(Role_Login{});
    // Taken after the clock is right again, so that only resets from here on are counted.
    const int seasons = role.wavePass.resetCount;
    int stamina = role.GetItemCount(ItemType::Stamina);
    MoveTo("2026-03-04 15:00:00");
    Ask(Role_Ping{});
    // Two hours must bring stamina although the last change was recorded in April.
    EXPECT_GT(role.GetItemCount(ItemType::Stamina), stamina);
    // Going back doesn't free the daily luck for a second draw. It returns at the next midnight.
    EXPECT_TRUE(role.IsDailyLuckyRewarded());

    player.file.mail.clear();
    MoveTo("2026-03-05 00:00:01");
    Ask(Role_Ping{});
    EXPECT_FALSE(role.IsDailyLuckyRewarded());
    EXPECT_EQ(role.adsStaminaCount, 0);
    // A ping alone counts as the new day's login.
    EXPECT_EQ(role.dailyQuest.GetQuest(EQuest::Login)->count, 1);
    EXPECT_EQ(Try(Shop_BuyProduct{Table::ShopConfig::Get().FreeGoldProductId}), EErrorCode{});
    EXPECT_EQ(MailDates(), std::vector<std::string>{"3-5"});
    const int myth = role.weekShop.weekMythId;
    // March 9, 2026 is a Monday, so a new week begins in the shop.
    MoveTo("2026-03-09 00:00:01");
    Ask(Role_Ping{});
    EXPECT_NE(role.weekShop.weekMythId, myth);
    MoveTo("2026-04-03 00:00:01");
    Ask(Role_Ping{});
    // The subscription bought under the April date counts from March 4, so April 2 was its 30th
    // and last day.
    EXPECT_FALSE(role.HasVIP());
    EXPECT_EQ(role.wavePass.resetCount, seasons + 1);
}

TEST_F(DaysTest, ClockWithoutADateEndsNothingThatWasPaidFor) {
    const int vip = Table::ShopConfig::Get().VIPProductId, vvip = Table::ShopConfig::Get().VVIPProductId;
    // The second purchase of the same product is a renewal, so an extended end date is covered as
    // well.
    for (int product : {vip, vvip, vvip}) Buy(product);
    player.Give({ItemType::PassPoint, 0, 500});
    // Collects the end dates that a wrong clock could shift, to compare them before and after as a
    // whole.
    auto ends = [&] {
        return std::array{ResetCalculator::GetEndDate(role.shopProducts[vip]),
                          ResetCalculator::GetEndDate(role.shopProducts[vvip]),
                          ResetCalculator::GetEndDate(role.wavePass), role.linkShop.at(0).GetEndDate()};
    };
    const auto expected = ends();
    MoveTo("2026-03-06 12:00:00");
    Ask(Role_Login{});
    // The days up to March 6 have been mailed by now, so any mail found at the end would be a
    // second payment.
    player.file.mail.clear();

    // Ten seconds after the Unix epoch, as on a machine whose clock was never set. Even a purchase
    // made at this moment must leave the end dates alone.
    MoveTo("1970-01-01 08:00:10");
    Ask(Role_Login{});
    Buy(Table::WavePassConfig::Get().WavePassProductId);
    MoveTo("2026-03-06 13:00:00");
    Ask(Role_Login{});
    EXPECT_EQ(ends(), expected);
    EXPECT_TRUE(role.HasVIP() && role.HasVVIP() && role.wavePass.isPaidWavePass);
    EXPECT_EQ(role.wavePass.wavePassPoint, 500);
    EXPECT_EQ(MailDates(), std::vector<std::string>()) << "these days have been paid already";
}

TEST_F(DaysTest, SubscriptionAndPassThatEndedWhileTheClockWasAheadCanBeBoughtAgain) {
    const int vip = Table::ShopConfig::Get().VIPProductId, pass = Table::WavePassConfig::Get().WavePassProductId;
    for (int product : {vip, pass}) Buy(product);
    for (const char* time : {"2026-04-10 12:00:00", "2026-03-05 12:00:00"}) {
        MoveTo(time);
        Ask(Role_Login{});
    }
    // The 30 daily mails come at once in April, when both purchases seem to be over.
    const size_t goods = 30 + 1;  // Of each day, and the pass's unclaimed rewards.
    EXPECT_EQ(player.file.mail.size(), goods);
    player.file.mail.clear();

    // Bought on March 5, so the 30 days run to April 3: active on April 2, over on April 4.
    for (int product : {vip, pass}) Buy(product);
    MoveTo("2026-04-02 11:00:00");
    Ask(Role_Login{});
    EXPECT_TRUE(role.HasVIP() && role.wavePass.isPaidWavePass);
    MoveTo("2026-04-04 00:00:00");
    Ask(Role_Login{});
    EXPECT_FALSE(role.HasVIP() || role.wavePass.isPaidWavePass);
    EXPECT_EQ(player.file.mail.size(), goods);
}

TEST_F(DaysTest, ClockThatWasAheadOnceChangesNothingLater) {
    for (const char* time : {"2026-04-10 12:00:00", "2026-03-04 13:00:00"}) {
        MoveTo(time);
        Ask(Role_Login{});
    }
    for (const char* time : {"2026-03-05 12:00:00", "2026-03-20 12:00:00"}) {
        MoveTo(time);
        Ask(Role_Login{});
        // Points at both logins raise the pass above level 1, so the reset checked below can be
        // seen.
        player.Give({ItemType::PassPoint, 0, 950});
    }
    const int vip = Table::ShopConfig::Get().VIPProductId;
    for (int product : {vip, Table::WavePassConfig::Get().WavePassProductId}) Buy(product);
    const DateTime end = ResetCalculator::GetEndDate(role.shopProducts[vip]);

    MoveTo("2026-04-12 12:00:00");  // Three weeks later, the former clock's date has passed.
    Ask(Role_Login{});
    // The pass ends with the season that was running when it was bought. The subscription has its
    // own 30 days from March 20, so on April 12 it must still have its end date.
    EXPECT_FALSE(role.wavePass.isPaidWavePass) << "its rewards were mailed";
    EXPECT_EQ(role.wavePass.wavePassLevel, 1);
    EXPECT_EQ(ResetCalculator::GetEndDate(role.shopProducts[vip]), end) << "it can't be renewed until then";
}

TEST_F(DaysTest, MailThatSeemedExpiredCanStillBeClaimed) {
    Buy(Table::ShopConfig::Get().VIPProductId);
    for (const char* time : {"2027-04-10 12:00:00", "2026-03-04 13:00:00"}) {
        MoveTo(time);
        Ask(Role_Login{});
    }
    // In 2027 the mail from the purchase was over a year old, and the other 29 were written then.
    // Back in March all 30 must pay, 30 diamonds each.
    EXPECT_EQ(Claim(ItemType::Diamond), 30 * 30);
}

TEST_F(DaysTest, ClockThatWasBehindForDaysFloodsNoMailbox) {
    Buy(Table::ShopConfig::Get().VIPProductId);
    for (const char* time : {"2025-03-05 12:00:00", "2025-03-06 12:00:00", "2026-03-06 12:00:00"}) {
        MoveTo(time);
        Ask(Role_Login{});
    }
    // Three days are really due, March 4 to 6. The bound allows a few for the wrong dates, but not
    // one for each day of the year between.
    EXPECT_LE(player.file.mail.size(), 6u) << "they displace unclaimed ones";
}

TEST_F(DaysTest, EachDayOfASubscriptionIsMailedOnceWhateverTheClockDoes) {
    const auto& shop = Table::ShopConfig::Get();
    // A fixed seed, so a failure can be repeated.
    std::mt19937 random(1);
    // The upper bound is included: upTo(9) gives 0 to 9.
    auto upTo = [&](int64_t most) { return static_cast<int64_t>(random()) % (most + 1); };
    // The variable now is the true time. Errors are added only when the clock is set, so they
    // don't build up from visit to visit.
    int64_t now = ::Now(), due = 0, claimed = 0;
    auto logIn = [&](int64_t wrongBy) {
        loop.SetUtcMicroseconds((now + wrongBy) * 1'000'000);
        Ask(Role_Login{});
    };
    for (int visit = 0; visit < 1000; ++visit) {
        now += upTo(2 * 86400);
        // One visit in ten has a clock that is wrong by up to 400 days either way.
        logIn(upTo(9) == 0 ? (upTo(800) - 400) * 86400 : 0);
        for (auto [product, diamonds] : {std::pair(shop.VIPProductId, 30), {shop.VVIPProductId, 60}}) {
            // One try in five, and only if the server takes the order. It may refuse, and then
            // nothing is added to what is due.
            if (upTo(4) > 0 || Try(Shop_CreateOrder{product}) != EErrorCode{}) continue;
            // Must be worked out before Buy, which makes HasProduct true. A first purchase at 30 a
            // day is due 900, and a renewal adds the bonus days.
            due += diamonds * (30 + (role.HasProduct(product) ? shop.VipRepurchaseBonusDays : 0));
            Buy(product);
        }
        // May be refused if already taken that day, so the result is ignored. It mixes another
        // daily purchase into the same record.
        Try(Shop_BuyProduct{shop.FreeGoldProductId});
        claimed += Claim(ItemType::Diamond);
    }
    // Lets the remaining days run out under a correct clock, so that everything due has been
    // mailed.
    now += 100 * 86400;
    logIn(0);
    claimed += Claim(ItemType::Diamond);
    EXPECT_EQ(claimed, due);
}

TEST_F(DaysTest, PaidPassMailsWhatWasReachedWhenItsSeasonEnds) {
    auto reach = [&](int level) {
        while (role.wavePass.wavePassLevel < level) player.Give({ItemType::PassPoint, 0, 10});
    };
    reach(3);
    // Claims what is open at level 3 before the pass is paid for, so the mail must hold only what
    // is still unclaimed.
    Ask(WavePass_Reward{});
    Buy(Table::WavePassConfig::Get().WavePassProductId);
    reach(4);
    OrderedMap<int, int> due;
    int64_t diamonds = 0;
    {
        // A rehearsal: TakePassRewards marks the rewards as taken, so the pass is copied first and
        // put back afterwards. Otherwise nothing would be left for the mail.
        GDWavePass before = role.wavePass;
        for (const Reward& reward : player.TakePassRewards(due))
            if (reward.GetFixedReward().ItemType == ItemType::Diamond) diamonds += reward.GetFixedReward().Count;
        role.wavePass = before;
    }
    ASSERT_EQ(due.size(), 4u);
    ASSERT_GT(diamonds, 0);

    MoveTo("2026-06-04 12:00:00");
    // Repeated logins must not mail the rewards again, and three months without a login count as
    // one reset.
    for (int i = 0; i < 3; ++i) Ask(Role_Login{});
    EXPECT_EQ(role.wavePass.resetCount, 1);
    ASSERT_EQ(player.file.mail.size(), 1u);
    EXPECT_EQ(Claim(ItemType::Diamond), diamonds);

    player.file.mail.clear();
    reach(3);
    MoveTo("2026-09-04 12:00:00");
    Ask(Role_Login{});
    EXPECT_TRUE(player.file.mail.empty()) << "this season wasn't paid for";
}

TEST_F(DaysTest, BoostAndLuckLastUntilABattleEndsPastMidnight) {
    constexpr int MoreGold = 11;  // The daily luck that pays 100 gold for a battle.
    auto play = [&](const char* start, const char* end) {
        role.wavePass.boostTimes = 1;
        role.dailyLuckId = MoreGold;
        // The clock moves before the statistics are set, because those count for the current day.
        MoveTo(start);
        for (const char* today : {"wave_pass_ads", "daily_lucky"}) role.SetStatisticsToday(today, 1);
        Ask(InGame_Enter{
            .roomName = start, .config = {.gameMode = 300, .waveGroup = 1}, .playerIds = {std::to_string(role.id)}});
        Ask(InGame_InitializeWave{});
        // The battle has begun by now, so boost and luck must hold although the day may have
        // changed.
        MoveTo(end);
        Ask(InGame_Finish{.wave = 1});
        return *player.file.battles.at(0).answer;
    };
    // This battle ends before midnight and is the measure for the next, which crosses it with the
    // same boost and luck.
    InGame_FinishR sameDay = play("2026-03-04 23:40:00", "2026-03-04 23:55:00");
    InGame_FinishR nextDay = play("2026-03-04 23:56:00", "2026-03-05 00:05:00");
    EXPECT_TRUE(nextDay.isBoost);
    EXPECT_EQ(role.wavePass.boostTimes, 0);
    EXPECT_EQ(ToText(nextDay.rewardList), ToText(sameDay.rewardList));
}

TEST_F(DaysTest, SlotIsSoldOnlyAsThePlayerSawIt) {
    role.AddItem(ItemType::Gold, 100'000);
    role.AddItem(ItemType::Diamond, 100'000);
    // A copy, so it keeps the old value when the slot changes below, like a shop page left open.
    GDDailyShopItem seen = role.dailyShop.at(0);
    role.dailyShop[0].efficient += 10;
    // There is plenty of gold and diamonds, so only the changed slot can be the reason for the
    // refusal.
    EXPECT_EQ(Try(Shop_BuyProduct{seen.id, seen}), EErrorCode::SHOP_NOT_EXISTS_DBDATA);
    EXPECT_EQ(Try(Shop_BuyProduct{seen.id, role.dailyShop[0]}), EErrorCode{});
}

TEST_F(DaysTest, ChatPartnersOfADayAreForgottenAtMidnight) {
    Player& mate = server->Enroll("test", "mate");
    mate.LogIn({});
    Ask(Chat_PrivateChat{.toRoleId = mate.role.id, .content = "hi"});
    EXPECT_EQ(role.chatInfo.roleList, std::vector{mate.role.id});
    // Midnight itself already belongs to the new day.
    MoveTo("2026-03-05 00:00:00");
    Ask(Role_Ping{});
    EXPECT_TRUE(role.chatInfo.roleList.empty());
}

}  // namespace
