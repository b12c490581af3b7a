// Purchases from wherever an offer is shown, and payments that are answered late, never or more than once.
#include <gtest/gtest.h>

#include "Framework/Settings.h"
#include "Framework/Ui/Blocker.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/OutGameClient.h"
#include "Platform/DesktopSdk.h"
#include "Rpc/Sender.h"
#include "Screens/Lobby/Lobby.h"
#include "Server/GameServer.h"
#include "Support/TestPlayer.h"

namespace {

// Splits a payment into its two halves: HoldPayments replaces the publisher so that a payment
// merely leaves its id in orders, and Confirm later plays the notice with which the server learns
// of it. Between the two the server knows of no payment, which is the state these tests are about.
// The player is built from the world, so the world has to be declared first.
struct PaymentTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};
    std::vector<std::string> orders;  // Sent to the publisher, which has told the server about none of them.

    int Count(int item) { return player.Role().GetItemCount(item); }

    enum class Publisher { Answers, IsSilent, Refuses };
    // Connects a new desktop SDK whose pay function notes the id before it answers, hangs or
    // throws, so refused and silent payments count in orders too. A test may call it again to
    // change how later payments go. The publisher is captured by value because the function
    // outlives this call.
    void HoldPayments(Publisher publisher) {
        player.Do([&] {
            auto pay = [this, publisher](std::string id) -> Task<> {
                orders.push_back(id);
                // Nobody else holds this Completion, so nothing can complete it and the payment
                // stays open.
                if (publisher == Publisher::IsSilent) co_await Completion<>().Wait();
                if (publisher == Publisher::Refuses) throw std::runtime_error("cancelled");
            };
            SDK::Connect(Make<DesktopSdk>(PublisherBackend{.pay = pay}));
        });
    }
    // Takes the position in orders, not the id; at() throws if that payment was not made. A failed
    // ASSERT leaves just this lambda, so the test itself runs on.
    void Confirm(size_t order) {
        world.OnServer([&](GameServer& server) { ASSERT_TRUE(server.Paid(orders.at(order))); });
    }
    void TapDiamonds() { player.Tap("diamondProductViews/6元"); }
    // Waits until the client gives up waiting for the goods, hence the long limit. The toast must
    // be gone before returning, or the next wait for a toast could find this old one. Giving up
    // also has to release the screen.
    void WaitForNotice() {
        player.WaitFor("ToastView/~付款还没有确认", 150);
        player.WaitUntilGone("ToastView");
        EXPECT_FALSE(player.Do(Blocker::IsShow));
    }
};

constexpr int DiamondsFor6Yuan = 120;  // Doubled at the first purchase.

// ---- the lobby after a purchase -------------------------------------------------------------------------------------

TEST_F(PaymentTest, PackageBoughtFromItsAnnouncementLeavesTheLobby) {
    // With all other offers removed, the button in the lobby depends on this one package, so its
    // absence at the end shows that the purchase took it away.
    player.EditRole([](GDRole& role) { role.shopTriggers.clear(); });
    player.OnServer([](Player& server) { server.Offer(EShopTriggerType::NewMyth); });
    player.WaitFor("ShopNewPresentPopup/~可购 1/1");
    EXPECT_TRUE(player.Sees("triggerShopButton/reddot"));
    player.Tap("ShopNewPresentPopup/12元");
    player.TakeRewards();
    world.Run(1);
    EXPECT_FALSE(player.Sees("triggerShopButton"));
}

TEST_F(PaymentTest, GrowingPackageLosesItsDotWhenItEnds) {
    // Measured anew at each call, since moving the clock and restarting both change what is left.
    auto untilEnd = [&] {
        return player.Do([] { return OutGameClient::Role().linkShop.front().GetEndDate() - ResetCalculator::Now(); });
    };
    player.EditRole([](GDRole& role) { role.shopTriggers.clear(); });
    // The client starts with a minute left and shows the dot. The second move skips what remains
    // of that minute, and the running lobby has to drop the dot without another restart.
    world.MoveClock(untilEnd() - TimeSpan::Seconds(60));
    player.Restart();
    player.WaitForLobby();
    player.WaitFor("vipButton/reddot");
    world.MoveClock(untilEnd());
    player.WaitUntilGone("vipButton/reddot", 3);
}

