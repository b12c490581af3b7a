// The state that all peers of a session and the relay agree on, object by object, and the packets that change it.
// A packet is what one peer did in one tick: the objects it spawned, the words it changed, its calls, the objects it
// despawned. The relay reads the same packets by the same code and knows nothing of what the words mean.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "Engine/OrderedMap.h"

struct PlayerId {  // given by the relay in order of joining, never reused within a session; 0 is nobody
    int32_t value = 0;
    auto operator<=>(const PlayerId&) const = default;
};

struct ObjectId {  // made of the spawner's number and its count, so that it is known at once and equal everywhere
    int32_t value = 0;
    auto operator<=>(const ObjectId&) const = default;

    static constexpr int CountBits = 20, MostPlayers = (1 << (31 - CountBits)) - 1;
    PlayerId Spawner() const { return {value >> CountBits}; }
};

struct BadMessage : std::runtime_error {  // from a peer that is broken, hostile or of another version
    using runtime_error::runtime_error;
};

class PacketReader {
  public:
    explicit PacketReader(std::string_view bytes) : bytes(bytes) {}

    uint64_t Number(uint64_t most);
    std::string Text(size_t most);
    bool NextObject(ObjectId& id);            // of the section; false at its end, and the next section begins
    void Words(std::span<uint32_t> changed);  // turns the older words into the newer ones
    size_t Whole() const { return whole; }  // bytes up to here are a valid packet: what is missing at its end is empty

  private:
    uint8_t Byte();
    bool More();  // false at the end of the packet or of a list
    std::string_view bytes;
    size_t at = 0, whole = 0;
    int32_t previous = 0;
};

struct Replica {
    ObjectId id;
    PlayerId owner;
    bool followsHost = false;         // its owner is whoever is the master
    std::string address;              // the template
    std::string user;                 // whose object it is; empty: the host's
    std::array<uint32_t, 3> place{};  // the bits of where it was spawned
    std::vector<uint32_t> words;
};

class PacketWriter {
  public:
    void Spawn(const Replica& replica);
    void Change(Replica& replica, std::span<const uint32_t> now);  // what differs, which the replica then has
    void Call(ObjectId id, int part, int number, std::span<const uint32_t> arguments);
    void Despawn(ObjectId id) { Begin(3, id); }

    bool Empty() const;
    std::string Take(int tick);  // begins anew

  private:
    struct Section {
        std::string bytes;
        int32_t previous = 0;
    };
    std::string& Begin(size_t section, ObjectId id);
    std::array<Section, 4> sections;
};

// A packet as the relay passes it on.
std::string PacketFrom(PlayerId sender, std::string_view packet);

struct CallPacket {
    ObjectId id;
    int part = 0, number = 0;
    std::vector<uint32_t> arguments;
};

class SharedState {
  public:
    static constexpr size_t MostObjects = 8192, MostWords = 1 << 17, MostArguments = 126;

    OrderedMap<int32_t, std::shared_ptr<Replica>> objects;
    PlayerId master;

    // Each takes in one entry of a packet, and throws where the sender has no right to it.
    // sender 0: the relay's snapshot
    std::shared_ptr<Replica> ReadSpawn(PacketReader& in, ObjectId id, PlayerId sender);
    void ReadChange(PacketReader& in, ObjectId id, PlayerId sender);
    static CallPacket ReadCall(PacketReader& in, ObjectId id);
    Replica& Owned(ObjectId id, PlayerId by) const;

    void Add(std::shared_ptr<Replica> replica);
    void Remove(ObjectId id);
    Replica* Find(ObjectId id) const;
    std::vector<ObjectId> Following() const;  // what passes on with the master's role
    std::string Snapshot(int tick) const;     // a packet that spawns everything as it is

  private:
    size_t words = 0;
};
