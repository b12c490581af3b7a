/*
 * Runs a replicated enemy from spawn to despawn: its owner decides speed, debuffs and death, and
 * each peer works out position and visuals for itself. Spawned() looks up the table rows and child
 * nodes, AfterSpawned() places the monster on its path, then OnUpdate() walks it and Frame() draws
 * it. A death arrives through Dead() or, without that call, through Despawned(); both test the
 * destroyed flag, so OnDeath() runs once. The special kinds override these steps to add a time
 * limit, a successor or payments.
 */
#include "Battle/Units/Monster.h"

#include "Battle/ClientSession.h"
#include "Battle/Field/Bars.h"
#include "Battle/Field/BattleController.h"
#include "Battle/Field/Body.h"
#include "Battle/Field/Buffs.h"
#include "Battle/Field/Query.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Ledger.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/Rewards.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Data/Well512.h"
#include "Engine/Motion/Tween.h"
#include "Engine/Numbers.h"
#include "Engine/Physics/Collider.h"
#include "Engine/Ui/Label.h"
#include "Framework/SoundController.h"

namespace {

InGameController& Match() { return *InGameController::Instance(); }

}  // namespace

// The walk starts with a step of 0, so the monster stands still until SpawnTimer has expired and
// Walk() gives it a speed.
void Monster::SetUp(int wave, float level, int pathIndex, float pathAmount) {
    Wave = wave;
    Level = level;
    PathIndex = static_cast<uint8_t>(pathIndex);
    Way = PathWalk{pathAmount, Runner().Tick()};
    SpawnTimer = NetTickTimer::CreateFromSeconds(Runner(), body ? body->GetAnimationLength(EUnitAnimation::Spawn) : 0);
}

// ---- stats ----------------------------------------------------------------------------------------------------------

void Monster::SettingStatus() {
    MaxHp = table->Hp + ToWhole<int64_t>(Level * static_cast<float>(table->PlusHp));
    // Skipped at 1, because the trip through float would round hit points above 16,777,216.
    if (strength != 1) MaxHp = ToWhole<int64_t>(static_cast<float>(MaxHp) * strength);
    Status_MoveSpeed = UnitStatusData{.baseValue = table->MoveSpeed};
    DefenseBase = group->DefenseIncrease + static_cast<float>(table->Defense + waveTable->Defense);
    if (Mine()) CurrentHp = MaxHp.Get();  // A copy may have been hit already.
}

float Monster::Defense() const { return DefenseBase - DecreaseDefense - Match().GlobalDefense(); }

// Turns a value into a factor around 1. With an efficiency of 1, a value of 100 gives 100 / 200 =
// 0.5, and -100 gives 2 - 0.5 = 1.5. Zero gives 1 from either side.
float Monster::CalculateEfficiencyPercentage(float value, float efficiency) {
    float part = 100 / (std::abs(value) * efficiency + 100);
    return value > 0 ? part : 2 - part;
}

float Monster::MoveSpeed() const {
    // The resistance scales the slow, not the speed: a slow of 50, with both table factors at 1,
    // leaves 100 / 150 or about 67% of the speed.
    float slow = (DecreaseMoveSpeed + Match().GlobalSlow()) * group->MoveSpeedResistancePercentage();
    return Status_MoveSpeed.Get() * CalculateEfficiencyPercentage(slow, Table::GameConfig::Get().MoveSpeedEfficiency);
}

int64_t Monster::CalculateDamage(const UnitDamageWrapper& hit) const {
    auto damage = static_cast<float>(hit.Damage);
    if (hit.Contains(Physical)) {
        // Only physical damage meets the defense. The fraction is dropped before the boss and stun
        // factors apply: 7 damage at 0.667 becomes 4, and a boss factor of 1.5 makes it 6, not 7.
        damage =
            std::trunc(CalculateEfficiencyPercentage(Defense(), Table::GameConfig::Get().DefenseEfficiency) * damage);
    }
    if (table->IsBoss) damage *= hit.Extra.BossDamagePercentage;
    if (IsStun->RefCount > 0) damage *= hit.Extra.StuningAddionalDamagePercentage;
    return ToWhole<int64_t>(damage);
}

