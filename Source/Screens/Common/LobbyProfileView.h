// The local player's avatar, name and experience, in the lobby's top bar and in the profile popup. It always reads the
// live record.
#pragma once

#include "Framework/Ui/GaugeView.h"
#include "Screens/Common/ProfileView.h"
#include "Screens/Common/ReddotView.h"

struct LobbyProfileParam {};

class LobbyProfileView final : public View<LobbyProfileParam> {
  public:
    WIDGET(Node, expIcon);  // Gained experience flies here.

    void RefreshProfile();                       // Only the avatar and the name.
    void RefreshExpGauge(RealSeconds duration);  // Animates the gauge to the current experience.

  private:
    void OnLoad() override;
    void OnRefresh(const Param&) override;

    WIDGET(ProfileView, profileView);
    WIDGET(GaugeView, levelGauge);
    WIDGET(ReddotView, profileRedDot);
};
