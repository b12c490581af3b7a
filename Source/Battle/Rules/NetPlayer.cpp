/*
 * Holds one player's state in a battle, from the identity and collection in the room record to
 * coins, upgrades, units, missions and the final totals. InitializeRoomPlayer copies the record,
 * and Spawned then builds the relic status, pays the starting coins and creates the tracker that
 * Frame polls. Frame turns changed fields into screen refreshes and mission checks, and drives the
 * AI if there is one. Coin gains and profile progress are written only by the peer for which
 * Mine() holds, so calling them elsewhere has no effect.
 */
#include "Battle/Rules/NetPlayer.h"

#include "Battle/ClientSession.h"
#include "Battle/Field/Board.h"
#include "Battle/Rules/AIController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Ledger.h"
#include "Battle/Rules/Missions.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Rules/StaticsController.h"
#include "Battle/Units/Monster.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Data/Well512.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"
#include "Framework/Ui/Toast.h"

using Table::GameConfig;

namespace {

// Added at level 1 in the tutorial, in place of the mythical units in the player's record.
constexpr int TutorialMyth = 5004;
constexpr size_t MostOwned = 97;  // The capacity of RelicMap and of UnitMap.

// Returns a view into the given list, which must outlive it. With 100 entries it logs a warning
// and yields the first 97, so the order of the record decides what is dropped.
template <class List>
auto WhatFits(const List& owned, std::string_view what) {
    if (owned.size() > MostOwned) {
        Log::Warning("a player has {} {}, but a battle supports only {}", owned.size(), what, MostOwned);
    }
    return std::span(owned).first(std::min(owned.size(), MostOwned));
}

// Does not check for null, so it may be used only while an InGameController exists. Frame tests
// for that first.
InGameController& Match() { return *InGameController::Instance(); }

// The group is the index into AttackDamageUpgradeLevels: 0 below Epic, 1 for Epic and 2 above it.
int GroupOf(EUnitGradeType grade) { return grade < EUnitGradeType::Epic ? 0 : grade == EUnitGradeType::Epic ? 1 : 2; }

// Saturates, because the counts may come from the other peer.
GDProfileUnlockData Sum(const GDProfileUnlockData& before, const GDProfileUnlockData& more) {
    // Widening to 64 bits before adding keeps the sum itself from overflowing. The id comes from
    // the second argument, because the first may be an empty default entry.
    return {more.unitId, Saturate<int>(int64_t{before.spawnCount} + more.spawnCount),
            Saturate<int>(int64_t{before.value} + more.value)};
}

}  // namespace

NetPlayer::NetPlayer() = default;
NetPlayer::~NetPlayer() = default;

// ---- identity -------------------------------------------------------------------------------------------------------

void NetPlayer::InitializeRoomPlayer(const GDRoomPlayer& record, std::string_view nickName, int profileId) {
    // A nickname passed in switches the tutorial rules off for this player, who then keeps the
    // recorded units and levels.
    bool learner = ClientSession::IsTutorialB() && nickName.empty();
    UserId = record.userId;
    // An empty nickname, like a profile id of -1 on the next line, means that the record's own
    // value is used.
    NickName = nickName.empty() ? record.nickName : nickName;
    ProfileId = profileId == -1 ? record.profileId : profileId;
    FrameId = record.frameId;
    AvatarUrl = record.avatarUrl;
    Level = record.level;
    for (const auto& relic : WhatFits(record.relics, "relics")) {
        RelicMap.Set(relic.configId, {static_cast<int16_t>(relic.configId), static_cast<uint8_t>(relic.level)});
    }
    for (const auto& unit : WhatFits(record.units, "units")) {
        const auto* row = Table::PlayerUnit::Get(unit.configId);
        if (learner && row && row->IsMythical()) continue;  // The tutorial provides its own myth unit.
        // In the tutorial, legend units get the highest level of their grade, whatever the record
        // says.
        bool legend = learner && row && row->Grade == EUnitGradeType::Legend;
        int level = legend ? Table::UnitConfig::GetMaxLevel(EUnitGradeType::Legend) : unit.level;
        UnitMap.Set(unit.configId, {static_cast<int16_t>(unit.configId), static_cast<uint8_t>(level), unit.curSkin});
    }
    // Must follow the loop, because AddTempUnit leaves a unit that is already in the map
    // unchanged.
    if (learner) AddTempUnit(TutorialMyth, 1);
    PlayerIndex = static_cast<uint8_t>(record.playerIndex);
    HasVIP = record.hasVIP;
    HasVVIP = record.hasVVIP;
    DailyLuckId = record.dailyLuckId;
    IsFirstEnter = record.isFirstEnter;

    const auto& config = GameConfig::Get();
    bool alone = ClientSession::Config().gameMode >= SingleModes;
    if (alone && Level <= config.BeginnerHelpLevel) {
        // Rolled once with a fresh seed, and only in single modes for players up to
        // BeginnerHelpLevel.
        IsBeginnerHelp = Well512(Well512::MakeSeed()).NextPercentage() <= config.BeginnerHelpPercentage;
    }
}

