// Loads truncated, oversized and mutated copies of the game's table files. FUZZ_SECONDS extends the run.
#include <gtest/gtest.h>

#include "Data/RewardRoll.h"
#include "Data/TableInfo.h"
#include "Engine/Assets/Assets.h"
#include "Engine/TempFolder.h"
#include "Mutator.h"

namespace {

// Keeps the intact bytes of every table file in memory, so each test can damage a copy and load it
// through a folder of its own. A file that cannot be read makes value() throw, which fails the
// test before its body runs.
struct BadFiles : testing::Test {
    std::vector<std::string> files;  // In the order of AllTables().

    BadFiles() {
        MainLoop loop;
        Service<Assets>().AddContent();
        for (const TableInfo* table : AllTables())
            files.push_back(Service<Assets>().ReadFile(AddressOf(*table)).value());
    }
    static std::string AddressOf(const TableInfo& table) { return fmt::format("CacheBin/{}.bytes", table.name); }

    // Loads the tables with this folder overriding the game's content, and returns the error.
    static std::string Load(const TempFolder& folder) {
        MainLoop loop;
        // Added before the game's content so that its files take precedence; tables missing from
        // the folder still load from the content.
        Service<Assets>().AddRoot(folder.path);
        Service<Assets>().AddContent();
        try {
            TableSheetHelper::LoadTable();
            // An empty string means that every table loaded.
            return {};
        } catch (const std::runtime_error& error) {
            // Other exception types pass through and fail the test, since a bad file may only be
            // reported as a runtime_error.
            return error.what();
        }
    }
};

// Keeps the file's structure valid, so that the mutations reach the cell parsers.
std::string BendCells(const std::string& file, Mutator& mutator) {
    // Includes both ends of the 32-bit range, a number too large for 64 bits, and lists with empty
    // or surplus parts.
    static const std::vector<std::string> odd{"2147483647",
                                              "-2147483648",
                                              "99999999999999999999",
                                              "1e38",
                                              "nan",
                                              "1|2||-3",
                                              "<br>",
                                              "Rare,Epic",
                                              "TRUE",
                                              "[300,1000,1,1]",
                                              "[500,9,-1,2147483647,5,1]|1e9",
                                              "[400,0,2147483647]|0|[600,1,1]|-1",
                                              "[[,,]]",
                                              "\xE9\x87",
                                              "9999-12-31 23:59:59",
                                              "0000-00-00 00:00:00"};
    TableReader reader(file);
    TableWriter writer;
    // A cell is changed with a chance of 1 in this number. With 100 rows it is 401, so a table of
    // 8 columns gets about two changes. The leading 1 keeps the bound above zero for a table
    // without rows.
    size_t rarity = 1 + reader.Rows() * 4;
    while (reader.NextRow()) {
        std::vector<std::string> cells;
        while (std::ssize(cells) < reader.Cells()) {
            std::string& cell = cells.emplace_back(reader.NextCell());
            if (mutator.Below(rarity) > 0) continue;
            // Half of the chosen cells start from their own text and the others from an odd value;
            // both are then mutated further.
            cell = mutator.Mutate(mutator.Below(2) ? cell : odd[mutator.Below(odd.size())], odd);
        }
        writer.AddRow(cells);
    }
    return writer.Bytes();
}

// Rolls each reward in the loaded rows, since a damaged table that loads must also be usable. Rows
// are untyped here, so a reward is found by its column's type and read at that column's byte
// offset, which is valid only while the column list matches the row's real layout.
void RollAll(const TableInfo& table, int32_t seed) {
    for (const void* row : table.rows()) {
        for (const TableColumn& column : table.columns) {
            if (column.type != &TypeOf<Reward>()) continue;
            Rewards::GetReward({*reinterpret_cast<const Reward*>(static_cast<const char*>(row) + column.offset)}, seed);
        }
    }
}

}  // namespace

TEST_F(BadFiles, TruncatedFileFailsWithItsName) {
    for (size_t i = 0; i < files.size(); ++i) {
        TempFolder folder;
        std::string address = AddressOf(*AllTables()[i]);
        // One missing byte is the hardest truncation to notice, as everything before it is intact.
        folder.Write(address, files[i].substr(0, files[i].size() - 1));
        EXPECT_TRUE(Load(folder).starts_with(address + ": ")) << address;
    }
}

TEST_F(BadFiles, OversizedFileIsRejected) {
    TempFolder folder;
    // The first four bytes are the row count, low byte first. It has to be refused at row 0,
    // before memory is reserved for that many rows.
    folder.Write("CacheBin/Wave.bytes", std::string("\xFF\xFF\xFF\x7F") + "whatever follows");
    EXPECT_EQ(Load(folder), "CacheBin/Wave.bytes: row 0 of 2147483647: too many rows");

    // Replaces the previous contents, and creates the file that resize_file needs.
    folder.Write("CacheBin/Wave.bytes", "");
    // The first size is just past the limit. The second, 2^36, would become 0 if it were cut to 32
    // bits.
    for (uintmax_t size : {uintmax_t{TableReader::LargestFile} + 1, uintmax_t{1} << 36}) {
        std::filesystem::resize_file(folder.path / "CacheBin/Wave.bytes", size);  // A sparse file.
        std::string error = Load(folder);
        EXPECT_TRUE(error.starts_with("CacheBin/Wave.bytes: ") && error.ends_with("the file is too large")) << error;
    }
}

TEST_F(BadFiles, MutatedFileIsRejectedOrUsable) {
    MainLoop loop;
    Service<Assets>().AddContent();
    // All tables are loaded once, so that linking a single replaced table finds the others in
    // place.
    TableSheetHelper::LoadTable();
    int taken = 0, refused = 0;
    auto use = [&](const TableInfo& table, const std::string& file) {
        table.read(table, file, nullptr);
        std::string problems;
        // Every table is linked again because others may refer to rows that were just replaced.
        // The collected problems are ignored, so only an exception counts as a refusal.
        for (const TableInfo* other : AllTables()) other->link(problems);
    };
    PlaySeeds([&](Mutator& mutator) {
        for (size_t round = 0; round < files.size() * 10; ++round) {
            // Each table gets ten rounds in a row: rounds 20 to 29 use table 2. Odd rounds bend
            // cells and even ones mutate raw bytes.
            const TableInfo& table = *AllTables()[round / 10];
            const std::string& file = files[round / 10];
            try {
                use(table, round % 2 ? BendCells(file, mutator) : mutator.Mutate(file, files));
                // Inside the try, so a reward that throws a runtime_error when rolled counts as
                // refused.
                RollAll(table, static_cast<int32_t>(mutator.random()));
                ++taken;
            } catch (const std::runtime_error&) {
                ++refused;
            }
            // Restores the intact table, so damage does not carry over into the next round. It
            // stands outside the try because a failure here must fail the test.
            use(table, file);
        }
    });
    // Both outcomes must be common; otherwise the mutations would be too mild or too destructive
    // to test much.
    EXPECT_GT(taken, 100);
    EXPECT_GT(refused, 100);
    RecordProperty("files", taken + refused);
}
