// The player's settings on this device: strings, ints and floats by key. A bool is stored as "True" or "False".
// Every change is saved at once. Without a file, the values last until the program ends.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <variant>

#include "Engine/OrderedMap.h"

class Preferences {
  public:
    void Open(std::filesystem::path file);  // a corrupt file is renamed to FILE.broken

    // A missing key, or a value of another type, gives the fallback.
    std::string GetText(std::string_view key, std::string_view fallback = {}) const;
    int GetInt(std::string_view key, int fallback = 0) const;
    float GetFloat(std::string_view key, float fallback = 0) const;
    bool GetBool(std::string_view key) const { return GetText(key) == "True"; }

    void SetText(std::string_view key, std::string_view value) { Set(key, std::string(value)); }
    void SetInt(std::string_view key, int value) { Set(key, value); }
    void SetFloat(std::string_view key, float value) { Set(key, value); }
    void SetBool(std::string_view key, bool value) { SetText(key, value ? "True" : "False"); }

    bool Has(std::string_view key) const { return values.contains(std::string(key)); }
    void Delete(std::string_view key);
    bool Save();  // only needed to retry after a failed save, which is logged

  private:
    using Value = std::variant<std::string, int, float>;
    void Set(std::string_view key, Value value);

    std::filesystem::path file;
    OrderedMap<std::string, Value> values;
};
