// The test player shops against the real server: the shop tab, the offer popups, and the shell game.
#include <gtest/gtest.h>

#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Web/Faults.h"
#include "Framework/Settings.h"
#include "Framework/Signals.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/Offers.h"
#include "OutGame/OutGameClient.h"
#include "Platform/DesktopSdk.h"
#include "Screens/Common/Goods.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Lobby/LobbyPage.h"
#include "Screens/Lobby/LobbyTabMenuView.h"
#include "Screens/Shop/GrowingPackage.h"
#include "Screens/Shop/MythOpenPopup.h"
#include "Screens/Shop/OnlyShopCenterPopup.h"
#include "Screens/Shop/Presents.h"
#include "Screens/Shop/ShopTabView.h"
#include "Screens/Shop/ShopVIPPopup.h"
#include "Server/GameServer.h"
#include "Server/Publisher.h"
#include "Support/LookCheck.h"
#include "Support/TestPlayer.h"

namespace {

using Lines = std::vector<std::string>;

// Plays purchases through the interface and then compares what the screen shows with what the role
// owns. GoogleTest builds a fresh fixture for each test, so no state passes between tests, and the
// world is declared before the player because the player is built on it and has to go first. A
// test sets up the role, opens the shop or a popup, taps nodes by path, confirms the payment and
// collects the rewards. Client state is reached through Do and server state through OnServer.
// Counts are taken before a purchase and compared as differences, so the starting balance does not
// matter.
struct ShopTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    ShopTest() {
        // Payments and videos then stop at a PublisherSheet, which lets a test confirm, cancel or
        // back out, and lets it prove by the sheet's absence that no payment was started.
        player.Do([] { Settings<DesktopSdkSettings>().showsSheets = true; });
    }

    int Count(int item) { return player.Role().GetItemCount(item); }
    // Asks the client for the game's clock in seconds, the unit in which a trigger's
    // lastTriggeredTime is stored.
    int64_t Now() {
        return player.Do([] { return ResetCalculator::Now().UnixSeconds(); });
    }
    template <class Record>
    void OpenPopup(Record record) {
        // The task is detached because the test goes on to use the popup instead of awaiting it.
        // Borrowing the record is fine, as Open is called before Do returns.
        player.Do([&] { Open(record).Detach(); });
    }
    void OpenShop(const char* section = "topRoot") {  // Scrolls to that node.
        player.Do(Lobby::MoveToShop);
        // The tab has to exist before the next step, which dereferences the result of Find at
        // once. The second wait gives the detached scroll time to finish, so that later taps meet
        // nodes at rest.
        world.Run(0.5);
        player.Do([=] {
            ShopTabView& tab = *CanvasRoot::Views().Find<ShopTabView>();
            tab.MoveScroll(tab.GetLocalPosition(*tab.node.FindBelow(section)).y).Detach();
        });
        world.Run(0.5);
    }
    // Needs an open PublisherSheet. The goods arrive only afterwards, so callers follow it with
    // TakeRewards or another wait.
    void Pay() { player.Tap("PublisherSheet/confirmButton"); }
};

// ---- the shop tab ---------------------------------------------------------------------------------------------------

