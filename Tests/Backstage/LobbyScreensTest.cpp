// A whole client claims quests, mail and the pass, and changes its settings, against the real server.
#include <gtest/gtest.h>

#include "Data/Tables/All.h"
#include "Engine/Device.h"
#include "Engine/Ui/RecyclingList.h"
#include "Framework/Ui/Toast.h"
#include "Framework/Ui/View.h"
#include "OutGame/Controller/Mail.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/SettingController.h"
#include "Platform/DesktopSdk.h"
#include "Protocol/MailCategory.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Social/PolicyPopups.h"
#include "Server/GameServer.h"
#include "Server/Player.h"
#include "Support/TestPlayer.h"

namespace {

using Controller::Reddot;
using Lines = std::vector<std::string>;

// The common base of the quest, mail, setting and pass fixtures. Tests change the stored player on
// the server, act through the client's screens, and compare what is shown with the item counts of
// the role.
struct LobbyScreenTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    int Count(int item) { return player.Role().GetItemCount(item); }
    // The restart makes the client load the changed player afresh. Tests that want the client to
    // be surprised by a change call OnServer alone.
    void Prepare(const std::function<void(Player&)>& change) {
        player.OnServer(change);
        player.Restart();
        player.WaitForLobby();
    }
    void OpenFromMenu(const std::string& entry) {
        player.Tap("menuButton");
        player.Tap("LobbyMenuPopup/" + entry);
    }
    // Polls, because a label may follow its value late. The limit of 180 s is set by the midnight
    // test: 25 s to midnight and up to 120 s until the login make 145 s.
    void WaitForText(std::string_view label, std::string_view text) {
        EXPECT_TRUE(world.RunUntil([&] { return player.Text(label) == text; }, 180)) << label << " is not " << text;
    }
    // Takes the localization key and compares the translated text, so a test does not depend on
    // the wording.
    void ExpectToast(std::string_view key) {
        player.WaitUntil([&] { return Toast::LastToastText() == LocalizationManager::GetText(key); });
    }
    // Comparing with an empty list, rather than asking whether it is empty, makes a failure print
    // the faults found.
    void ExpectGoodLooks() {
        world.Run(0.6);
        EXPECT_EQ(player.LookFaults(), std::vector<std::string>{});
    }
    // The screen must be named because the mail popup has a currency bar of its own. The bar must
    // show plain digits, unlike quest progress, which is shortened to forms such as 7.3K.
    void ExpectCounters(const std::string& screen) {
        world.Run(3);
        EXPECT_EQ(player.Text(screen + "/GoodsView#1/valueText"), std::to_string(Count(ItemType::Gold)));
        EXPECT_EQ(player.Text(screen + "/GoodsView#2/valueText"), std::to_string(Count(ItemType::Diamond)));
    }
};

// ---- quests ---------------------------------------------------------------------------------------------------------

struct QuestTest : LobbyScreenTest {};

// Follows one quest from claim to box: 10 stored points and 10 from the claim make 20, which opens
// the first box. The red dots must appear and go along with what can be claimed.
TEST_F(QuestTest, DailyQuestsEarnPointsThatOpenABox) {
    Prepare([](Player& stored) {
        stored.role.dailyQuest.questList = {{EQuest::Login, 1, true}, {EQuest::SpawnUnit, 70}};
        stored.role.dailyQuest.point = 10;
        stored.role.achievementQuest.questList.clear();
    });
    EXPECT_TRUE(player.Sees("questButton/reddot"));
    player.Tap("questButton");
    ExpectGoodLooks();
    EXPECT_EQ(player.Text("DailyQuestItemView/titleText"), "召唤 50 位伙伴");
    // Progress is capped at the goal: 70 units are stored, but 50 is shown.
    EXPECT_EQ(player.Text("DailyQuestItemView/currentCountText"), "50");
    EXPECT_FALSE(player.Sees("登录游戏"));  // Claimed quests are at the far end of the list.

    player.Tap("DailyQuestBoxItemView#4/box");  // A locked box shows its contents until the next press outside.
    player.Tap("QuestRewardPreviewView/250");
    player.WaitFor("ItemDescriptionPopup");
    EXPECT_TRUE(player.Sees("QuestRewardPreviewView"));
    player.Tap("QuestPopup/每日任务");
    player.WaitUntilGone("QuestRewardPreviewView");

    player.Tap("DailyQuestItemView/claimButton");
    WaitForText("pointText", "20");
    // The claimed quest has left the top, so the same path now finds the next one.
    EXPECT_EQ(player.Text("DailyQuestItemView/titleText"), "参加 3 场战斗");
    EXPECT_TRUE(player.Sees("dailyReddot"));

    int gold = Count(ItemType::Gold);
    player.Tap("DailyQuestBoxItemView/box");
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Gold), gold + 1000);
    ExpectCounters("LobbyPage");
    EXPECT_TRUE(player.Sees("DailyQuestBoxItemView/tick"));
    EXPECT_FALSE(player.Sees("dailyReddot"));
    // The entry's dot also stands for achievements, so it may remain after the daily rewards are
    // taken. It has to agree with the achievement check, whichever way that turns out.
    EXPECT_EQ(player.Sees("questButton/reddot"), player.Do(Reddot::CanAchievementQuest));
}

