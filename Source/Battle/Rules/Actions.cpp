// The replicated calls for player actions (gamble, combine, buy, challenge) and for messages between players. The peer
// that owns the player validates, pays and rolls.
#include <regex>

#include "Battle/ClientSession.h"
#include "Battle/Field/Board.h"
#include "Battle/Rules/BanWordController.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Missions.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/RealtimeSettings.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/UnitTexts.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Data/Well512.h"
#include "Engine/Device.h"
#include "Engine/Log.h"
#include "Engine/Utf8.h"
#include "Framework/Settings.h"
#include "OutGame/SettingController.h"

using Table::GameConfig;

// ---- gamble ---------------------------------------------------------------------------------------------------------

void InGameController::GamblingSpawn(EUnitGradeType grade) {
    // Checks the points only to show the message at once and spare a useless call. The overload
    // that receives the call checks them again, along with the wave and the room.
    NetPlayer* player = PlayerContainer::LocalPlayer();
    auto gamble = player ? player->GetGamblingSpawn(grade) : std::nullopt;
    if (!gamble) return;
    if (player->SpecialPoint < static_cast<float>(gamble->Cost))
        Screens().PlayNotEnouphPoint(EPointType::SpecialPoint);
    else
        Rpc_GamblingSpawn(player->UserId, grade, UnitSpawnHelper::NewSeed());
}

void InGameController::GamblingSpawn(const Caller& caller, std::string userId, EUnitGradeType grade, int seed) {
    NetPlayer* player = PlayerContainer::Actor(caller, userId);
    auto gamble = player ? player->GetGamblingSpawn(grade) : std::nullopt;
    // While an earlier gamble still waits for its result, inSpawn turns this one away.
    if (!gamble || inSpawn || WaveController::Instance()->Wave < gamble->UnlockWave) return;
    auto cost = static_cast<float>(gamble->Cost);
    // All refusals come before the payment, so a rejected gamble costs nothing.
    if (player->SpecialPoint < cost || player->CheckFull()) return;
    player->PaySpecialPoint(cost);
    Gamble(player, grade, seed).Detach();
}

Task<> InGameController::Gamble(Ref<NetPlayer> player, EUnitGradeType grade, int seed) {
    // A copy of the settings, so the chance and the cost stay the same across the waits below.
    auto gamble = *player->GetGamblingSpawn(grade);
    {
        // The block ends the guard as soon as the result is settled, before the refund is
        // considered.
        InSpawn waiting(*this);
        if (co_await TryGambling(player, grade, seed, gamble.Percentage, false)) co_return;
    }
    constexpr int RefundRoll = 1000;
    float chance = player->Relic().GamblingFailedSelectPointChance;
    // The offset gives this roll a number of its own. With the plain seed it would repeat the
    // first number of TryGambling(): after a loss at a chance of 60 that number is above 60, so a
    // refund chance of 10 could never succeed.
    if (chance <= 0 || Well512(UnitSpawnHelper::Offset(seed, RefundRoll)).NextPercentage() > chance) co_return;
    player->AddSpecialPoint(static_cast<float>(gamble.Cost));
    if (!player->IsLocalPlayer()) co_return;
    InGameMessage::Show("ingame_message_relic_give_selectpoint", InGameMessage::Gain(gamble.Cost));
}

// Uses the same roll as a paid gamble, but takes no points, ignores the unlock wave and never
// refunds. Any grade other than epic gets the legend chance.
void InGameController::GamblingReward(const Caller& caller, std::string userId, EUnitGradeType grade, int seed) {
    NetPlayer* player = PlayerContainer::Actor(caller, userId);
    if (!player || !player->GetGamblingSpawn(grade)) return;
    const auto& config = GameConfig::Get();
    float chance =
        grade == EUnitGradeType::Epic ? config.GamblingRewardEpicPercentage : config.GamblingRewardLegendPercentage;
    TryGambling(player, grade, seed, chance, true).Detach();
}

