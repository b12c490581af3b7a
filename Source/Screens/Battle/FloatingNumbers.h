// Numbers that float up from the battlefield: damage and currency gains.
#pragma once

#include "Battle/BattleScreens.h"
#include "Engine/Motion/Animator.h"
#include "Engine/Ui/Label.h"
#include "Framework/Ui/Bindings.h"

class FloatingDamageObject final : public Component, private Bindings {
  public:
    struct Authored {
        float duration = 0.7f;     // In real seconds, though the animation runs in game time.
        std::vector<Vec2> spread;  // Offsets from the monster, taken in turn, so that its hits don't pile up.
    };
    void Apply(const Authored& values) { authored = values; }

    Vec2 Offset(size_t turn) const {
        return authored.spread.empty() ? Vec2(0, 0) : authored.spread[turn % authored.spread.size()];
    }
    void Show(const UnitDamageWrapper& hit);
    bool IsRunning() const { return node.ActiveSelf(); }  // False if it is free for reuse.

  private:
    WIDGET(Animator, root);
    WIDGET(Label, phygicalDamageText);
    WIDGET(Label, magicalDamageText);  // Used for skill damage.
    WIDGET(Label, criticalDamageText);
    WIDGET(Label, magicalCriticalDamageText);
    Label& TextFor(const UnitDamageWrapper& hit);
    Task<> ClearLater();
    Authored authored;
};

class FloatingPointObject final : public Component, private Bindings {
  public:
    struct Param {
        EPointType Type{};
        float Count = 0;
    };
    struct Authored {
        float duration = 1.2f;  // In real seconds.
    };
    void Apply(const Authored& values) { duration = values.duration; }

    static void Rise(Vec2 at, Param gain, Node& parent);  // Takes one from the pool; it returns itself.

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
    static constexpr size_t DamageCount = 40;  // The most that show at once.

    Task<> Initialize();                                     // Preallocates the numbers.
    bool ShowDamage(Vec2 at, const UnitDamageWrapper& hit);  // False if rate-limited or switched off in the settings.
    void ShowGain(Vec2 at, EPointType type, float count);    // Gains at the same frame and place are staggered.

  private:
    Node& Root();
    static Task<> ShowLater(Vec2 at, FloatingPointObject::Param gain, Ref<Node> parent, RealSeconds delay);

    Ref<Node> root;
    std::vector<FloatingDamageObject*> damages;  // Children of the root.
    RealSeconds windowEnd;
    int shownInWindow = 0;
    size_t shownInAll = 0;
    uint64_t gainFrame = 0;  // The frame, place and count of the latest gains.
    Vec2 gainPlace{0, 0};
    int gains = 0;
};
