// Data binding: widgets take their values from a model above them, wired in the layout instead of in code.
//     "RichTextBinding": {"text": "TitleName"}                  a value that the model offers
//     "RichTextBinding": {"text": {"value": "Hello"}}           a fixed value
//     "RichTextBinding": {"text": {"call": "Title(bool test)", "with": {"test": {"value": true}}}}
// A property that the layout leaves out is left alone. A model offers the fields of its data, including those of nested
// records, and its methods. Values are copied on Refresh(). The game's screens don't use this; they fill their widgets
// in OnRefresh().
#pragma once

#include "Engine/Json.h"
#include "Engine/Scene/Node.h"

struct BindParameter {                          // The source of a value.
    std::string call;                           // A key of the model; may be written alone.
    Json value;                                 // Used without a key, or if the model doesn't offer the key.
    std::map<std::string, BindParameter> with;  // A method's arguments; missing ones have their type's default.

    bool Parse(std::string_view key) { return *this = {std::string(key), {}, {}}, true; }
    bool IsBound() const { return !call.empty() || value; }
};

class BindingModel : public Component {
  public:
    void Call();  // Updates every binding below this model, except those under a nested model.

    template <class T>
    void Take(const BindParameter& source, const std::function<void(T)>& use) const {  // Does nothing if it is unbound.
        if (!source.IsBound()) return;
        T value{};
        Read(source, TypeOf<T>(), &value);
        use(std::move(value));
    }
    std::vector<std::string> PreviewMethods() const;  // What a layout can bind to: "string Title(bool test)".

  protected:
    using Arguments = std::map<std::string, BindParameter>;

    // The first offer of a key wins. A model offers its own methods in its constructor, so they precede its data.
    template <class T>
    void Offer(std::string key, std::function<T()> get) {
        offers.emplace(std::move(key), Source{&TypeOf<T>(), [get = std::move(get)](const Arguments&, void* result) {
                                                  *static_cast<T*>(result) = get();
                                              }});
    }
    // The key has the parameters: OfferMethod(*this, "Title", &Model::Title, {"test"}) offers "Title(bool test)".
    template <class C, class R, class... A>
    void OfferMethod(const C& object, std::string_view name, R (C::*method)(A...) const,
                     std::array<std::string_view, sizeof...(A)> parameters = {}) {
        auto call = [this, &object, method, parameters](const Arguments& with, void* result) {
            std::tuple<std::decay_t<A>...> values;
            [&]<size_t... I>(std::index_sequence<I...>) {
                (ReadArgument(with, parameters[I], TypeOf<std::decay_t<A>>(), &std::get<I>(values)), ...);
            }(std::index_sequence_for<A...>());
            *static_cast<R*>(result) = std::apply([&](auto&... v) { return (object.*method)(v...); }, values);
        };
        offers.emplace(KeyOf(name, {&TypeOf<std::decay_t<A>>()...}, parameters), Source{&TypeOf<R>(), call});
    }
    template <Record T>
    void OfferFields(const T& record) {
        ForEachField(record, [&]<class M>(std::string_view name, const M& member) {
            Offer<M>(std::string(name), [&member] { return member; });
        });
        ForEachField(record, [&]<class M>(std::string_view, const M& member) {
            if constexpr (Record<M> && !requires(M& m) { m.Parse(""); }) OfferFields(member);
        });
    }
    virtual void OfferData() {}  // Called once, before the first update.

  private:
    struct Source {
        const TypeInfo* type;
        std::function<void(const Arguments&, void* result)> get;
    };
    static std::string KeyOf(std::string_view name, const std::vector<const TypeInfo*>& types,
                             std::span<const std::string_view> parameters);
    void Read(const BindParameter& source, const TypeInfo& type, void* value) const;
    void ReadArgument(const Arguments& with, std::string_view name, const TypeInfo& type, void* value) const;
    std::map<std::string, Source> offers;
    bool complete = false;
};

template <class T>
class ViewModel : public BindingModel {
  public:
    T Data{};
    void Refresh() { Call(); }

  protected:
    void OfferData() override { OfferFields(Data); }
};

class BindingComponent : public Component {
  public:
    virtual void Bind(const BindingModel& model) = 0;
};
