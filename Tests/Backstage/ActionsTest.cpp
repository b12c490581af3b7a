// The server actions of a whole client against the real server, and the reward popups that they open.
#include <gtest/gtest.h>

#include <ranges>

#include "Data/RewardRoll.h"
#include "Data/Tables/All.h"
#include "Engine/Log.h"
#include "Engine/Web/Faults.h"
#include "Framework/DataHelper.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/Controller/Mail.h"
#include "OutGame/Controller/Quest.h"
#include "OutGame/Controller/Ranking.h"
#include "OutGame/Controller/Recruit.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Report.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/Controller/Unit.h"
#include "OutGame/Controller/User.h"
#include "OutGame/Controller/WavePass.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardController.h"
#include "OutGame/RewardParams.h"
#include "OutGame/Seen.h"
#include "Platform/DesktopSdk.h"
#include "Server/GameServer.h"
#include "Server/Modules.h"
#include "Session/InGame.h"
#include "Support/TestPlayer.h"

namespace {

namespace actions = Controller;
using actions::Reddot;
using Lines = std::vector<std::string>;

// Runs a client's actions to their end against the server and compares three things: the reward
// popups, the client's counts and the server's stored role. Describe turns a popup into one line
// such as "items 101x5", ClosePopups appends that line to shown while it closes the popup, and
// Finish repeats this until the action's task ends. Act clears shown first, so shown belongs to
// the latest Act, whereas tasks from StartBuying add to what is already there. PurchaseTest builds
// on this with scripted payments, a connection that can be cut, and the orders that the server
// still holds.
std::string Describe(const std::vector<FixedReward>& rewards) {
    std::string text;
    // A reward without an item id is named by its type: {101, 0, 5} gives " 101x5", while {2000,
    // 1001, 3} gives " 1001x3". Each entry begins with a space so that it can follow a word such
    // as "items".
    for (const FixedReward& one : rewards)
        text += fmt::format(" {}x{}", one.ItemId ? one.ItemId : one.ItemType, one.Count);
    return text;
}

// Gives the popup's record as a Record, or null if the popup was opened with another type. The
// type descriptors are compared by address, so only the exact type matches.
template <class Record>
const Record* As(ViewBase& view) {
    return &view.RecordType() == &TypeOf<Record>() ? static_cast<Record*>(view.RecordData()) : nullptr;
}

// Tries one record type after another and describes the popup by the first that matches.
std::string Describe(ViewBase& popup) {  // Empty for a popup that shows no reward.
    if (auto* items = As<RewardResultParam>(popup)) return "items" + Describe(items->FixedRewards);
    if (auto* units = As<GiveUnitParam>(popup)) return "units" + Describe(units->FixedRewards);
    if (auto* myth = As<GiveMythicalUnitParam>(popup))
        return fmt::format("myth {} exchanges {}", myth->TableData->Id, myth->ExchangeCount);
    if (auto* skin = As<GiveSkinParam>(popup)) return fmt::format("skin {} {}", skin->TableData->Id, skin->isNew);
    if (auto* frame = As<GiveFrameParam>(popup)) return fmt::format("frame {}", frame->frameId);
    // Relics from a purchase are described without ids or counts, so the tests of random boxes can
    // compare a fixed text.
    if (auto* relics = As<GiveRelicParam>(popup))
        return relics->IsPurchase ? "bought relics" : "relics" + Describe(relics->FixedRewards);
    return As<RelicOpenParam>(popup) ? "box" : "";
}

// The world is declared before the player, which refers to it, and therefore outlives it.
struct ActionsTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};
    Lines shown;  // The reward popups that the player has closed.

    // Lets the world run for the whole time given, since the condition returns false on every
    // path. Each check closes one popup at most, so popups that open one after another are
    // recorded in that order.
    void ClosePopups(double seconds = 3) {
        world.RunUntil(
            [&] {
                return player.Do([&] {
                    ViewBase* popup = CanvasRoot::Popups().GetCurrent();
                    // A popup that isn't running is left for a later check, and the curtain is
                    // never closed from here.
                    if (!popup || !popup->IsRunning() || popup->Type().name == "CurtainPopup") return false;
                    // The line is taken before Hide, while the popup is still the current one. A
                    // popup without a reward is closed too, but leaves no line.
                    if (std::string line = Describe(*popup); !line.empty()) shown.push_back(line);
                    popup->Hide();
                    return false;
                });
            },
            seconds);
    }
    template <class T>
    T Finish(Task<T> task) {
        // An action may wait for its popups, so they are closed while it runs. It gets 100 rounds
        // of 0.5 seconds, that is 50 seconds of the world's time.
        for (int i = 0; i < 100 && !task.Finished(); ++i) ClosePopups(0.5);
        // An action may also end while its popup is still open; this further round of 3 seconds
        // records such a popup.
        ClosePopups();
        // A task that is still running hasn't succeeded either, so this covers both a failure and
        // a hang.
        if (!task.Succeeded()) throw std::runtime_error("the action failed or hangs\n" + world.Warnings());
        if constexpr (!std::is_void_v<T>) return std::move(task).operator co_await().await_resume();
    }
    // Runs an action to its end, and closes the popups that it opens.
    template <class F, class... A>
    auto Act(F action, A... arguments) {
        // Without this, the popups of an earlier action would count towards this one.
        shown.clear();
        return Finish(player.Do([&] { return action(arguments...); }));
    }

    // Reads the client's copy of the role; ExpectSameItems compares that copy with the server's.
    int Count(int item) { return player.Role().GetItemCount(item); }
    std::string Toasted() { return player.Do(Toast::LastToastText); }
    std::string Text(const char* key) {
        return player.Do([=] { return LocalizationManager::GetText(key); });
    }
    // Sets how the desktop SDK answers this action, and after how many seconds. The answer stays
    // in force until another Script for the same action replaces it.
    void Script(const char* action, DesktopAnswer answer, float delay = 0) {
        player.Do([=] { Settings<DesktopSdkSettings>().answers[action] = {answer, delay}; });
    }
    // Finds a client that has counted a reward twice or not at all, because its own counts would
    // then differ from the stored ones.
    void ExpectSameItems() {
        player.OnServer([&](Player& server) {
            for (int item : {ItemType::Gold, ItemType::Diamond, ItemType::Scroll, ItemType::MythPoint})
                EXPECT_EQ(Count(item), server.role.GetItemCount(item)) << item;
        });
    }
};

