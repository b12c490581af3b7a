// A bottom-bar button that summons a myth unit whose ingredients are all on the player's board.
#pragma once

#include "Framework/Ui/View.h"
#include "Screens/Common/ItemView.h"

namespace Table {
struct MythicalUnit;
}

enum class ETutorialBStatus { None, Disable, CanSummon, AfterSummon };  // Steps of the myth tutorial.

struct InGameMythicalQuickItemParam {
    const Table::MythicalUnit* TableData = nullptr;
    ETutorialBStatus TutorialBStatus{};
    Action<> OnSummoned;  // Called once the button has hidden and can be reused.
    static InGameMythicalQuickItemParam Example();
};

class InGameMythicalQuickItemView final : public View<InGameMythicalQuickItemParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Animator, anim);
    WIDGET(Image, quickImage);
    WIDGET(Image, buttonBg);
    WIDGET(Label, summonText);
    OPTIONAL_WIDGET(Node, favoriteButton);
    OPTIONAL_WIDGET(Node, summonTips);  // Shown if the player marked this recipe.
    OPTIONAL_WIDGET(MissionGaugeView, summonTipsIcon);
    OPTIONAL_WIDGET(Node, canSummonIcon);
    OPERATION(OnClick);
    void OnRefresh(const Param& param) override;
    void OnOpen(const Param&) override;
    Task<> OnClick();

    bool going = false;
    Scope leaving;
};
