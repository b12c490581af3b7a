// The base of all that can be seen: images, labels, sprites, particles.
#pragma once

#include "Engine/Draw/Painter.h"
#include "Engine/Scene/Node.h"

// Values that change how a picture is drawn. Shared by many, or a graphic's own copy.
//     _Gray            0 to 1: its colours fade to grey
//     _HitEffectBlend  0 to 1: its colours fade to white, or to _HitEffectColor
//     _OutlineAlpha    a line of _OutlineColor around it
//     _Amount          0 to 1: this much of it, from below, has its colours, the rest is grey
//     _RingRadius      the part of its size at which it is shown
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

// Where something stands among all that is drawn: by layer, then order, then depth (far first), then place in the tree.
struct Sorting {
    std::string layer = "Default";
    int order = 0;
    static int LayerIndex(std::string_view name);           // unknown ones count as "Default"
    static void SetLayers(std::vector<std::string> names);  // from back to front
};

class Graphic : public Component {
  public:
    Color color;
    bool catchesHits = true;             // whether a pointer over it reaches it
    std::shared_ptr<Material> material;  // none: drawn as it is

    virtual void Draw(Painter& painter) = 0;
    virtual Rect Bounds() const { return node.LocalRect(); }       // what a pointer must hit
    virtual Vec2 PreferredSize() const { return node.Size(); }     // for layout groups
    virtual const Sorting* OwnSorting() const { return nullptr; }  // of things in the world; others follow the tree

  protected:
    // with its material
    void DrawPicture(Painter& painter, const Picture& picture, Rect target, bool flipX = false) const;
};

// In the world: a picture at its own size, whose pivot is its centre.
class Sprite : public Graphic {
  public:
    struct Authored {
        std::string picture;
        Color color;
        Sorting sorting;
        std::optional<Vec2> size;  // in world units
        bool flipX = false;
    };
    Sprite() { catchesHits = false; }  // the battlefield is no interface
    void Apply(const Authored& authored);

    std::shared_ptr<Picture> picture;
    Sorting sorting;
    std::optional<Vec2> size;
    bool flipX = false;

    void Draw(Painter& painter) override;
    Rect Bounds() const override;
    const Sorting* OwnSorting() const override { return &sorting; }
};

// All sprites below it are drawn together, as if they were one.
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
    bool atRoot = false;  // stands beside the groups above it, not in them
    bool inTree = false;  // on a canvas: stands where it is in the tree, as an image does
};

// Opacity, reaction and reach of everything below it. Three separate switches: opacity 0 alone still catches hits.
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
    bool hidden = false;  // neither seen nor hit, whatever an animation does to its opacity
};

// Cuts off what reaches beyond the node's rectangle.
class Mask : public Component {};