// ---- purchases ------------------------------------------------------------------------------------------------------

struct PurchaseTest : ActionsTest {
    static constexpr int GoldForVideo = 3002, RelicBox = 1001;
    static constexpr int Diamonds = 6001, MoreDiamonds = 6002;  // For money. A first purchase gives double.
    // The action name under which Script sets the answer to a payment.
    static constexpr auto Payment = "show-pay-dialog";
    // The base class is constructed first, so the player already exists here. ExpectDeliveredOnce
    // measures from this count, so a test that uses it must not change the diamonds in another
    // way.
    int diamonds = Count(ItemType::Diamond);

    // Unlike Act, this returns while the purchase is still running, closes no popups and keeps
    // shown as it is.
    Task<bool> StartBuying(int product) {
        return player.Do([=] { return actions::Shop::BuyProduct(product); });
    }
    // Counts the orders on the server's side. An order enters the list when it is paid and leaves
    // it on delivery, so 1 means paid but not yet handed over.
    size_t Undelivered() {
        size_t orders = 0;
        player.OnServer([&](Player& server) { orders = server.role.orderList.size(); });
        return orders;
    }
    // Stops the session's messages, but not the publisher's.
    void CutConnection(bool cut) {
        player.Do([=] {
            // The plan replaces the previous one, so passing false lifts the cut. Addresses with
            // "/publisher/" are exempt, which lets the server learn of a payment that the client
            // can't follow up.
            Service<Faults>().plan = [=](ConnectionStep, std::string_view url) {
                return Fault{.cut = cut && !url.contains("/publisher/")};
            };
        });
    }
    // Returns a purchase that is paid but not delivered, with the connection still cut; the caller
    // decides how it comes back.
    Task<bool> PayWhileCutOff() {
        // The answer takes 2 seconds and the cut comes after 1, so the payment is always completed
        // behind a dead connection.
        Script(Payment, DesktopAnswer::Ok, 2);
        Task<bool> purchase = StartBuying(Diamonds);
        world.Run(1);
        EXPECT_TRUE(player.Do(Blocker::IsShow));
        CutConnection(true);
        // The order arrives although the session is cut, as the publisher's messages still pass.
        EXPECT_TRUE(world.RunUntil([&] { return Undelivered() == 1; }));
        world.Run(1);
        EXPECT_FALSE(purchase.Finished());
        return purchase;
    }
    // Expects exactly one delivery of Diamonds since shown was last cleared: one popup line, 240
    // more diamonds, no order left and no blocker.
    void ExpectDeliveredOnce() {
        // Asks for outstanding orders once more. If the order has been delivered already, this
        // must add neither a popup nor diamonds.
        player.Do(actions::Shop::CompansateOrder);
        ClosePopups();
        EXPECT_EQ(shown, Lines{"items 102x240"});
        EXPECT_EQ(Count(ItemType::Diamond), diamonds + 240);
        EXPECT_EQ(Undelivered(), 0u);
        EXPECT_FALSE(player.Do(Blocker::IsShow));
        ExpectSameItems();
    }
};

