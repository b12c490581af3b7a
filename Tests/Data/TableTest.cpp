#include <gtest/gtest.h>

#include "Data/Tables/Items.h"
#include "Sheets/Sheets.h"

// How many cells each row has, or how many values (v). Tables come from elsewhere as well, so no column may move.
TEST(Table, HasTheShapeOfItsFile) {
    std::string shapes;
    for (const TableInfo* info : AllTables()) shapes += fmt::format("{} {}{}, ", info->name, info->columns.back().position + 1, info->isConfig ? "v" : "");
    EXPECT_EQ(shapes,
              "AchievementQuest 9, AIConfig 5v, AIName 1, BanWord 1, BonusMonster 8, Box 9, ChallengeMonster 13, "
              "ChargeItem 4, ConfigVer 1v, CostConfig 6v, DailyLuck 6, DailyQuest 7, DailyQuestReward 5, GameConfig 56v, "
              "GameLiveQuest 10, HiddenProfile 5, HuntMonster 8, InviteReward 3, Item 8, MailFormat 5, MatchingConfig 10v, "
              "Mission 11, MissionConfig 2v, Monster 15, MythicalUnit 23, NicknameConfig 2v, PlayerRequest 3, PlayerUnit 41, "
              "PlayerUnitAbility 22, Profile 8, ProfileFrame 6, Recruit 5, Relic 14, RelicConfig 2v, ReviewConfig 1v, "
              "RewardMonsterConfig 9v, Schedule 5, ShareQuest 4, Shop 4, ShopConfig 26v, ShopProduct 31, ShopSubscribe 7, "
              "ShopTrigger 17, Skill 39, Skill_5010_Ability 6, Skill_5012_Ability 9, SocialQuest 6, StaminaConfig 3v, "
              "Text 6, Tutorial 10, TutorialConfig 1v, TutorialStep 4, UnitConfig 12v, UnitSell 4, UnitSkin 17, "
              "UserConfig 7v, UserLevel 6, Wave 19, WaveClearReward 3, WaveGroup 13, WavePass 5, WavePassConfig 6v, "
              "WaveReward 5, WaveRewardItem 3, WaveRoad 5, ");
}
