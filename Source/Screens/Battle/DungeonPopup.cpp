/*
 * Shows the hunt in a popup over the battle. On each refresh the popup hands the hunt camera to
 * its CameraView and reads the step, damage shares and resistance from the match; time, hit points
 * and damage also arrive through calls of their own in between. CameraView works in two steps each
 * frame, gathering the graphics near the camera in its late update and painting them in Draw. Taps
 * on slots and on the return button go to BoardController, which moves the units.
 */
#include "Screens/Battle/DungeonPopup.h"

#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Monsters.h"
#include "Engine/Draw/Painter.h"
#include "Engine/Draw/Visible.h"
#include "Engine/Random.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Battle/Banners.h"

REGISTER_COMPONENT(CameraView);
REGISTER_SCREEN(DungeonPopup);

BATTLE_EXAMPLE(DungeonPopup, Hunting) {
    // Takes the first unit of each id, so the local player of the example battle must own at least
    // one of both.
    for (int id : {3002, 4001}) PlayerContainer::LocalPlayer()->GetPlayerUnits(id).at(0)->MoveHunt(-1, false, false);
    return {};
}

// ---- the dungeon's view ---------------------------------------------------------------------------------------------

// Collected here because the list of visible graphics can't be rebuilt while the screen draws it.
void CameraView::OnLateUpdate() {
    // Cleared before the camera is tested, so a view that has lost its camera keeps nothing from
    // the frame before.
    seen.clear();
    if (!camera) return;
    constexpr float Margin = 2;  // For graphics whose centre is out of view.
    Vec2 eye(camera->node.WorldPosition());
    // The camera's size is half the height it sees. In a node of 900 by 600 with size 3 the half
    // width is 4.5, so graphics within 6.5 units of the eye are kept.
    float reach = camera->size * std::max(1.0f, Share(node.Size().x, node.Size().y)) + Margin;
    for (const Visible& visible : FindVisible(*camera)) {
        Vec2 at(visible.graphic->node.WorldPosition());
        if (glm::distance(at, eye) < reach) seen.emplace_back(visible.graphic, visible.opacity);
    }
}

void CameraView::Draw(Painter& painter) {
    if (!camera) return;
    painter.Clip(node.LocalRect());
    // Pixels per world unit: a node 600 high and a size of 3 give 100. The opacity is read now,
    // because the loop overwrites the painter's tint.
    float scale = node.Size().y / (2 * camera->size), opacity = painter.tint.a;
    // Moves the camera's position to the centre of the rectangle. At 100 pixels per unit, a camera
    // at x 50 shifts everything by -5000, so world x 50 lands on the centre.
    Vec2 origin = node.LocalRect().Center() - Vec2(camera->node.WorldPosition()) * scale;
    Affine toPixels = painter.place * Affine::Make(origin, 0, Vec2(scale));
    // The clip already includes this node's rectangle. It is set again for each graphic, since one
    // may narrow it while drawing and would cut off those after it.
    std::optional<Rect> clip = painter.clip;
    for (const auto& [graphic, own] : seen) {
        // A graphic may have been destroyed or switched off since the late update gathered it.
        if (!graphic || !graphic->node.Active()) continue;
        painter.place = toPixels * graphic->node.World();
        painter.tint = {1, 1, 1, opacity * own};
        painter.clip = clip;
        graphic->Draw(painter);
    }
}

// ---- the popup ------------------------------------------------------------------------------------------------------

void DungeonPopup::OnRefresh(const Param&) {
    const auto* match = InGameController::Instance();
    if (!match) return;
    dungeonView.camera = match->Map().HuntCamera();
    // Null once no step is left. The count then reads 5/5 for five steps, the same as during the
    // last one, and clearRoot takes the place of the hit points and the time.
    const Table::HuntMonster* row = match->DungeonTable();
    int steps = static_cast<int>(match->DungeonTables().size());
    reaminCountText.Set("{0}/{1}", row ? row->Step + 1 : steps, steps);
    clearRoot.Show(!row);
    hpView.node.Show(row != nullptr);
    remainingTimeText.Show(row != nullptr);

    // A missing player counts as no damage, so a match without a partner needs no case of its own.
    auto deal = [&](const NetPlayer* player) { return player ? match->GetDeal(player->PlayerIndex) : 0; };
    RefreshDeal(deal(PlayerContainer::LocalPlayer()), deal(PlayerContainer::OtherPlayer()));
    float resistance = row ? row->Monster()->PercentDamageResistance : 0;
    globalBuff_PercentDamageResistance.RefreshIf(
        resistance > 0, {.Format = "{0}%",
                         .Value = resistance,
                         .TitleText = LocalizationManager::GetText("ingame_globalbuff_perdamage_resistance")});
    returnButton.Refresh({.OnClick = {this, &DungeonPopup::OnClickGoToHome}});
}

void DungeonPopup::RefreshTimer(float seconds) { remainingTimeText.SetText(ClockText(seconds)); }

void DungeonPopup::RefreshDeal(int64_t own, int64_t other) {
    // Also stops the call from OnRefresh if the popup isn't shown.
    if (!IsShow()) return;
    bool any = own > 0 || other > 0;
    // Both values become double before they are added, so the sum can't overflow and the division
    // keeps its fraction. Damage of 300 against 100 gives 75% and 25%. With no damage yet both
    // texts read 0%, but the bar stands in the middle.
    double share = any ? static_cast<double>(own) / (static_cast<double>(own) + static_cast<double>(other)) : 0.5;
    myAmountText.Set("{0:0.#}%", any ? share * 100 : 0);
    otherAmountText.Set("{0:0.#}%", any ? (1 - share) * 100 : 0);
    ProgressBar.SetAmount(static_cast<float>(share));
}

void DungeonPopup::ShowSound() {
    // With an empty list there is no index to draw.
    if (openSoundList.empty()) return;
    int pick = Service<Random>().Range(0, static_cast<int>(openSoundList.size()));
    SoundController::Play(openSoundList[static_cast<size_t>(pick)]);
}

// ---- slots ----------------------------------------------------------------------------------------------------------

bool DungeonPopup::Contains(Vec2 world) const { return root.LocalRect().Contains(root.ToLocal(world)); }

std::vector<Vec2> DungeonPopup::GetSlotPositions() const {
    std::vector<Vec2> positions;
    // The order is that of the slots, so a position's index can be passed on to the slot
    // animations.
    for (const Animator& slot : slotPositions) positions.push_back(slot.node.WorldCenter());
    return positions;
}

void DungeonPopup::PlaySlot(int slot, std::string_view state) {
    slotPositions[static_cast<size_t>(slot)].Restart(state);
}

void DungeonPopup::PlayIdleSlotAnimation() {
    for (Animator& slot : slotPositions) slot.Rebind();
}

// ---- taps -----------------------------------------------------------------------------------------------------------

void DungeonPopup::OnClickSlot(int slot) {
    if (NetPlayer* player = PlayerContainer::LocalPlayer()) BoardController::Instance()->Rpc_ExitHunt(player, slot);
}

void DungeonPopup::OnClickGoToHome() {
    if (NetPlayer* player = PlayerContainer::LocalPlayer()) BoardController::AllUnitReturnHome(*player);
}

void DungeonPopup::OnClickBackground() {
    const BoardObject* board = PlayerContainer::LocalBoard();
    const BoardCellObject* cell = board ? board->PickBoardCell(Service<Pointer>().World()) : nullptr;
    // No board, no cell under the pointer and an empty cell all count as background.
    if (!cell || cell->IsEmpty()) Hide();
}
