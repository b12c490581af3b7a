// The player's progress towards the next level of a relic: a snapshot that cards and popups take when they draw.
#pragma once

class GaugeView;

struct UpgradeProgress {
    int level = 1;           // 1 if it isn't owned.
    int have = 0, need = 0;  // Copies.
    int gold = 0;            // The cost of the next upgrade.
    bool owned = false, max = false;
    bool lacksGold = false;
    bool ready = false;  // The player has the copies and the gold.

    static UpgradeProgress OfRelic(int id);
    void Draw(GaugeView& gauge) const;
};
