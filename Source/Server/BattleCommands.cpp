// Battles: who plays whom, how far they come, what it earns. The clients report, each for itself; what they may claim is bounded
// by what was reported while the battle ran.
#include <set>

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

constexpr auto Computer = "AIPlayer";  // its id in battles and in the history

struct Battles {
    OrderedMap<std::string, std::vector<GDRoomPlayer>> players;  // by battle; every one of them gets the same answer
    OrderedMap<std::string, int64_t> rooms;                      // for friends, with who opened them
};

GDRoomPlayer Seat(const Player& player, int index) {
    const GDRole& role = player.role;
    GDRoomPlayer seat{
        .userId = std::to_string(role.id), .nickName = role.userInfo.name, .avatarUrl = role.GetAvatarUrl(true),
        .profileId = role.currentProfileId, .frameId = role.currentFrameId, .level = role.lv, .playerIndex = index,
        .hasVIP = role.HasVIP(), .hasVVIP = role.HasVVIP(), .isPassBooster = role.IsBoost(),
        .dailyLuckId = role.GetDailyLuckyId(), .isFirstEnter = role.totalGameCount == 0};
    for (const auto& [id, relic] : role.relics) if (relic.level > 0) seat.relics.push_back({id, relic.level});
    for (const auto& [id, unit] : role.units) if (unit.level > 0) seat.units.push_back({id, unit.level, unit.curSkin});
    return seat;
}

// The team mate in seat 1 is as strong as the player.
GDRoomPlayer ComputerFor(Player& player) {
    GDRoomPlayer seat = Seat(player, 1);
    const auto& names = Table::AIName::Items();
    seat.userId = Computer;
    seat.nickName = names.empty() ? Computer : names[static_cast<size_t>(RandomExtensions::RandomIndex(names, player.NextSeed()))].Text;
    seat.avatarUrl.clear();
    seat.profileId = seat.frameId = 0;
    seat.isAI = true;
    seat.hasVIP = seat.hasVVIP = seat.isPassBooster = seat.isFirstEnter = false;
    seat.dailyLuckId = -1;
    for (GDRoomPlayerUnit& unit : seat.units) unit.curSkin = 0;
    return seat;
}

// ---- the way in ----------------------------------------------------------------------------------------------------------

std::vector<GDRoomPlayer> Meet(Battles& battles, Player& player, const std::string& battle, const InGame_Enter& command) {
    auto underWay = [&](const GDRoomPlayer& seat) {
        const Player* other = player.server.Look(ParseNumber<int64_t>(seat.userId).value_or(0));
        return other && other->file.battle && other->file.battle->id == battle;
    };
    if (const auto* known = battles.players.Get(battle); known && std::ranges::any_of(*known, underWay)) return *known;

    std::vector<GDRoomPlayer> seats;
    for (const std::string& id : command.playerIds) {
        const Player& other = Demand(player.server.Look(ParseNumber<int64_t>(id).value_or(0)), INGAME_NOT_FOUND_USER);
        seats.push_back(Seat(other, static_cast<int>(seats.size())));
    }
    if (command.config.gameMode > 100 && seats.size() == 1) seats.push_back(ComputerFor(player));
    if (battles.players.size() >= 1000) battles.players.erase(battles.players.begin());
    return battles.players[battle] = std::move(seats);
}

InGame_EnterR Enter(Battles& battles, Player& player, const InGame_Enter& command) {
    std::set<std::string> ids(command.playerIds.begin(), command.playerIds.end());
    Demand(ids.contains(std::to_string(player.role.id)) && ids.size() == command.playerIds.size() && ids.size() <= 2, INGAME_NOT_FOUND_USER);
    Demand(command.roomName.size() <= 200 && KivUtils::O2D(command.config).size() <= 1000, UNKOWN_ERROR);
    std::string battle = fmt::format("{} {}", command.roomName, fmt::join(ids, ";"));

    std::vector<GDRoomPlayer> seats = Meet(battles, player, battle, command);
    auto& running = player.file.battle;
    if (!running || running->id != battle) {
        if (!command.config.IsTutorial()) player.Pay(ItemType::Stamina, Table::CostConfig::Get().StaminaCost);
        running = GDInGame{.id = battle, .sessionConfig = command.config, .playerIds = command.playerIds,
                           .isFirstEnter = player.role.totalGameCount == 0, .startAt = Now()};
        for (const GDRoomPlayer& seat : seats) running->passBoosterMap[seat.userId] = seat.isPassBooster;
        player.role.enteredRoomId = command.roomName;
    }
    return {.roomPlayers = std::move(seats)};
}

InGame_AlreadyGameR AskForBattle(Player& player, const InGame_AlreadyGame&) {
    const auto& battle = player.file.battle;
    return battle ? InGame_AlreadyGameR{battle->sessionConfig, battle->currentWave} : InGame_AlreadyGameR{};
}

