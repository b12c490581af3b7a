// Summoning a unit. The local player draws a seed and sends the call; the peer that owns the player validates, pays,
// rolls and spawns.
#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Data/Well512.h"
#include "Engine/Device.h"
#include "Framework/GameLog.h"
#include "Framework/SoundController.h"
#include "OutGame/SettingController.h"

namespace {

constexpr GameLog Logger{"Rpc_Spawn"};

// A negative seed encodes a unit id.
const Table::PlayerUnit* Named(int seed) { return Table::PlayerUnit::Get(UnitSpawnHelper::Offset(~seed, 1)); }

// With the matching daily luck, a summon may add an extra common unit.
Task<> SpawnBonus(Ref<NetPlayer> player, int seed) {
    // Shifts the seed so that this roll does not repeat the number already used for the summoned
    // unit.
    constexpr int BonusRoll = 1234;
    seed = UnitSpawnHelper::Offset(seed, BonusRoll);
    float chance = player->SpawnBonusUnitPercentage();
    // Room is tested again because the summon just before may have taken the last place.
    if (chance <= 0 || player->IsFull() || Well512(seed).NextPercentage() > chance) co_return;
    Logger.Log("spawn grade");
    co_await UnitSpawnHelper::SpawnGrade(*player, EUnitGradeType::Common, seed);
}

}  // namespace

// The checks here give quick feedback; Spawn repeats them on the owning peer, whose answer counts.
// The seed sent is never negative, since negative ones are reserved for naming a unit.
void InGameController::SpawnPlayerUnit() {
    NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!player) return;
    bool poor = player->Point < static_cast<float>(player->GetSpawnCost());
    if (poor) Screens().PlayNotEnouphPoint(EPointType::Point);
    if (poor || player->CheckFull()) {
        if (Screens().Watched()) SoundController::Play("ingame_summon_unable_vox{0}", 1, 4);
        return;
    }
    if (Screens().Watched() && !SettingController::Kept().IsIgnoreVibe.Get()) Service<Device>().Vibrate(Vibration::Pop);
    Rpc_Spawn(player->UserId, Well512(UnitSpawnHelper::NewSeed()).Next(0, std::numeric_limits<int>::max()));
}

void InGameController::Spawn(const Caller& caller, std::string userId, int seed) {
    NetPlayer* player = PlayerContainer::Actor(caller, userId);
    if (!player) return;
    // Only the computer may pick its unit.
    if (seed < 0 && !(caller.host && player->IsAIPlayer() && Named(seed))) return;
    if (player->IsLocalPlayer() && inSpawn) return Logger.Log("Rpc_Spawn: inSpawn return");
    auto cost = static_cast<float>(player->GetSpawnCost());
    // Points or room may have changed since the call was sent. The cost is taken before the summon
    // starts, so a second call arriving during the wait sees the reduced points.
    if (player->Point < cost || player->CheckFull()) return;
    player->PayPoint(cost);
    ++player->SpawnCount;
    Summon(player, seed).Detach();
}

Task<> InGameController::Summon(Ref<NetPlayer> player, int seed) {
    bool local = player->IsLocalPlayer();
    std::optional<InSpawn> waiting;
    // Lives until the coroutine ends, so it spans the waits below.
    if (local) waiting.emplace(*this);

    const auto& tutorial = TutorialController::Instance().OnTutorialSpawn;
    if (ClientSession::IsTutorial() && tutorial) {
        // Only the local player gets the scripted unit. Others, and a script that returns null,
        // fall back to the roll from the seed.
        const Table::PlayerUnit* given = local ? tutorial() : nullptr;
        Logger.Log("spawn in tutorial: {}", given ? std::to_string(given->Id) : "random");
        if (given)
            co_await UnitSpawnHelper::SpawnPlayer(*player, given->Id);
        else
            co_await UnitSpawnHelper::Spawn(*player, seed);
    } else if (seed < 0) {
        // Spawn has already made sure that a negative seed names an existing row. For seed -205
        // the decoding is ~(-205) + 1 = 204 + 1 = 205.
        UnitSpawnHelper::SpawnLottoNotice(*player, *Named(seed));
        co_await UnitSpawnHelper::SpawnPlayer(*player, Named(seed)->Id);
    } else {
        Logger.Log("spawn normal");
        // The bonus waits for the main unit, so it sees the board with that unit on it.
        co_await UnitSpawnHelper::Spawn(*player, seed);
        co_await SpawnBonus(player, seed);
    }
    Screens().Refresh();
}
