#include "Battle/Field/BattleController.h"

#include "Battle/Field/Effects.h"
#include "Battle/Units/PlayerUnit.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"
#include "Framework/ResourceAsset.h"

// ---- shots -----------------------------------------------------------------------------------------------------------------

void ProjectileObject::Launch(PlayerUnit& source, Shot what) {
    shot = std::move(what);
    target = Ref<UnitBase>(shot.target);
    group = source.GroupId();
    start = node.WorldPosition();
    end = shot.target ? shot.target->Position() : shot.aim;
    if (shot.distance > 0) {
        float far = glm::distance(start, end);
        end = far > 0.00001f ? start + (end - start) / far * shot.distance : start;
        target = nullptr;
    }
    duration = glm::distance(start, end) / authored.speed;
    height = authored.useDurationAutoHeight ? authored.height * std::min(duration, 1.0f) : authored.height;
    if (shot.scale != 1) node.SetScale(node.Scale() * shot.scale);
    startTick = source.Runner().Tick();
    timer = LocalTickTimer::CreateFromSeconds(source.Runner(), duration);
    progress = 0;
    entered.clear();
}

Vec2 ProjectileObject::At(float part) const { return ParabolaHelper::Parabola(start, end, height, std::min(part, 1.0f)); }

bool ProjectileObject::Step() {
    const Runner& runner = BattleWorld::Current()->Runner();
    if (UnitBase* aimed = target.Get(); IsValid(aimed)) end = aimed->Position();
    if (shot.onEnter) {
        float part = duration > 0 ? static_cast<float>(runner.Tick() - startTick) * NetworkRunnerExtensions::DeltaTime(runner) / duration : 1;
        for (UnitBase* unit : RaycastHelper::OverlapCircle(Lerp(start, end, std::min(part, 1.0f)), authored.width * shot.scale, Layers::Both())) {
            if (!RaycastHelper::SetFilter(*unit, group, CastFilterType::Enemy)) continue;
            if (std::ranges::find(entered, unit->ActorId()) != entered.end()) continue;
            entered.push_back(unit->ActorId());
            shot.onEnter(*unit);
        }
    }
    if (duration > 0 && !timer.Expired(runner)) return true;
    UnitBase* hit = IsValid(target.Get()) ? target.Get() : nullptr;
    if (!authored.hitEffect.empty()) {
        EffectManager::Spawn(authored.hitEffect, hit ? hit->CenterPosition() : end, {.lifeTime = 3, .attach = hit ? hit->SceneObject() : nullptr});
    }
    if (auto arrived = std::exchange(shot.onArrived, nullptr)) arrived(end, hit);
    return false;
}

void ProjectileObject::Render(float seconds) {
    if (duration <= 0) return;
    Vec2 before = node.WorldPosition();
    progress += seconds / duration;
    Vec2 now = At(progress);
    node.SetWorldPosition(now);
    if (authored.turns && now != before) node.SetWorldRotation(Degrees(now - before));
}

REGISTER_COMPONENT(ProjectileObject);

// ---- areas -----------------------------------------------------------------------------------------------------------------

void AreaObject::Begin(PlayerUnit& source, AreaParam what) {
    param = std::move(what);
    attach = Ref<UnitBase>(param.attach);
    group = source.GroupId();
    timer = LocalTickTimer::CreateFromSeconds(source.Runner(), param.interval * static_cast<float>(param.cycle));
    inside.clear();
    node.SetScale(param.range);
    if (param.lookPosition) node.SetWorldRotation(Degrees(*param.lookPosition - Vec2(node.WorldPosition())));
}

std::vector<UnitBase*> AreaObject::Inside() const {
    std::vector<UnitBase*> units;
    for (const Ref<UnitBase>& unit : inside) if (IsValid(unit.Get())) units.push_back(unit.Get());
    return units;
}

