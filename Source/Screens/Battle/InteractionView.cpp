#include "Screens/Battle/InteractionView.h"

#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Battle.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Signals.h"

REGISTER_SCREEN(InteractionView);

void InteractionView::OnShow() {
    showing.Listen(EventManager::Of(GlobalSignal::Event_InGameAnyUI), [this] { Hide(); });
    if (!BottomCircle) BottomCircle = Build("UI/Views/InteractionView_Bottom", Service<Stage>().Root());
    BottomCircle->SetActive(true);
}

void InteractionView::ShowPart(std::string_view name, bool on) {
    if (Node* part = BottomCircle ? BottomCircle->Find(name) : nullptr) part->SetActive(on);
}

void InteractionView::OnRefresh(const Param& param) {
    BoardCellObject* cell = param.BoardCell.Get();
    PlayerUnit* unit = cell ? cell->GetUnit() : nullptr;
    if (!unit || (unit->IsLife() && !unit->CanMove())) return Hide();
    const Table::PlayerUnit& row = unit->TableData();
    const NetPlayer* owner = unit->Player.Get().Get();
    bool own = owner && owner->IsLocalPlayer(), buttons = ShowRoot && own && !param.IsAttackRangeOnly;
    root.Show(buttons);
    ShowPart("select", !param.IsAttackRangeOnly);
    ShowPart("range", ShowAttackRange);
    if (Node* range = BottomCircle ? BottomCircle->Find("range") : nullptr) range->SetSize(Vec2(2, 2) * row.AttackRange);
    Follow();
    if (!buttons) return;

    auto show = [](ButtonView& button, bool wanted, auto make) {
        if (wanted) button.Refresh(make());
        else button.Refresh(std::nullopt);
    };
    int count = cell->GetCount();
    show(upgradeButton, row.Grade <= EUnitGradeType::Epic, [&] {
        return ButtonParam{.IsLock = !cell->IsFull(), .CountText = Format("{0}/{1}", count, cell->MaxSlotCount), .OnClick = {this, &InteractionView::OnClickUpgradeButton}, .UseColockLock = true};
    });
    show(sellButton, ShowSellButton && row.Grade <= EUnitGradeType::Legend, [&] {
        const auto* price = Table::UnitSell::Get(row.Grade);
        return ButtonParam{.CountText = price && price->GiveSpecialPoint > 0 ? Format("+{0}", price->GiveSpecialPoint) : "", .OnClick = {this, &InteractionView::OnClickSellButton}};
    });
    show(huntButton, ShowHuntButton && !row.IsFixedPosition(), [&] {
        const BoardObject* hunt = PlayerContainer::LocalPlayer()->HuntBoard();
        return ButtonParam{.IsLock = !hunt || !hunt->GetUnitCell(row.Id), .OnClick = {this, &InteractionView::OnClickHuntButton}, .UseColockLock = true};
    });
    auto* special = dynamic_cast<ISpecialSkill*>(unit);
    show(specialButton, special && !special->IsHideView(), [&] {
        auto panel = special->RefreshSkillView();
        return ButtonParam{.IsLock = !special->Condition(), .TitleText = panel.text, .CountText = panel.cost > 0 ? Format("{0}", panel.cost) : "", .OnClick = {this, &InteractionView::OnClickSpecialButton}, .UseColockLock = true};
    });
}

void InteractionView::Follow() {
    BoardCellObject* cell = Data.BoardCell.Get();
    PlayerUnit* unit = cell ? cell->GetUnit() : nullptr;
    if (!unit || !unit->IsLife()) return;
    Vec2 place = unit->IsMoving() ? unit->Position() - Vec2(unit->SlotOffset.Get()) : unit->BoardCenterPosition();
    node.SetWorldPosition(place);
    if (BottomCircle) BottomCircle->SetWorldPosition(place);
}

void InteractionView::HideIfEmpty() {
    if (!Data.BoardCell || Data.BoardCell->IsEmpty()) Hide();
    else Redraw();
}

void InteractionView::OnClickUpgradeButton() {
    Hide();
    BoardController::Instance()->OnUpgrade(*Data.BoardCell);
}
void InteractionView::OnClickSellButton() {
    BoardController::Instance()->OnSell(*Data.BoardCell);
    HideIfEmpty();
}
void InteractionView::OnClickHuntButton() {
    BoardController::Instance()->OnHunt(*Data.BoardCell);
    HideIfEmpty();
}
void InteractionView::OnClickSpecialButton() {
    if (auto* special = dynamic_cast<ISpecialSkill*>(Data.BoardCell->GetUnit())) special->SpecialSkill();
    HideIfEmpty();
}
