/*
 * Keeps the state of all parts in one buffer of words, of which each part holds a slice. Open must
 * come first, as it sizes the buffer from the declared initial values; Accept then copies in the
 * replica's words, and either records them as accepted or reverts. Close detaches the parts again.
 */
#include "Simulation/NetObject.h"

#include <algorithm>
#include <bit>

#include "Engine/Log.h"
#include "Simulation/Runner.h"

Vec3 NetObject::SpawnedAt() const { return std::bit_cast<Vec3>(replica->place); }
bool NetObject::Mine() const { return runner.Owns(*replica); }
void NetObject::RequestAuthority() { runner.RequestAuthority(*this); }
void NetObject::Despawn() { runner.Despawn(*this); }

void NetObject::Add(Own<Behaviour> part) {
    part->root = this;
    part->index = static_cast<int>(parts.size());
    parts.push_back(std::move(part));
}

std::vector<uint32_t> NetObject::InitialState() const {
    std::vector<uint32_t> all;
    for (const auto& part : parts) all.insert(all.end(), part->initial.begin(), part->initial.end());
    return all;
}

std::string_view NetObject::FindFault() const {
    for (const auto& part : parts) {
        // With nothing accepted yet this is the spawn, so there is no earlier state to compare
        // with.
        const uint32_t* before = accepted.empty() ? nullptr : accepted.data() + (part->words - words.data());
        if (const NetProperty* broken = NetProperty::FindViolation(*part, before)) return broken->Name();
    }
    // Starts as false so that a check that does not finish counts as a refusal.
    bool consistent = false;
    Log::Guard(Address(),
               [&] { consistent = std::ranges::all_of(parts, [](const auto& part) { return part->IsStateValid(); }); });
    return consistent ? "" : "IsStateValid";
}

bool NetObject::Accept() {
    std::string_view fault = "its size";
    if (replica->words.size() == words.size()) {
        // Copies in place because the parts point into this buffer, which must not be reallocated
        // while they do.
        std::ranges::copy(replica->words, words.begin());
        fault = FindFault();
    }
    if (fault.empty()) {
        accepted = words;
        return true;
    }
    Log::Once(LogLevel::Error, fmt::format("refused the received state of {}: {}", Address(), fault));
    Revert();
    return false;
}

void NetObject::Revert() { std::ranges::copy(accepted, words.begin()); }

void NetObject::Open() {
    words = InitialState();
    size_t at = 0;
    for (const auto& part : parts) {
        // Parts of 3 and 5 words get slices that start at 0 and 3.
        part->words = words.data() + at;
        at += part->initial.size();
    }
    valid = true;
}

void NetObject::Close() {
    valid = false;
    for (const auto& part : parts) part->words = nullptr;
}

void NetObject::OnEnd() { parts.clear(); }
