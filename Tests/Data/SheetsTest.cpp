#include "Sheets/Sheets.h"

#include <gtest/gtest.h>

#include "Data/Tables/Players.h"
#include "Data/Tables/Units.h"

using Lines = std::vector<std::string>;

TEST(Sheets, FindTheirColumnsByName) {
    MainLoop loop;
    UseSheet("MythicalUnit",
             "# for people\r\n"
             "NeedUnit_2\t#why\tId\tPrice\r\n"
             "\r\n"
             " 7 \tbecause\t5\t1,000\r\n");
    ASSERT_TRUE(Table::MythicalUnit::Get(5));
    EXPECT_EQ(Table::MythicalUnit::Get(5)->NeedUnit[1], 7);
    EXPECT_EQ(Table::MythicalUnit::Get(5)->Price, 1000);

    UseSheet("UserConfig", "GameRecordCount\t20\tbattles\nMailHideDays\t3\n");
    EXPECT_EQ(Table::UserConfig::Get().GameRecordCount, 20);
    EXPECT_EQ(Table::UserConfig::Get().MailHideDays, 3);
}

TEST(Sheets, TellWhereSomethingIsWrong) {
    MainLoop loop;
    Sheets sheets;
    sheets.Add("Monster", "Id\tHp\tIsBoss\n# a comment\n1\tten\tyes\n1\t5\ttrue\n2\t3\ttrue\tmore\n");
    sheets.Add("NicknameConfig", "MinLength\tshort\nLongest\t5\n");
    sheets.Add("Dragon", "Id\n1\n");
    ASSERT_EQ(sheets.problems.size(), 7u);
    EXPECT_EQ(sheets.problems[0], "Monster.tsv:5: error: more cells than columns");
    EXPECT_EQ(sheets.problems[1], "Monster.tsv:3: error: Hp: \"ten\" is no long");
    EXPECT_TRUE(sheets.problems[2].starts_with("Monster.tsv:3: error: IsBoss: "));
    EXPECT_EQ(sheets.problems[3], "Monster.tsv:4: error: Id: an earlier row has the same key");
    EXPECT_EQ(sheets.problems[4], "NicknameConfig.tsv:2: error: Longest: there is no such column. There are: MinLength MaxLength");
    EXPECT_EQ(sheets.problems[5], "NicknameConfig.tsv:1: error: MinLength: \"short\" is no int");
    EXPECT_EQ(sheets.problems[6], "Dragon.tsv: error: there is no such table");
}

TEST(Sheets, MayOnlyNameWhatThereIs) {
    MainLoop loop;
    Sheets sheets;
    sheets.Add("WaveGroup", "Id\n1\n");
    sheets.Add("Monster", "Id\n8\n");
    sheets.Add("Wave", "Id\tWaveGroup\tMonsterId\tBossMonsterId\tReward_2\n1\t1\t8\t\n2\t1\t9\t8\n3\t\t8\t\t[1000,5,1,1]\n");
    sheets.Add("MythicalUnit", "Id\n5\n");
    sheets.Check();
    EXPECT_EQ(sheets.problems, (Lines{"error: MythicalUnit/5 没有神话单位", "Wave.tsv:4: error: Reward_2: there is no 5 of type 1000",
                                      "Wave.tsv:3: error: MonsterId: 9 is no row of Monster", "MythicalUnit.tsv:2: error: Id: 5 is no row of PlayerUnit"}));
}
