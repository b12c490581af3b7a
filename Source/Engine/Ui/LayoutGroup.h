// Automatic layout: rows, columns and grids that place their children, and a fitter that sizes a node to its content.
//     "Column": {"spacing": 12, "padding": [20, 20, 20, 40], "align": "top", "stretch": "Across"}
// Children keep their size unless they are stretched; inactive ones take no space. Children are placed again only when
// one of them or the group has changed, so an animation can move them in between.
#pragma once

#include "Engine/Scene/Arranger.h"
#include "Engine/Scene/Layout.h"

class LayoutGroup : public Arranger {
  public:
    struct Padding {
        float left = 0, top = 0, right = 0, bottom = 0;
    };
    using AuthoredPadding = std::variant<float, std::array<float, 4>>;  // all sides, or left, top, right, bottom

    Padding padding;
    LayoutAnchor align;  // aligns the children inside a larger node

    Vec2 ContentSize() const;         // the space that the children need, including padding
    void Rebuild() { stale = true; }  // forces a layout in this frame

    bool Arrange() override;
    void OnEnable() override;

  protected:
    struct Place {
        Node* node;
        Rect area;  // relative to the top left corner of the available space, y down
        bool operator==(const Place&) const = default;
    };
    static constexpr LayoutAnchor Top{{0.5f, 1}, {0.5f, 1}};
    void Take(const AuthoredPadding& authored, const std::optional<LayoutAnchor>& anchor);
    // Takes the children with their sizes and fills in their positions. Returns the space that they need.
    virtual Vec2 Lay(std::vector<Place>& places, Vec2 available) const = 0;

  private:
    std::vector<Place> Children() const;

    std::vector<Place> last;
    uint32_t lastFamily = 0;
    bool stale = true;
};

// Base class of Row and Column.
class LineGroup : public LayoutGroup {
  public:
    // Across: children fill a row's height or a column's width. Both: they also share its length evenly.
    enum class Stretch : uint8_t { None, Across, Both };
    struct Authored {
        float spacing = 0;
        AuthoredPadding padding;
        std::optional<LayoutAnchor> align;
        Stretch stretch = Stretch::None;
    };
    void Apply(const Authored& authored);

    float spacing = 0;
    Stretch stretch = Stretch::None;

  protected:
    explicit LineGroup(int along) : along(along) {}
    Vec2 Lay(std::vector<Place>& places, Vec2 available) const override;

  private:
    const int along;  // the main axis; 0 is x
};

class Row : public LineGroup {
  public:
    Row() : LineGroup(0) {}
};

class Column : public LineGroup {
  public:
    Column() : LineGroup(1) { align = Top; }
};

// Cells of one size, row by row.
class Grid : public LayoutGroup {
  public:
    struct Authored {
        Vec2 cell{100, 100};
        Vec2 spacing{0, 0};
        int columns = 0;
        AuthoredPadding padding;
        std::optional<LayoutAnchor> align;
    };
    Grid() { align = Top; }
    void Apply(const Authored& authored);

    Vec2 cell{100, 100};
    Vec2 spacing{0, 0};
    int columns = 0;  // 0: as many as fit

    int Columns() const;  // the current number of columns

  protected:
    Vec2 Lay(std::vector<Place>& places, Vec2 available) const override;
};

// Sizes its node to its content: the children of its group, its text or its picture.
class SizeFitter : public Arranger {
  public:
    struct Authored {
        bool width = false, height = false;
    };
    void Apply(const Authored& authored) { width = authored.width, height = authored.height; }
    bool width = false, height = false;

    bool Arrange() override;
};