TEST_F(QuestTest, TapOnARewardDescribesIt) {
    player.Tap("questButton");
    player.Tap("DailyQuestItemView/rewardItemView");
    player.WaitFor("ItemDescriptionPopup/~任务点数");
    player.Tap("QuestPopup/成就");
    player.Tap("AchievementQuestItemView/rewardItemView");
    player.WaitFor("ItemDescriptionPopup/~招募卷轴");
}

TEST_F(QuestTest, InvitingCompletesTheShareQuest) {
    Prepare([](Player& stored) { stored.role.dailyQuest.questList = {{EQuest::Login, 1, true}}; });
    player.Tap("questButton");
    // The first invitation is never answered. It must not block the second one, which succeeds and
    // completes the quest.
    for (DesktopAnswer answer : {DesktopAnswer::Silent, DesktopAnswer::Ok}) {
        player.Do([=] { Settings<DesktopSdkSettings>().answers["user-share-by-view"] = {answer}; });
        player.Tap("QuestPopup/邀请");
    }
    player.WaitUntil([] { return OutGameClient::Role().dailyQuest.CanReward(EQuest::TryShare); });
    player.WaitFor("dailyReddot");
}

TEST_F(QuestTest, RefusedBoxLeavesTheOthersUsable) {
    Prepare([](Player& stored) { stored.role.dailyQuest.point = 40; });
    // The client is not restarted after this change, so it still offers the first box, which the
    // server already counts as taken. The refusal must leave the second box claimable.
    player.OnServer([](Player& stored) { stored.role.dailyQuest.questBoxList = {{1, true}}; });
    player.Tap("questButton");
    player.Tap("DailyQuestBoxItemView#0/box");
    ExpectToast("errorcode_QUEST_AREALDY_REWARDED");
    int scrolls = Count(ItemType::Scroll);
    player.Tap("DailyQuestBoxItemView#1/box");
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Scroll), scrolls + 10);
}

// The points start at 0, so the 10 at the end shows that the repeated claim paid exactly once. The
// fault is lifted before the waiting popup can be expected to go.
TEST_F(QuestTest, ClaimLostWithTheConnectionSaysSoAndCanBeRepeated) {
    player.EditRole([](GDRole& role) { role.dailyQuest.questList = {{EQuest::Login, 1}}, role.dailyQuest.point = 0; });
    player.Tap("questButton");
    player.SetFault({.cut = true});
    player.Tap("DailyQuestItemView/claimButton");
    ExpectToast("popup_system_network_error");
    player.SetFault({});
    player.WaitUntilGone("WaitNetworkPopup");
    player.Tap("DailyQuestItemView/claimButton");
    WaitForText("pointText", "10");
}

TEST_F(QuestTest, ClaimThatIsNeverAnsweredFreesInput) {
    player.EditRole([](GDRole& role) { role.dailyQuest.questList = {{EQuest::Login, 1}}; });
    player.Tap("questButton");
    world.OnServer([](GameServer&) { Service<Faults>().diskIsFull = true; });
    player.Tap("DailyQuestItemView/claimButton");
    // The same 35 s as in the slow claims: by then the client must have given up and accept taps
    // again.
    world.Run(35);
    EXPECT_FALSE(player.Tappable().empty());
}

