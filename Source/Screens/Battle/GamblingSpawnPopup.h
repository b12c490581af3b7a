// The gamble popup, where the player spends special points on a chance of a better unit. It has one wheel per grade and
// covers only the bottom bar, so the battle stays visible.
#pragma once

#include "Data/Enums.h"
#include "Framework/Ui/ValueTextView.h"
#include "Framework/Ui/View.h"

namespace Table {
struct PlayerUnit;
}

struct GamblingSpawnSlotParam {
    EUnitGradeType Grade = EUnitGradeType::Rare;
    float Percentage = 0, PlusPercentage = 0;
    int Cost = 0;
    bool IsNotEnough = false;
    Action<> OnClick;
    static GamblingSpawnSlotParam Example() {
        return {.Grade = EUnitGradeType::Epic, .Percentage = 20, .PlusPercentage = 2.5f, .Cost = 1};
    }
};

class GamblingSpawnSlotView final : public AnimationView<GamblingSpawnSlotParam> {
  public:
    // Completes at the animation's last event, or without it when the animation ends or the slot is hidden.
    Task<> Turn(const Table::PlayerUnit* won, const Table::PlayerUnit* consolation);
    bool IsRunningGambling() const { return isRunningGambling; }

  private:
    WIDGET(Label, caption);  // The grade.
    WIDGET(Image, unitIconImage);
    OPTIONAL_WIDGET(Image, failImageBg);
    WIDGET(Label, percentageText);
    WIDGET(Label, percentageBuffBonusText);
    WIDGET(Label, costText);  // Its parent is hidden for a free draw.
    OPTIONAL_WIDGET(Node, unlockRoot);
    VALUE(std::vector<Color>, TextStatus);  // The cost's colours: too expensive, affordable.

    void OnRefresh(const Param& param) override;
    std::string Sound() const;
    OPERATION(OnClick);
    OPERATION(OnSuccess);
    OPERATION(OnFailed);
    OPERATION(OnBeforeBonus);
    OPERATION(OnBonus);
    OPERATION(OnAfterBonus);
    void OnClick() { Data.OnClick(); }
    void OnSuccess();
    void OnFailed();
    void OnBeforeBonus();
    void OnBonus();
    void OnAfterBonus() { isRunningGambling = false; }

    bool isRunningGambling = false;
};

class GamblingSpawnPopup final : public Popup<> {
  public:
    GamblingSpawnSlotView* GetSlot(EUnitGradeType grade) const;
    void PlayNotEnouphPoint() { gamblingPointText.NotEnouphEffect(); }

  private:
    TRAIT(RefreshOncePerFrame());
    WIDGET(ValueTextView, gamblingPointText);
    WIDGET(ValueTextView, popularText);
    WIDGET(Node, MaxSlot);  // Shown while no further unit fits.
    WIDGETS(GamblingSpawnSlotView, slots, 3);

    void OnRefresh(const Param&) override;
    void OnHide() override;
    void OnClickSpawn(EUnitGradeType grade);
};
