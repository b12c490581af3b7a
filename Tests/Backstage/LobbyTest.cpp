// The lobby page in a whole client: tabs, jumps, red dots, the stamina countdown and the turn of the day.
#include <gtest/gtest.h>

#include "Data/Tables/All.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/ReddotRegistry.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardParams.h"
#include "Screens/Battle/GameResultPopup.h"
#include "Screens/Collection/RelicInformationPopup.h"
#include "Screens/Common/ReddotView.h"
#include "Screens/Lobby/GotoHelper.h"
#include "Screens/Lobby/LobbyPage.h"
#include "Screens/Lobby/MatchingPopups.h"
#include "Server/GameServer.h"
#include "Support/TestPlayer.h"

namespace {

using Lines = std::vector<std::string>;

// GoogleTest builds a new fixture for each test, so no test sees what another did to its client or
// server. The player is built from the world and therefore declared after it, which also destroys
// it first.
struct LobbyTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    // The result follows the order of the list here, not the order of opening. Comparing it with a
    // list of one name therefore checks two things: that this tab is shown and that the other four
    // are hidden.
    Lines VisibleTabs() {
        Lines tabs;
        for (const char* tab : {"ShopTabView", "UnitTabView", "MainTabView", "RelicTabView", "SocialTabView"}) {
            if (player.Sees(tab)) tabs.push_back(tab);
        }
        return tabs;
    }
    // Changes the role that the client holds, not the server's record, and then emits the refresh
    // signal, because writing to the role redraws nothing. The half second lets the page take up
    // the new values before the caller looks.
    void Edit(const std::function<void(GDRole&)>& change) {
        player.Do([&] {
            change(OutGameClient::Role());
            EventManager::emit(GlobalSignal::Event_Refresh_Lobby);
        });
        world.Run(0.5);
    }
    // Compares with the text found under the key, so the expectation holds no wording of its own.
    // It looks at the latest toast, so call it right after the step that should show one.
    void ExpectToast(std::string_view key) {
        player.Do([&] { EXPECT_EQ(Toast::LastToastText(), LocalizationManager::GetText(key)); });
    }
    // The popup's task is detached because it would otherwise have to be awaited until the popup
    // closes. Waiting for the name makes sure that the next step really meets an open popup.
    void OpenAPopup() {
        player.Do([] { Open(RelicInformationParam::Example()).Detach(); });
        player.WaitFor("RelicInformationPopup");
    }
};

TEST_F(LobbyTest, TabsAreCreatedOnFirstUseAndShownOneAtATime) {
    EXPECT_EQ(VisibleTabs(), Lines{"MainTabView"});
    // The pointer is still null here, which tells a tab that was never created from one that is
    // merely hidden.
    EXPECT_FALSE(player.Do([] { return Lobby::Page()->shopTabView; }));
    // The shop comes twice: the first tap creates its view, the last one must show the existing
    // view again. It also leaves the shop open for the checks below.
    for (auto [button, tab] : {std::pair{"商店", "ShopTabView"},
                               {"伙伴", "UnitTabView"},
                               {"遗物", "RelicTabView"},
                               {"战斗", "MainTabView"},
                               {"商店", "ShopTabView"}}) {
        player.Tap(std::string("LobbyTabMenuView/") + button);
        world.Run(0.5);
        EXPECT_EQ(VisibleTabs(), Lines{tab});
        EXPECT_EQ(player.LookFaults(), Lines{});
    }
    // This button answers with a toast and changes no tab, so the shop must still be the visible
    // one at the end.
    player.Tap("LobbyTabMenuView/好友");
    ExpectToast("toast_comming_soon");
    player.Do([] { Service<LobbyHooks>().refreshWaveRoad().Detach(); });  // A late refresh of the hidden battle tab.
    world.Run(0.5);
    EXPECT_EQ(VisibleTabs(), Lines{"ShopTabView"});
}

TEST_F(LobbyTest, JumpsClosePopupsAndChangeTheTab) {
    player.Tap("LobbyPage/GoodsView#1");
    EXPECT_EQ(VisibleTabs(), Lines{"ShopTabView"});

    OpenAPopup();
    // This jump has no page in the lobby to go to, so the popup must survive it. The full second
    // gives a wrong closing time to show.
    player.Do([] { GotoHelper::Goto(GotoTypes::SharePage); });
    world.Run(1);
    EXPECT_TRUE(player.Sees("RelicInformationPopup"));
    player.Do([] { GotoHelper::Goto(GotoTypes::RelicPage); });
    player.WaitUntilGone("RelicInformationPopup");
    EXPECT_EQ(VisibleTabs(), Lines{"RelicTabView"});

    OpenAPopup();
    // The fish pool lies in the shop tab, so this jump ends there and closes the popup just like
    // Goto.
    player.Do(Lobby::MoveToFishPool);
    player.WaitUntilGone("RelicInformationPopup");
    EXPECT_EQ(VisibleTabs(), Lines{"ShopTabView"});
    player.Tap("LobbyTabMenuView/遗物");  // The bar has followed the jump.
    EXPECT_EQ(VisibleTabs(), Lines{"RelicTabView"});
}

