// Content tables as people write them, Content/Tables/NAME.tsv: cells divided by tabs.
//
//     # Lines like this one are for people, and so are columns whose name begins with #
//     Id      SpecificName    Grade   #why
//     1001    archer          Common  the first unit of the tutorial
//
// Columns stand in any order, and one that is left out is empty. A table of settings has a line for each value: its
// name, the value, and whatever one wants to say about it. The tool "tables" turns sheets into the files that the
// client loads; tests write small ones with UseSheet().
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "Data/TableInfo.h"

class Sheets {
  public:
    void Add(std::string name, std::string_view text);  // the table is then in memory, as if it had been loaded
    void Check();                                       // links all rows and applies the rules

    std::vector<std::string> problems;         // "Wave.tsv:17: error: MonsterId: ..."
    std::map<std::string, std::string> files;  // by table

  private:
    void AddProblem(std::string_view table, int row, std::string_view column, std::string_view reason);
    void CheckEmptyChoices(const TableInfo& table, std::string_view file);

    std::map<std::string, std::vector<int>, std::less<>> lines;  // of each row of a file
};

// For tests: this table holds these rows, and those that got none are empty. Throws the problems.
void UseSheet(std::string name, std::string_view text);
