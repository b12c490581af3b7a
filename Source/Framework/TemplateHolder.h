// A placeholder that instantiates another layout only while it is active, so that a hundred cards that can glow need
// only as many glow effects as are visible at once.
//     {"name": "glow", "active": false, "ParticleHolder": {"asset": "Effect/Glow"}}
// Each layout pools up to 50 idle instances for up to 30 seconds. They are destroyed with their scene.
#pragma once

#include "Engine/Scene/Node.h"
#include "Engine/Scope.h"

class TemplatePool;

class TemplateHolder : public Component {
  public:
    struct Authored {
        std::string asset;         // The layout's address.
        bool noPool = false;       // Builds and destroys an instance each time.
        bool delayActive = false;  // Activates a reused instance one frame later.
        float scale = 1;           // The particle scale of a UIParticleHolder.
    };
    void Apply(const Authored& values) { authored = values; }

    Ref<Node> Shown() const { return copy; }

    void OnEnable() override;
    void OnDisable() override;

  protected:
    virtual void OnGoEnable(Node&) {}  // Called when the instance becomes visible.
    Authored authored;

  private:
    Task<> ShowLater();

    Ref<Node> copy;
    Ref<TemplatePool> pool;
    Scope enabled;
};

class PlayableHolder : public TemplateHolder {
  public:
    void Play(GameSeconds time = GameSeconds(2));  // Shows a fresh instance for `time`. Another call restarts it.

  private:
    Task<> HideAfter(GameSeconds time);
    Scope playing;
};

class ParticleHolder : public PlayableHolder {  // Starts the particles on the instance's root.
  protected:
    void OnGoEnable(Node& shown) override;
};

class UIParticleHolder final : public ParticleHolder {  // Also applies `scale` to them.
    void OnGoEnable(Node& shown) override;
};
