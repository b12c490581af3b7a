// Dynamic values of Kiv, the format of client-server messages, for data whose shape is known only at run time. Records
// are converted directly to and from bytes; see Rpc/Kiv.h.
//     KivDocument order{{"orderId", "A1"}, {"money", 5}};
//     int money = order.GetInt("money");
// Every type converts to every other; a meaningless conversion gives 0, false, an empty string or null.
#pragma once

#include <variant>

#include "Engine/DateTime.h"
#include "Engine/OrderedMap.h"
#include "Engine/Reflect.h"

enum class KivTypes : uint8_t {
    Null,
    Int,
    Long,
    Float,
    Double,
    String,
    Boolean,
    Binary,
    Document,
    Array,
    DateTime,
    StringRef = 99,  // Occurs only in the byte encoding, as a reference to an earlier string.
};

class KivValue;
using KivBinary = std::vector<uint8_t>;

// A list of values. Nothing is found beyond its end; writing there fills the gap with Null.
class KivArray : public std::vector<KivValue> {
  public:
    using vector::vector;

    const KivValue* Get(size_t index) const;
    void Set(size_t index, KivValue value);
};

// Named values in insertion order. Assigning to an existing name keeps its position.
class KivDocument : public OrderedMap<std::string, KivValue> {
  public:
    using OrderedMap::OrderedMap;

    // These return the converted value, or `otherwise` if the name is missing.
    int32_t GetInt(const std::string& name, int32_t otherwise = 0) const;
    int64_t GetLong(const std::string& name, int64_t otherwise = 0) const;
    float GetFloat(const std::string& name, float otherwise = 0) const;
    double GetDouble(const std::string& name, double otherwise = 0) const;
    bool GetBoolean(const std::string& name, bool otherwise = false) const;
    std::string GetString(const std::string& name, std::string otherwise = {}) const;
    KivBinary GetBinary(const std::string& name, KivBinary otherwise = {}) const;
    // Null if the value has another type.
    const KivArray* GetArray(const std::string& name, const KivArray* otherwise = nullptr) const;
    const KivDocument* GetDocument(const std::string& name, const KivDocument* otherwise = nullptr) const;

    // Null removes the name, a document is merged into an existing document, and any other value replaces the old one.
    KivDocument& Merge(const std::string& name, const KivValue& value);
};

class KivValue {
  public:
    KivValue() = default;
    template <class T>
        requires std::is_integral_v<T> || std::is_enum_v<T>
    KivValue(T number) {
        if constexpr (std::same_as<T, bool>)
            content = number;
        else if constexpr (sizeof(T) <= 4)
            content = static_cast<int32_t>(number);
        else
            content = static_cast<int64_t>(number);
    }
    KivValue(float number) : content(number) {}
    KivValue(double number) : content(number) {}
    KivValue(const char* text) : content(std::string(text)) {}
    KivValue(std::string text) : content(std::move(text)) {}
    KivValue(KivBinary bytes) : content(std::move(bytes)) {}
    KivValue(KivDocument document) : content(std::move(document)) {}
    KivValue(KivArray values) : content(std::move(values)) {}
    KivValue(DateTime time) : content(time) {}

    KivTypes Type() const { return static_cast<KivTypes>(content.index()); }
    bool IsNull() const { return Type() == KivTypes::Null; }

    int32_t AsInt() const;
    int64_t AsLong() const;
    float AsFloat() const;
    double AsDouble() const;
    bool AsBoolean() const;
    std::string AsString() const;
    KivBinary AsBinary() const;                                               // Empty if the value can't be converted.
    DateTime AsDateTime() const;                                              // In UTC.
    KivDocument* AsDocument() { return std::get_if<KivDocument>(&content); }  // Null for other types.
    const KivDocument* AsDocument() const { return std::get_if<KivDocument>(&content); }
    KivArray* AsArray() { return std::get_if<KivArray>(&content); }
    const KivArray* AsArray() const { return std::get_if<KivArray>(&content); }

    bool operator==(const KivValue& other) const;

  private:
    // The alternatives are in the order of KivTypes.
    std::variant<std::monostate, int32_t, int64_t, float, double, std::string, bool, KivBinary, KivDocument, KivArray,
                 DateTime>
        content;
};
