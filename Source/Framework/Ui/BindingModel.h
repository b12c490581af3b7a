// Data binding: widgets take their values from a model above them, wired in the layout instead of in code.
//     {"name": "title", "Label": {}, "RichTextBinding": {"text": "TitleName"}}
// A model exposes the fields of its data, including those of nested records, and whatever it adds with Offer(). Values
// are copied on Refresh(). The game's screens don't use this; they fill their widgets in OnRefresh().
#pragma once

#include "Engine/Log.h"
#include "Engine/Reflect.h"
#include "Engine/Scene/Node.h"

class BindingModel : public Component {
  public:
    void Call();  // Updates every binding below this model, except those under a nested model.

    template <class T>
    void Take(const std::string& key, const std::function<void(T)>& use) const {  // An empty key does nothing.
        if (key.empty()) return;
        T value{};
        if (Read(key, TypeOf<T>(), &value)) use(std::move(value));
    }

  protected:
    template <class T>
    void Offer(std::string key, std::function<T()> get) {  // The first source of a key wins.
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
