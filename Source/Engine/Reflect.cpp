/*
 * Walks values whose type is known only at run time: a TypeInfo supplies a kind, a size and
 * function pointers, and Equal and Append switch on the kind and recurse into fields, elements,
 * map entries and alternatives. ReadInt, StoreInt and the float pair move scalars between raw
 * memory and int64_t or double, so callers need not know the width. ParseEnumerators recovers
 * enumerator names from the text of a function signature, and EnumInfo searches the table it
 * builds. A value pointer must address an object of exactly the type described, because it is cast
 * without a check.
 */
#include "Engine/Reflect.h"

#include <algorithm>
#include <cstring>

#include "Engine/Numbers.h"

using Kind = TypeInfo::Kind;

// ---- enumerations ---------------------------------------------------------------------------------------------------

std::string_view EnumInfo::Name(int64_t value) const {
    // Needs `values` in ascending order, which ParseEnumerators gives by counting up. The second
    // test rejects a gap, where lower_bound lands on the next higher value.
    auto it = std::ranges::lower_bound(values, value, {}, &std::pair<int64_t, std::string_view>::first);
    return it != values.end() && it->first == value ? it->second : std::string_view();
}

std::optional<int64_t> EnumInfo::Value(std::string_view name) const {
    for (const auto& [value, text] : values) {
        if (text == name) return value;
    }
    return std::nullopt;
}

// With `first` = -2, the list "(EGrade)-2, (EGrade)-1, EGrade::None" skips two items and stores
// {0, "None"}. The value is counted by position, not read from the text, so `first` must be the
// one the list was generated with. The stored names are views into `pretty`, whose characters must
// outlive the result.
EnumInfo reflect::ParseEnumerators(std::string_view pretty, int first) {
    EnumInfo info;
    pretty.remove_prefix(pretty.find("V = <") + 5);
    pretty = pretty.substr(0, pretty.rfind('>'));
    for (int value = first; !pretty.empty(); ++value) {
        std::string_view item = pretty.substr(0, pretty.find(", "));
        pretty.remove_prefix(std::min(pretty.size(), item.size() + 2));
        // "(EGrade)7" has no name; "(anonymous namespace)::E::A" has one.
        std::string_view name = item.substr(item.rfind(')') + 1);
        if (!std::isdigit(static_cast<unsigned char>(name[0])) && name[0] != '-')
            info.values.emplace_back(value, item.substr(item.rfind(':') + 1));
    }
    return info;
}

// ---- scalars --------------------------------------------------------------------------------------------------------

const FieldInfo* TypeInfo::Field(std::string_view wanted) const {
    for (const FieldInfo& field : fields) {
        if (field.name == wanted) return &field;
    }
    return nullptr;
}

namespace {

template <class T>
int64_t ReadAs(const void* from) {
    T value;
    std::memcpy(&value, from, sizeof value);
    return static_cast<int64_t>(value);
}

template <class T>
void StoreAs(void* to, int64_t number) {
    T value = Saturate<T>(number);
    std::memcpy(to, &value, sizeof value);
}

}  // namespace

int64_t TypeInfo::ReadInt(const void* value) const {
    switch (size) {
        case 1: return isSigned ? ReadAs<int8_t>(value) : ReadAs<uint8_t>(value);
        case 2: return isSigned ? ReadAs<int16_t>(value) : ReadAs<uint16_t>(value);
        case 4: return isSigned ? ReadAs<int32_t>(value) : ReadAs<uint32_t>(value);
        // An unsigned 64-bit value above INT64_MAX comes back negative here: 2^64 - 1 reads as -1.
        // Casting to uint64_t restores it, as Append does.
        default: return ReadAs<int64_t>(value);
    }
}

void TypeInfo::StoreInt(void* value, int64_t number) const {
    switch (size) {
        case 1: return isSigned ? StoreAs<int8_t>(value, number) : StoreAs<uint8_t>(value, number);
        case 2: return isSigned ? StoreAs<int16_t>(value, number) : StoreAs<uint16_t>(value, number);
        case 4: return isSigned ? StoreAs<int32_t>(value, number) : StoreAs<uint32_t>(value, number);
        default: std::memcpy(value, &number, sizeof number);
    }
}

double TypeInfo::ReadFloat(const void* value) const {
    return size == 4 ? static_cast<double>(*static_cast<const float*>(value)) : *static_cast<const double*>(value);
}

void TypeInfo::StoreFloat(void* value, double number) const {
    if (size == 4)
        *static_cast<float*>(value) = static_cast<float>(number);
    else
        *static_cast<double*>(value) = number;
}

// ---- equality -------------------------------------------------------------------------------------------------------

