/*
 * Turns the text of a table cell into a typed value, guided by the field's TypeInfo. ReaderOf
 * picks a reader by kind, so a caller can look it up once for many cells; ReadCell does both steps
 * for one cell. Lists call ReaderOf again for their items. A reader returns false if the text is
 * unreadable, but a bad bool or an unsupported type throws, with the cell's text in the message.
 */
#include "Data/Cell.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cstring>

#include "Data/Split.h"
#include "Engine/DateTime.h"
#include "Engine/Numbers.h"
#include "Engine/Utf8.h"

using Kind = TypeInfo::Kind;

static std::string Without(std::string_view text, std::string_view unwanted) {
    std::string rest;
    for (size_t at; (at = text.find(unwanted)) != std::string_view::npos; text.remove_prefix(at + unwanted.size()))
        rest += text.substr(0, at);
    return rest += text;
}

// The fast path counts only if it used up the whole text. For "1,234" it stops at the comma,
// having read 1; the slow path then drops the comma and parses 1234.
template <class T>
static std::optional<T> ReadNumber(std::string_view text) {
    T plain;  // The fast path: a number without separators.
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), plain);
    if (error == std::errc() && end == text.data() + text.size()) return plain;
    return ParseNumber<T>(Without(Without(text, "<br>"), ","));
}

// Names and plain numbers may be mixed. If A is 1 and B is 4, "A,B" gives 5 and "A,2" gives 3. One
// unknown piece rejects the whole cell.
static std::optional<int64_t> ReadEnumerator(std::string_view text, const TypeInfo& type) {
    int64_t all = 0;
    for (std::string_view piece : Split(text, ',')) {  // Flags may be combined.
        auto value = type.enumeration()->Value(Trim(piece));
        if (!value) value = ParseNumber<int64_t>(piece);
        if (!value) return std::nullopt;
        all |= *value;
    }
    return all;
}

// Reads the value back to find out whether it fitted: 300 in a one-byte field can't come back as
// 300, so the field is set to 0 and the result is false.
static bool StoreWhole(std::optional<int64_t> number, const TypeInfo& type, void* value) {
    type.StoreInt(value, number.value_or(0));
    if (!number || type.ReadInt(value) == *number) return number.has_value();
    type.StoreInt(value, 0);  // Out of range for this type.
    return false;
}

static bool ReadWhole(std::string_view text, const TypeInfo& type, void* value) {
    // A plain int is parsed as such and written directly. Other sizes and unsigned types go
    // through 64 bits and the range check in StoreWhole.
    if (type.size != sizeof(int) || !type.isSigned) return StoreWhole(ReadNumber<int64_t>(text), type, value);
    auto number = ReadNumber<int>(text);
    *static_cast<int*>(value) = number.value_or(0);
    return number.has_value();
}

static bool ReadFraction(std::string_view text, const TypeInfo& type, void* value) {
    auto number = ReadNumber<float>(text);
    // Text such as "inf" or "nan" can parse as a float; it is stored as 0 and reported as
    // unreadable.
    bool readable = number && std::isfinite(*number);
    type.StoreFloat(value, readable ? static_cast<double>(*number) : 0);
    return readable;
}

static bool ReadText(std::string_view text, const TypeInfo&, void* value) {
    *static_cast<std::string*>(value) = Utf8::Clean(Trim(text));
    return true;
}

static bool ReadList(std::string_view text, const TypeInfo& type, void* list) {
    const TypeInfo& item = type.item();
    CellReader read = ReaderOf(item);
    size_t count = CountPieces(text, '|');
    // Resizing alone would keep old items, and ReadOther leaves an item untouched if its piece is
    // empty.
    type.clear(list);
    type.resize(list, count);
    bool readable = true;
    // A bad item doesn't end the loop: "3|x|5" read as ints gives 3, 0, 5 and returns false.
    for (size_t i = 0; i < count; ++i)
        readable &= read(TakePiece(text, '|'), item, const_cast<void*>(type.at(list, i)));
    return readable;
}

static bool ReadAny(std::string_view text, const TypeInfo& type, void* value) {
    switch (type.kind) {
        case Kind::Enum: return StoreWhole(ReadEnumerator(text, type), type, value);
        case Kind::Bool: {
            auto is = [&](std::string_view word) {
                // The sizes must match first, because strncasecmp compares only the word's length
                // and would accept "trueish" as "true".
                return text.size() == word.size() && strncasecmp(text.data(), word.data(), word.size()) == 0;
            };
            if (!is("true") && !is("false")) throw std::runtime_error(fmt::format("invalid bool value: {}", text));
            *static_cast<bool*>(value) = is("true");
            return true;
        }
        case Kind::Record:
            // Types are told apart by the address of their TypeInfo, so this relies on one
            // TypeInfo object per type.
            if (&type == &TypeOf<DateTime>()) {
                auto moment = DateTime::ParseExact(text, "yyyy-MM-dd HH:mm:ss");
                *static_cast<DateTime*>(value) = moment.value_or(DateTime());
                return moment.has_value();
            }
            if (type.parse) return type.parse(value, text);
            [[fallthrough]];
        default: throw std::runtime_error(fmt::format("类型 {}银(是) 不支持.", type.name));
    }
}

static bool ReadOther(std::string_view text, const TypeInfo& type, void* value) {
    // Declared out here because text may become a view of it and must stay valid until the value
    // is read.
    std::string joined;
    if (text.contains("<br>")) text = joined = Without(text, "<br>");
    try {
        return text.empty() || ReadAny(text, type, value);
    } catch (const std::exception& error) {
        throw std::runtime_error(
            fmt::format("价值 '{}'第二(投掷) {}解析是 中间错误发生: {}", text, type.name, error.what()));
    }
}

// Tries the whole text as one name first. Combined flags, numbers and text with line breaks fall
// through to ReadOther.
static bool ReadEnum(std::string_view text, const TypeInfo& type, void* value) {
    auto named = type.enumeration()->Value(text);
    if (named) type.StoreInt(value, *named);
    return named || ReadOther(text, type, value);
}

CellReader ReaderOf(const TypeInfo& type) {
    switch (type.kind) {
        case Kind::Text: return ReadText;
        case Kind::Int: return ReadWhole;
        case Kind::Float: return ReadFraction;
        case Kind::Enum: return ReadEnum;
        // A list that can't be resized ends in ReadAny, which throws for it unless the text is
        // empty.
        case Kind::List: return type.resize ? ReadList : ReadOther;
        default: return ReadOther;
    }
}

bool ReadCell(std::string_view text, const TypeInfo& type, void* value) {
    return text.empty() || ReaderOf(type)(text, type, value);  // A new record already holds zeros.
}
