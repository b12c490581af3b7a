// Whole clients use the ranking, the invitations, the community's benefits, the live-stream tasks and the videos.
#include <gtest/gtest.h>

#include "Data/Tables/All.h"
#include "Engine/Device.h"
#include "Engine/Draw/Picture.h"
#include "Engine/Web/WebServer.h"
#include "Framework/Settings.h"
#include "Framework/TimeHelper.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/ShareToNewPlayerManager.h"
#include "OutGame/VideoController.h"
#include "Platform/DesktopSdk.h"
#include "Screens/Activities/GameLivePopup.h"
#include "Screens/Social/RankPage.h"
#include "Server/GameServer.h"
#include "Support/TestPlayer.h"

namespace {

using Lines = std::vector<std::string>;

// Drives the social screens from the lobby to the server and back, with a fresh world and a single
// player for each test. Tests arrange the role or the server's records first, reach a screen
// through the helpers for the menu and the benefits, and then check texts, red dots and item
// counts. The desktop SDK's settings supply the answers to shares and the address of the group
// code, and a small web server inside the client supplies pages and images. Waiting matters
// throughout, because claims and page loads finish some time after the tap.
struct SocialTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    // With SCREENSHOTS=FOLDER it also saves a screenshot.
    void ExpectGoodLooks(const std::string& name) {
        // Lets opening animations settle, so that neither the check nor the picture catches a
        // half-open screen.
        world.Run(0.8);
        EXPECT_EQ(player.LookFaults(), Lines{}) << name;
        if (const char* folder = std::getenv("SCREENSHOTS")) player.Screenshot(fmt::format("{}/{}.png", folder, name));
    }
    void ExpectToast(std::string_view text) {
        // Compares the remembered text and not the view, so a toast that has already faded still
        // counts. An equal toast from earlier in the test would count too.
        player.WaitUntil([&] { return Toast::LastToastText() == text; });
    }
    int Count(int item) { return player.Role().GetItemCount(item); }
    void WaitForInput() {
        // The blocker needs a moment to appear after a tap. Without this pause the condition could
        // hold before the request has even begun.
        world.Run(0.1);
        player.WaitUntil([] { return !Blocker::IsShow(); });
    }
    void OpenFromMenu(const std::string& entry) {
        player.Tap("menuButton");
        player.Tap("LobbyMenuPopup/" + entry);
    }
    void OpenRanking() {
        OpenFromMenu("排行榜");
        player.WaitFor("RankPage");
        // The page already exists behind the curtain, so finding it is not enough: taps have to
        // wait until the curtain has gone.
        player.WaitUntilGone("CurtainPopup");
    }
    void OpenBenefit(const std::string& button) {
        player.Tap("gameBenefitButton");
        // Gives the buttons behind the benefit button time to come up before one of them is
        // tapped.
        world.Run(0.4);
        player.Tap(button);
    }

    // A web server on the client's loop that has an image at /image.png. Returns its URL.
    std::string Serve(std::function<std::string(const HttpRequest&)> otherPages = {}) {
        return player.Do([&] {
            // The client's services own the server, so it goes on answering after Serve has
            // returned.
            auto& web = Service<Own<WebServer>>() = Make<WebServer>();
            web->On("/image.png", [](HttpRequest) -> Task<HttpReply> {
                co_return HttpReply{.body = EncodePng(2, 1, {0xFFC06030, 0xFF50C0F0})};
            });
            // Copies the function, since requests arrive after Serve has returned. A test that
            // asks for /page has to pass one, because calling an empty std::function throws.
            web->On("/page", [otherPages](HttpRequest request) -> Task<HttpReply> {
                co_return HttpReply{.body = otherPages(request)};
            });
            return fmt::format("http://127.0.0.1:{}", web->Port());
        });
    }
};

// ---- the ranking ----------------------------------------------------------------------------------------------------

