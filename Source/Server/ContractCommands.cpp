// Requests of the framework contracts that have no command in Protocol/Commands.h. Those of IDebugRpc are refused
// unless the server runs with its "development" setting.
#include "Data/Tables/Collection.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Server/GameServer.h"
#include "Server/Modules.h"

using enum EErrorCode;

namespace {

// Caps both the item count of an AddItemReq and the clear count that SetBestWave accepts.
constexpr int MostItems = 1'000'000;
// That is 315,360,000 seconds, in either direction, because AddTime compares the absolute value.
constexpr float MostSeconds = 10 * 365 * 86400;  // For the offset of the clock.

// Both ends belong to the range.
void DemandRange(int value, int first, int last) { Demand(value >= first && value <= last, UNKOWN_ERROR); }

// The next login starts from the beginning, with the same id. Bans, mutes and reports last, goods that were paid for
// are still delivered, and nobody is paid for inviting them again.
void DeleteAccount(Player& player, const IUserRpc::DeleteAccountReq&) {
    // Both are references into the live record, so the new record is built aside and moved in as
    // the last step.
    const GDRole& role = player.role;
    const PlayerFile& file = player.file;
    // Whatever isn't named here or below falls back to its default. A new field that must outlive
    // a deletion has to be added to this list.
    PlayerFile rest{.role = {.id = role.id},
                    .ban = file.ban,
                    .orders = file.orders,
                    .reports = file.reports,
                    .mutedUntil = file.mutedUntil,
                    .loginNumber = file.loginNumber,
                    .paidOrders = file.paidOrders};
    // GameServer::Paid appends to this list, while `orders` lets a payment that is reported only
    // after the deletion still find its buyer.
    rest.role.orderList = role.orderList;
    rest.role.platform = role.platform;
    // GameServer::Load builds its index by user from this field. Without it, the user would no
    // longer be led to this role after a restart.
    rest.role.platformUId = role.platformUId;
    // A role that had no inviter gets its own id, so the field is never 0 for an existing role:
    // 10,001 without an inviter gets 10,001, while one that was invited by 10,005 keeps 10,005.
    rest.role.inviteRid = role.inviteRid ? role.inviteRid : role.id;
    player.file = std::move(rest);
}

RespSyncReward LinkReward(Player& player, const IUserRpc::LinkRewardReq&) {  // The publisher has linked all accounts.
    Demand(!player.role.isLinkReward, USER_ALEADY_LINK_REWARD);
    // If Grant refuses, GameServer::Answer restores the file and with it this flag.
    player.role.isLinkReward = true;
    return {.reward = player.Grant({{ItemType::Diamond, 0, Table::UserConfig::Get().LinkRewardCount}})};
}

// Paid goods don't remember their order, so an order counts as delivered once all of them are.
IShopRpc::ReceiptStateRes ReceiptState(Player& player, const IShopRpc::ReceiptStateReq& request) {
    // With two paid orders waiting, neither counts as delivered until the list is empty. An
    // unknown receipt gives false, as does one that Paid has dropped from its limited list.
    return {player.role.orderList.empty() && Has(player.file.paidOrders, request.Receipt)};
}

// ---- for developers -------------------------------------------------------------------------------------------------

RespSyncReward AddItem(Player& player, const IDebugRpc::AddItemReq& request) {
    DemandRange(request.Count, 1, MostItems);
    Demand(GetRewardContext(request.ItemType));
    Demand(request.ItemType != ItemType::Relic || Table::Relic::Has(request.ItemId), RELIC_NOT_FOUND);
    // Equal start and end counts leave no range to roll in: a request for 50 grants 50.
    Reward reward{{{.ItemType = request.ItemType,
                    .ItemId = request.ItemId,
                    .StartCount = request.Count,
                    .EndCount = request.Count}}};
    return {.reward = player.Grant({reward})};
}

void SetUnitLevel(Player& player, const IDebugRpc::SetUnitLevelReq& request) {
    const auto& row = Demand(Table::PlayerUnit::Get(request.TableDataId), UNIT_NOT_FOUND);
    // The highest level depends on the unit's grade, so the row has to be found first.
    DemandRange(request.Level, 1, Table::UnitConfig::GetMaxLevel(row.Grade));
    // emplace leaves a unit that the player owns in place and returns it, and otherwise adds it.
    // So this also gives the player units they don't have yet.
    player.role.units.emplace(row.Id, row.Id).first->second.level = request.Level;
    player.CountLevels();
}

void SetRelicLevel(Player& player, const IDebugRpc::SetRelicLevelReq& request) {
    const auto& row = Demand(Table::Relic::Get(request.TableDataId), RELIC_NOT_FOUND);
    // Unlike for units, one highest level applies to all relics.
    DemandRange(request.Level, 1, Table::RelicConfig::GetMaxLevel());
    player.role.relics.emplace(row.Id, row.Id).first->second.level = request.Level;
    player.CountLevels();
}

void SetBestWave(Player& player, const IDebugRpc::SetBestWaveReq& request) {
    GDRole& role = player.role;
    Demand(Table::WaveGroup::Has(request.WaveGroup), TABLE_DATA_NOT_EXISTS);
    DemandRange(request.BestWave, 0, Table::Wave::GetMaxWave(request.WaveGroup));
    DemandRange(request.ClearCount, 0, MostItems);
    GDWaveGroupItem& best = FindOrAdd(role.waveGroupList, request.WaveGroup, &GDWaveGroupItem::waveGroup);
    // The role's own values are overwritten along with the group's, so they show the group that
    // was set last, even if another group has a higher wave.
    role.bestWave = best.bestWave = request.BestWave;
    role.clearCount = best.clearCount = request.ClearCount;
    // This statistic follows group 1 only; other groups leave it as it is.
    if (request.WaveGroup == 1) role.statistics["normal_best_wave"] = request.BestWave;
}

void AddTime(Player& player, const IDebugRpc::AddGlobalTimeOffsetReq& request) {
    float offset = player.server.timeOffset + request.Seconds;
    // The sum is checked, not the single step, so repeated requests can't pass the limit:
    // 315,000,000 plus 400,000 is refused. The check comes before the assignment because the
    // offset belongs to the server, and Answer restores only the player's file.
    Demand(std::abs(offset) <= MostSeconds, UNKOWN_ERROR);
    player.server.timeOffset = offset;
}

void AddProfiles(Player& player, const IDebugRpc::AddProfileItemReq& request) {
    // An unknown id refuses the whole request, and Answer then takes back the profiles that were
    // already set.
    for (int id : request.TableIds) player.role.SetUnlockCount(id, Demand(Table::Profile::Get(id)).NeedCount);
}

void ResetLuck(Player& player, const IDebugRpc::ResetDailyLuckReq&) {
    // PickLuck sets the same three values, so a change to one of these functions usually needs its
    // counterpart in the other.
    player.role.SetStatistics("daily_lucky", 0);
    player.role.isDailyLuckRewarded = false;
    player.role.dailyLuckId = -1;
}

RespSyncReward PickLuck(Player& player, const IDebugRpc::PickDailyLuckReq& request) {
    const auto& luck = Demand(Table::DailyLuck::Get(request.TableDataId));
    player.role.SetStatisticsToday("daily_lucky", 1);
    player.role.isDailyLuckRewarded = true;
    player.role.dailyLuckId = luck.Id;
    return {.reward = player.Grant({luck.Reward_1})};
}

// Wraps a handler so that the setting is checked on each request, before the handler can change
// anything. The handler is captured by value because the registered function outlives this call.
template <class Request>
void OnDebug(GameServer& server, auto handler) {
    server.On<Request>([handler](Player& player, const Request& request) {
        Demand(player.server.settings.development, UNKOWN_ERROR);
        return handler(player, request);
    });
}

}  // namespace

