/*
 * Switches the unit between its two forms and keeps its energy on a separate networked object.
 * OnUpdate spawns that object when none is linked, Spawned links it back to the unit, and Tick
 * removes it once the two no longer point at each other. ProcessFormChange only starts a change;
 * OnUpdate completes it when ChangeTimer runs out.
 */
#include "Battle/Units/PlayerUnit_5013.h"

#include "Battle/Rules/PlayerContainer.h"
#include "Engine/Format.h"

namespace {

struct Skill_5013_2 final : SkillSequence {  // The bonuses of the second form.
    // Both are percentages in the table. A value of 2 for the damage gives 0.02 per point, so 30
    // points of energy add 0.6.
    float DamagePerEnergy = static_cast<float>(Int(1)) * 0.01f, AttackSpeed = static_cast<float>(Int(3)) * 0.01f;
    // The cast throws for any other class of unit, so no other unit may carry this skill.
    bool Condition(const Cast& c) const override { return dynamic_cast<const PlayerUnit_5013&>(*c.Source).IsChanged; }
};
REGISTER_SKILL(Skill_5013_2);

const Skill_5013_2& SecondForm() { return SkillOf<Skill_5013_2>(50133); }

}  // namespace

// ---- energy ---------------------------------------------------------------------------------------------------------

float PlayerUnit_5013_Energy::Max() { return static_cast<float>(Table::GameConfig::Get().UnitEnergyMax); }

void PlayerUnit_5013_Energy::Spawned() {
    Ref<PlayerUnit_5013> unit = Source;
    if (unit && unit->Root().User() == Root().User()) unit->playerUnitEnergy = *this;
}

void PlayerUnit_5013_Energy::Tick() {
    // A later object takes over the unit's link in Spawned, so an earlier duplicate finds itself
    // replaced here and goes.
    if (!Source.Get() || Source->playerUnitEnergy != this) Root().Despawn();
}

void PlayerUnit_5013_Energy::Frame() {
    if (!Mine() && Root().User() == PlayerContainer::GetLocalId()) Root().RequestAuthority();  // After a rejoin.
}

Task<> PlayerUnit_5013::SpawnEnergy() {
    // Source has to be set before the object's Spawned runs, which needs it to find the unit.
    auto link = [self = Ref(this)](NetObject& object) { object.Part<PlayerUnit_5013_Energy>()->Source = self; };
    // Holds for the whole wait, or each OnUpdate until the link is made would spawn another
    // object.
    spawnsEnergy = true;
    co_await Runner().Spawn(PlayerUnit_5013_Energy::Address, {.user = UserId, .before = link});
    spawnsEnergy = false;
}

float PlayerUnit_5013::Energy() const { return playerUnitEnergy ? playerUnitEnergy->Energy.Get() : 0; }

void PlayerUnit_5013::AddEnergy(float value) {
    if (playerUnitEnergy && playerUnitEnergy->Mine()) {
        // The clamp keeps the value within what IsStateValid accepts: spending 10 with 4 left
        // gives 0. Only the peer that owns the energy object writes, while the sound plays
        // wherever this is called.
        playerUnitEnergy->Energy = std::clamp(Energy() + value, 0.0f, PlayerUnit_5013_Energy::Max());
    }
    if (value > 0) PlayUnitSound("ingame_units_5013_skill_count");
}

void PlayerUnit_5013::Despawned() {
    if (playerUnitEnergy) playerUnitEnergy->Root().Despawn();
    MythUnit::Despawned();
}

// ---- the two forms --------------------------------------------------------------------------------------------------

float PlayerUnit_5013::BeforeAttackDamagePercentage() const {
    return IsChanged ? SecondForm().DamagePerEnergy * Energy() : 0;
}

float PlayerUnit_5013::BeforeAttackSpeedPercentage() const { return IsChanged ? SecondForm().AttackSpeed : 0; }

// In the second form MaxSp is 0 and the last test would hold at once, so IsChanged must be tested
// too.
bool PlayerUnit_5013::Condition() const { return Energy() > 0 && !IsChanged && !IsFormChanging && CurrentSp >= MaxSp; }

void PlayerUnit_5013::SpecialSkill() {
    if (!Mine() || !Condition()) return;
    if (Player->IsLocalPlayer()) Screens().HideUnitInformation();
    Rpc_ProcessFormChange(true);
}

void PlayerUnit_5013::ProcessFormChange(const Caller& caller, bool isChanged) {
    // Tested on the owner when the call arrives, so a repeated report that the energy is gone is
    // dropped once the change has begun.
    bool isDue = isChanged ? caller.owner && Condition() : IsChanged && !IsFormChanging && Energy() <= 0;
    if (!Mine() || !isDue) return;
    IsFormChanging = true;
    ChangeTimer = TavrinTimer::Create(ClipLength(EUnitAnimation::Action_1));
    Interrupt();
    // The second form has no gauge. On the way back it returns in full size and empty, so the next
    // change must be earned again.
    MaxSp = isChanged ? 0 : FullSp();
    if (!isChanged) CurrentSp = 0;
}

void PlayerUnit_5013::OnUpdate() {
    if (!playerUnitEnergy && !spawnsEnergy && Player->IsMine()) SpawnEnergy().Detach();
    MythUnit::OnUpdate();
    if (!IsFormChanging) return;
    ChangeTimer.Edit([&](TavrinTimer& timer) { timer.UpdateOrExpired(Runner()); });
    if (!ChangeTimer->IsExpiredOrNotRunning()) return;
    IsFormChanging = false;
    // The flag turns at the end, so the old form's bonuses last through the change.
    IsChanged = !IsChanged;
}

void PlayerUnit_5013::Frame() {
    MythUnit::Frame();
    ShowBody(IsChanged ? 1 : 0);
    if (!Screens().Watched()) return;
    ShowBadge(Energy() > 0 ? Format("{0}", Energy()) : "");
    if (std::exchange(shownEnergy, Energy()) != Energy()) PlayBadge("Up");
    bool wasChanging = std::exchange(shownChanging, IsFormChanging.Get());
    if (wasChanging || !shownChanging) return;
    Animation().Play(EUnitAnimation::Action_1, true);
    // IsChanged still names the form being left, so the 02 sound belongs to the change back.
    PlayUnitSound(IsChanged ? "ingame_units_5013_ultimate_02" : "ingame_units_5013_ultimate_01");
}

REGISTER_UNIT(PlayerUnit_5013);
