// Animates the label on its node to a new number: currencies, points, prices. It pulses on an increase and flashes on a
// decrease.
//     WIDGET(ValueTextView, valueText);      valueText.Set(gold);  valueText.SetValueEffect(gold);
#pragma once

#include "Engine/Ui/Label.h"

class ValueTextView final : public Component {
  public:
    struct Authored {
        std::string target;           // A nearby node to animate instead of the label.
        float changeDuration = 0.5f;  // All durations are in seconds.
        float plusScale = 1.2f, plusDuration = 0.3f;
        float shakePower = 2;
        Color minusColor{1, 0, 0, 1};
        float minusDuration = 0.5f;
        bool isFloat = false;  // Shows one decimal.
        bool isShort = false;  // Abbreviates: "1.5K".
    };
    void Apply(const Authored& values) { authored = values; }

    std::string format = "{0}";  // The pattern around the number.

    double Value() const { return value; }
    void Set(double newValue);             // Without animation.
    void SetValueEffect(double newValue);  // Counts, and pulses or flashes.
    void Play(double newValue);            // Only counts, in whole numbers.
    void PlusEffect();
    void MinusEffect();
    void NotEnouphEffect();  // Shakes the number to show that the player can't pay.

    void OnCreate() override;

  private:
    void Show(double shown);

    Label& valueText = node.GetOrAdd<Label>();
    Authored authored;
    double value = 0;
    Ref<Node> target;
    Vec2 startScale{1, 1};
    Color startColor;
};
