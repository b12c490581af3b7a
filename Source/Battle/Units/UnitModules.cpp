/*
 * Drives a unit through four modules that share its replicated fields: movement, target, attack
 * and skills. On the owner the attack interval starts an attack, and AttackAction later runs the
 * attack skills or a plain hit. It may also ready an active or chance skill, which SkillAction
 * performs at its own tick. Copies go through OnReplay, which follows AttackTick, AttackCount and
 * SkillActionTick and repeats the same actions. Seeds are built from ticks and ids, so that peers
 * can arrive at the same random numbers.
 */
#include "Battle/Units/UnitModules.h"

#include "Battle/Field/BattleController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Skills/Skill.h"
#include "Battle/Units/Monster.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Monsters.h"

using NetworkRunnerExtensions::GetTick;
using NetworkRunnerExtensions::IsTickInterval;

// ---- cell -----------------------------------------------------------------------------------------------------------

void CellModule::StartMove(Vec2 to, bool teleport) {
    target = to;
    if (teleport) Unit.SetPosition(target);
    // False after a teleport or a move to the present place, so OnRender has nothing to do.
    moving = Unit.Position() != target;
}

void CellModule::OnRender() {
    if (!moving) return;
    Vec2 at = Unit.Position(), way = target - at;
    float left = glm::length(way);
    // A positive MoveDuration is used as a speed in place of MoveSpeed: at 5, a frame of 0.02
    // seconds moves the unit by 0.1.
    float step = (MoveDuration > 0 ? MoveDuration : Unit.MoveSpeed()) * static_cast<float>(Loop().GameDelta().value);
    // A remainder within one step ends on the target exactly, without overshooting. The tiny bound
    // keeps the division below from meeting a length of zero.
    moving = left > step && left > 0.00001f;
    Unit.SetPosition(moving ? at + way / left * step : target);
}

// ---- target ---------------------------------------------------------------------------------------------------------

bool TargetModule::CanSee(const Monster& monster) const {
    Vec2 away = monster.GetPathPosition() - Unit.BoardCenterPosition();
    // The margin beyond the range keeps a target at the edge from being dropped at once. With
    // range 5 a monster is seen up to 5.5 away, or 10 while hunting.
    float reach = Unit.Status_AttackRange * (Unit.IsHunting ? 2.0f : 1.1f);
    return glm::dot(away, away) <= reach * reach;
}

Monster* TargetModule::Current() const {
    Ref<UnitBase> target = Unit.TargetUnit;
    auto* monster = dynamic_cast<Monster*>(target.Get());
    return IsValid(monster) && CanSee(*monster) ? monster : nullptr;
}

Monster* TargetModule::FindTarget() {
    // A target is kept as long as it can be seen, even if another monster comes nearer.
    if (Monster* current = Current()) return current;
    Unit.TargetUnit = Ref<UnitBase>();
    Vec2 center = Unit.BoardCenterPosition();
    float range = Unit.Status_AttackRange, best = std::numeric_limits<float>::max();
    Monster* nearest = nullptr;
    // Searches wider than CanSee normally allows, which is why Attack tests the result again. With
    // range 5 a monster 5.8 away may be chosen but is not attacked yet.
    for (UnitBase* unit : RaycastHelper::OverlapCircle(center, range * 1.2f, Layers::Enemy())) {
        auto* monster = dynamic_cast<Monster*>(unit);
        if (!monster) continue;
        Vec2 away = monster->GetPathPosition() - center;
        float score = glm::dot(away, away);
        // Puts a boss within range before all ordinary monsters: at distance 4 it scores 16 -
        // 1,000,000. Between two bosses the nearer still wins.
        if (monster->TableData().IsBoss && score <= range * range) score -= 1'000'000;
        if (score >= best) continue;
        best = score;
        nearest = monster;
    }
    if (!nearest) return nullptr;
    Unit.TargetUnit = Ref<UnitBase>(*nearest);
    // Outlives the target, so SkillAction can still look up where it last was.
    Unit.LastTargetActorId = nearest->ActorId();
    return nearest;
}