TEST_F(ShopTest, GoldPurchaseIsConfirmedAtTheDailyPrice) {
    // The 20 comes back as the label -20%, and the 7 as the ×7 in the confirmation and as the
    // number of points gained.
    player.EditRole([](GDRole& role) { role.dailyShop = {{2005, 20, ItemType::MythPoint, 0, 7}}; });
    // One short of the price of 600: the confirmation still opens, but with its lock panel, and
    // its button answers with a toast instead of buying.
    player.SetItemCount(ItemType::Gold, 599);
    const int points = Count(ItemType::MythPoint);
    OpenShop("dailyFreeReddot");
    EXPECT_EQ(player.Text("dailyProductViews/discountRoot"), "-20%");

    player.Tap("dailyProductViews/600");
    player.WaitFor("BuyCheckPopup/buttonView/lockPanel");
    EXPECT_EQ(player.Text("BuyCheckPopup/nameText"), "神话点数 ×7");
    player.Tap("BuyCheckPopup/buttonView");
    player.WaitFor("ToastView");
    EXPECT_TRUE(player.Sees("BuyCheckPopup")) << "a refusal leaves it open";
    player.Back();
    // The refused popup has to be gone, or the next wait could find it instead of the one opened
    // with enough gold.
    player.WaitUntilGone("BuyCheckPopup");

    // Exactly the price is enough, so the lock panel has to be absent this time.
    player.SetItemCount(ItemType::Gold, 600);
    player.Tap("dailyProductViews/600");
    player.WaitFor("BuyCheckPopup/buttonView");
    EXPECT_FALSE(player.Sees("BuyCheckPopup/buttonView/lockPanel"));
    player.Tap("BuyCheckPopup/buttonView");
    player.WaitFor("LobbyPage/topGoodsView/GoodsView#1/0");
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::MythPoint), points + 7);
    EXPECT_FALSE(player.Sees("BuyCheckPopup"));

    // The offer can be bought once: it stays in place, marked as completed, and a further tap on
    // it opens no confirmation.
    EXPECT_TRUE(player.Sees("dailyProductViews/completedRoot"));
    player.Tap("dailyProductViews/600");
    world.Run(1);
    EXPECT_FALSE(player.Sees("BuyCheckPopup"));
    EXPECT_EQ(player.LookFaults(), Lines{});
}

TEST_F(ShopTest, FirstGoldCardIsFreeThenForVideosThenForDiamonds) {
    const int gold = Count(ItemType::Gold);
    // A tap on the gold in the top bar leads to the gold section of the shop, which the check
    // below confirms by comparing the scroll position with the section's node, to within one unit.
    player.Tap("LobbyPage/topGoodsView/GoodsView#1");
    world.Run(1);
    player.Do([] {
        ShopTabView& tab = *CanvasRoot::Views().Find<ShopTabView>();
        EXPECT_NEAR(tab.scrollRect.content.AnchoredPosition().y,
                    tab.GetLocalPosition(*tab.node.FindBelow("goldCursorRoot")).y, 1);
    });
    EXPECT_TRUE(player.Sees("freeGoldReddot"));
    player.Tap("goldProductViews/freeButton");
    player.TakeRewards();
    EXPECT_FALSE(player.Sees("freeGoldReddot"));

    player.Tap("goldProductViews/免费 2/2");
    player.WaitFor("PublisherSheet");
    player.Back();  // A video that is skipped gives nothing.
    player.WaitUntilGone("PublisherSheet");
    world.Run(0.3);  // Until then, the button takes a tap for the second half of a double tap.
    // The first round still finds 2/2, which shows that the skipped video did not use up a turn.
    // The second finds 1/2.
    for (const char* button : {"goldProductViews/~2/2", "goldProductViews/~1/2"}) {
        player.Tap(button);
        // Nobody backs out now, so the video plays to its end before the reward opens, hence the
        // longer limit of 60.
        player.WaitFor("RewardResultPopup", 60);
        player.TakeRewards();
    }
    // The free card gives 300 and each of the two watched videos 500, so the gain is 1300. A
    // reward for the skipped video would make it 1800.
    EXPECT_EQ(Count(ItemType::Gold), gold + 300 + 2 * 500);
    // With the free turn and both videos used, the same card shows its price of 20.
    EXPECT_EQ(player.Text("goldProductViews/ShopProductView#0/buyButton"), "20");
}

