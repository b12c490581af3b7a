// The parts of a unit's description: a stat, an ability that a level unlocks, a skill, and the tooltip of a
// skill.
//     tooltip.SetPosition(button.node.WorldPosition());      tooltip.Show(UnitSkillDetailParam::Of(unit, skill,
//     level));
#pragma once

#include "Data/Tables/Skills.h"
#include "Data/Tables/Units.h"
#include "Framework/Ui/View.h"
#include "Framework/Ui/Widgets.h"

struct UnitStatusParam {
    ESkillParamType Type{};
    std::string Text;  // If set, it is shown instead of the value.
    float Value = 0;
    float PlusValue = 0;  // What the next upgrade adds.
    bool CanUpgrade = false;

    // The stats of `form`, which is `unit` or its transformed form, with the abilities that the level has unlocked.
    static UnitStatusParam AttackDamage(const Table::PlayerUnit& unit, const Table::PlayerUnit& form, int level);
    static UnitStatusParam AttackSpeed(const Table::PlayerUnit& unit, const Table::PlayerUnit& form, int level);
    static UnitStatusParam Example();
};

class UnitStatusView final : public View<UnitStatusParam> {
    WIDGET(Image, iconImage);
    WIDGET(Label, titleText);
    WIDGET(Label, valueText);
    WIDGET(Label, plusValueText);
    WIDGET(Node, upgradeRoot);
    void OnRefresh(const Param& param) override;
};

struct UnitOptionParam {
    const Table::PlayerUnitAbility* TableData = nullptr;
    size_t AbilityIndex = 0;
    bool IsUpgraded = false;          // The unit has reached the ability's level.
    bool CanUpgrade = false;          // The next upgrade is possible and unlocks it.
    Action<std::string> OnClickLink;  // Receives a skill's id.

    const Table::PlayerUnitAbility::Ability& Ability() const { return TableData->Abilities.at(AbilityIndex); }
    static UnitOptionParam Example();
};

class UnitOptionView final : public View<UnitOptionParam> {
  public:
    UnitOptionView();
    void Reset() { upgradeRoot.Show(false); }  // A refresh only ever turns the upgrade mark on.
    void PlayUnlockAnim() { unlockAnim.Restart("Unlock"); }

  private:
    WIDGET(Label, levelText);
    WIDGET(Label, descriptionText);
    WIDGET(Node, lockRoot);
    WIDGET(Node, upgradeRoot);
    Animator& unlockAnim = node.GetOrAdd<Animator>();
    void OnRefresh(const Param& param) override;
};

// A row with a skill's icon and description.
struct PassiveSkillParam {
    const Table::PlayerUnit* UnitTableData = nullptr;
    const Table::Skill* TableData = nullptr;
    int Level = 1;
    static PassiveSkillParam Example();
};
class PassiveSkillView final : public View<PassiveSkillParam> {
    WIDGET(Image, iconImage);
    WIDGET(Label, descriptionText);
    void OnRefresh(const Param& param) override;
};

struct UnitSkillDetailParam {
    std::optional<ESkillType> SkillType;  // Selects the frame; an ability has none and keeps the previous one.
    std::string TitleText, DescriptionText;
    Action<std::string> OnClickLink;

    static UnitSkillDetailParam Of(const Table::PlayerUnit& unit, const Table::Skill& skill, int level);
    static UnitSkillDetailParam Example();
};

// A press outside its panel closes it.
class UnitSkillDetailView final : public AnimationView<UnitSkillDetailParam> {
  public:
    UnitSkillDetailView();
    void SetPosition(Vec2 world);  // The tail points there; the panel stays near the middle of the screen.
    void OnOpen(const Param&) override { BackManager::CloseFirst(*this); }
    void OnUpdate() override;

  private:
    TRAIT(ActiveWhileVisible());
    WIDGET(Node, root);
    WIDGET(Node, titleRoot);
    WIDGET(Label, skillNameText);
    WIDGET(Label, skillDescriptionText);
    WIDGET(Node, passiveRoot);
    WIDGET(Node, skillRoot);  // For a skill that triggers by chance.
    WIDGET(Node, activeRoot);
    void OnRefresh(const Param& param) override;
};
