/*
 * Builds sample records for the reward popups. The braces fill members by position, so reordering
 * a record's members changes what these values mean. Three units make IsSingle() false, while the
 * one relic makes it true.
 */
#include "OutGame/RewardParams.h"

#include "Data/Tables/Collection.h"
#include "Data/Tables/Units.h"

RewardResultParam RewardResultParam::Example() {
    return {{{ItemType::Gold, 0, 2000}, {ItemType::Diamond, 0, 50}, {ItemType::Scroll, 0, 10}}};
}

GiveUnitParam GiveUnitParam::Example() {
    return {{{ItemType::Unit, 1001, 20}, {ItemType::Unit, 2002, 10}, {ItemType::Unit, 3003, 4}}};
}

GiveMythicalUnitParam GiveMythicalUnitParam::Example() { return {Table::PlayerUnit::Get(5001)}; }
GiveRelicParam GiveRelicParam::Example() { return {{{ItemType::Relic, 10001, 1}}, true}; }
GiveSkinParam GiveSkinParam::Example() { return {Table::UnitSkin::Get(12001)}; }
LevelUpParam LevelUpParam::Example() { return {18, {{ItemType::Diamond, 0, 20}, {ItemType::RelicKey, 0, 1}}}; }
