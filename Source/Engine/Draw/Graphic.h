// The base of all that can be seen: images, labels, sprites, particles.
#pragma once

#include "Engine/Draw/Painter.h"
#include "Engine/Scene/Node.h"

// Values that change how a graphic is drawn, as far as a 2D renderer can. Shared by many, or a graphic's own copy.
struct Material {
    std::string name;
    OrderedMap<std::string, float> floats;
    OrderedMap<std::string, Color> colors;

    float Float(const std::string& key) const { const float* value = floats.Get(key); return value ? *value : 0; }
};

class Graphic : public Component {
  public:
    Color color;
    bool catchesHits = true;             // whether a pointer over it reaches it
    std::shared_ptr<Material> material;  // none: drawn as it is

    virtual void Draw(Painter& painter) = 0;
    virtual Rect Bounds() const { return node.LocalRect(); }    // what is hit, and what can be left out of a frame
    virtual Vec2 PreferredSize() const { return node.Size(); }  // for layout groups
};

// Where something stands among all that is drawn: by layer, then order, then depth (far first), then place in the tree.
struct Sorting {
    std::string layer = "Default";
    int order = 0;
    static int LayerIndex(std::string_view name);           // unknown ones count as "Default"
    static void SetLayers(std::vector<std::string> names);  // from back to front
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
};

// All sprites below it are drawn together, as if they were one.
class SortingGroup : public Component {
  public:
    struct Authored { Sorting sorting; };
    void Apply(const Authored& authored) { sorting = authored.sorting; }
    Sorting sorting;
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
};

// Cuts off what reaches beyond the node's rectangle.
class Mask : public Component {};
