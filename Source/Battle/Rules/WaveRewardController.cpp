#include "Battle/Rules/WaveRewardController.h"

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Session/ClientSession.h"
#include "Data/Tables/Waves.h"
#include "Data/Well512.h"

const Table::WaveReward& WaveRewardController::TableData() const {
    const auto* row = Table::WaveReward::Get(TableDataId);
    return row ? *row : *Table::WaveReward::Get(10);
}

std::vector<const Table::PlayerUnit*> WaveRewardController::MakeSelectUnitPool(const NetPlayer& player) const {
    auto units = RandomExtensions::Shuffle(Table::PlayerUnit::GetSpawnable(TableData().SelectUnitGrade), Seed + player.PlayerIndex);
    units.resize(std::min(units.size(), static_cast<size_t>(TableData().Count)));
    return units;
}

bool WaveRewardController::CanReward(int wave) const { return !IsOpen && !ClientSession::IsTutorial() && Table::WaveReward::Get(wave); }

void WaveRewardController::Started(const Caller& caller, int wave) {
    TableDataId = wave;  // on every peer: the choice is shown at once
    Seed = caller.tick;
    IsOpen = true;
    for (NetPlayer* player : Controllers::GetOrNew<PlayerContainer>().GetNetPlayers()) {
        if (!player->IsMine()) continue;
        player->IsSelectedWaveReward = player->IsFull();
        if (player->IsFull()) player->AddSpecialPoint(static_cast<float>(TableData().Refund));
        if (!player->IsLocalPlayer()) continue;
        if (player->IsFull()) InGameMessage::Show("ingame_message_reward_full", InGameMessage::Gain(TableData().Refund));
        else Screens().OfferWaveReward(*player, TableData(), MakeSelectUnitPool(*player));
    }
}

NetPlayer* WaveRewardController::Chooser(const Caller& caller, const Ref<NetPlayer>& who) const {
    NetPlayer* player = PlayerContainer::Actor(caller, who);
    return player && TableDataId > 0 && !player->IsSelectedWaveReward ? player : nullptr;
}

void WaveRewardController::SelectUnit(const Caller& caller, Ref<NetPlayer> who, int index) {
    NetPlayer* player = Chooser(caller, who);
    if (!player) return;
    auto pool = MakeSelectUnitPool(*player);
    if (index < 0 || index >= std::ssize(pool)) return;
    player->IsSelectedWaveReward = true;
    UnitSpawnHelper::SpawnPlayer(*player, pool[static_cast<size_t>(index)]->Id).Detach();
}

void WaveRewardController::SelectGamble(const Caller& caller, Ref<NetPlayer> who) {
    NetPlayer* player = Chooser(caller, who);
    if (!player || !TableData().IsGamble()) return;
    player->IsSelectedWaveReward = true;
    InGameController::Instance()->Rpc_GamblingReward(player->UserId, TableData().GambleGrade, Seed + player->PlayerIndex);
}

void WaveRewardController::SelectExpired() {
    for (NetPlayer* player : Controllers::GetOrNew<PlayerContainer>().GetNetPlayers()) {
        if (player->IsSelectedWaveReward) continue;
        int index = Well512(UnitSpawnHelper::NewSeed()).Next(0, static_cast<int>(MakeSelectUnitPool(*player).size()));
        if (index == 2 && TableData().IsGamble()) Rpc_SelectGamble(Ref(*player));
        else Rpc_SelectUnitReward(Ref(*player), index);
    }
    IsOpen = false;
}

void WaveRewardController::Frame() { if (IsOpen) Screens().RefreshWaveReward(WaveController::Instance()->GetRemainTime()); }
