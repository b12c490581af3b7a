// The test player meets the lobby's offers, the daily luck and the pushed notices, and stays while the calendar turns.
#include <gtest/gtest.h>

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/NetPlayer.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Shops.h"
#include "Framework/Settings.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "OutGame/Offers.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/OutGameNotiHandler.h"
#include "Platform/DesktopSdk.h"
#include "Rpc/Sender.h"
#include "Screens/Activities/Notices.h"
#include "Screens/Common/CurrencyEffect.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Shop/TriggeredPacakagePopup.h"
#include "Server/GameServer.h"
#include "Session/InGame.h"
#include "Support/TestPlayer.h"

namespace {

using Lines = std::vector<std::string>;
// The first number is the ShopTrigger row that OfferSkin puts into the record. Buying it gives the
// skin to the unit, and the skin's number also ends the node name VideoSkill_14006 that the tests
// wait for. The last two are shop products whose end dates the subscription test reads.
constexpr int SkinProduct = 8401, Skin = 14006, SkinUnit = 4006, Vip = 7001, VVip = 7002;

struct OffersTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    OffersTest() {
        // The server's record starts without triggers and stored offers, so an offer that a test
        // meets is one that it made itself. The restart below logs in with this emptied record.
        player.OnServer([](Player& server) { server.role.shopTriggers.clear(), server.file.offers.clear(); });
        // At 20:00 this moves the clock by 4 + 12 hours, to noon of the next day. Whatever the
        // hour the world starts with, no day ends during a test unless the test moves the clock
        // there.
        world.MoveClock(player.Do(ResetCalculator::GetRemainThisDay) + TimeSpan::Hours(12));  // Far from midnight.
        Restart();
    }

    int Count(int item) { return player.Role().GetItemCount(item); }
    DateTime Now() { return player.Do(ResetCalculator::Now); }
    void Restart() {
        player.Restart();
        player.WaitForLobby();
    }
    // The pause comes first, so that a popup that has just opened is judged at rest. Comparing
    // with an empty list prints the faults themselves when the check fails.
    void ExpectGoodLooks() {
        world.Run(0.6);
        EXPECT_EQ(player.LookFaults(), Lines{});
    }
    // Replaces all triggers by this one, which starts at the present moment. The time is read in
    // the capture, before the edit runs, because Now makes a call to the player of its own.
    void OfferSkin() {
        player.EditRole([now = Now()](GDRole& role) { role.shopTriggers = {{SkinProduct, 0, now.UnixSeconds()}}; });
        player.Do(Lobby::Refresh);
    }
    void EndSkinScheduleIn(TimeSpan span) {
        player.Do([=] {
            int id = Table::ShopTrigger::Get(SkinProduct)->ScheduleId;
            // Changes the loaded table row itself, so whoever reads this schedule from the table
            // sees the new end. The span counts from the moment at which this runs on the client.
            const_cast<Table::Schedule*>(Table::Schedule::Get(id))->EndDate = ResetCalculator::Now() + span;
            Lobby::Refresh();
        });
    }
    // Takes the step from zero: for EQuest::Login, step 0 is the banner for 3 days and step 1 the
    // one for 7. The quest travels as a plain number, so a test can also push one that the enum
    // doesn't name.
    void PushAchievement(EQuest what, int step) {
        player.OnServer([=](Player& server) {
            server.server.Push(server.role.id, AchievementNotify{static_cast<int>(what), step});
        });
    }
    // Notices come from the studio's account server, which has no stand-in. The window is in seconds from now.
    void PushToast(double begins, double ends, OrderedMap<std::string, std::string> messages) {
        // The notice's times lie nine hours behind the client's clock and carry no kind. The shift
        // is the same for both ends, so the window keeps its length: 0 and 600 give ten minutes
        // that begin at once.
        DateTime now = Now() - TimeSpan::Hours(9);
        now.kind = DateTime::Kind::Unspecified;
        DBToastNoticeNoti notice{.StartTime = now + TimeSpan::Seconds(begins),
                                 .EndTime = now + TimeSpan::Seconds(ends),
                                 .Messages = std::move(messages)};
        // Hands the written notification straight to the client's handler, on the client's loop.
        // The notice is captured by reference, which is fine because Do returns only after the
        // call.
        player.Do([&] { OutGameNotiHandler::OnNotify(DBNotify::Write(notice)); });
    }
    // The texts of the banners that show within that time, in order.
    Lines WatchBanners(double seconds) {
        Lines texts;
        // The condition is used as a probe: it never becomes true, so the watch takes the whole
        // time. A text is added only when it differs from the last one, so a banner that stays for
        // many frames counts once, and so would two equal banners in a row.
        world.RunUntil(
            [&] {
                std::string text = player.Do([] {
                    auto& banner = PersistantCanvas::Instance()->Get<AchievementNoticeView>();
                    // Only a banner at its resting height counts. One that is still moving is
                    // ignored, and yields the empty text that the check below skips.
                    bool inView = banner.IsShow() && banner.node.Position().y == 950;
                    return inView ? banner.node.FindBelow("descText")->Get<Label>()->Text() : "";
                });
                if (!text.empty() && (texts.empty() || texts.back() != text)) texts.push_back(text);
                return false;
            },
            seconds);
        return texts;
    }
    // Leaves the lobby open from shortly before `midnight` until shortly after.
    void StayOver(DateTime midnight, const std::function<void()>& before) {
        // For a midnight at 00:00 the clock goes to 23:58:30. The login and `before` must fit into
        // the remaining 90 seconds, which the assertion checks; then the clock jumps over what is
        // left and the lobby runs 1.5 s into the new day. A failed assertion leaves only this
        // helper, not the test that called it.
        world.MoveClock(midnight - Now() - TimeSpan::Seconds(90));
        Restart();
        before();
        ASSERT_LT(Now(), midnight);
        world.MoveClock(midnight - Now());
        world.Run(1.5);
    }
};