TEST_F(PurchaseTest, PaysWithGoldOrIsRefused) {
    constexpr int MythPoints = 2005;
    // Replaces the daily shop by a single entry, so the test doesn't depend on what the shop
    // happens to offer. Its last number is the count that the popup shows, 3.
    player.EditRole([](GDRole& role) { role.dailyShop = {{MythPoints, 20, ItemType::MythPoint, 0, 3}}; });
    // One short of the price of 600. The exact 600 below must pass and leave 0, so both sides of
    // the limit are tested.
    player.SetItemCount(ItemType::Gold, 599);
    EXPECT_FALSE(Act(actions::Shop::BuyProduct, MythPoints));
    EXPECT_EQ(Toasted(), Text("errorcode_CURRENCY_NEED_GOLD"));
    EXPECT_EQ(shown, Lines{});

    player.SetItemCount(ItemType::Gold, 600);
    Task<bool> purchase = StartBuying(MythPoints);
    EXPECT_TRUE(player.Do(Blocker::IsShow));
    // Closes no popups, so it succeeds only if the purchase ends while its popup is still open.
    // Finish then closes that popup and records it.
    EXPECT_TRUE(world.RunUntil([&] { return purchase.Finished(); })) << "it doesn't wait for its popup";
    EXPECT_TRUE(Finish(purchase));
    EXPECT_EQ(shown, Lines{"items 104x3"});
    EXPECT_EQ(Count(ItemType::Gold), 0);

    // An unknown product must be refused as well, and must not leave the screen blocked.
    EXPECT_FALSE(Act(actions::Shop::BuyProduct, 999'999));
    EXPECT_FALSE(player.Do(Blocker::IsShow));
}

TEST_F(PurchaseTest, RelicBoxPlaysItsShow) {
    EXPECT_TRUE(Act(actions::Shop::BuyProduct, RelicBox));
    // The box comes first and its contents follow in a second popup.
    EXPECT_EQ(shown, (Lines{"box", "bought relics"}));
}

TEST_F(PurchaseTest, PaymentUpdatesTheCountersOfItsCurrency) {
    constexpr int RelicBoxForKey = 1002;
    player.SetItemCount(ItemType::RelicKey, 1);
    // The handler stays registered after the lambda has returned, so it shares ownership of the
    // list instead of referring to a local variable.
    auto changed = std::make_shared<std::vector<int>>();
    player.Do([&] {
        EventManager::on(GlobalSignal::Event_Goods_Changed, [changed](int item) { changed->push_back(item); });
    });
    EXPECT_TRUE(Act(actions::Shop::BuyProduct, RelicBoxForKey));
    // Exactly one event, for the key that was spent: a general refresh of all the counters would
    // add entries.
    EXPECT_EQ(*changed, std::vector<int>{ItemType::RelicKey});
}

TEST_F(PurchaseTest, VideoMustBeWatchedToTheEnd) {
    // Noted before the refusals, so the amounts below also show that a cancelled video gave
    // nothing.
    int gold = Count(ItemType::Gold), stamina = Count(ItemType::Stamina);
    Script("show_ad", DesktopAnswer::Cancel);
    EXPECT_FALSE(Act(actions::Shop::BuyProduct, GoldForVideo));
    EXPECT_EQ(Toasted(), Text("errorcode_ADS_NOT_FINISHED"));
    // The flags have opposite senses: false for the stamina and true for the reset both choose the
    // video, as the count of 3 at the end confirms.
    EXPECT_FALSE(Act(actions::User::BuyStamina, false));
    EXPECT_FALSE(Act(actions::Shop::BuyDailyReset, true));
    EXPECT_EQ(Toasted(), Text("errorcode_SHOP_FAILED_WATCHING_ADS"));
    EXPECT_EQ(player.Role().totalAdCount, 0);

    Script("show_ad", DesktopAnswer::Ok);
    EXPECT_TRUE(Act(actions::Shop::BuyProduct, GoldForVideo));
    EXPECT_EQ(shown, Lines{"items 101x500"});
    EXPECT_EQ(Count(ItemType::Gold), gold + 500);
    EXPECT_TRUE(Act(actions::User::BuyStamina, false));
    // The expected amount is the growth of the client's own count, so the popup must agree with it
    // whatever the amount is.
    EXPECT_EQ(shown, Lines{fmt::format("items 1x{}", Count(ItemType::Stamina) - stamina)});
    EXPECT_TRUE(Act(actions::Shop::BuyDailyReset, true));
    EXPECT_EQ(player.Role().totalAdCount, 3);
}

TEST_F(PurchaseTest, MoneyIsDeliveredOnceAndEarnsTheFirstPurchaseBonus) {
    // The dot goes through three states: off before any payment, on after the first one, and off
    // again once the bonus is claimed.
    EXPECT_FALSE(player.Do(Reddot::CanFirstPurchaseReward));
    EXPECT_TRUE(Act(actions::Shop::BuyProduct, Diamonds));
    // Act has left its popup line in shown, and this check doesn't clear it, so the line of the
    // purchase itself is counted.
    ExpectDeliveredOnce();

    EXPECT_TRUE(player.Do(Reddot::CanFirstPurchaseReward));
    EXPECT_TRUE(Act(actions::User::FirstPurchaseBonus));
    EXPECT_EQ(shown, Lines{"myth 4002 exchanges 0"});
    EXPECT_FALSE(player.Do(Reddot::CanFirstPurchaseReward));
}

TEST_F(PurchaseTest, CancelledPaymentIsNeverReportedAsPaid) {
    int reports = 0;
    // Counts the log lines that report a successful payment, over both the cancelled and the
    // completed purchase.
    auto listening =
        Log::Listen([&](LogLevel, const std::string& line) { reports += line.contains("Business pay_success"); });
    Script(Payment, DesktopAnswer::Cancel);
    // The cancelled product differs from the one bought below. Were it delivered by mistake, shown
    // would hold a line other than "items 102x240".
    EXPECT_FALSE(Act(actions::Shop::BuyProduct, MoreDiamonds));
    EXPECT_EQ(Toasted(), "购买失败");
    EXPECT_FALSE(player.Do(Blocker::IsShow));

    Script(Payment, DesktopAnswer::Ok);
    EXPECT_TRUE(Act(actions::Shop::BuyProduct, Diamonds));
    ExpectDeliveredOnce();
    // Two attempts but one report, which belongs to the payment that went through.
    EXPECT_EQ(reports, 1);
}

TEST_F(PurchaseTest, PublisherSheetsDecideThePurchase) {
    player.Do([] { Settings<DesktopSdkSettings>().showsSheets = true; });
    // Covers a payment and a video, since both open a sheet that the player can decline.
    for (int product : {Diamonds, GoldForVideo}) {
        Task<bool> declined = StartBuying(product);
        player.WaitFor("PublisherSheet");
        player.Back();
        EXPECT_FALSE(Finish(declined));
        EXPECT_FALSE(player.Do(Blocker::IsShow));
        // The sheet must use up the back key. Otherwise the game would react to the same key with
        // a popup of its own.
        EXPECT_FALSE(player.Sees("SystemPopup")) << "the back key reached the game";
    }

    Task<bool> purchase = StartBuying(Diamonds);
    player.WaitFor("PublisherSheet/¥6.00");
    // Two minutes is well beyond the 50 seconds that Finish allows, so the purchase must have no
    // time limit of its own while the sheet is open.
    world.Run(120);  // The player may take their time.
    player.Tap("PublisherSheet/confirmButton");
    EXPECT_TRUE(Finish(purchase));
    ExpectDeliveredOnce();

    EXPECT_TRUE(Act(actions::Shop::BuyProduct, GoldForVideo));
    // The video declined in the loop above isn't counted, only this one.
    EXPECT_EQ(player.Role().totalAdCount, 1);
}

TEST_F(PurchaseTest, SecondPaymentWithdrawsTheFirstSheet) {
    player.Do([] { Settings<DesktopSdkSettings>().showsSheets = true; });
    Task<bool> first = StartBuying(MoreDiamonds);
    player.WaitFor("PublisherSheet/¥18.00");
    Task<bool> second = StartBuying(Diamonds);
    // The second purchase is running too, but nobody has confirmed its sheet, so only the first
    // one ends here, as refused.
    EXPECT_FALSE(Finish(first));
    player.WaitFor("PublisherSheet/¥6.00");
    player.Tap("PublisherSheet/confirmButton");
    EXPECT_TRUE(Finish(second));
    // Only the confirmed product arrives: the withdrawn one would add a second line and more
    // diamonds.
    ExpectDeliveredOnce();
    EXPECT_FALSE(player.Sees("PublisherSheet"));
}

TEST_F(PurchaseTest, EachPurchaseWaitsForItsOwnPayment) {
    Lines orders;
    player.Do([&] {
        // Returns at once and only notes the order id, so the client sees the payment as done
        // while the server knows nothing until the test calls Paid.
        auto pay = [&](std::string id) -> Task<> { co_return orders.push_back(id); };  // The server learns of it later.
        SDK::Connect(Make<DesktopSdk>(PublisherBackend{.pay = pay}));
    });
    Task<bool> first = StartBuying(Diamonds);
    world.Run(1);
    Task<bool> second = StartBuying(MoreDiamonds);
    world.Run(1);
    ASSERT_EQ(orders.size(), 2u);

    // The orders are paid in reverse. If a purchase took any payment for its own, the first would
    // end here instead of the second.
    world.OnServer([&](GameServer& server) { server.Paid(orders[1]); });
    EXPECT_TRUE(Finish(second));
    EXPECT_FALSE(first.Finished());
    world.OnServer([&](GameServer& server) { server.Paid(orders[0]); });
    EXPECT_TRUE(Finish(first));
    // The lines follow the order of payment and not the order of the taps.
    EXPECT_EQ(shown, (Lines{"items 102x760", "items 102x240"}));
}

TEST_F(PurchaseTest, DeliversAfterAReconnect) {
    Task<bool> purchase = PayWhileCutOff();
    CutConnection(false);
    EXPECT_TRUE(Finish(purchase));
    ExpectDeliveredOnce();
}

TEST_F(PurchaseTest, DeliversAfterTheSessionWasLost) {
    // Kept for comparison: a different root at the end proves that the client has logged in anew
    // and hasn't just reconnected.
    auto login = player.Do([] { return OutGameClient::Instance().root; });
    Task<bool> purchase = PayWhileCutOff();
    // Long enough for the session to be lost, unlike the short cut in DeliversAfterAReconnect. The
    // purchase must still succeed after the new login.
    world.Run(30);
    CutConnection(false);
    EXPECT_TRUE(Finish(purchase));
    EXPECT_NE(player.Do([] { return OutGameClient::Instance().root; }), login);
    ExpectDeliveredOnce();
}

TEST_F(PurchaseTest, DeliversAfterTheSessionWasLostDuringTheDelivery) {
    // Replaces the shop's handler by one that ends the session instead of delivering. The order is
    // paid by then, so it has to stay on the server.
    world.OnServer([](GameServer& server) {
        server.On<Shop_BuyProduct>([](Player& stored, const auto&) { stored.server.End(stored.role.id, "lost"); });
    });
    EXPECT_FALSE(Finish(StartBuying(Diamonds)));
    EXPECT_EQ(Undelivered(), 1u);
    // Puts the real shop commands back, so the next attempt at delivery can succeed.
    world.OnServer(AddShopCommands);
    // The test asks for nothing here: the client must deliver the order by itself once it is
    // logged in again. The popup stays open for ExpectDeliveredOnce to record.
    player.WaitFor("RewardResultPopup");
    ExpectDeliveredOnce();
}

TEST_F(PurchaseTest, DeliversOnceWhenALoginComesBeforeTheSheetCloses) {
    std::string order;
    bool isClosed = false;
    player.Do([&] {
        // Keeps the publisher's sheet open until isClosed is set, even though the server has been
        // paid long before.
        auto pay = [&](std::string id) -> Task<> {
            order = id;
            co_await Until([&] { return isClosed; });
        };
        SDK::Connect(Make<DesktopSdk>(PublisherBackend{.pay = pay}));
    });
    Task<bool> purchase = StartBuying(Diamonds);
    world.Run(1);
    CutConnection(true);
    // Paid directly on the server while the client is cut off, so the client can't hear of it.
    world.OnServer([&](GameServer& server) { server.Paid(order); });
    world.Run(30);
    CutConnection(false);
    // Time for the new login and its delivery, with the purchase still waiting for the sheet.
    world.Run(20);
    // Now the purchase goes on too. Two paths have met the same order, and only one of them may
    // deliver it.
    isClosed = true;
    EXPECT_TRUE(Finish(purchase));
    ExpectDeliveredOnce();
}

TEST_F(PurchaseTest, DeliversAfterARestart) {
    // Detach lets go of the task, as the client that runs it is about to be restarted. What
    // remains is the order on the server, which the next login must find.
    PayWhileCutOff().Detach();
    player.Restart();
    player.WaitForLobby();
    ExpectDeliveredOnce();
}

TEST_F(PurchaseTest, DeliversWhenTheCallerIsGone) {
    Script(Payment, DesktopAnswer::Ok, 2);
    Task<bool> purchase = StartBuying(Diamonds);
    world.Run(1);
    // Cancels one second into the two-second payment, so the payment is completed with no caller
    // left to wait for it.
    player.Do([&] { purchase.Cancel(); });
    ClosePopups(5);
    // Checked before ExpectDeliveredOnce asks for outstanding orders, so the delivery can't be due
    // to that request.
    EXPECT_EQ(Undelivered(), 0u);
    ExpectDeliveredOnce();
}

TEST_F(PurchaseTest, EachRewardPopupLeadsToTheNextOrder) {
    player.Do(actions::Shop::CompansateOrder);  // Orders that appear later in the run count too.
    constexpr int Unknown = 999'999;
    // Puts three paid orders straight into the server's list; the first names a product that
    // doesn't exist.
    player.EditRole([](GDRole& role) { role.orderList = {{Unknown}, {Diamonds}, {MoreDiamonds}}; });
    for (int visit = 0; visit < 2; ++visit) {  // The first visit meets an order that fails.
        player.Do(actions::Shop::CompansateOrder);
        // The second request comes right after the first and must not deliver the same order
        // again.
        player.Do(actions::Shop::CompansateOrder);
        ClosePopups(10);
    }
    EXPECT_EQ(shown, (Lines{"items 102x240", "items 102x760"}));
    // The unknown order stays in the list, and it keeps the two valid ones from being delivered
    // neither on time nor once.
    EXPECT_EQ(Undelivered(), 1u);
}

TEST_F(PurchaseTest, ImpatientTapsSpareTheNextOrdersPopup) {
    player.EditRole([](GDRole& role) { role.orderList = {{Diamonds}, {MoreDiamonds}}; });
    player.Do(actions::Shop::CompansateOrder);
    player.Tap("RewardResultPopup/skipButton");
    player.Tap("RewardResultPopup/shade");  // This asks for a close in a second.
    // Closes the popup at once, while the delayed close from the shade is still pending.
    player.Tap("RewardResultPopup/Btn");
    player.WaitFor("RewardResultPopup/760");
    // Longer than that second. If the old close hit the next order's popup, the button tapped
    // below would be gone.
    world.Run(5);
    player.Tap("RewardResultPopup/Btn");
    player.WaitUntilGone("RewardResultPopup");
    // The two orders together: 240 + 760 = 1000.
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 1000);
    EXPECT_EQ(Undelivered(), 0u);
}

// ---- the order of the reward popups ---------------------------------------------------------------------------------

TEST_F(ActionsTest, RewardsAreRevealedByKind) {
    // The numbers are type, item id and count; a fourth of 1 marks the item as new, which the
    // skin's line shows as "true". The old myth has a count of 2 and no such mark, and appears as
    // "exchanges 2".
    const FixedReward gold{101, 0, 5}, unit{2000, 1001, 3}, newMyth{2000, 5001, 1, 1}, oldMyth{2000, 5002, 2},
        skin{2001, 12001, 1, 1}, frame{3001, 1, 1}, relic{1000, 10001, 1};
    // The cells are the rewards as the tables write them, granted is what the player received, and
    // popups are the lines expected in order.
    struct Case {
        std::vector<const char*> cells;
        std::vector<FixedReward> granted;
        Lines popups;
    };
    // The first case grants gold first, yet it is shown last: the order goes by kind. The old myth
    // appears twice, in its own popup and among the units, whereas the new myth in the second case
    // isn't repeated. A single [300,1000,1,1] cell plays the box and names none of the other
    // rewards, [300,2000,1,1] alone opens nothing, and the two together give a plain relic popup.
    const Case cases[] = {
        {{},
         {gold, relic, frame, skin, unit, oldMyth},
         {"myth 5002 exchanges 2", "units 1001x3 5002x2", "skin 12001 true", "frame 1", "relics 101x5 10001x1"}},
        {{}, {newMyth, gold}, {"myth 5001 exchanges 0", "items 101x5"}},
        {{}, {unit}, {"units 1001x3"}},
        {{}, {gold, {600, 0, 1}}, {"items 101x5"}},
        {{"[12,10,10]"}, {{12, 0, 10}}, {}},
        {{"[300,1000,1,1]", "[101,5,5]"}, {unit, relic}, {"box", "bought relics"}},
        {{"[300,2000,1,1]"}, {unit}, {}},
        {{"[300,1000,1,1]", "[300,2000,1,1]"}, {relic}, {"relics 10001x1"}},
    };
    for (const Case& one : cases) {
        std::vector<Reward> rewards;
        for (const char* cell : one.cells) rewards.emplace_back().Parse(cell);
        Act([&] { return RewardController::ShowReward(rewards, one.granted); });
        EXPECT_EQ(shown, one.popups);
    }
}

TEST_F(ActionsTest, NewGrantTakesOverTheOpenResultPopup) {
    auto grant = [&](int gold) {
        return player.Do([=] { return RewardController::ShowReward({}, {{101, 0, gold}}); });
    };
    Task<> first = grant(1);
    // Long enough for the first popup to open, while its task is still waiting.
    world.Run(2);
    EXPECT_FALSE(first.Finished());
    Task<> second = grant(2);
    // Closes no popups, so both tasks must end by themselves. Afterwards ClosePopups finds a
    // single popup, with the second grant's amount.
    EXPECT_TRUE(world.RunUntil([&] { return first.Finished() && second.Finished(); }));
    ClosePopups();
    EXPECT_EQ(shown, Lines{"items 101x2"});
}

// ---- the other domains ----------------------------------------------------------------------------------------------

TEST_F(ActionsTest, RecruitGrantsTheRunnersThatArrive) {
    // Units without cards are left out, so an entry with quantity 0 compares equal to no entry at
    // all.
    auto cards = [&] {
        std::map<int, int> counts;
        for (const auto& [id, unit] : player.Role().units)
            if (unit.quantity > 0) counts[id] = unit.quantity;
        return counts;
    };
    // Both actions must keep the same rules, so they go through the same checks.
    for (auto recruit : {actions::Recruit::RecruitNew, actions::Recruit::BuyRecruitNew}) {
        player.SetItemCount(ItemType::Scroll, 300);
        auto expected = cards();
        auto days = Act(recruit, 2);
        ASSERT_TRUE(days && !days->empty());
        player.Do([&] {
            for (const RecruitReward& runner : *days | std::views::join) {
                // Fake runners, other items and mythical units add no cards, so they are left out
                // of the expected counts.
                if (!runner.IsFake && runner.ItemType == ItemType::Unit && !Table::MythicalUnit::Has(runner.ItemId))
                    expected[runner.ItemId] += runner.Count;
            }
            EXPECT_FALSE(Service<DataHelper>().OwnMythRole.empty());
        });
        EXPECT_EQ(cards(), expected);

        player.SetItemCount(ItemType::Scroll, 0);
        EXPECT_FALSE(Act(recruit, 1));
        EXPECT_EQ(Toasted(), Text("errorcode_CURRENCY_NEED_SCROLL"));
    }

    player.SetItemCount(ItemType::Scroll, 300);
    auto expected = cards();
    Task<bool> box = player.Do([] { return actions::Recruit::BuyRecruit(2); });
    // Closes whatever comes before the unit popup and leaves that one open. The counts are added
    // only on the check that returns true, and so just once.
    player.WaitUntil([&] {  // The popup shows what the server has granted.
        ViewBase* popup = CanvasRoot::Popups().GetCurrent();
        if (popup && !As<GiveUnitParam>(*popup)) popup->Hide();
        if (!popup || !As<GiveUnitParam>(*popup)) return false;
        for (const FixedReward& unit : As<GiveUnitParam>(*popup)->FixedRewards)
            if (!Table::MythicalUnit::Has(unit.ItemId)) expected[unit.ItemId] += unit.Count;
        return true;
    });
    EXPECT_EQ(cards(), expected);
}

TEST_F(ActionsTest, MythResetRefundsWhatTheUpgradesCost) {
    constexpr int Myth = 5001;
    // Noted before the myth is bought, so the refund expected below covers all the gold and myth
    // points spent from here on.
    int gold = Count(ItemType::Gold), points = Count(ItemType::MythPoint);
    EXPECT_FALSE(player.Do([] { return actions::Unit::CanUpgrade(Myth); }));
    ASSERT_TRUE(Act(actions::Unit::BuyUnit, Myth));
    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(player.Do([] { return actions::Unit::CanUpgrade(Myth); }));
        EXPECT_TRUE(Act(actions::Unit::UpgradeUnit, Myth));
    }
    // Must be built before the reset, while the counts still show what was spent. With 300 gold
    // and 20 points spent it would read "items 101x300 104x20".
    auto refund = fmt::format("items 101x{} 104x{}", gold - Count(ItemType::Gold), points - Count(ItemType::MythPoint));
    EXPECT_TRUE(Act(actions::Unit::ResetMythUnit, Myth));
    EXPECT_EQ(shown, Lines{refund});
    EXPECT_EQ(Count(ItemType::Gold), gold);

    // The myth is back at its lowest state, so a second reset is refused. Act has cleared shown,
    // which must stay empty.
    EXPECT_FALSE(Act(actions::Unit::ResetMythUnit, Myth));
    EXPECT_EQ(Toasted(), Text("errorcode_UNIT_NON_RESET_LEVEL"));
    EXPECT_EQ(shown, Lines{});
    EXPECT_FALSE(player.Do(Blocker::IsShow));
}

