// The shared state of a session, object by object, and the packets that change it. A packet holds what one peer did in
// one tick: spawns, changed words, calls and despawns. The relay parses packets with the same code as the peers,
// without knowing what the words mean.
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

struct PlayerId {  // Assigned by the relay in join order and never reused in a session; 0 is no player.
    int32_t value = 0;
    auto operator<=>(const PlayerId&) const = default;
};

struct ObjectId {  // Combines the spawner's id and its spawn count, so it is unique without a round trip.
    int32_t value = 0;
    auto operator<=>(const ObjectId&) const = default;

    static constexpr int CountBits = 20, MostPlayers = (1 << (31 - CountBits)) - 1;
    PlayerId Spawner() const { return {value >> CountBits}; }
};

struct BadMessage : std::runtime_error {  // Thrown for input from a broken, hostile or incompatible peer.
    using runtime_error::runtime_error;
};

// The index of the first word at or after `from` in which `now` differs from `before`, or the size of `now`.
size_t NextDifference(std::span<const uint32_t> now, const uint32_t* before, size_t from);

class PacketReader {
  public:
    explicit PacketReader(std::string_view bytes) : bytes(bytes) {}

    uint64_t Number(uint64_t most);
    std::string Text(size_t most);
    bool NextObject(ObjectId& id);            // Returns false at the end of a section and moves on to the next one.
    void Words(std::span<uint32_t> changed);  // Applies the packet's deltas to `changed`.
    size_t Whole() const { return whole; }    // The length of the longest prefix read so far that is a valid packet.

  private:
    uint8_t Byte();
    bool More();  // False at the end of the packet or of a list.
    std::string_view bytes;
    size_t at = 0, whole = 0;
    int32_t previous = 0;
};

struct Replica {
    ObjectId id;
    PlayerId owner;
    bool followsHost = false;         // Ownership moves with the master role.
    std::string address;              // The address of its template.
    std::string user;                 // The user it was spawned for; empty for the host.
    std::array<uint32_t, 3> place{};  // The spawn position, as the bits of a Vec3.
    std::vector<uint32_t> words;
};

class PacketWriter {
  public:
    void Spawn(const Replica& replica);
    void Change(Replica& replica, std::span<const uint32_t> now);  // Writes the delta and updates the replica.
    void Call(ObjectId id, int part, int number, std::span<const uint32_t> arguments);
    void Despawn(ObjectId id) { Begin(3, id); }

    bool Empty() const;
    std::string Take(int tick);  // Returns the packet and resets the writer.

  private:
    struct Section {
        std::string bytes;
        int32_t previous = 0;
    };
    std::string& Begin(size_t section, ObjectId id);
    std::array<Section, 4> sections;
};

// Prefixes a packet with its sender, as the relay forwards it.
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

    // Each reads one entry of a packet and throws if the sender has no right to it. Sender 0 is the relay's snapshot.
    // With keepReserve, a spawn must leave half of the limits above unused.
    std::shared_ptr<Replica> ReadSpawn(PacketReader& in, ObjectId id, PlayerId sender, bool keepReserve = false);
    void ReadChange(PacketReader& in, ObjectId id, PlayerId sender);
    static CallPacket ReadCall(PacketReader& in, ObjectId id);
    Replica& Owned(ObjectId id, PlayerId by) const;

    void Add(std::shared_ptr<Replica> replica);
    void Remove(ObjectId id);
    Replica* Find(ObjectId id) const;
    std::vector<ObjectId> Following() const;  // The objects that move with the master role.
    std::string Snapshot(int tick) const;     // A packet that spawns every object in its current state.

  private:
    size_t words = 0;
};
