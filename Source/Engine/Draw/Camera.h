// An orthographic camera, centred on its node's position.
#pragma once

#include "Engine/Scene/Node.h"

class Camera : public Component {
  public:
    struct Authored {
        float size = 9.6f;
        bool main = true;
        Color background{0, 0, 0, 1};
        Rect viewport{{0, 0}, {1, 1}};
        std::vector<std::string> layers;
        int order = 0;
    };
    void Apply(const Authored& authored);

    float size = 9.6f;  // half the view's height, in world units
    bool main = true;
    Color background{0, 0, 0, 1};
    Rect viewport{{0, 0}, {1, 1}};    // the fraction of the screen that it fills
    std::vector<std::string> layers;  // empty: all
    int order = 0;                    // higher orders draw on top

    // Screen points are pixels from the bottom left corner.
    Vec2 ToWorld(Vec2 screen) const;
    Vec2 ToScreen(Vec2 world) const;
    Vec2 ToViewport(Vec2 world) const;  // 0 to 1 across the view
    Vec2 WorldSize() const;

    Affine ToPixels() const;  // world to render pixels, which count from the top left
    Rect PixelArea() const;   // the viewport in render pixels

    static std::vector<Camera*> All();  // the running cameras, in drawing order

    void OnEnable() override;
    void OnDisable() override;
};
