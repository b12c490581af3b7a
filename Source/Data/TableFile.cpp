/*
 * Decodes and encodes the binary form of a table. The reader is a forward-only cursor: the
 * constructor takes the row count, NextRow takes a row's cell count, and cells are then cut from
 * the front of the remaining bytes. Cells are views into the caller's buffer, which must outlive
 * them. The writer collects encoded rows and puts their count in front at the end.
 */
#include "Data/TableFile.h"

#include <fmt/format.h>

#include <algorithm>
#include <stdexcept>

TableReader::TableReader(std::string_view file) : rest(file) {
    rows = static_cast<int32_t>(TakeNumber(4));
    if (rows < 0) Fail("a negative number of rows");
    if (rows > MostRows) Fail("too many rows");
    if (file.size() > LargestFile) Fail("the file is too large");
}

void TableReader::Fail(std::string_view problem) const {
    throw std::runtime_error(fmt::format("row {} of {}: {}", row, rows, problem));
}

uint32_t TableReader::TakeNumber(int bytes) {
    if (rest.size() < static_cast<size_t>(bytes)) Fail("the file ends too early");
    uint32_t number = 0;
    for (int i = 0; i < bytes; ++i)
        number |= static_cast<uint32_t>(static_cast<uint8_t>(rest[static_cast<size_t>(i)])) << (8 * i);
    rest.remove_prefix(static_cast<size_t>(bytes));
    return number;
}

// A row takes at least the two bytes of its cell count, so a corrupt row count cannot make a
// caller reserve more than the file could hold.
size_t TableReader::Rows() const { return std::min(static_cast<size_t>(rows), rest.size() / 2); }

// Cells that the caller left unread are skipped first, as the next row's cell count comes right
// after them.
bool TableReader::NextRow() {
    while (read < cells) NextCell();
    if (row == rows) return false;
    ++row;
    cells = static_cast<int16_t>(TakeNumber(2));
    read = 0;
    if (cells < 0) Fail("a negative number of cells");
    return true;
}

std::string_view TableReader::TakeLongCell() {
    uint64_t length = 0;
    size_t at = 0;
    for (bool more = true; more; ++at) {
        if (at == 5) Fail("a cell's length prefix is too long");
        if (at == rest.size()) Fail("the file ends too early");
        auto byte = static_cast<uint8_t>(rest[at]);
        // Five groups of 7 bits can reach 35 bits, hence the 64-bit length. The bytes AC 02 give
        // 0x2C + (2 << 7) = 300.
        length |= static_cast<uint64_t>(byte & 0x7F) << (7 * at);
        more = byte >= 0x80;
    }
    // Comparing with what is left, instead of adding to the length, cannot overflow.
    if (length > rest.size() - at) Fail("the file ends inside a cell");
    std::string_view cell = rest.substr(at, length);
    rest.remove_prefix(at + length);
    return cell;
}

static void AppendNumber(std::string& out, uint32_t number, int bytes) {
    for (int i = 0; i < bytes; ++i) out += static_cast<char>(number >> (8 * i));
}

void TableWriter::AddRow(std::span<const std::string> cells) {
    // The reader takes the count as a signed 16-bit number, so a larger one would come back
    // negative.
    if (cells.size() > INT16_MAX) throw std::length_error("too many cells in a row");
    ++rows;
    AppendNumber(written, static_cast<uint32_t>(cells.size()), 2);
    for (const std::string& cell : cells) {
        size_t length = cell.size();
        for (; length >= 0x80; length >>= 7) written += static_cast<char>(0x80 | (length & 0x7F));
        written += static_cast<char>(length);
        written += cell;
    }
}

std::string TableWriter::Bytes() const {
    std::string bytes;
    AppendNumber(bytes, rows, 4);
    return bytes + written;
}
