// The queries on the player's record: offers, red dots and the tutorial plan. And the round-trip statistics.
#include <gtest/gtest.h>

#include "Data/TableInfo.h"
#include "Data/Tables/All.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Preferences.h"
#include "Framework/DataHelper.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/Offers.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/ReddotTable.h"
#include "OutGame/StatsCalculator.h"
#include "OutGame/StoreServices.h"

namespace {

using Controller::Reddot;

// role refers into the DataRoot that its own initializer creates and hands to OutGameClient. A
// test that replaces root may leave the reference dangling. now is taken once, so times derived
// from it can be compared exactly.
struct QueriesTest : testing::Test {
    MainLoop loop;
    GDRole& role = (OutGameClient::Instance().root = std::make_shared<DataRoot>())->role;
    int64_t now = ResetCalculator::Now().UnixSeconds();

    QueriesTest() {
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
    }
    static const Table::ShopProduct* Product(int id) { return Table::ShopProduct::Get(id); }
    // Records one purchase made now, which is enough to end each offer used here.
    void Buy(int id) { role.AddOrSetShopProduct({.configId = id, .buyCount = 1, .lastResetTime = now}); }
};

TEST_F(QueriesTest, TriggeredOffersSplitIntoPackagesAndSkins) {
    constexpr int64_t Day = 86'400;
    // 8001 was triggered two days ago and an offer lasts one day, so it has run out. 8401 and 8402
    // are skins and are left to SkinOffer, which shows the first in the list. 7 gives no offer.
    role.shopTriggers = {{8401, 0, now}, {8001, 0, now - 2 * Day}, {8002, 0, now}, {8402, 0, now}, {8003, 0, now}, {7}};
    EXPECT_EQ(Offers::LiveTriggers(), (std::vector{Product(8002), Product(8003)}));
    EXPECT_EQ(Offers::EndDate(*Product(8002)).UnixSeconds(), now + Day);
    EXPECT_EQ(Offers::SkinOffer(), Product(8401));

    // A "1" marks an offer as already seen. 8003 has no mark and still lights the shop's dot,
    // whereas the skin on show, 8401, is seen.
    role.customData["shopTriggerReddot_8002"] = role.customData["skinTriggerReddot_8401"] = "1";
    EXPECT_TRUE(Reddot::CanTriggerShop());
    EXPECT_FALSE(Reddot::CanNewSkinPresent());
    // Now only the seen 8002 is left among the packages, and the unseen 8402 moves up to be the
    // skin on offer.
    Buy(8003);
    Buy(8401);
    EXPECT_FALSE(Reddot::CanTriggerShop()) << "a bought package is no longer listed, so it has no red dot";
    EXPECT_EQ(Offers::SkinOffer(), Product(8402));
    EXPECT_TRUE(Reddot::CanNewSkinPresent());
}

TEST_F(QueriesTest, WeeklyMythEndsWhenBoughtOrRunOut) {
    EXPECT_FALSE(Offers::WeeklyMyth());
    role.weekShop = {5001, now};
    EXPECT_EQ(Offers::WeeklyMyth(), Product(15001));
    EXPECT_GT(Offers::EndDate(*Product(15001)).UnixSeconds(), now);
    // mythId hides the product with this id, though the record holds no purchase of it. The myth
    // that follows has another product, 15002, and is offered again.
    Service<DataHelper>().mythId = 15001;
    EXPECT_FALSE(Offers::WeeklyMyth());
    role.weekShop.weekMythId = 5002;
    EXPECT_TRUE(Offers::WeeklyMyth());
    Buy(15002);
    EXPECT_FALSE(Offers::WeeklyMyth());
}

TEST_F(QueriesTest, GrowingPackageShowsADotForAFreeStep) {
    const auto& steps = Table::Shop::GetProducts(1000);
    // Finds the first step that costs something. If there were none, its index would equal
    // steps.size() and repeat the last case.
    auto paid = std::ranges::find_if(steps, [](auto* step) { return step->PayType != EShopProductPayType::Free; });
    // The step, the start and whether the dot shows. Only the free step 0 started now has one: a
    // start at second 1 has long run out, and -1 and steps.size() lie outside the list.
    const std::tuple<int, int64_t, bool> cases[] = {
        {0, now, true}, {0, 1, false}, {-1, now, false}, {paid - steps.begin(), now, false}, {steps.size(), now, false},
    };
    EXPECT_FALSE(Reddot::CanGrowingReward());
    for (auto [step, start, dot] : cases) {
        role.linkShop = {{1000, step, start}};
        EXPECT_EQ(Reddot::CanGrowingReward(), dot) << step;
    }
}

TEST_F(QueriesTest, DotsFollowTheirRulesGatesAndTheTutorial) {
    struct Dot {
        bool on = false;
        void Show(bool show) { on = show; }
    } shop, unit, relic;
    bool showsRelics = false;
    // A row is the dot, its rule and, for the relic, a gate of its own. The new relic stays dark
    // until showsRelics is true.
    ReddotTable dots{
        {shop, Reddot::CanShop}, {unit, Reddot::CanNewUnit}, {relic, Reddot::CanNewRelic, [&] { return showsRelics; }}};
    auto lit = [&] { return std::array{shop.on, unit.on, relic.on}; };
    role.AddUnit(5001, 1);
    role.AddRelic(10001, 1);
    dots.Refresh();
    EXPECT_EQ(lit(), (std::array{true, true, false}));
    // During the tutorial the rows without a gate go dark although their rules still hold, while
    // the relic's open gate lets its dot through.
    showsRelics = Service<DataHelper>().IsTutorial = true;
    dots.Refresh();
    EXPECT_EQ(lit(), (std::array{false, false, true}));
    dots.Mute();
    EXPECT_EQ(lit(), (std::array{false, false, false}));
}

TEST_F(QueriesTest, PrivateChatDotLastsUntilTheNewestMessageIsRead) {
    int64_t newest = 0;
    Service<LobbyHooks>().chatPartners = [] { return std::vector<int64_t>{7, 12345}; };
    Service<LobbyHooks>().lastPrivateMessage = [&](int64_t partner) { return partner == 12345 ? newest : 0; };
    const std::string read = OutGameClient::AccountKey("peer:role:12345");
    // A stored value that isn't a number must not count as read up to some message.
    Service<Preferences>().SetText(read, "no number");
    // There is no private message yet, since newest is 0. This dot comes from the world channel,
    // and cancelling it leaves only the private rule for the steps below.
    EXPECT_TRUE(Reddot::ChatRoomHasMessage());
    Reddot::CancelWorldMessageRedDot();
    EXPECT_FALSE(Reddot::ChatRoomHasMessage());
    newest = 40;
    EXPECT_TRUE(Reddot::ChatRoomHasMessage());
    Reddot::SetPeerChatMaxId(12345, 40);
    EXPECT_FALSE(Reddot::ChatRoomHasMessage());
    EXPECT_EQ(Service<Preferences>().GetText(read), "40");
}

TEST_F(QueriesTest, PlanBPlaysItsTutorialsInOrder) {
    role.currentWaveGroup = 1;
    EXPECT_EQ(GDRoleHelper::GetTutorialMode(), 100);
    role.tutorialB = true;
    for (int mode : {101, 102, 103}) {
        EXPECT_EQ(GDRoleHelper::GetTutorialMode(), mode);
        // Completing the tutorial doesn't change the mode at once. Only ResetTutorialWG lets the
        // next one be chosen, so after 101 is completed, 102 appears in the next round of the
        // loop.
        role.tutorialList.push_back(static_cast<ETutorial>(GDRoleHelper::GetTutorialId(mode)));
        EXPECT_EQ(GDRoleHelper::GetTutorialMode(), mode) << "the running battle keeps its wave group";
        EXPECT_EQ(GDRoleHelper::GetTutorialWG(false), 1);
        GDRoleHelper::ResetTutorialWG();
    }
    EXPECT_TRUE(GDRoleHelper::GetTutorials().empty());
}

TEST_F(QueriesTest, BeginnersPlayWithTheComputerFirst) {
    struct Case {
        bool planB;
        int games, confirmed;
        bool helper, immediate;
    };
    // In plan B the helper joins and the game starts at once until two games are played or
    // special_confirm is set. Otherwise there is never a helper, and only the very first game
    // starts at once.
    const Case cases[] = {{true, 0, 0, true, true},   {true, 1, 0, true, true},   {true, 1, 1, false, false},
                          {true, 2, 0, false, false}, {false, 0, 0, false, true}, {false, 1, 0, false, false}};
    for (const Case& one : cases) {
        role.tutorialB = one.planB;
        role.totalGameCount = one.games;
        role.SetStatistics("special_confirm", one.confirmed);
        EXPECT_EQ(GDRoleHelper::HasMythHelperNextGame(), one.helper) << &one - cases;
        EXPECT_EQ(GDRoleHelper::ImmediateStartAIGame(), one.immediate) << &one - cases;
    }
    OutGameClient::MakeInitialize();
    EXPECT_FALSE(GDRoleHelper::ImmediateStartAIGame());
    EXPECT_EQ(GDRoleHelper::GetCurrentWaveGroup(), 1);
}

TEST_F(QueriesTest, PriceTexts) {
    // The USD field holds hundredths and is shown in yuan without needless zeros: 600 gives 6 and
    // 648 gives 6.48.
    for (auto [cents, text] : {std::pair(600.0f, "6元"), {648.0f, "6.48元"}, {1.0f, "0.01元"}})
        EXPECT_EQ(Controller::Shop::GetPriceText({.USD = cents}), text);
    // The store has no products yet, so there is no price to show.
    EXPECT_EQ(IAPController::GetPriceText("product.6001"), "None");
    Service<CorvalePurchasing>().products = {{.definition = {.id = "product.6001"}, .metadata = {0.99, "EUR"}}};
    EXPECT_EQ(IAPController::GetPriceText("product.6001"), "EUR 0.99");

    std::string log;
    // Every log line is closed with a semicolon, which lets one string show the lines and their
    // order.
    Subscription listening = Log::Listen([&](LogLevel, const std::string& line) { log += line + ";"; });
    EventLogger::AttributionPurchase({.StoreProductId = "product.6002"});
    EXPECT_EQ(log, "") << "the store doesn't sell it";
    Service<CorvalePurchasing>().products[0].metadata.localizedPrice = 6;
    EventLogger::AttributionPurchase({.StoreProductId = "product.6001"});
    // The net revenue is 70 percent of the price: 6.00 * 0.7 = 4.20.
    EXPECT_EQ(log,
              "Event Name: af_purchase;af_currency: EUR;af_revenue: 6.00;af_quantity: 1;af_item: product.6001;"
              "Event Name: af_net_rev;af_currency: EUR;af_net_rev: 4.20;");
}

// The samples add up over the calls. For 100 and 200 the squared distances from 150 sum to 5000,
// divided by n - 1 = 1, and the root is 70.71. With 300 it is 20000 / 2, whose root is 100. A
// single sample gives 0 instead of a division by zero.
TEST_F(QueriesTest, RoundTripStatisticsUseTheSampleDeviation) {
    StatsCalculator::CalculateRTT(100);
    EXPECT_EQ(StatsCalculator::StdDev(), 0);
    StatsCalculator::CalculateRTT(200);
    EXPECT_NEAR(StatsCalculator::StdDev(), 70.71, 0.01);
    StatsCalculator::CalculateRTT(300);
    EXPECT_FLOAT_EQ(StatsCalculator::Mean(), 200);
    EXPECT_NEAR(StatsCalculator::StdDev(), 100, 0.01);
}

}  // namespace
