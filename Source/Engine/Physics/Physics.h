// Finds the colliders in an area, and tells triggers what enters and leaves them.
//     Collider* room[32];
//     for (Collider* hit : Service<Physics>().OverlapCircle(point, range, enemies, room)) ...
// Every answer fits the nodes' placement at that moment. Order: ascending Collider::key; what finds no room is cut off.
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
    LayerMask Layer(std::string_view name);  // one bit for each name of a node's layer, 32 at most

    std::span<Collider*> OverlapCircle(Vec2 center, float radius, LayerMask layers, std::span<Collider*> room);
    std::span<Collider*> OverlapBox(Vec2 center, Vec2 size, float degrees, LayerMask layers, std::span<Collider*> room);

  private:
    friend class Collider;
    struct Place {
        float left, right, bottom, top;
        Collider* collider;
        uint32_t shapes;  // how many the collider had when this was noted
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
    void Update();  // brings the places up to date
    void Step();
    void FindContacts();
    static uint64_t PairId(const Collider& trigger, const Collider& other);
    bool Forget(const Contact& contact);
    std::span<Collider*> Overlap(const physics::Shape& area, LayerMask layers, std::span<Collider*> room);

    std::vector<std::string> layers;
    std::vector<Place> places;  // by their left edge
    float widest = 0;
    std::vector<Contact> contacts;  // those whose entry was told, by id
    std::vector<Contact> found;     // these two keep their memory between the steps
    std::vector<Report> reports;
    uint32_t serial = 0;
    Subscription step;
};
