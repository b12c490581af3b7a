/*
 * Shows a list through a RecyclingList, which gets its cells from GetObject() and returns them to
 * ReturnObject(). ShowItems() sets the count, then scrolls to an item or redraws in place.
 */
#include "Framework/Ui/LoopScrollView.h"

void LoopScrollBase::ShowItems(size_t count, std::optional<int> start) {
    // With an unchanged count the cells are only redrawn, and `start` isn't used.
    if (static_cast<int>(count) == scrollRect.Count()) return scrollRect.RefreshCells();
    if (scrollRect.Count() == 0 && !start) start = StartIndex;
    bool shrinks = horizontalScrollInNeed || verticalScrollInNeed;
    if (!fullView) fullView = scrollRect.viewport.GetFrame();
    // Undoes an earlier FitView() first, so that the cells are laid out against the full view.
    if (shrinks) scrollRect.viewport.SetFrame(*fullView);
    scrollRect.SetCount(static_cast<int>(count));
    start ? scrollRect.Refill(*start) : scrollRect.RefreshCells();
    if (shrinks) FitView();
}

void LoopScrollBase::FitView() {
    Vec2 view = scrollRect.viewport.Size(), fitted = glm::min(view, scrollRect.content.Size());
    // A view 500 high with content of 300 shrinks to 300; with content of 900 it stays at 500.
    scrollRect.viewport.SetSize({horizontalScrollInNeed ? fitted.x : view.x, verticalScrollInNeed ? fitted.y : view.y});
}

Task<> LoopScrollBase::ScrollToCell(int index, RealSeconds time) {
    if (index >= 0 && index < scrollRect.Count()) co_await scrollRect.ScrollTo(index, time, moveCurve);
}

Node& LoopScrollBase::GetObject(int) { return cells.emplace_back(MakeCell())->node; }

void LoopScrollBase::ReturnObject(Node& node) {
    Ref<ViewBase> cell = node.Get<ViewBase>();
    std::erase(cells, cell);
    if (Host())
        Views().Release(*cell);
    else
        cell->Show(false);  // The scene is being destroyed, and its factory with it.
}