// ---- while it runs: every report may come twice, and after the battle -------------------------------------------------------

void BeginWave(Player& player, int wave) {
    auto& battle = player.file.battle;
    if (!battle || wave <= battle->currentWave || wave > Table::Wave::GetMaxWave(battle->sessionConfig.waveGroup)) return;
    battle->currentWave = wave;
    battle->waveList.push_back({.wave = wave, .startAt = Now()});
}

void EndWave(Player& player, const InGame_KillWave& command) {
    if (!player.file.battle) return;
    auto& waves = player.file.battle->waveList;
    auto wave = std::ranges::find(waves, command.wave, &GDClearWaveItem::wave);
    if (wave == waves.end() || wave->isClear) return;
    wave->isClear = true;
    wave->endAt = Now();
    player.Note(EQuest::ClearWave);
}

void NoteBoss(Player& player, const InGame_KillBoss& command) {
    auto& battle = player.file.battle;
    if (!battle || std::ssize(battle->killBossIds) > 3 * battle->currentWave) return;  // more than there can be
    battle->killBossIds.push_back(command.monsterConfigId);
    player.Note(EQuest::KillBossMonster);
    bool inDungeon = std::ranges::any_of(Table::HuntMonster::Items(), [&](const auto& row) { return row.MonsterId == command.monsterConfigId; });
    if (inDungeon && battle->sessionConfig.waveGroup == 2) player.Note(EQuest::ClearDungeonHard);
}

// ---- the end -------------------------------------------------------------------------------------------------------------

GDBattleHistory Remember(const std::vector<GDRoomPlayer>& seats, const GDInGame& battle, const InGame_Finish& command, int wave, int score) {
    GDBattleHistory history{.waveGroup = battle.sessionConfig.waveGroup, .wave = wave, .score = score,
                            .amount = std::clamp(command.context.contributionAmount, 0.0f, 1.0f)};
    for (const GDRoomPlayer& seat : seats) {
        auto& player = history.players.emplace_back(seat.userId, seat.avatarUrl, seat.profileId, seat.frameId, seat.nickName, seat.level);
        auto reported = std::ranges::find(command.context.playerContexts, seat.userId, &GDPlayerContext::userId);
        if (reported == command.context.playerContexts.end()) continue;
        for (const GDInGameMythInfo& myth : reported->mythUnitList | std::views::take(20)) {
            player.myths.push_back(myth.unitId);
            player.newMyths.push_back({myth.unitId, myth.skinId});
        }
    }
    return history;
}

// The best battle of each wave group stands in the rankings.
void NoteRank(Player& player, const GDBattleHistory& history) {
    GDRankingData& best = player.file.best[history.waveGroup];
    if (history.wave == 0 || best.score >= history.score) return;
    best = {.wave = history.wave, .amount = history.amount, .score = static_cast<double>(history.score)};
    for (const GDBattleHistoryPlayerData& one : history.players) {
        int64_t id = ParseNumber<int64_t>(one.userId).value_or(0);
        const Player* known = player.server.Look(id);
        best.players.push_back({id, one.avatarUrl, one.profileId, one.frameId, one.nickName, one.level, known && known->role.HasVIP(),
                                known && known->role.HasVVIP(), one.myths, one.newMyths});
    }
}