TEST_F(SocialTest, RankingShowsBothDifficultiesAndTheirDetails) {
    OpenRanking();
    player.WaitFor("meHaveRank/通关42波");
    EXPECT_EQ(player.Text("RankTopOne/waveText"), "通关80波");
    ExpectGoodLooks("rank");

    // Takes the rank from the list and expects the same in the details, so the test does not
    // depend on how many players rank above.
    std::string rank = player.Text("meHaveRank/rankText");
    player.Tap("meHaveRank");
    EXPECT_EQ(player.Text("RankDetailPopup/rankText"), "第" + rank + "名");
    EXPECT_EQ(player.Text("RankDetailPopup/diffText"), "普通");
    ExpectGoodLooks("rank-detail");
    player.Tap("RankDetailPopup/UnitItemView");
    player.WaitFor("UnitInformationPopup");
    player.Back();
    player.WaitUntilGone("UnitInformationPopup");
    player.Tap("RankDetailPopup/close");

    // This difficulty is not open yet: the tap gives a toast, and the list stays on the normal
    // ranking with the player's own row.
    player.Tap("RankPage/地狱");
    ExpectToast("预计即将进行更新");
    EXPECT_TRUE(player.Sees("meHaveRank"));
    player.Tap("rankList/第27波");  // The last row.
    player.Tap("RankDetailPopup/close");

    player.Tap("RankPage/困难");
    // The player has no result at this difficulty, so the row without a rank replaces the one with
    // a rank.
    player.WaitFor("meHaveNotRank");
    EXPECT_FALSE(player.Sees("meHaveRank"));
    ExpectGoodLooks("rank-hard");
    // The bubble can be closed in two ways, with Back and with a tap beside it. Neither may close
    // the ranking, which is still used afterwards.
    player.Tap("RankPage/tipButton");
    player.WaitFor("rankTipBubble");
    player.Back();
    player.WaitUntilGone("rankTipBubble");
    player.Tap("RankPage/tipButton");
    player.WaitFor("rankTipBubble");
    player.Tap("ImageTipCloseArea");
    player.Tap("RankTopOne");
    EXPECT_EQ(player.Text("RankDetailPopup/rankText"), "第1名");
    EXPECT_EQ(player.Text("RankDetailPopup/diffText"), "困难");
}

TEST_F(SocialTest, RankingShowsPlayersAsTheyAreNow) {
    // The ranked result is older than the new name, so the list can only show that name if it
    // looks up the player's current profile.
    player.Tap("LobbyPage/profileView");
    player.Tap("ProfilePopup/renameButton");
    player.ChooseName("新名字");
    player.Tap("ProfilePopup/close");
    world.Run(0.3);  // Else it would be a double tap, because the menu's button lies in the same place.
    OpenRanking();
    player.WaitFor("meHaveRank/新名字");
}

TEST_F(SocialTest, EmptyRankingClosesBackToTheMenuOrOnToTheShop) {
    world.OnServer([](GameServer& server) {
        // Removes the best results of all stored players, which leaves the ranking with neither a
        // first place nor an own row.
        for (const auto& [id, stored] : server.Players()) server.Find(id)->file.best.clear();
    });
    OpenRanking();
    player.WaitFor("RankPage/emptyTip");
    EXPECT_FALSE(player.Sees("RankTopOne") || player.Sees("RankMe"));
    ExpectGoodLooks("rank-empty");
    // Two presses in quick succession may close the ranking but must not take the menu beneath it
    // along.
    player.Back();
    player.Back();
    player.WaitFor("LobbyMenuPopup");
    EXPECT_FALSE(player.Sees("RankPage") || player.Sees("CurtainPopup"));

    player.Tap("LobbyMenuPopup/排行榜");
    // Tapping the goods leads to the shop, for which both the ranking and the menu under it have
    // to close.
    player.Tap("RankPage/GoodsView#1");
    player.WaitFor("ShopTabView");
    world.Run(2);
    EXPECT_FALSE(player.Sees("RankPage") || player.Sees("LobbyMenuPopup"));
}

