#include "Framework/Ui/ViewCanvas.h"

#include "Engine/Draw/Screen.h"
#include "Engine/Ui/Pointer.h"

REGISTER_COMPONENT(CanvasRoot);
REGISTER_COMPONENT(PersistantCanvas);

ViewCanvas::ViewCanvas()
    : canvas(node.GetOrAdd<Canvas>()), pages(*this, ViewKind::Page), views(*this, ViewKind::View), popups(*this, ViewKind::Popup) {
    AdaptCanvasScaler();
    adapting = Service<Screen>().Changed.Subscribe([this] { AdaptCanvasScaler(); });
}

Node& ViewCanvas::Layer(std::string_view name) {
    Node* layer = node.Find(name);
    if (!layer) {
        layer = &node.AddChild(std::string(name));
        layer->SetFrame({.anchorMin = {0, 0}, .anchorMax = {1, 1}});
    }
    layer->GetOrAdd<Raycaster>();
    return *layer;
}

void ViewCanvas::AdaptCanvasScaler() {
    const Screen& screen = Service<Screen>();
    float aspect = static_cast<float>(screen.Width()) / static_cast<float>(screen.Height());
    bool tablet = aspect > 0.65f && aspect < 0.78f;
    canvas.match = tablet ? 1 : 0;
}

void ViewCanvas::Release() {
    pages.Release();
    popups.Release();
    views.Release();
}
