// Whole clients start every kind of battle from the battle tab, and use its popups, against the real servers.
#include <gtest/gtest.h>

#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Data/Tables/All.h"
#include "Engine/Device.h"
#include "Engine/Files.h"
#include "Engine/Preferences.h"
#include "Framework/Settings.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/Offers.h"
#include "OutGame/OutGameClient.h"
#include "Platform/DesktopSdk.h"
#include "Screens/Lobby/Lobby.h"
#include "Server/GameServer.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"

namespace {

using Lines = std::vector<std::string>;
// Stamina price of one battle. ReturnToLobby expects exactly this loss, so a start with 30 must
// end with "25/30" in the top bar.
constexpr int BattleCost = 5;

int Count(TestPlayer& player, int item) { return player.Role().GetItemCount(item); }
bool HasSession(TestPlayer& player) { return player.Do(GameSession::Current) != nullptr; }
// Needs a running battle, because the other player is dereferenced without a null check. Callers
// wait for the battle first.
bool PlaysWithComputer(TestPlayer& player) {
    return player.Do([] { return PlayerContainer::OtherPlayer()->IsAIPlayer(); });
}
// Only the latest toast is compared, so call this before a step that could raise another one.
void ExpectToast(TestPlayer& player, std::string_view key) {
    player.WaitUntil([&] { return Toast::LastToastText() == LocalizationManager::GetText(key); });
}

// Each test gets its own world and client. The world is declared first because the player is built
// on it and must be destroyed before it.
struct BattleTabTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    // Changes the stored role on the server, then restarts the client so that it boots with the
    // change. An open popup or battle does not survive this, so call it before the steps under
    // test.
    void Prepare(const std::function<void(GDRole&)>& change) {
        player.OnServer([&](Player& stored) { change(stored.role); });
        player.Restart();
        player.WaitForLobby();
    }
    // Moves the clock until 25 seconds of the day remain: with 10 hours left it jumps 9:59:35. The
    // empty change then merely restarts the client, and that boot already uses up part of the 25
    // seconds.
    void JumpToBeforeMidnight() {
        world.MoveClock(player.Do(ResetCalculator::GetRemainThisDay) - TimeSpan::Seconds(25));
        Prepare([](GDRole&) {});
    }
    void SetStamina(int count) {
        Prepare([&](GDRole& role) { role.items[ItemType::Stamina].quantity = count; });
    }
    // The comparison with an empty list, instead of a check for emptiness, makes a failure print
    // the faults that were found.
    void ExpectGoodLooks() {
        world.Run(0.6);
        EXPECT_EQ(player.LookFaults(), Lines{});
    }
    void OpenStartPopup(TestPlayer& one) {
        one.Tap("quickButton");
        world.Run(0.5);  // It starts nothing during its show animation.
    }
    // Must start in the lobby with the start popup closed. The second button picks the side:
    // "createSubBtn" opens a room and shows its code, "joinBtn" leads to the entry of a code.
    void OpenFriendRoom(TestPlayer& one, const std::string& button) {
        OpenStartPopup(one);
        one.Tap("MatchingStartPopup/createBtn");
        one.Tap("MatchingStartPopup/" + button);
    }
    // Enters the code on the number pad, one tap for each character, so "4071" taps the keys 4, 0,
    // 7 and 1 before the join button.
    void JoinRoom(TestPlayer& one, const std::string& code) {
        OpenFriendRoom(one, "joinBtn");
        for (char digit : code) one.Tap(std::string("MatchingPopup/numberRoot/") + digit);
        one.Tap("MatchingPopup/joinBtnRoot");
    }
    // Finishes the battle by a direct call in one client. With two players this must be the client
    // that runs the session; the partner then gets its result popup without a call of its own. The
    // wave given here is the one that the battle history shows later.
    void EndBattle(TestPlayer& host) {
        host.WaitForBattle();
        world.Run(8);
        host.Do([] { InGameController::Instance()->GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave}); });
    }
    // The top bar and the battle tab must show what the server has stored.
    void ReturnToLobby(TestPlayer& one, int staminaBefore) {
        one.Tap("GameResultPopup/closeButton");
        one.WaitForLobby();
        // Reward popups may still cover the lobby, so Back is pressed until the lobby page is on
        // top. The check comes before each press, since Back on the bare lobby would ask whether
        // to quit.
        world.Run(3);
        while (one.OpenScreens().back() != "LobbyPage") one.Back(), world.Run(2);
        // Gold is read from the server because the battle may pay some, while the stamina can be
        // computed from the count before the battle.
        int gold = 0;
        one.OnServer([&](Player& stored) { gold = stored.role.GetItemCount(ItemType::Gold); });
        EXPECT_EQ(one.Text("LobbyPage/GoodsView#0"), std::to_string(staminaBefore - BattleCost) + "/30");
        EXPECT_EQ(one.Text("LobbyPage/GoodsView#1"), std::to_string(gold));
        // The dots on the buttons are compared with what the controllers report now, so either
        // state passes as long as both agree.
        EXPECT_EQ(one.Sees("questButton/reddot"), one.Do(Controller::Reddot::CanQuest));
        EXPECT_EQ(one.Sees("passButton/reddot"), one.Do(Controller::Reddot::CanWavePass));
        EXPECT_FALSE(HasSession(one));
    }
    // Plays one battle between two clients, where meet brings them together. The stamina is
    // counted before meet, since starting the battle costs some. The first player must be the one
    // who runs the session, because EndBattle is called on it.
    void PlayTogether(TestPlayer& host, TestPlayer& guest, const std::function<void()>& meet) {
        int hostStamina = Count(host, ItemType::Stamina), guestStamina = Count(guest, ItemType::Stamina);
        meet();
        guest.WaitForBattle();
        EXPECT_FALSE(PlaysWithComputer(guest));
        EndBattle(host);
        ReturnToLobby(host, hostStamina);
        ReturnToLobby(guest, guestStamina);
    }
};

