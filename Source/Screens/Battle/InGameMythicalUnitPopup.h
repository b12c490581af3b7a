// The recipes of the player's myth units: how complete each is on the board, a mark that highlights its ingredients,
// and the summon. Also the banner that announces a myth unit to both players.
#pragma once

#include "Data/Tables/Units.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/GaugeView.h"
#include "Screens/Battle/Banners.h"
#include "Screens/Common/InGameMythicalUnitChildrenView.h"
#include "Screens/Common/ItemView.h"

struct MythRecipeParam {  // A recipe in the popup's detail view or in one of its slots.
    const Table::MythicalUnit* TableData = nullptr;
    float Percentage = 0;   // The completeness, from 0 to 1.
    bool IsActive = false;  // The selected recipe.
    bool IsFavorite = false, IsMarked = false;
    Action<const Table::MythicalUnit*> OnClick;
};

class InGameMythicalUnitItemView final : public View<MythRecipeParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Label, percentageTextDefault);
    WIDGET(Image, unitImage);
    WIDGET(Node, activeRoot);  // Shown when the recipe is complete.
    WIDGET(Node, selectRoot);
    WIDGET(Node, favoriteButton);
    WIDGET(Node, summonTips);
    WIDGET(MissionGaugeView, summonTipsIcon);
    WIDGET(Node, canSummonIcon);
    void OnRefresh(const Param& param) override;
    OPERATION(OnClick);
    void OnClick() { Data.OnClick(Data.TableData); }
};

class InGameMythicalUnitDetailView final : public View<MythRecipeParam> {
  public:
    // Tutorials point at these.
    WIDGET(ButtonView, spawnButton);
    WIDGET(Node, guideButton);
    void ForceToggle() { toggle.Set(true); }

  private:
    WIDGET(Label, nameText);
    WIDGET(Label, percentageText);
    WIDGET(GaugeView, progress);
    WIDGET(Image, unitImage);
    WIDGETS(InGameMythicalUnitChildrenView, unitItemViews, 4);
    WIDGET(Node, favoriteButton);
    WIDGET(Toggle, toggle);
    void OnLoad() override;
    void OnRefresh(const Param& param) override;
    void OnClickSpawn() { Data.OnClick(Data.TableData); }
    OPERATION(OnToggleValueChanged);
    OPERATION(OnClickGuide);
    void OnToggleValueChanged(bool on);
    void OnClickGuide() { ForceToggle(); }
};

struct InGameMythicalUnitParam {
    const Table::MythicalUnit* TableData = nullptr;  // The selected recipe; null selects the first.
};
class InGameMythicalUnitPopup final : public Popup<InGameMythicalUnitParam> {
  public:
    WIDGET(InGameMythicalUnitDetailView, detailView);
    WIDGET(Button, closeButton);

  private:
    TRAIT(RefreshOncePerFrame());
    WIDGETS(InGameMythicalUnitItemView, slotItemViews, 20);
    void OnRefresh(const Param& param) override;
    void OnClickSlot(const Table::MythicalUnit* recipe);
    void OnClickSpawn(const Table::MythicalUnit* recipe);
};

struct InGameMythicalUnitSpawnParam {
    const Table::MythicalUnit* TableData = nullptr;
    int ChangeId = 0;       // Above 0, announces the change into this form.
    Ref<NetPlayer> Player;  // The summoner; null is the local player.
    static InGameMythicalUnitSpawnParam Example();
};
class InGameMythicalUnitSpawnPopup final : public ShowEffectView<InGameMythicalUnitSpawnParam> {
    WIDGET(Image, unitImage);
    WIDGET(Label, nameText);
    WIDGET(Label, playerText);
    WIDGETS(Node, titleImages, 2);  // For a summon, and for a change.
    VALUE(std::string, mythSpawnSoundName);
    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
};
