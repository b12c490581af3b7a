/*
 * Looks up a model's anchor nodes and animation timings once, at creation, and answers the unit's
 * queries from them. The body also changes the rearmost sprite and keeps the looping effects by
 * name, and Release() undoes this before the model is reused. AnimationModule belongs to the unit
 * instead: it asks for the current body on each call and remembers the last animation and speeds,
 * so that repeated requests cost nothing.
 */
#include "Battle/Field/Body.h"

#include "Battle/Field/UnitBase.h"
#include "Engine/Motion/Tween.h"
#include "Engine/Physics/Collider.h"
#include "Engine/Ui/Image.h"
#include "Framework/ResourceAsset.h"

namespace {

// The position in this list is the index into `timings`, because the enum's own values have gaps.
// A new entry also needs a larger `timings` array.
constexpr EUnitAnimation Kinds[] = {
    EUnitAnimation::Idle,          EUnitAnimation::Walk,    EUnitAnimation::Attack_1, EUnitAnimation::Attack_2,
    EUnitAnimation::Attack_3,      EUnitAnimation::Skill_1, EUnitAnimation::Skill_2,  EUnitAnimation::Skill_3,
    EUnitAnimation::Spawn,         EUnitAnimation::Dead,    EUnitAnimation::Action_1, EUnitAnimation::Action_2,
    EUnitAnimation::Action_1_Loop,
};

}  // namespace

void UnitBodyController::OnCreate() {
    animator = node.Get<Animator>();
    head = node.FindBelow("head");
    center = node.FindBelow("center");
    rearSprite = node.GetBelow<Image>();
    if (Node* art = node.FindBelow("art")) flinch = art->Get<Animator>();
    if (!animator) return;
    // States that the animator lacks keep a length and action time of 0. If a state has several
    // "Action" events, the last one in its list sets the time.
    for (size_t i = 0; i < std::size(Kinds); ++i) {
        const Motions::State* state = animator->Find(EnumName(Kinds[i]));
        if (!state) continue;
        timings[i].length = state->Length();
        for (const Motions::Event& event : state->events)
            if (event.call == "Action") timings[i].action = event.at;
    }
}

// The fallback is static because a reference to it is returned.
const UnitBodyController::Timing& UnitBodyController::Find(EUnitAnimation kind) const {
    static constexpr Timing none;
    auto place = std::ranges::find(Kinds, kind);
    return place == std::end(Kinds) ? none : timings[static_cast<size_t>(place - std::begin(Kinds))];
}

Vec2 UnitBodyController::GetHeadPos() const { return (head ? *head : node).WorldPosition(); }

// Without a "center" node, the centre is half the collider's height above the model's node: a
// height of 1.2 gives an offset of 0.6. Without a collider, it is the node itself.
Vec2 UnitBodyController::GetCenterPos() const {
    if (center) return center->WorldPosition();
    auto* unit = node.GetAbove<Collider>();
    return Vec2(node.WorldPosition()) + Vec2(0, unit ? unit->Bounds().size.y / 2 : 0);
}

Node& UnitBodyController::GetBone(std::string_view name) const {
    Node* bone = name.empty() ? nullptr : node.FindBelow(name);
    return bone ? *bone : node;
}

// An empty name means the bone "shot". A name that isn't found goes straight to the centre,
// without trying "shot".
Vec2 UnitBodyController::GetProjectilePos(std::string_view name) const {
    Node* bone = node.FindBelow(name.empty() ? "shot" : name);
    return bone ? Vec2(bone->WorldPosition()) : GetCenterPos();
}

void UnitBodyController::Fade(float alpha, float delay, float duration) {
    Tween::Fade(node, alpha, GameSeconds(duration)).Delay(delay);
}

void UnitBodyController::SetMaterial(const std::string& name) {
    if (rearSprite) rearSprite->material = ResourceAsset::LoadAsset<Material>("Materials/" + name);
}

