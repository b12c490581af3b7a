// Battle commands: entering, progress reports, results and rewards. Everybody who has entered a battle has their own
// record of it (BattleRecord in Player.h), which either player's reports advance. Every wave in it is paid once,
// however the battle ends: by its result, when the player starts the game again, or when they enter another battle.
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
constexpr size_t MaxBattles = 5;     // Per player. The result of an older one is no longer answered.
constexpr int MaxBossesPerWave = 6;  // For both players: wave boss, challenge and hunt.
constexpr int MaxStatCount = 10'000, MaxUnitStatCount = 100, MaxMyths = 20;  // Per battle.

using Rooms = OrderedMap<std::string, int64_t>;  // Friend rooms and their owners.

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
        const Player& one = Demand(player.server.Look(RoleOf(id)), INGAME_NOT_FOUND_USER);
        Demand(id == std::to_string(one.role.id), INGAME_NOT_FOUND_USER);  // "007" would alias the role 7.
        seats.push_back(Seat(one, static_cast<int>(seats.size())));
        if (ids.size() > 1) {  // A newcomer hasn't fought beside a person yet, though perhaps beside the computer.
            const GDAchievementQuestItem* together = one.role.achievementQuest.GetQuest(EQuest::WithFriend);
            seats.back().isFirstEnter = !together || together->count == 0;
        }
    }
    bool wantsComputer = config.IsTutorialB() || config.IsAIMode();
    if (wantsComputer && seats.size() == 1) seats.push_back(ComputerFor(player, config.IsTutorial()));
    return seats;
}

// ---- the records of a battle ----------------------------------------------------------------------------------------

// Without a name, the player's last battle.
BattleRecord* BattleIn(PlayerFile& file, const std::string& room = {}) {
    if (room.empty()) return file.battles.empty() ? nullptr : &file.battles.front();
    return Find(file.battles, &BattleRecord::roomName, room);
}

struct Participant {
    Player* player;
    BattleRecord* battle;
};

// Everybody who has entered this battle, with their own record of it.
std::vector<Participant> TeamOf(GameServer& server, const GDInGame& battle) {
    std::vector<Participant> team;
    for (const std::string& id : battle.playerIds) {
        Player* one = server.Find(RoleOf(id));
        if (!one) continue;
        one->Renew();  // Resets the daily quests before anything is counted.
        for (BattleRecord& theirs : one->file.battles)
            if (theirs.progress.id == battle.id) team.push_back({one, &theirs});
    }
    return team;
}

// ---- what a battle pays ---------------------------------------------------------------------------------------------

// The human team mate, once they have entered, too.
const GDRoomPlayer* PartnerOf(const Player& player, const BattleRecord& battle) {
    auto isPartner = [&](const GDRoomPlayer& one) { return !one.isAI && RoleOf(one.userId) != player.role.id; };
    auto found = std::ranges::find_if(battle.players, isPartner);
    return found == battle.players.end() ? nullptr : &*found;
}

// The player as they entered. Their boost and luck last until the battle ends, even if that is on the next day.
GDRoomPlayer SeatOf(const Player& player, const BattleRecord& battle) {
    const GDRoomPlayer* seat = Find(battle.players, &GDRoomPlayer::userId, std::to_string(player.role.id));
    return seat ? *seat : GDRoomPlayer();
}

const GDPlayerContext* StatisticsOf(const std::string& user, const GDInGameResultContext& reported) {
    return Find(reported.playerContexts, &GDPlayerContext::userId, user);
}

