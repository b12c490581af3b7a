// Scene changes at awkward moments: while a loading page or a dialog fades, or while another start-up runs.
#include <gtest/gtest.h>

#include "Engine/Draw/Graphic.h"
#include "Engine/Preferences.h"
#include "Framework/DataHelper.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Settings.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/SystemPopup.h"
#include "OutGame/AppDataController.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/RewardController.h"
#include "Protocol/GDRole.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Lobby/LobbyPage.h"
#include "Screens/Tutorial/TutorialRunner.h"
#include "Support/TestPlayer.h"

namespace {

// Provides a client in the lobby and a way to change its scene at a chosen moment, even while
// another change is under way.
struct SceneChangeTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    void Change(GameSceneType scene) {
        player.Do([=] {
            GameSceneManager::ClearLoadScene();
            GameSceneManager::ChangeScene(scene);
        });
    }
};

// Also false while the page fades in.
bool IsOpaque() {
    // Without a page or a group the answer is true, so the caller also has to ask whether a
    // loading page is shown.
    const auto* page = PersistantCanvas::Instance()->node.GetBelow<LoadingPage>();
    const auto* group = page ? page->node.Get<TransparencyGroup>() : nullptr;
    return !group || group->opacity >= 1;
}

TEST_F(SceneChangeTest, LoadingPageThatFadesCoversTheNextChange) {
    for (bool isCurtain : {false, true}) {  // The start-up's curtain, or the page of every other change.
        SCOPED_TRACE(isCurtain);
        if (isCurtain)
            player.Restart();
        else
            Change(GameSceneType::LobbyScene);
        // Catches the moment when the lobby is already current but the loading page has not
        // finished fading; the next change has to start right there.
        player.WaitUntil(
            [] { return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) && Loading::IsFading(); });
        EXPECT_EQ(player.Do(Loading::IsCurtainShow), isCurtain);

        Change(GameSceneType::LobbyScene);
        bool wasCovered = true;
        player.WaitUntil([&] {
            bool hasScene = GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene);
            // Checked at every step without a lobby scene, and one bad step is remembered. The
            // page must be shown, no longer fading and fully opaque, or the change would be
            // visible behind it.
            if (!hasScene) wasCovered &= Loading::IsShow() && !Loading::IsFading() && IsOpaque();
            return hasScene && Lobby::Page();
        });
        EXPECT_TRUE(wasCovered);
        player.WaitForLobby();
    }
}

TEST_F(SceneChangeTest, QuestionThatWaitsForItsTurnIsAnsweredByTheChange) {
    Task<bool> answer;
    int refusals = 0;
    player.Do([&] {
        SystemPopup::Ok("first");
        SystemPopup::YesNo("second", [] {}, [&] { ++refusals; });
    });
    player.WaitFor("SystemPopup/second");
    // The second question is on the screen, so these two have to wait behind it.
    player.Do([&] {
        SystemPopup::YesNo("third", [] {}, [&] { ++refusals; });
        answer = SystemPopup::YesNoWait("fourth");
    });
    EXPECT_FALSE(answer.Finished());
    Change(GameSceneType::LobbyScene);
    player.WaitUntil([&] { return answer.Finished(); });
    // The waiting task must end normally rather than with an exception, so its caller can go on.
    EXPECT_TRUE(answer.Succeeded());
    // One refusal comes from the question on the screen and one from the third, which was never
    // shown. The fourth answers through its task instead.
    EXPECT_EQ(refusals, 2);
    player.WaitForLobby();
    EXPECT_FALSE(player.Sees("SystemPopup"));
}

TEST_F(SceneChangeTest, QuestionWithoutAnySceneIsAnsweredNo) {
    Change(GameSceneType::IntroScene);
    player.WaitUntil([] { return !CanvasRoot::IsValid(); });
    int refusals = 0;
    player.Do([&] { SystemPopup::YesNo("question", [] {}, [&] { ++refusals; }); });
    // Checked without running the world in between, so the refusal comes within the call itself.
    EXPECT_EQ(refusals, 1);
}

constexpr double Frame = 1.0 / MainLoop::TargetRate;

// The first start-up fails some frames after it began, and the second begins earlier than that.
TEST_F(SceneChangeTest, BrokenOffStartUpShowsNoError) {
    // Begins the second start-up one frame later in each round, so it meets the first at every
    // stage before the failure.
    for (int frames = 0; frames < 40; ++frames) {
        SCOPED_TRACE(frames);
        // Without local data and with no tables left, the start-up that follows is bound to fail.
        player.Do([] {
            Settings<AppDataSettings>().local = false;
            Service<KalduneSettingProvider>().tables.clear();  // The start-up needs one.
        });
        Change(GameSceneType::IntroScene);
        player.WaitUntil([] { return GameSceneManager::IsCurrentScene(GameSceneType::IntroScene); });
        world.Run(frames * Frame);
        // Once the first start-up fails before the second begins, its error is justified, and
        // longer waits would show the same, so the search ends there.
        bool hasFailed = player.Do(GameErrorHandler::IsAsking);
        // Makes the second start-up succeed, so any error that appears afterwards belongs to the
        // first.
        player.Do([] { Settings<AppDataSettings>().local = true; });
        if (hasFailed) break;
        Change(GameSceneType::IntroScene);
        player.WaitForLobby();
        EXPECT_FALSE(player.Do(GameErrorHandler::IsAsking));
    }
}

TEST_F(SceneChangeTest, LockedTabsStayHiddenAfterThePageWasHidden) {
    player.EditRole([](GDRole& role) { role.lv = 1; });
    player.Do(Lobby::Refresh);
    player.WaitUntilGone("LobbyTabMenuView/商店");
    player.Do([] {
        // Showing the page again must not bring back tabs that the level keeps hidden.
        Lobby::Page()->SetActive(false);
        Lobby::Page()->Show();
    });
    // Waits for a tab that is open to everyone, since a missing tab proves nothing before the menu
    // is drawn.
    player.WaitFor("LobbyTabMenuView/战斗");
    EXPECT_FALSE(player.Sees("LobbyTabMenuView/商店"));
}

TEST_F(SceneChangeTest, LeavingTheLobbyPostponesItsTutorial) {
    // Makes the tutorial due again, and the preference below switches tutorials on.
    player.EditRole([](GDRole& role) { std::erase(role.tutorialList, ETutorial::TutorialStep_4); });
    player.Do([] {
        Service<Preferences>().SetBool(TutorialRunner::OffSetting, false);
        // Gives the lobby a popup to begin with, which keeps the tutorial waiting while the second
        // reward is queued.
        Service<DataHelper>().MissedRewards = {{ItemType::Gold, 0, 5}};
    });
    Change(GameSceneType::LobbyScene);
    player.WaitFor("RewardResultPopup/5");
    player.Do([] {
        auto reward = [] { return RewardController::ShowRewardSingle({{ItemType::Gold, 0, 7}}); };
        // Queued while the first reward is still open, so it takes its turn ahead of the tutorial.
        // The amounts 5 and 7 tell the two popups apart.
        LobbyPopupScheduler::Instance().AddQueue(reward, PopupPriority::Reward);
    });
    player.Tap("RewardResultPopup/Btn");
    player.WaitFor("RewardResultPopup/7");  // The tutorial comes after it.
    // Leaves while the tutorial is next in the queue. If it started without its lobby, that would
    // show as a warning within the next five seconds.
    Change(GameSceneType::IntroScene);
    world.Run(5);
    EXPECT_EQ(world.Warnings(), "");
}

}  // namespace
