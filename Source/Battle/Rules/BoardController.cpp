/*
 * Carries out merges, sales, hunts and swaps of units on a board. A button sends a call with the
 * cell index, plus a seed where chance is involved; the handler looks up the player and the cell
 * again and stops silently if the action is not possible. Units change first, then panels,
 * messages and sounds follow for the local player alone. Sell and Hunt note the cell's unit count
 * before a unit leaves, because the later refill depends on whether the cell was full.
 */
#include "Battle/Rules/BoardController.h"

#include "Battle/ClientSession.h"
#include "Battle/Field/Board.h"
#include "Battle/Field/Effects.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Missions.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Data/Well512.h"

namespace {

void ReturnToMainBoard(const NetPlayer& player, const std::vector<PlayerUnit*>& hunters) {
    for (PlayerUnit* unit : hunters) unit->MoveHome(-1);
    auto isHunting = [](const PlayerUnit* unit) { return unit->IsHunting.Get(); };
    if (std::ranges::any_of(hunters, isHunting)) player.CheckFull();  // Tells the player why some stay.
}

// Updates the cell and the selection after a unit has left. `before` is the cell's previous unit count.
void ShowLoss(BoardCellObject& cell, int before) {
    BoardController::DespawnBoardCell(cell, before);
    // With a previous count of 1 the cell is now empty and has nothing to show. From 2 up a unit
    // remains, so the panel stays open.
    if (before < 2) Screens().HideUnitInformation();
}

// Pays for a sold unit: coins for a common one, with a relic's chance of an extra special point; otherwise special
// points.
void Pay(NetPlayer& player, const Table::UnitSell& sale, Well512& random, const BoardCellObject& cell) {
    bool coins = sale.Grade == EUnitGradeType::Common;
    int amount = BoardController::SalePrice(player, sale);
    float chance = coins ? player.Relic().PlusSellBonusPercentage : 0;
    // The test for a positive chance comes first because a draw of 0 would otherwise win against a
    // chance of 0. A common unit worth 20 with a winning draw pays 20 coins and 1 special point; a
    // higher unit worth 2 pays 2 special points and no bonus.
    int bonus = chance > 0 && random.NextPercentage() <= chance;
    if (coins) player.AddPoint(static_cast<float>(amount));
    player.AddSpecialPoint(static_cast<float>(coins ? bonus : amount));
    if (!player.IsLocalPlayer()) return;

    auto notify = [&](std::string_view textKey, EPointType type, int count) {
        // The bonus notice below is requested for every paid sale, so a bonus of 0 has to end
        // here.
        if (count <= 0) return;
        InGameMessage::Show(textKey, InGameMessage::Gain(count));
        Screens().ShowGain(cell.GetCenterPosition(), type, static_cast<float>(count));
    };
    if (coins)
        notify("ingame_message_sell_coin", EPointType::Point, amount);
    else
        notify("ingame_message_sell", EPointType::SpecialPoint, amount);
    notify("ingame_message_sell_relic", EPointType::SpecialPoint, bonus);
}

}  // namespace

const Table::UnitSell* BoardController::SaleOf(const PlayerUnit& unit) {
    // The helper is looked up as common whatever grade its own table row has.
    return Table::UnitSell::Get(unit.UnitId == Helper ? EUnitGradeType::Common : unit.TableData().Grade);
}

int BoardController::SalePrice(const NetPlayer& player, const Table::UnitSell& sale) {
    constexpr int PartOfSummon = 5;
    // A price in the table wins; otherwise the sale pays a fifth of the current summon cost,
    // rounded down. A cost of 44 gives 8, and a cost below 5 gives 0.
    return sale.GiveSpecialPoint > 0 ? sale.GiveSpecialPoint : player.GetSpawnCost() / PartOfSummon;
}

void BoardController::SetUp() {
    for (NetPlayer* player : Controllers::GetOrNew<PlayerContainer>().GetNetPlayers()) {
        player->Board()->Initialize(*player);
        if (player->HuntBoard()) player->HuntBoard()->Initialize(*player);
    }
}

