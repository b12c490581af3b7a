// A tap beside the benefit slider puts it away: "GameBenefitBg": {} on what lies behind it.
#include "Engine/Scene/Component.h"
#include "Framework/Signals.h"

class GameBenefitBg final : public Component {
    void OnPointerClick(const PointerEvent&) override { EventManager::emit(GlobalSignal::Event_ToggleBenifitSlider); }
};
REGISTER_COMPONENT(GameBenefitBg);
