#include "Screens/Battle/FloatingNumbers.h"

#include "Battle/Field/Damage.h"
#include "Battle/Rules/WaveController.h"
#include "Data/ShortTexts.h"
#include "Engine/Scene/Stage.h"
#include "Framework/ResourceAsset.h"
#include "OutGame/SettingController.h"
#include "Screens/Battle/Banners.h"

REGISTER_COMPONENT(FloatingDamageObject);
REGISTER_COMPONENT(FloatingPointObject);

Task<> FloatingDamageObject::Show(UnitDamageWrapper hit) {
    bool critical = hit.Is(DamageCritical);
    text.color = critical ? (hit.Contains(Magical) ? look.magicalCritical : look.critical) : hit.Is(DamageSkill) ? look.skill : look.attack;
    text.SetText(ToShortString(hit.Damage));
    root.Restart(critical ? "Critical" : "Hit");
    co_await Delay(RealSeconds(look.duration));
    ResourceAsset::FreeInstance(node);
}

Task<> FloatingPointObject::Show(EPointType type, float count) {
    icon.Load(PointIcon(type));
    pointText.Set("+{0:0}", count);
    root.Restart(count >= 100 ? "Much" : "Show");
    co_await Delay(RealSeconds(look.duration));
    ResourceAsset::FreeInstance(node);
}

Node& FloatingNumbers::Root() {
    if (!root) {
        root = Service<Stage>().Root().AddChild("floating");
        root->Add<SortingGroup>().sorting.order = 50;  // over all units, below the page
    }
    return *root;
}

bool FloatingNumbers::ShowDamage(Vec2 at, const UnitDamageWrapper& hit) {
    const auto* waves = WaveController::Instance();
    if (SettingController::Kept().IsIgnoreDamageFont.Get() || (waves && waves->IsLowPerform())) return false;
    RealSeconds now = Loop().RealTime();
    if (now >= windowEnd) windowEnd = now + RealSeconds(0.05), shownInWindow = 0;
    if (++shownInWindow > 5) return false;
    auto number = ResourceAsset::InstantiateAsset<FloatingDamageObject>("Effect/FloatingDamageObject");
    number->node.SetParent(Root(), Keep::Local);
    number->node.SetWorldPosition(at + Vec2(0, 0.1f));
    number->Show(hit).Detach();
    return true;
}

void FloatingNumbers::ShowGain(Vec2 at, EPointType type, float count, Ref<Node> on) {
    if (count <= 0) return;
    bool same = gainFrame == Loop().Frame() && gainPlace == at;
    gainFrame = Loop().Frame();
    gainPlace = at;
    gains = same ? gains + 1 : 0;
    ShowLater(at, type, count, on, RealSeconds(0.5 * gains)).Detach();
}

Task<> FloatingNumbers::ShowLater(Vec2 at, EPointType type, float count, Ref<Node> on, RealSeconds delay) {
    if (delay > RealSeconds(0)) co_await Delay(delay);
    auto gain = ResourceAsset::InstantiateAsset<FloatingPointObject>("Effect/FloatingPointObject");
    gain->node.SetParent(Root(), Keep::Local);
    gain->node.SetWorldPosition(at);
    if (on) gain->node.SetParent(*on);
    co_await gain->Show(type, count);
}
