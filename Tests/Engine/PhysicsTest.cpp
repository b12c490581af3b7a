/*
 * Places circles, boxes and triggers on a stage and checks which colliders the overlap queries
 * find and which events the triggers report. The fixture's helpers add the colliders, and node
 * names stand for them in the expectations. Queries answer at once from the current positions,
 * while entries are noticed when Step advances the loop. Trigger callbacks append to the shared
 * `trace`, which Step hands over and empties.
 */
#include <gtest/gtest.h>

#include "Engine/Physics/Physics.h"
#include "Engine/Scene/Stage.h"

namespace {

struct PhysicsTest : testing::Test {
    MainLoop loop;
    // Services belong to the current loop, so `loop` has to be declared, and thus built, before
    // these references.
    Stage& stage = Service<Stage>();
    Physics& physics = Service<Physics>();
    std::vector<std::string> trace;
    using Names = std::vector<std::string>;

    template <class T>
    T& Add(std::string name, Vec2 at, int64_t key = 0, std::string layer = "Enemy") {
        Node& node = stage.Root().AddChild(std::move(name));
        node.SetPosition(at);
        node.layer = std::move(layer);
        T& collider = node.Add<T>();
        collider.key = key;
        return collider;
    }
    CircleCollider& Circle(std::string name, Vec2 at, int64_t key = 0) {
        return Add<CircleCollider>(std::move(name), at, key);
    }

