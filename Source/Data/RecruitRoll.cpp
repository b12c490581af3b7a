/*
 * Walks the recruit rows in table order and derives a seed of its own for each runner, so that
 * equal seeds and tables give equal days wherever they are rolled.
 */
#include "Data/RecruitRoll.h"

#include "Data/Lists.h"
#include "Data/RewardRoll.h"
#include "Data/Tables/Collection.h"
#include "Data/Well512.h"

RecruitDays RollRecruit(int32_t seed, int count) {
    RecruitDays days;
    for (const Table::Recruit& row : Table::Recruit::Items()) {
        auto& day = days.emplace_back();
        for (int i = 0; i < row.SpawnCount; ++i) {
            auto draw = static_cast<int32_t>(int64_t{seed} + i + int64_t{row.Days} * 1000);  // Wraps around.
            int chosen = 0;
            Rewards::List rolled = Rewards::GetFixedReward(row.Reward, draw, {}, &chosen);
            if (rolled.empty()) continue;
            bool fails = Well512(Well512::NextSeed(draw)).NextPercentage() > Entry(row.GivePercentage, chosen);
            day.push_back({rolled[0].ItemType, rolled[0].ItemId, rolled[0].Count * count, fails});
        }
        // The day that falls short stays in the result as its last one; later days are not rolled.
        if (std::ranges::count(day, false, &RecruitReward::IsFake) < row.NeedCount) break;
    }
    return days;
}
