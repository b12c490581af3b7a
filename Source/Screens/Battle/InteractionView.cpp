/*
 * Draws the selected cell's overlay in two parts: the buttons in this view, and a circle on the
 * ground that is a separate object under the stage. OnRefresh raises the cell's units, fills the
 * buttons for the local player's own units and sizes the range; OnLateUpdate then keeps both parts
 * at the unit's place and hides them once the cell has no unit. Clicks first check whether the tap
 * was meant for another cell, and only then call the record's callbacks or the unit's special
 * skill.
 */
#include "Screens/Battle/InteractionView.h"

#include "Battle/Field/Board.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Battle.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Battle/Banners.h"
#include "Screens/Battle/InGameUnitInformationView.h"

REGISTER_SCREEN(InteractionView);

BATTLE_EXAMPLE(InteractionView, FullCell) {
    for (BoardCellObject* cell : PlayerContainer::LocalPlayer()->Board()->GetAllBoardCell()) {
        if (cell->IsFull()) return {.BoardCell = cell};
    }
    return {};
}

constexpr auto BottomAddress = "UI/Views/InteractionView_Bottom";
constexpr int InFront = 10;  // The sorting order that puts a unit above all others.

// ---- showing and hiding ---------------------------------------------------------------------------------------------

void InteractionView::OnShow() {
    showing.Listen(EventManager::Of(GlobalSignal::Event_InGameAnyUI), [this] { Hide(); });
    // Built at the first showing and kept for later ones. It hangs under the stage root and not
    // under this view, so OnHide has to switch it off and Release has to destroy it.
    if (!BottomCircle) BottomCircle = Build(BottomAddress, Service<Stage>().Root());
    if (BottomCircle)
        BottomCircle->SetActive(true);
    else
        Log::Error("BottomCircle create failed: {}", BottomAddress);
}

void InteractionView::OnHide() {
    if (BottomCircle) BottomCircle->SetActive(false);
    // An empty list raises nothing and only puts the last units back to order 0.
    BringForward({});
}

void InteractionView::Release() {
    if (BottomCircle) BottomCircle->Destroy();
}

// Restoring comes before raising, so that a unit in both selections ends in front. Units that have
// left the cell since the last refresh fall back to order 0. The references are tested because a
// unit's group may be gone by then.
void InteractionView::BringForward(const std::vector<PlayerUnit*>& units) {
    for (const auto& group : std::exchange(selectedUnits, {})) {
        if (group) group->sorting.order = 0;
    }
    for (const PlayerUnit* unit : units) {
        auto& group = unit->SceneObject()->GetOrAdd<SortingGroup>();
        group.sorting.order = InFront;
        selectedUnits.emplace_back(group);
    }
}

// ---- drawing --------------------------------------------------------------------------------------------------------

void InteractionView::OnRefresh(const Param& param) {
    const PlayerUnit* unit = param.Unit();
    if (!unit || (unit->IsLife() && !unit->CanMove())) return Hide();
    BringForward(param.BoardCell->GetUnits());
    const NetPlayer* owner = unit->Player.Get().Get();
    // The partner's units and units being dragged get no buttons, but the ground part is still
    // drawn for them.
    root.Show(ShowRoot && owner && owner->IsLocalPlayer() && !param.IsAttackRangeOnly);
    if (root.ActiveSelf()) {
        RefreshButtons(*param.BoardCell, *unit);
        RefreshSpecialSkill(param);
    }
    RefreshGround(param, *unit);
    Follow();
}

void InteractionView::RefreshGround(const Param& param, const PlayerUnit& unit) {
    if (!BottomCircle) return;
    auto show = [this](const char* part, bool on) {
        Node* found = BottomCircle->Find(part);
        if (found) found->Show(on);
        return found;
    };
    show("Root", root.ActiveSelf());
    show("select", !param.IsAttackRangeOnly);
    // AttackRange is a radius and the size is a full width, hence the doubling: a range of 1.5
    // gives a 3 by 3 circle.
    if (Node* range = show("AttackRange", ShowAttackRange)) range->SetSize(Vec2(2, 2) * unit.TableData().AttackRange);
}

void InteractionView::RefreshButtons(const BoardCellObject& cell, const PlayerUnit& unit) {
    const NetPlayer& player = *PlayerContainer::LocalPlayer();
    const Table::PlayerUnit& row = unit.TableData();
    // Grades above Epic have no merge button. For the others it stays locked until the cell is
    // full, and the count shows how far it is, such as 2/3.
    upgradeButton.RefreshIf(row.Grade <= EUnitGradeType::Epic,
                            {.IsLock = !cell.IsFull(),
                             .CountText = Format("{0}/{1}", cell.GetCount(), cell.MaxSlotCount),
                             .OnClick = {this, &InteractionView::OnClickUpgradeButton},
                             .UseColockLock = true});

    const auto* sale = BoardController::SaleOf(unit);
    // A unit without a sale record shows neither sell button. Otherwise exactly one of the two
    // appears, chosen by the sale's grade, if selling is enabled.
    bool sells = ShowSellButton && sale, common = sale && sale->Grade == EUnitGradeType::Common;
    ButtonParam sell{.CountText = Format("+{0}", sale ? BoardController::SalePrice(player, *sale) : 0),
                     .OnClick = {this, &InteractionView::OnClickSellButton}};
    sellButton1.RefreshIf(sells && common, sell);
    sellButton2.RefreshIf(sells && !common, sell);

    const BoardObject* hunt = ShowHuntButton ? player.HuntBoard() : nullptr;
    // The button is locked if there is no hunt board or if that board has no cell for this unit's
    // id.
    huntButton.RefreshIf(ShowHuntButton && !row.IsFixedPosition(),
                         {.IsLock = !hunt || !hunt->GetUnitCell(row.Id),
                          .OnClick = {this, &InteractionView::OnClickHuntButton},
                          .UseColockLock = true});
}

