/*
 * Turns records into Kiv bytes and back by walking their TypeInfo, and renders Kiv values as JSON.
 * Writer appends to a BytesEncoder; Reader takes one tag at a time from a BytesDecoder and patches
 * the target in place. Both have to make the same choices per type, such as which lists travel as
 * Binary and that map keys travel as text. Difference builds a KivValue patch that Merge can
 * apply, and goes through bytes where it needs a whole value. The JSON functions work on KivValue,
 * not on records.
 */
#include "Rpc/Kiv.h"

#include "Engine/Encoding.h"
#include "Engine/Json.h"
#include "Engine/Numbers.h"
#include "Rpc/KivBytes.h"

using Kind = TypeInfo::Kind;

namespace {

// Lists of unsigned one-byte integers travel as one Binary value instead of an Array of numbers.
// Writer and Reader both ask here, so a change affects the two sides together. A list of signed
// bytes stays an Array.
bool IsBytes(const TypeInfo& list) {
    return list.item().kind == Kind::Int && list.item().size == 1 && !list.item().isSigned;
}

// Gives a patch the key form that Writer::WriteMap uses: an integer key in decimal, so 7 becomes
// "7" and ReadMap can parse it back.
std::string KeyText(const TypeInfo& type, const void* key) {
    return type.kind == Kind::Text ? *static_cast<const std::string*>(key) : std::to_string(type.ReadInt(key));
}

// ---- Records to bytes ----------------------------------------------------------------------------------------------

bool IsNone(const TypeInfo& type, const void* value) {
    if (type.kind == Kind::Maybe) return !type.content(value);
    return type.kind == Kind::Opaque && &type == &TypeOf<KivValue>() && static_cast<const KivValue*>(value)->IsNull();
}

// A fast path for records that hold only numbers, of which a message often has many. Once their member names are in the
// string table, the writer copies the previous record's bytes and patches the numbers.
struct Stencil {
    struct Number {
        uint32_t from, to, size;
    };

    const TypeInfo* type = nullptr;
    size_t start = 0, size = 0;  // The previous record's range in the message.
    std::array<Number, 8> numbers;
    size_t count = 0;
    bool fits = true;

    // `end` is the size of the record's bytes so far. The number was the last thing written, so a
    // 4-byte int that ends at 9 starts at 5.
    void Add(uint32_t offset, const TypeInfo& number, uint32_t end) {
        // Only numbers whose bytes in memory equal those in the message can be patched by copying.
        // WriteOther widens a 2-byte int to 4 bytes and cuts an 8-byte enum to 4, so neither fits;
        // nor do texts, lists and nested records. A ninth number doesn't fit either.
        bool sameBytes = number.kind == Kind::Bool || (number.kind == Kind::Enum && number.size == 4) ||
                         ((number.kind == Kind::Int || number.kind == Kind::Float) && number.size >= 4);
        fits = fits && sameBytes && count < numbers.size();
        if (fits) numbers[count++] = {offset, end - number.size, number.size};
    }
    // `bytes` is a copy of the previous record, so tags and names are already right and only the
    // numbers are overwritten. The last branch is for a one-byte Bool.
    void Fill(char* bytes, const void* record) const {
        for (const auto& [from, to, size] : std::span(numbers.data(), count)) {
            const char* number = static_cast<const char*>(record) + from;
            if (size == 4)
                std::memcpy(bytes + to, number, 4);
            else if (size == 8)
                std::memcpy(bytes + to, number, 8);
            else
                bytes[to] = *number;
        }
    }
};

// Serves one message: the stencils hold offsets into `out` and depend on its string table, so they
// mean nothing for another buffer.
class Writer {
  public:
    explicit Writer(bool omitEmpty) : omitEmpty(omitEmpty) {}
    BytesEncoder out;

    void Write(const TypeInfo& type, const void* value) {
        // Signedness isn't looked at: an unsigned 4294967295 goes out as Int -1, and Reader
        // restores it by copying the same four bytes.
        if (type.kind == Kind::Int && type.size == 4)
            out.Int(*static_cast<const int32_t*>(value));  // The most common case.
        else
            WriteOther(type, value);
    }

