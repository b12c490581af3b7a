// Widgets that take their values from a model above them, wired in the layout instead of in code:
//     {"name": "title", "Label": {}, "RichTextBinding": {"text": "TitleName"}}
// A model offers the fields of its data, those of nested records too, and what it adds by Offer(). Values flow when it
// is told to Refresh(). The game's own screens fill their widgets in OnRefresh() instead.
#pragma once

#include "Engine/Log.h"
#include "Engine/Reflect.h"
#include "Engine/Scene/Node.h"

class BindingModel : public Component {
  public:
    void Call();  // every binding below it, but for those of another model in between

    template <class T>
    void Take(const std::string& key, const std::function<void(T)>& use) const {  // nothing without a key
        if (key.empty()) return;
        T value{};
        if (Read(key, TypeOf<T>(), &value)) use(std::move(value));
    }

  protected:
    template <class T>
    void Offer(std::string key, std::function<T()> get) {  // the first of a name counts
        offers.emplace(std::move(key), Source{&TypeOf<T>(), [get](void* out) { *static_cast<T*>(out) = get(); }});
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

  private:
    struct Source {
        const TypeInfo* type;
        std::function<void(void*)> get;
    };
    bool Read(const std::string& key, const TypeInfo& type, void* value) const;
    std::map<std::string, Source> offers;
};

template <class T>
class ViewModel : public BindingModel {
  public:
    ViewModel() { OfferFields(Data); }
    T Data{};
    void Refresh() { Call(); }
};

class BindingComponent : public Component {
  public:
    virtual void Bind(const BindingModel& model) = 0;
};