TEST_F(ActionsTest, ClaimsTurnTheirRedDotsOff) {
    // Holds if the dot is on, the first claim succeeds with a popup, and the dot goes off within
    // 20 further claims. The results of those further claims are ignored, as the dot alone
    // decides.
    auto claims = [&](bool (*dot)(), const std::function<Task<bool>()>& claim) {
        if (!player.Do(dot) || !Act(claim) || shown.empty()) return false;
        for (int i = 0; i < 20 && player.Do(dot); ++i) Act(claim);
        return !player.Do(dot);
    };
    EXPECT_TRUE(claims(Reddot::CanAchievementQuest, actions::Quest::AchievementRewardAll));
    EXPECT_TRUE(claims(Reddot::CanWavePass, actions::WavePass::GiveWavePassReward));
    EXPECT_TRUE(claims(Reddot::CanDailyShopFreeProduct, [] { return actions::Shop::BuyProduct(2001); }));
    EXPECT_TRUE(claims(Reddot::CanWaveRoad, [] {
        // Each call picks the first stop that isn't rewarded yet, so repeated claims move along
        // the road.
        auto isOpen = [](const auto* stop) { return !OutGameClient::Role().IsWaveRoadRewarded(1, stop->Id); };
        return actions::WavePass::GiveWaveRoadReward((*std::ranges::find_if(Table::WaveRoad::All(1), isOpen))->Id);
    }));

    // These two quests earn the points that the daily box below needs, so they must be claimed
    // before it.
    for (EQuest quest : {EQuest::Login, EQuest::GamePlay}) EXPECT_TRUE(Act(actions::Quest::DailyReward, quest));
    EXPECT_EQ(shown, Lines{}) << "quest points have no popup";
    EXPECT_FALSE(Act(actions::Quest::DailyReward, EQuest::Login));
    EXPECT_TRUE(claims(Reddot::CanDailyQuestBox,
                       [] { return actions::Quest::DailyBoxReward(*Table::DailyQuestReward::Get(1)); }));

    EXPECT_TRUE(Act(actions::User::Redeem, "TUMBLE"));
    EXPECT_EQ(shown, Lines{"items 102x100"});
    EXPECT_FALSE(Act(actions::User::Redeem, "TUMBLE"));
    ExpectSameItems();
}

