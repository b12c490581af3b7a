// lobby-opening [NAME...]
// Opens every tab, page and popup of the lobby for the first time, and compares the longest frame of the opening with a
// steady frame of that screen, drawn in software by a whole client. Each screen gets a new process, so that no cache is
// warm, not even the font library's. It ends with the five worst; the goal is a ratio of at most 3.
#include <fmt/format.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <ranges>

#include "Engine/Draw/Screen.h"
#include "Engine/Log.h"
#include "FrameTimes.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Lobby/LobbyPage.h"

namespace {

constexpr double Goal = 3;

struct Opening {
    std::string name;
    std::function<void()> open, close;
};

struct Result {
    double longest = 0, steady = 0;  // In milliseconds.
    int frame = 0;                   // The index of the longest.
    double again = 0;  // The longest frame of a second opening, which shows what the animation alone costs.
    double idle = 0;   // The longest frame before the opening, while the lobby prepares its screens.
    double Ratio() const { return longest / steady; }
};

std::function<void()> Select(MainTabIndex tab) {
    return [tab] { Lobby::TabMenu()->Data.OnClick(tab); };
}

// The tabs, and the first example of every page and popup that doesn't need a battle.
std::vector<Opening> Openings() {
    using enum MainTabIndex;
    std::vector<Opening> all;
    for (auto [name, tab] :
         {std::pair("ShopTab", Shop), {"UnitTab", Unit}, {"RelicTab", Relic}, {"SocialTab", Notyet}}) {
        all.push_back({name, Select(tab), Select(Battle)});
    }
    for (const ScreenExample& example : ScreenExample::All()) {
        std::string name(example.screen->name);
        bool isElsewhere = name == "LobbyPage" || name == "IntroPage" || name.starts_with("LoadingPage") ||
                           name.starts_with("Sample") || name.starts_with("GameResult") || name == "GameOverPopup" ||
                           name == "ClearPopup";
        if (example.inBattle || isElsewhere || ScreenClass::Find(name)->kind == ViewKind::View) continue;
        if (all.back().name == name) continue;
        auto view = std::make_shared<Ref<ViewBase>>();
        all.push_back({name, [=] { *view = Rehearsal::Show(example); },
                       [=] {
                           if (*view) (*view)->Hide();
                       }});
    }
    return all;
}

Result Measure(const Opening& opening) {
    constexpr int LobbyFrames = 20, OpeningFrames = 24, ClosingFrames = 16, SteadyFrames = 7;
    constexpr int IdleSeconds = 10;
    TestWorld world;
    Log::SetConsole(LogLevel::Error);
    // The client prepares screens only if it draws. A tiny screen makes the seconds before the opening cheap.
    TestPlayer player(world, {.beforeBoot = [] { Service<Screen>().OpenHidden(54, 96); }});
    double idle = std::ranges::max(TimeFrames(world, player, IdleSeconds * MainLoop::TargetRate));
    player.Do([] { Service<Screen>().OpenHidden(1080, 1920); });
    TimeFrames(world, player, LobbyFrames);  // The lobby itself is already drawn when the player taps.

    auto open = [&] {
        std::vector<double> times = TimeFrames(world, player, 1, opening.open);
        std::ranges::copy(TimeFrames(world, player, OpeningFrames), std::back_inserter(times));
        return times;
    };
    std::vector<double> times = open();
    player.Do([] { Texture::PaintAhead(60'000); });  // Painting ahead is no part of a steady frame.
    std::vector<double> steady = TimeFrames(world, player, SteadyFrames);
    std::ranges::sort(steady);
    player.Do(opening.close);
    TimeFrames(world, player, ClosingFrames);
    auto longest = std::ranges::max_element(times);
    return {*longest, steady[SteadyFrames / 2], static_cast<int>(longest - times.begin()), std::ranges::max(open()),
            idle};
}

std::optional<Result> MeasureInNewProcess(const Opening& opening) {
    static auto* shared =
        static_cast<Result*>(mmap(nullptr, sizeof(Result), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    std::fflush(stdout);
    pid_t child = fork();
    if (child == 0) {
        *shared = Measure(opening);
        _exit(0);
    }
    int status = 0;
    if (child < 0 || waitpid(child, &status, 0) < 0 || status != 0) return std::nullopt;
    return *shared;
}

void Print(std::string_view name, const Result& result) {
    fmt::print("{:<26} longest {:6.1f} ms (frame {:2}), steady {:5.1f} ms: {:5.2f} times; second opening {:5.1f} ms\n",
               name, result.longest, result.frame, result.steady, result.Ratio(), result.again);
}

}  // namespace

int main(int count, char** words) {
    std::vector<std::string_view> wanted(words + 1, words + count);
    std::vector<std::pair<std::string, Result>> results;
    for (const Opening& opening : Openings()) {
        if (!wanted.empty() && !std::ranges::count(wanted, opening.name)) continue;
        std::optional<Result> result = MeasureInNewProcess(opening);
        if (!result) {
            fmt::print(stderr, "{} failed to open\n", opening.name);
            return 1;
        }
        Print(opening.name, *result);
        results.emplace_back(opening.name, *result);
    }

    if (results.empty()) return 1;
    double idle =
        std::ranges::min(results | std::views::transform([](const auto& entry) { return entry.second.idle; }));
    fmt::print("\nPreparing the screens takes up to {:.1f} ms of a lobby frame.\n", idle);

    std::ranges::sort(results, std::greater(), [](const auto& entry) { return entry.second.Ratio(); });
    auto missed = std::ranges::count_if(results, [](const auto& entry) { return entry.second.Ratio() > Goal; });
    fmt::print("{} of {} screens miss the goal of {} times. The worst:\n", missed, results.size(), Goal);
    results.resize(std::min<size_t>(results.size(), 5));
    for (const auto& [name, result] : results) Print(name, result);
}