// ---- the daily luck -------------------------------------------------------------------------------------------------

TEST_F(OffersTest, DailyLuckIsDrawnOnceAndCountsInABattle) {
    const int gold = Count(ItemType::Gold);
    player.EditRole([](GDRole& role) { role.relics.clear(); });  // Some give coins too.
    player.OnServer([](Player& server) {                         // Picks a seed that draws "more coins at the start".
        // Searches with the table's own draw, so the test doesn't depend on the order or the
        // weights of the rows. The search ends only if some row has this type.
        int32_t seed = 1;
        while (Table::DailyLuck::RandomOne(seed)->BuffType != ELuckBuffType::StartPoint) ++seed;
        server.server.newSeed = [=] { return seed; };
    });
    player.Tap("dailyLuckButton");
    player.Tap("DailyLuckPopup/adButton");
    player.WaitUntil([] { return OutGameClient::Role().IsDailyLuckyRewarded(); }, 60);
    // The record already holds the result here, and a refresh of the data must not draw it early:
    // the blocker stays up and activeRoot hidden until the rewards are taken.
    player.Do([] { EventManager::emit(GlobalSignal::Event_Data_Refresh); });
    world.Run(2);
    EXPECT_TRUE(player.Do(Blocker::IsShow));
    EXPECT_FALSE(player.Sees("activeRoot")) << "the result waits for the reveal";
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Gold), gold + 200);
    EXPECT_EQ(player.Text("DailyLuckPopup/dailyLuckText"), "零花钱日");
    ExpectGoodLooks();
    player.Tap("btnConfirm");
    player.WaitFor("dailyLuckButton/timeText");

    // Opened again on the same day, the popup shows the result in place of the button for the
    // video. The 40 coins that it names are the 40 that the battle below adds to StartSpawnPoint.
    player.Tap("dailyLuckButton");
    player.WaitFor("DailyLuckPopup/~硬币+40");
    EXPECT_FALSE(player.Sees("adButton"));
    player.Tap("btnConfirm");

    player.Tap("customButton");
    player.WaitForBattle();
    player.Do(
        [] { EXPECT_EQ(PlayerContainer::LocalPlayer()->Point.Get(), Table::GameConfig::Get().StartSpawnPoint + 40); });
}

