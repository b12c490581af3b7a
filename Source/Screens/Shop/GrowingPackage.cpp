/*
 * Draws a chain of product cards from the player's stored step and animates the move to the next
 * one. OnClickBuy() only requests the purchase; the closing of the reward popup then calls
 * detectState(), which starts PlayProgress(). `highlighted` is the step last shown and
 * CurrentStep() the stored one, and a difference between them makes the highlight move. The
 * `progress` scope holds the running scroll or animation and is ended before another starts.
 */
#include "Screens/Shop/GrowingPackage.h"

#include "Data/Tables/Shops.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/Yuan.h"
#include "Screens/Common/ScrollTo.h"

REGISTER_SCREEN(GrowingItemView);
REGISTER_SCREEN(GrowingPackage);

using Table::ShopProduct;

namespace {

const std::vector<const ShopProduct*>& Steps() { return Table::Shop::GetProducts(GrowingPackage::ShopId); }
int StepCount() { return static_cast<int>(Steps().size()); }

const GDLinkShopItem* LinkShop() {
    return Find(OutGameClient::Role().linkShop, &GDLinkShopItem::shopId, GrowingPackage::ShopId);
}

// The number of steps taken, which is also the index of the next one. A player without a record has taken none.
int CurrentStep() { return LinkShop() ? std::clamp(LinkShop()->currentIndex, 0, StepCount()) : 0; }

void NotifyOver() { EventManager::emit(GlobalSignal::Event_BuyLinkPackage); }

void PlayActive(Node& node) {
    node.Show();
    if (auto* animator = node.Get<Animator>()) animator->Restart("Active");
}

}  // namespace

// ---- GrowingItemView ------------------------------------------------------------------------------------------------

GrowingItemParam GrowingItemParam::Example() { return {.shopProduct = Steps().front(), .isFirst = true}; }

void GrowingItemView::OnRefresh(const Param& param) {
    const ShopProduct& product = *param.shopProduct;
    const bool isFree = product.PayType == EShopProductPayType::Free;
    itemResourceView.Refresh(ItemResourceViewParam::FromFixedReward(product.Reward_1.GetFixedReward()));
    bgImage.Load(Entry(bgSource, isFree ? 0 : 1));
    BgShy.picture = bgImage.picture;
    BgShy.Show(param.isFirst);
    PriceText.SetText(product.USD != 0 ? Yuan(product.USD, YuanStyle::Symbol)
                                       : LocalizationManager::GetText("title_free"));
    CompleteRoot.Show(!CanBuyProduct());
    // An untaken step looks locked unless it is both current and free, so a paid step shows its
    // lock even when it can be bought.
    LockRoot.Show(CanBuyProduct() && !(param.isFirst && isFree));
    if (auto* lock = LockRoot.Get<Animator>()) lock->Rebind();  // A paid step keeps its lock after UnLock().
}

// With three steps taken, SlotIndex 3 counts as taken and SlotIndex 4 does not.
bool GrowingItemView::CanBuyProduct() const { return Data.shopProduct->SlotIndex > CurrentStep(); }

Task<> GrowingItemView::finishAnim() {
    PlayActive(CompleteRoot);
    co_await Delay(RealMs(200));
}

Task<> GrowingItemView::UnLock() {
    PlayActive(LockRoot);
    co_await Delay(RealMs(160));
    PlayActive(node);
    co_await Delay(RealMs(240));
}

// ---- GrowingPackage -------------------------------------------------------------------------------------------------

bool GrowingPackage::IsOnOffer() {
    // The record is tested first because the last condition dereferences it.
    return LinkShop() && CurrentStep() < StepCount() && ResetCalculator::Now() < LinkShop()->GetEndDate();
}

void GrowingPackage::OnLoad() {
    Redraw();
    if (IsShow()) ShowCurrentStep();
}

void GrowingPackage::OnRefresh(const Param&) {
    const int current = CurrentStep();
    int step = 0;
    itemViews.Fill(Steps(), [&](const ShopProduct* product) {
        int index = step++;
        return GrowingItemParam{product, index == current, {this, &GrowingPackage::OnClickBuy, index}};
    });
    // The arrows follow the steps already taken: with current at 3 they are arrows 0 to 2, the
    // last of which leads to card 3.
    arrowItems.First(current);
    remainingTimeText.node.Parent()->Show(LinkShop() != nullptr);
    remainingTimeText.Start(LinkShop() ? LinkShop()->GetEndDate() : DateTime(), &NotifyOver);
}

