// Battle commands: entering, progress reports, results and rewards. Each client reports its own result, which is capped
// by the progress that was reported during the battle.
#include <set>

#include "Data/NewcomerBonus.h"
#include "Data/ResetCalculator.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Data/Well512.h"
#include "Engine/Numbers.h"
#include "Server/GameServer.h"
#include "Server/Modules.h"

using enum EErrorCode;

namespace {

constexpr size_t MaxSeats = 2;
constexpr size_t MaxRoomNameBytes = 200, MaxConfigBytes = 1000;
constexpr size_t MaxAbandoned = 5;   // The player may have left a device offline, and quit battles on another since.
constexpr int MaxBossesPerWave = 6;  // For both players: wave boss, challenge and hunt.
constexpr int MaxStatCount = 10'000, MaxUnitStatCount = 100, MaxMyths = 20;  // Per battle.

struct Match {
    std::vector<GDRoomPlayer> seats;  // Both players receive the same seats.
    std::set<int64_t> entered;
    std::vector<int64_t> left;
    bool isPlayedOut = false, isWon = false;

    // A client can name anybody as its team mate. That counts only once the mate has entered too.
    bool HasTwoPlayers() const { return entered.size() == MaxSeats; }
    bool HasTeam() const { return HasTwoPlayers() || Find(seats, &GDRoomPlayer::isAI, true); }
    bool HasNewPartner(const std::string& user) const {
        return HasTwoPlayers() && std::ranges::any_of(seats, [&](const GDRoomPlayer& seat) {
                   return seat.userId != user && seat.isFirstEnter;
               });
    }
};

struct Battles {
    OrderedMap<std::string, Match> matches;
    OrderedMap<std::string, int64_t> rooms;  // Friend rooms and their owners.
};

int64_t RoleOf(const std::string& userId) { return ParseNumber<int64_t>(userId).value_or(0); }

GDRoomPlayer Seat(const Player& player, int index) {
    const GDRole& role = player.role;
    GDRoomPlayer seat{.userId = std::to_string(role.id),
                      .nickName = player.DisplayName(),
                      .avatarUrl = role.GetAvatarUrl(true),
                      .profileId = role.currentProfileId,
                      .frameId = role.currentFrameId,
                      .level = role.lv,
                      .playerIndex = index,
                      .hasVIP = role.HasVIP(),
                      .hasVVIP = role.HasVVIP(),
                      .isPassBooster = role.IsBoost(),
                      .dailyLuckId = role.GetDailyLuckyId(),
                      .isFirstEnter = role.totalGameCount == 0};
    for (const auto& [id, relic] : role.relics)
        if (relic.level > 0) seat.relics.push_back({id, relic.level});
    for (const auto& [id, unit] : role.units)
        if (unit.level > 0) seat.units.push_back({id, unit.level, unit.curSkin});
    return seat;
}

// The computer takes seat 1, with a copy of the player's units and relics. In a beginner's battles it also needs the
// myth unit that it demonstrates.
GDRoomPlayer ComputerFor(Player& player, bool isTutorial) {
    constexpr int DemonstratedMyth = 5004;
    GDRoomPlayer seat = Seat(player, 1);
    bool demonstrates = !isTutorial && player.role.NeedsMythDemonstration();
    if (demonstrates && !player.role.IsUnitOwned(DemonstratedMyth)) seat.units.push_back({DemonstratedMyth, 1});
    const auto& names = Table::AIName::Items();
    seat.userId = ComputerId;
    if (!names.empty())
        seat.nickName = names[static_cast<size_t>(RandomExtensions::RandomIndex(names, player.server.newSeed()))].Text;
    seat.avatarUrl.clear();
    seat.profileId = seat.frameId = 0;
    seat.isAI = true;
    seat.hasVIP = seat.hasVVIP = seat.isPassBooster = seat.isFirstEnter = false;
    seat.dailyLuckId = -1;
    for (GDRoomPlayerUnit& unit : seat.units) unit.curSkin = 0;
    return seat;
}

std::vector<GDRoomPlayer> SeatsOf(Player& player, const std::vector<std::string>& ids, const GDSessionConfig& config) {
    std::vector<GDRoomPlayer> seats;
    for (const std::string& id : ids) {
        const Player* one = player.server.Look(RoleOf(id));
        if (one) seats.push_back(Seat(*one, static_cast<int>(seats.size())));
    }
    bool wantsComputer = config.IsTutorialB() || config.IsAIMode();
    if (wantsComputer && seats.size() == 1) seats.push_back(ComputerFor(player, config.IsTutorial()));
    return seats;
}

// ---- entering -------------------------------------------------------------------------------------------------------

bool IsPlayed(const GameServer& server, const std::string& battle, const Match& match) {
    return std::ranges::any_of(match.seats, [&](const GDRoomPlayer& seat) {
        const Player* player = server.Look(RoleOf(seat.userId));
        return player && player->file.battle && player->file.battle->id == battle;
    });
}

void Store(Battles& battles, const GameServer& server, const std::string& battle, Match match) {
    for (auto one = battles.matches.begin(); one != battles.matches.end();)
        one = IsPlayed(server, one->first, one->second) ? std::next(one) : battles.matches.erase(one);
    battles.matches[battle] = std::move(match);
}

Match FindOrMakeMatch(const Battles& battles, Player& player, const std::string& battle, const InGame_Enter& command) {
    const Match* known = battles.matches.Get(battle);
    if (known && IsPlayed(player.server, battle, *known)) return *known;

    for (const std::string& id : command.playerIds) {
        const Player& other = Demand(player.server.Look(RoleOf(id)), INGAME_NOT_FOUND_USER);
        Demand(id == std::to_string(other.role.id), INGAME_NOT_FOUND_USER);  // "007" would alias the role 7.
    }
    return {.seats = SeatsOf(player, command.playerIds, command.config)};
}

ETutorial TutorialOf(const GDSessionConfig& config) {
    using enum ETutorial;
    for (ETutorial step : {TutorialStep_5, TutorialStep_5_1, TutorialStep_5_2}) {
        if (config.IsTutorialBSub(step)) return step;
    }
    return TutorialStep_1;
}

void Keep(PlayerFile& file, AbandonedBattle battle) {
    file.abandoned.insert(file.abandoned.begin(), std::move(battle));
    if (file.abandoned.size() > MaxAbandoned) file.abandoned.pop_back();
}

// Closes the running battle without a result. If no wave had begun, the player gets the stamina back. Tutorials cost
// none.
void Abandon(Player& player) {
    if (!player.file.battle) return;
    GDInGame battle = *std::exchange(player.file.battle, std::nullopt);
    bool isRefunded = battle.currentWave == 0 && !battle.sessionConfig.IsTutorial();
    if (isRefunded) {
        int cost = Table::CostConfig::Get().StaminaCost;
        player.role.AddItem(ItemType::Stamina, cost);
        player.role.AddQuestCount(EQuest::PayStamina, -cost);
    }
    Keep(player.file, {player.role.enteredRoomId, std::move(battle), isRefunded});
}

InGame_EnterR Enter(Battles& battles, Player& player, const InGame_Enter& command) {
    std::set<std::string> ids(command.playerIds.begin(), command.playerIds.end());
    Demand(ids.contains(std::to_string(player.role.id)), INGAME_NOT_FOUND_USER);
    Demand(ids.size() == command.playerIds.size() && ids.size() <= MaxSeats, INGAME_NOT_FOUND_USER);
    Demand(command.roomName.size() <= MaxRoomNameBytes, UNKOWN_ERROR);
    Demand(KivUtils::O2D(command.config).size() <= MaxConfigBytes, UNKOWN_ERROR);
    Demand(Table::WaveGroup::Has(command.config.waveGroup), TABLE_DATA_NOT_EXISTS);
    Demand(command.config.waveGroup != 2 || player.role.IsWaveRoadAllRewarded(1), USER_NOT_CLEAR_NORMAL);
    std::string battle = fmt::format("{} {}", command.roomName, fmt::join(ids, ";"));
    if (const GDSessionConfig& own = command.config; ids.size() == 1) {  // Solo room names need not be unique.
        battle += fmt::format(" {} {} {}", own.gameMode, own.waveGroup, own.startAt);
    }

    Match match = FindOrMakeMatch(battles, player, battle, command);
    Demand(!Has(match.left, player.role.id), INGAME_ALEADY_ENTERED);
    auto& running = player.file.battle;
    if (!running || running->id != battle) {
        Abandon(player);
        if (command.config.IsTutorial())
            Demand(!Has(player.role.tutorialList, TutorialOf(command.config)), TUTORIAL_ALEADY_COMPLETED);
        else
            player.Pay(ItemType::Stamina, Table::CostConfig::Get().StaminaCost);
        player.file.liveReports.clear();
        running = GDInGame{.id = battle,
                           .sessionConfig = command.config,
                           .playerIds = command.playerIds,
                           .isFirstEnter = player.role.totalGameCount == 0,
                           .startAt = Now()};
        for (const GDRoomPlayer& seat : match.seats) running->passBoosterMap[seat.userId] = seat.isPassBooster;
        player.role.enteredRoomId = command.roomName;
    }
    match.entered.insert(player.role.id);
    Store(battles, player.server, battle, match);
    return {.roomPlayers = match.seats};
}

InGame_AlreadyGameR RunningBattle(Player& player, const InGame_AlreadyGame&) {
    const auto& [battle, abandoned, lastResult] =
        std::tie(player.file.battle, player.file.abandoned, player.file.lastResult);
    InGame_AlreadyGameR reply;
    if (battle) reply = {battle->sessionConfig, battle->currentWave, {player.role.enteredRoomId}};
    for (const AbandonedBattle& one : abandoned) reply.rooms.push_back(one.roomName);
    if (lastResult) reply.rooms.push_back(lastResult->roomName);
    return reply;
}

// ---- progress reports, which may arrive twice or after the battle ---------------------------------------------------

bool IsRunning(const PlayerFile& file, const std::string& room) {
    return file.battle && room == file.role.enteredRoomId;
}

// The open battle of that name. Without a name, the running one.
GDInGame* BattleIn(PlayerFile& file, const std::string& room) {
    if (file.battle && (room.empty() || IsRunning(file, room))) return &*file.battle;
    AbandonedBattle* closed = room.empty() ? nullptr : Find(file.abandoned, &AbandonedBattle::roomName, room);
    return closed ? &closed->battle : nullptr;
}

struct Participant {
    Player* player;
    GDInGame* battle;
};

// Only the peer that runs the waves reports their start, and only a boss's owner reports its death, so a report counts
// for every player in the battle.
std::vector<Participant> TeamOf(Player& reporter, std::string room = {}) {
    std::vector<Participant> team;
    const GDInGame* battle = BattleIn(reporter.file, room);
    if (!battle) return team;
    if (room.empty()) room = reporter.role.enteredRoomId;
    for (const std::string& id : battle->playerIds) {
        Player* one = reporter.server.Find(RoleOf(id));
        GDInGame* theirs = one ? BattleIn(one->file, room) : nullptr;
        if (!theirs || theirs->id != battle->id) continue;
        one->Renew();  // Resets the daily quests before anything is counted.
        team.push_back({one, theirs});
    }
    return team;
}

void BeginWave(GDInGame& battle, int wave) {
    if (wave <= battle.currentWave || wave > Table::Wave::GetMaxWave(battle.sessionConfig.waveGroup)) return;
    battle.currentWave = wave;
    battle.waveList.push_back({.wave = wave, .startAt = NowMs()});
}

// Counts only for the sender, who may leave before the battle has begun for the other player.
void BeginFirstWave(Player& player, const InGame_InitializeWave&) {
    if (player.file.battle) BeginWave(*player.file.battle, 1);
}

void ReportWave(Player& reporter, const InGame_ClearWave& command) {
    for (auto [player, battle] : TeamOf(reporter, command.roomName)) BeginWave(*battle, command.wave);
}

void EndWave(Player& reporter, const InGame_KillWave& command) {
    for (auto [player, battle] : TeamOf(reporter)) {
        GDClearWaveItem* wave = Find(battle->waveList, &GDClearWaveItem::wave, command.wave);
        if (!wave || wave->isClear) continue;
        wave->isClear = true;
        wave->endAt = NowMs();
        if (!battle->sessionConfig.IsTutorial()) player->Count(EQuest::ClearWave);
    }
}

void CountBossKill(Player& reporter, const InGame_KillBoss& command) {
    const auto* floor = Find(Table::HuntMonster::Items(), &Table::HuntMonster::MonsterId, command.monsterConfigId);
    bool clearsDungeon = floor && !floor->Next;
    for (auto [player, battle] : TeamOf(reporter)) {
        if (std::ssize(battle->killBossIds) >= MaxBossesPerWave * std::max(1, battle->currentWave)) continue;
        battle->killBossIds.push_back(command.monsterConfigId);
        if (battle->sessionConfig.IsTutorial()) continue;
        player->Count(EQuest::KillBossMonster);
        if (clearsDungeon && battle->sessionConfig.waveGroup == 2) player->Count(EQuest::ClearDungeonHard);
    }
}

// Two myth units report their own live quests, which count once per battle.
void ReportLiveQuest(Player& player, const InGame_SetLiveQuest& command) {
    using enum Table::QuestType;
    const auto& row = Demand(Table::GameLiveQuest::Get(command.configId));
    Demand(row.type == WeaponMax || row.type == TransferSuccess, TABLE_DATA_NOT_EXISTS);
    Demand(player.file.battle.has_value(), INGAME_NOT_FOUND_DATA);
    if (player.file.battle->sessionConfig.IsTutorial() || Has(player.file.liveReports, row.id)) return;
    player.file.liveReports.push_back(row.id);
    player.CountLive(row, 1);
}

// ---- results --------------------------------------------------------------------------------------------------------

struct Result {
    const GDInGame& battle;
    const Match& match;
    const GDInGameResultContext& reported;
    int group, wave;  // The wave is capped by the progress reports.
    bool isClear;
    int score;