float Monster::GetUnitSize() const {
    auto* circle = dynamic_cast<CircleCollider*>(UnitCollider());
    return circle ? circle->Radius() * 2 : UnitBase::GetUnitSize();
}

Vec2 Monster::GetPathPosition() const {
    return path ? path->GetPositionPercent(RoundToInt(100 * PathAmount)) : Position();
}

bool Monster::IsRun() const { return IsStun->RefCount <= 0 && IsLife() && SpawnTimer->Expired(Runner()); }

// ---- life cycle -----------------------------------------------------------------------------------------------------

bool Monster::IsStateValid() const {
    constexpr float HighestLevel = 1e9f;  // Keeps the hit points far from overflowing.
    if (!UnitBase::IsStateValid() || NetGroupId != MonsterGroup || std::abs(Level.Get()) > HighestLevel) return false;
    if (table) return true;  // What follows cannot change after the spawn.
    // Spawned() stores these rows and later methods use them without a null check, so both must
    // exist.
    const auto* row = Table::Monster::Get(UnitId);
    return row && Root().Address() == "Monster/" + row->SpecificName &&
           Table::Wave::GetWave(Match().WaveGroupTable().Id, Wave);
}

void Monster::Spawned() {
    // A rejoining peer also receives the monsters that have died and are fading out; their death has been handled.
    destroyed = !Match().IsStarted && DestroyTimer->IsRunning();
    table = Table::Monster::Get(UnitId);
    group = &Match().WaveGroupTable();
    waveTable = Table::Wave::GetWave(group->Id, Wave);
    bar = SceneObject()->GetBelow<MonsterHpBar>();
    bars = SceneObject()->FindBelow("bars");
    shadow = SceneObject()->FindBelow("shadow");
    slowed = SceneObject()->FindBelow("slow");
    stunned = SceneObject()->FindBelow("stun");
    UnitBase::Spawned();
}

void Monster::AfterSpawned() {
    // Starting from the replicated walk puts a peer that joins late at the monster's present
    // place, with nothing left to slide.
    seen = Way;
    PathAmount = seen.At(Runner().Tick());
    if (!destroyed) Controllers::GetOrNew<MonsterContainer>().Add(*this);  // First, so that the match counts it.
    UnitBase::AfterSpawned();
    if (!path) path = Match().GetPath(PathIndex);
    SetPosition(path->GetPosition(PathAmount));
    SetEnable(!destroyed);
    // A monster already dying gets only the visuals here. OnDeath() is not run, so its kill is not
    // counted again.
    if (destroyed) return OnDeadEffect();
    if (Screens().Watched()) StandAside();
    if (shadow) shadow->SetActive(true);
    if (bar) bar->SetHp(static_cast<double>(CurrentHp), static_cast<double>(MaxHp));
    Animation().Play(EUnitAnimation::Spawn, true);
}

// An area that ended while the former owner was silent could not remove its debuff.
void Monster::AuthorityChanged() {
    if (Mine()) Buff().RenewAreaBuffs();
    UnitBase::AuthorityChanged();
}

// Offsets the model from the centre of the path, so that monsters in a crowd do not overlap exactly.
void Monster::StandAside() {
    constexpr float Most = 0.17f;
    Node* model = SceneObject()->Find("model");
    if (!model || table->IsBoss) return;
    // The actor id as seed gives one monster the same offset each time. The two numbers are drawn
    // in separate declarators, whose order the language fixes, unlike that of function arguments.
    Well512 random(ActorId());
    float x = random.NextFloat(-Most, Most), y = random.NextFloat(-Most, Most);
    model->SetPosition(Vec3(x, y, y * DepthPerHeight));
}

void Monster::SetRandomColor() {
    Well512 random(table->Id);
    float red = random.NextFloat(), green = random.NextFloat(), blue = random.NextFloat();
    if (body) body->SetColor({red, green, blue});
}

