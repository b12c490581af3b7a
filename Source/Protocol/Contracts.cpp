/*
 * Carries the game's calls to the server: a call takes a request, sends it as a command and
 * returns the error code, often with the small part of the reply that its caller needs. Most go
 * through the two Run helpers, with a converter where data is wanted; a few await the reply
 * themselves because a later step depends on it. Just LoadUser hands over the whole player record.
 * The battle calls at the end send nothing and answer with default responses after a short wait.
 */
#include "Protocol/Contracts.h"

#include "Engine/Numbers.h"
#include "Rpc/Sender.h"

namespace {

// Sends a command, and makes the response's data from its reply.
template <class Command, class Convert, class Data = std::invoke_result_t<Convert, const typename Command::Reply&>>
Task<GameResponse<Data>> Run(Command command, Convert convert) {
    // Both parameters are taken by value so that they live in the coroutine until the reply
    // arrives. Callers pass temporaries that are gone by then, so references would dangle.
    auto reply = co_await Send(command);
    GameResponse<Data> response{reply.code};
    // A converter runs only for a successful reply and needn't check the code. After a refusal,
    // data keeps its default value.
    if (reply.Ok()) response.data = convert(reply.data);
    co_return response;
}

// For callers that need no more than the code; the reply's data is dropped.
template <class Command>
Task<GameResponse<>> Run(Command command) {
    auto reply = co_await Send(command);
    co_return GameResponse<>{reply.code};
}

// Works for any reply with a seed member. Callers spell out the reply type, as in
// SeedOf<RespSyncReward>, because Run can't deduce its converter from a bare template name.
SeededRes SeedOf(const auto& reply) { return {reply.seed}; }
// For commands whose reply type is already the type that the caller receives.
constexpr auto AsItIs = [](const auto& reply) { return reply; };

// Ids are text in the requests but numbers in the commands. Text that doesn't parse becomes 0.
int64_t NumberOf(const std::string& id) { return ParseNumber<int64_t>(id).value_or(0); }

}  // namespace

// ---- the player -----------------------------------------------------------------------------------------------------

namespace IUserRpc {

Task<GameResponse<GDRole>> LoadUser(LoadUserReq) {
    auto reply = co_await Send(Role_Login{});
    if (!reply.Ok()) co_return GameResponse<GDRole>{reply.code};
    // Even a successful reply may lack the record. This check must stay ahead of the dereference
    // below.
    if (!reply.data.role) co_return GameResponse<GDRole>{static_cast<int>(EErrorCode::LOADUSER_FAILED)};
    co_return GameResponse<GDRole>{.data = *reply.data.role};
}
Task<GameResponse<EnterLobbyRes>> EnterLobby(EnterLobbyReq) {  // This edition has no rewards or notices for it.
    auto reply = co_await Send(Role_Ping{});
    // The time comes from the reply itself and not from its data, so it is filled in whatever the
    // code is.
    co_return GameResponse<EnterLobbyRes>{reply.code, {.ServerTime = DateTime::FromUnixMs(reply.time).ToChina()}};
}
Task<GameResponse<>> ChangeNickName(ChangeNickNameReq request) {
    return Run(Role_ChangeNickName{request.ChangeNickName, request.IsPaid});
}
Task<GameResponse<>> CompleteTutorial(CompleteTutorialReq request) {
    return Run(Role_CompleteTutorial{static_cast<int>(request.TutorialId)});
}
Task<GameResponse<>> SkipTutorial(SkilTutorialReq) { return Run(Role_SkipTutorial{}); }
Task<GameResponse<>> SaveConfig(SaveConfigReq request) { return Run(Role_SaveConfig{request.DBConfig}); }
Task<GameResponse<>> BuyStamnia(BuyStaminaReq request) { return Run(Role_BuyStamina{request.IsPaid}); }
Task<GameResponse<>> FirstPurchaseBonus(FirstPurchaseBonusReq) { return Run(Role_FirstPurchaseBonus{}); }
// The request is itself the command here, so it goes out unconverted, as do LinkReward and the
// debug calls.
Task<GameResponse<>> DeleteAccount(DeleteAccountReq request) { return Run(request); }
Task<GameResponse<>> LinkReward(LinkRewardReq request) { return Run(request); }
Task<GameResponse<>> ChangeProfile(ChangeProfileReq request) { return Run(Role_ChangeProfile{request.ProfileId}); }
Task<GameResponse<>> MoveMode(MoveModeReq request) { return Run(Role_MoveMode{request.WaveGroup}); }
Task<GameResponse<DailyLuckRes>> OpenDailyLuck(DailyLuckReq) {
    return Run(Role_DailyLuck{}, [](const RespSyncReward& reply) {
        // Without a record in the reply the id is 0, but the seed is still passed on.
        return DailyLuckRes{reply.role ? reply.role->dailyLuckId : 0, reply.seed};
    });
}
Task<GameResponse<DBRequestVideo>> GetYoutubeList(GetYoutubeListReq request) { return Run(request, AsItIs); }

}  // namespace IUserRpc

