/*
 * Converts between JSON text, the Json tree and C++ values described by TypeInfo. Json::Parse lets
 * the library's event parser call a Builder, which grows the tree and notes each node's line;
 * ReadJson then walks the tree and the type together and stores into the value. WriteJson goes
 * from a value straight to text, without a tree, and Json::Write does the same for a tree. Reader
 * and WriteJson have to agree on the form of each kind, or saved data won't load again. Errors in
 * reading are thrown as JsonError with the source and line.
 */
#include "Engine/Json.h"

#include <fmt/format.h>

#include <charconv>
#include <nlohmann/json.hpp>

#include "Engine/Numbers.h"
#include "Engine/Utf8.h"

using Kind = TypeInfo::Kind;

JsonError::JsonError(std::string_view source, int line, std::string_view problem)
    : std::runtime_error(fmt::format("{}:{}: {}", source, line, problem)) {}

// ---- reading text ---------------------------------------------------------------------------------------------------

namespace {

// Json::Write and Reader::Read call themselves for nested values, so a document of endless
// brackets could otherwise exhaust the stack.
constexpr size_t DeepestNesting = 200;

struct Counting {  // an iterator that counts lines
    using iterator_category = std::input_iterator_tag;
    using value_type = char;
    using difference_type = std::ptrdiff_t;
    using pointer = const char*;
    using reference = const char&;

    const char* at;
    // A pointer, so that the copies that the parser makes of the iterator all advance the one
    // counter in Parse.
    int* line;
    const char& operator*() const { return *at; }
    Counting& operator++() {
        // The line goes up when the line break is passed, not when it is read.
        if (*at == '\n') ++*line;
        ++at;
        return *this;
    }
    bool operator==(const Counting& other) const { return at == other.at; }
};

// Receives the parser's events in document order. Those for objects and lists come in pairs, and
// open holds the path from the root to the innermost one that hasn't ended. The handlers return
// true to go on; problems are thrown.
struct Builder {
    using number_integer_t = nlohmann::json::number_integer_t;
    using number_unsigned_t = nlohmann::json::number_unsigned_t;
    using number_float_t = nlohmann::json::number_float_t;
    using string_t = nlohmann::json::string_t;
    using binary_t = nlohmann::json::binary_t;

    // Refers to the counter that the iterators advance, so it tells the current line at each
    // event.
    const int& line;
    std::string_view source;
    Json root;
    // Pointers into the parents' items. They stay valid although those vectors grow, because a
    // parent gets no new item while one of its children is open.
    std::vector<Json*> open;
    // The key of the member to come. The parser reports it before the value, and Add moves it into
    // the parent.
    std::string name;

    Json& Add(Json::Kind kind) {
        Json* made = &root;
        if (!open.empty()) {
            Json& parent = *open.back();
            made = &parent.items.emplace_back();
            // Keeps names and items of an object parallel: names[i] belongs to items[i]. A list
            // has no names.
            if (parent.kind == Json::Kind::Object) parent.names.push_back(std::move(name));
        }
        made->kind = kind;
        made->line = line;
        return *made;
    }
    // The node that was added last, provided that it is not an object or list that is still open.
    Json& Last() { return open.empty() ? root : open.back()->items.back(); }
    bool Whole(int64_t value) {
        Json& json = Add(Json::Kind::Int);
        json.whole = value;
        // An integer is kept in both forms, so that a reader of floats can use number without a
        // look at the kind.
        json.number = static_cast<double>(value);
        return true;
    }
    bool Open(Json::Kind kind) {
        // Checked before the node is added, so the tree gets at most 200 open levels.
        if (open.size() >= DeepestNesting) throw JsonError(source, line, "nested too deeply");
        open.push_back(&Add(kind));
        return true;
    }
    bool Close() {
        open.pop_back();
        return true;
    }

