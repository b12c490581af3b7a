/*
 * Runs three offer screens around a PackageOffer member. Each redraws from its param, starts a
 * countdown to the end of its offer, and awaits PackageOffer::Buy on a click. The outcome then
 * decides between redrawing, hiding and emitting a global signal, and the opener's OnClickBuy
 * hears of every outcome except Declined. Because the param can change during the await, the buy
 * handlers keep the product pointer they started with.
 */
#include "Screens/Shop/Presents.h"

#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Scene/Layout.h"
#include "Framework/DataHelper.h"
#include "Framework/Signals.h"
#include "OutGame/EventLogger.h"
#include "OutGame/Offers.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/SkinItemView.h"

REGISTER_SCREEN(ShopNewPresentPopup);
REGISTER_SCREEN(MythOnlyPresent);
REGISTER_SCREEN(SkinOnlyPresent);

using Table::ShopProduct;
using enum PackageOffer::Outcome;

// An empty name keeps the picture that the image already has and logs which column of the row is
// blank.
static void LoadArt(Image& image, const ShopProduct& product, const std::string& name, std::string_view column) {
    if (name.empty())
        Log::Info("商品未配置{} Id: {}, 名称: {}", column, product.Id, product.Name);
    else
        image.Load("Icon/ShopProduct/" + name);
}

// ---- ShopNewPresentPopup --------------------------------------------------------------------------------------------

ShopNewPresentParam ShopNewPresentParam::Example() {
    constexpr int Package = 8001;
    // OnRefresh takes the end of the countdown from the role's trigger, so the example needs one
    // for this package.
    OutGameClient::Role().AddOrSetShopTrigger(
        {.id = Package, .lastTriggeredTime = ResetCalculator::Now().UnixSeconds()});
    return {.TableData = ShopProduct::Get(Package), .showBg = true};
}

// Compares the package with one hero row, the one that Find returns for IsShowHero. A row with an
// Id of 0 or below counts as none.
bool HasNewUnit(const ShopProduct& package) {
    const auto* hero = Find(Table::PlayerUnit::Items(), &Table::PlayerUnit::IsShowHero, true);
    return hero && hero->Id > 0 && hero->ProductMoveToId == package.Id;
}

void ShopNewPresentPopup::OnRefresh(const Param& param) {
    if (!param.TableData) return Hide();
    const ShopProduct& product = *param.TableData;
    const GDRole& role = OutGameClient::Role();

    Background.Show(param.showBg);
    NewTips.Show(HasNewUnit(product));
    LoadArt(mainSkeleton, product, product.IconSkeleton, "IconSkeleton");
    LoadArt(titleBgImage, product, product.IconTitlePicture, "IconTitlePicture");
    LoadArt(titleImage, product, product.IconTitleName, "IconTitleName");
    PanelImage.color = PackageOffer::ColorOf(product.ColorMain);
    SecondPanelImage.color = PackageOffer::ColorOf(product.ColorSecond);
    DescL.Say(product.DescL);
    DescR.Say(product.DescR);
    offer.Draw(product);
    buyCountText.Say("trigger_package_buylimit", PackageOffer::PurchasesLeft(product), role.GetBuyLimit(product.Id));

    const GDShopTriggerItem* trigger = role.GetShopTriggerItem(product.Id);
    offer.remainingTimeText.Start(trigger ? trigger->GetEndDate() : DateTime(),
                                  {this, &ShopNewPresentPopup::OnOfferEnded});
}

void ShopNewPresentPopup::AnimIdle() { specialAnim.Restart("Idle"); }

// Reached from the countdown and from OnClickBuy. showBg separates the popup that stands alone
// from the page inside a centre, which must not hide itself but leaves the change to the listeners
// of the signal.
void ShopNewPresentPopup::OnOfferEnded() {
    if (Data.showBg)
        Hide();
    else
        EventManager::emit(GlobalSignal::Event_TimeLimitPresent_Refresh);
}

Task<> ShopNewPresentPopup::OnClickBuy() {
    const ShopProduct* product = Data.TableData;
    auto outcome = co_await PackageOffer::Buy(*product);
    // After the await Data may hold another package, which must not be ended because this one is
    // gone.
    if ((outcome == SoldOut || outcome == Unavailable) && Data.TableData == product) OnOfferEnded();
    // Purchases remain, so only the count has changed: with a limit of 3, the first purchase takes
    // PurchasesLeft from 3 to 2.
    if (outcome == Bought) Redraw();
    if (outcome != Declined) Data.OnClickBuy(product);
}

// ---- MythOnlyPresent ------------------------------------------------------------------------------------------------

const ShopProduct* MythOnlyPresentParam::Product() const {
    // A set WeeklyMythTable wins. If both are null, the same branch returns null and TableData is
    // never dereferenced.
    return WeeklyMythTable || !TableData ? WeeklyMythTable : ShopProduct::Get(TableData->Id);
}

MythOnlyPresentParam MythOnlyPresentParam::Example() {
    OutGameClient::Role().weekShop = {.weekMythId = 5001, .lastResetTime = ResetCalculator::Now().UnixSeconds()};
    return {.WeeklyMythTable = Offers::WeeklyMyth()};
}