TEST_F(ShopTest, DailyShopIsDrawnAgainForDiamondsAndRenewedAtMidnight) {
    const int diamonds = Count(ItemType::Diamond);
    OpenShop();
    player.Tap("dailyFreeProductView/freeButton");
    player.TakeRewards();
    player.WaitFor("dailyFreeProductView/adsButton");
    player.Tap("costResetButton");
    player.WaitFor("costResetButton/~4/5");
    // The free gift brings 20 diamonds and the new draw costs 20, so the balance returns to its
    // start. Either of them going missing alone would shift it.
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 20 - 20);

    // A whole day passes midnight whatever the hour at which the test began. The client notices
    // the change with a delay, so the wait may last up to 150. Afterwards the gift is free again
    // and the counter is back from 4/5 to 5/5.
    world.MoveClock(TimeSpan::Days(1));
    player.WaitFor("dailyFreeProductView/freeButton", 150);
    EXPECT_TRUE(player.Sees("costResetButton/~5/5"));
}

TEST_F(ShopTest, UsedUpVideoResetPlaysNoVideo) {
    // Two resets are already used, which the button shows as 0/2 left.
    player.EditRole([](GDRole& role) { role.dailyShopAdsResetCount = 2; });
    OpenShop();
    player.Tap("adsResetButton/~0/2");
    // The refusal has to come before any video starts: the toast is due within 2, and no sheet may
    // be open by then.
    player.WaitFor("ToastView/今天的视频次数用完了", 2);
    EXPECT_FALSE(player.Sees("PublisherSheet"));
}

TEST_F(ShopTest, SlowResetIsPaidOnceByAnImpatientPlayer) {
    OpenShop();
    const int diamonds = Count(ItemType::Diamond);
    // Slows the connection by 1.5 seconds of real time, so the first reset may still be unanswered
    // when the player leaves the tab and comes back.
    player.SetFault({.delay = RealSeconds(1.5)});
    player.Tap("costResetButton");
    for (const char* tab : {"战斗", "商店"}) player.Tap(fmt::format("LobbyTabMenuView/{}", tab));
    if (player.Sees("costResetButton/~5/5")) player.Tap("costResetButton");  // It seems to have failed.
    // Leaves time for the late answers to both taps. Only then does a difference of exactly 20
    // prove that the second tap cost nothing.
    world.Run(8);
    EXPECT_EQ(Count(ItemType::Diamond), diamonds - 20);
}

TEST_F(ShopTest, ConfirmationClosesWhenTheDailyShopIsRenewed) {
    player.EditRole([](GDRole& role) { role.dailyShop = {{2005, 20, ItemType::MythPoint, 0, 77}}; });
    OpenShop("dailyFreeReddot");
    player.Tap("dailyProductViews/600");
    // A plain refresh within the same day must leave the confirmation open. Only the new day,
    // which replaces the offer being confirmed, may close it.
    player.Do(Lobby::Refresh);
    world.Run(1);
    EXPECT_TRUE(player.Sees("BuyCheckPopup"));
    world.MoveClock(TimeSpan::Days(1));
    player.WaitUntilGone("BuyCheckPopup", 150);
}

TEST_F(ShopTest, RelicBoxTakesAKeyWithoutConfirmation) {
    player.SetItemCount(ItemType::RelicKey, 1);
    player.Do(Lobby::MoveToFishPool);
    world.Run(1);
    EXPECT_TRUE(player.Sees("relicReddot"));
    // Looking at the odds comes first, to show that it neither opens the box nor gets in the way
    // of the key button.
    player.Tap("BoxShopView/oddsButton");
    player.Tap("RelicProbilityPopup/close");
    player.Tap("BoxShopView/keyButton");
    // The button shows keys held over keys needed, so 0/1 means that the one key was spent. The
    // red dot goes out with it.
    player.SkipRevealsUntil("BoxShopView/keyButton/~0/1");
    EXPECT_FALSE(player.Sees("relicReddot"));

    player.SetItemCount(ItemType::RelicKey, 4);
    // Announces the changed count to the views, after which the button has to show all four keys
    // against a need of one.
    player.Do([] { GoodsParam{ItemType::RelicKey}.OnRefresh(); });
    EXPECT_EQ(player.Text("BoxShopView/keyButton"), "4/1");
}

