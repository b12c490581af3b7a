// Taps on rewards show what they are, also on the pages that other popups embed. The back key closes the tooltip first.
#include <gtest/gtest.h>

#include "Data/ResetCalculator.h"
#include "Protocol/GDRole.h"
#include "Screens/Lobby/Lobby.h"
#include "Support/TestPlayer.h"

namespace {

// Taps one reward in each of four rounds through the lobby's shop popups and expects the right
// description to open over it. The role edit supplies the shop triggers, and the lobby is
// refreshed before the first button is tapped. Each round goes back twice, so the next one starts
// from the lobby.
TEST(Descriptions, OpenInEveryOfferCentreAndCloseWithTheBackKey) {
    TestWorld world;
    TestPlayer player(world);
    player.EditRole([now = player.Do([] { return ResetCalculator::Now().UnixSeconds(); })](GDRole& role) {
        constexpr int Package = 8002, Skin = 8401;
        // The capture reads the time once, before the edit runs, so both triggers start at the
        // same moment.
        role.shopTriggers = {{Package, 0, now}, {Skin, 0, now}};
    });
    player.Do(Lobby::Refresh);

    struct Centre {
        const char *button, *tab, *popup, *reward, *description;
    };
    for (const Centre& centre :
         {Centre{"triggerShopButton", "", "ShopTriggerPackagePopup", "itemViews/ItemResourceView#1",
                 "ItemDescriptionPopup"},
          {"weeklyMythButton", "", "OnlyShopCenterPopup", "skinPresentPopup/itemViews/ItemResourceView#0",
           "UnitInformationPopup"},
          {"vipButton", "", "SpecialShopCenterPopup", "vipProductView/itemViews/ItemView#0", "ItemDescriptionPopup"},
          {"vipButton", "carousel/bar/步步有礼", "SpecialShopCenterPopup", "GrowingItemView#0/itemResourceView",
           "ItemDescriptionPopup"}}) {
        SCOPED_TRACE(centre.popup);
        player.Tap(centre.button);
        player.WaitFor(centre.popup);
        // An empty tab means that the reward is on the page shown first.
        if (*centre.tab) player.Tap(centre.tab);
        world.Run(1);
        player.Tap(fmt::format("{}/{}", centre.popup, centre.reward));
        player.WaitFor(centre.description, 2);
        // This must close the description alone. The half second afterwards would reveal a popup
        // that closes along with it.
        player.Back();
        player.WaitUntilGone(centre.description, 1);
        world.Run(0.5);
        EXPECT_TRUE(player.Sees(centre.popup));
        player.Back();
        player.WaitUntilGone(centre.popup, 2);
    }
}

}  // namespace
