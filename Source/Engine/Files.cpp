/*
 * Writes whole files by way of a temporary file beside the target, which then takes the target's
 * name in one step, so that other processes see the old content or the new, not a mixture.
 * ReplaceFile and CreateFile share Draft for the writing and differ in how they hand over the
 * name. Errors travel in errno until Fail turns them into an exception, so a failed call's errno
 * has to survive until then.
 */
#include "Engine/Files.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

#include "Engine/MainLoop.h"
#include "Engine/Web/Faults.h"

namespace {
constexpr std::string_view DraftMark = ".unfinished-", DraftEnd = "XXXXXX";

[[noreturn]] void Fail(const std::filesystem::path& file) {
    throw std::system_error(errno, std::generic_category(), file.string());
}

// A simulated full disk takes half of the bytes and then fails with ENOSPC. If that write fails
// itself, its own errno stays.
ssize_t Write(int handle, std::string_view bytes) {
    if (!HasLoop() || !Service<Faults>().diskIsFull) return write(handle, bytes.data(), bytes.size());
    if (write(handle, bytes.data(), bytes.size() / 2) >= 0) errno = ENOSPC;
    return -1;
}

// A temporary file beside the file that it will become. It is deleted unless its name is cleared.
struct Draft {
    std::string name;

    Draft(const std::filesystem::path& file, std::string_view bytes, bool isFlushed = false)
        : name(file.string().append(DraftMark).append(DraftEnd)) {
        int handle = mkstemp(name.data());  // readable by its owner only
        if (handle < 0) Fail(file);
        bool written = true;
        for (size_t done = 0; written && done < bytes.size();) {
            ssize_t count = Write(handle, bytes.substr(done));
            // An interrupted write counts as no progress and is tried again. A partial one
            // continues after the bytes already taken.
            written = count >= 0 || errno == EINTR;
            done += count > 0 ? static_cast<size_t>(count) : 0;
        }
        if (written && isFlushed && fsync(handle) != 0) written = false;
        int error = errno;
        if (close(handle) != 0 && written) written = false, error = errno;
        if (written) return;
        // The destructor doesn't run when a constructor throws, so the file must be deleted here.
        unlink(name.c_str());
        errno = error;
        Fail(file);
    }
    Draft(const Draft&) = delete;
    ~Draft() {
        if (!name.empty()) unlink(name.c_str());
    }
};
}  // namespace

std::optional<std::string> TryReadFile(const std::string& file, size_t limit) {
    int handle = open(file.c_str(), O_RDONLY | O_CLOEXEC);
    if (handle < 0) return std::nullopt;
    struct stat known{};
    fstat(handle, &known);
    if (static_cast<size_t>(known.st_size) > limit) {
        close(handle);
        throw std::length_error("the file is too large");
    }
    std::string bytes(static_cast<size_t>(known.st_size), '\0');
    size_t done = 0;
    ssize_t count = 1;
    while (done < bytes.size() && (count = read(handle, bytes.data() + done, bytes.size() - done)) > 0)
        done += static_cast<size_t>(count);
    close(handle);
    // An empty file skips the loop with count still 1 and gives an empty text. A file that ends
    // before its stated size gives nullopt.
    if (count <= 0) return std::nullopt;
    return bytes;
}

std::string ReadFile(const std::filesystem::path& file) {
    auto bytes = TryReadFile(file);
    if (!bytes) Fail(file);
    return std::move(*bytes);
}

void ReplaceFile(const std::filesystem::path& file, std::string_view bytes) {
    Draft draft(file, bytes);
    if (rename(draft.name.c_str(), file.c_str()) != 0) Fail(file);
    draft.name.clear();
}

bool CreateFile(const std::filesystem::path& file, std::string_view bytes) {
    Draft draft(file, bytes, true);
    if (renameat2(AT_FDCWD, draft.name.c_str(), AT_FDCWD, file.c_str(), RENAME_NOREPLACE) == 0) {
        draft.name.clear();
        return true;
    }
    // Some file systems can't do this, but have hard links.
    if (errno == EINVAL && link(draft.name.c_str(), file.c_str()) == 0) return true;
    // errno is from the rename or, if that was tried, from the link; both report an existing
    // target as EEXIST. After a successful link, the draft's destructor removes the temporary
    // name, and the content stays under the other.
    if (errno != EEXIST) Fail(file);
    return false;
}

bool IsDraft(const std::filesystem::path& file) {
    std::string name = file.filename();
    size_t mark = name.rfind(DraftMark);
    // The mark must be followed by exactly six characters: "key.unfinished-a1B2c3" has its mark at
    // 3 and 3 + 12 + 6 = 21 characters.
    return mark != name.npos && name.size() == mark + DraftMark.size() + DraftEnd.size();
}

void RaiseFileLimit() {
    rlimit files;
    if (getrlimit(RLIMIT_NOFILE, &files) != 0) return;
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
}
