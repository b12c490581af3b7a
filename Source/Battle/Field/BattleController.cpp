/*
 * Runs the short-lived objects of a match. Shoot and SpawnArea create an instance, list it in
 * `objects` and start it. StepAll then advances the match by a tick: first the delayed calls, then
 * the repeated ones, then the objects. An object whose Step returns false leaves the list, drops
 * its references and is freed at once or after its fade-out. Hits and area effects come from these
 * ticks, while Frame only moves the visible part and does nothing if nobody watches.
 */
#include "Battle/Field/BattleController.h"

#include "Battle/Field/Buffs.h"
#include "Battle/Field/Effects.h"
#include "Battle/Field/Map.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Well512.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"
#include "Framework/ResourceAsset.h"
#include "Framework/VisiblePoolMgr.h"

constexpr int ObjectSeed = 1234;  // The fixed seed for a projectile's random rolls.

// The elapsed share of the timer: from tick 100 to 130, tick 115 gives 0.5. The length is at least
// 1 to avoid a division by zero, and the result stops at 1.
static float Progress(const LocalTickTimer& timer, int tick) {
    int length = std::max(timer.Target() - timer.start, 1);
    return std::min(static_cast<float>(tick - timer.start) / static_cast<float>(length), 1.0f);
}

// ---- projectiles ----------------------------------------------------------------------------------------------------

void ProjectileObject::Launch(PlayerUnit& source, Shot what) {
    shot = std::move(what);
    target = Ref<UnitBase>(shot.target);
    start = node.WorldPosition();
    end = shot.target ? shot.target->Position() : shot.aim;
    if (shot.distance > 0) {
        float far = glm::distance(start, end);
        // From (0, 0) towards (3, 4) with a distance of 10, the end is (6, 8). If both points
        // coincide there is no direction, so the shot ends where it starts.
        end = far > 0.00001f ? start + (end - start) / far * shot.distance : start;
        // Without this, Step would bend the straight flight towards the unit, and Arrive would
        // report it as hit.
        target = nullptr;
    }
    duration = glm::distance(start, end) / authored.speed;
    // With the automatic height, a flight of 0.5 seconds gets half of the authored arc.
    height = authored.useDurationAutoHeight ? authored.height * std::min(duration, 1.0f) : authored.height;
    if (shot.scale != 1) node.SetScale(node.Scale() * shot.scale);
    flown = 0;
    timer = LocalTickTimer::CreateFromSeconds(source.Runner(), duration);
    progress = 0;
    // There is no previous position yet, so a point at 1% of the arc supplies the first heading.
    if (Screens().Watched()) Show(start, ParabolaHelper::Parabola(start, end, height, 0.01f) - start);
}

bool ProjectileObject::Step() {
    // The end follows a living target and stays at its last position once it is gone. The timer
    // was set at launch, so a target that moves away changes the speed of the flight but not the
    // tick of the hit.
    if (UnitBase* aimed = target.Get(); IsValid(aimed)) end = aimed->Position();
    // Comes before the test of the timer, so that the last tick of the flight can still pierce.
    if (shot.onEnter) Pierce();
    if (duration > 0 && !timer.Expired(BattleWorld::Current()->Runner())) return true;
    Arrive();
    return false;
}

void ProjectileObject::Pierce() {
    // Uses the time flown before this tick, so the first query is at the start. The path is the
    // straight line without the arc, and the comparison also avoids dividing by a duration of 0.
    Vec2 at = Lerp(start, end, flown < duration ? flown / duration : 1);
    flown += NetworkRunnerExtensions::DeltaTime(BattleWorld::Current()->Runner());
    float radius = authored.width * shot.scale;
    pierced.Update(RaycastHelper::OverlapCircle(at, radius, Layers::Enemy()), shot.onEnter);
}

void ProjectileObject::Arrive() {
    UnitBase* hit = IsValid(target.Get()) ? target.Get() : nullptr;
    if (!authored.hitEffect.empty()) {
        // The generator is created anew from a fixed seed, so each impact gets the same slant.
        float slant = (Well512(ObjectSeed).NextFloat() - 0.5f) * 60;
        EffectManager::Spawn(authored.hitEffect, hit ? hit->CenterPosition() : end,
                             {.lifeTime = 3, .rotation = slant, .attach = hit ? hit->SceneObject() : nullptr});
    }
    // Takes the callback out of the shot before calling it, so it runs at most once.
    if (auto arrived = std::exchange(shot.onArrived, nullptr)) arrived(end, hit);
}

void ProjectileObject::Render(float seconds) {
    if (duration <= 0) return;
    progress = std::min(progress + seconds / duration, 1.0f);
    Vec2 now = ParabolaHelper::Parabola(start, end, height, progress);
    // The step from the last shown position is the heading, so the projectile tilts along its arc.
    Show(now, now - Vec2(node.WorldPosition()));
}

void ProjectileObject::Show(Vec2 at, Vec2 heading) {
    node.SetWorldPosition(at);
    if (authored.turns && heading != Vec2(0, 0)) node.SetWorldRotation(Degrees(heading));
    if (model) model->SetWorldPosition(at + authored.offset);
}

