/*
 * Feeds tables, single cells and JSON resources to the data layer and checks what comes out, both
 * for good input and for damaged files. Most tests build the bytes of a table in memory with
 * TableWriter and hand them to the read function of a TableInfo; others put files into a temporary
 * folder that is registered as a root of Assets. Each test that touches loaded rows creates a
 * MainLoop first, and rows loaded under an earlier one are expected to be gone. A table read
 * replaces the rows only if the whole file is good, so several tests load twice and look at what
 * is left.
 */
#include <gtest/gtest.h>

#include <random>

#include "Data/Cell.h"
#include "Data/ResourceTable.h"
#include "Data/TableConfig.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Monsters.h"
#include "Engine/Assets/Assets.h"
#include "Engine/TempFolder.h"
#include "Sheets/Sheets.h"

using namespace std::literals;

// The type's name selects the file, DataTables/Configs/ServerConfig.json, and the member's name is
// the key looked up in it, so renaming either one breaks the test of TableConfig.
struct ServerConfig {
    std::map<std::string, std::string> addressDict;
};

// Rows come from the folder DataTables/Emote, which is named like this type. A key that the JSON
// leaves out keeps the default given here.
struct Emote {
    int Id = 0;
    std::string Sound;
};

struct Everything {  // One column of each type.
    KEYED_TABLE(Everything, std::string);
    // Zero-based positions of cells that belong to no member. Sample() has the text "unread" at 1
    // and 4, so Whole is cell 2, Long is cell 3 and Ratio is cell 5.
    static constexpr int Unread[] = {1, 4};

    struct Pair {
        EUnitGradeType Grade{};
        std::vector<float> Values;
    };
    std::string Id;
    int Whole = 0;
    int64_t Long = 0;
    float Ratio = 0;
    bool Truth = false;
    std::vector<std::string> Names;
    // Takes four cells in a row, 8 to 11: grade and values of the first pair, then those of the
    // second.
    std::array<Pair, 2> Pairs;
    DateTime Moment;
    Reward Reward_1, Reward_2, Reward_3;
    // Has no cell of its own: it collects those of the numbered rewards that are not empty. In
    // Sample() only cell 14, which is Reward_2, is filled, so one reward ends up here.
    std::vector<Reward> Rewards;
    const Everything* Next = nullptr;
};
const TableInfo& Everything::Describe() {
    // Built on the first call and kept, so every caller gets a reference to the same description.
    static const TableInfo info = table::Describe<Everything>();
    return info;
}

namespace {

std::string Written(const std::vector<std::vector<std::string>>& rows) {
    TableWriter writer;
    for (const auto& row : rows) writer.AddRow(row);
    return writer.Bytes();
}

// Three rows for three cases: one with more cells than the table has columns, one that stops after
// its third cell, and one that repeats the key "a" with 8 in place of -5 to show which of the two
// is kept.
std::string Sample() {
    std::string large(200, 'x');
    return Written({{"a", "unread", "-5", "9000000000", "unread", "0.5", "true", "金| b |" + large, "Epic", "1|2.5", "",
                     "", "2024-02-29 08:05:00", "", "[101,1,1]", "", "more than there are columns"},
                    {"b", "", "7"},
                    {"a", "", "8"}});
}

}  // namespace