TEST_F(QuestTest, OpenPopupRenewsAtMidnight) {
    // Moves the clock to 25 s before midnight: with 5 h left it advances by 4:59:35. This comes
    // before the restart, so the session begins on the old day and lives through the change.
    world.MoveClock(player.Do(ResetCalculator::GetRemainThisDay) - TimeSpan::Seconds(25));
    Prepare([](Player& stored) { stored.role.dailyQuest.point = 40; });
    player.Tap("questButton");
    // Seeing 40 first proves that the later 0 comes from the reset and not from a popup that was
    // not filled yet.
    WaitForText("pointText", "40");
    WaitForText("pointText", "0");  // The silent login comes up to two minutes after midnight.
    // The login comes up to two minutes after midnight, so the countdown reads about 23:58 and its
    // minutes begin with 5.
    EXPECT_TRUE(player.Text("DailyQuestView/remainingTimeText").starts_with("23:5"));
    EXPECT_EQ(player.Text("DailyQuestItemView/titleText"), "登录游戏");
    EXPECT_FALSE(player.Sees("bubbleBg"));
}

TEST_F(QuestTest, AchievementsAreClaimedOneByOneOrAllAtOnce) {
    Prepare([](Player& stored) {
        stored.role.achievementQuest.questList = {{EQuest::GameClear, 4, 100}, {EQuest::KillMonster, 0, 7300}};
    });
    player.Tap("questButton");
    player.Tap("QuestPopup/成就");
    ExpectGoodLooks();
    EXPECT_FALSE(player.Sees("QuestPointBar"));

    // Both counts are read before the first claim, so the gold check further down spans the single
    // claim and the claim of the rest.
    int diamonds = Count(ItemType::Diamond), gold = Count(ItemType::Gold);
    player.Tap("AchievementQuestItemView/claimButton");  // The last step, so the row moves to the end.
    player.WaitFor("AchievementQuestItemView/tick");
    player.WaitFor("AchievementQuestItemView/done");
    player.WaitUntilGone("AchievementQuestItemView/done");
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 100);
    ExpectCounters("LobbyPage");
    // The finished row has moved away, and the stored 7300 kills are now shown in short form.
    EXPECT_TRUE(player.Sees("AchievementQuestItemView/7.3K"));

    player.Tap("completeAllButton");
    player.TakeRewards();
    player.WaitFor("QuestPointBar");
    // A lower bound, because the button claims whatever is ready, which can be more than the one
    // reward counted here.
    EXPECT_GE(Count(ItemType::Gold), gold + 1000);
    ExpectCounters("LobbyPage");
    EXPECT_FALSE(player.Sees("achievementReddot"));
    EXPECT_FALSE(player.Sees("QuestPopup/claimButton"));

    // This achievement has no screen to go to yet: a hint appears and the popup stays open, so it
    // has to be closed by hand.
    player.Tap("AchievementQuestItemView#32/goButton");
    ExpectToast("tips_hardmode");
    player.Back();
    player.WaitUntilGone("QuestPopup");
    player.Tap("questButton");
    // The achievements tab was open when the popup closed, and it must be open again without a
    // tap.
    player.WaitFor("AchievementQuestView");
}

// ---- mail -----------------------------------------------------------------------------------------------------------

struct MailTest : LobbyScreenTest {};

// The shop's dot is first shown to be off, with no relic key and both gifts recorded in the role.
// The key from the mail is then what turns it on.
TEST_F(MailTest, GiftMarksTheTabWhereItCanBeSpent) {
    player.OnServer([](Player& stored) {
        stored.Send({.expireAt = ResetCalculator::Now().AddDays(5).UnixMs()}, {{ItemType::RelicKey, 0, 1}});
    });
    player.EditRole([now = player.Do(ResetCalculator::Now)](GDRole& role) {
        role.items[ItemType::RelicKey].quantity = 0;
        for (int gift : {2001, 3001}) role.AddOrSetShopProduct({gift, 1, now.UnixSeconds()});
    });
    // The role was changed under an open lobby, so its dots are recomputed before they are
    // checked.
    player.Do(Lobby::Refresh);
    EXPECT_FALSE(player.Sees("LobbyTabMenuView/shopReddotNew"));
    OpenFromMenu("邮件");
    player.Tap("receiveAllButton");
    player.TakeRewards();
    player.Tap("MailPopup/close");
    player.WaitFor("LobbyTabMenuView/shopReddotNew");
}

