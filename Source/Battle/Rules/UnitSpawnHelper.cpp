/*
 * Creates units and monsters as network objects and keeps board cells tidy when units leave. A
 * random summon passes through Spawn, SpawnGrade, SpawnPlayer and SpawnPlayerAt, which settle the
 * grade, the unit, the cell and the object in turn; a caller that already knows some of these
 * enters further down the chain. Spawning waits, so references held across it are tested again,
 * and a null result means that nothing was made. The position and owner are applied in a callback
 * passed along with the spawn.
 */
#include "Battle/Rules/UnitSpawnHelper.h"

#include "Battle/Field/Board.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Missions.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Units/UnitTexts.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Monsters.h"
#include "Data/Well512.h"
#include "Engine/Log.h"
#include "Engine/Random.h"

namespace {

// Indexes into the summon weights. The order has to match EUnitGradeType, because Spawn casts the
// drawn index straight to a grade and the notice casts a grade back to an index.
enum Weight : size_t { Common, Rare, Epic, Legend };
constexpr int CrowdThatNeedsHelp = 90;                  // The monster count at which a beginner gets help.
constexpr float HelpForEpic = 100, HelpForLegend = 50;  // Added to the summon weights, once.

Runner& Session() { return BattleWorld::Current()->Runner(); }

}  // namespace

std::string_view UnitGradeExtensions::ToLocaliazedString(EUnitGradeType grade) {
    static constexpr std::string_view Names[]{"<color=#e8eaed>常见的</color>", "<color=#d4edbc>稀有的</color>",
                                              "<color=#e6cff2>英雄</color>", "<color=#ffe5a0>传奇</color>",
                                              "<color=#ffc8aa>不可能</color>"};
    auto index = static_cast<size_t>(grade);
    // A grade without an entry gives an empty text instead of reading past the array.
    return index < std::size(Names) ? Names[index] : "";
}

// ---- players' units -------------------------------------------------------------------------------------------------

int UnitSpawnHelper::NewSeed() { return Service<Random>().Range(0, std::numeric_limits<int>::max()); }

std::vector<float> UnitSpawnHelper::SpawnRates(const NetPlayer& player) {
    auto rates = Table::GameConfig::GetSpawnPercentage(player.SpawnUpgradeLevel);
    // Guarantees exactly four weights, with 0 for missing ones, so the indexing here and in Spawn
    // stays in range.
    rates.resize(Legend + 1);
    if (float more = player.Relic().PlusSpawnRarePercentage; more > 0) {
        // What common loses rare gains, so the sum of the weights does not change.
        rates[Common] -= more;
        rates[Rare] += more;
    }
    return rates;
}

Task<Ref<PlayerUnit>> UnitSpawnHelper::Spawn(NetPlayer& player, int seed) {
    if (!player.IsMine()) co_return nullptr;
    auto rates = SpawnRates(player);
    bool crowded = Controllers::GetOrNew<MonsterContainer>().GetWaveCount() >= CrowdThatNeedsHelp;
    if (player.IsBeginnerHelp && !player.IsBeginnerHelped && crowded) {
        // Marked before the draw, so the help is used up even if no unit can be placed.
        player.IsBeginnerHelped = true;
        rates[Epic] += HelpForEpic;
        rates[Legend] += HelpForLegend;
    }
    auto grade = static_cast<EUnitGradeType>(RandomExtensions::RandomRatio(rates, seed));
    // The player may disappear during the wait, so the code after it uses this reference and not
    // the parameter.
    Ref<NetPlayer> owner = player;
    Ref<PlayerUnit> unit = co_await SpawnGrade(player, grade, seed);
    if (!unit || !owner) co_return unit;
    if (grade >= EUnitGradeType::Rare) SpawnLottoNotice(*owner, unit->TableData());
    if (grade == EUnitGradeType::Epic) ++owner->LottoEpicSpawnCount;
    if (grade == EUnitGradeType::Legend) ++owner->LottoLegendSpawnCount;
    Mission::CheckMission(EMissionCheckType::Spawn);  // The unit's own check came before it was counted as lucky.
    co_return unit;
}

Task<Ref<PlayerUnit>> UnitSpawnHelper::SpawnGrade(NetPlayer& player, EUnitGradeType grade, int seed) {
    // The seed that picked the grade also picks the unit. A grade with no spawnable units ends in
    // null.
    const auto* row = RandomExtensions::Random(Table::PlayerUnit::GetSpawnable(grade), seed);
    if (!row) co_return nullptr;
    co_return co_await SpawnPlayer(player, row->Id);
}

