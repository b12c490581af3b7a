/*
 * Exercises pooled asset instances against a real stage and main loop, with layouts written to a
 * temporary folder. Most tests take instances from ResourceAsset, hand them back with
 * FreeInstance, and then check through weak references and hook counters whether a node was
 * reused, kept or destroyed. The later tests cover two holder components that draw their content
 * from the same assets, and a manager that limits how many nodes of a group are visible. Time
 * passes only through loop.Step, so timeouts and animations need explicit steps before they show
 * an effect.
 */
#include <gtest/gtest.h>

#include "Engine/Motion/Particles.h"
#include "Engine/Motion/Tween.h"
#include "Engine/Scene/Stage.h"
#include "Engine/TempFolder.h"
#include "Framework/ResourceAsset.h"
#include "Framework/TemplateHolder.h"
#include "Framework/VisiblePoolMgr.h"

// Counts its hook calls, so a test can tell a reused instance from a new one: a unit spawned,
// freed and spawned again has spawned == 2 and despawned == 1.
class PoolTestUnit final : public Component, public ISpawned, public IDespawned {
  public:
    int spawned = 0, despawned = 0;
    void Spawned() override { ++spawned; }
    void Despawned() override { ++despawned; }
};
REGISTER_COMPONENT(PoolTestUnit);

namespace {

// The folder becomes an asset root in the constructor, so a test may still write further layouts
// to it before it first asks for them.
struct PoolTest : testing::Test {
    TempFolder folder;
    MainLoop loop;
    Stage& stage = Service<Stage>();

