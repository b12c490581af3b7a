// The game server's interface in the studio's framework: thirteen contracts whose operations take a request and return
// a response with an error code.
//     auto response = co_await IUnitRpc::ResetMythUnit({.TableDataId = 5001});
//     if (response.HasError()) ...
// Most operations run a command of Commands.h. The others are commands themselves, named after their request. A
// response's Seed repeats the server's roll; see Data/RewardRoll.h. Names keep the framework's spelling.
#pragma once

#include "Engine/Task.h"
#include "Protocol/Commands.h"
#include "Protocol/ErrorCodes.h"
#include "Protocol/Notifications.h"

template <class T = Nothing>
struct GameResponse {
    int errorCode = 0;  // Negative codes are connection errors.
    T data{};

    bool HasError() const { return errorCode != 0; }
    EErrorCode ErrorCode() const { return static_cast<EErrorCode>(errorCode); }
};

struct SeededRes {
    int Seed = 0;
};

// ---- the player -----------------------------------------------------------------------------------------------------

struct DBRequestVideoData {
    std::string Id;  // The id on the video site.
    int Order = 0;
};
struct DBRequestVideo {
    OrderedMap<std::string, std::vector<DBRequestVideoData>> Datas; /* by language */
};

namespace IUserRpc {
struct LoadUserReq {};
struct EnterLobbyReq {};
struct EnterLobbyRes {
    DateTime ServerTime;
    std::vector<FixedReward> FixedRewards;
    std::optional<DBToastNoticeNoti> ToastNoticeNoti;
};
struct ChangeNickNameReq {
    std::string ChangeNickName;
    bool IsPaid = false;
};
struct CompleteTutorialReq {
    ETutorial TutorialId{};
};
struct SkilTutorialReq {};
struct SaveConfigReq {
    GDConfig DBConfig;
};
struct BuyStaminaReq {
    bool IsPaid = false;
};
struct FirstPurchaseBonusReq {};
struct DeleteAccountReq {
    using Reply = Nothing;
};
struct LinkRewardReq {
    using Reply = RespSyncReward;
};
struct ChangeProfileReq {
    int ProfileId = 0;
};
struct MoveModeReq {
    int WaveGroup = 0;
};
struct DailyLuckReq {};
struct DailyLuckRes {
    int DailyLuckId = 0, Seed = 0;
};
struct GetYoutubeListReq {
    using Reply = DBRequestVideo;
};

Task<GameResponse<GDRole>> LoadUser(LoadUserReq);
Task<GameResponse<EnterLobbyRes>> EnterLobby(EnterLobbyReq);
Task<GameResponse<>> ChangeNickName(ChangeNickNameReq);
Task<GameResponse<>> CompleteTutorial(CompleteTutorialReq);
Task<GameResponse<>> SkipTutorial(SkilTutorialReq);
Task<GameResponse<>> SaveConfig(SaveConfigReq);
Task<GameResponse<>> BuyStamnia(BuyStaminaReq);
Task<GameResponse<>> FirstPurchaseBonus(FirstPurchaseBonusReq);
Task<GameResponse<>> DeleteAccount(DeleteAccountReq);  // The next login starts from the beginning.
Task<GameResponse<>> LinkReward(LinkRewardReq);
Task<GameResponse<>> ChangeProfile(ChangeProfileReq);
Task<GameResponse<>> MoveMode(MoveModeReq);
Task<GameResponse<DailyLuckRes>> OpenDailyLuck(DailyLuckReq);
Task<GameResponse<DBRequestVideo>> GetYoutubeList(GetYoutubeListReq);
}  // namespace IUserRpc

namespace ICurrencyRpc {
struct BuySteminaReq {
    bool IsFree = false;
};

Task<GameResponse<>> BuyStemina(BuySteminaReq);
}  // namespace ICurrencyRpc

enum class EReportType {  // Flags.
    None = 0,
    SpamAndInappropriateLanguage = 2,
    InappropriateNickname = 4,
    UseOfHacksAndMacros = 8,
    IntentionalTeamDisruptionAndAbsence = 16,
};
namespace IReportRpc {
struct ReportUserReq {
    std::string UserId;
    EReportType ReportType{};
    std::string Message;
};

Task<GameResponse<>> ReportUser(ReportUserReq);
}  // namespace IReportRpc

