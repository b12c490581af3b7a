/*
 * Shows, hides and queries the connection popup of the current CanvasRoot. Only ShowWait may
 * create it; HideWait and IsWaiting merely look it up, so without a canvas or a popup they do
 * nothing or return false.
 */
#include "Framework/Ui/WaitNetworkPopup.h"

#include "Framework/GameSceneManager.h"

REGISTER_SCREEN(WaitNetworkPopup);

static WaitNetworkPopup* Known() {
    return CanvasRoot::IsValid() ? CanvasRoot::Popups().Find<WaitNetworkPopup>() : nullptr;
}

void WaitNetworkPopup::ShowWait() {
    if (CanvasRoot::IsValid() && !GameSceneManager::IsCurrentScene(GameSceneType::GameScene))
        CanvasRoot::Instance()->Get<WaitNetworkPopup>().Show();
}
void WaitNetworkPopup::HideWait() {
    if (auto* popup = Known()) popup->Hide();
}
bool WaitNetworkPopup::IsWaiting() {
    auto* popup = Known();
    return popup && popup->IsShow();
}

void WaitNetworkPopup::OnShow() {
    if (!animator) return;
    animator->Rebind();
    animator->Play("Idle");
}
