#include "Battle/Units/MythUnits.h"

#include "Battle/Field/Board.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Session/BattleObjects.h"
#include "Battle/Units/UnitHelper.h"
#include "Battle/Units/UnitModules.h"
#include "Engine/Format.h"
#include "Framework/LocalizationManager.h"

namespace {

template <class T>
const T& Ability(int row) {
    return dynamic_cast<const T&>(*SkillController::Find(row));
}

}  // namespace

std::string AbilitySkill::GetDescription(const PlayerUnit& unit) const {
    return Describe(unit) + "<br>" +
           LocalizationManager::GetText("skill_ability_description", Format("{0:0.#}", unit.Gathered()));
}

REGISTER_SKILL(Skill_5002_Ability);
REGISTER_SKILL(Skill_5003_Ability);
REGISTER_SKILL(Skill_5004_Ability);

// ---- 5002 -----------------------------------------------------------------------------------------------------------

constexpr int Food = 1004;

float PlayerUnit_5002::Gathered() const {
    return static_cast<float>(AbilityUpgradeCount * Ability<Skill_5002_Ability>(50021).Count);
}
bool PlayerUnit_5002::Condition() const { return !Player->GetPlayerUnits(Food).empty(); }

void PlayerUnit_5002::SpecialSkill() {
    if (!Mine() || !Condition()) return;
    Ref<PlayerUnit> food = Player->GetPlayerUnits(Food).front();
    auto glow = [](Vec2, UnitBase* unit) {
        if (unit) EffectManager::Spawn("Fx_5002_Passive", unit->Position(), {.attach = unit->SceneObject()});
    };
    BattleController::Shoot(*food, "projectile_5002_ability", food->Position(), {.target = this, .onArrived = glow});
    BoardCellObject* cell = food->GetBoardCell();
    int count = cell ? cell->GetCount() : 0;
    food->Root().Despawn();
    if (food) return;
    if (cell) BoardController::DespawnBoardCell(*cell, count);
    ++AbilityUpgradeCount;
}
REGISTER_UNIT(PlayerUnit_5002);

// ---- 5003 -----------------------------------------------------------------------------------------------------------

float PlayerUnit_5003::HpPercentageMultiply() const {
    return (Ability<Skill_5003_Ability>(50031).CurrentHpDamageMultiply + GetAbilityValue(0) * 0.01f) *
           static_cast<float>(AbilityLevel);
}

int64_t PlayerUnit_5003::GetPercentDamage(const UnitBase& target) const {
    auto* monster = dynamic_cast<const Monster*>(&target);
    if (!monster) return 0;
    bool ofAll = Ability<Skill_5003_Ability>(50031).IsMaxPercentage;
    return (ofAll ? UnitHelper::GetMaxHpDamage : UnitHelper::GetCurrentHpDamage)(*monster, HpPercentageMultiply());
}

bool PlayerUnit_5003::Condition() const {
    const auto& ability = Ability<Skill_5003_Ability>(50031);
    return Player->SpecialPoint >= static_cast<float>(ability.AbilityCost) && AbilityLevel < ability.AbilityMaxLevel;
}

void PlayerUnit_5003::SpecialSkill() {
    if (!Mine() || !Condition()) return;
    const auto& ability = Ability<Skill_5003_Ability>(50031);
    Player->PaySpecialPoint(static_cast<float>(ability.AbilityCost));
    EffectManager::Spawn("Fx_LevelUp", Position(), {.attach = SceneObject()});
    if (++AbilityLevel; AbilityLevel == ability.AbilityMaxLevel) Player->AddProfileValue(UnitId, 1);
}

ISpecialSkill::Panel PlayerUnit_5003::RefreshSkillView() const {
    const auto& ability = Ability<Skill_5003_Ability>(50031);
    return AbilityLevel >= ability.AbilityMaxLevel ? Panel{.text = "MAX"} : Panel{.cost = ability.AbilityCost};
}
REGISTER_UNIT(PlayerUnit_5003);

// ---- 5004 -----------------------------------------------------------------------------------------------------------

int PlayerUnit_5004::AbilityCost() const {
    return Ability<Skill_5004_Ability>(50040).AbilityCost - static_cast<int>(GetAbilityValue(0));
}
bool PlayerUnit_5004::Condition() const {
    return Player->SpecialPoint >= static_cast<float>(AbilityCost()) && !IsChanging;
}

void PlayerUnit_5004::SpecialSkill() {
    if (!Mine() || !Condition()) return;
    IsChanging = true;
    Player->PaySpecialPoint(static_cast<float>(AbilityCost()));
    if (Player->IsLocalPlayer()) Screens().HideUnitInformation();
    Attack().Cancel();
    Skill().Cancel();
    Animation().Play(EUnitAnimation::Action_1, true);
    PlayUnitSound("ingame_units_5004_transform");
    changing.Start(Change());
}

// The transformation has been paid for, so a new owner finishes it.
void PlayerUnit_5004::AuthorityChanged() {
    PlayerUnit::AuthorityChanged();
    changing.End();
    if (Mine() && IsChanging) changing.Start(Change());
}

Task<> PlayerUnit_5004::Change() {
    co_await Delay(GameSeconds(BodyController() ? BodyController()->GetAnimationLength(EUnitAnimation::Action_1) : 0));
    co_await Until([this] { return Player->IsMine(); });
    Vec2 at = Position();
    if (co_await UnitSpawnHelper::ReplacePlayer(Ref<PlayerUnit>(*this), 5104))
        EffectManager::Spawn("Fx_5004_Ability", at);
    else
        IsChanging = false;  // The player may try again.
}
REGISTER_UNIT(PlayerUnit_5004);
