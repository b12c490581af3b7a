/*
 * Turns table files into typed rows. ColumnsOf flattens a record's reflected fields into columns
 * with a cell position and a member offset, and ReadRow and ReadSettings use these to write parsed
 * cells straight into a record's memory. Tables register a describe function during static
 * initialization, and AllTables calls these functions on first use. LoadTable then reads each
 * table that is not yet loaded and links them all, while ReadEarly serves a table that is accessed
 * before that. The state in each table's storage tells both whether its rows are there.
 */
#include "Data/TableInfo.h"

#include <algorithm>
#include <chrono>

#include "Data/Reward.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Utf8.h"

using Kind = TypeInfo::Kind;

// ---- columns --------------------------------------------------------------------------------------------------------

static bool IsCell(const TypeInfo& type) {
    switch (type.kind) {
        case Kind::Bool:
        case Kind::Int:
        case Kind::Float:
        case Kind::Text:
        case Kind::Enum: return true;
        case Kind::Record: return type.parse;
        // A list of rewards gets no column, because GatherRewards fills it from the other columns
        // of the row.
        case Kind::List: return type.append && &type.item() != &TypeOf<Reward>() && IsCell(type.item());
        default: return false;
    }
}

// Positions count the file's cells, not the members: with `unread` = {2}, the first four columns
// get the positions 0, 1, 3 and 4. The sample serves only to turn member addresses into offsets,
// which then hold for every row of that type.
std::vector<TableColumn> table::ColumnsOf(const TypeInfo& row, const void* sample, std::span<const int> unread) {
    std::vector<TableColumn> columns;
    int position = 0;
    auto add = [&](std::string name, const void* member, const TypeInfo& type) {
        while (std::ranges::find(unread, position) != unread.end()) ++position;
        auto offset = static_cast<size_t>(static_cast<const char*>(member) - static_cast<const char*>(sample));
        columns.push_back({std::move(name), position++, offset, &type, ReaderOf(type)});
    };
    for (const FieldInfo& field : row.fields) {
        const TypeInfo& type = field.type();
        const void* member = field.In(sample);
        if (IsCell(type)) add(std::string(field.name), member, type);
        // Array elements are numbered from 1 in column names. An element that fits no cell is
        // spread over one column per member, as in "Parameters_1.Type".
        for (size_t i = 0; i < type.fixedCount; ++i) {
            const TypeInfo& item = type.item();
            std::string name = fmt::format("{}_{}", field.name, i + 1);
            if (IsCell(item))
                add(name, type.at(member, i), item);
            else
                for (const FieldInfo& part : item.fields)
                    add(fmt::format("{}.{}", name, part.name), part.In(type.at(member, i)), part.type());
        }
    }
    return columns;
}

// Only the first such member is found. As 0 stands for none, the list must not be the first member
// of a row.
size_t table::FindRewards(const TypeInfo& row) {
    auto it = std::ranges::find_if(
        row.fields, [](const FieldInfo& field) { return &field.type() == &TypeOf<std::vector<Reward>>(); });
    return it == row.fields.end() ? 0 : it->offset;
}

// ---- rows -----------------------------------------------------------------------------------------------------------

static void Refuse(const TableColumn& column, int index, std::string problem, std::vector<BadCell>* bad) {
    // Messages count rows from 1, whereas BadCell counts them from 0.
    if (!bad) throw std::runtime_error(fmt::format("row {}, {}: {}", index + 1, column.name, problem));
    bad->push_back({index, column.name, std::move(problem)});
}

static void NoteNonsense(const TableColumn& column, int index, std::string_view cell, std::vector<BadCell>& bad) {
    bad.push_back({index, column.name, fmt::format("\"{}\" is no {}", cell, column.type->name)});
}

// A reader can fail in two ways. If it returns false, the cell is noted when there is a list and
// otherwise passed over silently. If it throws, Refuse either lists the problem or throws again
// with the row and column added, which ends the load.
[[gnu::always_inline]] inline static void ReadColumn(const TableColumn& column, std::string_view cell, int index,
                                                     void* row, std::vector<BadCell>* bad) {
    if (cell.empty()) return;  // The member keeps its zero value.
    try {
        bool readable = column.read(cell, *column.type, static_cast<char*>(row) + column.offset);
        if (!readable && bad) NoteNonsense(column, index, cell, *bad);
    } catch (const std::exception& error) {
        Refuse(column, index, error.what(), bad);
    }
}

// Must run after the row's columns are read. The list receives copies in column order, so later
// changes to the reward members, for instance in LoadCompleted, do not reach it.
static void GatherRewards(const TableInfo& table, void* row) {
    const TypeInfo* type = &TypeOf<Reward>();
    auto rewardIn = [&](const TableColumn& column) -> const Reward* {
        auto* reward = reinterpret_cast<const Reward*>(static_cast<char*>(row) + column.offset);
        return column.type == type && *reward ? reward : nullptr;
    };
    auto& rewards = *reinterpret_cast<std::vector<Reward>*>(static_cast<char*>(row) + table.rewards);
    rewards.reserve(static_cast<size_t>(std::ranges::count_if(table.columns, rewardIn)));
    for (const TableColumn& column : table.columns) {
        if (const Reward* reward = rewardIn(column)) rewards.push_back(*reward);
    }
}

