/*
 * Builds the grid of cells and decides where a unit can stand. A cell stores no units: it asks the
 * board's owner for those with its index, so Initialize must set the player before a cell can
 * report any. Indices run along a whole column before the next one starts, and the search for a
 * place, the picking by position and the hints all rely on them. A search without a result returns
 * an empty Place.
 */
#include "Battle/Field/Board.h"

#include "Battle/Field/BoardCellPicker.h"
#include "Battle/Rules/NetPlayer.h"
#include "Battle/Rules/SignedMyth.h"
#include "Battle/Units/PlayerUnit.h"
#include "Engine/Random.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Ui/Image.h"

// ---- a cell ---------------------------------------------------------------------------------------------------------

std::vector<PlayerUnit*> BoardCellObject::GetUnits() const {
    NetPlayer* player = Board ? Board->Player() : nullptr;
    return player ? player->GetCellUnits(CellIndex, Board->IsHunt()) : std::vector<PlayerUnit*>();
}

PlayerUnit* BoardCellObject::GetUnit() const {
    auto units = GetUnits();
    return units.empty() ? nullptr : units.front();
}

// IsFull is tested first, because GetUnit returns null for an empty cell.
bool BoardCellObject::CanMerge() const { return IsFull() && GetUnit()->TableData().Grade <= EUnitGradeType::Epic; }

// An empty cell takes any id, even one without a table row. An occupied cell takes only more of
// the same unit, up to MaxSlotCount, and none if the unit is marked IsOnlySingle.
bool BoardCellObject::HasUnitSlot(int unitId) const {
    auto units = GetUnits();
    if (units.empty()) return true;
    const auto* row = Table::PlayerUnit::Get(unitId);
    if (!row || row->IsOnlySingle || units.size() >= MaxSlotCount) return false;
    return std::ranges::all_of(units, [&](const PlayerUnit* unit) { return unit->UnitId == unitId; });
}

// Finds the lowest free slot: with units in slots 0 and 2 it returns 1. With no slot free it
// returns -1.
int BoardCellObject::GetSlotIndex() const {
    auto units = GetUnits();
    for (int slot = 0; slot < MaxSlotCount; ++slot) {
        if (std::ranges::none_of(units, [&](const PlayerUnit* unit) { return unit->SlotIndex == slot; })) return slot;
    }
    return -1;
}

// The layout depends on how many units share the cell. `isSpawn` adds the unit that is not counted
// yet, so a count of 1 uses the layout for two. The jitter is random, so two calls with the same
// arguments give different offsets.
Vec3 BoardCellObject::GetSlotOffset(int slot, int count, bool isSpawn) {
    static constexpr struct {
        Vec2 points[MaxSlotCount];
        float jitter;
    } layouts[]{
        {{{0, 0}, {0, 0}, {0, 0}}, 0.3f},
        {{{-0.3f, 0.05f}, {0.3f, -0.05f}, {0.3f, -0.05f}}, 0.2f},
        {{{-0.37f, 0.12f}, {0.37f, 0.12f}, {0, -0.14f}}, 0.1f},
    };
    const auto& layout = layouts[std::clamp(count + isSpawn, 1, MaxSlotCount) - 1];
    auto& random = Service<Random>();
    Vec2 away = random.InCircle() * random.Range(0.0f, layout.jitter);
    return Vec3(layout.points[std::clamp(slot, 0, MaxSlotCount - 1)] + away, 0);
}

void BoardCellObject::Hint(std::string_view name, bool on) {
    if (Node* found = node.Find(name)) found->SetActive(on);
}

void BoardCellObject::RefreshCombine(bool show, float amount) {
    Hint("combine", show);
    if (!show) return;
    Hint("combine/complete", amount >= 1);
    if (Node* gauge = node.Find("combine/amount")) gauge->Get<Image>()->amount = amount;
}

REGISTER_COMPONENT(BoardCellObject);

// ---- the board ------------------------------------------------------------------------------------------------------

BoardObject::BoardObject() : picker(Make<BoardCellPicker>(*this)) {}
BoardObject::~BoardObject() = default;

void BoardObject::OnCreate() {
    for (int i = 0; i < authored.columns * authored.rows; ++i) {
        // With 3 rows, index 7 is column 2, row 1.
        int column = i / authored.rows, row = i % authored.rows;
        auto* cell = &Build("GameMode/Cell", node)->GetOrAdd<BoardCellObject>();
        // Centres the grid on the node: with 6 columns, column 0 lies 2.5 cells to the left.
        float x = (static_cast<float>(column) - static_cast<float>(authored.columns - 1) / 2) * authored.cell.x;
        float y = (static_cast<float>(authored.rows - 1) / 2 - static_cast<float>(row)) * authored.cell.y;
        cell->node.SetPosition(Vec2(x, authored.turned ? -y : y));
        constexpr float Gap = 0.04f;
        // Only the visible size shrinks. DistanceTo uses the full cell, so there is no dead strip
        // between neighbours.
        cell->node.SetSize(authored.cell - Gap);
        cell->CellIndex = i;
        cell->Board = this;
        cells.push_back(cell);
    }
    cursor = &Build("GameMode/Cursor", node)->GetOrAdd<CellPickCursorObject>();
    dimd = &*Build("GameMode/Dimd", node);
    dimd->SetSize(authored.cell * Vec2(authored.columns, authored.rows));
}

