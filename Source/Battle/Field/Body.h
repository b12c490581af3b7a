// The visual side of a unit: its model, its animations and the anchor points for projectiles, numbers and effects.
// Game logic only reads how long an animation lasts and when its hit lands.
#pragma once

#include <array>
#include <map>

#include "Battle/Field/Effects.h"
#include "Battle/Field/UnitModule.h"
#include "Engine/Motion/Animator.h"

class Image;

enum class EUnitAnimation {
    Idle = 0,
    Walk = 1,
    Attack_1 = 100,
    Attack_2,
    Attack_3,
    Skill_1 = 200,
    Skill_2,
    Skill_3,
    Spawn = 300,
    Dead = 400,
    Action_1 = 500,
    Action_2,
    Action_1_Loop,
};
template <>
inline constexpr EnumBounds EnumRange<EUnitAnimation> = {0, 502};  // The names select the animator's states.

// Sits on the model's node, which is flipped to face left or right. The nodes "head", "center" and projectile bones are
// found by name. The Animator has a state for each EUnitAnimation; its "Action" event marks the hit.
class UnitBodyController final : public Component {
  public:
    // Each attack plays one of these animations.
    struct Authored {
        std::vector<EUnitAnimation> attackAnimations{EUnitAnimation::Attack_1};
    };
    void Apply(const Authored& value) { authored = value; }
    const std::vector<EUnitAnimation>& AttackAnimations() const { return authored.attackAnimations; }

    Vec2 GetHeadPos() const;
    Vec2 GetCenterPos() const;
    Node& GetBone(std::string_view name) const;          // Falls back to the model's node.
    Vec2 GetProjectilePos(std::string_view name) const;  // Falls back to the centre.

    Animator* GetAnimator() const { return animator; }
    // In seconds at normal speed; 0 if the model lacks the animation.
    float GetAnimationLength(EUnitAnimation kind) const { return Find(kind).length; }
    float GetActionTime(EUnitAnimation kind) const { return Find(kind).action; }  // Seconds until the hit lands.

    void Fade(float alpha, float delay, float duration);  // In game seconds.
    void SetMaterial(const std::string& name);            // Applies to the rearmost sprite.
    void SetColor(Color color);                           // Tints the rearmost sprite until Release().
    void SetOutline(Color color);                         // Outlines the rearmost sprite until ResetMaterial().
    void ResetMaterial();
    void HitEffect();  // Plays "Hit" on the animator of "art", on top of the current animation.

    void Release();  // Resets the model before it returns to the pool.

    // Events of its animations.
    OPERATION(Action);
    OPERATION(Effect);
    OPERATION(HideEffect);
    OPERATION(EffectNonBody);
    OPERATION(Sound);
    void Action() {}
    void Effect(std::string name);      // Shows a looping effect, unless it still shows.
    void HideEffect(std::string name);  // Ends it.
    void EffectNonBody(std::string name) { EffectManager::Spawn(name, GetCenterPos(), {.attach = &node}); }
    void Sound(std::string name);

    void OnCreate() override;

  private:
    struct Timing {
        float length = 0, action = 0;
    };
    const Timing& Find(EUnitAnimation kind) const;

    Authored authored;
    Animator* animator = nullptr;
    Node *head = nullptr, *center = nullptr;
    Image* rearSprite = nullptr;
    std::optional<Color> ownColor;  // The sprite's colour before SetColor().
    Animator* flinch = nullptr;
    std::array<Timing, 13> timings{};
    std::map<std::string, PooledRef<FieldEffect>> effects;
};

class AnimationModule final : public UnitModule<UnitBase> {
  public:
    using UnitModule::UnitModule;

    void Play(EUnitAnimation kind, bool isRestart);  // Does nothing if it is already playing, unless `isRestart`.
    void SetMoveSpeed(float speed);                  // Above 0, the unit walks.
    void SetAttackSpeed(float speed);
    void Rebind();  // Interrupts the current animation.

    bool IsLock = false;  // While it is set, Play() is ignored.
    EUnitAnimation CurrentAnimType = EUnitAnimation::Idle;

  private:
    float moveSpeed = -1, attackSpeed = -1;
};
