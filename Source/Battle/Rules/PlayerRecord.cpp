/*
 * Copies a player's counters into plain values and converts gamble counts to percentages, so that
 * the popup needs neither the player nor the match afterwards.
 */
#include "Battle/Rules/PlayerRecord.h"

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/StaticsController.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Engine/Numbers.h"

constexpr int HighestSummonLevel = 11;

static int SuccessRate(int tries, int successes) {
    // Avoids a division by zero when nothing was tried. Otherwise the result is rounded: 2
    // successes in 7 tries give 28.57, so 29.
    if (tries < 1) return 0;
    return RoundToInt((1 - static_cast<float>(tries - successes) / static_cast<float>(tries)) * 100);
}

PlayerRecord PlayerRecord::Of(const NetPlayer* player) {
    const auto* match = InGameController::Instance();
    // Without a player or a match, the record keeps its defaults, including the name "None".
    if (!player || !match) return {};
    const auto* statistics = StaticsController::Instance();
    // The row is looked up within the match's wave group and may be missing, which counts as step
    // 0.
    const auto* challenge =
        Table::ChallengeMonster::GetByGroupAndId(match->WaveGroupTable().Id, player->ChallengeTableDataId);
    PlayerRecord record{.NickName = player->NickName,
                        .damage = statistics ? statistics->GetTotalDamage(player->PlayerIndex) : 0,
                        .killCount = player->TotalKill,
                        .bossKillCount = player->TotalKillBoss,
                        .challengeStep = challenge ? challenge->Step : 0,
                        .attackDamageUpgrades = player->TotalAttackDamageUpgradeCount,
                        .summonLevel = std::min(player->SpawnUpgradeLevel.Get(), HighestSummonLevel)};
    for (size_t grade = 0; grade < record.spawnCounts.size(); ++grade) {
        record.spawnCounts[grade] = player->GradeSpawnCounts[grade];
    }
    for (size_t i = 0; i < record.gambleRates.size(); ++i) {
        // The counters are indexed by grade but the rates start at rare, so the index is shifted.
        size_t grade = i + static_cast<size_t>(EUnitGradeType::Rare);
        record.gambleRates[i] = SuccessRate(player->GambleCounts[grade], player->GambleSuccessCounts[grade]);
    }
    return record;
}

std::array<PlayerRecord, 2> PlayerRecord::OfBoth() {
    return {Of(PlayerContainer::LocalPlayer()), Of(PlayerContainer::OtherPlayer())};
}
