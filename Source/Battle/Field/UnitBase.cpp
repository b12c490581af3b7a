/*
 * Carries a unit from its spawn to its release and forwards ticks, frames and changes of authority
 * to its modules. Spawned() registers the unit and creates the modules, AfterSpawned() loads the
 * stats, and Despawned() undoes this before the pooled scene is given back. A hit goes through
 * TakeDamage(), which predicts the outcome on each peer; the owner alone changes the hit points
 * and sends Rpc_Hit, whose handler Landed() informs attacker and target.
 */
#include "Battle/Field/UnitBase.h"

#include "Battle/Field/Body.h"
#include "Battle/Field/Buffs.h"
#include "Battle/Field/DamageLimit.h"
#include "Battle/Rules/InGameController.h"
#include "Engine/Physics/Collider.h"
#include "Framework/ResourceAsset.h"

// A damaged layout may lack one.
static UnitBodyController& BodyOf(Node& scene) {
    auto* body = scene.GetBelow<UnitBodyController>();
    return body ? *body : scene.Add<UnitBodyController>();
}

// In these initialisers `scene` is the parameter, not the member, which is declared after `body`
// and not yet set. The body starts out non-null, but ChangeBody() can clear it, so other methods
// test it.
UnitBase::UnitBase(Node& scene) : body(&BodyOf(scene)), scene(scene), collider(scene.Get<Collider>()) {}

UnitBase::~UnitBase() = default;

void UnitBase::OnEnd() { ResourceAsset::FreeInstance(scene); }

void UnitBase::Initialize(int unitId, uint8_t group) {
    UnitId = static_cast<int16_t>(unitId);
    NetActorId = Root().Id().value;
    NetGroupId = group;
}

Node& UnitBase::SceneNode() const { return body ? body->node : *scene; }
Vec2 UnitBase::Position() const { return scene->WorldPosition(); }
void UnitBase::SetPosition(Vec2 at) { scene->SetWorldPosition(Vec3(at, at.y * DepthPerHeight)); }
Vec2 UnitBase::CenterPosition() const { return body ? body->GetCenterPos() : Position(); }
float UnitBase::GetUnitSize() const { return collider ? collider->Bounds().size.y : 1; }

int32_t UnitBase::Seed() const {
    return static_cast<int32_t>(static_cast<uint32_t>(Runner().Tick()) + static_cast<uint32_t>(actorId));
}

// Needs the modules of SetUpModule(), because it ends by rebinding the animation. The old model
// gets its unflipped scale back before it is hidden, and `left` is reset to true to match. Without
// that reset, LookHorizontal() would see no change for a unit facing right and leave the new model
// unflipped.
void UnitBase::ChangeBody(size_t index) {
    auto bodies = scene->GetAllBelow<UnitBodyController>();
    bool facedLeft = std::exchange(left, true);
    if (body) body->node.SetScale(glm::abs(body->node.Scale()));
    for (size_t i = 0; i < bodies.size(); ++i) bodies[i]->Show(i == index);
    body = index < bodies.size() ? bodies[index] : nullptr;
    changedBody = true;
    if (!body) return;
    if (Animator* animator = body->GetAnimator()) animator->SetEnabled(Screens().Watched());
    LookHorizontal(facedLeft);
    animation->Rebind();
}

void UnitBase::ShowBodyEffect(const std::string& name, float scale) {
    auto shown = std::ranges::find(bodyEffects, name, &BodyEffect::name);
    if (shown == bodyEffects.end()) {
        Node* parent = body ? body->node.Parent() : SceneObject();  // Beside the model, which is flipped and swapped.
        Vec2 center = body ? body->GetCenterPos() : Position();
        auto effect = EffectManager::Spawn(name, center, {.lifeTime = 0, .scale = scale, .attach = parent});
        // Growing the vector invalidates the old iterator, so the one from insert() is used for
        // the count below.
        shown = bodyEffects.insert(shown, {name, 0, effect});
    }
    ++shown->holders;
}

void UnitBase::HideBodyEffect(const std::string& name) {
    auto shown = std::ranges::find(bodyEffects, name, &BodyEffect::name);
    // After two calls of ShowBodyEffect(), the first hide leaves one holder and keeps the effect.
    // A name that is not shown is ignored.
    if (shown == bodyEffects.end() || --shown->holders > 0) return;
    if (shown->effect) shown->effect->HideEffect();
    bodyEffects.erase(shown);
}

void UnitBase::Look(Vec2 at) {
    float dx = at.x - Position().x;
    // If the target is straight above or below, the unit faces left when the target has a negative
    // x, and right otherwise.
    LookHorizontal(dx != 0 ? dx < 0 : at.x < 0);
}

