/*
 * Draws the goals of a match from the mission table and pays the local player when one is reached.
 * SetUp turns each table row into a RoomMission whose parameters depend on the seed, and GetCount
 * and MaxCount read those same parameters, so both must agree on what each position means for a
 * mission type. CheckMission compares the two, marks the mission cleared and then sends the
 * rewards. The list lives in one shared container, which is empty until SetUp has run.
 */
#include "Battle/Rules/Missions.h"

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Data/Well512.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"
#include "Framework/LocalizationManager.h"

namespace Mission {
namespace {

using enum EMissionType;

struct Container final : Controllers::Controller {
    std::vector<RoomMission> missions;
};

// A missing parameter reads as 0, so a row with fewer values than its type uses does not read past
// the end.
int At(const std::vector<float>& parameters, size_t index) {
    return index < parameters.size() ? ToWhole<int>(parameters[index]) : 0;
}

// For these types the parameters of a RoomMission are unit ids, so the target is the length of the
// list. GradeOwnUnit and RaceOwnUnit are absent because they keep a filter and a target number
// instead.
bool AsksForUnits(EMissionType type) {
    return type == Unit || type == GradeAllFindUnit || type == RaceAllFindUnit || type == RandomUnit;
}

// The three drawn types store a filter value and a count in the table, and both are replaced here
// by concrete unit ids. Every choice is driven by the seed, so peers need the same one to get the
// same list.
std::vector<float> MakeParameters(const Table::Mission& row, int seed) {
    if (!AsksForUnits(row.MissionType) || row.MissionType == Unit) return row.Parameters;
    int wanted = At(row.Parameters, 0), count = At(row.Parameters, 1);
    auto units = Table::PlayerUnit::GetDefaultUnits();
    // RaceAllFindUnit keeps units of the wanted race up to Epic, and the other two types keep
    // units of exactly the wanted grade.
    std::erase_if(units, [&](const Table::PlayerUnit* unit) {
        bool byRace = row.MissionType == RaceAllFindUnit;
        return byRace ? static_cast<int>(unit->RaceType) != wanted || unit->Grade > EUnitGradeType::Epic
                      : static_cast<int>(unit->Grade) != wanted;
    });
    std::vector<float> ids;
    if (row.MissionType == RandomUnit) {
        // Each draw uses the full list again, so one id can come up twice, and the player then
        // needs two copies. The check for an empty list stops a draw from nothing.
        for (int i = 0; i < count && !units.empty(); ++i) {
            ids.push_back(static_cast<float>(RandomExtensions::Random(units, UnitSpawnHelper::Offset(seed, i))->Id));
        }
        return ids;
    }
    // Taking the front of a shuffled list uses each unit once. If fewer than count units match,
    // the list is shorter and the target shrinks with it.
    for (const auto* unit : RandomExtensions::Shuffle(units, seed)) {
        if (std::ssize(ids) < count) ids.push_back(static_cast<float>(unit->Id));
    }
    std::ranges::sort(ids, std::greater());
    return ids;
}

// Each unit satisfies at most one entry of the list.
int FoundUnits(const NetPlayer& player, const std::vector<float>& wanted) {
    auto held = player.UnitIds();
    return static_cast<int>(std::ranges::count_if(wanted, [&](float id) {
        auto found = std::ranges::find(held, ToWhole<int>(id));
        if (found == held.end()) return false;
        // The matched copy is taken out of a local list. With one unit 7 held and {7, 7} wanted,
        // the second 7 finds nothing and the result is 1.
        held.erase(found);
        return true;
    }));
}

int ChallengeStep(const NetPlayer& player) {
    const auto* row = Table::ChallengeMonster::GetByGroupAndId(InGameController::Instance()->WaveGroupTable().Id,
                                                               player.ChallengeTableDataId);
    return row ? row->Step : 0;
}

// The array index is the grade number. With 5 tries and 2 wins, Gambling adds 5, GamblingSuccess 2
// and GamblingFailed 3.
int Gambles(const NetPlayer& player, int grade, EMissionType which) {  // Grade -1 counts all grades.
    int sum = 0;
    for (int i = 0; i < static_cast<int>(player.GambleCounts.Size()); ++i) {
        if (grade != -1 && grade != i) continue;
        int tried = player.GambleCounts[static_cast<size_t>(i)],
            won = player.GambleSuccessCounts[static_cast<size_t>(i)];
        sum += which == Gambling ? tried : which == GamblingSuccess ? won : tried - won;
    }
    return sum;
}

}  // namespace

int GetCount(const NetPlayer& player, const RoomMission& mission) {
    int first = At(mission.Parameters, 0);
    // Takes a pointer to a table column and compares it as a number, so one helper serves both
    // grade and race.
    auto unitsWith = [&](auto member) {
        return static_cast<int>(std::ranges::count_if(player.Units(), [&](const PlayerUnit* unit) {
            return static_cast<int>(unit->TableData().*member) == first;
        }));
    };
    // The limit itself is too late: with a first parameter of 10, wave 9 still counts and wave 10
    // gives 0.
    bool inTime = WaveController::Instance()->GetWaveCnt() < first;
    switch (mission.TableData->MissionType) {
        case Unit:
        case GradeAllFindUnit:
        case RaceAllFindUnit:
        case RandomUnit: return FoundUnits(player, mission.Parameters);
        case GradeOwnUnit: return unitsWith(&Table::PlayerUnit::Grade);
        case RaceOwnUnit: return unitsWith(&Table::PlayerUnit::RaceType);
        case ChallengeCount: return ChallengeStep(player);
        case ChallengeTimeAttack: return inTime ? ChallengeStep(player) : 0;
        case DungeonTimeAttack: return inTime ? InGameController::Instance()->DungeonTableDataId.Get() : 0;
        // A first parameter of 0 selects Point, and any other value selects SpecialPoint.
        case HasPoint: return ToWhole<int>(first ? player.SpecialPoint : player.Point);
        // Counts the wave monsters alive on this peer, without regard to the player passed in.
        case Dead: return Controllers::GetOrNew<MonsterContainer>().GetWaveCount();
        case Lotto: return first == 3 ? player.LottoLegendSpawnCount : first == 2 ? player.LottoEpicSpawnCount : 0;
        case Gambling:
        case GamblingSuccess:
        case GamblingFailed: return Gambles(player, first, mission.TableData->MissionType);
        case Sell: return player.SellCount;
    }
    return 0;
}

int MaxCount(const RoomMission& mission) {
    EMissionType type = mission.TableData->MissionType;
    if (AsksForUnits(type)) return static_cast<int>(mission.Parameters.size());
    // Three types have nothing to filter by, so their target comes first. For the others position
    // 0 holds a wave limit, grade, race or coin kind, and the target follows it:
    // ChallengeTimeAttack with {10, 3} asks for step 3 before wave 10.
    return At(mission.Parameters, type == ChallengeCount || type == Dead || type == Sell ? 0 : 1);
}

std::string GetDescription(const RoomMission& mission) {
    // Some descriptions include their wave limit.
    return LocalizationManager::GetText(mission.TableData->Description, At(mission.Parameters, 0));
}

// ---- in a match -----------------------------------------------------------------------------------------------------

const std::vector<RoomMission>& Missions() { return Controllers::GetOrNew<Container>().missions; }

void SetUp(int seed) {
    auto& missions = Controllers::GetOrNew<Container>().missions;
    missions.clear();
    // The mission keeps a pointer to the row, so the table must stay loaded and in place while the
    // list is in use.
    for (const Table::Mission& row : Table::Mission::Items()) missions.push_back({&row, MakeParameters(row, seed)});
}

void CheckMission(EMissionCheckType what) {
    NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!player || !player->IsMine()) return;
    for (const RoomMission& mission : Missions()) {
        const Table::Mission& row = *mission.TableData;
        if (row.MissionCheckType != what || player->IsClearMission(row.Id) ||
            GetCount(*player, mission) < MaxCount(mission)) {
            continue;
        }
        Log::Guard("mission", [&] {
            // Cleared before anything is paid, so a check set off by the new points already skips
            // this mission.
            player->ClearMission(row.Id);
            const PlayerRelicStatus& relic = player->Relic();
            // The relic value is a factor, not an addition: 1.5 turns a reward of 100 into 150.
            auto paid = [&](int reward) {
                return ToWhole<int>(static_cast<float>(reward) * relic.PlusMissionRewardPercentage);
            };
            int points = paid(row.GivePoint), special = paid(row.GiveSpecialPoint);
            float more = relic.PlusMissionClearSpecialPoint, before = player->SpecialPoint;
            // Must be worked out before the payment changes SpecialPoint. From 2.25, a bonus of
            // 0.9 reaches 3.15 and is shown as 1, while a bonus of 0.125 is shown as 0 but still
            // paid.
            int wholeMore = ToWhole<int>(before + more) - ToWhole<int>(before);  // The player only sees whole ones.
            player->Rpc_AddPoint(static_cast<float>(points));
            player->Rpc_AddSpecialPoint(static_cast<float>(special) + more);
            InGameController::Instance()->Rpc_NoticeMissionClear(Ref(*player), row.Id, points, special, wholeMore);
        });
    }
    // Also runs when nothing was cleared, so the shown progress stays current.
    Screens().RefreshMissions();
}

// NetPlayer::Frame calls this after the local player's state has come back under this peer's
// control.
void CheckAll() {
    using Check = EMissionCheckType;
    for (auto what : {Check::Spawn, Check::GivePoint, Check::Challenge, Check::Dungeon, Check::WaveCount,
                      Check::Gambling, Check::Sell})
        CheckMission(what);
}

}  // namespace Mission
