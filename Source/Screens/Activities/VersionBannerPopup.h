// The showcase of a version's new unit. The lobby page queues it once, for players who have cleared the normal road.
#pragma once

namespace Table {
struct PlayerUnit;
}

struct VersionBannerParam {
    int shopProductId = 0;  // The product that sells the unit.
    const Table::PlayerUnit* TableData = nullptr;
};