// ---- attack ---------------------------------------------------------------------------------------------------------

float AttackModule::GetAttackDelay() const {
    float length = Unit.BodyController() ? Unit.BodyController()->GetAnimationLength(EUnitAnimation::Attack_1) : 0;
    // With a clip of 0.8 seconds and 2 attacks per second the delay is 0.5. Without a body it is
    // 0.
    return std::min(length, 1 / Unit.AttackSpeed());  // A fast unit plays its animation faster.
}

// A peer that joins late, or that has owned the unit until now, must not replay the attacks made so far.
void AttackModule::SkipPastAttacks() {
    begun = Unit.AttackTick;
    done = Unit.AttackCount;
}

void AttackModule::Cancel() {
    attacking = false;
    SetForceAttack();
}

void AttackModule::OnUpdate() {
    InGameController* match = InGameController::Instance();
    if (!match || !match->IsStarted) return;
    // Comes first, so an attack without delay is carried out in the update that starts it.
    Attack();
    if (attacking && Unit.Runner().Tick() >= ActionTick()) AttackAction();
}

// A copy attacks in the same tick as its owner if the state arrives in time, and otherwise as soon as it does. It
// follows the owner's AttackCount, so no attack is lost or dealt twice.
void AttackModule::OnReplay() {
    if (begun != Unit.AttackTick) {
        begun = Unit.AttackTick;
        done = std::min(done, Unit.AttackCount.Get());  // The previous attack may have been cancelled.
        Begin();
    }
    constexpr int MostAtOnce = 10;
    int count = Unit.AttackCount;
    // A copy far behind skips the oldest attacks: with 20 done of 50 it goes on from 40.
    done = std::max(done, count - MostAtOnce);
    bool due = attacking && Unit.Runner().Tick() >= ActionTick();
    // A due attack is played even before the owner's count arrives. With 7 done, a count of 7 and
    // one due, the eighth runs now; when the count reaches 8, nothing is left to repeat.
    for (int last = std::max(count, done + due); done < last; ++done) {
        // For the length of the call the count is that of the attack being replayed, as it was on
        // the owner. The received value is put back after the loop.
        Unit.AttackCount = done;
        AttackAction();
    }
    Unit.AttackCount = count;
}

void AttackModule::Attack() {
    const Runner& runner = Unit.Runner();
    if (!Unit.IsForceAttack && attacking) return;
    float period = 1 / Unit.AttackSpeed();
    if (!Unit.IsForceAttack && !IsTickInterval(runner, period, 0, Unit.ForceAttackTickIntervalOffset)) return;
    if (Unit.IsForceAttack) {  // Restart the attack interval at this tick.
        Unit.IsForceAttack = false;
        int ticks = GetTick(runner, period);
        // With an interval of 20 ticks, tick 103 gives an offset of 3. An interval of 0 ticks must
        // not reach the modulo.
        Unit.ForceAttackTickIntervalOffset = ticks == 0 ? runner.Tick() : runner.Tick() % ticks;
    }
    Monster* target = Unit.Target().FindTarget();
    if (!target || !Unit.Target().CanSee(*target)) return;
    // Copies recognise a new attack by the change of this value.
    Unit.AttackTick = runner.Tick();
    Unit.PrepareAttack(*target);
    Begin();
}

void AttackModule::Begin() {
    attacking = true;
    if (Ref<UnitBase> target = Unit.TargetUnit) look = target->Position();
    Unit.PlayAttackAnimation();
}

// The hit falls in the middle of the attack: a delay of 0.5 seconds puts it 0.25 seconds after
// AttackTick.
int AttackModule::ActionTick() const { return Unit.AttackTick + GetTick(Unit.Runner(), GetAttackDelay() * 0.5f); }

