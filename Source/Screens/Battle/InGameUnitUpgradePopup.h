// The upgrades that last for one battle: the attack damage of three grade groups, and the summon level. The popup
// covers only the bottom bar. A banner announces each attack upgrade, and a bubble shows the new summon odds.
#pragma once

#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/ValueTextView.h"
#include "Screens/Battle/Banners.h"

struct InGameUpgradeParam {
    EUnitGradeType GradeType = EUnitGradeType::Common;
    int Level = 0;  // The group's level before the upgrade.
    static InGameUpgradeParam Example() { return {EUnitGradeType::Legend, 2}; }
};
class InGameUpgradeView final : public ShowEffectView<InGameUpgradeParam> {
    WIDGET(Label, gradeText);
    WIDGET(Label, percentageText);
    void OnRefresh(const Param& param) override;
};

class InGameSpawnPercentageView final : public AnimationView<> {
    TRAIT(ActiveWhileVisible());
    WIDGETS(Label, percentageTexts, 4);  // By grade.
    void OnRefresh(const Param&) override;
};

class InGameUnitUpgradePopup final : public Popup<> {
  public:
    // Tutorials point at these.
    WIDGET(ButtonView, spawnButton);
    ButtonView& EpicAttackDamageButton() const { return attackUpgradeButtons[1]; }

    void ShowPercentageDetail();
    void HidePercentageDetail() { spawnPercentageView.Hide(); }

  private:
    TRAIT(RefreshOncePerFrame());
    WIDGET(ValueTextView, pointText);
    WIDGET(ValueTextView, specialPointText);
    // By group: common and rare, epic, legend and myth.
    WIDGETS(ButtonView, attackUpgradeButtons, 3);
    WIDGETS(Animator, attackUpgradeAnims, 3);
    WIDGET(Animator, spawnAnim);
    WIDGET(InGameSpawnPercentageView, spawnPercentageView);

    void OnShow() override;
    void OnRefresh(const Param&) override;
    void OnClickAttackDamage(int group);
    void OnClickSpawnLevel();
    void Celebrate(Animator& card, std::string_view sound);

    Scope oddsShown;
};