TEST_F(MailTest, MailsAreClaimedReadAndDeleted) {
    OpenFromMenu("邮件");
    ExpectGoodLooks();
    int diamonds = Count(ItemType::Diamond);
    player.Tap("MaillItemView/领取");
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 50);
    ExpectCounters("MailPopup");

    player.Tap("MailPopup/维护补偿");
    player.WaitFor("MailDetailPopup/2000");
    // A mail with an unclaimed attachment can't be deleted. The delete button is used only after
    // the claim has left its mark.
    EXPECT_FALSE(player.Sees("MailDetailPopup/deleteButton"));
    player.Tap("MailDetailPopup/claimButton");
    player.TakeRewards();
    player.WaitFor("MailDetailPopup/maskButton");
    player.Tap("MailDetailPopup/deleteButton");
    player.WaitUntilGone("维护补偿");
    // Two mails of 50 diamonds each: one claimed in the list, one in its detail popup.
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 100);

    EXPECT_TRUE(player.Sees("MailPopup/mailReddot"));
    player.Tap("MailPopup/举报已受理");
    // Opening the last unread mail is enough to clear the tab's dot; the mail itself stays until
    // it is deleted.
    player.WaitUntilGone("MailPopup/mailReddot");
    player.Tap("MailDetailPopup/close");
    player.Tap("deleteAllButton");
    player.WaitFor("noMailObj");
    ExpectGoodLooks();

    player.Tap("tabs/通知");
    EXPECT_FALSE(player.Sees("receiveAllButton"));
    for (int unread = 2; unread > 0; --unread) {  // A notice that has been read moves down.
        EXPECT_TRUE(player.Sees("MailPopup/noticeReddot"));
        player.Tap("MaillItemView/查看");
        player.Tap("NoticePopup/close");
        player.WaitUntilGone("NoticePopup");
    }
    EXPECT_FALSE(player.Sees("MailPopup/noticeReddot"));
    player.Tap("deleteAllButton");
    player.WaitFor("noNoticeObj");

    player.Back();
    player.WaitFor("LobbyMenuPopup");
    // The dots are checked from the inside out: the tab, the menu entry, then the menu button on
    // the lobby.
    EXPECT_FALSE(player.Sees("LobbyMenuPopup/mailReddot"));
    ExpectCounters("LobbyPage");
    EXPECT_FALSE(player.Sees("menuReddot"));
}

TEST_F(MailTest, ListKeepsItsPlace) {
    auto send = [](Player& stored, std::string title, const Rewards::List& gifts) {
        stored.Send({.title = std::move(title), .expireAt = ResetCalculator::Now().AddDays(5).UnixMs()}, gifts);
    };
    // Reads the nodes of the list rather than its data, since the place of the rows is what is
    // tested. Rows whose centre lies outside the viewport are skipped, as the list may hold some
    // beyond its edge.
    auto inView = [&] {  // The titles, the topmost first.
        world.Run(1);
        return player.Do([] {
            const auto& list = *CanvasRoot::Pages().GetCurrent()->node.FindBelow("mails")->Get<RecyclingList>();
            // The key is the height within the viewport, where up is larger, so descending order
            // puts the topmost title first.
            std::map<float, std::string, std::greater<>> titles;
            for (size_t i = 0; i < list.content.ChildCount(); ++i) {
                const Node& mail = list.content.Child(i);
                Vec2 place = list.viewport.ToLocal(mail.WorldCenter());
                if (list.viewport.LocalRect().Contains(place))
                    titles[place.y] = mail.FindBelow("titleText")->Get<Label>()->Text();
            }
            Lines sorted;
            for (auto& [height, title] : titles) sorted.push_back(title);
            return sorted;
        });
    };
    // Two rounds: without gifts the opened mail is deleted, with gifts it is claimed. Either way
    // it leaves its place and the rows around it must not jump.
    for (const Rewards::List& gifts : {Rewards::List{}, {{ItemType::Gold, 0, 7}}}) {
        player.OnServer([&](Player& stored) {
            stored.file.mail.clear();
            for (int i = 10; i < 30; ++i) send(stored, fmt::format("第{}封", i), gifts);
            // All mails begin as read, so opening one does not change its state and reorder the
            // list.
            for (RMailUserMail& mail : stored.file.mail) mail.state = RMailState::read;
        });
        OpenFromMenu("邮件");
        player.Tap("MailPopup/第20封");
        player.Tap("MailDetailPopup/close");
        Lines before = inView();
        player.Tap("MailPopup/" + before.at(1));
        player.Tap(gifts.empty() ? "MailDetailPopup/deleteButton" : "MailDetailPopup/claimButton");
        if (!gifts.empty()) player.TakeRewards(), player.Tap("MailDetailPopup/close");
        // Of the visible rows A, B, C, D the second is handled, so A, C, D are expected. A further
        // row may slide in from below, so the new view is cut to three before the comparison. If
        // it were shorter, resize would pad it with empty titles and the test would fail.
        before.erase(before.begin() + 1);
        Lines after = inView();
        after.resize(before.size());
        EXPECT_EQ(after, before);

        player.OnServer([&](Player& stored) { send(stored, "新的", gifts); });
        // A new mail must not push the list either: the row that was topmost has to remain in
        // view.
        EXPECT_TRUE(Has(inView(), before.at(0)));
        player.Back();
        player.WaitFor("LobbyMenuPopup");
        player.Back();
        player.WaitUntilGone("LobbyMenuPopup");
    }
}

