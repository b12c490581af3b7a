// The summon: the acting player's peer tests and draws a seed, every peer tests again and counts, and the peer that owns the
// player rolls and spawns.
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Session/ClientSession.h"
#include "Data/Well512.h"
#include "Engine/Random.h"
#include "Framework/SoundController.h"

void InGameController::SpawnPlayerUnit() {
    NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!player) return;
    bool poor = player->Point < static_cast<float>(player->GetSpawnCost());
    if (poor) Screens().PlayNotEnouphPoint(EPointType::Point);
    if (!poor && !player->CheckFull()) {
        int seed = Well512(Service<Random>().Range(0, std::numeric_limits<int>::max())).Next(0, std::numeric_limits<int>::max());
        Rpc_Spawn(player->UserId, seed);
    } else if (Screens().Watched()) {
        SoundController::Play("ingame_summon_unable_vox{0}", 1, 4);
    }
}

void InGameController::Spawn(const Caller& caller, std::string userId, int seed) {
    NetPlayer* player = Controllers::GetOrNew<PlayerContainer>().GetNetPlayer(userId);
    if (!player || !caller.MayActFor(userId)) return;
    if (seed < 0 && (!caller.host || (player->IsMine() && !player->IsAIPlayer()))) return;  // only the computer names its units
    bool local = player->IsLocalPlayer();
    if (local && inSpawn) return;
    auto cost = static_cast<float>(player->GetSpawnCost());
    if (player->Point < cost || player->CheckFull()) return;
    player->PayPoint(cost);
    ++player->SpawnCount;
    if (!player->IsMine()) return Screens().Refresh();

    auto spawn = [this, player = Ref(*player), local, seed]() -> Task<> {
        struct Flag {  // however it ends, he can summon again
            bool* flag;
            ~Flag() { if (flag) *flag = false; }
        } busy{local ? &inSpawn : nullptr};
        if (local) inSpawn = true;
        const auto& tutorial = TutorialController::Instance();
        const Table::PlayerUnit* given = local && ClientSession::IsTutorial() && tutorial.OnTutorialSpawn ? tutorial.OnTutorialSpawn() : nullptr;
        if (given) {
            co_await UnitSpawnHelper::SpawnPlayer(*player, given->Id);
        } else if (seed < 0) {
            const auto* row = Table::PlayerUnit::Get(-seed);
            if (!row) co_return;
            UnitSpawnHelper::SpawnLottoNotice(*player, *row);
            co_await UnitSpawnHelper::SpawnPlayer(*player, row->Id);
        } else {
            co_await UnitSpawnHelper::Spawn(*player, seed);
            auto more = static_cast<int>(static_cast<uint32_t>(seed) + 1234);
            float chance = player ? player->SpawnBonusUnitPercentage() : 0;
            if (chance > 0 && !player->IsFull() && Well512(more).NextPercentage() <= chance) {
                co_await UnitSpawnHelper::SpawnGrade(*player, EUnitGradeType::Common, more);
            }
        }
        Screens().Refresh();
    };
    Start(*this, std::move(spawn)).Detach();
}
