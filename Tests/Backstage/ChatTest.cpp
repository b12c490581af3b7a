// Players chat, and change their name, avatar and frame, with whole clients against the real server.
#include <gtest/gtest.h>

#include "Engine/Device.h"
#include "Engine/Ui/Keyboard.h"
#include "Engine/Web/Faults.h"
#include "Engine/Web/WebServer.h"
#include "Framework/Settings.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/ChatRoomCtr.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Report.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/Pushes.h"
#include "Rpc/Sender.h"
#include "Screens/Battle/GameResultPopup.h"
#include "Screens/Social/ChatItems.h"
#include "Screens/Social/ChatRoomView.h"
#include "Screens/Social/ProfileChangePopup.h"
#include "Screens/Social/ProfilePopups.h"
#include "Server/GameServer.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"

namespace {

using Texts = std::vector<std::string>;

// Gives each test a world with a server and one player in it, whom it operates like a person: it
// taps and types by node path, lets the world run, and then compares the screen, the client's chat
// log and the server's record. The chat tests add a second player or push lines straight from the
// server, while the profile tests change names, avatars and frames. The world is declared first
// because the player is built in it. Many waits are chosen to be shorter or longer than a delay
// set before them, so the two have to be changed together.
struct SocialTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    // Compares the whole text of the latest toast and gives it three seconds. The default for
    // caller is evaluated where the helper is called, so it stands for the test's own line.
    static void WaitForToast(TestPlayer& who, std::string text,
                             TestPlayer::Caller caller = TestPlayer::Caller::current()) {
        who.WaitUntil([&] { return Toast::LastToastText() == text; }, 3, caller);
    }
    // Holds back the Send step of each connection by two seconds and leaves the other steps alone.
    // The plan stays until another replaces it. A wait of one second after this call therefore
    // proves that the screen didn't wait for a reply.
    void DelayRequests() {
        player.Do([] {
            Service<Faults>().plan = [](ConnectionStep step, std::string_view) {
                return Fault{.delay = RealSeconds(step == ConnectionStep::Send ? 2 : 0)};
            };
        });
    }
};

// ---- the chat -------------------------------------------------------------------------------------------------------

struct ChatTest : SocialTest {
    // Takes the address out of the client and returns a reference to the live log. Later reads see
    // later changes, so a test that needs the earlier state has to copy it.
    static const ChatLog& LogOf(TestPlayer& who) {
        return *who.Do([] { return &ChatRoomCtr::Instance().Lines(); });
    }
    static void OpenChat(TestPlayer& who) {
        who.Tap("MainTabView/ChatRoomButton");
        who.WaitFor("ChatRoomView");
    }
    // Returns without waiting for the line to be accepted. The caller checks whether it appears or
    // stays in the input.
    static void Say(TestPlayer& who, std::string text) {
        who.Type("ChatRoomView/inputField", std::move(text));
        who.Tap("ChatRoomView/sendBtn");
    }
    // Delivers a line from the server without the sender having to be online or obey the pause
    // between lines. Tests use peer for private lines and chatRoom for the world. Each push gets a
    // fresh id from the server.
    void PushToPlayer(RIMConversationType type, int64_t sender, std::string text) {
        world.OnServer([&](GameServer& server) {
            RIMUser from{
                .id = sender, .name = "路人", .avatar = "77", .extra = "3|0|0|77"};  // Unknown avatar and frame.
            server.Push(player.Role().id,
                        RIM_NewMsgNotify{{.id = server.NextId(), .from = from, .convType = type, .content = text}});
        });
    }
    void TapLastSender(TestPlayer& who) {  // Shows the button for a private chat beside the newest world line.
        world.Run(0.5);
        // Counts down from 20 so that the highest visible index wins: with #0 to #3 on screen, #3
        // is tapped. If none is visible nothing is tapped, and the wait below fails.
        for (int i = 20; i >= 0; --i) {
            std::string avatar = fmt::format("worldScrollContainer/otherProfile#{}", i);
            if (!who.Sees(avatar)) continue;
            who.Tap(avatar);
            break;
        }
        who.WaitFor("ChatRoomView/privateTalkObj");
    }
    void TalkToLastSender(TestPlayer& who) {
        TapLastSender(who);
        who.Tap("ChatRoomView/privateTalkObj");
    }
    void Quiet() { world.Run(5.1); }  // Waits out the pause between two lines.
};

TEST_F(ChatTest, OpensWithoutTheButtonOfTheLastTime) {
    OpenChat(player);
    TapLastSender(player);
    // Changing tabs is the first way to lose the button. Closing and reopening the room, further
    // down, is the second.
    player.Tap("privateTab");
    player.Tap("worldTab");
    world.Run(0.5);
    EXPECT_FALSE(player.Sees("ChatRoomView/privateTalkObj"));
    TapLastSender(player);
    player.Back();
    player.WaitUntilGone("ChatRoomView");
    OpenChat(player);
    world.Run(0.5);
    EXPECT_FALSE(player.Sees("ChatRoomView/privateTalkObj"));
}

// A modified client, or one that was restarted again and again.
TEST_F(ChatTest, LineThatTheServerFindsTooFastStaysInTheInput) {
    OpenChat(player);
    // These lines bypass the view, so only the server knows about them. The view doesn't hold back
    // the next line, and the refusal has to come from the server.
    player.Do([] {
        for (int i = 0; i < 3; ++i) Send(Chat_WorldChat{.channelId = 1, .content = "快"}).Detach();
    });
    Say(player, "还有一句");
    WaitForToast(player, "说得太快啦，歇一会儿吧");
    world.Run(0.5);
    EXPECT_EQ(player.LookFaults(), Texts{});
    EXPECT_FALSE(player.Sees("worldScrollContainer/还有一句"));
    Quiet();
    // Nothing is typed again, so this can only succeed if the refused line is still in the input.
    player.Tap("ChatRoomView/sendBtn");
    player.WaitFor("worldScrollContainer/还有一句");
}

