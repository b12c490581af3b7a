// How the text of a cell becomes a value. Every table and the sheet tool read cells this way.
//   whole numbers and floats   1,000   2.5         truth values   true, false
//   enumerations               Rare, 1             dates          2021-03-01 08:05:00
//   texts                      blanks around them are dropped
//   rewards                    see Reward.h        lists          1|2|3
// "<br>" stands for a line break in texts and for nothing elsewhere. An empty cell is the type's zero value.
#pragma once

#include <string_view>

#include "Engine/Reflect.h"

// False when the text makes no sense: the value is then zero, and whoever writes content should be told.
// Throws for a truth value or a reward that can't be read.
bool ReadCell(std::string_view text, const TypeInfo& type, void* value);

// The same for cells that aren't empty, chosen once for a whole column.
using CellReader = bool (*)(std::string_view text, const TypeInfo& type, void* value);
CellReader ReaderOf(const TypeInfo& type);

template <class T>
T ParseCell(std::string_view text) {
    T value{};
    ReadCell(text, TypeOf<T>(), &value);
    return value;
}
