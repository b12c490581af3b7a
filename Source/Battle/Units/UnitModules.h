// The modules of a player's unit: moving to its cell, targeting, attacking at a fixed interval and using skills. They
// act the same on all peers, in the same tick and from the same seeds.
#pragma once

#include "Battle/Field/Body.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Skills.h"

class Monster;
struct Cast;

class CellModule final : public UnitModule<PlayerUnit> {  // Animates the move from one cell to another.
  public:
    using UnitModule::UnitModule;
    void StartMove(Vec2 target, bool teleport);
    void OnRender() override;

    bool IsMoving() const { return moving; }
    Vec2 Target() const { return target; }
    float MoveDuration = 0;  // Above 0, a speed in units per second that overrides the unit's.

  private:
    Vec2 target{0, 0};
    bool moving = false;
};

class TargetModule final : public UnitModule<PlayerUnit> {
  public:
    using UnitModule::UnitModule;
    void OnInitAfter() override { Unit.TargetUnit = Ref<UnitBase>(); }

    Monster* Current() const;  // The target, while it is alive and in range.
    Monster* FindTarget();     // The current target, or else the nearest; bosses have priority.
    bool CanSee(const Monster& monster) const;
};

class AttackModule final : public UnitModule<PlayerUnit> {
  public:
    using UnitModule::UnitModule;
    bool CanUpdate() const override { return !Unit.Mine() || Unit.IsRun(); }
    void OnInitAfter() override { SkipPastAttacks(); }
    void OnAuthorityChanged() override { SkipPastAttacks(); }
    void OnUpdate() override;
    void OnReplay() override;

    void Cancel();  // The next attack starts as soon as the unit can act.
    void SetForceAttack() { Unit.IsForceAttack = true; }
    bool IsAttacking() const { return attacking; }
    Vec2 LookPosition() const { return look; }
    int ActionTick() const;        // When the latest attack hits.
    float GetAttackDelay() const;  // The length of the attack animation in game seconds.

  private:
    void SkipPastAttacks();
    void Attack();
    void Begin();
    void AttackAction();
    void MeleeAttack(Monster& monster, int seed);
    void RangedAttack(Monster& monster, int seed);

    bool attacking = false;
    int begun = 0, done = 0;  // On a copy: the tick of the latest attack begun, and the number dealt.
    Vec2 look{0, 0};
};

class SkillModule final : public UnitModule<PlayerUnit> {
  public:
    using Rows = std::vector<const Table::Skill*>;
    using UnitModule::UnitModule;
    void OnInitAfter() override;
    void OnUpdate() override;
    void OnReplay() override;
    void OnRelease() override;

    void RunSkill(Monster& hit, int seed);  // Called for every attack.
    void Cancel();
    bool IsRunningSkill() const;
    bool HasAttackSkill() const { return !attack.empty(); }
    bool HasActiveSkill() const { return !active.empty(); }
    const Rows& InitializeSkills() const { return initialize; }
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
    const Table::Skill* ReadyRow() const;  // Null unless ReadySkillId is a skill of this unit.

    Rows initialize, passive, attack, chance, active;
    int acted = 0;    // The action tick of the latest skill that ran on this peer.
    int readied = 0;  // The same for OnReadyAction.
};
