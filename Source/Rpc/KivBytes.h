// Kiv as bytes. Every value begins with a byte for its kind; numbers are little-endian, counts and lengths take 7 bits
// a byte. A text that stood in the message before is a number from then on, the names of members above all.
//     BytesEncoder out;
//     out.Document(1);
//     out.String("configId");
//     out.Int(5);
// What is read comes from outside: counts, lengths, nesting and the memory that a message may fill are bounded.
// Anything beyond, or cut short, throws a KivError.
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
    void Null() { *Room(1) = 0; }
    void Int(int32_t value) { Number(KivTypes::Int, value); }
    void Long(int64_t value) { Number(KivTypes::Long, value); }
    void Float(float value) { Number(KivTypes::Float, value); }
    void Double(double value) { Number(KivTypes::Double, value); }
    void Boolean(bool value) { Number(KivTypes::Boolean, static_cast<uint8_t>(value)); }
    void Time(DateTime value) { Number(KivTypes::DateTime, value.UnixMs()); }
    void String(std::string_view text) { Write(text); }
    void Literal(std::string_view name) {  // a text that stays where it is, such as a member's name; faster
        Known& known = literals[reinterpret_cast<uintptr_t>(name.data()) / 16 % literals.size()];
        if (known.literal == name.data()) [[likely]]
            Sized(KivTypes::StringRef, known.number);
        else
            known = {name.data(), Write(name)};
    }
    void Binary(std::string_view bytes);
    void Document(size_t count) { Sized(KivTypes::Document, count); }  // then as many names and values by turns
    size_t BeginDocument() {                                           // when their number is not known yet: up to 127
        Document(0);
        return used - 1;
    }
    void EndDocument(size_t place, size_t count) {
        if (count > 127) throw std::logic_error("a record of too many members");
        buffer[place] = static_cast<char>(count);
    }
    void Array(size_t count) { Sized(KivTypes::Array, count); }  // then as many values
    void Value(const KivValue& value);

    size_t Size() const { return used; }
    size_t Texts() const { return textCount; }
    char* Repeat(size_t start, size_t size) {  // bytes that stand there already
        char* to = Room(size);
        std::memcpy(to, &buffer[start], size);
        return to;
    }

    std::string Result() &&;

  private:
    struct Text {  // one that stands in full in the buffer
        uint32_t hash = 0, at = 0, size = 0;
        uint32_t number = 0;  // counted from 1; 0 is a free place
    };
    struct Known {
        const char* literal = nullptr;
        uint32_t number = 0;
    };

    char* Room(size_t size) {  // and goes on behind it
        if (buffer.size() - used < size) [[unlikely]]
            Grow(size);
        return buffer.data() + std::exchange(used, used + size);
    }
    void Grow(size_t size);
    template <class T>
    void Number(KivTypes kind, T value) {
        static_assert(std::endian::native == std::endian::little);
        char* to = Room(1 + sizeof value);
        *to = static_cast<char>(kind);
        std::memcpy(to + 1, &value, sizeof value);
    }
    void Sized(KivTypes kind, size_t count) {
        char* to = Room(2);
        to[0] = static_cast<char>(kind);
        to[1] = static_cast<char>(count);
        if (count > 127) [[unlikely]]
            Continue(to + 1, count);
    }
    void Continue(char* to, size_t count);
    uint32_t Write(std::string_view text);  // its number
    void GrowTexts();

    std::string buffer = std::string(200, '\0');
    size_t used = 0;
    std::vector<Text> texts = std::vector<Text>(32);  // by hash, a power of two
    uint32_t textCount = 0;
    std::array<Known, 64> literals;
};

class BytesDecoder {
  public:
    explicit BytesDecoder(std::string_view bytes) : at(bytes.data()), end(at + bytes.size()) {}

    KivTypes Tag() { return static_cast<KivTypes>(*Take(1)); }
    KivValue Value() { return Value(Tag()); }
    std::string_view Name();  // of a member; stands until the next one
    void Skip();              // a value

    // What follows a tag.
    template <class T>
    T Number() {
        T value;
        std::memcpy(&value, Take(sizeof value), sizeof value);
        return value;
    }
    std::string_view String(KivTypes tag);  // of a String or StringRef; stands as long as the message
    std::string_view Binary();
    size_t Document() { return Count(2); }
    size_t Array() { return Count(1); }
    KivValue Value(KivTypes tag);
    void Skip(KivTypes tag);

    // A short message can describe something large: whoever makes it asks first.
    void Spend(size_t memory) {
        if (memory > allowance) throw KivError("a message that fills too much memory");
        allowance -= memory;
    }

    // A text of the message to keep. What is no UTF-8 becomes U+FFFD.
    void Copy(std::string_view text, std::string& to);

    class Level {  // one document or array within another
      public:
        explicit Level(BytesDecoder& in) : depth(in.depth) {
            if (depth == Deepest) throw KivError("a message that is nested too deeply");
            ++depth;
        }
        ~Level() { --depth; }

      private:
        int& depth;
    };

  private:
    static constexpr int Deepest = 64;

    const char* Take(size_t size) {
        if (size > static_cast<size_t>(end - at)) throw KivError("a message that ends too early");
        return std::exchange(at, at + size);
    }
    uint32_t Size();
    size_t Count(size_t leastSize);

    const char* at;
    const char* end;
    std::vector<std::string_view> texts;
    std::string oddName;
    size_t allowance = 64 * 1024 * 1024;
    int depth = 0;
};
