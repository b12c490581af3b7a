// A whole client upgrades a relic through its popup, against the real server.
#include <gtest/gtest.h>

#include "Backstage/Client.h"
#include "Data/Tables/Collection.h"
#include "Engine/TempFolder.h"
#include "Screens/Collection/RelicInformationPopup.h"

TEST(RelicTest, DoubleTapUpgradesOnce) {
    constexpr int Id = 10001, Copies = 50, Gold = 50'000;
    // Lets a temporary server pick a port and closes it on return, which leaves the number free
    // for the client. The server needs a main loop, so one exists for as long as it does.
    auto freePort = [] {
        MainLoop loop;
        return Make<WebServer>()->Port();
    };
    TempFolder data;
    Client client(data.path, "first", freePort(), freePort());
    auto run = [&](int frames) {
        while (frames-- > 0) client.Do([&] { client.loop.Step(RealMs(25)); });
    };
    // Up to 1200 frames of 25 ms, or 30 seconds of the client's time.
    for (int i = 0; i < 1200 && !client.InLobby(); ++i) run(1);
    ASSERT_TRUE(client.InLobby());

    UseLoop mine(&client.loop);
    GDRole& onServer = client.backstage->Server().Find(client.Role())->role;
    // The server decides on the upgrade and the popup reads the client's copy, so both must hold
    // the same relic and gold.
    for (GDRole* role : {&onServer, &OutGameClient::Role()}) {
        role->relics[Id] = {.id = Id, .level = 1, .quantity = Copies};
        role->items[ItemType::Gold] = {.id = ItemType::Gold, .quantity = Gold};
    }
    Open(RelicInformationParam{.TableData = Table::Relic::Get(Id)}).Detach();
    run(40);
    Node& popup = CanvasRoot::Popups().Find<RelicInformationPopup>()->node;
    // The second tap follows in the same frame, the third 8 frames or 200 ms later, and a last
    // second lets everything settle. Three taps must cost one upgrade.
    for (int wait : {0, 8, 40}) {  // The server has answered when the last tap comes.
        Service<Pointer>().Click(*popup.FindBelow("upgradeButton"));
        run(wait);
    }

    EXPECT_EQ(onServer.GetRelicLevel(Id), 2);
    EXPECT_TRUE(onServer.config.IsSeenRelic(Id));
    EXPECT_EQ(client.Gold(), Gold - Table::RelicConfig::GetNeedGoldCost(1));
    EXPECT_EQ(popup.FindBelow("levelText")->Get<Label>()->Text(), "2");
}
