// Closes the benefit slider on a tap outside it. Add "GameBenefitBg": {} to the slider's background.
#include "Engine/Scene/Component.h"
#include "Framework/Signals.h"

class GameBenefitBg final : public Component {
    void OnPointerClick(const PointerEvent&) override { EventManager::emit(GlobalSignal::Event_ToggleBenifitSlider); }
};
REGISTER_COMPONENT(GameBenefitBg);
