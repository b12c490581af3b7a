#include "Rpc/Kiv.h"

#include <fmt/format.h>

#include <nlohmann/json.hpp>

#include "Benchmark.h"
#include "Engine/Json.h"

// A player's record as it looks after a few months.
struct PlayerUnitRecord { int id = 0, level = 0, quantity = 0, curSkin = 0; std::vector<int> skins; };
struct PlayerRelicRecord { int id = 0, level = 0, quantity = 0; };
struct PlayerItemRecord { int id = 0; int64_t quantity = 0, lastResetTime = 0; };
struct PlayerProductRecord { int configId = 0, buyCount = 0; int64_t lastResetTime = 0; };
struct PlayerQuestRecord { int id = 0, step = 0, count = 0, notifiedStep = 0; };
struct PlayerProfileRecord { int id = 0, count = 0; bool isRewarded = false; };
struct PlayerHistoryRecord {
    std::string id;
    int waveGroup = 0, wave = 0, score = 0;
    bool isClear = false;
    int64_t startAt = 0, endAt = 0;
    std::vector<std::string> userIds;
    std::vector<PlayerUnitRecord> units;
};
struct PlayerRecord {
    int64_t id = 0, uId = 0, sId = 0;
    std::string uKey, platform, platformUId, name, img;
    int lv = 0, bestWave = 0, bestScore = 0, clearCount = 0, currentWaveGroup = 0, currentProfileId = 0, currentFrameId = 0;
    int64_t exp = 0, totalIAP = 0, lastResetTime = 0;
    bool isDailyLuckRewarded = false, isFirstPurchaseRewarded = false;
    std::vector<PlayerQuestRecord> dailyQuests, achievements;
    std::vector<PlayerProfileRecord> profileList, frameList, waveRoadRewarded;
    std::vector<PlayerHistoryRecord> battleHistory;
    OrderedMap<int, std::shared_ptr<PlayerProductRecord>> shopProducts;
    OrderedMap<int, std::shared_ptr<PlayerRelicRecord>> relics;
    OrderedMap<int, std::shared_ptr<PlayerUnitRecord>> units;
    OrderedMap<int, std::shared_ptr<PlayerItemRecord>> items;
    OrderedMap<std::string, int64_t> statistics, statisticsTime;
    OrderedMap<std::string, std::string> customData;
};

namespace {

constexpr int64_t Then = 1'700'000'000;

PlayerRecord FullPlayer() {
    PlayerRecord p{.id = 812345, .uId = 99812345, .sId = 1, .uKey = "8a7f3c", .platform = "web", .platformUId = "u-5512-8812",
                   .name = "旅人", .img = "avatars/812345.png", .lv = 41, .bestWave = 87, .bestScore = 918273, .clearCount = 33,
                   .currentWaveGroup = 2, .currentProfileId = 3005, .exp = 120'000, .lastResetTime = Then};
    for (int i = 0; i < 12; ++i) p.dailyQuests.push_back({i, 0, i, 0});
    for (int i = 0; i < 40; ++i) p.achievements.push_back({i, i % 7, i * 31, i % 7});
    for (int i = 0; i < 70; ++i) p.profileList.push_back({3000 + i, i * 3, i % 2 == 0});
    for (int i = 0; i < 12; ++i) p.frameList.push_back({i, 1, true});
    for (int i = 0; i < 80; ++i) p.waveRoadRewarded.push_back({i, 1, true});
    for (int i = 0; i < 70; ++i) {
        std::vector<int> skins(static_cast<size_t>(i % 3), 5000 + i);
        p.units[1000 + i] = std::make_shared<PlayerUnitRecord>(1000 + i, i % 12, i * 7, 0, std::move(skins));
    }
    for (int i = 0; i < 90; ++i) p.relics[100 + i] = std::make_shared<PlayerRelicRecord>(100 + i, i % 10, i * 3);
    for (int i = 0; i < 15; ++i) p.items[100 + i] = std::make_shared<PlayerItemRecord>(100 + i, i * 12345, Then);
    for (int i = 0; i < 150; ++i) p.shopProducts[7000 + i] = std::make_shared<PlayerProductRecord>(7000 + i, i % 4, Then + i);
    for (int i = 0; i < 25; ++i) p.statistics[fmt::format("counter_{}", i)] = i * 100;
    for (int i = 0; i < 25; ++i) p.statisticsTime[fmt::format("counter_{}", i)] = Then;
    for (int i = 0; i < 30; ++i) p.customData[fmt::format("shopTriggerReddot_{}", i)] = "True";
    for (int i = 0; i < 20; ++i) {
        std::vector<PlayerUnitRecord> units;
        for (int k = 0; k < 5; ++k) units.push_back({1000 + k, 5, 3, 0, {}});
        int64_t start = Then + i * 900;
        p.battleHistory.push_back({fmt::format("room-{}", i * 7919), 1, 40 + i, i * 1000, i % 3 == 0, start, start + 700,
                                   {"812345", "55123"}, std::move(units)});
    }
    return p;
}

struct Both {
    PlayerRecord player = FullPlayer();
    nlohmann::json json = nlohmann::json::parse(ToJson(player));
    std::string bytes = KivUtils::O2D(player);
    std::vector<uint8_t> pack = nlohmann::json::to_msgpack(json);

    Both() {
        if (bytes.size() > pack.size()) throw std::runtime_error(fmt::format("{} bytes for {}", bytes.size(), pack.size()));
    }
};

}  // namespace

BENCHMARK_RATIO("A player's record to bytes, against MessagePack", 0.2) {
    auto both = std::make_shared<Both>();
    return {[=] { KivUtils::O2D(both->player); }, [=] { nlohmann::json::to_msgpack(both->json); }};
}

BENCHMARK_RATIO("A player's record from bytes, against MessagePack", 0.2) {
    auto both = std::make_shared<Both>();
    return {[=] { KivUtils::D2O<PlayerRecord>(both->bytes); }, [=] { return void(nlohmann::json::from_msgpack(both->pack)); }};
}

BENCHMARK_RATIO("A small patch merged into a full record, against a new one", 1.2) {
    auto patch = KivUtils::O2D(KivDocument{{"lv", 42}, {"items", KivDocument{{"102", KivDocument{{"quantity", 5}}}}}});
    auto full = std::make_shared<PlayerRecord>(FullPlayer()), fresh = std::make_shared<PlayerRecord>();
    auto merge = [=](auto player) { return [=] { for (int i = 0; i < 100; ++i) KivUtils::D2O(patch, *player); }; };
    return {merge(full), merge(fresh)};
}
