// Base class of everything that is drawn: images, labels, sprites, particles.
#pragma once

#include "Engine/Draw/Painter.h"
#include "Engine/Scene/Node.h"

// Parameters that change how a sprite is drawn. A material may be shared, or be one graphic's own copy.
//     _Gray            0 to 1: fades the colours to grey
//     _HitEffectBlend  0 to 1: fades the colours to white, or to _HitEffectColor
//     _OutlineAlpha    the opacity of an outline in _OutlineColor
//     _Amount          0 to 1: this fraction, from the bottom, is in colour and the rest is grey
//     _RingRadius      the fraction of its size at which it is drawn
struct Material {
    static constexpr std::string_view Endings[] = {".material"};  // {"floats": {"_Gray": 1}, "colors": {}}
    static std::shared_ptr<Material> Decode(std::string_view json, std::string_view address);

    std::string name;
    OrderedMap<std::string, float> floats;
    OrderedMap<std::string, Color> colors;

    float Float(const std::string& key, float otherwise = 0) const {
        return floats.Get(key) ? *floats.Get(key) : otherwise;
    }
    Color Tone(const std::string& key) const { return colors.Get(key) ? *colors.Get(key) : Color(); }
};

// Draw order: by layer, then order, then depth (far first), then position in the tree.
struct Sorting {
    std::string layer = "Default";
    int order = 0;
    static int LayerIndex(std::string_view name);           // unknown ones count as "Default"
    static void SetLayers(std::vector<std::string> names);  // from back to front
};

class Graphic : public Component {
  public:
    Color color;
    bool catchesHits = true;             // whether it receives pointer input
    std::shared_ptr<Material> material;  // optional

    virtual void Draw(Painter& painter) = 0;
    virtual Rect Bounds() const { return node.LocalRect(); }       // the area for hit tests
    virtual Vec2 PreferredSize() const { return node.Size(); }     // for layout groups
    virtual const Sorting* OwnSorting() const { return nullptr; }  // set for world graphics; UI follows the tree
    virtual bool IsOpaque() const { return false; }                // whether it hides all that is behind its bounds

  protected:
    // Draws with this graphic's material.
    void DrawPicture(Painter& painter, const Picture& picture, Rect target, bool flipX = false) const;
};

// A sprite in the world, drawn at its own size and centred on its node.
class Sprite : public Graphic {
  public:
    struct Authored {
        std::string picture;
        Color color;
        Sorting sorting;
        std::optional<Vec2> size;  // in world units
        bool flipX = false;
    };
    Sprite() { catchesHits = false; }
    void Apply(const Authored& authored);

    std::shared_ptr<Picture> picture;
    Sorting sorting;
    std::optional<Vec2> size;
    bool flipX = false;

    void Draw(Painter& painter) override;
    Rect Bounds() const override;
    const Sorting* OwnSorting() const override { return &sorting; }
};

// Sorts all sprites below it as one unit.
class SortingGroup : public Component {
  public:
    struct Authored {
        Sorting sorting;
        bool atRoot = false, inTree = false;
    };
    void Apply(const Authored& authored) {
        sorting = authored.sorting, atRoot = authored.atRoot, inTree = authored.inTree;
    }
    Sorting sorting;
    bool atRoot = false;  // sorted at the top level, ignoring enclosing groups
    bool inTree = false;  // on a canvas, sorted by tree position like an image
};

// Opacity, interactivity and hit testing of a subtree. The three are independent: opacity 0 alone still catches hits.
class TransparencyGroup : public Component {
  public:
    struct Authored {
        float opacity = 1;
        bool interactable = true, catchesHits = true;
    };
    void Apply(const Authored& a) { opacity = a.opacity, interactable = a.interactable, catchesHits = a.catchesHits; }
    float opacity = 1;
    bool interactable = true;
    bool catchesHits = true;
    bool hidden = false;  // neither drawn nor hit, whatever an animation does to the opacity
};

// Clips its subtree to the node's rectangle.
class Mask : public Component {};