TEST_F(LobbyTest, FadedRewardPopupLeavesTheInputToTheScreenBelow) {
    auto grant = [&] { player.Do([] { Open(RewardResultParam{{{ItemType::Gold, 0, 1}}}).Detach(); }); };
    // After 0.45 seconds the popup has faded but is still the current one on its canvas. The
    // expectation proves that the following steps run in just that interval and not after the
    // popup has gone.
    auto fadeOut = [&] {
        player.Tap("RewardResultPopup/Btn");
        world.Run(0.45);
        EXPECT_EQ(player.Do([] { return CanvasRoot::Popups().GetCurrent()->Type().name; }), "RewardResultPopup");
    };
    OpenAPopup();
    grant();
    fadeOut();
    // Whatever can be tapped now belongs to the screen below, although the reward popup is still
    // on top.
    EXPECT_FALSE(player.Tappable().empty());
    grant();  // New rewards take the input again.
    // Going back straight after the new grant must not take the rewards away: their button has to
    // be there within half a second.
    player.Back();
    player.WaitFor("RewardResultPopup/Btn", 0.5);
    fadeOut();
    // Now the faded popup must let this pass, so that it closes the relic popup underneath.
    player.Back();
    player.WaitUntilGone("RelicInformationPopup", 1);
}

TEST_F(LobbyTest, BeginnersHaveNoShopAndNoMarks) {
    // Shows that the marks exist for the sample player. Without this, the absences below could
    // pass for a reason other than the level.
    ASSERT_TRUE(player.Sees("shopReddotNew"));
    Edit([](GDRole& role) { role.lv = 1; });
    for (const char* hidden : {"商店", "遗物", "unitReddotNew", "unitLevelUp", "menuButton"})
        EXPECT_FALSE(player.Sees(std::string("LobbyPage/") + hidden)) << hidden;
    // The same tap opens the shop in the test of the jumps. At level 1 it yields a toast and the
    // battle tab stays.
    player.Tap("LobbyPage/GoodsView#1");
    ExpectToast("popup_first_purchase_lock");
    EXPECT_EQ(VisibleTabs(), Lines{"MainTabView"});
}

TEST_F(LobbyTest, RegisteredRedDotsRepaintTheirParents) {
    using Controller::EReddot, Controller::ReddotRegistry;
    player.Do([] {
        // Builds a dot from JSON that holds the number of its kind. The canvas keeps the instance,
        // so the reference outlives this lambda.
        auto dotOf = [](EReddot kind) -> ReddotView& {
            auto& dot = CanvasRoot::Views().CreateInstance<ReddotView>();
            dot.Apply(Json::Parse(fmt::format(R"({{"reddotType": {}}})", static_cast<int>(kind))));
            return dot;
        };
        ReddotRegistry::MakeReddotContainer();
        ReddotRegistry::RegistReddot(EReddot::Main, [] { return true; },
                                     {EReddot::NewUnit, EReddot::Shop, EReddot::NewProfile});
        ReddotView &main = dotOf(EReddot::Main), &unit = dotOf(EReddot::NewUnit), &profile = dotOf(EReddot::NewProfile);
        // The argument overrides the registered condition, which returns true: the dot of Main
        // stays hidden, while that of NewUnit, from the list given at registration, appears.
        ReddotRegistry::GetContext(EReddot::Main)->Refresh(false);
        EXPECT_FALSE(main.IsShow());
        EXPECT_TRUE(unit.IsShow());
        EXPECT_FALSE(profile.IsShow()) << "it follows a kind without a context";
        ReddotRegistry::GetContext(EReddot::NewProfile)->Refresh();
        EXPECT_TRUE(profile.IsShow());
    });
}

TEST_F(LobbyTest, DifficultySwitchNamesTheRoadAndStartsLocked) {
    player.Tap("LobbyPage/普通之路");
    ExpectToast("tips_hardmode");
    // Sets the second group directly, past the lock that the tap has just met. The button then
    // carries the other name and no longer the first.
    Edit([](GDRole& role) { role.currentWaveGroup = 2; });
    EXPECT_TRUE(player.Sees("LobbyPage/困难之路"));
    EXPECT_FALSE(player.Sees("LobbyPage/普通之路"));
}

TEST_F(LobbyTest, TapOnTheAvatarRedrawsThePageAfterwards) {
    // No refresh signal follows this change, unlike in Edit. The new name can thus appear only
    // through the redraw that comes after the popup has closed.
    player.Do([] { OutGameClient::Role().userInfo.name = "滚滚"; });
    player.Tap("LobbyProfileView/ProfileView");
    world.Run(1);
    player.Do([] { CanvasRoot::Popups().CloseAll(); });
    player.WaitFor("LobbyProfileView/滚滚", 2);
}

TEST_F(LobbyTest, BattleTabStartsThePopupQueue) {
    bool ran = false;
    player.Do([&] {
        // The queued task just sets the flag and ends. It must not run while the lobby merely
        // stands open, but within a second of the tap on the battle tab.
        LobbyPopupScheduler::Instance().AddQueue([&]() -> Task<> { co_return void(ran = true); }, PopupPriority::Tips);
    });
    world.Run(1);
    EXPECT_FALSE(ran);
    player.Tap("LobbyTabMenuView/战斗");
    player.WaitUntil([&] { return ran; }, 1);
}

