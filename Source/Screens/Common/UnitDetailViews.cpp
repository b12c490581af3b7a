/*
 * Feeds the four views that describe a unit. Stats and tooltip texts are worked out by static
 * factories before a view sees them, while the ability and skill rows build their text on refresh.
 * A tap on a link goes from the label through ForwardLinks() to the action in the view's current
 * Data. The tooltip is placed by SetPosition() and watches the pointer in OnUpdate() to close
 * itself.
 */
#include "Screens/Common/UnitDetailViews.h"

#include "Battle/Units/UnitTexts.h"
#include "Data/ShortTexts.h"
#include "Engine/Draw/Camera.h"
#include "Screens/Common/GlobalSpriteConfig.h"

REGISTER_SCREEN(UnitStatusView);
REGISTER_SCREEN(UnitOptionView);
REGISTER_SCREEN(PassiveSkillView);
REGISTER_SCREEN(UnitSkillDetailView);

// `onClick` is a member of the view that owns the label.
static void ForwardLinks(Label& label, const Action<std::string>& onClick) {
    // Captures the action by reference, since the views call this in their constructors, before a
    // refresh has supplied one. A copy would stay empty for good.
    label.node.GetOrAdd<RichTextHyperLink>().down.Add([&onClick](const std::string& id, Vec2) { onClick(id); });
}

// ---- a stat ---------------------------------------------------------------------------------------------------------

static float AbilityFactor(const Table::PlayerUnit& unit, EAbilityType type, int level) {
    if (!unit.Ability) return 1;
    // The bonuses are percentages that add up instead of multiplying: 10 for the type and 20 for
    // AttackAll give 0.1 + 0.2 + 1 = 1.3.
    return unit.Ability->GetValue(type, level) * 0.01f +
           unit.Ability->GetValue(EAbilityType::AttackAll, level) * 0.01f + 1;
}

// The abilities come from `unit` and the base numbers from `form`, so a transformed form keeps the
// bonuses of the unit it belongs to.
UnitStatusParam UnitStatusParam::AttackDamage(const Table::PlayerUnit& unit, const Table::PlayerUnit& form, int level) {
    auto at = [&](int any) {
        float base = form.AttackDamage + form.UpgradeAttackDamage * static_cast<float>(any - 1);
        return AbilityFactor(unit, EAbilityType::AttackDamage, any) * base;
    };
    // The gain includes an ability that the next level unlocks. With damage 100 and 10 per level,
    // level 5 gives 140; if level 6 brings a factor of 1.2, it gives 150 * 1.2 = 180, and the gain
    // is 40.
    return {.Type = ESkillParamType::AttackDamage, .Value = at(level), .PlusValue = at(level + 1) - at(level)};
}

UnitStatusParam UnitStatusParam::AttackSpeed(const Table::PlayerUnit& unit, const Table::PlayerUnit& form, int level) {
    // The base speed doesn't grow with the level, and PlusValue stays 0, which leaves the gain
    // label empty.
    return {.Type = ESkillParamType::AttackSpeed,
            .Value = AbilityFactor(unit, EAbilityType::AttackSpeed, level) * form.AttackSpeed};
}

UnitStatusParam UnitStatusParam::Example() {
    return {.Type = ESkillParamType::AttackDamage, .Value = 1500, .PlusValue = 20, .CanUpgrade = true};
}

void UnitStatusView::OnRefresh(const Param& param) {
    iconImage.Load(GlobalSpriteConfig::GetSkillIcon(param.Type));
    titleText.Say(fmt::format("status_{}", EnumName(param.Type)));
    upgradeRoot.Show(param.CanUpgrade);
    if (!param.Text.empty()) return valueText.SetText(param.Text);

    // Value picks the format for both numbers, so they match: 0.8 with a gain of 0.2 reads "0.8"
    // and "+0.2", while 1500 and 20 both go through ToShortString().
    auto text = [&](float number) { return param.Value < 1 ? Format("{0:0.#}", number) : ToShortString(number); };
    valueText.SetText(text(param.Value));
    plusValueText.SetText(param.PlusValue > 0 ? "+" + text(param.PlusValue) : "");
}

