/*
 * Checks the real files under Content instead of made-up sheets. The fixture loads the assets and
 * tables before each test, and the tests then walk the rows through the static Items() lists. They
 * compare the rows with the layouts and pictures they point to, and simulate recruits to see
 * whether the rewards shown for the recruit box agree with the rolls.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <ranges>

#include "Data/RecruitRoll.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Skills.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Data/Well512.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Picture.h"
#include "Engine/Format.h"
#include "Engine/Log.h"
#include "Engine/Scene/Layout.h"

using namespace Table;

namespace {

// The assets are added before the tables are read. As a member, loop is built before the
// constructor's body runs and lives until the test is over, so it encloses both steps.
struct ContentTest : testing::Test {
    ContentTest() {
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
    }
    MainLoop loop;
};

TEST_F(ContentTest, LoadsAndLinks) {
    // The file name without its extension must be the name of a table class.
    for (const auto& sheet : std::filesystem::directory_iterator("Content/Tables"))
        EXPECT_TRUE(FindTable(sheet.path().stem().string())) << sheet.path() << " has no class";
    for (const WaveGroup& group : WaveGroup::Items())
        EXPECT_TRUE(Service<Assets>().Has<Layout>(group.InGameMapResourcePath())) << group.Id;
    for (const TableInfo* info : AllTables()) EXPECT_EQ(info->state(), table::State::Read) << info->name;
}

TEST_F(ContentTest, HasAPictureForEverything) {
    std::vector<std::string> logged;
    // The results of the loads are dropped, so the log is the evidence: a line of whatever level
    // that arrives while listening exists fails the test at the end.
    Subscription listening = Log::Listen([&](LogLevel, const std::string& line) { logged.push_back(line); });

    for (const Item& item : Item::Items()) {
        // The icon path is a format string. Item 300 is filled in with the group of the first box,
        // so the pictures of other groups aren't tried here.
        int id = item.Id == 300 ? Box::Items().front().Group : 0;
        LoadPicture(Format(item.IconResourcePath(), id));
        LoadPicture(item.HighQualityIconPath());
    }
    for (const ShopProduct& product : ShopProduct::Items()) {
        for (const auto& name :
             {product.IconSkeleton, product.IconTitlePicture, product.IconTitleName, product.IconButtonPicture})
            if (!name.empty()) LoadPicture("Icon/ShopProduct/" + name);
    }
    for (const Profile& profile : Profile::Items()) LoadPicture(profile.IconPath());
    for (const ProfileFrame& frame : ProfileFrame::Items()) LoadPicture(frame.AssetPath());
    for (const PlayerUnit& unit : PlayerUnit::Items()) {
        LoadPicture(unit.IconResoucePath());
        LoadPicture(unit.IconRaceResoucePath());
    }
    for (const UnitSkin& skin : UnitSkin::Items()) LoadPicture(PlayerUnit::GetCurSkinIconPath(skin.Id));
    for (const Skill& skill : Skill::Items()) LoadPicture(skill.IconPath());
    for (const Relic& relic : Relic::Items()) LoadPicture(relic.IconImagePath());
    for (const Monster& monster : Monster::Items()) LoadPicture(monster.IconPath());
    for (const Skill_5012_Ability& treasure : Skill_5012_Ability::Items())
        LoadPicture("Icon/Treasure/" + treasure.IconName);
    for (const Mission& mission : Mission::Items())
        if (!mission.IconName.empty()) LoadPicture(mission.IconPath());
    EXPECT_EQ(logged, std::vector<std::string>());
}

// The popup shows the first two rewards of the recruit box as a range, and the others as a chance.
TEST_F(ContentTest, RecruitBoxDescribesWhatRecruitsBring) {
    constexpr int Recruits = 20'000, Grades = 5;
    const Box& box = *Box::GetBox(ShopConfig::Get().RecruitBoxId, 1);
    const Reward* shown[Grades] = {&box.Reward_1, &box.Reward_2, &box.Reward_3, &box.Reward_4, &box.Reward_5};
    int asShown[Grades] = {};
    // A fixed seed makes the 20,000 rolls the same in each run, so the shares below don't vary by
    // chance.
    Well512 seeds(1);
    for (int i = 0; i < Recruits; ++i) {
        int units[Grades] = {};
        for (const RecruitReward& runner : RollRecruit(seeds.Next(), 1) | std::views::join) {
            const PlayerUnit* unit = runner.ItemType == ItemType::Unit ? PlayerUnit::Get(runner.ItemId) : nullptr;
            // The grade serves as an index, so its value must lie between 0 and 4.
            if (unit && !runner.IsFake) units[static_cast<size_t>(unit->Grade)] += runner.Count;
        }
        for (size_t grade = 0; grade < Grades; ++grade) {
            const RewardExpress& range = shown[grade]->RewardExpresses.front();
            asShown[grade] +=
                grade < 2 ? units[grade] >= range.StartCount && units[grade] <= range.EndCount : units[grade] > 0;
        }
    }
    for (size_t grade = 0; grade < Grades; ++grade) {
        float share = 100.0f * static_cast<float>(asShown[grade]) / Recruits;
        // Over 20,000 rolls the standard deviation of a share is at most about 0.35 points, so a
        // tolerance of 1.5 leaves room for more than four of them.
        if (grade < 2)
            EXPECT_GT(share, 90) << grade;
        else
            EXPECT_NEAR(share, shown[grade]->RewardExpresses.front().Weight, 1.5f) << grade;
    }
}

}  // namespace
