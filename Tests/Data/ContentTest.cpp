#include <gtest/gtest.h>

#include <filesystem>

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
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Picture.h"
#include "Engine/Format.h"
#include "Engine/Log.h"
#include "Engine/Scene/Layout.h"

using namespace Table;

namespace {

struct ContentTest : testing::Test {
    ContentTest() {
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
    }
    MainLoop loop;
};

TEST_F(ContentTest, LoadsAndLinks) {
    for (const auto& sheet : std::filesystem::directory_iterator("Content/Tables"))
        EXPECT_TRUE(FindTable(sheet.path().stem().string())) << sheet.path() << " has no class";
    for (const WaveGroup& group : WaveGroup::Items())
        EXPECT_TRUE(Service<Assets>().Has<Layout>(group.InGameMapResourcePath())) << group.Id;
    for (const TableInfo* info : AllTables()) EXPECT_EQ(info->state(), table::State::Read) << info->name;
}

TEST_F(ContentTest, HasAPictureForEverything) {
    std::vector<std::string> logged;
    Subscription listening = Log::Listen([&](LogLevel, const std::string& line) { logged.push_back(line); });

    for (const Item& item : Item::Items()) {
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

}  // namespace
