// The tutorial runner and its overlay, with small scripts of the test's own in a real lobby.
#include <gtest/gtest.h>

#include "Data/Tables/Progress.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Scene/Stage.h"
#include "Framework/DataHelper.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "Protocol/GDRole.h"
#include "Screens/Lobby/CamController.h"
#include "Screens/Tutorial/TutorialLobbyBase.h"
#include "Screens/Tutorial/TutorialWidgets.h"
#include "Support/TutorialDriver.h"

namespace {

using Lines = std::vector<std::string>;
using Kind = TutorialPrompt::Kind;
// The table row under which the test's own script runs and is recorded.
constexpr auto Id = ETutorial::TutorialStep_4;

TEST(StringIncrementer, NeverSplitsATagOrACharacter) {
    // Each list holds the text after each step. In the first case the tags don't count, so there
    // are four steps, and the closing tag arrives together with the last character inside it. In
    // the second, a tag that never closes still counts its characters, but from the second step on
    // the whole text is returned.
    std::pair<std::string, Lines> cases[] = {
        {"a<color=#F00>神话</color>b",
         {"a<color=#F00>", "a<color=#F00>神", "a<color=#F00>神话</color>", "a<color=#F00>神话</color>b"}},
        {"ab<c", {"a", "ab<c", "ab<c", "ab<c"}},
        {"", {}},
    };
    for (const auto& [text, expected] : cases) {
        StringIncrementer words(text);
        Lines steps(static_cast<size_t>(words.GetTotalLengthWithoutColorTags()));
        for (std::string& step : steps) step = words.GetNextSubstring();
        EXPECT_EQ(steps, expected);
    }
}

// The smallest script with both kinds of step: one text to read, then one tab button to tap. A run
// that succeeds therefore takes two answers.
class ShopTour final : public TutorialLobbyBase {
  public:
    explicit ShopTour(bool fails) : fails(fails) {}

  private:
    Task<bool> OnTutorial() override {
        ShowLayout(LobbyLayout::BattleOnly);
        // The overlay and the frozen camera are locals of the coroutine, so they last until it
        // ends or is destroyed. ExpectFreeLobby checks that nothing of them stays behind.
        auto overlay = Start(Overlay::Locked);
        auto frozen = FreezeCamera();
        co_await Say("tutorial_4_1_description1");
        if (fails) {
            auto blocked = BlockInput();
            // Dereferencing the empty reference makes the script fail at a point where input is
            // still blocked, the worst moment for cleaning up.
            co_await Tap(*Ref<Node>());
        }
        co_await UnlockTabMenu(MainTabIndex::Shop);
        co_return true;
    }
    bool fails;
};

struct TutorialOverlayTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};
    TutorialDriver driver{world, player};

    // Clears the stored list first, so that a recorded Id can come from this run alone, and closes
    // popups that would lie over the script. Detach lets the script go on by itself while the test
    // plays.
    void Begin(bool fails = false) {
        player.EditRole([](GDRole& role) { role.tutorialList.clear(); });
        player.Do([&] {
            CanvasRoot::Popups().CloseAll();
            TutorialRunner::StartTutorial(*Table::Tutorial::Get(Id), Make<ShopTour>(fails)).Detach();
        });
    }
    void PlayToTheButton() {
        driver.PlayUntil([&] { return driver.Prompt().kind == Kind::Button; });
    }
    // Checks each thing a script takes hold of: the run itself, the back key, touch, the camera
    // and the raised button. The tap on another tab then proves by real input that the lobby
    // works.
    void ExpectFreeLobby() {
        world.Run(1);
        player.Do([] {
            EXPECT_FALSE(TutorialRunner::IsRunningTutorial());
            EXPECT_TRUE(BackManager::CanBack());
            EXPECT_FALSE(Service<DataHelper>().isMuteTouch || CamController::Instance()->IsDisable);
            EXPECT_FALSE(Lobby::TabMenu()->node.GetBelow<SortingGroup>()) << "a button is still raised";
            CanvasRoot::Popups().CloseAll();
        });
        player.Tap("LobbyTabMenuView/ButtonView#3");
        player.WaitFor("RelicTabView");
    }
    bool IsRecorded() { return std::ranges::count(player.Role().tutorialList, Id) > 0; }
};

