/*
 * Runs the waves of a battle from the first countdown to the final result. On each tick NextWave
 * acts when the wave timer has run out, by ending the match, opening a reward or starting a wave,
 * and then CurrentWave releases queued monsters one at a time. IsStarted links the two: while it
 * is set, monsters are still being released and NextWave holds back. Frame changes no rules; it
 * reacts to changed network properties and updates the screen.
 */
#include "Battle/Rules/WaveController.h"

#include "Battle/ClientSession.h"
#include "Battle/Field/Map.h"
#include "Battle/Rules/BattleReports.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Rules/WaveRewardController.h"
#include "Battle/Units/Monster.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Engine/Numbers.h"
#include "Framework/LocalizationManager.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/OutGameClient.h"

namespace {

InGameController& Match() { return *InGameController::Instance(); }
MonsterContainer& Monsters() { return Controllers::GetOrNew<MonsterContainer>(); }

constexpr float BeforeTheStart = 10, AfterBoss = 5, GateCountdown = 5;  // Game seconds.

void PlayMusic(const WaveController& waves) {
    // A boss wave's music takes precedence over that of the wave group.
    std::string_view music = waves.IsBossWave() ? "boss" : waves.WaveGroupTable().Id == 2 ? "hard" : "default";
    std::string track = fmt::format("bgm_tumblewarden_ingame_{}", music);
    if (Screens().Watched()) SoundController::PlayBGM(track, {.FadeDuration = RealSeconds(0.5)});
}

// Whether to show the performance tip: in a beginner's early battles, at the first crowded wave.
bool NeedsPerformanceTip(int wave) {
    constexpr int CrowdedWave = 14, BeginnerLevel = 3;
    if (wave != CrowdedWave || ClientSession::IsTutorial()) return false;
    const GDRole& role = OutGameClient::Role();
    return role.lv <= BeginnerLevel && role.NeedsMythDemonstration();
}

}  // namespace

int WaveController::CusGetWaveGroup() const {
    // The network value is used only once OnStart has created changes, and only if its group
    // exists. Otherwise, and in tutorial B, the session's own group applies.
    bool replicated = changes && !ClientSession::IsTutorialB() && Table::WaveGroup::Has(WaveGroup);
    return replicated ? WaveGroup.Get() : ClientSession::WaveGroup();
}
const Table::WaveGroup& WaveController::WaveGroupTable() const { return *Table::WaveGroup::Get(CusGetWaveGroup()); }

const Table::Wave& WaveController::TableData() const {
    const Table::Wave* row = Table::Wave::GetWave(CusGetWaveGroup(), Wave);
    // Callers use the result without a check, so a wave without a row stops here with an exception
    // instead of a null reference.
    if (!row) throw std::out_of_range(fmt::format("there is no wave {}", Wave.Get()));
    return *row;
}

int WaveController::GetCurrentBossId() const { return TableData().BossMonsterId; }
bool WaveController::IsBossWave() const { return GetCurrentBossId() > 0; }
bool WaveController::IsInfiniteWave() const { return TableData().SpawnMaxCount > 0; }

std::vector<Monster*> WaveController::GetBosses() const {
    auto bosses = Monsters().AllBoss();
    int id = GetCurrentBossId();
    // Leaves out bosses that do not belong to this wave and those already being destroyed.
    std::erase_if(bosses, [id](const Monster* boss) { return boss->UnitId != id || boss->GetIsDestroyed(); });
    return bosses;
}
// The count is set when the wave is queued, so a boss that has not yet appeared is included; the
// list covers those on the field.
bool WaveController::HasBoss() const { return NowBossCount > 0 || !GetBosses().empty(); }

int WaveController::GetRemainingWaveCount() const {
    // With 20 monsters on the field and 12 of 30 released, the result is 20 + 18 = 38. In an
    // endless wave the index can pass the list's size, and the maximum then keeps the second part
    // at 0.
    return Monsters().GetWaveCount() + std::max(static_cast<int>(WaveUnits.Size()) - SpawnIndex, 0);
}

