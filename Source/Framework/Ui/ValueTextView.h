// A number that counts to its next value on the label beside it: currencies, points, prices. It swells when it grows,
// and flashes when it shrinks.
//     WIDGET(ValueTextView, valueText);      valueText.Set(gold);  valueText.SetValueEffect(gold);
#pragma once

#include "Engine/Ui/Label.h"

class ValueTextView final : public Component {
  public:
    struct Authored {
        std::string target;           // a node above or beside it that is moved in place of the label
        float changeDuration = 0.5f;  // all in seconds
        float plusScale = 1.2f, plusDuration = 0.3f;
        float shakePower = 2;
        Color minusColor{1, 0, 0, 1};
        float minusDuration = 0.5f;
        bool isFloat = false;  // with one decimal
        bool isShort = false;  // 1.5K
    };
    void Apply(const Authored& values) { authored = values; }

    std::string format = "{0}";  // around the number

    double Value() const { return value; }
    void Set(double newValue);             // at once
    void SetValueEffect(double newValue);  // the same when nothing changes
    void Play(double newValue);            // only counts; by whole numbers
    void PlusEffect();
    void MinusEffect();
    void NotEnouphEffect();  // shakes it: the player can't pay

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