  private:
    [[gnu::noinline]] void WriteOther(const TypeInfo& type, const void* value) {
        switch (type.kind) {
            case Kind::Bool: return out.Boolean(*static_cast<const bool*>(value));
            case Kind::Int:
            case Kind::Enum:
                if (type.size > 4 && type.kind == Kind::Int)
                    out.Long(type.ReadInt(value));
                else
                    out.Int(static_cast<int32_t>(type.ReadInt(value)));
                return;
            case Kind::Float:
                if (type.size == 4)
                    out.Float(*static_cast<const float*>(value));
                else
                    out.Double(*static_cast<const double*>(value));
                return;
            case Kind::Text: return out.String(*static_cast<const std::string*>(value));
            case Kind::Record: return WriteRecord(type, value);
            case Kind::List: return WriteList(type, value);
            case Kind::Map: return WriteMap(type, value);
            case Kind::Maybe:
                // Only the content is written, with no sign that it was optional. Null is written
                // for list items, map items and a top-level value even with `omitEmpty`, which
                // applies to record members alone.
                if (const void* content = type.content(value))
                    Write(type.item(), content);
                else
                    out.Null();
                return;
            default:
                if (&type != &TypeOf<KivValue>())
                    throw std::logic_error(fmt::format("a {} can't be sent", type.fullName));
                out.Value(*static_cast<const KivValue*>(value));
        }
    }

    void WriteRecord(const TypeInfo& type, const void* value) {
        if (&type == &TypeOf<DateTime>()) return out.Time(*static_cast<const DateTime*>(value));
        if (type.print) return out.String(type.print(value));
        // The type's address picks one of 16 slots. Types that share a slot displace each other,
        // and the comparison below keeps a record from being filled into another type's bytes. An
        // unused slot has a null type and never matches.
        Stencil& last = stencils[reinterpret_cast<uintptr_t>(&type) / 64 % stencils.size()];
        if (last.type == &type) return last.Fill(out.Repeat(last.start, last.size), value);

        Stencil stencil;
        // The member count isn't known until omitted members have been passed over, so EndDocument
        // supplies it afterwards. The number of texts is noted first, to tell below whether this
        // record added any.
        size_t start = out.Size(), texts = out.Texts(), place = out.BeginDocument(), count = 0;
        for (const FieldInfo& field : type.fields) {
            const TypeInfo& member = field.type();
            if (omitEmpty && IsNone(member, field.In(value))) {
                stencil.fits = false;  // The next record may have this member.
                continue;
            }
            out.Literal(field.name);
            Write(member, field.In(value));
            stencil.Add(static_cast<uint32_t>(field.offset), member, static_cast<uint32_t>(out.Size() - start));
            ++count;
        }
        out.EndDocument(place, count);
        // A record that added a name to the string table holds the text itself, and copying it
        // would send that text again instead of a reference. With new names, the first record adds
        // them, the second is all references and becomes the stencil, and later ones are copied
        // from it.
        if (!stencil.fits || out.Texts() != texts) return;
        stencil.type = &type;
        stencil.start = start;
        stencil.size = out.Size() - start;
        last = stencil;
    }

    void WriteList(const TypeInfo& type, const void* value) {
        size_t count = type.count(value);
        if (IsBytes(type))
            return out.Binary(count ? std::string_view(static_cast<const char*>(type.at(value, 0)), count) : "");
        const TypeInfo& item = type.item();
        out.Array(count);
        for (size_t i = 0; i < count; ++i) Write(item, type.at(value, i));
    }

