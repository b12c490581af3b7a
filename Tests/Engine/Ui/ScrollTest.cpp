/*
 * Checks scrolling by drag, wheel, scrollbar and code, first in plain scroll areas and then in
 * lists that reuse their cells. The tests drive a simulated pointer, run frames until the motion
 * has settled, and compare offsets or the visible items. For the lists, Rows supplies cells and
 * data, and Shown describes the view in a short text such as "0@0 4@0". In a scroll area the
 * vertical position is 1 at the top and 0 at the bottom; in a list it runs from 0 at the first
 * item to 1 at the last.
 */
#include "Engine/Ui/Button.h"
#include "Engine/Ui/LastTap.h"
#include "Engine/Ui/RecyclingList.h"
#include "Engine/Ui/UiTest.h"

namespace {

struct ScrollTest : UiTest {
    // Ten rows of 300 make a content of 3000 in a view of 1000, so the offset runs from 0 to 2000.
    // Size and range exist only after the layout, so the tests run frames before they scroll.
    Node& BuildArea() {
        return Build(R"({"name": "area", "size": [600, 1000], "ScrollArea": {}, "children": [
            {"name": "content", "anchor": "fill-top", "size": [0, 0], "Column": {}, "SizeFitter": {"height": true}, "children": [
                {"repeat": 10, "name": "row", "size": [600, 300], "Button": {}}]},
            {"name": "verticalBar", "anchor": "fill-right", "size": [20, 0], "Scrollbar": {}, "children": [{"name": "handle", "anchor": "fill"}]}]})");
    }
};

TEST_F(ScrollTest, FollowsADragAndStopsAfterInertia) {
    Node& root = BuildArea();
    auto& area = *root.Get<ScrollArea>();
    Frames(2);
    EXPECT_EQ(area.Position().y, 1);
    std::vector<float> received;
    area.scrolled.Add([&](Vec2 position) { received.push_back(position.y); });
    int clicks = 0;
    for (size_t i = 0; i < area.content.ChildCount(); ++i)
        area.content.Child(i).Get<Button>()->clicked.Add([&] { ++clicks; });

    DragBy(root, {0, 300});
    // The tolerance leaves room for the distance that the pointer moves before a drag begins.
    EXPECT_NEAR(area.content.AnchoredPosition().y, 300, 30) << "it follows the drag";
    pointer.Release();
    Frames();
    float released = area.content.AnchoredPosition().y;
    Frames(10);
    EXPECT_GT(area.content.AnchoredPosition().y, released + 100) << "inertia keeps it moving";
    // A touch on moving content is used up by stopping it. The row below must not take it as a
    // click, or catching a fling would press buttons.
    Tap(root);
    float stopped = area.content.AnchoredPosition().y;
    Frames(10);
    EXPECT_EQ(area.content.AnchoredPosition().y, stopped) << "a touch stops it";
    EXPECT_EQ(clicks, 0) << "and clicks nothing";
    Tap(root);
    EXPECT_EQ(clicks, 1) << "taps count once it has stopped";

    DragBy(root, {0, 300}, 3);
    pointer.Release();
    Frames(2);
    // The first tap stops the fling and the second clicks. As the first was used up, the second
    // must not pass for the latter half of a double tap.
    Tap(root);
    Tap(root);
    EXPECT_TRUE(clicks == 2 && !Service<LastTap>().IsSecondHalf()) << "a double tap stops it and clicks";
    EXPECT_EQ(received.back(), area.Position().y);

    area.SetPosition({0, 0.5f});
    // Half of the range of 2000, applied without a frame. The handle follows in the next one: a
    // third of the content is visible, so it takes a third of the bar's 1000.
    EXPECT_EQ(area.content.AnchoredPosition().y, 1000);
    Node& bar = *root.Find("verticalBar");
    Frames();
    EXPECT_NEAR(bar.Find("handle")->Size().y, 333.3f, 0.1f);
    EXPECT_NEAR(bar.Find("handle")->WorldCenter().y, root.WorldCenter().y, 0.01f);
    pointer.Press(bar);
    // The bar is 20 wide at the right edge, so its centre is at 540 + 300 - 10. Moving 900 down
    // goes beyond its end, and the position must be held at 0.
    pointer.Move({540 + 290, 960 - 900});
    Frames(2);
    EXPECT_EQ(area.Position().y, 0);
}

