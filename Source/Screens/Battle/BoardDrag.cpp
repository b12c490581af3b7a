#include "Screens/Battle/BoardDrag.h"

#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Units/PlayerUnit.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "Framework/Extensions.h"
#include "OutGame/SettingController.h"
#include "Screens/Battle/InteractionView.h"

REGISTER_COMPONENT(BoardDrag);

constexpr float DragStart = 0.5f;  // so far from the cell's middle a press becomes a drag

static BoardCellObject* CellAt(Vec2 at) {
    auto* match = InGameController::Instance();
    if (!match || !match->IsStarted) return nullptr;
    for (const BoardObject* board : match->Map().Boards()) if (auto* cell = board->PickBoardCell(at)) return cell;
    return nullptr;
}

static bool IsOwn(const BoardCellObject& cell) { return cell.Board == PlayerContainer::LocalBoard(); }

// While a tutorial covers the page, presses are taken where it leaves the board free.
void BoardDrag::OnUpdate() {
    if (!TutorialController::Instance().lock && !std::exchange(locked, false)) return;
    locked = TutorialController::Instance().lock;
    auto& pointer = Service<Pointer>();
    if (pointer.WentDown() && !pointer.Last().hit) Press(pointer.World());
    if (from && pointer.Held()) Drag(pointer.World());
    if (from && pointer.WentUp()) Release(pointer.World());
}

void BoardDrag::Press(Vec2 at) {
    End();
    Screens().Select(nullptr);
    BoardCellObject* cell = CellAt(at);
    if (!cell || cell->IsDownLock || cell->IsEmpty()) return;
    from = over = cell;
    if (IsOwn(*cell) && !SettingController::IsCloseFormation()) cell->Board->ShowFormationFocus(cell->GetUnit()->UnitId);
}

void BoardDrag::Drag(Vec2 at) {
    if (!from || !IsOwn(*from)) return;
    if (BoardCellObject* cell = CellAt(at); cell && IsOwn(*cell) && over != cell) {
        over->SetHighlight(false);
        cell->SetHighlight(true);
        over = cell;
    }
    auto units = from->GetUnits();
    bool away = glm::distance(at, from->GetCenterPosition()) > DragStart;
    bool free = !units.empty() && std::ranges::all_of(units, [](const PlayerUnit* unit) { return unit->CanMove(); });
    if (!free) return;
    ShowCursor(away ? over->GetCenterPosition() : at, away);
    auto& interaction = CanvasRoot::Instance()->Get<InteractionView>();
    if (away && !interaction.IsShow()) interaction.Show({.BoardCell = from, .IsAttackRangeOnly = true});
}

void BoardDrag::Release(Vec2 at) {
    Ref<BoardCellObject> start = from, last = over;
    End();
    if (!start) return;
    BoardCellObject* target = CellAt(at);
    if (!target || target->IsUpLock || target->Board != start->Board) target = last.Get();
    if (target == start.Get()) return Screens().Select(target);
    if (!IsOwn(*start) || start->IsEmpty()) return;
    BoardController::MoveAndSwap(*start, *target);
    auto& interaction = CanvasRoot::Instance()->Get<InteractionView>();
    if (interaction.IsShow()) interaction.Edit([&](InteractionParam& param) { param.BoardCell = target; });
}

void BoardDrag::ForceUp() { End(); }

void BoardDrag::End() {
    if (over) over->SetHighlight(false);
    if (from) from->Board->HideFormationFocus();
    if (cursor) cursor->SetActive(false);
    from = over = nullptr;
}

void BoardDrag::ShowCursor(Vec2 at, bool onCell) {
    if (!cursor) cursor = Build("GameMode/Cursor", Service<Stage>().Root());
    Vec2 start = from->GetCenterPosition();
    cursor->SetActive(true);
    cursor->SetWorldPosition(start);
    Node &line = *cursor->Find("line"), &mark = *cursor->Find("mark");
    line.SetWidth(glm::distance(start, at));
    LookAt2D(line, at - start);
    mark.SetWorldPosition(at);
    mark.SetActive(onCell);
}