// ---- buttons --------------------------------------------------------------------------------------------------------

void BoardController::OnUpgrade(BoardCellObject& cell) {
    Rpc_Upgrade(PlayerContainer::GetLocalId(), cell.CellIndex, UnitSpawnHelper::NewSeed());
}
void BoardController::OnSell(BoardCellObject& cell) {
    Rpc_Sell(PlayerContainer::GetLocalId(), cell.CellIndex, UnitSpawnHelper::NewSeed());
}
void BoardController::OnHunt(BoardCellObject& cell) { Rpc_Hunt(PlayerContainer::LocalPlayer(), cell.CellIndex); }

// ---- merge and sell -------------------------------------------------------------------------------------------------

void BoardController::Upgrade(const Caller& caller, std::string userId, int cellIndex, int seed) {
    NetPlayer* player = PlayerContainer::Actor(caller, userId);
    BoardCellObject* cell = player ? player->Board()->GetBoardCell(cellIndex) : nullptr;
    if (!cell || !cell->CanMerge()) return;
    auto units = cell->GetUnits();
    // The whole cell is consumed, so one unit that belongs to another peer stops the merge before
    // anything has been despawned.
    if (!std::ranges::all_of(units, &PlayerUnit::Mine)) return;

    EUnitGradeType grade = units[0]->TableData().Grade;
    const auto* merged = RandomExtensions::Random(
        Table::PlayerUnit::GetSpawnable(static_cast<EUnitGradeType>(static_cast<int>(grade) + 1)), seed);
    const auto& tutorial = TutorialController::Instance().OnTutorialUpgradeSpawn;
    if (player->IsLocalPlayer() && ClientSession::IsTutorial() && tutorial) {
        // The tutorial may return null for a grade; the random pick then stands.
        if (const auto* given = tutorial(grade)) merged = given;
    }
    // Has to come before the despawn loop, or the cell would lose its units and get nothing in
    // return.
    if (!merged) return;
    for (PlayerUnit* unit : units) unit->Root().Despawn();
    UnitSpawnHelper::SpawnPlayer(*player, merged->Id, {.mergeCellIndex = cellIndex}).Detach();
    if (!player->IsLocalPlayer()) return;
    Screens().HideUnitInformation();
    PlayFieldSound("ingame_ui_merge");
}

void BoardController::Sell(const Caller& caller, std::string userId, int cellIndex, int seed) {
    NetPlayer* player = PlayerContainer::Actor(caller, userId);
    BoardCellObject* cell = player ? player->Board()->GetBoardCell(cellIndex) : nullptr;
    PlayerUnit* unit = cell ? cell->GetUnit() : nullptr;
    const auto* sale = unit ? SaleOf(*unit) : nullptr;
    if (!sale || !unit->Mine()) return;
    int before = cell->GetCount();
    UnitSpawnHelper::DespawnPlayer(*unit);

    // The same generator serves the sale roll and then the relic roll in Pay. For a given seed,
    // changing the order or number of draws changes the outcome.
    Well512 random(UnitSpawnHelper::Offset(seed, 1));
    // With 50 in the table and 10 from the relic, a draw up to 60 pays. The unit has already been
    // removed, so a failed roll loses it without payment.
    if (random.NextPercentage() <= sale->Percentage + player->Relic().PlusSellPercentage)
        Pay(*player, *sale, random, *cell);
    else if (player->IsLocalPlayer())
        InGameMessage::Show("ingame_message_sell_failed", InGameMessage::Bad);
    // Failed rolls count as sales too.
    ++player->SellCount;
    Mission::CheckMission(EMissionCheckType::Sell);
    if (!player->IsLocalPlayer()) return;
    ShowLoss(*cell, before);
    PlayFieldSound("ingame_ui_selling");
}

// ---- hunt -----------------------------------------------------------------------------------------------------------

