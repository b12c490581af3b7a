/*
 * Implements the special abilities of myth units on top of PlayerUnit, with the badge, body and
 * transformation helpers they share. Ability rows hold the numbers; a unit fetches its row through
 * SkillOf() and adds its own upgrade values from GetAbilityValue(). A special checks Mine() and
 * Condition() before it pays or rolls. A transformation then runs through BeginChange(),
 * AwaitClip() and FinishChange(), which either calls Become() or gives the unit up. Become() ends
 * in a replacement or in CancelChange(). State that the next owner needs, such as IsChanging and
 * IsSuccess, is kept in Net fields.
 */
#include "Battle/Units/MythUnits.h"

#include "Battle/Field/Board.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/StaticsController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Units/UnitHelper.h"
#include "Battle/Units/UnitModules.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Quests.h"
#include "Engine/Format.h"
#include "Engine/Ui/Label.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Ui/Toast.h"

// ---- the bases ------------------------------------------------------------------------------------------------------

int HiddenProfileGoal(int row) {
    // A missing row or an empty parameter list gives 0, so each caller decides what a goal of 0
    // means.
    const auto* profile = Table::HiddenProfile::Get(row);
    return profile && !profile->Params.empty() ? profile->Params[0] : 0;
}

void ReportLiveQuest(const NetPlayer& player, int questId, int before, int now) {
    const auto* quest = Table::GameLiveQuest::Get(questId);
    // Reports only the step that crosses the goal. With a goal of 10, going from 9 to 10 reports,
    // but from 10 to 11 doesn't.
    if (quest && player.IsLocalPlayer() && before < quest->condCount && now >= quest->condCount) {
        InGameController::Instance()->SetLiveQuest(questId);
    }
}

void MythUnit::Spawned() {
    // The badge stays null when nobody watches, and ShowBadge() and PlayBadge() then do nothing.
    if (Screens().Watched()) badge = SceneObject()->Find("badge");
    PlayerUnit::Spawned();
}

void MythUnit::Despawned() {
    ShowBadge("");
    PlayerUnit::Despawned();
}

void MythUnit::Interrupt() {
    Attack().Cancel();
    Skill().Cancel();
}

float MythUnit::ClipLength(EUnitAnimation clip) const { return body ? body->GetAnimationLength(clip) : 0; }

void MythUnit::ShowBody(size_t index) {
    // PickUp() moves the model's node away from its origin and PutDown() puts it back at zero, so
    // any other position means that a drag is going on.
    bool isDragged = Vec2(SceneNode().Position()) != Vec2(0, 0);  // The board will put this body back, so it waits.
    if (index == bodyIndex || isDragged) return;
    ChangeBody(bodyIndex = index);
    // The new body takes over the unit's visibility, or a hidden unit would appear when its body
    // changes.
    if (body) body->Show(IsShow());
}

void MythUnit::ShowBadge(const std::string& text) {
    if (!badge) return;
    // Visibility is set on each call, because the unit may be hidden or shown while the text stays
    // the same. The label is only rewritten for a new text.
    badge->Show(IsShow() && !text.empty());
    if (text != badgeText) badge->GetBelow<Label>()->SetText(badgeText = text);
}

void MythUnit::PlayBadge(std::string_view state) {
    // An inactive badge is skipped, so call ShowBadge() first when a state should play on a badge
    // that was hidden.
    if (badge && badge->ActiveSelf()) badge->Get<Animator>()->Restart(state);
}

void TransformingUnit::BeginChange(std::string_view sound) {
    // ChangeClip() may depend on the outcome, so a subclass must store its outcome before it calls
    // this.
    Animation().Play(ChangeClip(), true);
    PlayUnitSound(sound);
    if (!Mine()) return;
    // Set before the wait starts, since it blocks movement and a second use of the special, and
    // tells a new owner that there is a change to finish.
    IsChanging = true;
    Interrupt();
    if (Player->IsLocalPlayer()) Screens().HideUnitInformation();
    changing.Start(AwaitClip());
}

