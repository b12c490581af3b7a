// The lower part of the battle page, under the thumb: what the player has, the summon, and the buttons that open the battle's
// popups. A button whose popup nobody has registered is hidden.
#pragma once

#include "Battle/BattleScreens.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/ValueTextView.h"
#include "Screens/Common/ReddotView.h"

class NetPlayer;

class InGameSpawnButtonView final : public View<> {  // tells what the next summon costs, and how far the player is from it
  public:
    void OnRefresh(const Param&) override;

  private:
    WIDGET(ButtonView, spawnButton);
    OPTIONAL_WIDGET(Label, PercentText);
    OPTIONAL_WIDGET(Node, summonMask);
    const Ref<Animator> animator = node.GetBelow<Animator>();
    const float originalWidth = summonMask.Size().x;
    int oldLevel = 0;
    void OnClickSpawn();
};

struct InGameBottomParam {  // a tutorial hides what comes later
    bool ShowGamblingButton = true, ShowUpgradeButton = true, ShowMythicalButton = true, ShowChatButton = true, ShowMenuButton = true;
};

class InGameBottomView final : public View<InGameBottomParam> {
  public:
    WIDGET(ValueTextView, populationText);
    WIDGET(ValueTextView, pointText);
    WIDGET(ValueTextView, specialPointText);
    WIDGET(InGameSpawnButtonView, spawnButton);

    void OnLoad() override;
    void OnRefresh(const Param&) override;
    void RefreshPoint();
    void RefreshButtons();
    void ShowPerformanceTip(bool show);

  private:
    WIDGET(Node, objPopulationMax);
    WIDGET(ButtonView, gamblingButton);
    WIDGET(ButtonView, upgradeButton);
    WIDGET(ButtonView, mythicalButton);
    WIDGET(ButtonView, chatButton);
    WIDGET(ButtonView, menuButton);
    WIDGET(ButtonView, fastModeButton);
    WIDGET(ButtonView, highPeformButton);
    OPTIONAL_WIDGET(Node, gamblingReddotView);
    OPTIONAL_WIDGET(Node, fastIcon);
    OPTIONAL_WIDGET(Node, slowIcon);
    OPTIONAL_WIDGET(Node, lowImage);  // full effects are on
    OPTIONAL_WIDGET(Node, performanceTip);

    void Toggle(std::string_view popup);
    void OnClickGambling() { Toggle("GamblingSpawnPopup"); }
    void OnClickUpgrade() { Toggle("InGameUnitUpgradePopup"); }
    void OnClickMythical() { Toggle("InGameMythicalUnitPopup"); }
    void OnClickChat() { Toggle("ChatPopup"); }
    void OnClickMenu() { Toggle("InGameMenuView"); }
    void OnClickFast();
    void OnClickPerformance();
    void SwitchPerformance();

    RealSeconds switched{-1};
};
