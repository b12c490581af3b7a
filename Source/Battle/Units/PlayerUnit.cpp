/*
 * Runs the common life of a player's unit: its spawn, stats, damage, place on a board, and looks.
 * SetUp() stores the place, Spawned() finds the table row, and AfterSpawned() sets the level and
 * the abilities that later stat code reads. OnUpdate() advances the simulation, while Frame()
 * draws from the same state. Base stats come from SettingStatus(), buffs edit them by difference,
 * and AttackDamage() and AttackSpeed() combine them with upgrades and match-wide bonuses when
 * asked. Moves are sent with a place and a timer, and Moved() checks both before it changes
 * anything.
 */
#include "Battle/Units/PlayerUnit.h"

#include "Battle/Field/Bars.h"
#include "Battle/Field/Board.h"
#include "Battle/Field/Buffs.h"
#include "Battle/Field/Query.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Missions.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Rules/StaticsController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Units/Monster.h"
#include "Battle/Units/UnitModel.h"
#include "Battle/Units/UnitModules.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Monsters.h"
#include "Data/Well512.h"
#include "Engine/Draw/Graphic.h"
#include "Engine/Numbers.h"
#include "Engine/Physics/Collider.h"
#include "Engine/Random.h"
#include "Framework/SoundController.h"
#include "Framework/TrailEffect.h"

namespace {
// Dereferences the instance, so call it only while a match controller exists.
InGameController& Match() { return *InGameController::Instance(); }
}  // namespace

void PlayerUnit::SetUp(const PlayerUnitSetUp& place) {
    UserId = place.userId;
    // An unknown user leaves Player unset here, and IsStateValid() rejects a unit without a
    // player.
    if (NetPlayer* player = Controllers::GetOrNew<PlayerContainer>().GetNetPlayer(place.userId)) Player = Ref(*player);
    CurrentHp = std::numeric_limits<int32_t>::max();  // Player units take no damage.
    CellIndex = place.cellIndex;
    SlotIndex = place.slotIndex;
    SlotOffset = place.slotOffset;
    MergeCellIndex = place.mergeCellIndex;
    IsHunting = place.isHunt;
    showTrail = place.showTrail;
}

// ---- life cycle -----------------------------------------------------------------------------------------------------

void PlayerUnit::SetUpModule() {
    UnitBase::SetUpModule();
    // The cell, skill and attack modules are used below without null checks, so they must be in
    // place before the unit spawns, moves or draws a frame.
    modules.AddModule(cell, *this);
    modules.AddModule(target, *this);
    modules.AddModule(skill, *this);
    modules.AddModule(attack, *this);
}

bool PlayerUnit::IsStateValid() const {
    // The player is tested first, because the later checks reach through it for its user and its
    // boards.
    if (!UnitBase::IsStateValid() || NetGroupId != PlayerGroup || !Player.Get()) return false;
    // Applies until Spawned() has set the row. Up to then the unit must fit its address, and both
    // its own user id and its player's must be the user of its root.
    if (!table && (!FitsAddress() || UserId != Root().User() || Player->UserId != Root().User())) return false;
    return AttackTick >= 0 && IsValidPlace(CellIndex, SlotIndex, SlotOffset, IsHunting);
}

// The address has selected its class, so a unit's skills may rely on the class that belongs to its row.
bool PlayerUnit::FitsAddress() const {
    // A row whose SpecificName is "Foo" fits the address "Player/Foo". The name of one of that
    // unit's skins fits as well, while an unknown UnitId has no row and fails.
    auto named = [&](const auto& row) { return Root().Address() == "Player/" + row.SpecificName; };
    const auto* row = Table::PlayerUnit::Get(UnitId);
    return row && (named(*row) || std::ranges::any_of(Table::UnitSkin::Items(), [&](const Table::UnitSkin& skin) {
                       return skin.UnitId == row->Id && named(skin);
                   }));
}

void PlayerUnit::Spawned() {
    // Looked up first, because ShowGrade() and much of the class read the row without testing it.
    table = Table::PlayerUnit::Get(UnitId);
    // Either node may be missing from a template, so later code tests both pointers.
    spBar = SceneObject()->GetBelow<SpBar>();
    shadow = SceneObject()->FindBelow("shadow");
    if (Screens().Watched()) {
        ShowGrade();
        ShowMergable(false);
    }
    UnitBase::Spawned();
}