void TransformingUnit::AuthorityChanged() {
    MythUnit::AuthorityChanged();
    // The old wait is dropped and the new owner waits for the full clip again. If a 2-second clip
    // changes hands after 1.5 seconds, the change ends 3.5 seconds after it began.
    changing.End();
    if (Mine() && IsChanging) changing.Start(AwaitClip());
}

Task<> TransformingUnit::AwaitClip() {
    co_await Delay(GameSeconds(ClipLength(ChangeClip())));
    // The unit and its player object may change hands at different times, so the change also waits
    // until the player object is owned here.
    co_await Until([this] { return Player->IsMine(); });
    FinishChange();
}

bool TransformingUnit::CanBecome(int unitId) const {
    // Asks for a place for the other form rather than for a further unit. The check runs before a
    // special takes its price, and again in Become(), because the board can change during the
    // clip.
    if (UnitSpawnHelper::PlaceOfOtherForm(*this, unitId)) return true;
    if (Player->IsLocalPlayer()) Toast::Show(LocalizationManager::GetText("toast_ingame_population_full"));
    return false;
}

// This is not a member, because it outlives the unit.
static Task<> Replace(Ref<TransformingUnit> unit, int unitId, std::function<void(Vec2)> onReplaced) {
    // Copied before the wait, since the unit is gone when the replacement has succeeded.
    Vec2 at = unit->Position();
    if (co_await UnitSpawnHelper::ReplacePlayer(Ref<PlayerUnit>(*unit), unitId)) {
        if (onReplaced) onReplaced(at);
    } else if (unit) {
        // A unit that vanished during the wait has nothing to cancel, so the reference is tested
        // first.
        unit->CancelChange();
    }
}

void TransformingUnit::Become(int unitId, std::function<void(Vec2)> onReplaced) {
    // Both ways of failing, no room now or a failed replacement later, end in CancelChange(), so a
    // subclass returns its price in one place.
    if (CanBecome(unitId))
        Replace(*this, unitId, std::move(onReplaced)).Detach();
    else
        CancelChange();
}

// ---- ability rows, which have values and a description but no action ------------------------------------------------

namespace {

struct AbilitySkill : SkillSequence {  // Its description also shows the unit's accumulated bonus.
    // Subclasses override this to show the number as a percentage; their Gathered() has already
    // multiplied the fraction by 100.
    virtual std::string Bonus(float gathered) const { return Format("{0:0.#}", gathered); }
    std::string GetDescription(const PlayerUnit& unit) const override {
        return Describe(unit) + "<br>" +
               LocalizationManager::GetText("skill_ability_description", Bonus(unit.Gathered()));
    }
};

struct Skill_5002_Ability final : AbilitySkill {
    // The amount that one consumed unit adds.
    int Count = Int(0);
};
REGISTER_SKILL(Skill_5002_Ability);

struct Skill_5003_Ability final : AbilitySkill {
    float CurrentHpDamageMultiply = Mul(0);
    // The price of one level in special points, and the level at which upgrading stops.
    int AbilityCost = Int(1), AbilityMaxLevel = Int(2);
    bool IsMaxPercentage = Val(3) >= 1;  // Uses maximum instead of current hit points.
    std::string Bonus(float gathered) const override { return Format("{0:0.#}%", gathered); }
};
REGISTER_SKILL(Skill_5003_Ability);

struct Skill_5004_Ability final : SkillSequence {
    // The price before the unit's own upgrade lowers it.
    int AbilityCost = Int(0);
};
REGISTER_SKILL(Skill_5004_Ability);

struct Skill_5005_Ability final : AbilitySkill {
    // A flat amount for each swallowed monster, not a percentage.
    float PlusDamage = Val(0);
};
REGISTER_SKILL(Skill_5005_Ability);

struct Skill_5106_Ability final : AbilitySkill {
    // A fraction for each unit of the race: 0.02 adds 2 per cent.
    float PlusAttackDamgeMultiply = Mul(0);
    std::string Bonus(float gathered) const override { return Format("{0:0}%", gathered); }
};
REGISTER_SKILL(Skill_5106_Ability);

struct Skill_5009_Ability final : SkillSequence {
    // In per cent, to match the draw of NextPercentage().
    float Chance = Val(0);
};
REGISTER_SKILL(Skill_5009_Ability);

struct Skill_5109_Ability final : SkillSequence {
    float Amount = Mul(0);  // A fraction of the maximum hit points.
};
REGISTER_SKILL(Skill_5109_Ability);

}  // namespace