// The owner replicates the speed, and every peer computes the position from it. A copy learns of a new speed one
// latency later, and then slides to its place instead of jumping.
void Monster::Walk() {
    // The owner must run this once per tick: a second call while walking would find PathAmount
    // ahead of the previous tick's place and advance it again.
    constexpr float SlidePerSecond = 5, LongestSlide = 0.05f, ShortestSlide = 1e-5f;
    int tick = Runner().Tick();
    PathWalk way = Way;
    if (Mine()) {
        // The quotient is laps per second: a speed of 10 on a path of length 20 gives 0.1, which
        // is 0.002 laps in a tick of 0.02 s.
        float step = IsRun() ? NetworkRunnerExtensions::DeltaTime(Runner()) * (MoveSpeed() / path->Length() / 5) : 0;
        // A PathAmount that differs from the last tick's result was changed elsewhere and becomes
        // the new start. The exact comparison works because that result came from the same
        // expression. Anchored at tick - 1, the walk moves in this very tick: from 0.5 with a step
        // of 0.002 to 0.502.
        if (step != way.step || PathAmount != way.At(tick - 1)) Way = way = {PathAmount, tick - 1, step};
    }
    // The gap between where the old walk would have drawn it now and where the new one puts it. If
    // Way has not changed, only the remaining slide is left.
    float off = slide + std::exchange(seen, way).At(tick) - way.At(tick);
    if (way.At(tick) == PathAmount && off == 0) return;
    PathAmount = way.At(tick);
    bool slides = !Mine() && std::abs(off) > ShortestSlide && std::abs(off) < LongestSlide;
    // At 0.02 s per tick, each tick closes a tenth of the gap: 0.04 laps become 0.036, then
    // 0.0324. Gaps of 0.05 laps or more jump at once, and those of 1e-5 or less end the slide,
    // which would otherwise only creep towards zero.
    float part = std::min(SlidePerSecond * NetworkRunnerExtensions::DeltaTime(Runner()), 1.0f);
    slide = slides ? off * (1 - part) : 0;
    if (IsLife()) SetPosition(path->GetPosition(PathAmount + slide));  // A dead one may be flying or swallowed.
}

void Monster::OnUpdate() {
    UnitBase::OnUpdate();
    Walk();
    if (DestroyTimer->Expired(Runner())) Root().Despawn();
}

void Monster::OnReplay() {
    UnitBase::OnReplay();
    Walk();
}

// The page's title would cover the bars above a boss on the upper edge of the partner's path, at 6.45. On the way
// there, they slide down to its feet.
static Vec2 PlaceOfBossBars(float height) {
    constexpr float From = 5.7f, To = 5.9f, Drop = 1.85f;
    // The curve is clamped: no shift up to a height of 5.7, half of it (-0.925) at 5.8, and the
    // full -1.85 from 5.9 on.
    return {0, -Drop * glm::smoothstep(From, To, height)};
}

void Monster::Frame() {
    UnitBase::Frame();
    if (!Screens().Watched()) return;
    bool alive = IsLife() && !destroyed;
    if (bar) {
        bar->Show(alive);
        bar->SetHpEffect(CurrentHp, MaxHp);
    }
    if (bars && table->IsBoss) bars->SetPosition(PlaceOfBossBars(Position().y));
    if (slowed) slowed->SetActive(alive && DecreaseMoveSpeed > 0);
    if (stunned) stunned->SetActive(alive && IsStun->RefCount > 0);
    bool walks = alive && IsRun();
    Animation().SetMoveSpeed(walks ? 1 : 0);
    if (!walks) return;
    Look(path->GetPosition(PathAmount + 0.01f));
    Animation().Play(EUnitAnimation::Walk, false);
}

void Monster::SetEnable(bool on) {
    if (UnitCollider()) UnitCollider()->SetEnabled(on);
    if (bar) bar->Show(on);
}

