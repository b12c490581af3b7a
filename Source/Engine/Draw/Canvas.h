// The root of a user interface: a rectangle that always covers what the main camera sees, counted in its own units
// (1080 wide unless set otherwise). So the interface and the battlefield share the world's coordinates.
#pragma once

#include "Engine/Draw/Graphic.h"

class Camera;

class Canvas : public Component {
  public:
    struct Authored {
        Vec2 reference{1080, 1920};
        float match = 0;
        Sorting sorting{"Default", 100};
        bool overrides = false;
    };
    void Apply(const Authored& authored);

    Vec2 reference{1080, 1920};
    float match = 0;  // 0: as wide as the reference, 1: as high
    Sorting sorting{"Default", 100};
    bool overrides = false;  // a canvas inside another: stands in the order by itself
    Ref<Camera> camera;      // none: the main camera

    bool IsRoot() const;
    bool IsSeenBy(const Camera& view) const;
    void Fit();  // done before every layout, and when the canvas appears

    // Its layers that can be asked for hits one by one. Those of its layout are there from the start, in tree order.
    std::vector<Ref<class Raycaster>> raycasters;
    void AddRaycaster(Raycaster& raycaster, std::optional<size_t> index = {});  // last unless told; never twice

    void OnCreate() override;
};
