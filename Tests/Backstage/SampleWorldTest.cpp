/*
 * Starts a whole client on the sample data, which must be in place before the client is built, and
 * checks that its role in the lobby equals the server's.
 */
#include <gtest/gtest.h>

#include "Backstage/Client.h"
#include "Engine/TempFolder.h"
#include "Server/SamplePlayer.h"

TEST(SampleWorld, ClientStartsAsTheSamplePlayer) {
    TempFolder data;
    UseSampleWorld(data.path / "Server");
    Client client(data.path, "me", 0, 0);
    for (int i = 0; i < 2000 && !client.InLobby(); ++i) client.Do([&] { client.loop.Step(RealMs(25)); });
    ASSERT_TRUE(client.InLobby());

    GDRole known = client.Do([] { return OutGameClient::Role(); });
    EXPECT_EQ(known.userInfo.name, "小守卫");
    EXPECT_EQ(ToText(known), ToText(client.backstage->Server().Look(known.id)->role));
}
