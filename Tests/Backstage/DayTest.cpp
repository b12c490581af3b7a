// A new day finds players wherever they are: in another time zone than their server, in the shop, at a battle's result.
#include <gtest/gtest.h>

#include "Battle/Rules/InGameController.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Shops.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/Seen.h"
#include "Protocol/Commands.h"
#include "Protocol/Pushes.h"
#include "Rpc/Sender.h"
#include "Screens/Lobby/Lobby.h"
#include "Server/GameServer.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"
#include "TimeZone.h"

namespace {

// Tests place the clock relative to the player's next midnight with MoveTo, act through the
// player's screens, and then compare the client's idea of the day with the server's. The world
// must be declared before the player, since the player is built on it and has to be destroyed
// first.
struct DayTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    // This is the client's time. Inside the fixture it hides the global function of the same name,
    // which therefore needs a leading :: there.
    DateTime Now() { return player.Do(ResetCalculator::Now); }
    // Moves the clock by the time left in the client's day less the argument. With five hours
    // left, 30 seconds moves it by 4:59:30; {} lands on midnight itself, and a negative span lands
    // after it.
    void MoveTo(TimeSpan beforeMidnight) {
        world.MoveClock(player.Do(ResetCalculator::GetRemainThisDay) - beforeMidnight);
    }
    // Both checks are needed: the client must see no reset as due, and its reset time must equal
    // the stored one, so a client that has reset on its own account fails too.
    void ExpectToday() {
        EXPECT_FALSE(player.Do([] { return ResetCalculator::CanReset(OutGameClient::Role()); }));
        player.OnServer([&](Player& stored) { EXPECT_EQ(stored.role.lastResetTime, player.Role().lastResetTime); });
    }
};

TEST_F(DayTest, BeginsForServerAndClientTogetherInAnyTimeZones) {
    // The signs follow POSIX, where CST-8 is eight hours ahead of UTC. XXX12 and XXX-14 are thus
    // 26 hours apart, more than a whole day, and the last pair adds a zone with summer time.
    const std::pair<const char*, const char*> zones[] = {
        {"UTC0", "CST-8"}, {"CST-8", "EST5"}, {"XXX12", "XXX-14"}, {"UTC0", "CET-1CEST,M3.5.0,M10.5.0/3"}};
    for (const auto& [servers, clients] : zones) {
        SCOPED_TRACE(clients);
        player.Do([&] { LiveInTimeZone(clients); });
        world.OnServer([&](GameServer&) { LiveInTimeZone(servers); });
        // Each pass first goes on to the next midnight, so each has a day of its own and the daily
        // draw below is available again.
        for (int hour : {0, 7, 23}) {
            MoveTo({});
            world.MoveClock(TimeSpan::Hours(hour) + TimeSpan::Seconds(5));
            world.Run(2);
            ExpectToday();
            player.Tap("dailyLuckButton");
            player.Tap("DailyLuckPopup/adButton");
            player.TakeRewards();
            player.Tap("btnConfirm");
        }
    }
}

TEST_F(DayTest, BattleResultLeftOpenOverMidnightLeadsToToday) {
    // Today's free product is taken first, so taking it again at the end works only if the shop
    // has really gone over to the new day.
    player.Do(Lobby::MoveToShopTop);
    player.Tap("dailyFreeProductView/freeButton");
    player.TakeRewards();
    MoveTo(TimeSpan::Seconds(60));
    player.Do([] { MatchingHelper::PlayPractice(1); });
    player.WaitForBattle();
    player.Do([] { InGameController::Instance()->GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave}); });
    player.WaitFor("GameResultPopup/closeButton");
    MoveTo({});
    world.Run(3);
    player.Tap("GameResultPopup/closeButton");
    player.WaitForLobby();
    world.Run(1);
    ExpectToday();
    player.Do(Lobby::MoveToShopTop);
    player.Tap("dailyFreeProductView/freeButton");
    player.TakeRewards();
}

TEST_F(DayTest, LobbyThatOpensJustBeforeMidnightShowsTodayJustAfter) {
    // Midnight falls at a different moment of the start each time. The 7 seconds after the lobby
    // has opened exceed the longest lead of 5, so midnight has passed by the check even if the
    // start took no time.
    for (double seconds : {1.0, 2.0, 3.0, 4.0, 5.0}) {
        MoveTo(TimeSpan::Seconds(seconds));
        player.Restart();
        player.WaitForLobby();
        world.Run(7);
        ExpectToday();
    }
}

