// The popups that show offers as pages of a carousel.
#include "Data/Tables/Shops.h"
#include "Framework/Signals.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/EventLogger.h"
#include "OutGame/Offers.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Activities/SpecialShopCenterPopup.h"
#include "Screens/Common/ReddotView.h"
#include "Screens/Shop/GrowingPackage.h"
#include "Screens/Shop/OnlyShopCenterPopup.h"
#include "Screens/Shop/Presents.h"
#include "Screens/Shop/ShopTriggerPackagePopup.h"
#include "Screens/Shop/ShopVIPPopup.h"

using Table::ShopProduct;

// The index button of a page. The lock stands for the unselected look.
static ButtonParam TabOf(Carousel& carousel, int page, const ShopProduct& product) {
    return {.IsLock = page != carousel.Index(),
            .TitleText = LocalizationManager::GetText(product.Name),
            .IconSpritePath = "Icon/ShopProduct/" + product.IconButtonPicture,
            .OnClick = {&carousel, &Carousel::Go, page}};
}

// ---- ShopTriggerPackagePopup ----------------------------------------------------------------------------------------

class ShopTriggerPackagePopup final : public Popup<ShopTriggerPackageParam> {
    WIDGET(Carousel, carousel);
    WIDGETS(ShopNewPresentPopup, pages, 6);
    WIDGETS(ButtonView, IndexBarItems, 6);
    WIDGETS(Node, DecorationViews, 5);  // Between neighbouring index buttons.
    WIDGET(ReddotView, RightBtnReddot);
    std::vector<const ShopProduct*> shown;

    void OnLoad() override;
    void OnShow() override { shown.clear(); }  // Begins at the first page.
    void OnRefresh(const Param&) override;
    void OnAfterShow() override;
    void OnClickBuy(const Table::ShopProduct* product);
};
REGISTER_SCREEN(ShopTriggerPackagePopup);

void ShopTriggerPackagePopup::OnLoad() {
    life.Listen(EventManager::Of(GlobalSignal::Event_TimeLimitPresent_Refresh),
                {this, &ShopTriggerPackagePopup::Redraw});
    life.Listen(carousel.OnChange, [this](int) { Redraw(); });
}

void ShopTriggerPackagePopup::OnRefresh(const Param&) {
    std::vector<const ShopProduct*> packages = Offers::LiveTriggers();
    if (packages.empty()) return Hide();
    // The new unit's package comes first, because the button that presents the unit leads here.
    std::ranges::sort(packages, std::greater(),
                      [](const ShopProduct* package) { return std::pair(HasNewUnit(*package), package->Id); });
    if (packages.size() > pages.size()) packages.resize(pages.size());
    const int count = static_cast<int>(packages.size());

    carousel.SetPages(count);
    if (packages != shown) {  // The page in view stays there when another offer begins or ends.
        const ShopProduct* inView = Entry(shown, carousel.Index());
        auto place = std::ranges::find(packages, inView);
        carousel.Reset(place == packages.end() ? 0 : static_cast<int>(place - packages.begin()));
        shown = packages;
    }
    // Fill() would run the show sequence of a popup, which puts it on the list of open popups.
    for (int i = 0; ShopNewPresentPopup & page : pages) {
        const ShopProduct* package = Entry(packages, i++);
        if (package)
            page.Refresh({.TableData = package, .OnClickBuy = {this, &ShopTriggerPackagePopup::OnClickBuy}});
        else
            page.Show(false);
    }
    int page = 0;
    IndexBarItems.Fill(packages, [&](const ShopProduct* package) { return TabOf(carousel, page++, *package); });
    DecorationViews.First(count - 1);

    const ShopProduct* current = packages.at(static_cast<size_t>(carousel.Index()));
    Offers::MarkSeen(*current);
    // The current page's mark arrives only with the server's reply, so it is left out here.
    auto isNew = [=](const ShopProduct* package) { return package != current && !Offers::IsSeen(*package); };
    RightBtnReddot.Show(Controller::Reddot::CanTriggerShop() && std::ranges::any_of(packages, isNew));
}

void ShopTriggerPackagePopup::OnAfterShow() {
    std::vector<const ShopProduct*> packages = Offers::LiveTriggers();
    if (packages.empty()) return;
    std::vector<int> ids;
    for (const ShopProduct* package : packages) ids.push_back(package->Id);
    EventLogger::ShopImp(packages.front()->Shop->GetPlacement(), ids);
}

void ShopTriggerPackagePopup::OnClickBuy(const ShopProduct* product) {
    if (!OutGameClient::Role().CanBuyProduct(product->Id)) carousel.Reset();
    Redraw();
}

