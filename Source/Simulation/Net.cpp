/*
 * Lays out a Behaviour's properties in one array of words, and finds, checks and reports changes
 * by comparing that array with an earlier copy. Properties and calls register with their owner as
 * they are constructed, so the order of construction fixes both word offsets and call numbers.
 * Call arguments are limited in size when sent and checked as they are unpacked.
 */
#include "Simulation/Net.h"

#include <fmt/format.h>

#include <cstring>

#include "Engine/Log.h"
#include "Engine/Utf8.h"
#include "Simulation/Runner.h"

NetProperty::NetProperty(Behaviour* owner, const char* name, Shape shape, NetRule rule)
    : owner(owner),
      name(name),
      offset(owner->initial.size()),
      size(shape.counted + shape.width * shape.count),
      element(shape.element),
      counted(shape.counted),
      rule(rule) {
    // A property starts where the previous one ends: after one of 2 words, a counted list of 4
    // elements of 3 words starts at 2 and takes 1 + 4 * 3 = 13. Growing may move the buffer, so
    // keep no pointers into it.
    owner->initial.resize(offset + size);
    owner->properties.push_back(this);
}

// Most updates change a word or two, so this goes from the changed words to their properties and touches no others.
const NetProperty* NetProperty::NextChanged(const Behaviour& part, const uint32_t* before,
                                            const NetProperty* previous) {
    std::span<const uint32_t> now(part.words, part.initial.size());
    // Resuming after the previous property reports each one once, however many of its words
    // differ.
    size_t at = NextDifference(now, before, previous ? previous->offset + previous->size : 0);
    if (at == now.size()) return nullptr;
    // Offsets ascend: with 0, 2 and 5, a difference at word 3 finds 5 as the first greater offset
    // and steps back to 2.
    return *std::prev(std::ranges::upper_bound(part.properties, at, {}, &NetProperty::offset));
}

const NetProperty* NetProperty::FindViolation(const Behaviour& part, const uint32_t* before) {
    if (!before) {
        auto found = std::ranges::find_if_not(part.properties, &NetProperty::IsInRange);
        return found == part.properties.end() ? nullptr : *found;
    }
    // Unchanged properties need no check, as `before` has already been accepted.
    for (const NetProperty* changed = nullptr; (changed = NextChanged(part, before, changed));) {
        if (changed->rule == NetRule::Fixed || !changed->IsInRange()) return changed;
    }
    return nullptr;
}

bool NetProperty::IsInRange() const {
    if (!element || rule == NetRule::Unbounded) return true;
    // Skips the count, which readers clamp to the capacity, but covers unused elements too.
    // InRange advances `at`.
    for (const uint32_t *at = owner->words + offset + counted, *end = owner->words + offset + size; at < end;) {
        if (!InRange(element(), at)) return false;
    }
    return true;
}

void NetProperty::Read(const TypeInfo& type, void* value, const uint32_t* from) const {
    Unpack(type, value, from, owner->words + owner->initial.size(), owner->Runner());
}

void NetProperty::ThrowUnspawned() const {
    throw std::logic_error(fmt::format("{} of an object that is not spawned", name));
}

// ---- strings: the byte count, then UTF-8 with up to four bytes per character ----------------------------------------

std::string net::LoadText(const uint32_t* words, size_t characters) {
    return {reinterpret_cast<const char*>(words + 1), std::min<size_t>(*words, characters * 4)};
}

void net::StoreText(std::string_view text, uint32_t* words, size_t characters) {
    size_t size = 0;
    // The limit is in characters, not bytes: with room for 4, "héllo" is cut to "héll", which is 5
    // bytes.
    for (size_t count = 0; count < characters && size < text.size(); ++count) size = Utf8::Next(text, size);
    size = std::min(size, characters * 4);
    // Without this, leftovers of a longer text would make equal texts differ in their words.
    std::fill_n(words, 1 + characters, 0);
    *words = static_cast<uint32_t>(size);
    std::memcpy(words + 1, text.data(), size);
}

// ---- changes --------------------------------------------------------------------------------------------------------

Changes::Changes(const Behaviour& behaviour) : behaviour(behaviour) { Poll(); }

std::vector<const NetProperty*> Changes::Poll() {
    std::vector<const NetProperty*> changed;
    if (!behaviour.words) return changed;
    std::span<const uint32_t> now(behaviour.words, behaviour.initial.size());
    if (std::ranges::equal(now, seen)) return changed;
    // The first state seen is only a baseline, so an observer created before the spawn does not
    // report the spawn as changes.
    if (!seen.empty()) {
        for (const NetProperty* next = nullptr; (next = NetProperty::NextChanged(behaviour, seen.data(), next));) {
            changed.push_back(next);
        }
    }
    seen.assign(now.begin(), now.end());
    return changed;
}

// ---- calls ----------------------------------------------------------------------------------------------------------

CallBase::CallBase(Behaviour* owner, From from) : owner(owner), from(from) {
    owner->calls.push_back(this);
    number = static_cast<int>(owner->calls.size());
}

bool CallBase::Allows(const Caller& caller) const {
    return from == From::Any || (from == From::Host ? caller.host : caller.owner);
}

bool CallBase::Send(const uint32_t* begin, const uint32_t* end) {
    // A null `end` means that the arguments did not fit into MostWords, (512 - 8) / 4 = 126 words.
    if (end) return owner->Runner().SendCall(*owner, *this, {begin, end});
    Log::Warning("call {} of {} is longer than {} bytes and was not sent", number, owner->Root().Address(), MostBytes);
    return false;
}

bool CallBase::Take(const TypeInfo& type, void* value, const uint32_t*& from, const uint32_t* end) const {
    return (from = Unpack(type, value, from, end, owner->Runner())) != nullptr;
}

void CallBase::ReportMalformed(const Caller& caller) const {
    Log::Once(LogLevel::Warning, fmt::format("player {} sent call {} of {} with malformed arguments",
                                             caller.player.value, number, owner->Root().Address()));
}