void AreaObject::Look() {
    Vec2 at = node.WorldPosition();
    float turned = node.WorldRotation() * Pi / 180;
    Vec2 ahead = at + Vec2(std::cos(turned), std::sin(turned));
    UnitsFound found = authored.box.x > 0 ? RaycastHelper::OverlapBoxForward(at, Vec2(authored.box.y, authored.box.x) * param.range, ahead, Layers::Both())
                                          : RaycastHelper::OverlapCircle(at, param.range, Layers::Both());
    for (size_t i = 0; i < inside.size(); ++i) {
        UnitBase* unit = inside[i].Get();
        if (unit && std::ranges::find(found, unit) != found.end()) continue;
        inside.erase(inside.begin() + static_cast<ptrdiff_t>(i--));
        if (unit && param.onExit) param.onExit(*unit);
    }
    for (UnitBase* unit : found) {
        if (!RaycastHelper::SetFilter(*unit, group, param.filter) || std::ranges::find(inside, unit) != inside.end()) continue;
        inside.emplace_back(*unit);
        if (param.onEnter) param.onEnter(*unit);
    }
}

bool AreaObject::Step() {
    const Runner& runner = BattleWorld::Current()->Runner();
    bool follows = IsValid(attach.Get());
    if (follows) node.SetWorldPosition(attach->Position());
    bool lasts = follows && param.interval <= 0;  // an aura
    bool ends = !lasts && (timer.plus <= 0 || timer.Expired(runner));
    bool cycles = param.interval > 0 && NetworkRunnerExtensions::IsTickInterval(runner, param.interval);
    if (param.onEnter || param.onExit || cycles || (ends && param.onCycleEnd)) Look();
    if (cycles && param.onCycle) param.onCycle(Inside());
    if (!ends) return true;
    if (param.onCycleEnd) param.onCycleEnd(Inside());
    if (param.onExit) for (UnitBase* unit : Inside()) param.onExit(*unit);
    return false;
}

void AreaObject::Release() {
    param = {};
    attach = nullptr;
    inside.clear();
}

REGISTER_COMPONENT(AreaObject);

// ---- all of them -----------------------------------------------------------------------------------------------------------

template <class T>
T& BattleController::Add(const std::string& address, std::string_view fallback, Vec2 at) {
    Ref<T> object = ResourceAsset::InstantiateAsset<T>(ResourceAsset::LayoutOr(address, fallback));
    object->node.SetWorldPosition(at);
    objects.emplace_back(*object);
    return *object;
}

void BattleController::Shoot(PlayerUnit& source, std::string_view asset, Vec2 from, Shot shot) {
    if (BattleController* self = Instance()) {
        self->Add<ProjectileObject>("Projectile/" + std::string(asset), "Projectile/Plain", from).Launch(source, std::move(shot));
    }
}

AreaObject* BattleController::SpawnArea(PlayerUnit& source, std::string_view asset, Vec2 at, AreaParam param) {
    BattleController* self = Instance();
    if (!self) return nullptr;
    auto& area = self->Add<AreaObject>("AOE/" + std::string(asset), "AOE/Plain", at);
    area.Begin(source, std::move(param));
    return &area;
}

void BattleController::After(float seconds, std::function<void()> step) {
    if (seconds <= 0) step();
    else if (BattleController* self = Instance()) self->later.push_back({LocalTickTimer::CreateFromSeconds(self->Runner(), seconds), std::move(step)});
}

void BattleController::Pass() {
    for (size_t i = 0; i < later.size(); ++i) {
        if (!later[i].timer.Expired(Runner())) continue;
        auto step = std::move(later[i].step);
        later.erase(later.begin() + static_cast<ptrdiff_t>(i--));
        Log::Guard("a later step of a skill", step);
    }
    for (size_t i = 0; i < objects.size(); ++i) {
        Ref<BattleObject> object = objects[i];
        bool goesOn = false;
        if (object) Log::Guard("an object of the battle", [&] { goesOn = object->Step(); });
        if (goesOn) continue;
        objects.erase(objects.begin() + static_cast<ptrdiff_t>(i--));
        if (!object) continue;
        object->Release();
        ResourceAsset::FreeInstance(object);
    }
}

void BattleController::Frame() {
    if (!Screens().Watched()) return;
    auto seconds = static_cast<float>(Loop().GameDelta().value);
    for (const Ref<BattleObject>& object : objects) if (object) object->Render(seconds);
}

void BattleController::OnRelease() {
    NetController::OnRelease();
    for (const Ref<BattleObject>& object : std::exchange(objects, {})) {
        if (!object) continue;
        object->Release();
        ResourceAsset::FreeInstance(object);
    }
    later.clear();
}