    const GDPlayerContext* Of(const std::string& user) const {
        return Find(reported.playerContexts, &GDPlayerContext::userId, user);
    }
};

// Whether the client closes a battle whose end it has missed, or that the player has given up.
bool IsUnfinished(const GDInGameResultContext& reported) {
    return reported.remainingMonsterCount == -1 && reported.playerContexts.empty();
}

// Returns whether this is a new best wave.
bool UpdateBest(GDRole& role, const Result& result) {
    GDWaveGroupItem& best = FindOrAdd(role.waveGroupList, result.group, &GDWaveGroupItem::waveGroup);
    bool isBest = result.wave > best.bestWave;
    if (isBest) {
        best.bestWave = result.wave;
        best.bestWaveUpdateTime = Now();
        best.bestWaveFailCount = 0;
    } else if (result.wave == best.bestWave && !result.isClear) {
        ++best.bestWaveFailCount;
    }
    best.bestScore = std::max(best.bestScore, result.score);
    best.clearCount += result.isClear;
    role.bestWave = std::max(role.bestWave, result.wave);
    role.bestScore = std::max(role.bestScore, result.score);
    role.clearCount += result.isClear;
    role.bestWaveFailCount = best.bestWaveFailCount;
    if (result.group == 1) role.statistics["normal_best_wave"] = best.bestWave;
    return isBest;
}

void CountVictory(Player& player, int group) {
    player.Count(EQuest::GameClear);
    if (group == 2) player.Count(EQuest::ClearHard);
}

// Some avatars are unlocked by what one unit did.
void CountForAvatars(GDRole& role, const GDPlayerContext& mine) {
    for (const Table::Profile& avatar : Table::Profile::Items()) {
        const Table::HiddenProfile* hidden = avatar.HiddenProfile;
        int unit = hidden ? hidden->UnitId : avatar.AchieveType == EQuest::SpawnMythicalUnit ? avatar.AchieveValue : 0;
        const GDProfileUnlockData* stats = mine.profileUnlockInfos.Get(unit);
        if (!stats) continue;
        bool byValue = hidden && hidden->CountType != EHiddenCountType::SpawnCount;
        role.AddUnlockCount(avatar.Id, std::clamp(byValue ? stats->value : stats->spawnCount, 0, MaxUnitStatCount));
    }
}

void CountQuests(Player& player, const Result& result) {
    auto add = [&](EQuest what, int count) { player.Count(what, std::min(count, MaxStatCount)); };
    const std::string me = std::to_string(player.role.id);
    bool isHard = result.group == 2;
    add(EQuest::GamePlay, 1);
    if (result.isClear) CountVictory(player, result.group);

    bool withBeginner = std::ranges::any_of(result.match.seats, [&](const GDRoomPlayer& seat) {
        return !seat.isAI && seat.userId != me && seat.level <= Table::GameConfig::Get().BeginnerHelpLevel;
    });
    bool hasCarried = result.reported.contributionAmount >= Table::UserConfig::Get().BusGuideContributionAmount;
    bool carriedBeginner = result.match.HasTwoPlayers() && withBeginner && hasCarried;
    add(EQuest::WithFriend, result.match.HasTwoPlayers());
    add(EQuest::BusGuide, carriedBeginner);
    if (player.IsStreaming()) {
        player.CountLive(Table::QuestType::CarryNewbee, carriedBeginner);
        player.CountLive(Table::QuestType::ClearHard, isHard && result.isClear);
        player.CountLive(Table::QuestType::ClearHardWave, isHard, result.wave);
    }

    int64_t monsters = 0;
    for (int i = 1; i <= result.wave; ++i) monsters += Table::Wave::GetWave(result.group, i)->SpawnCount;
    add(EQuest::KillMonster, Saturate<int>(monsters - std::max(0, result.reported.remainingMonsterCount)));

    const GDPlayerContext* mine = result.Of(me);
    if (!mine) return;
    add(EQuest::SpawnUnit, mine->spawnCount);
    add(EQuest::SpawnEpicUnit, mine->epicSpawnCount);
    add(EQuest::SpawnLegendUnit, mine->legendSpawnCount);
    add(EQuest::SpawnMythicalUnit, mine->mythicalSpawnCount);
    add(EQuest::TryGamble, mine->gambleCount);
    add(EQuest::MissionClear, mine->missionClearCount);
    add(EQuest::UpgradeAttackDamage, mine->upgradeAttackDamageCount);
    add(EQuest::UpgradeAttackSpeed, mine->upgradeAttackSpeedCount);
    add(EQuest::UpgradeSpawnLevel, mine->upgradeSpawnLevel);

    // The team mate helps towards a myth unit in the first battle, and in the second if the first brought none.
    if (mine->mythicalSpawnCount > 0)
        player.role.statistics["special_confirm"] = 1;
    else if (player.role.totalGameCount == 1)
        player.role.statistics["special_mythical"] = 1;
    CountForAvatars(player.role, *mine);
}

// Adds the battle to the player's history, and to the ranking if it is their best in this wave group.
void RecordResult(Player& player, const Result& result) {
    float reportedShare = result.reported.contributionAmount;
    float share = std::isnan(reportedShare) ? 0.5f : std::clamp(reportedShare, 0.0f, 1.0f);
    bool sitsFirst = RoleOf(result.match.seats.front().userId) == player.role.id;
    GDBattleHistory history{
        .waveGroup = result.group, .wave = result.wave, .score = result.score, .amount = sitsFirst ? share : 1 - share};
    GDRankingData rank{.wave = history.wave, .amount = history.amount, .score = static_cast<double>(history.score)};
    for (const GDRoomPlayer& seat : result.match.seats) {
        std::vector<int> units;
        std::vector<GDMythUnit> myths;
        if (const GDPlayerContext* reported = result.Of(seat.userId)) {
            for (const GDInGameMythInfo& myth : reported->mythUnitList | std::views::take(MaxMyths)) {
                units.push_back(myth.unitId);
                myths.push_back({myth.unitId, myth.skinId});
            }
        }
        rank.players.push_back({RoleOf(seat.userId), seat.avatarUrl, seat.profileId, seat.frameId, seat.nickName,
                                seat.level, seat.hasVIP, seat.hasVVIP, units, myths});
        history.players.push_back(
            {seat.userId, seat.avatarUrl, seat.profileId, seat.frameId, seat.nickName, seat.level, units, myths});
    }
    if (rank.score > Entry(player.file.best, result.group).score) player.file.best[result.group] = std::move(rank);
    player.role.AddBattleHistory(std::move(history));
}

Rewards::List Earnings(Player& player, const Result& result, int firstWave, bool isBoost) {
    std::vector<Reward> rewards;
    for (int i = firstWave; i <= result.wave; ++i) {
        std::ranges::copy(Table::Wave::GetWave(result.group, i)->Rewards, std::back_inserter(rewards));
    }
    Rewards::List earned = player.Roll(rewards);

    auto luck = [&](int place) {  // The parameters are an item and a count.
        return ToWhole<int>(
            Table::DailyLuck::GetValue(player.role.GetDailyLuckyId(), ELuckBuffType::GameReward, place));
    };
    if (result.wave >= firstWave && luck(1) > 0) earned.push_back({luck(0), 0, luck(1), 0});
    earned = Rewards::GroupBy(earned);
    if (result.match.HasNewPartner(std::to_string(player.role.id))) {
        for (FixedReward& reward : earned) {
            if (NewcomerBonus::Covers(reward.ItemType)) reward.Count *= NewcomerBonus::Factor;
        }
    }
    if (isBoost) {
        double ratio = static_cast<double>(Table::WavePassConfig::Get().WavePassBoostRatio);
        for (FixedReward& reward : earned) {
            if (reward.ItemType == ItemType::PassPoint) reward.Count = RoundToInt(reward.Count * ratio);
        }
    }
    return earned;
}

void OfferAfter(Player& player, const Result& result, const GDWaveGroupItem& former) {
    // The players reached the last of these waves, but cleared it only if they won.
    int cleared = result.wave - !result.isClear, clearedBefore = former.bestWave - (former.clearCount == 0);
    // The parameters are a wave group and a wave.
    player.Offer(EShopTriggerType::ClearWave, [&](const auto& held) {
        return Entry(held, 0) == static_cast<float>(result.group) &&
               Entry(held, 1) > static_cast<float>(clearedBefore) && Entry(held, 1) <= static_cast<float>(cleared);
    });
    if (result.wave <= former.bestWave && !result.isClear) {
        player.Offer(EShopTriggerType::BestWaveFailed,
                     [&](const auto& least) { return static_cast<float>(result.wave) >= Entry(least, 0); });
    }
}

// Counts the battle for everything that depends on it, and pays for its waves.
InGame_FinishR Credit(Player& player, const Result& result) {
    GDRole& role = player.role;
    bool isTutorial = result.battle.sessionConfig.IsTutorial();
    InGame_FinishR reply{
        .firstReward = role.totalGameCount == 0, .score = result.score, .isBoost = role.IsBoost() && !isTutorial};

    const GDWaveGroupItem former = role.GetOrNewWaveGroup(result.group);
    reply.isBestWave = UpdateBest(role, result);
    player.SetCount(result.group == 2 ? EQuest::ClearTargetWaveHard : EQuest::ClearTargetWave,
                    std::max(former.bestWave, result.wave));
    if (!isTutorial) {
        ++role.totalGameCount;
        CountQuests(player, result);
        if (result.match.HasTeam() && !IsUnfinished(result.reported)) RecordResult(player, result);
    }
    OfferAfter(player, result, former);

    // A tutorial costs no stamina, so it pays for each wave only once, however often it is started.
    int firstWave = isTutorial ? former.bestWave + 1 : 1;
    reply.rewardList = player.Grant(Earnings(player, result, firstWave, reply.isBoost));
    role.wavePass.boostTimes -= reply.isBoost;
    const auto& odds = Table::GameConfig::Get().BonusRatioWeights;
    reply.bonusRatioIndex = odds.empty() ? 0 : RandomExtensions::RandomRatio(odds, player.server.newSeed());
    return reply;
}

// Counts the victory for a team mate who has closed the battle before this result arrived.
void ShareVictory(Player& winner, const Result& result, const std::string& room) {
    for (const std::string& id : result.battle.playerIds) {
        Player* mate = winner.server.Find(RoleOf(id));
        if (!mate || std::erase(mate->file.missedEnds, room) == 0) continue;
        std::erase_if(mate->file.abandoned, [&](const AbandonedBattle& one) { return one.roomName == room; });
        mate->Renew();
        const GDWaveGroupItem former = mate->role.GetOrNewWaveGroup(result.group);
        UpdateBest(mate->role, result);
        CountVictory(*mate, result.group);
        OfferAfter(*mate, result, former);
    }
}

// A restart of the servers forgets the matches. Nobody can play on then, so they count as played out.
Match Restore(Player& player, const GDInGame& battle, const std::string& room) {
    Match match{.seats = SeatsOf(player, battle.playerIds, battle.sessionConfig),
                .entered = {player.role.id},
                .isPlayedOut = true};
    for (GDRoomPlayer& seat : match.seats) {
        const Player* one = player.server.Look(RoleOf(seat.userId));
        if (!one || one->role.enteredRoomId != room) continue;
        match.entered.insert(one->role.id);
        bool hasFinished = one->file.lastResult && one->file.lastResult->roomName == room;
        seat.isFirstEnter = one->role.totalGameCount == hasFinished;
        match.isWon |= hasFinished && one->file.lastResult->isClear;
    }
    return match;
}

// Of a battle for two, a player may miss the end: their connection is lost, their game is closed, the team mate plays
// on without them, or the servers restart. They are paid for the waves. Otherwise, the player gave up.
bool HasGivenUp(const InGame_Finish& command, const GDInGame& battle, const Match& match) {
    bool missedEnd = battle.playerIds.size() == MaxSeats && (match.isPlayedOut || command.isDisconnected);
    return IsUnfinished(command.context) && (!missedEnd || battle.currentWave == 0);
}

// Takes the battle out of the player's file, because its result has arrived.
void Close(Player& player, const std::string& room) {
    PlayerFile& file = player.file;
    if (IsRunning(file, room)) return file.battle.reset();
    auto closed = std::ranges::find(file.abandoned, room, &AbandonedBattle::roomName);
    if (closed->isRefunded) {  // The player may have spent it since.
        int left = player.role.GetItemCount(ItemType::Stamina);
        player.Pay(ItemType::Stamina, std::min(Table::CostConfig::Get().StaminaCost, left));
    }
    file.abandoned.erase(closed);
}

Result Judge(const InGame_Finish& command, const GDInGame& battle, const Match& match) {
    const int group = battle.sessionConfig.waveGroup, last = Table::Wave::GetMaxWave(group);
    // The team mate may have gone on since the client asked for the wave of a battle that it can't rejoin.
    int reached = IsUnfinished(command.context) ? battle.currentWave : command.wave;
    int wave = std::clamp(reached, 0, std::min(battle.currentWave, last));
    bool isWon = command.isClear || (match.isWon && !command.hasQuit);
    bool isClear = isWon && wave > 0 && wave == last && !battle.sessionConfig.IsTutorial();
    return {battle, match, command.context, group, wave, isClear, battle.CalculateRoomScore()};
}

// The team mate may have won the battle, and be offline.
void AwaitVictory(PlayerFile& file, const std::string& room) {
    file.missedEnds.insert(file.missedEnds.begin(), room);
    if (file.missedEnds.size() > MaxAbandoned) file.missedEnds.pop_back();
}

// While this device was offline, another one closed the battle and was paid for its waves.
InGame_FinishR CountLate(Player& player, const Result& result, const std::string& room) {
    if (result.isClear) {
        AwaitVictory(player.file, room);  // Then the player gets a share, too.
        ShareVictory(player, result, room);
    }
    if (result.match.HasTeam()) RecordResult(player, result);
    player.file.lastResult->isClear = result.isClear;
    return {};
}

InGame_FinishR Finish(Battles& battles, Player& player, const InGame_Finish& command) {
    PlayerFile& file = player.file;
    const bool isUnfinished = IsUnfinished(command.context);
    const std::string room = command.roomName.empty() ? player.role.enteredRoomId : command.roomName;
    bool isLate = false;  // See CountLate().
    if (!command.roomName.empty() && !IsRunning(file, room)) {
        const AbandonedBattle* closed = Find(file.abandoned, &AbandonedBattle::roomName, room);
        isLate = !isUnfinished && closed && closed->isPaid;
        if (!isLate && file.lastResult && file.lastResult->roomName == room) return file.lastResult->reply;
        if (isUnfinished) return {};  // It is closed already.
    }
    const GDInGame battle = Demand(BattleIn(file, command.roomName), INGAME_NOT_FOUND_DATA);

    Match* known = battles.matches.Get(battle.id);
    if (known) {
        known->left.push_back(player.role.id);
        known->isPlayedOut |= !isUnfinished;
    }
    const Match match = known ? *known : Restore(player, battle, room);
    if (HasGivenUp(command, battle, match)) {
        Abandon(player);
        return {};
    }
    Close(player, room);

    // The short tutorials of plan B report no waves; they pay on completion instead.
    file.lastResult = BattleAnswer{.roomName = room};
    if (battle.sessionConfig.IsTutorialB()) return {};

    const Result result = Judge(command, battle, match);
    if (known) known->isWon |= result.isClear;
    if (isLate) return CountLate(player, result, room);
    if (result.isClear)
        ShareVictory(player, result, room);
    else if (!command.hasQuit && result.wave == Table::Wave::GetMaxWave(result.group))
        AwaitVictory(file, room);
    file.lastResult->reply = Credit(player, result);
    file.lastResult->isClear = result.isClear;
    if (isUnfinished && !result.isClear) Keep(file, {.roomName = room, .battle = battle, .isPaid = true});
    return file.lastResult->reply;
}

// The reward for an ad. The client retries after a timeout, so a repeated claim returns the first result.
RespSyncReward ClaimBonus(Player& player, const InGame_ClaimBonusReward&) {
    const auto& settings = Table::GameConfig::Get();
    BattleAnswer& last = Demand(player.file.lastResult ? &*player.file.lastResult : nullptr, INGAME_NOT_FOUND_DATA);
    if (last.bonus) return {.reward = *last.bonus};
    Demand(player.role.GetStatisticsByToday("bonus_reward") < settings.GameResultBonusTime, NOT_ENOUGH_ADS_COUNT);

    Rewards::List more;
    for (const GDRewardData& reward : last.reply.rewardList) {
        if (std::ranges::count(settings.BonusItemId, reward.type) == 0) continue;
        float count = static_cast<float>(reward.value),
              all = (Entry(settings.BonusRatioValues, last.reply.bonusRatioIndex) + 1) * count;
        more.push_back({reward.type, reward.itemId, ToWhole<int>(static_cast<double>(std::ceil(all) - count)), 0});
    }
    last.bonus = player.Grant(more);
    Demand(!last.bonus->empty(), INGAME_NOT_FOUND_DATA);
    player.role.IncStatisticsToday("bonus_reward");
    player.CountAd();
    return {.reward = *last.bonus};
}

// ---- friend rooms ---------------------------------------------------------------------------------------------------

void OpenRoom(Battles& battles, Player& player, const InGame_SetRoomId& command) {
    const int64_t* owner = battles.rooms.Get(command.roomId);
    Demand(!command.roomId.empty() && command.roomId.size() <= MaxRoomNameBytes, UNKOWN_ERROR);
    Demand(!owner || *owner == player.role.id, INGAME_ALEADY_ENTERED);
    auto former = std::ranges::find(battles.rooms, player.role.id, [](const auto& room) { return room.second; });
    if (former != battles.rooms.end()) battles.rooms.erase(former);  // A player owns one room at a time.
    battles.rooms[command.roomId] = player.role.id;
}

void CloseRoom(Battles& battles, Player& player, const InGame_DelRoomId& command) {
    const int64_t* owner = battles.rooms.Get(command.roomId);
    if (owner && *owner == player.role.id) battles.rooms.erase(command.roomId);
}

}  // namespace