// ---- an ability -----------------------------------------------------------------------------------------------------

UnitOptionParam UnitOptionParam::Example() {
    return {.TableData = &Table::PlayerUnitAbility::Items().front(), .AbilityIndex = 1, .CanUpgrade = true};
}

UnitOptionView::UnitOptionView() { ForwardLinks(descriptionText, Data.OnClickLink); }

void UnitOptionView::OnRefresh(const Param& param) {
    // Ability() goes through TableData and at(), so the table must be set and the index must be in
    // range.
    levelText.Set("Lv.{0}", param.Ability().Level);
    descriptionText.SetText(SkillTextExtensions::GetAbilityText(param.Ability()), true);
    lockRoot.Show(!param.IsUpgraded);
    if (param.CanUpgrade) upgradeRoot.Show();
}

// ---- a skill --------------------------------------------------------------------------------------------------------

PassiveSkillParam PassiveSkillParam::Example() {
    const auto* unit = Table::PlayerUnit::Get(3002);
    return {unit, unit->AllSkills().at(0), 3};
}

void PassiveSkillView::OnRefresh(const Param& param) {
    iconImage.Load(param.TableData->IconPath());
    descriptionText.SetText(
        UnitTextExtensions::GetSkillDescription(*param.UnitTableData, *param.TableData, param.Level), true);
}

// ---- the tooltip ----------------------------------------------------------------------------------------------------

UnitSkillDetailParam UnitSkillDetailParam::Of(const Table::PlayerUnit& unit, const Table::Skill& skill, int level) {
    // The texts are resolved here, so the tooltip keeps no pointer to the rows and can show an
    // ability's text just as well.
    return {.SkillType = skill.SkillType,
            .TitleText = LocalizationManager::GetText(skill.Name),
            .DescriptionText = UnitTextExtensions::GetSkillDescription(unit, skill, level)};
}

UnitSkillDetailParam UnitSkillDetailParam::Example() {
    const auto& unit = *Table::PlayerUnit::Get(5009);
    return Of(unit, *unit.AllSkills().back(), 6);
}

UnitSkillDetailView::UnitSkillDetailView() { ForwardLinks(skillDescriptionText, Data.OnClickLink); }

void UnitSkillDetailView::OnRefresh(const Param& param) {
    titleRoot.Show(!param.TitleText.empty());
    skillNameText.SetText(param.TitleText);
    skillDescriptionText.SetText(param.DescriptionText, true);
    if (!param.SkillType) return;
    // Relies on the order of ESkillType: the values before Chance get the passive frame.
    passiveRoot.Show(*param.SkillType < ESkillType::Chance);
    skillRoot.Show(*param.SkillType == ESkillType::Chance);
    activeRoot.Show(*param.SkillType == ESkillType::Active);
}

void UnitSkillDetailView::SetPosition(Vec2 world) {
    const Camera& camera = *Service<Stage>().MainCamera;
    // The panel may leave the camera's middle by an eighth of the width. With a width of 16 and
    // the middle at 0, a target at x = 5 puts the panel at 2.
    float middle = camera.node.WorldPosition().x, reach = camera.WorldSize().x / 8;
    // The node has to move first, because it carries the panel along. The panel is then shifted
    // sideways only, at the height it has just reached.
    node.SetWorldPosition(world);
    root.SetWorldPosition(Vec2(std::clamp(world.x, middle - reach, middle + reach), root.WorldPosition().y));
}

void UnitSkillDetailView::OnUpdate() {
    const Pointer& pointer = Service<Pointer>();
    // The test uses the panel's own coordinates, so it holds wherever the panel was placed. A
    // press inside leaves it open, which lets its links be tapped.
    if (IsShow() && pointer.WentDown() && !root.LocalRect().Contains(root.ToLocal(pointer.World()))) SetActive(false);
}