bool NetPlayer::IsLocalPlayer() const { return UserId == PlayerContainer::GetLocalId(); }
int NetPlayer::AllyGroupId() const { return Match().IsCoOp() ? 0 : PlayerIndex; }
// In co-op both players share ally group 0 and target group 1. Otherwise both groups equal the
// player's own seat, so seat 1 gets 1 and 1.
int NetPlayer::TargetGroupId() const { return Match().IsCoOp() ? 1 : PlayerIndex; }
BoardObject* NetPlayer::Board() const { return Match().GetBoard(PlayerIndex); }
BoardObject* NetPlayer::HuntBoard() const { return Match().GetHuntBoard(PlayerIndex); }
PathObject* NetPlayer::Path() const { return Match().GetPath(PlayerIndex); }

// Replaces any earlier controller, so passing true twice starts over with a new one. Frame calls
// its Update.
void NetPlayer::SetAIPlayer(bool active) { ai = active ? std::make_unique<AIController>(*this) : nullptr; }

// ---- life cycle -----------------------------------------------------------------------------------------------------

float NetPlayer::Luck(ELuckBuffType type, int index) const {
    return Table::DailyLuck::GetValue(DailyLuckId, type, index);
}

// The seat is checked as well as the user, since boards and paths are looked up by PlayerIndex.
bool NetPlayer::IsStateValid() const {
    return InGameController::IsValid() && UserId == Root().User() && PlayerIndex < Seats;
}

void NetPlayer::Spawned() {
    Controllers::GetOrNew<PlayerContainer>().AddNetPlayer(*this);
    // Must exist before the next statement, which reads PlusStartPoint from it.
    relic = std::make_unique<PlayerRelicStatus>(*this);
    // Going through AddPoint makes the starting coins count towards TotalPoint and keeps peers
    // without control of the player from adding them too.
    AddPoint(Luck(ELuckBuffType::StartPoint) + relic->PlusStartPoint +
             static_cast<float>(GameConfig::Get().StartSpawnPoint));
    AddSpecialPoint(Luck(ELuckBuffType::StartSpecialPoint) + static_cast<float>(GameConfig::Get().StartSpecialPoint));
    changes = std::make_unique<Changes>(*this);
}

void NetPlayer::AfterSpawned() {
    if (IsLocalPlayer()) Root().RequestAuthority();
    // A timer that is already running is left alone, so joining late does not restart the
    // cooldown.
    if (!ChallengeBossCooltime->IsRunning()) StartChallengeBoss(ChallengeTableDataId, false);
}

// Repairs the state after this peer gains control of the player, and ignores the loss of control.
void NetPlayer::AuthorityChanged() {
    if (!Mine()) return;
    Ledger::Instance()->OnPlayerGained(*this);
    const auto* first = Table::ChallengeMonster::Get(Match().WaveGroupTable().Id, 0);
    // An id of 0 means that no challenge has been set yet, so the first one of the wave group is
    // started.
    if (first && ChallengeTableDataId == 0) StartChallengeBoss(first->Id, false);
    // Worked out again from the bosses on the field instead of keeping the stored flag. If this
    // player's boss is alive, the cooldown is reset to an empty timer.
    IsRunningChallengeBoss = HasChallengeBoss();
    if (IsRunningChallengeBoss) ChallengeBossCooltime = TavrinTimer{};
    recheckMissions = IsLocalPlayer();  // Nobody checked them while the player was away.
}