void ProjectileObject::Release() {
    shot = {};
    pierced.Release();
    target = nullptr;
}

REGISTER_COMPONENT(ProjectileObject);

// ---- areas ----------------------------------------------------------------------------------------------------------

void AreaObject::Begin(AreaParam what) {
    param = std::move(what);
    attach = Ref<UnitBase>(param.attach);
    timer = LocalTickTimer::CreateFromSeconds(BattleWorld::Current()->Runner(),
                                              param.interval * static_cast<float>(param.cycle));
    // The length of a beam before any call of Aim; Overlapping reads it instead of the node's
    // scale.
    length = authored.box.x * param.range;
    node.SetScale(param.range);
    if (param.lookPosition) node.SetWorldRotation(Degrees(*param.lookPosition - Vec2(node.WorldPosition())));
    if (auto* animator = node.Get<Animator>()) animator->SetEnabled(Screens().Watched());
}

void AreaObject::Aim(Vec2 end) {
    // A circle has no length to stretch, and the division below needs a box.
    if (authored.box.x <= 0) return;
    Vec2 way = end - Vec2(node.WorldPosition());
    length = glm::length(way);
    node.SetWorldRotation(Degrees(way));
    // For a box 4 long and an end 6 away, the x scale is 1.5.
    node.SetScale({length / authored.box.x, param.range});
}

UnitsFound AreaObject::Overlapping() const {
    Vec2 at = node.WorldPosition();
    LayerMask layers = Layers::Of(param.filter);
    if (authored.box.x <= 0) return RaycastHelper::OverlapCircle(at, param.range, layers);
    float turned = node.WorldRotation() * Pi / 180;
    Vec2 ahead = at + Vec2(std::cos(turned), std::sin(turned));
    // The query takes the width first and the length second, while the authored box has its length
    // in x.
    Vec2 size(authored.box.y * param.range, length);
    return RaycastHelper::OverlapBoxForward(at, size, ahead, layers);
}

const BuffGift* AreaObject::BuffFor(const UnitBase& unit) const {
    return param.buff.id != 0 && inside.Contains(unit) ? &param.buff : nullptr;
}

void AreaObject::Enter(UnitBase& unit) const {
    if (param.buff.id != 0) unit.Buff().Add(param.buff);
    if (param.onEnter) param.onEnter(unit);
}

void AreaObject::Exit(UnitBase& unit) const {
    if (param.buff.id != 0) unit.Buff().LeaveArea(param.buff.id);
    if (param.onExit) param.onExit(unit);
}

bool AreaObject::Step() {
    const Runner& runner = BattleWorld::Current()->Runner();
    bool follows = IsValid(attach.Get());
    if (follows) node.SetWorldPosition(attach->Position());
    if (param.path) {
        float amount = Lerp(param.pathAmount, param.targetPathAmount, Progress(timer, runner.Tick()));
        node.SetWorldPosition(param.path->GetPosition(amount));
    }
    // Once the unit in `attach` is no longer valid, this is false and the timer decides again.
    bool lasts = follows && param.interval <= 0;  // An aura.
    bool ends = !lasts && (timer.plus <= 0 || timer.Expired(runner));
    bool cycles = param.interval > 0 && NetworkRunnerExtensions::IsTickInterval(runner, param.interval);
    // Skips the overlap query in ticks in which nothing would use its result.
    if (param.buff.id != 0 || param.onEnter || param.onExit || cycles || (ends && param.onCycleEnd)) {
        // Runs before onCycle and onCycleEnd, so that both get the units that are inside in this
        // tick.
        inside.Update(Overlapping(), [this](UnitBase& unit) { Enter(unit); }, [this](UnitBase& unit) { Exit(unit); });
    }
    if (cycles && param.onCycle) param.onCycle(inside.EnteredUnits());
    if (!ends) return true;
    auto left = inside.EnteredUnits();
    if (param.onCycleEnd) param.onCycleEnd(left);
    // Cleared before the exits, so that BuffFor already returns null for these units while Exit
    // runs. Otherwise this area would still count as a giver of the buff that it takes away.
    inside.Release();
    for (UnitBase* unit : left) Exit(*unit);
    return false;
}

void AreaObject::Release() {
    param = {};
    attach = nullptr;
    inside.Release();
    VisiblePoolMgr::ShowObject(false, node, VisiblePoolMgr::Aoe_5106_2);
}

// A result of 0 makes Remove free the instance at once, as there is no running animation to wait
// for.
float AreaObject::FadeOut() {
    auto* animator = node.Get<Animator>();
    if (!animator || !animator->Running()) return 0;
    animator->Play("Hide");
    return animator->Length("Hide");
}

REGISTER_COMPONENT(AreaObject);

// ---- the controller -------------------------------------------------------------------------------------------------

BattleController* BattleController::Running() { return Instance() && !Instance()->isReleased ? Instance() : nullptr; }

