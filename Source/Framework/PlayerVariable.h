// One setting of the player that this device keeps: a text, a whole number, a fraction or a truth value. It is read
// when it is made, and written whenever it is set.
//     PlayerVariable<float> effectVolume{"EffectVolume", 1};
#pragma once

#include <string>

#include "Engine/MainLoop.h"
#include "Engine/Preferences.h"

template <class T>
class PlayerVariable {
  public:
    explicit PlayerVariable(std::string name, T fallback = {}) : key(std::move(name)), value(std::move(fallback)) {
        const auto& kept = Service<Preferences>();
        if (!kept.Has(key)) return;
        if constexpr (std::same_as<T, bool>)
            value = kept.GetBool(key);
        else if constexpr (std::same_as<T, int>)
            value = kept.GetInt(key);
        else if constexpr (std::same_as<T, float>)
            value = kept.GetFloat(key);
        else
            value = kept.GetText(key);
    }

    const T& Get() const { return value; }
    void Set(T newValue) {
        value = std::move(newValue);
        auto& kept = Service<Preferences>();
        if constexpr (std::same_as<T, bool>)
            kept.SetBool(key, value);
        else if constexpr (std::same_as<T, int>)
            kept.SetInt(key, value);
        else if constexpr (std::same_as<T, float>)
            kept.SetFloat(key, value);
        else
            kept.SetText(key, value);
    }

  private:
    std::string key;
    T value;
};
