// A player's unit, on their board or on the hunt. It finds targets, attacks and uses skills by itself; the board rules
// only place it. Units with their own abilities derive from it.
#pragma once

#include <array>
#include <functional>

#include "Battle/Field/Body.h"
#include "Battle/Field/UnitBase.h"
#include "Battle/Rules/NetPlayer.h"
#include "Data/Tables/Units.h"

class AttackModule;
class AudioSource;
class BoardCellObject;
class BoardObject;
class CellModule;
class Monster;
class SpBar;
class PathObject;
class SkillModule;
class TargetModule;

struct PlayerUnitSetUp {  // The placement of a new unit.
    std::string userId;
    int cellIndex = 0, slotIndex = 0;
    Vec3 slotOffset{0, 0, 0};
    bool showTrail = false;
    int mergeCellIndex = -1;  // The cell that it was merged in.
    bool isHunt = false;
};

struct BuffBonuses {  // What a unit's buffs add to its stats.
    float attackDamage = 0, attackSpeed = 0, criticalChance = 0;
    bool operator==(const BuffBonuses&) const = default;
};

class PlayerUnit : public UnitBase {
  public:
    NetText<64> UserId{this, "UserId", NetRule::Fixed};
    Net<float> CurrentSp{this, "CurrentSp"};
    Net<UnitStatusData> Status_AttackDamage{this, "Status_AttackDamage"};
    Net<UnitStatusData> Status_AttackSpeed{this, "Status_AttackSpeed"};
    Net<float> Status_AttackRange{this, "Status_AttackRange"};
    Net<float> Status_CriticalChance{this, "Status_CriticalChance"};
    Net<float> Status_CriticalDamage{this, "Status_CriticalDamage"};
    // The part of those stats that comes from buffs. Buffs are local objects, so a new owner may hold other ones.
    Net<BuffBonuses> AppliedBonuses{this, "AppliedBonuses"};
    Net<int> curSkinId{this, "curSkinId"};
    Net<int16_t> ExtraValue{this, "ExtraValue"};
    Net<float> MaxSp{this, "MaxSp"};
    Net<float> SkillDamagePercentage{this, "SkillDamagePercentage", 1};
    Net<float> StunPercentage{this, "StunPercentage", 1};
    Net<float> SlowPercentage{this, "SlowPercentage", 1};
    Net<float> DefensePercentage{this, "DefensePercentage", 1};
    Net<float> BuffPercentage{this, "BuffPercentage", 1};
    Net<float> AttackDamagePercentage{this, "AttackDamagePercentage"};
    Net<float> PlusSkillChance{this, "PlusSkillChance"};
    Net<float> PlusBossDamagePercentage{this, "PlusBossDamagePercentage"};
    Net<float> RegenSpPercentage{this, "RegenSpPercentage", 1};
    Net<int> CellIndex{this, "CellIndex", -1};
    Net<int> SlotIndex{this, "SlotIndex"};
    Net<Vec3> SlotOffset{this, "SlotOffset"};
    Net<int> MergeCellIndex{this, "MergeCellIndex"};
    Net<NetTickTimer> MovingTimer{this, "MovingTimer"};
    Net<Ref<NetPlayer>> Player{this, "NetPlayer", NetRule::Fixed};
    Net<Ref<UnitBase>> TargetUnit{this, "TargetUnit"};
    Net<int> LastTargetActorId{this, "LastTargetActorId", NetRule::Unbounded};
    Net<int> AttackCount{this, "AttackCount"};
    Net<int> AttackTick{this, "AttackTick"};  // When the latest attack began.
    Net<EUnitAnimation> AttackAnimation{this, "AttackAnimation", EUnitAnimation::Attack_1};
    Net<int> ForceAttackTickIntervalOffset{this, "ForceAttackTickIntervalOffset"};
    Net<bool> IsForceAttack{this, "IsForceAttack"};
    Net<int> SkillActionTick{this, "SkillActionTick"};
    Net<int> SkillEndTick{this, "SkillEndTick"};
    Net<int> ReadySkillId{this, "ReadySkillId"};
    Net<int> ReadySkillIndex{this, "ReadySkillIndex"};
    Net<bool> IsReadyActiveSkill{this, "IsReadyActiveSkill"};
    Net<bool> IsHunting{this, "IsHunting"};
    Net<bool> IsSpawned{this, "IsSpawned"};
    NetMap<int, NetTickTimer, 7> SkillCooltimeMap{this, "SkillCooltimeMap"};

    Call<int, int, Vec3, NetTickTimer, bool, bool> Rpc_Move{this, &PlayerUnit::Moved, From::Owner};
    Call<> Rpc_ShowHuntTrail{this, &PlayerUnit::ShowHuntTrail, From::Owner};

    using UnitBase::UnitBase;

    void SetUp(const PlayerUnitSetUp& place);  // Called by the spawner before the spawn.

    const Table::PlayerUnit& TableData() const { return *table; }
    int Level() const { return level; }

    // ---- position
    BoardObject* GetBoard() const;          // The hunt board while it hunts.
    BoardCellObject* GetBoardCell() const;  // Null when it has no cell.
    Vec2 BoardCenterPosition() const;
    PathObject* GetPath() const;
    Vec2 GetMovePosition(int cellIndex, Vec2 offset, bool isHunt) const;
    virtual bool CanMove() const { return !table->IsFixedPosition(); }
    bool IsMoving() const { return MovingTimer->IsRunning() && !MovingTimer->Expired(Runner()); }
    void Move(int cellIndex, int slotIndex, Vec3 offset, bool isHunt, bool isTeleport);  // Called on the owner.
    void MoveHunt(int cellIndex, bool isOnlySingle, bool showTrail);  // Cell -1 picks any cell with room.
    void MoveHome(int cellIndex);
    void UpdateMergable();  // Marks it if its cell is full and can be merged.
    // Local visuals only: its model is drawn there, above everything else, until PutDown() or its next move.
    void PickUp(Vec2 at);
    void PutDown();

