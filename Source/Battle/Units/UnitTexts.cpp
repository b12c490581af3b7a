/*
 * Builds markup strings from table rows by replacing the placeholders of a localized template with
 * coloured values. A unit's skill text starts in GetSkillDescription, which gathers ability and
 * relic bonuses in a map by parameter type; GetDescription then fills the template and has
 * GetParamText format each value beside its bonus. Nothing is kept between calls, but the order of
 * replacements counts, because later ones also search what earlier ones inserted.
 */
#include "Battle/Units/UnitTexts.h"

#include "Battle/Rules/NetPlayer.h"
#include "Battle/Rules/Relics.h"
#include "Data/ShortTexts.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Skills.h"
#include "Engine/Format.h"
#include "Framework/LocalizationManager.h"

namespace {

constexpr std::string_view ValueColor = "FFAB41", BonusColor = "59EE35", StunColor = "CF6ED2";  // Skills.
constexpr std::string_view LearntColor = "FFB44F", LinkColor = "FFDF34";                        // Abilities.
constexpr std::string_view MostColor = "DB570A", GrowthColor = "27981B";                        // Relics.

std::string Localized(std::string_view key) { return LocalizationManager::GetText(key); }

// The search goes on behind the inserted text, so a replacement may contain what it replaces: a
// "+" wrapped in a colour tag is not found again. An empty search text would match everywhere,
// hence the early return.
void Replace(std::string& text, std::string_view what, std::string_view by) {
    if (what.empty()) return;
    for (size_t at = 0; (at = text.find(what, at)) != std::string::npos; at += by.size())
        text.replace(at, what.size(), by);
}

// Adds up the last value of each ability that GetAbilities returns for this type and level. A unit
// without abilities, or an ability without values, counts as 0.
float SumOfLast(const Table::PlayerUnit& unit, EAbilityType type, int level) {
    float sum = 0;
    if (unit.Ability)
        for (const auto* ability : unit.Ability->GetAbilities(type, level))
            sum += ability->Values.empty() ? 0 : ability->Values.back();
    return sum;
}

}  // namespace

// ---- units ----------------------------------------------------------------------------------------------------------

std::string UnitTextExtensions::GetColorFormat(EUnitGradeType grade) {
    return ToColorText("{0}", Table::GameConfig::Get().GradeColors.at(static_cast<size_t>(grade)) + "FF");
}

std::string UnitTextExtensions::GetUnitColorName(const Table::PlayerUnit& unit) {
    return Format(GetColorFormat(unit.Grade), Localized(unit.Name));
}

std::string UnitTextExtensions::GetUnitColorNameNoBR(const Table::PlayerUnit& unit) {
    std::string name = GetUnitColorName(unit);
    Replace(name, "<br>", "");
    return name;
}

