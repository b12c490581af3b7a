// A picture, or a plain colour, that fills its node's rectangle.
#pragma once

#include "Engine/Draw/Graphic.h"
#include "Engine/Task.h"

class Image : public Graphic {
  public:
    // The direction in which a partial image is filled: from the left, from the bottom, or clockwise from the top.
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

    void Load(std::string_view address);  // an empty address shows nothing

    std::shared_ptr<Picture> picture;  // null draws a plain colour
    Fill fill = Fill::All;
    float amount = 1;  // the filled fraction, 0 to 1
    bool keepAspect = false;

    void Draw(Painter& painter) override;
    bool IsOpaque() const override;
    Vec2 PreferredSize() const override { return picture ? picture->Size() : node.Size(); }
};

// Preloads a layout's pictures. They are painted when they are first drawn, or earlier by Texture::PaintAhead().
Task<std::vector<std::shared_ptr<Picture>>> LoadPictures(std::string layout);
// Also paints them, a few per frame, so that instantiating the layout next causes no hitch.
Task<> PaintPictures(std::string layout);
