/*
 * Builds node trees from JSON layouts and checks the order of component hooks, the placing of
 * nodes, the reuse of layouts and the text of errors. Probe is the component under observation:
 * its hooks append "node.event" lines to a global `trace`. Tests run the loop where hooks depend
 * on frames, then take the lines with TakeTrace, which empties the list for the next check.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "TempFolder.h"

namespace {
// Global because layouts create the Probes, which know nothing of the fixture. It outlives each
// test, so the fixture's constructor clears it.
std::vector<std::string> trace;
}

class Probe final : public Component {
  public:
    // What a layout may set under "Probe". Members left out keep these defaults, and an unknown
    // one is an error that names this struct.
    struct Authored {
        std::string word = "default";
        Color tint;
    };
    void Apply(const Authored& authored) { word = authored.word, tint = authored.tint; }

    std::string word;
    Color tint;
    Node* child = node.Find("child");  // children are built before the component

    // Makes the method callable by name through Invoke, which turns the text "7" into the int
    // parameter.
    OPERATION(OnClickNumber);
    void OnClickNumber(int number) { Note("click" + std::to_string(number)); }

    void OnDisable() override { Note("disable"); }
    void OnUpdate() override { Note("update"); }

  private:  // the engine also detects private hooks
    void Note(std::string what) { trace.push_back(node.name + "." + what); }
    void OnCreate() override { Note("create " + word); }
    void OnEnable() override { Note("enable"); }
    void OnStart() override { Note("start"); }
    void OnDestroy() override { Note("destroy"); }
};
// Lets layouts name the component by the key "Probe".
REGISTER_COMPONENT(Probe);

namespace {

struct StageTest : testing::Test {
    MainLoop loop;
    Stage& stage = Service<Stage>();
    StageTest() { trace.clear(); }

    // The name "test" appears as "test.json" in error messages.
    Node& Build(std::string_view json) { return Layout::Decode(json, "test")->Build(stage.Root()); }
    std::vector<std::string> TakeTrace() { return std::exchange(trace, {}); }
    using Lines = std::vector<std::string>;
};

TEST_F(StageTest, RunsHooksInOrder) {
    Node& a = Build(
        R"({"name": "a", "active": false, "Probe": {"word": "x"}, "children": [{"name": "child", "Probe": {}}]})");
    EXPECT_EQ(TakeTrace(), (Lines{"a.create x", "child.create default"})) << "created even while inactive";
    EXPECT_EQ(a.Get<Probe>()->child, a.Find("child"));
    a.SetActive(true);
    loop.Step(RealMs(25));
    // Parents come before children within each kind of hook, and all starts come before the first
    // update.
    EXPECT_EQ(TakeTrace(), (Lines{"a.enable", "child.enable", "a.start", "child.start", "a.update", "child.update"}));
    a.Find("child")->SetActive(false);
    loop.Step(RealMs(25));
    EXPECT_EQ(TakeTrace(), (Lines{"child.disable", "a.update"}));
    Ref<Node> ref = a;
    a.Destroy();
    EXPECT_FALSE(ref);
    // The child was already inactive, so it gets no second disable.
    EXPECT_EQ(TakeTrace(), (Lines{"a.disable", "a.destroy", "child.destroy"}));
    loop.Step(RealMs(25));
    EXPECT_TRUE(TakeTrace().empty());
}

TEST_F(StageTest, HasARootDuringASceneChange) {
    // Adds a node while the old scene is being destroyed, so Root() has to be valid at that moment
    // too. The node then turns up in the new scene.
    struct Leaver final : Component {  // as a pool does with returned objects
        void OnDestroy() override { Service<Stage>().Root().AddChild("left behind"); }
    };
    stage.Root().AddChild("old").Add<Leaver>();
    Service<Assets>().AddRoot("Tests/Engine/Assets");
    Service<Assets>().AddContent();
    Task<bool> loading = stage.Load("Widgets");
    loop.Step(RealMs(25));
    EXPECT_TRUE(loading.Succeeded());
    EXPECT_EQ(stage.Loaded(), (Lines{"Widgets"}));
    EXPECT_TRUE(stage.Root().Find("left behind"));
}

TEST_F(StageTest, CallsOperationsByName) {
    Node& a = Build(R"({"name": "a", "Probe": {}})");
    // Drops the lines from building, so that just the click is left to compare.
    trace.clear();
    EXPECT_TRUE(a.Get<Probe>()->Invoke("OnClickNumber", "7"));
    EXPECT_FALSE(a.Get<Probe>()->Invoke("OnClickNothing"));
    EXPECT_EQ(TakeTrace(), (Lines{"a.click7"}));
}

TEST_F(StageTest, PlacesNodesInsideTheirParents) {
    Node& root = Build(R"({"size": [1000, 800], "scale": 0.5, "children": [
        {"name": "corner", "anchor": "top-right", "at": [-10, -20], "size": [100, 50]},
        {"name": "all", "anchor": "fill", "margin": [10, 20, 30, 40]},
        {"name": "bar", "anchor": "fill-top", "at": [0, 0], "size": [0, 60]}]})");
    Node &corner = *root.Find("corner"), &all = *root.Find("all"), &bar = *root.Find("bar");
    // Scaled by 0.5, the parent's corner is at (250, 200), and the offset (-10, -20) shrinks to
    // (-5, -10).
    EXPECT_EQ(Vec2(corner.WorldPosition()), Vec2(245, 190)) << "its own top right corner";
    // Margins are left, top, right, bottom: 1000 - 10 - 30 = 960 and 800 - 20 - 40 = 740. The
    // centre moves by (-10, 10), half of that in the world.
    EXPECT_EQ(all.Size(), Vec2(960, 740));
    EXPECT_EQ(all.WorldCenter(), Vec2(-5, 5));
    // Across the filled direction the size adds to the parent's, so a width of 0 gives the full
    // 1000.
    EXPECT_EQ(bar.Size(), Vec2(1000, 60));
    root.SetSize({2000, 800});
    EXPECT_EQ(all.Size(), Vec2(1960, 740));

    corner.SetRotation(90);
    Vec2 before = corner.WorldCenter();
    Node& other = stage.Root().AddChild("other");
    // A mirrored, scaled parent makes keeping the world position harder than a shift would. The
    // comparison allows for rounding.
    other.SetScale({-2, 2});
    corner.SetParent(other, Keep::World);
    EXPECT_LT(glm::distance(corner.WorldCenter(), before), 0.01f);
}

TEST_F(StageTest, OverridesValuesOfAUsedLayout) {
    TempFolder folder;
    folder.Write(
        "Card.json",
        R"({"Probe": {"word": "card", "tint": "#FF0000"}, "children": [{"name": "icon", "Probe": {"word": "icon", "tint": "#00FF00"}}]})");
    folder.Write("BigCard.json",
                 R"({"use": "Card", "Probe": {"word": "big"}, "changes": {"icon": {"Probe": {"word": "bigger"}}}})");
    Service<Assets>().AddRoot(folder.path);
    for (const char* word : {"huge", "vast"}) {  // two layouts use the same one in turn
        // fmt turns doubled braces into single ones; the lone {} takes the word. The second round
        // must find "big" and both tints unharmed by the first.
        Node& card =
            Build(fmt::format(R"({{"use": "BigCard", "changes": {{"icon": {{"Probe": {{"word": "{}"}}}}}}}})", word));
        EXPECT_EQ(card.Get<Probe>()->word, "big");
        EXPECT_EQ(card.Get<Probe>()->tint, Color::Rgb(0xFF0000));
        EXPECT_EQ(card.Find("icon")->Get<Probe>()->word, word);
        EXPECT_EQ(card.Find("icon")->Get<Probe>()->tint, Color::Rgb(0x00FF00));
    }
}

TEST_F(StageTest, LayoutThatUsesItselfIsLeftOut) {
    TempFolder folder;
    folder.Write("Chicken.json", R"({"children": [{"name": "egg", "use": "Egg"}]})");
    folder.Write("Egg.json", R"({"children": [{"name": "shell"}, {"name": "chicken", "use": "Chicken"}]})");
    Service<Assets>().AddRoot(folder.path);
    Node& chicken = Build(R"({"use": "Chicken"})");
    ASSERT_TRUE(chicken.Find("egg/shell"));
    // The inner use of Chicken would go on for ever, so its node is built but stays empty.
    EXPECT_EQ(chicken.Find("egg/chicken")->ChildCount(), 0u);
}

TEST_F(StageTest, ErrorsNameTheLine) {
    for (auto [text, message] :
         {std::pair{"{\n\"Probe\": {\"wort\": 1}}", "test.json:2: a Authored has no 'wort'"},
          std::pair{"{\n\n\"Prob\": {}}", "test.json:3: there is no component 'Prob'"},
          std::pair{"{\"children\": [\n{\"anchor\": \"tip\"}]}", "test.json:2: 'tip' is not a valid LayoutAnchor"}}) {
        try {
            Build(text);
            ADD_FAILURE() << text;
        } catch (const JsonError& error) {
            // Compares the whole message, including the line, which counts from 1.
            EXPECT_STREQ(error.what(), message);
        }
    }
}

}  // namespace
