#include "Framework/Ui/BindingModel.h"

#include "Engine/Ui/Image.h"
#include "Engine/Ui/Label.h"

void BindingModel::Call() {
    for (BindingComponent* binding : node.GetAllBelow<BindingComponent>()) {
        if (binding->node.GetAbove<BindingModel>() == this) binding->Bind(*this);
    }
}

bool BindingModel::Read(const std::string& key, const TypeInfo& type, void* value) const {
    auto offer = offers.find(key);
    bool fits = offer != offers.end() && offer->second.type == &type;
    if (fits)
        offer->second.get(value);
    else
        Log::Error("{} offers no {} '{}'", Type().name, type.name, key);
    return fits;
}

namespace {

template <class T>
class Binding : public BindingComponent {  // T holds the model keys that the layout names.
  public:
    using Authored = T;
    void Apply(const T& values) { sources = values; }

  protected:
    T sources;
};

struct AlphaSources {
    std::string alpha;
};
class GroupAlphaBinding final : public Binding<AlphaSources> {
    void Bind(const BindingModel& model) override {
        model.Take<float>(sources.alpha, [this](float alpha) { node.GetOrAdd<TransparencyGroup>().opacity = alpha; });
    }
};

struct ActiveSources {
    std::string active;
    bool not_ = false;
};
class ObjectBinding final : public Binding<ActiveSources> {
    void Bind(const BindingModel& model) override {
        model.Take<bool>(sources.active, [this](bool active) { node.SetActive(active != sources.not_); });
    }
};

struct ImageSources {
    std::string sprite, color;
};
class ImageBinding final : public Binding<ImageSources> {
    void Bind(const BindingModel& model) override {
        auto& image = node.GetOrAdd<Image>();
        model.Take<std::string>(sources.sprite, [&](const std::string& address) { image.Load(address); });
        model.Take<Color>(sources.color, [&](Color color) { image.color = color; });
    }
};

struct TextSources {
    std::string text, color;
};
class RichTextBinding final : public Binding<TextSources> {
    void Bind(const BindingModel& model) override {
        auto& label = node.GetOrAdd<Label>();
        model.Take<std::string>(sources.text, [&](const std::string& text) { label.SetText(text); });
        model.Take<Color>(sources.color, [&](Color color) { label.color = color; });
    }
};

REGISTER_COMPONENT(GroupAlphaBinding);
REGISTER_COMPONENT(ObjectBinding);
REGISTER_COMPONENT(ImageBinding);
REGISTER_COMPONENT(RichTextBinding);

}  // namespace