// Mail is delivered without a restart, first to an open mail popup and then to the bare lobby.
// Both must notice it by themselves.
TEST_F(MailTest, NewMailAppearsOnOpenScreens) {
    auto send = [&](std::string title) {
        player.OnServer([&](Player& stored) {
            stored.Send({.title = title, .expireAt = ResetCalculator::Now().AddDays(5).UnixMs()}, {});
        });
    };
    player.OnServer([](Player& stored) { stored.file.mail.clear(); });
    OpenFromMenu("邮件");
    player.WaitFor("noMailObj");
    send("第一封");
    player.WaitFor("MailPopup/第一封");
    player.Tap("deleteAllButton");
    player.WaitFor("noMailObj");

    player.Back();
    player.WaitFor("LobbyMenuPopup");
    player.Back();
    // The dot has to be gone before the second mail is sent, or an old dot would satisfy the last
    // wait.
    player.WaitUntilGone("menuReddot");
    send("第二封");
    player.WaitFor("menuReddot");
}

TEST_F(MailTest, OddMailsAreShownSafely) {
    player.OnServer([](Player& stored) {
        stored.file.mail.clear();
        // Just 15 s, so that the first mail expires while its detail popup is open.
        int64_t soon = (ResetCalculator::Now() + TimeSpan::Seconds(15)).UnixMs();
        // The title must appear exactly as written, neither taken as markup nor as a format
        // string.
        stored.Send({.title = "<b>{0}</b>", .expireAt = soon}, {{ItemType::Gold, 0, 77}, {ItemType::Diamond, 0, 88}});
        // An attachment type the client does not know: its 88 must not be shown, while the 77
        // beside it is.
        stored.file.mail.back().attachments[1].type = "diamond";
        stored.file.mail.back().createdAt = 0;
        stored.Send({.category = 1, .title = "别处", .expireAt = soon}, {});
    });
    OpenFromMenu("邮件");
    player.WaitFor("MaillItemView/77");
    EXPECT_FALSE(player.Sees("MaillItemView/88"));
    EXPECT_FALSE(player.Sees("别处"));
    EXPECT_TRUE(player.Sees("MaillItemView/remainingTimeText"));
    player.Tap("MaillItemView/<b>{0}</b>");
    // A creation time of 0 is the Unix epoch, shown in UTC+8, hence eight in the morning.
    EXPECT_EQ(player.Text("MailDetailPopup/timeText"), "1970/01/01 08:00:00");
    player.WaitFor("expiredMark");
}

// Three mails hold a unit that does not exist, that unit with gold, and gold alone. Claiming the
// first gives an explanation. Claiming all must still pay 77 + 77 = 154 gold and leave nothing
// claimable behind.
TEST_F(MailTest, AttachmentsThatNoLongerExistDontHoldUpTheOthers) {
    const FixedReward gone{ItemType::Unit, 98765, 1}, gold{ItemType::Gold, 0, 77};
    player.OnServer([&](Player& stored) {
        stored.file.mail.clear();
        int64_t end = ResetCalculator::Now().AddDays(5).UnixMs();
        for (const Rewards::List& attached : {Rewards::List{gone}, {gone, gold}, {gold}})
            stored.Send({.title = "活动奖励", .expireAt = end}, attached);
    });
    int before = Count(ItemType::Gold);
    OpenFromMenu("邮件");
    player.Tap("MaillItemView#0/领取");
    ExpectToast("mail_attachment_gone");
    player.Tap("receiveAllButton");
    player.WaitFor("RewardResultPopup/154");
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Gold), before + 154);
    player.WaitFor("receiveAllButton/lockPanel");
}