void NetPlayer::Tick() {
    ChallengeBossCooltime.Edit([&](TavrinTimer& timer) { timer.UpdateOrExpired(Runner()); });
}

void NetPlayer::Frame() {
    // Match() needs the controller, and the refreshes below need loaded screens, so changes are
    // not polled before both are there.
    if (!InGameController::Instance() || !Screens().Loaded()) return;
    bool local = IsLocalPlayer();
    for (const NetProperty* changed : changes->Poll()) {
        if (changed == &GlobalAttackDamage || changed == &GlobalAttackSpeed || changed == &GlobalRegenSp ||
            changed == &GlobalSlow || changed == &GlobalDefense) {
            Match().OnGlobalBonusChanged();
        } else if (changed == &Point || changed == &SpecialPoint) {
            if (local) Screens().RefreshPoint();
            // Called for either player's coins, because CheckMission looks up the local player by
            // itself.
            Mission::CheckMission(EMissionCheckType::GivePoint);
        } else if (changed == &ChallengeTableDataId) {
            Mission::CheckMission(EMissionCheckType::Challenge);
        } else if (changed == &IsSelectedWaveReward) {
            if (local && IsSelectedWaveReward) Screens().HideWaveReward();
        }
    }
    if (local) {
        // Asking whether the button is already shown avoids a refresh on every frame.
        if (CanChallengeBoss() && !Screens().ChallengeButtonShown()) Screens().RefreshChallenge();
        // Repeated each frame until control of the local player arrives.
        if (!Mine()) Root().RequestAuthority();
    }
    // Waits until this peer controls the player's units too. The flag is cleared first, so the
    // check runs once for each time control is gained.
    if (recheckMissions && CanReceiveUnits()) {
        recheckMissions = false;
        Mission::CheckAll();
    }
    if (ai) ai->Update();
}

// ---- coins ----------------------------------------------------------------------------------------------------------

static void Gain(Net<float>& now, Net<float>& total, float more) {
    // Payments lower only the current amount, so the total keeps what has been earned. Gaining 50
    // and paying 20 leaves 30 now and 50 in total.
    now += more;
    total += more;
}
void NetPlayer::AddPoint(float point) {
    if (Mine()) Gain(Point, TotalPoint, point);
}
void NetPlayer::AddSpecialPoint(float point) {
    if (Mine()) Gain(SpecialPoint, TotalSpecialPoint, point);
}

// Limits the size in both directions, because the wave bonuses may also go down. A NaN fails the
// comparison and is refused.
bool NetPlayer::Accepts(const Caller& caller, float value) const {
    return Mine() && caller.MayActFor(UserId.Get()) && std::abs(value) <= LargestGrant;
}
void NetPlayer::GrantPoint(const Caller& caller, float point) {
    // Accepts lets negative values through, so a plain grant has to demand a positive one itself.
    if (Accepts(caller, point) && point > 0) AddPoint(point);
}
void NetPlayer::GrantSpecialPoint(const Caller& caller, float point) {
    if (Accepts(caller, point) && point > 0) AddSpecialPoint(point);
}
void NetPlayer::GrantWaveAddPoint(const Caller& caller, float value) {
    // The bonus stops at zero: a value of 3 changed by -5 becomes 0.
    if (Accepts(caller, value)) WaveAddPoint = std::max(WaveAddPoint + value, 0.0f);
}
void NetPlayer::GrantWaveAddSpecialPoint(const Caller& caller, float value) {
    if (Accepts(caller, value)) WaveAddSpecialPoint = std::max(WaveAddSpecialPoint + value, 0.0f);
}

// Does not test the balance. Callers compare the cost with Point first, as UpgradeSpawnLevel does.
void NetPlayer::PayPoint(float point) {
    Point -= point;
    ConsumePoint += point;
}
void NetPlayer::PaySpecialPoint(float point) {
    SpecialPoint -= point;
    ConsumeSpecialPoint += point;
}

int NetPlayer::GetSpawnCost() const { return GameConfig::GetSpawnCost(SpawnUpgradeLevel, SpawnCount); }

