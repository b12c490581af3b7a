// An actor is anything that can deal or take a hit, carry a buff or be targeted. ActorContainer finds actors by id.
// Code that refers to another actor across ticks stores its id.
#pragma once

#include <unordered_map>
#include <vector>

#include "Battle/World.h"
#include "Engine/Geometry.h"

class Node;
class UnitBase;

class IActor {
  public:
    virtual int ActorId() const = 0;      // The same on all peers.
    virtual uint8_t GroupId() const = 0;  // Its side: PlayerGroup or MonsterGroup.
    virtual Node* SceneObject() const = 0;
    virtual bool IsValidate() const = 0;  // True while it takes part in the fight.
    virtual UnitBase* AsUnit() { return nullptr; }
    virtual void FreeInstance() = 0;  // Despawns a unit on its owner; returns anything else to its pool.

  protected:
    ~IActor() = default;
};

constexpr uint8_t PlayerGroup = 0, MonsterGroup = 1;

// True if the actor is alive and active, so that it can be targeted, found by a query and hit.
bool IsValid(const IActor* actor);

class ActorContainer final : public Controllers::Controller {
  public:
    void Add(IActor& actor);     // Ignores a duplicate id and rejects id 0.
    void Remove(IActor& actor);  // Removes the actor that is registered under this actor's id.
    bool Has(int actorId) const { return actors.contains(actorId); }
    IActor* Get(int actorId) const;
    UnitBase* GetUnit(int actorId) const {  // Null if the actor is not a unit.
        IActor* actor = Get(actorId);
        return actor ? actor->AsUnit() : nullptr;
    }

    const std::vector<IActor*>& All() const { return order; }  // In the order of registration.
    // True if actors were added or removed since the last call with `seen`. Derived lists use it to skip a rebuild.
    bool IsValusDirty(uint32_t& seen) const { return std::exchange(seen, version) != version; }
    void AllDestroy();  // Called at the end of a match.

  private:
    void OnRelease() override { AllDestroy(); }
    std::unordered_map<int, IActor*> actors;
    std::vector<IActor*> order;
    uint32_t version = 1;
};
