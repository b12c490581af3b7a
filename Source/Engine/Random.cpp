/*
 * Draws from one Mersenne Twister, which the constructor seeds with eight bytes from OpenSSL;
 * Secret bypasses it and throws if OpenSSL reports failure.
 */
#include "Engine/Random.h"

#include <openssl/rand.h>

#include <stdexcept>

Random::Random() {
    uint64_t seed = 0;
    Secret({reinterpret_cast<uint8_t*>(&seed), sizeof seed});
    Seed(seed);
}

Vec2 Random::InCircle() {
    Vec2 point;
    do point = {Range(-1.0f, 1.0f), Range(-1.0f, 1.0f)};
    while (glm::dot(point, point) > 1);
    return point;
}

std::string Random::Guid() {
    // The shift clears the top two bits, so setting bit 63 leaves them as binary 10.
    uint64_t high = (numbers() & ~0xF000ull) | 0x4000, low = (numbers() >> 2) | (1ull << 63);  // version 4, variant 1
    return fmt::format("{:08x}-{:04x}-{:04x}-{:04x}-{:012x}", high >> 32, high >> 16 & 0xFFFF, high & 0xFFFF, low >> 48,
                       low & 0xFFFFFFFFFFFF);
}

void Random::Secret(std::span<uint8_t> bytes) {
    if (RAND_bytes(bytes.data(), static_cast<int>(bytes.size())) != 1)
        throw std::runtime_error("the system's random generator failed");
}
