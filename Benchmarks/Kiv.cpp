/*
 * Compares the Kiv format with MessagePack on a large player record, in size and in time, and
 * measures merging a small patch. Both holds the same record as an object, as a JSON tree and in
 * the two byte formats, all made before the timing. The MessagePack side converts only between
 * bytes and the JSON tree, so its time leaves out the step to or from a GDRole.
 */
#include "Rpc/Kiv.h"

#include <nlohmann/json.hpp>

#include "Benchmark.h"
#include "Engine/Json.h"
#include "Protocol/GDRole.h"

namespace {

constexpr int64_t Then = 1'700'000'000;

// Filled by fixed formulas, so each call gives an equal record. The braced lists go by position
// and must follow the order of the members.
GDRole FullPlayer() {  // A player's record after a few months of play.
    GDRole p{.id = 812345,
             .uId = 99812345,
             .sId = 1,
             .uKey = "8a7f3c",
             .platform = "web",
             .platformUId = "u-5512-8812",
             .userInfo = {.name = "旅人", .img = "avatars/812345.png"},
             .lv = 41,
             .exp = 120'000,
             .bestWave = 87,
             .bestScore = 918273,
             .clearCount = 33,
             .currentWaveGroup = 2,
             .currentProfileId = 3005,
             .lastResetTime = Then};
    for (int i = 0; i < 12; ++i) p.dailyQuest.questList.push_back({static_cast<EQuest>(i), i, i % 2 == 0});
    for (int i = 0; i < 36; ++i) p.achievementQuest.questList.push_back({static_cast<EQuest>(i), i % 7, i * 31, i % 7});
    for (int i = 0; i < 70; ++i) p.profileList.push_back({3000 + i, EQuest::SpawnUnit, 1000 + i, i * 3, i % 2 == 0});
    for (int i = 0; i < 12; ++i) p.frameList.push_back({i, true, 0});
    for (int i = 0; i < 18; ++i) p.waveRoadRewarded.push_back({i, true});
    for (int i = 0; i < 18; ++i) p.waveRoadHardRewarded.push_back({100 + i, true});
    for (int i = 0; i < 40; ++i) p.wavePass.wavePassRewarded.push_back({i, true, i % 2 == 0});
    for (int i = 0; i < 6; ++i) p.dailyShop.push_back({7000 + i, 30, 2000, 1000 + i, 5});
    for (int i = 0; i < 40; ++i) {
        // The parentheses matter: this makes i % 3 copies of one number. For i = 5 that is 5005
        // twice, and for i = 3 nothing; braces would list both values as elements.
        std::vector<int> skins(static_cast<size_t>(i % 3), 5000 + i);
        p.units[1000 + i] = {1000 + i, i % 12, i * 7, 0, std::move(skins)};
        p.config.seenUnitList.push_back(1000 + i);
    }
    for (int i = 0; i < 31; ++i) p.relics[10001 + i] = {10001 + i, i % 10, i * 3};
    for (int i = 0; i < 10; ++i) p.items[100 + i] = {100 + i, i * 12345, Then};
    for (int i = 0; i < 150; ++i) p.shopProducts[7000 + i] = {7000 + i, i % 4, Then + i};
    for (int i = 0; i < 25; ++i) p.statistics[fmt::format("counter_{}", i)] = i * 100;
    for (int i = 0; i < 25; ++i) p.statisticsTime[fmt::format("counter_{}", i)] = Then;
    for (int i = 0; i < 30; ++i) p.customData[fmt::format("shopTriggerReddot_{}", i)] = "True";
    for (int i = 0; i < 20; ++i) {
        // Declares two players, the second a copy of the first, so only its userId needs to
        // change. For i = 1 that is 63042.
        GDBattleHistoryPlayerData me{"812345", "", 3005, 2, "旅人", 41, {}, {{5001, 0}, {5002, 1}, {5004, 0}}},
            other = me;
        other.userId = fmt::format("{}", 55123 + i * 7919);
        p.battleHistory.push_back({1, 40 + i, i * 1000, 0.6f, {me, other}});
    }
    return p;
}

// Members are initialized in the order of their declaration, so player must stay before json, and
// json before pack.
struct Both {
    GDRole player = FullPlayer();
    nlohmann::json json = nlohmann::json::parse(ToJson(player));
    std::string bytes = KivUtils::O2D(player);
    std::vector<uint8_t> pack = nlohmann::json::to_msgpack(json);
};

}  // namespace

BENCHMARK_RATIO("A player's record to bytes, against MessagePack", 0.2) {
    auto both = std::make_shared<Both>();
    size_t ours = both->bytes.size(), theirs = both->pack.size();
    // Printed while the comparison is prepared, so the sizes appear above the row with the times,
    // in the same columns.
    fmt::print("{:<60}{:>10} B{:>10} B{:>8.2f}{:>8.1f}\n", "A player's record, its size against MessagePack", ours,
               theirs, static_cast<double>(ours) / static_cast<double>(theirs), 1.0);
    return {[=] { KivUtils::O2D(both->player); }, [=] { nlohmann::json::to_msgpack(both->json); }};
}

BENCHMARK_RATIO("A player's record from bytes, against MessagePack", 0.2) {
    auto both = std::make_shared<Both>();
    return {[=] { KivUtils::D2O<GDRole>(both->bytes); },
            [=] { return void(nlohmann::json::from_msgpack(both->pack)); }};
}

BENCHMARK_RATIO("A small patch merged into a full record, against a new one", 1.2) {
    // The full record already has item 102, as its items run from 100 to 109, while the new one
    // starts without items.
    auto patch = KivUtils::O2D(KivDocument{{"lv", 42}, {"items", KivDocument{{"102", KivDocument{{"quantity", 5}}}}}});
    auto full = std::make_shared<GDRole>(FullPlayer()), fresh = std::make_shared<GDRole>();
    // Each closure keeps its own record and merges into it again and again, so a ratio near 1
    // means that the size of the record hardly matters.
    auto merge = [=](auto player) {
        return [=] {
            // The printed times are for 100 merges, not for one.
            for (int i = 0; i < 100; ++i) KivUtils::D2O(patch, *player);
        };
    };
    return {merge(full), merge(fresh)};
}
