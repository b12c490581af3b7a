#include "Match.h"

namespace {

TEST(Match, UnitsKillWhatComes) {
    Match match;
    for (int i = 0; i < 3; ++i) match.Summon(1005);
    match.Run(40);
    EXPECT_EQ(match.Wave(), 2);
    EXPECT_GT(match.Kills(), 5);
    EXPECT_EQ(match.errors, std::vector<std::string>());
}

TEST(Match, TwoPlayersSeeTheSame) {
    CoOp battle;
    battle.first.Summon(1005);
    battle.second.Summon(1004);
    battle.Run(20);
    EXPECT_GT(battle.first.Kills() + battle.second.Kills(), 2);
    battle.ExpectEqual();
    EXPECT_EQ(battle.first.errors, std::vector<std::string>());
    EXPECT_EQ(battle.second.errors, std::vector<std::string>());
}

}  // namespace
