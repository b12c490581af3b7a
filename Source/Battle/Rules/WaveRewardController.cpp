/*
 * Runs the wave reward from the host's call to the moment each choice is settled. Started stores
 * the wave, seed and open state, and Offer, repeated in Frame, brings each owned player up to that
 * state: a full player is refunded, a local one is shown the options while the reward is open, and
 * an undecided one is drawn for after it closes. Choices come back as calls to SelectUnit or
 * SelectGamble, where Chooser admits one per player and reward.
 */
#include "Battle/Rules/WaveRewardController.h"

#include "Battle/ClientSession.h"
#include "Battle/Field/Board.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Rules/WaveController.h"
#include "Data/Tables/Waves.h"
#include "Data/Well512.h"

// A TableDataId without a row falls back to row 10, so that row must exist.
const Table::WaveReward& WaveRewardController::TableData() const {
    const auto* row = Table::WaveReward::Get(TableDataId);
    return row ? *row : *Table::WaveReward::Get(10);
}

int WaveRewardController::GetSeed(const NetPlayer& player) const {
    return UnitSpawnHelper::Offset(Seed, player.PlayerIndex);
}

// The order depends on the seed and the table row, so the list can be rebuilt at any time and an
// index sent by a peer still means the same unit.
std::vector<const Table::PlayerUnit*> WaveRewardController::MakeSelectUnitPool(const NetPlayer& player) const {
    auto units =
        RandomExtensions::Shuffle(Table::PlayerUnit::GetSpawnable(TableData().SelectUnitGrade), GetSeed(player));
    // Never grows the list, which would add null pointers: 2 spawnable units with a Count of 3
    // stay 2.
    units.resize(std::min(units.size(), static_cast<size_t>(TableData().Count)));
    return units;
}

bool WaveRewardController::CanReward(int wave) const {
    return !IsOpen && !ClientSession::IsTutorial() && Table::WaveReward::Get(wave);
}

void WaveRewardController::Started(const Caller& caller, int wave) {
    if (!Table::WaveReward::Get(wave)) return;
    TableDataId = wave;  // Set on every peer, so that the choice appears immediately.
    Seed = caller.tick;
    IsOpen = true;
    Offer();
}

// Offers the reward once to each player that this peer owns, including one taken over after a disconnect.
void WaveRewardController::Offer() {
    if (TableDataId == 0 || !InGameController::Instance()->IsStarted) return;
    for (NetPlayer* player : Controllers::GetOrNew<PlayerContainer>().GetNetPlayers()) {
        if (!player->IsMine()) continue;
        // The mark is kept on the player, so repeated calls reset the choice once per reward. The
        // reset must precede Refund, which sets the flag again.
        if (player->OfferedWaveReward != TableDataId) {
            player->OfferedWaveReward = TableDataId;
            player->IsSelectedWaveReward = false;
            if (player->IsFull()) Refund(*player);
        }
        if (player->IsSelectedWaveReward) continue;
        // Tried again on later frames until the player can receive units and the choice has been
        // recorded.
        if (!IsOpen && player->CanReceiveUnits()) Draw(*player);
        if (!IsOpen || !player->IsLocalPlayer() || shownFor == TableDataId) continue;
        shownFor = TableDataId;
        Screens().OfferWaveReward(*player, TableData(), MakeSelectUnitPool(*player));
    }
}

void WaveRewardController::Refund(NetPlayer& player) const {
    player.IsSelectedWaveReward = true;
    player.AddSpecialPoint(static_cast<float>(TableData().Refund));
    if (player.IsLocalPlayer()) {
        InGameMessage::Show("ingame_message_reward_full", InGameMessage::Gain(TableData().Refund));
    }
}

// Null for a second or outdated choice, so a reward can't be paid twice.
NetPlayer* WaveRewardController::Chooser(const Caller& caller, const Ref<NetPlayer>& who) const {
    NetPlayer* player = PlayerContainer::Actor(caller, who);
    bool offered = player && TableDataId > 0 && player->OfferedWaveReward == TableDataId;
    return offered && !player->IsSelectedWaveReward ? player : nullptr;
}

void WaveRewardController::SelectUnit(const Caller& caller, Ref<NetPlayer> who, int index) {
    NetPlayer* player = Chooser(caller, who);
    if (!player) return;
    auto pool = MakeSelectUnitPool(*player);
    if (index < 0 || index >= std::ssize(pool)) return;
    int unitId = pool[static_cast<size_t>(index)]->Id;
    if (!player->Board()->GetUnitCell(unitId)) return Refund(*player);  // The board filled up meanwhile.
    // Set before the spawn, which isn't awaited, so that another call arriving meanwhile is turned
    // down.
    player->IsSelectedWaveReward = true;
    UnitSpawnHelper::SpawnPlayer(*player, unitId).Detach();
}

void WaveRewardController::SelectGamble(const Caller& caller, Ref<NetPlayer> who) {
    NetPlayer* player = Chooser(caller, who);
    if (!player || !TableData().IsGamble()) return;
    if (player->IsBoardFull()) return Refund(*player);
    player->IsSelectedWaveReward = true;
    InGameController::Instance()->Rpc_GamblingReward(player->UserId, TableData().GambleGrade, GetSeed(*player));
}

// An index equal to the number of units stands for the gamble. With 3 units and a gamble on offer,
// a drawn 2 becomes 3 and gambles, while 0 or 1 picks that unit.
void WaveRewardController::Draw(NetPlayer& player) {
    const auto units = static_cast<int>(MakeSelectUnitPool(player).size());
    int index = player.IsLocalPlayer() ? Screens().MarkedWaveReward() : -1;
    if (index < 0) {
        index = Well512(UnitSpawnHelper::NewSeed()).Next(0, units);
        if (index == 2 && TableData().IsGamble()) index = units;
    }
    if (index == units)
        Rpc_SelectGamble(Ref(player));
    else
        Rpc_SelectUnitReward(Ref(player), index);
}

void WaveRewardController::SelectExpired() {
    // Must come before Offer, which draws only once the reward is closed.
    IsOpen = false;
    Offer();
}

void WaveRewardController::Frame() {
    Offer();
    if (IsOpen) Screens().RefreshWaveReward(WaveController::Instance()->GetRemainTime());
}
