// Stands over a cell of a board: how far its units reach, and what can be done with them: merge, sell, send to the
// hunt, or what a myth unit offers. It changes nothing itself: its buttons call what its record says.
#pragma once

#include "Battle/Field/Board.h"
#include "Framework/Ui/ButtonView.h"
#include "Screens/Battle/Neighbours.h"
#include "Screens/Battle/ScreenOf.h"

struct InteractionParam {
    Ref<BoardCellObject> BoardCell;
    bool IsAttackRangeOnly = false;  // while the units are being moved
    Action<BoardCellObject&> OnUpgrade, OnSell, OnHunt;
    PlayerUnit* Unit() const { return BoardCell ? BoardCell->GetUnit() : nullptr; }
};

class InteractionView final : public View<InteractionParam> {
  public:
    // A tutorial hides what it doesn't speak of, and points at the rest.
    bool ShowRoot = true, ShowSellButton = true, ShowAttackRange = true;
    bool ShowHuntButton = false;  // there is a hunt
    WIDGET(ButtonView, upgradeButton);
    WIDGET(ButtonView, huntButton);
    WIDGET(ButtonView, specialButton);
    Ref<Node> BottomCircle;  // on the ground, under the units

    void RefreshSpecialSkill(const Param& param);

  private:
    TRAIT(ActiveWhileVisible());
    WIDGET(Node, root);
    WIDGET(ButtonView, sellButton1);  // of common units
    WIDGET(ButtonView, sellButton2);  // of better ones, which may bring lucky stones

    void OnRefresh(const Param& param) override;
    void OnShow() override;
    void OnHide() override;
    void Release() override;
    void OnLateUpdate() override {
        if (IsShow()) Follow();
    }
    void RefreshButtons(const BoardCellObject& cell, const PlayerUnit& unit);
    void RefreshGround(const Param& param, const PlayerUnit& unit);
    void BringForward(const std::vector<PlayerUnit*>& units);  // in place of those before
    void Follow();
    void HideIfEmpty();
    void OnClickUpgradeButton();
    void OnClickSellButton();
    void OnClickHuntButton();
    void OnClickSpecialButton();

    std::vector<Ref<SortingGroup>> selectedUnits;
    ScreenOf<InGameUnitInformationParam> information;
};
