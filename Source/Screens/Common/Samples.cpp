// A sample page with every item, currency, unit and player widget. The game never opens it; try `draw SampleCollection
// picture.png`.
#include "Data/Tables/Collection.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Units.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Common/ProfileView.h"
#include "Screens/Common/ReddotView.h"
#include "Screens/Common/RelicItemView.h"
#include "Screens/Common/SkillButtonView.h"
#include "Screens/Common/SkinItemView.h"
#include "Screens/Common/UnitItemView.h"

namespace {

// The lists are filled with fixed parameters, but several cards also read the current player's
// data, so the picture depends on that player as well.
class SampleCollection final : public Page<> {
    WIDGET(TopGoodsView, goods);
    WIDGETS(UnitItemView, units, 8);
    WIDGETS(RelicItemView, relics, 4);
    WIDGETS(SkinItemView, skins, 3);
    WIDGETS(ItemResourceView, rewards, 6);
    WIDGETS(ItemView, items, 3);
    WIDGETS(GainItemView, gains, 2);
    WIDGETS(ProfileView, players, 3);
    WIDGETS(SkillButtonView, skills, 5);

    void OnRefresh(const Param&) override {
        using Table::PlayerUnit;
        goods.Refresh({{1, 101, 102}});
        // The cards take turns in showing an option: the new mark, the favourite button, a count
        // of 12, a price. A card that leaves IsNew unset asks the player data for it, and none is
        // a thumbnail, so units the player doesn't own are drawn locked.
        units.Fill(std::vector<UnitItemParam>{{.TableData = PlayerUnit::Get(1001), .IsNew = true},
                                              {.TableData = PlayerUnit::Get(2001), .showFavorite = true},
                                              {.TableData = PlayerUnit::Get(3001)},
                                              {.TableData = PlayerUnit::Get(4001), .GiveCount = 12},
                                              {.TableData = PlayerUnit::Get(5001)},
                                              {.TableData = PlayerUnit::Get(5002), .isShowPrice = true},
                                              {.TableData = PlayerUnit::Get(1005)},
                                              {.TableData = PlayerUnit::Get(5005)}});
        // The row has to be taken by reference, because the parameter keeps its address. The
        // address of a by-value copy would dangle as soon as the lambda returns.
        relics.Fill(Table::Relic::Items(),
                    [](const Table::Relic& relic) { return RelicItemParam{.TableData = &relic}; });
        // unitId is passed beside the row because the card uses it, not the row, to look up the
        // worn skin and the ownership.
        skins.Fill(Table::UnitSkin::Items(), [](const Table::UnitSkin& skin) {
            return SkinItemParam{.TableData = &skin, .unitId = skin.UnitId};
        });
        // These rows aren't the widget's own parameter type, so Fill gets a converter as its
        // second argument. The units and players above and below need none.
        rewards.Fill(
            std::vector<FixedReward>{
                {101, 0, 1200}, {102, 0, 50}, {2000, 4001, 3}, {1000, 10001, 2}, {2001, 11001, 1}, {3001, 2, 1}},
            ItemResourceViewParam::FromFixedReward);
        items.Fill(std::vector<ItemParam>{{101, 0, 1200}, {103, 0, 5}, {.ItemType = 201, .Text = "3/10"}},
                   ItemViewParam::FromItemParam);
        gains.Fill(std::vector<ItemParam>{{102, 0, 50}, {103, 0, 5}}, GainItemParam::FromItemParam);
        // The last nickname contains "<b>", so the picture shows how a tag inside a player's name
        // is drawn.
        players.Fill(std::vector<ProfileParam>{ProfileParam::Mine(),
                                               {.Nickname = "队友", .Level = 7, .ProfileId = 120010, .IsVIP = true},
                                               {.Nickname = "路人<b>",
                                                .Level = 42,
                                                .ProfileId = 150030,
                                                .ProfileFrameId = 2,
                                                .isOpenFromRankPage = true}});
        // The row is dereferenced at once, so unit 5001 has to be in the table.
        const auto& unit = *PlayerUnit::Get(5001);
        std::vector<SkillButtonParam> buttons;
        for (const Table::Skill* skill : unit.AllSkills())
            buttons.push_back(SkillButtonParam::MakeSkill(skill, false, {}));
        // At unit level 7, an ability of level 6 is drawn open and one of level 9 locked. An index
        // past the unit's abilities makes Ability() null, and the button then has neither ability
        // nor skill to draw.
        for (int i = 0; i < 4; ++i) buttons.push_back(SkillButtonParam::MakeAbility(unit, 7, i, {}));
        skills.Fill(buttons);
    }
};
REGISTER_SCREEN(SampleCollection);

}  // namespace
