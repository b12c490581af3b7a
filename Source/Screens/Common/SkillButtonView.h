// A button for a unit's skill or ability. An ability also shows the unit level that unlocks it.
//     button.Refresh(SkillButtonParam::MakeSkill(skill, false, {this, &Info::OnClickSkill}));
#pragma once

#include "Data/Tables/Skills.h"
#include "Data/Tables/Units.h"
#include "Framework/Ui/View.h"

class SkillButtonView;

struct SkillButtonParam {
    int Level = 0;                            // The unit's level.
    const Table::Skill* TableData = nullptr;  // Set for a skill.
    bool IsLock = false;
    const Table::PlayerUnitAbility* AbilityTable = nullptr;  // Set for an ability.
    int AbilityIndex = 0;
    Action<SkillButtonView&> OnClick;
    bool IsSelect = false;

    static SkillButtonParam MakeSkill(const Table::Skill* skill, bool isLock, Action<SkillButtonView&> onClick) {
        return {.TableData = skill, .IsLock = isLock, .OnClick = std::move(onClick)};
    }
    static SkillButtonParam MakeAbility(const Table::PlayerUnit& unit, int level, int index,
                                        Action<SkillButtonView&> onClick) {
        return {.Level = level, .AbilityTable = unit.Ability, .AbilityIndex = index, .OnClick = std::move(onClick)};
    }
    const Table::PlayerUnitAbility::Ability* Ability() const;  // Null if the index holds no ability.
    static SkillButtonParam Example();
};

class SkillButtonView final : public View<SkillButtonParam> {
  public:
    void OnRefresh(const Param& param) override;

  private:
    void ShowSkill(const Table::Skill* skill);

    WIDGET(Image, iconImage);
    OPTIONAL_WIDGET(Label, unlockLevel);
    OPTIONAL_WIDGET(Node, lockRoot);
    OPTIONAL_WIDGET(Node, specialRoot);  // Marks an active skill.
    OPTIONAL_WIDGET(Node, selectRoot);
    OPERATION(OnClick);
    void OnClick() { Data.OnClick(*this); }
};
