// Plays with damaged content: a whole client in which one file is cut to "{" goes to the lobby and into a battle. It
// must log the damage and go on with a plain or empty screen; if it can't, it must say so to the player.
// DAMAGE=all tries every file, DAMAGE=UI/Kit those below that folder; DAMAGE_TEXT='{}' writes something else.
#include <gtest/gtest.h>

#include <set>

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/WaveController.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Scene/Layout.h"
#include "Engine/TempFolder.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/SystemPopup.h"
#include "OutGame/GameErrorHandler.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"

namespace {

std::vector<std::string> Files() {
    const char* wanted = std::getenv("DAMAGE");
    if (!wanted) {
        return {"GameMode/ClearRewardMap_1", "Lobby/RoadStop",
                "Scenes/LobbyScene",         "UI/Kit/Button",
                "UI/Pages/GamePage",         "UI/Pages/LobbyPage",
                "UI/Views/GameResultReward", "UI/Views/UnitItemViewSmall"};
    }
    MainLoop loop;
    Service<Assets>().AddContent();
    std::vector<std::string> files = Service<Assets>().List<Layout>("");
    if (wanted != std::string_view("all"))
        std::erase_if(files, [&](const auto& file) { return !file.starts_with(wanted); });
    return files;
}

struct DamageTest : testing::TestWithParam<std::string> {
    TestWorld world;
    TempFolder damaged;
    TestPlayer player{world, {.waitsForLobby = false, .beforeBoot = [this] {
                                  Service<Assets>() = {};
                                  Service<Assets>().AddRoot(damaged.path);
                                  Service<Assets>().AddContent();
                              }}};

    // Waits for the place. Returns false if the player reads an error instead.
    bool Reaches(const std::function<bool()>& place) {
        bool hasError = false;
        player.WaitUntil([&] { return (hasError = GameErrorHandler::IsAsking()) || place(); }, 90);
        return !hasError;
    }
};

TEST_P(DamageTest, IsSurvived) {
    const char* text = std::getenv("DAMAGE_TEXT");
    damaged.Write(GetParam() + ".json", text ? text : "{");
    player.Restart();
    // Without these the game has nowhere to show anything, not even an error.
    for (const char* file : {"Scenes/StartupScene", "Scenes/IntroScene", "UI/PersistantCanvas"})
        if (GetParam() == file) return world.Run(10);

    bool isInBattle = false;
    if (Reaches([] { return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) && !Loading::IsShow(); })) {
        world.Run(2);
        player.Do([] { MatchingHelper::PlayPractice(1); });
        isInBattle = Reaches([] { return InGameController::IsValid() && InGameController::Instance()->IsStarted; });
        if (isInBattle) player.Do([] { WaveController::Instance()->StartWave(10); });  // With a boss.
        world.Run(8);
        if (isInBattle) player.Do([] { InGameController::Instance()->GameFinish({.Reason = EGameOverReason::Wave}); });
        world.Run(6);
    }
    bool isNeeded = GetParam().starts_with("Scenes/") || GetParam() == "GameMode/BattleMap_1";
    EXPECT_TRUE(isInBattle || isNeeded) << player.Text("SystemPopup/txtMessage");
}

INSTANTIATE_TEST_SUITE_P(All, DamageTest, testing::ValuesIn(Files()), [](const auto& one) {
    std::string name = one.param;
    std::ranges::replace_if(name, [](char letter) { return !std::isalnum(static_cast<unsigned char>(letter)); }, '_');
    return name;
});

}  // namespace
