/*
 * Reuses built layouts instead of destroying them. Take hands out an idle copy or builds one, and
 * FreeInstance resets it and puts it back. Pools are kept per layout, and each copy carries a
 * PooledCopy that knows its pool and whether it is in use. The copy's link to the pool is weak, so
 * one that outlives its pool is destroyed when it is freed.
 */
#include "Framework/ObjectPool.h"

#include <unordered_map>

#include "Engine/Motion/Tween.h"
#include "Engine/Scene/Stage.h"

namespace {

constexpr size_t MaxIdle = 10'000;

struct Pool {
    // Keeps the layout alive, so its address stays a valid key in Pools.
    std::shared_ptr<Layout> layout;
    Ref<Node> root;
    std::vector<Ref<Node>> idle;
};

struct Pools {
    std::unordered_map<const Layout*, std::shared_ptr<Pool>> all;
};

class PooledCopy : public Component {  // Marks the root of a pooled instance.
  public:
    std::weak_ptr<Pool> pool;
    bool inUse = false;

    void Reset() const {
        if (framed) node.SetFrame(frame);
        node.SetPosition(position);
        node.SetRotation(rotation);
        node.SetScale(scale);
    }

  private:
    // Read when the component is added, right after the build, so Reset() brings back the layout's
    // own placement.
    bool framed = node.HasFrame();
    Node::Frame frame = node.GetFrame();
    Vec3 position = node.Position();
    float rotation = node.Rotation();
    Vec2 scale = node.Scale();
};

template <class Listener>
void Notify(const Node& copy, void (Listener::*hook)()) {
    std::vector<Listener*> listeners;  // Collected first, because a listener may add components.
    // Only components on the copy's root node are told; those on its children aren't.
    for (const auto& component : copy.Components()) {
        if (auto* listener = dynamic_cast<Listener*>(component.Get())) listeners.push_back(listener);
    }
    for (Listener* listener : listeners) (listener->*hook)();
}

}  // namespace

Node& ObjectPool::Take(const std::shared_ptr<Layout>& layout, bool persistent) {
    if (!layout) throw std::invalid_argument("can't pool a null layout");
    Node& persistentRoot = Service<Stage>().Persistent();
    auto& pool = Service<Pools>().all[layout.get()];
    if (!pool) pool = std::make_shared<Pool>(layout, persistentRoot.AddChild("[PoolManager]"));

    Ref<Node> copy;
    // Idle copies may have been destroyed elsewhere, so dead references are dropped until a live
    // one turns up.
    while (!copy && !pool->idle.empty()) {
        copy = pool->idle.back();
        pool->idle.pop_back();
    }
    if (!copy) {
        copy = layout->Build(*pool->root);
        copy->Add<PooledCopy>().pool = pool;
    }
    copy->Get<PooledCopy>()->inUse = true;
    if (persistent) copy->SetParent(persistentRoot, Keep::Local);
    copy->SetActive(true);
    Notify(*copy, &ISpawned::Spawned);
    return *copy;
}

void ObjectPool::FreeInstance(Ref<Object> instance) {
    Ref<Node> node = instance.As<Node>();
    if (auto component = instance.As<Component>()) node = component->node;
    PooledCopy* copy = node ? node->Get<PooledCopy>() : nullptr;
    // Ignores objects that aren't pooled and copies already freed. The flag is cleared before the
    // hooks run, so a hook that frees the copy again does nothing.
    if (!copy || !std::exchange(copy->inUse, false)) return;

    Notify(*node, &IDespawned::Despawned);
    // A hook may have destroyed the node.
    if (!node) return;

    auto pool = copy->pool.lock();
    if (!pool || !pool->root || pool->idle.size() >= MaxIdle) return node->Destroy();
    // Tweens are stopped before the reset, or they could go on changing an idle copy.
    Tween::KillBelow(*node);
    node->SetActive(false);
    node->SetParent(*pool->root, Keep::Local);
    copy->Reset();
    pool->idle.push_back(node);
}

void ObjectPool::Fill(const std::shared_ptr<Layout>& layout, int count) {
    // All copies are taken before one is freed; otherwise the same copy would be handed out each
    // time. With 3 idle copies, a count of 5 builds 2.
    std::vector<Ref<Node>> copies;
    while (count-- > 0) copies.push_back(GetInstance(layout));
    for (const Ref<Node>& copy : copies) FreeInstance(copy);
}

void ObjectPool::ReleasePool(const std::shared_ptr<Layout>& layout) {
    auto pool = Service<Pools>().all.find(layout.get());
    if (pool == Service<Pools>().all.end()) return;
    // Copies in use are left alone and can still return, as the pool itself stays.
    for (const Ref<Node>& copy : std::exchange(pool->second->idle, {})) {
        if (copy) copy->Destroy();
    }
}

void ObjectPool::Clear() {
    // The registry is emptied first, so a Take from here on starts a new pool.
    for (auto& [layout, pool] : std::exchange(Service<Pools>().all, {})) {
        if (!pool->root) continue;
        for (PooledCopy* copy : pool->root->GetAllBelow<PooledCopy>()) {  // A battle uses them until its scene exits.
            // Only copies directly below the root need moving, to escape its destruction.
            if (copy->inUse && copy->node.Parent() == pool->root.Get()) {
                copy->node.SetParent(Service<Stage>().Root(), Keep::Local);
            }
        }
        pool->root->Destroy();
    }
}
