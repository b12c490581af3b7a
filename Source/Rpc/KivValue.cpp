/*
 * Converts a dynamic value to the type its caller asks for, and gives arrays and documents lenient
 * access by index or name. The numeric conversions share one visitor; AsBoolean, AsString and
 * AsDateTime fall back on them for types without a case of their own. A document's typed getters
 * look up the name and then apply the matching conversion. Equality and the text of nested values
 * go through KivUtils.
 */
#include "Rpc/KivValue.h"

#include "Engine/Encoding.h"
#include "Engine/Numbers.h"
#include "Rpc/Kiv.h"

namespace {

// Only empty text, "0" and "false" in any letter case are false, so "no" and "0.0" are true.
// Setting bit 0x20 turns "F" (0x46) into "f" (0x66), and the comparison includes the length, so
// "falsey" is true.
bool ParseBoolean(std::string_view text) {
    constexpr std::string_view False = "false";
    return !text.empty() && text != "0" &&
           !std::ranges::equal(text, False, [](char a, char b) { return (a | 0x20) == b; });
}

// Text that ParseNumber rejects gives 0, a boolean gives 0 or 1, and null, binary, documents and
// arrays reach the last branch. A present-day time in milliseconds needs more than 32 bits, so
// read it with AsLong.
template <class Number>
Number NumberOf(const auto& content) {
    return std::visit(
        []<class T>(const T& value) -> Number {
            if constexpr (std::same_as<T, std::string>)
                return ParseNumber<Number>(value).value_or(0);
            else if constexpr (std::same_as<T, DateTime>)
                return static_cast<Number>(value.UnixMs());
            else if constexpr (std::is_floating_point_v<T> && std::is_integral_v<Number>)
                return ToWhole<Number>(value);
            // An int keeps the low half of a long.
            else if constexpr (std::is_arithmetic_v<T>)
                return static_cast<Number>(value);
            else
                return 0;
        },
        content);
}

}  // namespace

int32_t KivValue::AsInt() const { return NumberOf<int32_t>(content); }
int64_t KivValue::AsLong() const { return NumberOf<int64_t>(content); }
float KivValue::AsFloat() const { return NumberOf<float>(content); }
double KivValue::AsDouble() const { return NumberOf<double>(content); }

bool KivValue::AsBoolean() const {
    // Text must be tested before the numeric path, which has no notion of "true". Of the other
    // types, 0.5 is true, while a document or array is false even when it has entries.
    if (auto* text = std::get_if<std::string>(&content)) return ParseBoolean(*text);
    return AsDouble() != 0;
}

std::string KivValue::AsString() const {
    switch (Type()) {
        case KivTypes::Null: return {};
        case KivTypes::Float: return NumberText(AsFloat());
        case KivTypes::Double: return NumberText(AsDouble());
        case KivTypes::String: return std::get<std::string>(content);
        case KivTypes::Boolean: return AsBoolean() ? "true" : "false";
        case KivTypes::Binary: {
            const auto& bytes = std::get<KivBinary>(content);
            return ToBase64({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        }
        case KivTypes::Document:
        case KivTypes::Array: return KivUtils::B2J(*this);
        // Int, Long and DateTime end here; a time becomes its Unix milliseconds in decimal.
        default: return std::to_string(AsLong());
    }
}

KivBinary KivValue::AsBinary() const {
    if (auto* bytes = std::get_if<KivBinary>(&content)) return *bytes;
    if (auto* text = std::get_if<std::string>(&content)) {
        // A decoding error is swallowed, so malformed Base64 reaches the empty result below.
        try {
            std::string bytes = FromBase64(*text);
            return {bytes.begin(), bytes.end()};
        } catch (const std::exception&) {
        }
    }
    return {};
}

DateTime KivValue::AsDateTime() const {
    if (auto* time = std::get_if<DateTime>(&content)) return *time;
    if (Type() == KivTypes::Float || Type() == KivTypes::Double) {  // Milliseconds with a fraction.
        constexpr double TicksPerMs = TimeSpan::PerSecond / 1000;
        // AsLong would drop the fraction, so 1.5 is scaled to one and a half times TicksPerMs
        // before it is made whole.
        return DateTime::FromUnixMs(0) + TimeSpan{ToWhole<int64_t>(AsDouble() * TicksPerMs)};
    }
    // Without its own case, true would become one millisecond after the epoch.
    return DateTime::FromUnixMs(Type() == KivTypes::Boolean ? 0 : AsLong());
}

// Comparing encodings makes the type count: Int 5 and Long 5 differ in their tag. Both values are
// encoded in full for a comparison.
bool KivValue::operator==(const KivValue& other) const { return KivUtils::B2D(*this) == KivUtils::B2D(other); }

// As in the getters below, a name that is present with a Null value gives the converted Null, here
// 0, and not `otherwise`.
int32_t KivDocument::GetInt(const std::string& name, int32_t otherwise) const {
    const KivValue* value = Get(name);
    return value ? value->AsInt() : otherwise;
}
int64_t KivDocument::GetLong(const std::string& name, int64_t otherwise) const {
    const KivValue* value = Get(name);
    return value ? value->AsLong() : otherwise;
}
float KivDocument::GetFloat(const std::string& name, float otherwise) const {
    const KivValue* value = Get(name);
    return value ? value->AsFloat() : otherwise;
}
double KivDocument::GetDouble(const std::string& name, double otherwise) const {
    const KivValue* value = Get(name);
    return value ? value->AsDouble() : otherwise;
}
bool KivDocument::GetBoolean(const std::string& name, bool otherwise) const {
    const KivValue* value = Get(name);
    return value ? value->AsBoolean() : otherwise;
}
std::string KivDocument::GetString(const std::string& name, std::string otherwise) const {
    const KivValue* value = Get(name);
    return value ? value->AsString() : otherwise;
}
KivBinary KivDocument::GetBinary(const std::string& name, KivBinary otherwise) const {
    const KivValue* value = Get(name);
    return value ? value->AsBinary() : otherwise;
}
const KivArray* KivDocument::GetArray(const std::string& name, const KivArray* otherwise) const {
    const KivValue* value = Get(name);
    // A present value of another type gives null even when `otherwise` is set.
    return value ? value->AsArray() : otherwise;
}
const KivDocument* KivDocument::GetDocument(const std::string& name, const KivDocument* otherwise) const {
    const KivValue* value = Get(name);
    return value ? value->AsDocument() : otherwise;
}

const KivValue* KivArray::Get(size_t index) const { return index < size() ? &(*this)[index] : nullptr; }
void KivArray::Set(size_t index, KivValue value) {
    // Setting index 5 of a two-element array makes its size 6, with Null at 2 to 4. Growing can
    // move the elements, which invalidates pointers from Get.
    if (index >= size()) resize(index + 1);
    (*this)[index] = std::move(value);
}

KivDocument& KivDocument::Merge(const std::string& name, const KivValue& value) {
    KivValue* old = Get(name);
    if (value.IsNull()) {
        erase(name);
    } else if (const KivDocument* more = value.AsDocument(); more && old && old->AsDocument()) {
        // Recursion applies the same rules inside: merging {x: null, z: 3} into {x: 1, y: 2}
        // leaves {y: 2, z: 3}. Without an old document to merge into, the new one is stored as it
        // is, inner Nulls included.
        for (const auto& [inner, change] : *more) old->AsDocument()->Merge(inner, change);
    } else {
        (*this)[name] = value;
    }
    return *this;
}
