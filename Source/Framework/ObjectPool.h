// Copies of layouts that are used again and again: units, effects, projectiles, floating numbers, screens.
// ResourceAsset takes them by address. All pools are dropped when the scene changes.
#pragma once

#include <memory>

#include "Engine/Scene/Layout.h"

struct ISpawned {  // a component on a copy's root that wants to know when the copy is handed out
    virtual void Spawned() = 0;

  protected:
    ~ISpawned() = default;
};

struct IDespawned {  // and when it goes back
    virtual void Despawned() = 0;

  protected:
    ~IDespawned() = default;
};

class ObjectPool {
  public:
    // An active copy, or the component T on its root; none when it has no T. Put it where it belongs: until then it
    // stands below its pool and ends with the scene, a persistent one below what survives scene changes.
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

    // Takes back a copy, given as its root or a component on it: it is put aside as it was placed at first, its tweens
    // end. What no pool has handed out, or what came back already, stays as it is. A copy whose pool is gone ends.
    static void FreeInstance(Ref<Object> instance);

    static void Fill(const std::shared_ptr<Layout>& layout, int count);  // makes that many copies ahead of their use
    static void ReleasePool(const std::shared_ptr<Layout>& layout);      // ends those that wait
    static void Clear();                                                 // ends all pools with what waits in them

  private:
    static Node& Take(const std::shared_ptr<Layout>& layout, bool persistent);
};