void PlayerUnit::AfterSpawned() {
    NetPlayer& player = *Player.Get();
    MovingTimer = NetTickTimer{};
    // A unit without a level counts as level 1, so the upgrade term in SettingStatus(), which uses
    // the level minus one, can't go negative.
    level = std::max(player.GetUnitLevel(UnitId), 1);
    // Position it before its skills start.
    cell->StartMove(GetMovePosition(CellIndex, SlotOffset.Get(), IsHunting), true);
    // Needs the level set above, since the level decides which skill upgrades are unlocked.
    CacheAbility();
    UnitBase::AfterSpawned();
    if (player.IsLocalPlayer()) Root().RequestAuthority();
    Appear();

    // IsSpawned marks a unit that has been counted, so running this again doesn't add to the
    // totals.
    if (!IsSpawned && table->IsOwnable) {  // Other forms and helpers aren't summoned.
        ++player.TotalSpawnCount;
        auto grade = static_cast<size_t>(table->Grade);
        player.GradeSpawnCounts.Set(grade, player.GradeSpawnCounts[grade] + 1);
        if (table->IsMythical()) player.AddMythSpawnCount(UnitId);
        IsSpawned = true;
    }
    // Checked after the counters have changed, so that missions on the number of spawns can
    // include this unit.
    Mission::CheckMission(EMissionCheckType::Spawn);
}

void PlayerUnit::Appear() {
    // A trail is only for the local player's unit on a watched screen; otherwise the unit shows at
    // once with its spawn effect.
    bool trail = showTrail && Player->IsLocalPlayer() && Screens().Watched();
    // With a trail the unit stays hidden until the trail arrives, unless it spawns on the hunting
    // board, where it shows at once and no trail flies.
    SetEnable(!trail || IsHunting);
    if (trail && MergeCellIndex >= 0) EffectManager::Spawn("Fx_Merge", GetMovePosition(MergeCellIndex, {0, 0}, false));
    if (!trail) return ShowSpawnEffect();
    if (IsHunting) return;
    // A merged unit's trail starts at the cell where the merge took place, a summoned one's at a
    // fixed spot of the screen layout.
    Vec2 from = MergeCellIndex >= 0 ? GetMovePosition(MergeCellIndex, {0, 0}, false) : Screens().SpawnTrallPosition();
    PlayTrail(from, cell->Target(), 0.4f, 0, [this] {
        SetEnable(true);
        ShowSpawnEffect();
    });
    PlayFieldSound("ingame_summon_appear");
    if (Screens().Watched()) SoundController::Play("ingame_summon_appear_vox{0}", 1, 4);
}

void PlayerUnit::OnUpdate() {
    UnitBase::OnUpdate();
    constexpr int Pace = 6;  // In ticks; each change costs bandwidth.
    // The actor id shifts the turn, so units don't all write in the same tick. Actor 7 updates at
    // ticks 5, 11 and 17. Each turn adds six ticks' worth: at 60 ticks a second and a regeneration
    // of 1 that is 0.1.
    if (MaxSp > 0 && (Runner().Tick() + ActorId()) % Pace == 0)
        CurrentSp += Pace * NetworkRunnerExtensions::DeltaTime(Runner()) * SpRegen();
}

void PlayerUnit::Frame() {
    UnitBase::Frame();
    // Asked again each frame until it is granted, so the local player gets back a unit that
    // another peer still holds.
    if (Player->IsLocalPlayer() && !Mine()) Root().RequestAuthority();
    // Everything below is for the eye, so an unwatched match skips it.
    if (!Screens().Watched()) return;
    Animation().SetMoveSpeed(cell->IsMoving() ? 1 : 0);
    // Moving comes before a running skill, and a skill before an attack, so the unit faces where
    // it walks even with a target.
    if (cell->IsMoving())
        Look(cell->Target());
    else if (skill->IsRunningSkill())
        Animation().Play(skill->GetSkillAnimation(), false);
    else if (attack->IsAttacking())
        Look(attack->LookPosition());
    if (spBar) {
        // The gauge needs a MaxSp above 0, which also keeps the division below valid.
        bool fills = HasSpGauge() && MaxSp > 0;
        spBar->Show(fills && shown);
        if (fills) spBar->Amount(CurrentSp / MaxSp);
        // The exchange stores the new state and yields the old one, so the effect plays once when
        // the skill becomes ready and not in every frame while it stays so.
        if (!std::exchange(spendsSp, IsReadyActiveSkill) && spendsSp) spBar->PlayActive();
    }
    if (shadow) shadow->SetActive(!IsHunting && shown);
}