void InteractionView::RefreshSpecialSkill(const Param& param) {
    // The cast also yields null for a null unit, so an empty cell takes the same way out as a unit
    // without a special skill.
    const auto* special = dynamic_cast<const ISpecialSkill*>(param.Unit());
    if (!special || special->IsHideView()) return specialButton.Refresh(std::nullopt);
    ISpecialSkill::Panel panel = special->RefreshSkillView();
    // A skill may leave its text empty to get the default one, whose key is built from the unit's
    // id: 7 gives player_unit_7_special.
    if (panel.text.empty()) {
        panel.text = LocalizationManager::GetText(fmt::format("player_unit_{}_special", param.Unit()->UnitId.Get()));
    }
    specialButton.Refresh({.IsLock = !special->Condition(),
                           .TitleText = panel.text,
                           .IconSpritePath = PointIcon(panel.currency),
                           .CountText = Format("{0}", panel.cost),
                           .OnClick = {this, &InteractionView::OnClickSpecialButton},
                           .UseColockLock = true});
    if (Node* cost = specialButton.node.FindBelow("countText")) cost->Parent()->Show(panel.cost > 0);
}

void InteractionView::OnLateUpdate() {
    if (!IsShow()) return;
    // Noted on every press, also outside the buttons, for TrySelectTapped to compare with the time
    // of selection.
    if (Service<Pointer>().WentDown()) pressedAt = Loop().RealTime();
    HideIfEmpty();
    Follow();
}

void InteractionView::Follow() {
    const PlayerUnit* unit = Data.Unit();
    if (!unit || !unit->IsLife()) return;
    // A moving unit is followed without its offset in the slot, so the overlay stays centred on
    // the group: a unit at (3.2, 1) with an offset of (0.2, 0) puts it at (3, 1).
    Vec2 place = unit->IsMoving() ? unit->Position() - Vec2(unit->SlotOffset.Get()) : unit->BoardCenterPosition();
    node.SetWorldPosition(place);
    if (BottomCircle) BottomCircle->SetWorldPosition(place);
}

// ---- taps -----------------------------------------------------------------------------------------------------------

void InteractionView::HideIfEmpty() {
    if (!Data.Unit()) Hide();
}

// These buttons open over other units. A quick tap on such a unit selects it instead of pressing the button.
bool InteractionView::TrySelectTapped() const {
    const BoardCellObject* own = Data.BoardCell.Get();
    // The time counts from the selection to the press, not to the release. With a selection at
    // 10.0 s, a press at 10.2 s may select another cell, while one at 10.4 s belongs to the
    // button. During a tutorial lock the button keeps its taps.
    if (!own || TutorialController::IsTutorialLock() || pressedAt > selectedAt + RealMs(300)) return false;
    BoardCellObject* tapped = own->Board->PickBoardCell(Service<Pointer>().World());
    if (!tapped || tapped == own || tapped->IsEmpty()) return false;
    Screens().Select(tapped);
    return true;
}

void InteractionView::OnClickUpgradeButton() {
    if (upgradeButton.Data.IsLock && TrySelectTapped()) return;  // A merge that is ready works at once.
    // Comes before the callback, as hiding afterwards would also close an overlay that the
    // callback had opened again. Data is still read after this, so hiding must leave it in place.
    Hide();
    if (Data.BoardCell) Data.OnUpgrade(*Data.BoardCell);
}

// Selecting starts no task, or the button would take the next quick tap for the rest of a double tap.
Task<> InteractionView::OnClickSellButton() { return TrySelectTapped() ? Task<>() : Sell(); }
Task<> InteractionView::OnClickSpecialButton() { return TrySelectTapped() ? Task<>() : UseSpecial(); }

Task<> InteractionView::Sell() {
    if (Data.BoardCell) Data.OnSell(*Data.BoardCell);
    // The overlay stays open while units remain in the cell, so that the next one can be sold.
    HideIfEmpty();
    co_return;
}

void InteractionView::OnClickHuntButton() {
    if (TrySelectTapped()) return;
    if (Data.BoardCell) Data.OnHunt(*Data.BoardCell);
    HideIfEmpty();
}

Task<> InteractionView::UseSpecial() {
    const std::string coins = PointIcon(EPointType::Point);
    // The currency is recognised by the icon on the button. It must be read before the skill runs,
    // because the redraw may replace it.
    const bool costsCoins = specialButton.Data.IconSpritePath == coins;
    if (auto* special = dynamic_cast<ISpecialSkill*>(Data.Unit())) {
        const ISpecialSkill::Panel price = special->RefreshSkillView();
        const NetPlayer& player = *PlayerContainer::LocalPlayer();
        float balance = price.currency == EPointType::Point ? player.Point : player.SpecialPoint;
        if (balance < static_cast<float>(price.cost)) Screens().PlayNotEnouphPoint(price.currency);
        special->SpecialSkill();
    }
    if (auto* information = Views().Find<InGameUnitInformationView>()) information->Redraw();
    Redraw();
    // Refreshes run once per frame, so the button's data is still the old one right after Redraw.
    co_await showing.During(NextFrame());  // It is drawn by then.
    // A tap for the next upgrade must not pay for the repair that the button now offers.
    if (costsCoins && specialButton.Data.IconSpritePath != coins) co_await showing.During(Delay(RealMs(1000)));
}
