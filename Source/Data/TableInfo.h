// Table metadata for the loader, the sheet tool and the content rules. Included by each .cpp that registers a table.
//
// A row's members are its columns, in order of declaration:
//   - Any member that a cell can hold. An array takes a column per element, an array of records one per member.
//   - Pointers to other rows are no columns. Once all tables are loaded, static void LinkAll() runs once, then
//     void Link() for each row. An exception from either stops the start-up or the build.
//   - A std::vector<Reward> is no column: it collects the row's non-empty reward columns.
// void LoadCompleted(int cells) runs right after a row is read, with the number of cells in the file.
// static constexpr int Unread[] = {2, 15}; lists the file's columns that have no member.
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
    int position = 0;  // The cell index; for settings, the row index.
    size_t offset = 0;
    const TypeInfo* type = nullptr;
    CellReader read = nullptr;
};

struct BadCell {
    int row = 0;  // From 0.
    std::string column, problem;
};

struct TableInfo {
    std::string_view name;  // Also the name of its class, file and sheet.
    bool isConfig = false;
    std::vector<TableColumn> columns;
    size_t rewards = 0;  // The offset of the collected rewards; 0 for none.

    table::State& (*state)() = nullptr;
    // Parses a file. Without `bad`, unparsable cells become 0 or throw. With it, they and duplicate keys are listed
    // there.
    void (*read)(const TableInfo&, std::string_view file, std::vector<BadCell>* bad) = nullptr;
    void (*link)(std::string& problems) = nullptr;  // Appends one line per problem.
    std::vector<const void*> (*rows)() = nullptr;
};

std::span<const TableInfo* const> AllTables();  // Sorted by name.
const TableInfo* FindTable(std::string_view name);

namespace TableSheetHelper {
// Loads all tables and links their rows; later calls do nothing. Throws if a table is missing or invalid.
void LoadTable();
}  // namespace TableSheetHelper

// ---- implementation of REGISTER_TABLE -------------------------------------------------------------------------------

namespace table {

std::vector<TableColumn> ColumnsOf(const TypeInfo& row, const void* sample, std::span<const int> unread);
size_t FindRewards(const TypeInfo& row);
void ReadRow(const TableInfo& table, TableReader& reader, int index, void* row, std::vector<BadCell>* bad);
void ReadSettings(const TableInfo& table, TableReader& reader, void* values, std::vector<BadCell>* bad);
void Note(std::string& problems, std::string_view table, const std::exception& error);
bool Register(const TableInfo& (*describe)());

template <class Row, class Key>
void Read(Rows<Row, Key>& rows, const TableInfo& table, TableReader reader, std::vector<BadCell>* bad) {
    rows.items.reserve(reader.Rows());  // Rows must never move.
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
                Storage fresh;  // A corrupt file leaves the loaded rows alone.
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
