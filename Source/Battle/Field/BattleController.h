// What attacks and skills leave on the field for a while: shots on their way, areas that act on whoever is inside,
// steps that are due later. None is replicated: every peer runs the same attack, and they step with the ticks.
//     BattleController::Shoot(unit, "projectile_1004", from, {.target = &monster, .onArrived = hit});
//     BattleController::SpawnArea(unit, "aoe_2004_1", at, {.range = 2, .cycle = 5, .interval = 0.5f, .onCycle = hit});
//     BattleController::After(0.3f, [=] { ... });
#pragma once

#include <functional>
#include <optional>

#include "Battle/Field/Query.h"
#include "Engine/Scene/Node.h"

class PlayerUnit;

struct Shot {
    UnitBase* target = nullptr;                             // it follows him
    Vec2 aim{0, 0};                                         // without a target
    std::function<void(Vec2 at, UnitBase* hit)> onArrived;  // hit: null when he has gone meanwhile
    float distance = 0;                      // above 0: flies straight on, so far, through whoever stands in its way
    std::function<void(UnitBase&)> onEnter;  // each enemy on that way
    float scale = 1;
};

struct AreaParam {
    float range = 1;
    CastFilterType filter = CastFilterType::Enemy;
    int cycle = 0;
    float interval = 0;  // game seconds. 0: no cycles; it stays as long as the unit that it is attached to
    UnitBase* attach = nullptr;
    std::optional<Vec2> lookPosition;
    std::function<void(UnitBase&)> onEnter, onExit;  // whoever is inside at its end leaves it then
    std::function<void(const std::vector<UnitBase*>& inside)> onCycle, onCycleEnd;
};

class BattleObject : public Component {  // on a pooled copy of its layout
  public:
    virtual bool Step() = 0;  // once a tick; false at its end
    virtual void Render(float /*game seconds*/) {}
    virtual void Release() = 0;            // forgets whom it belonged to
    virtual float FadeOut() { return 0; }  // begins its last looks; how many game seconds they take
};

class ProjectileObject final : public BattleObject {
  public:
    struct Authored {
        float speed = 10;                    // units per game second
        float height = 0;                    // of its arc
        bool useDurationAutoHeight = false;  // lower when it is there within a second
        float width = 0.5f;                  // of what it pierces
        bool turns = true;                   // to where it flies
        std::string hitEffect;               // sticks in its target, a little aslant
        Vec2 offset{0, 0.25f};               // of its child "model" from its way over the ground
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
    int startTick = 0;
    std::vector<int> entered;  // actors
};

class AreaObject final : public BattleObject {
  public:
    struct Authored {
        Vec2 box{0, 0};  // of a beam of range 1 along its x axis; none: a circle of radius 1
    };
    void Apply(const Authored& value) { authored = value; }
    void Begin(PlayerUnit& source, AreaParam what);
    bool Step() override;
    void Release() override;
    float FadeOut() override;  // the state "Hide" of its animator

  private:
    UnitsFound Touched() const;
    void Look();  // who has come, and who has left
    std::vector<UnitBase*> Inside() const;

    Authored authored;
    AreaParam param;
    Ref<UnitBase> attach;
    LocalTickTimer timer;
    std::vector<Ref<UnitBase>> inside;
};

class BattleController final : public NetController<BattleController> {
  public:
    static void Shoot(PlayerUnit& source, std::string_view asset, Vec2 from, Shot shot);
    static AreaObject* SpawnArea(PlayerUnit& source, std::string_view asset, Vec2 at, AreaParam param);
    static void After(float seconds, std::function<void()> step);  // game seconds; 0: at once

  private:
    static BattleController* Running();  // null before the match and after it
    template <class T>
    T& Add(const std::string& address, std::string_view fallback, Vec2 at);
    void Tick() override { Pass(); }
    void Replay() override { Pass(); }
    void Frame() override;
    void Pass();
    void Remove(BattleObject& object);
    void OnRelease() override;

    struct Later {
        LocalTickTimer timer;
        std::function<void()> step;
    };
    struct Fading {
        Ref<BattleObject> object;
        float left;  // game seconds
    };
    std::vector<Ref<BattleObject>> objects;
    std::vector<Fading> fading;
    std::vector<Later> later;
};