TEST_F(OffersTest, DailyLuckNeedsTheWholeVideoAndTheServersConsent) {
    // With sheets shown, the video waits in PublisherSheet, where Back breaks it off. The client
    // must then close the popup without asking the server for a draw, which the unchanged record
    // proves.
    player.Do([] { Settings<DesktopSdkSettings>().showsSheets = true; });
    player.Tap("dailyLuckButton");
    player.Tap("DailyLuckPopup/adButton");
    player.WaitFor("PublisherSheet");
    player.Back();
    player.WaitFor("ToastView/看完视频才能获得奖励");
    player.WaitUntilGone("DailyLuckPopup");
    player.OnServer([](Player& server) {
        EXPECT_FALSE(server.role.IsDailyLuckyRewarded());
        // Marks the day's draw as used in the server's record, so a video that is watched to its
        // end is still refused. The popup then stays open with its button, under a toast.
        server.role.SetStatisticsToday("daily_lucky", 1);
    });

    player.Do([] { Settings<DesktopSdkSettings>().showsSheets = false; });
    // The toast of the first attempt must be gone, or the wait for the second one below would be
    // met by it at once.
    player.WaitUntilGone("ToastView");
    player.Tap("dailyLuckButton");
    player.Tap("DailyLuckPopup/adButton");
    player.WaitFor("ToastView", 60);
    EXPECT_TRUE(player.Sees("adButton"));
    player.Tap("DailyLuckPopup/close");
}

// The handler stores the draw and then ends the connection, as if the reply had been lost on its
// way. The client has to find the result in the record that it gets after reconnecting, since the
// test taps nothing more.
TEST_F(OffersTest, DailyLuckWhoseReplyWasLostShowsAfterTheReconnect) {
    world.OnServer([](GameServer& server) {
        server.On<Role_DailyLuck>([](Player& stored, const auto&) {
            stored.role.SetStatisticsToday("daily_lucky", 1);
            stored.role.dailyLuckId = 7;
            stored.server.End(stored.role.id, "lost");
        });
    });
    player.Tap("dailyLuckButton");
    player.Tap("DailyLuckPopup/adButton");
    player.WaitFor("DailyLuckPopup/activeRoot");
    EXPECT_FALSE(player.Sees("adButton"));
}

// ---- the skin and the weekly myth -----------------------------------------------------------------------------------

TEST_F(OffersTest, PushedSkinOfferIsPreviewedAndBought) {
    player.OnServer([](Player& server) {
        // More than one offer can hang on the player's level. The filter picks the one whose list
        // of levels is exactly {10}, which is the skin offer expected below.
        server.Offer(EShopTriggerType::UserLevel, [](const auto& levels) { return levels == std::vector<float>{10}; });
    });
    player.WaitFor("SkinOnlyPresent/VideoSkill_14006");
    EXPECT_EQ(player.Text("SkinOnlyPresent/skinNameText"), "冰原歌后");
    ExpectGoodLooks();

    player.Tap("SkinOnlyPresent/itemViews/ItemResourceView#0");
    // The unit's information opens without its skin preview when it is reached from the offer, and
    // Back must lead to the offer again with its video running.
    player.WaitFor("UnitInformationPopup");
    EXPECT_FALSE(player.Sees("SkinPreviewRoot"));
    player.Back();
    player.WaitFor("SkinOnlyPresent/VideoSkill_14006");

    player.Tap("SkinOnlyPresent/45元");
    player.TakeRewards();
    EXPECT_FALSE(player.Sees("SkinOnlyPresent"));
    EXPECT_EQ(player.Role().units.Get(SkinUnit)->skins, std::vector{Skin});
    EXPECT_FALSE(player.Sees("weeklyMythButton/reddot"));
}

TEST_F(OffersTest, CentreSellsTheWeeklyMythAndThenTheSkin) {
    static constexpr int myth = 5001;  // Not the skin's unit, or the second purchase would ask first.
    // The week's myth must not be owned yet, because buying an owned one asks for confirmation
    // first.
    player.EditRole([](GDRole& role) { role.units.erase(myth), role.weekShop.weekMythId = myth; });
    OfferSkin();
    player.WaitFor("weeklyMythButton/reddot");
    player.Tap("weeklyMythButton");
    player.WaitFor("skinPresentPopup/VideoSkill_14006");
    player.Tap("mythTabView");
    world.Run(1);
    player.Tap("MythOnlyPresent/btnBuy");
    player.TakeRewards();
    EXPECT_TRUE(player.Role().IsUnitOwned(myth));

    player.WaitFor("skinPresentPopup/VideoSkill_14006");  // The centre has opened again.
    // With the myth sold, the skin is the only offer left and there is no tab to choose. The
    // second purchase leaves the centre empty, so it stays closed and the lobby's button goes as
    // well.
    EXPECT_FALSE(player.Sees("mythTabView"));
    ExpectGoodLooks();
    player.Tap("skinPresentPopup/btnBuy");
    player.TakeRewards();
    EXPECT_TRUE(player.Role().IsUnitOwned(SkinUnit));
    EXPECT_FALSE(player.Sees("OnlyShopCenterPopup"));
    EXPECT_FALSE(player.Sees("weeklyMythButton"));
}

