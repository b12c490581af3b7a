// The hunt: dungeon monsters appear one after another until the last is killed or time runs out.
#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Ledger.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/Monster.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"

// Null if the current id has no row, which IsEndDungeon treats like the last step.
const Table::HuntMonster* InGameController::DungeonTable() const { return Table::HuntMonster::Get(DungeonTableDataId); }

std::vector<const Table::HuntMonster*> InGameController::DungeonTables() const {
    std::vector<const Table::HuntMonster*> steps;
    if (!HasDungeon()) return steps;
    // Follows the chain from step 0 through the Next links, so the list is in order of appearance.
    // It stays empty if the group has no first step.
    for (const auto* step = Table::HuntMonster::Get(WaveGroupTable().Id, 0); step; step = step->Next) {
        steps.push_back(step);
    }
    return steps;
}

bool InGameController::IsEndDungeon() const { return !DungeonTable() || !DungeonTable()->Next; }

void InGameController::StartDungeonMonster(int huntId) {
    // The id is stored before the refresh so that the panel can show the new step. If the id has
    // no row, the step still changes but nothing spawns.
    DungeonTableDataId = huntId;
    Screens().RefreshHuntStep();
    if (const auto* row = Table::HuntMonster::Get(huntId)) UnitSpawnHelper::SpawnHuntMonster(*row).Detach();
}

void InGameController::ClearDungeonMonster() {
    // Zero marks the hunt as cleared: DriveDungeon then stops checking the time limit, and Frame
    // shows the cleared state.
    DungeonTableDataId = 0;
    Screens().RefreshHuntStep();
    Screens().Refresh();
}

int InGameController::GetWinPlayerIndex() const {
    auto deals = DealMeterMap.Get();  // On a tie, the player who hit first wins.
    auto most = std::ranges::max_element(deals, {}, [](const auto& deal) { return deal.value; });
    // If nobody has dealt damage, index 0 counts as the winner. With totals of 300 for player 0
    // and 500 for player 1, the result is 1.
    return most == deals.end() ? 0 : most->key;
}

void InGameController::OnDeadHuntMonster(HuntMonster& monster) {
    if (!ClientSession::IsRunning() || WaveController::Instance()->GetWaveCnt() == 0) return;
    int winner = GetWinPlayerIndex();
    const NetPlayer* local = PlayerContainer::LocalPlayer();
    InGameMessage::Show("ingame_message_clear_dungeon");
    if (local && local->PlayerIndex == winner) {
        InGameMessage::Show("ingame_message_clear_dungeon_bonus", InGameMessage::Gain(1));
    }

    const Table::HuntMonster& row = monster.Row();
    // Payment is limited to the monster's owner; otherwise each peer that handles this death would
    // pay both players again. The messages and effects around it are not limited in this way.
    if (monster.Mine()) {
        for (NetPlayer* player : Controllers::GetOrNew<PlayerContainer>().GetNetPlayers()) {
            // The comparison becomes 1 for the winner and 0 for the other. A row that gives 2
            // special points therefore pays 3 and 2.
            int more = player->PlayerIndex == winner;
            Ledger::Instance()->AddPoint(*player, static_cast<float>(row.GivePoint));
            Ledger::Instance()->AddSpecialPoint(*player, static_cast<float>(row.GiveSpecialPoint + more));
            Rpc_NoticeDungeonReward(Ref(*player), row.GivePoint, row.GiveSpecialPoint, more);
        }
    }
    // These effects show the row's base amounts; the winner's extra point appears in the bonus
    // message above.
    Screens().PlayPlusCoinEffect(static_cast<float>(row.GiveSpecialPoint));
    auto gain = [&](EPointType type, int count) {
        if (count > 0) Screens().ShowGain(monster.CenterPosition(), type, static_cast<float>(count));
    };
    gain(EPointType::Point, row.GivePoint);
    gain(EPointType::SpecialPoint, row.GiveSpecialPoint);
    gain(EPointType::SelectPoint, row.GiveSelectPoint);
}
