// Files that the program itself keeps: settings, saved players. Only their owner can read them.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

std::string ReadFile(const std::filesystem::path& file);  // throws when it can't
// None when it isn't there or can't be read. Throws when it has more bytes than the limit.
std::optional<std::string> TryReadFile(const std::string& file, size_t limit = SIZE_MAX);

// Writes to a temporary name and renames it, so that a crash or a full disk leaves the old file whole. Throws when it
// can't.
void ReplaceFile(const std::filesystem::path& file, std::string_view bytes);