SCREEN_EXAMPLE(ShopTriggerPackagePopup, Three) {
    int64_t now = ResetCalculator::Now().UnixSeconds();
    OutGameClient::Role().shopTriggers = {{8002, 0, now - 4000}, {8005, 0, now}, {8003, 1, now - 50'000}};
    return {};
}

// ---- OnlyShopCenterPopup --------------------------------------------------------------------------------------------

class OnlyShopCenterPopup final : public Popup<OnlyShopCenterParam> {
    WIDGET(Carousel, carousel);
    WIDGET(MythOnlyPresent, mythPresentPopup);
    WIDGET(SkinOnlyPresent, skinPresentPopup);
    WIDGET(ButtonView, skinTabView);
    WIDGET(ButtonView, mythTabView);
    WIDGET(Node, DecoViews);  // Between the two tabs.

    void OnLoad() override;
    void OnShow() override;
    void OnRefresh(const Param&) override;
    void OnAfterShow() override;
    void PresentStateChange() { Hide(); }
    void CallPopupAsync();
};
REGISTER_SCREEN(OnlyShopCenterPopup);

void OnlyShopCenterPopup::OnLoad() {
    life.Listen(EventManager::Of(GlobalSignal::Event_SpecialShopBuyOk), {this, &OnlyShopCenterPopup::CallPopupAsync});
    life.Listen(carousel.OnChange, [this](int) { Redraw(); });
    mythPresentPopup.HideAction = {this, &OnlyShopCenterPopup::PresentStateChange};  // The week has ended.
}

void OnlyShopCenterPopup::OnShow() {
    carousel.Reset();
    showing.Listen(EventManager::Of(GlobalSignal::Event_SpecialShopBuy),
                   {this, &OnlyShopCenterPopup::PresentStateChange});
}

void OnlyShopCenterPopup::OnRefresh(const Param&) {
    const ShopProduct *skin = Offers::SkinOffer(), *myth = Offers::WeeklyMyth();
    if (!skin && !myth) return Hide();
    const bool both = skin && myth;
    carousel.SetPages(both ? 2 : 1);
    if (!both) carousel.Reset();
    DecoViews.Show(both);

    // Both strips are rows, so the myth comes first when the skin's nodes are inactive.
    skin ? skinPresentPopup.Refresh({.skinTable = skin, .TableData = skin->Trigger}) : skinPresentPopup.Show(false);
    skin ? skinTabView.Refresh(TabOf(carousel, 0, *skin)) : skinTabView.Show(false);
    myth ? mythPresentPopup.Refresh({.WeeklyMythTable = myth}) : mythPresentPopup.Show(false);
    myth ? mythTabView.Refresh(TabOf(carousel, both ? 1 : 0, *myth)) : mythTabView.Show(false);
    if (skin && carousel.Index() == 0) Offers::MarkSeen(*skin);
}

// The carousel notifies a page that slides into view, but not the first one.
void OnlyShopCenterPopup::OnAfterShow() {
    if (skinPresentPopup.IsShow())
        skinPresentPopup.OnCurrent();
    else
        mythPresentPopup.OnCurrent();
}

void OnlyShopCenterPopup::CallPopupAsync() {
    if (Offers::SkinOffer() || Offers::WeeklyMyth()) Show();
}

SCREEN_EXAMPLE(OnlyShopCenterPopup, Offers) {
    MythOnlyPresentParam::Example();  // It gives the player a weekly myth.
    SkinOnlyPresentParam::Example();
    return {};
}

// ---- SpecialShopCenterPopup -----------------------------------------------------------------------------------------

// The subscriptions and, while it is on offer, the growing package. The pages do their own selling.
class SpecialShopCenterPopup final : public Popup<SpecialShopCenterParam> {
    WIDGET(Carousel, carousel);
    WIDGET(ShopVIPPopup, shopVIPPopup);
    WIDGET(GrowingPackage, growingPackagePopup);
    WIDGETS(ButtonView, MainTabViews, 2);
    WIDGET(Node, DecoViews);  // Between the two tabs.
    WIDGET(ReddotView, RightBtnReddot);
    // It changes only when the tabs are built, so the page stays until its last reward has been presented.
    bool hasGrowingPackage = false;

    void OnLoad() override {
        life.Listen(carousel.OnChange, [this](int) { Redraw(); });
    }
    void OnShow() override {
        showing.Listen(EventManager::Of(GlobalSignal::Event_BuyLinkPackage), [this] {
            BuildTabs();
            Redraw();
        });
        BuildTabs();
    }
    void OnAfterShow() override { shopVIPPopup.OnCurrent(); }
    void OnAfterHide() override { growingPackagePopup.resetRect(); }

    void BuildTabs() {
        hasGrowingPackage = GrowingPackage::IsOnOffer();
        carousel.SetPages(hasGrowingPackage ? 2 : 1);
        carousel.Reset();
    }

    void OnRefresh(const Param&) override {
        shopVIPPopup.Refresh();
        growingPackagePopup.Show(hasGrowingPackage);
        for (int tab = 0; ButtonView & button : MainTabViews) {
            button.RefreshIf(tab == 0 || hasGrowingPackage,
                             {.IsLock = tab != carousel.Index(), .OnClick = {&carousel, &Carousel::Go, tab}});
            ++tab;
        }
        DecoViews.Show(hasGrowingPackage);
        RightBtnReddot.Show(hasGrowingPackage && Controller::Reddot::CanGrowingReward());
    }
};
REGISTER_SCREEN(SpecialShopCenterPopup);

SCREEN_EXAMPLE(SpecialShopCenterPopup, Both) { return {}; }
SCREEN_EXAMPLE(SpecialShopCenterPopup, VipOnly) {
    OutGameClient::Role().linkShop.clear();
    return {};
}
