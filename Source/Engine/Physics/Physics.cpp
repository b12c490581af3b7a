/*
 * Keeps the bounds of enabled colliders sorted by left edge, so that queries and the trigger step
 * compare only neighbours along x. Update refreshes that list and must run before it is searched.
 * In the fixed phase, Step finds the current contacts, compares them with the ones already
 * reported and calls the triggers' actions in an order set by the keys. Callbacks may disable
 * colliders in the middle of this, so serials identify each registration and stale reports are
 * dropped.
 */
#include "Engine/Physics/Physics.h"

#include <tuple>

#include "Engine/Log.h"

Physics::Physics() : step(Loop().On(Phase::Fixed, {this, &Physics::Step})) {}

LayerMask Physics::Layer(std::string_view name) {
    // Names are never removed, so a bit stays with its name. The third new name gets index 2 and
    // the mask 4.
    auto index = static_cast<size_t>(std::ranges::find(layers, name) - layers.begin());
    if (index == 32) {
        Log::Once(LogLevel::Error, fmt::format("can't add the physics layer {}: the limit is 32", name));
        // An empty mask matches no query, not even one for AllLayers.
        return 0;
    }
    if (index == layers.size()) layers.emplace_back(name);
    return LayerMask{1} << index;
}

// ---- broad phase ----------------------------------------------------------------------------------------------------

void Physics::Add(Collider& collider) {
    // Each registration gets a new serial, so a collider that is disabled and enabled again does
    // not match its old contacts.
    collider.serial = ++serial;
    // The counter 0 differs from the collider's own, which is at least 1 after Shape() has run, so
    // the next Update fills in the bounds and sorts the entry.
    places.push_back({0, 0, 0, 0, &collider, 0});
}

void Physics::Update() {
    bool moved = false;
    for (Place& place : places) {
        const physics::Shape& shape = place.collider->Shape();
        // Calling Shape() above raises the counter if the node has moved; an equal counter means
        // the bounds still hold.
        if (place.shapes == place.collider->shapes) continue;
        Rect bounds = shape.Bounds();
        Vec2 end = bounds.Max();
        place = {bounds.min.x, end.x, bounds.min.y, end.y, place.collider, place.collider->shapes};
        moved = true;
    }
    if (!moved) return;
    // Remove does not lower this value. One that is too large only makes a query start its scan
    // earlier.
    widest = 0;
    for (size_t i = 0; i < places.size(); ++i) {  // insertion sort: the list is nearly sorted
        Place place = places[i];
        widest = std::max(widest, place.right - place.left);
        size_t to = i;
        for (; to > 0 && places[to - 1].left > place.left; --to) places[to] = places[to - 1];
        places[to] = place;
    }
}

// ---- overlap queries ------------------------------------------------------------------------------------------------

std::span<Collider*> Physics::OverlapCircle(Vec2 center, float radius, LayerMask wanted, std::span<Collider*> buffer) {
    return Overlap({.center = center, .radius = radius}, wanted, buffer);
}

std::span<Collider*> Physics::OverlapBox(Vec2 center, Vec2 size, float degrees, LayerMask wanted,
                                         std::span<Collider*> buffer) {
    Affine turned = Affine::Make({0, 0}, degrees, {1, 1});
    return Overlap(physics::Shape::Box(center, size, {turned.xx, turned.xy}), wanted, buffer);
}

std::span<Collider*> Physics::Overlap(const physics::Shape& area, LayerMask wanted, std::span<Collider*> buffer) {
    Update();
    Rect bounds = area.Bounds();
    Vec2 end = bounds.Max();
    auto before = [](const Collider* a, const Collider* b) {
        return std::tie(a->key, a->serial) < std::tie(b->key, b->serial);
    };
    size_t count = 0;
    // No place is wider than `widest`, so the scan can skip those that must end too early. If the
    // area starts at x = 10 and the widest place is 4, a place with its left edge below 6 ends
    // before 10.
    auto place = std::ranges::lower_bound(places, bounds.min.x - widest, {}, &Place::left);
    for (; place != places.end() && place->left <= end.x; ++place) {
        Collider* collider = place->collider;
        if (place->right < bounds.min.x || place->bottom > end.y || place->top < bounds.min.y) continue;
        // Update has just refreshed `shape`, so it can be read directly.
        if (!(collider->Layer() & wanted) || !collider->shape.Touches(area)) continue;
        // A full buffer keeps the lowest keys. If two slots hold the keys 3 and 8, a collider with
        // key 5 replaces 8, and one with key 9 is skipped. An empty buffer takes nothing.
        if (count < buffer.size())
            ++count;
        else if (count == 0 || !before(collider, buffer[count - 1]))
            continue;
        size_t to = count - 1;
        for (; to > 0 && before(collider, buffer[to - 1]); --to) buffer[to] = buffer[to - 1];
        buffer[to] = collider;
    }
    return buffer.first(count);
}