TEST_F(BattleTabTest, AStartShowsThatItWaitsForTheServer) {
    player.Tap("customButton");
    player.WaitUntil(ClientSession::IsInitialized);
    // The delay is set only once the session is up, so that it slows what follows and not the
    // connection itself. With answers 3 seconds late, the spinner has time to appear.
    player.SetFault({.delay = RealSeconds(3)});
    player.WaitFor("BlockerView/spinner", 2);
    player.WaitForBattle();
    EXPECT_FALSE(player.Sees("BlockerView"));
}

TEST_F(BattleTabTest, PracticeBattleEntersTheHistory) {
    int stamina = Count(player, ItemType::Stamina);
    player.Tap("customButton");
    player.WaitForBattle();
    // Back during a battle only asks whether to leave. After the answer no, the battle must still
    // run, or EndBattle would find nothing to finish.
    player.Back();
    player.Tap("SystemPopup/noButton");
    EndBattle(player);
    ReturnToLobby(player, stamina);

    player.Tap("menuButton");
    player.Tap("LobbyMenuPopup/战斗记录");
    // Wave 1 comes from the GameFinish call in EndBattle.
    EXPECT_EQ(player.Text("BattleHistoryView#0/waveText"), "第1波");
    EXPECT_FALSE(player.Sees("BattleHistoryView#0/reportButton"));  // The partner was the computer.
    ExpectGoodLooks();
    player.Tap("BattleHistoryPopup/close");
    player.Tap("LobbyMenuPopup/商店");  // The menu has come back.
    player.WaitFor("ShopTabView");
}

TEST_F(BattleTabTest, LonelySearchEndsWithTheComputerUnlessCancelled) {
    int stamina = Count(player, ItemType::Stamina);
    OpenStartPopup(player);
    player.Tap("quickStartBtn");
    // The search is still open after 7 seconds, and Back must not end it. Only the cancel button
    // does.
    world.Run(7);
    player.Back();
    EXPECT_TRUE(HasSession(player));
    player.Tap("RandomMatchingPopup/cancelButton");
    // Long enough for the computer to have stepped in if the cancelled search were still alive.
    world.Run(20);
    EXPECT_FALSE(HasSession(player));

    // The start popup is still open behind the cancelled search, so it is not opened again.
    player.Tap("quickStartBtn");
    player.WaitForBattle();
    EXPECT_TRUE(PlaysWithComputer(player));
    EndBattle(player);
    ReturnToLobby(player, stamina);
}

TEST_F(BattleTabTest, SearchEndsWhenItsConnectionIsLost) {
    OpenStartPopup(player);
    player.Tap("quickStartBtn");
    world.Run(2);
    // The port limits the cut to the relay, and the connection to the game server stays up.
    player.SetFault({.cut = true}, fmt::format(":{}", world.RelayPort()));
    player.WaitUntilGone("RandomMatchingPopup", 2);
    ExpectToast(player, "system_popup_matching_canceled");
}