std::string UnitTextExtensions::GetSkillDescription(const Table::PlayerUnit& unit, const Table::Skill& skill, int level,
                                                    const NetPlayer* owner, SkillBonus plus) {
    if (unit.Ability) {
        for (const auto* ability : unit.Ability->GetAbilities(EAbilityType::SkillUpgrade, level)) {
            // An upgrade holds a skill id, a parameter index and an amount: 12, 1, 30 adds 30 to
            // the type of the second parameter of skill 12. An index past the parameters is booked
            // under None instead of reading out of bounds.
            if (ability->Values.size() < 3 || ability->Values[0] != static_cast<float>(skill.Id)) continue;
            auto place = static_cast<size_t>(ability->Values[1]);
            plus[place < skill.Parameters.size() ? skill.Parameters[place].Type : ESkillParamType::None] +=
                ability->Values[2];
        }
    }
    float skills = 0, kind = 0, stuns = 0;
    if (owner) {
        const PlayerRelicStatus& relic = owner->Relic();
        // Relic factors are multipliers, so 1.2 becomes a share of 0.2; 0 or less gives no bonus.
        auto more = [](float factor) { return factor > 0 ? factor - 1 : 0; };
        skills = more(relic.PlusSkillDamagePercentage);
        kind = more(skill.DamageType == Table::EDamageType::Physical ? relic.PlusPhysicalDamagePercentage
                                                                     : relic.PlusMagicalDamagePercentage);
        stuns = more(relic.PlusStunDurationPercentage);
    }
    auto learnt = [&](EAbilityType type) { return SumOfLast(unit, type, level); };
    // Shares are added, not multiplied together: a damage of 200 with 0.2 for skills, 10 learnt
    // and 0.1 for its damage type gives 200 * (0.2 + 0.1 + 0.1) = 80.
    auto bonus = [&](ESkillParamType type, float value) -> float {
        switch (type) {
            case ESkillParamType::Damage:
            case ESkillParamType::SubDamage:
                return skill.IsSkill ? value * (skills + 0.01f * learnt(EAbilityType::SkillDamage) + kind) : 0;
            case ESkillParamType::Stun: return value * (stuns + 0.01f * learnt(EAbilityType::Stun));
            case ESkillParamType::Slow: return value * learnt(EAbilityType::Slow) * 0.01f;
            case ESkillParamType::Defense: return value * learnt(EAbilityType::Defense) * 0.01f;
            // Learnt chance is added as plain points, not as a percentage of the value.
            case ESkillParamType::Chance: return learnt(EAbilityType::SkillChance);
            case ESkillParamType::SpRegen: return value * learnt(EAbilityType::RegenSp) * 0.01f;
            default: return 0;
        }
    };
    auto add = [&](ESkillParamType type, float value) {
        if (float more = bonus(type, value); more != 0) plus[type] += more;
    };
    for (const auto& parameter : skill.Parameters) add(parameter.Type, parameter.Value);
    add(ESkillParamType::Chance, skill.Chance);
    // A skill without a chance of its own gets none from the relics.
    if (owner && skill.Chance > 0) plus[ESkillParamType::Chance] += owner->Relic().PlusSkillChance;
    return SkillTextExtensions::GetDescription(skill, plus);
}

// ---- skills ---------------------------------------------------------------------------------------------------------

std::string SkillTextExtensions::GetDescription(const Table::Skill& skill, const SkillBonus& plus) {
    std::string text = Localized(skill.Description);
    auto filled = [&](ESkillParamType type, float value) {
        auto more = plus.find(type);
        return ToColorText(GetParamText(skill, type, value, more == plus.end() ? 0 : more->second), ValueColor);
    };
    for (size_t i = 0; i < skill.Parameters.size(); ++i) {
        const auto& [type, value] = skill.Parameters[i];
        std::string shown = filled(type, value);
        Replace(text, fmt::format("{{{}}}", i), shown);
        // A template may refer to a parameter by index, as in {0}, or by the name of its type. Of
        // two parameters with the same type, the first fills the named placeholder and leaves none
        // for the second.
        Replace(text, fmt::format("{{{}}}", EnumName(type)), shown);
    }
    Replace(text, "{Chance}", filled(ESkillParamType::Chance, skill.Chance));
    Replace(text, "{Cooltime}", ToColorText(Format("{0}", skill.Cooltime) + Localized("seconds"), ValueColor));
    // Comes last so that the word is also coloured in text inserted above.
    std::string stun = Localized("status_Stun");
    Replace(text, stun, ToColorText(stun, StunColor));
    return text;
}

std::string SkillTextExtensions::GetParamText(const Table::Skill& skill, ESkillParamType type, float value,
                                              float bonus) {
    std::string seconds = Localized("seconds");
    // The last argument is itself a format string for the bonus, which is rounded to at most two
    // decimals. If the localized unit is "s", a stun of 2 with a bonus of 0.5 reads 2s(+0.5s);
    // with a bonus of 0 or less it reads 2s.
    auto text = [&](std::string_view before, std::string_view unit, std::string_view more) {
        std::string shown = Format("{0}{1}{2}", before, value, unit);
        return bonus > 0 ? shown + ToColorText(Format(more, Format("{0:0.##}", bonus)), BonusColor) : shown;
    };
    switch (type) {
        case ESkillParamType::Damage:
        case ESkillParamType::SubDamage: {
            std::string kind =
                Localized(skill.DamageType == Table::EDamageType::Physical ? "damage_Physical" : "damage_Magical");
            return bonus > 0 ? Format("{0:0.#}(+{1:0.#})% {2}", value, bonus, kind)
                             : Format("{0:0.#}% {1}", value, kind);
        }
        case ESkillParamType::AttackDamage:
        case ESkillParamType::AttackSpeed:
        case ESkillParamType::Chance:
        case ESkillParamType::Critical:
        // The percent sign follows the bonus so that it covers both numbers, as in 15(+5)%.
        case ESkillParamType::SpRegen: return text("", "", "(+{0})") + "%";
        case ESkillParamType::Stun:
        case ESkillParamType::Duration:
        case ESkillParamType::Interval: return text("", seconds, "(+{0}" + seconds + ")");
        case ESkillParamType::PlusDamage: return text("+", "", "(+{0})");
        case ESkillParamType::Percent: return text("", "%", "(+{0}%)");
        // A positive bonus lowers the cost, hence the minus sign.
        case ESkillParamType::Cost: return text("", "", "(-{0})");
        default: return text("", "", "(+{0})");
    }
}

