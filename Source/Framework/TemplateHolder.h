// A place in a layout that shows a copy of another layout, but only while it is active: a hundred cards that may glow
// need as many glows as are seen at once.
//     {"name": "glow", "active": false, "ParticleHolder": {"asset": "Effect/Glow"}}
// Up to 50 copies of each layout wait for their next use, for 30 seconds at most. They end with their scene.
#pragma once

#include "Engine/Scene/Node.h"
#include "Engine/Scope.h"

class TemplatePool;

class TemplateHolder : public Component {
  public:
    struct Authored {
        std::string asset;         // the address of the layout
        bool noPool = false;       // makes and ends a copy each time
        bool delayActive = false;  // one that is used again appears a frame later
        float scale = 1;           // of a UIParticleHolder's particles
    };
    void Apply(const Authored& values) { authored = values; }

    Ref<Node> Shown() const { return copy; }

    void OnEnable() override;
    void OnDisable() override;

  protected:
    virtual void OnGoEnable(Node&) {}  // the copy can be seen
    Authored authored;

  private:
    Task<> ShowLater();

    Ref<Node> copy;
    Ref<TemplatePool> pool;
    Scope enabled;
};

class PlayableHolder : public TemplateHolder {
  public:
    void Play(GameSeconds time = GameSeconds(2));  // shows a fresh copy for so long; a further call begins anew

  private:
    Task<> HideAfter(GameSeconds time);
    Scope playing;
};

class ParticleHolder : public PlayableHolder {  // starts the particles on the copy's root
  protected:
    void OnGoEnable(Node& shown) override;
};

class UIParticleHolder final : public ParticleHolder {  // and gives them its scale
    void OnGoEnable(Node& shown) override;
};
