// The card of a player unit in its grade's colour. It reads level, copies and upgrade state from the player data.
//     card.Refresh({.TableData = row, .OnClick = {this, &UnitTabView::OnClickUnit}});
#pragma once

#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/View.h"

namespace Table {
struct PlayerUnit;
}
class UnitItemView;

struct UnitItemParam {
    const Table::PlayerUnit* TableData = nullptr;
    Action<UnitItemView&> OnClick, OnFavorite;
    bool PlayAnim = false;
    std::optional<bool> IsNew;  // By default taken from the player data.
    int GiveCount = 0;          // Cards just received.
    bool isShowPrice = false;   // Shows a myth unit's price instead of its level.
    bool IsThumbnail = false;   // Shows the base thumbnail, ignoring the equipped skin.
    bool IsSkin = false;        // With IsThumbnail, shows the thumbnail of skinId.
    int skinId = -1;
    bool showFavorite = false;
    static UnitItemParam Example();
};

class UnitItemView final : public View<UnitItemParam> {
  public:
    void OnRefresh(const Param& param) override;
    void PlayAnim() {
        if (anim) anim->Restart("Play");
    }

  private:
    void RefreshOwned(const Param& param);
    void RefreshWaveLock(const Table::PlayerUnit& unit);
    std::string IconPath(const Param& param) const;

    WIDGET(Image, iconImage);
    WIDGET(Image, gradeImage);
    OPTIONAL_WIDGET(Label, nameText);
    OPTIONAL_WIDGET(Node, levelRoot);
    OPTIONAL_WIDGET(Label, levelText);
    OPTIONAL_WIDGET(GaugeView, PosGaugeView);     // Progress towards the next upgrade.
    OPTIONAL_WIDGET(GaugeView, ActiveGaugeView);  // Replaces it once the upgrade is possible.
    OPTIONAL_WIDGET(Node, NormalArrow);
    OPTIONAL_WIDGET(Node, UpgradeArrow);
    OPTIONAL_WIDGET(Node, newRoot);
    OPTIONAL_WIDGET(Node, mythicalEffectRoot);
    OPTIONAL_WIDGET(Label, giveCountText);
    OPTIONAL_WIDGET(Node, mythPriceRoot);
    OPTIONAL_WIDGET(Label, mythPriceText);
    OPTIONAL_WIDGET(Node, favoriteButton);
    OPTIONAL_WIDGET(Node, lockView);
    OPTIONAL_WIDGET(Node, buyBtn);
    OPTIONAL_WIDGET(Node, waveLockRoot);  // Replaces buyBtn until the unlocking wave is cleared.
    OPTIONAL_WIDGET(Label, waveLockText);
    OPTIONAL_WIDGET(Node, skinRedDot);
    const Ref<Animator> anim = node.GetBelow<Animator>();
    OPERATION(OnClick);
    OPERATION(OnClickFavorite);
    void OnClick() { Data.OnClick(*this); }
    void OnClickFavorite() { Data.OnFavorite(*this); }
};
