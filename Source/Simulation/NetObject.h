// A replicated object: a unit, a player or the match controllers. It consists of Behaviours, which hold its state (see
// Net.h) and its rules. One peer owns it; that peer runs its rules and its state is authoritative.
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
    const std::string& Address() const { return replica->address; }  // The address of its template.
    const std::string& User() const { return replica->user; }        // The user it was spawned for; empty for the host.
    Vec3 SpawnedAt() const;
    ::Runner& Runner() const { return runner; }

    // Whether its state can be read: from just before the spawn until after the despawn.
    bool Valid() const { return valid; }
    std::span<const uint32_t> State() const { return words; }  // The local state of all parts, in order.
    std::vector<uint32_t> InitialState() const;                // The state that its parts declare.
    PlayerId Authority() const { return replica->owner; }
    bool Mine() const;        // Whether this peer owns it.
    void RequestAuthority();  // Granted to its user, or to anyone once its owner has left. Safe to repeat.
    void Despawn();           // Takes effect immediately on the owner; does nothing on other peers.

    template <class B, class... A>
    B& Add(A&&... args) {  // Only for ObjectProvider::Acquire.
        auto part = Make<B>(std::forward<A>(args)...);
        B& added = *part;
        Add(Own<Behaviour>(std::move(part)));
        return added;
    }
    void Add(Own<Behaviour> part);

    template <class B>
    B* Part() const {  // Null when it has no part of that class.
        for (const auto& part : parts) {
            if (auto* found = dynamic_cast<B*>(part.Get())) return found;
        }
        return nullptr;
    }

    const std::vector<Own<Behaviour>>& Parts() const { return parts; }

  private:
    friend ::Runner;
    // Takes the replica's state if it is valid. Otherwise logs why, keeps the last valid state and returns false.
    bool Accept();
    std::string_view FindFault() const;  // Empty when the local state is valid.
    void Revert();                       // Undoes local writes on a copy.
    void Open();                         // Makes the state readable.
    void Close();
    void OnEnd() override;

    ::Runner& runner;
    std::shared_ptr<Replica> replica;  // The state that its owner last sent.
    std::vector<Own<Behaviour>> parts;
    std::vector<uint32_t> words;     // The local state.
    std::vector<uint32_t> accepted;  // On a copy, the last valid state from its owner.
    bool valid = false, leaving = false;
    bool announced = false;  // Its spawn has been sent to the other peers.
    bool requested = false;
};

// One part of a NetObject. It is created for each spawn and destroyed at the despawn, when Refs to it become null.
class Behaviour : public Object {
  public:
    NetObject& Root() const { return *root; }
    ::Runner& Runner() const { return root->Runner(); }
    bool Mine() const { return root->Mine(); }
    int Index() const { return index; }  // Its position among the parts of its object.
    const std::vector<CallBase*>& Calls() const { return calls; }

  protected:
    // Checks state received from another peer, before any hook sees it. An invalid spawn is ignored; after an invalid
    // change the copy keeps its last valid state. Objects spawned later, or in the packet of a change, do not exist
    // yet.
    virtual bool IsStateValid() const { return true; }

    virtual void Wake() {}          // All parts exist, but the state is not readable yet.
    virtual void Spawned() {}       // Runs on every peer once the state is readable.
    virtual void AfterSpawned() {}  // Runs after Spawned() of all objects that were spawned together.
    virtual void Tick() {}          // Runs every tick on the owner.
    virtual void Replay() {}        // Runs every tick on all other peers.
    virtual void Frame() {}         // Runs every frame on every peer, even while paused.
    // Runs on every peer after the owner has changed. The state is then the last that the former owner sent, which
    // after a silent disconnect is many seconds old: the new owner brings it up to date and resumes unfinished work.
    virtual void AuthorityChanged() {}
    virtual void Despawned() {}  // The state is still readable.

  private:
    friend NetObject;
    friend ::Runner;
    friend CallBase;
    friend NetProperty;
    friend class Changes;

    NetObject* root = nullptr;
    int index = 0;
    uint32_t* words = nullptr;  // Its slice of the object's state; null while not spawned.
    std::vector<uint32_t> initial;
    std::vector<NetProperty*> properties;  // In declaration order, as are the calls.
    std::vector<CallBase*> calls;
};
