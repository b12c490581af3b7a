// Parses the text of a table cell. The table loader and the sheet tool both use it.
//   integers and floats   1,000   2.5         booleans   true, false
//   enumerations          Rare, 1             dates      2021-03-01 08:05:00
//   strings               are trimmed
//   rewards               see Reward.h        lists      1|2|3
// "<br>" is a line break in strings and is ignored elsewhere. An empty cell is the type's zero value.
#pragma once

#include <string_view>

#include "Engine/Reflect.h"

// Returns false and stores zero if the text can't be parsed. Throws for a malformed boolean or reward.
bool ReadCell(std::string_view text, const TypeInfo& type, void* value);

// The parser for non-empty cells of one type, looked up once per column.
using CellReader = bool (*)(std::string_view text, const TypeInfo& type, void* value);
CellReader ReaderOf(const TypeInfo& type);

template <class T>
T ParseCell(std::string_view text) {
    T value{};
    ReadCell(text, TypeOf<T>(), &value);
    return value;
}
