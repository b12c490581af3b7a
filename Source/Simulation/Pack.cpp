/*
 * Walks a type's reflection data to turn a value into 32-bit words and back. Pack and Unpack
 * recurse over the same kinds and must agree on the layout word for word, while WordsOf gives the
 * size of a fixed-size type without looking at a value. InRange reads the packed form directly,
 * with no end to check against, so its caller must know that the words are there. A value that
 * doesn't fit or isn't valid yields null, which the recursion hands up; a type that can't be
 * packed throws.
 */
#include "Simulation/Pack.h"

#include <fmt/format.h>

#include <cstring>
#include <stdexcept>

#include "Simulation/Runner.h"

using Kind = TypeInfo::Kind;

namespace {

// A logic_error, because an unsupported type is a mistake in the program, unlike bad input, which
// Unpack reports as null.
[[noreturn]] void Refuse(const TypeInfo& type) {
    throw std::logic_error(fmt::format("a {} can't be replicated", type.fullName));
}

void* Item(const TypeInfo& type, void* list, size_t i) { return const_cast<void*>(type.at(list, i)); }

template <class T>
bool Within(T limit, const uint32_t*& from) {
    // Copied rather than cast, since a 64-bit value in an array of words may be misaligned. A NaN
    // fails both comparisons below and so counts as outside.
    T value;
    std::memcpy(&value, from, sizeof value);
    from += sizeof value / sizeof *from;
    return value >= -limit && value <= limit;
}

}  // namespace

int WordsOf(const TypeInfo& type) {
    switch (type.kind) {
        case Kind::Bool:
        case Kind::Int:
        case Kind::Enum:
        case Kind::Float: return type.size > 4 ? 2 : 1;
        case Kind::Record: {
            int words = 0;
            for (const FieldInfo& field : type.fields) words += WordsOf(field.type());
            return words;
        }
        case Kind::List:
            // An array of 3 items with 2 words each takes 6. A fixedCount of zero marks a variable
            // length, which has no constant size and is refused below.
            if (type.fixedCount) return static_cast<int>(type.fixedCount) * WordsOf(type.item());
            break;
        case Kind::Opaque:
            if (type.target) return 2;
            break;
        default: break;
    }
    Refuse(type);
}

uint32_t* Pack(const TypeInfo& type, const void* value, uint32_t* to, const uint32_t* end) {
    // Lets the loops over fields and items pass on the result of the previous call without testing
    // it.
    if (!to) return nullptr;
    auto put = [&](uint32_t word) {
        // When the room is used up, `to` itself becomes null, so later steps and the final return
        // see the failure too.
        if (to == end) return to = nullptr;
        *to++ = word;
        return to;
    };
    switch (type.kind) {
        case Kind::Bool: return put(*static_cast<const bool*>(value));
        case Kind::Int:
        case Kind::Enum: {
            auto number = static_cast<uint64_t>(type.ReadInt(value));
            // Low word first: 0x100000002 is written as 2, then 1. If the first put fails, the
            // condition is false and `to`, now null, is returned.
            return put(static_cast<uint32_t>(number)) && type.size > 4 ? put(static_cast<uint32_t>(number >> 32)) : to;
        }
        case Kind::Float: {
            uint32_t bits[2];
            std::memcpy(bits, value, type.size);
            return put(bits[0]) && type.size > 4 ? put(bits[1]) : to;
        }
        case Kind::Record:
            for (const FieldInfo& field : type.fields) to = Pack(field.type(), field.In(value), to, end);
            return to;
        case Kind::List: {
            size_t count = type.count(value);
            if (!type.fixedCount) put(static_cast<uint32_t>(count));
            for (size_t i = 0; to && i < count; ++i) to = Pack(type.item(), type.at(value, i), to, end);
            return to;
        }
        case Kind::Text: {
            const std::string& text = *static_cast<const std::string*>(value);
            // If the length itself doesn't fit, the || stops before `end - to` is computed from a
            // null pointer.
            if (!put(static_cast<uint32_t>(text.size())) || text.size() > static_cast<size_t>(end - to) * 4)
                return nullptr;
            size_t words = (text.size() + 3) / 4;
            // Clears the padding before the text is copied over it: 5 bytes take 2 words, and the
            // last 3 bytes are zero instead of leftovers. An empty text has no last word to clear.
            if (words) to[words - 1] = 0;
            std::memcpy(to, text.data(), text.size());
            return to + words;
        }
        case Kind::Opaque:
            if (type.target) {
                // A null reference and one whose root is no longer valid are both packed as two
                // zeros.
                auto* part = dynamic_cast<Behaviour*>(type.target(value));
                if (part && !part->Root().Valid()) part = nullptr;
                return put(part ? static_cast<uint32_t>(part->Root().Id().value) : 0) &&
                               put(part ? static_cast<uint32_t>(part->Index()) : 0)
                           ? to
                           : nullptr;
            }
            Refuse(type);
        default: Refuse(type);
    }
}

