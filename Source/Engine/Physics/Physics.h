// Overlap queries and trigger callbacks for 2D colliders.
//     Collider* buffer[32];
//     for (Collider* hit : Service<Physics>().OverlapCircle(point, range, enemies, buffer)) ...
// Queries use the nodes' current transforms. Results are sorted by Collider::key and truncated to the buffer's size.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Engine/MainLoop.h"
#include "Engine/Physics/Collider.h"

class Physics {
  public:
    Physics();

    static constexpr LayerMask AllLayers = ~LayerMask{0};
    LayerMask Layer(std::string_view name);  // the bit for a layer name; there are at most 32

    std::span<Collider*> OverlapCircle(Vec2 center, float radius, LayerMask layers, std::span<Collider*> buffer);
    std::span<Collider*> OverlapBox(Vec2 center, Vec2 size, float degrees, LayerMask layers,
                                    std::span<Collider*> buffer);

  private:
    friend class Collider;
    struct Place {
        float left, right, bottom, top;
        Collider* collider;
        uint32_t shapes;  // the collider's `shapes` counter when these bounds were taken
    };
    struct Contact {
        uint64_t id;  // both serials
        Collider *trigger, *other;
    };
    struct Report {
        enum Kind : uint8_t { Left, Entered, Stayed } kind;
        Contact contact;
    };

    void Add(Collider& collider);
    void Remove(Collider& collider);
    void Update();  // refreshes and sorts `places`
    void Step();
    void FindContacts();
    static uint64_t PairId(const Collider& trigger, const Collider& other);
    bool Forget(const Contact& contact);
    std::span<Collider*> Overlap(const physics::Shape& area, LayerMask layers, std::span<Collider*> buffer);

    std::vector<std::string> layers;
    std::vector<Place> places;  // sorted by left edge
    float widest = 0;
    std::vector<Contact> contacts;  // those reported as entered, sorted by id
    std::vector<Contact> found;     // this and `reports` are reused buffers
    std::vector<Report> reports;
    uint32_t serial = 0;
    Subscription step;
};
