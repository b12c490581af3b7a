// A scrolling list of any length (mails, chat lines, rankings). Only visible items have a cell; each draws one record.
//     class MailListView final : public LoopScrollView<MailView> {};      REGISTER_SCREEN(MailListView);
//     mails.Refresh(params);  mails.Add(newMail);
// Its node has a RecyclingList. "MailListView": {"templateName": "MailViewSmall"} selects another cell layout.
#pragma once

#include <optional>

#include "Engine/Ui/RecyclingList.h"
#include "Framework/Ui/View.h"

class LoopScrollBase : public ViewBase, public CellSource {
  public:
    RecyclingList& scrollRect = node.GetOrAdd<RecyclingList>();
    int StartIndex = 0;  // The item that is shown first. The list keeps its place when items are added or removed.

    Task<> ScrollToCell(int index, RealSeconds time);  // Completes at once if there is no such item.

    void OnLoad() override { scrollRect.SetSource(*this); }
    void OnAfterHide() override { scrollRect.SetCount(0), scrollRect.Refill(); }

  protected:
    VALUE(std::string, templateName);
    VALUE(Curve, moveCurve);
    // While all cells fit, the viewport shrinks to them, which centres them.
    VALUE(bool, horizontalScrollInNeed);
    VALUE(bool, verticalScrollInNeed);
    std::vector<Ref<ViewBase>> cells;  // In creation order.

    virtual ViewBase& MakeCell() = 0;
    virtual void FillCell(ViewBase& cell, int index) = 0;
    void ShowItems(size_t count, std::optional<int> start = {});  // Scrolls to this item, if any.

  private:
    std::optional<Node::Frame> fullView;  // Read at the first draw, when the layout has placed the list.
    void FitView();
    Node& GetObject(int index) final;
    void ReturnObject(Node& cell) final;
    void ProvideData(Node& cell, int index) final { FillCell(*cell.Get<ViewBase>(), index); }
};

template <class TChildView, class TChildParam = typename TChildView::Param>
class LoopScrollView : public TypedView<LoopScrollBase, ViewKind::View, std::vector<TChildParam>, EmptyParam> {
  public:
    using Params = std::vector<TChildParam>;
    void OnRefresh(const Params& params) override { this->ShowItems(params.size()); }
    void Add(TChildParam param) {  // Also scrolls to the new item.
        this->Data.push_back(std::move(param));
        this->ShowItems(this->Data.size(), static_cast<int>(this->Data.size()) - 1);
    }
    const TChildParam* GetItemParam(int index) const {  // Null if out of range.
        return index >= 0 && index < static_cast<int>(this->Data.size()) ? &this->Data[static_cast<size_t>(index)]
                                                                         : nullptr;
    }
    TChildView* GetViewByIndex(size_t index) const {  // Indexes the visible cells in creation order.
        return index < this->cells.size() ? static_cast<TChildView*>(this->cells[index].Get()) : nullptr;
    }
    template <std::predicate<const TChildView&> F>
    TChildView* GetViewByData(F&& selector) const {  // Searches the visible cells.
        for (const auto& cell : this->cells) {
            if (selector(static_cast<const TChildView&>(*cell))) return static_cast<TChildView*>(cell.Get());
        }
        return nullptr;
    }

  private:
    ViewBase& MakeCell() final {
        return this->Views().template CreateInstance<TChildView>(this->templateName, &this->scrollRect.content);
    }
    void FillCell(ViewBase& cell, int index) final {
        if (auto* param = GetItemParam(index)) static_cast<TChildView&>(cell).Refresh(*param);
    }
};
