// Tables of the player's account: avatars, frames, levels, names and stamina.
#pragma once

#include "Data/Enums.h"
#include "Data/Reward.h"
#include "Data/Table.h"

namespace Table {

struct HiddenProfile {
    KEYED_TABLE(HiddenProfile, int);
    int Id = 0;  // The Profile row.
    int UnitId = 0;
    int ProfileId = 0;
    EHiddenCountType CountType{};
    std::vector<int> Params;  // The first is the value that the unit must reach.
};

struct Profile {
    KEYED_TABLE(Profile, int);
    int Id = 0;
    int SortOrder = 0;
    std::string Name;
    std::string Desc;
    EQuest AchieveType{};  // The counter that unlocks it.
    int AchieveValue = 0;
    int NeedCount = 0;       // 0 for a default avatar.
    bool isCanView = false;  // True if players can't select it.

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
    int LimitTime = 0;  // In seconds; 0 for a permanent frame.

    std::string AssetPath() const { return "Icon/ProfileFrame/" + Name; }
};

struct UserLevel {
    KEYED_TABLE(UserLevel, int);
    static constexpr int Unread[] = {1};

    int Level = 0;
    int NeedExp = 0;  // Experience needed to complete this level.
    Reward Reward_1, Reward_2, Reward_3;

    std::vector<Reward> Rewards;

    static int GetMaxLevel() { return static_cast<int>(Items().size()); }
    static int GetNeedExp(int level);  // The last row applies to all higher levels.
};

struct UserConfig {
    CONFIG_TABLE(UserConfig);
    int LinkRewardCount = 0;
    int MailHideDays = 0;  // Days after its expiry until a mail is hidden.
    float ToastNoticeDuration = 0;
    float BusGuideContributionAmount = 0;
    int RecruitManyCount = 0;
    int GameRecordCount = 0;         // The length of the battle history.
    float RTTDataSendingChance = 0;  // 0 to 1
};

struct StaminaConfig {
    CONFIG_TABLE(StaminaConfig);
    int StaminaAdsCount = 0;  // Per day.
    int AdsStaminaGiveCount = 0;
    int PaidStaminaGiveCount = 0;
};

struct NicknameConfig {
    CONFIG_TABLE(NicknameConfig);
    int MinLength = 0;
    int MaxLength = 0;

    static bool HasInvalidCharacter(std::string_view nickname);  // Letters and digits of any script are valid.
};

struct PlayerRequest {
    KEYED_TABLE(PlayerRequest, EPlayerRequest);
    EPlayerRequest Id{};
    std::string TitleName;
    float Duration = 0;
};

}  // namespace Table