TEST_F(OffersTest, EndOfTheSkinOfferLeavesTheWeeklyMyth) {
    OfferSkin();
    EndSkinScheduleIn(TimeSpan::Seconds(10));
    player.WaitFor("weeklyMythButton/00:00:08");
    player.Tap("weeklyMythButton");
    player.WaitFor("skinPresentPopup");
    // About eight seconds of the offer are left when the centre opens, so twelve are enough for it
    // to close by itself. Nothing here taps its close button.
    player.WaitUntilGone("OnlyShopCenterPopup", 12);
    world.Run(2);
    // The button had counted down to the end of the skin. It must go on with the time of the myth,
    // not rest at zero.
    EXPECT_NE(player.Text("weeklyMythButton/remainingTimeText"), "00:00:00");
    player.Tap("weeklyMythButton");
    player.WaitFor("MythOnlyPresent/btnBuy");
    EXPECT_FALSE(player.Sees("skinTabView"));
}

TEST_F(OffersTest, PackageCardPopupClosesWithItsLastPurchase) {
    player.EditRole([](GDRole& role) { role.units.erase(role.weekShop.weekMythId); });  // Else it would ask first.
    // Detached, so that the test can go on and tap the popup while it is open. The weekly myth is
    // its only card, so one purchase empties it.
    player.Do([] { Open(TriggeredPacakageParam{Offers::WeeklyMyth()}).Detach(); });
    player.Tap("TriggeredPacakagePopup/buyButton");
    player.TakeRewards();
    EXPECT_FALSE(player.Sees("TriggeredPacakagePopup"));
    EXPECT_FALSE(player.Sees("weeklyMythButton"));
}

// ---- subscriptions and the growing package --------------------------------------------------------------------------

TEST_F(OffersTest, SubscriptionsAreOfferedForRenewalOnceADay) {
    player.Tap("vipButton");
    for (const char* button : {"vipProductView/buyButton", "vvipProductView/buyButton"}) {
        player.Tap(button);
        player.TakeRewards();
    }
    auto endOf = [&](int id) {
        return player.Do([=] { return ResetCalculator::GetEndDate(OutGameClient::Role().GetOrNewShopProduct(id)); });
    };
    const DateTime end = endOf(Vip);
    // The clock moves by a difference, so each target is written as a distance from the end. This
    // one stops 5 days and 1 hour before it, too early for a reminder; the next stops at 3 days
    // and 5 hours, which the popup rounds up to 4 days.
    world.MoveClock(end - Now() - TimeSpan::Days(5) - TimeSpan::Hours(1));
    Restart();
    world.Run(2);
    EXPECT_FALSE(player.Sees("VipRenewalPopup"));

    world.MoveClock(end - Now() - TimeSpan::Days(3) - TimeSpan::Hours(5));
    Restart();
    player.WaitFor("VipRenewalPopup/vvipHeadObj");
    EXPECT_EQ(player.Text("countdownText"), "会员还有 4 天到期");
    ExpectGoodLooks();
    player.Tap("VipRenewalPopup/close");
    player.WaitFor("VipRenewalPopup/vipHeadObj");
    EXPECT_EQ(player.Text("totalText"), "续费共可获得 1290 钻石");
    player.Tap("VipRenewalPopup/30元续费");
    player.TakeRewards();
    EXPECT_FALSE(player.Sees("VipRenewalPopup"));
    // The renewal adds its 33 days to the old end, not to the day of purchase, so the days that
    // were left aren't lost.
    EXPECT_EQ(endOf(Vip), end.AddDays(33));

    // The VVip reminder was only closed, not answered by a purchase, yet a second login on the
    // same day must not bring it back.
    Restart();
    world.Run(2);
    EXPECT_FALSE(player.Sees("VipRenewalPopup"));

    // A later day, on which only VVip is about to end, since Vip was renewed. The 30 seconds round
    // up to 1 day, and the popup must close by itself when they are over.
    world.MoveClock(endOf(VVip) - Now() - TimeSpan::Seconds(30));
    Restart();
    player.WaitFor("VipRenewalPopup/会员还有 1 天到期");
    player.WaitUntilGone("VipRenewalPopup");
    EXPECT_FALSE(player.Do([] { return OutGameClient::Role().HasVVIP(); }));
}

