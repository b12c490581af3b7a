#include "Engine/Files.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <fstream>
#include <system_error>

namespace {
[[noreturn]] void Fail(const std::filesystem::path& file) { throw std::system_error(errno, std::generic_category(), file.string()); }
}  // namespace

std::string ReadFile(const std::filesystem::path& file) {
    std::string bytes(std::filesystem::file_size(file), '\0');
    std::ifstream in(file, std::ios::binary);
    if (!in.read(bytes.data(), static_cast<std::streamsize>(bytes.size()))) Fail(file);
    return bytes;
}

void ReplaceFile(const std::filesystem::path& file, std::string_view bytes) {
    std::string draft = file.string() + ".XXXXXX";
    int handle = mkstemp(draft.data());  // readable by its owner only
    if (handle < 0) Fail(file);
    bool written = true;
    for (size_t done = 0; written && done < bytes.size();) {
        ssize_t count = write(handle, bytes.data() + done, bytes.size() - done);
        written = count >= 0 || errno == EINTR;
        done += count > 0 ? static_cast<size_t>(count) : 0;
    }
    if (close(handle) != 0) written = false;
    if (written && rename(draft.c_str(), file.c_str()) == 0) return;
    int error = errno;
    unlink(draft.c_str());
    errno = error;
    Fail(file);
}