    void WriteMap(const TypeInfo& type, const void* value) {
        struct Context {
            Writer& writer;
            const TypeInfo &key, &item;
        } context{*this, type.key(), type.item()};
        // The count goes first, so every entry has to be written, an empty one as Null.
        out.Document(type.count(value));
        type.each(value, &context, [](void* c, const void* key, const void* item) {
            auto& [writer, keyType, itemType] = *static_cast<Context*>(c);
            if (keyType.kind == Kind::Text) {
                writer.out.String(*static_cast<const std::string*>(key));
            } else {
                fmt::format_int digits(keyType.ReadInt(key));
                writer.out.String({digits.data(), digits.size()});
            }
            writer.Write(itemType, item);
        });
    }

    bool omitEmpty;
    std::array<Stencil, 16> stencils;
};

// ---- Bytes to records ----------------------------------------------------------------------------------------------

class Reader {
  public:
    explicit Reader(std::string_view bytes, bool replace = false) : replace(replace), in(bytes) {}

    // Returns false and clears the target if the value is null or has an incompatible type.
    bool Read(const TypeInfo& type, void* value) { return Read(in.Tag(), type, value); }

  private:
    // The tag is already consumed, so each branch has to consume exactly the payload that belongs
    // to it, even if the value is of no use. Otherwise the next tag would be taken from the middle
    // of a value.
    bool Read(KivTypes tag, const TypeInfo& type, void* value) {
        switch (type.kind) {
            case Kind::Bool:
                *static_cast<bool*>(value) =
                    tag == KivTypes::Boolean ? in.Number<uint8_t>() : in.Value(tag).AsBoolean();
                return true;
            case Kind::Int:
            case Kind::Enum: {  // Narrower types keep the low bits.
                int64_t number = ReadWhole(tag, type);
                // Takes the first `size` bytes, which are the low ones on a little-endian machine:
                // 300 read into a one-byte integer gives 44.
                std::memcpy(value, &number, type.size);
                return true;
            }
            case Kind::Float:
                type.StoreFloat(value, tag == KivTypes::Float    ? in.Number<float>()
                                       : tag == KivTypes::Double ? in.Number<double>()
                                                                 : in.Value(tag).AsDouble());
                return true;
            case Kind::Text: {
                auto& text = *static_cast<std::string*>(value);
                if (tag == KivTypes::String || tag == KivTypes::StringRef)
                    in.Copy(in.String(tag), text);
                else
                    in.Copy(in.Value(tag).AsString(), text);
                return true;
            }
            case Kind::Record:
                if (&type == &TypeOf<DateTime>()) {
                    *static_cast<DateTime*>(value) = in.Value(tag).AsDateTime();
                    return true;
                }
                if (type.print) {
                    if (type.parse(value, in.Value(tag).AsString())) return true;
                    type.clear(value);
                    return false;
                }
                // ReadRecord never returns false, so None runs only for another tag, whose payload
                // is still unread.
                return (tag == KivTypes::Document && ReadRecord(type, value)) || None(tag, type, value);
            case Kind::List: return ReadList(tag, type, value);
            case Kind::Map: return (tag == KivTypes::Document && ReadMap(type, value)) || None(tag, type, value);
            case Kind::Maybe: {
                if (tag == KivTypes::Null) return None(tag, type, value);
                void* content = const_cast<void*>(type.content(value));
                if (!content) {
                    in.Spend(type.item().size);
                    content = type.emplace(value);
                }
                // If the content has the wrong type, for example an Int for a pointer to a record,
                // the pointer itself is emptied instead of being left with a cleared object.
                if (Read(tag, type.item(), content)) return true;
                type.clear(value);
                return false;
            }
            default:
                if (&type != &TypeOf<KivValue>()) return None(tag, type, value);
                *static_cast<KivValue*>(value) = in.Value(tag);
                return true;
        }
    }

    int64_t ReadWhole(KivTypes tag, const TypeInfo& type) {
        if (tag == KivTypes::Int) return in.Number<int32_t>();
        if (tag == KivTypes::Long) return in.Number<int64_t>();
        return type.size > 4 ? in.Value(tag).AsLong() : in.Value(tag).AsInt();
    }

