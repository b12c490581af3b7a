// A button of the bottom bar that summons a myth unit at once: all of its recipe stands on the player's board.
#pragma once

#include "Framework/Ui/View.h"
#include "Screens/Common/ItemView.h"

namespace Table {
struct MythicalUnit;
}

enum class ETutorialBStatus { None, Disable, CanSummon, AfterSummon };  // in the tutorial on myth units

struct InGameMythicalQuickItemParam {
    const Table::MythicalUnit* TableData = nullptr;
    ETutorialBStatus TutorialBStatus{};
    Action<> OnSummoned;  // it has gone; another one may take its place
    static InGameMythicalQuickItemParam Example();
};

class InGameMythicalQuickItemView final : public View<InGameMythicalQuickItemParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Animator, anim);
    WIDGET(Image, quickImage);
    WIDGET(Image, buttonBg);
    WIDGET(Label, summonText);
    OPTIONAL_WIDGET(Node, favoriteButton);
    OPTIONAL_WIDGET(Node, summonTips);  // the player has marked this recipe
    OPTIONAL_WIDGET(MissionGaugeView, summonTipsIcon);
    OPTIONAL_WIDGET(Node, canSummonIcon);
    OPERATION(OnClick);
    void OnRefresh(const Param& param) override;
    void OnOpen(const Param&) override;
    Task<> OnClick();

    bool going = false;
    Scope leaving;
};