void NetPlayer::UpgradeSpawnLevel() {
    // The price belongs to the current level, so it is read before the level goes up. With too few
    // coins nothing changes.
    float cost = GameConfig::GetSpawnUpgradeNeedCost(SpawnUpgradeLevel);
    if (Point < cost) return;
    PayPoint(cost);
    ++SpawnUpgradeLevel;
}

int NetPlayer::GetAttackDamageUpgradeLevel(EUnitGradeType grade) const {
    return AttackDamageUpgradeLevels[static_cast<size_t>(GroupOf(grade))];
}

// The index is a group as returned by GroupOf and must be from 0 to 2. Returns false with nothing
// paid or raised when the group is at its maximum or the coins do not suffice.
bool NetPlayer::UpgradeAttackDamage(int index) {
    auto group = static_cast<size_t>(index);
    int level = AttackDamageUpgradeLevels[group];
    float cost = GameConfig::GetAttackDamageUpgradeNeedCost(index, level);
    // The group above Epic is paid with special points, the other two with normal points.
    bool special = index == 2;
    if (GameConfig::GetMaxAttackDamageUpgrade(index) <= static_cast<float>(level) ||
        (special ? SpecialPoint : Point) < cost) {
        return false;
    }
    if (special)
        PaySpecialPoint(cost);
    else
        PayPoint(cost);
    AttackDamageUpgradeLevels.Set(group, level + 1);
    ++TotalAttackDamageUpgradeCount;
    // Only units of the upgraded group show the effect.
    for (PlayerUnit* unit : Units())
        if (GroupOf(unit->TableData().Grade) == index) unit->ShowUpgradeAttackDamage();
    return true;
}

// A single level covers all of the player's units, unlike attack damage, which has one for each
// group.
void NetPlayer::UpgradeAttackSpeed() {
    float cost = GameConfig::GetAttackSpeedUpgradeNeedCost(AttackSpeedUpgradeLevel);
    if (SpecialPoint < cost) return;
    PaySpecialPoint(cost);
    ++AttackSpeedUpgradeLevel;
    for (PlayerUnit* unit : Units()) unit->ShowUpgradeAttackSpeed();
}

// Adds the relic and daily luck bonuses to the configured chance, so a base of 20 with 5 and 3
// gives 28. The result is empty for a grade that has no special spawn.
std::optional<GameConfig::SpecialSpawnWrapper> NetPlayer::GetGamblingSpawn(EUnitGradeType grade) const {
    auto gamble = GameConfig::GetSpecialSpawn(grade);
    if (!gamble) return gamble;
    if (grade == EUnitGradeType::Epic) gamble->Percentage += relic->PlusSpecialSpawnEpicPercentage;
    if (grade == EUnitGradeType::Legend) gamble->Percentage += relic->PlusSpecialSpawnLegendPercentage;
    // The default value of this luck names the grade it helps, and the value at index 1 is the
    // bonus.
    if (ToWhole<int>(Luck(ELuckBuffType::SpecialSpawn)) == static_cast<int>(grade)) {
        gamble->Percentage += Luck(ELuckBuffType::SpecialSpawn, 1);
    }
    return gamble;
}

float NetPlayer::GetTotalGambleRate(EUnitGradeType grade) const {
    auto at = static_cast<size_t>(grade);
    int tried = GambleCounts[at];
    // Wins divided by tries, so 2 out of 5 gives 0.4. The test avoids dividing by zero before the
    // first try.
    return tried > 0 ? static_cast<float>(GambleSuccessCounts[at]) / static_cast<float>(tried) : 0;
}

float NetPlayer::SpawnBonusUnitPercentage() const { return Luck(ELuckBuffType::SpawnBonusUnit); }

// ---- units on the field ---------------------------------------------------------------------------------------------

void NetPlayer::AddShare(Net<float>& total, float share) {
    auto rounded = [](float value) { return static_cast<float>(RoundHalfEven(static_cast<double>(value), 3)); };
    // Rounds both the share and the sum to three decimals, so a share that is added and later
    // taken away leaves no float residue. A share of 0.12345 counts as 0.123.
    total = rounded(total + rounded(share));
}