    bool None(KivTypes tag, const TypeInfo& type, void* value) {
        in.Skip(tag);
        if (type.clear) type.clear(value);
        return false;
    }

    bool ReadRecord(const TypeInfo& type, void* value) {
        BytesDecoder::Level level(in);
        // Switched off before any member is read, so records inside this one are merged, but into
        // members that were just cleared.
        bool anew = std::exchange(replace, false);
        // Members usually arrive in declaration order.
        const FieldInfo *next = type.fields.data(), *last = next + type.fields.size();
        for (size_t count = in.Document(); count; --count) {
            std::string_view name = in.Name();
            // Tries the expected field before searching by name. With fields a, b, c and a message
            // of a and c, `next` is at b when c arrives, so Field finds c and `next` moves to the
            // end, where the first test prevents a read past the fields.
            const FieldInfo* field = next != last && next->name == name ? next : type.Field(name);
            if (!field) {
                in.Skip();
                continue;
            }
            // Without this, Read would keep map entries and nested members that the message
            // doesn't name.
            if (anew && field->type().clear) field->type().clear(field->In(value));
            Read(field->type(), field->In(value));
            next = field + 1;
        }
        return true;
    }

    bool ReadList(KivTypes tag, const TypeInfo& type, void* value) {
        if (IsBytes(type)) return ReadBytes(tag, type, value);
        if (tag != KivTypes::Array) return None(tag, type, value);
        BytesDecoder::Level level(in);
        const TypeInfo& item = type.item();
        size_t count = in.Array();
        // A list of variable length is emptied before it is resized, so items start fresh instead
        // of merging with old ones at the same index. A fixed one is read in place: with 3 places,
        // a message of 2 items leaves the third as it was, and one of 5 has its last two skipped.
        if (!type.fixedCount) {
            in.Spend(count * item.size);
            type.clear(value);
            type.resize(value, count);
        }
        for (size_t i = 0; i < count; ++i) {
            // The result is ignored: an item that can't be used keeps its place, so later items
            // don't shift.
            if (!type.fixedCount || i < type.fixedCount)
                Read(item, const_cast<void*>(type.at(value, i)));
            else
                in.Skip();
        }
        return true;
    }

    bool ReadBytes(KivTypes tag, const TypeInfo& type, void* value) {
        // Declared outside the branch because `bytes` may point into it until the copy below.
        KivBinary decoded;
        std::string_view bytes;
        if (tag == KivTypes::Binary) {
            bytes = in.Binary();
        } else {
            decoded = in.Value(tag).AsBinary();
            bytes = {reinterpret_cast<const char*>(decoded.data()), decoded.size()};
        }
        if (!type.fixedCount) type.resize(value, bytes.size());
        size_t count = std::min(bytes.size(), type.count(value));
        if (count) std::memcpy(const_cast<void*>(type.at(value, 0)), bytes.data(), count);
        return true;
    }

    bool ReadMap(const TypeInfo& type, void* value) {
        BytesDecoder::Level level(in);
        if (std::exchange(replace, false)) type.clear(value);
        const TypeInfo &keyType = type.key(), &item = type.item();
        for (size_t count = in.Document(); count; --count) {
            std::string text;
            int64_t number = 0;
            void* key = &number;
            if (keyType.kind == Kind::Text) {
                in.Copy(in.Name(), text);
                key = &text;
            } else if (keyType.size > 4) {
                number = ParseNumber<int64_t>(in.Name()).value_or(0);
            } else {
                number = ParseNumber<int32_t>(in.Name()).value_or(0);
            }
            KivTypes tag = in.Tag();
            // Null has to be caught here: for numbers and texts, Read converts it and returns
            // true, which would keep the entry instead of removing it. An item that Read rejects,
            // such as an Int where a record is expected, loses its entry too.
            if (tag != KivTypes::Null) {
                in.Spend(item.size);
                if (Read(tag, item, type.insert(value, key))) continue;
            }
            type.erase(value, key);
        }
        return true;
    }