// Only the first tint saves the sprite's colour. If a white sprite is tinted red and then blue,
// Release() still restores white.
void UnitBodyController::SetColor(Color color) {
    if (!rearSprite) return;
    if (!ownColor) ownColor = rearSprite->color;
    rearSprite->color = color;
}

// A new material is made for each call, so the outline can't leak into a material that other
// sprites share. It replaces one set by SetMaterial().
void UnitBodyController::SetOutline(Color color) {
    if (!rearSprite) return;
    rearSprite->material = std::make_shared<Material>();
    rearSprite->material->floats["_OutlineAlpha"] = 1;
    rearSprite->material->colors["_OutlineColor"] = color;
}

void UnitBodyController::ResetMaterial() {
    if (rearSprite) rearSprite->material = nullptr;
}

void UnitBodyController::HitEffect() {
    if (flinch) flinch->Restart("Hit");
}

// Tweens are stopped first, or a running fade could change the opacity after its reset. The
// absolute scale undoes the flip: (-1, 1) becomes (1, 1). Clearing `ownColor` lets the next tint
// save the colour afresh.
void UnitBodyController::Release() {
    Tween::KillBelow(node);
    if (auto* group = node.Get<TransparencyGroup>()) group->opacity = 1;
    node.SetRotation(0);
    node.SetScale(glm::abs(node.Scale()));
    ResetMaterial();
    if (ownColor) rearSprite->color = *std::exchange(ownColor, std::nullopt);
    while (!effects.empty()) HideEffect(effects.begin()->first);
}

// The reference points into the map, so the spawned effect is stored under its name. An entry
// whose effect has gone counts as empty and spawns again.
void UnitBodyController::Effect(std::string name) {
    auto& effect = effects[name];
    if (!effect) effect = EffectManager::Spawn(name, GetCenterPos(), {.lifeTime = 0, .attach = &node});
}

void UnitBodyController::HideEffect(std::string name) {
    if (auto hidden = effects.extract(name); hidden && hidden.mapped()) hidden.mapped()->HideEffect();
}

void UnitBodyController::Sound(std::string name) { PlayFieldSound(name, 1); }

REGISTER_COMPONENT(UnitBodyController);

// The kind is recorded even if there is no animator. Idle and Walk blend in, while the others
// start from their beginning. `isRestart` doesn't override the lock.
void AnimationModule::Play(EUnitAnimation kind, bool isRestart) {
    if (IsLock || (!isRestart && kind == CurrentAnimType)) return;
    CurrentAnimType = kind;
    Animator* animator = Unit.BodyController() ? Unit.BodyController()->GetAnimator() : nullptr;
    if (!animator) return;
    if (isRestart) animator->ResetTriggers();
    if (kind <= EUnitAnimation::Walk)
        animator->CrossFade(EnumName(kind));
    else
        animator->Restart(EnumName(kind));
}

// The speeds go back to -1 so that the next setters pass their values on, even if these equal the
// old ones.
void AnimationModule::Rebind() {
    CurrentAnimType = EUnitAnimation::Idle;
    moveSpeed = attackSpeed = -1;
    Animator* animator = Unit.BodyController() ? Unit.BodyController()->GetAnimator() : nullptr;
    if (animator && animator->Running()) animator->Rebind();
}

// The speed is remembered even without a body. A body that arrives later gets the same speed only
// after Rebind() has cleared the memory.
void AnimationModule::SetMoveSpeed(float speed) {
    if (std::exchange(moveSpeed, speed) == speed || !Unit.BodyController()) return;
    if (Animator* animator = Unit.BodyController()->GetAnimator()) animator->Set("MoveSpeed", speed);
}

void AnimationModule::SetAttackSpeed(float speed) {
    if (std::exchange(attackSpeed, speed) == speed || !Unit.BodyController()) return;
    if (Animator* animator = Unit.BodyController()->GetAnimator()) animator->Set("AttackSpeed", speed);
}
