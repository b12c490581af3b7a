#include "Battle/Skills/Skill.h"

#include <unordered_map>

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Units/UnitModules.h"
#include "Data/Tables/Collection.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"

// ---- one use ---------------------------------------------------------------------------------------------------------------

Cast::Cast(const Table::Skill& row, PlayerUnit& source, Monster* target, int seed)
    : Row(row), Source(source), Target(target), Seed(seed), SourcePosition(source.Position()), IsHunting(source.IsHunting),
      Random(std::make_shared<Well512>(seed)) {
    if (!target) return;
    TargetPosition = target->Position();
    TargetCenterPosition = target->CenterPosition();
    PathAmount = target->PathAmount;
}

int Cast::AttackType() const { return Row.DamageType == Table::EDamageType::Magical ? Magical : Physical; }

UnitDamageContext Cast::Request(EDamageType type, float multiply) const {
    return Source->MakeDamageContext(ToWhole<int64_t>(Source->AttackDamage() * multiply), type, AttackType(), false);
}

DamageDealt Cast::Hit(UnitBase* unit, const UnitDamageWrapper& hit) { return IsValid(unit) ? unit->TakeDamage(hit) : DamageDealt{}; }

Vec2 Cast::Position() const { return Row.Position == ESkillPosition::Target ? TargetPosition : SourcePosition; }

Cast::Units Cast::Enemies(Vec2 at, float range) const {
    auto found = RaycastHelper::OverlapCircle(at, range, Layers::Enemy());
    return {found.begin(), found.end()};
}

Cast::Units Cast::Targets(Vec2 at, float range) const {
    auto only = [](UnitBase* unit) { return IsValid(unit) ? Units{unit} : Units(); };
    auto friends = [&] {
        auto found = RaycastHelper::OverlapCircle(at, range, Layers::Unit());
        return Units(found.begin(), found.end());
    };
    bool many = Row.RangeType == ERangeType::Multi;
    switch (Row.TargetType) {
        case ETargetType::Me: break;
        case ETargetType::Ally: if (many) return friends(); break;
        case ETargetType::AllyRandom: {
            int seed = Random->Next();
            if (many) return RandomExtensions::Shuffle(friends(), seed);
            Units near;
            for (PlayerUnit* unit : Source->Player->Units()) if (glm::distance(unit->Position(), at) <= range) near.push_back(unit);
            return only(RandomExtensions::Random(near, seed));
        }
        case ETargetType::Target: {
            if (many) return Enemies(at, range);
            Ref<UnitBase> target = Source->TargetUnit;
            return only(target.Get());
        }
        case ETargetType::TargetRandom: {
            int seed = Random->Next();
            if (many) return RandomExtensions::Shuffle(Enemies(at, range), seed);
            return only(RandomExtensions::Random(Enemies(at, range), seed));
        }
    }
    return only(Source.Get());
}

Cast::Units Cast::Box(Vec2 from, Vec2 to, float width, float length) const {
    auto found = RaycastHelper::OverlapBoxForward(from, {width, length}, to, Layers::Enemy());
    return {found.begin(), found.end()};
}
Cast::Units Cast::Sector(Vec2 from, Vec2 to, float degrees, float distance) const {
    auto found = RaycastHelper::OverlapSectorForwrad(from, to, degrees, distance, Layers::Enemy());
    return {found.begin(), found.end()};
}

void Cast::Stun(UnitBase* unit, float seconds) const {
    if (IsValid(unit) && seconds > 0) unit->Buff().Add<Debuff_Stun>(seconds, Source ? Source->ActorId() : 0);
}
void Cast::Slow(UnitBase* unit, float value, float seconds) const {
    if (IsValid(unit)) unit->Buff().AddReplace<Debuff_Slow>(Row.SkillSpecificName, seconds, Source ? Source->ActorId() : 0, {value});
}
void Cast::Defense(UnitBase* unit, float value, float seconds) const {
    if (IsValid(unit)) unit->Buff().AddReplace<Debuff_Defense>(Row.SkillSpecificName, seconds, Source ? Source->ActorId() : 0, {value});
}