void BoardObject::Initialize(NetPlayer& player) { owner = player; }
NetPlayer* BoardObject::Player() const { return static_cast<NetPlayer*>(owner.Get()); }

BoardCellObject* BoardObject::GetBoardCell(int index) const {
    return index >= 0 && index < static_cast<int>(cells.size()) ? cells[static_cast<size_t>(index)] : nullptr;
}

// The distance from a point to the cell's rectangle, 0 inside it. Points beyond the outer cell
// centres are first pulled back by up to `margin`, so a touch just off the board still counts for
// the outer cell. With half a cell being 0.5 and a margin of 0.3, a point 0.7 past the centre is
// treated as 0.4 and lies inside.
float BoardObject::DistanceTo(const BoardCellObject& cell, Vec2 world) const {
    Vec2 first = cells.front()->GetCenterPosition(), last = cells.back()->GetCenterPosition();
    // The first and last cells are opposite corners, but a turned board swaps their vertical
    // order, hence the min and max.
    Vec2 pull = glm::clamp(world, glm::min(first, last), glm::max(first, last)) - world;  // Points to the outer cells.
    Vec2 at = world + glm::clamp(pull, -margin, margin);
    return glm::length(glm::max(glm::abs(at - cell.GetCenterPosition()) - authored.cell / 2.0f, 0.0f));
}

BoardCellObject* BoardObject::PickBoardCell(Vec2 world) const {
    constexpr float Rounding = 0.001f;  // Or a point on a shared edge could miss both cells.
    // On a shared edge the cell with the lower index wins.
    auto found =
        std::ranges::find_if(cells, [&](const BoardCellObject* cell) { return DistanceTo(*cell, world) < Rounding; });
    return found == cells.end() ? nullptr : *found;
}

// Adds the last row and the last column: with a height of 3 and a width of 6, these are indices 2,
// 5, 8 and so on, and 15 to 17.
bool BoardObject::IsFullOutSide(int index) const {
    return IsOutSide(index) || index % Height() == Height() - 1 || index >= (Width() - 1) * Height();
}

bool BoardObject::IsFull() const {
    return std::ranges::none_of(cells, [](const BoardCellObject* cell) { return cell->IsEmpty(); });
}

BoardObject::Place BoardObject::GetUnitCell(int unitId) const {
    const auto* row = Table::PlayerUnit::Get(unitId);
    if (!owner || !row) return {};
    if (!row->IsOnlySingle) {
        for (const PlayerUnit* unit : Player()->GetPlayerUnits(unitId)) {  // Prefer a cell that holds the same unit.
            // The player's units include those on the other board, whose cell indices mean nothing
            // here.
            if (unit->IsHunting != IsHunt()) continue;
            // A full cell gives an empty Place, so the search goes on with the next unit and then
            // with the first empty cell.
            if (Place place = GetUnitCell(unit->CellIndex, unitId)) return place;
        }
    }
    for (BoardCellObject* cell : cells)
        if (cell->IsEmpty()) return {cell->CellIndex, 0, cell};
    return {};
}

BoardObject::Place BoardObject::GetUnitCell(int cellIndex, int unitId) const {
    BoardCellObject* cell = GetBoardCell(cellIndex);
    if (!cell || !cell->HasUnitSlot(unitId)) return {};
    // HasUnitSlot has made sure that fewer than MaxSlotCount units are here, so a free slot
    // exists.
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
        // Each unit fills at most one open entry. For needed ids 5, 5, 9 and three units with id
        // 5, the list becomes -5, -5, 9 and the count is 2. The third unit matches a negated
        // entry, so its cell is marked too, but the amount stays at 2/3.
        auto open = std::ranges::find(needed, unit->UnitId);
        bool useful = open != needed.end() || std::ranges::find(needed, -unit->UnitId) != needed.end();
        if (open != needed.end()) {
            *open = -*open;  // Marks the ingredient as found.
            ++count;
        }
        // Units on the other board count towards the amount but mark no cell. The lookup also
        // keeps the index within `marked`.
        bool here = unit->IsHunting == IsHunt() && GetBoardCell(unit->CellIndex);
        if (useful && here) marked[static_cast<size_t>(unit->CellIndex.Get())] = true;
    }
    float amount = static_cast<float>(count) / static_cast<float>(needed.size());
    for (size_t i = 0; i < cells.size(); ++i) cells[i]->RefreshCombine(marked[i], amount);
}

void BoardObject::HideCombineFlag() {
    for (BoardCellObject* cell : cells) cell->RefreshCombine(false, 0);
}

void BoardObject::ShowFormationFocus(int unitId) {
    const auto* row = Table::PlayerUnit::Get(unitId);
    if (!row) return;
    for (int index : row->BestPositions)
        if (BoardCellObject* cell = GetBoardCell(index)) cell->SetFormationShow(true);
}
void BoardObject::HideFormationFocus() {
    for (BoardCellObject* cell : cells) cell->SetFormationShow(false);
}
void BoardObject::SetHighlight(int index) {
    for (BoardCellObject* cell : cells) cell->SetHighlight(cell->CellIndex == index);
}

void BoardObject::ShowPanels(bool on) {
    for (BoardCellObject* cell : cells) cell->SetActive(on);
    // No cell has the index -1, so this clears every highlight.
    SetHighlight(-1);
    HideFormationFocus();
}

void BoardObject::SetDimd(bool on) { dimd->SetActive(on); }

REGISTER_COMPONENT(BoardObject);