TEST_F(BattleTabTest, PaymentThatArrivesInABattleIsDeliveredOnceInTheLobby) {
    constexpr int Diamonds = 6001, MoreDiamonds = 6002;
    // Each product is bought once, and the payment arrives either way. In the first round the
    // publisher's call returns normally, in the second it throws, so the client must get the goods
    // without its answer.
    for (auto [product, diamonds, answers] : {std::tuple(Diamonds, 240, true), {MoreDiamonds, 760, false}}) {
        std::string order;
        player.Do([&] {
            auto pay = [&](std::string id) -> Task<> {
                order = id;
                if (!answers) throw std::runtime_error("no answer");  // The purchase ends.
                co_return;
            };
            // The publisher is replaced before the purchase starts, so that pay receives the order
            // id which the server is later told is paid.
            SDK::Connect(Make<DesktopSdk>(PublisherBackend{.pay = pay}));
            // Detached, so that the client can go on into a battle while the purchase is under
            // way.
            Controller::Shop::BuyProduct(product).Detach();
        });
        int before = Count(player, ItemType::Diamond), stamina = Count(player, ItemType::Stamina);
        player.Tap("customButton");
        player.WaitForBattle();
        world.OnServer([&](GameServer& server) { ASSERT_TRUE(server.Paid(order)); });
        world.Run(2);
        // No reward popup may cover the running battle, although the payment has arrived by now.
        EXPECT_EQ(player.OpenScreens(), Lines{"GamePage"});
        EndBattle(player);
        ReturnToLobby(player, stamina);
        EXPECT_EQ(player.Text("LobbyPage/GoodsView#2"), std::to_string(before + diamonds));
        EXPECT_FALSE(world.Warnings().contains("发货")) << "the goods were requested twice";
    }
}

// Uses its own world instead of the fixture, because it needs an account that has not chosen a
// name yet.
TEST(BattleTabBeginnerTest, QuickButtonStartsABattleWithTheComputerThatShowsAMythUnit) {
    TestWorld world(Accounts::Fresh);
    TestPlayer player(world);
    player.ChooseName("新手");
    EXPECT_FALSE(player.Sees("customButton"));
    player.Tap("quickButton");
    player.WaitForBattle();
    EXPECT_TRUE(PlaysWithComputer(player));
    auto usesMyth = [] { return PlayerContainer::OtherPlayer()->GetCount(5104) > 0; };  // Unit 5004 after its special.
    player.WaitUntil(usesMyth, 300);
}

TEST_F(BattleTabTest, RoomAdvertisedInTheChatEndsInAPrivateTalk) {
    TestPlayer mate(world, "second");
    // The player opens the room and therefore runs the battle, which is why EndBattle is called on
    // this client below.
    OpenFriendRoom(player, "createSubBtn");
    std::string code = player.Text("MatchingPopup/sessionNameText");
    player.Tap("MatchingPopup/chatButton");
    player.Tap("ChatRoomView/sendBtn");
    mate.Tap("MainTabView/ChatRoomButton");
    mate.WaitFor("worldScrollContainer/~" + code);
    // Leaves the chat first, because JoinRoom begins with the quick button in the lobby.
    mate.Back();
    JoinRoom(mate, code);
    EndBattle(player);

    player.Tap("GameResultPopup/chatRoot");
    player.WaitForLobby();
    world.Run(3);
    for (int i = 0; i < 5 && !player.Sees("ChatRoomView"); ++i) player.Back(), world.Run(2);  // The rewards come first.
    player.WaitFor("privateEmpty");
    EXPECT_EQ(player.Text("privateUserViews/activeNameText"), mate.Role().userInfo.name);
}

TEST_F(BattleTabTest, ChatClosesWithTheRoomThatItAdvertises) {
    OpenFriendRoom(player, "createSubBtn");
    player.Tap("MatchingPopup/chatButton");
    player.WaitFor("ChatRoomView/alertObj");
    player.SetFault({.cut = true}, fmt::format(":{}", world.RelayPort()));
    player.WaitUntilGone("ChatRoomView", 2);
    // The popup under the lost room must take input again.
    player.Tap("MatchingStartPopup/createBtn");
}

TEST_F(BattleTabTest, TwoPlayersMeetByRandomMatching) {
    TestPlayer mate(world, "second");
    PlayTogether(player, mate, [&] {
        // Both popups are opened before either search begins, because opening one takes half a
        // second. The player then searches first and is passed as the host.
        for (TestPlayer* one : {&player, &mate}) OpenStartPopup(*one);
        for (TestPlayer* one : {&player, &mate}) one->Tap("quickStartBtn");
    });
}

