// Tells the player that this version is too old. The store is the only way on.
#include "Framework/Ui/View.h"
#include "OutGame/AppDataController.h"

class UpdatePopup final : public Popup<UpdateParam> {
    OPERATION(OnClickUpdate);
    bool CanBack() const override { return false; }
    void OnClickUpdate() { Data.OnClick(); }
};
REGISTER_SCREEN(UpdatePopup);
