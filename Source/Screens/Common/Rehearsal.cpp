// The sample player for `draw` and the test of all screens, who owns a little of everything.
#include "Framework/Ui/Rehearsal.h"

#include "Data/Tables/Collection.h"
#include "Data/Tables/Units.h"
#include "OutGame/OutGameClient.h"

static const Rehearsal::Need player(10, [] {
    // The root is replaced before Role() is read, so the sample values below go into the new data.
    OutGameClient::Instance().root = std::make_shared<DataRoot>();
    GDRole& role = OutGameClient::Role();
    role.userInfo.name = "小守卫";
    role.lv = 18;
    role.exp = 340;
    role.currentProfileId = 150010;
    role.currentFrameId = 1;
    int64_t now = ResetCalculator::Now().UnixSeconds();
    for (auto [item, count] : {std::pair(1, 25), {101, 12'500}, {102, 320}, {103, 14}, {104, 60}, {105, 2}, {201, 8}}) {
        role.items[item] = {.id = item, .quantity = count, .lastResetTime = now};
    }
    int n = 0;
    for (const auto& unit : Table::PlayerUnit::Items()) {
        // Skips every fifth unit, which leaves the screens some unowned ones to show. The fourth
        // unit gets level 5 and 28 % 23 = 5 copies.
        if (++n % 5) role.units[unit.Id] = {.id = unit.Id, .level = 1 + n % 9, .quantity = n * 7 % 23};
    }
    n = 0;
    for (const auto& relic : Table::Relic::Items()) {
        // Skips every fourth relic. The sixth gets level 1 and 30 % 17 = 13 copies.
        if (++n % 4) role.relics[relic.Id] = {.id = relic.Id, .level = 1 + n % 6, .quantity = n * 5 % 17};
    }
});
