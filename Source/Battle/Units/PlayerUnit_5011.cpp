/*
 * Gives the unit's arrows two bonuses, one earned by moving and one by repeated shots at the same
 * target. OnMoved arms the roll on the owner, PrepareAttack fixes both flags in AttackArrow, and
 * ReleaseArrow hands them over, spends the roll and updates the target count. PrepareAttack must
 * therefore come before ReleaseArrow in an attack.
 */
#include "Battle/Units/PlayerUnit_5011.h"

#include "Battle/Units/UnitModules.h"

namespace {

constexpr int RollRow = 50111, GoldArrowRow = 50113;

struct Skill_5011_Ability final : SkillSequence {
    float DamageMultiply = Mul(0);
};
REGISTER_SKILL(Skill_5011_Ability);
using Skill_5011_1 = Skill_5011_Ability;
REGISTER_SKILL(Skill_5011_1);

}  // namespace

// ---- the forward roll -----------------------------------------------------------------------------------------------

float PlayerUnit_5011::RollAbility(size_t index) const {
    const auto* ability = TryGetAbility(0);
    return ability && index < ability->Values.size() ? ability->Values[index] : 0;
}

float PlayerUnit_5011::ForwardRollDamageMultiply() const {
    // The ability's third value is a percentage on top of the skill's own multiplier: 1.5 with a
    // value of 50 gives 2.0.
    return SkillOf<Skill_5011_Ability>(RollRow).DamageMultiply + RollAbility(2) * 0.01f;
}

// A roll lasts as long as its clip, whatever the distance.
void PlayerUnit_5011::OnMoved(bool isTeleport) {
    float seconds = ClipLength(EUnitAnimation::Walk);
    Vec2 to = CellMove().Target();
    // A missing clip falls back to a jump, which also avoids dividing by zero below.
    if (isTeleport || seconds <= 0) {
        MovingTimer = NetTickTimer{};
        CellMove().StartMove(to, true);
    } else {
        MovingTimer = NetTickTimer::CreateFromSeconds(Runner(), seconds);
        // Holds distance per second in spite of its name: 6 units in a clip of 0.5 seconds give
        // 12.
        CellMove().MoveDuration = glm::distance(Position(), to) / seconds;
    }
    PlayUnitSound("ingame_myth_solen_move");
    // The move starts on every peer, but only the owner changes the state below, so a move counts
    // once.
    if (!Mine()) return;
    IsForwardRoll = true;
    ++ExtraValue;
    Player->AddProfileValue(UnitId, 1);
}

// ---- arrows ---------------------------------------------------------------------------------------------------------

bool PlayerUnit_5011::HasAbilityAttack() const {
    return std::ranges::count(Skill().InitializeSkills(), GoldArrowRow, &Table::Skill::Id) > 0;
}

bool PlayerUnit_5011::CanAbilityAttack(int targetActorId) const {
    return ContinousTargetActorId == targetActorId && ContinousTargetCount != 0 && ContinousTargetCount % 2 == 0 &&
           HasAbilityAttack();
}

float PlayerUnit_5011::GoldArrowDamageMultiply() const {
    return HasAbilityAttack() ? SkillOf<Skill_5011_1>(GoldArrowRow).DamageMultiply : 0;
}

void PlayerUnit_5011::PrepareAttack(Monster& target) {
    bool isGold = CanAbilityAttack(target.ActorId());
    AttackArrow = Arrow{IsForwardRoll, isGold};
    AttackAnimation = isGold ? EUnitAnimation::Skill_1 : EUnitAnimation::Attack_1;
}

PlayerUnit_5011::Arrow PlayerUnit_5011::ReleaseArrow(int targetActorId) {
    Arrow arrow = AttackArrow;
    if (!Mine()) return arrow;
    IsForwardRoll = false;
    if (!HasAbilityAttack()) return arrow;
    // Two normal arrows at one target raise the count to 2, so the third is gold and sets it back
    // to 0. A new target starts over, its first arrow counting as 1.
    if (arrow.isGold || ContinousTargetActorId != targetActorId) ContinousTargetCount = 0;
    ContinousTargetActorId = targetActorId;
    if (!arrow.isGold) ++ContinousTargetCount;
    return arrow;
}

std::string_view PlayerUnit_5011::GetProjectileName(bool isGoldArrow) const {
    if (IsRunningActiveBuff()) return isGoldArrow ? "projectile_5011_2_2" : "projectile_5011_2_1";
    return isGoldArrow ? "projectile_5011_1_2" : "projectile_5011_1_1";
}

void PlayerUnit_5011::Frame() {
    MythUnit::Frame();
    ShowBody(IsRunningActiveBuff() ? 1 : 0);
}

void PlayerUnit_5011::PlayAttackSound(int) {
    PlayUnitSound(IsRunningActiveBuff() ? "ingame_myth_solen_ultimate" : "ingame_myth_solen_attack_normal");
}

REGISTER_UNIT(PlayerUnit_5011);
