// An amount of something that players own, gain or pay, as screens show it. Its name and icon come from the tables.
//     ItemParam{101, 0, 200}     ItemParam::MakeParam(101, "12/30")     items.Fill(rewards, ItemParam::ToItem)
#pragma once

#include <string>

#include "Data/Reward.h"

struct ItemParam {
    int ItemType = 0;  // An item or currency id, or one of the types below.
    static constexpr int Relic = 1000, Unit = 2000, Skin = 2001, Profile = 3000, ProfileFrame = 3001;
    int ItemId = 0;  // The id of the relic, unit, skin and so on.
    int Count = 0;
    std::string Text{};  // If set, it is shown instead of the count.

    static ItemParam MakeParam(int itemType, int count) { return {itemType, 0, count}; }
    static ItemParam MakeParam(int itemType, std::string text) { return {itemType, 0, 0, std::move(text)}; }
    static ItemParam ToItem(const FixedReward& reward) { return {reward.ItemType, reward.ItemId, reward.Count}; }

    std::string CountText() const { return Text.empty() ? std::to_string(Count) : Text; }
    // These are empty for an unknown item.
    std::string NameText() const;
    std::string IconPath() const;
    std::string HighQualityIconPath() const;
};