// Returns whether this is a new best wave.
bool UpdateBest(GDRole& role, const GDInGame& battle, bool isClear) {
    const int group = battle.sessionConfig.waveGroup, wave = battle.currentWave, score = battle.CalculateRoomScore();
    GDWaveGroupItem& best = FindOrAdd(role.waveGroupList, group, &GDWaveGroupItem::waveGroup);
    bool isBest = wave > best.bestWave;
    if (isBest) {
        best.bestWave = wave;
        best.bestWaveUpdateTime = Now();
        best.bestWaveFailCount = 0;
    } else if (wave == best.bestWave && !isClear) {
        ++best.bestWaveFailCount;
    }
    best.bestScore = std::max(best.bestScore, score);
    best.clearCount += isClear;
    role.bestWave = std::max(role.bestWave, wave);
    role.bestScore = std::max(role.bestScore, score);
    role.clearCount += isClear;
    role.bestWaveFailCount = best.bestWaveFailCount;
    if (group == 1) role.statistics["normal_best_wave"] = best.bestWave;
    return isBest;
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

void CountQuests(Player& player, const BattleRecord& battle, const GDInGameResultContext& reported) {
    auto add = [&](EQuest what, int count) { player.Count(what, std::min(count, MaxStatCount)); };
    const int group = battle.progress.sessionConfig.waveGroup, wave = battle.progress.currentWave;
    add(EQuest::GamePlay, 1);

    const GDRoomPlayer* partner = PartnerOf(player, battle);
    bool hasCarried = reported.contributionAmount >= Table::UserConfig::Get().BusGuideContributionAmount;
    bool carriedBeginner = hasCarried && partner && partner->level <= Table::GameConfig::Get().BeginnerHelpLevel;
    add(EQuest::WithFriend, partner != nullptr);
    add(EQuest::BusGuide, carriedBeginner);
    if (player.IsStreaming()) {
        player.CountLive(Table::QuestType::CarryNewbee, carriedBeginner);
        player.CountLive(Table::QuestType::ClearHardWave, group == 2, wave);
    }

    // Whoever has joined a friend's room has followed the friend's invitation.
    for (const auto& [guest, theirs] : TeamOf(player.server, battle.progress)) {
        bool isInvited = battle.progress.sessionConfig.isCreate && theirs->progress.sessionConfig.isJoin;
        if (isInvited && partner) player.CountInvitation(*guest, partner->isFirstEnter);
    }

    int64_t monsters = 0;
    for (int i = 1; i <= wave; ++i) monsters += Table::Wave::GetWave(group, i)->SpawnCount;
    add(EQuest::KillMonster, Saturate<int>(monsters - std::max(0, reported.remainingMonsterCount)));

    const GDPlayerContext* mine = StatisticsOf(std::to_string(player.role.id), reported);
    // The team mate helps towards a myth unit in the first battle, and in the second if the first brought none.
    if (mine && mine->mythicalSpawnCount > 0)
        player.role.statistics["special_confirm"] = 1;
    else if (player.role.totalGameCount == 1)
        player.role.statistics["special_mythical"] = 1;

    if (!mine) return;  // The player hasn't seen the end.
    add(EQuest::SpawnUnit, mine->spawnCount);
    add(EQuest::SpawnEpicUnit, mine->epicSpawnCount);
    add(EQuest::SpawnLegendUnit, mine->legendSpawnCount);
    add(EQuest::SpawnMythicalUnit, mine->mythicalSpawnCount);
    add(EQuest::TryGamble, mine->gambleCount);
    add(EQuest::MissionClear, mine->missionClearCount);
    add(EQuest::UpgradeAttackDamage, mine->upgradeAttackDamageCount);
    add(EQuest::UpgradeAttackSpeed, mine->upgradeAttackSpeedCount);
    add(EQuest::UpgradeSpawnLevel, mine->upgradeSpawnLevel);
    CountForAvatars(player.role, *mine);
}

// Adds the battle to the player's history, and to the ranking if it is their best in this wave group.
void RecordResult(Player& player, const BattleRecord& battle, const GDInGameResultContext& reported) {
    const int group = battle.progress.sessionConfig.waveGroup;
    // Nobody knows the shares if the player hasn't seen the end.
    bool isKnown = reported.remainingMonsterCount >= 0 && !std::isnan(reported.contributionAmount);
    float share = isKnown ? std::clamp(reported.contributionAmount, 0.0f, 1.0f) : 0.5f;
    bool sitsFirst = RoleOf(battle.players.front().userId) == player.role.id;
    GDBattleHistory history{.waveGroup = group,
                            .wave = battle.progress.currentWave,
                            .score = battle.progress.CalculateRoomScore(),
                            .amount = sitsFirst ? share : 1 - share};
    GDRankingData rank{.wave = history.wave, .amount = history.amount, .score = static_cast<double>(history.score)};
    for (const GDRoomPlayer& seat : battle.players) {
        std::vector<int> units;
        std::vector<GDMythUnit> myths;
        if (const GDPlayerContext* theirs = StatisticsOf(seat.userId, reported)) {
            for (const GDInGameMythInfo& myth : theirs->mythUnitList | std::views::take(MaxMyths)) {
                units.push_back(myth.unitId);
                myths.push_back({myth.unitId, myth.skinId});
            }
        }
        rank.players.push_back({RoleOf(seat.userId), seat.avatarUrl, seat.profileId, seat.frameId, seat.nickName,
                                seat.level, seat.hasVIP, seat.hasVVIP, units, myths});
        history.players.push_back(
            {seat.userId, seat.avatarUrl, seat.profileId, seat.frameId, seat.nickName, seat.level, units, myths});
    }
    if (rank.score > Entry(player.file.best, group).score) player.file.best[group] = std::move(rank);
    player.role.AddBattleHistory(std::move(history));
}

Rewards::List Earnings(Player& player, const BattleRecord& battle, int firstWave) {
    std::vector<Reward> rewards;
    for (int i = firstWave; i <= battle.progress.currentWave; ++i) {
        const Table::Wave& wave = *Table::Wave::GetWave(battle.progress.sessionConfig.waveGroup, i);
        std::ranges::copy(wave.Rewards, std::back_inserter(rewards));
    }
    Rewards::List earned = player.Roll(rewards);

    auto luck = [id = SeatOf(player, battle).dailyLuckId](int place) {  // The parameters are an item and a count.
        return ToWhole<int>(Table::DailyLuck::GetValue(id, ELuckBuffType::GameReward, place));
    };
    if (firstWave == 1 && luck(1) > 0) earned.push_back({luck(0), 0, luck(1), 0});
    earned = Rewards::GroupBy(earned);
    if (const GDRoomPlayer* partner = PartnerOf(player, battle); partner && partner->isFirstEnter) {
        for (FixedReward& reward : earned) {
            if (NewcomerBonus::Covers(reward.ItemType)) reward.Count *= NewcomerBonus::Factor;
        }
    }
    if (battle.answer->isBoost) {
        double ratio = static_cast<double>(Table::WavePassConfig::Get().WavePassBoostRatio);
        for (FixedReward& reward : earned) {
            if (reward.ItemType == ItemType::PassPoint) reward.Count = RoundToInt(reward.Count * ratio);
        }
    }
    return earned;
}

// Pays for the waves from `firstWave` on, and counts the victory if it is new.
void Pay(Player& player, BattleRecord& battle, int firstWave, bool isClear) {
    const GDSessionConfig& config = battle.progress.sessionConfig;
    const GDWaveGroupItem former = player.role.GetOrNewWaveGroup(config.waveGroup);
    const bool isHard = config.waveGroup == 2;
    battle.answer->score = battle.progress.CalculateRoomScore();
    battle.answer->isBestWave |= UpdateBest(player.role, battle.progress, isClear);
    player.SetCount(isHard ? EQuest::ClearTargetWaveHard : EQuest::ClearTargetWave,
                    std::max(former.bestWave, battle.progress.currentWave));
    if (isClear) {
        player.Count(EQuest::GameClear);
        if (isHard) player.Count(EQuest::ClearHard);
        if (isHard && player.IsStreaming()) player.CountLive(Table::QuestType::ClearHard, 1);
    }
    // The players reached the last of these waves, but cleared it only if they won.
    int cleared = battle.progress.currentWave - !isClear, clearedBefore = former.bestWave - (former.clearCount == 0);
    player.Offer(EShopTriggerType::ClearWave, [&](const auto& held) {  // The parameters are a wave group and a wave.
        return Entry(held, 0) == static_cast<float>(config.waveGroup) &&
               Entry(held, 1) > static_cast<float>(clearedBefore) && Entry(held, 1) <= static_cast<float>(cleared);
    });

    // A tutorial costs no stamina, so it pays for each wave only once, however often it is started.
    if (config.IsTutorial()) firstWave = std::max(firstWave, former.bestWave + 1);
    std::ranges::copy(player.Grant(Earnings(player, battle, firstWave)), std::back_inserter(battle.answer->rewardList));
}

// Counts the battle, and pays for it. It has cost nothing if no wave had begun.
void Close(Player& player, BattleRecord& battle, const GDInGameResultContext& reported) {
    if (battle.answer || battle.progress.currentWave == 0) return;
    GDRole& role = player.role;
    const bool isTutorial = battle.progress.sessionConfig.IsTutorial();
    const auto& odds = Table::GameConfig::Get().BonusRatioWeights;
    battle.answer = InGame_FinishR{
        .firstReward = role.totalGameCount == 0,
        .isBoost = SeatOf(player, battle).isPassBooster && role.wavePass.boostTimes > 0 && !isTutorial,
        .bonusRatioIndex = odds.empty() ? 0 : RandomExtensions::RandomRatio(odds, player.server.newSeed())};
    role.wavePass.boostTimes -= battle.answer->isBoost;
    if (!isTutorial) {
        ++role.totalGameCount;
        CountQuests(player, battle, reported);
        if (battle.players.size() == MaxSeats) RecordResult(player, battle, reported);
    }
    Pay(player, battle, 1, battle.isWon);
    if (!battle.answer->isBestWave && !battle.isWon) {
        player.Offer(EShopTriggerType::BestWaveFailed, [&](const auto& least) {
            return static_cast<float>(battle.progress.currentWave) >= Entry(least, 0);
        });
    }
}

// ---- progress reports, which may arrive twice or after the battle ---------------------------------------------------

// The short tutorials of plan B pay on completion instead.
void BeginWave(Player& player, BattleRecord& battle, int wave) {
    GDInGame& progress = battle.progress;
    const GDSessionConfig& config = progress.sessionConfig;
    if (wave <= progress.currentWave || wave > Table::Wave::GetMaxWave(config.waveGroup) || config.IsTutorialB())
        return;
    if (progress.currentWave == 0 && !config.IsTutorial()) {  // The player may have spent it on another device.
        int left = player.role.GetItemCount(ItemType::Stamina);
        player.Pay(ItemType::Stamina, std::min(Table::CostConfig::Get().StaminaCost, left));
    }
    const int former = std::exchange(progress.currentWave, wave);
    progress.waveList.push_back({.wave = wave, .startAt = NowMs()});
    if (battle.answer) Pay(player, battle, former + 1, false);
}

// Counts only for the sender, who may leave before the battle has begun for the other player.
void BeginFirstWave(Player& player, const InGame_InitializeWave&) {
    if (BattleRecord* battle = BattleIn(player.file)) BeginWave(player, *battle, 1);
}

// Only the peer that runs the waves reports their start, and only a boss's owner reports its death, so a report counts
// for everybody who still fights. A late one also counts for its sender.
std::vector<Participant> FightersWith(Player& reporter, const std::string& room = {}) {
    const BattleRecord* own = BattleIn(reporter.file, room);
    if (!own) return {};
    std::vector<Participant> team = TeamOf(reporter.server, own->progress);
    std::erase_if(team, [&](const Participant& one) {
        bool isFighting = !one.battle->answer && one.battle == BattleIn(one.player->file);
        return !isFighting && one.player != &reporter;
    });
    return team;
}

void ReportWave(Player& reporter, const InGame_ClearWave& command) {
    for (auto [player, battle] : FightersWith(reporter, command.roomName)) BeginWave(*player, *battle, command.wave);
}

void EndWave(Player& reporter, const InGame_KillWave& command) {
    for (auto [player, battle] : FightersWith(reporter)) {
        GDClearWaveItem* wave = Find(battle->progress.waveList, &GDClearWaveItem::wave, command.wave);
        if (!wave || wave->isClear) continue;
        wave->isClear = true;
        wave->endAt = NowMs();
        if (!battle->progress.sessionConfig.IsTutorial()) player->Count(EQuest::ClearWave);
    }
}

void CountBossKill(Player& reporter, const InGame_KillBoss& command) {
    const auto* floor = Find(Table::HuntMonster::Items(), &Table::HuntMonster::MonsterId, command.monsterConfigId);
    bool clearsDungeon = floor && !floor->Next;
    for (auto [player, battle] : FightersWith(reporter)) {
        GDInGame& progress = battle->progress;
        if (std::ssize(progress.killBossIds) >= MaxBossesPerWave * std::max(1, progress.currentWave)) continue;
        progress.killBossIds.push_back(command.monsterConfigId);
        if (progress.sessionConfig.IsTutorial()) continue;
        player->Count(EQuest::KillBossMonster);
        if (clearsDungeon && progress.sessionConfig.waveGroup == 2) player->Count(EQuest::ClearDungeonHard);
    }
}

// Two myth units report their own live quests, which count once per battle.
void ReportLiveQuest(Player& player, const InGame_SetLiveQuest& command) {
    using enum Table::QuestType;
    const auto& row = Demand(Table::GameLiveQuest::Get(command.configId));
    Demand(row.type == WeaponMax || row.type == TransferSuccess, TABLE_DATA_NOT_EXISTS);
    BattleRecord& battle = Demand(BattleIn(player.file), INGAME_NOT_FOUND_DATA);
    if (battle.progress.sessionConfig.IsTutorial() || Has(battle.liveQuests, row.id)) return;
    battle.liveQuests.push_back(row.id);
    player.CountLive(row, 1);
}

// ---- entering and leaving -------------------------------------------------------------------------------------------

// The battle that the player can return to. A tutorial is started anew instead.
BattleRecord* RunningBattle(PlayerFile& file) {
    BattleRecord* last = BattleIn(file);
    bool isRunning = last && !last->answer && last->progress.currentWave > 0;
    return isRunning && !last->progress.sessionConfig.IsTutorial() ? last : nullptr;
}

ETutorial TutorialOf(const GDSessionConfig& config) {
    using enum ETutorial;
    for (ETutorial step : {TutorialStep_5, TutorialStep_5_1, TutorialStep_5_2}) {
        if (config.IsTutorialBSub(step)) return step;
    }
    return TutorialStep_1;
}

// Notes in everybody's record who has entered the battle. A client can name anybody as its team mate.
void RecordPlayers(GameServer& server, const GDInGame& battle, std::vector<GDRoomPlayer> seats) {
    const std::vector<Participant> team = TeamOf(server, battle);
    std::erase_if(seats, [&](const GDRoomPlayer& seat) {
        auto isTheirs = [&](const Participant& one) { return one.player->role.id == RoleOf(seat.userId); };
        return !seat.isAI && std::ranges::none_of(team, isTheirs);
    });
    for (GDRoomPlayer& seat : seats) seat.relics.clear(), seat.units.clear();
    for (const Participant& one : team) one.battle->players = seats;
}

InGame_EnterR Enter(Player& player, const InGame_Enter& command) {
    std::set<std::string> ids(command.playerIds.begin(), command.playerIds.end());
    Demand(ids.contains(std::to_string(player.role.id)), INGAME_NOT_FOUND_USER);
    Demand(ids.size() == command.playerIds.size() && ids.size() <= MaxSeats, INGAME_NOT_FOUND_USER);
    Demand(command.roomName.size() <= MaxRoomNameBytes, UNKOWN_ERROR);
    Demand(KivUtils::O2D(command.config).size() <= MaxConfigBytes, UNKOWN_ERROR);
    Demand(Table::WaveGroup::Has(command.config.waveGroup), TABLE_DATA_NOT_EXISTS);
    Demand(command.config.waveGroup != 2 || player.role.IsWaveRoadAllRewarded(1), USER_NOT_CLEAR_NORMAL);
    const std::vector<GDRoomPlayer> seats = SeatsOf(player, command.playerIds, command.config);
    const std::string id = fmt::format("{} {}", command.roomName, fmt::join(ids, ";"));
    auto& battles = player.file.battles;
    for (const BattleRecord& known : battles) {
        if (known.progress.id != id) continue;
        Demand(!known.answer, INGAME_ALEADY_ENTERED);
        return {.roomPlayers = seats};
    }
    if (command.config.IsTutorial())
        Demand(!Has(player.role.tutorialList, TutorialOf(command.config)), TUTORIAL_ALEADY_COMPLETED);
    else  // It is taken when the first wave begins.
        Demand(player.role.GetItemCount(ItemType::Stamina) >= Table::CostConfig::Get().StaminaCost,
               CURRENCY_NEED_STAMINA);

    if (BattleRecord* former = RunningBattle(player.file)) Close(player, *former, {.remainingMonsterCount = -1});
    battles.insert(
        battles.begin(),
        {.roomName = command.roomName,
         .progress = {.id = id, .sessionConfig = command.config, .playerIds = command.playerIds, .startAt = Now()}});
    if (battles.size() > MaxBattles) battles.pop_back();
    player.role.enteredRoomId = command.roomName;

    RecordPlayers(player.server, battles.front().progress, seats);
    return {.roomPlayers = seats};
}

InGame_AlreadyGameR ListBattles(Player& player, const InGame_AlreadyGame&) {
    InGame_AlreadyGameR reply;
    if (const BattleRecord* battle = RunningBattle(player.file))
        reply = {battle->progress.sessionConfig, battle->progress.currentWave, {}};
    for (const BattleRecord& one : player.file.battles) reply.rooms.push_back(one.roomName);
    return reply;
}

// A victory counts for everybody whose own record has reached the last wave, even if they left the battle early.
void Win(Player& player, BattleRecord& battle) {
    const GDSessionConfig& config = battle.progress.sessionConfig;
    const int last = Table::Wave::GetMaxWave(config.waveGroup);
    if (battle.isWon || battle.progress.currentWave < last || config.IsTutorial()) return;
    battle.isWon = true;
    if (battle.answer) Pay(player, battle, last + 1, true);
}

InGame_FinishR Finish(Player& player, const InGame_Finish& command) {
    BattleRecord& own = Demand(BattleIn(player.file, command.roomName), INGAME_NOT_FOUND_DATA);
    if (command.isClear)
        for (const Participant& one : TeamOf(player.server, own.progress)) Win(*one.player, *one.battle);
    Close(player, own, command.context);
    return own.answer.value_or(InGame_FinishR());
}

// The reward for an ad. The client retries after a timeout, so a repeated claim returns the first result.
RespSyncReward ClaimBonus(Player& player, const InGame_ClaimBonusReward&) {
    const auto& settings = Table::GameConfig::Get();
    auto last =
        std::ranges::find_if(player.file.battles, [](const BattleRecord& one) { return one.answer.has_value(); });
    Demand(last != player.file.battles.end(), INGAME_NOT_FOUND_DATA);
    if (last->bonus) return {.reward = *last->bonus};
    Demand(player.role.GetStatisticsByToday("bonus_reward") < settings.GameResultBonusTime, NOT_ENOUGH_ADS_COUNT);

    Rewards::List more;
    for (const GDRewardData& reward : last->answer->rewardList) {
        if (std::ranges::count(settings.BonusItemId, reward.type) == 0) continue;
        float count = static_cast<float>(reward.value),
              all = (Entry(settings.BonusRatioValues, last->answer->bonusRatioIndex) + 1) * count;
        more.push_back({reward.type, reward.itemId, ToWhole<int>(static_cast<double>(std::ceil(all) - count)), 0});
    }
    last->bonus = player.Grant(more);
    Demand(!last->bonus->empty(), INGAME_NOT_FOUND_DATA);
    player.role.IncStatisticsToday("bonus_reward");
    player.CountAd();
    return {.reward = *last->bonus};
}

// ---- friend rooms ---------------------------------------------------------------------------------------------------

void OpenRoom(Rooms& rooms, Player& player, const InGame_SetRoomId& command) {
    const int64_t* owner = rooms.Get(command.roomId);
    Demand(!command.roomId.empty() && command.roomId.size() <= MaxRoomNameBytes, UNKOWN_ERROR);
    Demand(!owner || *owner == player.role.id, INGAME_ALEADY_ENTERED);
    auto former = std::ranges::find(rooms, player.role.id, [](const auto& room) { return room.second; });
    if (former != rooms.end()) rooms.erase(former);  // A player owns one room at a time.
    rooms[command.roomId] = player.role.id;
}

void CloseRoom(Rooms& rooms, Player& player, const InGame_DelRoomId& command) {
    const int64_t* owner = rooms.Get(command.roomId);
    if (owner && *owner == player.role.id) rooms.erase(command.roomId);
}

}  // namespace

