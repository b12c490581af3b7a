/*
 * Computes relic strength, recruit entries and daily luck bonuses from their table rows. Relic
 * values grow linearly with the level, and relics are also grouped by status type, so LinkAll must
 * run before OfStatus is used. The luck methods build on each other: GetUnitStatus calls GetValue,
 * which calls TryGetParams to check the buff type.
 */
#include "Data/Tables/Collection.h"

#include "Data/Lists.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Units.h"
#include "Data/Well512.h"
#include "Engine/Numbers.h"

namespace Table {

REGISTER_TABLE(Relic);
REGISTER_TABLE(RelicConfig);
REGISTER_TABLE(UnitSkin);
REGISTER_TABLE(Recruit);
REGISTER_TABLE(DailyLuck);

// ---- relics ---------------------------------------------------------------------------------------------------------

float Relic::GetParam(int index, int level) const {
    // Level 1 adds nothing: a parameter of 10 with an upgrade of 2 is 14 at level 3.
    return Entry(Parameters, index) + Entry(UpgradeParameters, index) * static_cast<float>(level - 1);
}

std::string Relic::IconImagePath() const { return fmt::format("Icon/Relic/icon_relic_{}", Id); }

Relic::List Relic::Availiable() {
    List relics;
    for (const Relic& relic : Items()) {
        if (!relic.IsDisable) relics.push_back(&relic);
    }
    return relics;
}

void Relic::LinkAll() { MakeGroups(&Relic::StatusType); }
const Relic::List& Relic::OfStatus(ERelicStatusType status) { return GroupOf<Relic>(static_cast<int>(status)); }

int RelicConfig::GetMaxLevel() { return static_cast<int>(Get().UpgradeNeedCount.size()) + 1; }
// The entry is the price of leaving this level, so level 1 reads the first one and the top level
// has none.
int RelicConfig::GetNeedCount(int level) { return Entry(Get().UpgradeNeedCount, level - 1); }
int RelicConfig::GetNeedGoldCost(int level) { return Entry(Get().UpgradeNeedGoldCost, level - 1); }

// ---- skins and recruits ---------------------------------------------------------------------------------------------

std::string UnitSkin::GetSkinFullIcon() const {
    // These two skins share the icons of 5006 and 5009.
    return fmt::format("Icon/PlayerUnit/icon_player_unit_full_{}", Id == 5106 || Id == 5109 ? Id - 100 : Id);
}

std::vector<FixedReward> Recruit::SelectMany(const std::vector<FixedReward>& rewards) {
    std::vector<FixedReward> single;
    for (const FixedReward& reward : rewards) {
        if (reward.ItemType != ItemType::Unit)
            single.push_back(reward);
        else
            for (int i = 0; i < reward.Count; ++i) single.push_back({reward.ItemType, reward.ItemId, 1, reward.flag});
    }
    return single;
}

// ---- luck -----------------------------------------------------------------------------------------------------------

const DailyLuck* DailyLuck::RandomOne(int seed) {
    return Items().empty() ? nullptr : &Items()[static_cast<size_t>(RandomExtensions::RandomIndex(Items(), seed))];
}

const std::vector<float>* DailyLuck::TryGetParams(int id, ELuckBuffType type) {
    const DailyLuck* luck = Get(id);
    // The pointer refers to the row's own list, so it must not outlive the table's rows.
    return luck && luck->BuffType == type ? &luck->BuffParams : nullptr;
}

float DailyLuck::GetValue(int id, ELuckBuffType type, int index) {
    const auto* parameters = id < 1 ? nullptr : TryGetParams(id, type);
    return parameters ? Entry(*parameters, index) : 0;
}

bool DailyLuck::CheckOrigin(int unit, int target) {
    const PlayerUnit* origin = PlayerUnit::Get(target);
    // Follows a single transformation, not a chain.
    return origin && origin->Trans && origin->Trans->Grade == origin->Grade && origin->Trans->Id == unit;
}

float DailyLuck::GetUnitStatus(int id, ELuckBuffType type, int unit) {
    // The first parameter is the target unit and the second the bonus; a target of 0 covers all
    // units. With parameters 12 and 30, unit 12 gets 30, and so does the unit that 12 transforms
    // into at the same grade. Without a matching luck the target is also 0, but the second lookup
    // then returns 0 too.
    int target = ToWhole<int>(GetValue(id, type, 0));
    return target == 0 || target == unit || CheckOrigin(unit, target) ? GetValue(id, type, 1) : 0;
}

}  // namespace Table
