// Shows every example of every registered screen on two phone shapes, and checks how it looks.
//     LookTests --gtest_filter='*/SystemPopup*'      one screen
#include <gtest/gtest.h>

#include <set>

#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/Ui/Rehearsal.h"
#include "Support/LookCheck.h"
#include "Support/ScreenPreview.h"

// GoogleTest finds this overload by argument type and prints the example's name when a test fails.
void PrintTo(const ScreenExample& example, std::ostream* out) { *out << example.FullName(); }

// An empty screen would pass every other check. An invisible blocker counts as content.
static bool IsEmpty(const ViewBase& view) {
    // The hits at the centre are added to the nodes in view so that an invisible blocker is found,
    // provided it covers the centre of the view. Only nodes below this view count, since others
    // may be on the canvas too.
    std::vector<Node*> nodes = NodesInView();
    for (Graphic* hit : Pointer::HitsAt(ScreenRect(view.node).Center())) nodes.push_back(&hit->node);
    return std::ranges::none_of(nodes, [&](const Node* node) { return node->IsBelow(view.node); });
}

// Returns paths instead of pointers, so a child that is rebuilt between two showings still
// compares equal. Views that share a path count once.
static std::set<std::string> ShownViews(ViewBase& screen) {
    std::set<std::string> paths;
    for (const Ref<ViewBase>& view : screen.GetAllChildView()) {
        if (view->IsShow()) paths.insert(PathOf(view->node));
    }
    return paths;
}

struct EveryScreen : testing::TestWithParam<ScreenExample> {};

TEST_P(EveryScreen, LooksRight) {
    Log::SetConsole(LogLevel::Warning);
    for (int height : {1920, 2400}) {  // 9:16 and 9:20
        std::vector<std::string> faults;
        auto add = [&](const std::vector<std::string>& more) { faults.insert(faults.end(), more.begin(), more.end()); };
        // Listens before the preview exists, so errors logged while the screen is built count as
        // faults. Being declared after faults, it is destroyed before the vector it writes to.
        Subscription listening = Log::Listen([&](LogLevel level, const std::string& line) {
            if (level == LogLevel::Error) faults.push_back(line);
        });
        ScreenPreview preview(GetParam(), 1080, height);
        add(Rehearsal::LooseWires(preview.View()->node));
        preview.Settle();
        Ref<ViewBase> view = preview.View();
        // A failed ASSERT leaves the whole test, so a screen that is empty at 1920 isn't tried at
        // 2400.
        ASSERT_TRUE(view && !IsEmpty(*view)) << "it shows nothing; it needs a realistic example";
        add(FindDisplayFaults(view->node));
        add(FindInputFaults(view->node));

        std::set<std::string> nested = ShownViews(*view);
        // The view may be gone after this, which is why each later step tests the reference before
        // using it.
        view->Hide();
        preview.Run(1);
        if (view && view->IsShow()) preview.Run(2);  // A few banners take this long to leave.
        if (view && view->IsShow()) faults.push_back("it is still shown after Hide()");
        if (view && nested.size() > 1) {  // Nested views are hidden with it, so OnRefresh must bring them back.
            view->Show();
            preview.Settle();
            // What was shown before and is shown again gets crossed out, and the rest is missing.
            // With A, A/b and A/c at first and A and A/b now, A/c is reported. Views that appear
            // only the second time are ignored.
            for (const std::string& path : ShownViews(*view)) nested.erase(path);
            for (const std::string& path : nested) faults.push_back(path + " is missing at the second showing");
        }
        for (const std::string& fault : faults) ADD_FAILURE() << "at 1080 x " << height << ": " << fault;
    }
}

// The names come from FullName, which must be unique and fit for a GoogleTest name. The examples
// are listed while tests are registered, before the first one runs.
INSTANTIATE_TEST_SUITE_P(, EveryScreen, testing::ValuesIn(ScreenExample::All()),
                         [](const auto& test) { return test.param.FullName(); });

TEST(EveryLayout, HasAnExample) {
    MainLoop loop;
    Service<Assets>().AddContent();
    Rehearsal rehearsal;
    std::vector<ScreenExample> examples = ScreenExample::All();
    int screens = 0;
    for (const char* folder : {"UI/Views", "UI/Popups", "UI/Pages"}) {
        for (const std::string& address : Service<Assets>().List<Layout>(folder)) {
            std::string name = address.substr(address.rfind('/') + 1);
            if (ScreenClass::Find(name)) continue;  // Every class has an example.
            const auto* view = Build(address, CanvasRoot::Instance()->node)->Get<ViewBase>();
            // Skips layouts without a view and those whose view class isn't registered. What
            // remains is a layout that borrows a class of another name, and it needs an example
            // under its own name.
            if (!view || !ScreenClass::Find(view->Type().name)) continue;
            ++screens;
            EXPECT_TRUE(std::ranges::count(examples, name, &ScreenExample::name))
                << "add SCREEN_EXAMPLE(" << view->Type().name << ", " << name << ")";
        }
    }
    // Without this the test would pass if the folders yielded no such layout.
    EXPECT_GT(screens, 0);
}
