// Asks for an update when the client version is too old. Its only button opens the store. This edition never shows it.
#include "Framework/Ui/View.h"
#include "OutGame/AppDataController.h"

class UpdatePopup final : public Popup<UpdateParam> {
    OPERATION(OnClickUpdate);
    bool CanBack() const override { return false; }
    void OnClickUpdate() { Data.OnClick(); }
};
REGISTER_SCREEN(UpdatePopup);
