#include "Battle/Field/Bars.h"

#include <algorithm>

void HpBar::OnCreate() { fill = node.FindBelow("fill"); }

void HpBar::Amount(float part) {
    part = std::clamp(part, 0.0f, 1.0f);
    if (fill && std::exchange(shown, part) != part) fill->SetScale({part, 1});
}

REGISTER_COMPONENT(HpBar);
