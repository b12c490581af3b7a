// Kiv, the notation in which client and game server speak: its values, for messages whose form is known only at run
// time. Records go straight to and from bytes; see Rpc/Kiv.h.
//     KivDocument order{{"orderId", "A1"}, {"money", 5}};
//     int money = order.GetInt("money");
// Every kind converts to every other; what makes no sense gives 0, false, the empty text or none.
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
    StringRef = 99,  // only in bytes: a text that stood there before
};

class KivValue;
using KivBinary = std::vector<uint8_t>;
using KivArray = std::vector<KivValue>;

// Named values in the order in which they were added. Giving a name another value keeps its place.
class KivDocument : public OrderedMap<std::string, KivValue> {
  public:
    using OrderedMap::OrderedMap;

    // The value converted, or the default when there is none of that name.
    int32_t GetInt(const std::string& name, int32_t otherwise = 0) const;
    int64_t GetLong(const std::string& name, int64_t otherwise = 0) const;
    float GetFloat(const std::string& name, float otherwise = 0) const;
    double GetDouble(const std::string& name, double otherwise = 0) const;
    bool GetBoolean(const std::string& name, bool otherwise = false) const;
    std::string GetString(const std::string& name, std::string otherwise = {}) const;
    KivBinary GetBinary(const std::string& name, KivBinary otherwise = {}) const;
    const KivArray* GetArray(const std::string& name) const;  // null when there is none, or it is of another kind
    const KivDocument* GetDocument(const std::string& name) const;

    // A Null removes the name, a document is merged into the document that is there, anything else replaces.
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
    KivBinary AsBinary() const;                                               // empty when it can't be read as such
    DateTime AsDateTime() const;                                              // UTC
    KivDocument* AsDocument() { return std::get_if<KivDocument>(&content); }  // null when it is none
    const KivDocument* AsDocument() const { return std::get_if<KivDocument>(&content); }
    KivArray* AsArray() { return std::get_if<KivArray>(&content); }
    const KivArray* AsArray() const { return std::get_if<KivArray>(&content); }

    bool operator==(const KivValue& other) const;

  private:
    // In the order of KivTypes.
    std::variant<std::monostate, int32_t, int64_t, float, double, std::string, bool, KivBinary, KivDocument, KivArray,
                 DateTime>
        content;
};