void PlayerUnit::Despawned() {
    // A unit may vanish while it is dragged, so its model goes back to its origin before the base
    // cleans up.
    PutDown();
    UnitBase::Despawned();
}

float PlayerUnit::GetUnitSize() const {
    auto* box = dynamic_cast<BoxCollider*>(UnitCollider());
    // The size is the diagonal of the box: 3 by 4 gives 5. Other collider shapes use the base's
    // measure.
    return box ? glm::length(box->Size()) : UnitBase::GetUnitSize();
}

// A unit that waits for its spawn trail is hidden and therefore doesn't act yet.
bool PlayerUnit::IsRun() const { return shown && !IsMoving() && !skill->IsRunningSkill(); }

// ---- stats ----------------------------------------------------------------------------------------------------------

void PlayerUnit::CacheAbility() {
    // Cleared first, so a unit without abilities, or with fewer than before, keeps no old
    // pointers.
    skillAbilities = {};
    if (!table->Ability) return;
    auto found = table->Ability->GetAbilities(EAbilityType::SkillUpgrade, level);
    // Takes at most two; a slot without an ability stays null.
    for (size_t i = 0; i < std::min<size_t>(found.size(), 2); ++i) skillAbilities[i] = found[i];
}
const Table::PlayerUnitAbility::Ability* PlayerUnit::TryGetAbility(int index) const {
    // An index outside the array throws instead of reading past its end.
    return skillAbilities.at(static_cast<size_t>(index));
}
float PlayerUnit::GetAbilityValue(int index) const {
    const auto* ability = TryGetAbility(index);
    // Uses the last value of the list, and 0 for a missing ability, so callers can add the result
    // without a test.
    return ability && !ability->Values.empty() ? ability->Values.back() : 0;
}

void PlayerUnit::SettingStatus() {
    UnitBase::SettingStatus();
    const NetPlayer& player = *Player.Get();
    const PlayerRelicStatus& relic = player.Relic();
    const auto& config = Table::GameConfig::Get();
    auto ability = [&](EAbilityType type) {
        // Table values are in per cent and become fractions here: 20 gives 0.2. A unit without an
        // ability row gets 0.
        return table->Ability ? table->Ability->GetValue(type, level) * 0.01f : 0;
    };
    auto luck = [&](ELuckBuffType type) {
        return Table::DailyLuck::GetUnitStatus(player.DailyLuckId, type, table->Id) * 0.01f;
    };
    // Level 1 has the plain table value and each further level adds one step: 100 with a step of
    // 10 is 120 at level 3.
    auto damage = table->AttackDamage + table->UpgradeAttackDamage * static_cast<float>(level - 1);
    float speed = table->AttackSpeed;

    float both = ability(EAbilityType::AttackAll);
    // Ability and luck bonuses are summed before they multiply the base. A damage of 120 with 20
    // per cent for attack damage and 10 per cent for both stats gives 1.3 * 120 = 156. Relic
    // bonuses go into the separate multiplier, which buffs also edit later.
    Status_AttackDamage = UnitStatusData{
        .baseValue = (ability(EAbilityType::AttackDamage) + both + luck(ELuckBuffType::AttackDamage) + 1) * damage,
        .increaseMultiply = 1 + RelicController::GetAttackDamage(player, *this) + relic.PlusAttackDamagePercentage};
    Status_AttackSpeed = UnitStatusData{
        .baseValue = (ability(EAbilityType::AttackSpeed) + both + luck(ELuckBuffType::AttackSpeed) + 1) * speed,
        .increaseMultiply = 1 + RelicController::GetAttackSpeed(player, *this) + relic.PlusAttackSpeedPercentage};
    Status_MoveSpeed =
        UnitStatusData{.baseValue = table->MoveSpeed, .increaseMultiply = 1 + relic.PlusMoveSpeedParcentage};
    Status_AttackRange = table->AttackRange;
    // The chance is in per cent and the ability is scaled like the others, so its row needs 100 for one per cent.
    Status_CriticalChance =
        ability(EAbilityType::CriticalChance) + (config.CriticalChance + relic.PlusCriticalPercentage);
    // The configured value is in per cent, so 150 becomes a factor of 1.5, and the ability's
    // fraction is added to it.
    Status_CriticalDamage = ability(EAbilityType::CriticalDamage) + config.CriticalDamage * 0.01f;
    curSkinId = player.GetCurUnitSkin(table->Id);
    // This and the next four are factors where 1 means no change, and their bonuses add up: 5 per
    // cent from the ability and 10 from relics make 1.15.
    SkillDamagePercentage = ability(EAbilityType::SkillDamage) + (RelicController::GetSkillDamage(player, *this) + 1);
    StunPercentage = ability(EAbilityType::Stun) + (RelicController::GetStun(player, *this) + 1);
    SlowPercentage = ability(EAbilityType::Slow) + (RelicController::GetSlow(player, *this) + 1);
    DefensePercentage = ability(EAbilityType::Defense) + (RelicController::GetDefense(player, *this) + 1);
    BuffPercentage = RelicController::GetBuff(player, *this) + 1;
    RegenSpPercentage = ability(EAbilityType::RegenSp) + 1;
    // Unlike the factors above, this and the next two are plain bonuses where 0 means no change,
    // so their users add them to something.
    PlusSkillChance = ability(EAbilityType::SkillChance);
    PlusBossDamagePercentage = ability(EAbilityType::BossDamage);
    AttackDamagePercentage = ability(EAbilityType::AttackDamageBuff);
    MaxSp = FullSp();
}

