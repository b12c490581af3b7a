// match-speed [WAVES [alone]]
// Plays a full headless match, solo and then on two peers, and prints the simulation speed, traffic and memory use.
#include <fmt/format.h>
#include <malloc.h>

#include <chrono>

#include "Battle/Match.h"
#include "Engine/Log.h"

namespace {

template <class M, class Step>
void Report(std::string_view name, M& match, match::Client& client, int waves, Step step,
            std::function<size_t()> traffic) {
    auto start = std::chrono::steady_clock::now();
    double played = 0, longest = 0;
    size_t sent = 0, most = 0, early = 0, objects = 0, atFullest = 0, over = 0;
    constexpr size_t Goal = 20'000;  // Bytes per second.
    int wave = 0;
    while (client.Started() && (wave = client.Wave()) <= waves) {
        size_t before = traffic();
        auto from = std::chrono::steady_clock::now();
        step();
        match.Run(1.5f);  // One second of real time.
        longest = std::max(longest, std::chrono::duration<double>(std::chrono::steady_clock::now() - from).count());
        size_t bytes = traffic() - before;
        most = std::max(most, bytes);
        sent += bytes;
        over += bytes >= Goal;
        size_t count = client.Do([] { return ClientSession::Runner()->Objects().size(); });
        if (count >= objects) std::tie(objects, atFullest) = std::pair(count, bytes);
        ++played;
        client.commands.clear();
        if (wave <= 10) early = mallinfo2().uordblks;
    }
    double took = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    fmt::print("{:<12} wave {}, {:.0f} minutes in {:.2f} s: {:.0f} times real time; the slowest second took {:.1f} ms",
               name, wave, played / 60, took, played / took, longest * 1000);
    auto kB = [](size_t bytes) { return static_cast<double>(bytes) / 1000; };
    if (sent) {
        fmt::print(
            "; both send {:.1f} kB a second, {:.1f} at the busiest moment ({} objects), {:.1f} at most, "
            "{:.0f} or more in {} seconds",
            kB(sent) / played, kB(atFullest), objects, kB(most), kB(Goal), over);
    }
    fmt::print("; {:.1f} MB in use after wave 10, {:.1f} at the end\n", static_cast<double>(early) / 1e6,
               static_cast<double>(mallinfo2().uordblks) / 1e6);
}

}  // namespace

int main(int count, char** words) {
    int waves = count > 1 ? std::stoi(words[1]) : 80;
    Log::SetConsole(LogLevel::Error);
    {
        Match match;
        Report("alone", match, match, waves, [&] { match.Fight(); }, [] { return 0; });
    }
    if (count > 2) return 0;
    CoOp battle;
    auto fight = [&] {
        battle.first.Fight();
        battle.second.Fight();
    };
    Report("two devices", battle, battle.first, waves, fight, [&] { return battle.first.sent + battle.second.sent; });
}
