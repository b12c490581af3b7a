/*
 * Makes one decision for the computer's seat each time a randomly varied interval of game time has
 * passed. Update() counts the time, and AIBehaviour() draws a behaviour by its configured weight
 * unless the scripted demonstration has already fixed the next one. Summons and gambles make room
 * first if they can be paid for, then go out as calls with a fresh seed. The positioning
 * behaviours compare whole cells through the helpers at the top. Adjust() starts a task that goes
 * on over several frames while later decisions are made.
 */
#include "Battle/Rules/AIController.h"

#include "Battle/ClientSession.h"
#include "Battle/Field/Board.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Rules/WaveController.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Monsters.h"
#include "Data/Well512.h"
#include "Engine/Random.h"
#include "Framework/GameLog.h"
#include "OutGame/OutGameClient.h"

namespace {

constexpr int SpecialUnitId = 5004;  // The scripted myth unit; its recipe is one whirl and two imps.
constexpr int Whirl = 4003, Imp = 1005;
// Up to this wave units only move toward or away from the path; afterwards each takes its best position.
constexpr int LastOpenWave = 9;

InGameController& Match() { return *InGameController::Instance(); }
int Wave() { return WaveController::Instance()->GetWaveCnt(); }
int Roll(int low, int end) { return Service<Random>().Range(low, end); }
int GetSeed() { return UnitSpawnHelper::NewSeed(); }

// The bonus of 6 puts a listed unit above an unlisted one that is up to five grades higher.
int Weight(const PlayerUnit& unit) {  // The unit with the higher weight gets the better cell.
    static constexpr int Wanted[] = {2002, 3001, 4003, 3004, 4001, 4002, 5001};
    return static_cast<int>(unit.TableData().Grade) + (std::ranges::count(Wanted, unit.UnitId.Get()) > 0 ? 6 : 0);
}
bool StandsBest(const PlayerUnit& unit) {
    return std::ranges::count(unit.TableData().BestPositions, unit.CellIndex.Get()) > 0;
}

// Counts the whole stack: three units with 10 damage and an attack speed of 2 give 60 and outrank
// a single unit worth 50. An empty cell gives 0.
float Strength(const BoardCellObject& cell) {
    float sum = 0;
    for (const PlayerUnit* unit : cell.GetUnits()) sum += unit->AttackDamage() * unit->AttackSpeed();
    return sum;
}

// The filter works on a copy, so the board's own list stays intact. Callers rely on it when they
// use GetUnit() without a null check.
std::vector<BoardCellObject*> Occupied(const BoardObject& board) {
    auto cells = board.GetAllBoardCell();
    std::erase_if(cells, &BoardCellObject::IsEmpty);
    return cells;
}

// Returns the first match in board order, or null. An empty cell passes null to `fits`, so a test
// that reads the unit must check it first.
template <class F>
BoardCellObject* First(const BoardObject& board, bool side, F&& fits) {  // `side` selects the cells beside the path.
    for (BoardCellObject* cell : board.GetAllBoardCell()) {
        if (board.IsOutSide(cell->CellIndex) == side && fits(cell->GetUnit())) return cell;
    }
    return nullptr;
}

}  // namespace

// ---- decisions ------------------------------------------------------------------------------------------------------

AIController::AIController(NetPlayer& player)
    : player(player), intervalTime(NextInterval()), specialSpawnNum{5, Roll(12, 14), Roll(20, 22)} {
    SpecialMythicalFlag = OutGameClient::Role().NeedsMythDemonstration();
}

// With an interval of 2 and a range of 0.5, the wait lies between 1.5 and 2.5 game seconds.
float AIController::NextInterval() {
    const auto& config = Table::AIConfig::Get();
    float range = config.BehaviourRandomIntervalRange;
    return config.BehaviourInterval + Service<Random>().Range(-range, range);
}

