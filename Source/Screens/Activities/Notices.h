// The notices that servers push at any time: the achievement banner, item counts, and the operator's toast strip, which
// this edition never shows. Both views live on the persistent canvas, where the application root creates them once.
#pragma once

#include "Framework/Ui/View.h"
#include "Protocol/Notifications.h"
#include "Protocol/Pushes.h"
#include "Screens/Common/ItemView.h"

// The banner of one achievement step. It hides at once if the achievement is unknown.
class AchievementNoticeView final : public View<AchievementNotify> {
  public:
    Task<> Play(AchievementNotify notice);  // Slides in from the top, stays a second and slides out.

  private:
    TRAIT(ActiveWhileVisible());
    WIDGET(Label, descText);
    WIDGET(ItemView, rewardItemView);
    void OnRefresh(const Param& notice) override;
};

namespace AchievementNotice {
// Creates the banner and subscribes to achievement and item pushes. ServerNotifyCenter handles level-ups.
void Initialize(ViewCanvas& canvas);
void AddNotice(const AchievementNotify& notice);  // Banners show one at a time, in order, and only in the lobby.
}  // namespace AchievementNotice

// A strip that slides in and out, above every scene, until its notice ends.
class ToastNoticeView final : public View<DBToastNoticeNoti> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Animator, animator);
    WIDGET(Label, messageText);
    void OnRefresh(const Param& notice) override;
    void OnAfterShow() override { showing.Start(Cycle()); }
    Task<> Cycle();
};

namespace ToastNotice {
void Initialize(ViewCanvas& canvas);  // Creates the strip and registers it with OutGameNotiHandler.
// Replaces the notice on screen. A notice that has not begun, has ended or has no text only hides the strip.
void Play(const DBToastNoticeNoti& notice);
}  // namespace ToastNotice