TEST_F(ShopTest, CashUnlocksTheNextStepAndTheFirstPurchaseBonus) {
    OpenShop();
    player.Tap("shopTips");
    player.Tap("FirstPurchasePopup/shopButton");
    player.WaitUntilGone("FirstPurchasePopup");
    // The second growth package stays hidden until the first is bought. After the purchase the
    // first disappears and the second takes its place, while the third still waits.
    EXPECT_FALSE(player.Sees("PackageShopView/成长礼包二"));

    const int scrolls = Count(ItemType::Scroll);
    player.Tap("PackageShopView/12元");
    // A cancelled payment ends in a failure toast and leaves the scrolls untouched, and the same
    // button can be used again.
    player.Tap("PublisherSheet/cancelButton");
    player.WaitFor("ToastView/购买失败");
    EXPECT_EQ(Count(ItemType::Scroll), scrolls);

    world.Run(0.3);  // Until then, the button takes a tap for the second half of a double tap.
    player.Tap("PackageShopView/12元");
    Pay();
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Scroll), scrolls + 80);
    EXPECT_FALSE(player.Sees("PackageShopView/成长礼包一"));
    EXPECT_TRUE(player.Sees("PackageShopView/成长礼包二"));
    EXPECT_FALSE(player.Sees("PackageShopView/成长礼包三"));

    player.Tap("shopTips");
    player.Tap("FirstPurchasePopup/getButton");
    // Two popups mean that the reward has opened over the bonus popup. Once the upper one is
    // hidden, the bonus popup has to close by itself, and its entry in the shop disappears because
    // the bonus can be claimed once.
    player.WaitUntil([] { return CanvasRoot::Popups().GetCount() == 2; });
    player.Do([] { CanvasRoot::Popups().GetCurrent()->Hide(); });
    player.WaitUntilGone("FirstPurchasePopup");
    player.WaitUntilGone("shopTips");
}

TEST_F(ShopTest, PaymentThatOutlastsTheConnectionIsDeliveredOnceAndLeavesTheShopHidden) {
    auto cut = [&](bool on) {  // The publisher stays reachable.
        player.Do([=] {
            // The plan is consulted for connections made later, so it holds its own copy of the
            // flag. Addresses containing /publisher/ are let through, which allows the payment
            // itself to succeed.
            Service<Faults>().plan = [=](ConnectionStep, std::string_view url) {
                return Fault{.cut = on && !url.contains("/publisher/")};
            };
        });
    };
    // Counts the orders that the server still keeps for this player. An order leaves the list once
    // the client has received its goods.
    auto undelivered = [&] {
        size_t orders = 0;
        player.OnServer([&](Player& server) { orders = server.role.orderList.size(); });
        return orders;
    };
    const int diamonds = Count(ItemType::Diamond);
    OpenShop("diamondCursorRoot");
    EXPECT_TRUE(player.Sees("CurrencyShopView/+120"));
    player.Tap("diamondProductViews/6元");
    player.WaitFor("PublisherSheet");
    cut(true);
    Pay();
    // The server now knows of the payment but cannot reach the client. It is an ASSERT because the
    // rest of the test means nothing without that order.
    ASSERT_TRUE(world.RunUntil([&] { return undelivered() == 1; }));
    player.Do([] { Lobby::TabMenu()->Data.OnClick(MainTabIndex::Battle); });  // The waiting popup blocks taps.
    world.Run(2);
    EXPECT_EQ(Count(ItemType::Diamond), diamonds);

    cut(false);
    player.TakeRewards();
    // Gives a second delivery five seconds to show itself. One would raise the gain above 240 or
    // open another reward popup.
    world.Run(5);
    // The product brings 120 diamonds plus the first-purchase bonus of 120 seen on the card as
    // +120.
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 240);
    EXPECT_EQ(undelivered(), 0u);
    EXPECT_FALSE(player.Sees("RewardResultPopup"));
    // The player had moved to the battle tab, and the late delivery must not bring the shop back.
    EXPECT_FALSE(player.Sees("ShopTabView"));
    OpenShop("diamondCursorRoot");
    // The bonus is used up for this product alone: +120 is gone, but the +380 of another one
    // remains.
    EXPECT_FALSE(player.Sees("CurrencyShopView/+120"));
    EXPECT_TRUE(player.Sees("CurrencyShopView/+380"));
}

