#include "Screens/Common/UpgradeProgress.h"

#include "Data/Tables/Collection.h"
#include "Framework/Ui/GaugeView.h"
#include "OutGame/OutGameClient.h"

UpgradeProgress UpgradeProgress::OfRelic(int id) {
    const GDRole& role = OutGameClient::Role();
    bool owned = role.RelicIsOwned(id);
    int level = owned ? role.GetRelicLevel(id) : 1, gold = Table::RelicConfig::GetNeedGoldCost(level);
    return {.level = level,
            .have = owned ? role.GetRelic(id)->quantity : 0,
            .need = Table::RelicConfig::GetNeedCount(level),
            .gold = gold,
            .owned = owned,
            .max = role.RelicIsMaxLevel(id),
            .lacksGold = role.GetItemCount(ItemType::Gold) < gold,
            .ready = owned && role.RelicCanUpgrade(id)};
}

void UpgradeProgress::Draw(GaugeView& gauge) const { max ? gauge.SetMax() : gauge.Set(have, need); }