void BoardController::Hunt(const Caller& caller, Ref<NetPlayer> who, int cellIndex) {
    NetPlayer* player = PlayerContainer::Actor(caller, who);
    if (!player || !player->HuntBoard() || !InGameController::Instance()->HasDungeon()) return;
    BoardCellObject* cell = player->Board()->GetBoardCell(cellIndex);
    PlayerUnit* unit = cell ? cell->GetUnit() : nullptr;
    if (!unit || !unit->CanMove()) return;
    int before = cell->GetCount();
    unit->MoveHunt(-1, true, true);
    if (!unit->IsHunting) return;  // The hunt board was full.
    if (player->IsLocalPlayer()) ShowLoss(*cell, before);
}

void BoardController::ExitHunt(const Caller& caller, Ref<NetPlayer> who, int cellIndex) {
    NetPlayer* player = PlayerContainer::Actor(caller, who);
    // Here the index names a cell of the hunt board, whereas Hunt takes one of the main board.
    BoardCellObject* cell = player && player->HuntBoard() ? player->HuntBoard()->GetBoardCell(cellIndex) : nullptr;
    if (cell) ReturnToMainBoard(*player, cell->GetUnits());
}

void BoardController::AllUnitReturnHome(NetPlayer& player) {
    auto hunters = player.Units();
    // The list is a copy, so dropping the units at home does not alter the player's own list.
    std::erase_if(hunters, [](const PlayerUnit* unit) { return !unit->IsHunting; });
    ReturnToMainBoard(player, hunters);
}

// ---- moving ---------------------------------------------------------------------------------------------------------

void BoardController::MoveAndSwap(BoardCellObject& cell, BoardCellObject& other, bool isTeleport) {
    // Both lists are taken before the first move. Read later, the first cell would already include
    // the newcomers, and the second move would send them straight back.
    auto units = cell.GetUnits(), others = other.GetUnits();
    // An empty list passes this test, so a move onto a free cell is a swap in which one side has
    // no units.
    auto canMove = [](const std::vector<PlayerUnit*>& all) { return std::ranges::all_of(all, &PlayerUnit::CanMove); };
    if (&cell == &other || !canMove(units) || !canMove(others)) return;
    UnitSpawnHelper::MoveBoardCell(others, cell, isTeleport);
    UnitSpawnHelper::MoveBoardCell(units, other, isTeleport);
    if (cell.Board->BoardIndex != 0) return;
    cell.Board->HideCombineFlag();
    Instance()->MarkRecipe().Detach();
}

void BoardController::StartPickBoard(const BoardCellObject& cell, Vec2 at) {
    for (PlayerUnit* unit : cell.GetUnits()) unit->PickUp(at);
}

void BoardController::EndPickBoard(const BoardCellObject& cell) {
    for (PlayerUnit* unit : cell.GetUnits()) unit->PutDown();
}

Task<> BoardController::MarkRecipe() {
    co_await Delay(GameMs(600));
    InGameController::Instance()->GetMyBoard()->RefreshMyBoard();
}

void BoardController::DespawnBoardCell(BoardCellObject& cell, int count) {
    auto units = cell.GetUnits();
    // An empty cell has no unit kind left to match, a cell that was not full had no complete set
    // to restore, and one that is still full needs nothing.
    if (units.empty() || count < BoardCellObject::MaxSlotCount || cell.IsFull()) return;
    auto helps = [&](const BoardCellObject* other) {
        const PlayerUnit* unit = other->GetUnit();
        // Full cells are passed over as donors, so that restoring one complete set does not break
        // up another.
        return other != &cell && unit && unit->UnitId == units[0]->UnitId && !other->IsFull();
    };
    const auto& all = cell.Board->GetAllBoardCell();
    auto other = std::ranges::find_if(all, helps);
    if (other == all.end()) return;
    // The donor gives its last unit, which joins a copy of this cell's list. The complete list is
    // then moved, so the units already here are placed together with the newcomer.
    units.push_back((*other)->GetUnits().back());
    UnitSpawnHelper::MoveBoardCell(units, cell, false);
    UnitSpawnHelper::MoveBoardCell(**other);
}
