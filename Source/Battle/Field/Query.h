// Which units are in an area, on whose side, how near. Answers come in the order of their actor ids, so that both peers
// pick the same ones.
//     for (UnitBase* unit : RaycastHelper::OverlapCircle(point, 1.5f, Layers::Enemy())) ...
#pragma once

#include <optional>
#include <span>

#include "Battle/Field/UnitBase.h"
#include "Engine/Physics/Physics.h"

enum class CastFilterType { All, Player, Enemy };  // relative to a group: its own side, the others

struct Layers {
    static LayerMask Unit();
    static LayerMask Enemy();
    static LayerMask Both() { return Unit() | Enemy(); }
    static LayerMask Of(CastFilterType side);  // as a player's unit sees it
};

class UnitsFound {  // without a list being made
  public:
    static constexpr size_t Most = 256;  // more than a match ever has on its field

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

// Units that take part, can be seen and can be hit. Of more than `most`, the oldest ones are found.
class RaycastHelper {
  public:
    static UnitsFound OverlapCircle(Vec2 point, float radius, LayerMask layers, size_t most = 32);
    // From the point towards the target, `size.y` far.
    static UnitsFound OverlapBoxForward(Vec2 point, Vec2 size, Vec2 target, LayerMask layers, size_t most = 24);
    static UnitsFound OverlapSectorForwrad(Vec2 point, Vec2 target, float degrees, float distance, LayerMask layers);

    static bool SetFilter(const UnitBase& unit, int groupId, CastFilterType filter);  // whether it is on that side
};

namespace UnitExtensions {
UnitBase* Nearest(std::span<UnitBase* const> units, Vec2 point);  // null when there is none; the first of several
UnitBase* Farthest(std::span<UnitBase* const> units, Vec2 point);
void SortNearest(std::vector<UnitBase*>& units, Vec2 point);
}  // namespace UnitExtensions

inline float Degrees(Vec2 way) { return std::atan2(way.y, way.x) * 180 / Pi; }

namespace ParabolaHelper {
Vec2 Parabola(Vec2 start, Vec2 end, float height, float t);
}

// Where an actor is, or was when it left, a while after that, too.
class LastPositionHelper final : public Controllers::Controller {
  public:
    struct PositionCache {
        Vec2 Position{0, 0}, Center{0, 0};
        float PathAmount = 0;
    };
    static std::optional<PositionCache> Get(int actorId);
    static void Update(int actorId, const PositionCache& last);  // when it leaves

  private:
    std::vector<std::pair<int, PositionCache>> gone;  // the latest ones
    size_t next = 0;
};
