// What players see of a unit: its model, how that moves, the points from which shots start and numbers rise, and the
// effects that hang on it. The logic asks it only how long an animation lasts and when its blow falls.
#pragma once

#include <array>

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

// On the node that holds the model and is turned to face left or right. Nodes below it are found by name: "head",
// "center" and the bones that shots start from. Its Animator has a state for each EUnitAnimation; an event "Action" is
// the blow.
class UnitBodyController final : public Component {
  public:
    // It strikes with one or another.
    struct Authored {
        std::vector<EUnitAnimation> attackAnimations{EUnitAnimation::Attack_1};
    };
    void Apply(const Authored& value) { authored = value; }
    const std::vector<EUnitAnimation>& AttackAnimations() const { return authored.attackAnimations; }

    Vec2 GetHeadPos() const;
    Vec2 GetCenterPos() const;
    Node& GetBone(std::string_view name) const;          // the model itself when it has no such bone
    Vec2 GetProjectilePos(std::string_view name) const;  // the middle when it has no such bone

    Animator* GetAnimator() const { return animator; }
    // Seconds at normal speed, 0 without it.
    float GetAnimationLength(EUnitAnimation kind) const { return Find(kind).length; }
    float GetActionTime(EUnitAnimation kind) const { return Find(kind).action; }  // from its start to the blow

    void Fade(float alpha, float delay, float duration);  // game seconds
    void SetMaterial(const std::string& name);            // of its hindmost picture
    void ResetMaterial();
    void HitEffect();  // the state "Hit" of the animator on "art": it flinches, whatever else it is doing

    // Shown once, however many want it, until the last of them has let it go.
    void ShowEffect(const std::string& name, float scale = 1);
    void HideEffect(const std::string& name);
    void Release();  // of the unit: all is as the next one should find it

    OPERATION(Action);
    OPERATION(Effect);
    OPERATION(Sound);
    void Action() {}
    void Effect(std::string name) { EffectManager::Spawn(name, GetCenterPos(), {.attach = &node}); }
    void Sound(std::string name);

    void OnCreate() override;

  private:
    struct Timing {
        float length = 0, action = 0;
    };
    struct Worn {
        std::string name;
        int wanted = 0;
        Ref<FieldEffect> effect;
    };
    const Timing& Find(EUnitAnimation kind) const;

    Authored authored;
    Animator* animator = nullptr;
    Node *head = nullptr, *center = nullptr;
    Image* hindmost = nullptr;
    Animator* flinch = nullptr;
    std::array<Timing, 13> timings{};
    std::vector<Worn> worn;
};

class AnimationModule final : public UnitModule<UnitBase> {
  public:
    using UnitModule::UnitModule;

    void Play(EUnitAnimation kind, bool isRestart);  // nothing when it plays already, unless it is to start anew
    void SetMoveSpeed(float speed);                  // above 0: it walks
    void SetAttackSpeed(float speed);
    void Rebind();  // breaks off whatever is being played

    bool IsLock = false;  // nothing else is played meanwhile
    EUnitAnimation CurrentAnimType = EUnitAnimation::Idle;

  private:
    float moveSpeed = -1, attackSpeed = -1;
};