std::string SkillTextExtensions::GetAbilityText(const Table::PlayerUnitAbility::Ability& ability) {
    std::string text = Localized(ability.Text);
    // The first value is tried as a skill id whatever the ability's type. When no skill is found,
    // {Name} stays in the text.
    const auto* skill = ability.Values.empty() ? nullptr : Table::Skill::Get(static_cast<int>(ability.Values[0]));
    if (skill)
        Replace(text, "{Name}",
                ToColorText(Format("<link={0}><u>[{1}]</u></link>", skill->Id, Localized(skill->Name)), LinkColor));
    if (ability.Type == EAbilityType::SkillUnlock) return text;
    for (size_t i = 0; i < ability.Values.size(); ++i)
        Replace(text, fmt::format("{{{}}}", i), ToColorText(Format("{0}", ability.Values[i]), LearntColor));
    // These passes also search the tags inserted above, so a sign added to this list must not
    // occur in the markup, or it would break the tags.
    for (const std::string& sign : {std::string("-"), std::string("+"), std::string("%"), Localized("status_Stun")})
        Replace(text, sign, ToColorText(sign, LearntColor));
    return text;
}

bool SkillTextExtensions::CanShowParamType(ESkillParamType type) {
    return type != ESkillParamType::Distance && type != ESkillParamType::Interval && type != ESkillParamType::SubDamage;
}

std::vector<ESkillParamType> SkillTextExtensions::GetShowableSkillParamType(const Table::Skill& skill) {
    std::vector<ESkillParamType> types;
    for (const auto& parameter : skill.Parameters) {
        // Keeps the first appearance of each type, in parameter order: Damage, Stun, Damage gives
        // Damage, Stun.
        if (CanShowParamType(parameter.Type) && !std::ranges::count(types, parameter.Type))
            types.push_back(parameter.Type);
    }
    return types;
}

// ---- relics ---------------------------------------------------------------------------------------------------------

std::string RelicTextExtensions::GetDescription(const Table::Relic& relic, int level, bool displayUpgrade) {
    std::string text = Localized(relic.Description);
    bool grows = level < Table::RelicConfig::GetMaxLevel();
    for (size_t i = 0; i < relic.Parameters.size(); ++i) {
        auto shown = [&](std::string_view suffix) {
            std::string value = Format("{0}{1}", relic.GetParam(static_cast<int>(i), level), suffix);
            if (!displayUpgrade) return value;
            if (!grows) return ToColorText(value, MostColor);
            // A relic may list fewer upgrades than parameters; the rest count as 0 and show no
            // growth.
            float more = i < relic.UpgradeParameters.size() ? relic.UpgradeParameters[i] : 0;
            return more > 0 ? value + ToColorText(Format("(+{0}{1})", more, suffix), GrowthColor) : value;
        };
        std::string place = fmt::format("{{{}}}", i);
        // The longer forms go first because the bare placeholder also matches inside them. With a
        // value of 10 and a growth of 2, {0}% becomes 10%(+2%); replacing {0} first would give
        // 10(+2)%.
        Replace(text, "+" + place, shown(""));
        Replace(text, place + "%", shown("%"));
        Replace(text, place, shown(""));
    }
    return text;
}