// The player keeps the result even if they close the wheel before it stops.
static Task<> Watch(Task<> wheel) {
    // Both handlers end the exception here. If it reached TryGambling(), that would stop at the
    // wait and never get to the spawn.
    try {
        co_await wheel;
    } catch (const Cancelled&) {
    } catch (const std::exception& error) {
        Log::Error("gamble wheel failed: {}", error.what());
    }
}

// Removes one entry, so two owed copies of a unit are settled one by one: taking 7 from 7, 4, 7
// leaves 7, 4. The loop condition tests before it decrements, which makes an empty list and index
// 0 work with an unsigned counter.
static void RemoveLast(auto& list, int value) {
    for (size_t i = list.Size(); i-- > 0;) {
        if (list[i] == value) return list.RemoveAt(i);
    }
}

// Settles the result from the seed before the wheel starts, so the wheel only shows it. The first
// number decides the win and a second one, drawn only after a loss, decides the consolation.
// Returns true for a win alone; after a consolation Gamble() may still refund the cost.
Task<bool> InGameController::TryGambling(Ref<NetPlayer> player, EUnitGradeType grade, int seed, float chance,
                                         bool isReward) {
    Well512 random(seed);
    const auto* unit = RandomExtensions::Random(Table::PlayerUnit::GetSpawnable(grade), seed);
    bool won = random.NextPercentage() <= chance, local = player->IsLocalPlayer();
    const auto& tutorial = TutorialController::Instance().OnTutorialGamblingSpawn;
    if (local && ClientSession::IsTutorial() && tutorial) {
        // The tutorial replaces both the unit and the outcome. If it gives no unit, the roll
        // stands.
        if (auto [given, success] = tutorial(grade); given) std::tie(unit, won) = std::pair(given, success);
    }
    float consolation = player->Relic().PlusGamblingFailedBonus;
    bool hasConsolation = !won && consolation > 0 && random.NextPercentage() <= consolation;
    if (hasConsolation) {
        // One grade lower than the gamble: a lost try for grade 3 gives a unit of grade 2.
        auto lesser = static_cast<EUnitGradeType>(static_cast<int>(grade) - 1);
        unit = RandomExtensions::Random(Table::PlayerUnit::GetSpawnable(lesser), seed);
    }

    // A player who isn't local has no wheel to wait for and goes straight to the spawn.
    if (local) {
        // If the connection is lost while the wheel spins, the player's next owner spawns the unit.
        if (won || hasConsolation) player->OwedUnits.Add(unit->Id);
        co_await Watch(Screens().GambleRolled(grade, won ? unit : nullptr, hasConsolation ? unit : nullptr, isReward));
        // The debt ends with the wheel, because the spawn below now delivers the unit. If the
        // entry stayed, a later owner would spawn it a second time.
        if (won || hasConsolation) RemoveLast(player->OwedUnits, unit->Id);
        bool vibrates = Screens().Watched() && !SettingController::Kept().IsIgnoreVibe.Get();
        if (vibrates && (won || hasConsolation)) Service<Device>().Vibrate(Vibration::Normal);
        if (!won) InGameMessage::Show("ingame_message_gambling_failed", InGameMessage::Bad);
    }
    // After a plain loss the spawn isn't attempted. If the spawn fails, the news is left out, but
    // the gamble is still counted below.
    if ((won || hasConsolation) && co_await UnitSpawnHelper::SpawnWon(*player, *unit)) {
        std::string name = UnitTextExtensions::GetUnitColorNameNoBR(*unit);
        std::string news = LocalizationManager::GetText("ingame_message_gambling_spawn", name);
        if (won)
            InGameMessage::ShowPlayerMessage(*player, news, true);
        else if (local)
            InGameMessage::Show("ingame_message_relic_give_gambleunit", name);
    }
    // Each finished gamble raises the first count, while only a win raises the second, so a
    // consolation counts as a failure. Both are updated before the mission check, which can then
    // include this gamble.
    auto count = [at = static_cast<size_t>(grade)](auto& counts) { counts.Set(at, counts[at] + 1); };
    count(player->GambleCounts);
    if (won) count(player->GambleSuccessCounts);
    Screens().Refresh();
    Mission::CheckMission(EMissionCheckType::Gambling);
    co_return won;
}

