// The cost of the unit collection, which is the screen with the most widgets.
#include "Benchmark.h"
#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Common/UnitItemView.h"

namespace {

class AllUnits final : public View<> {
    WIDGETS(UnitItemView, cards, 60);
    void OnRefresh(const Param&) override {
        cards.Fill(Table::PlayerUnit::GetOwnable(),
                   [](const Table::PlayerUnit* row) { return UnitItemParam{.TableData = row}; });
    }
};
REGISTER_SCREEN(AllUnits);

}  // namespace

// Both sides step the same frame with the view shown, so the ratio is what the redraw adds: at
// 1.2, a fifth of a frame.
BENCHMARK_RATIO("a frame in which all unit cards are refreshed", 1.2) {
    Service<Assets>().AddContent();
    Service<Screen>().OpenHidden(1080, 1920);
    ViewBase& units = Rehearsal().Show(*ScreenClass::Find("AllUnits"));
    return {[&units] {
                units.Redraw();
                Loop().Step(RealMs(25));
            },
            [] { Loop().Step(RealMs(25)); }};
}

BENCHMARK_RATIO("opening the collection of all units, against a frame of it", 3) {
    Service<Assets>().AddContent();
    Service<Screen>().OpenHidden(1080, 1920);
    // This view stays for both sides, so the frame inside the opening and the baseline's frame
    // have the same cards to handle.
    Rehearsal().Show(*ScreenClass::Find("AllUnits"));
    // Loaded before the timing, so that a run pays for building the view but not for loading its
    // layout.
    auto layout = Service<Assets>().Load<Layout>("UI/Views/AllUnits");
    return {[layout] {
                auto& units = *layout->Build(CanvasRoot::Views().layer).Get<AllUnits>();
                units.Refresh();
                Loop().Step(RealMs(25));
                // Without this, the views would pile up from run to run and slow down the later
                // frames of both sides.
                units.node.Destroy();
            },
            [] { Loop().Step(RealMs(25)); }};
}
