/*
 * Keeps the buffs of one unit, each under its own id, and defines what several buff types do.
 * Take() builds a buff from a gift and either adds it or stacks it onto the held one, and Enter()
 * then starts its timer and effect. OnUpdate() runs or expires the buffs, and Weigh() sums them
 * up. EndAt() removes a buff on this peer only, whereas Unit.EndBuff() ends it on the others too.
 */
#include "Battle/Field/Buffs.h"

#include <cmath>

#include "Battle/Field/BattleController.h"
#include "Battle/Field/Body.h"
#include "Battle/Field/Query.h"
#include "Battle/Rules/NetPlayer.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Units/Monster.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Waves.h"

// ---- the module -----------------------------------------------------------------------------------------------------

PlayerUnit* BuffObject::Giver() const {
    // The giver is looked up by id on each call, because it may be gone before the buff ends.
    // Callers must handle null.
    auto* giver = dynamic_cast<PlayerUnit*>(Controllers::GetOrNew<ActorContainer>().Get(SourceActorId));
    return giver && giver->IsValidate() ? giver : nullptr;
}
Monster* BuffObject::Enemy() const { return dynamic_cast<Monster*>(target); }

template <class... T>
static Own<BuffObject> MakeBuff(const BuffGift& gift, std::tuple<T...>*) {
    using Maker = Own<BuffObject> (*)(const BuffGift&);
    // The table has one maker for each type in the tuple, in order, so a kind of 2 builds the
    // third type. The caller must have checked the range. The bytes are copied straight into
    // `Data`, which must therefore be a plain struct.
    static constexpr Maker makers[] = {[](const BuffGift& given) -> Own<BuffObject> {
        auto made = Make<T>();
        std::memcpy(&made->Data, given.data.data(), sizeof made->Data);
        return made;
    }...};
    return makers[static_cast<size_t>(gift.kind)](gift);
}

// This is the 32-bit FNV-1a hash, so a name gives the same id on every peer. The `Single` bit is
// cleared to keep these ids apart from the numbered ones.
uint32_t BuffModule::IdOf(std::string_view name) {
    uint32_t id = 2166136261u;
    for (char c : name) id = (id ^ static_cast<uint8_t>(c)) * 16777619u;
    return id & ~Single;
}

BuffObject* BuffModule::Find(uint32_t id) const {
    auto place = std::ranges::find_if(buffs, [&](const auto& buff) { return buff->BuffId == id; });
    return place == buffs.end() ? nullptr : place->Get();
}

void BuffModule::Take(const BuffGift& gift, int tick) {
    if (gift.kind < 0 || gift.kind >= static_cast<int>(std::tuple_size_v<BuffKinds>)) return;
    Own<BuffObject> made = MakeBuff(gift, static_cast<BuffKinds*>(nullptr));
    // A NaN power would make the strength comparison below false, and the buff would then replace
    // a stronger one.
    if (!std::isfinite(gift.lifeTime) || !std::isfinite(made->GetPower())) return;
    if (gift.id & Single) count = std::max(count, gift.id & ~Single);  // In case this peer becomes the owner.
    BuffObject* held = Find(gift.id);
    // Target and source must be set before ScaleLifeTime(), since a stun reads both. A stacked
    // buff keeps the source of the held one.
    made->BuffId = gift.id;
    made->target = &Unit;
    made->SourceActorId = held ? held->SourceActorId : gift.source;
    float scaled = made->ScaleLifeTime(gift.lifeTime);
    if (gift.lifeTime > 0 && scaled <= 0) return;  // The target is immune.
    if (!held) {
        buffs.push_back(std::move(made));
        return Enter(*buffs.back(), scaled, tick);
    }
    // The new buff replaces the held one only if it is at least as strong, counting stacks.
    int stack = held->Stack + 1;
    // Suppose the held buff has power 10 and 2 stacks, so 20. A new power of 6 gives 6 * 3 = 18
    // and is dropped; 7 gives 21 and takes over with 3 stacks.
    if (made->GetPower() * static_cast<float>(stack) < held->GetPower() * static_cast<float>(held->Stack)) return;
    // The old timer is carried over so that Enter() can only extend it, and `shown` so that the
    // effect isn't started twice.
    made->Stack = held->Stack;
    made->timer = held->timer;
    made->shown = held->shown;
    held->EndBuff();
    auto place = std::ranges::find_if(buffs, [&](const auto& buff) { return buff.Get() == held; });
    if (place == buffs.end()) return;  // EndBuff() killed the target.
    *place = std::move(made);
    Enter(**place, scaled, tick);
}

