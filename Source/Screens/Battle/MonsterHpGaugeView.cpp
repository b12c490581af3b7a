/*
 * Turns HP into a share that sets the bar and, if colours were authored, the fill's colour; the
 * text shows the HP itself.
 */
#include "Screens/Battle/MonsterHpGaugeView.h"

#include "Battle/Field/Bars.h"
#include "Framework/Extensions.h"

REGISTER_COMPONENT(MonsterHpGaugeView);

void MonsterHpGaugeView::SetHp(int64_t hp, int64_t most) {
    float share = HpShare(static_cast<double>(hp), static_cast<double>(most));
    hpBar.SetAmount(share);
    if (!colors.empty()) fill.color = InterpolateColor(colors, share);
    hpText.Set("{0}", hp);
}
