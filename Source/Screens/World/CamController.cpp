#include "Screens/World/CamController.h"

REGISTER_COMPONENT(CamController);

void CamController::ShowBackground(bool isCommon) {
    scrollAnimator = isCommon ? scrollAnimatorCommon : scrollAnimatorHard;
    scrollAnimatorCommon.node.Show(isCommon);
    scrollAnimatorHard.node.Show(!isCommon);
}