// The second claim is sent while the first reply is still held back. The result popups must come
// one after the other in the order of the claims, neither replacing the other.
TEST_F(MailTest, TwoQuickClaimsShowBothRewards) {
    player.OnServer([](Player& stored) {
        stored.file.mail.clear();
        for (int count : {77, 88})
            stored.Send({.expireAt = ResetCalculator::Now().AddDays(5).UnixMs()}, {{ItemType::Gold, 0, count}});
    });
    OpenFromMenu("邮件");
    world.Run(1);
    player.SetFault({.delay = RealSeconds(0.5)});
    player.Tap("MaillItemView#0/领取");
    player.Do([] {  // The lobby is locked until the first reply, so a finger can't be this quick.
        Controller::Mail::Receive(OutGameClient::Instance().MailList[1].id).Detach();
    });
    for (std::string count : {"77", "88"}) {
        player.WaitFor("RewardResultPopup/" + count);
        player.Tap("RewardResultPopup/Btn");
    }
    player.WaitUntilGone("MaillItemView/领取");
    ExpectCounters("MailPopup");
}

// Both tabs get 20 entries so that they can scroll. The mail tab is moved down to its sixteenth
// entry, and the notice tab must not take over that position.
TEST_F(MailTest, TabOpensAtItsFirstMail) {
    player.OnServer([](Player& stored) {
        stored.file.mail.clear();
        int64_t end = ResetCalculator::Now().AddDays(5).UnixMs();
        for (int i = 0; i < 20; ++i) {
            stored.Send({.title = fmt::format("信{}", i), .expireAt = end}, {});
            stored.Send({.category = NoticeCategory, .title = fmt::format("告{}", i), .expireAt = end}, {});
        }
    });
    OpenFromMenu("邮件");
    player.Tap("MailPopup/信15");
    player.Tap("MailDetailPopup/close");
    player.Tap("tabs/通知");
    EXPECT_TRUE(player.Sees("告0"));
}

TEST_F(MailTest, ClaimAllEmptiesTheGiftsAndTheCurrencyBarLeadsToTheShop) {
    int diamonds = Count(ItemType::Diamond);
    OpenFromMenu("邮件");
    player.Tap("receiveAllButton");
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 100);
    player.WaitFor("receiveAllButton/lockPanel");
    EXPECT_FALSE(player.Sees("MaillItemView/领取"));

    // The first currency of the bar is gold. Tapping it closes the mail popup and opens the shop.
    player.Tap("MailPopup/GoodsView#1");
    player.WaitUntilGone("MailPopup");
    player.WaitFor("ShopTabView");
}

// ---- settings -------------------------------------------------------------------------------------------------------

struct SettingTest : LobbyScreenTest {};

// Declining must not count as an answer: the next visit asks again. After consent the switches are
// changed, and a restart shows which of them were kept.
TEST_F(SettingTest, ConsentIsAskedUntilGivenAndSwitchesSurviveARestart) {
    player.Do([] { Settings<DesktopSdkSettings>().showsSheets = true; });
    OpenFromMenu("设置");
    player.Tap("PrivacyAggreePopup/用户协议");
    player.WaitFor("PublisherSheet/用户协议");
    player.Tap("PublisherSheet/关闭");
    player.Tap("PricyPopup/okButton");
    player.Tap("declineButton");
    player.Tap("SettingPopup/close");
    player.Tap("LobbyMenuPopup/设置");
    player.Tap("PrivacyAggreePopup/okButton");

    EXPECT_FALSE(player.Sees("bgmButton/lockPanel"));
    player.Tap("bgmButton");
    player.Tap("vibeButton");
    player.Tap("supportButton");
    ExpectToast("qr_missing");
    player.Tap("WXOfficialQrPopup/close");
    player.Tap("copyButton");
    EXPECT_EQ(player.Do([] { return Service<Device>().Clipboard(); }), std::to_string(player.Role().id));
    ExpectGoodLooks();

    player.Restart();
    player.WaitForLobby();
    OpenFromMenu("设置");
    // Gives the consent popup time to open, so that its absence means something.
    world.Run(1);
    EXPECT_FALSE(player.Sees("PrivacyAggreePopup"));
    EXPECT_TRUE(player.Sees("bgmButton/lockPanel"));
    // The sound switch was never touched, so it shows that the restart restores each switch by
    // itself.
    EXPECT_FALSE(player.Sees("soundButton/lockPanel"));
    EXPECT_TRUE(player.Do([] { return SettingController::Kept().IsIgnoreVibe.Get(); }));

    player.Tap("languageButton");  // Any choice reloads the lobby.
    player.Tap("LanguagePopup/简体中文");
    player.WaitUntilGone("SettingPopup");
    player.WaitForLobby();
    // A tap that works proves that the reloaded lobby accepts input.
    player.Tap("questButton");
}

