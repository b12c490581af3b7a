// The player's settings on this device, by key: texts, whole numbers and fractions; a truth is the text "True" or
// "False". Every change is in the file at once. Without a file they last as long as the program does.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <variant>

#include "Engine/OrderedMap.h"

class Preferences {
  public:
    void Open(std::filesystem::path file);  // a broken one is put aside, as FILE.broken

    // A missing key, or one that holds something else, gives the fallback.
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
    bool Save();  // needed only after it failed, which is logged

  private:
    using Value = std::variant<std::string, int, float>;
    void Set(std::string_view key, Value value);

    std::filesystem::path file;
    OrderedMap<std::string, Value> values;
};