// ---- 5002 -----------------------------------------------------------------------------------------------------------

constexpr int Food = 1004;

float PlayerUnit_5002::Gathered() const {
    // Three upgrades with a Count of 2 give 6.
    return static_cast<float>(AbilityUpgradeCount * SkillOf<Skill_5002_Ability>(50021).Count);
}
bool PlayerUnit_5002::Condition() const { return !Player->GetPlayerUnits(Food).empty(); }

void PlayerUnit_5002::SpecialSkill() {
    if (!Mine() || !Condition()) return;
    Ref<PlayerUnit> food = Player->GetPlayerUnits(Food).front();
    auto glow = [](Vec2, UnitBase* unit) {
        // The target may be gone when the projectile arrives, and then there is nothing to attach
        // the glow to.
        if (unit) EffectManager::Spawn("Fx_5002_Passive", unit->Position(), {.attach = unit->SceneObject()});
    };
    // Fired while the food still exists, because its position is the starting point.
    BattleController::Shoot(*food, "projectile_5002_ability", food->Position(), {.target = this, .onArrived = glow});
    BoardCellObject* cell = food->GetBoardCell();
    // The cell and its count are read before the despawn, since they can't be asked from the food
    // afterwards.
    int count = cell ? cell->GetCount() : 0;
    UnitSpawnHelper::DespawnPlayer(*food);
    // A reference that still holds means that the food wasn't despawned, so the upgrade isn't
    // granted.
    if (food) return;
    if (cell) BoardController::DespawnBoardCell(*cell, count);
    ++AbilityUpgradeCount;
}
REGISTER_UNIT(PlayerUnit_5002);

// ---- 5003 -----------------------------------------------------------------------------------------------------------

float PlayerUnit_5003::HpPercentageMultiply() const {
    // The upgrade value is in per cent and the row's value is a fraction. A row value of 0.02, an
    // upgrade of 1 and level 3 give (0.02 + 0.01) * 3 = 0.09, which Gathered() shows as 9. At
    // level 0 the result is 0.
    return (SkillOf<Skill_5003_Ability>(50031).CurrentHpDamageMultiply + GetAbilityValue(0) * 0.01f) *
           static_cast<float>(AbilityLevel);
}

int64_t PlayerUnit_5003::GetPercentDamage(const UnitBase& target) const {
    auto* monster = dynamic_cast<const Monster*>(&target);
    if (!monster) return 0;
    bool ofAll = SkillOf<Skill_5003_Ability>(50031).IsMaxPercentage;
    // Both helpers take the same arguments, so the row's flag only picks which hit points the
    // fraction applies to.
    return (ofAll ? UnitHelper::GetMaxHpDamage : UnitHelper::GetCurrentHpDamage)(*monster, HpPercentageMultiply());
}

bool PlayerUnit_5003::Condition() const {
    const auto& ability = SkillOf<Skill_5003_Ability>(50031);
    return Player->SpecialPoint >= static_cast<float>(ability.AbilityCost) && AbilityLevel < ability.AbilityMaxLevel;
}