// With 3 seconds left, a gift of 2 seconds leaves the timer alone and one of 5 restarts it. The
// start is the caller's tick. `LifeTime` is overwritten in both cases, and 0 means that the buff
// doesn't expire.
void BuffModule::Enter(BuffObject& buff, float lifeTime, int tick) {
    const ::Runner& runner = Unit.Runner();
    if (lifeTime > buff.timer.RemainingTime(runner).value_or(0)) {
        buff.timer = NetTickTimer::CreateFromSeconds(runner, lifeTime);
        buff.timer.start = tick;
    }
    buff.LifeTime = lifeTime;
    ++buff.Stack;
    buff.EnterBuff();
    Unit.OnBuffsChanged();
    if (buff.shown || !Unit.BodyController()) return;
    if (auto look = buff.Shows(); !look.name.empty()) {
        buff.shown = true;
        Unit.ShowBodyEffect(look.name, Unit.GetUnitSize() * look.scale);
    }
}

// The buff leaves the list before EndBuff() runs, because that may deal damage and end further
// buffs. The local owner keeps it alive until the end.
void BuffModule::EndAt(size_t index) {
    Own<BuffObject> buff = std::move(buffs[index]);
    buffs.erase(buffs.begin() + static_cast<ptrdiff_t>(index));
    if (buff->shown) Unit.HideBodyEffect(buff->Shows().name);
    buff->EndBuff();
    Unit.OnBuffsChanged();
}

void BuffModule::End(uint32_t id) {
    for (size_t i = 0; i < buffs.size(); ++i)
        if (buffs[i]->BuffId == id) return EndAt(i);
}

// A buff may remove itself or others here. If the slot no longer holds the same buff, the index
// stays, so that the one that slid into it is handled in this pass too.
void BuffModule::OnUpdate() {
    for (size_t i = 0; i < buffs.size();) {
        BuffObject* buff = buffs[i].Get();
        if (buff->LifeTime > 0 && buff->timer.Expired(Unit.Runner()))
            EndAt(i);
        else
            buff->UpdateBuff();
        bool stays = i < buffs.size() && buffs[i].Get() == buff;
        if (stays) ++i;
    }
}

template <class F>
void BuffModule::EndAll(F&& chosen) {  // Through the unit, which also ends them on the other peers.
    // The ids are collected first, because ending a buff changes the list.
    std::vector<uint32_t> ended;
    for (const auto& buff : buffs) {
        if (chosen(*buff)) ended.push_back(buff->BuffId);
    }
    for (uint32_t id : ended) Unit.EndBuff(id);
}

// The buff has the strength of its giver. If only others' areas are left, one of those replaces it.
void BuffModule::LeaveArea(uint32_t id) {
    // If the buff came from unit 7 and the target still stands in another area of unit 7, it
    // stays. If only unit 9's area is left, the buff is ended and added again from there.
    const BuffObject* held = Find(id);
    if (!held) return;
    auto others = BattleController::AreaBuffs(Unit);
    std::erase_if(others, [&](const BuffGift& buff) { return buff.id != id; });
    if (std::ranges::count(others, held->SourceActorId, &BuffGift::source) > 0) return;
    Unit.EndBuff(id);
    if (!others.empty()) Add(others.front());
}

