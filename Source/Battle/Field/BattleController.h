// The short-lived objects of attacks and skills: projectiles, areas of effect and delayed callbacks. They are not
// replicated: every peer runs the same attack and steps them once per tick.
//     BattleController::Shoot(unit, "projectile_1004", from, {.target = &monster, .onArrived = hit});
//     BattleController::SpawnArea("aoe_2004_1", at, {.range = 2, .cycle = 5, .interval = 0.5f, .onCycle = hit});
//     BattleController::After(0.3f, [=] { ... });
#pragma once

#include <functional>
#include <list>
#include <optional>

#include "Battle/Field/UnitTriggerEventHandler.h"
#include "Engine/Scene/Node.h"
#include "Framework/PooledRef.h"

class PathObject;
class PlayerUnit;

struct Shot {
    UnitBase* target = nullptr;                             // The projectile homes in on this unit.
    Vec2 aim{0, 0};                                         // The destination if there is no target.
    std::function<void(Vec2 at, UnitBase* hit)> onArrived;  // `hit` is null if the target is gone by then.
    float distance = 0;                      // Above 0, it flies straight for this distance and pierces enemies.
    std::function<void(UnitBase&)> onEnter;  // Called for each enemy that it pierces.
    float scale = 1;
};

struct AreaParam {
    float range = 1;
    CastFilterType filter = CastFilterType::Enemy;
    int cycle = 0;
    float interval = 0;  // Game seconds per cycle. With 0, the area lasts as long as the unit in `attach`.
    UnitBase* attach = nullptr;
    std::optional<Vec2> lookPosition;
    // On a path, it travels from one fraction of the path's length to the other within its life.
    const PathObject* path = nullptr;
    float pathAmount = 0, targetPathAmount = 0;
    std::function<void(UnitBase&)> onEnter, onExit;  // onExit is also called for every unit inside when the area ends.
    std::function<void(const std::vector<UnitBase*>& inside)> onCycle, onCycleEnd;
    BuffGift buff{};  // Every unit inside has it. It ends when no area that gives it holds the unit any more.
};

class BattleObject : public Component, public Reusable {  // A component on a pooled instance of its layout.
  public:
    virtual bool Step() = 0;  // Called once per tick. Returns false when the object is finished.
    virtual void Render(float /*game seconds*/) {}
    virtual void Release() = 0;            // Drops its callbacks and references.
    virtual float FadeOut() { return 0; }  // Starts the fade-out and returns its length in game seconds.
};

class ProjectileObject final : public BattleObject {
  public:
    struct Authored {
        float speed = 10;                    // World units per game second.
        float height = 0;                    // The height of the arc.
        bool useDurationAutoHeight = false;  // Flattens the arc of a flight shorter than a second.
        float width = 0.5f;                  // The radius within which it pierces enemies.
        bool turns = true;                   // Rotates it to face its direction of flight.
        std::string hitEffect;               // Attached to the target on impact, slightly tilted.
        Vec2 offset{0, 0.25f};               // The offset of the child "model" from the flight path.
    };
    void Apply(const Authored& value) { authored = value; }
    void Launch(PlayerUnit& source, Shot what);
    bool Step() override;
    void Render(float seconds) override;
    void Release() override;
    void OnCreate() override { model = node.Find("model"); }

  private:
    void Pierce();
    void Arrive();
    void Show(Vec2 at, Vec2 heading);

    Authored authored;
    Node* model = nullptr;
    Shot shot;
    Ref<UnitBase> target;
    Vec2 start{0, 0}, end{0, 0};
    float duration = 0, progress = 0, height = 0;
    LocalTickTimer timer;
    float flown = 0;  // Game seconds, counted in ticks.
    UnitTriggerEventHandler pierced;
};

class AreaObject final : public BattleObject {
  public:
    struct Authored {
        Vec2 box{0, 0};  // The size of a beam along the x axis at range 1. Zero means a circle of radius 1.
    };
    void Apply(const Authored& value) { authored = value; }
    void Begin(AreaParam what);
    bool Step() override;
    void Release() override;
    float FadeOut() override;  // Plays the animator state "Hide".
    void Aim(Vec2 end);        // Turns and stretches a beam so that it ends there; its width stays.

    const BuffGift* BuffFor(const UnitBase& unit) const;  // Null if it gives none, or if the unit is outside.

  private:
    UnitsFound Overlapping() const;
    void Enter(UnitBase& unit) const;
    void Exit(UnitBase& unit) const;

    Authored authored;
    AreaParam param;
    float length = 0;  // Of a beam.
    Ref<UnitBase> attach;
    LocalTickTimer timer;
    UnitTriggerEventHandler inside;
};

class BattleController final : public NetController<BattleController> {
  public:
    static void Shoot(PlayerUnit& source, std::string_view asset, Vec2 from, Shot shot);
    // The result becomes null when the area ends, before it fades out.
    static PooledRef<AreaObject> SpawnArea(std::string_view asset, Vec2 at, AreaParam param);
    // Calls `step` after that many game seconds; with 0, immediately.
    static void After(float seconds, std::function<void()> step);
    // Calls `step` now and in every tick of that many game seconds, with a progress from 0 to 1.
    static void During(float seconds, std::function<void(float progress)> step);
    static std::vector<BuffGift> AreaBuffs(const UnitBase& unit);  // The buffs of the areas that hold the unit.

  private:
    static BattleController* Running();  // Null before and after the match.
    template <class T>
    T& Add(const std::string& address, std::string_view fallback, Vec2 at);
    void Tick() override { StepAll(); }
    void Replay() override { StepAll(); }
    void Frame() override;
    void StepAll();
    void Remove(BattleObject& object);
    void OnRelease() override;

    struct DelayedCall {
        LocalTickTimer timer;
        std::function<void()> step;
    };
    struct RepeatedCall {
        LocalTickTimer timer;
        std::function<void(float)> step;
    };
    struct Fading {
        Ref<BattleObject> object;
        float left;  // Game seconds.
    };
    std::vector<Ref<BattleObject>> objects;
    std::vector<Fading> fading;
    std::vector<DelayedCall> delayed;
    std::list<RepeatedCall> repeated;  // A step may add another.
};