TEST_F(DayTest, ShopSellsOnlyWhatThePlayerSees) {
    player.EditRole([](GDRole& role) {
        for (int item : {ItemType::Gold, ItemType::Diamond}) role.items[item].quantity = 1'000'000;
    });
    // Seconds after midnight at which the purchase is confirmed; -0.2 is still the old day. The
    // sign is turned for MoveTo, so 0.5 becomes -0.5 and lands half a second into the new day.
    for (double late : {-0.2, 0.0, 0.05, 0.1, 0.5, 1.0, 2.0}) {
        SCOPED_TRACE(late);
        MoveTo(TimeSpan::Seconds(30));
        player.Do(Lobby::MoveToShopTop);
        player.Tap("dailyProductViews/buyButton");
        player.WaitFor("BuyCheckPopup/buttonView");
        const int gold = player.Role().GetItemCount(ItemType::Gold);
        // Read before midnight, while the confirmation is open, because afterwards the first slot
        // may hold another product at another price.
        const int price =
            player.Do([] { return OutGameClient::Role().GetPrice(OutGameClient::Role().dailyShop.at(0).id); });
        MoveTo(TimeSpan::Seconds(-late));
        try {
            player.Tap("BuyCheckPopup/buttonView");
        } catch (const std::exception&) {  // It has closed, because the slot was replaced.
        }
        world.Run(3);
        const int paid = gold - player.Role().GetItemCount(ItemType::Gold);
        // Refusing the purchase is as good as selling at the confirmed price. Only a different
        // amount, that of the replaced slot, is an error.
        EXPECT_TRUE(paid == 0 || paid == price) << paid << " instead of " << price;
        ExpectToday();
        world.MoveClock(TimeSpan::Days(1));  // Otherwise the slot may be sold out.
        player.Restart();
        player.WaitForLobby();
    }
}

TEST_F(DayTest, AnyReplyThatBringsTheDayClosesAnOutdatedConfirmation) {
    player.Do(Lobby::MoveToShopTop);
    for (double late : {0.1, 0.3, 0.5, 0.7, 0.9}) {
        SCOPED_TRACE(late);
        // Repeated in each pass, because the previous midnight has replaced the slots and with
        // them the altered price.
        player.EditRole([](GDRole& role) {
            role.items[ItemType::Gold].quantity = role.items[ItemType::Diamond].quantity = 1'000'000;
            for (GDDailyShopItem& slot : role.dailyShop) slot.efficient = -300;  // No draw is as expensive.
        });
        player.Tap("dailyProductViews/buyButton");
        player.WaitFor("BuyCheckPopup/buttonView");
        MoveTo(TimeSpan::Seconds(0.1));
        // The first 0.1 seconds use up what is left of the day, so the command goes out the given
        // time after midnight.
        world.Run(0.1 + late);
        player.Do([] { Send(Role_Ping{}).Detach(); });  // Any command does; screens send some by themselves.
        world.Run(2);
        EXPECT_FALSE(player.Sees("BuyCheckPopup"));
    }
}

TEST_F(DayTest, TapOnAReplacedSlotIsAnswered) {
    player.Do(Lobby::MoveToShopTop);
    player.Tap("dailyProductViews/buyButton");  // Scrolls there.
    player.Back();
    // Set only once the shop is on screen. The tap comes 0.1 seconds after midnight (0.5 before,
    // then 0.6 run), less than the delay, so the screen may still show yesterday's slot. Either a
    // confirmation or the notice counts as an answer.
    player.SetFault({.delay = RealSeconds(0.4)});
    for (int day = 0; day < 4; ++day) {
        MoveTo(TimeSpan::Seconds(0.5));
        world.Run(0.6);
        player.Tap("dailyProductViews/buyButton");
        player.WaitUntil(
            [&] { return player.Sees("BuyCheckPopup") || Toast::LastToastText() == "每日商店刚刚刷新，请重新选择"; });
        if (player.Sees("BuyCheckPopup")) player.Back();
        world.Run(5);
    }
}

