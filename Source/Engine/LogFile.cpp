/*
 * Listens to the log and flushes each line to a file, moving the existing file aside whenever it
 * opens a new one.
 */
#include "Engine/LogFile.h"

#include <fcntl.h>

#include "Engine/DateTime.h"
#include "Engine/Reflect.h"

LogFile::LogFile(std::filesystem::path path, size_t maxSize) : path(std::move(path)), maxSize(maxSize) {
    Begin();
    if (file)
        lines = Log::Listen({this, &LogFile::Write});
    else
        Log::Warning("The log can't be written to {}", this->path.string());
}

void LogFile::Begin() {
    std::error_code ignored;
    // The first run has no file to rename, so a failure here must not stop the log.
    std::filesystem::rename(path, path.string() + ".old", ignored);
    int handle = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    file.reset(handle < 0 ? nullptr : fdopen(handle, "w"));
    size = 0;
}

void LogFile::Write(LogLevel level, const std::string& text) {
    // Checked before writing, so a file can pass maxSize by its last line.
    if (size > maxSize) Begin();
    if (!file) return;
    std::string line = fmt::format("{} {}: {}\n", DateTime::Now().Text("HH:mm:ss"), EnumName(level), text);
    std::fwrite(line.data(), 1, line.size(), file.get());
    std::fflush(file.get());  // The last lines before a crash matter most.
    size += line.size();
}