void PlayerUnit_5003::SpecialSkill() {
    if (!Mine() || !Condition()) return;
    const auto& ability = SkillOf<Skill_5003_Ability>(50031);
    Player->PaySpecialPoint(static_cast<float>(ability.AbilityCost));
    EffectManager::Spawn("Fx_LevelUp", Position(), {.attach = SceneObject()});
    // Condition() refuses a unit at the maximum level, so equality holds once and the profile
    // value is added once.
    if (++AbilityLevel; AbilityLevel == ability.AbilityMaxLevel) Player->AddProfileValue(UnitId, 1);
    // Shows the badge first, because at level 0 it was hidden and PlayBadge() would skip it.
    ShowLevel();
    PlayBadge("Success");
}

void PlayerUnit_5003::ShowLevel() { ShowBadge(AbilityLevel > 0 ? fmt::format("Lv.{}", AbilityLevel.Get()) : ""); }

void PlayerUnit_5003::Frame() {
    MythUnit::Frame();
    // Polled every frame so that a copy also follows the networked level.
    if (Screens().Watched()) ShowLevel();
}

ISpecialSkill::Panel PlayerUnit_5003::RefreshSkillView() const {
    const auto& ability = SkillOf<Skill_5003_Ability>(50031);
    return AbilityLevel >= ability.AbilityMaxLevel ? Panel{.text = "MAX"} : Panel{.cost = ability.AbilityCost};
}
REGISTER_UNIT(PlayerUnit_5003);

// ---- 5004 -----------------------------------------------------------------------------------------------------------

int PlayerUnit_5004::AbilityCost() const {
    // The upgrade is cut to a whole number before it is subtracted: a cost of 5 with an upgrade of
    // 1.9 gives 4.
    return SkillOf<Skill_5004_Ability>(50040).AbilityCost - static_cast<int>(GetAbilityValue(0));
}
bool PlayerUnit_5004::Condition() const {
    return Player->SpecialPoint >= static_cast<float>(AbilityCost()) && !IsChanging;
}

void PlayerUnit_5004::SpecialSkill() {
    // The room is checked before paying, so a full board costs nothing.
    if (!Mine() || !Condition() || !CanBecome(OtherForm)) return;
    Player->PaySpecialPoint(static_cast<float>(AbilityCost()));
    BeginChange("ingame_units_5004_transform");
}

void PlayerUnit_5004::FinishChange() {
    Become(OtherForm, [](Vec2 at) { EffectManager::Spawn("Fx_5004_Ability", at); });
}

void PlayerUnit_5004::CancelChange() {
    TransformingUnit::CancelChange();
    // A negative payment gives the points back. Become() comes here when the place was lost during
    // the clip.
    Player->PaySpecialPoint(-static_cast<float>(AbilityCost()));
}
REGISTER_UNIT(PlayerUnit_5004);

// ---- 5005 -----------------------------------------------------------------------------------------------------------

class GrowingBody final : public Component {  // Sits beside the UnitBodyController of unit 5005.
  public:
    struct Authored {
        float sizeMultiply = 0.05f;  // The growth per monster.
        float largest = 2;           // Keeps it from covering its neighbours.
    };
    void Apply(const Authored& value) { authored = value; }

    void Grow(int monsters) {
        // Starts at 1 and adds 0.05 for each monster by default: 10 monsters give 1.5, and from 20
        // on the size stays at 2.
        float size = std::clamp(1 + authored.sizeMultiply * static_cast<float>(monsters), 1.0f, authored.largest);
        // The sign of the horizontal scale holds the direction the unit faces, so it is carried
        // over to the new size.
        node.SetScale({std::copysign(size, node.Scale().x), size});
    }

  private:
    Authored authored;
};
REGISTER_COMPONENT(GrowingBody);

float PlayerUnit_5005::PlusAttackDamageAbility() const {
    // Cut to a whole number, so 10.9 adds 10 attack damage.
    return std::trunc(SkillOf<Skill_5005_Ability>(50051).PlusDamage + GetAbilityValue(0));
}

