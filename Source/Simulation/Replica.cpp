/*
 * Encodes replicated objects as compact packets and keeps the table of objects that those packets
 * describe. PacketWriter collects spawns, changes, calls and removals in separate sections, and
 * PacketReader reads them back in the same order for SharedState to apply. Words travel as
 * differences from their previous values, so both ends must hold the same values before a change
 * and apply the changes in the same order. The reader also records how far a packet has been
 * applied, so that a broken one can be cut off there.
 */
#include "Simulation/Replica.h"

#include <fmt/format.h>

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

constexpr size_t LongestAddress = 200, LongestUser = 64;

constexpr uint32_t Fold(uint32_t difference) {  // Zigzag encoding: small values of either sign become small.
    // -1 becomes 1, 1 becomes 2 and -2 becomes 3. Working on unsigned numbers keeps the
    // wrap-around well defined.
    return (difference << 1) ^ (difference >> 31 ? ~0u : 0);
}
constexpr uint32_t Unfold(uint32_t folded) { return (folded >> 1) ^ (folded & 1 ? ~0u : 0); }

void PutNumber(std::string& out, uint64_t number) {
    // Seven bits per byte, lowest first, with the high bit set while more follow: 300 becomes AC
    // 02. Zero is a single zero byte, the same byte that ends a list.
    for (; number >= 0x80; number >>= 7) out += static_cast<char>(number | 0x80);
    out += static_cast<char>(number);
}

void PutText(std::string& out, std::string_view text) {
    PutNumber(out, text.size());
    out += text;
}

// Each entry starts with one byte: the count of unchanged words (5 bits) and the size of the next delta (3 bits). A
// zero byte ends the list.
void PutWords(std::string& out, std::span<const uint32_t> before, std::span<const uint32_t> now) {
    for (size_t from = 0, i; (i = NextDifference(now, before.data(), from)) < now.size(); from = i + 1) {
        auto same = static_cast<uint32_t>(i - from);
        // The subtraction may wrap; the reader's addition wraps back to the exact word.
        uint32_t folded = Fold(now[i] - before[i]);
        // A listed word differs, so this is at least 1 and the head byte can't be zero, which
        // would end the list. Three unchanged words and then an increase by 1 give the bytes 19
        // 02.
        auto size = static_cast<uint32_t>((std::bit_width(folded) + 7) / 8);
        out += static_cast<char>(std::min(same, 31u) << 3 | size);
        // A count of 31 in the head means that the rest follows: 40 unchanged words are stored as
        // 31 and 9.
        if (same >= 31) PutNumber(out, same - 31);
        out.append(reinterpret_cast<const char*>(&folded), size);
    }
    out += '\0';
}

void PutWords(std::string& out, std::span<const uint32_t> words) {
    // Differences from zero, for a receiver that starts with zeroed words.
    PutWords(out, std::vector<uint32_t>(words.size()), words);
}

}  // namespace

// PutWords and PacketReader::Words copy the low bytes of a delta straight from and to memory.
static_assert(std::endian::native == std::endian::little);

// Returns now.size() if nothing differs; `before` must be at least as long as `now`. For a
// difference at word 19, two blocks are skipped and the last three words are compared singly.
size_t NextDifference(std::span<const uint32_t> now, const uint32_t* before, size_t from) {
    constexpr size_t Block = 8;  // Long runs are unchanged, and a comparison of constant size is inlined.
    while (from + Block <= now.size() && std::memcmp(&now[from], before + from, Block * sizeof *before) == 0) {
        from += Block;
    }
    while (from < now.size() && now[from] == before[from]) ++from;
    return from;
}

// ---- reading --------------------------------------------------------------------------------------------------------

uint8_t PacketReader::Byte() {
    if (at >= bytes.size()) throw BadMessage("a packet ends too early");
    return static_cast<uint8_t>(bytes[at++]);
}

uint64_t PacketReader::Number(uint64_t most) {
    uint64_t number = 0;
    for (int shift = 0;; shift += 7) {
        uint8_t byte = Byte();
        number |= static_cast<uint64_t>(byte & 0x7f) << shift;
        if (!(byte & 0x80)) break;
        // The fifth byte, at shift 28, must be the last, so a number has at most 35 bits and the
        // shift stays within 64.
        if (shift >= 28) throw BadMessage("a number is too long");
    }
    if (number > most) throw BadMessage("a number is out of range");
    return number;
}

