// Tells players that they are banned. It can't be dismissed. This edition never opens it.
//     co_await Open(BanParam{.OnClose = [] { Loop().Quit(); }});
#pragma once

#include "Framework/Ui/View.h"
#include "OutGame/AccountParams.h"

class BanPopup final : public Popup<BanParam> {
  public:
    bool IsBackable() const override { return false; }
    bool CanBack() const override { return false; }

  private:
    OPERATION(OnClickHelp);
    OPERATION(OnClose);
    void OnClickHelp() { Data.OnHelp(); }
    void OnClose() { Data.OnClose(); }
};
