// One player's statistics of a match, for the record popup. It is a copy, so it stays valid after the match.
#pragma once

#include <array>
#include <cstdint>
#include <string>

class NetPlayer;

struct PlayerRecord {
    std::string NickName = "None";
    int64_t damage = 0;
    int killCount = 0, bossKillCount = 0;
    int challengeStep = 0;
    std::array<int, 5> spawnCounts{};  // By grade.
    std::array<int, 3> gambleRates{};  // Success in per cent: rare, epic, legend.
    int attackDamageUpgrades = 0, summonLevel = 0;

    static PlayerRecord Of(const NetPlayer* player);  // A missing player counts as 0 everywhere.
    static std::array<PlayerRecord, 2> OfBoth();      // The local player comes first.
};