TEST_F(ChatTest, RefusedLineStaysWhileThePlayerTypesOn) {
    OpenChat(player);
    player.Tap("ChatRoomView/inputField");
    auto type = [&](std::string text, bool sends) {
        player.Do([&] {
            Service<Keyboard>().Type(std::move(text));
            if (sends) Service<Keyboard>().Press(Keyboard::Key::Enter);
        });
        world.Run(0.1);
    };
    type("一", true);
    // Follows the first line too soon, so it is refused and stays in the input. The next character
    // is appended to it, which gives 二三.
    type("二", true);
    WaitForToast(player, "说得太快啦，歇一会儿吧");
    type("三", false);
    EXPECT_TRUE(player.Sees("inputField/二三"));

    Quiet();
    // The view's own pause is over by now, so the server is made to refuse the line instead.
    player.Do([] {
        for (int i = 0; i < 3; ++i) Send(Chat_WorldChat{.channelId = 1, .content = "快"}).Detach();
    });
    DelayRequests();
    player.Tap("ChatRoomView/sendBtn");  // Now the server refuses it, while the next line is being typed.
    type("四", false);
    EXPECT_TRUE(player.Sees("inputField/四"));
    // Sending empties the input, and 四 is typed while the reply is still on its way. The refused
    // 二三 must come back in front of it, not replace it. Five seconds leave room for the two of the
    // delay.
    player.WaitFor("inputField/二三四", 5);
}

