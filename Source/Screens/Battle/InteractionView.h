// The overlay on a selected cell: the attack range and the buttons to merge, sell, hunt or use a myth unit's special.
// The buttons call the record's callbacks.
#pragma once

#include "Battle/Field/Board.h"
#include "Framework/Signals.h"
#include "Framework/Ui/ButtonView.h"

struct InteractionParam {
    Ref<BoardCellObject> BoardCell;
    bool IsAttackRangeOnly = false;  // Set while the units are being dragged.
    Action<BoardCellObject&> OnUpgrade, OnSell, OnHunt;
    PlayerUnit* Unit() const { return BoardCell ? BoardCell->GetUnit() : nullptr; }
};

class InteractionView final : public View<InteractionParam> {
  public:
    // Tutorials hide some parts and point at others.
    bool ShowRoot = true, ShowSellButton = true, ShowAttackRange = true;
    bool ShowHuntButton = false;  // Set if the battle has a hunt.
    WIDGET(ButtonView, upgradeButton);
    WIDGET(ButtonView, huntButton);
    WIDGET(ButtonView, specialButton);
    Ref<Node> BottomCircle;  // Drawn on the ground, under the units.

    void RefreshSpecialSkill(const Param& param);

  private:
    TRAIT(ActiveWhileVisible());
    TRAIT(RefreshOncePerFrame());  // While two cells swap their units, one is empty for a moment.
    TRAIT(HiddenBy(InGameSignal::Event_GameFinish));
    WIDGET(Node, root);
    WIDGET(ButtonView, sellButton1);  // For common units.
    WIDGET(ButtonView, sellButton2);  // For higher grades, which pay special points.

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param&) override { selectedAt = Loop().RealTime(); }
    void OnShow() override;
    void OnHide() override;
    void Release() override;
    void OnLateUpdate() override;
    void RefreshButtons(const BoardCellObject& cell, const PlayerUnit& unit);
    void RefreshGround(const Param& param, const PlayerUnit& unit);
    void BringForward(const std::vector<PlayerUnit*>& units);  // Also restores the previous selection's order.
    void Follow();
    bool TrySelectTapped() const;
    Task<> Sell();
    Task<> UseSpecial();
    void HideIfEmpty();
    void OnClickUpgradeButton();
    void OnClickHuntButton();
    // These can't be undone, so they are tasks, for which a double tap counts once.
    Task<> OnClickSellButton();
    Task<> OnClickSpecialButton();

    std::vector<Ref<SortingGroup>> selectedUnits;
    RealSeconds selectedAt, pressedAt;
};
