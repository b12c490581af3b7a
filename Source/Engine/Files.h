// Files that the program itself keeps: settings, saved players. Only their owner can read them.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

std::string ReadFile(const std::filesystem::path& file);  // throws when it can't
std::optional<std::string> TryReadFile(const std::filesystem::path& file);

// Writes to a temporary name and renames it, so that a crash or a full disk leaves the old file whole. Throws when it can't.
void ReplaceFile(const std::filesystem::path& file, std::string_view bytes);
