// Resets a myth unit to level 1: the first popup shows the refund, and the second confirms and performs the reset.
//     co_await Open(UnitResetParam{unit});
#pragma once

#include "Framework/Ui/ButtonView.h"
#include "Screens/Common/ItemView.h"

namespace Table {
struct PlayerUnit;
}

struct UnitResetParam {
    const Table::PlayerUnit* TableData = nullptr;
};

class UnitResetPopup final : public Popup<UnitResetParam> {
    WIDGET(Image, iconImage);
    WIDGET(Label, nameText);
    WIDGET(Label, beforeLevelText);
    WIDGET(Label, afterLevelText);
    WIDGETS(ItemView, refundViews, 2);
    WIDGET(ButtonView, resetButton);

    void OnRefresh(const Param& param) override;
    Task<> OnClickReset();
};

struct UnitResetSystemParam {
    using Result = bool;  // The unit was reset.
    int TableDataId = 0;
};

class UnitResetSystemPopup final : public Popup<UnitResetSystemParam> {
    OPERATION(OnClickReset);
    Task<> OnClickReset();
};
