/*
 * Tests the reading of tab-separated sheets, the rules that the game's content must obey, and the
 * generator that turns an exported table into a class and a sheet. UseSheet fills tables directly,
 * while Sheets collects problems: Add reports what is wrong within one sheet, and Check then looks
 * at references and rules across the tables. The rules are tried on the real content with one
 * mistake added at a time.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "Data/Tables/Players.h"
#include "Data/Tables/Units.h"
#include "Engine/Files.h"
#include "Sheets/SheetValue.h"
#include "Sheets/Sheets.h"

using Lines = std::vector<std::string>;

TEST(Sheets, FindTheirColumnsByName) {
    MainLoop loop;
    // Lines that start with # and empty lines are skipped, and so is a column whose heading starts
    // with #. The columns stand in another order than the fields, and the Windows line ends
    // mustn't stick to the last cell.
    UseSheet("MythicalUnit",
             "# for people\r\n"
             "NeedUnit_2\t#why\tId\tPrice\r\n"
             "\r\n"
             " 7 \tbecause\t5\t1,000\r\n");
    ASSERT_TRUE(Table::MythicalUnit::Get(5));
    // The heading NeedUnit_2 fills the second element, and the spaces around the 7 are dropped.
    // The comma in 1,000 separates thousands.
    EXPECT_EQ(Table::MythicalUnit::Get(5)->NeedUnit[1], 7);
    EXPECT_EQ(Table::MythicalUnit::Get(5)->Price, 1000);

    // A config sheet has no headings: each line holds a name and a value, and a third cell is left
    // for a remark.
    UseSheet("UserConfig", "GameRecordCount\t20\tbattles\nMailHideDays\t3\n");
    EXPECT_EQ(Table::UserConfig::Get().GameRecordCount, 20);
    EXPECT_EQ(Table::UserConfig::Get().MailHideDays, 3);
}

TEST(Sheets, ErrorsNameLineAndColumn) {
    MainLoop loop;
    Sheets sheets;
    sheets.Add("Monster", "Id\tHp\tIsBoss\n# a comment\n1\tten\tyes\n1\t5\ttrue\n2\t3\ttrue\tmore\n");
    sheets.Add("NicknameConfig", "MinLength\tshort\nLongest\t5\n");
    sheets.Add("Dragon", "Id\n1\n");
    sheets.Add("ConfigVer", "Version\t1\nVersion\t2\n");
    // Fatal, because the checks below index the list up to 7.
    ASSERT_EQ(sheets.problems.size(), 8u);
    EXPECT_EQ(sheets.problems[0], "Monster.tsv:5: error: more cells than columns");
    EXPECT_EQ(sheets.problems[1], "Monster.tsv:3: error: Hp: \"ten\" is no long");
    EXPECT_TRUE(sheets.problems[2].starts_with("Monster.tsv:3: error: IsBoss: "));
    EXPECT_EQ(sheets.problems[3], "Monster.tsv:4: error: Id: an earlier row has the same key");
    EXPECT_EQ(sheets.problems[4],
              "NicknameConfig.tsv:2: error: Longest: there is no such column. There are: MinLength MaxLength");
    EXPECT_EQ(sheets.problems[5], "NicknameConfig.tsv:1: error: MinLength: \"short\" is no int");
    // A sheet without a table has no line to blame, so the message names just the file.
    EXPECT_EQ(sheets.problems[6], "Dragon.tsv: error: there is no such table");
    EXPECT_EQ(sheets.problems[7], "ConfigVer.tsv:2: error: Version: appears a second time");
}

// Each case puts one mistake into the game's sheets; @ is its line number.
TEST(Sheets, RulesCatchBrokenContent) {
    std::map<std::string, std::string> all;
    // Keyed by the file name without extension, which is the table's name.
    for (const auto& entry : std::filesystem::directory_iterator("Content/Tables"))
        all[entry.path().stem()] = ReadFile(entry.path());
    auto check = [](const std::map<std::string, std::string>& texts) {
        // Each check starts with a new MainLoop and new Sheets, so that rows and problems of one
        // case don't carry over to the next.
        MainLoop loop;
        Sheets sheets;
        for (const auto& [table, text] : texts) sheets.Add(table, text);
        // Runs after all sheets are added, since a row may refer to a table whose name comes
        // later.
        sheets.Check();
        return sheets.problems;
    };
    // The unchanged content must be free of problems. Otherwise the lists expected below, which
    // are compared whole, would contain strangers.
    EXPECT_EQ(check(all), Lines());
    auto without = all;
    // A table without a sheet is itself a problem.
    without.erase("ReviewConfig");
    EXPECT_EQ(check(without), Lines{"ReviewConfig.tsv: error: has no sheet"});

    auto lineOf = [&](const std::string& table, std::string_view words) {
        return 1 + std::ranges::count(all[table].substr(0, all[table].find(words) + 1), '\n');
    };
    // The first occurrence of from in the table's text is replaced by to. A pattern therefore
    // brings along enough tabs and line breaks to hit the intended cell. Where a row has to go,
    // its start becomes #, which makes it a comment and keeps the line numbers of the rows below.
    struct {
        std::string table, from, to;
        // The complete list in the order of reporting. One mistake may show in several tables:
        // without product 8005, the unit and the trigger that refer to it complain too. Lines in
        // those other tables are worked out with lineOf.
        Lines problems;
    } cases[] = {
        {"MythicalUnit",
         "\n5001\t",
         "\n5999\t",
         {"error: MythicalUnit/5999 没有神话单位", "MythicalUnit.tsv:@: error: Id: 5999 is no row of PlayerUnit"}},
        {"ShopSubscribe",
         "\n7002\t",
         "\n7003\t",
         {"ShopSubscribe.tsv:@: error: Id: 7003 is no row of ShopProduct",
          "ShopSubscribe.tsv: error: lacks the row 7002"}},
        {"ShopConfig",
         "FirstPurchaseReward\t",
         "FirstPurchaseReward\t[2000,9999,1,1]\t",
         {"ShopConfig.tsv:@: error: FirstPurchaseReward: there is no 9999 of type 2000"}},
        {"WaveRoad", "[103,20,20]", "", {"WaveRoad.tsv:@: error: WaveReward: must not be empty"}},
        {"WaveRoad",
         "[103,20,20]",
         "[103,-20,20]",
         {"WaveRoad.tsv:@: error: WaveReward: gives nothing, or takes something away"}},
        {"UserLevel", "\n7\t", "\n70\t", {"UserLevel.tsv:@: error: Level: must be 7"}},
        {"Skill",
         "Initialize\tSkill_GlobalSlow",
         "Passive\tSkill_GlobalSlow",
         {fmt::format("PlayerUnit.tsv:{}: error: SkillIds: must have the same skills as the columns after it, each in "
                      "the column of its SkillType",
                      lineOf("PlayerUnit", "\n4005\t")),
          "Skill.tsv:@: error: SkillType: doesn't suit the skill's class"}},
        {"Wave",
         "\t1003\t",
         "\t1001\t",
         {"Wave.tsv:@: error: MonsterId: needs a wave monster here, and a wave boss in BossMonsterId"}},
        {"ChargeItem", "600", "0", {"ChargeItem.tsv:@: error: Cooltime: 0 must be above 0"}},
        {"Relic",
         "None\tNone\tNone\tNone",
         "None\t\tNone\tNone",
         {"Relic.tsv:@: error: RaceType: write None, or Human"}},
        {"UnitSkin",
         "FREE",
         "9",
         {"UnitSkin.tsv:@: error: PayType: 9 is no ESkinPayType",
          "UnitSkin.tsv:@: error: PayType: is neither sold nor given by a reward"}},
        {"Mission", "1001|", "5004|", {"Mission.tsv:@: error: Parameters: describe an empty or impossible goal"}},
        {"Mission", "\t5\t50", "\t5", {"Mission.tsv:@: error: GivePoint: must pay coins or special points"}},
        {"DailyQuest", "daily_Login", "", {"DailyQuest.tsv:@: error: Text: must not be empty"}},
        {"Tutorial",
         "true\t4\t",
         "true\t3\t",
         {"Tutorial.tsv:@: error: Id: its script expects another chain, or another wave group"}},
        {"TutorialConfig", "|41|", "|40|", {"TutorialConfig.tsv:@: error: SkipTutorialIds: a skip must complete all"}},
        {"AchievementQuest",
         "|14|18",
         "|14|19",
         {"AchievementQuest.tsv:@: error: NeedCount: is more than the server's counter can reach"}},
        {"AchievementQuest",
         "UpgradeAttackDamage",
         "UpgradeAttackSpeed",
         {"AchievementQuest.tsv:@: error: NeedCount: is more than the server's counter can reach"}},
        {"PlayerUnitAbility",
         "SkillDamage\t12\t20\tability_SkillDamage",
         "RegenSp\t12\t20\tability_RegenSp",
         {"PlayerUnitAbility.tsv:@: error: Abilities_1.Type: none of its unit's skills reads RegenSp"}},
        {"PlayerUnitAbility",
         "10011|1|15",  // Another unit's skill.
         "10021|1|15",
         {"PlayerUnitAbility.tsv:@: error: Abilities_1.Type: none of its unit's skills reads SkillUpgrade"}},
        {"PlayerUnitAbility",
         "30062|9|0.5",  // Its skill reads the second upgrade.
         "30061|9|0.5",
         {"PlayerUnitAbility.tsv:@: error: Abilities_1.Type: none of its unit's skills reads SkillUpgrade"}},
        {"Relic",
         "SkillDamage",
         "None",
         {"Relic.tsv:@: error: StatusType: has no effect: no code knows its id, and it has no StatusType"}},
        {"Relic",
         "1\t1\n10031",
         "1\t0.25\n10031",
         {"Relic.tsv:@: error: UpgradeParameters: counts monsters or units, so it must be whole"}},
        {"UserLevel",
         "[102,10,10]",
         "[102,20,20]",
         {"UserLevel.tsv:@: error: Reward_1: repeats for ever, so its diamonds must not buy the stamina that it "
          "takes"}},
        {"GameLiveQuest",
         "StreamingDuration",
         "ViewerNum",
         {"GameLiveQuest.tsv:@: error: type: ViewerNum is not counted: the platform reports no likes or viewers"}},
        {"ShopTrigger",
         "true\ttrue",
         "true\t",
         {"ShopTrigger.tsv:@: error: IsExpendBuyLimit: must be true, or the offer can't be bought when it is "
          "repeated"}},
        {"ShopProduct",  // The offer of the unit that is shown as new.
         "\n8005\t",
         "\n#",
         {fmt::format("PlayerUnit.tsv:{}: error: ProductMoveToId: 8005 is no row of ShopProduct",
                      lineOf("PlayerUnit", "\n4006\t")),
          fmt::format("ShopTrigger.tsv:{}: error: Id: 8005 is no row of ShopProduct",
                      lineOf("ShopTrigger", "\n8005\t")),
          fmt::format("PlayerUnit.tsv:{}: error: ProductMoveToId: a unit that is shown as new must lead to a triggered "
                      "offer that has it",
                      lineOf("PlayerUnit", "\n4006\t"))}},
        {"WavePass",
         "[3001,6,1,1]",
         "[101,1,1]",
         {fmt::format("ProfileFrame.tsv:{}: error: Id: 6 is given by no reward", lineOf("ProfileFrame", "\n6\t"))}},
        {"WaveClearReward", "\n1\t", "\n#", {"WaveClearReward.tsv: error: needs a row at least"}},
    };
    for (auto& [table, from, to, problems] : cases) {
        // A new copy for each case, so the mistakes don't add up.
        auto changed = all;
        size_t at = changed[table].find(from);
        // Ends the whole test when the content no longer has the words, since replacing at npos
        // would throw.
        ASSERT_NE(at, std::string::npos) << table << from;
        // Taken from the unchanged text, which has the same lines up to the place of the mistake.
        auto line = lineOf(table, from);
        changed[table].replace(at, from.size(), to);
        for (std::string& problem : problems) {
            // Messages about a table as a whole have no @ and stay as they are.
            if (size_t place = problem.find('@'); place != problem.npos)
                problem.replace(place, 1, std::to_string(line));
        }
        EXPECT_EQ(check(changed), problems);
    }
}

TEST(SheetValue, BecomesAClassAndASheet) {
    // The first line is skipped as notes, the second gives the types and the third the names.
    // Quotes let a cell hold a comma and a line break.
    const SheetValue sheet("Emote",
                           "notes,,,,\n"
                           "int, string, EQuest,float[],\n"
                           "Id,Name,~note,Values,Last-1\n"
                           "1,\"a, \nb\",x,\"1|2\",\n"
                           "2,c\n");
    // The column ~note has a type but gets no field; its position, counted from 0, goes into
    // Unread. Last-1 has no type and is left out of both.
    EXPECT_EQ(TableClassGenerator::GenerateClassFile(sheet),
              "struct Emote {\n"
              "    KEYED_TABLE(Emote, int);\n"
              "    static constexpr int Unread[] = {2};\n"
              "    int Id = 0;\n"
              "    std::string Name;\n"
              "    std::vector<float> Values;\n"
              "};\n");
    // Columns without a field stay in the sheet with # before their headings, so the reader skips
    // them. The line break inside a cell becomes <br>, because a row must stay on one line, and
    // the short last row is filled up with empty cells.
    EXPECT_EQ(TableClassGenerator::GenerateSheet(sheet),
              "Id\tName\t#~note\tValues\t#Last-1\n"
              "1\ta, <br>b\tx\t1|2\t\n"
              "2\tc\t\t\t\n");

    // The type of the Id column becomes the key type, and long is written as int64_t.
    EXPECT_TRUE(TableClassGenerator::GenerateClassFile({"Emote", "\nlong\nId\n"}).contains("(Emote, int64_t)"));

    // The headings type, name and value mark a table of settings, with one setting in each row.
    const SheetValue settings("EmoteConfig", "notes\ntype,name,value\nint,Most,5\nEQuest,Goal,Login\n");
    // The fields start at 0 or empty, not at the values given: the 5 and Login go into the sheet
    // alone.
    EXPECT_EQ(TableClassGenerator::GenerateClassFile(settings),
              "struct EmoteConfig {\n    CONFIG_TABLE(EmoteConfig);\n    int Most = 0;\n    EQuest Goal{};\n};\n");
    EXPECT_EQ(TableClassGenerator::GenerateSheet(settings), "Most\t5\nGoal\tLogin\n");
}