// ---- myth units -----------------------------------------------------------------------------------------------------

void InGameController::MythicalSpawn(const Caller& caller, Ref<NetPlayer> who, int unitId) {
    NetPlayer* player = PlayerContainer::Actor(caller, who);
    int place = -1;
    if (!player || !player->TryCanSpawnMyth(unitId, place)) return;
    const Table::MythicalUnit& recipe = *Table::MythicalUnit::Get(unitId);

    auto units = player->Units();  // Consume the units in the target cell first.
    std::ranges::stable_partition(units,
                                  [&](const PlayerUnit* unit) { return unit->CellIndex == place && !unit->IsHunting; });
    std::vector<std::pair<PlayerUnit*, int>> taken;  // Each with the unit count of its cell.
    for (const Table::PlayerUnit* need : recipe.NeedUnits) {
        // Each match is taken out of the list, so a recipe with two imps needs two different
        // units.
        auto found = std::ranges::find_if(
            units, [&](const PlayerUnit* unit) { return unit->UnitId == need->Id && unit->Mine(); });
        // Nothing has been despawned yet, so a missing unit ends the call without any loss.
        if (found == units.end()) return;
        // The count is read before any unit goes. Two units from a stack of three both record 3,
        // whatever the order in which they are removed later.
        taken.emplace_back(*found, (*found)->GetBoardCell()->GetCount());
        units.erase(found);
    }
    std::vector<std::pair<BoardCellObject*, int>> left;
    for (auto [unit, count] : taken) {
        // The cell is fetched while the unit still exists, since the next line removes it.
        left.emplace_back(unit->GetBoardCell(), count);
        UnitSpawnHelper::DespawnPlayer(*unit);
    }
    // The cells are handled only after all the units are gone, and the myth unit is spawned last,
    // when their places have been given up.
    for (auto [cell, count] : left) BoardController::DespawnBoardCell(*cell, count);
    SpawnMyth(player, recipe).Detach();
}

Task<> InGameController::SpawnMyth(Ref<NetPlayer> player, const Table::MythicalUnit& recipe) {
    // A failed spawn is not announced to anyone.
    if (!co_await UnitSpawnHelper::SpawnPlayer(*player, recipe.Id)) co_return;
    Rpc_ShowMythicalSpawn(recipe.Id, player);
    if (player->IsLocalPlayer()) {
        std::string name = UnitTextExtensions::GetUnitColorNameNoBR(*recipe.Unit);
        InGameMessage::ShowPlayerMessage(*player, LocalizationManager::GetText("ingame_message_myth_spawn", name),
                                         true);
    }
    Screens().Refresh();
}

void InGameController::ShowMythicalSpawn(const Caller& caller, int unitId, Ref<NetPlayer> player) {
    const auto* recipe = Table::MythicalUnit::Get(unitId);
    // Ignores an unknown recipe, a player who has gone and a caller who may not act for that
    // player.
    if (recipe && player && caller.MayActFor(player->UserId.Get())) {
        Screens().MythSpawned(*player, *recipe->Unit, 0).Detach();
    }
}

// ---- shop and challenge ---------------------------------------------------------------------------------------------

void InGameController::BuyUnitShopSpawn(const Table::PlayerUnit& unit) {
    NetPlayer* player = PlayerContainer::LocalPlayer();
    if (player && player->SpecialPoint >= static_cast<float>(GameConfig::GetShopCost(unit.Grade))) {
        Rpc_BuyUnitShopSpawn(player, unit.Id);
    }
}