void AddBattleCommands(GameServer& server) {
    auto rooms = std::make_shared<Rooms>();
    server.On<InGame_Enter>(Enter);
    server.On<InGame_AlreadyGame>(ListBattles);
    server.On<InGame_InitializeWave>(BeginFirstWave);
    server.On<InGame_ClearWave>(ReportWave);
    server.On<InGame_KillWave>(EndWave);
    server.On<InGame_KillBoss>(CountBossKill);
    server.On<InGame_Finish>(Finish);
    server.On<InGame_ClaimBonusReward>(ClaimBonus);
    server.On<InGame_SetRoomId>(
        [=](Player& player, const InGame_SetRoomId& command) { OpenRoom(*rooms, player, command); });
    server.On<InGame_DelRoomId>(
        [=](Player& player, const InGame_DelRoomId& command) { CloseRoom(*rooms, player, command); });
    server.On<InGame_GetRoomInfo>([=](Player& player, const InGame_GetRoomInfo& command) {
        Demand(rooms->contains(command.roomId), ROOM_NOT_FOUND);
        return InGame_GetRoomInfoR{player.role.roomInfo};
    });
    server.On<InGame_Check>(
        [=](Player&, const InGame_Check& command) { return InGame_CheckR{rooms->contains(command.roomName)}; });
    server.On<InGame_SetLiveQuest>(ReportLiveQuest);
}
