// What a player receives, as table cells write it:
//     [101,100,200]                    100 to 200 gold
//     [2000,4001,1,1]                  one unit 4001
//     [101,100,100]|30                 100 gold with a chance of 30 %
//     [101,9,9]|30|[102,1,1]|70        gold or diamonds, weighted 30 to 70
// RewardRoll.h turns it into what is really given.
#pragma once

#include <stdexcept>
#include <string_view>
#include <vector>

struct FixedReward {
    int ItemType = 0;
    int ItemId = 0;  // 0 for items without one
    int Count = 0;
    double flag = 0;
};

struct RewardExpress {
    int ItemType = 0;
    int ItemId = 0;                            // the grade of a random unit, the group of a box
    int StartTypeCount = 0, EndTypeCount = 0;  // a random unit comes from so many kinds; 0: from all of its grade
    int StartCount = 0, EndCount = 0;          // both included
    float Weight = 0;  // against the other alternatives; alone, a chance in per cent, 0 for always
};

struct Reward {
    std::vector<RewardExpress> RewardExpresses;

    explicit operator bool() const { return !RewardExpresses.empty(); }
    FixedReward GetFixedReward() const;  // without a roll, as screens show it
    bool Parse(std::string_view text);   // throws RewardParseException
};

struct RewardParseException : std::runtime_error {
    using std::runtime_error::runtime_error;
};

enum class RewardKind { Item, IdItem, Box, RandomRelic, RandomUnit, RandomMythical };

struct RewardContext {
    int ItemType;
    RewardKind Kind;
    int ParamLength;  // numbers in front of the counts
};
const RewardContext* GetRewardContext(int itemType);  // null: nothing of this type can be given
