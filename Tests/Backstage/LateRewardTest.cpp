// Rewards whose reply is slow: the player may want to leave the lobby before it arrives.
#include <gtest/gtest.h>

#include "Engine/Web/Faults.h"
#include "Framework/GameSceneManager.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/LoginController.h"
#include "Platform/DesktopSdk.h"
#include "Protocol/GDRole.h"
#include "Server/GameServer.h"
#include "Support/TestPlayer.h"

namespace {

// The fixture starts a purchase and leaves the lobby in the same client call, with the reply held
// back, so the outcome of the purchase arrives in another scene. Each test then checks one
// consequence: a late popup, a warning, or a claim that overlaps a login.
struct LateRewardTest : testing::Test {
    // Members are constructed in the order they are declared, and the player takes a reference to
    // the world, so the world must stay first.
    TestWorld world;
    TestPlayer player{world};

    void BuyAndLeave(int product) {
        // The delay of 2 s has to be set before the purchase starts and be longer than the 1 s run
        // below. Otherwise the reply could arrive before the scene has changed.
        player.SetFault({.delay = RealSeconds(2)});
        player.Do([=] {
            Settings<DesktopSdkSettings>().answers["user_login_show_dialog"] = {DesktopAnswer::Ok, 5};
            // Detached, so the call does not wait for the reply and the scene change follows at
            // once.
            Controller::Shop::BuyProduct(product).Detach();
            GameSceneManager::ChangeScene(GameSceneType::IntroScene);
        });
        world.Run(1);
        player.SetFault({});
        world.Run(3);
    }
};

TEST_F(LateRewardTest, AppearsWhenTheLobbyOpensAgain) {
    constexpr int MythPoints = 2005;
    player.EditRole([](GDRole& role) { role.dailyShop = {{MythPoints, 20, ItemType::MythPoint, 0, 3}}; });
    player.SetItemCount(ItemType::Gold, 600);
    BuyAndLeave(MythPoints);
    // By now 1 + 3 = 4 s have run, twice the delay, so the popup is absent because of the scene
    // and not because the reply is still due.
    EXPECT_FALSE(player.Sees("RewardResultPopup"));
    player.WaitFor("RewardResultPopup");
    player.TakeRewards();
    player.WaitForLobby();
}

TEST_F(LateRewardTest, NoPaymentBeginsOutsideTheLobby) {
    constexpr int Diamonds = 6001;
    BuyAndLeave(Diamonds);
    player.WaitForLobby();
    EXPECT_EQ(world.Warnings().find("BuyProduct"), std::string::npos) << world.Warnings();
}

// The first purchase hangs on a pay dialog that stays silent. A different product is then put on
// the order list, and its compensation is requested just before the client leaves for the intro.
TEST_F(LateRewardTest, GoodsMayArriveWhileNobodyIsLoggedIn) {
    constexpr int Diamonds = 6001, MoreDiamonds = 6002;
    player.Do([] {
        Settings<DesktopSdkSettings>().answers["show-pay-dialog"] = {DesktopAnswer::Silent};
        Controller::Shop::BuyProduct(Diamonds).Detach();
    });
    world.Run(1);
    player.EditRole([](GDRole& role) { role.orderList = {{MoreDiamonds}}; });
    player.SetFault({.delay = RealSeconds(0.5)});
    player.Do([] {
        Settings<DesktopSdkSettings>().answers["user_login_show_dialog"] = {DesktopAnswer::Ok, 5};
        Controller::Shop::CompansateOrder();
        GameSceneManager::ChangeScene(GameSceneType::IntroScene);
    });
    world.Run(3);
    EXPECT_EQ(world.Warnings().find("unawaited task"), std::string::npos) << world.Warnings();
}

// The mail popup is opened before the delay is set, so that only the login and the claim are
// slowed. The claim is tapped 0.5 s into the login, and the test passes if its rewards can still
// be taken.
TEST_F(LateRewardTest, DailyLoginWaitsForAClaim) {
    player.Tap("menuButton");
    player.Tap("LobbyMenuPopup/邮件");
    player.SetFault({.delay = RealSeconds(0.5)});
    player.Do([] { LoginController::Login().Detach(); });
    world.Run(0.5);
    player.Tap("MaillItemView/领取");
    player.TakeRewards();
}

struct SlowClaim {
    const char* name;
    std::vector<std::string> taps;  // The last one claims. An input is given a code.
};
class SlowClaimTest : public testing::TestWithParam<SlowClaim> {
  protected:
    TestWorld world;
    TestPlayer player{world};