TEST_F(ScrollTest, FollowsTheWheelAndTakesClicksMeanwhile) {
    Node& root = BuildArea();
    const Node& content = root.Get<ScrollArea>()->content;
    auto offset = [&] { return content.AnchoredPosition().y; };
    int clicks = 0;
    for (const Ref<Node>& row : content.Children()) row->Get<Button>()->clicked.Add([&] { ++clicks; });
    Frames();
    pointer.Move({540, 960});
    pointer.Turn(-2);
    Frames(40);
    // One notch of the wheel scrolls by 200, spread over several frames.
    EXPECT_NEAR(offset(), 400, 0.1f);

    pointer.Turn(-2);
    Frames(3);
    EXPECT_GT(offset(), 500);
    // Unlike a fling, motion from the wheel doesn't swallow the click. The tap stops it on the way
    // to 800 and still reaches the row.
    Tap(root);
    EXPECT_EQ(clicks, 1);
    const float stopped = offset();
    Frames(10);
    EXPECT_TRUE(offset() == stopped && stopped < 800) << "the click has stopped it";

    // Nine notches are 1800, more than the way back to the top. The offset is checked in each
    // frame because a short bounce would be gone by the end.
    pointer.Turn(9);
    for (int frame = 0; frame < 40; ++frame) {
        Frames();
        EXPECT_GT(offset(), -0.1f) << "it doesn't bounce";
    }
    EXPECT_NEAR(offset(), 0, 0.1f);
}

TEST_F(ScrollTest, BouncesAtItsEnds) {
    Node& root = BuildArea();
    auto& area = *root.Get<ScrollArea>();
    Frames(2);
    DragBy(root, {0, -400});
    float pulled = area.content.AnchoredPosition().y;
    // The pointer went 400 beyond the top, but the content follows by less than 250.
    EXPECT_TRUE(pulled < -100 && pulled > -250) << "overscroll is damped: " << pulled;
    pointer.Release();
    Frames(60);
    EXPECT_NEAR(area.content.AnchoredPosition().y, 0, 0.01f);

    // 0.02 puts the offset at 1960, just 40 before the end, so the fling is sure to overshoot
    // 2000. It must come back to exactly 0.
    area.SetPosition({0, 0.02f});
    DragBy(root, {0, 600}, 3);
    pointer.Release();
    float farthest = 0;
    for (int i = 0; i < 80; ++i, Frames()) farthest = std::max(farthest, area.content.AnchoredPosition().y);
    EXPECT_TRUE(farthest > 2010 && farthest < 2600) << farthest;
    EXPECT_EQ(area.Position().y, 0);

    DragBy(root, {0, -300});
    // Switched off while the drag is still held, so the pointer's later moves must be ignored.
    area.SetEnabled(false);
    float before = area.content.AnchoredPosition().y;
    pointer.Move({540, 0});
    Frames(5);
    EXPECT_EQ(area.content.AnchoredPosition().y, before) << "switched off, it stays where it is";
}

TEST_F(ScrollTest, ForwardsDragsThatItCannotScroll) {
    // A horizontal strip inside a vertical area. The main direction of a drag decides who gets it,
    // and the other one must not move at all, not even by the 10 pixels of sideways motion.
    Node& root = Build(
        R"({"size": [600, 1000], "ScrollArea": {}, "children": [{"name": "content", "anchor": "fill-top", "size": [0, 3000], "children": [
        {"name": "strip", "anchor": "fill-top", "size": [0, 600], "ScrollArea": {"horizontal": true, "vertical": false}, "children": [
            {"name": "content", "anchor": "fill-left", "size": [2000, 0]}]}]}]})");
    auto &outer = *root.Get<ScrollArea>(), &strip = *root.FindBelow("strip")->Get<ScrollArea>();
    Frames();
    DragBy(strip.node, {-200, 10});
    pointer.Release();
    Frames(90);
    EXPECT_GT(strip.Position().x, 0.1f);
    EXPECT_EQ(outer.Position().y, 1);
    float x = strip.Position().x;
    DragBy(strip.node, {10, 200});
    EXPECT_EQ(strip.Position().x, x);
    EXPECT_LT(outer.Position().y, 0.95f);
    pointer.Release();

    outer.SetPosition({0, 1});
    // Ends the motion left from the drag and leaves the pointer over the strip, where the wheel is
    // then turned.
    Tap(strip.node);
    pointer.Turn(-1);
    Frames(40);
    EXPECT_EQ(strip.Position().x, x) << "nor does it take the wheel";
    EXPECT_NEAR(outer.content.AnchoredPosition().y, 200, 0.1f);
}

// ---- recycling lists ------------------------------------------------------------------------------------------------

