// Reads the source form of content tables: the tab-separated sheets Content/Tables/NAME.tsv.
//
//     # Lines like this one are comments, and so are columns whose name begins with #
//     Id      SpecificName    Grade   #why
//     1001    archer          Common  the first unit of the tutorial
//
// Columns may come in any order, and a missing one is empty. A settings table has one line per value: name, value and
// an optional comment. The "tables" tool converts sheets to the files that the client loads. Tests write small sheets
// with UseSheet().
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "Data/TableInfo.h"

class Sheets {
  public:
    void Add(std::string name, std::string_view text);  // Parses a sheet and loads it as that table.
    void Check();                                       // Links all rows and applies the content rules.

    std::vector<std::string> problems;         // "Wave.tsv:17: error: MonsterId: ..."
    std::map<std::string, std::string> files;  // The binary files, by table name.

  private:
    void AddProblem(std::string_view table, int row, std::string_view column, std::string_view reason);
    void CheckEmptyChoices(const TableInfo& table, std::string_view file);

    std::map<std::string, std::vector<int>, std::less<>> lines;  // The source line of each row, by table name.
};

// For tests: loads this sheet and treats tables without one as empty. Throws if the sheet has errors.
void UseSheet(std::string name, std::string_view text);
