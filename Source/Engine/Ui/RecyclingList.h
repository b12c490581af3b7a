// A virtualised list: it has cells only for the items in view. Its owner sets the item count and supplies, fills and
// takes back the cells:
//     list.SetSource(*this);   list.SetCount(mails.size());   list.Refill();
// The layout group on its content places the cells (by default a column or a row; a grid scrolls vertically). Cells may
// differ in size, and may change size when they are filled.
#pragma once

#include "Engine/Motion/Curve.h"
#include "Engine/Ui/LayoutGroup.h"
#include "Engine/Ui/ScrollArea.h"

class CellSource {
  public:
    virtual Node& GetObject(int index) = 0;     // supplies a cell for this item; the list reparents it
    virtual void ReturnObject(Node& cell) = 0;  // the cell has left the view; remove it from the content
    virtual void ProvideData(Node& cell, int index) = 0;

  protected:
    ~CellSource() = default;
};

class RecyclingList : public ScrollArea {
  public:
    template <class T>
        requires std::derived_from<T, Object> && std::derived_from<T, CellSource>
    void SetSource(T& value) {
        source = &value, sourceLife = value;
    }

    int Count() const { return count; }
    void SetCount(int items);  // a negative count is endless in both directions
    // Rebuilds the cells from this item on, or from an earlier one if too few follow. After a refill at the last item,
    // the end stays in view while cells change size, until the list is scrolled.
    void Refill(int start = 0);
    void RefreshCells();  // fills all current cells again; after SetCount() the list keeps its place

    // Scrolls this item to the start of the view. Cancelled by the player's scrolling and by the next call.
    Task<> ScrollTo(int index, RealSeconds time, Curve curve = {});

    // 0 shows the first item and 1 the last. Values in between are estimates if cells differ in size.
    Vec2 Position() const override { return {PartOn(X), PartOn(Y)}; }
    void SetPosition(Vec2 position) override { SetPart(Along(), position[Along()]); }

    void OnCreate() override;
    bool Arrange() override;

  private:
    struct Cell {
        int index;
        Ref<Node> node;
    };
    struct Hidden {
        float before, after;
    };  // the estimated length of the content outside the view

    int Along() const { return vertical ? Y : X; }
    bool HasMore(bool atEnd) const override;
    float PartOn(int axis) const override;
    float ShownOn(int axis) const override;
    void SetPart(int axis, float part) override;
    void OnDragBegin() override;

    Hidden Estimate() const;
    float LineLength() const;             // the average
    float Start(const Node& cell) const;  // its offset from the start of the view
    size_t FirstInView() const;

    void Give(size_t from, size_t to);  // returns cells to the source
    void Take(int from);                // adds one line of cells, before or after the others
    void Measure();
    void Keep(size_t cell, const std::function<void()>& change);  // applies a change without moving this cell on screen
    void Fill();                                                  // adds and removes lines to just cover the view
    void Settle();                                                // clamps the content after a change that is no drag
    void ShowLine(float line);                                    // puts this line at the start of the view
    Task<> Scroll(int index, RealSeconds time, Curve curve);

    CellSource* source = nullptr;
    Ref<Object> sourceLife;
    LayoutGroup* group = nullptr;
    int count = 0;
    int across = 1;  // cells per line
    std::vector<Cell> cells;
    bool atEnd = false;
    Task<> scrolling;
};