TEST_F(TutorialOverlayTest, OnlyTheHintedButtonTakesTapsAndTheRunIsRecorded) {
    Begin();
    PlayToTheButton();
    // A lobby refresh during the prompt redraws the tabs. Afterwards the hinted button still has
    // to be the single target.
    player.Do([] { EventManager::emit(GlobalSignal::Event_Refresh_Lobby); });
    world.Run(0.5);
    EXPECT_EQ(player.Tappable().size(), 1u);
    driver.PlayUntil([] { return TutorialRunner::IsCompletedTutorial(Id); });
    EXPECT_TRUE(player.Sees("ShopTabView"));
    EXPECT_EQ(driver.answered.size(), 2u);
}

TEST_F(TutorialOverlayTest, HurriedTapsLeaveAnExplanationForASecond) {
    Begin();
    player.WaitFor("TutorialDescription");
    // Taps on the text until the prompt is no longer a bubble. If a hurried tap could dismiss it
    // at once, the count would stay below five.
    int taps = player.TapSteadily(5, {"TutorialDescription"},
                                  [] { return TutorialObject::Current()->Prompt().kind != Kind::Bubble; });
    EXPECT_GE(taps, 5);
}

TEST_F(TutorialOverlayTest, FailedScriptFreesTheLobbyAndStaysDue) {
    Begin(true);
    // The failing script has to end by itself: its error is logged, nothing is recorded, and so
    // the tutorial can start again later.
    driver.PlayUntil([] { return !TutorialRunner::IsRunningTutorial(); });
    EXPECT_TRUE(world.Warnings().contains("教程 报错 : "));
    EXPECT_FALSE(IsRecorded());
    ExpectFreeLobby();
}

TEST_F(TutorialOverlayTest, SkipCompletesEverythingAndFreesTheLobby) {
    Begin();
    PlayToTheButton();
    player.Do([] { EventManager::emit(GlobalSignal::Event_SkipTutorial_1); });
    player.Tap("skipButton");
    // The first offer to skip is declined, which has to remove the button and leave the script
    // running. The second one is accepted.
    player.Tap("SystemPopup/noButton");
    player.WaitUntilGone("skipButton");
    driver.Skip();
    // The skip covers more than the running script: a tutorial that this test never started counts
    // as completed too.
    player.WaitUntil([] { return TutorialRunner::IsCompletedTutorial(ETutorial::TutorialStep_5_2); });
    ExpectFreeLobby();
    EXPECT_FALSE(world.Warnings().contains("教程")) << world.Warnings();
}

TEST_F(TutorialOverlayTest, SkipGestureWorksInWindowsOfEverySize) {
    Begin();
    PlayToTheButton();
    for (Vec2 size : {Vec2(90, 160), {405, 720}, {432, 960}, {2160, 3840}}) {
        player.Do([&] {
            Service<Screen>().SetSize(static_cast<int>(size.x), static_cast<int>(size.y));
            // Each window size starts without the skip button, so the twelve taps have to bring it
            // up anew each time.
            EventManager::emit(GlobalSignal::Event_Tutorial_Step_Ok);  // Hides the button.
        });
        EXPECT_FALSE(player.Sees("skipButton"));
        for (int tap = 0; tap < 12; ++tap) {
            player.TapAt(player.Do([&] {  // Just above the middle. The finger slips a little.
                const Camera& camera = *Service<Stage>().MainCamera;
                // The point is worked out from the camera's current size: 5 percent of the height
                // above the centre, and 6 percent of the width to the right on even taps. The
                // gesture thus has to tolerate a slip that grows with the view.
                return Vec2(camera.node.WorldPosition()) + camera.WorldSize() * Vec2(tap % 2 ? 0 : 0.06f, 0.05f);
            }));
        }
        EXPECT_TRUE(player.Sees("skipButton")) << "at " << size.x << " x " << size.y;
    }
}

TEST_F(TutorialOverlayTest, LeavingTheSceneEndsTheRun) {
    Begin();
    world.Run(0.5);
    // The scene changes under a waiting script. The run has to end without being recorded and
    // without leaving the next lobby locked.
    player.Do([] { GameSceneManager::ChangeScene(GameSceneType::IntroScene); });
    world.Run(1);
    player.WaitForLobby();
    EXPECT_FALSE(IsRecorded());
    ExpectFreeLobby();
}

}  // namespace
