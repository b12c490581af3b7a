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

constexpr int RowCount = 200;  // in each table, so that any number up to it names a row

std::string CellFor(const TypeInfo& type, int number) {
    using Kind = TypeInfo::Kind;
    switch (type.kind) {
        case Kind::Bool: return number % 2 ? "true" : "false";
        case Kind::Int: return std::to_string(number);
        case Kind::Float: return fmt::format("{}.25", number);
        case Kind::Text: return fmt::format("名字_{}", number);
        case Kind::Enum:
            return std::string(
                type.enumeration()->values[static_cast<size_t>(number) % type.enumeration()->values.size()].second);
        case Kind::List: return CellFor(type.item(), number) + "|" + CellFor(type.item(), RowCount + 1 - number);
        default: return &type == &TypeOf<DateTime>() ? "2024-02-29 08:05:00" : "[101,1,5]";
    }
}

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

// The same rows in both forms: CacheBin/NAME.bytes, and NAME.json as a list of objects.
fs::path WriteContent() {
    fs::path folder = fs::temp_directory_path() / "tumblewarden-benchmark";
    fs::create_directories(folder / "CacheBin");
    std::mt19937 random(1);
    for (const TableInfo* info : AllTables()) {
        TableWriter writer;
        nlohmann::json json;
        auto cell = [&](const TableColumn& column, int row) {
            if (column.type == &TypeOf<Reward>() && !column.name.ends_with('1'))
                return std::string();  // few rows give more than one
            return CellFor(*column.type,
                           &column == &info->columns[0] ? row : 1 + static_cast<int>(random() % RowCount));
        };
        for (int row = 1; row <= (info->isConfig ? 1 : RowCount); ++row) {
            std::vector<std::string> cells(static_cast<size_t>(info->columns.back().position) + 1);
            auto& object = json.emplace_back();
            for (const TableColumn& column : info->columns) {
                std::string text = cell(column, row);
                if (info->isConfig) writer.AddRow(std::vector<std::string>{"", column.name, text});
                auto number = nlohmann::json::parse(text, nullptr, false);
                object[column.name] = number.is_number() || number.is_boolean() ? number : nlohmann::json(text);
                cells[static_cast<size_t>(column.position)] = std::move(text);
            }
            if (!info->isConfig) writer.AddRow(cells);
        }
        std::ofstream(folder / "CacheBin" / fmt::format("{}.bytes", info->name)) << writer.Bytes();
        std::ofstream(folder / fmt::format("{}.json", info->name)) << json;
    }
    return folder;
}

}  // namespace

BENCHMARK_RATIO("all tables from disk, against the same rows as JSON", 0.2) {
    fs::path folder = WriteContent();
    Service<Assets>().AddRoot(folder);
    return {[] {
                std::string problems;
                for (const TableInfo* info : AllTables())
                    info->read(*info, *Service<Assets>().ReadFile(fmt::format("CacheBin/{}.bytes", info->name)),
                               nullptr);
                for (const TableInfo* info : AllTables()) info->link(problems);
                if (!problems.empty()) std::abort();
            },
            [=] {
                for (const TableInfo* info : AllTables()) {
                    std::ifstream file(folder / fmt::format("{}.json", info->name));
                    auto json = nlohmann::json::parse(file);
                    auto rows = info->rows();  // into those that are there, so it needs no new ones
                    for (size_t i = 0; i < rows.size(); ++i) {
                        char* row = static_cast<char*>(const_cast<void*>(rows[i]));
                        for (const TableColumn& column : info->columns)
                            Store(json[i].at(column.name), *column.type, row + column.offset);
                    }
                }
            }};
}

// What one would write instead, in some .cpp, to reach them from everywhere.
[[gnu::noinline]] static std::unordered_map<int, Table::Monster>& Monsters() {
    static std::unordered_map<int, Table::Monster> all;
    return all;
}

BENCHMARK_RATIO("a million rows by key, against std::unordered_map", 1.2) {
    std::string sheet = "Id\n";
    for (int i = 0; i < 500; ++i) sheet += fmt::format("{}\n", 1000 + i * 7);
    UseSheet("Monster", sheet);
    for (const Table::Monster& monster : Table::Monster::Items()) Monsters().emplace(monster.Id, monster);
    auto search = [](auto find) {
        int64_t sum = 0;
        for (int i = 0; i < 1'000'000; ++i) sum += find(1000 + i % 500 * 7)->Id;
        if (!sum) std::abort();
    };
    return {[=] { search([](int id) { return Table::Monster::Get(id); }); },
            [=] { search([](int id) { return &Monsters().find(id)->second; }); }};
}

BENCHMARK_RATIO("a million numbers of Well512, against std::mt19937", 1.5) {
    auto draw = [](auto next) {
        uint32_t sum = 0;
        for (int i = 0; i < 1'000'000; ++i) sum += static_cast<uint32_t>(next());
        if (!sum) std::abort();
    };
    return {[=] { draw([random = Well512(1)] mutable { return random.Next(); }); }, [=] { draw(std::mt19937(1)); }};
}