    // ---- stats
    virtual float AttackDamage() const;
    float AttackSpeed() const;  // Attacks per second, at most 8.
    float SpRegen() const;
    float FullSp() const;  // The value of MaxSp while nothing has switched the gauge off.
    UnitDamageContext MakeDamageContext(int attackType) const;  // A basic attack.
    UnitDamageContext MakeSkillDamageContext(int64_t damage, int attackType) const;
    UnitDamageContext MakeDamageContext(int64_t damage, int damageType, int attackType, bool isForceCritical) const;
    // Extra damage of its marks, based on the target's hit points.
    virtual int64_t GetPercentDamage(const UnitBase& /*target*/) const { return 0; }
    // The bonus that it has accumulated in this match, shown in its description.
    virtual float Gathered() const { return 0; }
    virtual float BeforeAttackDamagePercentage() const { return 0; }
    virtual float AfterAttackDamagePercentage() const { return 0; }
    virtual float BeforeAttackSpeedPercentage() const { return 0; }
    // Its first or second skill-upgrade ability.
    const Table::PlayerUnitAbility::Ability* TryGetAbility(int index) const;
    float GetAbilityValue(int index) const;

    // ---- visuals and sound
    Vec2 AttackShotPos(std::string_view bone = {}) const;
    EUnitAnimation ChooseAttackAnimation() const;
    // Runs on the owner when an attack starts. It stores what the other peer needs in order to replay the attack.
    virtual void PrepareAttack(Monster&) { AttackAnimation = ChooseAttackAnimation(); }
    void PlayAttackAnimation();
    void PlayHitSound(int seed);
    bool IsShow() const { return shown; }
    void SetEnable(bool show);
    void ShowSpawnEffect();
    void ShowUpgradeAttackDamage();
    void ShowUpgradeAttackSpeed();
    void PlayUnitSound(std::string_view name);                  // Silent on the hunt.
    Ref<AudioSource> PlayUnitSoundLoop(std::string_view name);  // Plays until SoundController::StopLoop.

    CellModule& CellMove() const { return *cell; }
    TargetModule& Target() const { return *target; }
    SkillModule& Skill() const { return *skill; }
    AttackModule& Attack() const { return *attack; }

    bool IsRun() const override;
    float GetUnitSize() const override;

    void OnKill(UnitBase& killed) override;
    void OnBuffsChanged() override;

  protected:
    void SetUpModule() override;
    void SettingStatus() override;
    void OnTakedDamage(const UnitDamageWrapper& dealt, UnitBase& target) override;
    void OnUpdate() override;
    bool IsStateValid() const override;
    void Spawned() override;
    void AfterSpawned() override;
    void Frame() override;
    void Despawned() override;
    virtual void OnMoved(bool /*isTeleport*/) {}  // Runs on every peer when a move has started.
    virtual void PlayAttackSound(int seed);
    virtual bool HasSpGauge() const;
    void PlayTrail(Vec2 from, Vec2 to, float seconds, float height, std::function<void()> onArrived);

    CellModule* cell = nullptr;
    TargetModule* target = nullptr;
    SkillModule* skill = nullptr;
    AttackModule* attack = nullptr;

  private:
    void Moved(int cellIndex, int slotIndex, Vec3 offset, NetTickTimer timer, bool isHunt, bool isTeleport);
    void CacheAbility();
    bool IsValidPlace(int cellIndex, int slotIndex, Vec3 offset, bool isHunt) const;
    bool FitsAddress() const;
    void Appear();
    void ShowGrade();
    void ShowMergable(bool ready);
    void ShowHuntTrail();

    const Table::PlayerUnit* table = nullptr;
    int level = 1;
    bool shown = false, showTrail = false;
    SpBar* spBar = nullptr;
    bool spendsSp = false;  // IsReadyActiveSkill as the bar last showed it.
    Node* shadow = nullptr;
    std::array<const Table::PlayerUnitAbility::Ability*, 2> skillAbilities{};
};

// Registers the class of a unit with its own abilities. The id in its name selects the address; see BattleObjects.h.
//     REGISTER_UNIT(PlayerUnit_5002);
namespace unit {
using Make = Own<PlayerUnit> (*)(Node& scene);
struct Registration {
    Registration(std::string_view name, Make make);
};
}  // namespace unit
#define REGISTER_UNIT(Class)                                                      \
    static const ::unit::Registration Class##Registration {                       \
        #Class, [](Node& scene) -> Own<PlayerUnit> { return Make<Class>(scene); } \
    }

// A unit with an ability that the player triggers with a button beside its cell.
class ISpecialSkill {
  public:
    virtual bool IsHideView() const { return false; }  // Hides the button.
    virtual bool Condition() const = 0;                // Whether the button is enabled.
    virtual void SpecialSkill() = 0;
    struct Panel {  // The button's label.
        std::string text;
        int cost = 0;
        EPointType currency = EPointType::SpecialPoint;
    };
    virtual Panel RefreshSkillView() const = 0;

  protected:
    ~ISpecialSkill() = default;
};
