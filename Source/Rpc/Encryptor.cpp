/*
 * Masks and unmasks messages with an XOR key, using coders looked up by name in one registry. The
 * built-in encoders draw a new key for each message and hide it in the leading bytes, where the
 * matching decoder collects it again. Encrypt relies on the name alone, while Decrypt can also
 * recognise the built-in formats by their first two bytes.
 */
#include "Rpc/Encryptor.h"

#include <map>

#include "Engine/Encoding.h"
#include "Engine/Random.h"
#include "Rpc/KivBytes.h"

namespace {

constexpr size_t MaskedBytes = 100;  // Only this many leading bytes of a compressed message are masked.

// The range starts above 0 because XOR with 0 would leave the message unchanged.
uint8_t NewKey() { return static_cast<uint8_t>(Service<Random>().Range(2, 250)); }

// XOR undoes itself, so the same function masks and unmasks.
void Mask(char* from, const char* end, uint8_t key) {
    for (; from != end; ++from) *from = static_cast<char>(*from ^ key);
}

// Writes "px", two bytes with the key in their even bits and random odd bits, and then the masked message.
std::string Xor(std::string_view bytes) {
    uint8_t key = NewKey();
    uint32_t noise = Service<Random>().Next();
    std::string out = "px";
    out.reserve(bytes.size() + 4);
    for (int part : {key & 15, key >> 4}) {
        // Spreads four key bits over bits 0, 2, 4 and 6. For key 0xB5 the low half 5 gives 0x11
        // and the high half 0xB gives 0x45.
        int even = (part & 1) | (part & 2) << 1 | (part & 4) << 2 | (part & 8) << 3;
        out += static_cast<char>(even | (noise & 0xAA));
        noise >>= 8;
    }
    out += bytes;
    // Starts after the four header bytes, which must stay readable for UnXor to find the key.
    Mask(out.data() + 4, out.data() + out.size(), key);
    return out;
}

// Needs no limit: the result is four bytes shorter than the input, whose size Decrypt has checked.
std::string UnXor(std::string_view bytes, size_t) {
    if (bytes.size() < 4) throw KivError("data is too short");
    if (!bytes.starts_with("px")) throw KivError("data is invalid");
    auto part = [&](size_t i) {
        int bits = bytes[i];
        return (bits & 1) | (bits >> 1 & 2) | (bits >> 2 & 4) | (bits >> 3 & 8);
    };
    std::string out(bytes.substr(4));
    Mask(out.data(), out.data() + out.size(), static_cast<uint8_t>(part(2) | part(3) << 4));
    return out;
}

// Writes a gzip stream whose start is masked. "pk" replaces the magic number, and the key is stored in bits 0 and 4 of
// the four timestamp bytes.
std::string PackXor(std::string_view bytes) {
    uint8_t key = NewKey();
    std::string out = Gzip(bytes);
    // Must come before the next steps. Masking later would garble the marker and the key bits that
    // they write.
    Mask(out.data(), out.data() + std::min(out.size(), MaskedBytes), key);
    out[0] = 'p', out[1] = 'k';
    for (size_t i = 0; i < 4; ++i) {
        // Each byte takes two key bits, lowest first. Key 0xB5 gives 0x01, 0x01, 0x11 and 0x10.
        int bits = (key >> (2 * i) & 1) | (key >> (2 * i + 1) & 1) << 4;
        out[4 + i] = static_cast<char>((out[4 + i] & ~0x11) | bits);
    }
    return out;
}

std::string UnpackXor(std::string_view bytes, size_t limit) {
    if (bytes.size() < 8) throw KivError("data is too short");
    int key = 0;
    // Reads the key while the bytes are still masked, as PackXor stored its bits after masking.
    for (size_t i = 0; i < 4; ++i) key |= (bytes[4 + i] & 1) << (2 * i) | (bytes[4 + i] >> 4 & 1) << (2 * i + 1);
    std::string out(bytes);
    // The span must equal the one in PackXor. The timestamp bits that held the key aren't
    // restored, but decompression doesn't depend on them.
    Mask(out.data(), out.data() + std::min(out.size(), MaskedBytes), static_cast<uint8_t>(key));
    out[0] = '\x1F', out[1] = '\x8B';
    // A small compressed message can expand greatly, so the limit is passed on to apply to the
    // output too.
    return Gunzip(out, limit);
}

struct Encodings {
    struct Encoding {
        Encryptor::Coder encrypt;
        std::function<std::string(std::string_view bytes, size_t limit)> decrypt;
    };
    // The transparent std::less<> lets Find search by string_view without building a string.
    std::map<std::string, Encoding, std::less<>> all{{"x", {Xor, UnXor}}, {"gx", {PackXor, UnpackXor}}};

    const Encoding* Find(std::string_view name) const {
        auto found = all.find(name);
        return found == all.end() ? nullptr : &found->second;
    }
};

const Encodings::Encoding* Detect(std::string_view bytes) {
    // Four bytes or fewer are not taken for a masked message and pass unchanged.
    if (bytes.size() <= 4) return nullptr;
    if (bytes.starts_with("px")) return Service<Encodings>().Find("x");
    return bytes.starts_with("pk") || bytes.starts_with("pl") ? Service<Encodings>().Find("gx") : nullptr;
}

}  // namespace

std::string Encryptor::Encrypt(std::string_view encoding, std::string_view bytes) {
    const auto* known = Service<Encodings>().Find(encoding);
    return known ? known->encrypt(bytes) : std::string(bytes);
}

std::string Encryptor::Decrypt(std::string_view encoding, std::string_view bytes, size_t limit) {
    const auto* known = Service<Encodings>().Find(encoding);
    // An empty name states that the bytes are plain, so they aren't inspected even if they begin
    // with "px".
    if (!known && !encoding.empty()) known = Detect(bytes);
    if (bytes.size() > limit) throw KivError("the message is too long");
    return known ? known->decrypt(bytes, limit) : std::string(bytes);
}

void Encryptor::Register(const std::string& encoding, Coder encrypt, Coder decrypt) {
    // The lambda fits a Coder, which takes no limit, to the stored signature. Replacing "x" or
    // "gx" also changes what detected messages are decoded with, since Detect looks them up by
    // name.
    Service<Encodings>().all[encoding] = {
        std::move(encrypt), [decrypt = std::move(decrypt)](std::string_view bytes, size_t) { return decrypt(bytes); }};
}