void PlayerUnit_5005::OnKill(UnitBase& killed) {
    auto* monster = dynamic_cast<Monster*>(&killed);
    if (!monster || monster->TableData().IsBoss) return;
    monster->Swallow(body->GetBone("stomachRoot"));
    // The unit may be merged or despawned while it swallows, so the delayed call holds a reference
    // and tests it.
    BattleController::After(Monster::SwallowSeconds, [self = Ref(this)] {
        if (self) self->Digest();
    });
}

void PlayerUnit_5005::Digest() {
    // The animation plays on every peer that runs this, while the counts and the damage below are
    // changed by the owner alone.
    Animation().Play(EUnitAnimation::Action_1, true);
    if (!Mine()) return;
    ++PlusAttackCount;
    ++ExtraValue;
    Status_AttackDamage.Edit([&](UnitStatusData& damage) { damage.AddIncrease(PlusAttackDamageAbility()); });
    // A missing goal counts as 1, which the first monster meets. The test for equality keeps later
    // monsters from adding the value again.
    if (PlusAttackCount == std::max(HiddenProfileGoal(150051), 1)) Player->AddProfileValue(UnitId, 1);
}

void PlayerUnit_5005::Frame() {
    MythUnit::Frame();
    if (Screens().Watched()) SceneNode().GetOrAdd<GrowingBody>().Grow(PlusAttackCount);
}

void PlayerUnit_5005::Despawned() {
    // Undoes the growth, so that the node isn't left enlarged for its next use.
    SceneNode().SetScale(1);
    MythUnit::Despawned();
}
REGISTER_UNIT(PlayerUnit_5005);

// ---- 5006 and 5106 --------------------------------------------------------------------------------------------------

void PlayerUnit_5006::Hatch(int seed, float chance) {
    Animation().Play(EUnitAnimation::Skill_1, true);
    // Peers that get the same seed and chance draw the same result, so they agree on whether the
    // egg hatches without sending the outcome.
    if (Well512(seed).NextPercentage() <= chance) BeginChange("ingame_units_5006_skill");
}

void PlayerUnit_5006::FinishChange() {
    PlayUnitSound("ingame_units_5006_transform");
    Become(5106, [](Vec2 at) { EffectManager::Spawn("Fx_5006_Hatch", at); });
}
REGISTER_UNIT(PlayerUnit_5006);

void PlayerUnit_5106::SettingStatus() {
    PlayerUnit::SettingStatus();
    ExtraValue = 1;
}

void PlayerUnit_5106::OnUpdate() {
    PlayerUnit::OnUpdate();
    if (!NetworkRunnerExtensions::IsTickInterval(Runner(), 1)) return;
    // Counts the player's units afresh each time, so the bonus also falls when units of the race
    // leave.
    auto kin = std::ranges::count(Player->Units(), TableData().RaceType,
                                  [](const PlayerUnit* unit) { return unit->TableData().RaceType; });
    // An upgrade of 1 and a row value of 0.02 give 0.03 for each unit, so four units of the race
    // give 0.12. AttackDamage() reads it through AfterAttackDamagePercentage().
    float each = GetAbilityValue(1) * 0.01f + SkillOf<Skill_5106_Ability>(51062).PlusAttackDamgeMultiply;
    PlusAttackDamageMultiply = each * static_cast<float>(kin);
}
REGISTER_UNIT(PlayerUnit_5106);

// ---- 5009 and 5109 --------------------------------------------------------------------------------------------------

float PlayerUnit_5009::SpecialPercentage() const {
    return SkillOf<Skill_5009_Ability>(50091).Chance + GetAbilityValue(1);
}

ISpecialSkill::Panel PlayerUnit_5009::RefreshSkillView() const {
    return {.text = LocalizationManager::GetText("ingame_interaction_special_5009_1", SpecialPercentage())};
}

