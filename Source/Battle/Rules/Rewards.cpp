/*
 * Pays out what a challenge row promises. Special points are paid at once by GiveReward, while
 * GiveUnit draws a unit or lets the player choose one, which means waiting for a screen. Whatever
 * was checked before that wait is checked again after it, and if the board has no room the row's
 * substitute points are paid instead.
 */
#include "Battle/Rules/Rewards.h"

#include "Battle/Field/Board.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Units/UnitTexts.h"
#include "Data/ShortTexts.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Monsters.h"
#include "Data/Well512.h"
#include "Engine/Numbers.h"
#include "Framework/Extensions.h"

namespace {

constexpr Color Refund{1, 0.92156863f, 0.015686275f, 1};

void GivePointsInstead(NetPlayer& player, const Table::ChallengeMonster& row) {
    player.AddSpecialPoint(static_cast<float>(row.ElseSpecialPoint));
    std::string gain = InGameMessage::Gain(row.ElseSpecialPoint);
    Screens().Message(ToColorText(LocalizationManager::GetText("ingame_message_reward_full", gain), Refund.Html()));
}

Task<const Table::PlayerUnit*> Choose(Ref<NetPlayer> player, EUnitGradeType grade, int seed) {
    auto cost = static_cast<float>(Table::GameConfig::Get().SelectUnitRerollCost);
    // The generator lives inside the lambda, so each reroll takes the next number from the same
    // seed and gets a new shuffle. Grades with fewer than three units offer what they have.
    auto draw = [grade, random = Well512(seed)]() mutable {
        auto units = RandomExtensions::Shuffle(Table::PlayerUnit::GetSpawnable(grade), random.Next());
        units.resize(std::min<size_t>(units.size(), 3));
        return units;
    };
    for (auto units = draw();;) {
        int index = co_await Screens().SelectUnit(units);
        if (!player) co_return nullptr;
        // A negative index asks for a reroll. An index past the end gives null, which the caller
        // takes as no unit.
        if (index >= 0) co_return index < std::ssize(units) ? units[static_cast<size_t>(index)] : nullptr;
        // Without enough points the same units are shown again and nothing is charged.
        if (player->Point < cost) continue;
        player->PayPoint(cost);
        units = draw();
    }
}

// A row without parameters counts as 0. The number is a grade for unit rewards and an amount for
// special points.
int Parameter(const Table::ChallengeMonster& row) {
    return row.Parameters.empty() ? 0 : ToWhole<int>(row.Parameters[0]);
}

}  // namespace

Task<> ChallengeReawrdController::GiveUnit(Ref<NetPlayer> player, const Table::ChallengeMonster& row) {
    auto grade = static_cast<EUnitGradeType>(Parameter(row));
    auto pool = Table::PlayerUnit::GetSpawnable(grade);
    if (pool.empty() || player->CheckFull()) co_return GivePointsInstead(*player, row);
    int seed = UnitSpawnHelper::NewSeed();
    // For a unit to be chosen this draw is only a placeholder; the player's choice replaces it.
    const auto* unit = RandomExtensions::Random(pool, seed);
    if (row.RewardType == EChallengeReward::SelectUnit)
        unit = co_await Choose(player, grade, seed);
    else
        co_await Screens().RandomUnitDrawn(*unit);
    if (!unit || !player) co_return;
    // The board filled up meanwhile.
    if (!player->Board()->GetUnitCell(unit->Id)) co_return GivePointsInstead(*player, row);

    // Not awaited, so the message appears without waiting for the unit to be made.
    UnitSpawnHelper::SpawnPlayer(*player, unit->Id).Detach();
    std::string name = UnitTextExtensions::GetUnitColorNameNoBR(*unit);
    InGameMessage::ShowPlayerMessage(*player, LocalizationManager::GetText("ingame_message_challenge_unit", name),
                                     true);
}

void ChallengeReawrdController::GiveReward(const Table::ChallengeMonster& row, Vec2 position) {
    if (row.RewardType != EChallengeReward::SpecialPoint) return;
    auto points = static_cast<float>(Parameter(row));
    PlayerContainer::AddSpecialPoint(points);
    InGameMessage::Show("ingame_message_challenge_success", InGameMessage::Gain(Parameter(row)));
    Screens().ShowGain(position, EPointType::SpecialPoint, points);
    Screens().PlayPlusCoinEffect(points);
}
