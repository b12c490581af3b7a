/*
 * Converts bytes to and from Base64, URL escapes and gzip in memory, and unpacks ZIP archives to
 * disk, on top of OpenSSL, zlib and libzip. The functions share no state. Where a library reports
 * failure by a return value, the decoders turn it into an exception, and those that decompress
 * also stop at a limit given by the caller.
 */
#include "Engine/Encoding.h"

#include <openssl/evp.h>
#include <zip.h>
#include <zlib.h>

#include <charconv>
#include <fstream>
#include <stdexcept>

namespace fs = std::filesystem;

// ---- Base64 and URLs ------------------------------------------------------------------------------------------------

namespace {
uint8_t* Raw(std::string& bytes) { return reinterpret_cast<uint8_t*>(bytes.data()); }
const uint8_t* Raw(std::string_view bytes) { return reinterpret_cast<const uint8_t*>(bytes.data()); }
}  // namespace

std::string ToBase64(std::string_view bytes) {
    // Each started group of 3 bytes becomes 4 characters: 4 bytes need 8, plus 1 for the
    // terminator, which the resize below cuts off.
    std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');  // OpenSSL writes a terminator
    int length = EVP_EncodeBlock(Raw(text), Raw(bytes), static_cast<int>(bytes.size()));
    text.resize(static_cast<size_t>(length));
    return text;
}

std::string FromBase64(std::string_view text) {
    // Counts the characters from the first "=" on. OpenSSL decodes padding to zero bytes, which
    // have to be cut off: "TWE=" has a padding of 1 and decodes to 3 bytes, of which the 2 of "Ma"
    // remain.
    size_t padding = std::min(text.find('='), text.size());
    padding = text.size() - padding;
    std::string bytes(text.size() / 4 * 3, '\0');
    int length = EVP_DecodeBlock(Raw(bytes), Raw(text), static_cast<int>(text.size()));
    bool plain = text.find_first_of(" \t\r\n") == std::string_view::npos;  // OpenSSL would skip whitespace at the ends
    // Has to come before the resize, which relies on a padding of at most 2.
    if (!plain || text.size() % 4 != 0 || padding > 2 || length < 0) throw std::runtime_error("not a Base64 text");
    bytes.resize(bytes.size() - padding);
    return bytes;
}

// Works on bytes, so a character outside ASCII becomes several escapes: "é" in UTF-8 gives
// "%C3%A9". A space becomes "%20".
std::string EscapeUrl(std::string_view text) {
    std::string out;
    for (char c : text) {
        bool letter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
        bool plain = letter || std::string_view("-._~").contains(c);
        if (plain)
            out += c;
        else
            out += fmt::format("%{:02X}", static_cast<uint8_t>(c));
    }
    return out;
}

std::string UnescapeUrl(std::string_view text) {
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        uint8_t byte = 0;
        const char* code = text.data() + i + 1;
        // The length is tested before the digits are read. Both must be hexadecimal, or the parser
        // stops before code + 2: "%41" becomes "A", while "%4" at the end and "%4G" stay as they
        // are. A "+" is not turned into a space.
        bool escaped =
            text[i] == '%' && i + 2 < text.size() && std::from_chars(code, code + 2, byte, 16).ptr == code + 2;
        out += escaped ? static_cast<char>(byte) : text[i];
        // The loop's own increment skips the third character.
        if (escaped) i += 2;
    }
    return out;
}

// ---- gzip -----------------------------------------------------------------------------------------------------------

namespace {

constexpr int GzipWindow = 15 + 16;  // the largest window, with gzip's header

z_stream StreamOf(std::string_view bytes) {
    z_stream stream{};
    // The cast is needed for zlib's interface; it doesn't write to its input. The stream refers to
    // the bytes without copying them, so they must outlive it.
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
    stream.avail_in = static_cast<uInt>(bytes.size());
    return stream;
}

}  // namespace

std::string Gzip(std::string_view bytes) {
    z_stream stream = StreamOf(bytes);
    int state = deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, GzipWindow, 8, Z_DEFAULT_STRATEGY);
    if (state != Z_OK) throw std::bad_alloc();
    // The bound depends on the settings, so it is asked for after deflateInit2.
    std::string out(deflateBound(&stream, stream.avail_in), '\0');
    stream.next_out = reinterpret_cast<Bytef*>(out.data());
    stream.avail_out = static_cast<uInt>(out.size());
    deflate(&stream, Z_FINISH);  // the buffer is large enough for one call
    out.resize(stream.total_out);
    deflateEnd(&stream);
    return out;
}