void InGameController::BuyUnitShopSpawn(const Caller& caller, Ref<NetPlayer> who, int tableDataId) {
    NetPlayer* player = PlayerContainer::Actor(caller, who);
    const auto* unit = Table::PlayerUnit::Get(tableDataId);
    auto price = static_cast<float>(unit ? GameConfig::GetShopCost(unit->Grade) : 0);
    // An unknown unit has a price of 0, so the test for a price below 1 refuses it together with
    // any grade whose cost is 0. A full board is refused before the payment.
    if (!player || price < 1 || player->SpecialPoint < price || player->CheckFull()) return;
    player->PaySpecialPoint(price);
    UnitSpawnHelper::SpawnPlayer(*player, tableDataId).Detach();
}

void InGameController::ChallengeMonsterSpawn() {
    NetPlayer* player = PlayerContainer::LocalPlayer();
    if (player && player->CanChallengeBoss()) Rpc_SpawnChallengeMonster(player, player->ChallengeTableDataId);
}

void InGameController::SpawnChallengeMonster(const Caller& caller, Ref<NetPlayer> player, int challengeId) {
    // Unlike the purchases, this runs on the peer that owns the controller, so the caller's right
    // to act for the player is checked separately.
    if (!Mine() || !player || !caller.MayActFor(player->UserId.Get())) return;
    const auto* row = Table::ChallengeMonster::GetByGroupAndId(WaveGroupTable().Id, challengeId);
    // The id must be the player's current challenge, so a late call for an earlier one is dropped.
    if (!row || challengeId != player->ChallengeTableDataId || !player->CanChallengeBoss()) return;
    if (player->HasChallengeBoss()) return;
    CallChallengeBoss(player, *row).Detach();
}

Task<> InGameController::CallChallengeBoss(Ref<NetPlayer> player, const Table::ChallengeMonster& row) {
    // The cast to a reference throws std::bad_cast if the row names a monster that isn't a
    // ChallengeMonster.
    auto setUp = [player, &row](Monster& boss) { dynamic_cast<ChallengeMonster&>(boss).SetUpChallenge(*player, row); };
    auto level = static_cast<float>(row.Level);
    co_await UnitSpawnHelper::SpawnMonster(WaveController::Instance()->Wave, row.MonsterId, level, player->PlayerIndex,
                                           setUp);
    Screens().Refresh();
}

// ---- cheats ---------------------------------------------------------------------------------------------------------

static Task<> RefreshAfter(auto spawning) {
    // Takes the spawn by value, so the coroutine keeps it alive until it has finished.
    co_await spawning;
    Screens().Refresh();
}

void InGameController::SpawnPlayerCheat(const Caller& caller, std::string userId, int unitId) {
    NetPlayer* player = PlayerContainer::Actor(caller, userId);
    if (player && Settings<RealtimeSettings>().allowCheats) {
        RefreshAfter(UnitSpawnHelper::SpawnPlayer(*player, unitId)).Detach();
    }
}

void InGameController::SpawnMonsterCheat(const Caller&, int unitId, int level) {
    constexpr int HighestLevel = 1'000'000;
    const auto* row = Table::Monster::Get(unitId);
    const NetPlayer* local = PlayerContainer::LocalPlayer();
    if (!Settings<RealtimeSettings>().allowCheats || !row || !row->IsWave || !local) return;
    // Clamped while still an integer: -5 becomes 0 and 2,000,000 becomes 1,000,000.
    auto strength = static_cast<float>(std::clamp(level, 0, HighestLevel));
    int wave = WaveController::Instance()->Wave;
    RefreshAfter(UnitSpawnHelper::SpawnMonster(wave, unitId, strength, local->PlayerIndex)).Detach();
}

// ---- messages and notices -------------------------------------------------------------------------------------------

