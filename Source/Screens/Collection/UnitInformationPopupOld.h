// A plainer form of UnitInformationPopup, with one tab of stats for the unit and one for each skill. No screen opens
// it.
#pragma once

#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/GaugeView.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/SkillButtonView.h"
#include "Screens/Common/UnitDetailViews.h"

struct UnitInformationOldParam {
    static constexpr int InfoTab = -1;
    const Table::PlayerUnit* TableData = nullptr;
    int CurrentTabIndex = InfoTab;  // Else an index into the unit's skills.
};

class UnitInformationPopupOld final : public Popup<UnitInformationOldParam> {
  public:
    WIDGET(ButtonView, upgradeButton);
    WIDGET(Node, CloseButtonRoot);

  private:
    WIDGET(TopGoodsView, topGoodsView);
    WIDGET(Image, iconImage);
    WIDGET(Label, nameText);
    WIDGET(Label, levelText);
    WIDGET(GaugeView, gaugeView);
    WIDGET(Label, descriptionTitleText);
    WIDGET(Label, descriptionText);
    WIDGETS(UnitStatusView, statusViews, 11);
    WIDGET(ButtonView, infoButton);
    WIDGETS(SkillButtonView, skillButtons, 5);
    WIDGET(Node, tabHighlight);
    WIDGETS(Burst, upgradeEffects, 5);  // By grade.
    WIDGET(Node, recipeRoot);
    WIDGETS(Image, needUnitIcons, 4);
    WIDGET(ButtonView, recipeButton);
    WIDGET(ButtonView, buyButton);

    void OnOpen(const Param& param) override;
    void OnAfterHide() override { recipeRoot.Show(false); }
    void OnRefresh(const Param& param) override;
    void RefreshTab(int level);

    void SelectTab(int index);
    void OnClickRecipe() { recipeRoot.Show(!recipeRoot.ActiveSelf()); }
    Task<> OnClickBuy();
    Task<> OnClickUpgrade();
};
