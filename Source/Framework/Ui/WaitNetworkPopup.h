// Shows that the client is connecting. It is never shown in a battle.
#pragma once

#include "Framework/Ui/View.h"

class WaitNetworkPopup final : public Popup<> {
  public:
    static void ShowWait();
    static void HideWait();
    static bool IsWaiting();

    bool CanBack() const override { return false; }
    void OnShow() override;

  private:
    TRAIT(ActiveWhileVisible());
};