TEST_F(ActionsTest, MailboxFollowsClaimsAndReading) {
    // Returns a copy, so the loop below can go through the mails while the actions change the
    // client's list.
    auto mails = [&] { return player.Do([] { return OutGameClient::Instance().MailList; }); };
    auto before = mails();
    EXPECT_TRUE(Act(actions::Mail::Receive, Find(before, &RMailUserMail::title, "维护补偿")->id));
    EXPECT_EQ(shown, Lines{"items 102x50 103x10 101x2000 1x10"});
    EXPECT_EQ(mails().size(), before.size() - 1);

    // The last toast is noted because a silent refusal can only be seen by the text staying the
    // same.
    std::string toast = Toasted();
    EXPECT_FALSE(Act(actions::Mail::ChangeState, -1));
    EXPECT_EQ(Toasted(), toast) << "a refusal is silent";

    Act(actions::Mail::ReceiveAll, MailCategory);
    // Claiming isn't reading: the dot stays on until each remaining mail has been marked.
    EXPECT_TRUE(player.Do(Reddot::CanMail));
    for (const RMailUserMail& mail : mails()) EXPECT_TRUE(Act(actions::Mail::ChangeState, mail.id));
    EXPECT_FALSE(Act(Reddot::CanLobbyMenu));
}

TEST_F(ActionsTest, DeletedMailsLeaveTheListWithTheReply) {
    auto deletable = [&] {
        return player.Do([] {
            return std::ranges::count_if(OutGameClient::Instance().MailList, [](const RMailUserMail& mail) {
                return mail.category == MailCategory && mail.CanDeleteMail();
            });
        });
    };
    ASSERT_EQ(deletable(), 2);
    int64_t one =
        player.Do([] { return Find(OutGameClient::Instance().MailList, &RMailUserMail::title, "举报已受理")->id; });
    // Delays the messages, so there is a moment in which the deletion has been sent but not yet
    // answered.
    player.SetFault({.delay = RealSeconds(0.25)});
    auto deletion = player.Do([=] { return actions::Mail::DeleteById(one); });
    world.Run(0.4);
    EXPECT_TRUE(player.Sees("BlockerView/spinner"));
    EXPECT_TRUE(Finish(std::move(deletion)));
    // Only the chosen mail has gone, and the list is right as soon as the task has ended.
    EXPECT_EQ(deletable(), 1);
    EXPECT_TRUE(Act(actions::Mail::DeleteAll, MailCategory));
    EXPECT_EQ(deletable(), 0);
}

