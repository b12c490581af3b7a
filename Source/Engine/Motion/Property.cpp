/*
 * Maps each property kind onto a getter and a setter of its target, with four numbers in between.
 * Opacity and Tint are handled before the switch because their targets aren't nodes; the remaining
 * kinds cast to Node. The casts are unchecked, so kind and target must match.
 */
#include "Engine/Motion/Property.h"

Numbers Numbers::Toward(const Numbers& to, double part) const {
    Numbers result = *this;
    for (int i = 0; i < 4; ++i) {
        // A Same in the target keeps the old component. At part 1 the target is copied, which
        // avoids rounding and also replaces a component that was itself NaN. Parts above 1
        // overshoot: from 10 to 20, 1.5 gives 25.
        if (!std::isnan(to[i])) result[i] = part == 1 ? to[i] : result[i] + (to[i] - result[i]) * part;
    }
    return result;
}

Numbers Property::Read() const {
    if (kind == Opacity) return static_cast<const TransparencyGroup&>(*target).opacity;
    if (kind == Tint) return static_cast<const Graphic&>(*target).color;
    auto& node = static_cast<const Node&>(*target);
    switch (kind) {
        case At: return node.AnchoredPosition();
        case Extent: return node.GetFrame().size;
        case Local: return node.Position();
        case World: return node.WorldPosition();
        case Scale: return node.Scale();
        case Rotation: return node.Rotation();
        case Active: return node.ActiveSelf();
        default: return node.Size();
    }
}

void Property::Write(const Numbers& value) const {
    if (kind == Opacity) {
        static_cast<TransparencyGroup&>(*target).opacity = static_cast<float>(value.x);
        return;
    }
    if (kind == Tint) {
        static_cast<Graphic&>(*target).color = value.ToColor();
        return;
    }
    auto& node = static_cast<Node&>(*target);
    switch (kind) {
        case At: return node.HasFrame() ? node.SetAnchoredPosition(value.Flat()) : node.SetPosition(value.Flat());
        case Local: return node.SetPosition(Vec3(value));
        case World: return node.SetWorldPosition(Vec3(value));
        case Scale: return node.SetScale(value.Flat());
        case Rotation: return node.SetRotation(static_cast<float>(std::fmod(value.x, 360)));  // exact even after hours
        // A tween from 0 to 1 switches the node on only when it reaches 1.
        case Active: return node.SetActive(value.x >= 1);
        case Extent: {
            // The frame is written back whole, so its other fields keep their values.
            Node::Frame frame = node.GetFrame();
            frame.size = value.Flat();
            return node.SetFrame(frame);
        }
        default: return node.SetSize(value.Flat());
    }
}