TEST_F(LobbyTest, StaminaRisesWhenItsCountdownEnds) {
    Edit([](GDRole& role) {
        auto interval = static_cast<int64_t>(Table::ChargeItem::Get(ItemType::Stamina)->Cooltime);
        // Dates the charge so that three seconds of the interval remain: with an interval of 600
        // seconds it would have begun 597 seconds ago. Edit uses up half a second, so 12 is still
        // shown first, and the five seconds below pass the end once.
        role.items[ItemType::Stamina] = {ItemType::Stamina, 12, ResetCalculator::Now().UnixSeconds() - interval + 3};
    });
    EXPECT_EQ(player.Text("LobbyPage/GoodsView/valueText"), "12/30");
    world.Run(5);
    EXPECT_EQ(player.Text("LobbyPage/GoodsView/valueText"), "13/30");
    // At 13 of 30 the next countdown is already running.
    EXPECT_TRUE(player.Sees("LobbyPage/GoodsView/remainingTimeText"));
}

TEST_F(LobbyTest, LogsInAgainAfterMidnightEvenIfTheFirstAttemptIsRefused) {  // The record is renewed at once.
    // Moves to 20 seconds before the end of the following day. With 5 hours left today, the clock
    // advances by 28 hours, 59 minutes and 40 seconds. The restart then logs in on that day,
    // shortly before it turns.
    world.MoveClock(player.Do(ResetCalculator::GetRemainThisDay) + TimeSpan::Days(1) - TimeSpan::Seconds(20));
    player.Restart();
    player.WaitForLobby();
    world.OnServer([](GameServer& server) {
        // The hook is set after the lobby has appeared, so it spares the login of the restart. The
        // flag lives in the mutable lambda, and exchange returns its old value: the first login is
        // refused, later ones pass. Other commands don't touch the flag, as isLogin is tested
        // first.
        server.beforeCommand = [refused = false](std::string_view command) mutable {
            bool isLogin = command == WireName<Login_AuthUser>() || command == WireName<Login_SAuth>();
            if (isLogin && !std::exchange(refused, true)) throw Refusal(EErrorCode::LOADUSER_FAILED);
        };
    });
    int reloads = 0;
    player.Do([&] { EventManager::on(GlobalSignal::Event_Data_Refresh, [&] { ++reloads; }); });
    // The limit covers the 20 seconds to midnight and leaves the rest for the refused attempt and
    // its repetition.
    player.WaitUntil([&] { return reloads == 2; }, 165);
    EXPECT_EQ(VisibleTabs(), Lines{"MainTabView"});
}

TEST_F(LobbyTest, BattleResultAndRoomCloseWhenThePlayerIsLoggedOut) {
    player.Do([] {
        // Both popups go on the persistent canvas instead of the lobby's, so they must be closed
        // by the logout itself.
        Open(MatchingParam{.FromBattleReuslt = true}, *PersistantCanvas::Instance()).Detach();
        Open(GameResultParam::Example(), *PersistantCanvas::Instance()).Detach();
    });
    player.WaitFor("GameResultPopup");
    player.Do([] { GameSceneManager::ChangeScene(GameSceneType::IntroScene); });
    player.WaitFor("IntroPage");
    player.WaitUntilGone("GameResultPopup", 1);
    player.WaitUntilGone("MatchingPopup", 1);
}

TEST(LobbySceneTest, DueTutorialLocksTheTabsAndWaitsForQueuedPopups) {
    TestWorld world;
    // Declared before the player and so destroyed after it, because the hooks in the client write
    // to this list.
    Lines steps;
    TestPlayer player(world);
    player.Do([&] {
        Service<LobbyHooks>().isTutorialDue = [] { return true; };
        Service<LobbyHooks>().tryStartTutorial = [&] { steps.push_back("tutorial"); };
        // The delay makes the order visible: a tutorial that didn't wait for the queue would enter
        // its step first.
        auto offer = [&]() -> Task<> {  // No reward popup follows it.
            co_await Delay(RealSeconds(1));
            steps.push_back("offer");
        };
        // The handler runs after this block has ended, so it needs its own copy of the offer.
        GameSceneManager::OnLoadComplete().Add(
            [=] { LobbyPopupScheduler::Instance().AddQueue(offer, PopupPriority::ShopTrigger); });
        GameSceneManager::ClearLoadScene();
        // The lobby has already been loaded once without these hooks. Loading it again lets them
        // decide about the tabs and the tutorial.
        GameSceneManager::ChangeScene(GameSceneType::LobbyScene);
    });
    world.Run(6);
    EXPECT_EQ(steps, (Lines{"offer", "tutorial"}));
    EXPECT_TRUE(player.Sees("LobbyTabMenuView/战斗"));
    EXPECT_FALSE(player.Sees("LobbyTabMenuView/伙伴"));
}

}  // namespace
