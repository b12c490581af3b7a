/*
 * Checks the order in which a scene change runs its events and scene hooks, and what remains when
 * a change is overtaken or fails. The test scenes and the event listeners append to one global
 * trace, which Frames returns and empties after running the main loop for ten steps. A test can
 * set the global step function to make a chosen hook wait or throw. ChangeScene only requests a
 * change, so the loop has to run before its effects can be checked.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Scene/Stage.h"
#include "Engine/TempFolder.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Signals.h"

namespace {

std::string trace;
std::function<Task<>(std::string)> step;  // Runs in every scene hook, with a name like "LobbyScene enters".

template <class Scene>
class TestScene : public GameSceneBase {
    // Writes to the trace before it awaits step, so a hook that hangs or throws still leaves its
    // name there.
    Task<> Record(const char* what) {
        std::string name = fmt::format("{} {}", NameOf<Scene>(), what);
        trace += name + "; ";
        if (step) co_await step(name);
    }
    Task<> OnEnterAsync(Token) override { return Record("enters"); }
    Task<> OnTransitionAsync(Token) override { return Record("shows"); }
    Task<> OnExitAsync(Token) override { return Record("leaves"); }
};

}  // namespace

struct IntroScene final : TestScene<IntroScene> {};
struct LoadingScene final : TestScene<LoadingScene> {};
struct LobbyScene final : TestScene<LobbyScene> {};
struct GameScene final : TestScene<GameScene> {};
// The scene files written by the fixture refer to these components by name, so the types have to
// be registered under those names.
REGISTER_COMPONENT(IntroScene);
REGISTER_COMPONENT(LoadingScene);
REGISTER_COMPONENT(LobbyScene);
REGISTER_COMPONENT(GameScene);

namespace {

struct GameSceneManagerTest : testing::Test {
    TempFolder folder;
    MainLoop loop;
    Stage& stage = Service<Stage>();

    GameSceneManagerTest() {
        // The trace and step are globals that outlive a test, so both start afresh here.
        trace.clear();
        step = nullptr;
        for (std::string name : {"IntroScene", "LoadingScene", "LobbyScene", "GameScene"}) {
            // Doubled braces are literal ones in a fmt string: the file for LobbyScene contains
            // {"LobbyScene": {}}.
            folder.Write("Scenes/" + name + ".json", fmt::format(R"({{"{}": {{}}}})", name));
        }
        Service<Assets>().AddRoot(folder.path);
        GameSceneManager::OnUnLoadScene().Add([] { trace += "unload; "; });
        GameSceneManager::OnLoadScene().Add([] { trace += "load; "; });
        GameSceneManager::OnLoadComplete().Add([] { trace += "complete; "; });
        EventManager::on(GlobalSignal::Event_LobbyToGame, [] { trace += "lobby to game; "; });
    }
    // The step functions may refer to local variables of a test that has ended, so step is cleared
    // before the members, including the loop, are destroyed.
    ~GameSceneManagerTest() override { step = nullptr; }

    std::string Change(GameSceneType type) {
        GameSceneManager::ChangeScene(type);
        return Frames();
    }
    std::string Frames() {
        for (int i = 0; i < 10; ++i) loop.Step(RealMs(25));
        return std::exchange(trace, {});
    }
    using Names = std::vector<std::string>;
};

TEST_F(GameSceneManagerTest, RunsTheHooksInOrder) {
    GameSceneManager::StartScene(GameSceneType::IntroScene).Detach();
    EXPECT_EQ(Frames(), "IntroScene enters; complete; IntroScene shows; ");
    EXPECT_EQ(Change(GameSceneType::LobbyScene),
              "unload; IntroScene leaves; load; LobbyScene enters; complete; LobbyScene shows; ");
    EXPECT_EQ(stage.ActiveScene(), "LobbyScene");
    EXPECT_TRUE(GameSceneManager::CurrentScene().As<LobbyScene>());
    EXPECT_FALSE(std::ranges::count(stage.Loaded(), "LoadingScene"));

    EXPECT_EQ(Change(GameSceneType::LobbyScene), "") << "a repeated request is ignored";
    // Forgets the last request, so the scene that is already showing can be requested again and is
    // left and entered anew.
    GameSceneManager::ClearLoadScene();
    EXPECT_EQ(Change(GameSceneType::LobbyScene),
              "unload; LobbyScene leaves; load; LobbyScene enters; complete; LobbyScene shows; ");
    EXPECT_EQ(Change(GameSceneType::GameScene),
              "unload; lobby to game; LobbyScene leaves; load; GameScene enters; complete; GameScene shows; ");
}

TEST_F(GameSceneManagerTest, NewerChangeCancelsTheOlderAtAnyStep) {
    for (std::string place : {"IntroScene leaves", "LobbyScene enters", "LobbyScene shows"}) {
        for (int frames = 0; frames < 4; ++frames) {
            GameSceneManager::ClearLoadScene();
            Change(GameSceneType::IntroScene);
            step = [&](std::string name) -> Task<> {
                // Nothing completes this Completion, so the older change stays stuck in the chosen
                // hook until the newer one replaces it.
                if (name == place) co_await Completion<>();
            };
            GameSceneManager::ChangeScene(GameSceneType::LobbyScene);
            // With 0 frames the newer request comes before the loop has stepped at all; with more,
            // the older change has had time to get further.
            for (int i = 0; i < frames; ++i) loop.Step(RealMs(25));
            // Only the older change may hang. The newer one can run the same hook again, such as
            // leaving the intro.
            step = nullptr;
            std::string changes = Change(GameSceneType::GameScene);
            // How much of the older change is in the trace depends on the place and the frames, so
            // only the end is compared.
            EXPECT_TRUE(changes.ends_with("GameScene enters; complete; GameScene shows; "))
                << place << frames << ": " << changes;
            EXPECT_EQ(std::ranges::count(stage.Loaded(), "GameScene"), 1);
            EXPECT_FALSE(std::ranges::count(stage.Loaded(), "LobbyScene") ||
                         std::ranges::count(stage.Loaded(), "LoadingScene"));
        }
    }
}

TEST_F(GameSceneManagerTest, FailedChangeFallsBackToTheIntro) {
    auto fail = [](std::string name) -> Task<> {
        if (name == "LobbyScene enters") throw std::runtime_error("no data");
        co_return;
    };
    // The second round shows that a failed request isn't remembered as a repeated one: LobbyScene
    // can be requested again without ClearLoadScene.
    for (int i = 0; i < 2; ++i) {
        step = fail;
        EXPECT_TRUE(Change(GameSceneType::LobbyScene).ends_with("IntroScene shows; "));
        EXPECT_FALSE(std::ranges::count(stage.Loaded(), "LoadingScene"));
    }
    // Invalid JSON makes the change fail while the scene is loading, rather than in one of its
    // hooks.
    folder.Write("Scenes/GameScene.json", "{");
    EXPECT_TRUE(Change(GameSceneType::GameScene).ends_with("IntroScene shows; "));

    step = [](std::string name) -> Task<> {
        if (name == "LobbyScene shows") throw std::runtime_error("a popup");
        co_return;
    };
    Change(GameSceneType::LobbyScene);
    EXPECT_TRUE(GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene)) << "the scene has already entered";

    step = [](std::string name) -> Task<> {
        if (name == "LobbyScene leaves") throw std::runtime_error("exit failed");
        co_return;
    };
    EXPECT_TRUE(Change(GameSceneType::GameScene).ends_with("IntroScene shows; "));
    // A scene is unloaded even if its exit hook throws.
    EXPECT_FALSE(std::ranges::count(stage.Loaded(), "LobbyScene"));
}

}  // namespace
