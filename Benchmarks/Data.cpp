// Content tables and seeded rolls.
#include <filesystem>
#include <fstream>
#include <nlohmann/json.hpp>
#include <random>

#include "Benchmark.h"
#include "Data/Cell.h"
#include "Data/Reward.h"
#include "Data/Tables/Monsters.h"
#include "Data/Well512.h"
#include "Engine/Assets/Assets.h"
#include "Engine/DateTime.h"
#include "Sheets/Sheets.h"

namespace fs = std::filesystem;

namespace {

// Writes a JSON value into a row's member, given its type and address. Integers are tested before
// numbers because is_number() is true for both. What is left must be a string, which is read as a
// cell; any other kind throws.
void Store(const nlohmann::json& value, const TypeInfo& type, void* member) {
    if (value.is_boolean())
        *static_cast<bool*>(member) = value.get<bool>();
    else if (value.is_number_integer())
        type.StoreInt(member, value.get<int64_t>());
    else if (value.is_number())
        type.StoreFloat(member, value.get<double>());
    else
        ReadCell(value.get_ref<const std::string&>(), type, member);
}

// The baseline format: one JSON file per table, holding a list of objects without their empty cells. `keys` is a binary
// table with the key column only, which is used to allocate the rows.
struct JsonTable {
    const TableInfo* info;
    fs::path file;
    std::string keys;
};

// Converts each binary table into a JSON file and a key table, once, while the comparison is
// prepared. An ordinary table becomes one object per row. In a config table each row holds one
// column, so the whole table becomes a single object.
std::vector<JsonTable> WriteJson() {
    fs::path folder = fs::temp_directory_path() / "tumblewarden-benchmark";
    fs::create_directories(folder);
    std::vector<JsonTable> tables;
    for (const TableInfo* info : AllTables()) {
        std::string file = *Service<Assets>().ReadFile(fmt::format("CacheBin/{}.bytes", info->name));
        TableReader reader(file);
        TableWriter keys;
        auto json = nlohmann::json::array();
        for (int row = 0; reader.NextRow(); ++row) {
            // A config table gets its object on the first row, and the later rows add members to
            // it.
            if (row == 0 || !info->isConfig) json.push_back(nlohmann::json::object());
            for (int cell = 0; cell < reader.Cells(); ++cell) {
                std::string text(reader.NextCell());
                if (cell == 0) keys.AddRow(std::array{text});
                // The column is found by its place across the table, or down it for a config
                // table: there, the cells of row 3 belong to the column at position 3.
                int position = info->isConfig ? row : cell;
                auto column = std::ranges::find(info->columns, position, &TableColumn::position);
                // Empty cells are left out, as are cells without a known column. In a config table
                // the values start at the third cell.
                if (text.empty() || column == info->columns.end() || (info->isConfig && cell < 2)) continue;
                using enum TypeInfo::Kind;
                TypeInfo::Kind kind = column->type->kind;
                bool bare = kind == Int || kind == Float || kind == Bool;
                // The text 12 becomes a number in an Int column but stays a string in a column of
                // another kind, which Store() then passes to ReadCell().
                json.back()[column->name] = bare ? nlohmann::json::parse(text) : nlohmann::json(text);
            }
        }
        tables.push_back({info, folder / fmt::format("{}.json", info->name), keys.Bytes()});
        // The temporary stream closes at the end of this statement, so the file is complete before
        // it is read.
        std::ofstream(tables.back().file) << json;
    }
    return tables;
}

// Called by both sides once all tables are read. A reported problem ends the process, so that no
// time is printed for broken tables.
void Link() {
    std::string problems;
    for (const TableInfo* info : AllTables()) info->link(problems);
    if (!problems.empty()) std::abort();
}

}  // namespace

BENCHMARK_RATIO("the game's tables from disk, against the same as JSON", 0.2) {
    Service<Assets>().AddContent();
    return {[] {
                for (const TableInfo* info : AllTables())
                    info->read(*info, *Service<Assets>().ReadFile(fmt::format("CacheBin/{}.bytes", info->name)),
                               nullptr);
                Link();
            },
            [tables = WriteJson()] {
                for (const auto& [info, path, keys] : tables) {
                    std::ifstream file(path);
                    auto json = nlohmann::json::parse(file);
                    // Allocates the rows from their keys, so it must come before rows() and before
                    // the members are filled in.
                    info->read(*info, keys, nullptr);
                    auto rows = info->rows();
                    for (size_t i = 0; i < rows.size(); ++i) {
                        // The rows are handed out as const. As char*, the address can be moved by
                        // a column's offset in bytes.
                        char* row = static_cast<char*>(const_cast<void*>(rows[i]));
                        for (const TableColumn& column : info->columns) {
                            // A column that is absent had an empty cell, and its member is left as
                            // it is.
                            auto value = json[i].find(column.name);
                            if (value != json[i].end()) Store(*value, *column.type, row + column.offset);
                        }
                    }
                }
                Link();
            },
            [none = TableWriter().Bytes()] {  // A real start has no old rows to free, so this stays outside the timing.
                for (const TableInfo* info : AllTables()) info->read(*info, none, nullptr);
            }};
}

// The baseline: a global map behind an accessor in another translation unit.
[[gnu::noinline]] static std::unordered_map<int, Table::Monster>& Monsters() {
    static std::unordered_map<int, Table::Monster> all;
    return all;
}

BENCHMARK_RATIO("a million rows by key, against std::unordered_map", 1.2) {
    std::string sheet = "Id\n";
    // 500 keys with gaps, from 1000 to 4493 in steps of 7.
    for (int i = 0; i < 500; ++i) sheet += fmt::format("{}\n", 1000 + i * 7);
    UseSheet("Monster", sheet);
    for (const Table::Monster& monster : Table::Monster::Items()) Monsters().emplace(monster.Id, monster);
    auto search = [](auto find) {
        int64_t sum = 0;
        // The remainder is taken first, so i = 501 asks for 1007. Each key exists, which both
        // sides need because the result is used without a check.
        for (int i = 0; i < 1'000'000; ++i) sum += find(1000 + i % 500 * 7)->Id;
        // Uses the sum, so that the compiler can't drop the loop. It isn't zero, as the ids are
        // positive.
        if (!sum) std::abort();
    };
    return {[=] { search([](int id) { return Table::Monster::Get(id); }); },
            [=] { search([](int id) { return &Monsters().find(id)->second; }); }};
}

BENCHMARK_RATIO("a million numbers of Well512, against std::mt19937", 1.5) {
    auto draw = [](auto next) {
        uint32_t sum = 0;
        // The sum may wrap around, which is well defined for unsigned numbers.
        for (int i = 0; i < 1'000'000; ++i) sum += static_cast<uint32_t>(next());
        if (!sum) std::abort();
    };
    // Each run makes its generator anew from seed 1, so all runs of a side draw the same numbers.
    return {[=] { draw([random = Well512(1)] mutable { return random.Next(); }); }, [=] { draw(std::mt19937(1)); }};
}