float PlayerUnit::FullSp() const {
    // The ability shortens the gauge: a reduction of 20 per cent turns 100 into 80. A row with an
    // Sp of 0 gives 0, which switches off both the regeneration and the gauge.
    return (1 - (table->Ability ? table->Ability->GetValue(EAbilityType::MaxSp, level) * 0.01f : 0)) * table->Sp;
}

bool PlayerUnit::HasSpGauge() const { return skill->HasActiveSkill(); }

void PlayerUnit::OnBuffsChanged() {
    // The stats belong to the owner, so a copy leaves them alone.
    if (!Mine()) return;
    BuffTotals all = Buff().Weigh();
    BuffBonuses now{all.attackDamage, all.attackSpeed, all.criticalChance}, before = AppliedBonuses;
    // Stops when the totals are the same, so a buff that changes none of these stats causes no
    // writes.
    if (now == before) return;
    // Adds just the difference to what was applied before: a total that rises from 0.3 to 0.5 adds
    // 0.2, and one that ends takes 0.5 off again.
    Status_AttackDamage.Edit([&](UnitStatusData& value) { value.AddMultiply(now.attackDamage - before.attackDamage); });
    Status_AttackSpeed.Edit([&](UnitStatusData& value) { value.AddMultiply(now.attackSpeed - before.attackSpeed); });
    Status_CriticalChance += now.criticalChance - before.criticalChance;
    // Stored last, because the edits above need the old totals. Skipping it would apply the same
    // bonus again at the next change.
    AppliedBonuses = now;
}

float PlayerUnit::AttackDamage() const {
    const NetPlayer& player = *Player.Get();
    float own = Status_AttackDamage.Get();
    // The upgrade bought for the unit's grade grows with its level: 100 at 0.1 a level and level 3
    // gives 130.
    float upgraded = own + own * (table->PlusAttackDamagePercentage *
                                  static_cast<float>(player.GetAttackDamageUpgradeLevel(table->Grade)));
    // Grows with the coins the player holds now, so spending them lowers the damage at once. 50
    // coins at 0.2 give 0.1.
    float byCoins = player.Point * player.Relic().PlusPointDamagePercentage * 0.01f;
    float shared =
        (Match().GlobalAttackDamage() + AfterAttackDamagePercentage() + byCoins) * (1 + AttackDamagePercentage);
    // Goes on from 130: a bonus of 0.2 before makes 156. Match, unit and coin bonuses of 0.1, 0.12
    // and 0.1 add up to 0.32, which an AttackDamagePercentage of 0.5 raises to 0.48, so the result
    // is 156 * 1.48 = 230.88.
    return upgraded * (1 + BeforeAttackDamagePercentage()) * (shared + 1);
}

float PlayerUnit::AttackSpeed() const {
    // The player's upgrades are added to the speed before the multipliers, so those raise the
    // upgrades too.
    float own = Status_AttackSpeed.Get() + table->PlusAttackSpeed * static_cast<float>(Player->AttackSpeedUpgradeLevel);
    // Capped at 8 whatever the bonuses are. 1.5 with a bonus of 0.2 and no match-wide bonus gives
    // 1.8.
    return std::min(own * (1 + BeforeAttackSpeedPercentage()) * (1 + Match().GlobalAttackSpeed()), 8.0f);
}

