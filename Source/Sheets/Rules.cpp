#include "Sheets/Rules.h"

#include "Data/Reward.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Skills.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"

using namespace Table;

namespace Rules {

static bool Exists(const RewardExpress& given) {
    switch (given.ItemType) {
        case 300: return Box::GetBox(given.ItemId, 1);
        case 500: return !PlayerUnit::GetOwnable(static_cast<EUnitGradeType>(given.ItemId)).empty();
        case 1000: return Relic::Has(given.ItemId);
        case 2000: return PlayerUnit::Has(given.ItemId);
        case 2001: return UnitSkin::Has(given.ItemId);
        case 3001: return ProfileFrame::Has(given.ItemId);
        default: return true;
    }
}

static void RewardsExist(const Report& report) {
    for (const TableInfo* info : AllTables()) {
        auto rows = info->rows();
        for (const TableColumn& column : info->columns) {
            if (column.type != &TypeOf<Reward>()) continue;
            for (size_t i = 0; i < rows.size(); ++i) {
                auto& reward = *reinterpret_cast<const Reward*>(static_cast<const char*>(rows[i]) + column.offset);
                for (const RewardExpress& given : reward.RewardExpresses) {
                    int row = info->isConfig ? column.position : static_cast<int>(i);
                    if (!Exists(given))
                        report(info->name, row, column.name,
                               fmt::format("there is no {} of type {}", given.ItemId, given.ItemType));
                    if (given.StartCount > given.EndCount)
                        report(info->name, row, column.name, "the counts are the wrong way round");
                }
            }
        }
    }
}

static const Rule rules[] = {
    // ---- links ----
    RewardsExist,
    Links<Monster>(&Wave::MonsterId),
    Links<Monster>(&Wave::BossMonsterId),
    Links<WaveGroup>(&Wave::WaveGroup),
    Links<WaveGroup>(&WaveRoad::WaveGroup),
    Links<WaveGroup>(&ChallengeMonster::WaveGroup),
    Links<WaveGroup>(&HuntMonster::WaveGroup),
    Links<Monster>(&ChallengeMonster::MonsterId),
    Links<Monster>(&HuntMonster::MonsterId),
    Links<Monster>(&BonusMonster::MonsterId),
    Links<Skill>(&PlayerUnit::SkillIds),
    Links<Skill>(&PlayerUnit::InitializeSkillIds),
    Links<Skill>(&PlayerUnit::PassiveSkillIds),
    Links<Skill>(&PlayerUnit::AttackSkillIds),
    Links<Skill>(&PlayerUnit::ChanceSkillIds),
    Links<Skill>(&PlayerUnit::ActiveSkillIds),
    Links<ShopProduct>(&PlayerUnit::ProductMoveToId),
    Links<PlayerUnit>(&PlayerUnitAbility::Id),
    Links<PlayerUnit>(&MythicalUnit::Id),
    Links<PlayerUnit>(&MythicalUnit::NeedUnit),
    Links<PlayerUnit>(&UnitSkin::UnitId),
    Links<Item>(&UnitSkin::CostId),
    Links<Item>(&ChargeItem::Id),
    Links<Shop>(&ShopProduct::ShopId),
    Links<Item>(&ShopProduct::CostId),
    Links<ShopProduct>(&ShopTrigger::Id),
    Links<Schedule>(&ShopTrigger::ScheduleId),
    Links<ShopProduct>(&ShopSubscribe::Id),
    Links<MailFormat>(&ShopSubscribe::MaillFormatId),
    Links<ShopProduct>(&ShopConfig::RelicBoxIds),
    Links<ShopProduct>(&ShopConfig::Relic10BoxIds),
    Links<ShopProduct>(&ShopConfig::MythicalProductIds),
    Links<ShopProduct>(&ShopConfig::DailyShopFreeProductIds),
    Links<ShopProduct>(&ShopConfig::FreeGoldProductId),
    Links<ShopProduct>(&ShopConfig::AdsGoldProductId),
    Links<ShopProduct>(&ShopConfig::GoldProductIds),
    Links<ShopProduct>(&ShopConfig::MythicStoneProductIds),
    Links<ShopProduct>(&ShopConfig::VIPProductId),
    Links<ShopProduct>(&ShopConfig::VVIPProductId),
    Links<ShopProduct>(&ShopConfig::StepPackageIds),
    Links<ShopProduct>(&ShopConfig::UnitPackage1Id),
    Links<ShopProduct>(&ShopConfig::UnitPackage2Id),
    Links<ShopProduct>(&ShopConfig::NewbeePackageId),
    Links<ShopProduct>(&WavePassConfig::WavePassProductId),
    Links<Profile>(&HiddenProfile::Id),
    Links<Tutorial>(&Tutorial::NextTutorialId),
    Links<Tutorial>(&TutorialConfig::SkipTutorialIds),

    // ---- texts ----
    Links<Text>(&Skill::Name),
    Links<Text>(&Skill::Description),
    Links<Text>(&Skill_5012_Ability::TreasureName),
    Links<Text>(&Skill_5012_Ability::TreasureDesc),
    Links<Text>(&PlayerUnit::Name),
    Links<Text>(&PlayerUnit::Description),
    Links<Text>(&Monster::Name),
    Links<Text>(&Monster::Description),
    Links<Text>(&Mission::TitleName),
    Links<Text>(&Mission::Description),
    Links<Text>(&Relic::TitleName),
    Links<Text>(&Relic::Description),
    Links<Text>(&Relic::Description2),
    Links<Text>(&UnitSkin::Name),
    Links<Text>(&UnitSkin::Description),
    Links<Text>(&DailyLuck::Text),
    Links<Text>(&DailyLuck::Description),
    Links<Text>(&Item::Name),
    Links<Text>(&Item::Description),
    Links<Text>(&Profile::Name),
    Links<Text>(&Profile::Desc),
    Links<Text>(&ProfileFrame::Desc),
    Links<Text>(&AchievementQuest::Text),
    Links<Text>(&AchievementQuest::MissionDone),
    Links<Text>(&DailyQuest::Text),
    Links<Text>(&GameLiveQuest::name),
    Links<Text>(&SocialQuest::Name),
    Links<Text>(&ShareQuest::Text),
    Links<Text>(&PlayerRequest::TitleName),
    Links<Text>(&ShopProduct::Name),
    Links<Text>(&ShopProduct::DescL),
    Links<Text>(&ShopProduct::DescR),
};

std::span<const Rule> All() { return rules; }

}  // namespace Rules