TEST_F(SocialTest, RankDetailRoundsSharesAndCopesWithOddEntries) {
    auto show = [&](GDRankingData entry) {
        player.Do([&] { Open(RankDetailParam{entry}).Detach(); });
        world.Run(0.5);
    };
    // Halves go to the even number: 0.625 makes 62.5 and 37.5, shown as 62 and 38, and 0.125 makes
    // 12 and 88. With 0.725 the second share falls just below 27.5 in float arithmetic, so it
    // becomes 27 and the two add up to 99.
    for (auto [amount, first, second] :
         {std::tuple(0.625f, "62%", "38%"), {0.125f, "12%", "88%"}, {0.725f, "72%", "27%"}}) {
        show({.amount = amount, .players = {{}, {}}});
        EXPECT_EQ(player.Text("TeamMemberView#0/amountText"), first);
        EXPECT_EQ(player.Text("TeamMemberView#1/amountText"), second);
    }

    show({.players = {{.newMyths = {{5001, 0}}}, {.myths = {5003}}}});  // The newer lists hold for both players.
    EXPECT_TRUE(player.Sees("TeamMemberView#0/UnitItemView"));
    EXPECT_TRUE(player.Sees("TeamMemberView#1/noUnitObj"));

    show({.score = 100'000, .players = {{.profileId = 7, .frameId = 777, .nickname = "<b>甲</b>", .myths = {-4}}}});
    EXPECT_EQ(player.Text("RankDetailPopup/scoreText"), "100000");
    EXPECT_EQ(player.Text("RankDetailPopup/diffText"), "???");
    EXPECT_EQ(player.Text("TeamMemberView/nameText"), "<b>甲</b>");
    EXPECT_TRUE(player.Sees("TeamMemberView/noUnitObj"));
    EXPECT_FALSE(player.Sees("TeamMemberView#1"));
}

// ---- invitations and benefits ---------------------------------------------------------------------------------------

TEST_F(SocialTest, ShareQuestsAreClaimedUntilTheRedDotGoesOut) {
    int diamonds = Count(ItemType::Diamond), scrolls = Count(ItemType::Scroll);
    player.WaitFor("gameBenefitButton/reddot");
    OpenBenefit("shareGiftButton");
    // The first three quests can be claimed from the start. The red dot has to stay until the last
    // of them is taken, so it is checked once before the third claim and once after it.
    player.Tap("ShareToNewItemView#0/claimButton");
    WaitForInput();
    ExpectGoodLooks("share");
    player.Tap("ShareToNewItemView#1/claimButton");
    ExpectToast("奖励领取成功");
    EXPECT_TRUE(player.Sees("gameBenefitButton/reddot"));
    player.Tap("ShareToNewItemView#2/claimButton");
    WaitForInput();

    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 100);
    EXPECT_EQ(Count(ItemType::Scroll), scrolls + 50);
    // One of the quests gives a profile frame instead of a countable item, so it is looked for in
    // the role's list.
    EXPECT_TRUE(std::ranges::any_of(player.Role().frameList, [](const auto& frame) { return frame.id == 5; }));
    EXPECT_FALSE(player.Sees("ShareToNewPopup/claimButton") || player.Sees("gameBenefitButton/reddot"));
    player.WaitFor("LobbyPage/topGoodsView/GoodsView#2/" + std::to_string(diamonds + 100));

    for (const char* button : {"ShareToNewItemView#3/邀请", "ShareToNewPopup/gameCircleButton"}) {
        // A share that gets no answer must not leave the button dead: the second tap, answered
        // with Ok, still has to put the invitation on the clipboard.
        for (DesktopAnswer answer : {DesktopAnswer::Silent, DesktopAnswer::Ok}) {
            player.Do([=] { Settings<DesktopSdkSettings>().answers["user-share-by-view"] = {answer}; });
            player.Tap(button);
        }
        player.WaitUntil([] { return Service<Device>().Clipboard() == Settings<DesktopSdkSettings>().invitation; });
        player.Do([] { Service<Device>().SetClipboard(""); });
    }
}

TEST_F(SocialTest, LastShareQuestRemovesTheInvitationButtons) {
    player.EditRole([](GDRole& role) {
        // Ten invitations and four finished quests leave just the fifth to claim, which is row 4.
        role.inviteCount = 10;
        for (int id : {1, 2, 3, 4}) role.SetStatistics(fmt::format("share_quest_{}", id), 1);
    });
    OpenBenefit("shareGiftButton");
    player.Tap("ShareToNewItemView#4/claimButton");
    WaitForInput();
    player.Tap("ShareToNewPopup/close");
    player.WaitUntilGone("shareGiftButton");
    // With the invitations gone, the benefit button no longer offers a choice and opens the
    // benefits directly.
    player.Tap("gameBenefitButton");
    player.WaitFor("GameBenefitPopup");
}

TEST_F(SocialTest, InvitationNamesThePlayerTheRoomAndTheDifficulty) {
    // Wave group 2 has to appear twice: as wg=2 in the parameters and as share_hard in the name of
    // the share.
    player.EditRole([](GDRole& role) { role.currentWaveGroup = 2; });
    player.Do([&] {
        // The text and the expected value are made within one call, so that both read the same
        // second for roomTime. The parameter shType occurs twice, first with the fixed value and
        // later with the one passed in.
        EXPECT_EQ(ShareToNewPlayerManager::GetShareParamsWithRoomCode("567", "BattleCreate"),
                  fmt::format("activityType=room_code&roleId={}&shType=ThreeDot&roomId=567&roomTime={}"
                              "&shType=BattleCreate&wg=2",
                              player.Role().id, TimeHelper::CurrentTime().UnixSeconds()));
        EXPECT_EQ(ShareToNewPlayerManager::GetShareIdFromWaveGroup(), "share_hard");
    });
}

TEST_F(SocialTest, OnlyASuccessfulDailyShareIsReported) {
    // Shares once with the given answer and tells whether the daily quest can now be claimed.
    auto share = [&](DesktopAnswer answer) {
        player.Do([&] {
            Settings<DesktopSdkSettings>().answers["user-share-by-view"] = {answer};
            ShareToNewPlayerManager::TryShareToWx_DailyTask().Detach();
        });
        world.Run(2);
        return player.Do([] { return OutGameClient::Role().dailyQuest.CanReward(EQuest::TryShare); });
    };
    // The failure has to come first, because after a success the quest stays claimable and would
    // hide a wrong report.
    EXPECT_FALSE(share(DesktopAnswer::Fail));
    EXPECT_EQ(player.Do(Toast::LastToastText), "");
    EXPECT_TRUE(share(DesktopAnswer::Ok));
    ExpectToast("分享成功.");
}

TEST_F(SocialTest, BenefitsAreClaimedAndTheDailyOnesReturnTheNextDay) {
    int diamonds = Count(ItemType::Diamond), gold = Count(ItemType::Gold);
    OpenBenefit("shareCircleButton");
    for (int row : {0, 1}) {
        player.Tap(fmt::format("GameBenefitItemView#{}/claimButton", row));
        WaitForInput();
    }
    ExpectGoodLooks("benefit");
    // One of the three benefits is still unclaimed, so the red dot stays until the third has been
    // taken as well.
    EXPECT_TRUE(player.Do(Controller::Reddot::CanNewGameCircle));
    player.Tap("GameBenefitItemView#2/claimButton");
    WaitForInput();
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 50);
    EXPECT_EQ(Count(ItemType::Gold), gold + 200);
    EXPECT_FALSE(player.Do(Controller::Reddot::CanNewGameCircle));
    player.WaitFor("LobbyPage/topGoodsView/GoodsView#2/" + std::to_string(diamonds + 50));

    world.MoveClock(TimeSpan::Days(1));
    // A restarted client has to learn from the server which benefits are open. Row 1 is a daily
    // one and can be claimed again, while row 0 was given once and stays done.
    player.Restart();
    player.WaitForLobby();
    OpenBenefit("shareCircleButton");
    player.WaitFor("GameBenefitItemView#1/claimButton");
    EXPECT_TRUE(player.Sees("GameBenefitItemView#0/done"));
}

