// match-damage [UNIT-LEVEL [MONSTER-LEVEL [SECONDS [SEEDS]]]]
// Compares the damage that each myth unit deals with that of the units that it is made of, on a path that stays full of
// monsters. It takes seconds, but doesn't see what a unit does for others; match-results with "each" does.
#include <fmt/format.h>

#include "Battle/Field/Board.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/StaticsController.h"
#include "ComputerPlay.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"

namespace {

struct Settings {
    int unitLevel = 5;
    float monsterLevel = 3000, seconds = 300;
    int seeds = 4;
};

void PlaceWell(PlayerUnit& unit) {
    for (int cell : unit.TableData().BestPositions) {
        if (!unit.GetBoard()->GetBoardCell(cell)->IsEmpty()) continue;
        return unit.Move(cell, 0, {0, 0, 0}, false, true);
    }
}

double MillionsDealt(const Settings& settings, const std::vector<int>& units, int seed) {
    constexpr int Monsters = 40, MonsterKind = 5001;
    constexpr float SpawnInterval = 0.5f;
    match::Plan plan;
    for (const Table::PlayerUnit& unit : Table::PlayerUnit::Items())
        if (unit.IsOwnable) plan.players[0].units.push_back({unit.Id, settings.unitLevel, 0});
    Match match(std::move(plan));
    WaveController::Instance()->IsPauseWave = true;
    match.Run(static_cast<float>(seed));  // The units' rolls depend on the time of their summon.
    match.Player().SpecialPoint = 15;
    match.Player().Point = 600;
    for (int id : units) PlaceWell(match.Summon(id));
    for (float passed = 0; passed < settings.seconds; passed += SpawnInterval) {
        if (match.Monsters() < Monsters) match.Send(MonsterKind, settings.monsterLevel);
        match.Run(SpawnInterval);
        ComputerPlay::UseSpecials();
    }
    return static_cast<double>(StaticsController::Instance()->GetTotalDamage(0)) / 1e6;
}

double Average(const Settings& settings, const std::vector<int>& units) {
    double sum = 0;
    for (int seed = 1; seed <= settings.seeds; ++seed) sum += MillionsDealt(settings, units, seed);
    return sum / settings.seeds;
}

}  // namespace

int main(int count, char** words) {
    auto word = [&](int at, float otherwise) { return count > at ? std::stof(words[at]) : otherwise; };
    Settings settings{static_cast<int>(word(1, 5)), word(2, 3000), word(3, 300), static_cast<int>(word(4, 4))};
    Log::SetConsole(LogLevel::Error);
    MainLoop loop;
    Service<Assets>().AddContent();
    TableSheetHelper::LoadTable();
    for (const Table::MythicalUnit& myth : Table::MythicalUnit::Items()) {
        std::vector<int> parts;
        for (const Table::PlayerUnit* unit : myth.NeedUnits) parts.push_back(unit->Id);
        double own = Average(settings, {myth.Id}), theirs = Average(settings, parts);
        fmt::print("{} deals {:6.1f} M, its units {:6.1f} M: {:.2f} times\n", myth.Id, own, theirs, own / theirs);
        std::fflush(stdout);
    }
}