class Rows final : public Component, public CellSource {
  public:
    // The list must already be on the node when this component is added, since the result is used
    // unchecked.
    RecyclingList& list = *node.Get<RecyclingList>();
    std::vector<float> heights;  // per item; 200 for the others
    bool bare = false;           // cells come without a size, and are filled later
    // Counts the cells created, not those handed out, which shows whether cells are reused.
    int made = 0;
    // Beside the list and not inside it, so that unused cells are never among the visible ones.
    Node& pool = node.Parent()->AddChild("pool");

    // Takes the last pooled cell and makes a new one only if the pool is empty. The cell is still
    // in the pool on return, so it must be moved out before the next call, or that call would
    // return the same one. The size is set each time because a reused cell may have kept another
    // item's height.
    Node& GetObject(int index) override {
        Node& cell = pool.ChildCount() > 0 ? pool.Child(pool.ChildCount() - 1)
                                           : (++made, pool.AddChild("cell").Add<ClickArea>().node);
        cell.name = "new" + std::to_string(index);
        cell.SetSize({300, bare ? 0 : 200});
        return cell;
    }
    void ReturnObject(Node& cell) override { cell.SetParent(pool, Keep::Local); }
    void ProvideData(Node& cell, int index) override {
        if (bare) return;
        cell.name = std::to_string(index);
        // Endless lists ask for negative indices too, so both bounds are checked before the
        // lookup.
        cell.SetHeight(index >= 0 && static_cast<size_t>(index) < heights.size() ? heights[static_cast<size_t>(index)]
                                                                                 : 200);
    }
    // The first and the last visible item, each with its offset from the view's edge.
    std::string Shown() const {
        std::string first, last;
        Rect view = list.viewport.LocalRect();
        for (size_t i = 0; i < list.content.ChildCount(); ++i) {
            const Node& cell = list.content.Child(i);
            Vec2 middle = list.viewport.ToLocal(cell.WorldCenter());
            Rect area{middle - cell.Size() * 0.5f, cell.Size()};
            // Cells that merely touch the edge, or overlap it by a rounding error, don't count as
            // visible.
            if (area.Intersect(view).size.y < 0.01f) continue;
            if (first.empty()) first = fmt::format("{}@{}", cell.name, std::lround(view.Max().y - area.Max().y));
            last = fmt::format("{}@{}", cell.name, std::lround(area.min.y - view.min.y));
        }
        return first + " " + last;
    }
};

struct ListTest : UiTest {
    // The text is inserted after the "size" entry and must therefore begin with a comma. Rows is
    // added after the build because it looks up the list, and it becomes the source before any
    // cells are requested.
    Rows& BuildList(std::string_view group = "") {
        Node& root = Build(fmt::format(R"({{"size": [600, 1000], "RecyclingList": {{}}, "children": [
            {{"name": "content", "anchor": "fill-top", "size": [0, 0]{}}}]}})",
                                       group));
        Rows& rows = root.Add<Rows>();
        rows.list.SetSource(rows);
        return rows;
    }
};

TEST_F(ListTest, HasCellsOnlyForVisibleItems) {
    Rows& rows = BuildList();
    auto& list = rows.list;
    list.SetCount(1000);
    list.Refill();
    EXPECT_EQ(rows.Shown(), "0@0 4@0");
    EXPECT_EQ(list.Position().y, 0);
    list.Refill(500);
    EXPECT_EQ(rows.Shown(), "500@0 504@0");
    // Five items fit into the view, so the first visible one runs from 0 to 995, and 995 is what
    // the position is measured against.
    EXPECT_NEAR(list.Position().y, 500.0f / 995, 0.001f);
    list.Refill(998);
    EXPECT_EQ(rows.Shown(), "995@0 999@0") << "it starts at an earlier item because too few follow";
    EXPECT_EQ(list.Position().y, 1);

    DragBy(rows.node, {0, -400});
    EXPECT_EQ(rows.Shown().substr(0, 3), "993");
    pointer.Release();
    Frames(200);
    // Over a thousand items and several jumps, cells must come from the pool. Each one is either
    // in the content or in the pool, which the sum below verifies.
    EXPECT_LT(rows.made, 12);
    EXPECT_EQ(list.content.ChildCount() + rows.pool.ChildCount(), static_cast<size_t>(rows.made)) << "none is lost";

    list.Refill();
    // Twenty notches are 4000, or twenty items of 200. The row that was under the pointer goes
    // back to the pool on the way, and the scrolling must not end with it.
    pointer.Turn(-20);
    Frames(60);
    EXPECT_EQ(rows.Shown(), "20@0 24@0") << "although the row under the wheel has left the list";

    list.SetCount(2);
    list.Refill();
    Frames();
    // Two items fill 400 of 1000, which leaves 600 below the second.
    EXPECT_EQ(rows.Shown(), "0@0 1@600");
    EXPECT_EQ(list.Position().y, 1) << "the last one is in view";
    list.SetCount(0);
    Frames();
    EXPECT_EQ(list.content.ChildCount(), 0u);
}