// The constructor of GameServer calls this before it serves requests. Handlers are stored by the
// command's wire name, so registering a command a second time replaces its first handler.
void AddContractCommands(GameServer& server) {
    server.On<IUserRpc::DeleteAccountReq>(DeleteAccount);
    server.On<IUserRpc::LinkRewardReq>(LinkReward);
    server.On<IUserRpc::GetYoutubeListReq>([](Player& player, const IUserRpc::GetYoutubeListReq&) {
        return DBRequestVideo{player.server.settings.videos};
    });
    server.On<IShopRpc::ReceiptStateReq>(ReceiptState);
    server.On<ITestRpc::HelloReq>(
        [](Player&, const ITestRpc::HelloReq& request) { return ITestRpc::HelloRes{request.message}; });

    OnDebug<IDebugRpc::AddItemReq>(server, AddItem);
    OnDebug<IDebugRpc::SetUnitLevelReq>(server, SetUnitLevel);
    OnDebug<IDebugRpc::SetRelicLevelReq>(server, SetRelicLevel);
    OnDebug<IDebugRpc::SetBestWaveReq>(server, SetBestWave);
    // A generic lambda is enough here, since OnDebug calls it with the concrete request type.
    OnDebug<IDebugRpc::ShowTriggerPackageReq>(server, [](Player& player, const auto& request) {
        player.Offer(Demand(Table::ShopTrigger::Get(request.TableDataId)));
    });
    OnDebug<IDebugRpc::AddGlobalTimeOffsetReq>(server, AddTime);
    OnDebug<IDebugRpc::ResetGlobalTimeOffsetReq>(server,
                                                 [](Player& player, const auto&) { player.server.timeOffset = 0; });
    OnDebug<IDebugRpc::AddProfileItemReq>(server, AddProfiles);
    OnDebug<IDebugRpc::ResetDailyLuckReq>(server, ResetLuck);
    OnDebug<IDebugRpc::PickDailyLuckReq>(server, PickLuck);
}