void MythOnlyPresent::OnRefresh(const Param& param) {
    const ShopProduct* product = param.Product();
    DateTime end = ResetCalculator::GetEndDate(OutGameClient::Role().weekShop);
    // An end equal to now counts as over. A missing product takes the same way out as the
    // countdown, which resets the week shop and hides the page.
    if (!product || end <= ResetCalculator::Now()) return OnWeekEnded();

    LoadArt(HeroSkeleton, *product, product->IconSkeleton, "IconSkeleton");
    heroNameText.SetText(ItemParam::ToItem(product->Reward_1.GetFixedReward()).NameText());
    PanelImage.color = PackageOffer::ColorOf(product->ColorMain);
    offer.Draw(*product);
    offer.remainingTimeText.Start(end, {this, &MythOnlyPresent::OnWeekEnded});
}

void MythOnlyPresent::OnCurrent() {
    if (const ShopProduct* product = Data.Product()) EventLogger::ShopImp_TriggerOpen(Data.IsRetrigger, {product->Id});
}

void MythOnlyPresent::OnWeekEnded() {
    ResetCalculator::Reset(OutGameClient::Role().weekShop);
    Hide();
}

Task<> MythOnlyPresent::OnClickBuy() {
    const ShopProduct* product = Data.Product();
    auto outcome = co_await PackageOffer::Buy(*product);
    if (outcome == Bought || outcome == SoldOut) {
        EventManager::emit(GlobalSignal::Event_SpecialShopBuy);
        if (outcome == SoldOut) Hide();
        Service<DataHelper>().BuyMythOnly = true;  // The reward popup then reopens the centre for any other offer.
    }
    // Nothing was bought, so the page hides without Event_SpecialShopBuy.
    if (outcome == Unavailable) Hide();
    if (outcome != Declined) Data.OnClickBuy(product);
}

// ---- SkinOnlyPresent ------------------------------------------------------------------------------------------------

SkinOnlyPresentParam SkinOnlyPresentParam::Example() {
    const ShopProduct* skin = ShopProduct::Get(8401);
    // Replaces the whole list, so the skin is the only triggered offer in the example.
    OutGameClient::Role().shopTriggers = {{.id = skin->Id, .lastTriggeredTime = ResetCalculator::Now().UnixSeconds()}};
    return {.skinTable = skin, .TableData = skin->Trigger};
}

// The rows of skin offers hold the unit in Reward_1 and the skin in Reward_2; the names and the
// preview rely on this order. An ItemId of 12 leads to the text product_skin_name_12.
static int SkinOf(const ShopProduct& product) { return product.Reward_2.GetFixedReward().ItemId; }

void SkinOnlyPresent::OnRefresh(const Param& param) {
    const ShopProduct& product = *param.skinTable;
    skinSkeleton.Load(Format("Icon/ShopProduct/pflb_{0}_SkeletonData", product.Id));
    std::string effect = Format("Icon/ShopProduct/pflb_{0}_effect_SkeletonData", product.Id);
    // The effect is optional art. The node is active only if the picture exists, and the next line
    // uses that state to skip the load for a skin without one.
    skinBgSkeleton.Show(Service<Assets>().Has<Picture>(effect));
    if (skinBgSkeleton.node.ActiveSelf()) skinBgSkeleton.Load(effect);
    heroNameText.SetText(ItemParam::ToItem(product.Reward_1.GetFixedReward()).NameText());
    skinNameText.Say(Format("product_skin_name_{0}", SkinOf(product)));
    PanelImage.color = PackageOffer::ColorOf(product.ColorMain);
    // A click on the unit's card hides the preview before the details open;
    // Event_Active_SkinPresent, which OnOpen listens to, shows it again.
    offer.Draw(product, {this, &SkinOnlyPresent::HidePreview});

    DateTime end = Offers::EndDate(product);
    openEndedRoot.Show(Offers::IsOpenEnded(end));
    // The opposite condition to the line above, so either the countdown's parent or openEndedRoot
    // is visible.
    offer.remainingTimeText.node.Parent()->Show(!Offers::IsOpenEnded(end));
    offer.remainingTimeText.Start(end, {this, &SkinOnlyPresent::OnOfferEnded});
}

void SkinOnlyPresent::OnOpen(const Param& param) {
    showing.Listen(EventManager::Of(GlobalSignal::Event_Active_SkinPresent), {this, &SkinOnlyPresent::ActivePreview});
    // OnAfterHide clears the root too. Doing it here as well keeps a second open from putting
    // another showcase beside the first.
    SkinPreviewRoot.DestroyChildren();
    Build(SkinPreviewParam{SkinOf(*param.skinTable)}.Showcase(), SkinPreviewRoot);
    // HidePreview may have left the root inactive in the last showing.
    ActivePreview();
}

void SkinOnlyPresent::OnCurrent() { EventLogger::ShopImp_TriggerOpen(Data.IsRetrigger, {Data.skinTable->Id}); }

void SkinOnlyPresent::OnOfferEnded() {
    EventManager::emit(GlobalSignal::Event_SpecialShopBuy);
    Hide();
}

Task<> SkinOnlyPresent::OnClickBuy() {
    const ShopProduct* product = Data.skinTable;
    auto outcome = co_await PackageOffer::Buy(*product);
    if (outcome == Bought || outcome == SoldOut) {
        EventManager::emit(GlobalSignal::Event_SpecialShopBuy);
        if (outcome == SoldOut && Data.skinTable == product) Hide();
    }
    // This emits Event_SpecialShopBuy before hiding, so listeners also learn of an offer that
    // ended without a purchase.
    if (outcome == Unavailable) OnOfferEnded();
    if (outcome != Declined) Data.OnClickBuy(product);
}