namespace IMailRpc {
struct ReceiveMailReq {
    std::vector<std::string> MailIds;
};
struct ReceiveMailRes {
    std::vector<std::string> MailIds;
};
struct DeleteMailReq {
    std::vector<std::string> MailIds;
};

Task<GameResponse<ReceiveMailRes>> ReceiveMail(ReceiveMailReq);
Task<GameResponse<>> DeleteMail(DeleteMailReq);  // Stops at the first mail that can't be deleted.
}  // namespace IMailRpc

// ---- battles --------------------------------------------------------------------------------------------------------

namespace IInGameRpc {
using InGameResultContext = GDInGameResultContext;
struct InGameEnterReq {
    std::string RoomName;
    GDSessionConfig Config;
    std::vector<std::string> PlayerIds;
};
struct InGameEnterRes {
    ::Room Room;
};
struct InitializeWaveReq {
    DateTime StartAt = ResetCalculator::Now();
};
struct ClearWaveReq {
    int Wave = 0;
    DateTime StartAt = ResetCalculator::Now();
};
struct KillBossReq {
    int MonsterTableId = 0;
};
struct KillWaveReq {
    int Wave = 0;
    DateTime EndAt = ResetCalculator::Now();
};
struct InGameFinishReq {
    int Wave = 0;
    bool IsClear = false, IsMasterClient = false;
    InGameResultContext Context;
};
struct InGameFinishRes {
    std::vector<FixedReward> FixedRewards;
    bool IsBestWave = false;
    int Score = 0;
    bool IsBoost = false;
};
struct AlreadyGameReq {};
struct AlreadyGameRes {
    std::optional<GDSessionConfig> Config;
    int Wave = 0;
};
}  // namespace IInGameRpc

// This edition's battle contract. It asks no server and always succeeds: InGameFinish after a frame, the others after a
// second. Battles use the InGame commands instead.
namespace InGameRpcImpl {
Task<GameResponse<IInGameRpc::InGameEnterRes>> InGameEnter(IInGameRpc::InGameEnterReq);
Task<GameResponse<>> IntializeWave(IInGameRpc::InitializeWaveReq);
Task<GameResponse<>> ClearWave(IInGameRpc::ClearWaveReq);
Task<GameResponse<>> KillBoss(IInGameRpc::KillBossReq);
Task<GameResponse<>> KillWave(IInGameRpc::KillWaveReq);
Task<GameResponse<IInGameRpc::InGameFinishRes>> InGameFinish(IInGameRpc::InGameFinishReq);
Task<GameResponse<IInGameRpc::AlreadyGameRes>> AlreadyGame(IInGameRpc::AlreadyGameReq);
}  // namespace InGameRpcImpl

// ---- quests, pass, shop, collection ---------------------------------------------------------------------------------

namespace IQuestRpc {
struct DailyRewardReq {
    EQuest TableDataId{};
};
struct DailyBoxRewardReq {
    int TableDataId = 0;
};
struct AchievementRewardReq {
    EQuest TableDataId{};
};

Task<GameResponse<SeededRes>> DailyReward(DailyRewardReq);
Task<GameResponse<SeededRes>> DailyBoxReward(DailyBoxRewardReq);
Task<GameResponse<SeededRes>> AchievementReward(AchievementRewardReq);
}  // namespace IQuestRpc

namespace IWavePassRpc {
struct WavePassRewardReq {
    int TableDataId = 0;
    bool IsPaid = false;
};
struct WaveRoadRewardReq {
    int TableDataId = 0;
};
struct WavePassBoostResReq {};

Task<GameResponse<SeededRes>> WavePassReward(WavePassRewardReq);  // Claims all reached levels, as the command does.
Task<GameResponse<SeededRes>> WaveRoadReward(WaveRoadRewardReq);
Task<GameResponse<>> WavePassBoost(WavePassBoostResReq);
}  // namespace IWavePassRpc

namespace IShopRpc {
struct BuyProductReq {
    int TableDataId = 0, PlatformIndex = 0, Seed = 0;
    bool IsSkipIAP = false;  // Has no effect: the server delivers only what the publisher reports as paid.
    std::string Receipt;
};
struct BuyProductRes {
    int Seed = 0;
    bool IsFirstBuy = false;
};
struct ReceiptStateRes {
    bool Rewarded = false;
};
struct ReceiptStateReq {
    using Reply = ReceiptStateRes;
    std::string Receipt;  // The order's id.
};
struct DailyShopResetReq {
    bool IsAds = false;
};

Task<GameResponse<BuyProductRes>> BuyProduct(BuyProductReq);
Task<GameResponse<ReceiptStateRes>> ReceiptState(ReceiptStateReq);
Task<GameResponse<>> DailyShopReset(DailyShopResetReq);
}  // namespace IShopRpc

