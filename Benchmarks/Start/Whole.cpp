// Where the time of a start goes, from an empty process to the lobby: what the player sees it take, how much of it is work, and
// the frames that took longest, with what was done in them. Nothing is drawn: that is the graphics card's work.
#include <algorithm>
#include <chrono>
#include <ranges>

#include "Backstage/Backstage.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Random.h"
#include "Engine/Scene/Stage.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Ui/Loading.h"

namespace {

struct Frame {
    double at, work;  // milliseconds
    std::string done;
};

struct Part { const char *name, *begins; };  // with the frame that logs this
constexpr Part Parts[] = {
    {"pictures of the title, server", ""},
    {"publisher", "StartScene"},
    {"texts, login, link, player, tables, mails", "Intro OnProgress"},
    {"what the title and the gate show", "step: Complete"},
};

}  // namespace

int main() {
    using Clock = std::chrono::steady_clock;
    Log::SetConsole(LogLevel::Error);
    auto begin = Clock::now(), last = begin;
    auto passed = [&] { return std::chrono::duration<double, std::milli>(Clock::now() - std::exchange(last, Clock::now())).count(); };

    MainLoop loop;
    std::vector<Frame> frames;
    std::string done;
    auto listening = Log::Listen([&](LogLevel, const std::string& line) { done += "  " + line.substr(0, line.find('{')); });
    auto folder = std::filesystem::temp_directory_path() / Service<Random>().Guid();
    Service<Assets>().AddContent();
    std::optional<Backstage> backstage(std::in_place, folder);
    Service<Stage>().Load("Scenes/IntroScene").Detach();
    frames.push_back({0, passed(), "before the first frame"});

    while (!GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) || Loading::IsShow()) {
        loop.Step(RealMs(25));
        frames.push_back({loop.RealTime().value * 1000, passed(), std::exchange(done, "")});
    }
    backstage.reset();
    std::filesystem::remove_all(folder);

    fmt::print("{:<46}{:>10}{:>10}{:>10}\n", "milliseconds", "seen", "work", "longest");
    auto from = frames.begin();
    for (const Part& part : Parts) {
        auto to = &part == std::end(Parts) - 1 ? frames.end() : std::find_if(from, frames.end(), [&](const Frame& frame) { return frame.done.contains((&part)[1].begins); });
        double work = 0, longest = 0, seen = (to == frames.end() ? frames.back() : *to).at - from->at;
        for (; from != to; ++from) work += from->work, longest = std::max(longest, from->work);
        fmt::print("{:<46}{:>10.0f}{:>10.1f}{:>10.1f}\n", part.name, seen, work, longest);
    }
    std::ranges::stable_sort(frames, std::greater(), &Frame::work);
    fmt::print("\nThe longest frames:\n");
    for (const Frame& frame : frames | std::views::take(5)) fmt::print("{:>8.1f} at {:>5.0f}  {}\n", frame.work, frame.at, frame.done.substr(0, 150));
}
