/*
 * Encodes and decodes the tagged values of a Kiv message. Both sides build the same string table
 * without sending it: the encoder numbers each new text in order of appearance, the decoder
 * appends each text it meets, and a StringRef carries the index. The encoder finds known texts
 * through an open-addressing hash table that points into its own buffer. The decoder hands out
 * views into the message, so the message has to outlive them.
 */
#include "Rpc/KivBytes.h"

#include "Engine/Utf8.h"

// ---- Writing -------------------------------------------------------------------------------------------------------

static uint32_t HashOf(std::string_view text) {  // Hashes a word at a time; the last two words may overlap.
    size_t size = text.size();
    // Starting from the size keeps short texts apart: "a" and "aa" give the same three letters in
    // the last branch below.
    uint64_t hash = size;
    auto mix = [&](uint64_t letters) {
        hash = (hash ^ letters) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 32;
    };
    auto word = [&]<class Word>(Word word, size_t at) -> uint64_t {
        std::memcpy(&word, &text[at], sizeof word);
        return word;
    };
    if (size >= 8) {
        // For 11 bytes this mixes bytes 0 to 7, and the line after it bytes 3 to 10. For exactly 8
        // bytes the loop doesn't run.
        for (size_t at = 0; at + 8 < size; at += 8) mix(word(uint64_t(), at));
        mix(word(uint64_t(), size - 8));
    } else if (size >= 4) {
        mix(word(uint32_t(), 0) | word(uint32_t(), size - 4) << 32);
    } else if (size > 0) {
        mix(word(uint8_t(), 0) | word(uint8_t(), size / 2) << 8 | word(uint8_t(), size - 1) << 16);
    }
    return static_cast<uint32_t>(hash);
}

void BytesEncoder::Grow(size_t size) {
    // Doubling keeps the number of reallocations low. The new space isn't zeroed, so bytes past
    // `used` are meaningless until written, and Result cuts them off.
    buffer.resize_and_overwrite((used + size) * 2, [](char*, size_t all) { return all; });
}

void BytesEncoder::Continue(char* to, size_t count) {
    // Seven bits per byte, lowest first, with the high bit set while more follow: 300 becomes AC
    // 02. `to` is taken anew from Append, since a growing buffer may move.
    for (; count > 127; count >>= 7) {
        *to = static_cast<char>(count | 0x80);
        to = Append(1);
    }
    *to = static_cast<char>(count);
}

uint32_t BytesEncoder::Write(std::string_view text) {
    uint32_t hash = HashOf(text);
    size_t mask = texts.size() - 1, place = hash & mask;
    // `number` counts from 1 so that 0 can mark a free slot; the message uses number - 1. The
    // search ends because at least half of the slots are free.
    for (; texts[place].number; place = (place + 1) & mask) {
        const Text& known = texts[place];
        if (known.hash == hash && std::string_view(&buffer[known.at], known.size) == text) {
            Sized(KivTypes::StringRef, known.number - 1);
            return known.number - 1;
        }
    }
    Sized(KivTypes::String, text.size());
    // `used` is the text's start only between writing the size and appending the text. An offset
    // stays valid when the buffer moves.
    texts[place] = {hash, static_cast<uint32_t>(used), static_cast<uint32_t>(text.size()), ++textCount};
    std::ranges::copy(text, Append(text.size()));
    // With 64 slots, the 33rd text triggers growth to 256. The table size has to remain a power of
    // two for `mask` to work.
    if (textCount * 2 > texts.size()) GrowTexts();
    return textCount - 1;
}

void BytesEncoder::GrowTexts() {
    auto old = std::exchange(texts, std::vector<Text>(texts.size() * 4));
    size_t mask = texts.size() - 1;
    for (const Text& text : old) {
        if (!text.number) continue;
        // The stored hash is enough to place a text again, and all entries differ, so no texts are
        // compared.
        size_t place = text.hash & mask;
        while (texts[place].number) place = (place + 1) & mask;
        texts[place] = text;
    }
}

void BytesEncoder::Binary(std::string_view bytes) {
    Sized(KivTypes::Binary, bytes.size());
    std::ranges::copy(bytes, Append(bytes.size()));
}

