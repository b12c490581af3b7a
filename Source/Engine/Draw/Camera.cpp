/*
 * Keeps a list of the enabled cameras, chooses the stage's main camera from it and converts
 * between world, viewport and screen coordinates. The conversions share one screen rectangle, so a
 * viewport that fills part of the screen affects them all. Screen points count upwards, whereas
 * render pixels count downwards.
 */
#include "Engine/Draw/Camera.h"

#include "Engine/Draw/Screen.h"
#include "Engine/Scene/Stage.h"

REGISTER_COMPONENT(Camera);

namespace {
struct Cameras {
    std::vector<Ref<Camera>> enabled;
};
}  // namespace

std::vector<Camera*> Camera::All() {
    std::vector<Camera*> all;
    for (const Ref<Camera>& camera : Service<Cameras>().enabled)
        if (camera) all.push_back(camera.Get());
    // Stable, so cameras with equal order are drawn in the order in which they were enabled.
    std::ranges::stable_sort(all, {}, &Camera::order);
    return all;
}

void Camera::OnEnable() {
    Service<Cameras>().enabled.emplace_back(*this);
    if (main) Service<Stage>().MainCamera = this;
}

static void ReplaceMain(Camera& leaving) {
    Ref<Camera>& shown = Service<Stage>().MainCamera;
    // Another camera is already shown, so nothing needs replacing. Otherwise the main camera
    // enabled last takes over, or none if there isn't one.
    if (shown && shown != &leaving) return;
    shown = nullptr;
    for (const Ref<Camera>& camera : Service<Cameras>().enabled)
        if (camera && camera->main) shown = camera;
}

void Camera::Apply(const Authored& authored) {
    size = authored.size;
    background = authored.background;
    viewport = authored.viewport;
    layers = authored.layers;
    order = authored.order;
    // Acts only when `main` changes from true to false. It is already false by then, so
    // ReplaceMain can't choose this camera again.
    if (std::exchange(main, authored.main) && !main) ReplaceMain(*this);
}

void Camera::OnDisable() {
    if (Loop().Quitting()) return;
    auto& enabled = Service<Cameras>().enabled;
    // Must precede ReplaceMain, which could otherwise pick the camera that is leaving.
    std::erase_if(enabled, [&](const Ref<Camera>& camera) { return !camera || camera == this; });
    ReplaceMain(*this);
}

namespace {
Rect ScreenArea(const Camera& camera) {
    const Screen& screen = Service<Screen>();
    Vec2 all(screen.Width(), screen.Height());
    return {camera.viewport.min * all, camera.viewport.size * all};
}
}  // namespace

Vec2 Camera::WorldSize() const {
    Rect area = ScreenArea(*this);
    // With size 9.6 on a full 1080 x 1920 screen, the view is 19.2 units high and 10.8 wide. The
    // minimum of 1 prevents a division by zero.
    return {size * 2 * area.size.x / std::max(1.0f, area.size.y), size * 2};
}
Vec2 Camera::ToViewport(Vec2 world) const { return (world - Vec2(node.WorldPosition())) / WorldSize() + 0.5f; }
Vec2 Camera::ToScreen(Vec2 world) const {
    Rect area = ScreenArea(*this);
    return area.min + ToViewport(world) * area.size;
}
Vec2 Camera::ToWorld(Vec2 screen) const {
    Rect area = ScreenArea(*this);
    return ((screen - area.min) / area.size - 0.5f) * WorldSize() + Vec2(node.WorldPosition());
}

Rect Camera::PixelArea() const {
    Rect area = ScreenArea(*this);
    area.min.y = static_cast<float>(Service<Screen>().Height()) - area.Max().y;
    return area;
}
Affine Camera::ToPixels() const {
    Rect area = PixelArea();
    float pixelsPerUnit = area.size.y / (size * 2);
    Vec2 eye(node.WorldPosition()), middle = area.Center();
    // Negative vertical scale flips the axis, and the offsets put the camera's position at the
    // middle of the viewport.
    return {pixelsPerUnit, 0, 0, -pixelsPerUnit, middle.x - eye.x * pixelsPerUnit, middle.y + eye.y * pixelsPerUnit};
}
