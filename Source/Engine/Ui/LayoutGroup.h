// Rows, columns and grids that place their children, and nodes that take the size of what they hold.
//     "Column": {"spacing": 12, "padding": [20, 20, 20, 40], "align": "top", "stretch": "Across"}
// Children keep their size unless they are stretched; inactive ones take no place. Children are placed when one of
// them, or the group, has changed: what an animation moves in between stays there.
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
    LayoutAnchor align;  // where the children stand in a larger node

    Vec2 ContentSize() const;         // what the children need, padding included
    void Rebuild() { stale = true; }  // places them anew in this frame's layout, though nothing has changed

    bool Arrange() override;
    void OnEnable() override;

  protected:
    struct Place {
        Node* node;
        Rect area;  // from the upper left corner of the room, y downwards
        bool operator==(const Place&) const = default;
    };
    static constexpr LayoutAnchor Top{{0.5f, 1}, {0.5f, 1}};
    void Take(const AuthoredPadding& authored, const std::optional<LayoutAnchor>& anchor);
    // Gets the children with their sizes and gives them their places; returns what they need.
    virtual Vec2 Lay(std::vector<Place>& places, Vec2 room) const = 0;

  private:
    std::vector<Place> Children() const;

    std::vector<Place> last;
    uint32_t lastFamily = 0;
    bool stale = true;
};

// What rows and columns share.
class LineGroup : public LayoutGroup {
  public:
    // Across: children are as high as a row, as wide as a column. Both: they share its length evenly, too.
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
    Vec2 Lay(std::vector<Place>& places, Vec2 room) const override;

  private:
    const int along;  // 0: x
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

    int Columns() const;  // as many as there are now

  protected:
    Vec2 Lay(std::vector<Place>& places, Vec2 room) const override;
};

// Makes its node as large as what it shows: its children in a group, its text, or its picture.
class SizeFitter : public Arranger {
  public:
    struct Authored {
        bool width = false, height = false;
    };
    void Apply(const Authored& authored) { width = authored.width, height = authored.height; }
    bool width = false, height = false;

    bool Arrange() override;
};
