// Shows one unit in full, and lets the player upgrade, buy, favour, dress and reset it. The unit tab opens it with
// buttons and arrows; rewards and rankings open it read-only:
//     co_await Open(UnitInformationParam{.TableData = unit});
#pragma once

#include "Engine/Ui/ScrollArea.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/GaugeView.h"
#include "Screens/Collection/QuickArrows.h"
#include "Screens/Common/Descriptions.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/InGameMythicalUnitChildrenView.h"
#include "Screens/Common/SkillButtonView.h"
#include "Screens/Common/UnitDetailViews.h"

struct UpgradeProgress;

class UnitInformationPopup final : public Popup<UnitInformationParam> {
  public:
    // Tutorials point at these two.
    WIDGET(ButtonView, upgradeButton);
    WIDGET(Node, CloseButtonRoot);

    // These open the tooltip. A skill that only the other form has switches to that form.
    Task<> ShowSkillDetail(const Table::Skill* skill);
    void ShowAbility(const SkillButtonView* button, const Table::PlayerUnitAbility::Ability& ability);

    // Lists the skills that need no unlocking over the pages, until the next redraw. No button calls it.
    void RefreshDefaultSkills();

  private:
    WIDGET(TopGoodsView, topGoodsView);
    WIDGET(QuickArrows, quickArrows);
    WIDGET(Image, iconImage);
    WIDGET(Image, gradeImage);
    WIDGET(Label, nameText);
    WIDGET(Label, levelText);
    WIDGET(Label, gradeText);
    WIDGET(Label, raceText);
    WIDGET(Label, rangeText);
    WIDGETS(Burst, upgradeEffects, 5);  // By grade.

    WIDGET(GaugeView, gaugeView);
    WIDGET(Node, upgradeRoot);
    WIDGET(GaugeView, mythicalGauge);
    WIDGET(Node, mythicalUpgradeRoot);
    WIDGETS(Node, mythicalRoots, 2);
    WIDGETS(InGameMythicalUnitChildrenView, needUnitViews, 4);

    WIDGET(UnitStatusView, status_AttackDamage);
    WIDGET(UnitStatusView, status_AttackSpeed);
    WIDGETS(SkillButtonView, skillButtons, 5);
    WIDGET(UnitSkillDetailView, unitSkillDetailView);

    // The pages of the layout's TabStrip, which keeps its selection across units and showings.
    WIDGETS(UnitOptionView, optionViews, 5);
    WIDGETS(Node, mapBlocks, 18);  // By board cell.
    WIDGET(Label, unitDescText);
    WIDGET(ScrollArea, passiveSkillList);
    WidgetList<PassiveSkillView> passiveSkillViews;

    WIDGET(ButtonView, buyButton);
    WIDGET(ButtonView, favoriteButton);
    WIDGET(ButtonView, changeButton);
    WIDGET(ButtonView, resetButton);
    WIDGET(ButtonView, skinButton);
    WIDGET(Node, skinRedDot);

    const Table::PlayerUnit* OtherForm() const;  // The transformed form, if it has the same grade.
    const Table::PlayerUnit& ShownForm() const { return Data.IsTrans && OtherForm() ? *OtherForm() : *Data.TableData; }

    void OnBeforeShow() override { ResetEffect(); }
    void OnOpen(const Param& param) override;
    void OnHide() override;
    void OnRefresh(const Param& param) override;
    void RefreshPortrait(const UpgradeProgress& progress);
    void RefreshGauge(const UpgradeProgress& progress);
    void RefreshAbilities(const UpgradeProgress& progress);
    void RefreshButtons(const UpgradeProgress& progress);
    void RefreshReddot();
    void ResetEffect();
    void ShowUnit(const Table::PlayerUnit* unit);

    Task<> OnClickUpgrade();
    Task<> OnClickBuy();
    Task<> OnClickFavorite();
    Task<> OnClickReset();
    Task<> OnClickSkin();
    void OnClickChange();
    void OnClickSkill(SkillButtonView& button) { showing.Start(ShowSkillDetail(button.Data.TableData)); }
    void OnClickLink(std::string linkId);
};