    bool replace;  // Applies to the outermost value.
    BytesDecoder in;
};

// ---- JSON -----------------------------------------------------------------------------------------------------------

class JsonWriter {
  public:
    explicit JsonWriter(KivFormat format) : format(format) {}
    std::string out;

    void Write(const KivValue& value) {
        switch (value.Type()) {
            case KivTypes::Null: out += "null"; return;
            case KivTypes::String: return Text(value.AsString());
            case KivTypes::Binary:
                return Text(format.shortBinary ? fmt::format("\"binary({})\"", value.AsBinary().size())
                                               : value.AsString());
            case KivTypes::Document:
                return Items('{', '}', *value.AsDocument(), [&](const auto& member) {
                    Text(member.first);
                    out += ':';
                    if (format.hideSecrets && IsSecret(member.first, member.second))
                        out += "\"...\"";
                    else
                        Write(member.second);
                });
            case KivTypes::Array: return Items('[', ']', *value.AsArray(), [&](const KivValue& item) { Write(item); });
            default: out += value.AsString();  // Numbers and booleans.
        }
    }

  private:
    static bool IsSecret(const std::string& name, const KivValue& value) {
        static constexpr std::string_view Names[] = {"roleToken", "token", "info",   "referrerInfo",
                                                     "sign",      "code",  "license"};
        // Names match exactly, and only a text value counts. A document under such a name is
        // written member by member, each with its own check.
        return value.Type() == KivTypes::String && std::ranges::find(Names, name) != std::end(Names);
    }

    void Text(std::string_view text) {
        // The two strings run in parallel: a character's position in `Plain` gives its escape
        // letter in `Letters`, so the line feed at 2 gets the n at 2.
        static constexpr std::string_view Plain = "\b\t\n\f\r\"\\", Letters = "btnfr\"\\";
        out += '"';
        for (size_t i = 0; i < text.size(); ++i) {
            auto letter = static_cast<uint8_t>(text[i]);
            // Code points 128 to 255 take two bytes in UTF-8.
            bool two = (letter & 0xFE) == 0xC2 && i + 1 < text.size();
            if (size_t known = Plain.find(text[i]); known != Plain.npos) {
                out += {'\\', Letters[known]};
            } else if (letter < 32 || letter == 127 || two) {
                out += fmt::format("\\u{:04x}", two ? (letter & 3) << 6 | (text[++i] & 0x3F) : letter);
            } else {
                out += text[i];
            }
        }
        out += '"';
    }

    void Line() {
        if (format.lines) out.append(1, '\n').append(indent, ' ');
    }

    void Items(char open, char close, const auto& items, auto write) {
        out += open;
        indent += 2;
        for (const auto& item : items) {
            if (&item != &*items.begin()) out += ',';
            Line();
            write(item);
        }
        indent -= 2;
        // Comes after the indent is reduced, so the closing bracket lines up with the line that
        // opened it. An empty container stays {} or [].
        if (!items.empty()) Line();
        out += close;
    }

    KivFormat format;
    size_t indent = 0;
};

KivValue FromJsonValue(const Json& json) {
    switch (json.kind) {
        case Json::Kind::Bool: return json.truth;
        case Json::Kind::Int: return json.whole;
        case Json::Kind::Float: return json.number;
        case Json::Kind::Text: return json.text;
        case Json::Kind::List: {
            KivArray values;
            for (const Json& item : json.items) values.push_back(FromJsonValue(item));
            return values;
        }
        case Json::Kind::Object: {
            KivDocument document;
            // Names and items run in parallel. If a name occurs twice, the later value wins.
            for (size_t i = 0; i < json.items.size(); ++i) document[json.names[i]] = FromJsonValue(json.items[i]);
            return document;
        }
        default: return {};
    }
}

}  // namespace

// ---- Public functions ----------------------------------------------------------------------------------------------

std::string KivUtils::Write(const TypeInfo& type, const void* record, bool omitEmpty) {
    Writer writer(omitEmpty);
    writer.Write(type, record);
    return std::move(writer.out).Result();
}

