// The root of a UI: a rectangle that always covers the main camera's view, measured in its own units (1080 wide by
// default). The UI and the battlefield therefore share world coordinates.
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
    float match = 0;  // 0 matches the reference's width, 1 its height
    Sorting sorting{"Default", 100};
    bool overrides = false;  // a nested canvas uses its own sorting instead of its parent's
    Ref<Camera> camera;      // null for the main camera

    bool IsRoot() const;
    bool IsSeenBy(const Camera& view) const;
    void Fit();  // called before every layout pass and when the canvas is enabled

    // The layers that can be hit-tested separately. Those in its layout are registered at creation, in tree order.
    std::vector<Ref<class Raycaster>> raycasters;
    // appends by default; ignores duplicates
    void AddRaycaster(Raycaster& raycaster, std::optional<size_t> index = {});

    void OnCreate() override;
};