bool Equal(const TypeInfo& type, const void* a, const void* b) {
    // Also makes a NaN, or an Opaque without `equal`, equal to itself when both pointers are the
    // same.
    if (a == b) return true;
    switch (type.kind) {
        case Kind::Bool:
        case Kind::Int:
        case Kind::Enum: return std::memcmp(a, b, type.size) == 0;
        // Compared as numbers, not bytes: 0.0 equals -0.0, while NaNs at two addresses differ.
        case Kind::Float: return type.ReadFloat(a) == type.ReadFloat(b);
        case Kind::Text: return *static_cast<const std::string*>(a) == *static_cast<const std::string*>(b);
        case Kind::Record:
            // Goes field by field, since padding bytes between members may differ in equal
            // records.
            return std::ranges::all_of(type.fields,
                                       [&](const FieldInfo& f) { return Equal(f.type(), f.In(a), f.In(b)); });
        case Kind::List: {
            size_t count = type.count(a);
            if (count != type.count(b)) return false;
            const TypeInfo& item = type.item();
            for (size_t i = 0; i < count; ++i) {
                if (!Equal(item, type.at(a, i), type.at(b, i))) return false;
            }
            return true;
        }
        case Kind::Map: {
            // With equal counts and unique keys, finding each key of `a` in `b` also proves that
            // `b` has no extra key.
            if (type.count(a) != type.count(b)) return false;
            struct Context {
                const TypeInfo& type;
                const void* other;
                bool same = true;
            } context{type, b};
            type.each(a, &context, [](void* c, const void* key, const void* value) {
                auto& context = *static_cast<Context*>(c);
                // `each` cannot be stopped early, so after the first mismatch the remaining
                // entries skip the lookup, and the null `other` keeps `same` false.
                const void* other = context.same ? context.type.find(context.other, key) : nullptr;
                context.same = other && Equal(context.type.item(), value, other);
            });
            return context.same;
        }
        case Kind::Maybe: {
            const void* x = type.content(a);
            const void* y = type.content(b);
            // Compares contents, so two shared_ptr to different but equal objects are equal. If
            // either is empty, x == y holds only when both are.
            return x && y ? Equal(type.item(), x, y) : x == y;
        }
        case Kind::Variant: {
            size_t index = type.index(a);
            // The indices must match first, because both active values are read as the alternative
            // at `index`.
            return index == type.index(b) && Equal(type.alternatives[index](), type.active(a), type.active(b));
        }
        case Kind::Opaque: return type.equal && type.equal(a, b);
    }
    return false;
}

// ---- text -----------------------------------------------------------------------------------------------------------

namespace {

void Append(std::string& out, const TypeInfo& type, const void* value, int depth) {
    // The outermost value has depth 0, so 17 levels are written and the next becomes "...".
    // Without the limit, a cycle of shared_ptr would recurse until the stack overflows.
    if (depth > 16) {  // a record may hold itself
        out += "...";
        return;
    }
    switch (type.kind) {
        case Kind::Bool: out += *static_cast<const bool*>(value) ? "True" : "False"; break;
        case Kind::Int:
            out += type.isSigned ? std::to_string(type.ReadInt(value))
                                 : std::to_string(static_cast<uint64_t>(type.ReadInt(value)));
            break;
        case Kind::Float:
            // Widening through ReadFloat would turn 0.1f into 0.10000000149011612 before
            // formatting, so a float is passed on as it is.
            out += type.size == 4 ? NumberText(*static_cast<const float*>(value))
                                  : NumberText(*static_cast<const double*>(value));
            break;
        case Kind::Text: out += *static_cast<const std::string*>(value); break;
        case Kind::Enum: {
            int64_t number = type.ReadInt(value);
            std::string_view name = type.enumeration()->Name(number);
            name.empty() ? out += std::to_string(number) : out += name;
            break;
        }
        case Kind::Record: {
            if (type.print) {
                out += type.print(value);
                break;
            }
            out += type.name;
            out += " {";
            std::string_view separator = " ";
            for (const FieldInfo& field : type.fields) {
                out += separator;
                out += field.name;
                out += " = ";
                Append(out, field.type(), field.In(value), depth + 1);
                separator = ", ";
            }
            out += " }";
            break;
        }
        case Kind::List: {
            out += '[';
            for (size_t i = 0, count = type.count(value); i < count; ++i) {
                if (i) out += ", ";
                Append(out, type.item(), type.at(value, i), depth + 1);
            }
            out += ']';
            break;
        }
        case Kind::Map: {
            struct Context {
                std::string& out;
                const TypeInfo& type;
                int depth;
                bool first = true;
            } context{out, type, depth};
            out += '[';
            // The visitor is a plain function pointer and cannot capture, so the output and the
            // separator state travel through `context`.
            type.each(value, &context, [](void* c, const void* key, const void* item) {
                auto& context = *static_cast<Context*>(c);
                if (!std::exchange(context.first, false)) context.out += ", ";
                Append(context.out, context.type.key(), key, context.depth + 1);
                context.out += ": ";
                Append(context.out, context.type.item(), item, context.depth + 1);
            });
            out += ']';
            break;
        }
        case Kind::Maybe:
            // An empty Maybe adds nothing, so such a field shows its name and " = " with no value.
            if (const void* content = type.content(value)) Append(out, type.item(), content, depth + 1);
            break;
        case Kind::Variant: Append(out, type.alternatives[type.index(value)](), type.active(value), depth + 1); break;
        case Kind::Opaque: out += type.name; break;
    }
}

}  // namespace

std::string ToText(const TypeInfo& type, const void* value) {
    std::string out;
    Append(out, type, value, 0);
    return out;
}
