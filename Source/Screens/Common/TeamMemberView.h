// One of a battle's two players, with their share of the contribution and their myth units. The battle history and the
// ranking's details show a pair of them. A tap on a unit opens its information.
#pragma once

#include "Protocol/GDRole.h"
#include "Screens/Common/ProfileView.h"
#include "Screens/Common/UnitItemView.h"

struct TeamMemberParam {
    ProfileParam Profile;
    float Amount = 0;  // The player's share of the contribution, 0 to 1.
    std::vector<GDMythUnit> Myths;

    static std::vector<GDMythUnit> WithoutSkins(const std::vector<int>& unitIds);  // Older records have only ids.
    static TeamMemberParam Example() { return {ProfileParam::Mine(), 0.64f, WithoutSkins({5001, 5003, 5009, 5012})}; }
};

class TeamMemberView final : public View<TeamMemberParam> {
    WIDGET(ProfileView, profileView);
    WIDGET(Label, nameText);
    WIDGET(Label, amountText);
    WIDGETS(UnitItemView, unitItemViews, 5);
    WIDGET(Node, noUnitObj);

    void OnRefresh(const Param& param) override;
    Task<> OnClickUnit(UnitItemView& card);
};