void AIController::Update() {
    if (!Match().IsStarted || Match().IsFinished() ||
        (ClientSession::IsTutorialB() && !TutorialController::Instance().tutorialBStart)) {
        return;
    }
    if (TutorialController::IsTutorialLock()) return;  // The battle may be paused, which doesn't stop frames.
    intervalTimer += static_cast<float>(Loop().GameDelta().value);
    if (intervalTimer < intervalTime) return;
    // Subtracting keeps the overshoot: a timer of 2.1 against an interval of 2 starts the next
    // wait at 0.1. A long frame still makes only one decision.
    intervalTimer -= intervalTime;
    intervalTime = NextInterval();
    AIBehaviour();
}

void AIController::AIBehaviour() {
    if (Match().IsCrowded()) BoardController::AllUnitReturnHome(player);
    // The flag is cleared before the call, so the script forces a single attempt, whether or not
    // it succeeds.
    if (std::exchange(NextSpawnMythicalFlag, false)) return SpawnMythical();
    static constexpr void (AIController::* behaviours[])(){
        // In the order of AIConfig::BehaviourWeights.
        &AIController::Spawn,        &AIController::Merge,     &AIController::MoveEmpty, &AIController::Swap,
        &AIController::SpecialSpawn, &AIController::Challenge, &AIController::Hunt,      &AIController::SpawnMythical,
        &AIController::Adjust,       &AIController::Upgrade};
    // A negative result would become a huge size_t, so the one bounds check below covers both ends
    // and such a decision does nothing.
    auto index = static_cast<size_t>(RandomExtensions::RandomRatio(Table::AIConfig::Get().BehaviourWeights, GetSeed()));
    if (index < std::size(behaviours)) (this->*behaviours[index])();
}

// ---- new units ------------------------------------------------------------------------------------------------------

void AIController::Spawn() {
    const GDRole& role = OutGameClient::Instance().root->role;
    GameLog("Spawn").Log(
        "SpawnCount: {}, SpecialSpawnNum: [{}], Statistics: {}, totalGameCount: {}, SpecialMythicalFlag: {}",
        player.SpawnCount.Get(), fmt::join(specialSpawnNum, ","), role.GetStatistics("special_mythical"),
        role.totalGameCount, SpecialMythicalFlag ? "True" : "False");
    // Room is made only when the summon can be paid for; otherwise a unit could be sold for
    // nothing.
    if (player.Point >= static_cast<float>(player.GetSpawnCost())) MakeRoom();
    if (!SpecialMythicalFlag || !PlayScript()) Match().Rpc_Spawn(player.UserId, GetSeed());
}

void AIController::MakeRoom() {
    const BoardObject& board = *player.Board();
    if (!player.IsFull() || std::ranges::any_of(board.GetAllBoardCell(), &BoardCellObject::CanMerge)) return;
    SpawnMythical();
    // Combining may have freed a cell, so the player is checked again before the last resort, a
    // sale.
    if (!player.IsFull()) return;
    auto cells = Occupied(board);
    // Without this filter the weakest cell could be one that can't be sold. If no cell remains,
    // min_element returns the end and nothing is sold.
    std::erase_if(cells, [](const BoardCellObject* cell) { return !BoardController::SaleOf(*cell->GetUnit()); });
    auto weakest = std::ranges::min_element(cells, {}, [](const BoardCellObject* cell) { return Strength(*cell); });
    if (weakest != cells.end()) BoardController::Instance()->Rpc_Sell(player.UserId, (*weakest)->CellIndex, GetSeed());
}

// Returns false when the count matches no step, and Spawn() then makes an ordinary summon. The
// first two steps pass a negated unit id where that summon passes its seed.
bool AIController::PlayScript() {
    if (player.SpawnCount == specialSpawnNum[0]) {
        Match().Rpc_Spawn(player.UserId, -Whirl);
    } else if (player.SpawnCount == specialSpawnNum[1]) {
        for (int i = 0; i < 2; ++i) Match().Rpc_Spawn(player.UserId, -Imp);
        NextSpawnMythicalFlag = true;
    } else if (player.SpawnCount == specialSpawnNum[2]) {
        // This step sends no summon, so it raises the count itself. Otherwise the next Spawn()
        // would match the same step again.
        ++player.SpawnCount;
        auto units = player.GetPlayerUnits(SpecialUnitId);
        auto* special = units.empty() ? nullptr : dynamic_cast<ISpecialSkill*>(units.front());
        if (!special) return true;
        // Raises the points to at least 15 before the skill is used: 4 becomes 15, while 20 stays
        // 20.
        player.SpecialPoint = std::max(player.SpecialPoint.Get(), 15.0f);
        special->SpecialSkill();
    } else {
        return false;
    }
    return true;
}

