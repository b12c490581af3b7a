// Base64, URL escaping, gzip and ZIP. The decoders throw on malformed or oversized input.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

std::string ToBase64(std::string_view bytes);
std::string FromBase64(std::string_view text);

std::string EscapeUrl(std::string_view text);    // for one URL component: escapes all but letters, digits and -._~
std::string UnescapeUrl(std::string_view text);  // a % that starts no valid escape is kept

std::string Gzip(std::string_view bytes);
std::string Gunzip(std::string_view bytes, size_t limit);  // the limit applies to the result

struct UnzipLimits {
    size_t entries = 10'000;
    uint64_t bytes = 1 << 30;  // total of all files
};

// Unpacks an archive into a folder; files unpacked before an error remain. It blocks, so call it through OnWorker().
void Unzip(const std::filesystem::path& archive, const std::filesystem::path& folder, bool overwrite,
           UnzipLimits limits = {});
