// The binary form of a content table: rows of texts, without names. The loader reads it, the sheet tool writes it.
//     4 bytes   number of rows
//     per row   2 bytes: number of cells; per cell its length (7 bits a byte, lowest first) and that many bytes of
//     UTF-8
// Numbers are little-endian. Whatever follows the last row is ignored.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

class TableReader {  // throws where the file is broken; never believes a count
  public:
    static constexpr size_t LargestFile = 8 << 20;  // far beyond what people write
    static constexpr int MostRows = 100'000;

    explicit TableReader(std::string_view file);
    size_t Rows() const;  // at most so many follow
    bool NextRow();       // false after the last one
    int Cells() const { return cells; }
    std::string_view NextCell() {  // empty once the row has no more
        if (read == cells) return {};
        ++read;
        size_t length = rest.empty() ? 0x80 : static_cast<uint8_t>(rest.front());
        if (length >= 0x80 || length >= rest.size()) [[unlikely]]
            return TakeLongCell();
        std::string_view cell(rest.data() + 1, length);
        rest.remove_prefix(length + 1);
        return cell;
    }

  private:
    std::string_view TakeLongCell();  // or a broken one
    uint32_t TakeNumber(int bytes);
    [[noreturn]] void Fail(std::string_view problem) const;

    std::string_view rest;
    int32_t rows = 0, row = 0;
    int cells = 0, read = 0;
};

class TableWriter {
  public:
    void AddRow(std::span<const std::string> cells);
    std::string Bytes() const;

  private:
    uint32_t rows = 0;
    std::string written;
};
