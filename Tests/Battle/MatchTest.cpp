#include "Match.h"

#include <gtest/gtest.h>

#include "Battle/Rules/WaveController.h"

namespace {

const std::vector<std::string> None;

TEST(Match, UnitsKillWhatComes) {
    Match match;
    for (int i = 0; i < 3; ++i) match.Summon(1005);
    match.Run(40);
    EXPECT_EQ(match.Wave(), 2);
    EXPECT_GT(match.Kills(), 5);
    EXPECT_EQ(match.errors, None);
}

TEST(Match, TooManyMonstersEndItWithOneReport) {
    Match match;
    EXPECT_TRUE(match.RunUntil([&] { return !match.results.empty(); }, 300));
    match.Run(10);
    ASSERT_EQ(match.results.size(), 1u);
    const InGame_Finish& result = match.results[0];
    EXPECT_FALSE(result.isClear);
    EXPECT_EQ(result.wave, 4);
    EXPECT_GE(result.context.remainingMonsterCount, 100);
    EXPECT_EQ(result.context.playerContexts.size(), 1u);
    EXPECT_EQ(GameSession::Current(), nullptr);
    EXPECT_EQ(match.errors, None);
}

TEST(Match, TwoPlayersSeeTheSameAndEachReports) {
    CoOp battle;
    battle.first.Summon(1005);
    battle.second.Summon(1004);
    battle.Run(20);
    EXPECT_GT(battle.first.Kills() + battle.second.Kills(), 2);
    EXPECT_EQ(battle.Differences(), "");

    battle.second.Lose();
    battle.Run(10);
    battle.first.Do([&] {  // what he left behind goes on here
        ASSERT_EQ(Controllers::GetOrNew<PlayerContainer>().GetPlayerCount(), 2);
        EXPECT_TRUE(PlayerContainer::OtherPlayer()->IsMine());
        EXPECT_EQ(PlayerContainer::OtherPlayer()->GetCount(), 1);
    });
    battle.second.Return();
    EXPECT_TRUE(battle.RunUntil([&] { return battle.second.Started(); }, 20));
    battle.Run(2);
    EXPECT_TRUE(battle.second.Player().IsMine());
    EXPECT_EQ(battle.Differences(), "");

    EXPECT_TRUE(battle.RunUntil([&] { return !battle.first.results.empty() && !battle.second.results.empty(); }, 300));
    battle.Run(10);
    for (match::Client* client : {&battle.first, &battle.second}) {
        EXPECT_EQ(client->results.size(), 1u);
        EXPECT_EQ(client->results[0].context.playerContexts.size(), 2u);
        EXPECT_EQ(client->errors, None);
    }
    EXPECT_NE(battle.first.results[0].isMasterClient, battle.second.results[0].isMasterClient);
}

}  // namespace
