// Bytes in other clothes: Base64, addresses, gzip and ZIP. Whatever comes from outside and is broken or too large
// throws.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

std::string ToBase64(std::string_view bytes);
std::string FromBase64(std::string_view text);

std::string EscapeUrl(std::string_view text);    // for one part of an address: everything but letters, digits and -._~
std::string UnescapeUrl(std::string_view text);  // a % that begins no escape stays

std::string Gzip(std::string_view bytes);
std::string Gunzip(std::string_view bytes, size_t limit);  // limit: of the result

struct UnzipLimits {
    size_t entries = 10'000;
    uint64_t bytes = 1 << 30;  // of all files together
};

// Unpacks an archive into a folder. Files that were unpacked before an error stay. Takes its time: see OnWorker().
void Unzip(const std::filesystem::path& archive, const std::filesystem::path& folder, bool overwrite,
           UnzipLimits limits = {});