TEST_F(BattleTabTest, TwoPlayersMeetByRoomCode) {
    TestPlayer mate(world, "second");
    PlayTogether(player, mate, [&] {
        OpenFriendRoom(player, "createSubBtn");
        std::string code = player.Text("MatchingPopup/sessionNameText");
        ExpectGoodLooks();
        player.Tap("MatchingPopup/copyButton");
        EXPECT_EQ(player.Do([] { return Service<Device>().Clipboard(); }), code);
        OpenFriendRoom(mate, "joinBtn");
        mate.Type("joinInput", " " + code + " ");  // As copied from a message.
        mate.Tap("MatchingPopup/joinBtnRoot");
    });
}

TEST_F(BattleTabTest, PlayAgainInvitesThePartnerToANewRoom) {
    // The mate has no part in the first battle and waits in its lobby, so the new room can be
    // entered only through its code.
    TestPlayer mate(world, "second");
    player.Tap("customButton");
    EndBattle(player);
    player.Tap("GameResultPopup/againButton");
    std::string code = player.Text("MatchingPopup/inviteCodeText");
    ExpectGoodLooks();
    JoinRoom(mate, code);
    player.WaitForBattle();
    EXPECT_FALSE(PlaysWithComputer(player));
    EXPECT_FALSE(player.Sees("MatchingPopup"));
}

// One case of the rematch. The defaults describe the plain one: the host taps first, the guest at
// once, on wave group 1, with no restart in between.
struct Rematch {
    const char* name;
    bool isHostFirst = true;
    double apart = 0;  // In seconds.
    int waveGroup = 1;
    bool hasRejoined = false;  // The guest.
};
class RematchTest : public BattleTabTest, public testing::WithParamInterface<Rematch> {};

TEST_P(RematchTest, UnitesFriendsWhoBothPlayAgain) {
    const Rematch& rematch = GetParam();
    TestPlayer mate(world, "second");
    auto search = [&] { MatchingHelper::PlayCoOp(rematch.waveGroup).Detach(); };
    auto battle = [] { return GameSession::Current()->roomName; };
    for (TestPlayer* one : {&player, &mate}) {
        // Both roles get the same wave group and 30 stamina, so that two battles must leave 30 - 2
        // * 5 = 20 for each of them.
        one->EditRole([&](GDRole& role) {
            role.currentWaveGroup = rematch.waveGroup;
            role.items[ItemType::Stamina].quantity = 30;
            role.waveRoadRewarded.clear();  // Hard opens once the normal wave road is collected.
            for (const auto* row : Table::WaveRoad::All(1))
                role.waveRoadRewarded.push_back({.configId = row->Id, .isRewarded = true});
        });
        one->Do(search);
    }
    player.WaitForBattle();
    const std::string former = player.Do(battle);
    // Random matching does not fix who runs the session, so the roles of host and guest are read
    // from the battle itself.
    bool isHost = player.Do(ClientSession::IsSharedMasterOrSingle);
    TestPlayer &host = isHost ? player : mate, &guest = isHost ? mate : player;
    // The guest must be back in the battle before the host ends it, or it would have no result
    // popup to tap.
    if (rematch.hasRejoined) guest.Restart(), guest.WaitForBattle();
    EndBattle(host);

    TestPlayer &first = rematch.isHostFirst ? host : guest, &second = rematch.isHostFirst ? guest : host;
    first.Tap("GameResultPopup/againButton");
    // The gap must stay below the minute after which a waiting room closes; the longest case uses
    // 55 seconds.
    world.Run(rematch.apart);
    second.Tap("GameResultPopup/againButton");
    for (TestPlayer* one : {&first, &second}) {
        one->WaitForBattle();
        EXPECT_FALSE(PlaysWithComputer(*one));
        EXPECT_FALSE(one->Sees("MatchingPopup") || one->Sees("GameResultPopup"));
        one->OnServer(
            [](Player& stored) { EXPECT_EQ(stored.role.GetItemCount(ItemType::Stamina), 30 - 2 * BattleCost); });
    }
    // Equal names prove that both are in one room, and the difference from the former name proves
    // that it is a new one.
    EXPECT_EQ(first.Do(battle), second.Do(battle));
    EXPECT_NE(first.Do(battle), former);
}
// The values follow the field order of Rematch. "OnHard", for example, lets the guest tap first
// and the host 5 seconds later, on wave group 2.
const Rematch Rematches[] = {
    {"AtOnce"},
    {"GuestFirst", false, 0.5},
    {"AlmostAMinuteApart", true, 55},
    {"OnHard", false, 5, 2},
    {"AfterARejoin", true, 3, 1, true},
};
// The name of each row becomes the end of the test's name, so it must be unique and made of
// letters and digits.
INSTANTIATE_TEST_SUITE_P(, RematchTest, testing::ValuesIn(Rematches), [](const auto& test) { return test.param.name; });