    bool null() { return Add(Json::Kind::Null), true; }
    bool boolean(bool value) { return Add(Json::Kind::Bool).truth = value, true; }
    bool number_integer(number_integer_t value) { return Whole(value); }
    bool number_unsigned(number_unsigned_t value) {
        // Above INT64_MAX the bits wrap to a negative whole, so number is set again from the
        // unsigned value to keep the true sign. 18446744073709551615 has whole -1 and number about
        // 1.8e19, and WholeFor tells the two cases apart by this.
        Whole(static_cast<int64_t>(value));
        Last().number = static_cast<double>(value);
        return true;
    }
    bool number_float(number_float_t value, const string_t&) { return Add(Json::Kind::Float).number = value, true; }
    bool string(string_t& value) { return Add(Json::Kind::Text).text = std::move(value), true; }
    bool binary(binary_t&) { return false; }
    bool start_object(size_t) { return Open(Json::Kind::Object); }
    bool key(string_t& value) { return name = std::move(value), true; }
    bool end_object() { return Close(); }
    bool start_array(size_t) { return Open(Json::Kind::List); }
    bool end_array() { return Close(); }
    bool parse_error(size_t, const std::string& token, const nlohmann::detail::exception& error) {
        // The library puts its own error code and position before the first "- ". Only the reason
        // after it is kept, since JsonError adds the source and line. A message without that mark
        // is used in full.
        std::string_view what = error.what();
        size_t reason = what.find("- ");
        throw JsonError(source, line,
                        fmt::format("{} (at '{}')", reason == what.npos ? what : what.substr(reason + 2), token));
    }
};

}  // namespace

Json Json::Parse(std::string_view text, std::string_view source) {
    int line = 1;
    Builder handler{line, source, {}, {}, {}};
    // Skips a UTF-8 byte order mark, which some editors put at the start.
    if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
    Counting begin{text.data(), &line}, end{text.data() + text.size(), &line};
    // The last two arguments refuse text after the document and ignore comments. The result needs
    // no check, because the handler throws on a parse error.
    nlohmann::json::sax_parse(begin, end, &handler, nlohmann::json::input_format_t::json, true, true);
    // The builder ends here, so its tree can be moved out instead of copied.
    return std::move(handler.root);
}

const Json* Json::Find(std::string_view name) const {
    // A linear search in document order; of repeated names, the first is found.
    auto it = std::ranges::find(names, name);
    return it == names.end() ? nullptr : &items[static_cast<size_t>(it - names.begin())];
}

const Json& Json::operator[](std::string_view name) const {
    // Shared by all lookups that fail, so the reference outlives the call and lookups can be
    // chained: json["a"]["b"] works without "a".
    static const Json none;
    const Json* found = Find(name);
    return found ? *found : none;
}

// ---- records from JSON ----------------------------------------------------------------------------------------------

namespace {

// Stores a tree into a value whose type is known only through TypeInfo. Read chooses by the type's
// kind and calls itself for the parts. The value must already be constructed, and after an
// exception it may be partly filled.
struct Reader {
    const JsonReading& reading;

    [[noreturn]] void Fail(const Json& json, std::string_view problem) const {
        throw JsonError(reading.source, json.line, problem);
    }

    // `whole` holds a 64-bit number's bits; its sign is in `number`.
    static int64_t WholeFor(const Json& json, const TypeInfo& type) {
        bool unsigned64 = type.size == 8 && !type.isSigned;
        // A negative number becomes 0 in an unsigned 64-bit field. One above INT64_MAX becomes
        // INT64_MAX in any other field, but an unsigned 64-bit field takes its bits as they are.
        if (json.number < 0 && unsigned64) return 0;
        if (json.number > 0 && json.whole < 0 && !unsigned64) return INT64_MAX;
        return json.whole;
    }