void AIController::Merge() {
    const auto& cells = player.Board()->GetAllBoardCell();
    auto full = std::ranges::find_if(cells, &BoardCellObject::CanMerge);
    if (full != cells.end()) BoardController::Instance()->Rpc_Upgrade(player.UserId, (*full)->CellIndex, GetSeed());
}

void AIController::SpecialSpawn() {
    auto grade = static_cast<EUnitGradeType>(Roll(1, 4));
    auto gamble = player.GetGamblingSpawn(grade);
    if (gamble && player.SpecialPoint >= static_cast<float>(gamble->Cost)) MakeRoom();
    Match().Rpc_GamblingSpawn(player.UserId, grade, GetSeed());
}

void AIController::Challenge() {
    if (ClientSession::IsTutorial() || player.GetChallengeCooltime() > 0) return;
    Match().Rpc_SpawnChallengeMonster(Ref(player), player.ChallengeTableDataId);
}

void AIController::SpawnMythical() {
    Table::MythicalUnit::List recipes;
    for (const auto& recipe : Table::MythicalUnit::Items())
        if (player.HasUnit(recipe.Id)) recipes.push_back(&recipe);
    recipes = Table::MythicalUnit::GetSortedUnitsByAmount(std::move(recipes), player.UnitIds());
    if (recipes.empty()) return;
    const Table::MythicalUnit& nearest = *recipes.front();
    // Counted anew at each call, so a purchase that has already arrived lets the unit be combined
    // in the same decision. For one whirl and two imps, owning one of each leaves 1 missing, and
    // only the imp is bought, as 1 < 2.
    auto missing = [&] { return nearest.GetMaxCount() - nearest.GetCurrentCount(player.UnitIds()); };
    if (missing() == 1) {  // The shop may sell the missing unit.
        for (const auto& need : nearest.NeedUnitGroup) {
            if (player.GetCount(need.TableData->Id) < need.Count) {
                Match().Rpc_BuyUnitShopSpawn(Ref(player), need.TableData->Id);
            }
        }
    }
    if (missing() == 0) Match().Rpc_MythicalSpawn(Ref(player), nearest.Id);
}

void AIController::Shop() {
    for (const PlayerUnit* unit : player.Units()) {
        if (unit->TableData().Grade != EUnitGradeType::Epic || player.GetCount(unit->UnitId) != 2) continue;
        Match().Rpc_BuyUnitShopSpawn(Ref(player), unit->UnitId);
        return;
    }
}

void AIController::Upgrade() {
    if (player.GetCount() < 6) return;
    if (Roll(0, 2) == 1) return player.UpgradeSpawnLevel();
    auto hasAbove = [&](EUnitGradeType grade) {
        return std::ranges::any_of(player.Units(),
                                   [=](const PlayerUnit* unit) { return unit->TableData().Grade > grade; });
    };
    // Tries the upgrades from the highest index down and stops at the first that succeeds. A unit
    // above epic allows index 2 and one above rare allows index 1; index 0 is the fallback. A
    // demonstration match skips index 2.
    if (hasAbove(EUnitGradeType::Epic) && !SpecialMythicalFlag && player.UpgradeAttackDamage(2)) return;
    if (!hasAbove(EUnitGradeType::Rare) || !player.UpgradeAttackDamage(1)) player.UpgradeAttackDamage(0);
}

// ---- positioning ----------------------------------------------------------------------------------------------------

void AIController::MoveEmpty() {
    if (Wave() > LastOpenWave) return;
    const BoardObject& board = *player.Board();
    BoardCellObject* empty = First(board, true, [](const PlayerUnit* unit) { return !unit; });
    BoardCellObject* other = First(board, false, [](const PlayerUnit* unit) { return unit != nullptr; });
    if (empty && other) BoardController::MoveAndSwap(*empty, *other);
}