Task<Ref<PlayerUnit>> UnitSpawnHelper::SpawnPlayer(NetPlayer& player, int unitId, At at) {
    const auto* row = Table::PlayerUnit::Get(unitId);
    if (!player.IsMine() || !row) co_return nullptr;
    BoardObject& board = *player.Board();
    // A given cell is the only one asked. With -1 the board looks for a place itself.
    auto place = at.cell >= 0 ? board.GetUnitCell(at.cell, unitId) : board.GetUnitCell(unitId);
    // Nothing is refunded here, so callers that charge for a unit must check for room beforehand,
    // as Summon and SpawnWon do.
    if (!place) {
        Log::Error("there is no cell for unit {}", unitId);
        co_return nullptr;
    }
    // The units keep their cell and slot; only their offsets change.
    for (PlayerUnit* unit : place.object->GetUnits()) {  // They shift to make room.
        unit->Move(unit->CellIndex, unit->SlotIndex, place.object->GetSlotOffset(unit->SlotIndex, true), false, false);
    }
    co_return co_await SpawnPlayerAt(player, unitId,
                                     PlayerUnitSetUp{.userId = player.UserId,
                                                     .cellIndex = place.cell,
                                                     .slotIndex = place.slot,
                                                     .slotOffset = place.object->GetSlotOffset(place.slot, true),
                                                     .showTrail = at.showTrail,
                                                     .mergeCellIndex = at.mergeCellIndex});
}

Task<Ref<PlayerUnit>> UnitSpawnHelper::SpawnWon(NetPlayer& player, const Table::PlayerUnit& unit) {
    if (player.Board()->GetUnitCell(unit.Id)) co_return co_await SpawnPlayer(player, unit.Id);
    const auto* sale = Table::UnitSell::Get(unit.Grade);
    // A missing sale row counts as 0, which the maximum raises to 1; a row that pays 3 gives 3.
    int refund = std::max(sale ? sale->GiveSpecialPoint : 0, 1);
    player.AddSpecialPoint(static_cast<float>(refund));
    if (player.IsLocalPlayer()) InGameMessage::Show("ingame_message_reward_full", InGameMessage::Gain(refund));
    co_return nullptr;
}

Task<Ref<PlayerUnit>> UnitSpawnHelper::SpawnPlayerAt(NetPlayer& player, int unitId, PlayerUnitSetUp place) {
    const auto* row = Table::PlayerUnit::Get(unitId);
    if (!player.IsMine() || !row) co_return nullptr;
    int skin = player.GetCurUnitSkin(unitId);
    // A skin id below 1 means none is worn. If the skin has no row either, the unit's standard
    // model is used.
    const auto* look = skin >= 1 ? Table::UnitSkin::Get(skin) : nullptr;
    // Captures copies, so the callback does not depend on how long this function's parameters
    // live.
    auto setUp = [=](NetObject& object) {
        auto& unit = *object.Part<PlayerUnit>();
        unit.Initialize(unitId, PlayerGroup);
        unit.SetUp(place);
    };
    std::string address = "Player/" + (look ? look->SpecificName : row->SpecificName);
    auto made = co_await Session().Spawn(address, {.user = player.UserId, .before = setUp});
    co_return made ? made->Part<PlayerUnit>() : nullptr;
}

std::optional<PlayerUnitSetUp> UnitSpawnHelper::PlaceOfOtherForm(const PlayerUnit& unit, int unitId) {
    PlayerUnitSetUp place{.userId = unit.UserId,
                          .cellIndex = unit.CellIndex,
                          .slotIndex = unit.SlotIndex,
                          .slotOffset = unit.SlotOffset,
                          .isHunt = unit.IsHunting};
    // A unit alone in its cell hands over its exact cell, slot and offset. One that shares a cell
    // cannot, since its neighbours keep their form, so the board is asked for another place and
    // the result is empty if it has none.
    if (BoardCellObject* cell = unit.GetBoardCell(); cell && cell->GetCount() > 1) {
        auto free = cell->Board->GetUnitCell(unitId);
        if (!free) return std::nullopt;
        place.cellIndex = free.cell;
        place.slotIndex = free.slot;
        place.showTrail = true;
    }
    return place;
}

Task<bool> UnitSpawnHelper::ReplacePlayer(Ref<PlayerUnit> old, int unitId) {
    auto place = PlaceOfOtherForm(*old, unitId);
    if (!place) co_return false;
    // The old unit is only disabled until the new one exists, so that a failed spawn can be undone
    // by enabling it again.
    old->SetEnable(false);
    bool made = static_cast<bool>(co_await SpawnPlayerAt(*old->Player.Get(), unitId, *place));
    // The old unit may have gone during the wait; then there is nothing left to remove or restore.
    if (!old) co_return made;
    if (!made) {
        old->SetEnable(true);
    } else if (place->cellIndex == old->CellIndex) {
        // The new unit already stands in this cell and slot, so the cell needs no rearranging.
        old->Root().Despawn();
    } else {
        BoardCellObject& cell = *old->GetBoardCell();
        // The cell and its count are read first, because removing the unit changes the count and
        // ends the use of old.
        int count = cell.GetCount();
        DespawnPlayer(*old);
        BoardController::DespawnBoardCell(cell, count);
    }
    co_return made;
}

