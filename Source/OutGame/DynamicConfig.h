// Key-value settings from the game server's manifest, parsed to the requested type.
//     int tier = DynamicConfig::Get("matchTier", 2);
#pragma once

#include "Engine/MainLoop.h"
#include "Engine/Numbers.h"
#include "Engine/OrderedMap.h"
#include "Engine/Reflect.h"

struct DynamicConfig {
    OrderedMap<std::string, std::string> values;

    // Returns the fallback for a missing key. Throws if the value cannot be parsed.
    template <class T>
    static T Get(const std::string& key, T fallback) {
        const auto& values = Service<DynamicConfig>().values;
        auto it = values.find(key);
        return it == values.end() ? fallback : ConvertToType<T>(it->second);
    }

    template <class T>
    static T ConvertToType(const std::string& text) {
        if constexpr (std::same_as<T, std::string>)
            return text;
        else if (auto value = Parse<T>(text))
            return *value;
        throw std::runtime_error("Value format is invalid for type " + std::string(NameOf<T>()) + ".");
    }

  private:
    template <class T>
    static std::optional<T> Parse(const std::string& text) {
        if constexpr (std::same_as<T, bool>)
            return ParseTruth(text);
        else
            return ParseNumber<T>(text);
    }
    static std::optional<bool> ParseTruth(std::string_view text);
};