void Monster::OnDamage(const UnitDamageWrapper& dealt, UnitBase* source) {
    if (!Screens().Watched()) return;
    if (body) body->HitEffect();
    bool seen = Screens().ShowDamage(body ? body->GetHeadPos() : Position(), dealt);
    if (!seen || !dealt.Is(DamageSkill)) return;
    auto* unit = dynamic_cast<PlayerUnit*>(source);
    std::string_view effect = "Fx_Hit_01";
    if (unit) effect = unit->UnitId == 5004 ? "Fx_5004_Skill" : unit->TableData().HitEffectName.c_str();
    EffectManager::Spawn(effect, CenterPosition(), {.lifeTime = 0.5f});
}

void Monster::TakeBuff(const Caller& caller, BuffGift gift) { Buff().Take(gift, caller.tick); }
void Monster::DropBuff(uint32_t id) { Buff().End(id); }

void Monster::OnBuffsChanged() {  // Recomputed from the held buffs, so that no rounding error remains.
    if (!Mine()) return;
    BuffTotals all = Buff().Weigh();
    DecreaseDefense = all.defense;
    DecreaseMoveSpeed = all.slow;
    IsStun = ConditionState{static_cast<int16_t>(all.stuns)};
}

void Monster::Dead() {
    // The flag admits one death per monster. Despawned() tests it too, so removing the body later
    // does not count as a second death.
    if (std::exchange(destroyed, true)) return;
    OnDeadEffect();
    OnDeath();
}

void Monster::OnDeadEffect() {
    SetEnable(false);
    float length = body ? body->GetAnimationLength(EUnitAnimation::Dead) : 0;
    // The body waits for the animation and then fades for 1 second, so an animation of 0.8 s gives
    // 1.8. This comes before the Watched() test, because the despawn is due even when nothing is
    // drawn.
    if (Mine()) DestroyTimer = NetTickTimer::CreateFromSeconds(Runner(), length + 1);
    if (!Screens().Watched()) return;
    if (body) body->Fade(0, length, 1);
    if (shadow) shadow->SetActive(false);
    Animation().Play(EUnitAnimation::Dead, true);
    if (length <= 0) EffectManager::Spawn("fx_smoke01", Position());
}

void Monster::OnDeath() {
    // It leaves the container before the match and the killer hear of the death.
    Controllers::GetOrNew<MonsterContainer>().Remove(*this);
    if (!IsLife()) {  // A challenge boss whose time has run out still lives, so nobody has killed it.
        if (auto* match = InGameController::Instance()) match->OnDeadMonster(*this);
        if (UnitBase* killer = LastDamageSource(); killer && killer->IsValidate()) killer->OnKill(*this);
    }
    PlayDeadSound();
}

void Monster::PlayDeadSound() { PlayFieldSound("ingame_mob_death"); }

void Monster::Despawned() {
    LastPositionHelper::Update(ActorId(), {Position(), CenterPosition(), PathAmount});
    // Match() is reached only in a running, initialized session. Monsters removed after the match
    // has ended are not counted as deaths.
    bool playing = ClientSession::IsRunning() && ClientSession::IsInitialized() && !Match().IsEnd;
    if (playing && !std::exchange(destroyed, true)) OnDeath();
    UnitBase::Despawned();
}

void Monster::TakeAway() {
    if (!Mine()) return;
    // Without hit points, OnDeath() treats the removal as a kill. OnDeadEffect() is not called, so
    // no body stays behind to fade.
    CurrentHp = 0;
    Root().Despawn();  // Despawned() handles the death on every peer.
}