float PlayerUnit::SpRegen() const { return Match().GlobalRegenSp() + 1; }

UnitDamageContext PlayerUnit::MakeDamageContext(int attackType) const {
    // Normal hits take the attack damage of this moment, rounded to a whole number.
    return MakeDamageContext(ToWhole<int64_t>(AttackDamage()), DamageNormal, attackType, false);
}
UnitDamageContext PlayerUnit::MakeSkillDamageContext(int64_t damage, int attackType) const {
    // Pass the damage before the skill bonus, because DamageSkill makes the full version apply it.
    return MakeDamageContext(damage, DamageSkill, attackType, false);
}

UnitDamageContext PlayerUnit::MakeDamageContext(int64_t damage, int damageType, int attackType,
                                                bool isForceCritical) const {
    const PlayerRelicStatus& relic = Player->Relic();
    // Rounds to a whole number after each factor, so the order of the factors can matter slightly.
    auto scale = [&](float factor) { damage = ToWhole<int64_t>(factor * static_cast<float>(damage)); };
    // Skill damage of 100 with a factor of 1.5 becomes 150, and a magical factor of 1.2 then makes
    // it 180.
    if (damageType == DamageSkill) scale(SkillDamagePercentage);
    // An attack with both flags is scaled as physical only, though the test for magical critical
    // hits further down still applies to it.
    if (attackType & Physical)
        scale(relic.PlusPhysicalDamagePercentage);
    else if (attackType & Magical)
        scale(relic.PlusMagicalDamagePercentage);

    float criticalDamage = Status_CriticalDamage, criticalChance = Status_CriticalChance;
    if (attackType & Magical) {  // Magical hits are only critical with a relic.
        if (relic.MagicalCriticalDamagePercentage > 0)
            criticalDamage += relic.MagicalCriticalDamagePercentage;
        else
            criticalChance = 0;
    }
    // A forced critical hit gets a chance of 100, even for a magical attack that the relic rule
    // has just set to 0.
    return {.DamageAttackType = attackType,
            .Damage = damage,
            .CriticalDamage = criticalDamage,
            .CriticalChance = isForceCritical ? 100 : criticalChance,
            .Extra = {relic.PlusBossDamagePercentage + PlusBossDamagePercentage,
                      relic.PlusStuningAdditionalDamagePercentage},
            .DamageType = damageType,
            .SourceActorId = ActorId()};
}

void PlayerUnit::OnTakedDamage(const UnitDamageWrapper& dealt, UnitBase& target) {
    if (target.GroupId() != MonsterGroup) return;  // The other peer could claim hits on a unit of its own.
    NetPlayer& player = *Player.Get();
    float chance = player.Relic().PlusCriticalGivePointPercentage;
    // The unit's own seed may have decided the critical hit, and would make a low draw certain here.
    int seed = UnitSpawnHelper::Offset(Seed(), target.ActorId());
    // A coin needs the relic, a critical hit and a lucky draw. The seed mixes the unit's with the
    // target's id, so the same pair of values repeats its result while different targets draw
    // differently.
    if (chance > 0 && dealt.Is(DamageCritical) && Well512(seed).NextPercentage() <= chance) {
        player.AddPoint(1);
        if (player.IsLocalPlayer()) Screens().ShowGain(CenterPosition(), EPointType::Point, 1);
    }
    // Counts the damage of any hit on a monster, whether or not it earned a coin.
    if (auto* statistics = StaticsController::Instance()) statistics->AddDamage(player.PlayerIndex, dealt.Damage);
}

void PlayerUnit::OnKill(UnitBase& killed) {
    auto* monster = dynamic_cast<Monster*>(&killed);
    // The totals belong to the player, so only the peer that owns the player object counts, and a
    // kill seen on several peers isn't added twice.
    if (!monster || !Player->IsMine()) return;
    ++Player->TotalKill;
    if (monster->TableData().IsBoss) ++Player->TotalKillBoss;
}

// ---- position -------------------------------------------------------------------------------------------------------