// ---- ticks: only the host spawns monsters and decides the outcome ---------------------------------------------------

bool WaveController::IsStateValid() const {
    // A group without rows passes here, but the wave must still exist in the session's group.
    bool knownGroup = !Table::WaveGroup::Has(WaveGroup) || Table::Wave::GetWave(WaveGroup, Wave);
    return Wave >= 0 && SpawnIndex >= 0 && knownGroup && Table::Wave::GetWave(ClientSession::WaveGroup(), Wave);
}

void WaveController::OnStart(bool) {
    changes = std::make_unique<Changes>(*this);
    if (Wave > 0) PlayMusic(*this);  // For a player who rejoins.
    // After a reconnect the group and timer carry on; setting them again would restart the
    // countdown.
    if (!Mine() || BattleWorld::Current()->reconnecting) return;
    WaveGroup = ClientSession::WaveGroup();
    StartTimer(BeforeTheStart);
}

void WaveController::Tick() {
    if (!InGameController::Instance() || !Match().IsStarted || IsEndWave) return;
    // Runs before the pause check, so pausing stops the waves but not this timer.
    NextWaveTimer.Edit([&](TavrinTimer& timer) { timer.UpdateOrExpired(Runner()); });
    if (!IsPauseWave) {
        NextWave();
        CurrentWave();
    }
    if (IsStarted && !ClientSession::IsTutorial() && Match().IsGameOver()) {
        Match().GameFinish({.Wave = Wave, .Reason = EGameOverReason::Wave});
    }
}

void WaveController::NextWave() {
    if (IsStarted || IsEndWave || !NextWaveTimer->IsExpired()) return;
    // Cleared at once so that one expiry is acted on only once.
    NextWaveTimer = TavrinTimer{};
    // A boss still alive when the time runs out loses the match.
    if (HasBoss()) {
        if (ClientSession::IsTutorial()) return;  // The tutorial's script takes over.
        return Match().GameFinish(
            {.Wave = Wave, .Reason = EGameOverReason::Boss, .BossTableDataId = GetCurrentBossId()});
    }
    // Also set when a reward opens. The old list is used up by then, so CurrentWave clears it in
    // the same tick, and NextWave can continue when the reward's timer expires.
    IsStarted = true;
    if (Wave >= Table::Wave::GetMaxWave(WaveGroupTable().Id)) {
        IsEndWave = true;
        return Match().GameFinish({.IsClear = true, .Wave = Wave});
    }
    if (auto* rewards = WaveRewardController::Instance()) {
        if (rewards->CanReward(Wave)) {
            rewards->StartReward(Wave);
            NextWaveTimer = TavrinTimer::Create(Table::GameConfig::Get().WaveRewardPopupDuration);
            return;
        }
        // The time for choosing is over, so an open selection is settled before the next wave
        // starts.
        if (rewards->IsOpen) rewards->SelectExpired();
    }
    StartWave(Wave + 1);
}