TEST_F(OffersTest, GrowingPackageIsATabUntilItsTimeEnds) {
    const int diamonds = Count(ItemType::Diamond);
    player.Tap("vipButton");
    player.WaitFor("RightBtnReddot");
    player.Tap("carousel/right");
    world.Run(1);
    player.Tap("GrowingItemView#0/price");
    player.TakeRewards();
    player.WaitFor("GrowingItemView#0/CompleteRoot");
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 20);
    player.Tap("SpecialShopCenterPopup/close");

    player.Tap("vipButton");
    player.Tap("carousel/bar/步步有礼");
    world.Run(1);
    // The package ends while its own page is in view. The carousel must drop the page and its
    // arrows, since one page is left, and the purchase below proves that this page can be used.
    world.MoveClock(player.Do([] { return OutGameClient::Role().linkShop.front().GetEndDate(); }) - Now());
    player.WaitUntilGone("carousel/bar/步步有礼", 2);
    EXPECT_FALSE(player.Sees("carousel/left") || player.Sees("carousel/right"));
    player.Tap("vipProductView/buyButton");
    player.TakeRewards();
}

// ---- notices --------------------------------------------------------------------------------------------------------

TEST_F(OffersTest, NoticesOfABattleShowInTheLobbyOneAtATime) {
    // One point short of the next level, so that the end of the battle brings a LevelUpPopup to
    // the lobby, to compete with the banners and the other popups.
    player.EditRole([](GDRole& role) { role.exp = Table::UserLevel::GetNeedExp(role.lv) - 1; });
    player.Tap("customButton");
    player.WaitForBattle();
    PushAchievement(EQuest::Login, 0);
    // Four notices give three banners. The number without a quest shows nothing, and step 8 shows
    // the quest's bare title without a count of days. None may appear during the battle.
    PushAchievement(static_cast<EQuest>(9999), 0);
    PushAchievement(EQuest::Login, 8);
    PushAchievement(EQuest::Login, 1);
    PushToast(0, 600, {{"default", "即将维护"}});
    EXPECT_EQ(WatchBanners(8), Lines{});
    player.WaitFor("ToastNoticeView/即将维护");  // The strip is above every scene.

    player.Do([] { InGameController::Instance()->GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave}); });
    player.Tap("GameResultPopup/closeButton");
    Lines banners = WatchBanners(20);
    banners.resize(3);  // The battle may have earned more.
    EXPECT_EQ(banners, (Lines{"累计登录 3 天", "登录天数", "累计登录 7 天"}));
    player.WaitFor("ToastNoticeView/即将维护");

    Lines popups;
    // Closes whatever popup is in front every three seconds and notes its name. At no look may two
    // be open at once, and the level-up must come exactly once among them.
    for (int i = 0; i < 6; ++i, world.Run(3)) {
        player.Do([&] {
            ViewBase* popup = CanvasRoot::Popups().GetCurrent();
            if (!popup) return;
            EXPECT_EQ(CanvasRoot::Popups().GetCount(), 1);
            popups.emplace_back(popup->Type().name);
            popup->Hide();
        });
    }
    EXPECT_EQ(std::ranges::count(popups, "LevelUpPopup"), 1);
}