void UnitSpawnHelper::SpawnLottoNotice(NetPlayer& player, const Table::PlayerUnit& unit) {
    // Calculated afresh from the player's level and relics, so the one-time beginner help is not
    // part of the announced chance.
    auto rates = SpawnRates(player);
    double sum = 0;
    for (float rate : rates) sum += rate;
    auto grade = static_cast<size_t>(unit.Grade);
    // With weights 60, 30, 8 and 2 the sum is 100: a legend shows 2 / 100 * 100 = 2.0 and a rare
    // unit 30, since decimals appear only below 10. A grade beyond the four weights shows 0.0.
    float chance = grade < rates.size() ? rates[grade] / static_cast<float>(sum) * 100 : 0;
    std::string percentage = Format(chance < 10 ? "{0:0.0}" : "{0:0}", chance);
    std::string name = UnitTextExtensions::GetUnitColorNameNoBR(unit);
    std::string text = LocalizationManager::GetText("ingame_message_lotto_spawn", percentage, name);
    InGameMessage::ShowPlayerMessage(player, text, true);
    InGameController::Instance()->Rpc_NoticeLottoSpawn(Ref(player), unit.Grade, chance);
}

// The cell is fetched while the unit still exists. A unit without a cell is removed and nothing is
// rearranged.
void UnitSpawnHelper::DespawnPlayer(PlayerUnit& unit) {
    BoardCellObject* cell = unit.GetBoardCell();
    unit.Root().Despawn();
    if (cell) MoveBoardCell(*cell);
}

void UnitSpawnHelper::MoveBoardCell(BoardCellObject& cell) { MoveBoardCell(cell.GetUnits(), cell, false); }

// A unit's position in the list becomes its slot, which closes gaps: units left in slots 0 and 2
// move to 0 and 1. The count also affects the offsets, so the list must hold all units meant for
// the cell.
void UnitSpawnHelper::MoveBoardCell(const std::vector<PlayerUnit*>& units, BoardCellObject& cell, bool isTeleport) {
    auto count = static_cast<int>(units.size());
    for (int i = 0; i < count; ++i) {
        units[static_cast<size_t>(i)]->Move(cell.CellIndex, i, BoardCellObject::GetSlotOffset(i, count, false),
                                            cell.Board->IsHunt(), isTeleport);
    }
}

// ---- monsters -------------------------------------------------------------------------------------------------------

Task<Ref<Monster>> UnitSpawnHelper::SpawnMonster(int wave, int monsterId, float level, int pathIndex,
                                                 std::function<void(Monster&)> before) {
    const auto* row = Table::Monster::Get(monsterId);
    if (!InGameController::IsValid() || !InGameController::Instance()->Mine() || !row) co_return nullptr;
    const auto& paths = InGameController::Instance()->Map().Paths();
    // The index wraps around the number of paths, so with one path seat 1 also uses path 0. The
    // map needs at least one path.
    const PathObject& path = *paths.at(static_cast<size_t>(pathIndex) % paths.size());
    float amount = path.StartPathIndices().empty() ? 0 : static_cast<float>(path.StartPathIndices()[0]);
    auto setUp = [=](NetObject& object) {
        auto& monster = *object.Part<Monster>();
        monster.Initialize(monsterId, MonsterGroup);
        monster.SetUp(wave, level, pathIndex, amount);
        // Runs last, so a caller's change, such as weakening the monster, applies to one that is
        // already set up.
        if (before) before(monster);
    };
    Vec3 start(path.GetPosition(amount), 0);
    auto made =
        co_await Session().Spawn("Monster/" + row->SpecificName, {.at = start, .followsHost = true, .before = setUp});
    co_return made ? made->Part<Monster>() : nullptr;
}

Task<Ref<Monster>> UnitSpawnHelper::SpawnHuntMonster(const Table::HuntMonster& row) {
    constexpr float HalfWay = 0.5f;
    if (!InGameController::IsValid() || !InGameController::Instance()->Mine()) co_return nullptr;
    // The row is captured by reference, so the caller must keep it alive until the spawn has
    // finished.
    auto setUp = [&row](NetObject& object) {
        auto& monster = *object.Part<HuntMonster>();
        monster.Initialize(row.MonsterId, MonsterGroup);
        monster.SetUpHunt(row.Id, HalfWay);
    };
    auto made =
        co_await Session().Spawn("Monster/" + row.Monster()->SpecificName, {.followsHost = true, .before = setUp});
    co_return made ? made->Part<Monster>() : nullptr;
}
