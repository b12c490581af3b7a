// Stands over a cell of a board: how far its units reach, and what can be done with them: merge, sell, send to the hunt, or
// what a myth unit offers.
#pragma once

#include "Battle/Field/Board.h"
#include "Framework/Ui/ButtonView.h"

struct InteractionParam {
    Ref<BoardCellObject> BoardCell;
    bool IsAttackRangeOnly = false;  // while the units are being moved
};

class InteractionView final : public View<InteractionParam> {
  public:
    bool ShowRoot = true, ShowSellButton = true, ShowAttackRange = true;  // a tutorial hides what it doesn't speak of
    bool ShowHuntButton = false;                                          // there is a hunt

  private:
    WIDGET(Node, root);
    WIDGET(ButtonView, upgradeButton);
    WIDGET(ButtonView, sellButton);
    WIDGET(ButtonView, huntButton);
    WIDGET(ButtonView, specialButton);

    void OnRefresh(const Param& param) override;
    void OnShow() override;
    void OnHide() override { if (BottomCircle) BottomCircle->SetActive(false); }
    void OnLateUpdate() override { if (IsShow()) Follow(); }
    void Follow();
    void ShowPart(std::string_view name, bool on);
    void HideIfEmpty();
    void OnClickUpgradeButton();
    void OnClickSellButton();
    void OnClickHuntButton();
    void OnClickSpecialButton();

    Ref<Node> BottomCircle;  // under the units
};
