// The card of a relic, with the player's level and copies.
//     relics.Fill(Table::Relic::Availiable(), [](auto* row) { return RelicItemParam{.TableData = row}; });
#pragma once

#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/View.h"

namespace Table {
struct Relic;
}
class RelicItemView;

struct RelicItemParam {
    const Table::Relic* TableData = nullptr;
    Action<RelicItemView&> OnClick;
    int GiveCount = 0;          // Copies just received.
    std::optional<bool> IsNew;  // By default taken from the player data.
    bool PlayAnim = false;
    static RelicItemParam Example();
};

class RelicItemView final : public View<RelicItemParam> {
  public:
    void OnRefresh(const Param& param) override;
    void PlayShowAnimation() {
        if (animator) animator->Restart("Show");
    }

  private:
    WIDGET(Image, iconImage);
    OPTIONAL_WIDGET(Label, nameText);
    OPTIONAL_WIDGET(Label, levelText);
    OPTIONAL_WIDGET(Label, giveCountText);
    OPTIONAL_WIDGET(GaugeView, gaugeView);
    OPTIONAL_WIDGET(Node, newRoot);
    OPTIONAL_WIDGET(Node, upgradeReddot);
    OPTIONAL_WIDGET(Node, normalArrow);
    OPTIONAL_WIDGET(Node, lockRoot);
    const Ref<Animator> animator = node.GetBelow<Animator>();
    OPERATION(OnClick);
    void OnClick() { Data.OnClick(*this); }
};