TEST_F(SocialTest, DailyBenefitReturnsAtMidnightWhileItIsOpen) {
    OpenBenefit("shareCircleButton");
    player.Tap("GameBenefitItemView#1/claimButton");
    WaitForInput();
    player.WaitFor("GameBenefitItemView#1/done");
    // Moves by exactly the rest of the day while the popup is open. The row has to change back
    // without a restart or a new visit.
    world.MoveClock(player.Do(ResetCalculator::GetRemainThisDay));
    player.Tap("GameBenefitItemView#1/claimButton");
    player.WaitFor("GameBenefitItemView#1/done");
}

TEST_F(SocialTest, GroupCodeShowsItsFailureAndLoadsAtTheNextVisit) {
    std::string site = Serve([](const HttpRequest&) { return "no image"; });
    // The code is loaded on entering the group tab, so the visit changes the address first and
    // then goes to the other tab and back.
    auto visit = [&](const std::string& path) {
        player.Do([&] { Settings<DesktopSdkSettings>().groupCode = site + path; });
        player.Tap("GameBenefitPopup/游戏圈");
        player.Tap("GameBenefitPopup/玩家群");
    };
    OpenBenefit("shareCircleButton");
    // This page answers with text instead of an image, which has to show the error view.
    visit("/page");
    player.WaitFor("wxGroupQRCodeErr");
    ExpectGoodLooks("benefit-group");
    // The earlier failure must not be remembered: the next visit loads the new address and hides
    // the error.
    visit("/image.png");
    player.WaitFor("wxGroupQRCode");
    EXPECT_FALSE(player.Sees("wxGroupQRCodeErr"));
}

// ---- live streams and videos ----------------------------------------------------------------------------------------

