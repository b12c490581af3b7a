// A model that plays animations by name, in the interface or in the world. Its data is a layout with an Animator in
// it, built below the node of this component; the animations are that animator's states.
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

    void SetData(std::shared_ptr<const Layout> data);  // a new model, in its first pose; none: no model
    void SetSkin(std::string_view name) const;
    bool Has(std::string_view animation) const;

    // All play on the one track that there is, in place of what played before.
    void Play(std::string_view animation, bool loop = false, Action<> onEnd = {}) const;
    // up to the first that loops; what it lacks is left out
    void Play(std::vector<Step> steps, Action<> onEnd = {}) const;
    void ClearTracks() const;            // it stands still
    void Advance(double seconds) const;  // besides its own clock; disable Model() to drive it by this alone

    Animator* Model() const { return model.Get(); }

  private:
    void PlayFrom(std::shared_ptr<const std::vector<Step>> steps, size_t next, Action<> onEnd) const;
    Ref<Animator> model = node.GetBelow<Animator>();  // one that stands in the same layout will do
    Ref<Node> built = model ? &model->node : nullptr;
};
