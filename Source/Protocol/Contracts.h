// The game server's interface in the studio's framework: thirteen contracts whose operations take a request and return
// a response with an error code. A request names its Reply type if the response carries data.
//     auto response = co_await IUnitRpc::ResetMythUnit({.TableDataId = 5001});
//     if (response.HasError()) ...
// This edition talks to its server through Commands.h. Only the operations declared as functions here can be called, so
// IDebugRpc and skipping a payment are out of reach. A response's Seed repeats the server's roll; see
// Data/RewardRoll.h. Names keep the framework's spelling.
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
struct LoadUserReq {
    using Reply = GDRole;
};
struct EnterLobbyRes {
    DateTime ServerTime;
    std::vector<FixedReward> FixedRewards;
    std::optional<DBToastNoticeNoti> ToastNoticeNoti;
};
struct EnterLobbyReq {
    using Reply = EnterLobbyRes;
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
struct DeleteAccountReq {};
struct LinkRewardReq {};
struct ChangeProfileReq {
    int ProfileId = 0;
};
struct MoveModeReq {
    int WaveGroup = 0;
};
struct DailyLuckRes {
    int DailyLuckId = 0, Seed = 0;
};
struct DailyLuckReq {
    using Reply = DailyLuckRes;
};
struct GetYoutubeListReq {
    using Reply = DBRequestVideo;
};
}  // namespace IUserRpc

namespace ICurrencyRpc {
struct BuySteminaReq {
    bool IsFree = false;
};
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
}  // namespace IReportRpc

namespace IMailRpc {
struct ReceiveMailRes {
    std::vector<std::string> MailIds;
};
struct ReceiveMailReq {
    using Reply = ReceiveMailRes;
    std::vector<std::string> MailIds;
};
struct DeleteMailReq {
    std::vector<std::string> MailIds;
};
}  // namespace IMailRpc

// ---- battles --------------------------------------------------------------------------------------------------------

namespace IInGameRpc {
using InGameResultContext = GDInGameResultContext;
struct InGameEnterRes {
    ::Room Room;
};
struct InGameEnterReq {
    using Reply = InGameEnterRes;
    std::string RoomName;
    GDSessionConfig Config;
    std::vector<std::string> PlayerIds;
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
struct InGameFinishRes {
    std::vector<FixedReward> FixedRewards;
    bool IsBestWave = false;
    int Score = 0;
    bool IsBoost = false;
};
struct InGameFinishReq {
    using Reply = InGameFinishRes;
    int Wave = 0;
    bool IsClear = false, IsMasterClient = false;
    InGameResultContext Context;
};
struct AlreadyGameRes {
    std::optional<GDSessionConfig> Config;
    int Wave = 0;
};
struct AlreadyGameReq {
    using Reply = AlreadyGameRes;
};
}  // namespace IInGameRpc

// An offline implementation that always succeeds: InGameFinish after a frame, the others after a second.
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
    using Reply = SeededRes;
    EQuest TableDataId{};
};
struct DailyBoxRewardReq {
    using Reply = SeededRes;
    int TableDataId = 0;
};
struct AchievementRewardReq {
    using Reply = SeededRes;
    EQuest TableDataId{};
};
}  // namespace IQuestRpc

namespace IWavePassRpc {
struct WavePassRewardReq {
    using Reply = SeededRes;
    int TableDataId = 0;
    bool IsPaid = false;
};
struct WaveRoadRewardReq {
    using Reply = SeededRes;
    int TableDataId = 0;
};
struct WavePassBoostResReq {};
}  // namespace IWavePassRpc

namespace IShopRpc {
struct BuyProductRes {
    int Seed = 0;
    bool IsFirstBuy = false;
};
struct BuyProductReq {
    using Reply = BuyProductRes;
    int TableDataId = 0, PlatformIndex = 0, Seed = 0;
    bool IsSkipIAP = false;  // A server must refuse this.
    std::string Receipt;
};
struct ReceiptStateRes {
    bool Rewarded = false;
};
struct ReceiptStateReq {
    using Reply = ReceiptStateRes;
    std::string Receipt;
};
struct DailyShopResetReq {
    bool IsAds = false;
};
}  // namespace IShopRpc

namespace IRecruitRpc {
struct BuyRecruitNewRes {
    int Days = 0, Seed = 0;
};
struct BuyRecruitNewReq {
    using Reply = BuyRecruitNewRes;
    int Count = 1;
};
struct BuyRecruitRes {
    int BoxId = 0, Seed = 0;
};
struct BuyRecruitReq {
    using Reply = BuyRecruitRes;
    int Count = 0;
};

Task<GameResponse<BuyRecruitRes>> BuyRecruit(BuyRecruitReq request);
Task<GameResponse<BuyRecruitNewRes>> BuyRecruitNew(BuyRecruitNewReq request);
}  // namespace IRecruitRpc

namespace IRelicRpc {
struct UpgradeRelicReq {
    int RelicTableId = 0;
};
}  // namespace IRelicRpc

namespace IUnitRpc {
struct UpgradeUnitReq {
    int TableDataId = 0;
};
struct BuyMythicalUnitReq {
    int TableDataId = 0;
};
struct SetFavoriteUnitRes {
    bool IsActive = false;
};
struct SetFavoriteUnitReq {
    using Reply = SetFavoriteUnitRes;
    int TableDataId = 0;
};
struct ResetMythUnitReq {
    int TableDataId = 0;
};

Task<GameResponse<>> ResetMythUnit(ResetMythUnitReq request);
}  // namespace IUnitRpc

// ---- for developers; a server must refuse them ----------------------------------------------------------------------

namespace IDebugRpc {
struct AddItemReq {
    int ItemType = 0, ItemId = 0, Count = 0;
};
struct SetUnitLevelReq {
    int TableDataId = 0, Level = 0;
};
struct SetRelicLevelReq {
    int TableDataId = 0, Level = 0;
};
struct SetBestWaveReq {
    int WaveGroup = 0, BestWave = 0, ClearCount = 0;
};
struct ShowTriggerPackageReq {
    int TableDataId = 0;
};
struct AddGlobalTimeOffsetReq {
    float Seconds = 0;
};
struct ResetGlobalTimeOffsetReq {};
struct AddProfileItemReq {
    std::vector<int> TableIds;
};
struct ResetDailyLuckReq {};
struct PickDailyLuckReq {
    using Reply = IUserRpc::DailyLuckRes;
    int TableDataId = 0;
};
}  // namespace IDebugRpc

namespace ITestRpc {
struct HelloRes {
    std::string message;
};
struct HelloReq {
    using Reply = HelloRes;
    std::string message;
};
}  // namespace ITestRpc
