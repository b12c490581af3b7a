// What the loader, the sheet tool and its rules know about every table. Included by the .cpp that registers a table.
//
// Which members are columns, in order of declaration:
//   - members that a cell can hold; an array takes a column for each element, one of records for each of their members
//   - not links, which the table makes itself once all tables are read:  void Link()  for every row,
//     static void LinkAll()  once before that. What they throw stops the start, or the build.
//   - not a std::vector<Reward>: it gathers the row's reward columns that are not empty
// void LoadCompleted(int cells)  may finish a row as soon as it is read; it learns how many cells the file had for it.
// static constexpr int Unread[] = {2, 15};  names the columns of the file that no member stands for.
#pragma once

#include <fmt/format.h>

#include <span>
#include <stdexcept>

#include "Data/Cell.h"
#include "Data/Table.h"
#include "Data/TableFile.h"
#include "Engine/Reflect.h"

struct TableColumn {
    std::string name;  // "Id", "NeedUnit_2", "Parameters_1.Type"
    int position = 0;  // in a row of the file; of settings, the row
    size_t offset = 0;
    const TypeInfo* type = nullptr;
    CellReader read = nullptr;
};

struct BadCell {
    int row = 0;  // in the file, from 0
    std::string column, problem;
};

struct TableInfo {
    std::string_view name;  // of its class, its file and its sheet
    bool isConfig = false;
    std::vector<TableColumn> columns;
    size_t rewards = 0;  // where the gathered rewards stand; 0 for none

    table::State& (*state)() = nullptr;
    // Takes in a file. Cells that make no sense are 0, or an error where that would be wrong; with a list to note them
    // in, every one is noted, as is a key that came before.
    void (*read)(const TableInfo&, std::string_view file, std::vector<BadCell>* bad) = nullptr;
    void (*link)(std::string& problems) = nullptr;  // a line each
    std::vector<const void*> (*rows)() = nullptr;
};

std::span<const TableInfo* const> AllTables();  // by name
const TableInfo* FindTable(std::string_view name);

namespace TableSheetHelper {
// Reads all tables and links their rows; nothing is left to do when they are there already. Throws what is wrong.
void LoadTable();
}  // namespace TableSheetHelper

// ---- how tables are described ---------------------------------------------------------------------------------------

namespace table {

std::vector<TableColumn> ColumnsOf(const TypeInfo& row, const void* sample, std::span<const int> unread);
size_t FindRewards(const TypeInfo& row);
void ReadRow(const TableInfo& table, TableReader& reader, int index, void* row, std::vector<BadCell>* bad);
void ReadSettings(const TableInfo& table, TableReader& reader, void* values, std::vector<BadCell>* bad);
void Note(std::string& problems, std::string_view table, const std::exception& error);
bool Register(const TableInfo& (*describe)());

template <class Row, class Key>
void Read(Rows<Row, Key>& rows, const TableInfo& table, TableReader reader, std::vector<BadCell>* bad) {
    rows.items.reserve(reader.Rows());  // so that none ever moves
    rows.byKey = Index<Row, Key>(reader.Rows());
    for (int i = 0; reader.NextRow(); ++i) {
        Row& row = rows.items.emplace_back();
        ReadRow(table, reader, i, &row, bad);
        if constexpr (requires { row.LoadCompleted(0); }) row.LoadCompleted(reader.Cells());
        if (rows.byKey.Add(&row)) continue;
        rows.items.pop_back();
        if (bad) bad->push_back({i, table.columns[0].name, "an earlier row has the same key"});
    }
}

template <class Row>
void Read(Settings<Row>& settings, const TableInfo& table, TableReader reader, std::vector<BadCell>* bad) {
    ReadSettings(table, reader, &settings.values, bad);
}

template <class Row>
void Link(std::string& problems) {
    auto run = [&](auto&& step) {
        try {
            step();
        } catch (const std::exception& error) {
            Note(problems, NameOf<Row>(), error);
        }
    };
    auto& storage = Service<typename Row::Storage>();
    if constexpr (requires { Row::LinkAll(); }) run([] { Row::LinkAll(); });
    if constexpr (requires { storage.items.front().Link(); }) {
        for (Row& row : storage.items) run([&] { row.Link(); });
    }
}

template <class Row>
TableInfo Describe() {
    using Storage = typename Row::Storage;
    static_assert(Record<Row>);
    const Row sample;
    std::span<const int> unread;
    if constexpr (requires { Row::Unread; }) unread = Row::Unread;
    return {
        .name = NameOf<Row>(),
        .isConfig = std::same_as<Storage, Settings<Row>>,
        .columns = ColumnsOf(TypeOf<Row>(), &sample, unread),
        .rewards = FindRewards(TypeOf<Row>()),
        .state = [] -> State& { return Service<Storage>().state; },
        .read =
            [](const TableInfo& table, std::string_view file, std::vector<BadCell>* bad) {
                Storage fresh;  // what is there stays when the file is broken
                Read(fresh, table, TableReader(file), bad);
                fresh.state = State::Read;
                Service<Storage>() = std::move(fresh);
            },
        .link = &Link<Row>,
        .rows =
            [] {
                std::vector<const void*> rows;
                if constexpr (requires { Row::Items(); })
                    for (const Row& row : Row::Items()) rows.push_back(&row);
                else
                    rows.push_back(&Row::Get());
                return rows;
            },
    };
}

}  // namespace table

#define REGISTER_TABLE(Row)                                   \
    const TableInfo& Row::Describe() {                        \
        static const TableInfo info = table::Describe<Row>(); \
        return info;                                          \
    }                                                         \
    [[maybe_unused]] static const bool Row##IsKnown = table::Register(Row::Describe)