std::string PacketReader::Text(size_t most) {
    size_t size = Number(most);
    // `at` doesn't exceed the size, so the subtraction can't wrap, as adding to `at` might.
    if (size > bytes.size() - at) throw BadMessage("a text ends too early");
    at += size;
    return std::string(bytes.substr(at - size, size));
}

bool PacketReader::More() {
    // Called between entries, when everything before `at` has been applied; this is the point
    // where a broken packet can be cut.
    whole = at;
    return at < bytes.size();
}

bool PacketReader::NextObject(ObjectId& id) {
    // The end of the packet closes a list just like a zero, because PacketWriter::Take omits the
    // trailing zeros.
    uint64_t number = More() ? Number(UINT64_MAX) : 0;
    if (number == 0) {
        previous = 0;
        return false;
    }
    // Ids are stored as folded differences plus one: 5, 6, 4 arrive as 11, 3, 4.
    previous = static_cast<int32_t>(static_cast<uint32_t>(previous) + Unfold(static_cast<uint32_t>(number - 1)));
    if (previous < 0) throw BadMessage("no such object");
    id = {previous};
    return true;
}

void PacketReader::Words(std::span<uint32_t> changed) {
    // Running out of bytes between entries is accepted as the end, so a packet cut at Whole() can
    // still be read. The increment steps over the word that was just changed.
    for (size_t i = 0; More(); ++i) {
        uint32_t head = Byte();
        if (head == 0) break;
        size_t size = head & 7;
        i += head >> 3;
        // Limited to the object's size, so the index can't wrap before it is checked.
        if (head >> 3 == 31) i += Number(changed.size());
        if (size > 4 || i >= changed.size() || size > bytes.size() - at)
            throw BadMessage("a change lies outside its object");
        uint32_t folded = 0;
        std::memcpy(&folded, bytes.data() + at, size);
        at += size;
        // Changes the words in place, so entries before a malformed one remain applied.
        changed[i] += Unfold(folded);
    }
    whole = at;
}

// ---- writing --------------------------------------------------------------------------------------------------------

std::string& PacketWriter::Begin(size_t section, ObjectId id) {
    Section& s = sections[section];
    // The added 1 keeps zero free to end the list; it is 64-bit so that the largest folded value
    // doesn't wrap to zero.
    PutNumber(s.bytes, 1ull + Fold(static_cast<uint32_t>(id.value - s.previous)));
    s.previous = id.value;
    return s.bytes;
}

void PacketWriter::Spawn(const Replica& replica) {
    std::string& out = Begin(0, replica.id);
    PutNumber(out, static_cast<uint64_t>(replica.owner.value));
    PutNumber(out, replica.followsHost);
    PutText(out, replica.address);
    PutText(out, replica.user);
    // The size precedes both lists of words, because ReadSpawn adds the object before it reads
    // them.
    PutNumber(out, replica.words.size());
    PutWords(out, replica.place);
    PutWords(out, replica.words);
}

void PacketWriter::Change(Replica& replica, std::span<const uint32_t> now) {
    if (std::ranges::equal(replica.words, now)) return;
    PutWords(Begin(1, replica.id), replica.words, now);
    // The sent values become the base of the next difference, so the packet has to reach the
    // receivers, or their words will drift from these. `now` must be as long as the object's
    // words.
    std::ranges::copy(now, replica.words.begin());
}

void PacketWriter::Call(ObjectId id, int part, int number, std::span<const uint32_t> arguments) {
    std::string& out = Begin(2, id);
    PutNumber(out, static_cast<uint64_t>(part));
    PutNumber(out, static_cast<uint64_t>(number));
    PutNumber(out, arguments.size());
    PutWords(out, arguments);
}

bool PacketWriter::Empty() const {
    return std::ranges::all_of(sections, [](const Section& s) { return s.bytes.empty(); });
}

