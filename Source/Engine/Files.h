// Reads and writes the program's own files, such as settings and saved players. Only their owner may read them.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

std::string ReadFile(const std::filesystem::path& file);  // throws on failure
// Returns nullopt if the file is missing or unreadable. Throws if it is larger than the limit.
std::optional<std::string> TryReadFile(const std::string& file, size_t limit = SIZE_MAX);

// Writes to a temporary file and renames it, so that a crash or a full disk leaves the old file intact. Throws on
// failure.
void ReplaceFile(const std::filesystem::path& file, std::string_view bytes);
// Creates a file that must never be made twice, such as a key, and flushes it to the disk. Of several processes that do
// so at once, one succeeds, and the others get false, as for any file that exists. Throws on failure.
bool CreateFile(const std::filesystem::path& file, std::string_view bytes);
bool IsDraft(const std::filesystem::path& file);  // True for a temporary file that a crash may have left behind.

// Lets this process open as many files and sockets as the system permits. The usual limit is low, and a server that
// reaches it can't save either.
void RaiseFileLimit();
