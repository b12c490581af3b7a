#include "Simulation/NetObject.h"

#include <algorithm>
#include <bit>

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

bool NetObject::Fits() const {
    size_t size = 0;
    for (const auto& part : parts) size += part->initial.size();
    return size == replica->words.size();
}

void NetObject::Open() {
    for (const auto& part : parts) words.insert(words.end(), part->initial.begin(), part->initial.end());
    size_t at = 0;
    for (const auto& part : parts) {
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
