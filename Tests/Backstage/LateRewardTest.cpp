// A reply with rewards may arrive after the player has left the lobby.
#include <gtest/gtest.h>

#include "Engine/Web/Faults.h"
#include "Framework/GameSceneManager.h"
#include "OutGame/Controller/Shop.h"
#include "Platform/DesktopSdk.h"
#include "Protocol/GDRole.h"
#include "Support/TestPlayer.h"

namespace {

TEST(LateReward, AppearsWhenTheLobbyOpensAgain) {
    constexpr int MythPoints = 2005;
    TestWorld world;
    TestPlayer player(world);
    player.EditRole([](GDRole& role) { role.dailyShop = {{MythPoints, 20, ItemType::MythPoint, 0, 3}}; });
    player.SetItemCount(ItemType::Gold, 600);
    player.Do([] {
        Settings<DesktopSdkSettings>().answers["user_login_show_dialog"] = {DesktopAnswer::Ok, 5};
        Service<Faults>().plan = [](ConnectionStep, std::string_view) { return Fault{.delay = RealSeconds(2)}; };
        Controller::Shop::BuyProduct(MythPoints).Detach();
        GameSceneManager::ChangeScene(GameSceneType::IntroScene);
    });
    world.Run(1);
    player.Do([] { Service<Faults>().plan = nullptr; });
    world.Run(3);
    EXPECT_FALSE(player.Sees("RewardResultPopup"));
    player.WaitFor("RewardResultPopup");
    player.TakeRewards();
    player.WaitForLobby();
}

}  // namespace
