// The cells on which a player's units stand, up to three of a kind in each: his board, and his part of the hunt. Which
// units stand where is their own state; the board only answers where one may go, and shows hints on its cells.
#pragma once

#include <vector>

#include "Engine/Scene/Node.h"
#include "Simulation/NetObject.h"

class BoardCellPicker;
class BoardObject;
class CellPickCursorObject;
class NetPlayer;
class PlayerUnit;

class BoardCellObject final : public Component {  // on "GameMode/Cell"; its hints are children, found by name
  public:
    static constexpr int MaxSlotCount = 3;

    int CellIndex = 0;
    BoardObject* Board = nullptr;
    bool IsDownLock = false, IsUpLock = false;  // a tutorial lets nobody take from it, or put on it

    std::vector<PlayerUnit*> GetUnits() const;
    PlayerUnit* GetUnit() const;  // the first one, or null
    int GetCount() const { return static_cast<int>(GetUnits().size()); }
    bool IsFull() const { return GetCount() >= MaxSlotCount; }
    bool IsEmpty() const { return GetUnit() == nullptr; }
    bool HasUnitSlot(int unitId) const;  // whether one of that kind may join
    int GetSlotIndex() const;            // the first free one; -1: none
    Vec3 GetSlotOffset(int slot, bool isSpawn) const { return GetSlotOffset(slot, GetCount(), isSpawn); }
    static Vec3 GetSlotOffset(int slot, int count, bool isSpawn);  // never quite the same; isSpawn: one more is to come
    Vec2 GetCenterPosition() const { return node.WorldPosition(); }

    void SetActive(bool on) { Hint("panel", on); }  // while something is being dragged over its board
    void SetHighlight(bool on) { Hint("highlight", on); }
    void SetFormationShow(bool on) { Hint("formation", on); }
    void RefreshCombine(bool show, float amount);  // how much of the wanted recipe is there; 1: all

    struct Authored {};
    void Apply(const Authored&) {}

  private:
    void Hint(std::string_view name, bool on);
};

class BoardObject final : public Component {
  public:
    struct Authored {
        bool hunt = false;
        int columns = 6, rows = 3;  // cells are numbered by column, then by row
        Vec2 cell{1.6f, 1.2f};
        bool turned = false;      // the first row is at the bottom: the other player sits opposite
        float dragMargin = 0.6f;  // so far beyond its edge a dragging finger is still on the outer cells
    };
    BoardObject();
    ~BoardObject() override;
    void Apply(const Authored& value) { authored = value; }
    void OnCreate() override;

    int BoardIndex = 0;  // 0: of the player before the screen
    bool IsHunt() const { return authored.hunt; }
    void Initialize(NetPlayer& player);  // whose it is
    NetPlayer* Player() const;
    BoardCellPicker& Picker() const { return *picker; }
    CellPickCursorObject& PickCursor() const { return *cursor; }

    const std::vector<BoardCellObject*>& GetAllBoardCell() const { return cells; }
    BoardCellObject* GetBoardCell(int index) const;    // null outside
    BoardCellObject* PickBoardCell(Vec2 world) const;  // on a common edge the earlier one
    void ApplyCellMap() { margin = 0; }
    void ApplyDragCellMap() { margin = authored.dragMargin; }
    bool IsFull() const;  // something stands on every cell
    int Width() const { return authored.columns; }
    int Height() const { return authored.rows; }
    bool IsOutSide(int index) const { return index < Height() || index % Height() == 0; }  // where monsters pass first
    bool IsFullOutSide(int index) const;                                                   // at any edge

    struct Place {
        int cell = -1, slot = -1;
        BoardCellObject* object = nullptr;
        explicit operator bool() const { return object != nullptr; }
    };
    Place GetUnitCell(int unitId) const;  // with its kind if there is room, else the first empty cell
    Place GetUnitCell(int cellIndex, int unitId) const;

    void RefreshMyBoard();  // marks what the wanted recipe would take
    void HideCombineFlag();
    void ShowFormationFocus(int unitId);  // where such a unit is best
    void HideFormationFocus();
    void SetHighlight(int cellIndex);  // -1: none
    void Show() { ShowPanels(true); }  // the cells' panels, without any hints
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