std::string Gunzip(std::string_view bytes, size_t limit) {
    z_stream stream = StreamOf(bytes);
    if (inflateInit2(&stream, GzipWindow) != Z_OK) throw std::bad_alloc();
    std::string out;
    int state = Z_OK;
    // The size is tested after each part, so the result exceeds the limit by at most one part
    // before this stops. If the input ends early, inflate can make no progress and returns an
    // error, which ends the loop too.
    while (state == Z_OK && out.size() <= limit) {
        char part[16384];
        stream.next_out = reinterpret_cast<Bytef*>(part);
        stream.avail_out = sizeof part;
        state = inflate(&stream, Z_NO_FLUSH);
        out.append(part, sizeof part - stream.avail_out);
    }
    // Comes before the checks, since they throw and zlib's memory would leak.
    inflateEnd(&stream);
    if (out.size() > limit) throw std::runtime_error(fmt::format("unpacks to more than {} bytes", limit));
    // Bytes after the end of the stream are an error, so several gzip streams in a row are
    // rejected.
    if (state != Z_STREAM_END || stream.avail_in > 0) throw std::runtime_error("truncated or corrupt gzip data");
    return out;
}

// ---- ZIP ------------------------------------------------------------------------------------------------------------

void Unzip(const fs::path& path, const fs::path& folder, bool overwrite, UnzipLimits limits) {
    auto fail = [&](std::string_view problem) {
        throw std::runtime_error(fmt::format("{}: {}", path.string(), problem));
    };
    // Discarding closes the archive without writing, and happens on exceptions too.
    std::unique_ptr<zip_t, decltype(&zip_discard)> archive(zip_open(path.c_str(), ZIP_RDONLY, nullptr), zip_discard);
    if (!archive) fail("not a readable ZIP archive");
    auto count = static_cast<size_t>(zip_get_num_entries(archive.get(), 0));
    if (count > limits.entries) fail("too many entries");

    for (size_t i = 0; i < count; ++i) {
        const char* name = zip_get_name(archive.get(), i, 0);
        // Normalising resolves inner "..": "a/../b" becomes "b" and "a/../../b" becomes "../b".
        // What can't be resolved ends up at the front, so testing the first part is enough. An
        // entry without a name becomes an empty path and fails as well.
        fs::path relative = fs::path(name ? name : "").lexically_normal();
        if (relative.empty() || relative.is_absolute() || *relative.begin() == "..")
            fail("an entry lies outside the folder");
        fs::path target = folder / relative;
        // A path that ends in a slash, such as "docs/", is a folder.
        if (!relative.has_filename()) {
            fs::create_directories(target);
            continue;
        }
        if (!overwrite && fs::exists(target)) fail(fmt::format("{} exists already", relative.string()));
        // An archive may hold a file without an entry for its folder.
        fs::create_directories(target.parent_path());

        std::unique_ptr<zip_file_t, decltype(&zip_fclose)> entry(zip_fopen_index(archive.get(), i, 0), zip_fclose);
        std::ofstream out(target, std::ios::binary | std::ios::trunc);
        // Stays -1 if the entry can't be opened, which is reported as broken below.
        zip_int64_t length = entry ? 0 : -1;
        char part[65536];
        while (entry && out && (length = zip_fread(entry.get(), part, sizeof part)) > 0) {
            // The limit is a local copy that counts down over all files. It is compared before the
            // subtraction, as the unsigned number would wrap around: with 100 bytes left, a part
            // of 65536 fails and is not written.
            if (static_cast<uint64_t>(length) > limits.bytes) fail("unpacks to too much");
            limits.bytes -= static_cast<uint64_t>(length);
            out.write(part, length);
        }
        if (length < 0) fail(fmt::format("{} is broken", relative.string()));
        // Flushing brings out errors of buffered writes. A file that couldn't be opened ends up
        // here too, because the loop didn't run and the length is still 0.
        if (!out.flush()) fail(fmt::format("can't write {}", relative.string()));
    }
}