void AttackModule::AttackAction() {
    attacking = false;
    int seed = ActionTick() + Unit.ActorId();
    Ref<UnitBase> target = Unit.TargetUnit;
    auto* monster = dynamic_cast<Monster*>(target.Get());
    if (monster) look = monster->Position();
    if (IsValid(monster)) Unit.Skill().RunSkill(*monster, seed);
    // Validity is tested again because the skills just run may have killed the monster. A unit
    // with an attack skill deals no plain hit.
    if (!Unit.Skill().HasAttackSkill() && IsValid(monster)) {
        if (Unit.TableData().ProjectileName.empty())
            MeleeAttack(*monster, seed);
        else
            RangedAttack(*monster, seed);
    }
    if (!Unit.Mine()) return;
    // Added after RunSkill, so the point counts from the next attack on: with MaxSp 5 and an empty
    // gauge, the fifth attack fills it and the sixth can ready the active skill.
    if (Unit.MaxSp > 0) Unit.CurrentSp += 1;
    ++Unit.AttackCount;
}

void AttackModule::MeleeAttack(Monster& monster, int seed) {
    // Read before the damage, which may remove the monster.
    Vec2 at = monster.CenterPosition();
    monster.TakeDamage(Unit.MakeDamageContext(Physical | Melee).ToWrapper(seed));
    Unit.PlayHitSound(seed);
    EffectManager::Spawn(Unit.TableData().HitEffectName, at);
}

void AttackModule::RangedAttack(Monster& monster, int seed) {
    const auto* skin = Unit.curSkinId >= 1 ? Table::UnitSkin::Get(Unit.curSkinId) : nullptr;
    UnitDamageWrapper hit = Unit.MakeDamageContext(Physical | Ranged).ToWrapper(seed);  // Damage is fixed at launch.
    // The unit may be gone when the projectile lands. The hit and the table row are therefore
    // captured apart from it, and just the sound depends on it.
    auto arrived = [hit, seed, unit = Ref(Unit), row = &Unit.TableData()](Vec2, UnitBase* target) {
        if (!target) return;
        if (unit) unit->PlayHitSound(seed);
        target->TakeDamage(hit);
        EffectManager::Spawn(row->HitEffectName, target->CenterPosition());
    };
    const std::string& projectile = skin ? skin->ProjectileName : Unit.TableData().ProjectileName;
    BattleController::Shoot(Unit, projectile, Unit.AttackShotPos(), {.target = &monster, .onArrived = arrived});
}

// ---- skills ---------------------------------------------------------------------------------------------------------

void SkillModule::Sort(const Table::Skill& row) {
    switch (row.SkillType) {
        case ESkillType::Initialize: return initialize.push_back(&row);
        case ESkillType::Passive: return passive.push_back(&row);
        case ESkillType::Attack: return attack.push_back(&row);
        case ESkillType::Chance: return chance.push_back(&row);
        case ESkillType::Active: return active.push_back(&row);
    }
}

void SkillModule::OnInitAfter() {
    const Table::PlayerUnit& unit = Unit.TableData();
    // The order of the lists matters: ReadySkillIndex is a position in one of them and selects the
    // clip, and several seeds count along them. Locked skills are left out here and join through
    // the unit's abilities below.
    for (int id : unit.SkillIds)
        if (const auto* row = Table::Skill::Get(id); row && !row->IsAbilityLock) Sort(*row);
    if (unit.Ability) {
        for (const auto* ability : unit.Ability->GetAbilities(EAbilityType::SkillUnlock, Unit.Level())) {
            const auto* row =
                ability->Values.empty() ? nullptr : Table::Skill::Get(static_cast<int>(ability->Values[0]));
            if (row) Sort(*row);
        }
    }
    if (Unit.Mine()) {
        Cancel();
        // Passive skills begin on cooldown, so the first run comes after a full Cooltime.
        for (const Table::Skill* row : passive) StartCooltime(*row);
    }
    // A peer that joins late must not repeat the unit's last skill.
    if (Unit.SkillActionTick <= Unit.Runner().Tick()) acted = readied = Unit.SkillActionTick;
    for (int seed = Unit.Seed(); const Table::Skill* row : initialize) Run(OnItself(*row, seed++));
}

// Cancel leaves -1 here, which is raised to 0 and so counts as over from tick 1 on.
bool SkillModule::IsRunningSkill() const { return Unit.Runner().Tick() <= std::max(Unit.SkillEndTick.Get(), 0); }