TEST(Table, ReadsEveryKindOfCell) {
    MainLoop loop;
    const TableInfo& info = Everything::Describe();
    // Read stops after the last row that the file announces, so bytes behind the table do no harm.
    info.read(info, Sample() + "whatever follows", nullptr);

    ASSERT_EQ(Everything::Items().size(), 2u);  // The first row with a key wins.
    const Everything& a = *Everything::Get("a");
    // Get returns the address of the row inside Items, not of a copy.
    EXPECT_EQ(&a, &Everything::Items()[0]);
    EXPECT_EQ(a.Whole, -5);
    // Too large for 32 bits, so this fails if the column is ever parsed as an int.
    EXPECT_EQ(a.Long, 9'000'000'000);
    EXPECT_EQ(a.Ratio, 0.5f);
    EXPECT_TRUE(a.Truth);
    ASSERT_EQ(a.Names.size(), 3u);
    EXPECT_EQ(a.Names[0] + a.Names[1], "金b");
    EXPECT_EQ(a.Names[2].size(), 200u);
    EXPECT_EQ(a.Pairs[0].Grade, EUnitGradeType::Epic);
    EXPECT_EQ(a.Pairs[0].Values, (std::vector{1.0f, 2.5f}));
    EXPECT_EQ(a.Moment, DateTime::Of(2024, 2, 29, 8, 5));
    EXPECT_FALSE(a.Reward_1);
    ASSERT_EQ(a.Rewards.size(), 1u);
    EXPECT_EQ(a.Rewards[0], a.Reward_2);
    EXPECT_EQ(Everything::Get("b")->Whole, 7);  // a short row ends in empty cells
    EXPECT_EQ(Everything::Get("c"), nullptr);
}

// Each broken file is read over the two rows of Sample(). The last one is well formed as a file,
// but its cell 6 belongs to Truth and "yes" is no bool, so an error found while parsing cells must
// leave the old rows in place as well.
TEST(Table, CorruptFileKeepsTheLoadedRows) {
    MainLoop loop;
    const TableInfo& info = Everything::Describe();
    info.read(info, Sample(), nullptr);
    const std::string broken[] = {
        "",
        "\1\0\0"s,
        "\xFF\xFF\xFF\xFF"s,
        "\xFF\xFF\xFF\x7F"s,
        "\1\0\0\0\xFF\xFF"s,
        "\1\0\0\0\0\0"s,
        "\1\0\0\0\1\0\xFF\xFF\xFF\xFF\x0F"s,
        "\1\0\0\0\1\0\x80\x80\x80\x80\x80\x01"s,
        Sample().substr(0, 100),
        Written({{"a", "", "", "", "", "", "yes"}}),
    };
    for (const std::string& file : broken) EXPECT_THROW(info.read(info, file, nullptr), std::runtime_error);
    EXPECT_EQ(Everything::Items().size(), 2u);
}

TEST(Table, SurvivesAnyFile) {
    MainLoop loop;
    const TableInfo& info = Everything::Describe();
    const std::string sample = Sample();
    // The fixed seed produces the same 20,000 files on each run, so a failure can be repeated.
    std::mt19937 random(1);
    int read = 0;
    for (int round = 0; round < 20'000; ++round) {
        // About one file in eight is cut at a random length, possibly to nothing; the loop below
        // skips an empty file because a remainder by zero is undefined.
        std::string file = sample.substr(0, random() % 8 ? sample.size() : random() % sample.size());
        for (size_t changes = random() % 6; changes && !file.empty(); --changes) {
            size_t at = random() % file.size();
            // Half of the changes write a random byte. The others pick one of the 20 characters
            // that mean something inside cells, which reach the cell parsers more often than
            // random bytes do.
            if (random() % 2)
                file[at] = static_cast<char>(random());
            else
                file[at] = "|,[]<br>-.0123456789"[random() % 20];
        }
        // Only std::runtime_error is an acceptable refusal; an exception of another type leaves
        // the loop and fails the test.
        try {
            info.read(info, file, nullptr);
            ++read;
        } catch (const std::runtime_error&) {
        }
    }
    // Guards the test itself: if nearly all files were refused early, the parsing of cells would
    // hardly be exercised.
    EXPECT_GT(read, 1000);
}

TEST(Table, AcceptsLooselyWrittenCells) {
    // Commas, outer spaces and a trailing <br> are dropped, so "1,000" gives 1000. What then is no
    // whole number, or doesn't fit into an int like 3000000000, gives 0 and not an error.
    const std::pair<const char*, int> wholes[] = {
        {"1,000", 1000},   {" 42 ", 42},   {"+7", 7}, {"-7", -7}, {"1.5", 0},
        {"3000000000", 0}, {"12<br>", 12}, {"", 0},   {"x", 0},
    };
    for (auto [cell, value] : wholes) EXPECT_EQ(ParseCell<int>(cell), value) << cell;
    // The comma is a separator of thousands here too, so "1,5" is 15 and not one and a half.
    // Values that are not finite as a float give 0.
    const std::pair<const char*, float> floats[] = {{"0.25", 0.25f}, {".5", 0.5f}, {"5.", 5},  {"1e3", 1000},
                                                    {"1,5", 15},     {"abc", 0},   {"nan", 0}, {"1e99", 0}};
    for (auto [cell, value] : floats) EXPECT_EQ(ParseCell<float>(cell), value) << cell;
    // Names are matched with their exact case, while digits are taken as the number itself.
    // Several names with commas between them become one value.
    const std::pair<const char*, int> grades[] = {{"Rare", 1}, {" Rare ", 1}, {"1", 1}, {"rare", 0},
                                                  {"7", 7},    {"None", -1},  {"", 0},  {"Rare,Epic", 3}};
    for (auto [cell, value] : grades) EXPECT_EQ(static_cast<int>(ParseCell<EUnitGradeType>(cell)), value) << cell;

    // Bools are stricter than numbers: the case doesn't matter and an empty cell is false, but a
    // leading space or a digit throws.
    EXPECT_TRUE(ParseCell<bool>("TRUE"));
    EXPECT_FALSE(ParseCell<bool>("False") || ParseCell<bool>(""));
    for (const char* cell : {" true", "1", "yes"}) EXPECT_THROW(ParseCell<bool>(cell), std::runtime_error) << cell;

    EXPECT_EQ(SafeInt2Enum<EWaveGroup>(2), EWaveGroup::Hard);
    EXPECT_THROW(SafeInt2Enum<EWaveGroup>(0), std::out_of_range);

    EXPECT_EQ(ParseCell<std::string>(" a b "), "a b");
    // A byte that is not valid UTF-8 becomes the replacement character. The <br> stays in a text,
    // although numbers lose it.
    EXPECT_EQ(ParseCell<std::string>("x<br>y\xFF"), "x<br>y\uFFFD");
    EXPECT_EQ(ParseCell<DateTime>("2021-03-01 08:05:00"), DateTime::Of(2021, 3, 1, 8, 5));
    // Digits may not be missing, the time is required and the day must exist; otherwise the cell
    // gives the default DateTime without throwing.
    for (const char* cell : {"2021-3-1 8:05:00", "2021-03-01", "2021-02-30 00:00:00"})
        EXPECT_EQ(ParseCell<DateTime>(cell), DateTime()) << cell;

    // An empty piece between two bars is left out, but one that holds a space counts as an
    // element, here 0 for an int and "" for a string.
    EXPECT_EQ(ParseCell<std::vector<int>>("1||2| |3"), (std::vector{1, 2, 0, 3}));
    EXPECT_EQ(ParseCell<std::vector<std::string>>("a| |c"), (std::vector<std::string>{"a", "", "c"}));
    EXPECT_TRUE(ParseCell<std::vector<int>>("").empty());
}

// The number of cells per row, or of values (v). Table files may come from other tools, so no column may move.
TEST(Table, ColumnCountsMatchTheFileFormat) {
    std::string shapes;
    // Positions start at 0, hence the plus one. The expected text also pins the order in which
    // AllTables lists the tables.
    for (const TableInfo* info : AllTables())
        shapes += fmt::format("{} {}{}, ", info->name, info->columns.back().position + 1, info->isConfig ? "v" : "");
    EXPECT_EQ(
        shapes,
        "AchievementQuest 9, AIConfig 5v, AIName 1, BanWord 1, BonusMonster 8, Box 9, ChallengeMonster 13, "
        "ChargeItem 4, ConfigVer 1v, CostConfig 6v, DailyLuck 6, DailyQuest 7, DailyQuestReward 5, GameConfig 56v, "
        "GameLiveQuest 10, HiddenProfile 5, HuntMonster 8, InviteReward 3, Item 8, MailFormat 5, MatchingConfig 10v, "
        "Mission 11, MissionConfig 2v, Monster 15, MythicalUnit 23, NicknameConfig 2v, PlayerRequest 3, PlayerUnit 41, "
        "PlayerUnitAbility 22, Profile 8, ProfileFrame 6, Recruit 5, Relic 14, RelicConfig 2v, ReviewConfig 1v, "
        "RewardMonsterConfig 9v, Schedule 5, ShareQuest 4, Shop 4, ShopConfig 26v, ShopProduct 31, ShopSubscribe 7, "
        "ShopTrigger 17, Skill 39, Skill_5010_Ability 6, Skill_5012_Ability 9, SocialQuest 6, StaminaConfig 3v, "
        "Text 6, Tutorial 10, TutorialConfig 1v, TutorialStep 4, UnitConfig 12v, UnitSell 4, UnitSkin 17, "
        "UserConfig 7v, UserLevel 6, Wave 19, WaveClearReward 3, WaveGroup 13, WavePass 5, WavePassConfig 6v, "
        "WaveReward 5, WaveRewardItem 3, WaveRoad 5, ");
}

TEST(Table, IsReadOnceFromItsFile) {
    MainLoop loop;
    TempFolder folder;
    Service<Assets>().AddRoot(folder.path);
    // The loader wants a file for every table, so each gets a minimal one before single files are
    // replaced.
    for (const TableInfo* info : AllTables())
        folder.Write(fmt::format("CacheBin/{}.bytes", info->name), Written({{"1"}}));
    folder.Write("CacheBin/Monster.bytes", Written({{"1", "wolf"}}));
    folder.Write("CacheBin/Item.bytes", Written({{"1", "x"}}));

    // Get reads the table on demand. The address is kept to prove at the end that LoadTable did
    // not read this table again.
    const Table::Monster* early = Table::Monster::Get(1);  // Before the loader has run.
    ASSERT_TRUE(early);
    // The "x" stands in the column HasSubId, which is a bool. Get reports the unreadable table as
    // a missing row, whereas LoadTable below throws.
    EXPECT_EQ(Table::Item::Get(1), nullptr);
    const std::pair<std::string, std::string_view> bad[] = {{Written({{"1", "x"}}), "row 1, HasSubId: "},
                                                            {Written({}), "it has no rows"}};
    for (const auto& [file, problem] : bad) {
        folder.Write("CacheBin/Item.bytes", file);
        try {
            // A failed table is not remembered as loaded, so every call reads Item.bytes again and
            // meets the new content.
            TableSheetHelper::LoadTable();
            ADD_FAILURE();
        } catch (const std::runtime_error& error) {
            EXPECT_TRUE(std::string_view(error.what()).starts_with(fmt::format("CacheBin/Item.bytes: {}", problem)))
                << error.what();
        }
    }

    // With Item repaired, ShopConfig is the one remaining reason to throw.
    folder.Write("CacheBin/Item.bytes", Written({{"1"}}));
    folder.Write("CacheBin/ShopConfig.bytes", std::string(100, '\0'));  // A power cut can leave such a file.
    EXPECT_THROW(TableSheetHelper::LoadTable(), std::runtime_error);

    folder.Write("CacheBin/ShopConfig.bytes", Written({{"1"}}));
    TableSheetHelper::LoadTable();
    EXPECT_TRUE(Table::Item::Get(1));
    EXPECT_EQ(Table::Monster::Get(1), early);  // Pointers to rows stay valid.
    // The file's only row has a single cell, and the setting still reads as empty text instead of
    // failing.
    EXPECT_EQ(Table::ConfigVer::Get().Version, "");
}

TEST(Table, MarksAMissingText) {
    MainLoop loop;
    const TableInfo& info = Table::Text::Describe();
    // The number of cells decides, not their content: the row with three cells ends before zh_cn
    // and shows its key behind an exclamation mark, the row with six has an empty zh_cn and stays
    // empty.
    info.read(info, Written({{"short", "", ""}, {"empty", "", "", "", "", ""}}), nullptr);
    EXPECT_EQ(Table::Text::Get("short")->zh_cn, "!short");
    EXPECT_EQ(Table::Text::Get("empty")->zh_cn, "");
}

TEST(TableConfig, LoadsFromItsOwnFile) {
    MainLoop loop;
    TempFolder folder;
    Service<Assets>().AddRoot(folder.path);
    // A missing file gives an empty result that is not cached, so the second Load finds the file
    // written in between.
    EXPECT_FALSE(TableConfig<ServerConfig>::Load());
    folder.Write("DataTables/Configs/ServerConfig.json", R"({"addressDict": {"login": "127.0.0.1"}})");
    EXPECT_EQ(TableConfig<ServerConfig>::Load()->addressDict.at("login"), "127.0.0.1");
}

TEST(ResourceTable, ReadsOneFilePerRow) {
    MainLoop loop;
    TempFolder folder;
    Service<Assets>().AddRoot(folder.path);
    ResourceTable<int, Emote> emotes;
    emotes.LoadData();
    EXPECT_TRUE(emotes.GetIds().empty());
    // The file c is broken JSON. It is passed over, and the ids of a and b appear in the order of
    // the file names, 3 before 1.
    for (auto [file, row] : {std::pair("a", R"({"Id": 3})"), {"b", R"({"Id": 1, "Sound": "wave"})"}, {"c", "{"}})
        folder.Write(fmt::format("DataTables/Emote/{}.json", file), row);
    emotes.LoadData();
    EXPECT_EQ(emotes.GetIds(), (std::vector{3, 1}));
    EXPECT_EQ(emotes.GetSortedIds(), (std::vector{1, 3}));
    EXPECT_EQ(emotes.GetData(1)->Sound, "wave");
    EXPECT_EQ(emotes.GetData(2), nullptr);

    // Id 3 is taken by a.json already. A duplicate throws, unlike broken JSON, and the two rows
    // loaded before remain.
    folder.Write("DataTables/Emote/d.json", R"({"Id": 3})");
    EXPECT_THROW(emotes.LoadData(), std::runtime_error);
    EXPECT_EQ(emotes.GetDatas().size(), 2u);
    emotes.Release();
    EXPECT_TRUE(emotes.GetDatas().empty());
}

TEST(Table, MissingTableIsEmptyAndMissingSettingsThrow) {
    MainLoop loop;
    // No root is registered, so there are no files. A table of rows may be empty, but settings
    // have no sensible empty value and throw.
    EXPECT_TRUE(Table::Monster::Items().empty());
    EXPECT_THROW(Table::ConfigVer::Get(), std::runtime_error);
}