TEST_F(ListTest, LetsCellsDifferInSize) {
    Rows& rows = BuildList();
    auto& list = rows.list;
    rows.heights = {100, 700, 150, 400, 90, 300, 250, 600, 120, 80};
    list.SetCount(10);
    list.Refill();
    // The first four heights add up to 1350, so item 3 reaches 350 below the view.
    EXPECT_EQ(rows.Shown(), "0@0 3@-350");
    list.Refill(9);
    // Items 6 to 9 are 1050 high, so the first is cut by 50 when the last ends at the edge. With
    // item 9 at 500, items 7 to 9 are 1220 high and item 7 is cut by 220.
    EXPECT_EQ(rows.Shown(), "6@-50 9@0");
    rows.heights[9] = 500;
    list.RefreshCells();
    EXPECT_EQ(rows.Shown(), "7@-220 9@0") << "a chat's last line stays at the end while it grows";

    // The cells first arrive without a height and get it at the refresh. The list must still end
    // up at its last item, as if the heights had been known from the start.
    rows.bare = true;
    list.Refill(9);
    rows.bare = false;
    list.RefreshCells();
    EXPECT_EQ(rows.Shown(), "7@-220 9@0");
    list.SetPosition({0, 0});
    Frames();
    EXPECT_EQ(rows.Shown(), "0@0 3@-350");
    // The content is 3210 high, so 40 drags of 150 are more than enough to reach the end, passing
    // all the different heights.
    for (int i = 0; i < 40; ++i) {
        DragBy(rows.node, {0, 150}, 3);
        pointer.Release();
        Frames();
    }
    Frames(90);
    EXPECT_EQ(rows.Shown(), "7@-220 9@0") << "no cell was skipped on the way down";
    EXPECT_EQ(list.Position().y, 1);
}

TEST_F(ListTest, ScrollsToAnItem) {
    Rows& rows = BuildList();
    auto& list = rows.list;
    list.SetCount(100);
    list.Refill();
    auto task = list.ScrollTo(50, RealMs(500));
    std::string before = rows.Shown();
    // The 500 ms take exactly twenty frames: after 19 the task is still running, and one more
    // completes it.
    for (int i = 0; i < 19; ++i) Frames();
    EXPECT_FALSE(task.Finished());
    EXPECT_NE(rows.Shown(), before);
    Frames();
    EXPECT_TRUE(task.Succeeded());
    EXPECT_EQ(rows.Shown(), "50@0 54@0");
    // Without a duration the jump happens at once, so no frame is needed. Item 99 can't be at the
    // top, since only five items fit and the list ends there.
    list.ScrollTo(99, RealMs(0)).Detach();
    EXPECT_EQ(rows.Shown(), "95@0 99@0") << "no further than the end";

    task = list.ScrollTo(0, RealMs(500));
    // A drag during the scroll ends the task without success, so that a waiting caller can tell it
    // from an arrival.
    DragBy(rows.node, {0, 50});
    EXPECT_TRUE(task.Finished() && !task.Succeeded()) << "the player takes over";
}

TEST_F(ListTest, ScrollsGridsByLines) {
    Rows& rows = BuildList(R"(, "Grid": {"cell": [200, 200], "columns": 3, "spacing": [0, 50]})");
    auto& list = rows.list;
    list.SetCount(100);
    list.Refill(50);
    // Item 50 is in the line that starts with 48. Four lines of 200 and three gaps of 50 take 950,
    // so twelve cells are visible and 50 remain below.
    EXPECT_EQ(rows.Shown(), "48@0 59@50");
    list.Refill(99);
    // A hundred items make 34 lines, the last of them with item 99 alone. The view ends with it,
    // and the 50 left over are above item 90.
    EXPECT_EQ(rows.Shown(), "90@50 99@0") << "the last line has one cell";
    list.SetPosition({0, 0});
    EXPECT_EQ(rows.Shown(), "0@0 11@50");
}

TEST_F(ListTest, ScrollsEndlessly) {
    Rows& rows = BuildList();
    // A negative count removes both ends. Dragging back from item 0 must bring up items with
    // negative indices, whose names begin with a minus sign.
    rows.list.SetCount(-1);
    rows.list.Refill();
    DragBy(rows.node, {0, -500});
    EXPECT_EQ(rows.Shown()[0], '-') << rows.Shown();
}

}  // namespace
