// The currencies, the bar that shows them at the top of most screens, and the registry through which a gain finds
// its counter. Code that changes a currency calls GoodsController::Changed, and the counters count to the new value.
//     WIDGET(TopGoodsView, topGoodsView);      topGoodsView.Refresh({{1, 101, 102}});      stamina, gold, diamonds
//     GoodsParam::OnClick(101) = {this, &LobbyPage::MoveToGold};                           the tap handler
//     GoodsController::SetTarget(103, iconRoot, {this, &RecruitWidgetView::Redraw});       where scrolls fly to
#pragma once

#include "Framework/Signals.h"
#include "Framework/Ui/ValueTextView.h"
#include "Framework/Ui/View.h"
#include "Framework/Ui/Widgets.h"

struct GoodsParam {
    int ItemId = 0;

    static std::optional<GoodsParam> MakeGoodsParam(int itemId);  // Empty unless the item is a currency.

    // These read the live player data.
    std::string IconPath() const;
    std::string Text() const;  // The pattern for the number.
    int Count() const;
    bool CanCharge() const;          // True if it recharges over time and isn't full.
    DateTime NextResetTime() const;  // The next recharge; valid only if CanCharge().

    int ParticleCount(int gain) const;  // The number of icons that fly for this gain.

    // These use what the screens have registered.
    Node* IconRoot() const;     // The node that gains fly to; null if no screen has one.
    bool IsActiveRoot() const;  // True if gains should fly there.
    void OnRefresh() const;     // Redraws whatever shows this currency outside the bar.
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

// The registry of the screens that show currencies. It holds them weakly, so they never need to unregister, and they
// may register before Initialize().
class GoodsController {
  public:
    // The lobby scene calls these on entry and exit. In between, notified gains wait in CurrencyEffect's schedule.
    static void Initialize();
    static void Release();

    // The lobby page's own bar, to which stamina, gold and diamonds fly. Null outside the lobby.
    static void SetLobbyBar(TopGoodsView& bar);
    static TopGoodsView* LobbyBar();

    // Registers where another currency's gains fly to, and what redraws its amount after a gain.
    static void SetTarget(int itemId, Node& iconRoot, Action<> onRefresh = {});
    static void SetRefresh(int itemId, Action<> onRefresh);  // For an amount that is shown elsewhere than the target.

    static void Changed(int itemId) { EventManager::emit(GlobalSignal::Event_Goods_Changed, itemId); }
};
