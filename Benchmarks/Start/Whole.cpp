// Profiles the start-up from process launch to the lobby. For each phase it prints the time that the player waits and
// the main thread's CPU time, which other load on the machine hardly affects. It also lists the longest frames with
// their log lines. With --window every frame is drawn too.
#include <algorithm>
#include <ctime>
#include <ranges>

#include "Backstage/Backstage.h"
#include "Client/GameFramework.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Log.h"
#include "Engine/Preferences.h"
#include "Engine/Random.h"
#include "Framework/Ui/Loading.h"
#include "Screens/Tutorial/TutorialRunner.h"

namespace {

constexpr double Goal = 50;  // The longest acceptable frame, in milliseconds.

struct Frame {
    double at, work;  // In milliseconds.
    std::string done;
};

struct StartPhase {
    const char *name, *begins;
};  // A phase starts with the frame that logs `begins`.
constexpr StartPhase Phases[] = {
    {"stars: generating the title's textures", ""},
    {"title: manifest", "服务器: "},
    {"title: publisher", "StartScene"},
    {"title: texts, login, connection, player, tables, mails", "Intro OnProgress"},
    {"animation only: gauge, title, gate", "step: Complete"},
};

double CpuTime() {  // CPU milliseconds since the previous call.
    static double before = 0;
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    double now = static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
    return now - std::exchange(before, now);
}

void PrintPhases(const std::vector<Frame>& frames) {
    fmt::print("{:<50}{:>10}{:>10}{:>10}\n", "milliseconds", "waited", "cpu", "longest");
    auto frame = frames.begin();
    for (size_t i = 0; i < std::size(Phases); ++i) {
        auto isNext = [&] { return i + 1 < std::size(Phases) && frame->done.contains(Phases[i + 1].begins); };
        double seen = 0, work = 0, longest = 0;
        for (; frame != frames.end() && !isNext(); ++frame) {
            seen += std::max(frame->work, 1000.0 / MainLoop::TargetRate);
            work += frame->work;
            longest = std::max(longest, frame->work);
        }
        fmt::print("{:<50}{:>10.0f}{:>10.1f}{:>10.1f}\n", Phases[i].name, seen, work, longest);
    }
}

}  // namespace

int main(int count, char** words) {
    Log::SetConsole(LogLevel::Error);
    MainLoop loop;
    std::string done;
    auto listening = Log::Listen([&](LogLevel, const std::string& line) { done += "  " + line; });
    auto folder = std::filesystem::temp_directory_path() / Service<Random>().Guid();
    Service<Assets>().AddContent();
    if (count > 1 && std::string_view(words[1]) == "--window") Service<Screen>().OpenWindow("start", 540, 960);
    std::optional<Backstage> backstage(std::in_place, folder);
    Service<Preferences>().SetBool(TutorialRunner::OffSetting, true);  // It measures the way into the lobby.
    StartupScene::Boot();
    fmt::print("Before the first frame (libraries, window, servers): {:.1f} ms\n\n", CpuTime());

    std::vector<Frame> frames;
    while (!GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) || Loading::IsShow()) {
        loop.Step(RealSeconds(1.0 / MainLoop::TargetRate));
        frames.push_back({loop.RealTime().value * 1000, CpuTime(), std::exchange(done, "")});
    }
    backstage.reset();
    std::filesystem::remove_all(folder);

    PrintPhases(frames);
    std::ranges::stable_sort(frames, std::greater(), &Frame::work);
    fmt::print("\nThe longest frames; none should take more than {} ms:\n", Goal);
    for (const Frame& frame : frames | std::views::take(5)) {
        fmt::print("{:>8.1f} at {:>5.0f}{:.120}\n", frame.work, frame.at, frame.done);
    }
}
