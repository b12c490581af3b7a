/*
 * Shows the player's scrolls against the cost of recruiting and opens the recruit page. A signal
 * redraws it, and the scroll target registered in OnLoad calls RefreshScroll, which also updates
 * the page's button. A click goes through the curtain popup, which is given OpenPage as its work.
 */
#include "Screens/Shop/RecruitWidgetView.h"

#include "Data/Tables/Battle.h"
#include "Framework/ResourceAsset.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/Goods.h"
#include "Screens/Lobby/CurtainPopup.h"
#include "Screens/Shop/RecruitGivePage.h"
#include "Screens/Shop/RecruitUnit.h"

REGISTER_SCREEN(RecruitWidgetView);

static constexpr auto GaugeText = "{0} / {1}";

void RecruitWidgetView::OnLoad() {
    life.Listen(EventManager::Of(GlobalSignal::Event_Refresh_Recruit_Widget), {this, &RecruitWidgetView::Redraw});
    GoodsController::SetTarget(ItemType::Scroll, iconRoot, {this, &RecruitWidgetView::RefreshScroll});
}

void RecruitWidgetView::OnRefresh(const Param&) {
    scrollCountGauge.Set(OutGameClient::ScrollCount(), Table::CostConfig::Get().RecruitCost, GaugeText);
    reddot.Show(Controller::Reddot::CanRecruit());
}

void RecruitWidgetView::RefreshScroll() {
    // Redraw sets the text and the bar at once. The bar is then put back and slides to its new
    // amount, for example from 0.2 to 0.5, in 200 ms.
    float before = scrollCountGauge.Amount();
    Redraw();
    float after = scrollCountGauge.Amount();
    scrollCountGauge.SetAmount(before);
    scrollCountGauge.SetGage(after, RealMs(200), Ease::OutQuad);
    // The page is unset until the widget has opened it.
    if (page && page->IsShow()) page.As<RecruitGivePage>()->RefreshRecruitButton();
}

Task<> RecruitWidgetView::OnClickButton() {
    co_await Popups().Get<CurtainPopup>().DoPlay([self = Ref(this)] { return self->OpenPage(); });
}

Task<> RecruitWidgetView::OpenPage() {
    page = Pages().Get<RecruitGivePage>();
    std::vector<Task<>> loads;
    for (const char* address : {RecruitUnit::Address, "Effect/Fx_Recruit_Myth", "Effect/Fx_Recruit_Legend"})
        loads.push_back(ResourceAsset::PreInstantiateAssetAsync(address, 1));
    // The page appears only after all three loads have finished.
    co_await WhenAll(std::move(loads));
    page->Show();
    Redraw();
}
