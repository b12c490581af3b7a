// match-fight [UNITS MONSTERS]
// Measures headless ticks per second with a full board (40 units, common to legend) against a growing number of
// unkillable monsters. Runs without units or without monsters show how much of the time is combat.
#include <fmt/format.h>

#include <chrono>

#include "Battle/Match.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/Monster.h"
#include "Data/Tables/Units.h"
#include "Engine/Log.h"

namespace {

double MicrosecondsPerTick(int units, int monsters) {
    Match match;
    WaveController::Instance()->IsPauseWave = true;
    std::vector<int> kinds;
    for (const auto& row : Table::PlayerUnit::Items())
        if (row.IsDefaultUnit()) kinds.push_back(row.Id);
    kinds.resize(std::min<size_t>(kinds.size(), 18));  // One kind per board cell.
    for (int i = 0; i < units; ++i) match.Summon(kinds[static_cast<size_t>(i) % kinds.size()]);
    for (int i = 0; i < monsters; ++i) {
        Monster& monster = match.Send(1001);
        monster.MaxHp = monster.CurrentHp = int64_t{1} << 40;
        monster.PathAmount = static_cast<float>(i) / static_cast<float>(monsters);
        // Unlisted monsters don't count towards the limit that ends the match.
        Controllers::GetOrNew<MonsterContainer>().Remove(monster);
    }
    match.Run(15);
    constexpr float Seconds = 150;
    auto start = std::chrono::steady_clock::now();
    int from = ClientSession::Runner()->Tick();
    match.Run(Seconds);
    double took = std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count();
    return took / (ClientSession::Runner()->Tick() - from);
}

}  // namespace

int main(int count, char** words) {
    Log::SetConsole(LogLevel::Error);
    auto report = [](int units, int monsters) {
        double each = MicrosecondsPerTick(units, monsters);
        fmt::print("{:2} units, {:3} monsters: {:6.1f} us a tick, {:7.0f} ticks a second, {:5.0f} times real time\n",
                   units, monsters, each, 1e6 / each, 1e6 / each / Runner::TickRate);
    };
    if (count > 2) return report(std::stoi(words[1]), std::stoi(words[2])), 0;
    report(0, 0);
    report(0, 100);
    for (int monsters : {0, 25, 50, 100, 200, 400}) report(40, monsters);
}