void AddBattleCommands(GameServer& server) {
    auto battles = std::make_shared<Battles>();
    server.On<InGame_Enter>(
        [=](Player& player, const InGame_Enter& command) { return Enter(*battles, player, command); });
    server.On<InGame_AlreadyGame>(RunningBattle);
    server.On<InGame_InitializeWave>(BeginFirstWave);
    server.On<InGame_ClearWave>(ReportWave);
    server.On<InGame_KillWave>(EndWave);
    server.On<InGame_KillBoss>(CountBossKill);
    server.On<InGame_Finish>(
        [=](Player& player, const InGame_Finish& command) { return Finish(*battles, player, command); });
    server.On<InGame_ClaimBonusReward>(ClaimBonus);
    server.On<InGame_SetRoomId>(
        [=](Player& player, const InGame_SetRoomId& command) { OpenRoom(*battles, player, command); });
    server.On<InGame_DelRoomId>(
        [=](Player& player, const InGame_DelRoomId& command) { CloseRoom(*battles, player, command); });
    server.On<InGame_GetRoomInfo>([=](Player& player, const InGame_GetRoomInfo& command) {
        Demand(battles->rooms.contains(command.roomId), ROOM_NOT_FOUND);
        return InGame_GetRoomInfoR{player.role.roomInfo};
    });
    server.On<InGame_Check>(
        [=](Player&, const InGame_Check& command) { return InGame_CheckR{battles->rooms.contains(command.roomName)}; });
    server.On<InGame_SetLiveQuest>(ReportLiveQuest);
}