BoardObject* PlayerUnit::GetBoard() const { return IsHunting ? Player->HuntBoard() : Player->Board(); }
// Returns null for a missing board, so callers must test the result.
BoardCellObject* PlayerUnit::GetBoardCell() const {
    BoardObject* board = GetBoard();
    return board ? board->GetBoardCell(CellIndex) : nullptr;
}
Vec2 PlayerUnit::BoardCenterPosition() const {
    BoardCellObject* own = GetBoardCell();
    // Falls back to the unit's own position when it has no cell.
    return own ? own->GetCenterPosition() : Position();
}
PathObject* PlayerUnit::GetPath() const { return IsHunting ? Match().Map().HuntPath() : Player->Path(); }
// The bone names where a projectile leaves the body. Without a body the centre serves instead.
Vec2 PlayerUnit::AttackShotPos(std::string_view bone) const {
    return BodyController() ? BodyController()->GetProjectilePos(bone) : CenterPosition();
}

Vec2 PlayerUnit::GetMovePosition(int cellIndex, Vec2 offset, bool isHunt) const {
    BoardObject* board = isHunt ? Player->HuntBoard() : Player->Board();
    BoardCellObject* to = board->GetBoardCell(cellIndex);
    // With no such cell the unit's present position is returned, so a move there leads nowhere.
    if (!to) return Position();
    // Tests the index of the player's own board, even for a place on the hunting board. An offset
    // of (0.3, 0.2) becomes (0.3, -0.2).
    if (Player->Board()->BoardIndex != 0) offset.y = -offset.y;  // The other player's board is mirrored.
    return to->GetCenterPosition() + offset;
}

void PlayerUnit::Move(int cellIndex, int slotIndex, Vec3 offset, bool isHunt, bool isTeleport) {
    // Measured before the move is sent, and turned into a duration: a distance of 6 at speed 3
    // takes 2 seconds. The lower bound of 0.1 avoids a division by zero for a unit that can't
    // walk.
    float way = glm::distance(Position(), GetMovePosition(cellIndex, offset, isHunt));
    Rpc_Move(cellIndex, slotIndex, offset, NetTickTimer::CreateFromSeconds(Runner(), way / std::max(MoveSpeed(), 0.1f)),
             isHunt, isTeleport);
}

bool PlayerUnit::IsValidPlace(int cellIndex, int slotIndex, Vec3 offset, bool isHunt) const {
    constexpr float FarthestOffset = 2;
    BoardObject* board = isHunt ? Player->HuntBoard() : Player->Board();
    // Slots run from 0 to MaxSlotCount - 1, and the offset must be shorter than 2. An offset that
    // isn't a number fails as well, since its comparison is false.
    return board && board->GetBoardCell(cellIndex) && slotIndex >= 0 && slotIndex < BoardCellObject::MaxSlotCount &&
           glm::length(offset) < FarthestOffset;
}

void PlayerUnit::Moved(int cellIndex, int slotIndex, Vec3 offset, NetTickTimer timer, bool isHunt, bool isTeleport) {
    // Keeps both parts small enough that their sum, at most 2 to the power of 27, fits in an int.
    constexpr int MostTicks = 1 << 26;
    bool validTimer = std::min(timer.start, timer.plus) >= 0 && std::max(timer.start, timer.plus) <= MostTicks;
    // Tested before the first write, so a refused move leaves the unit entirely as it was.
    if (!validTimer || !IsValidPlace(cellIndex, slotIndex, offset, isHunt)) return;
    IsHunting = isHunt;
    CellIndex = cellIndex;
    SlotIndex = slotIndex;
    SlotOffset = offset;
    // A teleport has no travelling time, so it gets an empty timer.
    MovingTimer = isTeleport ? NetTickTimer{} : timer;
    Animation().Rebind();
    // The attack and the skill were begun from the old place, where other targets may have been in
    // reach.
    attack->Cancel();
    skill->Cancel();
    PutDown();  // The rules may move a unit while its player drags it.
    cell->StartMove(GetMovePosition(cellIndex, offset, isHunt), isTeleport);
    OnMoved(isTeleport);
    // Comes last, because the board has to see the new cell and slot.
    Match().RefreshBoard(*this);
}

void PlayerUnit::PickUp(Vec2 at) {
    constexpr int OverAll = 200;
    Node& model = SceneNode();
    auto* group = model.Get<SortingGroup>();
    // The group is added at the first drag and kept, disabled, for the next ones.
    if (!group) group = &model.Add<SortingGroup>();
    group->sorting.order = OverAll;
    group->atRoot = true;
    group->SetEnabled(true);
    // Only the model's node follows the finger. The cell and slot stay the same until a move is
    // made. The slot offset keeps units of one cell apart while they are dragged together.
    model.SetWorldPosition(at + Vec2(SlotOffset.Get()));
}

