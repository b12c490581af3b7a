/*
 * Scales a gauge's fill to a share from 0 to 1. Every new value passes through Amount, which
 * stores it, lets the virtual Shown shape it and touches the node only if the visible width
 * changes; SetGauge feeds a tween into the same path. Skill points are rounded to sixteenths, so
 * 0.3 is shown as 5/16.
 */
#include "Battle/Field/Bars.h"

#include <algorithm>

#include "Engine/Motion/Animator.h"
#include "Engine/Numbers.h"
#include "Engine/Ui/Label.h"
#include "Framework/Extensions.h"

REGISTER_COMPONENT(HpBar);
REGISTER_COMPONENT(MonsterHpBar);
REGISTER_COMPONENT(SpBar);

// A maximum of 0 gives 0 instead of a division by zero.
float HpShare(double hp, double most) { return hp > 0 && most > 0 ? static_cast<float>(hp / most) : 0; }

// ---- HpBar ----------------------------------------------------------------------------------------------------------

void HpBar::OnCreate() { fill = node.FindBelow("fill"); }

void HpBar::Amount(float part) {
    amount = part;
    float width = Shown(std::clamp(part, 0.0f, 1.0f));
    // `shown` starts at -1, which no clamped width equals, so the first call sets the scale.
    if (fill && std::exchange(shown, width) != width) fill->SetScale({width, 1});
}

Tween HpBar::SetGauge(float target, GameSeconds duration, double delay, Ease ease) {
    // Otherwise an older tween would keep writing its own values.
    Tween::KillAll(*this);
    return Tween::Number(this, amount, target, duration, [this](float part) { Amount(part); }).Delay(delay).Ease(ease);
}

// ---- hit points -----------------------------------------------------------------------------------------------------

void MonsterHpBar::OnCreate() {
    HpBar::OnCreate();
    hpRenderer = fill ? fill->Get<Graphic>() : nullptr;
    if (Node* text = node.FindBelow("hpText")) hpText = text->Get<Label>();
}

void MonsterHpBar::SetHp(double hp, double most) {
    Amount(HpShare(hp, most));
    if (hpRenderer && !colors.empty()) hpRenderer->color = InterpolateColor(colors, Amount());
    if (hpText) hpText->Set("{0:0}", hp);
}

void MonsterHpBar::SetHpEffect(int64_t hp, int64_t most) {
    auto now = static_cast<double>(hp), all = static_cast<double>(most);
    if (HpShare(now, all) < Amount()) SetHp(now, all);
}

// ---- skill points ---------------------------------------------------------------------------------------------------

float SpBar::Shown(float part) const { return static_cast<float>(RoundToInt(part * Steps)) / Steps; }

void SpBar::PlayActive() {
    Animator* animator = node.GetBelow<Animator>();
    if (!animator) return;
    animator->Rebind();
    animator->Play("Active");
}
