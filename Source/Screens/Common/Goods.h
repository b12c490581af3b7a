// What the player has of the currencies, in a bar at the top of most screens. The counters follow by themselves:
// whoever changes a currency emits GlobalSignal::Event_Goods_Changed with its id, and they count up or down to it.
//     WIDGET(TopGoodsView, topGoodsView);      topGoodsView.Refresh({{1, 101, 102}});      stamina, gold, diamonds
//     GoodsParam::OnClick(101) = {this, &LobbyPage::MoveToGold};                           what a tap on one does
#pragma once

#include "Framework/Signals.h"
#include "Framework/Ui/ValueTextView.h"
#include "Framework/Ui/View.h"
#include "Framework/Ui/Widgets.h"

struct GoodsParam {
    int ItemId = 0;

    // As it is now, whenever they are asked.
    std::string IconPath() const;
    std::string Text() const;  // the format of its number
    int Count() const;
    bool CanCharge() const;          // refills by itself, and isn't full
    DateTime NextResetTime() const;  // when the next step is due; only of one that can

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
    Node& GetGoodsTransform(int itemId) const;  // where its icon is, or would be

  private:
    WIDGETS(GoodsView, goodsViews, 3);
    OPTIONAL_WIDGET(Node, emptyDiamond);
};