void UnitBase::LookHorizontal(bool toLeft) {
    if (std::exchange(left, toLeft) == toLeft) return;
    Node& model = SceneNode();
    // Starts from the absolute width, so the result depends only on the side and not on the
    // current flip.
    float width = std::abs(model.Scale().x);  // The art faces left.
    model.SetScale({toLeft ? width : -width, model.Scale().y});
}

DamageDealt UnitBase::TakeDamage(const UnitDamageWrapper& hit) {
    if (!IsValidate() || IsInvincible()) return {};
    int64_t damage = LimitDamage(CalculateDamage(hit)), rest = std::max(CurrentHp - damage, -MostDamage);
    // Only the first lethal hit that a peer predicts is marked as fatal. With 100 hit points, a
    // hit of 120 leaves -20 and is fatal; a second one on a peer that still reads 100 also leaves
    // -20, but is not fatal again. The flag is untouched while hit points remain.
    DamageDealt dealt{damage, rest <= 0 && !std::exchange(fatal, true)};
    if (!Mine()) return dealt;
    CurrentHp = rest;
    Rpc_Hit(damage, hit.DamageType, hit.AttackType, hit.SourceActorId);
    // Reads the state again instead of using `rest`, so a unit that has hit points or is
    // invincible by now is kept. The hit is sent first because Landed() sets the damage source
    // that OnDead() receives.
    if (!IsLife() && !IsInvincible()) {
        OnDead(lastDamageSource.Get());
        Destroy();
    }
    return dealt;
}

void UnitBase::Landed(int64_t damage, int damageType, int attackType, int sourceActorId) {
    UnitBase* source = Controllers::GetOrNew<ActorContainer>().GetUnit(sourceActorId);
    // An attacker that is dead or unregistered counts as no source, so it gets no callback and is
    // not remembered.
    if (source && !source->IsValidate()) source = nullptr;
    lastDamageSource = Ref<UnitBase>(source);
    UnitDamageWrapper dealt{
        .Damage = damage, .DamageType = damageType, .SourceActorId = sourceActorId, .AttackType = attackType};
    if (source) source->OnTakedDamage(dealt, *this);
    OnDamage(dealt, source);
}

void UnitBase::GiveBuff(const BuffGift& gift) { buff->Take(gift, Runner().Tick()); }
void UnitBase::EndBuff(uint32_t id) { buff->End(id); }

void UnitBase::SetUpModule() {
    modules.AddModule(buff, *this);
    modules.AddModule(animation, *this);
}

void UnitBase::SettingStatus() {
    MaxHp = 0;
    Status_MoveSpeed = UnitStatusData{};
}

// Initialize() stores the network id in NetActorId, so a mismatch means that the unit's state is
// not there yet.
bool UnitBase::IsStateValid() const { return InGameController::IsValid() && NetActorId == Root().Id().value; }

// Copies the replicated ids into plain members, which outlive the replicated state. All modules
// are added before the first OnInit() runs, and the unit is already registered by then, so a
// module can look up both. A unit with actor id 0 never counts as valid.
void UnitBase::Spawned() {
    actorId = NetActorId;
    groupId = NetGroupId;
    if (collider) collider->key = actorId;
    Controllers::GetOrNew<ActorContainer>().Add(*this);
    registered = actorId != 0;
    SetUpModule();
    modules.Each(&IUnitModule::OnInit);
}

void UnitBase::AfterSpawned() {
    // The stats come first, so that OnInitAfter() and the match can read them.
    SettingStatus();
    modules.Each(&IUnitModule::OnInitAfter);
    if (auto* match = InGameController::Instance()) match->OnSpawnedUnit(*this);
}

void UnitBase::OnUpdate() { modules.EachReady(&IUnitModule::OnUpdate); }
void UnitBase::OnReplay() { modules.EachReady(&IUnitModule::OnReplay); }
void UnitBase::Frame() { modules.EachReady(&IUnitModule::OnRender); }

void UnitBase::AuthorityChanged() {
    modules.Each(&IUnitModule::OnAuthorityChanged);
    OnBuffsChanged();
}

void UnitBase::Despawned() {
    Log::Guard("a unit's release", [this] {     // Whatever fails, the unit must not stay registered.
        modules.Each(&IUnitModule::OnRelease);  // Before it is unregistered, because a mark may explode on release.
        if (changedBody) {
            // Returns the pooled scene to its first model. Each model is then released, since more
            // than one may have been in use.
            ChangeBody(0);
            for (auto* each : scene->GetAllBelow<UnitBodyController>()) each->Release();
        } else if (body) {
            body->Release();
        }
        if (Screens().Watched()) FieldEffect::HideAllBelow(*scene);
    });
    registered = false;
    Controllers::GetOrNew<ActorContainer>().Remove(*this);
    if (auto* match = InGameController::Instance()) match->OnDeadUnit(*this);
    // Cleared last, because the steps above still use the modules; ChangeBody(), for example,
    // calls the animation module.
    modules.Clear();
}