void PlayerUnit::PutDown() {
    auto* group = SceneNode().Get<SortingGroup>();
    // A unit without a group has never been picked up, so there is nothing to undo.
    if (!group) return;
    group->SetEnabled(false);
    // Zero is also how MythUnit::ShowBody() tells that no drag is going on.
    SceneNode().SetPosition(Vec2(0, 0));
}

void PlayerUnit::MoveHunt(int cellIndex, bool isOnlySingle, bool withTrail) {
    if (!CanMove()) return;
    BoardObject& hunt = *Player->HuntBoard();
    // A negative index lets the board choose a cell for this kind of unit; otherwise the given
    // cell must have room.
    auto to = cellIndex < 0 ? hunt.GetUnitCell(UnitId) : hunt.GetUnitCell(cellIndex, UnitId);
    if (!to) return;
    PlayFieldSound("ingame_ui_dungeon_in");
    // Sent before the move, since the trail starts at the unit's position at home.
    if (withTrail) Rpc_ShowHuntTrail();
    // Kept before the move, because afterwards GetBoardCell() looks on the hunting board.
    BoardCellObject* home = GetBoardCell();
    // A whole cell moves only into an empty one. A single unit, or a cell that already has units,
    // takes the other way.
    if (!isOnlySingle && to.object->IsEmpty() && home) {
        BoardController::MoveAndSwap(*home, *to.object, true);  // Moves the whole cell.
    } else {
        Move(to.cell, to.slot, to.object->GetSlotOffset(to.slot, true), true, true);
        // Both cells are arranged again, as one has gained a unit and the other has lost one.
        UnitSpawnHelper::MoveBoardCell(*to.object);
        if (home) UnitSpawnHelper::MoveBoardCell(*home);
    }
    if (!isOnlySingle) EffectManager::Spawn("Fx_Hunt", Position());
}

void PlayerUnit::MoveHome(int cellIndex) {
    BoardObject& board = *Player->Board();
    auto to = cellIndex < 0 ? board.GetUnitCell(UnitId) : board.GetUnitCell(cellIndex, UnitId);
    if (!to) return;
    // Read before the move for the same reason as in MoveHunt(). It may be null, and then only the
    // cell at home is arranged.
    BoardCellObject* left = GetBoardCell();
    Move(to.cell, to.slot, to.object->GetSlotOffset(to.slot, true), false, true);
    UnitSpawnHelper::MoveBoardCell(*to.object);
    if (left) UnitSpawnHelper::MoveBoardCell(*left);
    PlayFieldSound("ingame_ui_dungeon_out");
}

void PlayerUnit::ShowHuntTrail() {
    if (!Screens().Watched()) return;
    Vec2 to = Screens().HuntPosition();
    // The end point is captured by value, because the effect starts after this function has
    // returned.
    PlayTrail(Position(), to, 0.4f, -3, [to] { EffectManager::Spawn("Fx_HuntButton", to); });
}

void PlayerUnit::UpdateMergable() {
    // Units above Epic never show the merge sign.
    if (!Screens().Watched() || table->Grade > EUnitGradeType::Epic) return;
    const BoardCellObject* own = GetBoardCell();
    // A full cell counts only at home, so units on the hunting board lose the sign.
    ShowMergable(own && own->IsFull() && !IsHunting);
}

void PlayerUnit::ShowMergable(bool ready) {
    bool last = SlotIndex == BoardCellObject::MaxSlotCount - 1;  // One arrow per cell.
    // A full cell has a unit in its last slot, so the arrow appears exactly once, while the
    // material below changes on each of its units.
    if (Node* arrow = SceneObject()->Find("merge")) arrow->SetActive(ready && last);
    if (!body) return;
    if (ready)
        body->SetMaterial("PlayerMerge");
    else
        body->ResetMaterial();
}

// ---- visuals and sound ----------------------------------------------------------------------------------------------

void PlayerUnit::SetEnable(bool show) {
    // Kept apart from the node's state, because Frame() and IsRun() ask for it and the gauge and
    // the shadow have rules of their own.
    shown = show;
    SceneNode().SetActive(show);
    if (shadow) shadow->SetActive(show);
    if (spBar) spBar->Show(false);  // Frame() shows it again, if the unit has a gauge.
}

