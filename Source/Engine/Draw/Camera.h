// Looks at the world from straight above. Its node's position is the middle of what it sees.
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

    float size = 9.6f;  // half of the height that it sees, in world units
    bool main = true;
    Color background{0, 0, 0, 1};
    Rect viewport{{0, 0}, {1, 1}};    // the part of the screen that it fills
    std::vector<std::string> layers;  // empty: all
    int order = 0;                    // cameras draw one over the other

    // Screen points are pixels from the bottom left corner.
    Vec2 ToWorld(Vec2 screen) const;
    Vec2 ToScreen(Vec2 world) const;
    Vec2 ToViewport(Vec2 world) const;  // 0 to 1 over what it sees
    Vec2 WorldSize() const;

    Affine ToPixels() const;  // from the world to pixels from the top left, as they are drawn
    Rect PixelArea() const;   // what it fills of the screen, in those pixels

    static std::vector<Camera*> All();  // those that see, in the order in which they draw

    void OnEnable() override;
    void OnDisable() override;
};
