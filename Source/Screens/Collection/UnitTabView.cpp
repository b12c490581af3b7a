/*
 * Fills the unit grid, sorts it and opens the unit popup from a tapped card. OnRefresh sets up the
 * two order buttons, sorts the units by their orders and keeps the result in rows, which is also
 * copied to the list shared through CollectionOrder. Signals that affect only the marks go to
 * RefreshItemsState, which fills the cards from the same rows, while a change of order or tab goes
 * through a full redraw.
 */
#include "Screens/Collection/UnitTabView.h"

#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Unit.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/Seen.h"
#include "Screens/Collection/UnitInformationPopup.h"
#include "Screens/Common/ScrollTo.h"

REGISTER_SCREEN(OrderButtonView);
REGISTER_SCREEN(UnitTabView);

// ---- OrderButtonView ------------------------------------------------------------------------------------------------

void OrderButtonView::OnRefresh(const Param&) {
    bool isDesc = GetOrder() == EOrder::GradeDesc || GetOrder() == EOrder::LevelDesc;
    descArrow.Show(isDesc);
    ascArrow.Show(!isDesc);
}

void OrderButtonView::OnClick() {
    // Two orders alternate 0, 1, 0. An empty list also ends at 0, where GetOrder falls back to
    // GradeAsc.
    if (++orderIndex >= Data.Orders.size()) orderIndex = 0;
    // The arrows are redrawn before the owner hears of the new order.
    Redraw();
    Data.OnClick(GetOrder());
}

// ---- UnitTabView ----------------------------------------------------------------------------------------------------

void UnitTabView::OnLoad() {
    for (auto signal : {GlobalSignal::Event_Refresh_Main_Reddot, GlobalSignal::Event_SkinChange})
        life.Listen(EventManager::Of(signal), {this, &UnitTabView::RefreshItemsState});
    life.Listen(EventManager::Of(CollectionOrder::Changed), {this, &UnitTabView::Redraw});
    for (int item : {ItemType::MythPoint, ItemType::MythReset})
        GoodsController::SetRefresh(item, {this, &UnitTabView::RefreshCounters});
}

void UnitTabView::OnRefresh(const Param&) {
    using enum EOrder;
    RefreshCounters();
    RefreshTabs();
    // Both buttons need their lists before the sort below, because GetOrder looks its index up in
    // them. The index isn't part of the record, so the player's choice survives this refresh.
    gradeOrderButton.Refresh({{GradeAsc, GradeDesc}, {this, &UnitTabView::OnClickOrder}});
    levelOrderButton.Refresh({{LevelAsc, LevelDesc}, {this, &UnitTabView::OnClickOrder}});

    const GDRole& role = OutGameClient::Role();
    rows =
        CollectionOrder::Sorted(currentTabIndex == AllUnits ? Table::PlayerUnit::GetOwnable()
                                                            : Table::PlayerUnit::GetOwnable(EUnitGradeType::Mythical),
                                role, gradeOrderButton.GetOrder(), levelOrderButton.GetOrder());
    CollectionOrder::ShownUnits() = rows;
    sections.Fill(
        unitItemViews, rows, [&](const auto* unit) { return role.IsUnitOwned(unit->Id); },
        [this](const auto* unit) { return CardOf(unit); });
}

void UnitTabView::OnBeforeHide() {
    // Leaving the tab counts as having seen every new unit, and nothing is marked when there is
    // none.
    if (Controller::Reddot::CanNewUnit()) MarkAllSeen(SeenKind::Unit);
}

void UnitTabView::RefreshCounters() {
    // The goods controller can call this at any time, also while the tab is hidden; OnRefresh
    // fills the counters when the tab is drawn again.
    if (!IsShow()) return;
    int resets = OutGameClient::MythicalResetCount();
    mythPointText.Set("{0}", OutGameClient::MythicalPoint());
    mythPointButton.Refresh({.OnClick = {this, &UnitTabView::OnClickCounter, int{ItemType::MythPoint}}});
    mythResetText.Set("{0}", resets);
    mythResetButton.RefreshIf(resets > 0, {.OnClick = {this, &UnitTabView::OnClickCounter, int{ItemType::MythReset}}});
}

void UnitTabView::RefreshTabs() {
    constexpr float SelectedWidth = 640, OtherWidth = 367;
    for (size_t i = 0; i < tabs.size(); ++i) {
        bool selected = static_cast<int>(i) == currentTabIndex;
        tabs[i].node.SetWidth(selected ? SelectedWidth : OtherWidth);
        tabs[i].Load(selected ? "UI/Tab/yellow" : "UI/Tab/night");
    }
}

// Redraws the cards' marks without sorting them again.
void UnitTabView::RefreshItemsState() {
    // Relies on rows still being in the order that the last full refresh gave the views.
    if (IsShow()) unitItemViews.Fill(rows, [this](const auto* unit) { return CardOf(unit); });
}

UnitItemParam UnitTabView::CardOf(const Table::PlayerUnit* unit) {
    const GDRole& role = OutGameClient::Role();
    return {.TableData = unit,
            .OnClick = {this, &UnitTabView::OnClickItem},
            .IsNew = Controller::Reddot::CanNewUnit(unit->Id),
            .isShowPrice = unit->HasMythical() && !role.IsUnitOwned(unit->Id),
            .showFavorite = role.IsFavorite(unit->Id)};
}

void UnitTabView::OnClickTab(int tabIndex) {
    currentTabIndex = tabIndex;
    Redraw();
    // Comes after the redraw, so it positions the new tab's grid and not the former one.
    unitScroll.SetPosition({0, 1});
}

void UnitTabView::OnClickCounter(int itemType) {
    bool isPoints = itemType == ItemType::MythPoint;
    auto item = ItemParam::MakeParam(itemType, OutGameClient::Role().GetItemCount(itemType));
    Vec2 position = (isPoints ? mythPointButton : mythResetButton).node.WorldPosition();
    ShowItemDescription(item, position, isPoints ? MythPointDescOffset : Vec2(0, 0)).Detach();
}

Task<> UnitTabView::OnClickItem(UnitItemView& card) {
    informationPopup = Popups().Get<UnitInformationPopup>();
    co_await informationPopup->ShowAndWait(
        {.TableData = card.Data.TableData, .ShowButton = true, .ShowQuickArrows = true});
    // The popup may have upgraded, bought or reset units, which can change both the cards and
    // their order.
    Redraw();
}

// For cards whose record names it. In the tab itself the heart is only a mark.
Task<> UnitTabView::OnClickFavorite(UnitItemView& card) {
    // Kept because the views are reused: after the wait this card may stand for another unit.
    const Table::PlayerUnit* unit = card.Data.TableData;
    if (!co_await showing.During(Controller::Unit::SetFavoriteUnit(unit->Id))) co_return;
    if (card.Data.TableData != unit) co_return;  // The grid was sorted again meanwhile.
    UnitItemParam param = CardOf(unit);
    // CardOf leaves this handler unset, so without this line the refreshed heart would stop
    // responding to taps.
    param.OnFavorite = {this, &UnitTabView::OnClickFavorite};
    card.Refresh(param);
}

Vec2 UnitTabView::GetLocalPosition(const Node& card) const { return PositionInContent(unitScroll, card); }

Task<> UnitTabView::MoveScroll(float localPositionY) { co_await ScrollTo(unitScroll, localPositionY); }