template <class T>
T& BattleController::Add(const std::string& address, std::string_view fallback, Vec2 at) {
    Ref<T> object = ResourceAsset::InstantiateAsset<T>(ResourceAsset::LayoutOr(address, fallback));
    object->node.SetWorldPosition(at);
    // An object added while StepAll runs is appended and gets its first step in the same tick.
    objects.emplace_back(*object);
    return *object;
}

void BattleController::Shoot(PlayerUnit& source, std::string_view asset, Vec2 from, Shot shot) {
    BattleController* self = Running();
    if (!self) return;
    auto& projectile = self->Add<ProjectileObject>("Projectile/" + std::string(asset), "Projectile/Plain", from);
    projectile.Launch(source, std::move(shot));
}

PooledRef<AreaObject> BattleController::SpawnArea(std::string_view asset, Vec2 at, AreaParam param) {
    BattleController* self = Running();
    if (!self) return nullptr;
    auto& area = self->Add<AreaObject>("AOE/" + std::string(asset), "AOE/Plain", at);
    area.Begin(std::move(param));
    if (asset.contains(VisiblePoolMgr::Aoe_5106_2))
        VisiblePoolMgr::ShowObject(true, area.node, VisiblePoolMgr::Aoe_5106_2);
    return area;
}

void BattleController::After(float seconds, std::function<void()> step) {
    // Needs no controller, so an immediate step also runs outside a match.
    if (seconds <= 0) return step();
    BattleController* self = Running();
    if (self) self->delayed.push_back({LocalTickTimer::CreateFromSeconds(self->Runner(), seconds), std::move(step)});
}

void BattleController::During(float seconds, std::function<void(float)> step) {
    BattleController* self = Running();
    if (!self || seconds <= 0) return;
    step(0);
    self->repeated.push_back({LocalTickTimer::CreateFromSeconds(self->Runner(), seconds), std::move(step)});
}

std::vector<BuffGift> BattleController::AreaBuffs(const UnitBase& unit) {
    // Holds one entry per area, so a buff given by two areas appears twice.
    std::vector<BuffGift> buffs;
    if (!Running()) return buffs;
    for (const auto& object : Running()->objects) {
        const auto* area = dynamic_cast<const AreaObject*>(object.Get());
        if (const BuffGift* buff = area ? area->BuffFor(unit) : nullptr) buffs.push_back(*buff);
    }
    return buffs;
}

void BattleController::StepAll() {
    // Loops by index, because a step may call After and reallocate the vector.
    for (size_t i = 0; i < delayed.size(); ++i) {
        if (!delayed[i].timer.Expired(Runner())) continue;
        auto step = std::move(delayed[i].step);
        // The step was moved out first, so the erase cannot destroy it. Stepping back makes the
        // loop visit the element that moved up; at index 0 the unsigned value wraps and ++i
        // returns it to 0.
        delayed.erase(delayed.begin() + static_cast<ptrdiff_t>(i--));
        Log::Guard("a delayed skill step", step);
    }
    for (const RepeatedCall& call : repeated) {
        Log::Guard("a repeated skill step", [&] { call.step(Progress(call.timer, Runner().Tick())); });
    }
    // Comes after the calls, so a step still runs in the tick in which its timer expires.
    repeated.remove_if([&](const RepeatedCall& call) { return call.timer.Expired(Runner()); });
    for (size_t i = 0; i < objects.size(); ++i) {
        // A copy, because Step may add objects and so invalidate a reference into the vector.
        Ref<BattleObject> object = objects[i];
        // Stays false if Step does not complete, so a failing object is removed instead of being
        // stepped again.
        bool alive = false;
        if (object) Log::Guard("a battle object", [&] { alive = object->Step(); });
        if (alive) continue;
        objects.erase(objects.begin() + static_cast<ptrdiff_t>(i--));
        if (object) Remove(*object);
    }
}

void BattleController::Remove(BattleObject& object) {
    // References from SpawnArea must end here, because the instance can live on in `fading`.
    object.EndUse();
    object.Release();
    if (float seconds = object.FadeOut(); seconds > 0)
        fading.push_back({object, seconds});
    else
        ResourceAsset::FreeInstance(object);
}

void BattleController::Frame() {
    if (!Screens().Watched()) return;
    auto seconds = static_cast<float>(Loop().GameDelta().value);
    for (const Ref<BattleObject>& object : objects)
        if (object) object->Render(seconds);
    for (Fading& each : fading) {
        each.left -= seconds;
        if (each.left <= 0) ResourceAsset::FreeInstance(each.object);
    }
    // Uses the same condition as the loop above, so exactly the entries that were just freed are
    // dropped.
    std::erase_if(fading, [](const Fading& each) { return each.left <= 0; });
}

void BattleController::OnRelease() {
    NetController::OnRelease();
    // Empties the member first, so that code which runs during the release finds no half-released
    // objects in it. Nothing fades out here.
    for (const Ref<BattleObject>& object : std::exchange(objects, {})) {
        if (!object) continue;
        object->Release();
        ResourceAsset::FreeInstance(object);
    }
    for (const Fading& each : std::exchange(fading, {})) ResourceAsset::FreeInstance(each.object);
    delayed.clear();
    repeated.clear();
}
