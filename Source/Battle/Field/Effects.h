// Visual effects on the battlefield, spawned by name from the layouts in "Effect/". They are local to each peer.
//     EffectManager::Spawn("Fx_Hit_01", monster.CenterPosition(), {.lifeTime = 0.5f});
// A headless match spawns none. With effects switched off in the settings, only the basic ones are spawned.
#pragma once

#include "Battle/Field/Actor.h"
#include "Engine/Scene/Node.h"
#include "Framework/PooledRef.h"

class UnitBase;

class FieldEffect final : public Component, public Reusable {
  public:
    struct Authored {
        float lifeTime = 0;  // Game seconds until the effect has played out; 0 for a looping effect.
        std::string bone;    // On a unit, it is attached to the node of this name, such as "head".
    };
    void Apply(const Authored& values) { authored = values; }

    void SetLifeTime(float seconds);  // With 0 or less it lasts until HideEffect().
    void HideEffect();                // Returns it to its pool.
    void OnUpdate() override;
    static void HideAllBelow(Node& carrier);  // Call this before the carrier returns to its own pool.

  private:
    friend class EffectManager;
    Authored authored;
    float left = 0;
};

struct EffectPlace {
    float lifeTime = 1.5f;  // The limit in game seconds; 0 uses the effect's own lifetime.
    float scale = 1;
    float rotation = 0;
    Node* attach = nullptr;  // The parent that the effect follows.
};

class EffectManager {
  public:
    // The result is null if the effect is suppressed, and becomes null when it ends.
    static PooledRef<FieldEffect> Spawn(std::string_view name, Vec2 position, const EffectPlace& place = {});
    static bool IsBasicFx(std::string_view name);
};

void PlayFieldSound(std::string_view name, float volume = 0.5f);  // Silent in a headless match.

struct EffectSettings {
    bool IsStop = false;  // Leaves only the basic effects, as the player's option does.
};