TEST_F(OffersTest, PackageThatEndsBehindAnotherPopupIsNotAnnounced) {
    player.Tap("questButton");
    player.WaitFor("QuestPopup");
    player.OnServer([](Player& server) { server.Offer(EShopTriggerType::NewMyth); });
    // Makes sure that the offer has reached the client before the clock passes its end. Without
    // this the test would also pass if the offer never arrived.
    player.WaitUntil([] { return !Offers::LiveTriggers().empty(); });
    world.MoveClock(TimeSpan::Days(3));
    player.Back();
    world.Run(3);
    EXPECT_FALSE(player.Sees("ShopNewPresentPopup"));
}

TEST_F(OffersTest, AchievementsOfATutorialAreDropped) {
    // The banners seen here are thrown away: this lets those of the login pass, so that they don't
    // mix with the ones pushed below.
    WatchBanners(10);
    player.Do([] { Controller::InGame::skipAchiveNotice() = true; });
    PushAchievement(EQuest::Login, 0);
    // Gives the first notice time to arrive while the flag is set. It must be dropped, not kept
    // for later, so only the second shows once the flag is cleared.
    world.Run(0.5);
    player.Do([] { Controller::InGame::skipAchiveNotice() = false; });
    PushAchievement(EQuest::Login, 1);
    EXPECT_EQ(WatchBanners(4), Lines{"累计登录 7 天"});
}

TEST_F(OffersTest, ToastRepeatsWithinItsWindowAndIsReplacedByTheNext) {
    auto isShown = [&] {
        return player.Do([] { return PersistantCanvas::Instance()->Get<ToastNoticeView>().IsShow(); });
    };
    PushToast(0, 15, {{"default", "Hello"}, {"zh-cn", "<b>你好"}});  // Two and a half cycles of 6 s.
    world.Run(1);
    EXPECT_EQ(player.Text("ToastNoticeView/messageText"), "<b>你好");
    // The looks fall at 4, 7, 10, 13 and 16 s. Each cycle shows the text in its first half and
    // hides it in the second. At 16 s the window is over, but the third cycle runs on to 18 s, so
    // the view is still open; at 19 s it is closed.
    for (bool visible : {false, true, false, true, false}) {
        world.Run(3);
        EXPECT_TRUE(isShown());
        EXPECT_EQ(player.Sees("ToastNoticeView/messageText"), visible);
    }
    world.Run(3);
    EXPECT_FALSE(isShown());

    struct Case {
        double begins, ends;
        const char* language;
        bool shows;
    };
    for (Case next : {Case{0, 60, "default", true},
                      {1, 60, "default", false},
                      {-60, -1, "default", false},
                      {-60, 0, "default", false},
                      {0, 60, "ko", false}}) {
        // This toast replaces the one that the case before may have left and ends after one cycle
        // of 6 s. After 7 s a toast can therefore only be the second, which must have begun, not
        // have ended, and have a text that the client can use.
        PushToast(0, 1, {{"default", "first"}});
        PushToast(next.begins, next.ends, {{next.language, "second"}});
        world.Run(7);
        EXPECT_EQ(isShown(), next.shows) << next.begins << " " << next.ends << " " << next.language;
    }
}

TEST_F(OffersTest, PushedItemCountsReachTheRecordAndTheTopBar) {
    auto setGold = [&](int count) {
        player.OnServer([=](Player& server) { server.role.items[ItemType::Gold].quantity = count; });
        world.Run(2);
    };
    const int gold = Count(ItemType::Gold);
    const char* counter = "LobbyPage/topGoodsView/GoodsView#1/valueText";
    setGold(100);
    EXPECT_EQ(player.Text(counter), "100");
    setGold(150);
    EXPECT_EQ(Count(ItemType::Gold), 150);
    EXPECT_EQ(player.Text(counter), "100") << "a gain waits for the next reward popup";
    // Starts by code what a reward popup would otherwise start, and the counter catches up with
    // the record.
    player.Do([] { CurrencyEffect::RunCurrencySchedule().Detach(); });
    world.Run(2);
    EXPECT_EQ(player.Text(counter), "150");

    // A command that restores the count of the last reply must still correct the client's.
    world.OnServer([=](GameServer& server) {
        server.On<Role_SetCustomData>(
            [=](Player& stored, const auto&) { stored.role.items[ItemType::Gold].quantity = gold; });
    });
    player.Do([] { Send(Role_SetCustomData{"key", "1"}).Detach(); });
    player.WaitUntil([=] { return OutGameClient::Role().GetItemCount(ItemType::Gold) == gold; }, 2);
}

