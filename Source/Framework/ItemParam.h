// One thing that players own, gain or pay, as screens show it. What it is called and looks like stands in the tables.
//     ItemParam{101, 0, 200}     ItemParam::MakeParam(101, "12/30")     items.Fill(rewards, ItemParam::ToItem)
#pragma once

#include <string>

#include "Data/Reward.h"

struct ItemParam {
    int ItemType = 0;  // an item or a currency, or one of these
    static constexpr int Relic = 1000, Unit = 2000, Skin = 2001, Profile = 3000, ProfileFrame = 3001;
    int ItemId = 0;  // which relic, unit ...
    int Count = 0;
    std::string Text{};  // shown in place of the count

    static ItemParam MakeParam(int itemType, int count) { return {itemType, 0, count}; }
    static ItemParam MakeParam(int itemType, std::string text) { return {itemType, 0, 0, std::move(text)}; }
    static ItemParam ToItem(const FixedReward& reward) { return {reward.ItemType, reward.ItemId, reward.Count}; }

    std::string CountText() const { return Text.empty() ? std::to_string(Count) : Text; }
    // These are empty for what the tables don't know.
    std::string NameText() const;
    std::string IconPath() const;
    std::string HighQualityIconPath() const;
};
