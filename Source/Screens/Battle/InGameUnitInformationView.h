// The panel that describes the units of the selected cell: their stats with all bonuses, and their skills as tabs. It
// covers the board that wasn't tapped and follows buffs and upgrades while it is shown.
#pragma once

#include "Battle/Field/Board.h"
#include "Framework/Signals.h"
#include "Framework/Ui/View.h"
#include "Screens/Common/SkillButtonView.h"

// The treasure that the digging myth unit holds.
struct TreasureInfoParam {
    const Table::Skill_5012_Ability* TableData = nullptr;
    static TreasureInfoParam Example() { return {&Table::Skill_5012_Ability::Items().back()}; }
};
class TreasureInfoView final : public View<TreasureInfoParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Image, iconImage);
    WIDGET(Image, iconBgImage);
    WIDGETS(Node, stars, 5);
    WIDGET(Label, titleText);
    WIDGET(Label, descText);
    VALUE(std::vector<Color>, gradeBgColors);  // By the treasure's grade.
    void OnRefresh(const Param& param) override;
};

struct InGameUnitInformationParam {
    Ref<BoardCellObject> BoardCell;
    PlayerUnit* Unit() const { return BoardCell ? BoardCell->GetUnit() : nullptr; }
};

class InGameUnitInformationView final : public AnimationView<InGameUnitInformationParam> {
    TRAIT(ActiveWhileVisible());
    TRAIT(HiddenBy(GlobalSignal::Event_InGameAnyUI));
    TRAIT(HiddenBy(InGameSignal::Event_GameFinish));
    WIDGET(Node, place);
    WIDGETS(Image, unitImages, 3);
    WIDGET(Image, unitFrameImage);
    WIDGET(Image, unitGradeTableImage);
    WIDGET(Label, gradeTableText);
    WIDGET(Label, nameText);
    WIDGET(Image, raceIconImage);
    WIDGET(Label, raceText);
    WIDGET(Label, attackRangeText);
    WIDGET(Label, attackDamageText);
    WIDGET(Label, plusAttackDamageText);
    WIDGET(Label, attackSpeedText);
    WIDGET(Label, plusAttackSpeedText);
    WIDGET(Node, favoriteButton);
    WIDGET(TreasureInfoView, treasureInfoView);
    WIDGETS(SkillButtonView, skillButtons, 5);
    WIDGET(Node, titleRoot);  // Holds the skill's kind.
    WIDGET(Node, passiveRoot);
    WIDGET(Node, skillRoot);
    WIDGET(Node, activeRoot);
    WIDGET(Label, descriptionTitleText);
    WIDGET(Label, descriptionText);
    VALUE(float, ownY);  // The panel's height on the screen for the local player's units, and for the partner's.
    VALUE(float, otherY);

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param&) override { BackManager::CloseFirst(*this); }
    void OnUpdate() override;
    void OnHide() override;
    void OnAfterHide() override;
    void RefreshStats(const PlayerUnit& unit);
    void RefreshSkillButtons(const PlayerUnit& unit);
    void OnClickSkill(int index, SkillButtonView&) { Select(index); }
    OPERATION(OnClickInfo);
    void OnClickInfo() { Select(-1); }
    void Select(int tab);

    int CurrentTabIndex = 0;  // A skill, or -1 for the unit's own description.
    int LastUnitId = -1;
    RealSeconds nextRefresh;
};