TEST_F(DayTest, StaminaIsConfirmedAtTodaysPrice) {
    // Three purchases today raise the price to 80. Midnight ends that count, so the open
    // confirmation must go away by itself and the next one must ask for 20.
    player.EditRole([](GDRole& role) { role.SetStatisticsToday("paid_stamina", 3); });
    player.Tap("LobbyPage/GoodsView#0");
    player.Tap("StaminaPopup/costButton");
    player.WaitFor("BuyCheckPopup/80");
    MoveTo({});
    player.WaitUntilGone("BuyCheckPopup", 2);
    player.Tap("StaminaPopup/costButton");
    player.WaitFor("BuyCheckPopup/20");
}

TEST_F(DayTest, LuckThatIsDrawnJustBeforeMidnightShowsItsReward) {
    for (double seconds : {0.5, 1.0, 1.5, 2.0}) {
        SCOPED_TRACE(seconds);
        player.Tap("dailyLuckButton");
        player.WaitFor("DailyLuckPopup/adButton");
        MoveTo(TimeSpan::Seconds(seconds));
        player.Tap("DailyLuckPopup/adButton");
        player.TakeRewards();
        player.Tap("DailyLuckPopup/close");
        player.WaitUntilGone("DailyLuckPopup");
        // The draw may have been booked on either side of midnight; a whole further day makes the
        // next one available in both cases.
        world.MoveClock(TimeSpan::Days(1));
        world.Run(3);
    }
}

TEST_F(DayTest, ServerClockThatIsSetTakesTheClientAlong) {
    for (int hours : {3, -3, 30, -30}) {
        SCOPED_TRACE(hours);
        // Two hours before midnight, +3 crosses into the next day. From six hours before, -3 stays
        // within the day, -30 goes back to noon of the day before, and +30 reaches the second
        // midnight.
        MoveTo(TimeSpan::Hours(hours == 3 ? 2 : 6));
        player.Restart();
        player.WaitForLobby();
        // Starting from nothing, the stamina depends on the time each side believes has passed, so
        // differing clocks show up as differing counts.
        player.SetItemCount(ItemType::Stamina, 0);
        world.MoveClock(TimeSpan::Hours(hours), false);
        player.Do([] { Send(Role_Ping{}).Detach(); });
        world.Run(130);
        world.OnServer([&](GameServer&) { EXPECT_NEAR((ResetCalculator::Now() - Now()).TotalSeconds(), 0, 1); });
        player.OnServer([&](Player& stored) {
            stored.Renew();
            EXPECT_EQ(stored.role.GetItemCount(ItemType::Stamina), player.Role().GetItemCount(ItemType::Stamina));
        });
    }
}

// A newcomer's first battle begins before everything has loaded over a slow connection.
TEST(NewcomerTest, HasTheServersDayFromTheFirstBattleOn) {
    TestWorld world(Accounts::TutorialB);
    world.MoveClock(TimeSpan::Hours(30), false);
    TestPlayer player(world, {.waitsForLobby = false});
    player.WaitUntil(OutGameClient::IsLoggedIn);
    // Slowed only after the login, so that what follows it is still loading when the battle
    // starts.
    player.SetFault({.delay = RealSeconds(4)});
    player.WaitForBattle();
    DateTime servers;
    world.OnServer([&](GameServer&) { servers = ResetCalculator::Now(); });
    // A minute of tolerance allows for the slow replies but is tiny beside the 30 hours by which
    // the clock was moved.
    EXPECT_NEAR((player.Do(ResetCalculator::Now) - servers).TotalSeconds(), 0, 60);
}

TEST_F(DayTest, ManyMissedMailsAreLoadedAtOnce) {
    player.OnServer([](Player& stored) {
        GDShopProductItem& vip = stored.role.shopProducts[Table::ShopConfig::Get().VIPProductId];
        vip = {.configId = Table::ShopConfig::Get().VIPProductId, .buyCount = 1, .lastResetTime = ::Now()};
    });
    world.MoveClock(TimeSpan::Days(25));
    int requests = 0;
    world.OnServer([&](GameServer& server) {
        // Installed before the restart so that the requests of the login count as well. It refers
        // to a local variable and is therefore removed before the test ends.
        server.beforeCommand = [&](std::string_view command) { requests += command == WireName<Mail_List>(); };
    });
    player.Restart();
    player.WaitForLobby();
    world.Run(2);
    world.OnServer([&](GameServer& server) { server.beforeCommand = {}; });
    EXPECT_GE(player.Do([] { return OutGameClient::Instance().MailList.size(); }), 25u);
    EXPECT_LE(requests, 3);
}

