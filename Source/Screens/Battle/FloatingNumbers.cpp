/*
 * Shows damage and gains as numbers that rise over the field. Damage uses a fixed set of objects
 * under one root: ShowDamage picks one that isn't running, and its own timer switches it off
 * again, which frees it for a later hit. Gains are instances of an asset that hand themselves back
 * after their animation. Both hang below the root, which Root builds when it is missing.
 */
#include "Screens/Battle/FloatingNumbers.h"

#include "Battle/Field/Damage.h"
#include "Battle/Rules/WaveController.h"
#include "Data/ShortTexts.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "Framework/ResourceAsset.h"
#include "OutGame/SettingController.h"

REGISTER_COMPONENT(FloatingDamageObject);
REGISTER_COMPONENT(FloatingPointObject);

// Initialize prepares instances under this address and Rise takes them from it, so both must use
// the same one.
constexpr auto GainAddress = "Effect/FloatingPointObject";

// ---- damage ---------------------------------------------------------------------------------------------------------

Label& FloatingDamageObject::TextFor(const UnitDamageWrapper& hit) {
    // Magical is asked only for critical hits. For the others it matters whether the hit came from
    // a skill.
    if (hit.Is(DamageCritical)) return hit.Contains(Magical) ? magicalCriticalDamageText : criticalDamageText;
    return hit.Is(DamageSkill) ? magicalDamageText : phygicalDamageText;
}

void FloatingDamageObject::Show(const UnitDamageWrapper& hit) {
    Label& chosen = TextFor(hit);
    // The object is reused, so the label of its last hit has to be hidden as well. The labels are
    // compared by address.
    for (Label* text : {&phygicalDamageText, &magicalDamageText, &criticalDamageText, &magicalCriticalDamageText}) {
        text->Show(text == &chosen);
    }
    chosen.SetText(ToShortString(hit.Damage));
    node.SetActive(true);
    node.ToFront();
    root.Restart(hit.Is(DamageCritical) ? "Critical" : "Hit");
    // Applies the first frame at once, so the pose left by the last hit isn't seen.
    root.Advance(0);
    ClearLater().Detach();
}

Task<> FloatingDamageObject::ClearLater() {
    // ShowDamage skips objects that are still running, so this timer can't cut short the number of
    // a later hit.
    co_await Delay(RealSeconds(authored.duration));
    node.SetActive(false);
}

// ---- gains ----------------------------------------------------------------------------------------------------------

void FloatingPointObject::Rise(Vec2 at, Param gain, Node& parent) {
    auto number = ResourceAsset::InstantiateAsset<FloatingPointObject>(GainAddress);
    number->node.SetParent(parent);
    // Set after the parent, so the world position holds whatever the parent's own place is.
    number->node.SetWorldPosition(at);
    number->Show(gain).Detach();
}

Task<> FloatingPointObject::Show(Param gain) {
    // For a type other than these three the number appears without an icon.
    point.Show(gain.Type == EPointType::Point);
    spectialPoint.Show(gain.Type == EPointType::SpecialPoint);
    selectPoint.Show(gain.Type == EPointType::SelectPoint);
    pointText.Set("+{0:0}", gain.Count);
    ani.Restart(gain.Count >= 100 ? "FloatingPoint@Show2" : "FloatingPoint@Show");
    ani.Advance(0);
    co_await Delay(RealSeconds(duration));
    // Must stay last: the instance is handed back here and its members may no longer be used.
    ResourceAsset::FreeInstance(node);
}

// ---- the pool -------------------------------------------------------------------------------------------------------

Task<> FloatingNumbers::Initialize() {
    // Builds the damage objects during loading instead of at the first hit.
    Root();
    return ResourceAsset::PreInstantiateAssetAsync(GainAddress, 10);
}

Node& FloatingNumbers::Root() {
    if (root) return *root;
    root = Service<Stage>().Root().AddChild("floating");
    root->Add<SortingGroup>().sorting.order = 50;  // Above all units, below the page.
    // The entries point to objects below an earlier root, so they must go before new ones are
    // added.
    damages.clear();
    auto layout = ResourceAsset::LoadAsset<Layout>("Effect/FloatingDamageObject");
    // If the layout can't be loaded, the list stays empty and hits are counted without a number.
    while (layout && damages.size() < DamageCount)
        damages.push_back(&layout->Build(*root, false).GetOrAdd<FloatingDamageObject>());
    return *root;
}

// Monster paths run along the screen edges. An offset that would leave the screen points inwards instead.
static Vec2 WithinScreen(Vec2 at, Vec2 offset) {
    constexpr float HalfANumber = 0.6f;
    const Camera& camera = *Service<Stage>().MainCamera;
    float middle = camera.node.WorldPosition().x, reach = std::max(camera.WorldSize().x / 2 - HalfANumber, 0.0f);
    if (std::abs(at.x - middle) > camera.WorldSize().x) return at + offset;  // In the dungeon.
    // With the middle at 0 and a width of 10 the reach is 4.4. A hit at 4.2 with an offset of 0.5
    // would end at 4.7, so the offset becomes -1 and the number stands at 3.2.
    if (std::abs(at.x + offset.x - middle) > reach) offset.x *= -2;
    return {std::clamp(at.x + offset.x, middle - reach, middle + reach), at.y + offset.y};
}

bool FloatingNumbers::ShowDamage(Vec2 at, const UnitDamageWrapper& hit) {
    constexpr RealSeconds Window{0.05};
    constexpr int MostInWindow = 5;
    const auto* waves = WaveController::Instance();
    if (SettingController::Kept().IsIgnoreDamageFont.Get() || (waves && waves->IsLowPerform())) return false;
    // A window opens with the first hit after the last one has ended. If it opens at 0.00, the
    // sixth hit at 0.03 is refused and one at 0.05 starts a new count.
    if (RealSeconds now = Loop().RealTime(); now >= windowEnd) {
        windowEnd = now + Window;
        shownInWindow = 0;
    }
    if (++shownInWindow > MostInWindow) return false;
    Root();
    auto free = std::ranges::find_if_not(damages, &FloatingDamageObject::IsRunning);
    // With all objects busy the hit gets no number but still answers true, and the sequence of
    // offsets doesn't move on.
    if (free == damages.end()) return true;
    (*free)->node.SetWorldPosition(WithinScreen(at, (*free)->Offset(shownInAll++)));
    (*free)->Show(hit);
    return true;
}

void FloatingNumbers::ShowGain(Vec2 at, EPointType type, float count) {
    if (count <= 0) return;
    // Compared before the two fields are overwritten. Three gains at one place in one frame start
    // after 0, 0.5 and 1 second, so they don't cover each other; another place or frame starts
    // again at 0.
    bool same = gainFrame == Loop().Frame() && gainPlace == at;
    gainFrame = Loop().Frame();
    gainPlace = at;
    gains = same ? gains + 1 : 0;
    ShowLater(at, {type, count}, Root(), RealSeconds(0.5 * gains)).Detach();
}

Task<> FloatingNumbers::ShowLater(Vec2 at, FloatingPointObject::Param gain, Ref<Node> parent, RealSeconds delay) {
    if (delay > RealSeconds(0)) co_await Delay(delay);
    // The root may be gone after the delay, and the gain is then dropped.
    if (parent) FloatingPointObject::Rise(at, gain, *parent);
}
