// play [PLAYER]                   the game in a window, with all that it talks to inside the same process; ./play builds it first.
//                                 Started again under another name, it is a second player, who can meet the first
// play --battle practice|ai|coop [PLAYER]     the same, from the lobby straight into a battle: alone, with the computer, or with
//                                 whoever else has asked for one
// play PICTURE.png SECONDS...     what it looks like so long after its start: PICTURE.png, PICTURE-2.png ... No window is needed,
//                                 and nothing is kept
#include <chrono>
#include <thread>

#include "Backstage/Backstage.h"
#include "Battle/Session/ClientSession.h"
#include "Battle/Session/SessionLauncher.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Device.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Encoding.h"
#include "Engine/Numbers.h"
#include "Engine/Preferences.h"
#include "Engine/Random.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Sound/Sound.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Settings.h"
#include "OutGame/OutGameClient.h"
#include "Platform/DesktopSdk.h"
#include "Platform/Platform.h"

constexpr double Frame = 1.0 / MainLoop::TargetRate;

static void Show(MainLoop& loop) {
    using Clock = std::chrono::steady_clock;
    for (Clock::time_point last = Clock::now(); !loop.Quitting();) {
        Clock::time_point now = Clock::now();
        loop.Step(RealSeconds(std::chrono::duration<double>(now - std::exchange(last, now)).count()));
        std::this_thread::sleep_until(now + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(Frame)));
    }
}

static void Draw(MainLoop& loop, const std::string& picture, std::span<char*> moments) {
    std::string name = picture.substr(0, picture.rfind('.'));
    for (size_t i = 0; i < moments.size(); ++i) {
        double until = ParseNumber<double>(moments[i]).value_or(0);
        while (loop.RealTime().value < until && !loop.Quitting()) loop.Step(RealSeconds(Frame));
        Service<Screen>().Save(i ? fmt::format("{}-{}.png", name, i + 1) : picture);
    }
}

static void GoToBattle(const std::string& kind) {
    if (!GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene)) return;
    int group = OutGameClient::Role().currentWaveGroup;
    if (kind == "ai") MatchingHelper::PlayTutorialAI(group);
    else if (kind == "coop") MatchingHelper::PlayCoOp(group).Detach();
    else SessionLauncher::StartSession(SessionMode::Single, {.gameMode = NormalMode, .waveGroup = group, .maxPlayers = 1}).Detach();
}

int main(int count, char** words) {
    std::string battle;
    if (count > 2 && std::string_view(words[1]) == "--battle") battle = words[2], words += 2, count -= 2;
    MainLoop loop;
    auto& device = Service<Device>();
    Service<Assets>().AddContent();
    Platform::AutoPrintSDKInfo();
    if (!battle.empty()) GameSceneManager::OnLoadComplete().Add([battle] { GoToBattle(battle); });
    if (count > 2) {
        auto folder = std::filesystem::temp_directory_path() / Service<Random>().Guid();
        Service<Screen>().OpenHidden(1080, 1920);
        {
            Backstage backstage(folder);
            Service<Stage>().Load("Scenes/IntroScene").Detach();
            Draw(loop, words[1], {words + 2, words + count});
        }
        std::filesystem::remove_all(folder);
        return 0;
    }
    std::string player = count > 1 ? words[1] : "";
    auto folder = Device::UserFolder("tumblewarden");
    device.dataFolder = folder / "Players" / (player.empty() ? "me" : EscapeUrl(player));
    device.browser = Device::SystemBrowser;
    std::filesystem::create_directories(device.dataFolder);
    Service<Preferences>().Open(device.dataFolder / "preferences.json");
    Settings<DesktopSdkSettings>().player = player;
    Service<Screen>().OpenWindow("翻滚守卫 Tumblewarden", 540, 960);
    Service<Sound>().Open();
    Backstage backstage(folder / "Server", 7340, 7350);
    Service<Stage>().Load("Scenes/IntroScene").Detach();
    Show(loop);
}
