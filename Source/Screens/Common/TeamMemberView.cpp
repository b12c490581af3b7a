/*
 * Shows a player's profile, share and myth units. The units are filtered before anything is drawn
 * from them, so the empty notice and the cards agree.
 */
#include "Screens/Common/TeamMemberView.h"

#include "Data/Tables/Units.h"
#include "Engine/Numbers.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Common/Descriptions.h"

REGISTER_SCREEN(TeamMemberView);

SCREEN_EXAMPLE(TeamMemberView, TeamMemberViewLarge) { return TeamMemberParam::Example(); }

std::vector<GDMythUnit> TeamMemberParam::WithoutSkins(const std::vector<int>& unitIds) {
    std::vector<GDMythUnit> myths;
    for (int id : unitIds) myths.push_back({.unitId = id});
    return myths;
}

void TeamMemberView::OnRefresh(const Param& param) {
    profileView.Refresh(param.Profile);
    nameText.SetText(param.Profile.Nickname);
    amountText.Set("{0}%", RoundToInt(param.Amount * 100.0f));

    std::vector<GDMythUnit> myths = param.Myths;
    // Drops ids that the unit table doesn't have. Their cards would have a null row, which
    // OnClickUnit() dereferences.
    std::erase_if(myths, [](const GDMythUnit& myth) { return !Table::PlayerUnit::Get(myth.unitId); });
    noUnitObj.Show(myths.empty());
    unitItemViews.Fill(myths, [this](const GDMythUnit& myth) {
        // IsNew is set because an empty one would be looked up in the viewer's own data.
        // IsThumbnail likewise keeps the viewer's worn skin and locks off the card.
        return UnitItemParam{.TableData = Table::PlayerUnit::Get(myth.unitId),
                             .OnClick = {this, &TeamMemberView::OnClickUnit},
                             .IsNew = false,
                             .IsThumbnail = true,
                             .IsSkin = myth.skinId > 0,
                             .skinId = myth.skinId};
    });
}

Task<> TeamMemberView::OnClickUnit(UnitItemView& card) {
    const Table::PlayerUnit* unit = card.Data.TableData;
    return Open(UnitInformationParam{.TableData = unit->Origin ? unit->Origin : unit});
}