// ---- triggers -------------------------------------------------------------------------------------------------------

uint64_t Physics::PairId(const Collider& trigger, const Collider& other) {
    // The trigger's serial fills the high half, so two triggers that touch have a different id for
    // each direction.
    return uint64_t{trigger.serial} << 32 | other.serial;
}

void Physics::FindContacts() {
    found.clear();
    auto add = [this](Collider* trigger, Collider* other) {
        if (trigger->trigger) found.push_back({PairId(*trigger, *other), trigger, other});
    };
    for (auto a = places.begin(); a != places.end(); ++a) {
        // Starting after `a` visits each pair once, and the sorted left edges let the loop stop at
        // the first place beyond a's right edge.
        for (auto b = a + 1; b != places.end() && b->left <= a->right; ++b) {
            if (a->bottom > b->top || a->top < b->bottom || !(a->collider->trigger || b->collider->trigger)) continue;
            // Colliders on the same node never report each other.
            if (&a->collider->node == &b->collider->node || !a->collider->shape.Touches(b->collider->shape)) continue;
            add(a->collider, b->collider);
            add(b->collider, a->collider);
        }
    }
    // Step walks this list alongside `contacts`, so both need the same order.
    std::ranges::sort(found, {}, &Contact::id);
}

// Returns whether the contact was still recorded, which lets the caller report its end only once.
bool Physics::Forget(const Contact& contact) {
    auto it = std::ranges::lower_bound(contacts, contact.id, {}, &Contact::id);
    if (it == contacts.end() || it->id != contact.id) return false;
    contacts.erase(it);
    return true;
}

namespace {

// Keys come first because they are what the game shares between peers; the id only separates equal
// keys.
auto Order(const auto& contact) { return std::tuple(contact.trigger->key, contact.other->key, contact.id); }

void Tell(const Action<Collider&>& action, Collider& other) {
    if (action) Log::Guard("a trigger", [&] { action(other); });
}

}  // namespace

void Physics::Step() {
    // Recorded contacts still need their Left report, even when no trigger remains.
    if (contacts.empty() && std::ranges::none_of(places, [](const Place& place) { return place.collider->trigger; }))
        return;
    Update();
    FindContacts();
    reports.clear();
    auto old = contacts.begin();
    for (const Contact& contact : found) {
        // Merges the two sorted lists. With old ids 1 and 3 and found ids 2 and 3, 1 has left, 2
        // has entered and 3 has stayed.
        for (; old != contacts.end() && old->id < contact.id; ++old) reports.push_back({Report::Left, *old});
        bool known = old != contacts.end() && old->id == contact.id;
        if (known) ++old;
        if (!known || contact.trigger->Stayed) reports.push_back({known ? Report::Stayed : Report::Entered, contact});
    }
    for (; old != contacts.end(); ++old) reports.push_back({Report::Left, *old});
    // The order of Kind puts all Left reports first, then Entered, then Stayed.
    std::ranges::sort(reports, {}, [](const Report& r) { return std::tuple(r.kind, Order(r.contact)); });

    // A callback may disable colliders, so each report is checked again. No collider is freed before the frame ends.
    for (const auto& [kind, contact] : reports) {
        auto& [id, trigger, other] = contact;
        if (kind == Report::Left) {
            // If a callback disabled one of the two, Remove has already forgotten the contact and
            // called Left.
            if (Forget(contact)) Tell(trigger->Left, *other);
        } else if (PairId(*trigger, *other) != id) {
            continue;
        } else if (kind == Report::Stayed) {
            Tell(trigger->Stayed, *other);
        } else {
            // Recorded before the callback, so that Left follows if the callback itself disables
            // either collider.
            contacts.insert(std::ranges::lower_bound(contacts, id, {}, &Contact::id), contact);
            Tell(trigger->Entered, *other);
        }
    }
}

void Physics::Remove(Collider& collider) {
    std::erase_if(places, [&](const Place& place) { return place.collider == &collider; });
    // Cleared before any callback, so that reports still waiting in Step no longer match this
    // collider.
    collider.serial = 0;
    for (;;) {  // one at a time, because a callback may disable other colliders
        const Contact* next = nullptr;
        for (const Contact& contact : contacts) {
            bool touched = contact.trigger == &collider || contact.other == &collider;
            if (touched && (!next || Order(contact) < Order(*next))) next = &contact;
        }
        if (!next) return;
        // Copied because Forget erases the element that `next` points to. Forgetting it before the
        // callback keeps a nested Remove from reporting it again.
        Contact ended = *next;
        Forget(ended);
        Tell(ended.trigger->Left, *ended.other);
    }
}