// Makes no validating pass as Merge does: the target is meant to be a new record, so a message
// that fails halfway spoils nothing the caller had before.
void KivUtils::Read(std::string_view bytes, const TypeInfo& type, void* record) { Reader(bytes).Read(type, record); }

void KivUtils::Merge(std::string_view bytes, const TypeInfo& type, void* record, bool replace) {
    BytesDecoder(bytes).Skip();  // Validates the message before anything is changed.
    Reader(bytes, replace).Read(type, record);
}

static bool HoldsRecords(const TypeInfo& type) {
    // Only direct record members and maps of records count. A record behind a pointer or in a list
    // doesn't keep its owner from being sent whole.
    return std::ranges::any_of(type.fields, [](const FieldInfo& field) {
        const TypeInfo& member = field.type();
        return member.kind == Kind::Record || (member.kind == Kind::Map && member.item().kind == Kind::Record);
    });
}

// Gives a value even if nothing changed: an empty document for a map or a record compared by
// members, the full value for a number, text or list. Nested calls are therefore made after an
// Equal check, except for the members of a leaf record sent whole.
KivValue KivUtils::Difference(const TypeInfo& type, const void* before, const void* after) {
    KivDocument changes;
    switch (type.kind) {
        case Kind::Record: {
            if (type.print) break;
            // A leaf {a: 1, b: 2} that becomes {a: 1, b: 3} gives both members. If it also held an
            // unchanged nested record, the patch would have b alone.
            bool whole = !HoldsRecords(type) && !Equal(type, before, after);
            for (const FieldInfo& field : type.fields) {
                const void *old = field.In(before), *now = field.In(after);
                if (whole || !Equal(field.type(), old, now))
                    changes[std::string(field.name)] = Difference(field.type(), old, now);
            }
            return changes;
        }
        case Kind::Map: {
            struct Context {
                const TypeInfo& type;
                const void* other;
                KivDocument& changes;
            } context{type, before, changes};
            // The first pass walks the new map for added and changed entries. An added one is
            // written in full, a changed one as its own difference.
            type.each(after, &context, [](void* c, const void* key, const void* now) {
                auto& [type, before, changes] = *static_cast<Context*>(c);
                const void* old = type.find(before, key);
                if (old && Equal(type.item(), old, now)) return;
                changes[KeyText(type.key(), key)] =
                    old ? Difference(type.item(), old, now) : D2B(Write(type.item(), now));
            });
            // The second pass walks the old map, with `other` now meaning the new one. Entries
            // that are gone become Null, which removes them in a merge. From {1: a, 2: b} to {2:
            // b, 3: c}, the patch is 3: c and 1: Null.
            context.other = after;
            type.each(before, &context, [](void* c, const void* key, const void*) {
                auto& [type, after, changes] = *static_cast<Context*>(c);
                if (!type.find(after, key)) changes[KeyText(type.key(), key)] = {};
            });
            return changes;
        }
        case Kind::Maybe: {
            const void *old = type.content(before), *now = type.content(after);
            // With one side empty there is nothing to patch, so the last line writes the new
            // content in full, or a Null that clears the pointer in a merge.
            if (old && now) return Difference(type.item(), old, now);
            break;
        }
        default: break;
    }
    return D2B(Write(type, after));
}

std::string KivUtils::B2D(const KivValue& value) {
    BytesEncoder out;
    out.Value(value);
    return std::move(out).Result();
}

KivValue KivUtils::D2B(std::string_view bytes) { return BytesDecoder(bytes).Value(); }

std::string KivUtils::B2J(const KivValue& value, KivFormat format) {
    JsonWriter writer(format);
    writer.Write(value);
    return writer.out;
}

std::string KivUtils::D2J(std::string_view bytes, KivFormat format) { return B2J(D2B(bytes), format); }

KivValue KivUtils::J2B(std::string_view text) { return FromJsonValue(Json::Parse(text)); }
