// A weak reference to one use of a pooled component. A plain Ref stays valid while the instance waits in its pool and
// after it is handed out again; a PooledRef is null from the moment that use ends.
//     PooledRef<FieldEffect> flame = EffectManager::Spawn("Fx_Hit_01", at);
//     if (flame) flame->node.SetWorldRotation(degrees);  // safe at any later time
#pragma once

#include "Framework/ObjectPool.h"

// The base of a component on the root of a pooled instance that PooledRef can refer to.
class Reusable : public IDespawned {
  public:
    uint32_t Generation() const { return generation; }
    void EndUse() { ++generation; }  // Returning to the pool does this too.
    void Despawned() final { EndUse(); }

  protected:
    ~Reusable() = default;

  private:
    uint32_t generation = 0;
};

template <class T>
class PooledRef {
  public:
    PooledRef() = default;
    PooledRef(std::nullptr_t) {}
    PooledRef(T& object) : object(object), generation(object.Generation()) {}

    T* Get() const { return object && object->Generation() == generation ? object.Get() : nullptr; }
    explicit operator bool() const { return Get() != nullptr; }
    T& operator*() const { return *Ref<T>(Get()); }  // Throws if it is null, like Ref.
    T* operator->() const { return &**this; }
    bool operator==(const PooledRef& other) const { return Get() == other.Get(); }

  private:
    Ref<T> object;
    uint32_t generation = 0;
};