void BytesEncoder::Value(const KivValue& value) {
    switch (value.Type()) {
        case KivTypes::Int: return Int(value.AsInt());
        case KivTypes::Long:
        // A DateTime goes out through Long; BytesDecoder::Value likewise gives an int64_t for both
        // tags.
        case KivTypes::DateTime: return Long(value.AsLong());
        case KivTypes::Float: return Float(value.AsFloat());
        case KivTypes::Double: return Double(value.AsDouble());
        case KivTypes::String: return String(value.AsString());
        case KivTypes::Boolean: return Boolean(value.AsBoolean());
        case KivTypes::Binary: {
            KivBinary bytes = value.AsBinary();
            return Binary({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        }
        case KivTypes::Document:
            Document(value.AsDocument()->size());
            for (const auto& [name, member] : *value.AsDocument()) {
                String(name);
                Value(member);
            }
            return;
        case KivTypes::Array:
            Array(value.AsArray()->size());
            for (const KivValue& item : *value.AsArray()) Value(item);
            return;
        default: Null();
    }
}

std::string BytesEncoder::Result() && {
    buffer.resize(used);
    return std::move(buffer);
}

// ---- Reading -------------------------------------------------------------------------------------------------------

uint32_t BytesDecoder::Size() {
    uint32_t size = 0;
    // Reverses Continue: AC 02 gives 44 + (2 << 7) = 300. At most five bytes are taken, enough for
    // 32 bits.
    for (int shift = 0; shift < 35; shift += 7) {
        auto byte = static_cast<uint8_t>(*Take(1));
        size |= static_cast<uint32_t>(byte & 0x7F) << shift;
        if (byte < 0x80) return size;
    }
    throw KivError("Format_Bad7BitInt32");
}

size_t BytesDecoder::Count(size_t leastSize) {
    size_t count = Size();
    // Rejects a count that the remaining bytes can't hold before a caller allocates for it.
    if (count * leastSize > static_cast<size_t>(end - at)) throw KivError("the message is truncated");
    return count;
}

std::string_view BytesDecoder::String(KivTypes tag) {
    if (tag == KivTypes::StringRef) {
        uint32_t index = Size();
        if (index >= texts.size()) throw KivError("the message refers to an unknown string");
        return texts[index];
    }
    return texts.emplace_back(Binary());
}

std::string_view BytesDecoder::Binary() {
    uint32_t size = Size();
    return {Take(size), size};
}

void BytesDecoder::Copy(std::string_view text, std::string& to) {
    bool isAscii = std::ranges::all_of(text, [](char letter) { return static_cast<uint8_t>(letter) < 0x80; });
    if (isAscii)
        to = text;
    else
        to = Utf8::Clean(text);
    // Charged per copy, because a StringRef of a few bytes can stand for a long text many times
    // over.
    Spend(to.size());
}

std::string_view BytesDecoder::Name() {
    KivTypes tag = Tag();
    if (tag == KivTypes::StringRef || tag == KivTypes::String) return String(tag);
    if (tag == KivTypes::Null) throw KivError("a member has no name");  // As in a file whose end was never written.
    // Kept in a member so that the view outlives this call. The next converted name overwrites it.
    return convertedName = Value(tag).AsString();
}

KivValue BytesDecoder::Value(KivTypes tag) {
    switch (tag) {
        case KivTypes::Int: return Number<int32_t>();
        case KivTypes::Long:
        case KivTypes::DateTime: return Number<int64_t>();
        case KivTypes::Float: return Number<float>();
        case KivTypes::Double: return Number<double>();
        case KivTypes::Boolean: return Number<uint8_t>() != 0;
        case KivTypes::String:
        case KivTypes::StringRef: {
            std::string text;
            Copy(String(tag), text);
            return text;
        }
        case KivTypes::Binary: {
            std::string_view bytes = Binary();
            return KivBinary(bytes.begin(), bytes.end());
        }
        case KivTypes::Document: {
            Level level(*this);
            KivDocument document;
            for (size_t count = Document(); count; --count) {
                std::string name;
                // Copied before the value is read, since a nested document may overwrite
                // `convertedName`. If a name repeats, the later value wins.
                Copy(Name(), name);
                Spend(2 * sizeof(KivValue));
                document[name] = Value();
            }
            return document;
        }
        case KivTypes::Array: {
            Level level(*this);
            size_t count = Array();
            Spend(count * sizeof(KivValue));
            KivArray values(count);
            for (KivValue& value : values) value = Value();
            return values;
        }
        default: return {};
    }
}

void BytesDecoder::Skip() { Skip(Tag()); }

// Has to consume the same bytes as Value for each tag, or everything after the skipped value would
// be misread.
void BytesDecoder::Skip(KivTypes tag) {
    switch (tag) {
        case KivTypes::Int:
        case KivTypes::Float: Take(4); return;
        case KivTypes::Long:
        case KivTypes::DateTime:
        case KivTypes::Double: Take(8); return;
        case KivTypes::Boolean: Take(1); return;
        case KivTypes::String:
        // A skipped text still enters the string table; otherwise later references would point to
        // the wrong entries.
        case KivTypes::StringRef: String(tag); return;
        case KivTypes::Binary: Binary(); return;
        case KivTypes::Document:
        case KivTypes::Array: {
            Level level(*this);
            // Names are tagged values too, so a document of 3 members is 6 values to skip.
            size_t count = tag == KivTypes::Array ? Array() : Document() * 2;
            for (; count; --count) Skip();
            return;
        }
        default: return;
    }
}
