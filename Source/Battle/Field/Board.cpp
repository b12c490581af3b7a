#include "Battle/Field/Board.h"

#include "Battle/Rules/SignedMyth.h"
#include "Battle/Rules/NetPlayer.h"
#include "Battle/Units/PlayerUnit.h"
#include "Engine/Random.h"
#include "Framework/ResourceAsset.h"

// ---- a cell ----------------------------------------------------------------------------------------------------------------

std::vector<PlayerUnit*> BoardCellObject::GetUnits() const {
    NetPlayer* player = Board ? Board->Player() : nullptr;
    return player ? player->GetCellUnits(CellIndex, Board->IsHunt()) : std::vector<PlayerUnit*>();
}

PlayerUnit* BoardCellObject::GetUnit() const {
    auto units = GetUnits();
    return units.empty() ? nullptr : units.front();
}

bool BoardCellObject::HasUnitSlot(int unitId) const {
    auto units = GetUnits();
    if (units.empty()) return true;
    const auto* row = Table::PlayerUnit::Get(unitId);
    if (!row || row->IsOnlySingle || units.size() >= MaxSlotCount) return false;
    return std::ranges::all_of(units, [&](const PlayerUnit* unit) { return unit->UnitId == unitId; });
}

int BoardCellObject::GetSlotIndex() const {
    auto units = GetUnits();
    for (int slot = 0; slot < MaxSlotCount; ++slot) {
        if (std::ranges::none_of(units, [&](const PlayerUnit* unit) { return unit->SlotIndex == slot; })) return slot;
    }
    return -1;
}

Vec3 BoardCellObject::GetSlotOffset(int slot, int count, bool isSpawn) {
    static constexpr struct {
        Vec2 points[MaxSlotCount];
        float play;
    } layouts[]{{{{0, 0}, {0, 0}, {0, 0}}, 0.15f}, {{{-0.3f, 0.05f}, {0.3f, -0.05f}, {0.3f, -0.05f}}, 0.08f}, {{{-0.38f, 0.06f}, {0.38f, 0.06f}, {0, -0.16f}}, 0.05f}};
    const auto& layout = layouts[std::clamp(count + isSpawn, 1, 3) - 1];
    Vec2 away = Service<Random>().InCircle() * layout.play;
    return Vec3(layout.points[std::clamp(slot, 0, 2)] + away, 0);
}

void BoardCellObject::Hint(std::string_view name, bool on) { if (Node* found = node.Find(name)) found->SetActive(on); }

void BoardCellObject::RefreshCombine(bool show, float amount) {
    Hint("combine", show);
    Hint("complete", show && amount >= 1);
}

REGISTER_COMPONENT(BoardCellObject);

// ---- the board -------------------------------------------------------------------------------------------------------------

void BoardObject::OnCreate() {
    for (int i = 0; i < authored.columns * authored.rows; ++i) {
        int column = i / authored.rows, row = i % authored.rows;
        Ref<BoardCellObject> cell = ResourceAsset::InstantiateAsset<BoardCellObject>("GameMode/Cell");
        cell->node.SetParent(node, Keep::Local);
        float x = (static_cast<float>(column) - static_cast<float>(authored.columns - 1) / 2) * authored.cell.x;
        float y = (static_cast<float>(authored.rows - 1) / 2 - static_cast<float>(row)) * authored.cell.y;
        cell->node.SetPosition(Vec2(x, authored.turned ? -y : y));
        cell->CellIndex = i;
        cell->Board = this;
        cells.push_back(cell.Get());
    }
}

void BoardObject::Initialize(NetPlayer& player) { owner = player; }
NetPlayer* BoardObject::Player() const { return static_cast<NetPlayer*>(owner.Get()); }

BoardCellObject* BoardObject::GetBoardCell(int index) const {
    return index >= 0 && index < static_cast<int>(cells.size()) ? cells[static_cast<size_t>(index)] : nullptr;
}

BoardCellObject* BoardObject::PickBoardCell(Vec2 world) const {
    for (BoardCellObject* cell : cells) {
        Vec2 away = glm::abs(world - cell->GetCenterPosition());
        if (away.x <= authored.cell.x / 2 && away.y <= authored.cell.y / 2) return cell;
    }
    return nullptr;
}

bool BoardObject::IsFull() const {
    return std::ranges::none_of(cells, [](const BoardCellObject* cell) { return cell->IsEmpty(); });
}

BoardObject::Place BoardObject::GetUnitCell(int unitId) const {
    const auto* row = Table::PlayerUnit::Get(unitId);
    if (!owner || !row) return {};
    if (!row->IsOnlySingle) {
        for (const PlayerUnit* unit : Player()->GetPlayerUnits(unitId)) {  // the first of its kind shows the way
            if (unit->IsHunting != IsHunt()) continue;
            if (Place place = GetUnitCell(unit->CellIndex, unitId)) return place;
        }
    }
    for (BoardCellObject* cell : cells) if (cell->IsEmpty()) return {cell->CellIndex, 0, cell};
    return {};
}

BoardObject::Place BoardObject::GetUnitCell(int cellIndex, int unitId) const {
    BoardCellObject* cell = GetBoardCell(cellIndex);
    if (!cell || !cell->HasUnitSlot(unitId)) return {};
    return {cellIndex, cell->GetSlotIndex(), cell};
}

void BoardObject::RefreshMyBoard() {
    if (!SignedMyth::Id()) return;
    const auto* recipe = Table::MythicalUnit::Get(SignedMyth::Id());
    if (!recipe || IsHunt() || !owner) return HideCombineFlag();

    std::vector<int> needed;
    for (const auto* unit : recipe->NeedUnits) needed.push_back(unit->Id);
    std::vector<bool> marked(cells.size());
    int count = 0;
    for (const PlayerUnit* unit : Player()->Units()) {
        auto open = std::ranges::find(needed, unit->UnitId);
        bool useful = open != needed.end() || std::ranges::find(needed, -unit->UnitId) != needed.end();
        if (open != needed.end()) *open = -*open, ++count;  // taken
        if (useful && unit->IsHunting == IsHunt() && GetBoardCell(unit->CellIndex)) marked[static_cast<size_t>(unit->CellIndex.Get())] = true;
    }
    float amount = static_cast<float>(count) / static_cast<float>(needed.size());
    for (size_t i = 0; i < cells.size(); ++i) cells[i]->RefreshCombine(marked[i], amount);
}

void BoardObject::HideCombineFlag() { for (BoardCellObject* cell : cells) cell->RefreshCombine(false, 0); }

void BoardObject::ShowFormationFocus(int unitId) {
    const auto* row = Table::PlayerUnit::Get(unitId);
    if (!row) return;
    for (int index : row->BestPositions) if (BoardCellObject* cell = GetBoardCell(index)) cell->SetFormationShow(true);
}
void BoardObject::HideFormationFocus() { for (BoardCellObject* cell : cells) cell->SetFormationShow(false); }
void BoardObject::SetHighlight(int index) { for (BoardCellObject* cell : cells) cell->SetHighlight(cell->CellIndex == index); }

REGISTER_COMPONENT(BoardObject);
