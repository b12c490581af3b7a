/*
 * Turns each sheet into the binary form of its table, loads the table from those bytes, and
 * gathers every problem as text instead of stopping at the first. Add must have run for all sheets
 * before Check, which reports tables without one and then tests the tables against each other. Row
 * numbers in reports are indexes into the list of source lines that Add records, so both have to
 * grow in step.
 */
#include "Sheets/Sheets.h"

#include <algorithm>

#include "Data/Split.h"
#include "Sheets/Rules.h"

void Sheets::AddProblem(std::string_view table, int row, std::string_view column, std::string_view reason) {
    auto known = lines.find(table);
    std::string place = fmt::format("{}.tsv", table);
    if (known != lines.end() && row >= 0 && row < std::ssize(known->second))
        place += fmt::format(":{}", known->second[static_cast<size_t>(row)]);
    problems.push_back(fmt::format("{}: error: {}{}{}", place, column, column.empty() ? "" : ": ", reason));
}

void Sheets::Add(std::string name, std::string_view text) {
    const TableInfo* info = FindTable(name);
    if (!info) return AddProblem(name, -1, "", "there is no such table");

    std::vector<int>& places = lines[name];
    // Adding the same table again replaces its line numbers, as it does its file.
    places.clear();
    // Relies on the last column having the highest position, since positions index into the rows
    // below.
    size_t width = static_cast<size_t>(info->columns.back().position) + 1;
    std::vector<std::vector<std::string>> rows;
    // Each setting becomes a row of its own at its column's position, whatever the order in the
    // sheet. Settings that the sheet leaves out keep an empty row.
    if (info->isConfig) {
        rows.resize(width);
        places.resize(width);
    }
    auto find = [&](std::string_view column, int line) {
        auto it = std::ranges::find(info->columns, column, &TableColumn::name);
        if (it != info->columns.end()) return &*it;
        std::string known;
        for (const TableColumn& other : info->columns) known += " " + other.name;
        problems.push_back(
            fmt::format("{}.tsv:{}: error: {}: there is no such column. There are:{}", name, line, column, known));
        return static_cast<const TableColumn*>(nullptr);
    };
    auto twice = [&](const TableColumn& column, int line) {
        problems.push_back(fmt::format("{}.tsv:{}: error: {}: appears a second time", name, line, column.name));
    };

    std::vector<const TableColumn*> header;  // Null for comment columns.
    int line = 0;
    for (std::string_view rest : Split(text, '\n')) {
        ++line;
        if (rest.ends_with('\r')) rest.remove_suffix(1);
        // Skipped lines have already been counted, so reported numbers match what an editor shows.
        if (Trim(rest).empty() || rest.starts_with('#')) continue;
        auto cells = Split(rest, '\t');
        if (info->isConfig) {
            const TableColumn* column = find(Trim(cells[0]), line);
            if (!column) continue;
            // Lines count from 1, so 0 means that the setting has not appeared yet. On a repeat
            // the later value replaces the earlier one.
            if (places[static_cast<size_t>(column->position)]) twice(*column, line);
            places[static_cast<size_t>(column->position)] = line;
            rows[static_cast<size_t>(column->position)] = {"", column->name,
                                                           std::string(cells.size() > 1 ? Trim(cells[1]) : "")};
        } else if (header.empty()) {
            for (std::string_view cell : cells) {
                const TableColumn* column = cell.starts_with('#') ? nullptr : find(Trim(cell), line);
                if (column && std::ranges::count(header, column)) twice(*column, line);
                header.push_back(column);
            }
        } else {
            // Comes before any report about this row, because AddProblem looks up the line by the
            // row's index.
            places.push_back(line);
            auto& row = rows.emplace_back(width);
            for (size_t i = 0; i < std::min(cells.size(), header.size()); ++i) {
                // Cells move from the sheet's order to the table's. Comment and unknown columns
                // are dropped here, and columns missing from the sheet stay empty.
                if (header[i]) row[static_cast<size_t>(header[i]->position)] = Trim(cells[i]);
            }
            if (cells.size() > header.size())
                AddProblem(name, static_cast<int>(rows.size()) - 1, "", "more cells than columns");
        }
    }

    TableWriter writer;
    for (const auto& row : rows) writer.AddRow(row);
    files[name] = writer.Bytes();
    std::vector<BadCell> bad;
    // Reads back the finished bytes, so a bad cell's row counts in the same order as the recorded
    // lines.
    info->read(*info, files[name], &bad);
    for (const BadCell& cell : bad) AddProblem(name, cell.row, cell.column, cell.problem);
}

// Marks every table as read, so that one without a sheet counts as loaded.
static void EmptyTheOthers() {
    for (const TableInfo* info : AllTables()) info->state() = table::State::Read;
}

// An empty cell reads as enumerator 0. Where that isn't None, the author probably meant None.
void Sheets::CheckEmptyChoices(const TableInfo& table, std::string_view file) {
    // Works on the file because the loaded row no longer tells an empty cell from a written
    // enumerator 0.
    TableReader reader(file);
    for (int row = 0; reader.NextRow(); ++row) {
        for (int position = 0; position < reader.Cells(); ++position) {
            // NextCell has to run once per position, even for cells that are not checked, to keep
            // the two in step.
            if (!reader.NextCell().empty()) continue;
            auto column = std::ranges::find(table.columns, position, &TableColumn::position);
            if (column == table.columns.end() || !column->type->enumeration) continue;
            const EnumInfo& choices = *column->type->enumeration();
            // Passes over enumerations without None or with None at 0. If None is 3 and 0 is
            // Common, an empty cell is reported with the advice to write None, or Common.
            if (choices.Value("None").value_or(0) == 0) continue;
            AddProblem(table.name, row, column->name, fmt::format("write None, or {}", choices.Name(0)));
        }
    }
}

void Sheets::Check() {
    // Has to come before linking and the rules, as both look into other tables.
    EmptyTheOthers();
    // Settings are left out of the check for empty choices: their files hold one value per row, so
    // a cell's position there is not a column's.
    for (const TableInfo* info : AllTables()) {
        auto file = files.find(std::string(info->name));
        if (file == files.end())
            AddProblem(info->name, -1, "", "has no sheet");
        else if (!info->isConfig)
            CheckEmptyChoices(*info, file->second);
    }
    std::string unlinked;
    for (const TableInfo* info : AllTables()) info->link(unlinked);
    std::string_view rest = unlinked;
    // Linking collects its problems in one string, a line each. They go straight into the list,
    // without a place from AddProblem.
    for (std::string_view problem; !(problem = TakePiece(rest, '\n')).empty();)
        problems.push_back(fmt::format("error: {}", problem));
    for (auto rules : {Rules::General(), Rules::OfBattles(), Rules::OfReachability()}) {
        for (const Rules::Rule& rule : rules) rule([&](auto... place) { AddProblem(place...); });
    }
}

void UseSheet(std::string name, std::string_view text) {
    Sheets sheets;
    sheets.Add(std::move(name), text);
    // Comes after Add and before the throw, so the other tables count as empty even if this sheet
    // fails. Links and content rules are not checked here.
    EmptyTheOthers();
    if (!sheets.problems.empty()) throw std::runtime_error(fmt::format("{}", fmt::join(sheets.problems, "\n")));
}
