// The bottom bar of the battle page: currencies, the summon button, global buff badges and the buttons that open the
// battle's popups.
#pragma once

#include "Battle/BattleScreens.h"
#include "Engine/Motion/Particles.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/ValueTextView.h"
#include "Screens/Battle/InGameGlobalBuffView.h"
#include "Screens/Battle/InGameMythicalQuickItemView.h"
#include "Screens/Common/ReddotView.h"

class GamblingSpawnPopup;
class InGameMythicalUnitPopup;
class InGameUnitUpgradePopup;

// Shows the cost of the next summon and the progress towards it.
struct InGameSpawnButtonParam {
    Action<> OnClick;
};
class InGameSpawnButtonView final : public View<InGameSpawnButtonParam> {
    WIDGET(ButtonView, spawnButton);
    OPTIONAL_WIDGET(Label, PercentText);
    Node& summonMask = spawnButton.BindWidget<Node>("summonMask", "Node");
    Node& ready = spawnButton.BindWidget<Node>("ready", "Node");  // Shown while the player can pay.
    OPTIONAL_WIDGET(Particles, sparks);                           // Played on a summon.
    const float originalWidth = summonMask.Size().x;
    void OnRefresh(const Param&) override;
    void OnClickSpawn();
};

struct InGameBottomParam {  // Tutorials hide the buttons that they haven't introduced yet.
    bool ShowGamblingButton = true, ShowShopButton = true, ShowUpgradeButton = true, ShowMythicalButton = true;
    bool ShowMissionButton = true, ShowChatButton = true, ShowMenuButton = true;
};

enum class InGameResourceType { Point, SpecialPoint };

class InGameBottomView final : public View<InGameBottomParam> {
  public:
    // Tutorials point at these.
    WIDGET(ValueTextView, specialPointText);
    WIDGET(InGameSpawnButtonView, spawnButton);
    WIDGET(ButtonView, gamblingButton);
    WIDGET(ButtonView, upgradeButton);
    WIDGET(ButtonView, shopButton);
    WIDGET(ButtonView, mythicalButton);
    WIDGET(ButtonView, fastModeButton);
    WIDGET(ButtonView, highPeformButton);
    WIDGETS(InGameMythicalQuickItemView, mythicalQuickButtonViews, 3);
    WIDGET(Node, SpawnTrallPosition);  // The start of a summoned unit's trail.

    GamblingSpawnPopup& GamblingPopup();
    InGameUnitUpgradePopup& UnitUpgradePopup();
    InGameMythicalUnitPopup& MythicalUnitPopup();
    bool IsUpgradePopupShow() const;
    void OnClickGambling();  // Tutorials call these two.
    void OnClickMythical();

    void RefreshPoint();
    void RefreshButtons();
    void RefreshGlobalBuff(std::string_view name);  // Takes a badge's name, or "all".
    void HideDescription();                         // Closes the badges' tooltips.
    void HideSpawnBtn() { spawnButton.Show(false); }
    void ShowPerformanceTip(bool show);

    void PlayFullPopulation() { populationText.NotEnouphEffect(); }
    void PlayNotEnouphPoint(EPointType type);
    // Floats a gain up from its counter. Returns false if the battle isn't set up yet.
    bool PlayPlusPointEffect(float point) { return ShowGain(pointText, EPointType::Point, point); }
    bool PlayPlusCoinEffect(float point) { return ShowGain(specialPointText, EPointType::SpecialPoint, point); }
    Task<> PlayPlusResAndNotice(InGameResourceType type, float amount, bool isTutorial);  // Also shows a toast.

  private:
    WIDGET(ValueTextView, populationText);
    WIDGET(ValueTextView, pointText);
    WIDGET(Node, objPopulationMax);
    WIDGET(Animator, spawnButtonAnim);
    WIDGET(InGameGlobalBuffView, globalBuff_StunResistanceRoot);
    WIDGET(InGameGlobalBuffView, globalBuff_SlowResistanceRoot);
    WIDGET(InGameGlobalBuffView, globalBuff_DmgResistanceRoot);
    WIDGET(InGameGlobalBuffView, globalBuff_SlowRoot);
    WIDGET(InGameGlobalBuffView, globalBuff_DefenseRoot);
    WIDGET(InGameGlobalBuffView, globalBuff_AttackDamage);
    WIDGET(InGameGlobalBuffView, globalBuff_AttackSpeed);
    WIDGET(InGameGlobalBuffView, globalBuff_RegenSp);
    WIDGET(ButtonView, chatButton);
    WIDGET(Button, menuButton);
    WIDGET(Node, tray);                     // Holds the quick buttons.
    OPTIONAL_WIDGET(Node, noQuickButtons);  // The hint shown while there are no quick buttons.
    // These widgets are children of their buttons. The first shows the number of complete recipes.
    ReddotView& reddotView = mythicalButton.BindWidget<ReddotView>("reddotView", "ReddotView");
    Node& gamblingReddotView = gamblingButton.BindWidget<Node>("gamblingReddotView", "Node");
    Node& fastIcon = fastModeButton.BindWidget<Node>("fastIcon", "Node");
    Node& slowIcon = fastModeButton.BindWidget<Node>("slowIcon", "Node");
    Node& lowImage = highPeformButton.BindWidget<Node>("lowImage", "Node");  // Shown while full effects are on.
    Node& performanceTip = highPeformButton.BindWidget<Node>("performanceTip", "Node");
    VALUE(bool, HideShop, true);

    void OnLoad() override;
    void OnRefresh(const Param& param) override;
    void RefreshSpawnButton();
    void RefreshMythical();
    void RefreshQuickButtons(std::span<const Table::MythicalUnit* const> recipes, ETutorialBStatus status = {});
    void OnReadyMyth(int status);
    bool ShowGain(ValueTextView& counter, EPointType type, float count);

    OPERATION(OnClickMenu);
    void OnClickSpawn();
    void OnClickUpgrade();
    void OnClickShop() {}
    void OnClickChat();
    void OnClickGlobalBuff();
    void OnClickMenu();
    void OnClickFast();
    void OnClickPerformance() { showing.Start(SwitchPerformance()); }
    Task<> SwitchPerformance();

    Ref<GamblingSpawnPopup> gamblingPopup;
    Ref<InGameUnitUpgradePopup> upgradePopup;
    Ref<InGameMythicalUnitPopup> mythicalPopup;
    Ref<ViewBase> menuView;
    int oldLevel = 0;  // The highest summon level shown so far.
    bool isSwitching = false;
};