// Returns a cached list that is rebuilt only after the actor container has changed. The reference
// points to the cache itself, so a caller that spawns or removes units while looping needs its own
// copy.
const std::vector<PlayerUnit*>& NetPlayer::Units() const {
    const auto& actors = Controllers::GetOrNew<ActorContainer>();
    if (!actors.IsValusDirty(unitsSeen)) return units;
    units.clear();
    for (IActor* actor : actors.All()) {
        auto* unit = dynamic_cast<PlayerUnit*>(actor);
        if (unit && unit->Player.Get() == this) units.push_back(unit);
    }
    return units;
}

// Holds one id for each unit, so duplicates stay in the list. Mission counts and myth recipes rely
// on that to tell one copy from two.
std::vector<int> NetPlayer::UnitIds() const {
    std::vector<int> ids;
    for (const PlayerUnit* unit : Units()) ids.push_back(unit->UnitId);
    return ids;
}

std::vector<PlayerUnit*> NetPlayer::GetPlayerUnits(int unitId) const {
    std::vector<PlayerUnit*> found;
    for (PlayerUnit* unit : Units())
        if (unit->UnitId == unitId) found.push_back(unit);
    return found;
}
int NetPlayer::GetCount(int unitId) const {
    return static_cast<int>(
        std::ranges::count_if(Units(), [&](const PlayerUnit* unit) { return unit->UnitId == unitId; }));
}

std::vector<PlayerUnit*> NetPlayer::GetCellUnits(int cellIndex, bool isHunt) const {
    std::vector<PlayerUnit*> found;
    for (PlayerUnit* unit : Units()) {
        // Compares IsHunting as well, because the cell index alone does not say which board a unit
        // stands on.
        if (unit->CellIndex == cellIndex && unit->IsHunting == isHunt) found.push_back(unit);
    }
    return found;
}

int NetPlayer::GetMaxPopluation() const { return GameConfig::Get().MaxUnitCount + relic->PlusPopulationCount; }
bool NetPlayer::IsBoardFull() const { return Board()->IsFull(); }
// Either limit is enough: the population, which relics can raise, or a board without room.
bool NetPlayer::IsFull() const { return GetCount() >= GetMaxPopluation() || IsBoardFull(); }

// Also true for a player without units, as long as the match has started and this peer controls
// the player.
bool NetPlayer::CanReceiveUnits() const {
    return Mine() && Match().IsStarted && std::ranges::all_of(Units(), &PlayerUnit::Mine);
}

// Shows the local player a message when full, so use IsFull for a silent test.
bool NetPlayer::CheckFull() const {
    if (!IsFull()) return false;
    if (IsLocalPlayer()) {
        Screens().PlayFullPopulation();
        InGameMessage::Show("ingame_message_population_full");
    }
    return true;
}

// ---- collection -----------------------------------------------------------------------------------------------------

void NetPlayer::AddTempUnit(int unitId, int level) {
    // A unit the player already has keeps its level and skin.
    if (!HasUnit(unitId)) UnitMap.Set(unitId, {static_cast<int16_t>(unitId), static_cast<uint8_t>(level), 0});
}

int NetPlayer::GetCurUnitSkin(int unitId) const {
    // A unit whose id is 100 above another takes that one's skin first, raised by 1000. Unit 5114
    // with skin 3 on 5014 gets 1003, and falls back to its own entry if 5014 has no skin.
    if (auto origin = UnitMap.Find(unitId - 100); origin && origin->SkinId > 0) return origin->SkinId + 1000;
    auto unit = UnitMap.Find(unitId);
    return unit ? unit->SkinId : 0;
}

int NetPlayer::GetUnitLevel(int unitId) const {
    auto unit = UnitMap.Find(unitId);
    // Here the unit's own entry comes first and the one 100 below is the fallback, the reverse of
    // the skin lookup. A unit found under neither id has level 0.
    if (!unit) unit = UnitMap.Find(unitId - 100);
    return unit ? unit->Level : 0;
}

std::vector<int> NetPlayer::GetMythicalUnitIds() const {
    std::vector<int> ids;
    for (const auto& entry : UnitMap.Get())
        if (Table::MythicalUnit::Get(entry.key)) ids.push_back(entry.key);
    return ids;
}