// ---- the calendar turns while the lobby is open ---------------------------------------------------------------------

TEST_F(OffersTest, NewDayRenewsTheLuckTheShopAndTheQuests) {
    // Uses up what a day allows: the free product, the draw, and points in the quests. Each must
    // be available or back at zero after midnight. It leaves the luck popup open.
    auto spendTheDay = [&] {
        player.Do(Lobby::MoveToShopTop);
        player.Tap("dailyFreeProductView/freeButton");
        player.TakeRewards();
        player.Tap("LobbyTabMenuView/战斗");
        player.Tap("dailyLuckButton");
        player.Tap("adButton");
        player.TakeRewards();
        player.WaitFor("btnConfirm");
        player.EditRole([](GDRole& role) { role.dailyQuest.point = 40; });
    };
    // One midnight after the next, so that the login in StayOver already falls on a fresh day, on
    // which nothing has been used.
    StayOver(player.Do(ResetCalculator::NextDay).AddDays(1), spendTheDay);
    EXPECT_FALSE(player.Sees("dailyLuckButton/timeText"));
    player.Tap("adButton");
    player.TakeRewards();
    player.Tap("btnConfirm");
    player.Tap("questButton");
    EXPECT_EQ(player.Text("QuestPopup/pointText"), "0");
    player.Do(Lobby::MoveToShopTop);
    player.Tap("dailyFreeProductView/freeButton");
    player.TakeRewards();
}

TEST_F(OffersTest, EveryMidnightInTheSameLobbyRenewsTheDay) {
    // There is no restart between the two rounds, so the renewal at the first midnight must also
    // prepare the one at the second.
    for (int day = 0; day < 2; ++day) {
        player.EditRole([](GDRole& role) { role.adsStaminaCount = 1; });
        world.MoveClock(player.Do(ResetCalculator::GetRemainThisDay));
        player.WaitUntil([] { return OutGameClient::Role().adsStaminaCount == 0; }, 2);
    }
}

TEST_F(OffersTest, NewWeekBringsAnotherMyth) {
    const int myth = player.Role().weekShop.weekMythId;
    // The week ends with its myth, so the end of that offer serves as the midnight to stay over.
    // The wait for a time of one minute and some seconds proves that the button still counts down
    // the old week.
    StayOver(player.Do([] { return Offers::EndDate(*Offers::WeeklyMyth()); }),
             [&] { player.WaitFor("weeklyMythButton/~00:01:"); });
    const int next = player.Role().weekShop.weekMythId;
    EXPECT_NE(next, myth);
    player.WaitFor("weeklyMythButton/剩余 6天 23小时");
    player.Tap("weeklyMythButton");
    player.Tap("MythOnlyPresent/btnBuy");
    player.TakeRewards();
    EXPECT_TRUE(player.Role().IsUnitOwned(next));
}

// A season ends at any time of day, so the pass must renew without waiting for a login.
TEST_F(OffersTest, NewSeasonRestartsThePass) {
    // A paid pass with levels reached leaves rewards unclaimed at the end of the season, and these
    // must come as exactly one mail.
    player.EditRole([](GDRole& role) { role.wavePass.isPaidWavePass = true; });
    const GDWavePass before = player.Role().wavePass;
    ASSERT_NE(player.Text("passButton/waveLevelText"), "1");
    world.MoveClock(player.Do([&] { return ResetCalculator::GetEndDate(before); }) - Now());
    world.Run(2);
    EXPECT_EQ(player.Text("passButton/waveLevelText"), "1");
    // Returns a reference to the client's own list, not a copy of it.
    const auto& mails = player.Do([]() -> auto& { return OutGameClient::Instance().MailList; });
    EXPECT_EQ(std::ranges::count(mails, "通行证奖励补发", &RMailUserMail::title), 1);

    const int gold = Count(ItemType::Gold);
    player.Tap("passButton");
    player.Tap("WavePassPage/claimFreeButton");
    player.TakeRewards();
    EXPECT_GT(Count(ItemType::Gold), gold);
    // Exactly one more than before: the pass must not renew twice when its end passes in an open
    // lobby.
    EXPECT_EQ(player.Role().wavePass.resetCount, before.resetCount + 1);
}

}  // namespace