TEST_F(ShopTest, PaymentReportedAsFailedIsDeliveredWhenItArrives) {
    std::string order;
    player.Do([&] {
        // Notes the order before failing, so that the test can later report exactly this order to
        // the server as paid.
        auto loseTheAnswer = [&](std::string id) -> Task<> {
            order = id;
            throw std::runtime_error("no answer");
            // Never reached, but it makes the lambda a coroutine. Without it the exception would
            // leave the call itself instead of being kept in the task until that is awaited.
            co_return;
        };
        SDK::Connect(Make<DesktopSdk>(PublisherBackend{.pay = loseTheAnswer}));
        Controller::Shop::BuyProduct(6001).Detach();
    });
    const int diamonds = Count(ItemType::Diamond);
    Pay();
    player.WaitFor("ToastView/购买失败");
    // The client has already given up on the purchase, yet the goods must still arrive when the
    // server hears of the payment.
    world.OnServer([&](GameServer& server) { ASSERT_TRUE(server.Paid(order)); });
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 240);
}

TEST_F(ShopTest, PurchaseEndsIfTheDailyLoginFindsItsPayment) {
    std::string order, key;
    // Signing with the server's own key makes the replaced login below acceptable to it.
    world.OnServer([&](GameServer& server) { key = server.settings.publisherKey; });
    Task<bool> purchase = player.Do([&] {
        // Copies the key, since the login can be called again later, when the lobby refreshes.
        auto login = [=](std::string name) -> Task<PublisherLogin> {
            co_return PublisherLogin{name, Publisher::SignLogin(name, key), DateTime::UtcNow().UnixSeconds()};
        };
        auto pay = [&](std::string id) -> Task<> {  // The server learns of it later.
            order = id;
            co_return;
        };
        SDK::Connect(Make<DesktopSdk>(PublisherBackend{login, pay}));
        // The purchase is returned and not detached, so that the test can ask at the end how it
        // went.
        return Controller::Shop::BuyProduct(6001);
    });
    const int diamonds = Count(ItemType::Diamond);
    Pay();
    player.WaitUntil([&] { return !order.empty(); });
    world.OnServer([&](GameServer& server) {
        // The payment is booked while the server treats the player as offline, which leaves it to
        // the refresh below to find it.
        server.WhileOffline(*server.Find(player.Role().id), [&] { ASSERT_TRUE(server.Paid(order)); });
    });
    player.Do([] { Lobby::Page()->RefreshPlayerData().Detach(); });
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 240);
    // The purchase was still waiting for its goods. Once the login has delivered them, it has to
    // finish as a success and not stay pending.
    EXPECT_TRUE(purchase.Succeeded());
}

TEST_F(ShopTest, PackageWithAnOwnedUnitAsksFirst) {
    // Unit 4001 belongs to the first package, so buying that package has to raise a question. No
    // leads to no payment, and yes leads to the sheet.
    player.EditRole([](GDRole& role) { role.AddUnit(4001, 1); });
    OpenShop();
    player.Tap("unitPackage1View/buyButton");
    player.Tap("SystemPopup/noButton");
    world.Run(1);
    EXPECT_FALSE(player.Sees("PublisherSheet"));
    player.Tap("unitPackage1View/buyButton");
    player.Tap("SystemPopup/yesButton");
    player.Tap("PublisherSheet/cancelButton");

    // Nothing in the second package is owned yet, so its sheet opens without a question.
    player.Tap("unitPackage2View/buyButton");
    player.WaitFor("PublisherSheet");
}