// The partner's game sleeps or closes while both wait for the battle.
TEST_F(BattleTabTest, RematchWithAVanishedPartnerEndsAfterAMinute) {
    TestPlayer mate(world, "second");
    for (TestPlayer* one : {&player, &mate}) one->Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
    mate.WaitForBattle();
    EndBattle(player.Do(ClientSession::IsSharedMasterOrSingle) ? player : mate);
    mate.Tap("GameResultPopup/againButton");
    // The code is read before the mate's device sleeps, to prove below that the player waits in
    // the very same room without typing anything.
    std::string code = mate.Text("MatchingPopup/inviteCodeText");
    mate.CloseLid();
    player.Tap("GameResultPopup/againButton");
    EXPECT_EQ(player.Text("MatchingPopup/inviteCodeText"), code);
    // A minute of waiting and two seconds of tolerance.
    player.WaitUntilGone("MatchingPopup", 62);
    ExpectToast(player, "matching_room_expired");
}

TEST_F(BattleTabTest, RoomClosesAfterAMinuteAndItsCodeIsGone) {
    OpenStartPopup(player);
    player.Tap("MatchingStartPopup/inviteBtn");
    std::string code = player.Text("MatchingPopup/inviteCodeText");
    EXPECT_EQ(player.Text("inviteCountDownText"), "60s");
    // Two seconds before the end the room must still exist. The next wait allows 4 more, so the
    // closing is pinned between 58 and 62 seconds.
    world.Run(58);
    EXPECT_TRUE(HasSession(player));
    player.WaitUntilGone("MatchingPopup", 4);
    ExpectToast(player, "matching_room_expired");
    EXPECT_FALSE(HasSession(player));

    // Closes the start popup that is still open, because JoinRoom begins with the quick button in
    // the lobby.
    player.Back();
    JoinRoom(player, code);
    ExpectToast(player, "popup_matching_room_tips_2");
    player.WaitUntilGone("MatchingPopup");
    player.Tap("MatchingStartPopup/createBtn");  // Input is free again.
}

TEST_F(BattleTabTest, RefusedInvitationCardLeavesTheCodeAndAnotherTry) {
    auto answerShares = [&](DesktopAnswer answer) {
        player.Do([&] { Settings<DesktopSdkSettings>().answers["user-share-by-view"] = {answer}; });
    };
    answerShares(DesktopAnswer::Cancel);
    OpenStartPopup(player);
    player.Tap("MatchingStartPopup/inviteBtn");
    EXPECT_EQ(player.Text("MatchingPopup/sessionNameText").size(), 4);
    EXPECT_FALSE(player.Sees("MatchingPopup/inviteRoot"));
    ExpectGoodLooks();
    // A share that gets no answer must not block the button, so the second tap has to work too.
    // Only the successful share locks it.
    for (DesktopAnswer answer : {DesktopAnswer::Silent, DesktopAnswer::Ok}) {
        answerShares(answer);
        player.Tap("MatchingPopup/inviteButton");
    }
    player.WaitFor("MatchingPopup/inviteButton/lockPanel");
}

TEST_F(BattleTabTest, EarnedInvitationRewardIsClaimedOnce) {
    // Two invitations are counted and no reward is claimed yet.
    Prepare([](GDRole& role) { role.inviteInfo.inviteTimes = 2, role.inviteInfo.claimIds = {}; });
    int gold = Count(player, ItemType::Gold);
    player.Tap("quickButton");
    // The second tap meets a claimed reward. Both rounds expect the same 300 gold on top, so a
    // second payout would show as 600.
    for (int tap = 0; tap < 2; ++tap) {
        player.Tap("MatchingStartUser#1");
        world.Run(2);
        EXPECT_EQ(player.Text("LobbyPage/GoodsView#1"), std::to_string(gold + 300));
        EXPECT_TRUE(player.Sees("MatchingStartUser#1/done"));
    }
    player.Tap("MatchingStartUser#2");  // It is not earned yet.
    player.WaitFor("MatchingPopup/inviteRoot");
}