void InGameController::Message(const Caller& caller, std::string message) {
    // The other peer may use colour tags and no other markup.
    static const std::regex OtherTags("<(?!/color>|color=#[0-9a-fA-F]{6,8}>)");
    // Only the opening bracket of a forbidden tag is replaced, so the tag appears as text. Colour
    // tags with six to eight hex digits stay, and the local peer's own messages pass unchanged.
    Screens().Message(caller.local ? message : std::regex_replace(Utf8::Clean(message), OtherTags, "&lt;"));
}

void InGameController::Animation(const Caller&, std::string text, EPointType type, int givePoint) {
    if (!IsEnd && givePoint >= 0) InGameAnimation::ShowClear(Utf8::Clean(text), type, givePoint);
}

Task<> InGameController::Try_Rpc_InGameChat(std::string message) {
    // The converted text replaces the original, so only the checked version can be sent. If
    // nothing is left of it, the message is logged and dropped.
    message = co_await BanWordController::CheckAndConvertBanWord(message);
    if (message.empty())
        Log::Info("审核后的聊天消息为空，不同步");
    else
        Rpc_InGameChat(PlayerContainer::LocalPlayer(), message);
}

void InGameController::Chat(const Caller& caller, Ref<NetPlayer> player, std::string message) {
    if (player && caller.MayActFor(player->UserId.Get())) Screens().Chat(*player, Utf8::Clean(message));
}

void InGameController::NoticeLottoSpawn(const Caller& caller, Ref<NetPlayer> player, EUnitGradeType grade,
                                        float percentage) {
    // The range test is written as a negation so that NaN is refused too: both of its comparisons
    // are false for NaN.
    if (!player || !caller.MayActFor(player->UserId.Get()) || !(percentage >= 0 && percentage <= 100)) return;
    if (grade != EUnitGradeType::Epic && grade != EUnitGradeType::Legend) return;
    if (ClientSession::IsTutorialB() && !player->IsLocalPlayer()) return;
    auto banner = [=]() -> Task<> {
        // The banner may have to wait its turn, so the reference is checked again when it starts.
        if (player) co_await Screens().LuckySpawned(*player, grade, percentage);
    };
    InGameAnimation::Show(banner, PopupPriority::LottoSpawn);
}

void InGameController::NoticeMissionClear(const Caller& caller, Ref<NetPlayer> player, int missionTableId, int point,
                                          int specialPoint, int plusSpecialPoint) {
    const auto* mission = Table::Mission::Get(missionTableId);
    if (!mission || !player || !player->IsLocalPlayer() || !caller.MayActFor(player->UserId.Get())) return;
    auto show = [&](EPointType type, int count, PopupPriority priority) {
        if (count <= 0 || plusSpecialPoint < 0) return;
        // Captures by value, because the popup may run after this function has returned and its
        // parameters are gone.
        InGameAnimation::Show([=] { return Screens().MissionCleared(*mission, type, count, plusSpecialPoint); },
                              priority);
    };
    // The two amounts make separate popups: 0 points and 5 special points show only the second. A
    // negative bonus suppresses both.
    show(EPointType::Point, point, PopupPriority::OtherMissionClear);
    show(EPointType::SpecialPoint, specialPoint, PopupPriority::MissionClear);
}

void InGameController::NoticeDungeonReward(const Caller& caller, Ref<NetPlayer> player, int point, int specialPoint,
                                           int plusSpecialPoint) {
    if (!player || !player->IsLocalPlayer() || !caller.MayActFor(player->UserId.Get())) return;
    auto show = [&](EPointType type, int count, int plus, PopupPriority priority) {
        if (count <= 0 || plus < 0) return;
        InGameAnimation::Show([=] { return Screens().DungeonRewarded(type, count, plus); }, priority);
    };
    // The bonus belongs to the special points alone, so a negative one suppresses only the second
    // popup.
    show(EPointType::Point, point, 0, PopupPriority::NoticePoint);
    show(EPointType::SpecialPoint, specialPoint, plusSpecialPoint, PopupPriority::NoticeSpecialPoint);
}