EUnitAnimation PlayerUnit_5009::ChangeClip() const {
    return IsSuccess ? EUnitAnimation::Action_1 : EUnitAnimation::Action_2;
}

void PlayerUnit_5009::SpecialSkill() {
    if (!Mine() || !Condition()) return;
    // Rolled before BeginChange(), because ChangeClip() picks the clip by the outcome.
    IsSuccess = Well512(Seed()).NextPercentage() <= SpecialPercentage();
    BeginChange("ingame_units_5009_transform");
}

// Tells the player the outcome, and counts it towards a live quest and a hidden avatar.
static void RecordTransformation(NetPlayer& player, bool isSuccess) {
    constexpr int Quest = 109, Profile = 150091;
    if (player.IsLocalPlayer())
        Toast::Show(LocalizationManager::GetText(isSuccess ? "tips_dravok_success" : "tips_dravok_fail"));
    if (isSuccess) {
        // Keeps the count from before the increase, which ReportLiveQuest() needs to see the goal
        // being crossed.
        int before = player.TransformSuccessCount++;
        ReportLiveQuest(player, Quest, before, before + 1);
    }
    int& inARow = player.TransformConsecutiveSuccessCount;
    // Once the goal is reached the streak is frozen, so a later failure can't reset it and earn
    // the value twice. A goal of 0 returns here too.
    if (inARow >= HiddenProfileGoal(Profile)) return;
    // With a goal of 3, the outcomes success, success, failure, success, success, success give 1,
    // 2, 0, 1, 2, 3, and the last one earns the value.
    inARow = isSuccess ? inARow + 1 : 0;
    if (inARow == HiddenProfileGoal(Profile)) player.AddProfileValue(5009, 1);
}

void PlayerUnit_5009::FinishChange() {
    if (IsSuccess) {
        // The callback runs after this unit is gone, so it captures the player and the hunting
        // state by value. The success is recorded only once unit 5109 stands there; a cancelled
        // change counts as neither outcome.
        return Become(5109, [player = Player.Get(), isSilent = IsHunting.Get()](Vec2 at) {
            if (!isSilent) PlayFieldSound("ingame_units_5009_transform_success", 1);
            EffectManager::Spawn("Fx_5009_Success", at);
            if (player) RecordTransformation(*player, true);
        });
    }
    PlayUnitSound("ingame_units_5009_transform_fail");
    EffectManager::Spawn("Fx_5009_Fail", Position());
    // Recorded before the despawn, while the unit can still be asked for its player.
    RecordTransformation(*Player.Get(), false);
    UnitSpawnHelper::DespawnPlayer(*this);
}
REGISTER_UNIT(PlayerUnit_5009);

// This runs within the monster's TakeDamage, which then treats the hit as the killing one.
void PlayerUnit_5109::OnTakedDamage(const UnitDamageWrapper& dealt, UnitBase& target) {
    PlayerUnit::OnTakedDamage(dealt, target);
    // Only the peer that owns the monster may set its hit points, so copies stop here.
    if (!target.Mine() || target.GroupId() != MonsterGroup || !IsValid(&target)) return;
    // Divided as doubles, since a whole-number division would give 0 for any monster below full
    // health. With an Amount of 0.1, a monster at 80 of 1000 has a share of 0.08 and is finished
    // off.
    double share = static_cast<double>(target.CurrentHp) / static_cast<double>(target.MaxHp);
    if (share > static_cast<double>(SkillOf<Skill_5109_Ability>(51092).Amount)) return;
    // The base call has counted the hit itself. The remaining hit points are added here, and must
    // be read before the next line clears them.
    if (auto* statistics = StaticsController::Instance()) statistics->AddDamage(Player->PlayerIndex, target.CurrentHp);
    target.CurrentHp = 0;
}
REGISTER_UNIT(PlayerUnit_5109);
