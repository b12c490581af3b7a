/*
 * Fetches a ranking list by type from the server and converts its entries for the page.
 * GetRankingData also stores the list in a shared service, where GetRankingList reads it without a
 * request, so a type has to be loaded before it is read. InitializeRankingData empties that store.
 */
#include "OutGame/Controller/Ranking.h"

#include <map>

#include "OutGame/Controller/Requests.h"

namespace Controller {

namespace {

struct Loaded {
    std::map<ERankingType, std::vector<WaveRankData>> lists;
};

WaveRankData EntryOf(const GDRankingData& data) { return {data.rank, ToWhole<int>(data.score), data}; }

auto Load(ERankingType type) { return Request(Rank_ScoreList{static_cast<int>(type)}, OnRefusal::Nothing); }

}  // namespace

Task<std::vector<WaveRankData>> Ranking::GetRankingData(ERankingType type) {
    std::vector<WaveRankData> entries;
    if (auto reply = co_await Load(type)) {
        std::ranges::transform(reply->rankList, std::back_inserter(entries), EntryOf);
        // Runs only after a successful reply: a refusal returns an empty list but leaves the one
        // loaded before in the store.
        Service<Loaded>().lists[type] = entries;
    }
    co_return entries;
}

Task<std::optional<WaveRankData>> Ranking::GetMyRank(ERankingType type) {
    auto reply = co_await Load(type);
    if (!reply || !reply->myRank) co_return std::nullopt;
    co_return EntryOf(*reply->myRank);
}

// A type that was never loaded gets an empty list here, so the reference is valid until
// InitializeRankingData clears the map.
const std::vector<WaveRankData>& Ranking::GetRankingList(ERankingType type) { return Service<Loaded>().lists[type]; }
void Ranking::InitializeRankingData() { Service<Loaded>() = {}; }

// Any group but Hard counts as Normal; Hell is never returned.
ERankingType Ranking::GetWaveGroupToRankingType(int waveGroup) {
    return waveGroup == static_cast<int>(EWaveGroup::Hard) ? ERankingType::Hard : ERankingType::Normal;
}

std::vector<RankingPlayerData> Ranking::MakeRankingPlayers(const std::vector<GDPlayerContext>& players) {
    std::vector<RankingPlayerData> result;
    for (const GDPlayerContext& player : players) {
        result.push_back({player.userId, player.profileId, player.nickName, player.level, {}});
        for (const auto& myth : player.mythUnitList) result.back().Mythicals.push_back(myth.unitId);
    }
    return result;
}

}  // namespace Controller
