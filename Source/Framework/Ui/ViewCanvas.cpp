/*
 * Sets up the canvases that hold screens and some components that work on them. Constructing a
 * ViewCanvas gives its node a Canvas, then builds one factory per screen kind, each of which asks
 * Layer for its parent node. PersistantCanvas starts the blocker and the toasts before it raises
 * OnInitialized. Its version line is built from texts kept in a service, so they can be set before
 * or after the canvas exists.
 */
#include "Framework/Ui/ViewCanvas.h"

#include "Engine/Draw/Screen.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/ResourceAsset.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/ClickEffectManager.h"
#include "Framework/Ui/Toast.h"

REGISTER_COMPONENT(CanvasRoot);
REGISTER_COMPONENT(PersistantCanvas);
REGISTER_COMPONENT(SafeAreaApplier);
REGISTER_COMPONENT(EventCanvas);

ViewCanvas::ViewCanvas()
    : canvas(node.GetOrAdd<Canvas>()),
      pages(*this, ViewKind::Page),
      views(*this, ViewKind::View),
      popups(*this, ViewKind::Popup) {
    AdaptCanvasScaler();
    adapting = Service<Screen>().Changed.Subscribe([this] { AdaptCanvasScaler(); });
}

// The factories call this while the canvas is still being constructed. A layer that already exists
// keeps its frame; a new one gets anchors from 0 to 1 and so fills the canvas.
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
    // A portrait screen of 1536 x 2048 gives 0.75 and match 1; one of 1080 x 1920 gives 0.56 and
    // match 0.
    bool tablet = aspect > 0.65f && aspect < 0.78f;
    canvas.match = tablet ? 1 : 0;
}

void ViewCanvas::Release() {
    pages.Release();
    popups.Release();
    views.Release();
}

// ---- the persistent canvas ------------------------------------------------------------------------------------------

namespace {
struct Persistent {
    Action<> onInitialized;
    std::string version, commitId, config;
};
}  // namespace

Action<>& PersistantCanvas::OnInitialized() { return Service<Persistent>().onInitialized; }

void PersistantCanvas::OnCreated() {
    Blocker::Follow();
    Toast::Initialize(toastTransform);
    oldMovie.Show();
    OnInitialized()();
    ShowVersion();
}

void PersistantCanvas::OnEnable() {
    listening.Listen(EventManager::Of(GlobalSignal::Event_LobbyToGame), {this, &PersistantCanvas::HideEdge});
    listening.Listen(EventManager::Of(GlobalSignal::Event_GameSceneEnter), {this, &PersistantCanvas::HideEdge});
    listening.Listen(EventManager::Of(GlobalSignal::Event_GameSceneExit), {this, &PersistantCanvas::ShowEdge});
}

void PersistantCanvas::SetVersionText(std::string_view version, std::string_view commitId) {
    auto& line = Service<Persistent>();
    line.version = version;
    line.commitId = commitId.substr(0, 5);
    if (IsValid()) Instance()->ShowVersion();
}

void PersistantCanvas::SetConfigVersionText(std::string_view commitId) {
    Service<Persistent>().config = commitId.substr(0, 4);
    if (IsValid()) Instance()->ShowVersion();
}

void PersistantCanvas::ShowVersion() {
    const auto& line = Service<Persistent>();
    std::string text;
    // An empty part is left out along with its separator: "1.15.2", "" and "77b1" give
    // "v:1.15.2|77b1".
    for (const std::string& part : {line.version, line.commitId, line.config}) {
        if (!part.empty()) text += (text.empty() ? "v:" : "|") + part;
    }
    versionText.SetText(text);
}

// ---- helpers on canvases --------------------------------------------------------------------------------------------

void SafeAreaApplier::OnCreate() {
    changes = Service<Screen>().Changed.Subscribe({this, &SafeAreaApplier::ApplySafeArea});
    ApplySafeArea();
}

void SafeAreaApplier::ApplySafeArea() {
    const Screen& screen = Service<Screen>();
    Vec2 size(screen.Width(), screen.Height()), low = screen.SafeArea().min / size,
                                                high = screen.SafeArea().Max() / size;
    // Starts from the present frame so that only the anchors change. On a 1000 x 2000 screen whose
    // safe area runs from y 100 to 1900, they become 0.05 and 0.95; a side that is switched off
    // gets the outer edge, 0 or 1.
    Node::Frame frame = node.GetFrame();
    frame.anchorMin = {sides.applyLeft ? low.x : 0, sides.applyBottom ? low.y : 0};
    frame.anchorMax = {sides.applyRight ? high.x : 1, sides.applyTop ? high.y : 1};
    node.SetFrame(frame);
}

void EventCanvas::OnUpdate() {
    if (ClickEffectManager::IsValid()) return;
    const auto& pointer = Service<Pointer>();
    // A release after a movement of 30 or more counts as a drag and shows nothing.
    if (pointer.WentUp() && pointer.Travel() < 30) ShowClick(pointer.Last().world).Detach();
}

Task<> EventCanvas::ShowClick(Vec2 place) {
    Ref<Node> effect = ResourceAsset::InstantiateAsset("Effect/ClickEffect", true);
    // The parent is set first, because changing it afterwards with Keep::Local could move the
    // effect away from the tap.
    effect->SetParent(node, Keep::Local);
    effect->SetWorldPosition(place);
    co_await Delay(GameMs(4000));
    ResourceAsset::FreeInstance(effect);
}