    CircleCollider& Trigger(std::string name, Vec2 at, int64_t key = 0) {
        auto& trigger = Circle(name, at, key);
        trigger.trigger = true;
        // Captures `name` by value because the callback runs after this call has returned.
        trigger.Entered = [this, name](Collider& other) { trace.push_back(name + "+" + other.node.name); };
        trigger.Left = [this, name](Collider& other) { trace.push_back(name + "-" + other.node.name); };
        return trigger;
    }
    Names Step() {
        loop.Step(RealMs(20));
        return std::exchange(trace, {});
    }
    static Names NamesOf(std::span<Collider*> found) {
        Names names;
        for (Collider* collider : found) names.push_back(collider->node.name);
        return names;
    }
    Names Within(Vec2 center, float radius, LayerMask layers = Physics::AllLayers) {
        Collider* buffer[8];
        return NamesOf(physics.OverlapCircle(center, radius, layers, buffer));
    }
};

TEST_F(PhysicsTest, QueriesCurrentPositionsInKeyOrder) {
    auto& a = Circle("a", {0, 0}, 30);
    auto& b = Circle("b", {2, 0}, 10);
    Circle("c", {4, 0}, 20);
    Add<CircleCollider>("friend", {1, 0}, 1, "Unit");
    // The circles have a radius of 0.5 here: 1.5 + 0.5 just reaches a and c at distance 2, while
    // 1.49 misses them.
    EXPECT_EQ(Within({2, 0}, 1.5f), (Names{"friend", "b", "c", "a"})) << "touching is enough";
    EXPECT_EQ(Within({2, 0}, 1.49f, physics.Layer("Enemy")), (Names{"b"}));
    a.node.SetPosition(Vec2{2, 1});
    b.SetEnabled(false);
    EXPECT_EQ(Within({2, 0}, 1), (Names{"friend", "a"})) << "without a step in between";
    a.SetRadius(0.1f);
    a.node.layer = "Unit";
    EXPECT_EQ(Within({2, 0}, 0.5f), (Names{"friend"}));
    Collider* buffer[2];
    b.SetEnabled(true);
    // All four are in range, but the buffer has two slots, so keys 1 and 10 win over 20 and 30.
    EXPECT_EQ(NamesOf(physics.OverlapCircle({2, 0}, 9, Physics::AllLayers, buffer)), (Names{"friend", "b"}))
        << "the lowest keys";
}

TEST_F(PhysicsTest, HandlesRotatedAndScaledBoxes) {
    auto& box = Add<BoxCollider>("box", {10, 0});
    box.SetSize({4, 2});
    EXPECT_EQ(box.Bounds().size, Vec2(4, 2));
    EXPECT_TRUE(Within({10, 1.5f}, 0.4f).empty());
    box.node.SetRotation(90);
    EXPECT_FALSE(Within({10, 1.5f}, 0.4f).empty());
    box.node.SetRotation(45);
    EXPECT_FLOAT_EQ(box.Bounds().size.y, 6 * std::sqrt(0.5f));
    // Along the box's own axes the point is at about (1.41, -1.41), which is 0.41 beyond the half
    // height of 1.
    EXPECT_TRUE(Within({12, 0}, 0.3f).empty()) << "inside its bounds, yet outside the box";
    box.node.SetRotation(0);
    box.node.SetScale(Vec2{-1, 3});
    box.SetOffset({1, 0});
    // The mirrored scale turns the offset into -1, so the centre is at x = 9, and 4 by 6 around it
    // starts at (7, -3).
    EXPECT_EQ(box.Bounds().min, Vec2(7, -3));

    Collider* buffer[4];
    auto in = [&](Vec2 center, Vec2 size, float degrees) {
        return !physics.OverlapBox(center, size, degrees, Physics::AllLayers, buffer).empty();
    };
    EXPECT_FALSE(in({9, 4.5f}, {2.5f, 2.5f}, 0));
    // Upright, the lower edge is at 4.5 - 1.25 = 3.25, above the box's top at 3; turned, the
    // lowest corner reaches 2.73.
    EXPECT_TRUE(in({9, 4.5f}, {2.5f, 2.5f}, 45));
    EXPECT_FALSE(in({12.5f, 4.5f}, {2.5f, 2.5f}, 45)) << "corner to corner";
}

TEST_F(PhysicsTest, ReportsTriggerEnterAndLeave) {
    Trigger("late", {0, 0}, 9);
    auto& zone = Trigger("zone", {0, 0.5f}, 5);
    auto& b = Circle("b", {0, 0}, 2);
    auto& a = Circle("a", {0.5f, 0}, 1);
    int stayed = 0;
    zone.Stayed = [&](Collider&) { ++stayed; };
    // Triggers report in key order, each going through the others by key, and two overlapping
    // triggers report each other.
    EXPECT_EQ(Step(), (Names{"zone+a", "zone+b", "zone+late", "late+a", "late+b", "late+zone"}));
    a.node.SetPosition(Vec2{50, 0});
    EXPECT_EQ(Step(), (Names{"zone-a", "late-a"}));
    // b and late stay during the second step; the step of entry doesn't count.
    EXPECT_EQ(stayed, 2);
    loop.SetTimeScale(0);
    b.node.SetPosition(Vec2{50, 0});
    EXPECT_EQ(Step(), Names{}) << "game time is paused";

    b.node.SetActive(false);
    EXPECT_EQ(std::exchange(trace, {}), (Names{"zone-b", "late-b"})) << "at once";
    zone.node.Destroy();
    EXPECT_EQ(std::exchange(trace, {}), (Names{"zone-late", "late-zone"}));
}

TEST_F(PhysicsTest, SurvivesListenersThatChangeEverything) {
    auto& bomb = Trigger("bomb", {0, 0});
    auto& a = Circle("a", {0, 0}, 1);
    auto& b = Circle("b", {0, 0}, 2);
    auto& c = Circle("c", {0, 0}, 3);
    bomb.Entered = [&](Collider& other) {
        trace.push_back("+" + other.node.name);
        // Without this check the entry of c in the second step would destroy b again.
        if (&other != &a) return;
        b.node.Destroy();
        c.SetEnabled(false);
        c.SetEnabled(true);
    };
    EXPECT_EQ(Step(), (Names{"+a"}));
    EXPECT_EQ(Step(), (Names{"+c"})) << "re-enabling counts as a new entry";
    bomb.Left = [&](Collider& other) {
        trace.push_back("-" + other.node.name);
        if (&other == &a) c.node.Destroy();
    };
    bomb.SetEnabled(false);
    // c is destroyed while a's leaving is being reported, and must still be reported exactly once.
    EXPECT_EQ(trace, (Names{"-a", "-c"}));
}

}  // namespace
