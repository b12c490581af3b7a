// How a player's unit fights: it glides to its cell, keeps a target, attacks in a steady rhythm and uses its skills.
// Each of these acts on all peers alike, in the same tick and from the same seeds.
#pragma once

#include "Battle/Field/Body.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Skills.h"

class Monster;
struct Cast;

class CellModule final : public UnitModule<PlayerUnit> {  // shows the way from one cell to another
  public:
    using UnitModule::UnitModule;
    void StartMove(Vec2 target, bool teleport);
    void OnRender() override;

    bool IsMoving() const { return moving; }
    Vec2 Target() const { return target; }
    float MoveDuration = 0;  // above 0: units per second instead of its own speed

  private:
    Vec2 target{0, 0};
    bool moving = false;
};

class TargetModule final : public UnitModule<PlayerUnit> {
  public:
    using UnitModule::UnitModule;
    void OnInitAfter() override { Unit.TargetUnit = Ref<UnitBase>(); }

    Monster* Current() const;  // while it is alive and in sight
    Monster* FindTarget();     // that one, or else the nearest; bosses first
    bool CanSee(const Monster& monster) const;
};

class AttackModule final : public UnitModule<PlayerUnit> {
  public:
    using UnitModule::UnitModule;
    bool CanUpdate() const override { return !Unit.Mine() || Unit.IsRun(); }
    void OnInitAfter() override;
    void OnUpdate() override;
    void OnReplay() override;

    void Cancel();  // the next one starts as soon as the unit can act
    void SetForceAttack() { Unit.IsForceAttack = true; }
    bool IsAttacking() const { return attacking; }
    Vec2 LookPosition() const { return look; }
    float GetAttackDelay() const;  // game seconds that one attack takes to be seen

  private:
    void Attack();
    void Begin();
    int ActionTick() const;
    void AttackAction();
    void MeleeAttack(Monster& monster, int seed);
    void RangedAttack(Monster& monster, int seed);

    bool attacking = false;
    int begun = 0, done = 0;  // of a copy: the latest attack that it has begun, and how many it has dealt
    Vec2 look{0, 0};
};

class SkillModule final : public UnitModule<PlayerUnit> {
  public:
    using Rows = std::vector<const Table::Skill*>;
    using UnitModule::UnitModule;
    void OnInitAfter() override;
    void OnUpdate() override;
    void OnReplay() override { OnUpdate(); }
    void OnRelease() override;

    void RunSkill(Monster& hit, int seed);  // with every attack
    void Cancel();
    bool IsRunningSkill() const;
    bool HasAttackSkill() const { return !attack.empty(); }
    bool HasActiveSkill() const { return !active.empty(); }
    EUnitAnimation GetSkillAnimation() const;

  private:
    void Sort(const Table::Skill& row);
    bool HasSkillCooltime(const Table::Skill& row, int tick) const;
    bool CanRunSkill(const Table::Skill& row) const;
    void StartCooltime(const Table::Skill& row);
    Cast OnItself(const Table::Skill& row, int seed) const;
    void Run(const Cast& cast);
    void RunPassiveSkill();
    bool Ready(const Rows& rows, Monster& target, int seed, bool isActive);
    void SkillAction();

    Rows initialize, passive, attack, chance, active;
    int acted = 0;  // the action tick of the latest skill that has acted here
};
