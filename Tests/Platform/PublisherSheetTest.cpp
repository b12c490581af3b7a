// The desktop stand-in's sheets, driven by taps and the back key while the game blocks its own input.
// SHEET_PICTURES=FOLDER saves a screenshot of each.
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Device.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Ui/Keyboard.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/SystemPopup.h"
#include "Platform/DesktopSdk.h"
#include "Platform/Platform.h"
#include "Platform/PublisherSheet.h"

namespace {

struct PublisherSheetTest : testing::Test {
    MainLoop loop;
    std::vector<std::string> paid;
    // When false, the backend's pay callback throws before it records the order, as a server that
    // refuses it would.
    bool serverAccepts = true;
    // The game's own popup beneath the sheets, used to see whether a back press leaks through to
    // it.
    Ref<ViewBase> gamePopup;

    PublisherSheetTest() {
        Service<Assets>().AddContent();
        gamePopup = Rehearsal().Show(*ScreenClass::Find("SystemPopup"));
        // Blocks the game's input from the start, so every tap and back press in these tests must
        // reach the sheets in spite of it.
        Blocker::Block(false);
        Settings<DesktopSdkSettings>().showsSheets = true;
        SDK::Connect(Make<DesktopSdk>(PublisherBackend{.pay = [this](std::string order) -> Task<> {
            if (!serverAccepts) throw std::runtime_error("unknown order");
            paid.push_back(order);
            co_return;
        }}));
    }
    // Runs the loop in frames of 25 ms; the default of 0.2 seconds is about eight frames.
    void Pass(double seconds = 0.2) {
        for (; seconds > 0; seconds -= 0.025) loop.Step(RealMs(25));
    }
    // Lets a queued sheet open before it is read, so each call also moves the clock by 0.2
    // seconds, which counts in the timed tests. A sheet must be open by then, since the result is
    // dereferenced.
    PublisherSheet& Sheet(const char* picture = nullptr) {
        Pass();
        if (const char* folder = std::getenv("SHEET_PICTURES"); folder && picture) {
            Service<Screen>().OpenHidden(1080, 1920);
            Pass(0.05);
            Service<Screen>().Save(fmt::format("{}/{}.png", folder, picture));
        }
        return *PublisherSheet::Current();
    }
    void Tap(Button& button) {
        Service<Pointer>().Click(button.node);
        Pass();
    }
    // Waits first, so that the sheet just asked for is open and takes the key instead of the game.
    void PressBack() {
        Pass();
        Service<Keyboard>().Press(Keyboard::Key::Back);
        Pass();
    }
};

TEST_F(PublisherSheetTest, PaymentSucceedsOnlyIfConfirmedAndAccepted) {
    auto confirmed = Platform::Pay({"confirmed", 1280});
    // Money is given in hundredths: 1280 is shown as 12.80.
    EXPECT_EQ(Sheet("pay").headlineText.Text(), "¥12.80");
    EXPECT_TRUE(paid.empty());
    EventManager::emit(GlobalSignal::Event_LobbyToGame);  // It stays over the battle.
    Tap(Sheet().confirmButton);

    auto cancelled = Platform::Pay({"cancelled", 600});
    Tap(Sheet().cancelButton);
    auto backedOut = Platform::Pay({"backed out", 600});
    PressBack();
    // Set only now, so the earlier payments can't fail for this reason; the refused one is
    // confirmed by the player and still fails.
    serverAccepts = false;
    auto refused = Platform::Pay({"refused", 600});
    Tap(Sheet().confirmButton);

    EXPECT_TRUE(confirmed.Succeeded());
    // A failed payment must also finish, or the caller would wait forever.
    for (auto* failed : {&cancelled, &backedOut, &refused}) EXPECT_TRUE(failed->Finished() && !failed->Succeeded());
    EXPECT_EQ(paid, std::vector<std::string>{"confirmed"});
}

TEST_F(PublisherSheetTest, VideoRewardsOnlyAfterItsCountdown) {
    std::string outcomes;
    auto show = [&] {
        Platform::ShowRewardedVideoAd({"ad", {}, [&] { outcomes += "reward;"; }, [&] { outcomes += "quit;"; }});
    };
    show();
    Pass(2);
    // About 2.2 seconds have passed, counting the wait in Sheet.
    EXPECT_EQ(Sheet("video").headlineText.Text(), "3");
    Tap(Sheet().cancelButton);
    show();
    PressBack();
    show();
    // The reward falls between 4.5 and 5.5 seconds after the start. Leaving earlier, by button or
    // back key, only reports a quit.
    Pass(4.5);
    EXPECT_EQ(outcomes, "quit;quit;");
    Pass(1);
    EXPECT_EQ(outcomes, "quit;quit;reward;");
    EXPECT_FALSE(PublisherSheet::Current());
}

TEST_F(PublisherSheetTest, ShareCopiesTheRoomCodeOrAnInvitation) {
    auto room = Platform::ShareMsg({.query = "activityType=room_code&roleId=42&roomId=10567&roomTime=1&wg=1"});
    EXPECT_EQ(Sheet("share-room").headlineText.Text(), "10567");
    EXPECT_EQ(Service<Device>().Clipboard(), "10567");
    // Unlike the payment sheet, the notice closes when a battle starts, and closing it completes
    // the share.
    EventManager::emit(GlobalSignal::Event_LobbyToGame);
    Pass(0.1);
    EXPECT_TRUE(room.Succeeded()) << "the notice must not stay over a battle that starts";

    auto invitation = Platform::ShareMsg({.query = "activityType=newer_gift&roleId=42"});
    Sheet("share-invitation");
    // Nobody taps here: the notice goes away by itself within this time, and the share counts as
    // done.
    Pass(7);
    EXPECT_TRUE(invitation.Succeeded());
    EXPECT_EQ(Service<Device>().Clipboard(), Settings<DesktopSdkSettings>().invitation);
}

TEST_F(PublisherSheetTest, SheetsQueueAndKeepTheBackKeyFromTheGame) {
    // Lifts the fixture's block, so the game could now react to the back key and a leaked press
    // would close its popup.
    Blocker::UnBlock();
    Platform::OpenWebview({.userProtocol = true});
    Platform::OpenWebview({.userPrivacy = true});
    Platform::OpenWebview({.url = "https://tumblewarden.example/download"});
    // The three pages were requested together but appear one at a time, in that order, each after
    // a back press closes the one before.
    for (auto [picture, words] : {std::pair{"agreement", "同意"}, {"privacy", "删除数据"}, {"no-page", "网页"}}) {
        EXPECT_TRUE(Sheet(picture).bodyText.Text().contains(words)) << picture;
        PressBack();
    }
    EXPECT_FALSE(PublisherSheet::Current());
    Pass(1);
    // Three presses closed three sheets and none reached the popup; with no sheet left, the fourth
    // press does.
    EXPECT_TRUE(gamePopup && gamePopup->IsShow());
    PressBack();
    Pass(1);
    EXPECT_FALSE(gamePopup && gamePopup->IsShow());
}

TEST_F(PublisherSheetTest, AlertReportsThePressedButtonUnlessScripted) {
    std::string pressed;
    auto ask = [&]() -> Task<> {
        auto result = co_await Platform::ShowModal({.content = "要清除缓存吗？", .showCancel = true, .title = "提示"});
        pressed += result.confirm ? "confirm;" : "cancel;";
    };
    ask().Detach();
    Tap(Sheet("alert").confirmButton);
    ask().Detach();
    Tap(Sheet().cancelButton);
    // A scripted answer takes precedence over showing a sheet, so this alert is confirmed without
    // a tap.
    Settings<DesktopSdkSettings>().answers["sdk-alert"] = {DesktopAnswer::Ok};
    ask().Detach();
    Pass();
    EXPECT_EQ(pressed, "confirm;cancel;confirm;");
    EXPECT_FALSE(PublisherSheet::Current());
}

}  // namespace