void Monster::Swallow(Node& stomach) {
    constexpr float FadeSeconds = 1, SmallestSize = 0.3f;
    if (Mine()) DestroyTimer = NetTickTimer::CreateFromSeconds(Runner(), SwallowSeconds + FadeSeconds);
    if (!Screens().Watched()) return;
    if (body) body->Fade(0, SwallowSeconds, FadeSeconds);
    Animation().Play(EUnitAnimation::Walk, true);
    // It follows the stomach without becoming its child, because either node may return to its pool first.
    Node& scene = *SceneObject();
    auto pull = [&scene, stomach = Ref(stomach), start = Position(), size = scene.Scale(),
                 offset = Well512(ActorId()).NextDirection() * 0.1f](float seconds) {
        if (!stomach) return;
        // The tween counts plain seconds from 0 to 1.3. At 0.15 s the monster is halfway there at
        // 0.65 of its size; from 0.3 s on it stays with the stomach at 0.3 of its size while it
        // fades.
        float part = std::min(seconds / SwallowSeconds, 1.0f);
        scene.SetWorldPosition(Vec3(Lerp(start, Vec2(stomach->WorldPosition()) + offset, part), -1));
        scene.SetScale(size * std::lerp(1.0f, SmallestSize, part));
    };
    Tween::Number(&scene, 0.0f, SwallowSeconds + FadeSeconds, GameSeconds(SwallowSeconds + FadeSeconds), pull)
        .Ease(Ease::Linear);
}

void Monster::Homerun(Ref<UnitBase> by) {
    if (!by || !destroyed || IsLife() || std::exchange(flying, true)) return;
    if (Mine()) DestroyTimer = NetTickTimer::CreateFromSeconds(Runner(), 2);
    if (!Screens().Watched()) return;
    // The target is far beyond what is flown. From 2 units beside the hitter it lies 60 units
    // away, a flight of 6 s at 10 units per second, but the wait below stops it after 1 s, when
    // the fade begins.
    Vec2 away = Position() + (Position() - by->Position()) * 30.0f;
    Tween flight =
        Tween::MoveWorld(*SceneObject(), away, GameSeconds(glm::distance(away, Position()) / 10)).Ease(Ease::Linear);
    // Half a turn every 0.12 s without end, so the callback below has to stop it.
    Tween spin =
        Tween::Rotate(SceneNode(), 180, GameSeconds(0.12)).Ease(Ease::Linear).Loops(Tween::Endless, Repeat::Add);
    if (body) body->Fade(0, 1, 1);
    Animation().Play(EUnitAnimation::Walk, true);
    Tween::Wait(GameSeconds(1)).OnDone([self = Ref(this), flight, spin] {
        if (!self) return;
        flight.Kill();
        spin.Kill();
    });
}

// ---- boss -----------------------------------------------------------------------------------------------------------

void BossMonster::AfterSpawned() {
    Monster::AfterSpawned();
    if (GetIsDestroyed()) return;
    spawnEffect = EffectManager::Spawn("Fx_Boss_Spawn", Position(), {.lifeTime = 3});
    PlayFieldSound("ingame_boss_appear");
}

void BossMonster::PlayDeadSound() {
    // The effect lasts 3 seconds, so a boss killed sooner would die with it still playing.
    if (spawnEffect) spawnEffect->HideEffect();
    PlayFieldSound("ingame_boss_death");
    const WaveController* waves = WaveController::Instance();
    if (Screens().Watched() && waves && !waves->HasBoss()) {
        SoundController::FadeBGM("bgm_tumblewarden_ingame_boss", {.FadeDuration = RealSeconds(0.5)});
    }
}

// ---- challenge ------------------------------------------------------------------------------------------------------

void ChallengeMonster::SetUpChallenge(NetPlayer& source, const Table::ChallengeMonster& row) {
    SourcePlayer = Ref(source);
    ChallengeTableDataId = row.Id;
    ChallengeMonsterTimer = row.Duration;
}

const Table::ChallengeMonster& ChallengeMonster::Row() const {
    return *Table::ChallengeMonster::GetByGroupAndId(WaveGroup().Id, ChallengeTableDataId);
}

bool ChallengeMonster::IsStateValid() const {
    return Monster::IsStateValid() && SourcePlayer.Get() &&
           Table::ChallengeMonster::GetByGroupAndId(Match().WaveGroupTable().Id, ChallengeTableDataId);
}

void ChallengeMonster::Mark(std::string_view child, bool on) {
    if (Node* found = SceneObject()->FindBelow(child)) found->SetActive(on);
}