void WaveController::StartWave(int wave) {
    bool tutorial = ClientSession::IsTutorial();
    // Taken before this wave's points are paid, so the record shows what the player had saved up.
    if (wave % 10 == 0 && !tutorial) {
        if (const NetPlayer* local = PlayerContainer::LocalPlayer()) {
            points.push_back(
                fmt::format("({},{},{})", wave, ToWhole<int>(local->Point), ToWhole<int>(local->SpecialPoint)));
        }
    }
    if (NeedsPerformanceTip(wave)) Screens().ShowPerformanceTip(true);
    // Must come before TableData below, which looks the row up by the current wave.
    Wave = wave;
    SpawnIndex = 0;
    SpawnTimer = TavrinTimer{};
    IsQukckKillBoss = false;
    WaveUnits.Clear();

    const Table::Wave& row = TableData();
    int seats = Controllers::GetOrNew<PlayerContainer>().GetPlayerCount();
    auto send = [&](int monsterId, int seat, int number) {
        const auto& starts =
            Match().Map().Paths().at(static_cast<size_t>(seat) % Match().Map().Paths().size())->StartPathIndices();
        // Start positions are reused in turn: with three of them, monsters 0, 1, 2 and 3 get
        // positions 0, 1, 2 and 0.
        float from = starts.empty() ? 0 : static_cast<float>(starts[static_cast<size_t>(number) % starts.size()]);
        WaveUnits.Add({static_cast<int16_t>(monsterId), ToWhole<int16_t>(row.Level), static_cast<uint8_t>(seat), from});
    };
    if (row.BossMonsterId > 0) {
        NowBossCount = static_cast<int16_t>(seats);
        // One boss per seat, queued ahead of the ordinary monsters so that they are released
        // first.
        for (int seat = 0; seat < seats; ++seat) send(row.BossMonsterId, seat, 0);
    }
    // SpawnCount is the total for all seats, dealt out in turn: 5 monsters for 2 seats go to 0, 1,
    // 0, 1, 0.
    for (int i = 0; i < row.SpawnCount; ++i) send(row.MonsterId, i % seats, i);

    // A tutorial wave without a boss lasts just as long as its release: 20 monsters at 0.5 seconds
    // make 10 seconds.
    bool script = tutorial && row.BossMonsterId <= 0;
    NextWaveTimer =
        TavrinTimer::Create(script ? row.SpawnInterval * static_cast<float>(row.SpawnCount) : row.NextDelay);
    PlayerContainer::AddRoundPoint(row.StartGivePoint);
    PlayerContainer::AddRoundSpecialPoint();
    if (wave >= 1 && wave % 10 == 0) PlayerContainer::AddRelicSpecialPoint();
    if (wave >= 2) BattleReports::ClearWave(wave);
    IsStarted = true;
}

void WaveController::CurrentWave() {
    if (!IsStarted) return;
    bool endless =
        ClientSession::IsTutorialB() && (IsInfiniteWave() || Wave == Table::Wave::GetMaxWave(WaveGroupTable().Id));
    auto count = static_cast<int>(WaveUnits.Size());
    if (SpawnIndex >= count && !endless) {
        // Lets NextWave act again once the wave timer expires.
        IsStarted = false;
        return;
    }
    SpawnTimer.Edit([&](TavrinTimer& timer) { timer.UpdateOrExpired(Runner()); });
    // A timer that is not running counts as due, so the first monster leaves immediately after
    // StartWave clears it.
    if (!SpawnTimer->IsExpiredOrNotRunning()) return;
    // Restarted before the limit is checked, so a monster held back by a full field is tried again
    // one interval later.
    SpawnTimer = TavrinTimer::Create(TableData().SpawnInterval);
    if (IsInfiniteWave() && (StopInfiniteWave || Monsters().GetWaveCount() >= TableData().SpawnMaxCount)) return;
    // An infinite wave repeats its list: with 5 entries, index 7 gives entry 2. Elsewhere an index
    // past the end releases nothing.
    int next = IsInfiniteWave() && count > 0 ? SpawnIndex % count : SpawnIndex.Get();
    if (next >= count) return;
    Spawn(WaveUnits[static_cast<size_t>(next)]);
    ++SpawnIndex;
}

