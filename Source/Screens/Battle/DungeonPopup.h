// The player's window onto the hunt: the dungeon as its camera sees it, the monster's hit points, both players' shares
// of the damage, and slots for the player's hunters. It covers the partner's board and leaves the own one usable.
#pragma once

#include "Framework/Ui/ButtonView.h"
#include "Screens/Battle/HuntBoardDrag.h"
#include "Screens/Battle/InGameGlobalBuffView.h"
#include "Screens/Battle/MonsterHpGaugeView.h"

class Camera;

// Draws what a camera sees into its node's rectangle. Unlike a camera's own viewport it is part of the UI, so it moves
// with its popup and other screens can cover it. The camera itself stays inactive.
class CameraView final : public Graphic {
  public:
    struct Authored {};
    void Apply(const Authored&) {}

    Ref<Camera> camera;
    void OnLateUpdate() override;
    void Draw(Painter& painter) override;

  private:
    std::vector<std::pair<Ref<Graphic>, float>> seen;  // In draw order, with their opacity.
};

class DungeonPopup final : public Popup<>, public HuntSlots {
  public:
    WIDGET(ButtonView, returnButton);

    void RefreshTimer(float seconds);
    void RefreshHp(int64_t hp, int64_t most) { hpView.SetHp(hp, most); }
    void RefreshDeal(int64_t own, int64_t other);
    void OnClickBackground();  // Closes the popup unless the pointer is on one of the player's units.

    bool Contains(Vec2 world) const override;
    std::vector<Vec2> GetSlotPositions() const override;
    void PlayEnterSlotAnimation(int slot) override { PlaySlot(slot, "Enter"); }
    void PlayExitSlotAnimation(int slot) override { PlaySlot(slot, "Exit"); }
    void PlayIdleSlotAnimation() override;

  private:
    TRAIT(ActiveWhileVisible());
    WIDGET(Node, root);
    WIDGET(CameraView, dungeonView);
    WIDGETS(Animator, slotPositions, 3);  // In the order of the hunt board's cells.
    WIDGET(Node, clearRoot);
    WIDGET(MonsterHpGaugeView, hpView);
    WIDGET(Label, remainingTimeText);
    WIDGET(Label, reaminCountText);
    WIDGET(Label, myAmountText);
    WIDGET(Label, otherAmountText);
    WIDGET(GaugeView, ProgressBar);
    WIDGET(InGameGlobalBuffView, globalBuff_PercentDamageResistance);
    VALUE(std::vector<std::string>, openSoundList);

    void OnRefresh(const Param&) override;
    void OnHide() override { OnClickPopupBgArea(); }
    void ShowSound() override;
    void PlaySlot(int slot, std::string_view state);
    OPERATION(OnClickSlot);
    OPERATION(OnClickPopupBgArea);
    void OnClickSlot(int slot);
    void OnClickGoToHome();
    void OnClickPopupBgArea() { globalBuff_PercentDamageResistance.HideDescription(); }
};
