// Pieces of a text, for the grammar of cells and sheets.
#pragma once

#include <string_view>
#include <vector>

inline std::string_view Trim(std::string_view text) {
    constexpr std::string_view blanks = " \t\r\n";
    size_t first = text.find_first_not_of(blanks);
    return first == std::string_view::npos ? std::string_view() : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

inline std::vector<std::string_view> Split(std::string_view text, char separator, bool keepEmpty = false) {
    std::vector<std::string_view> pieces;
    while (true) {
        size_t end = text.find(separator);
        std::string_view piece = text.substr(0, end);
        if (keepEmpty || !piece.empty()) pieces.push_back(piece);
        if (end == std::string_view::npos) return pieces;
        text.remove_prefix(end + 1);
    }
}
