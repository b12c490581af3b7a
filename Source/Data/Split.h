// String splitting for the cell and sheet parsers.
#pragma once

#include <algorithm>
#include <string_view>
#include <vector>

inline std::string_view Trim(std::string_view text) {
    auto isBlank = [](char c) { return c == ' ' || (c >= '\t' && c <= '\r'); };
    while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
    return text;
}

// Removes and returns the next non-empty piece. An empty result means that the text is used up.
inline std::string_view TakePiece(std::string_view& rest, char separator) {
    while (rest.starts_with(separator)) rest.remove_prefix(1);
    size_t length = 0;
    while (length < rest.size() && rest[length] != separator) ++length;  // Faster than find() on such short pieces.
    std::string_view piece(rest.data(), length);
    rest.remove_prefix(length);
    return piece;
}

inline size_t CountPieces(std::string_view text, char separator) {  // Counts non-empty pieces.
    size_t count = 0;
    while (!TakePiece(text, separator).empty()) ++count;
    return count;
}

inline std::vector<std::string_view> Split(std::string_view text, char separator) {  // Keeps empty pieces.
    std::vector<std::string_view> pieces;
    while (true) {
        size_t end = text.find(separator);
        pieces.push_back(text.substr(0, end));
        if (end == std::string_view::npos) return pieces;
        text.remove_prefix(end + 1);
    }
}
