// Numbers that rise from the battlefield: what a hit has done, and what the player gains.
#pragma once

#include "Battle/BattleScreens.h"
#include "Engine/Motion/Animator.h"
#include "Engine/Ui/Label.h"
#include "Framework/Ui/Bindings.h"

class FloatingDamageObject final : public Component, private Bindings {
  public:
    struct Authored {
        float duration = 0.7f;
    };  // of real time; it moves in game time
    void Apply(const Authored& values) { duration = values.duration; }

    void Show(const UnitDamageWrapper& hit);
    bool IsRunning() const { return node.ActiveSelf(); }  // else it is free for the next hit

  private:
    WIDGET(Animator, root);
    WIDGET(Label, phygicalDamageText);
    WIDGET(Label, magicalDamageText);  // of a skill
    WIDGET(Label, criticalDamageText);
    WIDGET(Label, magicalCriticalDamageText);
    Label& TextFor(const UnitDamageWrapper& hit);
    Task<> ClearLater();
    float duration = 0.7f;
};

class FloatingPointObject final : public Component, private Bindings {
  public:
    struct Param {
        EPointType Type{};
        float Count = 0;
    };
    struct Authored {
        float duration = 1.2f;
    };  // of real time
    void Apply(const Authored& values) { duration = values.duration; }

    static void Rise(Vec2 at, Param gain, Node& parent);  // one from the pool; it goes back by itself

  private:
    WIDGET(Node, point);
    WIDGET(Node, spectialPoint);
    WIDGET(Node, selectPoint);
    WIDGET(Label, pointText);
    WIDGET(Animator, ani);
    Task<> Show(Param gain);
    float duration = 1.2f;
};

class FloatingNumbers {
  public:
    static constexpr size_t DamageCount = 40;  // at a time

    Task<> Initialize();                                     // makes them before they are needed
    bool ShowDamage(Vec2 at, const UnitDamageWrapper& hit);  // false: there are too many, or the player wants none
    void ShowGain(Vec2 at, EPointType type, float count);    // those of one event come one after the other

  private:
    Node& Root();
    static Task<> ShowLater(Vec2 at, FloatingPointObject::Param gain, Ref<Node> parent, RealSeconds delay);

    Ref<Node> root;
    std::vector<FloatingDamageObject*> damages;  // below the root
    RealSeconds windowEnd;
    int shownInWindow = 0;
    uint64_t gainFrame = 0;  // of the last gain, where it was, and how many there were
    Vec2 gainPlace{0, 0};
    int gains = 0;
};
