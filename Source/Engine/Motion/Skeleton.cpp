/*
 * Builds a layout below the component's node and forwards skin and animation calls to the animator
 * found in it. Without a model these calls do nothing. A list of steps is played by chaining: the
 * end callback of each step starts the next known one.
 */
#include "Engine/Motion/Skeleton.h"

#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"

REGISTER_COMPONENT(Skeleton);

void Skeleton::Apply(const Authored& authored) {
    // The data comes first, since skin and animation are applied to the model it creates.
    if (!authored.data.empty()) SetData(Service<Assets>().Load<Layout>(authored.data));
    if (!authored.skin.empty()) SetSkin(authored.skin);
    if (!authored.animation.empty()) Play(authored.animation, authored.loop);
}

void Skeleton::SetData(std::shared_ptr<const Layout> data) {
    // The animator may sit on this component's own node; destroying that node would take the
    // component with it.
    if (built && built != &node) built->Destroy();
    built = data ? &data->Build(node) : nullptr;
    model = built ? built->GetBelow<Animator>() : nullptr;
}

void Skeleton::SetSkin(std::string_view name) const {
    if (model) model->Wear(name);
}

bool Skeleton::Has(std::string_view animation) const { return model && model->Has(animation); }

void Skeleton::Play(std::string_view animation, bool loop, Action<> onEnd) const {
    if (model) model->Play(animation, 0, loop, std::move(onEnd));
}

void Skeleton::Play(std::vector<Step> steps, Action<> onEnd) const {
    PlayFrom(std::make_shared<const std::vector<Step>>(std::move(steps)), 0, std::move(onEnd));
}

void Skeleton::PlayFrom(std::shared_ptr<const std::vector<Step>> steps, size_t next, Action<> onEnd) const {
    for (; next < steps->size() && !Has((*steps)[next].name); ++next) {
        Log::Warning("Animation not found: {}", (*steps)[next].name);
    }
    if (next == steps->size()) return;
    const Step& step = (*steps)[next];
    if (next + 1 == steps->size()) return Play(step.name, step.isLoop, std::move(onEnd));
    // The callback shares ownership of the steps, which therefore outlive this call. The Ref
    // becomes null if the component is destroyed before the step ends, and the chain stops there.
    Play(step.name, step.isLoop, [self = Ref(this), steps, next, onEnd] {
        if (self) self->PlayFrom(steps, next + 1, onEnd);
    });
}

void Skeleton::ClearTracks() const {
    if (model) model->Stop();
}

void Skeleton::Advance(double seconds) const {
    if (model) model->Advance(seconds);
}
