// The lobby's unit tab: a sortable grid of every unit that a player can own, and the myth counters. The page creates it
// on first use; other screens reach it through Lobby.h.
#pragma once

#include "Engine/Ui/ScrollArea.h"
#include "Framework/Ui/ButtonView.h"
#include "Screens/Collection/CardSections.h"
#include "Screens/Collection/CollectionOrder.h"
#include "Screens/Common/UnitItemView.h"

class UnitInformationPopup;

struct OrderButtonParam {
    std::vector<EOrder> Orders{EOrder::GradeAsc, EOrder::GradeDesc, EOrder::LevelAsc, EOrder::LevelDesc};
    Action<EOrder> OnClick;
};

// A sort button. Each tap selects the next of its orders; the selection outlives the record.
class OrderButtonView final : public View<OrderButtonParam> {
  public:
    EOrder GetOrder() const { return orderIndex < Data.Orders.size() ? Data.Orders[orderIndex] : EOrder::GradeAsc; }

  private:
    WIDGET(Node, ascArrow);
    WIDGET(Node, descArrow);
    OPERATION(OnClick);
    size_t orderIndex = 0;

    void OnRefresh(const Param& param) override;
    void OnClick();
};

struct UnitTabParam {};

class UnitTabView final : public View<UnitTabParam> {
  public:
    // ---- for tutorials
    WIDGET(ScrollArea, unitScroll);
    WidgetList<UnitItemView> unitItemViews;         // In display order; the inactive ones at the end are unused.
    Ref<UnitInformationPopup> informationPopup;     // Null until a card has been tapped.
    Vec2 GetLocalPosition(const Node& card) const;  // In the grid; y is the distance from its top.
    Task<> MoveScroll(float localPositionY);

  private:
    enum Tab { AllUnits, MythUnits };

    TRAIT(ActiveWhileVisible());
    CardSections& sections = unitScroll.node.GetOrAdd<CardSections>();
    WIDGETS(Image, tabs, 2);
    WIDGET(OrderButtonView, gradeOrderButton);
    WIDGET(OrderButtonView, levelOrderButton);
    WIDGET(Label, mythPointText);
    WIDGET(ButtonView, mythPointButton);
    WIDGET(Label, mythResetText);
    WIDGET(ButtonView, mythResetButton);
    VALUE(Vec2, MythPointDescOffset, Vec2(0, 0));
    OPERATION(OnClickTab);
    int currentTabIndex = AllUnits;
    CollectionOrder::UnitList rows;

    void OnLoad() override;
    void OnRefresh(const Param& param) override;
    void OnBeforeHide() override;
    void RefreshCounters();
    void RefreshTabs();
    void RefreshItemsState();
    UnitItemParam CardOf(const Table::PlayerUnit* unit);

    void OnClickTab(int tabIndex);
    void OnClickOrder(EOrder) { Redraw(); }
    void OnClickCounter(int itemType);
    Task<> OnClickItem(UnitItemView& card);
    Task<> OnClickFavorite(UnitItemView& card);
};
