// The byte encoding of Kiv. Every value starts with a type tag; numbers are little-endian; counts and lengths are 7-bit
// varints. A string that has already appeared in the message, such as a member name, is written as its index.
//     BytesEncoder out;
//     out.Document(1);
//     out.String("configId");
//     out.Int(5);
// The decoder treats its input as untrusted. It bounds counts, lengths, nesting and allocated memory, and throws
// KivError when a message exceeds a bound or is truncated.
#pragma once

#include <bit>
#include <cstring>
#include <stdexcept>

#include "Rpc/KivValue.h"

struct KivError : std::runtime_error {
    using runtime_error::runtime_error;
};

class BytesEncoder {
  public:
    void Null() { *Append(1) = 0; }
    void Int(int32_t value) { Number(KivTypes::Int, value); }
    void Long(int64_t value) { Number(KivTypes::Long, value); }
    void Float(float value) { Number(KivTypes::Float, value); }
    void Double(double value) { Number(KivTypes::Double, value); }
    void Boolean(bool value) { Number(KivTypes::Boolean, static_cast<uint8_t>(value)); }
    void Time(DateTime value) { Number(KivTypes::DateTime, value.UnixMs()); }
    void String(std::string_view text) { Write(text); }
    void Literal(std::string_view name) {  // A faster String for text with a stable address, such as a member name.
        Known& known = literals[reinterpret_cast<uintptr_t>(name.data()) / 16 % literals.size()];
        if (known.literal == name.data()) [[likely]]
            Sized(KivTypes::StringRef, known.number);
        else
            known = {name.data(), Write(name)};
    }
    void Binary(std::string_view bytes);
    void Document(size_t count) { Sized(KivTypes::Document, count); }  // `count` pairs of name and value must follow.
    size_t BeginDocument() {  // Starts a document whose size (at most 127) is set by EndDocument.
        Document(0);
        return used - 1;
    }
    void EndDocument(size_t place, size_t count) {
        if (count > 127) throw std::logic_error("the record has too many members");
        buffer[place] = static_cast<char>(count);
    }
    void Array(size_t count) { Sized(KivTypes::Array, count); }  // `count` values must follow.
    void Value(const KivValue& value);

    size_t Size() const { return used; }
    size_t Texts() const { return textCount; }
    char* Repeat(size_t start, size_t size) {  // Appends a copy of bytes that were written earlier.
        char* to = Append(size);
        std::memcpy(to, &buffer[start], size);
        return to;
    }

    std::string Result() &&;

  private:
    struct Text {  // A string that has been written in full.
        uint32_t hash = 0, at = 0, size = 0;
        uint32_t number = 0;  // Counted from 1; 0 marks a free slot.
    };
    struct Known {
        const char* literal = nullptr;
        uint32_t number = 0;
    };

    char* Append(size_t size) {  // Appends `size` bytes and returns their address.
        if (buffer.size() - used < size) [[unlikely]]
            Grow(size);
        return buffer.data() + std::exchange(used, used + size);
    }
    void Grow(size_t size);
    template <class T>
    void Number(KivTypes kind, T value) {
        static_assert(std::endian::native == std::endian::little);
        char* to = Append(1 + sizeof value);
        *to = static_cast<char>(kind);
        std::memcpy(to + 1, &value, sizeof value);
    }
    void Sized(KivTypes kind, size_t count) {
        char* to = Append(2);
        to[0] = static_cast<char>(kind);
        to[1] = static_cast<char>(count);
        if (count > 127) [[unlikely]]
            Continue(to + 1, count);
    }
    void Continue(char* to, size_t count);
    uint32_t Write(std::string_view text);  // Returns the string's index.
    void GrowTexts();

    std::string buffer = std::string(200, '\0');
    size_t used = 0;
    std::vector<Text> texts = std::vector<Text>(32);  // A hash table whose size is a power of two.
    uint32_t textCount = 0;
    std::array<Known, 64> literals;
};

class BytesDecoder {
  public:
    explicit BytesDecoder(std::string_view bytes) : at(bytes.data()), end(at + bytes.size()) {}

    KivTypes Tag() { return static_cast<KivTypes>(*Take(1)); }
    KivValue Value() { return Value(Tag()); }
    std::string_view Name();  // Reads a member name, which is valid until the next call.
    void Skip();              // Skips one value.

    // These read the payload that follows a tag.
    template <class T>
    T Number() {
        T value;
        std::memcpy(&value, Take(sizeof value), sizeof value);
        return value;
    }
    std::string_view String(KivTypes tag);  // Reads a String or StringRef. The view points into the message.
    std::string_view Binary();
    size_t Document() { return Count(2); }
    size_t Array() { return Count(1); }
    KivValue Value(KivTypes tag);
    void Skip(KivTypes tag);

    // A short message can describe a large value, so callers charge every allocation to the message's budget first.
    void Spend(size_t memory) {
        if (memory > budget) throw KivError("the message needs too much memory");
        budget -= memory;
    }

    // Copies a string out of the message, replacing invalid UTF-8 with U+FFFD.
    void Copy(std::string_view text, std::string& to);

    class Level {  // Guards one level of nesting.
      public:
        explicit Level(BytesDecoder& in) : depth(in.depth) {
            if (depth == MaxDepth) throw KivError("the message is nested too deeply");
            ++depth;
        }
        ~Level() { --depth; }

      private:
        int& depth;
    };

  private:
    static constexpr int MaxDepth = 64;

    const char* Take(size_t size) {
        if (size > static_cast<size_t>(end - at)) throw KivError("the message is truncated");
        return std::exchange(at, at + size);
    }
    uint32_t Size();
    size_t Count(size_t leastSize);

    const char* at;
    const char* end;
    std::vector<std::string_view> texts;
    std::string convertedName;
    size_t budget = 64 * 1024 * 1024;
    int depth = 0;
};
