/*
 * Turns the relics a player owns into battle numbers. One lookup does the reading: it takes a
 * parameter from a relic's table row at the level the player holds, or 0 if the relic is not
 * owned. The record's constructor runs that lookup for its named bonuses and stores the results,
 * so they reflect the relics held at that moment. The per-unit getters store nothing; they go
 * through the relics of one status type on each call and add up those that fit the unit.
 */
#include "Battle/Rules/Relics.h"

#include "Battle/Rules/NetPlayer.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Collection.h"
#include "Engine/Numbers.h"

// The row is looked up only for an owned relic, so a non-null row also proves that the level can
// be read. An unowned relic and an id without a row both end in 0.
float RelicController::GetValue(int relicId, const NetPlayer& player, int position) {
    auto owned = player.RelicMap.Find(relicId);
    const Table::Relic* row = owned ? Table::Relic::Get(relicId) : nullptr;
    return row ? row->GetParam(position, owned->Level) : 0;
}
float RelicController::GetPercentage(int relicId, const NetPlayer& player, int position) {
    return GetValue(relicId, player, position) * 0.01f;
}
// Rounds instead of cutting off, so a count stored as 2.9999 in floating point still comes out as
// 3.
int RelicController::GetNumber(int relicId, const NetPlayer& player, int position) {
    return RoundToInt(GetValue(relicId, player, position));
}

namespace {

// Table values are in percent, so two fitting relics worth 10 and 5 give (10 + 5) * 0.01 = 0.15.
// Relics that the player lacks add 0 and need no check here.
float Sum(const NetPlayer& player, const PlayerUnit& unit, ERelicStatusType status) {
    const Table::PlayerUnit& kind = unit.TableData();
    float sum = 0;
    for (const Table::Relic* relic : Table::Relic::OfStatus(status)) {
        // None in a relic's row means no restriction. The three conditions must hold together: a
        // relic with only its race set fits units of that race with whatever attack type and
        // grade.
        bool meant = (relic->AttackType == EUnitAttackType::None || relic->AttackType == kind.AttackType) &&
                     (relic->RaceType == ERaceType::None || relic->RaceType == kind.RaceType) &&
                     (relic->UnitGradeType == EUnitGradeType::None || relic->UnitGradeType == kind.Grade);
        if (meant) sum += RelicController::GetValue(relic->Id, player);
    }
    return sum * 0.01f;
}

}  // namespace

PlayerRelicStatus::PlayerRelicStatus(const NetPlayer& player) {
    auto value = [&](int id) { return RelicController::GetValue(id, player); };
    auto part = [&](int id) { return RelicController::GetPercentage(id, player); };
    auto factor = [&](int id) { return 1 + part(id); };
    auto whole = [&](int id) { return RelicController::GetNumber(id, player); };

    PlusAttackDamagePercentage = part(10001);
    PlusAttackSpeedPercentage = part(10002);
    PlusStunDurationPercentage = factor(10003);
    PlusBossDamagePercentage = factor(10004);
    PlusSkillDamagePercentage = factor(10005);
    PlusGlobalSlowValue = value(10006);
    PlusGlobalDefenseValue = value(10007);
    PlusPhysicalDamagePercentage = factor(10008);
    PlusMagicalDamagePercentage = factor(10009);
    PlusStartPoint = value(10010);
    PlusDeadCount = whole(10011);
    PlusRoundPoint = value(10012);
    PlusStuningAdditionalDamagePercentage = factor(10013);
    // Kept in the table's own scale, unlike the bonus for rare units below, which is a fraction.
    PlusSpecialSpawnEpicPercentage = value(10014);
    PlusSellBonusPercentage = value(10015);
    PlusKillPoint = value(10016);
    PlusSkillChance = value(10017);
    PlusSpawnRarePercentage = part(10018);
    PlusMoveSpeedParcentage = part(10019);
    PlusCriticalPercentage = part(10020);
    Plus10RoundSpecialPoint = value(10021);
    PlusMissionClearSpecialPoint = value(10022);
    PlusSpecialSpawnLegendPercentage = value(10023);
    SpPaybackPercentage = part(10024);
    MagicalCriticalDamagePercentage = part(10025);
    PlusCriticalGivePointPercentage = part(10026);
    PlusInterestPercentage = part(10027);
    PlusPointDamagePercentage = part(10028);
    PlusPopulationCount = whole(10030);
    GamblingFailedSelectPointChance = value(10031);
}

float RelicController::GetAttackDamage(const NetPlayer& p, const PlayerUnit& u) {
    return Sum(p, u, ERelicStatusType::AttackDamage);
}
float RelicController::GetAttackSpeed(const NetPlayer& p, const PlayerUnit& u) {
    return Sum(p, u, ERelicStatusType::AttackSpeed);
}
float RelicController::GetSkillDamage(const NetPlayer& p, const PlayerUnit& u) {
    return Sum(p, u, ERelicStatusType::SkillDamage);
}
float RelicController::GetStun(const NetPlayer& p, const PlayerUnit& u) { return Sum(p, u, ERelicStatusType::Stun); }
float RelicController::GetSlow(const NetPlayer& p, const PlayerUnit& u) { return Sum(p, u, ERelicStatusType::Slow); }
float RelicController::GetDefense(const NetPlayer& p, const PlayerUnit& u) {
    return Sum(p, u, ERelicStatusType::Defense);
}
float RelicController::GetBuff(const NetPlayer& p, const PlayerUnit& u) { return Sum(p, u, ERelicStatusType::Buff); }
