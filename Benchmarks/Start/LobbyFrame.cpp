// lobby-frame
// Compares a steady frame of the lobby with one of a battle in wave 4, both drawn in software by a whole client. It
// also gives the longest frame while the player scrolls up the wave road for the first time, and compares a long list
// that scrolls with the same list at rest.
#include <fmt/format.h>

#include <algorithm>
#include <numeric>

#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Data/Tables/Players.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Log.h"
#include "Engine/Ui/RecyclingList.h"
#include "FrameTimes.h"
#include "Framework/Ui/View.h"
#include "OutGame/ChatLog.h"
#include "Protocol/Pushes.h"
#include "Screens/Lobby/CamController.h"
#include "Screens/Social/RankPage.h"
#include "Server/GameServer.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"

namespace {

// Returns the mean, which includes the frames that build a list's new rows.
double Measure(std::string_view name, TestWorld& world, TestPlayer& player, const std::function<void()>& eachFrame) {
    constexpr int Frames = 160;
    constexpr double WarmUp = 1;
    player.Do([] {
        Service<Screen>().OpenHidden(1080, 1920);
        Texture::PaintAhead(60'000);  // What a client with a window would have painted by now.
    });
    world.Run(WarmUp);
    std::vector<double> times = TimeFrames(world, player, Frames, eachFrame);
    player.Do([] { Service<Screen>().Close(); });
    std::ranges::sort(times);
    double mean = std::reduce(times.begin(), times.end()) / Frames;
    fmt::print("{:<24} median {:6.2f} ms, mean {:6.2f} ms, longest {:6.2f} ms\n", name, times[Frames / 2], mean,
               times.back());
    return mean;
}

// Measures a screen's recycling list at rest, and while it scrolls briskly: about ten rows a second.
void MeasureList(std::string_view name, TestWorld& world, TestPlayer& player, std::string_view screen) {
    constexpr float RowsPerFrame = 0.25f;
    Ref<RecyclingList> list =
        player.Do([&] { return CanvasRoot::Instance()->node.FindBelow(screen)->GetBelow<RecyclingList>(); });
    float position = 0;
    auto place = [&] { list->SetPosition({0, position}); };
    player.Do(place);
    double still = Measure(fmt::format("{} at rest", name), world, player, [] {});
    double moving = Measure(fmt::format("{}, scrolling", name), world, player, [&] {
        position += RowsPerFrame / static_cast<float>(list->Count());
        place();
    });
    fmt::print("{} of {} rows: scrolling takes {:.2f} times as long\n", name, list->Count(), moving / still);
}

void MeasureRanking(TestWorld& world, TestPlayer& player) {
    world.OnServer([](GameServer& server) {
        const auto& avatars = Table::Profile::Items();
        for (int i = 0; i < 200; ++i) {
            Player& rival = server.Enroll("benchmark", std::to_string(i));
            GDRankingData& best = rival.file.best[static_cast<int>(EWaveGroup::Normal)];
            best = {.wave = 80 - i / 4, .score = 800'000.0 - 2'437 * i};
            for (int n : {2 * i, 2 * i + 1}) {
                best.players.push_back({.roleId = rival.role.id,
                                        .profileId = avatars[static_cast<size_t>(n) % avatars.size()].Id,
                                        .frameId = n % 6,
                                        .nickname = fmt::format("守护者{}号", n),
                                        .level = 1 + n % 50});
            }
        }
    });
    player.Do([] { Open(RankParam{}).Detach(); });
    player.WaitFor("RankPage/RankTopOne");
    MeasureList("ranking", world, player, "RankPage");
    player.Back();
    player.WaitUntilGone("RankPage");
    world.Run(2);
}

void MeasureChat(TestWorld& world, TestPlayer& player) {
    world.OnServer([&](GameServer& server) {
        const auto& avatars = Table::Profile::Items();
        for (size_t i = 0; i < ChatLog::MaxLines; ++i) {
            RIMMsg line{.id = server.NextId(), .convType = RIMConversationType::chatRoom};
            line.from = {-1, fmt::format("守护者{}号", i), std::to_string(avatars[i % avatars.size()].Id),
                         fmt::format("{}|0|0|{}", 1 + i % 50, i % 6)};
            for (size_t part = 0; part <= i % 4; ++part) line.content += fmt::format("第 {} 波有人一起吗？", i + part);
            server.Push(player.Role().id, RIM_NewMsgNotify{line});
        }
    });
    player.Tap("MainTabView/ChatRoomButton");
    world.Run(2);
    MeasureList("chat", world, player, "ChatRoomView");
    player.Back();
    world.Run(2);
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

    MeasureRanking(world, player);
    MeasureChat(world, player);

    player.Do([] { MatchingHelper::PlayPractice(1); });
    player.WaitForBattle();
    player.Do([] { PlayerContainer::LocalPlayer()->SetAIPlayer(true); });
    player.WaitUntil([] { return WaveController::Instance()->GetWaveCnt() == 4; }, 200);
    world.Run(8);
    Measure("battle, wave 4", world, player, [] {});
}