TEST(ChatTimeTest, UsesTheTwelveHourClock) {
    // This is 5 March 2024, 00:00 UTC. Adding 30 minutes falls in hour 0 and 725 minutes is 12:05,
    // and both hours have to be written as 12, once with the morning word and once with the
    // afternoon word.
    DateTime midnight = DateTime::FromUnixSeconds(1'709'596'800);
    EXPECT_EQ(ChatRoomMsgView::TimeText(midnight + TimeSpan::Seconds(30 * 60)), "2024年3月5日 上午 12:30");
    EXPECT_EQ(ChatRoomMsgView::TimeText(midnight + TimeSpan::Seconds(725 * 60)), "2024年3月5日 下午 12:05");
}

TEST(ChatUrlTest, AddsAMissingSchemeAndNeedsAHost) {
    // Only the missing scheme is added. Upper and lower case stay as typed, in the query as well
    // as in a scheme that is already there.
    EXPECT_EQ(ChatRoomCtr::ValidHttpURL("a.example?b=C"), "http://a.example?b=C");
    EXPECT_EQ(ChatRoomCtr::ValidHttpURL("HTTPS://a.example/b"), "HTTPS://a.example/b");
    for (const char* text : {"", "https://", "two words"}) EXPECT_FALSE(ChatRoomCtr::ValidHttpURL(text)) << text;
}

TEST_F(ChatTest, TwoPlayersTalkInTheWorldThenPrivatelyUntilOneBlocks) {
    TestPlayer mate(world, "second");
    // Markup and a placeholder in the name, and in the line below, must reach the other screen as
    // plain characters.
    mate.EditRole([](GDRole& role) { role.userInfo.name = "<b>大</b>{0}"; });
    int64_t mateId = mate.Role().id;
    OpenChat(player);
    OpenChat(mate);
    player.Tap("ChatRoomView/sendBtn");
    WaitForToast(player, "先写点什么吧");

    Say(mate, "<color=red>红</color> &amp; {0}");
    player.WaitFor("otherBubble/~红");
    player.Do([] {
        auto& lines = *CanvasRoot::Instance()->node.GetBelow<ChatRoomMsgLoopContainer>();
        // Looks for the row whose index is one below the number of lines, so with seven lines it
        // takes index 6, the newest.
        auto* last = lines.GetViewByData(
            [&](const ChatRoomMsgView& row) { return row.Data.index + 1 == std::ssize(lines.Data); });
        for (auto [name, text] :
             {std::pair("otherNameText", "<b>大</b>{0}"), {"otherContentText", "<color=red>红</color> &amp; {0}"}}) {
            const Label& label = *last->node.FindBelow(name)->Get<Label>();
            EXPECT_EQ(label.Text(), text);
            EXPECT_FALSE(label.HasMarkup());
        }
    });
    // Sent right after the first line, so it falls into the pause that applies to mate.
    Say(mate, "太快了");
    WaitForToast(mate, "说得太快啦，歇一会儿吧");

    TalkToLastSender(player);
    // This talk takes the last free place: the tab counts five of five, and the toast says that
    // none is left.
    player.WaitFor("privateTab/私聊(5/5)");
    WaitForToast(player, "私聊名额还剩 0/5");
    player.WaitFor("privateEmpty");
    Say(player, "悄悄话");
    player.WaitFor("privateScrollContainer/悄悄话");
    mate.WaitFor("privateTab/reddotView");
    mate.Tap("privateTab");
    mate.Tap("privateUserViews/" + player.Role().userInfo.name);
    mate.WaitFor("privateScrollContainer/悄悄话");
    // Reading the conversation must also clear the red dot for that partner, not only show the
    // line.
    EXPECT_FALSE(mate.Do([&] { return Controller::Reddot::ChatPeerByRoleId(player.Role().id); }));
    EXPECT_EQ(LogOf(player).privateRoleIds.front(), mateId);

    mate.Tap("privateUserViews/activeNameText");
    mate.WaitFor("forbidBtnView");
    // Going back closes only the block button. The conversation stays, so the name can be tapped
    // again.
    mate.Back();
    mate.WaitUntilGone("forbidBtnView");
    mate.Tap("privateUserViews/activeNameText");
    mate.Tap("forbidBtnView");
    EXPECT_EQ(mate.Text("SystemPopup/txtMessage"), "屏蔽后，你们不能再互发私聊，而且无法撤销。确定吗？");
    mate.Tap("SystemPopup/yesButton");
    mate.WaitFor("forbidIconObj");
    // A blocked player must not remain the selected partner, or the next private line would be
    // addressed to them.
    EXPECT_NE(LogOf(mate).currentPrivateId, player.Role().id);
    mate.Tap("privateUserViews/" + player.Role().userInfo.name);
    WaitForToast(mate, "你屏蔽了对方，无法发送");
    // The player's last line needs its pause to run out, so that the refusal below is about the
    // block and not about speed.
    Quiet();
    EXPECT_EQ(mate.LookFaults(), Texts{});
    Say(player, "还在吗");
    WaitForToast(player, "对方不接收你的消息");
    EXPECT_TRUE(player.Sees("inputField/还在吗"));
}

TEST_F(ChatTest, ChosenTabIsNotCoveredByTheRoom) {
    // Each round starts from the battle tab. The last round then taps the tab that is already
    // chosen, which has to close the room as well.
    for (const char* tab : {"伙伴", "遗物", "商店", "战斗"}) {
        player.Tap("LobbyTabMenuView/战斗");
        OpenChat(player);
        player.Tap("LobbyTabMenuView/" + std::string(tab));
        player.WaitUntilGone("ChatRoomView");
    }
}

TEST_F(ChatTest, PrivateLineNeedsAPartner) {
    OpenChat(player);
    world.Run(5);
    player.Do([] { ChatRoomCtr::Instance().ChangeCurrentPrivate(0); });  // As after the last partner was blocked.
    player.Tap("ChatRoomView/privateTab");
    Say(player, "有人吗");
    WaitForToast(player, "当前私聊用户不存在");
    // With nobody to receive it, the line must stay in the input and not be lost.
    EXPECT_TRUE(player.Sees("inputField/有人吗"));
}

TEST_F(ChatTest, PrivateTalkOpensWithoutWaitingForTheServer) {
    OpenChat(player);
    DelayRequests();
    TalkToLastSender(player);
    // One second is less than the two that requests are held back, so the empty conversation must
    // come from the client alone.
    player.WaitFor("privateEmpty", 1);
    Say(player, "悄悄话");
    player.WaitFor("privateScrollContainer/悄悄话");

    player.Tap("worldTab");
    player.Back();
    player.Do([&] {  // As in a lobby that a battle's result has just led to.
        auto& chat = ChatRoomCtr::Instance();
        // The partner is read before the chat is cleared, because the log it comes from is
        // emptied.
        int64_t partner = chat.Lines().currentPrivateId;
        chat.ClearChat();
        chat.Initialize();
        Open(ChatRoomParam{.PrivateTalkId = partner}).Detach();
    });
    player.WaitFor("privateEmpty", 1);
}

TEST_F(ChatTest, SixthPartnerNeedsAPlaceThatMayBeFreed) {
    OpenChat(player);
    TalkToLastSender(player);
    world.Run(5);
    std::vector<int64_t> strangers;
    world.OnServer([&](GameServer& server) {
        // Collects players who are neither this player nor one of the partners, to have somebody
        // for the fifth and the sixth place.
        for (const auto& [id, other] : server.Players())
            if (id != player.Role().id && !LogOf(player).IsPartner(id)) strangers.push_back(id);
    });
    PushToPlayer(RIMConversationType::peer, strangers.at(0), "第五位");
    player.WaitFor("privateTab/私聊(5/5)");
    // A copy, since the log itself changes below. Storing it as the role's list marks all five
    // places as used, so none of them can be freed.
    std::vector<int64_t> five = LogOf(player).privateRoleIds;
    player.EditRole([&](GDRole& role) { role.chatInfo.roleList = five; });

    PushToPlayer(RIMConversationType::peer, strangers.at(1), "没有位置");
    // The private line alone gives the player nothing to tap. This world line puts the sender's
    // avatar on the screen.
    PushToPlayer(RIMConversationType::chatRoom, strangers.at(1), "找人私聊");
    player.Tap("worldTab");
    TalkToLastSender(player);
    WaitForToast(player, "今天的私聊名额已满，明天再来吧");
    EXPECT_EQ(LogOf(player).privateRoleIds, five);
    // The line that arrived without a place must not be kept either, or an unlisted partner would
    // have a history.
    EXPECT_TRUE(LogOf(player).Conversation(strangers[1]).empty());

    // Takes one partner off the role's list but leaves them in the client's log. That place may
    // now be given away, so the sixth player gets in and exactly this partner goes.
    player.EditRole([&](GDRole& role) { std::erase(role.chatInfo.roleList, five[2]); });
    TalkToLastSender(player);
    WaitForToast(player, "私聊名额还剩 0/5");
    player.WaitFor("privateEmpty");
    EXPECT_EQ(LogOf(player).currentPrivateId, strangers[1]);
    EXPECT_FALSE(LogOf(player).IsPartner(five[2]));
}

TEST_F(ChatTest, BattleResultRefusesAChatWithoutAPlaceOrWithABlockedPlayer) {
    world.Run(5);
    std::vector<int64_t> partners = LogOf(player).privateRoleIds;
    // Opens a result popup whose second player is the given id, then taps its chat button. The
    // popup sits on the persistent canvas, so it can be tapped again later.
    auto chatWith = [&](int64_t mate) {
        player.Do([&] {
            GameResultParam result = GameResultParam::Example();
            result.Player_2->userId = std::to_string(mate);
            Open(result, *PersistantCanvas::Instance()).Detach();
        });
        player.Tap("GameResultPopup/chatRoot");
    };
    // Five other ids use up the places, yet the talk must open, because this player is already a
    // partner and needs no new place.
    player.EditRole([](GDRole& role) { role.chatInfo.roleList = {1, 2, 3, 4, 5}; });
    chatWith(partners.back());
    player.WaitFor("ChatRoomView/privateScrollContainer");
    EXPECT_EQ(LogOf(player).currentPrivateId, partners.back());
    player.Back();
    player.WaitUntilGone("ChatRoomView");

    // Fills the client's own list as well. Copied into the role, it leaves no place that could be
    // freed.
    PushToPlayer(RIMConversationType::peer, 77, "第五位");
    player.WaitUntil([&] { return LogOf(player).privateRoleIds.size() == ChatLog::MaxPartners; });
    player.EditRole([&](GDRole& role) { role.chatInfo.roleList = LogOf(player).privateRoleIds; });
    chatWith(player.Role().id + 1000);
    WaitForToast(player, "今天的私聊名额已满，明天再来吧");
    // The places are still full, but now the same player is blocked too. The block has to be the
    // reason that is shown.
    player.EditRole([](GDRole& role) { role.shieldList[role.id + 1000] = 1; });
    player.Tap("GameResultPopup/chatRoot");
    WaitForToast(player, "你屏蔽了对方，无法发送");
}

TEST_F(ChatTest, CanBeLoadedAnewForTheNextDay) {
    OpenChat(player);
    // The timer is started once more on an open chat. The count below must still be exactly one
    // for the new day.
    player.Do([] { ChatRoomCtr::Instance().StartTimer(); });
    int reloads = 0;
    player.Do([&] { EventManager::on(OutGameSignal::Event_ChatRoomClear, [&] { ++reloads; }); });
    // Moves the clock by what is left of the day, so the five seconds that follow cover the
    // change.
    world.MoveClock(player.Do(ResetCalculator::GetRemainThisDay));
    world.Run(5);
    EXPECT_EQ(reloads, 1);
    EXPECT_TRUE(player.Sees("worldScrollContainer/ChatRoomMsgView"));
}

TEST_F(ChatTest, BlockedPartnerLeavesNoRedDot) {
    world.Run(8);  // Until the private histories are loaded. This device has read none of them.
    // The dot has to be there first, otherwise its absence after blocking would mean nothing.
    ASSERT_TRUE(player.Do(Controller::Reddot::ChatPeerHashMessage));
    player.EditRole([&](GDRole& role) {
        for (int64_t partner : LogOf(player).privateRoleIds) role.shieldList[partner] = 1;
    });
    EXPECT_FALSE(player.Do(Controller::Reddot::ChatPeerHashMessage));
}

TEST_F(ChatTest, RefusedWorldLineDoesNotGoToThePrivatePartner) {
    OpenChat(player);
    world.Run(5);
    int64_t partner = LogOf(player).currentPrivateId, last = LogOf(player).LastMessageId(partner);
    player.Type("ChatRoomView/inputField", "给大家的");
    player.OnServer([](Player& stored) { stored.role.chatChannel = 2; });  // The server refuses lines for channel 1.
    // Both calls run in one go, with no frame between them: the line is sent, and the room is on
    // the private tab before the refusal can arrive. The line must not follow the player to the
    // new tab.
    player.Do([] {
        Node& room = *CanvasRoot::Instance()->node.FindBelow("inputField");
        for (const char* call : {"SendChatMsg", "OnChatRoomNavClick(1)"}) {
            Wire wire;
            wire.Parse(call);
            wire.Call(room);
        }
    });
    // Runs long enough for a line that was wrongly sent again to reach the partner's history.
    Quiet();
    EXPECT_EQ(LogOf(player).LastMessageId(partner), last);

    // As Unix seconds this lies in the year 2096, so the mute doesn't end during the test. Nothing
    // is typed before the tap, so the refused line must still be in the input for the server to
    // answer.
    player.OnServer([](Player& stored) { stored.file.mutedUntil = 4'000'000'000; });
    player.Tap("ChatRoomView/sendBtn");
    player.WaitFor("SystemPopup/暂时不能发言");
}

TEST_F(ChatTest, OpeningOnOnePartnerLeavesTheOthersUnread) {
    world.Run(5);
    // The second partner is chosen on purpose, since the first is selected by default and would be
    // shown anyway.
    int64_t selected = LogOf(player).currentPrivateId, wanted = LogOf(player).privateRoleIds.at(1);
    player.Do([&] { Open(ChatRoomParam{.PrivateTalkId = wanted}).Detach(); });
    player.WaitFor("privateScrollContainer");
    EXPECT_EQ(LogOf(player).currentPrivateId, wanted);
    // Opening the room for one partner must not mark the default one as read on the way.
    EXPECT_TRUE(player.Do([&] { return Controller::Reddot::ChatPeerByRoleId(selected); }));
}

TEST_F(ChatTest, LateReplyKeepsTheNextLineInTheInput) {
    OpenChat(player);
    DelayRequests();
    Say(player, "第一句");
    player.Type("ChatRoomView/inputField", "第二句");
    player.WaitFor("worldScrollContainer/第一句");
    // The reply has arrived by now. Half a second more would show whether handling it empties the
    // input.
    world.Run(0.5);
    EXPECT_TRUE(player.Sees("inputField/第二句"));
}

TEST_F(ChatTest, LineBreaksAreDrawnAsSpaces) {
    OpenChat(player);
    PushToPlayer(RIMConversationType::chatRoom, 5, "上\n\r\u2028下");
    // Three different break characters become three spaces. Each is replaced by one space, not
    // merged or removed.
    player.WaitFor("上   下", 1);
}

TEST_F(ChatTest, LeavingTheLobbyDropsALoadThatIsUnderWay) {
    world.Run(5);
    size_t lines = LogOf(player).worldMsgList.size();
    auto& hooks = *player.Do([] { return &Service<LobbyHooks>(); });
    // Clears the chat after 0, 0.025 and so on up to 0.175 seconds, so that the load is
    // interrupted at a different point each time.
    for (int frames = 0; frames < 8; ++frames) {
        player.Do([&] { hooks.clearChat(), hooks.startChat(); });
        world.Run(0.025 * frames);
        player.Do([&] { hooks.clearChat(); });
        // Leaves time for replies that were still under way. They must not fill a chat that has
        // been cleared.
        world.Run(1.5);
        EXPECT_FALSE(player.Do(hooks.isChatReady));
        EXPECT_TRUE(LogOf(player).worldMsgList.empty() && LogOf(player).privateMsgDict.empty()) << frames;
    }
    // Only one load may remain from this series. If the repeated start loaded again, or the pushed
    // line came in both by push and by history, the count below would exceed one more than before.
    player.Do([&] { hooks.startChat(), hooks.clearChat(), hooks.startChat(), hooks.startChat(); });
    PushToPlayer(RIMConversationType::chatRoom, 5, "一次");
    PushToPlayer(RIMConversationType::system, 5, "从不");
    world.Run(2);
    EXPECT_EQ(LogOf(player).worldMsgList.size(), lines + 1);
    EXPECT_EQ(LogOf(player).worldMsgList.back().msg.content, "一次");

    // The chat has only just been started when the battle begins, and its load must not make it
    // ready during the battle.
    player.Do([&] { hooks.clearChat(), hooks.startChat(), MatchingHelper::PlayPractice(1); });
    player.WaitForBattle();
    EXPECT_FALSE(player.Do(hooks.isChatReady));
}

TEST_F(ChatTest, WorldLinesStayInPlaceAfterALostSessionAndAtMidnight) {
    // Turns the world list into plain texts. A line with id 0 is the notice of a changed channel
    // and is written as "channel" with its number, so that its position can be compared too.
    auto lines = [&] {
        Texts texts;
        for (const ChatRoomMsg& line : LogOf(player).worldMsgList)
            texts.push_back(line.msg.id ? line.msg.content : "channel " + line.extra);
        return texts;
    };
    TestPlayer mate(world, "second");
    mate.EditRole([](GDRole& role) { role.chatChannel = 2; });
    OpenChat(mate);
    Say(mate, "早");
    OpenChat(player);
    for (const char* key : {"channelButton", "pad/2", "pad/confirmKey"}) player.Tap(key);
    player.WaitFor("已进入频道 2");
    Texts expected = lines();
    ASSERT_GT(expected.size(), 2u);
    ASSERT_EQ(expected.back(), "channel 2");

    player.CloseLid();
    // Mate has just spoken and must wait, or the server would refuse the line that the player is
    // meant to miss.
    Quiet();
    Say(mate, "错过的一句");
    world.Run(80);  // The server discards the session.
    player.OpenLid();
    player.WaitFor("错过的一句");
    // 早 was said before the player came to this channel, so it isn't in the list yet. The new
    // login brings the channel's history, which has to go after the notice, with no old line moved
    // or repeated.
    expected.insert(expected.end(), {"早", "错过的一句"});
    EXPECT_EQ(lines(), expected);

    world.MoveClock(TimeSpan::Hours(12));
    Say(mate, "晚安");
    player.WaitFor("晚安");
    expected.push_back("晚安");
    // The client's root is replaced by a new login, so a different one shows that the login has
    // happened. The lines must be the same afterwards.
    auto record = player.Do([] { return OutGameClient::Instance().root; });
    player.WaitUntil([&] { return OutGameClient::Instance().root != record; }, 150);
    world.Run(2);
    EXPECT_EQ(lines(), expected);
}

// The server lists only the latest five partners.
struct SixthPartnerTest : ChatTest {
    // Sender of the first and therefore oldest of the six stored lines, whom the server leaves out
    // of its list.
    int64_t oldest = 0;
    SixthPartnerTest() {
        // With an empty list none of the places counts as used, so a newcomer can take over any of
        // them.
        player.EditRole([](GDRole& role) { role.chatInfo.roleList.clear(); });
        player.OnServer([&](Player& stored) {
            auto& messages = stored.file.messages;
            messages.clear();
            for (const auto& [id, other] : stored.server.Players()) {
                // Skips the player and stops adding at six, which gives one line from each of six
                // different senders. The ids rise in the order of storing.
                if (id == stored.role.id || messages.size() == 6) continue;
                RIMUser from{.id = id, .avatar = "0", .extra = "1|0|0|0"};
                messages.push_back(
                    {.id = stored.server.NextId(), .from = from, .oppId = stored.role.id, .content = "老话"});
            }
            oldest = messages.front().from.id;
        });
        // The client had begun with the old records, so its chat is loaded again from the new
        // ones.
        player.Do([] { Service<LobbyHooks>().clearChat(), Service<LobbyHooks>().startChat(); });
    }
};

TEST_F(SixthPartnerTest, BringsTheirHistoryWhileOthersLoad) {
    player.Do([&] { Open(ChatRoomParam{.PrivateTalkId = oldest}).Detach(); });
    player.WaitUntil([&] { return !LogOf(player).Conversation(oldest).empty(); }, 8);
}

TEST_F(SixthPartnerTest, BringsTheirHistoryLater) {
    // The lists are loaded by now. Unlike in the test above, the missing history has to be fetched
    // by opening the talk alone.
    world.Run(10);
    ASSERT_FALSE(LogOf(player).IsPartner(oldest));
    player.Do([&] { Open(ChatRoomParam{.PrivateTalkId = oldest}).Detach(); });
    player.WaitFor("privateScrollContainer/老话", 3);
}

TEST_F(SixthPartnerTest, LeavesTheRecipientOfATypedLineAlone) {
    TestPlayer mate(world, "second");
    OpenChat(player);
    player.Tap("privateTab");
    player.WaitFor("privateScrollContainer/老话");
    int64_t chosen = LogOf(player).currentPrivateId;
    player.Type("ChatRoomView/inputField", "给你的");
    mate.Do([id = player.Role().id] { Send(Chat_PrivateChat{.toRoleId = id, .content = "有空吗"}).Detach(); });
    // The newcomer has taken a place while a line was being typed. That must not change who
    // receives it.
    player.WaitFor("privateUserViews/" + mate.Role().userInfo.name, 1);
    player.Tap("ChatRoomView/sendBtn");
    player.WaitFor("privateScrollContainer/给你的");
    // The old line and the one just sent: it went to the partner who was selected while it was
    // typed.
    EXPECT_EQ(LogOf(player).Conversation(chosen).size(), 2u);

    Quiet();
    player.EditRole([&](GDRole& role) {  // Now nobody else can make room.
        role.chatInfo.roleList = LogOf(player).privateRoleIds;
        std::erase(role.chatInfo.roleList, chosen);
    });
    player.Type("ChatRoomView/inputField", "还在吗");
    // The only place that can be freed is the selected one, so this line pushes the selected
    // partner out. What is typed then has no recipient and must not go to the newcomer.
    PushToPlayer(RIMConversationType::peer, oldest, "第六位");
    player.WaitUntilGone("privateScrollContainer/给你的");
    player.Tap("ChatRoomView/sendBtn");
    WaitForToast(player, "当前私聊用户不存在");
    EXPECT_TRUE(player.Sees("inputField/还在吗"));
}

TEST_F(SixthPartnerTest, WhoWroteDuringAnOutageFindsAPlaceBesideTheSelectedPartner) {
    TestPlayer mate(world, "second");
    OpenChat(player);
    player.Tap("privateTab");
    // Index 4 is the last of the five. The newcomer has to take another place, although this
    // partner stands at the end.
    player.Tap("privateUserViews/ChatRoomPrivateUserView#4");
    int64_t chosen = LogOf(player).currentPrivateId;
    player.CloseLid();
    Quiet();
    mate.Do([id = player.Role().id] { Send(Chat_PrivateChat{.toRoleId = id, .content = "有空吗"}).Detach(); });
    world.Run(80);  // The server discards the session.
    player.OpenLid();
    player.WaitFor("privateUserViews/" + mate.Role().userInfo.name);
    EXPECT_EQ(LogOf(player).currentPrivateId, chosen);
    EXPECT_TRUE(LogOf(player).IsPartner(chosen));
}

TEST_F(ChatTest, NewLinesLeaveAReaderAndTheKeypadAlone) {
    OpenChat(player);
    // A long line without a single space, to see that it is still drawn within its bounds.
    PushToPlayer(RIMConversationType::chatRoom, 5, std::string(200, 'w'));
    world.Run(0.5);
    EXPECT_EQ(player.LookFaults(), Texts{});
    for (int i = 0; i < 30; ++i) PushToPlayer(RIMConversationType::chatRoom, 5, fmt::format("第 {} 句", i));
    player.WaitFor("第 29 句");
    // Drags the list away from its end. A new line may then only offer the button for more, and
    // not pull the reader down.
    player.Drag("worldScrollContainer", "ChatRoomView/inputField");
    world.Run(3);
    ASSERT_FALSE(player.Sees("第 29 句"));
    PushToPlayer(RIMConversationType::chatRoom, 5, "新的一句");
    player.WaitFor("worldMoreMsg");
    EXPECT_FALSE(player.Sees("第 29 句"));
    world.Run(0.5);
    EXPECT_EQ(player.LookFaults(), Texts{});
    player.Tap("worldMoreMsg");
    player.WaitFor("新的一句");

    player.Tap("channelButton");
    // 123 is beyond 99 and is refused, but the digits stay. Deleting one leaves 12, which is
    // accepted, even though a line arrived in between.
    for (const char* key : {"1", "2", "3", "confirmKey"}) player.Tap(std::string("pad/") + key);
    WaitForToast(player, "请输入 0 到 99 的频道号");
    PushToPlayer(RIMConversationType::chatRoom, 5, "打断一下");
    player.Tap("pad/deleteKey");
    player.Tap("pad/confirmKey");
    player.WaitFor("已进入频道 12");
    EXPECT_EQ(player.Role().chatChannel, 12);
    EXPECT_TRUE(player.Sees("12频道") && player.Sees("打断一下"));
    player.WaitUntilGone("pad");

    player.Tap("channelButton");
    player.Tap("pad/1");
    player.Back();  // Closes the keypad alone.
    player.WaitUntilGone("pad");
    EXPECT_TRUE(player.Sees("ChatRoomView"));

    player.Tap("LobbyTabMenuView/战斗");
    player.WaitUntilGone("ChatRoomView");
}

TEST_F(ChatTest, TakesComposedAndPastedText) {
    OpenChat(player);
    DelayRequests();
    player.Tap("ChatRoomView/inputField");
    auto type = [&](auto keys) {
        player.Do([&] { keys(Service<Keyboard>()); });
        world.Run(0.1);
    };
    // Shows text that is still being composed. The characters typed next must replace it and not
    // follow it, so the sent line begins with 你好.
    type([](Keyboard& keyboard) { keyboard.Compose("ni hao"); });
    EXPECT_TRUE(player.Sees("inputField/ni hao"));
    type([](Keyboard& keyboard) { keyboard.Type("你好"); });
    // Pastes and sends within one call, so the pasted text must be in the input before Enter is
    // handled.
    type([](Keyboard& keyboard) {
        Service<Device>().SetClipboard("，守护者🐣");
        keyboard.Press(Keyboard::Key::Paste);
        keyboard.Press(Keyboard::Key::Enter);
    });
    type([](Keyboard& keyboard) { keyboard.Type("下一句"); });  // Without another tap, before the line is sent.
    player.WaitFor("worldScrollContainer/你好，守护者🐣");
    EXPECT_TRUE(player.Sees("inputField/下一句"));
}

TEST_F(ChatTest, AdvertisesAFriendRoomUntilItsTimeIsUp) {
    player.Do([] { Open(ChatRoomParam{.CountDown = 8, .Code = "[普通]4821"}).Detach(); });
    player.WaitFor("alertObj/7s");
    EXPECT_EQ(player.LookFaults(), Texts{});
    // Nothing was typed, so the room's code must already be in the input.
    player.Tap("ChatRoomView/sendBtn");
    player.WaitFor("worldScrollContainer/[普通]4821");
    player.WaitUntilGone("ChatRoomView", 8);
    // Opened the ordinary way, the room must show nothing of the countdown that closed it.
    OpenChat(player);
    EXPECT_FALSE(player.Sees("alertObj"));
}

// ---- the profile ----------------------------------------------------------------------------------------------------

struct ProfileTest : SocialTest {
    void OpenProfile() {
        player.Tap("LobbyPage/LobbyProfileView/ProfileView");
        player.WaitFor("ProfilePopup");
    }
    void OpenChanges() {
        player.Tap("ProfilePopup/changeButton");
        player.WaitFor("ProfileChangePopup");
        world.Run(0.5);
    }
    // Finds the row by building the same list as the popup and leaving out rows with isCanView. An
    // avatar that comes third there is tapped as #2. The id has to be in the list, or the index
    // points behind its end.
    void TapAvatar(int id) {
        auto rows = player.Do([] { return ProfileChangeParam::For(OutGameClient::Role()).Profile; });
        std::erase_if(rows, [](const auto* row) { return row->isCanView; });
        auto index = std::ranges::find(rows, id, &Table::Profile::Id) - rows.begin();
        player.Tap(fmt::format("profileScroll/SelectableProfileView#{}", index));
    }
    // Gives two frames without an end and frame 6 with one, counted in seconds from the client's
    // own clock and not from that of the test machine.
    void GiveFrames(int worn, int seconds) {
        int64_t end = player.Do([] { return ResetCalculator::Now().UnixSeconds(); }) + seconds;
        player.EditRole([&](GDRole& role) {
            role.frameList = {{0, true}, {1, true}, {6, true, end}};
            role.currentFrameId = worn;
        });
    }
};

TEST_F(ProfileTest, RenamesForFreeOnceAndThenForDiamonds) {
    OpenProfile();
    player.Tap("ProfilePopup/copyButton");
    EXPECT_EQ(player.Do([] { return Service<Device>().Clipboard(); }), std::to_string(player.Role().id));
    player.Tap("ProfilePopup/renameButton");
    // An empty name, the present name and one with forbidden characters each have a refusal of
    // their own, and none of them uses up the free change.
    for (auto [name, refusal] : {std::pair<std::string, std::string>("", "请输入名字"),
                                 {player.Role().userInfo.name, "请输入新的昵称"},
                                 {"<b>", "名字只能用文字和数字"}}) {
        player.Type("nickNameInput", name);
        player.Tap("paidButton");
        WaitForToast(player, refusal);
    }
    // One diamond less than a change costs, so the first name has to be free. The second is
    // refused at 99, and at 130 it leaves 30.
    player.SetItemCount(ItemType::Diamond, 99);
    player.ChooseName("滚滚");
    player.WaitFor("ProfilePopup/滚滚", 1);
    player.WaitFor("LobbyPage/滚滚", 1);
    world.Run(3);
    EXPECT_EQ(player.LookFaults(), Texts{});

    player.Tap("ProfilePopup/renameButton");
    player.Type("nickNameInput", "团团");
    player.Tap("paidButton");
    WaitForToast(player, "钻石数量不足");
    player.SetItemCount(ItemType::Diamond, 130);
    // The spaces around the name must be removed before it is stored.
    player.ChooseName(" 团团 ");
    EXPECT_EQ(player.Role().userInfo.name, "团团");
    EXPECT_EQ(player.Role().GetItemCount(ItemType::Diamond), 30);
}

TEST_F(ProfileTest, EnterConfirmsOnlyAFreeName) {
    auto enter = [&](std::string name) {
        player.Tap("ProfilePopup/renameButton");
        world.Run(1);
        player.Do([&] {
            Service<Keyboard>().Type(std::move(name));
            Service<Keyboard>().Press(Keyboard::Key::Enter);
        });
        world.Run(1);
    };
    OpenProfile();
    // There are plenty of diamonds, so if Enter doesn't buy the second name, the price can't be
    // the reason.
    player.SetItemCount(ItemType::Diamond, 1000);
    enter("<b>");
    player.Do([] {  // It is refused, and corrected at once.
        // The refused name has three characters, and as many are deleted. Enter then comes twice
        // in a row: the name must change once, and the second press must not pay for anything.
        for (int i = 0; i < 3; ++i) Service<Keyboard>().Press(Keyboard::Key::Backspace);
        Service<Keyboard>().Type("滚滚");
        for (int i = 0; i < 2; ++i) Service<Keyboard>().Press(Keyboard::Key::Enter);
    });
    player.WaitFor("ProfilePopup/滚滚", 2);
    player.WaitUntilGone("NickNamePopup");
    enter("团团");
    EXPECT_TRUE(player.Sees("NickNamePopup"));
    EXPECT_EQ(player.Role().userInfo.name, "滚滚");
    EXPECT_EQ(player.Role().GetItemCount(ItemType::Diamond), 1000);
}

TEST_F(ProfileTest, ShowsANewNameThatArrivesAfterItsPopupClosed) {
    OpenProfile();
    player.Tap("ProfilePopup/renameButton");
    player.Type("nickNameInput", "滚滚");
    EXPECT_EQ(player.Text("nickNameText"), "滚滚");
    DelayRequests();
    player.Tap("paidButton");
    // The popup is closed while the request is still held back, so the name has to reach the
    // profile without it.
    player.Tap("NickNamePopup/close");
    player.WaitFor("ProfilePopup/滚滚", 4);
}

TEST_F(ProfileTest, ChangesAvatarAndFrame) {
    GiveFrames(0, 1000);
    OpenProfile();
    OpenChanges();
    // An avatar the player doesn't own can be selected and shows its progress, but confirming it
    // is refused.
    TapAvatar(150051);
    EXPECT_EQ(player.Text("unlockDescText"), "??? (0/1)");
    player.Tap("changeBtnView");
    WaitForToast(player, "还没有获得这个头像");
    auto isNew = [&] { return player.Do([] { return Controller::Reddot::CanNewProfile(120010); }); };
    EXPECT_TRUE(isNew());
    // Selecting is enough to remove the mark for a new avatar. It needn't be worn for that.
    TapAvatar(120010);
    EXPECT_FALSE(isNew());
    EXPECT_EQ(player.Text("unlockDescText"), "守护者达到 3 级 (已获得)");
    world.Run(3);
    EXPECT_EQ(player.LookFaults(), Texts{});
    player.Tap("changeBtnView");
    player.WaitUntilGone("ProfileChangePopup");

    OpenChanges();
    player.Tap("frameTab");
    player.Tap("frameGrid/节日彩带");
    player.WaitFor("ProfileChangePopup/~剩余");
    world.Run(3);
    EXPECT_EQ(player.LookFaults(), Texts{});
    player.Tap("changeBtnView");
    player.WaitUntilGone("ProfileChangePopup");
    // After a restart the avatar and the frame come from the server again, and the avatar must not
    // count as new once more.
    player.Restart();
    player.WaitForLobby();
    EXPECT_EQ(player.Role().currentProfileId, 120010);
    EXPECT_EQ(player.Role().currentFrameId, 6);
    EXPECT_FALSE(isNew());
}

TEST_F(ProfileTest, ExpiringFrameComesOffOnlyIfItIsWorn) {
    OpenProfile();
    // The frame that runs out is 6. If 1 is worn it stays on, and if 6 is worn the player falls
    // back to 0. In both cases 6 must vanish from the role.
    for (auto [worn, after] : {std::pair(1, 1), {6, 0}}) {
        GiveFrames(worn, 6);
        OpenChanges();
        player.Tap("frameTab");
        player.Tap("frameGrid/节日彩带");
        // Frame 6 has six seconds left and is selected when it ends, so the popup has to move to
        // another frame by itself.
        player.WaitFor("ProfileChangePopup/简单就好", 8);
        EXPECT_EQ(player.Role().currentFrameId, after);
        EXPECT_FALSE(player.Role().GetFrameItem(6));
        player.Back();
        player.WaitUntilGone("ProfileChangePopup");
    }
}

TEST_F(ProfileTest, WearsACustomAvatar) {
    // The picture comes from a web server inside the player's client, because it needs that
    // client's loop to answer.
    Own<WebServer> web = player.Do([] { return Make<WebServer>(); });
    player.Do([&] {
        web->On("/", [](HttpRequest) -> Task<HttpReply> {
            co_return HttpReply{.body = EncodePng(2, 2, std::vector<uint32_t>(4, 0xFF3366FF))};
        });
        // The local address is entered as a host for avatars before the role gets a picture from
        // there.
        Settings<AvatarSettings>().hosts = {"127.0.0.1"};
    });
    player.EditRole([&](GDRole& role) { role.userInfo.img = fmt::format("http://127.0.0.1:{}/me", web->Port()); });
    OpenProfile();
    OpenChanges();
    player.Tap("WXProfileView");
    player.Tap("changeBtnView");
    player.WaitFor("ProfilePopup/wxAvatar");
    EXPECT_TRUE(player.Role().UseAvatarUrl());
    // Released inside the client that made it, before that client is taken down.
    player.Do([&] { web = nullptr; });
}

TEST_F(ProfileTest, ConfirmButtonsLockUnlessTheChoiceIsOwnedAndNew) {
    player.Do([] {
        GDRole role{.currentProfileId = 1, .currentFrameId = 1};
        role.profileList = {{.id = 1, .isRewarded = true}, {.id = 2, .isRewarded = true}, {.id = 3}};
        role.frameList = {{1, true}, {2, true}, {3, false}, {4, true, 1}, {5, true, 4'000'000'000}};
        // Writes one character for each id from -1 to 5, an x where the button is locked, first
        // for the avatars and then for the frames. The id -1 stands for the custom avatar.
        auto locks = [&] {
            std::string avatars, frames;
            for (int id : {-1, 0, 1, 2, 3, 4, 5}) {
                ProfileChangeParam choice{
                    .SelectProfileId = id, .SelectWXProfile = id == -1, .SelectProfileFrameId = id};
                avatars += choice.IsConfirmBtnLock(role) ? 'x' : '-';
                frames += choice.IsFrameConfirmBtnLock(role) ? 'x' : '-';
            }
            return avatars + " " + frames;
        };
        // For avatars, 1 is locked because it is worn, 3 because it isn't rewarded, and 0, 4 and 5
        // because they aren't in the list. For frames, 1 is worn, 3 isn't owned and 4 has run out,
        // while 2 and 5 can be chosen.
        EXPECT_EQ(locks(), "-xx-xxx xxx-xx-");
        role.userInfo.img = "https://avatars.tumblewarden.example/1";
        role.statistics["sync_avatar"] = 1;
        // Now the custom avatar is the one in use, so it is locked, and avatar 1 becomes a real
        // change again. The frames aren't affected.
        EXPECT_EQ(locks(), "xx--xxx xxx-xx-");
    });
}

TEST_F(ProfileTest, ReportsAPlayerWithTheChosenReasons) {
    int64_t other = player.Role().id + 1;
    player.Do([&] { Open(ReportParam{std::to_string(other), {.Nickname = "路人"}}).Detach(); });
    player.Tap("ReportPopup/reportButton");
    WaitForToast(player, "请选择举报理由");
    // The second reason is tapped twice and is thereby taken back, so two of the three remain.
    for (const char* reason : {"使用外挂", "挂机或捣乱", "不文明发言", "挂机或捣乱"}) player.Tap(reason);
    player.Type("messageInput", "一秒三十连召");
    player.Tap("ReportPopup/reportButton");
    player.WaitUntilGone("ReportPopup");
    EXPECT_TRUE(player.Do([&] { return Controller::Report::IsAlreadyReport(std::to_string(other)); }));
    world.OnServer([&](GameServer& server) {
        const auto& reports = server.Find(other)->file.reports;
        // Each chosen reason is stored as a report of its own. Chat comes first although cheating
        // was tapped first, so the order isn't that of the taps.
        ASSERT_EQ(reports.size(), 2u);
        EXPECT_TRUE(reports[0].tipOffType == EMTipOff::chat && reports[1].tipOffType == EMTipOff::cheat);
        EXPECT_EQ(reports[0].reason, "一秒三十连召");
    });
}

TEST_F(ProfileTest, GrantedAvatarsAppearOneByOneBeforeThePopupCloses) {
    player.Do([] { Open(RewardProfileParam::Example()).Detach(); });
    world.Run(0.1);
    EXPECT_FALSE(player.Sees("profileGrid/SelectableProfileView#1"));
    // Going back this early must not close the popup, as the second avatar still has to appear.
    // Only the tap after that closes it.
    player.Back();
    player.WaitFor("profileGrid/SelectableProfileView#1");
    player.Tap("resultTouchPanel");
    player.WaitUntilGone("RewardProfilePopup");
}

}  // namespace
