/*
 * Checks which node the pointer hits, which component receives its events, and when a press
 * becomes a click. The tests queue presses, moves and releases on a simulated pointer and run
 * frames to deliver them. Watcher components in the JSON trees write down what reaches them, so a
 * test can compare the exact order. Points are in screen pixels around the centre (540, 960), and
 * world units are 100 times as large.
 */
#include "Engine/Ui/Button.h"
#include "Engine/Ui/Image.h"
#include "Engine/Ui/UiTest.h"

class Watcher final : public Component {
  public:
    std::vector<std::string> seen;
    Vec2 moved{0, 0};
    // Hands over the record and empties it, so each check sees just what came since the last one.
    std::vector<std::string> Seen() { return std::exchange(seen, {}); }

    // Lets a button's "click" text call the method by its name.
    OPERATION(OnNumber);
    void OnNumber(int number) { seen.push_back("number " + std::to_string(number)); }

    void OnPointerDown(const PointerEvent&) override { seen.push_back("down"); }
    void OnPointerUp(const PointerEvent&) override { seen.push_back("up"); }
    void OnPointerClick(const PointerEvent&) override { seen.push_back("click"); }
    void OnPointerDrag(const PointerEvent& event) override {
        moved += event.moved;
        // Consecutive drags become one entry, because their number depends on the frames; moved
        // still adds up all of them.
        if (seen.empty() || seen.back() != "drag") seen.push_back("drag");
    }
};
// Registered so that "Watcher" can be used as a key in the JSON trees.
REGISTER_COMPONENT(Watcher);

namespace {
using Lines = std::vector<std::string>;

struct PointerTest : UiTest {
    // The node must exist and have a Watcher, as neither result is checked.
    Watcher& At(Node& root, std::string_view name) { return *root.FindBelow(name)->Get<Watcher>(); }
    std::string Top(Vec2 point) {
        auto hits = Pointer::HitsAt(point);
        // The hits are ordered from the top down; an empty string means that nothing was hit.
        return hits.empty() ? "" : hits.front()->node.name;
    }
};

TEST_F(PointerTest, FindsWhatIsOnTop) {
    // "thin" lies over the centre but lets hits through. "cut" reaches from -100 to 700 around the
    // centre, yet its mask shows only 200 to 400. "over" comes later in the tree than "raised" at
    // the same place. The root has no image, so its empty parts catch nothing.
    Node& root = Build(R"({"name": "root", "size": [1000, 1000], "children": [
        {"name": "low", "size": [400, 400], "Image": {}, "children": [{"name": "inside", "size": [200, 200], "Image": {}}]},
        {"name": "mask", "at": [300, 0], "size": [200, 200], "Mask": {}, "children": [
            {"name": "cut", "size": [800, 100], "Image": {}}]},
        {"name": "thin", "size": [60, 60], "Image": {"catchesHits": false}},
        {"name": "raised", "at": [0, 150], "size": [100, 100], "Canvas": {"overrides": true, "sorting": {"order": 101}}, "Image": {}},
        {"name": "over", "at": [0, 150], "size": [100, 100], "Image": {}}]})");
    Vec2 middle(540, 960);
    EXPECT_EQ(Top(middle), "inside");
    EXPECT_EQ(Top(middle + Vec2(150, 0)), "low") << "the mask cuts it there";
    EXPECT_EQ(Top(middle + Vec2(250, 0)), "cut");
    EXPECT_EQ(Top(middle + Vec2(0, 150)), "raised") << "a canvas of a higher order beats the order of the tree";
    EXPECT_EQ(Top(middle + Vec2(0, 400)), "");

    Node& inside = *root.FindBelow("inside");
    auto& group = inside.Add<TransparencyGroup>();
    group.opacity = 0;
    EXPECT_EQ(Top(middle), "inside") << "opacity 0 still catches hits";
    group.catchesHits = false;
    EXPECT_EQ(Top(middle), "low");
    group.catchesHits = true;
    // A node scaled to zero covers no area, so what lies below it is hit, just as when it is
    // inactive.
    inside.SetScale(0);
    EXPECT_EQ(Top(middle), "low");
    inside.SetScale(1);
    inside.SetActive(false);
    EXPECT_EQ(Top(middle), "low");
}

