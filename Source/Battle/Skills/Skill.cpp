/*
 * Builds one shared skill object per table row and supplies the Cast toolkit those objects use to
 * aim, deal damage and launch projectiles. Classes register a factory under their name; Initialize
 * then creates an object for each row, which Find looks up by row id. RunSkill passes a Cast
 * through Condition and, if that holds, Action, which turns the source, runs the class's own
 * OnAction and then shows the row's effect and sound. State of a single use lives in the Cast, so
 * copies captured by delayed steps keep the positions taken at the start and share one random
 * generator.
 */
#include "Battle/Skills/Skill.h"

#include <ranges>
#include <unordered_map>

#include "Battle/Field/Board.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Units/UnitModules.h"
#include "Data/Tables/Collection.h"
#include "Engine/Numbers.h"

// ---- Cast -----------------------------------------------------------------------------------------------------------

Cast::Cast(const Table::Skill& row, PlayerUnit& source, Monster* target, int seed)
    : Row(row),
      Source(source),
      SourceId(source.ActorId()),
      Target(target),
      Seed(seed),
      SourcePosition(source.Position()),
      IsHunting(source.IsHunting),
      Random(std::make_shared<Well512>(seed)) {
    // Without a target, both target positions and PathAmount keep their zero defaults, so code
    // that aims at TargetPosition then gets the origin.
    if (!target) return;
    TargetPosition = target->Position();
    TargetCenterPosition = target->CenterPosition();
    PathAmount = target->PathAmount;
}

int Cast::AttackType() const { return Row.DamageType == Table::EDamageType::Magical ? Magical : Physical; }

int64_t Cast::Damage(float multiply) const { return ToWhole<int64_t>(Source->AttackDamage() * multiply); }
UnitDamageContext Cast::Request(EDamageType type, float multiply) const {
    return Source->MakeDamageContext(Damage(multiply), type, AttackType(), false);
}

UnitDamageWrapper Cast::BasicHit(float multiply, bool isForceCritical) const {
    return Source->MakeDamageContext(Damage(multiply), DamageNormal, AttackType(), isForceCritical).ToWrapper(Seed);
}

DamageDealt Cast::Hit(UnitBase* unit, const UnitDamageWrapper& hit) {
    return IsValid(unit) ? unit->TakeDamage(hit) : DamageDealt{};
}

// Gives each list entry its own seed: with Seed 100, three units are hit with 100, 101 and 102. An
// invalid unit still uses up its number, so the seeds of those after it don't shift. HitAll, by
// contrast, deals one prepared hit to all.
void Cast::HitEach(const Units& units, const UnitDamageContext& request) const {
    int seed = Seed;
    for (UnitBase* unit : units) Hit(unit, request.ToWrapper(seed++));
}

AreaParam Cast::Hurting(float multiply, float range, int cycle, float interval) const {
    // Captures a copy of the cast because the area calls this after Hurting has returned. The
    // request is made once, here, so later cycles deal damage from the attack value at this
    // moment.
    auto hitEach = [cast = *this, request = Request(DamageSkill, multiply)](const Units& inside) {
        cast.HitEach(inside, request);
    };
    return {.range = range, .cycle = cycle, .interval = interval, .onCycle = hitEach};
}

Monster* Cast::Aimed() const { return IsValid(Target.Get()) ? Target.Get() : nullptr; }
Vec2 Cast::Position() const { return Row.Position == ESkillPosition::Target ? TargetPosition : SourcePosition; }

float Cast::Reach(Vec2 from, float range) const {
    // Stretches the range only for rows that aim at a monster. With range 3, a target 5 away gives
    // 5 and one 2 away leaves 3. The distance uses the position stored at the start of the cast,
    // not where the monster is now.
    bool isAimed = Target && (Row.TargetType == ETargetType::Target || Row.TargetType == ETargetType::TargetRandom);
    return isAimed ? std::max(range, glm::distance(from, TargetPosition)) : range;
}

Vec2 Cast::Scatter() const {
    Vec2 aside = Random->NextDirection(0, 0.5f);
    return Source->Player->Board()->BoardIndex == 0 ? aside : Vec2(aside.x, -aside.y);  // The other board is mirrored.
}

constexpr size_t MostAround = 32, MostAhead = 24;  // Targets of one use.

Cast::Units Cast::AimedFirst(const UnitsFound& found, size_t most) const {
    Units units(found.begin(), found.end());
    auto aimed = std::ranges::find(units, Target.Get());
    // Moves the aimed monster to the front and keeps the order of the rest: A, B, T, C becomes T,
    // A, B, C. This has to come before the resize, which could otherwise cut it off.
    if (aimed != units.end()) std::rotate(units.begin(), aimed, aimed + 1);
    units.resize(std::min(units.size(), most));
    return units;
}