void NoteDeeds(Player& player, const GDInGame& battle, const std::vector<GDRoomPlayer>& seats, const InGame_Finish& command, int wave, bool isClear) {
    auto note = [&](EQuest what, int count) { player.Note(what, std::min(count, 10'000)); };
    note(EQuest::GamePlay, 1);
    if (battle.playerIds.size() > 1) {
        note(EQuest::WithFriend, 1);
        bool withBeginner = std::ranges::any_of(seats, [&](const GDRoomPlayer& seat) {
            return seat.userId != std::to_string(player.role.id) && seat.level <= Table::GameConfig::Get().BeginnerHelpLevel;
        });
        if (withBeginner && command.context.contributionAmount >= Table::UserConfig::Get().BusGuideContributionAmount) note(EQuest::BusGuide, 1);
    }
    if (isClear) note(EQuest::GameClear, 1);
    bool hard = battle.sessionConfig.waveGroup == 2;
    if (hard && isClear) note(EQuest::ClearHard, 1);
    player.NoteTotal(hard ? EQuest::ClearTargetWaveHard : EQuest::ClearTargetWave, player.role.GetOrNewWaveGroup(hard ? 2 : 1).bestWave);

    int64_t monsters = 0;
    for (int i = 1; i <= wave; ++i) monsters += Table::Wave::GetWave(battle.sessionConfig.waveGroup, i)->SpawnCount;
    note(EQuest::KillMonster, Saturate<int>(monsters - std::max(0, command.context.remainingMonsterCount)));

    auto mine = std::ranges::find(command.context.playerContexts, std::to_string(player.role.id), &GDPlayerContext::userId);
    if (mine == command.context.playerContexts.end()) return;
    note(EQuest::SpawnUnit, mine->spawnCount);
    note(EQuest::SpawnEpicUnit, mine->epicSpawnCount);
    note(EQuest::SpawnLegendUnit, mine->legendSpawnCount);
    note(EQuest::SpawnMythicalUnit, mine->mythicalSpawnCount);
    note(EQuest::TryGamble, mine->gambleCount);
    note(EQuest::MissionClear, mine->missionClearCount);
    note(EQuest::UpgradeAttackDamage, mine->upgradeAttackDamageCount);
    note(EQuest::UpgradeAttackSpeed, mine->upgradeAttackSpeedCount);
    note(EQuest::UpgradeSpawnLevel, mine->upgradeSpawnLevel);
    for (const Table::Profile& avatar : Table::Profile::Items()) {
        const Table::HiddenProfile* hidden = avatar.HiddenProfile;
        int unit = hidden ? hidden->UnitId : avatar.AchieveType == EQuest::SpawnMythicalUnit ? avatar.AchieveValue : 0;
        const GDProfileUnlockData* deeds = mine->profileUnlockInfos.Get(unit);
        if (!deeds) continue;
        bool byValue = hidden && hidden->CountType != EHiddenCountType::SpawnCount;
        player.role.AddUnlockCount(avatar.Id, std::clamp(byValue ? deeds->value : deeds->spawnCount, 0, 100));
    }
}

InGame_FinishR Finish(Battles& battles, Player& player, const InGame_Finish& command) {
    Demand(player.file.battle.has_value(), INGAME_NOT_FOUND_DATA);
    GDInGame battle = *std::exchange(player.file.battle, std::nullopt);
    if (command.context.remainingMonsterCount == -1 && command.context.playerContexts.empty()) return {};  // given up

    GDRole& role = player.role;
    int group = battle.sessionConfig.waveGroup, wave = std::clamp(command.wave, 0, battle.currentWave);
    bool isClear = command.isClear && wave > 0 && wave == Table::Wave::GetMaxWave(group);
    InGame_FinishR reply{.firstReward = role.totalGameCount == 0, .score = battle.CalculateRoomScore()};

    GDWaveGroupItem& best = FindOrAdd(role.waveGroupList, group, &GDWaveGroupItem::waveGroup);
    int bestBefore = best.bestWave;
    reply.isBestWave = wave > bestBefore;
    if (reply.isBestWave) {
        best.bestWave = wave;
        best.bestWaveUpdateTime = Now();
        best.bestWaveFailCount = 0;
    } else if (wave == best.bestWave && !isClear) {
        ++best.bestWaveFailCount;
    }
    best.bestScore = std::max(best.bestScore, reply.score);
    best.clearCount += isClear;
    role.bestWave = std::max(role.bestWave, wave);
    role.bestScore = std::max(role.bestScore, reply.score);
    role.clearCount += isClear;
    role.bestWaveFailCount = best.bestWaveFailCount;
    if (group == 1) role.statistics["normal_best_wave"] = best.bestWave;
    ++role.totalGameCount;
    const auto& seats = Entry(battles.players, battle.id);
    NoteDeeds(player, battle, seats, command, wave, isClear);
    if (reply.isBestWave) {
        player.Offer(EShopTriggerType::ClearWave, [&](const auto& held) {
            auto wanted = static_cast<int>(Entry(held, 1));
            return static_cast<int>(Entry(held, 0)) == group && wanted > bestBefore && wanted <= wave;
        });
    } else {
        player.Offer(EShopTriggerType::BestWaveFailed, [&](const auto& reached) { return static_cast<float>(wave) >= Entry(reached, 0); });
    }

    if (!seats.empty() && !battle.sessionConfig.IsTutorial()) {
        GDBattleHistory history = Remember(seats, battle, command, wave, reply.score);
        NoteRank(player, history);
        role.AddBattleHistory(std::move(history));
    }

    std::vector<Reward> rewards;
    for (int i = 1; i <= wave; ++i) {
        const auto& row = Table::Wave::GetWave(group, i)->Rewards;
        rewards.insert(rewards.end(), row.begin(), row.end());
    }
    Rewards::List earned = player.Roll(rewards);
    if (int luck = role.GetDailyLuckyId(); wave > 0 && Table::DailyLuck::GetValue(luck, ELuckBuffType::GameReward) > 0) {
        auto value = [&](int index) { return static_cast<int>(Table::DailyLuck::GetValue(luck, ELuckBuffType::GameReward, index)); };
        earned.push_back({value(0), 0, value(1), 0});
        earned = Rewards::GroupBy(earned);
    }
    reply.isBoost = role.IsBoost();
    if (reply.isBoost) {
        --role.wavePass.boostTimes;
        for (FixedReward& reward : earned) {
            if (reward.ItemType == ItemType::PassPoint) reward.Count = RoundToInt(static_cast<double>(reward.Count) * static_cast<double>(Table::WavePassConfig::Get().WavePassBoostRatio));
        }
    }
    reply.rewardList = player.Grant(earned);

    const auto& settings = Table::GameConfig::Get();
    reply.bonusRatioIndex = settings.BonusRatioWeights.empty() ? 0 : RandomExtensions::RandomRatio(settings.BonusRatioWeights, player.NextSeed());
    player.file.bonus = BattleBonus{.ratio = static_cast<int>(reply.bonusRatioIndex), .rewards = reply.rewardList};
    return reply;
}

// For an ad. The client asks again when it hears nothing; the same battle pays once.
RespSyncReward ClaimBonus(Player& player, const InGame_ClaimBonusReward&) {
    const auto& settings = Table::GameConfig::Get();
    auto& bonus = player.file.bonus;
    Demand(bonus.has_value(), INGAME_NOT_FOUND_DATA);
    if (bonus->given) return {.reward = *bonus->given};
    Demand(player.role.GetStatisticsByToday("bonus_reward") < settings.GameResultBonusTime, NOT_ENOUGH_ADS_COUNT);
    player.role.IncStatisticsToday("bonus_reward");
    player.Note(EQuest::TryAds);

    Rewards::List more;
    for (const GDRewardData& reward : bonus->rewards) {
        if (std::ranges::count(settings.BonusItemId, reward.type) == 0) continue;
        float count = static_cast<float>(reward.value), all = (Entry(settings.BonusRatioValues, bonus->ratio) + 1) * count;
        more.push_back({reward.type, reward.itemId, ToWhole<int>(static_cast<double>(std::ceil(all) - count)), 0});
    }
    bonus->given = player.Grant(more);
    return {.reward = *bonus->given};
}

// ---- rooms for friends -----------------------------------------------------------------------------------------------------

void OpenRoom(Battles& battles, Player& player, const InGame_SetRoomId& command) {
    const int64_t* owner = battles.rooms.Get(command.roomId);
    Demand(!command.roomId.empty() && command.roomId.size() <= 100 && (!owner || *owner == player.role.id), INGAME_ALEADY_ENTERED);
    if (battles.rooms.size() >= 1000) battles.rooms.erase(battles.rooms.begin());
    battles.rooms[command.roomId] = player.role.id;
}

void CloseRoom(Battles& battles, Player& player, const InGame_DelRoomId& command) {
    const int64_t* owner = battles.rooms.Get(command.roomId);
    if (owner && *owner == player.role.id) battles.rooms.erase(command.roomId);
}

}  // namespace

void AddBattleCommands(GameServer& server) {
    auto battles = std::make_shared<Battles>();
    server.On<InGame_Enter>([=](Player& player, const InGame_Enter& command) { return Enter(*battles, player, command); });
    server.On<InGame_AlreadyGame>(AskForBattle);
    server.On<InGame_InitializeWave>([](Player& player, const InGame_InitializeWave&) { BeginWave(player, 1); });
    server.On<InGame_ClearWave>([](Player& player, const InGame_ClearWave& command) { BeginWave(player, command.wave); });
    server.On<InGame_KillWave>(EndWave);
    server.On<InGame_KillBoss>(NoteBoss);
    server.On<InGame_Finish>([=](Player& player, const InGame_Finish& command) { return Finish(*battles, player, command); });
    server.On<InGame_ClaimBonusReward>(ClaimBonus);
    server.On<InGame_SetRoomId>([=](Player& player, const InGame_SetRoomId& command) { OpenRoom(*battles, player, command); });
    server.On<InGame_DelRoomId>([=](Player& player, const InGame_DelRoomId& command) { CloseRoom(*battles, player, command); });
    server.On<InGame_GetRoomInfo>([=](Player& player, const InGame_GetRoomInfo& command) {
        Demand(battles->rooms.contains(command.roomId), ROOM_NOT_FOUND);
        return InGame_GetRoomInfoR{player.role.roomInfo};
    });
    server.On<InGame_Check>([=](Player&, const InGame_Check& command) { return InGame_CheckR{battles->rooms.contains(command.roomName)}; });
    server.On<InGame_SetLiveQuest>([](Player& player, const InGame_SetLiveQuest& command) {
        player.NoteLive(Demand(Table::GameLiveQuest::Get(command.configId)), 1);
    });
}
