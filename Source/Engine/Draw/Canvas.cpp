/*
 * Sizes and places root canvases so that they cover their camera's view, and keeps an ordered list
 * of hit-test layers. Each canvas registers itself at creation, and a shared subscription refits
 * them before layout, so changes to the camera or settings take effect then.
 */
#include "Engine/Draw/Canvas.h"

#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Pointer.h"

REGISTER_COMPONENT(Canvas);

void Canvas::Apply(const Authored& authored) {
    reference = authored.reference;
    match = authored.match;
    sorting = authored.sorting;
    overrides = authored.overrides;
}

void Canvas::AddRaycaster(Raycaster& raycaster, std::optional<size_t> index) {
    size_t place = index.value_or(raycasters.size());
    // Checked before the range, so a duplicate is ignored even if its index is too large.
    if (std::ranges::find(raycasters, &raycaster) != raycasters.end()) return;
    if (place > raycasters.size()) throw std::out_of_range("index");
    raycasters.insert(raycasters.begin() + static_cast<ptrdiff_t>(place), raycaster);
}

bool Canvas::IsRoot() const { return !node.Parent() || !node.Parent()->GetAbove<Canvas>(); }

static Camera* ViewOf(const Canvas& canvas) {
    return canvas.camera ? canvas.camera.Get() : Service<Stage>().MainCamera.Get();
}

bool Canvas::IsSeenBy(const Camera& view) const {
    const Camera* own = ViewOf(*this);
    // Without an own or main camera, the canvas is visible to every view.
    return !own || own == &view;
}

void Canvas::Fit() {
    if (overrides || !IsRoot()) return;  // a pooled canvas will be nested in another
    const Camera* view = ViewOf(*this);
    const Screen& screen = Service<Screen>();
    Vec2 pixels = view ? view->PixelArea().size : Vec2(screen.Width(), screen.Height());
    // On 1080 x 2400 pixels with the default reference, match 0 gives 1 pixel per unit and a size
    // of 1080 x 2400; match 1 gives 1.25 and 864 x 1920.
    float pixelsPerUnit = std::pow(pixels.x / reference.x, 1 - match) * std::pow(pixels.y / reference.y, match);
    // Written as a negation so that it rejects NaN as well as zero, before the division below.
    if (!(pixelsPerUnit > 0)) return;
    Vec2 size = pixels / pixelsPerUnit;
    float scale = view ? view->WorldSize().y / size.y : 0.01f;
    Vec2 middle = view ? Vec2(view->node.WorldPosition()) : Vec2(0);
    // The node is changed only where it differs, so refitting a settled canvas leaves it alone.
    if (node.Size() != size || !node.HasFrame()) node.SetFrame({.size = size});
    if (node.Scale() != Vec2(scale)) node.SetScale(scale);
    if (Vec2(node.WorldPosition()) != middle) node.SetWorldPosition(middle);
}

namespace {
struct Canvases {
    std::vector<Ref<Canvas>> all;
    // Declared after `all`, so it is destroyed first and its callback can't outlive the list.
    Subscription beforeLayout = Loop().On(
        Phase::Layout,
        [this] {
            // Null references must go first, because the loop dereferences each entry.
            std::erase(all, nullptr);
            for (const Ref<Canvas>& canvas : all) canvas->Fit();
        },
        1000);
};
}  // namespace

void Canvas::OnCreate() {
    Service<Canvases>().all.emplace_back(*this);
    Fit();
    for (Raycaster* raycaster : node.GetAllBelow<Raycaster>()) AddRaycaster(*raycaster);
}