    // One role is made to suit every row of the table, with points, pass levels, invitations and
    // money at once, so a new kind of claim may need its own preparation here. The claim itself is
    // left to the test, which first sets its fault.
    void OpenItsScreen() {
        player.EditRole([](GDRole& role) {
            role.dailyQuest.point = 40;
            role.dailyQuest.questBoxList.clear();
            role.wavePass.wavePassLevel = 4;
            role.dailyShop = {{2005, 20, ItemType::MythPoint, 0, 3}};
            role.totalIAPCount = 1;
            role.isFirstPurchaseRewarded = false;
            role.inviteInfo.inviteTimes = 2;
            role.inviteInfo.claimIds = {};
        });
        for (int currency : {ItemType::Gold, ItemType::Diamond}) player.SetItemCount(currency, 10'000);
        const auto& taps = GetParam().taps;
        // Stops before the last tap. For DailyLuck only "dailyLuckButton" is tapped; WaveRoad has
        // a single tap, so nothing is, as its claim is on the lobby itself. Writing i + 1 avoids
        // the wrap-around of size() - 1 on an empty list.
        for (size_t i = 0; i + 1 < taps.size(); ++i) {
            taps[i] == "codeInput" ? player.Type(taps[i], "TUMBLE") : player.Tap(taps[i]);
            world.Run(0.5);
        }
    }
    // Makes one step towards a battle per call: it taps the battle button if there is one, else
    // the tab, else goes back one screen. Callers repeat it until something happens.
    void HurryIntoABattle() {
        auto targets = player.Tappable();
        for (const char* wanted : {"customButton", "tabButtons#2"}) {  // A battle, or the tab that offers it.
            auto found = std::ranges::find_if(targets, [=](const auto& target) { return target.contains(wanted); });
            if (found != targets.end()) return player.Tap(*found);
        }
        if (auto screens = player.OpenScreens(); !screens.empty() && screens.back() != "LobbyPage") player.Back();
        world.Run(0.5);
    }
};

TEST_P(SlowClaimTest, ShowsItsRewardsBeforeAnotherBattle) {
    OpenItsScreen();
    player.SetFault({.delay = RealSeconds(1.5)});
    player.Tap(GetParam().taps.back());
    auto isShown = [&] {
        const char* const reveals[] = {"RewardResultPopup", "GiveMythicalUnitPopup", "GiveSkinPopup",
                                       "MatchingStartUser#1/done"};
        return std::ranges::any_of(reveals, [&](const char* reveal) { return player.Sees(reveal); });
    };
    // The comma makes the last operand false, so the wait goes on after each step.
    // Short-circuiting means no further step is made once a reward or the battle is visible.
    world.RunUntil([&] { return isShown() || player.Sees("GamePage") || (HurryIntoABattle(), false); });
    world.Run(2);
    EXPECT_TRUE(isShown());
    EXPECT_FALSE(player.Sees("GamePage"));
}

// The checks fall 0.2 s, 1.5 s and 35 s after the tap: no spinner yet, then a spinner, then input
// that works again although no answer came.
TEST_P(SlowClaimTest, WaitIsShownAndEndsWithoutAnAnswer) {
    OpenItsScreen();
    world.OnServer([](GameServer&) { Service<Faults>().diskIsFull = true; });  // It answers only what it has saved.
    player.Tap(GetParam().taps.back());
    world.Run(0.2);
    EXPECT_FALSE(player.Sees("BlockerView/spinner")) << "it would flicker if the answer came at once";
    world.Run(1.3);
    EXPECT_TRUE(player.Sees("BlockerView/spinner")) << "the screen ignores taps, but looks usable";
    world.Run(33.5);
    EXPECT_FALSE(player.Tappable().empty());
}

const SlowClaim SlowClaims[] = {
    {"WaveRoad", {"WaveRoadRewardView/rewardButton"}},
    {"QuestBox", {"questButton", "DailyQuestBoxItemView/box"}},
    {"Achievements", {"questButton", "QuestPopup/成就", "completeAllButton"}},
    {"Mail", {"menuButton", "LobbyMenuPopup/邮件", "MaillItemView/领取"}},
    {"FirstPurchase", {"firstPurchaseButton", "FirstPurchasePopup/getButton"}},
    {"Pass", {"passButton", "WavePassItemView/freeButton"}},
    {"DailyLuck", {"dailyLuckButton", "DailyLuckPopup/adButton"}},
    {"Invitation", {"quickButton", "MatchingStartUser#1"}},
    {"GiftCode",
     {"menuButton", "LobbyMenuPopup/设置", "PrivacyAggreePopup/okButton", "redeemButton", "codeInput", "submitButton"}},
    {"ShopItem", {"LobbyTabMenuView/商店", "dailyProductViews/buyButton", "BuyCheckPopup/buttonView"}},
    {"MythUnit", {"LobbyTabMenuView/伙伴", "notOwnCards/UnitItemView", "UnitInformationPopup/buyButton"}},
    {"Skin",
     {"LobbyTabMenuView/伙伴", "UnitTabView/拳击袋鼠", "UnitInformationPopup/skinButton",
      "SkinChangePopup/SkinItemView#1", "SkinChangePopup/buyButton", "SkinBuyCheckPopup/buyButton"}},
};
// The name of a row ends the name of its test, as in
// SlowClaimTest.WaitIsShownAndEndsWithoutAnAnswer/Mail, so names must be unique and made of
// letters and digits.
INSTANTIATE_TEST_SUITE_P(, SlowClaimTest, testing::ValuesIn(SlowClaims),
                         [](const auto& test) { return test.param.name; });

}  // namespace
