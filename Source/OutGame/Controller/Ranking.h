// Loads the wave rankings for the ranking page. A refusal shows nothing and gives an empty result.
#pragma once

#include <optional>
#include <vector>

#include "Engine/Task.h"
#include "Protocol/Social.h"

struct RankingPlayerData {
    std::string UserId;
    int ProfileId = 0;
    std::string Nickname;
    int Level = 0;
    std::vector<int> Mythicals;  // The myth units on the board, the strongest first.
};

namespace Controller {

enum class ERankingType { Unknown, Normal, Hard, Hell };

struct WaveRankData {
    int Rank = 0, Score = 0;
    GDRankingData Data;
};

class Ranking {
  public:
    static Task<std::vector<WaveRankData>> GetRankingData(ERankingType type);
    static Task<std::optional<WaveRankData>> GetMyRank(ERankingType type);  // Empty for an unranked player.

    static const std::vector<WaveRankData>& GetRankingList(ERankingType type);  // The list that was loaded last.
    static void InitializeRankingData();                                        // Forgets the loaded lists.

    static ERankingType GetWaveGroupToRankingType(int waveGroup);
    static std::vector<RankingPlayerData> MakeRankingPlayers(const std::vector<GDPlayerContext>& players);
};

}  // namespace Controller
