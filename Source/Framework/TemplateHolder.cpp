/*
 * Gives a node a copy of another layout while it is enabled and takes the copy back when it is
 * disabled. OnEnable borrows the copy from the pool of its layout, or builds one itself with
 * noPool; OnDisable hides it at once and hands it back in the next frame. The pools sit below the
 * stage's root, one per address, and the holders of a layout share them. The playable and particle
 * holders add to this by toggling their own node and overriding OnGoEnable.
 */
#include "Framework/TemplateHolder.h"

#include <deque>

#include "Engine/Motion/Particles.h"
#include "Engine/Scene/Stage.h"
#include "Framework/ResourceAsset.h"
#include "Framework/RoutineHelper.h"

REGISTER_COMPONENT(TemplateHolder);
REGISTER_COMPONENT(PlayableHolder);
REGISTER_COMPONENT(ParticleHolder);
REGISTER_COMPONENT(UIParticleHolder);

// ---- the pool of one layout -----------------------------------------------------------------------------------------

class TemplatePool final : public Component {
  public:
    explicit TemplatePool(std::shared_ptr<Layout> layout) : layout(std::move(layout)) {}

    static Ref<TemplatePool> EnsurePool(const std::string& address) {  // Null if the layout is missing.
        struct Pools {
            std::map<std::string, Ref<TemplatePool>> all;
        };
        // A reference into the map, so the assignment below also registers the pool. An entry is
        // null if its pool was destroyed or its layout was missing; both are tried again.
        Ref<TemplatePool>& pool = Service<Pools>().all[address];
        if (pool) return pool;
        if (auto layout = ResourceAsset::LoadAsset<Node>(address))
            pool = Service<Stage>().Root().AddChild("TemplatePool").Add<TemplatePool>(std::move(layout));
        return pool;
    }

    Node& Instantiate(Node& parent, bool delayActive) {
        // Copies can be destroyed while they wait. Dropping those first makes it valid to
        // dereference the last entry below.
        std::erase_if(cache, [](const Waiting& waiting) { return !waiting.copy; });
        if (cache.empty()) return layout->Build(parent);
        Node& copy = *cache.back().copy;
        cache.pop_back();
        copy.SetParent(parent, Keep::Local);
        copy.SetActive(!delayActive);
        return copy;
    }

    void Return(Node& copy) {
        if (cache.size() >= PoolSize) return copy.Destroy();
        copy.SetActive(false);
        copy.SetParent(node, Keep::Local);
        // The timeout is the same for each copy, so adding at the back keeps the earliest deadline
        // in front, and OnUpdate needs to look only there.
        cache.push_back({copy, Loop().RealTime() + PoolTimeout});
    }

    void OnUpdate() override {  // Destroys at most one instance per second, to avoid frame spikes.
        RealSeconds now = Loop().RealTime();
        if (cache.empty() || now < nextCheckAt) return;
        nextCheckAt = now + RealSeconds(1);
        if (now <= cache.front().timeoutAt) return;
        if (cache.front().copy) cache.front().copy->Destroy();
        cache.pop_front();
    }

  private:
    static constexpr size_t PoolSize = 50;
    static constexpr RealSeconds PoolTimeout{30};

    struct Waiting {
        Ref<Node> copy;
        RealSeconds timeoutAt;
    };
    std::shared_ptr<Layout> layout;
    std::deque<Waiting> cache;  // Oldest first.
    RealSeconds nextCheckAt;
};

// ---- holders --------------------------------------------------------------------------------------------------------

void TemplateHolder::OnEnable() {
    if (authored.noPool) {
        copy = Build(authored.asset, node);
    } else {
        pool = TemplatePool::EnsurePool(authored.asset);
        if (pool) copy = pool->Instantiate(node, authored.delayActive);
    }
    if (!copy) return;
    if (authored.delayActive && pool)
        enabled.Start(ShowLater());
    else
        OnGoEnable(*copy);
}

Task<> TemplateHolder::ShowLater() {
    co_await NextFrame();
    if (!copy) co_return;
    copy->SetActive(true);
    OnGoEnable(*copy);
}

void TemplateHolder::OnDisable() {
    enabled.End();
    // Cleared before anything else, so that Shown() is null at once and ShowLater() finds nothing
    // to activate.
    Ref<Node> old = std::exchange(copy, nullptr);
    if (!old) return;
    if (!pool) return old->Destroy();
    old->SetActive(false);
    // Deferred: the tree is being traversed or destroyed right now.
    RoutineHelper::WaitForNextFrame([old, pool = pool] {
        if (old && pool) pool->Return(*old);
    });
}

void PlayableHolder::Play(GameSeconds time) {
    playing.End();
    // Toggling the node runs OnDisable and then OnEnable. As the old copy returns to the pool a
    // frame later, OnEnable can't receive that same copy.
    node.SetActive(false);
    node.SetActive(true);
    playing.Start(HideAfter(time));
}

Task<> PlayableHolder::HideAfter(GameSeconds time) {
    co_await Delay(time);
    node.SetActive(false);
}

void ParticleHolder::OnGoEnable(Node& shown) {
    if (auto* particles = shown.Get<Particles>()) particles->Play();
}

void UIParticleHolder::OnGoEnable(Node& shown) {
    // The scale is set before the base class starts the particles.
    if (shown.Get<Particles>()) shown.SetScale(authored.scale);
    ParticleHolder::OnGoEnable(shown);
}