TEST_F(DayTest, MailsAreListedWhileMoreArrive) {
    auto listed = [&] { return player.Do([] { return OutGameClient::Instance().MailList.size(); }); };
    world.Run(1);
    const size_t before = listed();
    player.SetFault({.delay = RealSeconds(0.1)});
    for (int mail = 0; mail < 10; ++mail) {
        // The ten mails come 0.3 seconds apart and the list is checked right after the last, so a
        // client that waits for a pause before it lists anything fails.
        player.OnServer([](Player& stored) { stored.Send({.expireAt = NowMs() + 1'000'000}, {}); });
        world.Run(0.3);
    }
    EXPECT_GT(listed(), before);
}

TEST_F(DayTest, SilentLoginKeepsMarksThatTheServerLacks) {
    player.EditRole([](GDRole& role) { role.config = {}; });
    const int unit = player.Role().units.begin()->first, relic = player.Role().relics.begin()->first;
    auto expectSeen = [&] {
        EXPECT_TRUE(player.Role().config.IsSeenUnit(unit) && player.Role().config.IsSeenRelic(relic));
    };
    // The first mark can't reach the server, so the role that the next login brings lacks it.
    player.SetFault({.cut = true});
    player.Do([&] { EXPECT_TRUE(MarkSeen(SeenKind::Unit, unit)); });
    world.Run(20);
    player.SetFault({.delay = RealSeconds(0.4)});
    bool isLoggingIn = false;
    world.OnServer([&](GameServer& server) {
        server.beforeCommand = [&](std::string_view command) { isLoggingIn |= command == WireName<Role_Login>(); };
    });
    // Stops when the login has reached the server but its delayed reply has not come back. The
    // second mark is made in that gap, and the reply must not wipe it out either.
    world.RunUntil([&] { return isLoggingIn; });
    world.OnServer([&](GameServer& server) { server.beforeCommand = {}; });
    player.Do([&] { EXPECT_TRUE(MarkSeen(SeenKind::Relic, relic)); });
    world.Run(10);
    expectSeen();
    player.SetFault({});
    player.Restart();
    player.WaitForLobby();
    expectSeen();
}

TEST_F(DayTest, MarksThatWereMadeOfflineSurviveTheEndOfTheGame) {
    player.EditRole([](GDRole& role) { role.config = {}; });
    const int unit = player.Role().units.begin()->first;
    player.SetFault({.cut = true});
    player.Do([&] { EXPECT_TRUE(MarkSeen(SeenKind::Unit, unit)); });
    world.Run(5);
    for (int start = 0; start < 2; ++start) {  // The second one shows that the server has them.
        // The server could not hear of the mark while the connection was cut, so the first start
        // can show it only if the client kept it and hands it over.
        player.Restart();
        player.WaitForLobby();
        EXPECT_TRUE(player.Role().config.IsSeenUnit(unit));
        player.OnServer([&](Player& stored) { EXPECT_TRUE(stored.role.config.IsSeenUnit(unit)); });
    }
}

TEST_F(DayTest, NewSessionBringsTheMissedLinesAndMail) {
    world.Run(5);
    player.Tap("MainTabView/ChatRoomButton");
    player.WaitFor("ChatRoomView");
    player.SetFault({.cut = true});
    world.Run(75);
    player.OnServer([](Player& stored) {
        // Another player who has logged in speaks in this player's channel while this one is cut
        // off, so the line can only arrive with the new session.
        for (const auto& [id, other] : stored.server.Players()) {
            if (id == stored.role.id || !other.HasLoggedIn()) continue;
            stored.server.Answer(
                {id, WireName<Chat_WorldChat>(),
                 KivUtils::O2D(Chat_WorldChat{.channelId = stored.role.chatChannel, .content = "错过的话"})});
            break;
        }
        // Emptied first, so that older mail can't be mistaken for the one sent next.
        stored.file.mail.clear();
        stored.Send({.title = "错过的信", .expireAt = NowMs() + 1'000'000}, {{ItemType::Gold, 0, 5}});
    });
    player.SetFault({});
    player.WaitFor("worldScrollContainer/错过的话", 30);
    player.WaitUntil([] {
        return !OutGameClient::Instance().MailList.empty() &&
               OutGameClient::Instance().MailList.back().title == "错过的信";
    });
}

}  // namespace