void PlayerUnit::ShowGrade() { UnitModel::ShowGrade(*SceneObject(), table->Grade); }

void PlayerUnit::ShowSpawnEffect() {
    if (!Screens().Watched()) return;
    // An Epic unit plays "Fx_Epic_Warp" and a Legend unit "Fx_Legend_WarpTB", so a new grade needs
    // an effect named after it.
    std::string_view ending = table->Grade == EUnitGradeType::Legend ? "WarpTB" : "Warp";
    EffectManager::Spawn(fmt::format("Fx_{}_{}", EnumName(table->Grade), ending), Position());
    Animation().Play(EUnitAnimation::Spawn, true);
}

// With a height of 0 the effect chooses its arc.
void PlayerUnit::PlayTrail(Vec2 from, Vec2 to, float seconds, float height, std::function<void()> onArrived) {
    // Grades count from 0 and the effects from 1, so the lowest grade uses the effect ending in
    // 01.
    std::string comet = fmt::format("Fx_Spawn_Projectile_0{}", static_cast<int>(table->Grade) + 1);
    // Lives half a second longer than the flight, so a trail of 0.4 seconds has 0.9 and can fade
    // after it arrives.
    PooledRef<FieldEffect> effect = EffectManager::Spawn(comet, from, {.lifeTime = seconds + 0.5f});
    auto* trail = effect ? effect->node.GetBelow<TrailEffect>() : nullptr;
    // Without an effect the arrival happens at once. Appear() relies on this, as its unit would
    // otherwise stay hidden.
    if (!trail) return onArrived();
    // The callback may use the unit, which can be gone before the trail lands, so it is dropped in
    // that case.
    auto arrive = [unit = Ref(this), onArrived] {
        if (unit) onArrived();
    };
    trail->PlayTrail(GameSeconds(seconds), to, height != 0 ? std::optional(height) : std::nullopt, arrive).Detach();
}

void PlayerUnit::ShowUpgradeAttackDamage() {
    // Legend and higher grades share the strongest effect, and grades below Epic the weakest.
    const char* effect = table->Grade >= EUnitGradeType::Legend ? "Fx_Attack_up_03"
                         : table->Grade == EUnitGradeType::Epic ? "Fx_Attack_up_02"
                                                                : "Fx_Attack_up_01";
    EffectManager::Spawn(effect, Position(), {.attach = SceneObject()});
}
void PlayerUnit::ShowUpgradeAttackSpeed() {
    EffectManager::Spawn("Fx_AttackSpeed_up", Position(), {.attach = SceneObject()});
}

EUnitAnimation PlayerUnit::ChooseAttackAnimation() const {
    if (!body || body->AttackAnimations().empty()) return EUnitAnimation::Attack_1;
    const auto& all = body->AttackAnimations();
    // The pick follows from the seed and the current gauge, so the same values choose the same
    // clip, and it varies as the gauge fills.
    return all.size() == 1 ? all[0] : RandomExtensions::Random(all, Seed() + ToWhole<int>(CurrentSp.Get()));
}

void PlayerUnit::PlayAttackAnimation() {
    if (!Screens().Watched() || !body) return;
    // Speeds the clip up so that it fits between two attacks: 0.5 seconds at 3 attacks a second
    // plays at 1.5. It never plays slower than normal. Attack_1 sets the measure even when another
    // clip plays.
    Animation().SetAttackSpeed(std::max(body->GetAnimationLength(EUnitAnimation::Attack_1) * AttackSpeed(), 1.0f));
    Animation().Play(AttackAnimation, true);
    PlayAttackSound(Seed());
}

void PlayerUnit::PlayAttackSound(int seed) { PlayUnitSound(RandomExtensions::Random(table->AttackSoundNames, seed)); }

void PlayerUnit::PlayHitSound(int seed) {
    if (Screens().Watched()) PlayUnitSound(RandomExtensions::Random(table->HitSoundNames, seed));
}

void PlayerUnit::PlayUnitSound(std::string_view name) {
    // Units on the hunting board are silent, which also covers their attack and hit sounds.
    if (!IsHunting) PlayFieldSound(name, 1);
}

Ref<AudioSource> PlayerUnit::PlayUnitSoundLoop(std::string_view name) {
    // Returns an empty reference when hunting or unwatched, so callers must test it before they
    // stop the loop.
    return IsHunting || !Screens().Watched() ? nullptr : SoundController::PlayLoop(name);
}
