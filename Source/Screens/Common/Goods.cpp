#include "Screens/Common/Goods.h"

#include "Data/ShortTexts.h"
#include "Data/Tables/Items.h"
#include "Framework/TimeHelper.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(GoodsView);
REGISTER_SCREEN(TopGoodsView);

enum { Stamina = 1, Exp = 10, Gold = 101, Diamond = 102 };

std::string GoodsParam::IconPath() const {
    const auto* row = Table::Item::Get(ItemId);
    return row ? row->IconResourcePath() : "";
}

std::string GoodsParam::Text() const {
    if (ItemId == Stamina)
        return fmt::format("{{0}}/{}", Table::ChargeItem::Get(ItemId) ? Table::ChargeItem::Get(ItemId)->MaxCount : 0);
    return ItemId == Gold || ItemId == Diamond ? "{0}" : ToShortString(Count());
}

int GoodsParam::Count() const {
    const GDRole& role = OutGameClient::Role();
    return ItemId == Exp ? Saturate<int>(role.exp) : role.GetItemCount(ItemId);
}

bool GoodsParam::CanCharge() const {
    const auto* charge = Table::ChargeItem::Get(ItemId);
    return charge && Count() < charge->MaxCount;
}

DateTime GoodsParam::NextResetTime() const {
    const GDItem* item = OutGameClient::Role().GetItem(ItemId);
    int64_t since = item ? item->lastResetTime : TimeHelper::CurrentTime().UnixSeconds();
    return TimeHelper::ConvertLongToDateTime(since + ToWhole<int64_t>(Table::ChargeItem::Get(ItemId)->Cooltime));
}

Action<>& GoodsParam::OnClick(int itemId) {
    struct Clicks {
        std::map<int, Action<>> of;
    };
    return Service<Clicks>().of[itemId];
}

// ---- a counter ------------------------------------------------------------------------------------------------------

void GoodsView::OnRefresh(const Param& param) {
    iconImage.Load(param.IconPath());
    valueText.format = param.Text();
    valueText.Set(param.Count());
    ShowRecharge();
}

void GoodsView::OnChanged(int itemId) {
    if (itemId != Data.ItemId) return;
    valueText.format = Data.Text();
    valueText.SetValueEffect(Data.Count());
    ShowRecharge();
}

void GoodsView::ShowRecharge() {
    bool recharges = Data.CanCharge();
    remainingTimeText.Show(recharges);
    if (recharges)
        remainingTimeText.Start(Data.NextResetTime(), {this, &GoodsView::OnRecharged});
    else
        remainingTimeText.Stop();
}

void GoodsView::OnRecharged() {
    EventManager::emit(GlobalSignal::Event_Recover_Stamina);
    Redraw();
}

Node& TopGoodsView::GetGoodsTransform(int itemId) const {
    for (GoodsView& view : goodsViews) {
        if (view.IsShow() && view.Data.ItemId == itemId) return view.iconImage.node;
    }
    return emptyDiamond;
}