    // A number that doesn't fit its type saturates, but in a hand-written file it is a mistake.
    void ReadWhole(const Json& json, const TypeInfo& type, void* value) const {
        bool isFloat = json.Is(Json::Kind::Float);
        if (!isFloat && !json.Is(Json::Kind::Int)) Fail(json, "expected a whole number");
        // Floats are accepted too, since the parser reports integers beyond 64 bits, and forms
        // such as 1e3, as floats.
        int64_t number = isFloat ? ToWhole<int64_t>(json.number) : WholeFor(json, type);
        type.StoreInt(value, number);
        // Reading the value back shows if the type could hold it: 300 doesn't come back from a
        // single byte.
        if (reading.strict && type.ReadInt(value) != number)
            Fail(json, fmt::format("{} is out of range", json.Write()));
    }

    // Member names are texts in JSON, so a numeric key is parsed from its name. An enum key may be
    // a number, as WriteJson writes it, or the name of a value.
    void ReadKey(const std::string& name, const Json& json, const TypeInfo& type, void* key) const {
        if (type.kind == Kind::Text) {
            *static_cast<std::string*>(key) = name;
        } else if (type.kind == Kind::Int || type.kind == Kind::Enum) {
            std::optional<int64_t> number = ParseNumber<int64_t>(name);
            if (!number && type.kind == Kind::Enum) number = type.enumeration()->Value(name);
            if (!number) Fail(json, fmt::format("'{}' is not a valid {}", name, type.name));
            type.StoreInt(key, *number);
        } else {
            Fail(json, fmt::format("a map by {} has no JSON form", type.name));
        }
    }

    void Read(const Json& json, const TypeInfo& type, void* value) const {
        using J = Json::Kind;
        switch (type.kind) {
            case Kind::Bool:
                if (!json.Is(J::Bool)) Fail(json, "expected true or false");
                *static_cast<bool*>(value) = json.truth;
                return;
            case Kind::Int: return ReadWhole(json, type, value);
            case Kind::Float:
                if (!json.Is(J::Float) && !json.Is(J::Int)) Fail(json, "expected a number");
                type.StoreFloat(value, json.number);
                return;
            case Kind::Enum:
                if (json.Is(J::Text)) {
                    auto number = type.enumeration()->Value(json.text);
                    if (!number) Fail(json, fmt::format("'{}' is not a valid {}", json.text, type.name));
                    type.StoreInt(value, *number);
                } else if (json.Is(J::Int)) {
                    // The number isn't looked up among the enum's names, so a value without a name
                    // loads as well.
                    type.StoreInt(value, json.whole);
                } else {
                    Fail(json, fmt::format("expected a {}", type.name));
                }
                return;
            case Kind::Text:
                // Null stands for an empty text.
                if (json.Is(J::Null))
                    static_cast<std::string*>(value)->clear();
                else if (json.Is(J::Text))
                    *static_cast<std::string*>(value) = json.text;
                else
                    Fail(json, "expected a text");
                return;
            case Kind::Record: return ReadRecord(json, type, value);
            case Kind::List: return ReadList(json, type, value);
            case Kind::Map: return ReadMap(json, type, value);
            // Null empties the optional value. Otherwise emplace makes the content first, and Read
            // fills it in place.
            case Kind::Maybe:
                if (json.Is(J::Null))
                    type.clear(value);
                else
                    Read(json, type.item(), type.emplace(value));
                return;
            case Kind::Variant: return ReadVariant(json, type, value);
            case Kind::Opaque:
                // The type has no JSON form of its own, so the caller's function may read it. Null
                // is accepted without that function and leaves the value as it is, which suits
                // WriteJson, as it writes null here.
                if (json.Is(J::Null) || (reading.readOpaque && reading.readOpaque(json, type, value))) return;
                Fail(json, fmt::format("{} is not a valid {}", json.Write(), type.name));
        }
    }