// Answers whether the player owns the myth unit, has its ingredients on the field and has room for
// it. The cell index stays -1 unless the board is full, when it names the cell that the recipe
// will free.
bool NetPlayer::TryCanSpawnMyth(int unitId, int& spawnCellIndex) const {
    spawnCellIndex = -1;
    const auto* recipe = Table::MythicalUnit::Get(unitId);
    if (!recipe || !HasUnit(unitId) || recipe->GetAmount(UnitIds()) < 1) return false;
    int most = GetMaxPopluation();
    if (IsBoardFull()) {  // The recipe must empty at least one cell.
        for (const auto* need : recipe->NeedUnits) {
            auto wanted = std::ranges::count(recipe->NeedUnits, need);
            for (const PlayerUnit* unit : Units()) {
                if (unit->UnitId != need->Id || unit->IsHunting) continue;
                // A cell is freed only if the recipe uses up everything in it. If two of a unit
                // are needed, a cell holding two qualifies and a cell holding three does not.
                if (static_cast<ptrdiff_t>(GetCellUnits(unit->CellIndex, false).size()) > wanted) continue;
                spawnCellIndex = unit->CellIndex;
                // Leaves only the inner loop, so a later ingredient with a suitable cell replaces
                // the earlier choice.
                break;
            }
        }
        if (spawnCellIndex >= 0) return true;
    } else if (GetCount() < most || GetCount() - static_cast<int>(recipe->NeedUnits.size()) < most) {
        // The ingredients disappear, so being at the limit is fine if using them brings the count
        // below it. With a limit of 20 and three ingredients, 22 units pass and 23 do not.
        return true;
    }
    // Reached only for lack of room. A missing recipe, unit or ingredient has already returned
    // without a message.
    if (IsLocalPlayer()) Toast::Show(LocalizationManager::GetText("toast_ingame_population_full"));
    return false;
}

// ---- challenge boss, missions, result -------------------------------------------------------------------------------

void NetPlayer::StartChallengeBoss(int tableDataId, bool isFailed) {
    const auto* row = Table::ChallengeMonster::GetByGroupAndId(Match().WaveGroupTable().Id, tableDataId);
    // An id that is not in the current wave group leaves both the challenge and its cooldown as
    // they were.
    if (!row) return;
    ChallengeTableDataId = tableDataId;
    ChallengeBossCooltime = TavrinTimer::Create(isFailed ? row->FailedCooltime : row->Cooltime);
}

bool NetPlayer::CanChallengeBoss() const { return GetChallengeCooltime() <= 0 && !IsRunningChallengeBoss; }

// The cast filters out other kinds of bosses, and SourcePlayer tells apart the challenges of the
// two players.
bool NetPlayer::HasChallengeBoss() const {
    return std::ranges::any_of(Controllers::GetOrNew<MonsterContainer>().AllBoss(), [this](Monster* boss) {
        auto* challenge = dynamic_cast<ChallengeMonster*>(boss);
        return challenge && challenge->SourcePlayer.Get().Get() == this;
    });
}

void NetPlayer::ClearMission(int missionId) {
    // The length of the list is reported as missionClearCount, so an id must not be added twice.
    if (!IsClearMission(missionId)) MissionClearList.Add(missionId);
}

void NetPlayer::AddProfileProgress(int unitId, int spawnCount, int value) {
    auto before = ProfileUnlockMap.Find(unitId);
    // A full map refuses new units but still updates the ones it holds.
    if (!Mine() || (!before && ProfileUnlockMap.Full())) return;
    ProfileUnlockMap.Set(unitId, Sum(before.value_or(GDProfileUnlockData{}), {unitId, spawnCount, value}));
}
void NetPlayer::AddMythSpawnCount(int unitId) { AddProfileProgress(unitId, 1, 0); }
void NetPlayer::AddProfileValue(int unitId, int value) { AddProfileProgress(unitId, 0, value); }
void NetPlayer::SetProfileValue(int unitId, int value) {
    // Progress can only be added, so the difference is passed on. With 7 stored, setting 10 adds
    // 3, and a missing entry counts as 0.
    AddProfileValue(unitId, value - ProfileUnlockMap.Find(unitId).value_or(GDProfileUnlockData{}).value);
}

