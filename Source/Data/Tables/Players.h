// The player outside the battle: avatars, frames, levels, names, stamina.
#pragma once

#include "Data/Enums.h"
#include "Data/Reward.h"
#include "Data/Table.h"

namespace Table {

struct HiddenProfile {
    KEYED_TABLE(HiddenProfile, int);
    int Id = 0;  // of the profile
    int UnitId = 0;
    int ProfileId = 0;
    EHiddenCountType CountType{};
    std::vector<int> Params;  // the first one: what a unit has to reach
};

struct Profile {
    KEYED_TABLE(Profile, int);
    int Id = 0;
    int SortOrder = 0;
    std::string Name;
    std::string Desc;
    EQuest AchieveType{};  // what unlocks it
    int AchieveValue = 0;
    int NeedCount = 0;       // 0: there from the start
    bool isCanView = false;  // not to be chosen

    const Table::HiddenProfile* HiddenProfile = nullptr;

    bool IsHidden() const { return HiddenProfile != nullptr; }
    std::string AssetPath() const;
    std::string IconPath() const;
    static std::vector<const Profile*> GetProfileData(EQuest type, int value);
    void Link() { HiddenProfile = AchieveType == EQuest::HiddenProfile ? Table::HiddenProfile::Get(Id) : nullptr; }
};

struct ProfileFrame {
    KEYED_TABLE(ProfileFrame, int);
    int Id = 0;
    int SortOrder = 0;
    EFrameGradeType GradeType{};
    std::string Name;
    std::string Desc;
    int LimitTime = 0;  // in seconds; 0: for good

    std::string AssetPath() const { return "Icon/ProfileFrame/" + Name; }
};

struct UserLevel {
    KEYED_TABLE(UserLevel, int);
    static constexpr int Unread[] = {1};

    int Level = 0;
    int NeedExp = 0;  // to complete this level
    Reward Reward_1, Reward_2, Reward_3;

    std::vector<Reward> Rewards;

    static int GetMaxLevel() { return static_cast<int>(Items().size()); }
    static int GetNeedExp(int level);  // that of the last one from there on
};

struct UserConfig {
    CONFIG_TABLE(UserConfig);
    int LinkRewardCount = 0;
    int MailHideDays = 0;  // after it has run out
    float ToastNoticeDuration = 0;
    float BusGuideContributionAmount = 0;
    int RecruitManyCount = 0;
    int GameRecordCount = 0;         // battles remembered
    float RTTDataSendingChance = 0;  // 0 to 1
};

struct StaminaConfig {
    CONFIG_TABLE(StaminaConfig);
    int StaminaAdsCount = 0;  // a day
    int AdsStaminaGiveCount = 0;
    int PaidStaminaGiveCount = 0;
};

struct NicknameConfig {
    CONFIG_TABLE(NicknameConfig);
    int MinLength = 0;
    int MaxLength = 0;

    static bool HasInvalidCharacter(std::string_view nickname);  // letters and digits of any language are fine
};

struct PlayerRequest {
    KEYED_TABLE(PlayerRequest, EPlayerRequest);
    EPlayerRequest Id{};
    std::string TitleName;
    float Duration = 0;
};

}  // namespace Table