std::string PacketWriter::Take(int tick) {
    std::string packet;
    PutNumber(packet, static_cast<uint64_t>(tick));
    size_t ends = 0;  // Pending section terminators; trailing ones are omitted.
    for (Section& section : sections) {
        if (!section.bytes.empty()) {
            // Zeros are written only when a later section has content: a packet with nothing but
            // calls is the tick, two zeros and the calls.
            packet.append(std::exchange(ends, 0), '\0');
            packet += section.bytes;
        }
        ++ends;
        section.bytes.clear();
        // The reader starts each list from zero as well. With the bytes cleared, the writer is
        // ready for the next packet.
        section.previous = 0;
    }
    return packet;
}

std::string PacketFrom(PlayerId sender, std::string_view packet) {
    // The zero byte marks a packet among control messages; the sender's number goes before the
    // tick.
    std::string message(1, '\0');
    PutNumber(message, static_cast<uint64_t>(sender.value));
    return message += packet;
}

// ---- the shared state -----------------------------------------------------------------------------------------------

std::shared_ptr<Replica> SharedState::ReadSpawn(PacketReader& in, ObjectId id, PlayerId sender, bool keepReserve) {
    auto replica = std::make_shared<Replica>();
    replica->id = id;
    replica->owner = {static_cast<int32_t>(in.Number(ObjectId::MostPlayers))};
    replica->followsHost = in.Number(1) != 0;
    replica->address = in.Text(LongestAddress);
    replica->user = in.Text(LongestUser);
    // A player may spawn only under its own number, both as owner and within the id. PlayerId{},
    // which the relay puts on snapshots, skips this, since those contain everyone's objects.
    if (sender != PlayerId{} && (replica->owner != sender || id.Spawner() != sender))
        throw BadMessage("spawn with another player's id");
    size_t share = keepReserve ? 2 : 1;
    if (id == ObjectId{} || Find(id) || objects.size() >= MostObjects / share)
        throw BadMessage("duplicate object id or too many objects");
    // Half of the capacity applies to a sender who must leave a reserve, counting the words of all
    // objects. Once that is used up, min keeps the difference at zero instead of letting it wrap.
    replica->words.resize(in.Number(MostWords / share - std::min(words, MostWords / share)));
    Add(replica);  // Added first, because the packet may be truncated from here on.
    in.Words(replica->place);
    in.Words(replica->words);
    return replica;
}

void SharedState::ReadChange(PacketReader& in, ObjectId id, PlayerId sender) { in.Words(Owned(id, sender).words); }

CallPacket SharedState::ReadCall(PacketReader& in, ObjectId id) {
    CallPacket call;
    call.id = id;
    call.part = static_cast<int>(in.Number(INT16_MAX));
    call.number = static_cast<int>(in.Number(INT16_MAX));
    // Resizing fills with zeros, the base that the writer's differences assume.
    call.arguments.resize(in.Number(MostArguments));
    in.Words(call.arguments);
    return call;
}

Replica& SharedState::Owned(ObjectId id, PlayerId by) const {
    Replica* replica = Find(id);
    // A missing object and one owned by somebody else are treated alike, as a violation by the
    // sender.
    if (!replica || replica->owner != by)
        throw BadMessage(fmt::format("player {} doesn't own object {}", by.value, id.value));
    return *replica;
}

void SharedState::Add(std::shared_ptr<Replica> replica) {
    // The running total that ReadSpawn checks against its limit. The id must be free, which
    // ReadSpawn has made sure of.
    words += replica->words.size();
    objects.emplace(replica->id.value, std::move(replica));
}

void SharedState::Remove(ObjectId id) {
    // Subtracted while the object still exists; an unknown id changes nothing.
    if (Replica* replica = Find(id)) words -= replica->words.size();
    objects.erase(id.value);
}

Replica* SharedState::Find(ObjectId id) const {
    auto* found = objects.Get(id.value);
    return found ? found->get() : nullptr;
}

std::vector<ObjectId> SharedState::Following() const {
    std::vector<ObjectId> following;
    for (const auto& [id, replica] : objects) {
        // An object that has been handed to another player stays there when the master changes,
        // even if it is marked to follow.
        if (replica->followsHost && replica->owner == master) following.push_back(replica->id);
    }
    return following;
}

std::string SharedState::Snapshot(int tick) const {
    PacketWriter packet;
    // Spawns carry the current words, so a newcomer needs none of the earlier changes.
    for (const auto& [id, replica] : objects) packet.Spawn(*replica);
    return packet.Take(tick);
}
