// A picture, or a plain colour, that fills its node's rectangle.
#pragma once

#include "Engine/Draw/Graphic.h"
#include "Engine/Task.h"

class Image : public Graphic {
  public:
    // Which way a part of it is shown: from the left, from below, or clockwise from above.
    enum class Fill : uint8_t { All, Horizontal, Vertical, Radial };
    struct Authored {
        std::string picture;
        Color color;
        Fill fill = Fill::All;
        float amount = 1;
        bool keepAspect = false, catchesHits = true;
        std::string material;
    };
    void Apply(const Authored& authored);

    void Load(std::string_view address);  // shows that picture; nothing at all without an address

    std::shared_ptr<Picture> picture;  // none: a plain colour
    Fill fill = Fill::All;
    float amount = 1;  // how much of it is shown, 0 to 1
    bool keepAspect = false;

    void Draw(Painter& painter) override;
    Vec2 PreferredSize() const override { return picture ? picture->Size() : node.Size(); }
};

// Loads the pictures of a layout, a few in each frame, so that building it afterwards holds nothing up.
Task<> LoadPictures(std::string layout);
