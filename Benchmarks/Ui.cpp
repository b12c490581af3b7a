// Compares opening and refreshing a screen with the minimum work that any client would have to do.
#include <fmt/format.h>

#include "Benchmark.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Ui/View.h"

namespace {

// Pastes a digit onto the name ten times, so TEN(Label, a) declares the widgets a0 to a9. The last
// line has no semicolon because the place of use supplies it.
#define TEN(Type, name)    \
    WIDGET(Type, name##0); \
    WIDGET(Type, name##1); \
    WIDGET(Type, name##2); \
    WIDGET(Type, name##3); \
    WIDGET(Type, name##4); \
    WIDGET(Type, name##5); \
    WIDGET(Type, name##6); \
    WIDGET(Type, name##7); \
    WIDGET(Type, name##8); \
    WIDGET(Type, name##9)

// Has 50 labels, a0 to e9, and 50 images, f0 to j9. The popup that the first benchmark builds by
// hand repeats these names and this split, so change both together.
class HundredPopup final : public Popup<> {
    TEN(Label, a);
    TEN(Label, b);
    TEN(Label, c);
    TEN(Label, d);
    TEN(Label, e);
    TEN(Image, f);
    TEN(Image, g);
    TEN(Image, h);
    TEN(Image, i);
    TEN(Image, j);
};

struct CellParam {
    int unit = 0, count = 0;
};
class BenchmarkCell final : public View<CellParam> {
    WIDGET(Image, icon);
    WIDGET(Label, count);
    void OnRefresh(const Param& param) override {
        icon.Load(fmt::format("Icon/PlayerUnit/icon_{}_uiprofile", param.unit));
        count.Set("x{0:N0}", param.count);
    }
};
class HundredCells final : public View<> {
    WIDGETS(BenchmarkCell, cells, 100);
    void OnRefresh(const Param&) override {
        std::vector<CellParam> all;
        // Cell 7, for example, gets unit 1003 and count 7000. The values depend on the index
        // alone, so a repeated refresh hands the cells the same data.
        for (int i = 0; i < 100; ++i) all.push_back({1001 + i % 5, i * 1000});
        cells.Fill(all);
    }
};
REGISTER_SCREEN(HundredPopup);
REGISTER_SCREEN(BenchmarkCell);
REGISTER_SCREEN(HundredCells);

// The returned reference outlives this function because the canvas is a child of the stage's root,
// not a local object.
CanvasRoot& MakeCanvas() {
    Service<Assets>().AddRoot("Content");
    Service<Screen>().OpenHidden(1080, 1920);
    Node& root = Service<Stage>().Root();
    root.AddChild("camera").Add<Camera>();
    return root.AddChild("canvas").Add<CanvasRoot>();
}

}  // namespace

BENCHMARK_RATIO("building a popup with 100 widgets from its layout", 2) {
    CanvasRoot& canvas = MakeCanvas();
    Node& layer = canvas.popups.layer;
    auto layout = Service<Assets>().Load<Layout>("UI/Popups/HundredPopup");
    auto label = Service<Assets>().Load<Layout>("UI/Kit/Label");
    // The layout is captured by value, since the local variable is gone by the time the function
    // runs.
    return {[&layer, layout] {
                Node& popup = layout->Build(layer, false);
                popup.Get<HundredPopup>()->Load();
                popup.SetActive(true);
                popup.Destroy();
                // Both sides free what they destroyed within their own run, so this cost counts
                // for each of them.
                life::FreeEnded();
            },
            [&layer] {
                Own<Node> popup = Make<Node>("popup");
                for (int i = 0; i < 100; ++i) {
                    // For i = 57 the name is f7: 'a' + 5 gives 'f', and 57 % 10 gives 7.
                    Node& widget = popup->AddChild(fmt::format("{}{}", static_cast<char>('a' + i / 10), i % 10));
                    widget.SetFrame({.position = Vec2(i, i), .size = {400, 56}});
                    if (i < 50) {
                        auto& text = widget.Add<Label>();
                        text.size = 36;
                        text.SetText("text");
                    } else {
                        widget.Add<Image>().Load("UI/Inset");
                    }
                }
                // The popup is assembled detached and joins the tree in a single call.
                layer.AddChild(std::move(popup)).Destroy();
                life::FreeEnded();
            },
            [] { Loop().Step(RealMs(25)); }};  // Only a frame forgets the layout groups that have ended.
}

// The second function is the bare frame, so the ratio shows what redrawing the cells adds to it.
BENCHMARK_RATIO("a frame in which 100 unchanged cells are refreshed", 1.1) {
    auto& cells = MakeCanvas().Get<HundredCells>();
    cells.Show();
    return {[&cells] {
                cells.Redraw();
                Loop().Step(RealMs(25));
            },
            [] { Loop().Step(RealMs(25)); }};
}