// ---- offers ---------------------------------------------------------------------------------------------------------

TEST_F(ShopTest, PushedPackageOpensAndClosesWhenBought) {
    // Without older triggers, the offer pushed by the server is the one that opens, and it does so
    // without a tap.
    player.EditRole([](GDRole& role) { role.shopTriggers.clear(); });
    const int points = Count(ItemType::MythPoint);
    player.OnServer([](Player& server) { server.Offer(EShopTriggerType::NewMyth); });
    player.WaitFor("ShopNewPresentPopup/~可购 1/1");
    world.Run(1);
    EXPECT_EQ(player.LookFaults(), Lines{});

    player.Tap("ShopNewPresentPopup/12元");
    Pay();
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::MythPoint), points + 60);
    EXPECT_FALSE(player.Sees("ShopNewPresentPopup"));
}

TEST_F(ShopTest, TriggeredPackagesArePagedSeenBoughtAndExpire) {
    constexpr int Day = 86'400;  // The duration of all but 8005, which lasts two.
    player.EditRole([now = Now()](GDRole& role) {
        // Each entry ends with its start time. 8001 began a day less 600 seconds ago, so it has
        // 600 seconds left. 8003 began exactly a day ago and is already over. 8401 is live but
        // gets no page here, which leaves 8005, 8002 and 8001, in that order.
        role.shopTriggers = {
            {8001, 0, now - Day + 600}, {8005, 0, now}, {8401, 0, now}, {8002, 0, now}, {8003, 0, now - Day}};
    });
    auto seen = [&](int id) { return player.Role().HasCustomData(fmt::format("shopTriggerReddot_{}", id)); };
    // Returns the id of the page whose centre lies on its parent's centre, or 0 if there is none.
    // The second beforehand lets the carousel stop sliding.
    auto pageInView = [&] {
        world.Run(1);
        return player.Do([] {
            for (auto* page : CanvasRoot::Popups().GetCurrent()->node.GetAllBelow<ShopNewPresentPopup>())
                if (page->IsShow() &&
                    std::abs(page->node.WorldCenter().x - page->ParentView()->node.WorldCenter().x) < 0.01f)
                    return page->Data.TableData->Id;
            return 0;
        });
    };
    player.Do(Lobby::Refresh);
    player.Tap("triggerShopButton");
    EXPECT_EQ(pageInView(), 8005);
    // Only the page in view counts as seen, so the others keep the red dot on the right arrow lit.
    EXPECT_TRUE(seen(8005) && !seen(8002));
    EXPECT_TRUE(player.Sees("RightBtnReddot"));
    EXPECT_FALSE(player.Sees("carousel/left"));

    player.Tap("carousel/bar/升级贺礼");
    EXPECT_EQ(pageInView(), 8002);
    auto offerFirst = [&](bool live) {
        // Index 1 is 8005 in the list above. A start time of 0 makes it long expired, and the
        // current time makes it live again.
        player.EditRole([=, now = Now()](GDRole& role) { role.shopTriggers[1].lastTriggeredTime = live ? now : 0; });
    };
    // The first page disappears and then returns. Both times the player has to stay on 8002,
    // although its position in the row changes.
    for (bool live : {false, true}) {
        offerFirst(live);
        player.Do([] { EventManager::emit(GlobalSignal::Event_TimeLimitPresent_Refresh); });
        EXPECT_EQ(pageInView(), 8002) << "another offer has ended or begun";
    }
    for (bool live : {false, true}) {
        player.Back();
        player.WaitUntilGone("ShopTriggerPackagePopup");
        offerFirst(live);
        player.Tap("triggerShopButton");
        EXPECT_EQ(pageInView(), live ? 8005 : 8002) << "it opens at the first page";
    }
    player.Tap("carousel/right");
    EXPECT_EQ(pageInView(), 8002);
    player.Tap("carousel/right");
    EXPECT_EQ(pageInView(), 8001);
    EXPECT_TRUE(seen(8002) && seen(8001));
    EXPECT_FALSE(player.Sees("carousel/right"));

    // The 600 seconds that 8001 had left are over, so its page goes and the view falls back to the
    // first one.
    world.MoveClock(TimeSpan::Seconds(600));
    EXPECT_EQ(pageInView(), 8005) << "the page in view has expired";
    player.Tap("carousel/right");
    EXPECT_EQ(pageInView(), 8002);
    // 8002 is the second page, hence #1. Buying it leaves 8005 alone, without a right arrow, and
    // buying that closes the whole popup.
    player.Tap("ShopNewPresentPopup#1/btnBuy");
    Pay();
    player.TakeRewards();
    EXPECT_EQ(pageInView(), 8005);
    EXPECT_FALSE(player.Sees("carousel/right"));

    player.Tap("ShopNewPresentPopup/btnBuy");
    Pay();
    player.TakeRewards();
    EXPECT_FALSE(player.Sees("ShopTriggerPackagePopup"));
}

