// A purchase's reply may arrive after the player has left the lobby.
#include <gtest/gtest.h>

#include "Framework/GameSceneManager.h"
#include "OutGame/Controller/Shop.h"
#include "Platform/DesktopSdk.h"
#include "Protocol/GDRole.h"
#include "Support/TestPlayer.h"

namespace {

struct LateRewardTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    void BuyAndLeave(int product) {
        player.SetFault({.delay = RealSeconds(2)});
        player.Do([=] {
            Settings<DesktopSdkSettings>().answers["user_login_show_dialog"] = {DesktopAnswer::Ok, 5};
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

}  // namespace
