// An animated model, in the UI or in the world. Its data is a layout with an Animator, instantiated below this
// component's node; its animations are that animator's states.
//     model->Play({{"happy_speak"}, {"happy_idle", true}});
#pragma once

#include "Engine/Motion/Animator.h"
#include "Engine/Scene/Layout.h"

class Skeleton : public Component {
  public:
    struct Authored {
        std::string data, skin, animation;
        bool loop = true;
    };
    struct Step {
        std::string name;
        bool isLoop = false;
    };
    void Apply(const Authored& authored);

    void SetData(std::shared_ptr<const Layout> data);  // replaces the model; null removes it
    void SetSkin(std::string_view name) const;
    bool Has(std::string_view animation) const;

    // There is one track, so each call replaces the current animation.
    void Play(std::string_view animation, bool loop = false, Action<> onEnd = {}) const;
    // Plays the steps in order, up to the first looping one. Unknown animations are skipped.
    void Play(std::vector<Step> steps, Action<> onEnd = {}) const;
    void ClearTracks() const;            // stops the animation
    void Advance(double seconds) const;  // in addition to its own clock; disable Model() to step it only by hand

    Animator* Model() const { return model.Get(); }

  private:
    void PlayFrom(std::shared_ptr<const std::vector<Step>> steps, size_t next, Action<> onEnd) const;
    Ref<Animator> model = node.GetBelow<Animator>();  // the model may also be part of the same layout
    Ref<Node> built = model ? &model->node : nullptr;
};
