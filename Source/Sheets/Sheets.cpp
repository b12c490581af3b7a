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
    places.clear();
    size_t width = static_cast<size_t>(info->columns.back().position) + 1;
    std::vector<std::vector<std::string>> rows;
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

    std::vector<const TableColumn*> header;  // null for those that are for people
    int line = 0;
    for (std::string_view rest : Split(text, '\n')) {
        ++line;
        if (rest.ends_with('\r')) rest.remove_suffix(1);
        if (Trim(rest).empty() || rest.starts_with('#')) continue;
        auto cells = Split(rest, '\t');
        if (info->isConfig) {
            const TableColumn* column = find(Trim(cells[0]), line);
            if (!column) continue;
            places[static_cast<size_t>(column->position)] = line;
            rows[static_cast<size_t>(column->position)] = {"", column->name,
                                                           std::string(cells.size() > 1 ? Trim(cells[1]) : "")};
        } else if (header.empty()) {
            for (std::string_view cell : cells)
                header.push_back(cell.starts_with('#') ? nullptr : find(Trim(cell), line));
        } else {
            places.push_back(line);
            auto& row = rows.emplace_back(width);
            for (size_t i = 0; i < std::min(cells.size(), header.size()); ++i) {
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
    info->read(*info, files[name], &bad);
    for (const BadCell& cell : bad) AddProblem(name, cell.row, cell.column, cell.problem);
}

static void EmptyTheOthers() {
    for (const TableInfo* info : AllTables()) info->state() = table::State::Read;
}

void Sheets::Check() {
    EmptyTheOthers();
    for (const TableInfo* info : AllTables()) {
        if (!lines.contains(info->name)) AddProblem(info->name, -1, "", "has no sheet");
    }
    std::string unlinked;
    for (const TableInfo* info : AllTables()) info->link(unlinked);
    std::string_view rest = unlinked;
    for (std::string_view problem; !(problem = TakePiece(rest, '\n')).empty();)
        problems.push_back(fmt::format("error: {}", problem));
    for (auto rules : {Rules::General(), Rules::OfBattles()}) {
        for (const Rules::Rule& rule : rules) rule([&](auto... place) { AddProblem(place...); });
    }
}

void UseSheet(std::string name, std::string_view text) {
    Sheets sheets;
    sheets.Add(std::move(name), text);
    EmptyTheOthers();
    if (!sheets.problems.empty()) throw std::runtime_error(fmt::format("{}", fmt::join(sheets.problems, "\n")));
}
