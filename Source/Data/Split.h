// Pieces of a text, for the grammar of cells and sheets.
#pragma once

#include <algorithm>
#include <string_view>
#include <vector>

inline std::string_view Trim(std::string_view text) {
    constexpr std::string_view blanks = " \t\r\n";
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// Takes the next piece off a text. Empty pieces don't count; an empty one is the end.
inline std::string_view TakePiece(std::string_view& rest, char separator) {
    while (rest.starts_with(separator)) rest.remove_prefix(1);
    std::string_view piece = rest.substr(0, rest.find(separator));
    rest.remove_prefix(piece.size());
    return piece;
}

inline std::vector<std::string_view> Split(std::string_view text, char separator) {  // empty pieces included
    std::vector<std::string_view> pieces;
    while (true) {
        size_t end = text.find(separator);
        pieces.push_back(text.substr(0, end));
        if (end == std::string_view::npos) return pieces;
        text.remove_prefix(end + 1);
    }
}
