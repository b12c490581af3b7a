/*
 * Finds units by shape or distance, and looks up where an actor is or last was. A shape query lets
 * the physics collect colliders into a buffer on the stack, and Pick() turns them into units and
 * drops those that do not fit. The distance functions work on a list that the caller already has.
 * The last positions live in a controller that Update() fills and Get() reads only when the actor
 * is no longer registered.
 */
#include "Battle/Field/Query.h"

#include <algorithm>
#include <limits>

#include "Battle/Units/Monster.h"
#include "Framework/Extensions.h"

namespace {

constexpr size_t HistorySize = 256;

struct LayerMasks {
    LayerMask unit = Service<Physics>().Layer("Unit"), enemy = Service<Physics>().Layer("Enemy");
};

// Maps each collider to its unit through the key, which UnitBase::Spawned() sets to the actor id.
// UnitsFound::Add() does not check its capacity, so `hits` must not hold more than
// UnitsFound::Most entries; the callers ensure this with the size of their buffers.
template <class F>
UnitsFound Pick(std::span<Collider*> hits, F&& fits) {
    UnitsFound found;
    auto& actors = Controllers::GetOrNew<ActorContainer>();
    for (Collider* hit : hits) {
        UnitBase* unit = actors.GetUnit(static_cast<int>(hit->key));
        if (IsValid(unit) && !unit->IsInvincible() && fits(*unit)) found.Add(*unit);
    }
    return found;
}

bool Any(const UnitBase&) { return true; }

// A vector of almost no length gives zero instead of a division by zero.
Vec2 Direction(Vec2 v) {
    float length = glm::length(v);
    return length > 0.00001f ? v / length : Vec2(0, 0);
}

// In degrees, from 0 to 180. If either vector is almost zero the angle is 0, so a unit exactly at
// the tip of a sector counts as inside. The clamp is needed because rounding can push the cosine
// slightly past 1, where acos() returns NaN.
float AngleBetween(Vec2 a, Vec2 b) {
    float lengths = std::sqrt(glm::dot(a, a) * glm::dot(b, b));
    if (lengths < 1e-15f) return 0;
    return std::acos(std::clamp(glm::dot(a, b) / lengths, -1.0f, 1.0f)) * 57.29578f;
}

// `worst` starts as the value to beat and then holds the best distance so far. `better` must be a
// strict comparison, or a later unit would win a tie.
template <class Better>
UnitBase* Best(std::span<UnitBase* const> units, Vec2 point, float worst, Better&& better) {
    UnitBase* best = nullptr;
    for (UnitBase* unit : units) {
        if (!IsValid(unit)) continue;
        float distance = glm::distance(unit->Position(), point);
        if (!better(distance, worst)) continue;
        worst = distance;
        best = unit;
    }
    return best;
}

}  // namespace

LayerMask Layers::Unit() { return Service<LayerMasks>().unit; }
LayerMask Layers::Enemy() { return Service<LayerMasks>().enemy; }

LayerMask Layers::Of(CastFilterType side) {
    if (side == CastFilterType::All) return Both();
    return side == CastFilterType::Player ? Unit() : Enemy();
}

UnitsFound RaycastHelper::OverlapCircle(Vec2 point, float radius, LayerMask layers) {
    Collider* buffer[UnitsFound::Most];
    return Pick(Service<Physics>().OverlapCircle(point, radius, layers, buffer), Any);
}

UnitsFound RaycastHelper::OverlapBox(Vec2 center, Vec2 size, float degrees, LayerMask layers) {
    Collider* buffer[UnitsFound::Most];
    return Pick(Service<Physics>().OverlapBox(center, size, degrees, layers, buffer), Any);
}

UnitsFound RaycastHelper::OverlapBoxForward(Vec2 point, Vec2 size, Vec2 target, LayerMask layers) {
    Vec2 forward = Direction(target - point);
    // The length of the box lies along its y axis, hence the 90 degrees: a target straight to the
    // right has the angle 0, and turning the box by -90 points its y axis there. If the target
    // equals `point`, the box is centred on the point instead.
    return OverlapBox(point + forward * size.y * 0.5f, size, Degrees(forward) - 90, layers);
}

UnitsFound RaycastHelper::OverlapSector(Vec2 point, Vec2 direction, float degrees, float distance, LayerMask layers) {
    Collider* buffer[UnitsFound::Most];
    Vec2 forward = Direction(direction);
    return Pick(Service<Physics>().OverlapCircle(point, distance, layers, buffer), [&](const UnitBase& unit) {
        Vec2 at = unit.Position();
        if (AngleBetween(forward, at - point) <= degrees / 2) return true;
        // Also accept a unit whose edge overlaps the sector.
        Vec2 edge = at + Direction(point + forward * distance - at) * unit.GetUnitSize() * 0.5f;
        return AngleBetween(forward, edge - point) <= degrees / 2;
    });
}

bool RaycastHelper::SetFilter(const UnitBase& unit, int groupId, CastFilterType filter) {
    switch (filter) {
        case CastFilterType::All: return true;
        case CastFilterType::Player: return unit.GroupId() == groupId;
        case CastFilterType::Enemy: return unit.GroupId() != groupId;
    }
    return false;
}

UnitBase* UnitExtensions::Nearest(std::span<UnitBase* const> units, Vec2 point) {
    return Best(units, point, std::numeric_limits<float>::max(), std::less());
}
UnitBase* UnitExtensions::Farthest(std::span<UnitBase* const> units, Vec2 point) {
    // Starts below any distance, so that a unit exactly at the point can still be found.
    return Best(units, point, -1, std::greater());
}

// Takes the order as a parameter because reversing an ascending result would also reverse the
// units that are equally far away.
template <class Order>
static std::vector<UnitBase*> Sorted(std::vector<UnitBase*> units, Vec2 point, Order order) {
    std::ranges::stable_sort(units, order, [&](UnitBase* unit) { return glm::distance(unit->Position(), point); });
    return units;
}
std::vector<UnitBase*> UnitExtensions::NearestMany(std::vector<UnitBase*> units, Vec2 point) {
    return Sorted(std::move(units), point, std::less());
}
std::vector<UnitBase*> UnitExtensions::FarthestMany(std::vector<UnitBase*> units, Vec2 point) {
    return Sorted(std::move(units), point, std::greater());
}

Vec2 ParabolaHelper::Parabola(Vec2 start, Vec2 end, float height, float t) { return Parabola2D(start, end, height, t); }

std::optional<LastPositionHelper::PositionCache> LastPositionHelper::Get(int actorId) {
    const auto& gone = Controllers::GetOrNew<LastPositionHelper>().gone;
    // A registered unit takes precedence over the history. Only monsters have a path amount; other
    // units report 0.
    if (auto* unit = Controllers::GetOrNew<ActorContainer>().GetUnit(actorId)) {
        auto* monster = dynamic_cast<Monster*>(unit);
        return PositionCache{unit->Position(), unit->CenterPosition(), monster ? monster->PathAmount : 0.0f};
    }
    auto place = std::ranges::find(gone, actorId, &std::pair<int, PositionCache>::first);
    return place == gone.end() ? std::nullopt : std::optional(place->second);
}

void LastPositionHelper::Update(int actorId, const PositionCache& last) {
    auto& self = Controllers::GetOrNew<LastPositionHelper>();
    // Grows to 256 entries and then overwrites the oldest: the 257th goes into slot 0, the next
    // into slot 1.
    if (self.gone.size() < HistorySize)
        self.gone.emplace_back(actorId, last);
    else
        self.gone[self.next++ % HistorySize] = {actorId, last};
}
