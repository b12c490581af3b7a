// Rewards as they are written in table cells:
//     [101,100,200]                    100 to 200 gold
//     [2000,4001,1,1]                  one unit 4001
//     [101,100,100]|30                 100 gold with a chance of 30 %
//     [101,9,9]|30|[102,1,1]|70        gold or diamonds, weighted 30 to 70
// RewardRoll.h rolls the concrete items.
#pragma once

#include <stdexcept>
#include <string_view>
#include <vector>

struct FixedReward {
    int ItemType = 0;
    int ItemId = 0;  // 0 for item types without ids.
    int Count = 0;
    double flag = 0;
};

struct RewardExpress {
    int ItemType = 0;
    int ItemId = 0;                            // Also the grade of a random unit, or the group of a box.
    int StartTypeCount = 0, EndTypeCount = 0;  // Distinct kinds of a random unit; 0 for its whole grade.
    int StartCount = 0, EndCount = 0;          // Inclusive.
    // The weight among alternatives. For a single one it is a chance in per cent, and 0 means always.
    float Weight = 0;
};

struct Reward {
    std::vector<RewardExpress> RewardExpresses;

    explicit operator bool() const { return !RewardExpresses.empty(); }
    FixedReward GetFixedReward() const;  // The first alternative with its lowest count, for display.
    bool Parse(std::string_view text);   // Throws RewardParseException.
};

struct RewardParseException : std::runtime_error {
    using std::runtime_error::runtime_error;
};

enum class RewardKind { Item, IdItem, Box, RandomRelic, RandomUnit, RandomMythical };

struct RewardContext {
    int ItemType;
    RewardKind Kind;
    int ParamLength;  // The number of fields before the two counts.
};
const RewardContext* GetRewardContext(int itemType);  // Null if rewards can't give this item type.
bool IsCurrency(int itemType);                        // Whether the type has an amount and no ids.
