// Spatial queries for units. Results are sorted by actor id, so that both peers pick the same targets.
//     for (UnitBase* unit : RaycastHelper::OverlapCircle(point, 1.5f, Layers::Enemy())) ...
#pragma once

#include <optional>
#include <span>

#include "Battle/Field/UnitBase.h"
#include "Engine/Physics/Physics.h"

enum class CastFilterType { All, Player, Enemy };  // Relative to a group: Player is its own side, Enemy the other.

struct Layers {
    static LayerMask Unit();
    static LayerMask Enemy();
    static LayerMask Both() { return Unit() | Enemy(); }
    static LayerMask Of(CastFilterType side);  // From the point of view of a player unit.
};

class UnitsFound {  // A query result that needs no allocation.
  public:
    static constexpr size_t Most = 256;  // More units than a match ever has.

    UnitBase* const* begin() const { return units; }
    UnitBase* const* end() const { return units + count; }
    size_t size() const { return count; }
    bool empty() const { return count == 0; }
    UnitBase* operator[](size_t i) const { return units[i]; }
    void Add(UnitBase& unit) { units[count++] = &unit; }

  private:
    UnitBase* units[Most];
    size_t count = 0;
};

// Finds all valid units in a shape, except invincible ones.
class RaycastHelper {
  public:
    static UnitsFound OverlapCircle(Vec2 point, float radius, LayerMask layers);
    static UnitsFound OverlapBox(Vec2 center, Vec2 size, float degrees, LayerMask layers);
    // The box starts at `point` and extends `size.y` towards the target.
    static UnitsFound OverlapBoxForward(Vec2 point, Vec2 size, Vec2 target, LayerMask layers);
    static UnitsFound OverlapSector(Vec2 point, Vec2 direction, float degrees, float distance, LayerMask layers);
    static UnitsFound OverlapSectorForwrad(Vec2 point, Vec2 target, float degrees, float distance, LayerMask layers) {
        return OverlapSector(point, target - point, degrees, distance, layers);
    }

    // True if the unit passes the filter.
    static bool SetFilter(const UnitBase& unit, int groupId, CastFilterType filter);
};

namespace UnitExtensions {
UnitBase* Nearest(std::span<UnitBase* const> units, Vec2 point);  // Null if empty; the first unit wins a tie.
UnitBase* Farthest(std::span<UnitBase* const> units, Vec2 point);
// All units by their distance. Units at the same distance keep their order.
std::vector<UnitBase*> NearestMany(std::vector<UnitBase*> units, Vec2 point);
std::vector<UnitBase*> FarthestMany(std::vector<UnitBase*> units, Vec2 point);
}  // namespace UnitExtensions

inline float Degrees(Vec2 way) { return std::atan2(way.y, way.x) * 180 / Pi; }

namespace ParabolaHelper {
Vec2 Parabola(Vec2 start, Vec2 end, float height, float t);
}

// An actor's current position, or its last one if it was despawned recently.
class LastPositionHelper final : public Controllers::Controller {
  public:
    struct PositionCache {
        Vec2 Position{0, 0}, Center{0, 0};
        float PathAmount = 0;
    };
    static std::optional<PositionCache> Get(int actorId);
    static void Update(int actorId, const PositionCache& last);  // Called on despawn.

  private:
    std::vector<std::pair<int, PositionCache>> gone;  // A ring buffer.
    size_t next = 0;
};