    // Accepts an object, a list of the fields in their declared order or, if the type can parse
    // one, a text. Fields that the JSON doesn't mention keep their values, so defaults have to be
    // set before the call.
    void ReadRecord(const Json& json, const TypeInfo& type, void* value) const {
        // Types are compared by address, which relies on TypeOf giving the same object for a type
        // each time.
        if (&type == &TypeOf<Json>()) {  // Kept as it is, for a reader that knows its type.
            *static_cast<Json*>(value) = json;
            return;
        }
        if (json.Is(Json::Kind::List)) {  // [x, y] for {"x": x, "y": y}
            // A shorter list is fine and fills the first fields, but a longer one has values
            // without a field.
            if (json.items.size() > type.fields.size()) Fail(json, fmt::format("too many values for a {}", type.name));
            for (size_t i = 0; i < json.items.size(); ++i)
                Read(json.items[i], type.fields[i].type(), type.fields[i].In(value));
            return;
        }
        if (json.Is(Json::Kind::Text) && type.parse) {
            if (!type.parse(value, json.text)) Fail(json, fmt::format("'{}' is not a valid {}", json.text, type.name));
            return;
        }
        if (!json.Is(Json::Kind::Object)) Fail(json, fmt::format("expected a {}", type.name));
        // The index of the field that is expected next, which saves a search by name. With fields
        // a, b, c and members a, c, the guess b fails for c, and Field finds it.
        size_t next = 0;  // members mostly come in order
        for (size_t i = 0; i < json.names.size(); ++i) {
            const std::string& name = json.names[i];
            const Json& member = json.items[i];
            const FieldInfo* field =
                next < type.fields.size() && type.fields[next].name == name ? &type.fields[next] : type.Field(name);
            if (field) {
                Read(member, field->type(), field->In(value));
                next = static_cast<size_t>(field - type.fields.data()) + 1;
            } else if (reading.strict) {
                // Unknown names are errors in strict reading only; otherwise they are skipped, so
                // data with additional members still loads.
                Fail(member, fmt::format("a {} has no '{}'", type.name, name));
            }
        }
    }

    void ReadList(const Json& json, const TypeInfo& type, void* value) const {
        // A list that can grow is replaced, not extended. One with a fixed count can't be cleared,
        // and its elements beyond the given ones keep their values.
        if (type.fixedCount == 0) type.clear(value);
        if (json.Is(Json::Kind::Null)) return;
        if (!json.Is(Json::Kind::List)) Fail(json, "expected a list");
        if (type.fixedCount && json.items.size() > type.fixedCount)
            Fail(json, fmt::format("more than {} values", type.fixedCount));
        const TypeInfo& item = type.item();
        for (size_t i = 0; i < json.items.size(); ++i) {
            // Each element is read completely before the next append, which may move the earlier
            // ones in memory. The cast is needed because at gives a const pointer, although value
            // itself may be changed.
            Read(json.items[i], item, type.fixedCount ? const_cast<void*>(type.at(value, i)) : type.append(value));
        }
    }

    void ReadMap(const Json& json, const TypeInfo& type, void* value) const {
        type.clear(value);
        if (json.Is(Json::Kind::Null)) return;
        if (!json.Is(Json::Kind::Object)) Fail(json, "expected an object");
        const TypeInfo& keyType = type.key();
        for (size_t i = 0; i < json.names.size(); ++i) {
            // The key is built outside the map, in one of two buffers that match its kind, because
            // insert needs the finished key to make the place for the item. For a kind that
            // neither buffer suits, ReadKey throws before the key is used.
            std::string text;
            int64_t number = 0;
            void* key = keyType.kind == Kind::Text ? static_cast<void*>(&text) : &number;
            ReadKey(json.names[i], json.items[i], keyType, key);
            Read(json.items[i], type.item(), type.insert(value, key));
        }
    }

