// A list of any length that has cells only for what is in view. Who shows it says how many items there are, and gives,
// fills and takes back the cells:
//     list.SetSource(*this);   list.SetCount(mails.size());   list.Refill();
// The group on its content places the cells (a column or a row unless there is one; a grid scrolls up and down). Cells
// may differ in size, and change it when they are filled.
#pragma once

#include "Engine/Motion/Curve.h"
#include "Engine/Ui/LayoutGroup.h"
#include "Engine/Ui/ScrollArea.h"

class CellSource {
  public:
    virtual Node& GetObject(int index) = 0;     // a cell for this item; it will stand in the list's content
    virtual void ReturnObject(Node& cell) = 0;  // out of view: take it away from there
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
    void SetCount(int items);  // below 0: endless, both ways
    // new cells, beginning with this item, or earlier when too few follow. After the last item's
    void Refill(int start = 0);
    // refill the end stays in view, though cells change their size, until somebody scrolls
    void RefreshCells();  // fills all cells anew

    // Brings this item to the start of the view. Cancelled when the player scrolls, and by the next one.
    Task<> ScrollTo(int index, RealSeconds time, Curve curve = {});

    // 0: the first item is at its start; 1: the last one is in view. In between an estimate, where cells differ in
    // size.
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
    };  // how long what is out of view must be

    int Along() const { return vertical ? Y : X; }
    bool HasMore(bool atEnd) const override;
    float PartOn(int axis) const override;
    float ShownOn(int axis) const override;
    void SetPart(int axis, float part) override;
    void Taken() override;

    Hidden Estimate() const;
    float LineLength() const;             // on average
    float Start(const Node& cell) const;  // from the start of the view
    size_t FirstInView() const;

    void Give(size_t from, size_t to);  // back to the source
    void Take(int from);                // one line, before or after the others
    void Measure();
    void Keep(size_t cell, const std::function<void()>& change);  // this cell stays where it is seen
    void Fill();                                                  // as many lines as the view shows, and no more
    void Settle();                                                // after a change that nobody drags
    void ShowLine(float line);                                    // at the start of the view
    Task<> Scroll(int index, RealSeconds time, Curve curve);

    CellSource* source = nullptr;
    Ref<Object> sourceLife;
    LayoutGroup* group = nullptr;
    int count = 0;
    int across = 1;  // cells in a line
    std::vector<Cell> cells;
    bool atEnd = false;
    Task<> scrolling;
};