// The old buffs must end first, or the new ones would stack on them.
void BuffModule::RenewAreaBuffs() {
    EndAll([](const BuffObject& buff) { return buff.IsHeldByArea(); });
    for (const BuffGift& buff : BattleController::AreaBuffs(Unit)) Add(buff);
}

void BuffModule::ClearBuffType(BuffType type) {
    EndAll([=](const BuffObject& buff) { return buff.Type() == type; });
}

// The list is checked again after each step, since an EndBuff() may remove more than one buff.
void BuffModule::ClearAll() {
    while (!buffs.empty()) EndAt(0);
}

// The totals are built from scratch each time, so a buff that ends has nothing to undo.
BuffTotals BuffModule::Weigh() const {
    BuffTotals all;
    for (const auto& buff : buffs) buff->Weigh(all);
    return all;
}

// ---- buff types -----------------------------------------------------------------------------------------------------

void Buff_AttackDamage::EnterBuff() { given = Data.Percentage * (Giver() ? Giver()->BuffPercentage : 1.0f); }

// The giver's bonus is fixed on entry: 0.2 with a factor of 1.5 stays 0.3, even if the giver later
// changes or leaves.
void Buff_AttackSpeed::EnterBuff() { given = Data.Percentage * (Giver() ? Giver()->BuffPercentage : 1.0f); }

void Debuff_Defense::EnterBuff() { given = Data.Value * (Giver() ? Giver()->DefensePercentage : 1.0f); }
void Debuff_Slow::EnterBuff() { given = Data.Value * (Giver() ? Giver()->SlowPercentage : 1.0f); }

// The wave's resistance is a factor on the time, so 0.5 halves the stun. At 0 the result is 0,
// which Take() treats as immunity.
float Debuff_Stun::ScaleLifeTime(float lifeTime) const {
    if (PlayerUnit* giver = Giver())
        lifeTime = giver->Player->Relic().PlusStunDurationPercentage * lifeTime * giver->StunPercentage;
    return Enemy() ? lifeTime * Enemy()->WaveGroup().StunResistancePercentage() : lifeTime;
}

// The damage context is made once, so the hits go on after the giver has left.
void Debuff_Skill_4001::EnterBuff() {
    timer = 0;
    cycle = Data.Cycle;
    context = Giver() ? Giver()->MakeDamageContext(Data.Damage, DamageConstant, Magical, false) : UnitDamageContext{};
}

void Debuff_Skill_4001::UpdateBuff() {
    if (cycle < 1) return Target().EndBuff(BuffId);
    timer += Runner::TickSeconds();
    if (timer < Data.Interval) return;
    // The remainder is kept so that the hits don't drift: with an interval of 0.5, a timer of 0.52
    // continues from 0.02. Adding the falling `cycle` gives each hit a seed of its own.
    timer -= Data.Interval;
    --cycle;
    if (!context.SourceActorId || !IsValid(&Target())) return;
    DamageDealt dealt = Target().TakeDamage(context.ToWrapper(Target().Seed() + cycle));
    if (PlayerUnit* giver = dealt.killed ? Giver() : nullptr) giver->Player->AddProfileValue(giver->UnitId, 1);
}

void Debuff_Skill_5003::EnterBuff() { seed = Target().Seed(); }

// This blast also goes off when a new stack replaces the buff, not just on expiry. It needs the
// giver to be present. The effect is scaled to the diameter, so a range of 1.5 gives 3.
void Debuff_Skill_5003::EndBuff() {
    PlayerUnit* giver = Giver();
    if (!giver) return;
    Vec2 at = Target().Position();
    EffectManager::Spawn("Fx_5003_Skill_02_02", at, {.scale = 2 * Data.Range});
    auto context = giver->MakeDamageContext(Data.Damage, DamageSkill, Magical, false);
    for (UnitBase* unit : RaycastHelper::OverlapCircle(at, Data.Range, Layers::Enemy())) {
        UnitDamageWrapper hit = context.ToWrapper(seed);
        hit.Damage += giver->GetPercentDamage(*unit);
        unit->TakeDamage(hit);
    }
}
