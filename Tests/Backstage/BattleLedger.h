// What the game server has recorded about all battles of one player, because the player's file keeps only the last few.
// For tests that play many battles under faults: each must have counted once, however it ended.
//     ledger.Note(player);                  after every step of the servers
//     ledger.ExpectEachCountedOnce(player);
#pragma once

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "Data/Tables/Battle.h"
#include "Server/Player.h"

class BattleLedger {
  public:
    std::map<std::string, BattleRecord> battles;  // By id, without tutorials and those before the first note.

    void Note(const Player& player) {
        if (!player.HasLoggedIn()) return;
        if (!std::exchange(hasBegun, true)) {
            for (const BattleRecord& battle : player.file.battles) earlier.insert(battle.progress.id);
            before = CountsOf(player.role);
        }
        for (const BattleRecord& battle : player.file.battles) {
            const GDInGame& progress = battle.progress;
            if (!progress.sessionConfig.IsTutorial() && !earlier.contains(progress.id)) battles[progress.id] = battle;
        }
    }

    // Call it when the player is in the lobby.
    void ExpectEachCountedOnce(const Player& player) const {
        Counts expected = before;
        for (const auto& [id, battle] : battles) {
            const bool hasBegun = battle.progress.currentWave > 0;
            EXPECT_EQ(battle.answer.has_value(), hasBegun) << (hasBegun ? "not paid: " : "paid for nothing: ") << id;
            expected.games += hasBegun;
            expected.victories += battle.isWon;
            expected.stamina += hasBegun * Table::CostConfig::Get().StaminaCost;
        }
        EXPECT_EQ(CountsOf(player.role), expected);
    }

  private:
    struct Counts {
        int games = 0, victories = 0, stamina = 0;
    };
    static Counts CountsOf(const GDRole& role) {
        const GDAchievementQuestItem* stamina = role.achievementQuest.GetQuest(EQuest::PayStamina);
        return {role.totalGameCount, role.clearCount, stamina ? stamina->count : 0};
    }

    bool hasBegun = false;
    std::set<std::string> earlier;
    Counts before;
};
