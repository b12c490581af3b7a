// A grid of cells that each hold up to three units of one type. Every player has a main board and a hunt board. Units
// store their own cell index; the board only finds free slots and shows hints on its cells.
#pragma once

#include <vector>

#include "Engine/Scene/Node.h"
#include "Simulation/NetObject.h"

class BoardCellPicker;
class BoardObject;
class CellPickCursorObject;
class NetPlayer;
class PlayerUnit;

class BoardCellObject final : public Component {  // The root of "GameMode/Cell". Hints are named children.
  public:
    static constexpr int MaxSlotCount = 3;

    int CellIndex = 0;
    BoardObject* Board = nullptr;
    bool IsDownLock = false, IsUpLock = false;  // Set by tutorials: no drag may start, or end, on this cell.

    std::vector<PlayerUnit*> GetUnits() const;
    PlayerUnit* GetUnit() const;  // The first unit, or null.
    int GetCount() const { return static_cast<int>(GetUnits().size()); }
    bool IsFull() const { return GetCount() >= MaxSlotCount; }
    bool CanMerge() const;  // True if it is full, and of a grade that can still be merged.
    bool IsEmpty() const { return GetUnit() == nullptr; }
    bool HasUnitSlot(int unitId) const;  // True if a unit of this type can be added.
    int GetSlotIndex() const;            // The first free slot, or -1.
    Vec3 GetSlotOffset(int slot, bool isSpawn) const { return GetSlotOffset(slot, GetCount(), isSpawn); }
    // The slot's offset from the centre, with random jitter. `isSpawn` counts a unit that is about to arrive.
    static Vec3 GetSlotOffset(int slot, int count, bool isSpawn);
    Vec2 GetCenterPosition() const { return node.WorldPosition(); }

    void SetActive(bool on) { Hint("panel", on); }  // The panel is shown during a drag.
    void SetHighlight(bool on) { Hint("highlight", on); }
    void SetFormationShow(bool on) { Hint("formation", on); }
    void RefreshCombine(bool show, float amount);  // `amount` is the owned fraction of the pinned myth recipe.

    struct Authored {};
    void Apply(const Authored&) {}

  private:
    void Hint(std::string_view name, bool on);
};

class BoardObject final : public Component {
  public:
    struct Authored {
        bool hunt = false;
        int columns = 6, rows = 3;  // Cells are numbered column by column.
        Vec2 cell{1.6f, 1.2f};
        bool turned = false;      // Puts the first row at the bottom, for the other player's mirrored board.
        float dragMargin = 0.6f;  // A drag this far outside the board still picks the outer cells.
    };
    BoardObject();
    ~BoardObject() override;
    void Apply(const Authored& value) { authored = value; }
    void OnCreate() override;

    int BoardIndex = 0;  // 0 is the local player's board.
    bool IsHunt() const { return authored.hunt; }
    void Initialize(NetPlayer& player);  // Sets the owner.
    NetPlayer* Player() const;
    BoardCellPicker& Picker() const { return *picker; }
    CellPickCursorObject& PickCursor() const { return *cursor; }

    const std::vector<BoardCellObject*>& GetAllBoardCell() const { return cells; }
    BoardCellObject* GetBoardCell(int index) const;                   // Null if the index is out of range.
    BoardCellObject* PickBoardCell(Vec2 world) const;                 // On a shared edge, the lower index wins.
    float DistanceTo(const BoardCellObject& cell, Vec2 world) const;  // To its pickable area; 0 inside.
    void ApplyCellMap() { margin = 0; }
    void ApplyDragCellMap() { margin = authored.dragMargin; }
    bool IsFull() const;  // True if no cell is empty.
    int Width() const { return authored.columns; }
    int Height() const { return authored.rows; }
    // True for the two edges that monsters pass first.
    bool IsOutSide(int index) const { return index < Height() || index % Height() == 0; }
    bool IsFullOutSide(int index) const;  // True for all four edges.

    struct Place {
        int cell = -1, slot = -1;
        BoardCellObject* object = nullptr;
        explicit operator bool() const { return object != nullptr; }
    };
    Place GetUnitCell(int unitId) const;  // A free slot beside units of this type, or else the first empty cell.
    Place GetUnitCell(int cellIndex, int unitId) const;

    void RefreshMyBoard();  // Marks the cells that hold ingredients of the pinned myth recipe.
    void HideCombineFlag();
    void ShowFormationFocus(int unitId);  // Marks the recommended cells for this unit.
    void HideFormationFocus();
    void SetHighlight(int cellIndex);  // -1 clears the highlight.
    void Show() { ShowPanels(true); }  // Shows the cell panels and clears the hints.
    void Hide() { ShowPanels(false); }
    void SetDimd(bool on);

  private:
    void ShowPanels(bool on);

    Authored authored;
    Ref<Behaviour> owner;
    Own<BoardCellPicker> picker;
    CellPickCursorObject* cursor = nullptr;
    Node* dimd = nullptr;
    float margin = 0;
    std::vector<BoardCellObject*> cells;
};
