// An object of the battle that exists on every peer: a unit, a player, the match controllers. It consists of
// Behaviours, which hold its state (Net.h) and its rules. One peer owns it; there its rules run and its state counts.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "Engine/Geometry.h"
#include "Engine/Object.h"
#include "Simulation/Replica.h"

class Behaviour;
class CallBase;
class NetProperty;
class Runner;

class NetObject final : public Object {
  public:
    NetObject(::Runner& runner, std::shared_ptr<Replica> replica) : runner(runner), replica(std::move(replica)) {}

    ObjectId Id() const { return replica->id; }
    const std::string& Address() const { return replica->address; }  // its template
    const std::string& User() const { return replica->user; }        // whose object it is; empty: the host's
    Vec3 SpawnedAt() const;
    ::Runner& Runner() const { return runner; }

    // its state can be read: from before it is spawned until it has been despawned
    bool Valid() const { return valid; }
    std::span<const uint32_t> State() const { return words; }  // as it is on this peer, all parts in order
    PlayerId Authority() const { return replica->owner; }
    bool Mine() const;        // this peer owns it
    void RequestAuthority();  // granted to its user, and to anybody when its owner has left; may be repeated at will
    void Despawn();           // at once; does nothing elsewhere than at the owner

    template <class B, class... A>
    B& Add(A&&... args) {  // only the provider does, when it is asked for the object
        auto part = Make<B>(std::forward<A>(args)...);
        B& added = *part;
        Add(Own<Behaviour>(std::move(part)));
        return added;
    }
    void Add(Own<Behaviour> part);

    template <class B>
    B* Part() const {  // null when it has none of that class
        for (const auto& part : parts) {
            if (auto* found = dynamic_cast<B*>(part.Get())) return found;
        }
        return nullptr;
    }

  private:
    friend ::Runner;
    bool Fits() const;  // its parts have the state that arrived
    void Open();        // from here on the state can be read
    void Close();
    void OnEnd() override;

    ::Runner& runner;
    std::shared_ptr<Replica> replica;  // as its owner last sent it
    std::vector<Own<Behaviour>> parts;
    std::vector<uint32_t> words;  // as it is here
    bool valid = false, leaving = false;
    bool announced = false;  // the other peers know it
    bool requested = false;
};

// A part of a NetObject. It is made anew for every spawn, and ends at the despawn: a Ref to it then reads as none.
class Behaviour : public Object {
  public:
    NetObject& Root() const { return *root; }
    ::Runner& Runner() const { return root->Runner(); }
    bool Mine() const { return root->Mine(); }
    int Index() const { return index; }  // among the parts of its object

  protected:
    virtual void Wake() {}          // all parts exist, the state doesn't yet
    virtual void Spawned() {}       // on every peer, with the state in place
    virtual void AfterSpawned() {}  // when everything that was spawned together has had Spawned()
    virtual void Tick() {}          // every tick, at the owner
    virtual void Replay() {}        // every tick, on all other peers
    virtual void Frame() {}         // every frame, on every peer; while paused, too
    virtual void AuthorityChanged() {}
    virtual void Despawned() {}  // the state can still be read

  private:
    friend NetObject;
    friend ::Runner;
    friend CallBase;
    friend NetProperty;
    friend class Changes;

    NetObject* root = nullptr;
    int index = 0;
    uint32_t* words = nullptr;  // its stretch of the object's state; null while there is none
    std::vector<uint32_t> initial;
    std::vector<NetProperty*> properties;  // in order of declaration, and so are the calls
    std::vector<CallBase*> calls;
};
