// Where the time of a start goes, from an empty process to the lobby: what the player sees it take, how much of it is
// work, and the frames that took longest, with what was done in them. Work is the main thread's time on the processor,
// so a busy machine hardly shows. With --window every frame is drawn, too.
#include <algorithm>
#include <ctime>
#include <ranges>

#include "Backstage/Backstage.h"
#include "Client/GameFramework.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Log.h"
#include "Engine/Random.h"
#include "Framework/Ui/Loading.h"

namespace {

constexpr double Goal = 50;  // milliseconds of the longest frame

struct Frame {
    double at, work;  // milliseconds
    std::string done;
};

struct Part {
    const char *name, *begins;
};  // with the frame that logs this
constexpr Part Parts[] = {
    {"stars: the title's pictures are painted", ""},
    {"title: manifest", "服务器: "},
    {"title: publisher", "StartScene"},
    {"title: texts, login, link, player, tables, mails", "Intro OnProgress"},
    {"animation only: gauge, title, gate", "step: Complete"},
};

double Worked() {  // since the last call
    static double before = 0;
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    double now = static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
    return now - std::exchange(before, now);
}

void PrintParts(const std::vector<Frame>& frames) {
    fmt::print("{:<50}{:>10}{:>10}{:>10}\n", "milliseconds", "seen", "work", "longest");
    auto frame = frames.begin();
    for (size_t i = 0; i < std::size(Parts); ++i) {
        auto isNext = [&] { return i + 1 < std::size(Parts) && frame->done.contains(Parts[i + 1].begins); };
        double seen = 0, work = 0, longest = 0;
        for (; frame != frames.end() && !isNext(); ++frame) {
            seen += std::max(frame->work, 1000.0 / MainLoop::TargetRate);
            work += frame->work;
            longest = std::max(longest, frame->work);
        }
        fmt::print("{:<50}{:>10.0f}{:>10.1f}{:>10.1f}\n", Parts[i].name, seen, work, longest);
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
    StartupScene::Boot();
    fmt::print("Before the first frame (libraries, window, servers): {:.1f} ms\n\n", Worked());

    std::vector<Frame> frames;
    while (!GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) || Loading::IsShow()) {
        loop.Step(RealSeconds(1.0 / MainLoop::TargetRate));
        frames.push_back({loop.RealTime().value * 1000, Worked(), std::exchange(done, "")});
    }
    backstage.reset();
    std::filesystem::remove_all(folder);

    PrintParts(frames);
    std::ranges::stable_sort(frames, std::greater(), &Frame::work);
    fmt::print("\nThe longest frames; none should take more than {} ms:\n", Goal);
    for (const Frame& frame : frames | std::views::take(5)) {
        fmt::print("{:>8.1f} at {:>5.0f}{:.120}\n", frame.work, frame.at, frame.done);
    }
}