TEST_F(BattleTabTest, TooLittleStaminaOpensTheStaminaPopup) {
    SetStamina(BattleCost - 1);
    // The order matters: the quick button of the second entry opens the start popup, and the later
    // entries use it while it stays open. Every way into a battle must stop at the stamina popup.
    for (const Lines& taps :
         {Lines{"customButton"}, {"quickButton", "quickStartBtn"}, {"inviteBtn"}, {"createBtn", "joinBtn"}}) {
        for (const std::string& target : taps) player.Tap(target);
        player.Tap("StaminaPopup/close");
        player.WaitUntilGone("StaminaPopup");
        EXPECT_FALSE(HasSession(player));
    }
    // Exactly the price must be enough. The restart inside also clears the popups left by the
    // loop.
    SetStamina(BattleCost);
    player.Tap("customButton");
    player.WaitForBattle();
}

TEST_F(BattleTabTest, StaminaVideosRunOutAndReturnTheNextDay) {
    SetStamina(0);
    player.Tap("LobbyPage/GoodsView#0");
    for (const char* left : {"免费 (3/3)", "免费 (2/3)", "免费 (1/3)"}) {
        player.Tap(std::string("adsButton/") + left);
        player.Tap("RewardResultPopup/Btn");
        player.WaitUntilGone("RewardResultPopup");
    }
    // No video is left, so this tap must change nothing: the stamina stays at the 30 that the
    // three videos gave.
    player.Tap("adsButton/免费 (0/3)");
    world.Run(3);
    EXPECT_EQ(Count(player, ItemType::Stamina), 30);
    EXPECT_EQ(player.Text("LobbyPage/GoodsView#0"), "30/30");

    JumpToBeforeMidnight();
    player.Tap("LobbyPage/GoodsView#0");
    // The popup stays open across midnight and must renew its count by itself, from 0 to 3.
    player.WaitFor("adsButton/免费 (0/3)");
    player.WaitFor("adsButton/免费 (3/3)");
    player.Tap("adsButton");
    player.Tap("RewardResultPopup/Btn");
    player.WaitFor("adsButton/免费 (2/3)");
}

TEST_F(BattleTabTest, StaminaForDiamondsGetsDearer) {
    SetStamina(0);
    int diamonds = Count(player, ItemType::Diamond);
    player.Tap("LobbyPage/GoodsView#0");
    player.Tap("costButton/20");
    player.WaitFor("BuyCheckPopup");
    // Slows the purchase so that the next tap on the cost button falls into it. That tap must
    // neither buy twice nor reopen the question.
    player.SetFault({.delay = RealSeconds(0.5)});
    player.Tap("BuyCheckPopup/buttonView");
    player.TapAt(player.Do([] { return CanvasRoot::Instance()->node.FindBelow("costButton")->WorldCenter(); }));
    player.Tap("RewardResultPopup/Btn");
    player.WaitFor("costButton/30");
    EXPECT_FALSE(player.Sees("BuyCheckPopup")) << "it would still show the old price";
    world.Run(2);
    EXPECT_EQ(player.Text("LobbyPage/GoodsView#0"), "30/30");
    // Both top bars must show the loss of a single 20, not of 20 + 30.
    for (const char* screen : {"LobbyPage", "StaminaPopup"})
        EXPECT_EQ(player.Text(std::string(screen) + "/GoodsView#2"), std::to_string(diamonds - 20));
}

TEST_F(BattleTabTest, DifficultyChangesBehindTheCurtain) {
    Prepare([](GDRole& role) {
        role.customData["has_changed_difficult"] = "true";
        // Replaces the stored rewards with the complete wave road of group 1, which opens the hard
        // difficulty.
        role.waveRoadRewarded.clear();
        for (const auto& row : Table::WaveRoad::Items()) {
            if (row.WaveGroup == 1) role.waveRoadRewarded.push_back({row.Id, true});
        }
    });
    player.Tap("difficultyRoot");
    player.Tap("ChangeModePopup/合作模式");
    // The difficulty already in use and the one not yet released only raise a toast and change
    // nothing.
    player.Tap("CooperationModePopup/普通");
    ExpectToast(player, "目前正在游玩的难度");
    player.Tap("CooperationModePopup/地狱");
    ExpectToast(player, "预计即将进行更新");
    // Slow answers keep the curtain up long enough to be seen before the new background appears.
    player.SetFault({.delay = RealSeconds(1.5)});
    player.Tap("CooperationModePopup/困难");
    player.WaitFor("BlockerView/spinner", 2);
    player.WaitFor("hardDifficultBg");
    player.Tap("quickButton");
    EXPECT_EQ(player.Text("MatchingStartPopup/waveGroupText"), "困难");
    EXPECT_EQ(player.Role().currentWaveGroup, 2);
}

