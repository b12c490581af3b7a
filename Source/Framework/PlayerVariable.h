// A player setting saved on this device: a string, int, float or bool. It is read on construction and written by Set().
//     PlayerVariable<float> effectVolume{"EffectVolume", 1};
#pragma once

#include <string>

#include "Engine/MainLoop.h"
#include "Engine/Preferences.h"

// Keeps one preference in memory, so Get() reads the member and does not touch the store. The
// constructor loads the value and Set() changes the member and the store together. Both choose the
// accessor by T, and a type other than bool, int or float goes through the text one. Two objects
// with the same key don't see each other's later changes.
template <class T>
class PlayerVariable {
  public:
    explicit PlayerVariable(std::string name, T fallback = {}) : key(std::move(name)), value(std::move(fallback)) {
        const auto& preferences = Service<Preferences>();
        // With nothing saved, the fallback stays in memory only and is not written to the
        // preferences.
        if (!preferences.Has(key)) return;
        if constexpr (std::same_as<T, bool>)
            value = preferences.GetBool(key);
        else if constexpr (std::same_as<T, int>)
            value = preferences.GetInt(key);
        else if constexpr (std::same_as<T, float>)
            value = preferences.GetFloat(key);
        else
            value = preferences.GetText(key);
    }

    const T& Get() const { return value; }
    void Set(T newValue) {
        value = std::move(newValue);
        auto& preferences = Service<Preferences>();
        if constexpr (std::same_as<T, bool>)
            preferences.SetBool(key, value);
        else if constexpr (std::same_as<T, int>)
            preferences.SetInt(key, value);
        else if constexpr (std::same_as<T, float>)
            preferences.SetFloat(key, value);
        else
            preferences.SetText(key, value);
    }

  private:
    std::string key;
    T value;
};