// Takes a snapshot of the player for the result, with coins as whole numbers. It reads relics,
// units and profile progress as they are now, so it must run while the units are still on the
// field.
GDPlayerContext NetPlayer::ToPlayerContext() const {
    auto whole = [](float value) { return ToWhole<int>(value); };
    auto spawned = [&](EUnitGradeType grade) { return GradeSpawnCounts[static_cast<size_t>(grade)]; };
    GDPlayerContext context{
        .userId = UserId,
        .nickName = NickName,
        .level = Level,
        .avatarUrl = AvatarUrl,
        .profileId = ProfileId,
        .frameId = FrameId,
        .spawnCount = SpawnCount,
        .epicSpawnCount = spawned(EUnitGradeType::Epic),
        .legendSpawnCount = spawned(EUnitGradeType::Legend),
        .mythicalSpawnCount = spawned(EUnitGradeType::Mythical),
        .gambleCount = TotalGambleCount(),
        .missionClearCount = static_cast<int>(MissionClearList.Size()),
        .upgradeAttackDamageCount = TotalAttackDamageUpgradeCount,
        .upgradeAttackSpeedCount = AttackSpeedUpgradeLevel,
        .upgradeSpawnLevel = SpawnUpgradeLevel,
        .point = whole(Point),
        .totalPoint = whole(TotalPoint),
        .consumePoint = whole(ConsumePoint),
        .specialPoint = whole(SpecialPoint),
        .totalSpecialPoint = whole(TotalSpecialPoint),
        .consumeSpecialPoint = whole(ConsumeSpecialPoint),
        .hasVIP = HasVIP,
        .hasVVIP = HasVVIP,
        .isFirstEnter = IsFirstEnter,
    };
    std::vector<PlayerUnit*> myths;
    for (PlayerUnit* unit : Units())
        if (unit->TableData().IsMythical()) myths.push_back(unit);
    // Puts the highest damage times speed first. The sort is stable, so equal units keep their
    // order on the field.
    std::ranges::stable_sort(myths, std::greater(),
                             [](const PlayerUnit* unit) { return unit->AttackDamage() * unit->AttackSpeed(); });
    for (const PlayerUnit* unit : myths) {
        context.mythUnitList.push_back(
            {unit->UnitId, unit->curSkinId, GetUnitLevel(unit->UnitId), unit->ExtraValue, whole(unit->AttackDamage())});
    }
    for (const auto& [id, data] : ProfileUnlockMap.Get()) {
        int base = id == 5114 || id == 5214 ? 5014 : id;  // These are other forms of unit 5014.
        auto& sum = context.profileUnlockInfos[base];
        // The first access creates an empty entry, and later forms add to it. With 2 spawns under
        // 5014 and 1 under 5114, the entry for 5014 ends at 3.
        sum = Sum(sum, {base, data.spawnCount, data.value});
    }
    return context;
}

int NetPlayer::TotalGambleCount() const {
    int sum = 0;
    for (size_t i = 0; i < GambleCounts.Size(); ++i) sum += GambleCounts[i];
    return sum;
}

// Averages this player's share of the damage and of the kills. Damage of 300 against 100 gives
// 0.75, kills of 5 against 5 give 0.5, and the result is 0.625. Without another player it compares
// with the damage of seat 1 and with one kill.
float NetPlayer::ContributionAmount(const NetPlayer* other) const {
    const auto* statistics = StaticsController::Instance();
    auto damageOf = [&](int seat) { return statistics ? static_cast<double>(statistics->GetTotalDamage(seat)) : 0; };
    double damage = damageOf(PlayerIndex), otherDamage = damageOf(other ? other->PlayerIndex.Get() : 1);
    int kills = TotalKill, otherKills = other ? other->TotalKill.Get() : 1;
    float sum = 0;
    int parts = 0;
    auto share = [&](double own, double others) {
        // A measure in which neither side has anything is left out, which avoids dividing zero by
        // zero and does not drag the average down.
        if (own <= 0 && others <= 0) return;
        sum += static_cast<float>(own / (own + others));
        ++parts;
    };
    share(damage, otherDamage);
    share(kills, otherKills);
    // With no measure to compare, both players count as equal.
    return parts == 0 ? 0.5f : sum / static_cast<float>(parts);
}
