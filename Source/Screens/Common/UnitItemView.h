// The card of a player unit, in the colour of its grade. What the player has of it, and what can be done, it reads
// itself.
//     units.Fill(rows, [&](auto* row) { return UnitItemView::Param{.TableData = row, .OnClick = {this,
//     &UnitTabView::OnClickUnit}}; });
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
    std::optional<bool> IsNew;  // unless given, the player's data decide
    int GiveCount = 0;          // cards just received
    bool isShowPrice = false;   // of a myth unit, in place of its level
    bool IsThumbnail = false;   // the unit itself, without the skin that the player has put on it
    bool IsSkin = false;        // the thumbnail of that skin
    int skinId = -1;
    bool IsHideFavorite = false;  // shows the heart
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
    std::string IconPath(const Param& param) const;

    WIDGET(Image, iconImage);
    WIDGET(Image, gradeImage);
    OPTIONAL_WIDGET(Label, nameText);
    OPTIONAL_WIDGET(Node, levelRoot);
    OPTIONAL_WIDGET(Label, levelText);
    OPTIONAL_WIDGET(GaugeView, PosGaugeView);     // cards towards the next upgrade
    OPTIONAL_WIDGET(GaugeView, ActiveGaugeView);  // the same once it can be had
    OPTIONAL_WIDGET(Node, UpgradeArrow);
    OPTIONAL_WIDGET(Node, newRoot);
    OPTIONAL_WIDGET(Node, mythicalEffectRoot);
    OPTIONAL_WIDGET(Label, giveCountText);
    OPTIONAL_WIDGET(Node, mythPriceRoot);
    OPTIONAL_WIDGET(Label, mythPriceText);
    OPTIONAL_WIDGET(Node, favoriteButton);
    OPTIONAL_WIDGET(Node, lockView);
    OPTIONAL_WIDGET(Node, waveLockText);  // until the wave is cleared that unlocks it
    OPTIONAL_WIDGET(Node, skinRedDot);
    const Ref<Animator> anim = node.GetBelow<Animator>();
    OPERATION(OnClick);
    OPERATION(OnClickFavorite);
    void OnClick() { Data.OnClick(*this); }
    void OnClickFavorite() { Data.OnFavorite(*this); }
};
