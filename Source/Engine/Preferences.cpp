/*
 * Holds the settings in an ordered map that Open loads from a JSON file and that each change
 * writes back whole. The getters look for the exact stored type and otherwise use the fallback.
 */
#include "Engine/Preferences.h"

#include "Engine/Files.h"
#include "Engine/Json.h"
#include "Engine/Log.h"

void Preferences::Open(std::filesystem::path path) {
    file = std::move(path);
    values.clear();
    std::error_code error;
    if (!std::filesystem::exists(file, error)) return;
    std::string text = ReadFile(file);
    try {
        values = FromJson<decltype(values)>(text, {.source = file.native()});
    } catch (const std::exception& problem) {
        Log::Error("can't load the saved settings: {}", problem.what());
        // Moving the file away keeps the next save from overwriting it. The values stay empty, and
        // a failed rename is ignored.
        std::filesystem::rename(file, file.string() + ".broken", error);
    }
}

namespace {
template <class T>
const T* Find(const auto& values, std::string_view key) {
    const auto* value = values.Get(std::string(key));
    // A missing key and a value of another type both give null, so GetInt on a stored 2.5 returns
    // the fallback.
    return value ? std::get_if<T>(value) : nullptr;
}
}  // namespace

std::string Preferences::GetText(std::string_view key, std::string_view fallback) const {
    const auto* text = Find<std::string>(values, key);
    return text ? *text : std::string(fallback);
}

int Preferences::GetInt(std::string_view key, int fallback) const {
    const int* number = Find<int>(values, key);
    return number ? *number : fallback;
}

float Preferences::GetFloat(std::string_view key, float fallback) const {
    if (const float* number = Find<float>(values, key)) return *number;
    const int* whole = Find<int>(values, key);  // the file stores 1.0 as 1
    return whole ? static_cast<float>(*whole) : fallback;
}

void Preferences::Set(std::string_view key, Value value) {
    // Setting a known key keeps its place in the file but may change its type.
    values[std::string(key)] = std::move(value);
    Save();
}

void Preferences::Delete(std::string_view key) {
    // Deleting an unknown key writes nothing.
    if (values.erase(std::string(key))) Save();
}

bool Preferences::Save() {
    // Without a file there is nothing to write, which counts as success.
    if (file.empty()) return true;
    try {
        std::filesystem::create_directories(file.parent_path());
        ReplaceFile(file, ToJson(values));
        return true;
    } catch (const std::exception& problem) {
        Log::Error("can't save the settings: {}", problem.what());
        return false;
    }
}