    // JSON doesn't say which alternative was written, so the first one whose kind suits the JSON
    // is taken. The order of alternatives matters: with double before int64_t, a 5 is read as a
    // double. If the chosen one then fails to read, the others aren't tried.
    void ReadVariant(const Json& json, const TypeInfo& type, void* value) const {
        auto fits = [&](const TypeInfo& t) {
            switch (json.kind) {
                case Json::Kind::Bool: return t.kind == Kind::Bool;
                case Json::Kind::Int: return t.kind == Kind::Int || t.kind == Kind::Float || t.kind == Kind::Enum;
                case Json::Kind::Float: return t.kind == Kind::Float;
                case Json::Kind::Text: return t.kind == Kind::Text;
                case Json::Kind::List: return t.kind == Kind::List;
                case Json::Kind::Object: return t.kind == Kind::Record || t.kind == Kind::Map;
                default: return t.kind == Kind::Maybe || t.kind == Kind::Opaque;
            }
        };
        for (size_t i = 0; i < type.alternatives.size(); ++i) {
            const TypeInfo& alternative = type.alternatives[i]();
            if (!fits(alternative)) continue;
            void* content = type.select(value, i);
            // An opaque alternative has nothing to read; selecting it is enough.
            if (alternative.kind != Kind::Opaque) Read(json, alternative, content);
            return;
        }
        Fail(json, "no such alternative");
    }
};

}  // namespace

void ReadJson(const Json& json, const TypeInfo& type, void* value, const JsonReading& reading) {
    Reader{reading}.Read(json, type, value);
}

// ---- JSON from records ----------------------------------------------------------------------------------------------

namespace {

// Texts may come from other players, and a parser refuses the whole document if one isn't valid UTF-8.
void WriteText(std::string& out, std::string_view bytes) {
    const std::string text = Utf8::Clean(bytes);
    out += '"';
    // Where the text that isn't copied yet begins. Runs without special characters are appended in
    // one piece, and an escape ends the run before it.
    size_t done = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        // Without the cast, bytes of multibyte characters could be negative, compare as below 0x20
        // and be escaped one by one.
        auto c = static_cast<unsigned char>(text[i]);
        if (c >= 0x20 && c != '"' && c != '\\') continue;
        out.append(text, done, i - done);
        done = i + 1;
        switch (c) {
            case '"': out += "\\\""; break;
            case '\\': out += "\\\\"; break;
            case '\n': out += "\\n"; break;
            case '\r': out += "\\r"; break;
            case '\t': out += "\\t"; break;
            default: out += fmt::format("\\u{:04x}", c);
        }
    }
    out.append(text, done);
    out += '"';
}

template <class T>
void WriteNumber(std::string& out, T number) {
    char buffer[32];
    if constexpr (std::is_floating_point_v<T>) {
        // JSON has no infinity and no NaN.
        if (!std::isfinite(number)) {
            out += "null";
            return;
        }
    }
    // to_chars gives the shortest digits that read back as the same number, and doesn't depend on
    // the locale. A float of 3.0 becomes "3", which is why Reader takes integers for floats.
    out.append(buffer, std::to_chars(buffer, buffer + sizeof buffer, number).ptr);
}

}  // namespace