Task<GameResponse<>> ICurrencyRpc::BuyStemina(BuySteminaReq request) {
    // The flag is turned round: IsFree true gives isPaid false. IUserRpc::BuyStamnia sends the
    // same command but passes its flag unchanged.
    return Run(Role_BuyStamina{.isPaid = !request.IsFree});
}

Task<GameResponse<>> IReportRpc::ReportUser(ReportUserReq request) {
    using enum EReportType;
    constexpr std::pair<EReportType, EMTipOff> types[] = {
        {SpamAndInappropriateLanguage, EMTipOff::chat},
        {InappropriateNickname, EMTipOff::nickName},
        {UseOfHacksAndMacros, EMTipOff::cheat},
        {IntentionalTeamDisruptionAndAbsence, EMTipOff::uncooperative},
    };
    Role_TipOff report{.roleId = NumberOf(request.UserId), .tipOffType = {}, .reason = request.Message};
    for (auto [flag, type] : types) {
        // ReportType can combine several flags, and each one that is set adds its type in table
        // order. Spam together with hacks gives {chat, cheat}; a flag without a table entry adds
        // nothing.
        if (static_cast<int>(request.ReportType) & static_cast<int>(flag)) report.tipOffType.push_back(type);
    }
    return Run(report);
}

Task<GameResponse<IMailRpc::ReceiveMailRes>> IMailRpc::ReceiveMail(ReceiveMailReq request) {
    Mail_ReceiveMail command;
    for (const std::string& id : request.MailIds) command.mailIds.push_back(NumberOf(id));
    return Run(command, [](const Mail_ReceiveMailR& reply) {
        ReceiveMailRes received;
        // These ids come from the reply's list and not from the request, so the caller learns
        // which mails the server answered with.
        for (const RMailUserMail& mail : reply.list) received.MailIds.push_back(std::to_string(mail.id));
        return received;
    });
}

Task<GameResponse<>> IMailRpc::DeleteMail(DeleteMailReq request) {
    // Mails are deleted one by one, and the first error ends the loop. If the second of three is
    // refused, the first stays deleted and the third is never sent. An empty list succeeds without
    // sending anything.
    for (const std::string& id : request.MailIds) {
        auto response = co_await Run(Mail_DeleteById{NumberOf(id)});
        if (response.HasError()) co_return response;
    }
    co_return GameResponse<>();
}

// ---- quests, pass, shop, collection ---------------------------------------------------------------------------------

namespace IQuestRpc {

using Seeded = Task<GameResponse<SeededRes>>;

// Like the other quest rewards, this passes on just the seed, from which the roll can be repeated;
// the reply's reward list is dropped.
Seeded DailyReward(DailyRewardReq request) {
    return Run(Quest_DailyReward{static_cast<int>(request.TableDataId)}, SeedOf<RespSyncReward>);
}
Seeded DailyBoxReward(DailyBoxRewardReq request) {
    return Run(Quest_DailyBoxReward{request.TableDataId}, SeedOf<RespSyncReward>);
}
Seeded AchievementReward(AchievementRewardReq request) {
    return Run(Quest_AchievementReward{static_cast<int>(request.TableDataId)}, SeedOf<RespSyncReward>);
}

}  // namespace IQuestRpc

Task<GameResponse<SeededRes>> IWavePassRpc::WavePassReward(WavePassRewardReq) {
    // This reply isn't a RespSyncReward, but SeedOf needs no more than its seed.
    return Run(WavePass_Reward{}, SeedOf<WavePass_RewardR>);
}
Task<GameResponse<SeededRes>> IWavePassRpc::WaveRoadReward(WaveRoadRewardReq request) {
    return Run(WavePass_RoadReward{request.TableDataId}, SeedOf<RespSyncReward>);
}
Task<GameResponse<>> IWavePassRpc::WavePassBoost(WavePassBoostResReq) { return Run(WavePass_Boost{}); }

Task<GameResponse<IShopRpc::BuyProductRes>> IShopRpc::BuyProduct(BuyProductReq request) {
    return Run(Shop_BuyProduct{request.TableDataId},
               [](const Shop_BuyProductR& reply) { return BuyProductRes{reply.seed, reply.isFirstBuy}; });
}
Task<GameResponse<IShopRpc::ReceiptStateRes>> IShopRpc::ReceiptState(ReceiptStateReq request) {
    return Run(request, AsItIs);
}
Task<GameResponse<>> IShopRpc::DailyShopReset(DailyShopResetReq request) {
    return Run(Shop_DailyShopReset{request.IsAds});
}

Task<GameResponse<IRecruitRpc::BuyRecruitNewRes>> IRecruitRpc::BuyRecruitNew(BuyRecruitNewReq request) {
    return Run(Unit_BuyRecruitNew{request.Count},
               [](const Unit_BuyRecruitNewR& reply) { return BuyRecruitNewRes{reply.days, reply.seed}; });
}
Task<GameResponse<IRecruitRpc::BuyRecruitRes>> IRecruitRpc::BuyRecruit(BuyRecruitReq request) {
    return Run(Unit_BuyRecruit{request.Count},
               [](const Unit_BuyRecruitR& reply) { return BuyRecruitRes{reply.boxId, reply.seed}; });
}

