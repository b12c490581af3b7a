// match-results [SEEDS [FIRST [UNIT-LEVEL [WAVE-GROUP [MYTHS [RELIC-LEVEL]]]]]]
// The AI plays both seats once per seed, and the program prints the wave reached and why the match ended. In a well
// balanced game the AI wins some of the time. MYTHS are the myth units in the collection: "few" (the default), "none",
// "all", or unit ids such as 3007,5004. "each" compares all myth units: a line for each of them alone, and one for
// none.
#include <fmt/format.h>

#include "ComputerPlay.h"
#include "Data/Split.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Random.h"
#include "OutGame/OutGameClient.h"

namespace {

struct Settings {
    int seeds = 50, first = 1;
    int unitLevel = 5, relicLevel = 0;
    int waveGroup = 1;
};

using Units = std::vector<int>;

Units Myths() {
    Units all;
    for (const Table::PlayerUnit* unit : Table::PlayerUnit::GetOwnable(EUnitGradeType::Mythical))
        all.push_back(unit->Id);
    return all;
}

Units Parse(const std::string& myths) {
    if (myths == "none") return {};
    if (myths == "few") return {5004, 3007, 5001};  // An average player's.
    if (myths == "all") return Myths();
    Units units;
    for (std::string_view id : Split(myths, ',')) units.push_back(std::stoi(std::string(id)));
    return units;
}

GDRoomPlayer Player(const Settings& settings, const Units& myths, int seat) {
    GDRoomPlayer player = match::Participant(std::to_string(seat + 1), seat, seat > 0);
    for (const Table::PlayerUnit& unit : Table::PlayerUnit::Items()) {
        if (unit.IsOwnable && (!unit.IsMythical() || Has(myths, unit.Id)))
            player.units.push_back({unit.Id, settings.unitLevel, 0});
    }
    if (settings.relicLevel > 0) {
        for (const Table::Relic* relic : Table::Relic::Availiable())
            player.relics.push_back({relic->Id, settings.relicLevel});
    }
    return player;
}

ComputerPlay Play(const Settings& settings, const Units& myths, int seed) {
    Match match({.config = {.gameMode = PracticeMode, .waveGroup = settings.waveGroup, .maxPlayers = 1},
                 .players = {Player(settings, myths, 0), Player(settings, myths, 1)}});
    Service<Random>().Seed(static_cast<uint64_t>(seed));
    OutGameClient::Instance().root->role.totalGameCount = 5;  // Past the first games, which have scripted myth help.
    return ComputerPlay(match);
}

std::string Summary(std::vector<int> waves, int won) {
    if (waves.empty()) return "";
    std::ranges::sort(waves);
    auto quartile = [&](size_t which) { return waves[(waves.size() - 1) * which / 4]; };
    double mean = std::accumulate(waves.begin(), waves.end(), 0.0) / static_cast<double>(waves.size());
    return fmt::format("won {} of {}; waves {} to {}, the middle half {} to {}, median {}, mean {:.1f}", won,
                       waves.size(), quartile(0), quartile(4), quartile(1), quartile(3), quartile(2), mean);
}

std::string PlaySeeds(const Settings& settings, const Units& myths, bool printsEach) {
    std::vector<int> waves;
    int won = 0;
    for (int seed = settings.first; seed < settings.first + settings.seeds; ++seed) {
        ComputerPlay play = Play(settings, myths, seed);
        waves.push_back(play.wave);
        won += play.isWon;
        if (!printsEach) continue;
        fmt::print("{:4}  {:4}  {:7.1f}  {}\n", seed, play.wave, play.minutes, play.end);
        std::fflush(stdout);
    }
    return Summary(std::move(waves), won);
}

}  // namespace

int main(int count, char** words) {
    auto word = [&](int at, int otherwise) { return count > at ? std::stoi(words[at]) : otherwise; };
    Settings settings{.seeds = word(1, 50),
                      .first = word(2, 1),
                      .unitLevel = word(3, 5),
                      .relicLevel = word(6, 0),
                      .waveGroup = word(4, 1)};
    std::string myths = count > 5 ? words[5] : "few";
    MainLoop loop;
    Service<Assets>().AddContent();
    TableSheetHelper::LoadTable();
    Log::SetConsole(LogLevel::Error);
    if (myths != "each") {
        fmt::print("seed  wave  minutes  end\n");
        fmt::print("{}\n", PlaySeeds(settings, Parse(myths), true));
        return 0;
    }
    fmt::print("none {}\n", PlaySeeds(settings, {}, false));
    for (int myth : Myths()) {
        std::fflush(stdout);
        fmt::print("{} {}\n", myth, PlaySeeds(settings, {myth}, false));
    }
}