void WaveController::Spawn(const WaveUnit& unit) {
    int id = unit.UnitId;
    if (id != TableData().MonsterId && id != GetCurrentBossId()) return;  // A former host may have written the list.
    auto level = static_cast<float>(unit.Level);
    std::function<void(Monster&)> before;
    if (ClientSession::IsTutorial()) {
        const auto& tutorial = TutorialController::Instance();
        // Replaced only after the check above, which a tutorial's own monster id might not pass.
        id = tutorial.TutorialUnitId.value_or(id);
        level = static_cast<float>(std::clamp(ToWhole<int>(tutorial.TutorialLevel.value_or(level)), 0, 255));
        if (auto weak = tutorial.TutorialWeak) before = [weak](Monster& monster) { monster.Weaken(*weak); };
    }
    UnitSpawnHelper::SpawnMonster(Wave, id, level, unit.PathIndex, before).Detach();
}

// Releases an extra monster without moving SpawnIndex. With 30 entries, 12 monsters on the field
// pick entry 29 and 13 pick entry 28.
void WaveController::SpawnOneMore() {
    if (WaveUnits.Size() < 2) return;
    // The last two are on different paths in a battle for two.
    Spawn(WaveUnits[WaveUnits.Size() - 1 - static_cast<size_t>(Monsters().GetWaveCount() % 2)]);
}

void WaveController::Skip() {
    // Going through the timer instead of calling StartWave keeps the checks for a living boss, the
    // last wave and a reward.
    NextWaveTimer = TavrinTimer::Create(TavrinTimer::Interval);
    IsStarted = false;
}

void WaveController::OnBossDead() {
    if (!Mine()) return;
    if (NowBossCount > 0) --NowBossCount;
    // With one boss per seat, the bonus and the shorter wait come only after the last one has
    // died.
    if (HasBoss()) return;
    const auto& config = Table::GameConfig::Get();
    // The time used is the full delay minus what is left: 60 seconds with 45 remaining means 15.
    // It has to be read before the timer is replaced below.
    if (TableData().NextDelay - GetRemainTime() <= config.BossFastClearTime) {
        IsQukckKillBoss = true;
        PlayerContainer::AddSpecialPoint(config.BossFastClearGiveReward);
    }
    StartTimer(AfterBoss);
}

// ---- frames: what each player sees ----------------------------------------------------------------------------------

void WaveController::Frame() {
    for (const NetProperty* changed : changes->Poll()) {
        if (changed == &IsStarted) {
            if (IsStarted)
                Match().Map().HideGateBubble();
            else
                Match().Map().HideGate();
            Screens().Refresh();
        } else if (changed == &Wave && Wave > 0) {
            if (Wave == 1) Screens().ShowEnemyCount();
            if (!IsBossWave()) Screens().HideWaveReward();
            Screens().WaveStarted(Wave, IsBossWave()).Detach();
            PlayMusic(*this);
            Screens().Refresh();
        }
    }
    if (!InGameController::Instance() || !Match().IsStarted) return;
    // The next wave also waits for this one's last monster, for instance after a quick kill of the boss.
    float spawning = static_cast<float>(static_cast<int>(WaveUnits.Size()) - SpawnIndex) * TableData().SpawnInterval;
    // With 3 seconds on the timer but 10 monsters left at 0.5 seconds each, the display shows 5.
    float left = std::max(GetRemainTime(), spawning);
    Screens().RefreshTimer(left, IsBossWave());
    if (left > GateCountdown || ClientSession::IsTutorial()) return;
    // Remembers the wave so that the gate opens once for it, while the bubble's number is
    // refreshed on each frame. Boss waves are remembered too but show no gate.
    if (std::exchange(gatesShownFor, Wave.Get()) != Wave && !IsBossWave()) Match().Map().ShowGate();
    Match().Map().ShowGateBubble(ToWhole<int>(left));
}

void WaveController::SetLowPerform(bool on, bool notify) {
    lowPerform = on;
    if (notify)
        Toast::Show(LocalizationManager::GetText(on ? "tips_op_low_performance" : "tips_op_normal_performance"));
}

// Gives entries of wave, points and special points, such as (10,350,4)|(20,900,7), or an empty
// text if none were recorded.
std::string WaveController::GetPointRecord() const { return fmt::format("{}", fmt::join(points, "|")); }
