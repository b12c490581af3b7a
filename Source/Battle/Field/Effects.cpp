/*
 * Spawns named effects from their layouts and frees them when their time runs out. Spawn() first
 * asks ShouldSpawn(), then scales, attaches and places the node and starts a countdown, which
 * OnUpdate() runs down in game time. The countdown and HideAllBelow() both end in HideEffect(),
 * which gives back the visibility slot as well as the node.
 */
#include "Battle/Field/Effects.h"

#include "Battle/Rules/WaveController.h"
#include "Engine/Log.h"
#include "Framework/ResourceAsset.h"
#include "Framework/SoundController.h"
#include "Framework/VisiblePoolMgr.h"
#include "OutGame/SettingController.h"

namespace {

constexpr std::string_view Basic[] = {
    "Fx_Attack_up",     "Fx_Spawn_Projectile", "Fx_Epic_Warp", "Fx_Common_Warp", "Fx_Legend_Warp",
    "Fx_Mythical_Warp", "Fx_Rare_Warp",        "Fx_UI_TutoBG", "Fx_5012_body_",  "Fx_5012_Skill_Noty",
};

bool ShouldSpawn(std::string_view name) {
    // This comes before the list of basic effects, so a battle that nobody watches doesn't spawn
    // even those.
    if (name.empty() || (BattleWorld::Current() && !Screens().Watched())) return false;
    const WaveController* waves = WaveController::Instance();
    return EffectManager::IsBasicFx(name) ||
           !(Service<EffectSettings>().IsStop || SettingController::Kept().IsIgnoreEffect.Get() ||
             (waves && waves->IsLowPerform()));
}

}  // namespace

bool EffectManager::IsBasicFx(std::string_view name) {
    return std::ranges::any_of(Basic, [&](std::string_view basic) { return name.contains(basic); });
}

PooledRef<FieldEffect> EffectManager::Spawn(std::string_view name, Vec2 position, const EffectPlace& place) {
    if (!ShouldSpawn(name)) return nullptr;
    const std::string& layout = ResourceAsset::LayoutOr("Effect/" + std::string(name), "Effect/Plain");
    Ref<Node> node = ResourceAsset::InstantiateAsset(layout);
    auto& effect = node->GetOrAdd<FieldEffect>();
    node->SetScale(node->Scale() * place.scale);
    Node* parent = place.attach;
    bool hasBone = parent && !effect.authored.bone.empty();
    // If the bone isn't found, the effect stays on the parent itself, at the position passed in.
    if (Node* bone = hasBone ? parent->FindBelow(effect.authored.bone) : nullptr) {
        parent = bone;
        position = bone->WorldPosition();
    }
    if (parent) node->SetParent(*parent);
    node->SetWorldPosition(position);
    node->SetWorldRotation(place.rotation);
    float own = effect.authored.lifeTime;
    bool bothEnd = place.lifeTime > 0 && own > 0;
    // Of two limits the shorter wins: 1.5 and 0.8 give 0.8. If one is 0, the maximum picks the
    // other, and two zeros leave the effect running until it is hidden.
    effect.SetLifeTime(bothEnd ? std::min(place.lifeTime, own) : std::max(place.lifeTime, own));
    if (name.contains(VisiblePoolMgr::Fx_5002_Skill_Frozen)) {
        VisiblePoolMgr::ShowObject(true, *node, VisiblePoolMgr::Fx_5002_Skill_Frozen);
    }
    return effect;
}

void PlayFieldSound(std::string_view name, float volume) {
    if (!name.empty() && (!BattleWorld::Current() || Screens().Watched()))
        SoundController::Play(name, {.Volume = volume});
}

void FieldEffect::SetLifeTime(float seconds) { left = std::max(seconds, 0.0f); }

void FieldEffect::OnUpdate() {
    // Without this return, an effect with no time limit would be hidden on its first update.
    if (left <= 0) return;
    left -= static_cast<float>(Loop().GameDelta().value);
    if (left <= 0) HideEffect();
}

void FieldEffect::HideEffect() {
    VisiblePoolMgr::ShowObject(false, node, VisiblePoolMgr::Fx_5002_Skill_Frozen);  // Frees its visibility slot.
    ResourceAsset::FreeInstance(node);
}

void FieldEffect::HideAllBelow(Node& carrier) {
    for (FieldEffect* effect : carrier.GetAllBelow<FieldEffect>()) effect->HideEffect();
}

REGISTER_COMPONENT(FieldEffect);
