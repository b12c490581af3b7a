// Pools of layout instances: units, effects, projectiles, floating numbers and screens. ResourceAsset gives access to
// them by address. All pools are dropped when the scene changes.
#pragma once

#include <memory>

#include "Engine/Scene/Layout.h"

struct ISpawned {  // Implemented by a component on the root to be notified when it leaves the pool.
    virtual void Spawned() = 0;

  protected:
    ~ISpawned() = default;
};

struct IDespawned {  // The same for its return to the pool.
    virtual void Despawned() = 0;

  protected:
    ~IDespawned() = default;
};

class ObjectPool {
  public:
    // Returns an active instance, or its root component T (null if there is none). Until the caller reparents it, it is
    // a child of the pool and is destroyed with the scene. A persistent instance survives scene changes.
    template <class T = Node>
    static Ref<T> GetInstance(const std::shared_ptr<Layout>& layout, bool persistent = false) {
        Node& copy = Take(layout, persistent);
        if constexpr (std::same_as<T, Node>) {
            return copy;
        } else {
            if (T* component = copy.Get<T>()) return component;
            FreeInstance(copy);
            return nullptr;
        }
    }

    // Returns an instance, given by its root or a root component, to the pool: its transform is reset and its tweens
    // are killed. Ignores unpooled and already freed objects. Destroys the instance if its pool is gone.
    static void FreeInstance(Ref<Object> instance);

    static void Fill(const std::shared_ptr<Layout>& layout, int count);  // Creates instances in advance.
    static void ReleasePool(const std::shared_ptr<Layout>& layout);      // Destroys the idle instances.
    static void Clear();                                                 // Destroys all pools and their idle instances.

  private:
    static Node& Take(const std::shared_ptr<Layout>& layout, bool persistent);
};
