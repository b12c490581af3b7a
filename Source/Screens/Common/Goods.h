// The currency bar at the top of most screens. Code that changes a currency emits GlobalSignal::Event_Goods_Changed
// with its id, and the counters count to the new value.
//     WIDGET(TopGoodsView, topGoodsView);      topGoodsView.Refresh({{1, 101, 102}});      stamina, gold, diamonds
//     GoodsParam::OnClick(101) = {this, &LobbyPage::MoveToGold};                           the tap handler
#pragma once

#include "Framework/Signals.h"
#include "Framework/Ui/ValueTextView.h"
#include "Framework/Ui/View.h"
#include "Framework/Ui/Widgets.h"

struct GoodsParam {
    int ItemId = 0;

    // These read the live player data.
    std::string IconPath() const;
    std::string Text() const;  // The pattern for the number.
    int Count() const;
    bool CanCharge() const;          // True if it recharges over time and isn't full.
    DateTime NextResetTime() const;  // The next recharge; valid only if CanCharge().

    static Action<>& OnClick(int itemId);
    static GoodsParam Example() { return {1}; }
};

class GoodsView final : public View<GoodsParam> {
  public:
    WIDGET(Image, iconImage);

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param&) override {
        showing.Listen(EventManager::Of(GlobalSignal::Event_Goods_Changed), {this, &GoodsView::OnChanged});
    }

  private:
    TRAIT(ActiveWhileVisible());
    WIDGET(ValueTextView, valueText);
    OPTIONAL_WIDGET(CountDown, remainingTimeText);
    OPERATION(OnClick);
    void OnClick() { GoodsParam::OnClick(Data.ItemId)(); }
    void OnChanged(int itemId);
    void ShowRecharge();
    void OnRecharged();
};

struct TopGoodsParam {
    std::vector<int> ItemIds;
    static TopGoodsParam Example() { return {{1, 101, 102}}; }
};
class TopGoodsView final : public View<TopGoodsParam> {
  public:
    void OnRefresh(const Param& param) override {
        goodsViews.Fill(param.ItemIds, [](int id) { return GoodsParam{id}; });
    }
    Node& GetGoodsTransform(int itemId) const;  // The currency's icon, or a fallback position.

  private:
    WIDGETS(GoodsView, goodsViews, 3);
    OPTIONAL_WIDGET(Node, emptyDiamond);
};
