// match-results [SEEDS [FIRST [UNIT-LEVEL [WAVE-GROUP [all-myths]]]]]
// The AI plays both seats once per seed, and the program prints the wave reached and why the match ended. In a well
// balanced game the AI wins some of the time.
#include <fmt/format.h>

#include "Battle/Match.h"
#include "Battle/Rules/WaveController.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Random.h"
#include "OutGame/OutGameClient.h"

namespace {

std::vector<GDRoomPlayerUnit> Collection(int level, bool allMyths) {  // An average player has few myths.
    MainLoop loop;
    Service<Assets>().AddContent();
    TableSheetHelper::LoadTable();
    std::vector<GDRoomPlayerUnit> units;
    for (const auto& unit : Table::PlayerUnit::Items()) {
        if (unit.IsOwnable &&
            (allMyths || !unit.IsMythical() || unit.Id == 5004 || unit.Id == 3007 || unit.Id == 5001)) {
            units.push_back({unit.Id, level, 0});
        }
    }
    return units;
}

}  // namespace

int main(int count, char** words) {
    auto word = [&](int at, int otherwise) { return count > at ? std::stoi(words[at]) : otherwise; };
    int seeds = word(1, 50), first = word(2, 1), unitLevel = word(3, 5), waveGroup = word(4, 1), won = 0;
    auto units = Collection(unitLevel, count > 5);
    std::vector<int> waves;
    Log::SetConsole(LogLevel::Error);
    fmt::print("seed  wave  minutes  end\n");
    for (int seed = first; seed < first + seeds; ++seed) {
        match::Plan plan{.config = {.gameMode = PracticeMode, .waveGroup = waveGroup, .maxPlayers = 1},
                         .players = {match::Participant("1"), match::Participant("2", 1, true)}};
        for (GDRoomPlayer& player : plan.players) player.units = units;
        Match match(std::move(plan));
        Service<Random>().Seed(static_cast<uint64_t>(seed));
        // Past the first games, which have scripted myth help.
        OutGameClient::Instance().root->role.totalGameCount = 5;
        for (NetPlayer* player : Controllers::GetOrNew<PlayerContainer>().GetNetPlayers()) player->SetAIPlayer(true);
        std::string end = "still runs";
        float minutes = 0;
        int wave = 0;
        match.RunUntil(
            [&] {
                if (!InGameController::IsValid()) return true;
                minutes = Match::Controller().GameTimer / 60;
                wave = match.Wave();
                if (!Match::Controller().IsEnd) return false;
                const NetGameFinishContext& finish = Match::Controller().GameFinishContext;
                end = finish.IsClear ? "won" : std::string(EnumName(finish.Reason));
                return true;
            },
            10'000);
        waves.push_back(wave);
        won += end == "won";
        fmt::print("{:4}  {:4}  {:7.1f}  {}\n", seed, wave, minutes, end);
        std::fflush(stdout);
    }
    if (waves.empty()) return 0;
    std::ranges::sort(waves);
    auto quartile = [&](size_t which) { return waves[(waves.size() - 1) * which / 4]; };
    fmt::print("won {} of {}; waves {} to {}, the middle half {} to {}, median {}\n", won, seeds, quartile(0),
               quartile(4), quartile(1), quartile(3), quartile(2));
}
