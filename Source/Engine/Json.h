// JSON for every plain record, and a small DOM with line numbers for error messages about hand-written files.
//     auto settings = FromJson<Settings>(text);      unknown members are skipped, missing ones keep their default
//     std::string text = ToJson(settings);           compact, members in order of declaration
// Enumerations are written as numbers, and read from numbers or names.
#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Engine/Reflect.h"

struct JsonError : std::runtime_error {
    JsonError(std::string_view source, int line, std::string_view problem);
};

class Json {
  public:
    enum class Kind : uint8_t { Null, Bool, Int, Float, Text, List, Object };

    Kind kind = Kind::Null;
    int line = 0;
    bool truth = false;
    int64_t whole = 0;  // Int; values above 2^63 wrap around
    double number = 0;  // Int and Float
    std::string text;
    std::vector<Json> items;         // a List's elements, or an Object's values
    std::vector<std::string> names;  // an Object's keys, one per item

    // `source` names the file in error messages: "Popups/Shop.json:12: ...". Comments are allowed.
    static Json Parse(std::string_view text, std::string_view source = "json");

    explicit operator bool() const { return kind != Kind::Null; }
    bool Is(Kind wanted) const { return kind == wanted; }
    const Json* Find(std::string_view name) const;        // null when absent
    const Json& operator[](std::string_view name) const;  // a null value when absent
    std::string Write() const;
    Json With(const Json& changes) const;  // a copy of this object with the members of `changes` replacing its own
};

struct JsonReading {
    std::string_view source = "json";  // the file name for error messages
    bool strict = false;               // unknown members are errors; for hand-written files
    // Reads a value that JSON has no form for, such as a pointer to a table row. It returns false if it can't.
    bool (*readOpaque)(const Json&, const TypeInfo&, void* value) = nullptr;
};

void ReadJson(const Json& json, const TypeInfo& type, void* value, const JsonReading& reading = {});
void WriteJson(std::string& out, const TypeInfo& type, const void* value);

template <class T>
T FromJson(const Json& json, const JsonReading& reading = {}) {
    T value{};
    ReadJson(json, TypeOf<T>(), &value, reading);
    return value;
}
template <class T>
T FromJson(std::string_view text, const JsonReading& reading = {}) {
    return FromJson<T>(Json::Parse(text, reading.source), reading);
}
template <class T>
std::string ToJson(const T& value) {
    std::string out;
    WriteJson(out, TypeOf<T>(), &value);
    return out;
}