namespace IRecruitRpc {
struct BuyRecruitNewReq {
    int Count = 1;
};
struct BuyRecruitNewRes {
    int Days = 0, Seed = 0;
};
struct BuyRecruitReq {
    int Count = 0;
};
struct BuyRecruitRes {
    int BoxId = 0, Seed = 0;
};

Task<GameResponse<BuyRecruitNewRes>> BuyRecruitNew(BuyRecruitNewReq);
Task<GameResponse<BuyRecruitRes>> BuyRecruit(BuyRecruitReq);
}  // namespace IRecruitRpc

namespace IRelicRpc {
struct UpgradeRelicReq {
    int RelicTableId = 0;
};

Task<GameResponse<>> UpgradeRelic(UpgradeRelicReq);
}  // namespace IRelicRpc

namespace IUnitRpc {
struct UpgradeUnitReq {
    int TableDataId = 0;
};
struct BuyMythicalUnitReq {
    int TableDataId = 0;
};
struct SetFavoriteUnitReq {
    int TableDataId = 0;
};
struct SetFavoriteUnitRes {
    bool IsActive = false;
};
struct ResetMythUnitReq {
    int TableDataId = 0;
};

Task<GameResponse<>> UpgradeUnit(UpgradeUnitReq);
Task<GameResponse<>> BuyMythicalUnit(BuyMythicalUnitReq);
Task<GameResponse<SetFavoriteUnitRes>> SetFavoriteUnit(SetFavoriteUnitReq);
Task<GameResponse<>> ResetMythUnit(ResetMythUnitReq);
}  // namespace IUnitRpc

// ---- for developers: the server accepts these only with its "development" setting -----------------------------------

namespace IDebugRpc {
struct AddItemReq {
    using Reply = RespSyncReward;
    int ItemType = 0, ItemId = 0, Count = 0;
};
struct SetUnitLevelReq {
    using Reply = RespSync;
    int TableDataId = 0, Level = 0;
};
struct SetRelicLevelReq {
    using Reply = RespSync;
    int TableDataId = 0, Level = 0;
};
struct SetBestWaveReq {
    using Reply = RespSync;
    int WaveGroup = 0, BestWave = 0, ClearCount = 0;
};
struct ShowTriggerPackageReq {
    using Reply = RespSync;
    int TableDataId = 0;
};
struct AddGlobalTimeOffsetReq {
    using Reply = RespSync;
    float Seconds = 0;
};
struct ResetGlobalTimeOffsetReq {
    using Reply = RespSync;
};
struct AddProfileItemReq {
    using Reply = RespSync;
    std::vector<int> TableIds;
};
struct ResetDailyLuckReq {
    using Reply = RespSync;
};
struct PickDailyLuckReq {
    using Reply = RespSyncReward;
    int TableDataId = 0;
};

Task<GameResponse<>> AddItem(AddItemReq);
Task<GameResponse<>> SetUnitLevel(SetUnitLevelReq);
Task<GameResponse<>> SetRelicLevel(SetRelicLevelReq);
Task<GameResponse<>> SetBestWave(SetBestWaveReq);
Task<GameResponse<>> ShowTriggerPackage(ShowTriggerPackageReq);
Task<GameResponse<>> AddGlobalTimeOffset(AddGlobalTimeOffsetReq);  // Moves the clock of all resets, here and there.
Task<GameResponse<>> ResetGlobalTimeOffset(ResetGlobalTimeOffsetReq);
Task<GameResponse<>> GetAllProfileItem(AddProfileItemReq);
Task<GameResponse<>> ResetDailyLuck(ResetDailyLuckReq);
Task<GameResponse<IUserRpc::DailyLuckRes>> PickDailyLuck(PickDailyLuckReq);
}  // namespace IDebugRpc

namespace ITestRpc {
struct HelloRes {
    std::string message;
};
struct HelloReq {
    using Reply = HelloRes;
    std::string message;
};

Task<GameResponse<HelloRes>> Hello(HelloReq);  // The server repeats the message.
}  // namespace ITestRpc