TEST_F(ActionsTest, SeenMarksAreSavedOnTheServer) {
    using enum SeenKind;
    // Gives the role an unseen relic, frame and profile. Units and skins need nothing here, as the
    // test player already has unseen ones.
    player.EditRole([](GDRole& role) {
        role.relics[10002] = {.id = 10002, .level = 1};
        FindOrAdd(role.frameList, 1) = {.id = 1, .isRewarded = true};
        // Takes a profile with a condition, so one that has to be earned.
        auto earned = std::ranges::find_if(Table::Profile::Items(), [](const auto& row) { return row.NeedCount > 0; });
        FindOrAdd(role.profileList, earned->Id).isRewarded = true;
    });
    for (SeenKind kind : {Unit, Skin, Relic, Profile, Frame}) {
        player.Do([=] {
            SCOPED_TRACE(EnumName(kind));
            EXPECT_TRUE(HasUnseen(kind));
            EXPECT_FALSE(MarkSeen(kind, 987'654)) << "not owned";
            // The first call finds something to mark and the second finds nothing, so the result
            // tells whether anything has changed.
            EXPECT_TRUE(MarkAllSeen(kind));
            EXPECT_FALSE(MarkAllSeen(kind));
        });
    }
    // Lets the marks reach the server before the restart discards the client's state. What is read
    // afterwards comes from the new login.
    world.Run(1);
    player.Restart();
    player.WaitForLobby();
    for (SeenKind kind : {Unit, Skin, Relic, Profile, Frame})
        EXPECT_FALSE(player.Do([=] { return HasUnseen(kind); })) << EnumName(kind);
}

TEST_F(ActionsTest, HardDifficultyNeedsTheWholeNormalWaveRoad) {
    Lines steps;
    player.Do([&] {
        // Notes a step and whether the curtain covered the screen at that moment. The hooks copy
        // this lambda, as it is local to Do, while steps belongs to the test and outlives them.
        auto note = [&](std::string step) {
            ViewBase* popup = CanvasRoot::Popups().GetCurrent();
            steps.push_back(popup && popup->Type().name == "CurtainPopup" ? step + " behind the curtain" : step);
        };
        Service<LobbyHooks>().refreshWaveRoad = [=]() -> Task<> { co_return note("road"); };
        Service<LobbyHooks>().moveLobbyPlayer = [=] { note("walk"); };
    });
    world.OnServer([&](GameServer& server) {
        // Records the request and refuses it, so the test sees which rooms are asked for without
        // starting a battle.
        server.On<InGame_GetRoomInfo>([&](Player&, const InGame_GetRoomInfo& command) -> InGame_GetRoomInfoR {
            steps.push_back("join " + command.roomId);
            throw Refusal(EErrorCode::ROOM_NOT_FOUND);
        });
    });
    // Nothing is rewarded yet, so both ways into group 2 must be refused, and neither may leave a
    // step.
    EXPECT_FALSE(Act(actions::User::ChangeWaveGroup, 2));
    EXPECT_FALSE(Act(actions::InGame::TryIntoRoom, "1234", 2));
    EXPECT_EQ(Toasted(), Text("popup_matching_room_tips_5"));

    // Marks every stop of group 1 as rewarded, which is the condition for group 2.
    player.EditRole([](GDRole& role) {
        for (const auto* stop : Table::WaveRoad::All(1))
            FindOrAdd(role.waveRoadRewarded, stop->Id, &GDWaveRoadItem::configId).isRewarded = true;
    });
    EXPECT_TRUE(Act(actions::User::ChangeWaveGroup, 2));
    EXPECT_EQ(player.Role().currentWaveGroup, 2);
    EXPECT_EQ(player.Role().GetCustomData("has_changed_difficult"), "true");
    EXPECT_FALSE(Act(actions::InGame::TryIntoRoom, "1234", 1));
    // The server has refused the room, but the change of group that came before it stays.
    EXPECT_EQ(player.Role().currentWaveGroup, 1);
    player.SetItemCount(ItemType::Stamina, 0);
    EXPECT_FALSE(Act(actions::InGame::TryIntoRoom, "5678", 1));
    // The room id is the group followed by the code: 1 and "1234" give "11234". There is no step
    // for "5678", as the lack of stamina stops it before the server is asked.
    EXPECT_EQ(steps, (Lines{"road behind the curtain", "walk", "join 11234"}));
}

TEST_F(ActionsTest, NameAvatarAndFrame) {
    int redraws = 0;
    player.Do([&] { Service<LobbyHooks>().refreshProfile = [&] { ++redraws; }; });
    // The player has a name already, so nothing is redrawn; only the emptied name below leads to a
    // redraw.
    Act(actions::User::CheckNickName);
    EXPECT_EQ(redraws, 0);
    player.EditRole([](GDRole& role) { role.userInfo.name.clear(); });
    Act(actions::User::CheckNickName);
    EXPECT_EQ(redraws, 1);
    EXPECT_TRUE(Act(actions::User::SetNickName, "滚滚"));
    EXPECT_EQ(player.Role().userInfo.name, "滚滚");

    // 0 and -1 are accepted without being earned, whereas an id that the player doesn't own is
    // refused with a toast.
    EXPECT_TRUE(Act(actions::User::ChangeProfile, 0));
    EXPECT_FALSE(Act(actions::User::ChangeProfile, 987'654));
    EXPECT_EQ(Toasted(), Text("errorcode_PROFILE_NOT_REWARDED"));
    EXPECT_TRUE(Act(actions::User::ChangeFrame, -1));
    EXPECT_FALSE(Act(actions::User::ChangeFrame, 987'654));
    EXPECT_EQ(Toasted(), Text("popup_frame_tips_2"));
}

TEST_F(ActionsTest, RankedPlayerCanBeReported) {
    using enum actions::ERankingType;
    auto ranking = Act(actions::Ranking::GetRankingData, Normal);
    ASSERT_FALSE(ranking.empty());
    EXPECT_EQ(ranking[0].Rank, 1);
    EXPECT_EQ(Act(actions::Ranking::GetMyRank, Normal).value().Data.wave, 42);
    // The player has a rank in Normal only; the other lists give no rank or no rows, and not an
    // error.
    EXPECT_FALSE(Act(actions::Ranking::GetMyRank, Hard));
    EXPECT_TRUE(Act(actions::Ranking::GetRankingData, Hell).empty());

    std::string best = std::to_string(ranking[0].Data.players.at(0).roleId);
    auto report = [&](std::string user, std::vector<EMTipOff> reasons) {
        return Act(actions::Report::ReportUser, user, reasons, "");
    };
    auto isReported = [&] { return player.Do([&] { return actions::Report::IsAlreadyReport(best); }); };
    // A computer player can't be reported, nor can anyone without a reason. Neither attempt may
    // mark the best player as reported.
    EXPECT_FALSE(report(ComputerId, {EMTipOff::cheat}));
    EXPECT_FALSE(report(best, {}));
    EXPECT_FALSE(isReported());
    EXPECT_TRUE(report(best, {EMTipOff::cheat}));
    EXPECT_TRUE(isReported());
}

TEST_F(ActionsTest, CompletedTutorialKeepsItsRewardsForTheLobby) {
    // Takes the step out of the role, so that completing it counts as the first time.
    player.EditRole([](GDRole& role) { std::erase(role.tutorialList, ETutorial::TutorialStep_5); });
    auto kept = [&] { return player.Do([] { return Describe(Service<DataHelper>().TutorialRewards); }); };
    // Stands in for the battle, which supplies the units that the player got during the tutorial.
    player.Do(
        [] { Service<BattleEntry>().tutorialFakeRewards = [](ETutorial) { return Rewards::List{{2000, 5004, 1}}; }; });
    EXPECT_TRUE(Act(actions::User::CompleteTutorial, ETutorial::TutorialStep_5));
    // The gold of the step and the battle's unit are kept together for later. The text starts with
    // a space because no popup name precedes the list.
    EXPECT_EQ(kept(), " 101x300 5004x1");
    EXPECT_TRUE(Has(player.Role().tutorialList, ETutorial::TutorialStep_5));
}

}  // namespace