// Rows for a single unit mostly bypass the area query, and both Me and a single Ally fall through
// to the source itself.
Cast::Units Cast::Targets(Vec2 at, float range) const {
    auto only = [](UnitBase* unit) { return IsValid(unit) ? Units{unit} : Units(); };
    auto around = [&](LayerMask side) { return AimedFirst(RaycastHelper::OverlapCircle(at, range, side), MostAround); };
    bool many = Row.RangeType == ERangeType::Multi;
    switch (Row.TargetType) {
        case ETargetType::Me: break;
        case ETargetType::Ally:
            if (many) return around(Layers::Unit());
            break;
        case ETargetType::AllyRandom: {
            // Drawn before looking for units, so the shared generator advances by one step whether
            // or not anyone is in range.
            int seed = Random->Next();
            if (many) return RandomExtensions::Shuffle(around(Layers::Unit()), seed);
            Units near;
            if (!Source) return near;
            for (PlayerUnit* unit : Source->Player->Units()) {
                if (glm::distance(unit->Position(), at) <= range) near.push_back(unit);
            }
            return only(RandomExtensions::Random(near, seed));
        }
        case ETargetType::Target:
            // The single target is whichever one the source has at this moment, which can differ
            // from the cast's own Target; `at` and `range` play no part.
            return many ? around(Layers::Enemy()) : only(Source ? Source->TargetUnit.Get().Get() : nullptr);
        case ETargetType::TargetRandom: {
            int seed = Random->Next();
            if (many) return RandomExtensions::Shuffle(around(Layers::Enemy()), seed);
            return only(RandomExtensions::Random(around(Layers::Enemy()), seed));
        }
    }
    return only(Source.Get());
}

Cast::Units Cast::Box(Vec2 from, Vec2 to, float width, float length) const {
    Vec2 size(width, Reach(from, length));
    return AimedFirst(RaycastHelper::OverlapBoxForward(from, size, to, Layers::Enemy()), MostAhead);
}
Cast::Units Cast::Sector(Vec2 from, Vec2 to, float degrees, float distance) const {
    float reach = Reach(from, distance);
    return AimedFirst(RaycastHelper::OverlapSectorForwrad(from, to, degrees, reach, Layers::Enemy()), MostAhead);
}

void Cast::Shoot(std::string_view projectile, UnitBase* after, std::function<void(Vec2, UnitBase*)> onArrived) const {
    // An invalid unit is replaced by null, which leaves the stored target position as the aim.
    Shot shot{.target = IsValid(after) ? after : nullptr, .aim = TargetPosition, .onArrived = std::move(onArrived)};
    BattleController::Shoot(*Source, projectile, SourcePosition, std::move(shot));
}
void Cast::ShootAt(Vec2 at, std::string_view projectile, std::function<void(Vec2)> onArrived) const {
    Shot shot{.aim = at, .onArrived = [arrived = std::move(onArrived)](Vec2 there, UnitBase*) { arrived(there); }};
    BattleController::Shoot(*Source, projectile, SourcePosition, std::move(shot));
}
void Cast::Volley(const Units& targets, int most, const UnitDamageContext& request) const {
    int seed = Seed;
    // The clamp is needed because a take view must not be given a negative count; zero or less
    // fires nothing.
    for (UnitBase* unit : targets | std::views::take(std::max(most, 0))) {
        // Each projectile carries a hit with its own seed, fixed at launch. Hit checks the unit
        // again on arrival, since it may have gone in the meantime.
        Shoot(Projectile(), unit, [hit = request.ToWrapper(seed++)](Vec2, UnitBase* reached) { Hit(reached, hit); });
    }
}
void Cast::Pierce(std::string_view projectile, float distance, std::function<void(UnitBase&)> onEnter,
                  float scale) const {
    Shot shot{.aim = TargetPosition,
              .distance = Reach(SourcePosition, distance),
              .onEnter = std::move(onEnter),
              .scale = scale};
    BattleController::Shoot(*Source, projectile, SourcePosition, std::move(shot));
}
PooledRef<AreaObject> Cast::Area(std::string_view area, Vec2 at, AreaParam param) const {
    return BattleController::SpawnArea(area, at, std::move(param));
}

void Cast::ShowEffect(std::string_view name, Vec2 at, float range) {
    // The scale is a diameter: a range of 1.5 gives 3, and the default 0.5 gives 1.
    EffectManager::Spawn(name, at, {.scale = 2 * range});
}

void Cast::ShowForward(std::string_view name, Vec2 at, float scale) const {
    EffectManager::Spawn(name, at, {.lifeTime = 3, .scale = scale, .rotation = Degrees(TargetCenterPosition - at)});
}

