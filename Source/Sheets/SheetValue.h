// Turns the comma-separated export of a designers' spreadsheet into a table: its row class in C++ and its sheet for
// Content/Tables. Data/Tables/ describes both forms. The "tables" tool prints them.
//     line 1   notes           Item types,,
//     line 2   types           int,string,float[]      "[]" makes a list
//     line 3   names           Id,Name,Values          a column without a valid type and name is a comment
//     then     one line per row
// A sheet with "Config" in its name has two lines of notes, then one line per value: type, name, value.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct SheetValue {
    SheetValue(std::string name, std::string_view text);  // Line breaks inside quotes become "<br>".

    std::string Name;
    std::vector<std::string> Values;  // The lines.
    bool IsConfig = false;

    using Cells = std::vector<std::string>;
    Cells ValidateTypes() const { return LineOf(1); }
    Cells ValidateNames() const { return LineOf(2); }
    std::vector<Cells> Datas() const { return LinesFrom(3); }
    std::vector<Cells> ConfigValues() const { return LinesFrom(2); }

    static bool IsValidateName(std::string_view text);  // Not empty, and without "~" or "-".
    static Cells SheetSplit(std::string_view line);     // Splits at commas outside of quotes.

  private:
    Cells LineOf(size_t line) const;
    std::vector<Cells> LinesFrom(size_t line) const;
};

namespace TableClassGenerator {
std::string GenerateClassFile(const SheetValue& sheet);  // The struct with its members in column order.
std::string GenerateSheet(const SheetValue& sheet);      // The tab-separated form, for Content/Tables/NAME.tsv.
}  // namespace TableClassGenerator
