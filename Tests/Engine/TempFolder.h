// A temporary folder that is deleted at the end of a test.
#pragma once

#include <stdlib.h>

#include <filesystem>
#include <fstream>

// Owns the folder from construction to destruction. Copying is deleted because two owners would
// both remove it.
struct TempFolder {
    std::filesystem::path path;

    TempFolder() {
        // mkdtemp overwrites the X's in place, so it needs a writable string.
        std::string name = (std::filesystem::temp_directory_path() / "test-XXXXXX").string();
        path = mkdtemp(name.data());
    }
    ~TempFolder() { std::filesystem::remove_all(path); }
    TempFolder(const TempFolder&) = delete;

    std::filesystem::path Write(std::string_view name, std::string_view text) const {
        std::filesystem::create_directories((path / name).parent_path());
        // The temporary stream closes at the end of this statement, so the file is complete when
        // its path is returned.
        std::ofstream(path / name, std::ios::binary) << text;
        return path / name;
    }
    std::string Read(std::string_view name) const {
        std::ifstream in(path / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }
};
