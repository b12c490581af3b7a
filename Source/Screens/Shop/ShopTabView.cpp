/*
 * Draws the shop tab from its sections and carries requests from other screens to it. The free
 * functions look the tab up again on each call and do nothing when it is not found, so their
 * callers need no check. A refresh updates the sections, then the reddots, and logs the
 * impression. Scroll requests run as tasks, since an anchor can be measured only after layout.
 */
#include "Screens/Shop/ShopTabView.h"

#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/EventLogger.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "Screens/Common/ScrollTo.h"
#include "Screens/Shop/FirstPurchasePopup.h"
#include "Screens/Shop/RelicProbilityPopup.h"
#include "Screens/Shop/ShopTab.h"

REGISTER_SCREEN(ShopTabView);

static void Call(void (ShopTabView::*operation)()) {
    if (auto* tab = CanvasRoot::Views().Find<ShopTabView>()) (tab->*operation)();
}
void ShopTab::MoveToTop() { Call(&ShopTabView::MoveToTop); }
void ShopTab::MoveToGold() { Call(&ShopTabView::MoveToGold); }
void ShopTab::MoveToDiamond() { Call(&ShopTabView::MoveToDiamond); }
void ShopTab::MoveToFishPool() { Call(&ShopTabView::MoveToFishPool); }

void ShopTab::BuyRelicBox(int productId) {
    // Detached, so the caller neither waits for the purchase nor learns how it ended.
    if (auto* tab = CanvasRoot::Views().Find<ShopTabView>()) tab->boxShopView.Buy(productId).Detach();
}

void ShopTabView::OnRefresh(const Param&) {
    shopTips.Show(!OutGameClient::Role().isFirstPurchaseRewarded && !PlatformController::IsIOSAudit);
    // An iOS audit takes away the packages and the tips, while the other three sections refresh
    // whatever the flag says.
    packageShopView.Show(!PlatformController::IsIOSAudit);
    dailyShopView.Refresh();
    boxShopView.Refresh();
    currencyShopView.Refresh();
    Controller::Reddot::Refresh();
    EventLogger::ShopImp();
}

void ShopTabView::OnOpen(const Param&) {
    if (auto* animator = node.Get<Animator>()) {
        animator->Restart("Show");
        // Advancing by zero applies the start of the animation now instead of at the next update.
        animator->Advance(0);
    }
}

Vec2 ShopTabView::GetLocalPosition(const Node& anchor) const { return PositionInContent(scrollRect, anchor); }

Task<> ShopTabView::MoveScroll(float y) { co_await ScrollTo(scrollRect, y); }

Task<> ShopTabView::MoveTo(Ref<Node> anchor) {
    // Before the frame ends, a tab that has just been opened or refreshed may still report old
    // positions for its anchors.
    co_await EndOfFrame();
    co_await MoveScroll(GetLocalPosition(*anchor).y);
}

Task<> ShopTabView::OnClickPending() {
    if (!co_await Controller::Shop::PendingPurchase())
        Toast::Show(LocalizationManager::GetText("toast_purchase_restore"));
    Redraw();
}

void ShopTabView::OnClickProbility() { Open(RelicProbilityParam{}).Detach(); }

Task<> ShopTabView::OnClickFirstPurchase() {
    // The redraw tests isFirstPurchaseRewarded again, which is what takes the tips away after a
    // claim.
    if (co_await Open(FirstPurchaseParam{})) Redraw();
}
