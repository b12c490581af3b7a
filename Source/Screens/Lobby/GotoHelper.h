// Jumps to a place in the lobby by its type, after closing all popups. A jump to a tab acts like a tap on the tab bar,
// and also reaches a locked tab. No screen uses it.
#pragma once

#include <string>

enum class GotoTypes {
    None,
    MainPage,
    ShopPage,
    RecruitPage,
    UnitPage,
    RelicPage,
    InformationPage,  // The player's profile.
    DailyLuckPage,
    SharePage,  // Leads nowhere.
};

class GotoHelper {
  public:
    // `specificName` selects another layout of the target screen. An unknown type logs a warning.
    static void Goto(GotoTypes gotoType, const std::string& specificName = {});
};
