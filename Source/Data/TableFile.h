// The binary format of a content table: rows of unnamed strings. The sheet tool writes it and the loader reads it.
//     4 bytes    number of rows
//     per row    2 bytes: number of cells
//     per cell   its length (7 bits a byte, lowest first), then that many bytes of UTF-8
// Numbers are little-endian. Bytes after the last row are ignored.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

class TableReader {  // Checks every count and length, and throws if the file is corrupt.
  public:
    static constexpr size_t LargestFile = 8 << 20;  // Far above any real table.
    static constexpr int MostRows = 100'000;

    explicit TableReader(std::string_view file);
    size_t Rows() const;  // An upper bound.
    bool NextRow();       // False after the last row.
    int Cells() const { return cells; }
    std::string_view NextCell() {  // Returns empty cells past the row's end.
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
    std::string_view TakeLongCell();  // The slow path, which also reports corrupt cells.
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
