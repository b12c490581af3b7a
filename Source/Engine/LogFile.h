// Writes the log to a file, with the time of each line. Only its owner may read it. The previous run's file is kept as
// FILE.old; a file that grows too large is moved there too.
#pragma once

#include <cstdio>
#include <filesystem>
#include <memory>

#include "Engine/Log.h"

class LogFile {
  public:
    explicit LogFile(std::filesystem::path path, size_t maxSize = 8 << 20);

  private:
    void Begin();
    void Write(LogLevel level, const std::string& text);

    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    std::filesystem::path path;
    size_t maxSize, size = 0;
    std::unique_ptr<std::FILE, Close> file;  // null if it can't be written
    Subscription lines;
};
