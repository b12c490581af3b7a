/*
 * Tests how views bind their declared widgets and values to the nodes of a layout. The two views
 * declare required, optional and repeated widgets, and one nests the other, so names can collide
 * between them. Layouts are built from text, and the binding errors gathered by the test base are
 * checked for absence or for particular messages. Views are also opened without a layout and must
 * work the same way.
 */
#include "Framework/Ui/Rehearsal.h"
#include "ScreenTest.h"

namespace {

struct WaveStartParam {
    int Wave = 0;
};

// The record mark is optional, so a layout may leave it out and OnRefresh can still call Show() on
// it.
class WaveStartView final : public View<WaveStartParam> {
  public:
    WIDGET(Label, waveText);
    OPTIONAL_WIDGET(Node, newRecord);
    void OnRefresh(const Param& param) override {
        newRecord.Show(param.Wave > 3);
        waveText.Set("第{0}波", param.Wave);
    }
};
REGISTER_SCREEN(WaveStartView);

class ListView final : public View<std::vector<int>> {
  public:
    WIDGET(Label, title);
    WIDGET(WaveStartView, best);
    WIDGETS(WaveStartView, waves);
    WIDGETS(Node, stars);
    VALUE(float, duration, 0.3f);
    VALUE(Color, tone);
    void OnRefresh(const Param& param) override {
        // Each number becomes the parameter of one nested view, in order; views beyond the list
        // are hidden.
        waves.Fill(param, [](int wave) { return WaveStartParam{wave}; });
        stars.First(static_cast<int>(param.size()));
    }
};
REGISTER_SCREEN(ListView);

// Two nodes are called title. The one in best comes first but belongs to the nested view, and the
// one in head carries an Image with its Label in a child.
constexpr std::string_view Drawn = R"({"name": "list", "children": [
    {"name": "best", "children": [{"name": "title", "Label": {}}, {"name": "waveText", "Label": {}}], "WaveStartView": {}},
    {"name": "head", "children": [{"name": "title", "Image": {}, "children": [{"name": "label", "Label": {"text": "A"}}]}]},
    {"name": "waves", "repeat": 3, "children": [{"name": "waveText", "Label": {}}], "WaveStartView": {}},
    {"name": "stars", "children": [{"repeat": 5}]}],
  "ListView": {"duration": 0.5, "tone": "#FF0000"}})";

}  // namespace

using BindingsTest = ScreenTest;

TEST_F(BindingsTest, BindsOwnNodesAndSkipsNestedViews) {
    auto& list = *Build(canvas.views, Drawn).Get<ListView>();
    EXPECT_EQ(list.title.Text(), "A") << "the label in the node of that name, and not the one of the nested view";
    EXPECT_FLOAT_EQ(list.duration, 0.5f);
    EXPECT_FLOAT_EQ(list.tone.g, 0);
    ASSERT_EQ(list.waves.size(), 3u);
    ASSERT_EQ(list.stars.size(), 5u);

    list.Refresh({7, 8});
    // The second number, 8, goes to the second view. The third view has no number left and is
    // inactive.
    EXPECT_EQ(list.waves[1].waveText.Text(), "第8波");
    EXPECT_FALSE(list.waves[2].node.Active());
    EXPECT_EQ(std::ranges::count_if(list.stars.widgets, &Node::ActiveSelf), 2);
    // Only() takes an index, unlike First(), which takes a count.
    list.stars.Only(3);
    EXPECT_TRUE(list.stars[3].ActiveSelf() && !list.stars[0].ActiveSelf());
    EXPECT_TRUE(errors.empty()) << errors.front();

    list.best.newRecord.Show();  // A placeholder.
    EXPECT_FALSE(list.best.newRecord.Active());
    list.title.node.Destroy();
    // Lets the destruction take effect before the widget is used again.
    Frames(3);
    list.title.Set("gone, and still safe to use");
}

TEST_F(BindingsTest, RunsWithoutALayout) {
    // Wave 4 is above 3, so the record mark shows as well.
    Open(WaveStartParam{.Wave = 4}).Detach();
    auto* view = canvas.views.Find<WaveStartView>();
    EXPECT_EQ(view->waveText.Text(), "第4波");
    EXPECT_TRUE(view->newRecord.Active());
    canvas.Get<ListView>().Show({1, 2});
    EXPECT_TRUE(errors.empty()) << errors.front();
}

TEST_F(BindingsTest, ReportsLayoutErrors) {
    // The misspelled key is deliberate and must be reported by its own name. Both title nodes lack
    // a Label, so the report is a missing Label.
    Build(canvas.views, R"({
      "children": [{"name": "best", "WaveStartView": {}}, {"name": "waves"}, {"name": "title"}, {"name": "title"}],
      "ListView": {"duratoin": 1}})");
    Node& twice =
        Build(canvas.views, R"({"children": [{"name": "waveText", "Label": {}}, {"name": "waveText", "Label": {}},
      {"name": "go", "Button": {"click": "OnGo"}}], "WaveStartView": {}})");
    // A button's unanswered call isn't a binding error, so Rehearsal looks for it separately and
    // its findings join the others.
    std::ranges::move(Rehearsal::LooseWires(twice), std::back_inserter(errors));
    std::string all;
    for (const std::string& line : errors) all += line + "\n";
    for (std::string_view part :
         {"test.json:2: there is no Label 'waveText'", "there is no WaveStartView 'waves'", "there is no Label 'title'",
          "test.json:3: there is no value 'duratoin'", "test.json:1: there are several 'waveText'",
          "test.json:2: the Button of 'go' calls OnGo, which nobody has"}) {
        EXPECT_TRUE(all.contains(part)) << part << "\n" << all;
    }
}