// Every test starts at the end of a battle that raised the level. The level is read while the
// fixture is built, before SetUp, so it stays the old one and the popup must show level + 1.
struct LevelUpTest : BattleTabTest {
    int level = player.Role().lv;

    void SetUp() override {
        // One point short of the next level, so even the smallest gain in the battle is enough: if
        // 100 are needed, the role starts with 99.
        Prepare([](GDRole& role) { role.exp = Table::UserLevel::GetNeedExp(role.lv) - 1; });
        player.Tap("customButton");
        EndBattle(player);
    }
    // Taps away the reward popups that come first, for at most 20 rounds of a second, then checks
    // the celebration and closes it. The final wait makes sure that it does not come a second
    // time.
    void ExpectCelebration() {
        player.WaitForLobby();
        for (int tries = 0; tries < 20 && !player.Sees("LevelUpPopup"); ++tries) {
            if (player.Sees("RewardResultPopup/Btn")) player.Tap("RewardResultPopup/Btn");
            world.Run(1);
        }
        EXPECT_EQ(player.Text("LevelUpPopup/AfterLevelText"), std::to_string(level + 1));
        player.WaitFor("LevelUpPopup/rewardItemViews");
        ExpectGoodLooks();
        player.Tap("LevelUpPopup/btn");
        player.WaitUntilGone("LevelUpPopup");
        EXPECT_EQ(player.Text("LobbyProfileView/levelText"), std::to_string(level + 1));
        world.Run(3);
        EXPECT_FALSE(player.Sees("LevelUpPopup"));
    }
};

TEST_F(LevelUpTest, InABattleIsCelebratedInTheLobby) {
    player.Tap("GameResultPopup/closeButton");
    ExpectCelebration();
}

TEST_F(LevelUpTest, IsCelebratedAfterAnotherBattleWithAFriend) {
    TestPlayer mate(world, "second");
    player.Tap("GameResultPopup/againButton");
    JoinRoom(mate, player.Text("MatchingPopup/inviteCodeText"));
    EndBattle(player);
    player.Tap("GameResultPopup/closeButton");
    ExpectCelebration();
}

TEST_F(LevelUpTest, IsCelebratedAfterHurryingIntoAnotherBattle) {
    player.Tap("GameResultPopup/closeButton");
    // Keeps tapping whichever of the two buttons is there until the next battle opens, which
    // leaves the lobby little time to celebrate.
    player.TapSteadily(3, {"RewardResultPopup/Btn", "customButton"}, [this] { return player.Sees("GamePage"); });
    EndBattle(player);
    player.Tap("GameResultPopup/closeButton");
    ExpectCelebration();
}

TEST_F(LevelUpTest, IsCelebratedAfterClosingTheGame) {
    player.WaitFor("GameResultPopup");
    player.Restart();
    player.WaitFor("LevelUpPopup");
    // The popup was shown but not confirmed, so the celebration still has to come after this
    // restart.
    player.Restart();
    ExpectCelebration();
}

TEST_F(LevelUpTest, IsFollowedByOneThatComesMeanwhile) {
    player.WaitFor("GameResultPopup");
    player.Restart();
    player.WaitFor("LevelUpPopup");
    // The stored level is already level + 1, and the full need of that level is given, so it rises
    // to level + 2 whatever was left over. The popup for the first rise is still open.
    player.OnServer(
        [](Player& stored) { stored.Give({ItemType::Exp, 0, Table::UserLevel::GetNeedExp(stored.role.lv)}); });
    world.Run(2);
    player.Tap("LevelUpPopup/btn");
    player.WaitUntil([&] { return player.Sees("LevelUpPopup/" + std::to_string(level + 2)); });
}

TEST_F(LevelUpTest, IsNotCelebratedAfterALaterOneOnAnotherDevice) {
    player.WaitFor("GameResultPopup");
    // Raises the level on the server alone, as a later level-up elsewhere would.
    player.OnServer([](Player& stored) { ++stored.role.lv; });
    player.Restart();
    player.WaitForLobby();
    world.Run(8);
    EXPECT_EQ(player.OpenScreens(), Lines{"LobbyPage"});
}