// A copy may receive a cooldown before replaying the cast that started it, so it ignores those started at or after
// `tick`.
bool SkillModule::HasSkillCooltime(const Table::Skill& row, int tick) const {
    auto cooling = row.Cooltime > 0 ? Unit.SkillCooltimeMap.Find(row.Id) : std::nullopt;
    if (!cooling || cooling->ExpiredOrNotRunning(Unit.Runner())) return false;
    // If the owner's cast at tick 200 started the cooldown, a copy replaying that cast asks with
    // 200 and is let through.
    return Unit.Mine() || cooling->start < tick;
}

bool SkillModule::CanRunSkill(const Table::Skill& row) const {
    return Unit.IsRun() && !HasSkillCooltime(row, Unit.Runner().Tick());
}

void SkillModule::StartCooltime(const Table::Skill& row) {
    if (row.Cooltime > 0)
        Unit.SkillCooltimeMap.Set(row.Id, NetTickTimer::CreateFromSeconds(Unit.Runner(), row.Cooltime));
}

EUnitAnimation SkillModule::GetSkillAnimation() const {
    // An active skill uses Skill_3 whatever its index. A chance skill counts up from Skill_1, and
    // an index of -1 is treated as 0.
    if (Unit.IsReadyActiveSkill) return EUnitAnimation::Skill_3;
    return static_cast<EUnitAnimation>(static_cast<int>(EUnitAnimation::Skill_1) +
                                       std::max(Unit.ReadySkillIndex.Get(), 0));
}

void SkillModule::Cancel() {
    Unit.ReadySkillId = -1;
    Unit.ReadySkillIndex = -1;
    Unit.IsReadyActiveSkill = false;
    Unit.SkillActionTick = -1;
    Unit.SkillEndTick = -1;
}

Cast SkillModule::OnItself(const Table::Skill& row, int seed) const {
    Cast cast(row, Unit, nullptr, seed);
    cast.TargetPosition = cast.TargetCenterPosition = Unit.Position();
    return cast;
}

void SkillModule::Run(const Cast& cast) {
    // The skill may remove its own unit, so the unit is tested before its cooldown map is touched.
    if (SkillController::RunSkill(cast) && IsValid(&Unit)) StartCooltime(cast.Row);
}

void SkillModule::RunSkill(Monster& hit, int seed) {
    // No IsRun check: the unit could act when it attacked, even if a copy already knows of a later skill or move.
    for (int next = seed; const Table::Skill* row : attack) {
        // Cooldowns are judged at the tick of the attack, not of the hit. The seed moves on for a
        // skipped skill too, so one on cooldown does not shift the numbers of the next.
        if (!HasSkillCooltime(*row, Unit.AttackTick)) Run(Cast(*row, Unit, &hit, next));
        ++next;
    }
    if (!Unit.Mine()) return;  // Only the owner picks the next skill.
    bool charged = Unit.MaxSp > 0 && Unit.CurrentSp >= Unit.MaxSp;
    // The active skill goes first. If none can be cast, a chance skill still gets its turn.
    if (charged && Ready(active, hit, seed, true)) return;
    Ready(chance, hit, seed, false);
}

// Clamped, because a duration has no length in ticks while the game is paused or slowing to a stop.
static int TickAfter(const Runner& runner, float seconds) {
    // The result lies at least one tick ahead and at most 60 seconds and one tick.
    return runner.Tick() + 1 + std::clamp(GetTick(runner, seconds), 0, 60 * Runner::TickRate);
}