TEST_F(SocialTest, LiveTasksAreClaimedAndSortedAndTheCheckInTurnsWeekly) {
    auto open = [&] { player.Do([] { Open(GameLiveParam{}).Detach(); }); };
    // Claiming may open several reward popups in turn, so they are closed until none is left.
    // Waiting for the button to go then shows that the claim has reached the view.
    auto claim = [&](const std::string& view) {
        player.Tap(view + "/claimButton");
        player.WaitFor("RewardResultPopup");
        while (player.Sees("RewardResultPopup")) player.Back(), world.Run(1);
        player.WaitUntilGone(view + "/claimButton");
    };
    // Leaves one live task ready to be claimed, so that the list has something to sort to the top.
    player.EditRole([](GDRole& role) { role.liveQuest[106] = {106, 1, false, ResetCalculator::Now().UnixSeconds()}; });
    int scrolls = Count(ItemType::Scroll);
    open();
    ExpectGoodLooks("live");
    claim("GameLiveWeeklyItem");
    EXPECT_TRUE(player.Sees("新人报到") && player.Sees("本周已领取1/1次"));

    player.Tap("GameLivePopup/直播任务");
    ExpectGoodLooks("live-tasks");
    EXPECT_TRUE(player.Sees("liveDotView") && player.Sees("GameLiveItem#0/~40 波"));
    claim("GameLiveItem");
    EXPECT_FALSE(player.Sees("liveDotView"));
    // The claimed task with its 40 waves gives up the first row to an unclaimed one that counts
    // minutes.
    EXPECT_TRUE(player.Sees("GameLiveItem#0/~分钟"));
    // The check-in and the task together give 30 + 50 = 80 scrolls.
    EXPECT_EQ(Count(ItemType::Scroll), scrolls + 30 + 50);
    player.Tap("GameLivePopup/累计任务");
    player.Tap("liveInfoButton");
    ExpectGoodLooks("live-chain");

    // A week later the newcomer's check-in has given way to the weekly one.
    world.MoveClock(TimeSpan::Days(7));
    player.Restart();
    player.WaitForLobby();
    open();
    player.WaitFor("GameLivePopup/每周报到");
}

TEST_F(SocialTest, VideosLoadWithoutTheBrokenOneAndAreMarkedSeen) {
    OpenFromMenu("视频");
    player.WaitFor("VideoPopup/emptyRoot");
    player.Tap("VideoPopup/close");

    // Both variables are declared before the handler because it reads the site's address only when
    // a request comes in, by which time Serve has returned it.
    std::string site, opened;
    site = Serve([&](const HttpRequest& request) -> std::string {
        std::string url = request.Query("url");
        // An unfinished piece of JSON stands for a video whose details cannot be read. It has to
        // be left out without stopping the others.
        if (url.ends_with("broken")) return "[";
        // The title repeats what follows the first = in the requested address, which shows how the
        // id was escaped: a&b arrives as a%26b.
        return fmt::format(R"({{"title": "{}", "thumbnail_url": "{}/image.png"}})", url.substr(url.find('=') + 1),
                           site);
    });
    player.Do([&] {
        Settings<VideoSettings>() = {site + "/page", "https://videos.example/watch?v="};
        // The numbers decide the order, highest first: a&b with 5, then first with 1. The broken
        // one with 3 would have come between them.
        VideoController::Requested().Datas["en"] = {{"first", 1}, {"broken", 3}, {"a&b", 5}};
        // Catches the address that would be opened, so that the test can compare it.
        Service<Device>().browser = [&](const std::string& url) { opened = url; };
    });
    player.Tap("LobbyMenuPopup/视频");
    EXPECT_EQ(player.Text("VideoItemView#0/titleText"), "a%26b");
    EXPECT_EQ(player.Text("VideoItemView#1/titleText"), "first");
    player.Tap("VideoItemView#0");
    ExpectGoodLooks("videos");
    EXPECT_EQ(opened, "https://videos.example/watch?v=a%26b");
    EXPECT_FALSE(player.Sees("VideoItemView#0/reddotRoot") || player.Sees("VideoItemView#2"));
    EXPECT_TRUE(player.Sees("VideoItemView#1/reddotRoot"));
    // The server stores the id itself, a&b, and not the escaped form used in the address.
    player.OnServer([](Player& stored) { EXPECT_EQ(stored.role.config.seenVideoList, Lines{"a&b"}); });
}

}  // namespace
