// The parameter records of the popups that reveal rewards. Server actions open them through RewardController.
#pragma once

#include <string>
#include <vector>

#include "Data/Reward.h"

namespace Table {
struct PlayerUnit;
struct UnitSkin;
}  // namespace Table

// Currencies and other items. The popup's operation OnClickHide flies them to their counters and closes it; a later
// grant calls that operation to take the popup over. Once hidden, the popup calls Controller::Shop::CompansateOrder.
struct RewardResultParam {
    std::vector<FixedReward> FixedRewards;
    bool isDailyLuck = false;  // Closing emits Event_DailyLuck_Reward.
    bool isLobby = false;
    bool isAuto = false;  // The popup can't be skipped and closes by itself.
    std::string TitleText{};
    static RewardResultParam Example();
};

struct GiveUnitParam {
    std::vector<FixedReward> FixedRewards;
    bool IsSingle() const { return FixedRewards.size() < 2; }
    static GiveUnitParam Example();
};

struct GiveMythicalUnitParam {
    const Table::PlayerUnit* TableData = nullptr;
    int ExchangeCount = 0;  // Duplicates that were turned into myth points; 0 for a new unit.
    static GiveMythicalUnitParam Example();
};

struct GiveRelicParam {
    std::vector<FixedReward> FixedRewards;  // A mixed grant also lists its currencies here.
    bool IsPurchase = false;                // The relics come from a box that the player has just bought.
    bool IsSingle() const { return FixedRewards.size() < 2; }
    static GiveRelicParam Example();
};

// The show of a relic box being opened. The popup hides itself at the end, and RewardController reveals the relics.
struct RelicOpenParam {
    std::vector<FixedReward> FixedRewards;
};

struct GiveSkinParam {
    const Table::UnitSkin* TableData = nullptr;
    bool isNew = true;  // The player didn't own it before.
    static GiveSkinParam Example();
};

struct GiveFrameParam {
    int frameId = -1;
    static GiveFrameParam Example() { return {1}; }
};

struct LevelUpParam {
    int Level = 0;  // The new level.
    std::vector<FixedReward> Rewards;
    static LevelUpParam Example();
};
