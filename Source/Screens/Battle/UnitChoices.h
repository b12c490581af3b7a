// The popups in which the local player gets a unit without summoning it: the choice after a wave, the choice and the
// draw that a challenge boss pays, and the unit shop. The rules decide what is offered and spawn the unit.
#pragma once

#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Framework/Ui/ButtonView.h"
#include "Screens/Battle/GamblingSpawnPopup.h"
#include "Screens/Common/UnitItemView.h"

class NetPlayer;

// ---- after a wave ---------------------------------------------------------------------------------------------------

struct WaveRewardItemParam {
    Action<> OnClick;
    bool CanMyth = false;   // The unit would complete a myth recipe.
    bool CanMerge = false;  // The unit would fill a cell.
    bool IsSelected = false;
    const Table::PlayerUnit* UnitTableData = nullptr;  // Null for the gamble.
    EUnitGradeType GambleGrade{};
};
class WaveRewardItemView final : public View<WaveRewardItemParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Node, highlightRoot);
    WIDGET(Image, gradeImage);
    WIDGET(Image, unitImage);
    WIDGET(Label, titleText);
    WIDGET(Node, MythNotice);
    WIDGET(Node, canMergeRoot);
    void OnRefresh(const Param& param) override;
    OPERATION(OnClick);
    void OnClick();
};

struct WaveRewardParam {
    Ref<NetPlayer> Player;
    const Table::WaveReward* TableData = nullptr;
    std::vector<const Table::PlayerUnit*> UnitPool;
    Action<int> OnClickSelectUnit;
    Action<> OnClickGamble;
    int SelectedIndex = -1;  // The index after the last unit is the gamble.
    bool IsSelectedGamble() const { return SelectedIndex >= std::ssize(UnitPool); }
};
class WaveRewardPopup final : public Popup<WaveRewardParam> {
  public:
    WaveRewardPopup();
    bool CanBack() const override { return false; }
    void RefreshTimer(float seconds);

    static bool CanMerge(const NetPlayer& player, const Table::PlayerUnit& unit);
    // The myth units whose recipes lack only this unit.
    static std::vector<const Table::PlayerUnit*> GetCanSpawnMyths(const NetPlayer& player,
                                                                  const Table::PlayerUnit& unit);

  private:
    WIDGETS(WaveRewardItemView, selectUnitItemViews, 3);
    WIDGET(WaveRewardItemView, gamebleView);
    WIDGET(Label, timerText);
    WIDGET(Label, alertTimerText);
    WIDGET(ButtonView, okButton);
    WIDGET(Node, hintRoot);  // Shown while there is neither a myth hint nor a gamble description.
    WIDGET(Node, mythRoot);
    WIDGETS(UnitItemView, unitItemViews, 4);
    WIDGET(Node, gambleRoot);
    WIDGET(Label, gambleDescriptionText);
    WIDGET(Node, fading);        // Everything but the next button.
    WIDGET(Button, lookButton);  // Shows the board while it is held.

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
    void ShowSound() override;
    void OnSelect(int index);
    void OnClick();
    void LookAtBoard(bool looks);
    void LogOffer() const;
};

// ---- after a challenge ----------------------------------------------------------------------------------------------

struct UnitOfferParam {  // A unit in the selection or in the shop.
    const Table::PlayerUnit* TableData = nullptr;
    int Cost = 0;
    bool IsLock = false;
    Action<> OnClick;
};
class InGameUnitSelectItemView : public View<UnitOfferParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Image, gradeImage);
    WIDGET(Image, unitImage);
    WIDGET(Label, unitNameText);
    OPERATION(OnClick);
    void OnClick() { Data.OnClick(); }

  protected:
    void OnRefresh(const Param& param) override;
};

struct InGameUnitSelectParam {
    using Result = std::optional<int>;  // An index or Reroll; empty if the popup was closed from outside.
    static constexpr int Reroll = -1;
    std::vector<const Table::PlayerUnit*> UnitPools;
};
class InGameUnitSelectPopup final : public Popup<InGameUnitSelectParam> {
  public:
    bool CanBack() const override { return false; }
    void OnUpdate() override;

  private:
    TRAIT(ActiveWhileVisible());
    WIDGETS(InGameUnitSelectItemView, itemViews, 3);
    WIDGET(ButtonView, rerollButton);
    void OnRefresh(const Param& param) override;
    void OnSelectUnit(int index);
    void OnReroll();
};

// Spins one wheel for a reward and closes by itself.
struct InGameRandomUnitParam {
    EUnitGradeType GradeType = EUnitGradeType::Epic;
    bool IsCertain = false;  // A draw that can't fail.
};
class InGameRandomUnitPopup final : public Popup<InGameRandomUnitParam> {
  public:
    bool CanBack() const override { return false; }
    Task<> Spin(Param param, const Table::PlayerUnit* won, const Table::PlayerUnit* consolation);  // Until it stops.

  private:
    WIDGET(GamblingSpawnSlotView, slot);
    void OnRefresh(const Param& param) override;
    void OnOpen(const Param&) override;
    Scope closing;
};

// ---- the shop -------------------------------------------------------------------------------------------------------

class InGameUnitShopItemView final : public InGameUnitSelectItemView {
    WIDGET(Label, costText);
    WIDGET(Node, lockRoot);
    void OnRefresh(const Param& param) override;
};

class InGameUnitShopPopup final : public Popup<> {  // No screen opens it.
    WIDGET(ValueTextView, pointText);
    WIDGETS(Node, tabCursors, 2);  // Rare, epic.
    WIDGET(Animator, itemRootAnim);
    WIDGETS(InGameUnitShopItemView, itemViews, 8);
    void OnRefresh(const Param&) override;
    OPERATION(OnClickTab);
    void OnClickTab(int index);
    void OnClickBuy(const Table::PlayerUnit* unit);

    int LastTabIndex = 0;
};