std::string Cast::SkinEffect(int slot, std::string_view otherwise) const {
    // Skin ids below 1 mean no skin. Any slot other than 1 reads the second one, and an empty name
    // falls back to `otherwise`.
    const auto* skin = Source->curSkinId >= 1 ? Table::UnitSkin::Get(Source->curSkinId) : nullptr;
    std::string own = !skin ? "" : slot == 1 ? skin->SkillSlot1 : skin->SkillSlot2;
    return own.empty() ? std::string(otherwise) : own;
}

float Cast::Ab(int index) const { return Source->GetAbilityValue(index); }

// ---- the skill classes ----------------------------------------------------------------------------------------------

namespace {

// A static inside a function is built on first use, so registrations that run during static
// initialization find the map ready whatever the order of source files. The keys are views, so
// names must outlive the map, as the literals from REGISTER_SKILL do.
std::unordered_map<std::string_view, skill::Make>& Classes() {
    static std::unordered_map<std::string_view, skill::Make> all;
    return all;
}
// Carries the row from Create to the SkillSequence constructor, because factories take no
// arguments. The base is constructed first, so field initializers in skill classes can already
// call Val and Mul.
const Table::Skill* settingUp = nullptr;

struct Skills {
    std::unordered_map<int, std::unique_ptr<SkillSequence>> byRow;
};

}  // namespace

skill::Registration::Registration(std::string_view name, Make make) { Classes()[name] = make; }

SkillSequence::SkillSequence() : Row(*settingUp) {}

float SkillSequence::Mul(size_t index) const {
    // Rounds to three decimals, which removes float noise but also finer steps: 12.34 becomes
    // 0.123.
    return static_cast<float>(RoundHalfEven(static_cast<double>(Val(index) * 0.01f), 3));
}

bool SkillSequence::Condition(const Cast& cast) const {
    // A row chance of zero or less means the skill always passes, without drawing a number or
    // counting bonuses.
    return Row.Chance <= 0 || cast.Random->NextPercentage() <= GetChance(cast);
}
float SkillSequence::GetChance(const Cast& cast) const {
    // Bonuses add as percentage points: a row chance of 20 with bonuses of 5 and 10 gives 35.
    return cast.Source->Player->Relic().PlusSkillChance + cast.Source->PlusSkillChance + Row.Chance;
}

void SkillSequence::Action(const Cast& cast) {
    cast.Source->Look(cast.TargetPosition);
    OnAction(cast);
    // A range of 3 gives scale 6; skills that report no range count as 1 and get scale 2.
    if (!Row.EffectName.empty())
        EffectManager::Spawn(Row.EffectName, cast.Position(), {.scale = 2 * (Range() > 0 ? Range() : 1)});
    cast.Sound(Row.SoundName);
}

void SkillSequence::Release(const Cast& cast) {
    if (InGameController::IsValid()) OnRelease(cast);
}

std::string SkillSequence::Describe(const PlayerUnit& unit, SkillBonus plus) const {
    const NetPlayer* owner = unit.Player.Get().Get();
    return UnitTextExtensions::GetSkillDescription(unit.TableData(), Row, unit.Level(), owner, std::move(plus));
}

// The skill keeps a reference to `row`, so the row must outlive it.
std::unique_ptr<SkillSequence> SkillController::Create(const Table::Skill& row) {
    auto type = Classes().find(row.SkillSpecificName);
    if (type == Classes().end()) return nullptr;
    settingUp = &row;
    return type->second();
}

std::vector<std::string_view> SkillController::ClassNames() {
    auto names = Classes() | std::views::keys;
    return {names.begin(), names.end()};
}

void SkillController::Initialize() {
    // Collected locally first, so a throw for an unknown class leaves the skills already in
    // service untouched.
    Skills made;
    for (const auto& row : Table::Skill::Items()) {
        if (!(made.byRow[row.Id] = Create(row))) {
            throw std::runtime_error(
                fmt::format("技能路径错误(type) : Game.Client.Skill+{} of skill {}", row.SkillSpecificName, row.Id));
        }
    }
    Service<Skills>() = std::move(made);
}

SkillSequence* SkillController::Find(int skillId) {
    auto& all = Service<Skills>().byRow;
    auto place = all.find(skillId);
    return place == all.end() ? nullptr : place->second.get();
}

// A chance roll advances the cast's generator, so calling RunSkill afterwards with the same cast
// rolls again with the next number.
bool SkillController::CheckSkill(const Cast& cast) {
    const SkillSequence* skill = Find(cast.Row.Id);
    return skill && skill->Condition(cast);
}
bool SkillController::RunSkill(const Cast& cast) {
    SkillSequence* skill = Find(cast.Row.Id);
    if (!skill || !skill->Condition(cast)) return false;
    skill->Action(cast);
    return true;
}
