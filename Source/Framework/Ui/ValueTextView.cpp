/*
 * Keeps a number, writes it into the label through one formatter and animates changes with tweens.
 * SetValueEffect() starts the count, then picks the effect by the sign of the change. Set() and
 * Play() kill this component's tweens first, so that an old count can't overwrite the new number.
 */
#include "Framework/Ui/ValueTextView.h"

#include <cmath>

#include "Data/ShortTexts.h"
#include "Engine/Motion/Tween.h"

REGISTER_COMPONENT(ValueTextView);

void ValueTextView::OnCreate() {
    target = node;
    // Climbs level by level, testing the ancestor itself and then the nodes below it. Without a
    // match, the label's own node stays the target.
    for (Node* above = authored.target.empty() ? nullptr : node.Parent(); above && target == &node;
         above = above->Parent()) {
        if (Node* found = above->name == authored.target ? above : above->FindBelow(authored.target)) target = found;
    }
    startScale = target->Scale();
    startColor = valueText.color;
}

void ValueTextView::Show(double shown) {
    value = shown;
    valueText.Set(format, authored.isShort   ? ToShortString(static_cast<float>(value))
                          : authored.isFloat ? FormatNumber(value, "0.#")
                                             : FormatNumber(std::trunc(value), "0"));
}

void ValueTextView::Set(double newValue) {
    Tween::KillAll(*this);
    Show(newValue);
}

void ValueTextView::SetValueEffect(double newValue) {
    double change = newValue - value;
    if (change == 0) return Set(newValue);
    Play(newValue);
    if (change > 0)
        PlusEffect();
    else
        MinusEffect();
}

void ValueTextView::Play(double newValue) {
    Tween::KillAll(*this);
    // Starts from the number shown last: a count from 100 to 200 interrupted at 150 continues from
    // 150.
    Tween::Number(this, 0.0f, 1.0f, RealSeconds(authored.changeDuration), [this, from = value, newValue](float part) {
        Show(std::trunc(part < 1 ? std::lerp(from, newValue, part) : newValue));
    });
}

void ValueTextView::PlusEffect() {
    Tween::Scale(*target, startScale, RealSeconds(authored.plusDuration)).From(startScale * authored.plusScale);
}

void ValueTextView::MinusEffect() {
    Tween::Tint(valueText, startColor, RealSeconds(authored.minusDuration)).From(authored.minusColor);
}

void ValueTextView::NotEnouphEffect() {
    Tween::Shake(*target, authored.shakePower, RealSeconds(authored.minusDuration));
    MinusEffect();
}