// Appends to out, so that nested values build one string without copies. Each kind must be written
// in a form that Reader::Read accepts for it.
void WriteJson(std::string& out, const TypeInfo& type, const void* value) {
    switch (type.kind) {
        case Kind::Bool: out += *static_cast<const bool*>(value) ? "true" : "false"; return;
        case Kind::Int:
        case Kind::Enum:
            // ReadInt returns a signed number, which holds all values except the upper half of
            // unsigned 64-bit ones. Those would come out negative without the cast.
            if (type.isSigned || type.size < 8)
                WriteNumber(out, type.ReadInt(value));
            else
                WriteNumber(out, static_cast<uint64_t>(type.ReadInt(value)));
            return;
        case Kind::Float:
            // A float is written at its own precision, because as a double 0.1f would become
            // 0.10000000149011612.
            if (type.size == 4)
                WriteNumber(out, *static_cast<const float*>(value));
            else
                WriteNumber(out, *static_cast<const double*>(value));
            return;
        case Kind::Text: return WriteText(out, *static_cast<const std::string*>(value));
        case Kind::Record: {
            if (&type == &TypeOf<Json>()) {
                out += static_cast<const Json*>(value)->Write();
                return;
            }
            // A type that prints itself is written as a text, which ReadRecord gives to the type's
            // parse.
            if (type.print) return WriteText(out, type.print(value));
            // The first field writes the opening brace as its separator and the later ones a
            // comma, so a record without fields needs its brace added after the loop.
            char separator = '{';
            for (const FieldInfo& field : type.fields) {
                out += separator;
                out += '"';
                // Written without escapes, so a field's name mustn't contain quotes or
                // backslashes.
                out += field.name;
                out += "\":";
                WriteJson(out, field.type(), field.In(value));
                separator = ',';
            }
            if (type.fields.empty()) out += '{';
            out += '}';
            return;
        }
        case Kind::List: {
            const TypeInfo& item = type.item();
            out += '[';
            for (size_t i = 0, count = type.count(value); i < count; ++i) {
                if (i) out += ',';
                WriteJson(out, item, type.at(value, i));
            }
            out += ']';
            return;
        }
        case Kind::Map: {
            // The callback captures nothing, so everything that it needs, with the separator's
            // state between calls, goes through this struct.
            struct Context {
                std::string& out;
                const TypeInfo &key, &item;
                char separator = '{';
            };
            Context context{out, type.key(), type.item()};
            type.each(value, &context, [](void* c, const void* key, const void* item) {
                auto& [out, keyType, itemType, separator] = *static_cast<Context*>(c);
                out += std::exchange(separator, ',');
                if (keyType.kind == Kind::Text) {
                    WriteText(out, *static_cast<const std::string*>(key));
                } else {
                    // JSON demands a text as a name, so the number is put in quotes, and ReadKey
                    // parses it again.
                    out += '"';
                    WriteNumber(out, keyType.ReadInt(key));
                    out += '"';
                }
                out += ':';
                WriteJson(out, itemType, item);
            });
            // The separator is still a brace if there was no entry, so the opening brace hasn't
            // been written yet.
            if (context.separator == '{') out += '{';
            out += '}';
            return;
        }
        case Kind::Maybe:
            if (const void* content = type.content(value))
                WriteJson(out, type.item(), content);
            else
                out += "null";
            return;
        // Only the active content is written, without a note of which alternative it is;
        // ReadVariant has to infer that.
        case Kind::Variant: return WriteJson(out, type.alternatives[type.index(value)](), type.active(value));
        case Kind::Opaque: out += "null"; return;
    }
}

// Merges one level deep: a member in changes replaces the whole old one. {"a":1,"b":{"c":1,"d":2}}
// with {"b":{"c":3}} gives {"a":1,"b":{"c":3}}. If either side isn't an object, changes is the
// result.
Json Json::With(const Json& changes) const {
    if (!Is(Kind::Object) || !changes.Is(Kind::Object)) return changes;
    Json result = *this;
    for (size_t i = 0; i < changes.names.size(); ++i) {
        auto place = static_cast<size_t>(std::ranges::find(result.names, changes.names[i]) - result.names.begin());
        // A new name gets an empty item at the same index, so names and items stay parallel.
        // Existing members keep their position.
        if (place == result.names.size()) result.names.push_back(changes.names[i]), result.items.emplace_back();
        result.items[place] = changes.items[i];
    }
    return result;
}

// Writes the tree without blanks or line breaks. Members keep their order, but comments of the
// source aren't in the tree and don't come back.
std::string Json::Write() const {
    std::string out;
    switch (kind) {
        case Kind::Null: return "null";
        case Kind::Bool: return truth ? "true" : "false";
        case Kind::Int: WriteNumber(out, whole); return out;
        case Kind::Float: WriteNumber(out, number); return out;
        case Kind::Text: WriteText(out, text); return out;
        case Kind::List:
            out += '[';
            for (const Json& item : items) {
                // The opening bracket is one character, and each item writes at least one, so a
                // longer text means that an item came before.
                if (out.size() > 1) out += ',';
                out += item.Write();
            }
            return out + ']';
        case Kind::Object:
            out += '{';
            for (size_t i = 0; i < names.size(); ++i) {
                if (i) out += ',';
                WriteText(out, names[i]);
                out += ':' + items[i].Write();
            }
            return out + '}';
    }
    return out;
}
