#include "Framework/Ui/LoopScrollView.h"

void LoopScrollBase::ShowItems(size_t count, int start) {
    if (static_cast<int>(count) == scrollRect.Count()) return scrollRect.RefreshCells();
    scrollRect.SetCount(static_cast<int>(count));
    scrollRect.Refill(start);
}

Task<> LoopScrollBase::ScrollToCell(int index, RealSeconds time) {
    if (index >= 0 && index < scrollRect.Count()) co_await scrollRect.ScrollTo(index, time, moveCurve);
}

Node& LoopScrollBase::GetObject(int) { return cells.emplace_back(MakeCell())->node; }

void LoopScrollBase::ReturnObject(Node& node) {
    Ref<ViewBase> cell = node.Get<ViewBase>();
    std::erase(cells, cell);
    Views().Release(*cell);
}