// ---- payments without an answer -------------------------------------------------------------------------------------

TEST_F(PaymentTest, SilentPublisherBlocksTheScreenUntilTheGoodsArrive) {
    HoldPayments(Publisher::IsSilent);
    const int diamonds = Count(ItemType::Diamond);
    player.Do(Lobby::MoveToDiamond);
    TapDiamonds();
    player.WaitUntil([&] { return !orders.empty(); });
    EXPECT_TRUE(player.Do(Blocker::IsShow));
    // The pay function still hangs here, so the server's news alone must end the purchase and lift
    // the blocker.
    Confirm(0);
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 2 * DiamondsFor6Yuan);
    EXPECT_FALSE(player.Do(Blocker::IsShow));
    // A second order shows that the button works again although the first call to the publisher
    // never returned.
    TapDiamonds();
    player.WaitUntil([&] { return orders.size() == 2; });
}

TEST_F(PaymentTest, UnconfirmedPaymentFreesTheButtonAndIsDeliveredOnceWhenItArrives) {
    const int diamonds = Count(ItemType::Diamond);
    int expected = diamonds;
    player.Do(Lobby::MoveToDiamond);
    // Whether the publisher hangs or answers, the client sees no goods, and both cases must end
    // the same way.
    for (Publisher publisher : {Publisher::IsSilent, Publisher::Answers}) {
        SCOPED_TRACE(static_cast<int>(publisher));
        orders.clear();
        HoldPayments(publisher);
        TapDiamonds();
        WaitForNotice();
        // While a payment is unconfirmed, another tap asks first. Answering no must not reach the
        // publisher, so the count stays at one.
        TapDiamonds();
        player.Tap("SystemPopup/noButton");
        world.Run(1);
        EXPECT_EQ(orders.size(), 1u);

        Confirm(0);
        player.TakeRewards();
        // The doubling applies once in the whole test: the first confirmation adds 240 and each
        // later one 120. The two rounds therefore add 240 + 120 + 120 + 120 = 600, and the payment
        // after the restart makes it 720.
        expected += expected == diamonds ? 2 * DiamondsFor6Yuan : DiamondsFor6Yuan;
        // Leaves time for a second delivery of the same order to show up in the count.
        world.Run(5);
        EXPECT_EQ(Count(ItemType::Diamond), expected);
        // Nothing is unconfirmed any more, so this tap pays at once, without a question.
        TapDiamonds();
        player.WaitUntil([&] { return orders.size() == 2; });
        WaitForNotice();
        Confirm(1);
        player.TakeRewards();
        expected += DiamondsFor6Yuan;
    }

    orders.clear();
    TapDiamonds();
    player.WaitUntil([&] { return !orders.empty(); });
    player.Restart();
    player.WaitForLobby();
    player.Do(Lobby::MoveToDiamond);
    // The question appears in a restarted client as well, so the open payment is remembered beyond
    // the process that made it.
    TapDiamonds();
    player.Tap("SystemPopup/noButton");
    player.Restart();
    // The server learns of the payment while the client is still starting, so no purchase is
    // waiting for it and the lobby has to find the order by itself.
    Confirm(0);
    player.WaitForLobby();
    player.TakeRewards();
    world.Run(5);
    EXPECT_EQ(Count(ItemType::Diamond), expected + DiamondsFor6Yuan);
}

TEST_F(PaymentTest, PlayerMayTakeTheirTimeInThePaymentScreen) {
    // Uses the desktop SDK's own sheet instead of HoldPayments, so the payment stays undecided
    // until a button on the sheet is tapped.
    player.Do([] { Settings<DesktopSdkSettings>().showsSheets = true; });
    const int diamonds = Count(ItemType::Diamond);
    player.Do(Lobby::MoveToDiamond);
    TapDiamonds();
    WaitForNotice();
    player.Tap("PublisherSheet/cancelButton");
    player.WaitFor("ToastView/购买失败");

    // A payment that was cancelled is settled, so no question comes before this one. It did not
    // use up the doubling either: the sum below still expects 240.
    TapDiamonds();
    WaitForNotice();
    player.Tap("PublisherSheet/confirmButton");
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 2 * DiamondsFor6Yuan);
}