void GrowingPackage::OnOpen(const Param&) {
    showing.Listen(EventManager::Of(GlobalSignal::Event_Close_RewardResultPopup), {this, &GrowingPackage::detectState});
    // Hiding the popup thus also stops a scroll or an animation that is still under way.
    showing.Add(Subscription([this] { progress.End(); }));
    ShowCurrentStep();
    if (LinkShop() && LinkShop()->GetEndDate() <= ResetCalculator::Now()) NotifyOver();
}

// Once all steps are taken, CurrentStep() equals StepCount() and there is no card, so callers must
// check for null.
GrowingItemView* GrowingPackage::CardOf(int step) const {
    return step < StepCount() ? Entry(itemViews.widgets, step) : nullptr;
}

void GrowingPackage::ShowCurrentStep() {
    progress.End();
    // Ending `progress` can cut PlayProgress() off before it removes the blocker, which would
    // leave the page deaf to taps.
    ClickBlocker.Show(false);
    highlighted = CurrentStep();
    const GrowingItemView* card = CardOf(highlighted);
    activeBg.Show(card != nullptr);
    if (card) activeBg.SetPosition(card->node.Position());
    progress.Start(MoveScroll(highlighted));
}

void GrowingPackage::resetRect() { scrollRect.SetPosition({0, 1}); }

Task<> GrowingPackage::MoveScroll(int step) {
    // The integer division gives both cards of a row the same target: steps 4 and 5 lead to (2 -
    // 1) * 413 + 44 = 457.
    constexpr int Columns = 2, RowHeight = 413, TopMargin = 44;
    co_await EndOfFrame();
    co_await ScrollTo(scrollRect,
                      static_cast<float>((step / Columns - 1) * RowHeight + TopMargin));  // Shows the row before.
}

Task<> GrowingPackage::OnClickBuy(int step) {
    if (step > CurrentStep()) Toast::Show(LocalizationManager::GetText("linkproduct_tips"));
    // Later steps have shown their hint by now and earlier ones are ignored silently; only the
    // current step goes on.
    if (step != CurrentStep()) co_return;
    const ShopProduct* product = Entry(Steps(), step);
    if (OutGameClient::Role().CanBuyProduct(product->Id)) co_await Controller::Shop::BuyProduct(product->Id);
    Data.OnClickBuy(product);
}

void GrowingPackage::detectState() {
    // After the last step there is no card to move to, so the host is told instead.
    if (CurrentStep() == StepCount()) return NotifyOver();
    progress.End();
    progress.Start(PlayProgress(CurrentStep()));
}

// Plays on the old look of the cards: the taken card completes, the highlight slides over, and the
// new card unlocks. Redraw() comes last because it sets the final state of every card at once and
// would spoil the animations.
Task<> GrowingPackage::PlayProgress(int step) {
    ClickBlocker.Show();
    if (GrowingItemView* taken = CardOf(step - 1)) co_await taken->finishAnim();
    // A reward popup can close without a step having been taken. Then `highlighted` already equals
    // the step, and the slide and the unlocking are skipped.
    if (GrowingItemView* card = CardOf(step); card && highlighted != step) {
        co_await MoveScroll(step);
        activeBg.Show();
        co_await Delay(RealMs(100));
        co_await Tween::Move(activeBg, card->node.Position(), RealSeconds(tweenDuration)).Ease(tweenCurve);
        highlighted = step;
        co_await card->UnLock();
    }
    Redraw();
    ClickBlocker.Show(false);
}

SCREEN_EXAMPLE(GrowingPackage, Started) {
    OutGameClient::Role().linkShop = {{GrowingPackage::ShopId, 3, ResetCalculator::Now().UnixSeconds() - 200'000}};
    return {};
}
SCREEN_EXAMPLE(GrowingPackage, NoRecord) {
    OutGameClient::Role().linkShop.clear();
    return {};
}