void table::ReadRow(const TableInfo& table, TableReader& reader, int index, void* row, std::vector<BadCell>* bad) {
    // Only a row without any cells is refused here. A row that is merely short reads as empty
    // cells at its end, and those members keep their defaults.
    if (!reader.Cells()) throw std::runtime_error(fmt::format("row {} has no key", index + 1));
    int position = 0;
    for (const TableColumn& column : table.columns) {
        // Drops the cells that no member takes, to keep the reader in step with the column
        // positions.
        for (; position < column.position; ++position) reader.NextCell();
        ReadColumn(column, reader.NextCell(), index, row, bad);
        ++position;
    }
    if (table.rewards) GatherRewards(table, row);
}

// One row per value. The first two cells, type and name, are ignored.
void table::ReadSettings(const TableInfo& table, TableReader& reader, void* values, std::vector<BadCell>* bad) {
    auto column = table.columns.begin();
    // The column is tested first, so that no row is consumed once all settings are filled. If the
    // file ends early, the remaining settings keep their defaults.
    for (int row = 0; column != table.columns.end() && reader.NextRow(); ++row) {
        if (row < column->position) continue;
        reader.NextCell();
        reader.NextCell();
        ReadColumn(*column++, reader.NextCell(), row, values, bad);
    }
    while (reader.NextRow()) {
    }  // Validates the rest of the file.
}

// ---- all tables -----------------------------------------------------------------------------------------------------

static std::vector<const TableInfo& (*)()>& Registered() {
    // Registration runs from static initializers in several .cpp files, whose order is not
    // defined. A local static exists from the first call on, whichever file comes first.
    static std::vector<const TableInfo& (*)()> all;
    return all;
}

// Only stores the function, as other statics may not be ready yet. The result exists so that a
// static variable's initializer can make the call.
bool table::Register(const TableInfo& (*describe)()) {
    Registered().push_back(describe);
    return true;
}

// The list is built once, on the first call. A table that registers after that would be missing,
// so this must not be called during static initialization.
std::span<const TableInfo* const> AllTables() {
    static const auto all = [] {
        std::vector<const TableInfo*> tables;
        for (auto describe : Registered()) tables.push_back(&describe());
        std::ranges::sort(tables, {}, [](const TableInfo* info) { return Utf8::Lower(info->name); });
        return tables;
    }();
    return all;
}

// The name must match exactly, although the sorting ignores case.
const TableInfo* FindTable(std::string_view name) {
    auto it = std::ranges::find(AllTables(), name, &TableInfo::name);
    return it == AllTables().end() ? nullptr : *it;
}

// ---- loading --------------------------------------------------------------------------------------------------------

namespace {

class Watch {
  public:
    float Seconds() const { return std::chrono::duration<float>(std::chrono::steady_clock::now() - start).count(); }

  private:
    std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
};

// Set only after linking has succeeded, so LoadTable can be called again after a failure. It then
// keeps the tables that were already read, but links all of them again.
struct Loading {
    bool done = false;
};

}  // namespace

// Passes no list for bad cells, so a cell whose reader throws fails the whole table. Errors from
// parsing get the file's address in front; a missing file ends in the last throw.
static void ReadTable(const TableInfo& table) {
    std::string address = fmt::format("CacheBin/{}.bytes", table.name);
    try {
        if (auto file = Service<Assets>().ReadFile(address)) {
            // The rules rely on there being something to choose from.
            if (TableReader(*file).Rows() == 0) throw std::runtime_error("it has no rows");
            return table.read(table, *file, nullptr);
        }
    } catch (const std::exception& error) {
        throw std::runtime_error(fmt::format("{}: {}", address, error.what()));
    }
    throw std::runtime_error(fmt::format("Failed to load addressable asset at {}", table.name));
}

// Texts are needed before the loader runs. Some screens read tables every frame, so a failed load is not retried.
void table::ReadEarly(const TableInfo& table) {
    if (table.state() == State::Unread) {
        // Marked before reading, so that an access to the same table during the read does not
        // start another one. A successful read replaces the whole storage, including this state.
        table.state() = State::Broken;
        Log::Guard("tables", [&] { ReadTable(table); });
    }
    // A keyed table that failed to load acts as an empty one, where Get returns null. Settings
    // have no such empty form to return, so they throw on each access.
    if (table.isConfig && table.state() != State::Read)
        throw std::runtime_error(fmt::format("the settings table {} is not loaded", table.name));
}

void table::Note(std::string& problems, std::string_view table, const std::exception& error) {
    problems += fmt::format("{}/{}\n", table, error.what());
}

void TableSheetHelper::LoadTable() {
    if (Service<Loading>().done) return;  // Reloading would invalidate pointers to rows.
    Watch reading;
    for (const TableInfo* info : AllTables()) {
        // Tables that ReadEarly has loaded are kept, since reading them again would replace rows
        // that others may already point to.
        if (info->state() != table::State::Read) ReadTable(*info);
    }
    Log::Info("表csv : {}", reading.Seconds());

    Watch linking;
    std::string problems;
    // Linking needs a second pass because rows may point into any other table. Problems are
    // gathered across all tables, so that one failure reports them together.
    for (const TableInfo* info : AllTables()) info->link(problems);
    if (!problems.empty()) throw std::runtime_error("表验证错误 : " + problems);
    Log::Info("表 Initialize : {}", linking.Seconds());
    Service<Loading>().done = true;
}