Task<GameResponse<>> IRelicRpc::UpgradeRelic(UpgradeRelicReq request) {
    return Run(Relic_Upgrade{request.RelicTableId});
}

Task<GameResponse<>> IUnitRpc::UpgradeUnit(UpgradeUnitReq request) { return Run(Unit_Upgrade{request.TableDataId}); }
Task<GameResponse<>> IUnitRpc::BuyMythicalUnit(BuyMythicalUnitReq request) {
    return Run(Unit_Buy{request.TableDataId});
}
Task<GameResponse<IUnitRpc::SetFavoriteUnitRes>> IUnitRpc::SetFavoriteUnit(SetFavoriteUnitReq request) {
    // The reply holds only the changes, so it names the unit unless it was removed.
    return Run(Unit_SetFavorite{request.TableDataId}, [unit = request.TableDataId](const RespSync& reply) {
        // The unit is captured by value because the request is gone when the reply arrives. A
        // reply without a record counts as not a favorite.
        return SetFavoriteUnitRes{reply.role && reply.role->IsFavorite(unit)};
    });
}
Task<GameResponse<>> IUnitRpc::ResetMythUnit(ResetMythUnitReq request) {
    return Run(Unit_ResetMyth{request.TableDataId});
}

// ---- for developers -------------------------------------------------------------------------------------------------

namespace IDebugRpc {

Task<GameResponse<>> AddItem(AddItemReq request) { return Run(request); }
Task<GameResponse<>> SetUnitLevel(SetUnitLevelReq request) { return Run(request); }
Task<GameResponse<>> SetRelicLevel(SetRelicLevelReq request) { return Run(request); }
Task<GameResponse<>> SetBestWave(SetBestWaveReq request) { return Run(request); }
Task<GameResponse<>> ShowTriggerPackage(ShowTriggerPackageReq request) { return Run(request); }
Task<GameResponse<>> AddGlobalTimeOffset(AddGlobalTimeOffsetReq request) {
    auto response = co_await Run(request);
    // The local offset moves only once the server has accepted the change, so that a refusal
    // leaves it as it was. Offsets add up: 3600 sent twice gives 7200.
    if (!response.HasError()) ResetCalculator::AddTimeOffset() += request.Seconds;
    co_return response;
}
Task<GameResponse<>> ResetGlobalTimeOffset(ResetGlobalTimeOffsetReq request) {
    auto response = co_await Run(request);
    if (!response.HasError()) ResetCalculator::AddTimeOffset() = 0;
    co_return response;
}
Task<GameResponse<>> GetAllProfileItem(AddProfileItemReq request) { return Run(request); }
Task<GameResponse<>> ResetDailyLuck(ResetDailyLuckReq request) { return Run(request); }
Task<GameResponse<IUserRpc::DailyLuckRes>> PickDailyLuck(PickDailyLuckReq request) {
    // The id is the one requested, whereas OpenDailyLuck reads it from the record in the reply.
    return Run(request, [luck = request.TableDataId](const RespSyncReward& reply) {
        return IUserRpc::DailyLuckRes{luck, reply.seed};
    });
}

}  // namespace IDebugRpc

Task<GameResponse<ITestRpc::HelloRes>> ITestRpc::Hello(HelloReq request) { return Run(request, AsItIs); }

// ---- battles, without a server --------------------------------------------------------------------------------------

namespace InGameRpcImpl {

using namespace IInGameRpc;

// Stands in for a server call: the request is ignored, and the default response carries no error,
// as at the end of DeleteMail. T must be named where the caller expects data.
template <class T = Nothing>
static Task<GameResponse<T>> AfterASecond() {
    co_await Delay(GameSeconds(1));
    co_return GameResponse<T>();
}

Task<GameResponse<InGameEnterRes>> InGameEnter(InGameEnterReq) { return AfterASecond<InGameEnterRes>(); }
Task<GameResponse<>> IntializeWave(InitializeWaveReq) { return AfterASecond(); }
Task<GameResponse<>> ClearWave(ClearWaveReq) { return AfterASecond(); }
Task<GameResponse<>> KillBoss(KillBossReq) { return AfterASecond(); }
Task<GameResponse<>> KillWave(KillWaveReq) { return AfterASecond(); }
Task<GameResponse<AlreadyGameRes>> AlreadyGame(AlreadyGameReq) { return AfterASecond<AlreadyGameRes>(); }

Task<GameResponse<InGameFinishRes>> InGameFinish(InGameFinishReq) {
    // Waits for a single frame instead of the second that the other battle calls take; the result
    // holds default values.
    co_await NextFrame();
    co_return GameResponse<InGameFinishRes>();
}

}  // namespace InGameRpcImpl