TEST_F(ShopTest, WeeklyMythClosesItsCentreWhenBoughtOrOver) {
    const int myth = player.Role().weekShop.weekMythId;
    player.EditRole([myth](GDRole& role) {
        role.shopTriggers.clear();
        role.units.erase(myth);  // Else the purchase would ask first.
    });
    player.Tap("weeklyMythButton");
    player.Tap("MythOnlyPresent/btnBuy");
    Pay();
    player.SkipRevealsUntil("RewardResultPopup");
    EXPECT_FALSE(player.Sees("ShopNewPresentPopup")) << "it waits for the last reward";
    player.TakeRewards();
    world.Run(1);
    EXPECT_TRUE(player.Role().IsUnitOwned(myth));
    EXPECT_FALSE(player.Sees("OnlyShopCenterPopup"));

    player.Tap("ShopNewPresentPopup/close");  // A new myth triggers this package.

    // Forgets the purchase, so that the offer can be opened again and this time end with its week
    // instead of a sale.
    player.EditRole([](GDRole& role) { role.shopProducts.clear(); });
    OpenPopup(OnlyShopCenterParam{});
    player.WaitFor("MythOnlyPresent/btnBuy");
    world.MoveClock(TimeSpan::Days(7));
    player.WaitUntilGone("OnlyShopCenterPopup", 2);
}

TEST_F(ShopTest, SubscriptionRunsRenewsAndEnds) {
    // Serves for the first purchase and for the renewal, since both use the same button.
    auto buy = [&] {
        player.Tap("vipProductView/buyButton");
        Pay();
        player.TakeRewards();
    };
    OpenPopup(ShopVIPParam{});
    buy();
    EXPECT_TRUE(player.Do([] { return OutGameClient::Role().HasVIP(); }));
    EXPECT_TRUE(player.Sees("vipProductView/stamp"));
    EXPECT_TRUE(player.Sees("vipProductView/~29天"));
    EXPECT_FALSE(player.Sees("vipProductView/buyButton"));
    // The two subscriptions are independent: owning one leaves the other for sale.
    EXPECT_TRUE(player.Sees("vvipProductView/buyButton"));

    // Finds the edge of the renewal period: after 24 days there is still no button, and one day
    // later it is back with a tag saying 5 days.
    world.MoveClock(TimeSpan::Days(24));
    world.Run(130);  // The lobby logs in again after midnight.
    EXPECT_FALSE(player.Sees("vipProductView/buyButton"));
    world.MoveClock(TimeSpan::Days(1));
    player.WaitFor("vipProductView/renewalTagObj/5天");
    buy();
    EXPECT_TRUE(player.Sees("vipProductView/~37天"));

    // One day more than the 37 shown, so the subscription is over. The button now offers a new
    // purchase, without the renewal tag.
    world.MoveClock(TimeSpan::Days(38));
    player.WaitUntilGone("vipProductView/stamp");
    EXPECT_TRUE(player.Sees("vipProductView/buyButton"));
    EXPECT_FALSE(player.Sees("vipProductView/renewalTagObj"));
}

