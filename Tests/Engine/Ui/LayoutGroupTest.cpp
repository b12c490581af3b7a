/*
 * Checks how rows, columns and grids place their children, when they do so again, and how they
 * work with size fitters. Each test builds a node tree from JSON, runs frames so that the layout
 * takes place, and compares the result as text. Areas turns the positions of the active children
 * into coordinates counted from the parent's top left corner, so the expected strings read like a
 * drawing.
 */
#include "Engine/Ui/Label.h"
#include "Engine/Ui/LayoutGroup.h"
#include "Engine/Ui/UiTest.h"

namespace {

struct LayoutGroupTest : UiTest {
    // A child's top left corner, relative to its parent's, and its size.
    static std::string Area(const Node& child) {
        Rect area = child.LocalRect(), buffer = child.Parent()->LocalRect();
        Vec2 at(child.Position());
        // Positions count upwards from the node's origin, so y is flipped by measuring from the
        // parent's top edge. A child 10 high at the middle of a parent 100 high, with both origins
        // centred, gives 50 - 0 - 5 = 45.
        return fmt::format("{:g},{:g} {:g}x{:g}", at.x + area.min.x - buffer.min.x,
                           buffer.Max().y - at.y - area.Max().y, area.size.x, area.size.y);
    }
    static std::string Areas(const Node& parent) {
        std::string all;
        for (size_t i = 0; i < parent.ChildCount(); ++i) {
            // Inactive children are left out here, and the groups must give them no room either.
            if (parent.Child(i).ActiveSelf()) all += (all.empty() ? "" : " | ") + Area(parent.Child(i));
        }
        return all;
    }
};

TEST_F(LayoutGroupTest, PlacesChildren) {
    struct Case {
        std::string_view group, areas;
    };
    for (auto [group, areas] : {
             // The children and the spacing need 210 of the 395 that the left padding leaves, so
             // the row starts at 5 + 185 / 2 = 97.5. With "stretch": "Both", two children share
             // 400 - 10 and get 195 each.
             Case{R"("Row": {"spacing": 10, "padding": [5, 0, 0, 0]})", "97.5,45 100x10 | 207.5,40 100x20"},
             Case{R"("Row": {"spacing": 10, "padding": 5, "align": "top-left", "stretch": "Across"})",
                  "5,5 100x90 | 115,5 100x90"},
             Case{R"("Row": {"spacing": 10, "stretch": "Both"})", "0,0 195x100 | 205,0 195x100"},
             Case{R"("Column": {"spacing": 10})", "150,0 100x10 | 150,20 100x20"},
             Case{R"("Column": {"align": "bottom-right"})", "300,70 100x10 | 300,80 100x20"},
             Case{R"("Grid": {"cell": [40, 30], "columns": 1, "spacing": [0, 5]})", "180,0 40x30 | 180,35 40x30"},
             Case{R"("Grid": {"cell": [40, 30], "align": "top-left"})", "0,0 40x30 | 40,0 40x30"},
         }) {
        // Braces are doubled because the text goes through fmt::format. The inactive child and the
        // differing anchor are there to show that neither disturbs the layout.
        Node& root = Build(fmt::format(R"({{"size": [400, 100], {}, "children": [
            {{"size": [100, 10]}}, {{"size": [77, 77], "active": false}}, {{"anchor": "bottom-right", "size": [100, 20]}}]}})",
                                       group));
        Frames();
        EXPECT_EQ(Areas(root), areas) << group;
    }
}

TEST_F(LayoutGroupTest, LaysOutAgainOnlyWhatChanged) {
    Node& root = Build(
        R"({"size": [400, 100], "Row": {"align": "top-left"}, "children": [{"size": [10, 10]}, {"size": [10, 10]}]})");
    Frames();
    // A position set from outside stays, since moving a child doesn't make the group arrange it
    // again. A changed size does, as the next step shows.
    root.Child(1).SetAnchoredPosition({200, -50});  // an animation
    Frames();
    EXPECT_EQ(Areas(root), "0,0 10x10 | 195,45 10x10");
    root.Child(0).SetWidth(30);
    Frames();
    EXPECT_EQ(Areas(root), "0,0 30x10 | 30,0 10x10");
    root.Child(1).SetAnchoredPosition({200, -50});
    // Rebuild asks for a new layout although no size has changed; it puts the moved child back.
    root.Get<Row>()->Rebuild();
    Frames();
    EXPECT_EQ(Areas(root), "0,0 30x10 | 30,0 10x10");

    auto& row = *root.Get<Row>();
    row.SetEnabled(false);
    // While the row is off, the new padding has no effect. Once it is on again, ArrangeNow applies
    // it without waiting for a frame.
    row.padding.left = 7;
    Frames();
    EXPECT_EQ(Areas(root), "0,0 30x10 | 30,0 10x10");
    row.SetEnabled(true);
    ArrangeNow(root);
    EXPECT_EQ(Areas(root), "7,0 30x10 | 37,0 10x10");
}

TEST_F(LayoutGroupTest, FitsNestedContentInOneFrame) {
    // Widths must go down the tree before heights come up: the column sets the label's width, the
    // wrapped text then gives its height, and the root is fitted last.
    Node& root = Build(
        R"({"size": [300, 10], "Column": {"stretch": "Across", "padding": 10, "spacing": 5}, "SizeFitter": {"height": true},
        "children": [
            {"name": "text", "Label": {"wrap": true, "text": "one two three four five six seven eight nine ten"}, "SizeFitter": {"height": true}},
            {"name": "row", "size": [0, 0], "Row": {}, "SizeFitter": {"height": true}, "children": [{"size": [20, 40]}]}]})");
    Frames();
    Node &text = *root.Find("text"), &row = *root.Find("row");
    EXPECT_EQ(text.Size().x, 280);
    EXPECT_GT(text.Size().y, 90) << "several lines";
    EXPECT_EQ(row.Size(), Vec2(280, 40));
    // 25 is the padding of 10 above and below plus one spacing of 5.
    EXPECT_FLOAT_EQ(root.Size().y, text.Size().y + 40 + 25);

    float before = root.Size().y;
    text.Get<Label>()->Set("short");
    Frames();
    EXPECT_LT(root.Size().y, before - 40);
}

TEST_F(LayoutGroupTest, FollowsTheScreen) {
    Node& bar = Build(R"({"anchor": "fill-top", "size": [0, 100], "Row": {"stretch": "Both"}, "children": [{}, {}]})");
    // With match at 1 the canvas keeps its height of 1920, so a square screen makes it 1920 wide.
    // The bar's children must follow although nothing in the bar itself was changed.
    Service<Screen>().SetSize(1000, 1000);
    canvas.Get<Canvas>()->match = 1;
    Frames();
    EXPECT_LT(glm::distance(canvas.Size(), Vec2(1920, 1920)), 0.01f);
    EXPECT_EQ(Areas(bar), "0,0 960x100 | 960,0 960x100");
}

}  // namespace