// A refused code stays in the field so it can be corrected, but closing the popup discards it. The
// good code is accepted despite the space at its end.
TEST_F(SettingTest, RefusedCodeStaysAndGoodCodePays) {
    OpenFromMenu("设置");
    player.Tap("PrivacyAggreePopup/okButton");
    player.Tap("redeemButton");
    player.Type("codeInput", "TUMBEL");
    player.Tap("submitButton");
    player.WaitFor("兑换码不存在，请检查后再试");
    EXPECT_TRUE(player.Sees("RedeemPopup/TUMBEL"));
    player.Tap("RedeemPopup/close");
    player.WaitUntilGone("RedeemPopup");
    player.Tap("redeemButton");
    EXPECT_FALSE(player.Sees("RedeemPopup/TUMBEL"));

    int diamonds = Count(ItemType::Diamond);
    player.Type("codeInput", "TUMBLE ");  // As copied from a message.
    player.Tap("submitButton");
    player.TakeRewards();
    player.WaitUntilGone("RedeemPopup");
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 100);
    ExpectCounters("LobbyPage");
    player.Tap("SettingPopup/close");
    player.WaitFor("LobbyMenuPopup");
}

// A closing paragraph becomes a line break, strong becomes b, and a non-breaking space is dropped.
// A link keeps its text behind a ">", whatever the case of its tag, and quotes outside the tag
// must survive.
TEST(PolicyText, HtmlBecomesMarkup) {
    EXPECT_EQ(TransformPolicyText("<p>a&nbsp;</p><p><strong>b</strong></p>"), "a<br><b>b</b><br>");
    EXPECT_EQ(TransformPolicyText(R"(<ol><li><A href="https://a.example">c</a></li></ol>)"), "<br>>c<br><br>");
    EXPECT_EQ(TransformPolicyText(R"(<a href="https://a.example" target="_blank">c</a>, "d")"), R"(>c, "d")");
}

// ---- the wave pass --------------------------------------------------------------------------------------------------

struct WavePassTest : LobbyScreenTest {
    // The curtain covers the page while it opens, so tests wait until it is gone before they tap.
    void OpenPass() {
        player.Tap("passButton");
        player.WaitFor("WavePassPage");
        player.WaitUntilGone("CurtainPopup");
    }
};

TEST_F(WavePassTest, FreeRewardsThenThePremiumTrack) {
    Prepare([](Player& stored) { stored.role.wavePass.wavePassLevel = 4; });
    EXPECT_EQ(player.Text("waveLevelText"), "4");
    EXPECT_TRUE(player.Sees("passButton/reddot"));
    OpenPass();
    ExpectGoodLooks();
    EXPECT_FALSE(player.Sees("claimAllButton"));
    // Without the premium pass this button does not claim; it describes the reward.
    player.Tap("WavePassItemView/paidButton");
    player.WaitFor("ItemDescriptionPopup");

    int gold = Count(ItemType::Gold), diamonds = Count(ItemType::Diamond);
    // One tap claims the free rewards of all levels reached: 800 gold for four levels, after which
    // the button for the whole free track is locked.
    player.Tap("WavePassItemView/freeButton");
    player.TakeRewards();
    EXPECT_EQ(Count(ItemType::Gold), gold + 800);
    EXPECT_TRUE(player.Sees("claimFreeButton/lockPanel"));
    EXPECT_FALSE(player.Sees("freeRedDot"));

    player.Tap("WavePassPage/buttons/paidButton");
    player.Tap("PremiumPassPopup/paidButton");
    player.WaitUntilGone("PremiumPassPopup");
    player.TakeRewards();  // The product comes with 100 diamonds.
    EXPECT_TRUE(player.Sees("paidRedDot"));
    player.Tap("claimAllButton");
    player.TakeRewards();
    // The paid track adds 1500 gold to the 800 from the free one. Of the 180 diamonds, 100 came
    // with the product and 80 from the track.
    EXPECT_EQ(Count(ItemType::Gold), gold + 2300);
    EXPECT_EQ(Count(ItemType::Diamond), diamonds + 180);
    EXPECT_TRUE(player.Sees("claimAllButton/lockPanel"));

    player.WaitUntil([] { return CanvasRoot::Popups().GetCount() == 0; });  // The rewards fade before they close.
    player.Back();
    player.WaitUntilGone("WavePassPage");
    ExpectCounters("LobbyPage");
    EXPECT_FALSE(player.Sees("passButton/reddot"));
}

TEST_F(WavePassTest, ImpatientTapsClaimOnce) {
    OpenPass();
    // The position is read in advance because the second tap goes to a bare point on the screen,
    // whether or not a button accepts it at that moment.
    Vec2 level = player.Do([] { return CanvasRoot::Instance()->node.FindBelow("freeButton")->WorldCenter(); });
    player.SetFault({.delay = RealSeconds(0.5)});
    player.Tap("claimFreeButton");
    player.TapAt(level);
    player.WaitFor("RewardResultPopup");
    world.Run(2);
    // A second claim would have been refused with a toast. Two seconds are well beyond the delay
    // of 0.5 s, so its reply would have arrived.
    EXPECT_EQ(player.Do(Toast::LastToastText), "");
}

TEST_F(WavePassTest, BoostForAVideoShowsOnThePageAndTheEntry) {
    Prepare([](Player& stored) { stored.role.wavePass.wavePassLevel = 2; });
    EXPECT_EQ(player.Text("passButton/remainAdsCountText"), "(2/2)");
    OpenPass();
    player.Tap("WavePassPage/boosterBtn");
    player.WaitFor("boosterBtn/onObj");
    EXPECT_EQ(player.Text("boosterBtn/boostTimeText"), "5/5");
    player.Tap("WavePassPage/close");
    player.WaitFor("passButton/boostBg");
    player.Tap("passBoosterButton");
    // A boost that is still running can't be stacked; the entry button stays but the server's
    // refusal is shown.
    ExpectToast("errorcode_WAVE_PASS_ALREADY_BOOST");

    // With both videos of the day used and no boost left, the entry has neither a button to offer
    // nor a boost to show.
    Prepare([](Player& stored) {
        stored.role.SetStatisticsToday("wave_pass_ads", 2);
        stored.role.wavePass.boostTimes = 0;
    });
    EXPECT_FALSE(player.Sees("passBoosterButton"));
    EXPECT_FALSE(player.Sees("passButton/boostBg"));
}

TEST_F(WavePassTest, EndOfTheSeasonClosesThePageAndRenewsThePass) {
    Prepare([](Player& stored) {
        // Puts the last reset 30 s short of a full season ago, so the season ends 30 s from now.
        // The wait of 40 s for the page to close covers this.
        auto season = TimeSpan::Seconds(Table::WavePassConfig::Get().WavePassResetCooltime - 30);
        stored.role.wavePass.lastResetTime = (ResetCalculator::Now() - season).UnixMs();
        stored.role.wavePass.wavePassLevel = Table::WavePass::GetMaxLevel();
    });
    EXPECT_FALSE(player.Sees("passBoosterButton")) << "more points would be lost";
    OpenPass();
    player.WaitUntilGone("WavePassPage", 40);
    WaitForText("waveLevelText", "1");
    EXPECT_TRUE(player.Sees("passBoosterButton"));

    int gold = Count(ItemType::Gold);
    OpenPass();
    player.Tap("claimFreeButton");
    player.TakeRewards();
    // The renewed pass is at level 1 with nothing claimed, so its free reward of 300 gold can be
    // taken.
    EXPECT_EQ(Count(ItemType::Gold), gold + 300);
}

}  // namespace
