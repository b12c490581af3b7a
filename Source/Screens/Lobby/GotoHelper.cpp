/*
 * Checks the jump target, closes the popups, then shows another popup or acts on the lobby page.
 * The two popup targets work without a lobby page, while the rest stop quietly if none is found.
 */
#include "Screens/Lobby/GotoHelper.h"

#include "Screens/Activities/DailyLuckPopup.h"
#include "Screens/Lobby/LobbyPage.h"

template <class Record>
static void ShowPopup(const std::string& specificName) {
    // Finds the screen through the params it draws, so callers name the record and not the popup
    // class.
    CanvasRoot::Popups().Get(*ScreenClass::Drawing(TypeOf<Record>()).type, specificName).Show();
}

void GotoHelper::Goto(GotoTypes gotoType, const std::string& specificName) {
    using enum GotoTypes;
    // The refusals come before CloseAll, so a jump that is turned down leaves the open popups
    // alone.
    if (gotoType < None || gotoType > SharePage) return Log::Warning("[GotoHelper]: 请查看是否定义了对应的跳转类型");
    if (!CanvasRoot::Instance()) return Log::Warning("[GotoHelper]: 请确保CanvasRoot已经初始化");
    if (gotoType == None || gotoType == SharePage)
        return Log::Warning("[GotoHelper]: {}没有定义对应的页面或者弹框跳转", EnumName(gotoType));

    CanvasRoot::Popups().CloseAll();
    if (gotoType == InformationPage) return ShowPopup<ProfilePopupParam>(specificName);
    if (gotoType == DailyLuckPage) return ShowPopup<DailyLuckParam>(specificName);

    auto* page = CanvasRoot::Pages().Find<LobbyPage>(specificName);
    if (!page) return;
    switch (gotoType) {
        case ShopPage: return page->tabMenuView.OnClickTab(MainTabIndex::Shop);
        case UnitPage: return page->tabMenuView.OnClickTab(MainTabIndex::Unit);
        case RelicPage: return page->tabMenuView.OnClickTab(MainTabIndex::Relic);
        case RecruitPage: return page->mainTabView.OpenRecruit();
        // Only MainPage gets here, as the other types have been handled above.
        default: return page->tabMenuView.OnClickTab(MainTabIndex::Battle);
    }
}