TEST_F(PointerTest, HitTestsOneLayer) {
    Node& root = Build(R"({"size": [500, 500], "Raycaster": {}, "Image": {}, "children": [
        {"name": "view", "tag": "tip", "size": [100, 100], "Raycaster": {}, "Image": {}}]})");
    auto &all = *root.Get<Raycaster>(), &view = *root.Find("view")->Get<Raycaster>();
    ASSERT_EQ(view.HitsAt({540, 960}).size(), 1u);
    EXPECT_EQ(view.HitsAt({540, 960}).front()->node.tag, "tip");
    EXPECT_TRUE(view.HitsAt({640, 960}).empty());
    // Two images lie at this point, but the outer raycaster reports one hit: it doesn't add the
    // nested raycaster's layer to its own.
    EXPECT_EQ(all.HitsAt({540, 960}).size(), 1u);

    // A reference, so it shows the additions that follow.
    auto& list = canvas.Get<Canvas>()->raycasters;
    canvas.Get<Canvas>()->AddRaycaster(view);
    canvas.Get<Canvas>()->AddRaycaster(all, 0);
    // The index 7 is past the end but does not throw, because a duplicate is recognised before the
    // index matters. A new raycaster at 3 in a list of two does throw.
    canvas.Get<Canvas>()->AddRaycaster(all, 7);
    EXPECT_EQ(list, (std::vector<Ref<Raycaster>>{all, view}))
        << "a duplicate is ignored and the first position is kept";
    EXPECT_THROW(canvas.Get<Canvas>()->AddRaycaster(root.AddChild("new").Add<Raycaster>(), 3), std::out_of_range);
}

TEST_F(PointerTest, BubblesToTheNearestHandler) {
    Node& root = Build(R"({"name": "panel", "size": [600, 600], "Image": {}, "Watcher": {}, "children": [
        {"name": "button", "size": [200, 100], "Image": {}, "Watcher": {}, "children": [
            {"name": "icon", "size": [50, 50], "Image": {}}]}]})");
    auto &panel = *root.Get<Watcher>(), &button = At(root, "button");

    // The icon has no handler, so the events go up to the button, and they end there: the panel
    // must hear nothing.
    pointer.Click(*root.FindBelow("icon"));
    Frames();
    EXPECT_TRUE(pointer.WentDown() && pointer.Held() && !pointer.WentUp());
    EXPECT_EQ(button.Seen(), Lines{"down"}) << "the press is seen one frame before the click";
    Frames();
    EXPECT_TRUE(!pointer.WentDown() && !pointer.Held() && pointer.WentUp());
    EXPECT_EQ(button.Seen(), (Lines{"up", "click"}));
    Frames();
    EXPECT_FALSE(pointer.WentUp());

    pointer.Press(button.node);
    // This point is outside the button, which reaches 50 up from its centre, but still on the
    // panel. The drag and the release must stay with the node that was pressed.
    pointer.Move({540, 960 + 200});
    pointer.Release();
    Frames(3);
    EXPECT_EQ(button.Seen(), (Lines{"down", "drag", "up"})) << "the release goes to the pressed node, without a click";
    // 200 pixels are 2 world units; the tolerance of 0.25 leaves 25 pixels for the threshold.
    EXPECT_LT(std::abs(button.moved.y - 2), 0.25f) << "the whole distance less the drag threshold";
    EXPECT_TRUE(panel.Seen().empty());

    // The group on the root also covers the button below it, which still receives the press and
    // the release but no click.
    root.Add<TransparencyGroup>().interactable = false;
    Tap(button.node);
    EXPECT_EQ(button.Seen(), (Lines{"down", "up"}));
    EXPECT_TRUE(panel.Seen().empty()) << "a non-interactable node still blocks the pointer";
}

TEST_F(PointerTest, SurvivesTargetsDestroyedDuringAPress) {
    Node& root = Build(R"({"name": "panel", "size": [600, 600], "Image": {}, "Watcher": {}, "children": [
        {"name": "button", "size": [200, 100], "Image": {}, "Watcher": {}}]})");
    auto& panel = *root.Get<Watcher>();
    pointer.Press(*root.Find("button"));
    Frames();
    // Destroyed between press and release. The release must neither touch the dead node nor turn
    // into a click on the panel behind it.
    root.Find("button")->Destroy();
    pointer.Release();
    Frames();
    EXPECT_TRUE(panel.Seen().empty()) << "a press on something that is gone clicks nothing else";
    pointer.Press(root);
    // A cancelled press still ends with an "up", so a handler can undo what it did on "down", but
    // no click follows.
    pointer.Cancel();
    Frames(2);
    EXPECT_EQ(panel.Seen(), (Lines{"down", "up"}));

    auto& closing = root.AddChild("close").Add<Button>();
    closing.node.SetSize({100, 100});
    // The handler destroys the button whose click is being delivered, along with its parents.
    // Delivery must not use them afterwards.
    closing.clicked.Add([&] { root.Destroy(); });
    Tap(closing.node);
    EXPECT_EQ(canvas.ChildCount(), 0u);
}

