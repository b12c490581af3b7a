// The summon: the player before the screen asks and draws a seed, and the peer that owns him tests, pays, rolls and spawns.
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Session/ClientSession.h"
#include "Data/Well512.h"
#include "Engine/Device.h"
#include "Framework/SoundController.h"
#include "OutGame/SettingController.h"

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
    if (!player || (seed < 0 && !player->IsAIPlayer())) return;  // only the computer names its units
    if (player->IsLocalPlayer() && inSpawn) return;
    auto cost = static_cast<float>(player->GetSpawnCost());
    if (player->Point < cost || player->CheckFull()) return;
    player->PayPoint(cost);
    ++player->SpawnCount;
    Summon(player, seed).Detach();
}

Task<> InGameController::Summon(Ref<NetPlayer> player, int seed) {
    bool local = player->IsLocalPlayer();
    if (local) inSpawn = true;
    std::shared_ptr<void> over(nullptr, [this, local](void*) { if (local) inSpawn = false; });  // however it ends

    const auto& lesson = TutorialController::Instance().OnTutorialSpawn;
    const Table::PlayerUnit* given = local && ClientSession::IsTutorial() && lesson ? lesson() : nullptr;
    if (!given && seed < 0) {
        given = Table::PlayerUnit::Get(static_cast<int>(-int64_t{seed}));
        if (!given) co_return;
        UnitSpawnHelper::SpawnLottoNotice(*player, *given);
    }
    if (given) {
        co_await UnitSpawnHelper::SpawnPlayer(*player, given->Id);
    } else {
        co_await UnitSpawnHelper::Spawn(*player, seed);
        auto more = static_cast<int>(static_cast<uint32_t>(seed) + 1234);
        float chance = player->SpawnBonusUnitPercentage();
        if (chance > 0 && !player->IsFull() && Well512(more).NextPercentage() <= chance) {
            co_await UnitSpawnHelper::SpawnGrade(*player, EUnitGradeType::Common, more);
        }
    }
    Screens().Refresh();
}
