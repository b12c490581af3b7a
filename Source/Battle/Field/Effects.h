// Everything that flashes, bursts and glows on the battlefield, by name: the layouts of "Effect/". Each peer shows its
// own.
//     EffectManager::Spawn("Fx_Hit_01", monster.CenterPosition(), {.lifeTime = 0.5f});
// Nothing is shown where nobody looks, and only what matters when the player has switched effects off.
#pragma once

#include "Battle/Field/Actor.h"
#include "Engine/Scene/Node.h"
#include "Framework/PlayerVariable.h"

class UnitBase;

class FieldEffect final : public Component {
  public:
    struct Authored {
        float lifeTime = 0;
    };  // game seconds until nothing of it is left to see; 0: it goes on
    void Apply(const Authored& authored) { own = authored.lifeTime; }

    void SetLifeTime(float seconds);  // 0 or less: until it is hidden
    void HideEffect();                // back to its pool
    void OnUpdate() override;
    static void HideAllBelow(Node& carrier);  // before that goes back to a pool itself

  private:
    friend class EffectManager;
    float own = 0, left = 0;
};

struct EffectPlace {
    float lifeTime = 1.5f;  // game seconds at most; 0: as long as the effect lasts by itself
    float scale = 1;
    float rotation = 0;
    Node* attach = nullptr;  // goes with it
};

class EffectManager {
  public:
    // None: nothing to see.
    static Ref<FieldEffect> Spawn(std::string_view name, Vec2 position, const EffectPlace& place = {});
    static bool IsBasicFx(std::string_view name);
};

void PlayFieldSound(std::string_view name, float volume = 0.5f);  // where somebody hears it

// Of which the player, or a weak device, wants no more than what matters.
struct EffectSettings {
    PlayerVariable<bool> ignore{"IsIgnoreEffect"};
};