    PoolTest() {
        // Position and scale differ from the defaults on purpose: a reused instance must return to
        // (3, 4) and 2, and not to zero and one.
        folder.Write("Player/unit.json", R"({"name": "unit", "at": [3, 4], "scale": 2, "PoolTestUnit": {}})");
        folder.Write("PoolTestUnit.json", R"({"PoolTestUnit": {}})");
        folder.Write("Sound.json", "{}");
        Service<Assets>().AddRoot(folder.path);
    }
    // Returns a weak reference that turns false when the instance is destroyed, which the tests
    // use to tell a waiting instance from a lost one.
    Ref<PoolTestUnit> Spawn() { return ResourceAsset::InstantiateAsset<PoolTestUnit>("Player/unit"); }
};

TEST_F(PoolTest, ReusesTheLastInstanceWithItsTransformReset) {
    auto first = Spawn(), second = Spawn();
    EXPECT_NE(first, second);
    second->node.SetParent(stage.Root());
    second->node.SetPosition(Vec2(50, 50));
    second->node.SetScale(7);
    second->node.SetRotation(90);
    Node& body = second->node.AddChild("body");
    // Leaves 10 ms animations running on the root and on a child at the time of the free. If they
    // survived it, the 20 ms step below would drive both scales to 9.
    for (Node* animated : {&second->node, &body}) Tween::Scale(*animated, 9, RealMs(10));
    ResourceAsset::FreeInstance(first);
    // The order matters: second is freed last, and the next Spawn() is expected to return it
    // rather than first.
    ResourceAsset::FreeInstance(second);
    EXPECT_FALSE(second->node.Active());
    EXPECT_EQ(second->despawned, 1);

    EXPECT_EQ(Spawn(), second);
    loop.Step(RealMs(20));
    EXPECT_TRUE(second->node.Active());
    EXPECT_EQ(Vec2(second->node.Position()), Vec2(3, 4));
    EXPECT_EQ(second->node.Scale(), Vec2(2, 2));
    EXPECT_EQ(body.Scale(), Vec2(1, 1)) << "the old animations have ended";
    EXPECT_EQ(second->node.Rotation(), 0);
    EXPECT_EQ(second->spawned, 2);

    // The pool is addressed by its template, the loaded asset node. First is waiting in it and is
    // destroyed, while second has been handed out again and survives.
    ObjectPool::ReleasePool(ResourceAsset::LoadAsset<Node>("Player/unit"));
    EXPECT_FALSE(first);
    EXPECT_TRUE(second) << "it is in use";
}

TEST_F(PoolTest, IgnoresDoubleAndForeignFrees) {
    auto unit = Spawn();
    ResourceAsset::FreeInstance(unit);
    // The same instance again, this time named by its node instead of its component.
    ResourceAsset::FreeInstance(&unit->node);
    EXPECT_EQ(unit->despawned, 1);
    // Had the second free put the unit into the pool twice, both calls would return the same unit.
    EXPECT_NE(Spawn(), Spawn());

    Node& unpooled = stage.Root().AddChild("stranger");
    // A node that came from no pool is left alone, still active, and null is accepted.
    ResourceAsset::FreeInstance(unpooled);
    ResourceAsset::FreeInstance(nullptr);
    EXPECT_TRUE(unpooled.Active());
}

TEST_F(PoolTest, ASceneChangeDropsPoolsAndAllButPersistentAssets) {
    // Three fates for one asset: waiting goes back to the pool, used moves below the persistent
    // node, and inUse stays on the stage.
    auto waiting = Spawn(), used = Spawn(), inUse = Spawn();
    ResourceAsset::FreeInstance(waiting);
    used->node.SetParent(stage.Persistent());
    // The flag makes the asset persistent: it outlasts the plain ClearAll() and goes with
    // ClearAll(true).
    auto screen = ResourceAsset::InstantiateAsset<PoolTestUnit>("PoolTestUnit", true);
    ResourceAsset::ClearAll();
    EXPECT_FALSE(waiting);
    ASSERT_TRUE(inUse) << "an instance in use lives until the scene is unloaded";
    EXPECT_EQ(inUse->node.Parent(), &stage.Root());
    ASSERT_TRUE(used && screen);
    EXPECT_FALSE(ResourceAsset::HasAsset<Node>("Player/unit"));
    EXPECT_TRUE(ResourceAsset::HasAsset<Node>("PoolTestUnit"));
    // With no pool left to return to, the instance is destroyed instead of being deactivated.
    ResourceAsset::FreeInstance(used);
    EXPECT_FALSE(used) << "its pool is gone";
    ResourceAsset::ClearAll(true);
    EXPECT_FALSE(ResourceAsset::HasAsset<Node>("PoolTestUnit"));
}

TEST_F(PoolTest, LoadsByTypeAndRetriesMissingAssets) {
    // Without an address the type's name serves as one, which finds PoolTestUnit.json.
    EXPECT_TRUE(ResourceAsset::InstantiateAsset<PoolTestUnit>());
    EXPECT_THROW(ResourceAsset::InstantiateAsset<PoolTestUnit>("Sound"), std::runtime_error)
        << "the layout lacks the component";
    // A failed load must not be remembered, or the attempt after the file is written would fail as
    // well.
    EXPECT_THROW(ResourceAsset::InstantiateAsset("Late"), std::runtime_error);
    folder.Write("Late.json", "{}");
    EXPECT_TRUE(ResourceAsset::InstantiateAsset("Late"));
}

TEST_F(PoolTest, GeneralLayoutReplacesADamagedOne) {
    // An unclosed brace can't be parsed. A damaged layout and a missing one both lead to the
    // general address, while a readable one wins even though the alternative exists too.
    folder.Write("Player/damaged.json", "{");
    for (const char* address : {"Player/damaged", "Player/missing"})
        EXPECT_EQ(ResourceAsset::LayoutOr(address, "Player/unit"), "Player/unit");
    EXPECT_EQ(ResourceAsset::LayoutOr("Player/unit", "Sound"), "Player/unit");
}

TEST_F(PoolTest, PreinstantiatesInstances) {
    auto task = ResourceAsset::PreInstantiateAssetAsync("Player/unit", 3);
    loop.Step(RealMs(25));
    ASSERT_TRUE(task.Succeeded());
    EXPECT_EQ(stage.FindAll<PoolTestUnit>().size(), 3u);
    // The three spawns use up the prepared instances. A count above 3 would mean that one was
    // created anew.
    for (int i = 0; i < 3; ++i) Spawn();
    EXPECT_EQ(stage.FindAll<PoolTestUnit>().size(), 3u);
}

TEST_F(PoolTest, HoldersShareInstancesAndExpireIdleOnes) {
    folder.Write("Holder.json", R"({"TemplateHolder": {"asset": "Player/unit"}})");
    Node& list = stage.Root().AddChild("list");
    std::vector<Ref<Node>> copies;
    // One instance more than the 50 that are expected to stay once all are idle.
    for (int i = 0; i < 51; ++i) copies.push_back(Build("Holder", list)->Get<TemplateHolder>()->Shown());
    auto alive = [&] { return std::ranges::count_if(copies, [](const Ref<Node>& copy) { return !!copy; }); };
    // Hiding the list makes its holders give their instances back; the step gives them time to do
    // so.
    list.SetActive(false);
    loop.Step(RealMs(25));
    EXPECT_EQ(alive(), 50);

    Ref<Node> again = Build("Holder", stage.Root())->Get<TemplateHolder>()->Shown();
    // The new holder shows one of the surviving copies, so 49 stay idle.
    EXPECT_EQ(std::ranges::count(copies, again), 1);
    EXPECT_TRUE(again->Active());
    // Slightly more than a second per step. About 30 steps pass without loss and the rest destroy
    // one instance each: 50 - 4 = 46, with one step of tolerance.
    for (int second = 0; second < 33; ++second) loop.Step(RealMs(1001));
    EXPECT_NEAR(alive(), 46, 1) << "after 30 idle seconds, one instance is destroyed per second";
}

TEST_F(PoolTest, AHolderPlaysItsParticlesForAWhile) {
    folder.Write("Glow.json", R"({"Particles": {"playsOnActivation": false}})");
    folder.Write("Holder.json",
                 R"({"active": false, "UIParticleHolder": {"asset": "Glow", "scale": 3, "delayActive": true}})");
    Node& node = *Build("Holder", stage.Root());
    auto& holder = *node.Get<UIParticleHolder>();
    auto pass = [&](int frames) {
        while (frames--) loop.Step(RealMs(100));
    };
    // The node starts inactive, so Play() also has to activate it.
    holder.Play();
    pass(15);
    holder.Play();
    pass(1);
    EXPECT_TRUE(holder.Shown()->Get<Particles>()->Playing());
    EXPECT_EQ(holder.Shown()->Scale(), Vec2(3, 3));
    // 3.1 seconds after the first call but 1.6 after the second. The node is still active, so the
    // second call has restarted the time; at 2.2 seconds it is over and the instance has left the
    // holder.
    pass(15);
    EXPECT_TRUE(node.Active()) << "the later call counts";
    pass(6);
    EXPECT_FALSE(node.Active());
    EXPECT_EQ(node.ChildCount(), 0u);
}

TEST_F(PoolTest, LimitsVisibleInstancesPerGroup) {
    std::vector<Ref<Node>> effects;
    for (int i = 0; i < 5; ++i) effects.push_back(stage.Root().AddChild("effect"));
    auto show = [&](size_t i, bool isShow = true) {
        VisiblePoolMgr::ShowObject(isShow, *effects[i], VisiblePoolMgr::Aoe_5106_2);
    };
    // One character per effect: 1 is active, 0 is hidden and - is destroyed.
    auto shown = [&] {
        std::string text;
        for (const auto& effect : effects) text += !effect ? '-' : effect->Active() ? '1' : '0';
        return text;
    };
    // Effect 2 is shown twice but takes one slot, so the fourth distinct effect is the one that
    // pushes out effect 0. Effect 4 is active merely because it hasn't been passed to the manager
    // yet.
    for (size_t i : {0, 1, 2, 2, 3}) show(i);
    EXPECT_EQ(shown(), "01111");
    show(0);
    EXPECT_EQ(shown(), "01111") << "too early";
    // Five seconds pass, after which an effect that was pushed out may return.
    for (int i = 0; i < 25; ++i) loop.Step(RealMs(200));
    show(0);
    EXPECT_EQ(shown(), "10111") << "the oldest is hidden in turn";
    // Activated behind the manager's back; the next ShowObject call hides it again.
    effects[1]->SetActive(true);
    effects[2]->Destroy();
    show(4);
    EXPECT_EQ(shown(), "10-11") << "a hidden one stays hidden, and a destroyed one frees its slot";
    show(1, false);
    show(1);
    EXPECT_EQ(shown(), "11-01") << "one that left the group may return immediately";
    VisiblePoolMgr::SetMaxShowCount(VisiblePoolMgr::Aoe_5106_2, 2);
    EXPECT_EQ(shown(), "01-01") << "only the two newest stay";
    // Forgets the group without hiding its members: 1 and 4 stay active, and 3 joins without
    // pushing one of them out.
    VisiblePoolMgr::ClearAllObject();
    show(3);
    EXPECT_EQ(shown(), "01-11");
}

}  // namespace
