#include "Battle/Rules/InGameController.h"

#include "Battle/Field/Board.h"
#include "Battle/Rules/Missions.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Session/BattleReports.h"
#include "Battle/Session/ClientSession.h"
#include "Battle/Units/Monster.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Engine/Numbers.h"

// ---- the match -------------------------------------------------------------------------------------------------------------

const Table::WaveGroup& InGameController::WaveGroupTable() const {
    if (!group) group = Table::WaveGroup::Get(ClientSession::Config().waveGroup);
    return *group;
}
bool InGameController::IsCoOp() const { return WaveGroupTable().IsCoop; }

int InGameController::DeadCount() const {
    if (ClientSession::IsTutorial()) return ClientSession::IsTutorialB() ? 100 : 50;
    return Table::GameConfig::Get().DeadCount + PlayerContainer::GetDeadCount();
}
bool InGameController::IsGameOver() const { return Controllers::GetOrNew<MonsterContainer>().GetWaveCount() >= DeadCount(); }

// The player before the screen always has the first board and path, the other one the last.
template <class T>
static T* OfSeat(const std::vector<T*>& all, int seat) {
    const NetPlayer* local = PlayerContainer::LocalPlayer();
    int own = local ? local->PlayerIndex.Get() : 0;
    if (all.empty()) return nullptr;
    return seat == own ? all.front() : all.back();
}
BoardObject* InGameController::GetBoard(int index) const { return OfSeat(map->Boards(), index); }
BoardObject* InGameController::GetHuntBoard(int index) const { return OfSeat(map->HuntBoards(), index); }
PathObject* InGameController::GetPath(int index) const { return OfSeat(map->Paths(), index); }
BoardObject* InGameController::GetMyBoard() const { return map->Boards().front(); }

// Units ask for these many times in a tick.
const InGameController::Shared& InGameController::SharedValues() const {
    if (std::exchange(shared.tick, Runner().Tick()) == Runner().Tick()) return shared;
    const NetPlayer* local = PlayerContainer::LocalPlayer();
    if (!local) return shared;
    int allies = local->AllyGroupId(), targets = local->TargetGroupId();
    shared.attackDamage = PlayerContainer::GetGlobalAttackDamageValue(allies);
    shared.attackSpeed = PlayerContainer::GetGlobalAttackSpeedValue(allies);
    shared.regenSp = PlayerContainer::GetGlobalRegenSpValue(allies);
    shared.slow = PlayerContainer::GetGlobalSlowValue(targets);
    shared.defense = PlayerContainer::GetGlobalDefenseValue(targets);
    return shared;
}

// ---- units -----------------------------------------------------------------------------------------------------------------

void InGameController::RefreshBoard(const UnitBase& unit) {
    auto* own = dynamic_cast<const PlayerUnit*>(&unit);
    if (!own || !own->Player.Get() || !own->Player->IsLocalPlayer()) return;
    Screens().RefreshButtons();
    GetMyBoard()->RefreshMyBoard();
}

void InGameController::OnSpawnedUnit(UnitBase& unit) {
    if (!ClientSession::IsRunning()) return;
    RefreshBoard(unit);
    auto* monster = dynamic_cast<Monster*>(&unit);
    if (!monster) return;
    Screens().RefreshTopDisplay();
    if (monster->TableData().IsBoss && monster->TableData().IsWave) Screens().ShowBossTimer(true);
    Mission::CheckMission(EMissionCheckType::WaveCount);
}

void InGameController::OnDeadUnit(UnitBase& unit) { if (ClientSession::IsRunning() && ClientSession::IsInitialized()) RefreshBoard(unit); }

void InGameController::OnDeadMonster(Monster& monster) {
    if (!ClientSession::IsRunning() || IsEnd) return;
    Screens().RefreshTopDisplay();
    const Table::Monster& row = monster.TableData();
    const Table::Wave& wave = monster.WaveTableData();
    if (monster.Mine() && row.IsBoss) {
        BattleReports::KillBoss(row.Id);
        ++KillBossCount;
    }
    if (!row.IsBoss || !row.IsWave) {
        float point = wave.KillPoint * (ClientSession::IsTutorial() ? 2.0f : 1.0f);
        PlayerContainer::AddKillPoint(point);
        return Screens().PlayPlusPointEffect(point);
    }
    PlayerContainer::AddKillPoint(wave.KillPoint);
    PlayerContainer::AddSpecialPoint(wave.KillSpecialPoint);
    Screens().ShowGain(monster.CenterPosition(), EPointType::Point, wave.KillPoint);
    Screens().ShowGain(monster.CenterPosition(), EPointType::SpecialPoint, wave.KillSpecialPoint);

    WaveController& waves = *WaveController::Instance();
    bool quick = waves.OnBossDead();
    if (waves.HasBoss()) return;
    auto banner = [](std::string_view title, float count) {
        InGameAnimation::Show([title = std::string(LocalizationManager::GetText(title)), count = ToWhole<int>(count)] {
            return Screens().Cleared(title, EPointType::SpecialPoint, count);
        });
    };
    banner("ingame_boss_clear", wave.KillSpecialPoint);
    Screens().ShowBossTimer(false);
    if (!quick) return;
    float reward = Table::GameConfig::Get().BossFastClearGiveReward;
    Screens().PlayPlusCoinEffect(reward);
    banner("ingame_boss_clear_bonus", reward);
}

void InGameController::AddDeal(int playerIndex, int64_t damage) { DealMeterMap.Set(playerIndex, GetDeal(playerIndex) + damage); }

// ---- speed -----------------------------------------------------------------------------------------------------------------

void InGameController::ApplySpeed() {
    Loop().SetTimeScale(IsFastMode ? FastSpeed : DefaultSpeed);
    NetTickTimer::SetTimeScale(static_cast<float>(Loop().TimeScale()));
}

void InGameController::ChangeGameSpeed() {
    if (FastModeCooltimeTimer->Running() && !FastModeCooltimeTimer->Expired(Runner())) return InGameMessage::Show("ingame_message_retry");
    Rpc_ChangeGameSpeed(!IsFastMode);
}

void InGameController::SpeedChanged(const Caller&, bool isFastMode) {
    FastModeCooltimeTimer = TickTimer::After(Runner(), 3);
    if (std::exchange(speedApplied, isFastMode) == isFastMode) return;
    IsFastMode = isFastMode;
    InGameMessage::Show(isFastMode ? "ingame_message_fast_speed" : "ingame_message_noraml_speed");
    ApplySpeed();
    for (IActor* actor : Controllers::GetOrNew<ActorContainer>().All()) {  // what runs ends at the same moment of play
        auto change = [&](Net<NetTickTimer>& timer) { timer.Edit([&](NetTickTimer& value) { value.ChangeTimeScale(Runner(), isFastMode); }); };
        if (auto* unit = dynamic_cast<PlayerUnit*>(actor)) change(unit->MovingTimer);
        if (auto* monster = dynamic_cast<Monster*>(actor)) change(monster->DestroyTimer), change(monster->SpawnTimer);
    }
    Screens().Refresh();
}