bool SkillModule::Ready(const Rows& rows, Monster& target, int seed, bool isActive) {
    const Runner& runner = Unit.Runner();
    for (size_t i = 0; i < rows.size(); ++i) {
        // Each cast gets a fresh generator.
        auto cast = [&] { return Cast(*rows[i], Unit, &target, seed + rows[i]->Id); };
        if (!CanRunSkill(*rows[i]) || !SkillController::CheckSkill(cast())) continue;
        // These three come first because GetSkillAnimation reads the index and the flag.
        Unit.ReadySkillIndex = static_cast<int>(i);
        Unit.ReadySkillId = rows[i]->Id;
        Unit.IsReadyActiveSkill = isActive;

        const UnitBodyController* body = Unit.BodyController();
        EUnitAnimation animation = GetSkillAnimation();
        // Setting `readied` as well keeps OnReplay from announcing this skill again if the unit
        // passes to another owner.
        Unit.SkillActionTick = readied = TickAfter(runner, body ? body->GetActionTime(animation) : 0);
        Unit.SkillEndTick = TickAfter(runner, body ? body->GetAnimationLength(animation) : 0);
        Unit.Attack().Cancel();
        SkillController::Find(rows[i]->Id)->OnReadyAction(cast());
        return true;
    }
    return false;
}

void SkillModule::OnUpdate() {
    if (!passive.empty() && IsTickInterval(Unit.Runner(), 1)) RunPassiveSkill();
    int due = Unit.SkillActionTick;
    // `acted` lets each action tick run once, and >= catches up when the exact tick was missed.
    if (due > 0 && due != acted && Unit.Runner().Tick() >= due) {
        acted = due;
        SkillAction();
    }
    if (Unit.Mine() && Unit.IsReadyActiveSkill && !IsRunningSkill()) Unit.IsReadyActiveSkill = false;
}

void SkillModule::OnReplay() {
    if (Unit.SkillActionTick > 0 && std::exchange(readied, Unit.SkillActionTick.Get()) != Unit.SkillActionTick) {
        if (const Table::Skill* row = ReadyRow()) {
            // The same sum that AttackAction and Ready form on the owner.
            int seed = Unit.Attack().ActionTick() + Unit.ActorId() + row->Id;
            auto* target = dynamic_cast<Monster*>(Unit.TargetUnit.Get().Get());
            SkillController::Find(row->Id)->OnReadyAction(Cast(*row, Unit, target, seed));
        }
    }
    OnUpdate();
}

// The id is looked up in both lists, so the result does not depend on IsReadyActiveSkill. After
// Cancel the id is -1 and there is no row.
const Table::Skill* SkillModule::ReadyRow() const {
    for (const Rows* rows : {&chance, &active}) {
        auto found = std::ranges::find(*rows, Unit.ReadySkillId.Get(), &Table::Skill::Id);
        if (found != rows->end()) return *found;
    }
    return nullptr;
}

void SkillModule::RunPassiveSkill() {
    for (int seed = Unit.Seed(); const Table::Skill* row : passive) {
        if (CanRunSkill(*row)) Run(OnItself(*row, seed));
        ++seed;
    }
}

void SkillModule::SkillAction() {
    // An active skill empties the gauge but for the relic's share: a MaxSp of 10 and a share of
    // 0.2 leave 2 points.
    if (Unit.IsReadyActiveSkill && Unit.Mine()) Unit.CurrentSp = Unit.MaxSp * Unit.Player->Relic().SpPaybackPercentage;
    const Table::Skill* row = ReadyRow();
    if (!row) return;
    // The target may be null, in which case the last known position below gives the cast its
    // place.
    Cast cast(*row, Unit, Unit.Target().FindTarget(), acted + Unit.ActorId() + row->Id);
    if (auto last = LastPositionHelper::Get(Unit.LastTargetActorId)) {  // The target may have died meanwhile.
        cast.TargetPosition = last->Position;
        cast.TargetCenterPosition = last->Center;
        cast.PathAmount = last->PathAmount;
    }
    if (SkillSequence* skill = SkillController::Find(row->Id)) skill->Action(cast);
    StartCooltime(*row);
    Unit.PlayUnitSound("ingame_units_common_skill");
}

void SkillModule::OnRelease() {
    // Counterpart of the run in OnInitAfter; skills of the other kinds are not released here.
    for (const Table::Skill* row : initialize) {
        SkillController::Find(row->Id)->Release(Cast(*row, Unit, nullptr, Unit.Seed() + row->Id));
    }
}
