// Sits on each experience particle of the level-up popup, and passes the events of its flight on to the popup's
// operations of the same names.
#include "Framework/Ui/View.h"

class GainExpEvent final : public Component {
    OPERATION(GainExp);        // The particle has reached the gauge.
    OPERATION(TextScaleAnim);  // The gauge's text should bounce.

    void GainExp() { Relay("GainExp"); }
    void TextScaleAnim() { Relay("TextScaleAnim"); }
    void Relay(std::string_view operation) {
        auto* popup = node.GetAbove<PopupBase>();
        if (!popup || !popup->Invoke(operation)) Log::Error("no popup above {} receives {}", node.name, operation);
    }
};
REGISTER_COMPONENT(GainExpEvent);
