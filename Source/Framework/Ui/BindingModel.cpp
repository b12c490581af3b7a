/*
 * Fills widgets from a model's offers. Call() lets the model register its data once and then
 * passes the model to the bindings below it; each binding calls Take(), which resolves its source
 * through Read() and applies the result. Offers are found by a text key, which for methods
 * includes the parameter types and names.
 */
#include "Framework/Ui/BindingModel.h"

#include "Engine/Log.h"
#include "Engine/Ui/Image.h"
#include "Engine/Ui/Label.h"

void BindingModel::Call() {
    if (!std::exchange(complete, true)) OfferData();
    for (BindingComponent* binding : node.GetAllBelow<BindingComponent>()) {
        // Only the nearest model above a binding may update it, so bindings under a nested model
        // are skipped here.
        if (binding->node.GetAbove<BindingModel>() == this) binding->Bind(*this);
    }
}

// These names become part of the method keys that layouts write, so changing one breaks the
// layouts that use it.
static std::string_view DisplayName(const TypeInfo& type) {
    bool isWord = type.size == 4;
    if (type.kind == TypeInfo::Kind::Text) return "string";
    if (type.kind == TypeInfo::Kind::Float) return isWord ? "float" : "double";
    if (type.kind == TypeInfo::Kind::Int && type.isSigned) return isWord ? "int" : "long";
    return type.name;
}

std::string BindingModel::KeyOf(std::string_view name, const std::vector<const TypeInfo*>& types,
                                std::span<const std::string_view> parameters) {
    std::vector<std::string> list;
    for (size_t i = 0; i < types.size(); ++i)
        list.push_back(fmt::format("{} {}", DisplayName(*types[i]), parameters[i]));
    return fmt::format("{}({})", name, fmt::join(list, ", "));
}

std::vector<std::string> BindingModel::PreviewMethods() const {
    std::vector<std::string> list;
    for (const auto& [key, offer] : offers) list.push_back(fmt::format("{} {}", DisplayName(*offer.type), key));
    return list;
}

void BindingModel::Read(const BindParameter& source, const TypeInfo& type, void* value) const {
    // The fixed value is read first and an offer then overwrites it. If the key isn't offered, the
    // fixed value stays, or the type's default without one, and Take() still applies it.
    if (source.value) ReadJson(source.value, type, value, {Type().name, true});
    if (source.call.empty()) return;
    auto offer = offers.find(source.call);
    // The types must be identical, as nothing is converted: an int offer can't feed a float
    // binding.
    if (offer != offers.end() && offer->second.type == &type) return offer->second.get(source.with, value);
    Log::Error("{} offers no {} '{}', only: {}", Type().name, DisplayName(type), source.call,
               fmt::join(PreviewMethods(), "; "));
}

void BindingModel::ReadArgument(const Arguments& with, std::string_view name, const TypeInfo& type, void* value) const {
    auto argument = with.find(std::string(name));
    // An argument is a source like any other, so it can itself call an offer. A missing one keeps
    // the default that the caller prepared.
    if (argument != with.end()) Read(argument->second, type, value);
}

namespace {

template <class T>
class Binding : public BindingComponent {  // T has a source for each property that the layout may bind.
  public:
    using Authored = T;
    // Only stores the sources; they are resolved when a model calls Bind().
    void Apply(const T& values) { sources = values; }

  protected:
    T sources;
};

struct AlphaSources {
    BindParameter alpha;
};
class GroupAlphaBinding final : public Binding<AlphaSources> {
    void Bind(const BindingModel& model) override {
        // The group is added only if the layout binds the alpha.
        model.Take<float>(sources.alpha, [this](float alpha) { node.GetOrAdd<TransparencyGroup>().opacity = alpha; });
    }
};

struct ActiveSources {
    BindParameter active;
    bool not_ = false;
};
class ObjectBinding final : public Binding<ActiveSources> {
    void Bind(const BindingModel& model) override {
        // With not_ set, the result is inverted: an active value of false shows the node.
        model.Take<bool>(sources.active, [this](bool active) { node.SetActive(active != sources.not_); });
    }
};

struct ImageSources {
    BindParameter sprite, color;
};
class ImageBinding final : public Binding<ImageSources> {
    void Bind(const BindingModel& model) override {
        // Added even if neither property is bound. The references captured below are fine because
        // Take() calls the function before it returns.
        auto& image = node.GetOrAdd<Image>();
        model.Take<std::string>(sources.sprite, [&](const std::string& address) { image.Load(address); });
        model.Take<Color>(sources.color, [&](Color color) { image.color = color; });
    }
};

struct TextSources {
    BindParameter text, color;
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
