// What can deal a hit or be its target, carry a buff or be aimed at, and the register in which it is found by its id.
// Whatever must be remembered of another actor for longer than a moment is its id.
#pragma once

#include <unordered_map>
#include <vector>

#include "Battle/World.h"
#include "Engine/Geometry.h"

class Node;
class UnitBase;

class IActor {
  public:
    virtual int ActorId() const = 0;      // the same on all peers
    virtual uint8_t GroupId() const = 0;  // the side it is on
    virtual Node* SceneObject() const = 0;
    virtual bool IsValidate() const = 0;  // still taking part
    virtual UnitBase* AsUnit() { return nullptr; }
    virtual void FreeInstance() = 0;  // takes it off the field: a unit where it is owned, anything else to its pool

  protected:
    ~IActor() = default;
};

constexpr uint8_t PlayerGroup = 0, MonsterGroup = 1;

// Taking part and to be seen: what may be aimed at, found in an area and hit.
bool IsValid(const IActor* actor);

class ActorContainer final : public Controllers::Controller {
  public:
    void Add(IActor& actor);     // the first of an id stays; id 0 is refused
    void Remove(IActor& actor);  // whoever has its id
    bool Has(int actorId) const { return actors.contains(actorId); }
    IActor* Get(int actorId) const;
    UnitBase* GetUnit(int actorId) const {  // null when it is another kind of actor
        IActor* actor = Get(actorId);
        return actor ? actor->AsUnit() : nullptr;
    }

    const std::vector<IActor*>& All() const { return order; }  // in the order in which they came
    // Whether actors came or went since `seen` was last handed in; so lists that derive from this are built anew only
    // then.
    bool IsValusDirty(uint32_t& seen) const { return std::exchange(seen, version) != version; }
    void AllDestroy();  // at the end of a match

  private:
    void OnRelease() override { AllDestroy(); }
    std::unordered_map<int, IActor*> actors;
    std::vector<IActor*> order;
    uint32_t version = 1;
};