void Cast::Shoot(std::string_view projectile, std::function<void(Vec2, UnitBase*)> onArrived) const {
    BattleController::Shoot(*Source, projectile, Source->AttackShotPos(), {.target = Target.Get(), .aim = TargetPosition, .onArrived = std::move(onArrived)});
}
void Cast::ShootAt(Vec2 at, std::string_view projectile, std::function<void(Vec2)> onArrived) const {
    BattleController::Shoot(*Source, projectile, Source->AttackShotPos(),
                            {.aim = at, .onArrived = [arrived = std::move(onArrived)](Vec2 there, UnitBase*) { arrived(there); }});
}
void Cast::Pierce(std::string_view projectile, float distance, std::function<void(UnitBase&)> onEnter) const {
    BattleController::Shoot(*Source, projectile, Source->AttackShotPos(),
                            {.target = Target.Get(), .aim = TargetPosition, .distance = distance, .onEnter = std::move(onEnter)});
}
void Cast::Area(std::string_view area, Vec2 at, AreaParam param) const { BattleController::SpawnArea(*Source, area, at, std::move(param)); }

void Cast::ShowEffect(std::string_view name, Vec2 at, float range) { EffectManager::Spawn(name, at, {.scale = 2 * range}); }

std::string Cast::SkinEffect(int slot, std::string_view otherwise) const {
    const auto* skin = Source->curSkinId >= 1 ? Table::UnitSkin::Get(Source->curSkinId) : nullptr;
    const std::string& own = skin ? (slot == 1 ? skin->SkillSlot1 : skin->SkillSlot2) : std::string();
    return std::string(own.empty() ? otherwise : std::string_view(own));
}

float Cast::Ab(int index) const { return Source->GetAbilityValue(index); }

// ---- the classes -----------------------------------------------------------------------------------------------------------

namespace {

std::unordered_map<std::string_view, skill::Make>& Classes() {
    static std::unordered_map<std::string_view, skill::Make> all;
    return all;
}
const Table::Skill* settingUp = nullptr;

struct Skills { std::unordered_map<int, std::unique_ptr<SkillSequence>> byRow; };

}  // namespace

skill::Registration::Registration(std::string_view name, Make make) { Classes()[name] = make; }

SkillSequence::SkillSequence() : Row(*settingUp) {}

float SkillSequence::Mul(size_t index) const { return static_cast<float>(RoundHalfEven(static_cast<double>(Val(index) * 0.01f), 3)); }

bool SkillSequence::Condition(const Cast& cast) const { return Row.Chance <= 0 || cast.Random->NextPercentage() <= GetChance(cast); }
float SkillSequence::GetChance(const Cast& cast) const {
    return cast.Source->Player->Relic().PlusSkillChance + cast.Source->PlusSkillChance + Row.Chance;
}

void SkillSequence::Action(const Cast& cast) {
    cast.Source->Look(cast.TargetPosition);
    OnAction(cast);
    if (!Row.EffectName.empty()) EffectManager::Spawn(Row.EffectName, cast.Position(), {.scale = 2 * (Range() > 0 ? Range() : 1)});
    cast.Sound(Row.SoundName);
}

void SkillSequence::Release(const Cast& cast) { if (InGameController::IsValid()) OnRelease(cast); }

void SkillController::Initialize() {
    Skills made;
    for (const auto& row : Table::Skill::Items()) {
        auto type = Classes().find(row.SkillSpecificName);
        if (type == Classes().end()) throw std::runtime_error(fmt::format("技能路径错误(type) : {} of skill {}", row.SkillSpecificName, row.Id));
        settingUp = &row;
        made.byRow[row.Id] = type->second();
    }
    Service<Skills>() = std::move(made);
}

SkillSequence* SkillController::Find(int skillId) {
    auto& all = Service<Skills>().byRow;
    auto place = all.find(skillId);
    return place == all.end() ? nullptr : place->second.get();
}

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