void ChallengeMonster::AfterSpawned() {
    Monster::AfterSpawned();
    if (GetIsDestroyed()) return Mark("alert", false);
    if (Ref<NetPlayer> player = SourcePlayer) {
        player->IsRunningChallengeBoss = true;
        player->ChallengeBossCooltime = TavrinTimer{};
        if (player->IsLocalPlayer()) Screens().HideChallengeButton();
    }
    Mark("alert", true);
    Mark("fail", false);
    EffectManager::Spawn("Fx_Boss_Spawn", Position(), {.lifeTime = 3});
    PlayFieldSound("ingame_hunt_golem_summon");
    if (Screens().Watched()) SoundController::Play("ingame_hunt_golem_summon_vox{0}", 1, 5, {.Volume = 0.5f});
}

void ChallengeMonster::OnUpdate() {
    Monster::OnUpdate();
    if (GetIsDestroyed()) return;
    // Destroy() acts on the owner only. The timer is tested before it is lowered, so the boss goes
    // on the tick after it reaches 0, and IsRun() keeps it still until then. Time also passes
    // while it spawns or is stunned.
    if (ChallengeMonsterTimer <= 0)
        Destroy();
    else
        ChallengeMonsterTimer -= NetworkRunnerExtensions::DeltaTime(Runner());
}

void ChallengeMonster::Frame() {
    Monster::Frame();
    if (!Screens().Watched() || GetIsDestroyed()) return;
    if (Node* alert = SceneObject()->FindBelow("alert")) {
        if (auto* time = alert->GetBelow<HpBar>()) time->Amount(ChallengeMonsterTimer / Row().Duration);
        if (auto* text = alert->GetBelow<Label>()) text->Set("{0:0.#}s", ChallengeMonsterTimer.Get());
        if (auto* animator = alert->Get<Animator>(); animator && ChallengeMonsterTimer <= 30) animator->Play("Alert");
    }
}

void ChallengeMonster::OnDeadEffect() {
    Monster::OnDeadEffect();
    Mark("fail", true);
}

void ChallengeMonster::PlayDeadSound() { PlayFieldSound("ingame_boss_death"); }

void ChallengeMonster::OnDeath() {
    Monster::OnDeath();
    Mark("alert", false);
    Ref<NetPlayer> player = SourcePlayer;
    // Without a summoner there is neither reward nor penalty, though the death itself has been
    // handled above.
    if (!player) return;
    Ledger::Instance()->EndChallenge(*player, Row(), !IsLife());
    // Hit points left mean that the time ran out. The wave group then decides whether the match
    // ends; if not, only the summoner's own screen gets the message.
    if (!IsLife())
        ChallengeReawrdController::GiveReward(Row(), CenterPosition());
    else if (WaveGroup().EnableChallengeGameover)
        Match().GameFinish({.Wave = WaveController::Instance()->GetWaveCnt(), .Reason = EGameOverReason::Challenge});
    else if (player->IsLocalPlayer())
        InGameMessage::Show("ingame_message_challenge_failed", InGameMessage::Bad);
}

// ---- hunt -----------------------------------------------------------------------------------------------------------

void HuntMonster::SetUpHunt(int huntId, float startAmount) {
    // Replaces the walk that SetUp() writes, so SetUp() must not be called after this.
    Way = PathWalk{startAmount, Runner().Tick()};
    HuntTableId = huntId;
}

const Table::HuntMonster& HuntMonster::Row() const { return *Table::HuntMonster::Get(HuntTableId); }

bool HuntMonster::IsStateValid() const {
    return Monster::IsStateValid() && Match().Map().HuntPath() && Table::HuntMonster::Get(HuntTableId);
}

void HuntMonster::AfterSpawned() {
    // Must come first: the base keeps a path that is already set, and would otherwise take the one
    // for PathIndex.
    WalkOn(*Match().Map().HuntPath());
    Monster::AfterSpawned();
    if (Screens().HuntPopupShown()) PlayFieldSound("ingame_ui_dungeon_montser_reinforce");
    Screens().RefreshDeal(0, 0);
    Screens().RefreshHuntHp(CurrentHp, MaxHp, true);
    Screens().RefreshHuntStep();
}