TEST_F(PointerTest, DoubleTapClicksNothingThatOpenedUnderIt) {
    Node& root = Build(R"({"name": "card", "size": [600, 600], "Image": {}, "Button": {}, "children": [
        {"name": "popup", "size": [300, 300], "active": false, "Image": {}, "Button": {}}]})");
    Node& popup = *root.Find("popup");
    int opened = 0, bought = 0;
    root.Get<Button>()->clicked.Add([&] { ++opened; });
    popup.Get<Button>()->clicked.Add([&] { ++bought; });
    Tap(root);
    Tap(root);
    EXPECT_EQ(opened, 2) << "the same target takes every tap";
    popup.SetActive(true);
    // The popup has just appeared where the card was tapped, so this tap was probably meant for
    // the card and is swallowed.
    Tap(popup);
    EXPECT_EQ(bought, 0);
    pointer.Press(popup);
    // The time that counts is that of the press. Holding the finger down for twenty frames must
    // not turn an early tap into a valid one.
    Frames(20);
    pointer.Release();
    Frames(2);
    EXPECT_EQ(bought, 0) << "the finger came down in time, however long it rests";
    Tap(popup);
    EXPECT_EQ(bought, 1);

    popup.SetActive(false);
    Frames(20);
    Tap(root);
    popup.SetActive(true);
    pointer.Click(popup);
    // One long step, as when building a popup holds up the loop. The tap was already queued, so
    // the half second must not make it look like a late one.
    loop.Step(RealSeconds(0.5));
    Frames(2);
    EXPECT_EQ(bought, 1) << "the second tap waited while the popup was built";

    for (int tap = 0; tap < 4; ++tap) {  // At four frames per second.
        pointer.Click(popup);
        // Two steps for each tap, one for the press and one for the click. The taps are half a
        // second apart and all four count, from 1 to 5.
        for (int frame = 0; frame < 2; ++frame) loop.Step(RealSeconds(0.25));
    }
    EXPECT_EQ(bought, 5) << "the taps that follow a swallowed one count";
}

TEST_F(PointerTest, ClicksButtons) {
    // The delimiter J is needed because the text contains a closing parenthesis followed by a
    // quote, which would end a plain raw string. The three buttons reach the panel's Watcher in
    // different ways: by the bare method name, by the node's name and by the component's type.
    Node& root = Build(R"J({"name": "panel", "size": [600, 600], "Watcher": {}, "children": [
        {"name": "button", "size": [200, 100], "Image": {}, "Button": {"click": "OnNumber(3)"}},
        {"name": "other", "at": [0, 200], "size": [200, 100], "Button": {"click": "panel.OnNumber(4)"}},
        {"name": "third", "at": [0, -200], "size": [200, 100], "Button": {"click": "^Watcher.OnNumber(5)"}}]})J");
    auto& panel = *root.Get<Watcher>();
    auto& button = *root.Find("button")->Get<Button>();
    for (const char* name : {"button", "other", "third"}) Tap(*root.Find(name));
    EXPECT_EQ(panel.Seen(), (Lines{"number 3", "number 4", "number 5"}));

    Lines order;
    // Kept as named objects because Remove needs the same action that was added.
    Action<> first([&] { order.push_back("first"); }), second([&] { order.push_back("second"); });
    button.clicked.Add(first);
    button.clicked.Add(second);
    auto waiting = Start([&]() -> Task<> {
        // Waits for a single click and resumes after the handlers have run, so the second tap adds
        // no "next".
        co_await button.NextClick();
        order.push_back("next");
    });
    Tap(button.node);
    EXPECT_EQ(order, (Lines{"first", "second", "next"}));
    button.clicked.Remove(first);
    Tap(button.node);
    EXPECT_EQ(order, (Lines{"first", "second", "next", "second"}));

    // Converts the centre to pixels and goes 99 to the right, one pixel inside the edge. The
    // pressed button shrinks away from that point, so the click must not depend on its current
    // size.
    pointer.Press(button.node.WorldCenter() * 100.0f + Vec2(540 + 99, 960));
    pointer.Release();
    Frames(2);
    EXPECT_EQ(order.size(), 5u) << "it shrinks under the finger, yet its edge is clicked";
    Frames(8);
    EXPECT_EQ(button.node.World().Scale().x, canvas.Scale().x);

    auto never = button.NextClick();
    button.node.Destroy();
    // Destroying the button ends the wait without success, so that nobody waits forever.
    EXPECT_TRUE(never.Finished() && !never.Succeeded());
}

}  // namespace
