// The player's progress towards the next level of a unit or a relic: a snapshot that cards and popups take when they
// draw. A record of level 0 counts as no record.
#pragma once

#include "Engine/Action.h"

class GaugeView;
struct ButtonParam;
namespace Table {
struct PlayerUnit;
}

struct UpgradeProgress {
    int level = 1;           // 1 if it isn't owned.
    int have = 0, need = 0;  // Copies, or myth points for a myth unit.
    int gold = 0;            // The cost of the next upgrade.
    bool owned = false, max = false;
    bool lacksGold = false;
    bool ready = false;  // The player has the copies and the gold.

    static UpgradeProgress OfUnit(const Table::PlayerUnit& unit);
    static UpgradeProgress OfRelic(int id);
    void Draw(GaugeView& gauge) const;
    // The upgrade button. It can be tapped even while locked: the server decides, and its refusal says what is missing.
    ButtonParam PriceButton(Action<> onClick) const;
};