void HuntMonster::OnDamage(const UnitDamageWrapper& dealt, UnitBase* source) {
    const WaveController* waves = WaveController::Instance();
    // While the wave count is 0, hits show no effect and do not enter the deal.
    if (!waves || waves->GetWaveCnt() == 0) return;
    Monster::OnDamage(dealt, source);
    auto* unit = dynamic_cast<PlayerUnit*>(source);
    if (unit && Mine()) Match().AddDeal(unit->Player->PlayerIndex, dealt.Damage);
}

void HuntMonster::Frame() {
    Monster::Frame();
    if (bar) bar->Show(false);  // The hunt views show its hit points.
    // It starts at -1, so the first frame fills the views too; after that, only a change of hit
    // points does.
    if (std::exchange(seenHp, CurrentHp.Get()) == CurrentHp) return;
    Screens().RefreshHuntHp(std::max<int64_t>(CurrentHp, 0), MaxHp, false);
    const NetPlayer *self = PlayerContainer::LocalPlayer(), *other = PlayerContainer::OtherPlayer();
    Screens().RefreshDeal(self ? Match().GetDeal(self->PlayerIndex) : 0,
                          other ? Match().GetDeal(other->PlayerIndex) : 0);
}

void HuntMonster::OnDeath() {
    Monster::OnDeath();
    Match().OnDeadHuntMonster(*this);
    // If there is a next monster, Despawned() starts it once this body is gone, so the dungeon is
    // not cleared here.
    if (!Row().Next) Match().ClearDungeonMonster();
    Screens().SuccessHunt();
    PlayFieldSound("ingame_ui_dungeon_montser_death");
}

void HuntMonster::Despawned() {
    // The base runs first, so a death not handled before is completed by OnDeath() before the next
    // monster starts.
    Monster::Despawned();
    InGameController* match = InGameController::Instance();
    if (ClientSession::IsRunning() && match && !match->IsEnd && Row().Next) {
        match->StartDungeonMonster(Row().Next->Id);
    }
}

// ---- reward ---------------------------------------------------------------------------------------------------------

bool RewardMonster::IsStateValid() const {
    constexpr float MostLevels = 100'000;  // OnDamage counts up to it.
    return Monster::IsStateValid() && Level >= 0 && Level <= MostLevels;
}

void RewardMonster::AfterSpawned() {
    Monster::AfterSpawned();
    // Levels gained before this peer joined are not paid to it.
    paid = Level;
}

void RewardMonster::OnUpdate() {
    Monster::OnUpdate();
    if (NoDamageTimer->Expired(Runner())) NoDamageTimer = TickTimer{};
}

void RewardMonster::OnDamage(const UnitDamageWrapper& dealt, UnitBase* source) {
    const auto& config = Table::RewardMonsterConfig::Get();
    // Has to precede the loop, so that the owner pays for the new level on this same hit.
    if (Mine() && CurrentHp < 1) {
        Level += 1;
        CurrentHp = MaxHp.Get();
        NoDamageTimer = NetTimer::CreateFromSeconds(Runner(), config.NoDamageTime);
    }
    // A copy learns of the level by replication and may lag behind, so it catches up level by
    // level: with paid at 3 and Level at 5, it pays twice.
    for (; paid < Level; ++paid) {
        if (bar) bar->Amount(1);
        // The seed depends only on the monster and the level, so the draw does not change with the
        // moment of payment. Index 1 stands for the special point.
        bool special = RandomExtensions::RandomRatio({config.PointChance, config.SpecialPointChance},
                                                     ActorId() + static_cast<int>(paid)) == 1;
        if (special)
            PlayerContainer::AddSpecialPoint(config.GiveSpecialPoint);
        else
            PlayerContainer::AddPoint(config.GivePoint);
        Screens().ShowGain(CenterPosition(), special ? EPointType::SpecialPoint : EPointType::Point,
                           special ? config.GiveSpecialPoint : config.GivePoint);
    }
    Monster::OnDamage(dealt, source);
}