TEST_F(LevelUpTest, IsNotCelebratedOnAnotherServer) {
    player.WaitFor("GameResultPopup");
    // Both servers hand out the same role id, so the id alone cannot tell whose level-up the saved
    // preferences mean.
    const int64_t role = player.Role().id;
    std::string settings = ReadFile(player.Do([] { return Service<Device>().dataFolder; }) / "preferences.json");
    TestWorld otherWorld;
    TestPlayer sameDevice(otherWorld, {.account = "theirs", .beforeBoot = [&] {
                                           auto file = Service<Device>().dataFolder / "preferences.json";
                                           // The copied preferences must be in place and opened
                                           // again before the client boots, or it would start with
                                           // its own.
                                           ReplaceFile(file, settings);
                                           Service<Preferences>().Open(file);
                                       }});
    // Without equal ids the test would pass for the wrong reason, so it stops here.
    ASSERT_EQ(sameDevice.Role().id, role);
    otherWorld.Run(8);
    EXPECT_EQ(sameDevice.OpenScreens(), Lines{"LobbyPage"});
}

TEST_F(BattleTabTest, NewHeroIsShowcasedOnce) {
    Prepare([](GDRole& role) { role.waveGroupList.front().bestWave = 80; });
    player.Tap("VersionBannerPopup/SkillButtonView#1");
    player.WaitFor("UnitSkillDetailView");
    EXPECT_FALSE(player.Do(Offers::LiveTriggers).empty());
    EXPECT_FALSE(player.Sees("VersionBannerPopup/gotoBtn")) << "none of the offers has the hero";
    // Only restarts the client; a banner that has been seen must not come back.
    Prepare([](GDRole&) {});
    world.Run(3);
    EXPECT_FALSE(player.Sees("VersionBannerPopup"));
}

TEST_F(BattleTabTest, RelicRevealOpensAnotherBoxWhileKeysLast) {
    player.SetItemCount(ItemType::RelicKey, 2);
    player.Tap("LobbyTabMenuView/商店");
    // The first key is spent here and the second by the button in the reveal, so none of the two
    // is left.
    player.Tap("ShopTabView/keyButton");
    player.Tap("GiveRelicPopup/MoreBtn");
    player.Tap("GiveRelicPopup/HideBtn");
    EXPECT_EQ(Count(player, ItemType::RelicKey), 0);
}

TEST_F(BattleTabTest, BenefitPanelSlidesInAndOut) {
    player.Tap("gameBenefitButton");
    player.WaitFor("shareGiftButton");
    world.Run(0.5);
    player.Tap("benifitSliderBg");
    player.WaitUntilGone("shareGiftButton");
    world.Run(0.5);

    player.Tap("gameBenefitButton");
    player.WaitFor("shareGiftButton");
    world.Run(0.5);
    // Back closes only the open panel. The question about quitting may come with the next press,
    // not with this one.
    player.Back();
    player.WaitUntilGone("shareGiftButton");
    EXPECT_FALSE(player.Sees("SystemPopup"));
    player.Back();
    player.WaitFor("SystemPopup");  // Asks whether to quit.
    player.Tap("SystemPopup/noButton");
    // The lobby must take input again after the panel and the question are gone.
    player.Tap("quickButton");
}

TEST_F(BattleTabTest, DayEndsWhileAPackageCountsDown) {
    // Set before the jump, because the value counts for the current day only and the clock must
    // still be on that day.
    Prepare([](GDRole& role) { role.SetStatisticsToday("daily_lucky", 1); });
    JumpToBeforeMidnight();
    player.WaitFor("triggerShopButton/timeText");
    // Waits until 5 seconds of the day are left; the countdown must then be gone within 7.
    player.WaitFor("dailyLuckButton/00:00:05");
    player.WaitUntilGone("dailyLuckButton/timeText", 7);
}

TEST_F(BattleTabTest, JumpToTheShopLeavesTheTabHidden) {
    // With 25 seconds left, the runs of 1 and 30 seconds below are sure to pass midnight while the
    // shop is open.
    JumpToBeforeMidnight();
    player.Tap("triggerShopButton");
    world.Run(1);
    player.Do(Lobby::MoveToShop);
    world.Run(30);  // Neither the closed popup nor the end of the day may redraw it.
    EXPECT_FALSE(player.Sees("MainTabView"));
}

}  // namespace
