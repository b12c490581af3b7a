// lobby-frame
// Compares a steady frame of the lobby with one of a battle in wave 4, both drawn in software by a whole client. It
// also gives the longest frame while the player scrolls up the wave road for the first time.
#include <fmt/format.h>

#include <algorithm>
#include <ctime>

#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Session/SessionLauncher.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Log.h"
#include "Screens/World/CamController.h"
#include "Support/TestPlayer.h"

namespace {

double CpuMilliseconds() {  // Other load on the machine hardly affects it.
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

void Measure(std::string_view name, TestWorld& world, TestPlayer& player, const std::function<void()>& eachFrame) {
    constexpr int Frames = 160;
    constexpr double Frame = 0.025, WarmUp = 1;
    player.Do([] { Service<Screen>().OpenHidden(1080, 1920); });
    world.Run(WarmUp);
    std::vector<double> times;
    for (int frame = 0; frame < Frames; ++frame) {
        double start = CpuMilliseconds();
        player.Do(eachFrame);
        world.Run(Frame);
        times.push_back(CpuMilliseconds() - start);
    }
    player.Do([] { Service<Screen>().Close(); });
    std::ranges::sort(times);
    fmt::print("{:<24} median {:6.2f} ms, longest {:6.2f} ms\n", name, times[Frames / 2], times.back());
}

}  // namespace

int main() {
    TestWorld world;
    Log::SetConsole(LogLevel::Error);
    TestPlayer player(world);
    world.Run(5);
    Measure("lobby at rest", world, player, [] {});
    Measure("lobby, first scroll", world, player, [] {
        CamController& camera = *CamController::Instance();
        camera.SetPositionY(camera.PositionY() + 0.3f);
    });

    player.Do([] { MatchingHelper::PlayPractice(1); });
    player.WaitForBattle();
    player.Do([] { PlayerContainer::LocalPlayer()->SetAIPlayer(true); });
    player.WaitUntil([] { return WaveController::Instance()->GetWaveCnt() == 4; }, 200);
    world.Run(8);
    Measure("battle, wave 4", world, player, [] {});
}
