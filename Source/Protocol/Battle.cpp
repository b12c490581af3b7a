/*
 * Scores a battle by wave and clear speed, and finds the other player in a history entry.
 */
#include "Protocol/Battle.h"

#include "Data/Tables/Waves.h"

int GDInGame::CalculateRoomScore() const {
    int score = currentWave * 10000;
    for (const GDClearWaveItem& item : waveList) {
        const auto* wave = Table::Wave::GetWave(sessionConfig.waveGroup, item.wave);
        if (!wave) continue;
        // A wave that was not cleared counts as an hour, which makes its points negative and its
        // bonus 0.
        double seconds =
            item.isClear ? (static_cast<double>(item.endAt) - static_cast<double>(item.startAt)) / 1000 : 3600;
        // A boss beaten in 20 s gives (60 - 20) * 2 = 80, another wave cleared in 50 s gives 64.
        double points = wave->BossMonsterId > 0 ? std::min((60 - seconds) * 2, 220.0) : std::min(114 - seconds, 100.0);
        score += static_cast<int>(std::max(points, 0.0));
    }
    return score;
}

std::string GDBattleHistory::GetOtherPlayerId(std::string_view myId) const {
    for (const auto& player : players) {
        if (player.userId != myId) return player.userId;
    }
    return "";
}
