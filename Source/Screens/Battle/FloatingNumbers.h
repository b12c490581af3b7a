// Numbers that rise from the battlefield: what a hit has done, and what the player gains.
#pragma once

#include "Battle/BattleScreens.h"
#include "Engine/Motion/Animator.h"
#include "Engine/Ui/Image.h"
#include "Engine/Ui/Label.h"
#include "Framework/Ui/Bindings.h"

class FloatingDamageObject final : public Component, private Bindings {
  public:
    struct Authored {
        float duration = 0.7f;                          // of real time
        Color attack, skill, critical, magicalCritical;
    };
    void Apply(const Authored& values) { look = values; }
    Task<> Show(UnitDamageWrapper hit);

  private:
    WIDGET(Label, text);
    WIDGET(Animator, root);
    Authored look;
};

class FloatingPointObject final : public Component, private Bindings {
  public:
    struct Authored { float duration = 1.2f; };
    void Apply(const Authored& values) { look = values; }
    Task<> Show(EPointType type, float count);

  private:
    WIDGET(Image, icon);
    WIDGET(Label, pointText);
    WIDGET(Animator, root);
    Authored look;
};

class FloatingNumbers {
  public:
    bool ShowDamage(Vec2 at, const UnitDamageWrapper& hit);  // false: there are too many, or the player wants none
    // Those of one event come one after the other; on the field, or on a node of the page.
    void ShowGain(Vec2 at, EPointType type, float count, Ref<Node> on = {});

  private:
    Node& Root();
    Task<> ShowLater(Vec2 at, EPointType type, float count, Ref<Node> on, RealSeconds delay);

    Ref<Node> root;
    RealSeconds windowEnd;
    int shownInWindow = 0;
    uint64_t gainFrame = 0;  // of the last gain, where it was, and how many there were
    Vec2 gainPlace{0, 0};
    int gains = 0;
};