void AIController::Swap() {
    if (Wave() > LastOpenWave) return;
    auto fights = [](EUnitAttackType type) {
        return [=](const PlayerUnit* unit) { return unit && unit->TableData().AttackType == type; };
    };
    // Looks for a ranged unit beside the path and a melee unit away from it, so that the exchange
    // brings the melee unit to the path.
    BoardCellObject* ranged = First(*player.Board(), true, fights(EUnitAttackType::Ranged));
    BoardCellObject* melee = First(*player.Board(), false, fights(EUnitAttackType::Melee));
    if (ranged && melee) BoardController::MoveAndSwap(*ranged, *melee);
}

void AIController::Adjust() {
    if (Wave() > LastOpenWave) adjusting.Start([this] { return TakeBestPositions(); });
}

Task<> AIController::TakeBestPositions() {
    static constexpr GameLog Logger{"Adjust"};
    const BoardObject& board = *player.Board();
    auto cells = Occupied(board);
    // Heavier units choose first. The stable sort keeps board order between equal weights.
    std::ranges::stable_sort(cells, std::greater(),
                             [](const BoardCellObject* cell) { return Weight(*cell->GetUnit()); });
    for (BoardCellObject* cell : cells) {
        // Read again for each cell, because the board may have changed during the wait after the
        // last move.
        const PlayerUnit* unit = cell->GetUnit();
        if (!unit || StandsBest(*unit)) continue;
        for (int position : unit->TableData().BestPositions) {
            BoardCellObject* to = board.GetBoardCell(position);
            const PlayerUnit* other = to ? to->GetUnit() : nullptr;
            // A unit already in one of its best cells gives way only to a greater weight: 8
            // displaces 5, but not another 8. This also keeps later units from pushing out those
            // placed before them.
            if (!to || (other && StandsBest(*other) && Weight(*other) >= Weight(*unit))) continue;
            BoardController::MoveAndSwap(*to, *cell);
            // Waits only after a move, and then leaves the position list, so a unit moves at most
            // once in its turn.
            co_await Delay(GameMs(1000));
            break;
        }
    }
    Logger.Log("AI调整了武将的位置");
}

// Sends the strongest units to the hunt, and recalls all of them for a boss.
void AIController::Hunt() {
    constexpr int Quiet = 40;  // A count of wave monsters.
    const auto& monsters = Controllers::GetOrNew<MonsterContainer>();
    // A HuntMonster among the bosses doesn't cause a recall, since the hunt itself is aimed at it.
    bool boss = std::ranges::any_of(monsters.AllBoss(), [](Monster* one) { return !dynamic_cast<HuntMonster*>(one); });
    if (boss || Match().IsClearDungeon()) return BoardController::AllUnitReturnHome(player);
    if (monsters.GetWaveCount() > Quiet || !player.HuntBoard()) return;

    auto cells = Occupied(*player.Board()), hunting = Occupied(*player.HuntBoard());
    if (cells.empty()) return;
    auto strong =
        (*std::ranges::max_element(cells, {}, [](const BoardCellObject* cell) { return Strength(*cell); }))->GetUnits();
    auto go = [&](int cell) {
        for (PlayerUnit* unit : strong) {
            if (!unit->IsHunting) unit->MoveHunt(cell, false, true);
        }
    };
    // The strongest stack goes to the cell that the hunt board names for its unit. Only without
    // such a cell does it compete with the weakest stack there.
    if (auto place = player.HuntBoard()->GetUnitCell(strong.front()->UnitId)) return go(place.cell);
    if (hunting.empty()) return;
    BoardCellObject& weak =
        **std::ranges::min_element(hunting, {}, [](const BoardCellObject* cell) { return Strength(*cell); });
    // A tie still makes the exchange: 60 replaces 60, but 50 doesn't.
    if (Strength(*strong.front()->GetBoardCell()) < Strength(weak)) return;
    // The weak stack leaves first, so that its cell is free when the strong one arrives.
    for (PlayerUnit* unit : weak.GetUnits()) unit->MoveHome(-1);
    go(-1);
}
