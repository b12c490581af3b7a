/*
 * Fills the lobby's profile area from the logged-in role. OnRefresh draws everything, while
 * Event_RefreshAvatar redraws only the avatar part through RefreshProfile, which checks the login
 * itself because the event doesn't pass through OnRefresh.
 */
#include "Screens/Common/LobbyProfileView.h"

#include "Framework/Signals.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(LobbyProfileView);

void LobbyProfileView::OnLoad() {
    life.Listen(EventManager::Of(GlobalSignal::Event_RefreshAvatar), {this, &LobbyProfileView::RefreshProfile});
}

void LobbyProfileView::OnRefresh(const Param&) {
    if (!OutGameClient::IsLoggedIn()) return;
    const GDRole& role = OutGameClient::Role();
    RefreshProfile();
    levelGauge.Set(role.exp, Table::UserLevel::GetNeedExp(role.lv), "{0} / {1}");
    profileRedDot.Show(Controller::Reddot::CanNewProfile() || Controller::Reddot::CanNewFrame());
}

void LobbyProfileView::RefreshProfile() {
    if (OutGameClient::IsLoggedIn()) profileView.Refresh(ProfileParam::Mine());
}

void LobbyProfileView::RefreshExpGauge(RealSeconds duration) {
    const GDRole& role = OutGameClient::Role();
    int need = Table::UserLevel::GetNeedExp(role.lv);
    // 340 of 1000 fills 0.34. A need of 0 gives an empty gauge instead of a division by zero.
    levelGauge.SetGage(need > 0 ? static_cast<float>(role.exp) / static_cast<float>(need) : 0, duration, Ease::OutQuad);
}