TEST_F(PaymentTest, CancelledPaymentLeavesTheEarlierOneUnconfirmed) {
    HoldPayments(Publisher::Answers);
    player.Do(Lobby::MoveToDiamond);
    TapDiamonds();
    WaitForNotice();
    HoldPayments(Publisher::Refuses);
    // Orders already holds the first payment, and each refused one is noted too, which gives 2 and
    // then 3. The question has to come back in the second round, because a refusal says nothing
    // about the first payment.
    for (size_t attempts : {2, 3}) {
        TapDiamonds();
        player.Tap("SystemPopup/yesButton");
        player.WaitFor("ToastView/购买失败");
        player.WaitUntilGone("ToastView");
        EXPECT_EQ(orders.size(), attempts);
    }
}

// The answer to another request brings the paid order a moment before the notice of its payment arrives.
TEST_F(PaymentTest, PurchaseSucceedsAlsoIfTheLobbyFindsItsOrderFirst) {
    constexpr int For6Yuan = 6001;
    HoldPayments(Publisher::Answers);
    const int diamonds = Count(ItemType::Diamond);
    bool succeeds = false;
    // Keeps the purchase as a task so the test can act while it waits. It writes to a local
    // variable, so it must finish before the test returns.
    Task<> purchase = player.Do(
        [&] { return Start([&]() -> Task<> { succeeds = co_await Controller::Shop::BuyProduct(For6Yuan); }); });
    player.WaitUntil([&] { return orders.size() == 1; });
    world.OnServer([&](GameServer& server) {
        // Marks the order as paid just before the server handles the command, so the answer to
        // that command can already carry it.
        server.beforeCommand = [&](std::string_view command) {
            if (command == "role_saveconfig") server.Paid(orders[0]);
        };
    });
    player.Do([] { Send(Role_SaveConfig{OutGameClient::Config()}).Detach(); });
    player.WaitUntil([&] {
        // Called at every check, so the lobby's search for paid orders competes with the purchase
        // that still waits for the same order.
        Controller::Shop::CompansateOrder();
        return purchase.Finished();
    });
    EXPECT_TRUE(succeeds);
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 2 * DiamondsFor6Yuan);
}

// No screen waits for the goods any more.
TEST_F(PaymentTest, PassThatIsPaidAfterARestartIsOfferedNoLonger) {
    HoldPayments(Publisher::Answers);
    auto openOffer = [&] {
        player.Tap("passButton");
        player.WaitFor("WavePassPage");
        player.WaitUntilGone("CurtainPopup");
        player.Tap("WavePassPage/buttons/paidButton");
    };
    openOffer();
    player.Tap("PremiumPassPopup/paidButton");
    player.WaitUntil([&] { return !orders.empty(); });
    player.Restart();
    player.WaitForLobby();
    // The restarted client still offers the pass, as the server has not heard of the payment. The
    // popup is left open so that the delivery has to close it and remove the button behind it.
    openOffer();
    world.Run(0.5);  // Its show animation.
    Confirm(0);
    player.TakeRewards();
    EXPECT_FALSE(player.Sees("PremiumPassPopup"));
    EXPECT_FALSE(player.Sees("WavePassPage/buttons/paidButton"));
}

TEST_F(PaymentTest, TwoPaymentsForOneProductAreDeliveredOnceEach) {
    HoldPayments(Publisher::Answers);
    const int diamonds = Count(ItemType::Diamond);
    player.Do(Lobby::MoveToDiamond);
    TapDiamonds();
    WaitForNotice();
    TapDiamonds();
    player.Tap("SystemPopup/yesButton");
    player.WaitUntil([&] { return orders.size() == 2; });
    // Confirms the newer payment first, since notices need not arrive in the order of the
    // payments.
    for (size_t order : {1, 0}) {
        Confirm(order);
        player.TakeRewards();
    }
    // Runs long enough for a waiting purchase or a repeated search to deliver something again.
    // Expected are 240 for the first delivery and 120 for the second, 360 in all, and the server
    // must keep no order.
    world.Run(70);
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 3 * DiamondsFor6Yuan);
    EXPECT_FALSE(player.Sees("RewardResultPopup") || player.Do(Blocker::IsShow));
    player.OnServer([](Player& server) { EXPECT_TRUE(server.role.orderList.empty()); });
}

}  // namespace
