/*
 * Shows the player's scrolls against the recruit cost and redraws when the recruit signal arrives
 * or scrolls are gained. A tap opens the recruit page through the curtain, and the widget redraws
 * afterwards, since scrolls may have been spent there.
 */
#include "Screens/Lobby/RecruitWidgetView.h"

#include "Data/Tables/Battle.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/CurtainPopup.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/ScreenOf.h"
#include "Screens/Shop/RecruitPopups.h"
#include "Screens/Shop/RecruitShow.h"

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
    float before = scrollCountGauge.Amount();
    Redraw();
    float after = scrollCountGauge.Amount();
    // Redraw has already put the gauge at its new amount. It is set back so that the gain can be
    // seen: from 0.3 to 0.5, for example, it now moves within 200 ms.
    scrollCountGauge.SetAmount(before);
    scrollCountGauge.SetGage(after, RealMs(200), Ease::OutQuad);
    ScreenOf<RecruitShow>().Redraw();
}

Task<> RecruitWidgetView::OnClickButton() {
    co_await Popups().Get<CurtainPopup>().DoPlay([self = Ref(this)] { return self->OpenPage(); });
}

Task<> RecruitWidgetView::OpenPage() {
    co_await OpenRecruitPage();
    Redraw();
}
