/*
 * Maps a value in a range to the layout of the children, and the pointer's place back to a value.
 * SliderTouch turns presses and drags into Set(), which stores and shows the clamped value and
 * then tells the listeners if it differs.
 */
#include "Engine/Ui/Slider.h"

#include "Engine/Ui/Image.h"

REGISTER_COMPONENT(Slider);

namespace {

class SliderTouch final : public Component {  // added only to sliders with a handle
  public:
    void OnPointerDown(const PointerEvent& event) override { Follow(event); }
    void OnPointerDrag(const PointerEvent& event) override { Follow(event); }

  private:
    void Follow(const PointerEvent& event) {
        auto& slider = *node.Get<Slider>();
        if (!slider.Running() || !Interactable(node) || node.Size().x <= 0) return;
        float part = (node.ToLocal(event.world).x - node.LocalRect().min.x) / node.Size().x;
        // With a range of 0 to 10 and a width of 200, a pointer 64 from the left edge gives 0.32
        // and so 3.2, or 3 if whole.
        float wanted = Lerp(slider.min, slider.max, std::clamp(part, 0.0f, 1.0f));
        slider.Set(slider.whole ? std::nearbyint(wanted) : wanted);
    }
};

}  // namespace

void Slider::Apply(const Authored& authored) {
    min = authored.min;
    max = authored.max;
    whole = authored.whole;
    change = authored.change;
    SetSilently(authored.value);
}

void Slider::OnCreate() {
    if (node.Find("handle")) {
        if (!node.Get<Graphic>()) node.Add<ClickArea>();
        node.Add<SliderTouch>();
    }
    Place();
}

void Slider::Set(float wanted) {
    float before = value;
    SetSilently(wanted);
    if (value == before) return;
    // Detects whether the wire's receiver destroyed the slider.
    Ref<Slider> self = this;
    change.Call(node, fmt::format("{}", value));
    if (self) changed(value);
}

void Slider::SetSilently(float wanted) {
    value = wanted > min ? std::min(wanted, max) : min;  // NaN gives the minimum
    Place();
}

void Slider::Place() {
    float part = Part();
    if (Node* fill = node.Find("fill")) {
        auto* image = fill->Get<Image>();
        if (image && image->fill != Image::Fill::All) {
            image->amount = part;
        } else {
            // Kept from the first call, because later calls find the frame already shortened.
            if (!full) full = fill->GetFrame();
            Node::Frame frame = *full;
            float left = frame.position.x - frame.pivot.x * frame.size.x;
            frame.anchorMax.x = Lerp(frame.anchorMin.x, frame.anchorMax.x, part);
            frame.size.x *= part;
            // Holds the left edge still for any pivot: 200 wide at 0 with pivot 0.5 starts at
            // -100, so a quarter is 50 wide at -75.
            frame.position.x = left + frame.pivot.x * frame.size.x;
            fill->SetFrame(frame);
        }
    }
    if (Node* handle = node.Find("handle")) {
        Node::Frame frame = handle->GetFrame();
        frame.anchorMin.x = frame.anchorMax.x = part;
        handle->SetFrame(frame);
    }
}