const uint32_t* Unpack(const TypeInfo& type, void* value, const uint32_t* from, const uint32_t* end,
                       const Runner& runner) {
    // Compares with the words that remain instead of advancing `from`, so a huge count can't push
    // the pointer past the end.
    auto has = [&](size_t words) { return from && words <= static_cast<size_t>(end - from); };
    switch (type.kind) {
        case Kind::Bool:
            if (!has(1)) return nullptr;
            *static_cast<bool*>(value) = *from != 0;
            return from + 1;
        case Kind::Int:
        case Kind::Enum: {
            size_t words = type.size > 4 ? 2 : 1;
            if (!has(words)) return nullptr;
            // A single word is sign-extended only for a signed type: 0xFFFFFFFF becomes -1, or
            // 4294967295 if unsigned. Two words replace this result on the next line.
            int64_t number = type.isSigned ? static_cast<int64_t>(static_cast<int32_t>(*from)) : *from;
            if (words == 2) std::memcpy(&number, from, sizeof number);
            // Only enumerators that have a name are accepted, so a number from the network can't
            // produce an undeclared one.
            if (type.kind == Kind::Enum && type.enumeration()->Name(number).empty()) return nullptr;
            type.StoreInt(value, number);
            return from + words;
        }
        case Kind::Float: {
            size_t words = type.size > 4 ? 2 : 1;
            if (!has(words)) return nullptr;
            std::memcpy(value, from, type.size);
            return from + words;
        }
        case Kind::Record:
            for (const FieldInfo& field : type.fields) {
                // Fields before the failing one have already been stored, so after a null result
                // the value may be half updated.
                if (!(from = Unpack(field.type(), field.In(value), from, end, runner))) return nullptr;
            }
            return from;
        case Kind::List: {
            size_t count = type.fixedCount;
            if (!count) {
                // The count is read before has() looks at `from`, so it is compared with the words
                // behind it. This also bounds how far a short packet can make the list grow.
                if (!has(1) || !has(count = *from++)) return nullptr;  // Every element takes at least one word.
                type.clear(value);
            }
            for (size_t i = 0; from && i < count; ++i) {
                from =
                    Unpack(type.item(), type.fixedCount ? Item(type, value, i) : type.append(value), from, end, runner);
            }
            return from;
        }
        case Kind::Text: {
            if (!has(1)) return nullptr;
            size_t size = *from++, words = (size + 3) / 4;
            if (!has(words)) return nullptr;
            static_cast<std::string*>(value)->assign(reinterpret_cast<const char*>(from), size);
            return from + words;
        }
        case Kind::Opaque:
            // Reading needs `refer`, whereas WordsOf and Pack rely on `target`.
            if (type.refer) {
                if (!has(2)) return nullptr;
                type.refer(value, runner.Find({static_cast<int32_t>(from[0])}, from[1]));
                return from + 2;
            }
            Refuse(type);
        default: Refuse(type);
    }
}

bool InRange(const TypeInfo& type, const uint32_t*& from) {
    switch (type.kind) {
        case Kind::Int:
            if (!type.isSigned) break;
            // Both limits are inclusive. Unsigned numbers leave the switch above and are skipped
            // unchecked, as their arithmetic wraps instead of overflowing.
            return type.size > 4 ? Within(int64_t{1} << 60, from) : Within(int32_t{1} << 27, from);
        case Kind::Float: return type.size > 4 ? Within(1e15, from) : Within(1e15f, from);
        case Kind::Record:
            // Stops at the first field out of range, so `from` is past the whole record only when
            // the result is true.
            return std::ranges::all_of(type.fields,
                                       [&](const FieldInfo& field) { return InRange(field.type(), from); });
        case Kind::List:
            for (size_t i = 0; i < type.fixedCount; ++i) {
                if (!InRange(type.item(), from)) return false;
            }
            return true;
        default: break;
    }
    from += WordsOf(type);
    return true;
}