TEST_F(ShopTest, GrowingPackageIsTakenStepByStep) {
    int endings = 0;
    // Counts how often the end of the package is announced. It has to stay at 0 through all ten
    // steps and reach 1 after the last.
    Subscription listening =
        player.Do([&] { return EventManager::Of(GlobalSignal::Event_BuyLinkPackage).Subscribe([&] { ++endings; }); });
    const int diamonds = Count(ItemType::Diamond);
    OpenPopup(GrowingPackageParam{});
    // Steps are taken in order, so the third card refuses while the first is still unclaimed.
    player.Tap("GrowingItemView#2/price");
    player.WaitFor("ToastView/请先领取前面的奖励");

    for (int step = 0; step < 10; ++step) {
        SCOPED_TRACE(step);
        std::string card = fmt::format("GrowingItemView#{}", step);
        bool isPaid = player.Text(card + "/price").starts_with("¥");
        // Every third card costs money: steps 2, 5 and 8. The other seven are free and carry no
        // lock.
        EXPECT_EQ(isPaid, step % 3 == 2);
        EXPECT_EQ(player.Sees(card + "/LockRoot"), isPaid);
        EXPECT_EQ(endings, 0);
        player.Tap(card + "/price");
        world.Run(0.3);  // Else it would be a double tap, because the payment's button opens under the finger.
        if (isPaid) Pay();
        player.TakeRewards();
        world.Run(2);
        EXPECT_EQ(player.Sees(card + "/CompleteRoot"), step < 9) << "after the last step the host takes over";
    }
    EXPECT_EQ(endings, 1);
    // The ten steps bring 480 diamonds in all. A step credited twice or left out would change the
    // sum if it gives diamonds.
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 20 + 60 + 300 + 100);
    // The handler writes to a local variable, so it is ended before that goes out of scope, and
    // inside the client, where it was begun.
    player.Do([&] { listening.End(); });
}

// ---- the shell game -------------------------------------------------------------------------------------------------

TEST_F(ShopTest, ShellGameOpensThePickedCupAndRestoresTheClock) {
    auto timeScale = [] { return Loop().TimeScale(); };
    const MythOpenParam myth = player.Do(MythOpenParam::Example);
    OpenPopup(myth);
    // Leaves while the clock runs more than three times as fast, the moment at which a forgotten
    // reset would show. Back must not close the popup, because the skip button is used right after
    // it.
    player.WaitUntil([&] { return timeScale() > 3; });
    player.Back();
    player.Tap("MythOpenPopup/skipButton");
    player.WaitUntilGone("MythOpenPopup");
    EXPECT_EQ(player.Do(timeScale), 1);

    // Tries both outer cups, as the chosen one has to hold the myth wherever it stands.
    for (int slot : {0, 2}) {
        OpenPopup(myth);
        player.WaitFor("selectButtons");
        EXPECT_EQ(player.Do(timeScale), 1);
        player.Tap(fmt::format("selectButtons/ButtonView#{}", slot));
        world.Run(1.2);
        player.Do([&] {
            Node& cups = *CanvasRoot::Popups().GetCurrent()->node.FindBelow("characterRoot");
            // The cups are stored in reverse: slot 0 is child 2 and slot 2 is child 0. The sign of
            // x confirms that the right one was found, since only slot 2 lies right of the centre.
            Node& cup = cups.Child(static_cast<size_t>(2 - slot));
            EXPECT_EQ(cup.Get<Animator>()->State(), "Open");
            EXPECT_EQ(cup.AnchoredPosition().x > 0, slot == 2);
            EXPECT_EQ(cup.FindBelow("characterImages")->Get<Image>()->picture,
                      Service<Assets>().Load<Picture>(myth.TableData->IconResoucePath()));
        });
        player.WaitUntilGone("MythOpenPopup");
    }
}

}  // namespace
