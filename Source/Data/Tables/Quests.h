// Tables of achievements, daily and social quests, live-streaming quests and invitations.
#pragma once

#include "Data/Enums.h"
#include "Data/Reward.h"
#include "Data/Table.h"

namespace Table {

struct AchievementQuest {
    KEYED_TABLE(AchievementQuest, EQuest);
    static constexpr int Unread[] = {3, 6};

    EQuest Id{};
    int Type = 0;
    std::string Text;
    std::vector<int> NeedCount;  // One entry per step.
    Reward Reward_1;
    std::string MissionDone;  // "{0}" takes the step's count.
    int Goto = 0;

    // The last index into NeedCount, not the number of steps: three entries give 2, and an empty
    // list gives -1.
    int GetMaxStep() const { return static_cast<int>(NeedCount.size()) - 1; }
    int GetNeedCount(int step) const;
};

// Keyed by EQuest like AchievementQuest, but with a single NeedCount instead of one per step.
struct DailyQuest {
    KEYED_TABLE(DailyQuest, EQuest);
    static constexpr int Unread[] = {2};

    EQuest Id{};
    int Type = 0;
    std::string Text;
    int NeedCount = 0;
    Reward Reward_1;
    int Order = 0;
};

struct DailyQuestReward {  // The boxes that daily quest points open.
    KEYED_TABLE(DailyQuestReward, int);
    int Id = 0;
    // Last() ranks the boxes by this value, not by Id or row order.
    int NeedPoint = 0;
    Reward Reward_1, Reward_2, Reward_3;

    std::vector<Reward> Rewards;

    static const DailyQuestReward* Last();  // The box that needs the most points.
};

enum class GameliveQuestMode { WeeklyLiveQuest, LiveQuest, ChainLiveQuest };
// The values follow the order, from StreamingDuration as 0 to StreamingDays as 8, so inserting or
// moving a name renumbers those after it.
enum class QuestType {
    StreamingDuration,
    StreamingLikeNum,
    ViewerNum,
    CarryNewbee,
    ClearHard,
    ClearHardWave,
    WeaponMax,
    TransferSuccess,
    StreamingDays,
};
enum class ResetType { Lifelong, WeeklyReset, DailyReset };

struct GameLiveQuest {
    KEYED_TABLE(GameLiveQuest, int);
    int id = 0;
    GameliveQuestMode questMode{};
    QuestType type{};
    std::string name;
    int needCount = 0;
    int condCount = 0;
    ResetType resetType{};
    Reward Reward_1, Reward_2, Reward_3;
};

struct SocialQuest {
    KEYED_TABLE(SocialQuest, int);
    int Id = 0;
    std::string Name;
    // GetByType() searches this plain int, which is neither the table's key nor the ResetType.
    int Type = 0;
    int NeedPoint = 0;
    ESocialQuestType ResetType{};
    Reward Reward_1;

    // Gives the first row of this type, or null if there is none; later rows with the same Type
    // are not reached.
    static const SocialQuest* GetByType(int type);
};

struct ShareQuest {
    KEYED_TABLE(ShareQuest, int);
    int Id = 0;
    std::string Text;
    int NeedCount = 0;  // Invited players.
    Reward Reward_1;
};

struct InviteReward {
    KEYED_TABLE(InviteReward, int);
    int Id = 0;
    int NeedCount = 0;
    Reward Reward_1;
};

}  // namespace Table
