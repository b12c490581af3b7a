/*
 * Hands the shared tutorial state a new scene's overlay and drops the overrides left from before.
 */
#include "Battle/Rules/TutorialController.h"

#include "Engine/Scene/Node.h"

void TutorialController::SetTutorialObject(Ref<Node> overlay) {
    TutorialController& self = Instance();
    self.TutorialObj = overlay;
    self.OnTutorialSpawn = nullptr;
    self.OnTutorialUpgradeSpawn = nullptr;
    self.OnTutorialGamblingSpawn = nullptr;
    self.TutorialUnitId.reset();
    self.TutorialLevel.reset();
    // The flags, the start callback and the current tutorial's row keep their values.
    self.TutorialWeak.reset();
}
