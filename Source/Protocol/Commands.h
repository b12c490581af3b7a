// All commands that the client sends to the game server. A command is a record that names its reply type; its wire name
// is its class name in lower case.
//     auto reply = co_await Send(Unit_Upgrade{.configId = 5});
//     if (!reply.Ok()) Toast::Show(reply.error);
// When the reply arrives, changes to the player's record are already merged, so the reply holds only extra results. A
// refusal carries an EErrorCode and a text to show.
#pragma once

#include "Protocol/Battle.h"
#include "Protocol/GDRole.h"
#include "Protocol/Social.h"

struct RespSync {
    std::shared_ptr<GDRole> role;  // The changed members only; read OutGameClient::Role() instead.
};
struct RespSyncReward {
    std::shared_ptr<GDRole> role;
    std::vector<GDRewardData> reward;
    int seed = 0;  // Repeats the roll of the reward; see Data/RewardRoll.h. Two more replies have it.
};
struct Nothing {};

// ---- login: over HTTP, before there is a session --------------------------------------------------------------------

struct Login_AuthUserR {
    std::string roleToken;  // Opens the session.
    int64_t roleId = 0;
};
struct Login_AuthUser {
    using Reply = Login_AuthUserR;
    static constexpr bool Http = true;
    std::string platform;
    std::string info;  // The publisher's signed login.
    int scene = 0;
    std::string referrerInfo;  // The client's last token, or for its first login the milliseconds since its start.
};
using Login_SAuthR = Login_AuthUserR;
struct Login_SAuth {  // Logs in with the token of an earlier login.
    using Reply = Login_SAuthR;
    static constexpr bool Http = true;
    std::string token;
    int64_t roleId = 0;
};
struct Login_ManifestR {
    std::string bundleVersion, dataVersion;
    std::string serverUrl;  // The server to continue with; empty for this one.
    std::string resourceUrl;
    bool isUpgrade = false, isForce = false;
    std::string updateAnnouncement, appDownloadUrl;
    OrderedMap<std::string, std::string> dynamicConfig;
};
struct Login_Manifest {
    using Reply = Login_ManifestR;
    static constexpr bool Http = true;
    std::string appPlatform, version;
};
struct Login_UploadManifest {
    using Reply = Nothing;
    static constexpr bool Http = true;
    std::string token, version, platform, bundleVersion, dataVersion;
};

// ---- the player -----------------------------------------------------------------------------------------------------

struct Role_Login {  // The first command of every session; the reply holds the whole record.
    using Reply = RespSync;
    std::string platform;
    int64_t inviteUid = 0;
    std::string clientVersion, scene, inviteType;
};
struct Role_Ping {  // Changes nothing, but the reply brings the record up to date, as after midnight.
    using Reply = RespSync;
};
struct Role_Disconnect {};
struct Role_BuyStamina {
    using Reply = RespSync;
    bool isPaid = false;  // Otherwise it is for an ad.
};
struct Role_ChangeFrame {
    using Reply = RespSync;
    int frameId = 0;
};
struct Role_ChangeNickName {
    using Reply = RespSync;
    std::string nickName;
    bool isPaid = false;
};
struct Role_ChangeProfile {
    using Reply = RespSync;
    int profileId = 0;
};
struct Role_UseSyncAvatar {
    using Reply = RespSync;
};
struct Role_CheckContentR {
    bool pass = false;    // The text has no banned words.
    std::string content;  // The text with banned words masked.
};
struct Role_CheckContent {
    using Reply = Role_CheckContentR;
    std::string content;
};
struct Role_ClaimInviteReward {
    using Reply = RespSyncReward;
    int configId = 0;
};
struct Role_CompleteTutorial {
    using Reply = RespSyncReward;
    int tutorialId = 0;
};
struct Role_SkipTutorial {
    using Reply = RespSyncReward;
};
struct Role_DailyLuck {
    using Reply = RespSyncReward;
};
struct Role_FirstPurchaseBonus {
    using Reply = RespSyncReward;
};
struct Role_GetOtherRoleInfoR {
    std::vector<GDSimpleRole> roles;
};
struct Role_GetOtherRoleInfo {
    using Reply = Role_GetOtherRoleInfoR;
    std::vector<int64_t> roleIds;
};
struct Role_MoveMode {
    using Reply = RespSync;
    int waveGroup = 0;
};
struct Role_Redeem {
    using Reply = RespSyncReward;
    std::string code;
};
struct Role_SaveConfig {
    using Reply = RespSync;
    GDConfig config;
};
struct Role_SetCustomData {
    using Reply = RespSync;
    std::string key, value;
};
struct Role_ShareCallback {
    using Reply = RespSync;
};
struct Role_StartLive {
    using Reply = RespSync;
};
struct Role_StopLive {
    using Reply = RespSync;
};
struct Role_TipOff {
    using Reply = Nothing;
    int64_t roleId = 0;  // The reported player.
    std::vector<EMTipOff> tipOffType;
    std::string reason;
};

// ---- battles --------------------------------------------------------------------------------------------------------

struct InGame_EnterR {
    std::shared_ptr<GDRole> role;
    std::vector<GDRoomPlayer> roomPlayers;
};
struct InGame_Enter {  // Each player of the session sends this.
    using Reply = InGame_EnterR;
    std::string roomName;
    GDSessionConfig config;
    std::vector<std::string> playerIds;
};
struct InGame_AlreadyGameR {
    std::optional<GDSessionConfig> config;  // Set if a battle is still running.
    int wave = 0;
    std::vector<std::string> rooms;  // The battles whose results the server would still answer.
};
struct InGame_AlreadyGame {
    using Reply = InGame_AlreadyGameR;
};
// The times in these reports are Unix seconds.
struct InGame_InitializeWave {
    using Reply = Nothing;
    int64_t startAt = 0;
};
struct InGame_ClearWave {
    using Reply = Nothing;
    int wave = 0;
    int64_t startAt = 0;
    std::string roomName;  // The battle, as it was entered. Without it, the running one is meant.
};
struct InGame_KillWave {
    using Reply = Nothing;
    int wave = 0;
    int64_t endAt = 0;
};
struct InGame_KillBoss {
    using Reply = Nothing;
    int monsterConfigId = 0;
};
struct InGame_FinishR {
    std::shared_ptr<GDRole> role;
    std::vector<GDRewardData> rewardList;
    bool firstReward = false, isBestWave = false;
    int score = 0;
    bool isBoost = false;
    int64_t bonusRatioIndex = 0;  // Index into GameConfig::BonusRatioValues.
};
struct InGame_Finish {  // A repeat gets the same reply.
    using Reply = InGame_FinishR;
    int wave = 0;
    bool isClear = false, isMasterClient = false;
    GDInGameResultContext context;
    std::string roomName;  // As in InGame_ClearWave.
};
struct InGame_ClaimBonusReward {
    using Reply = RespSyncReward;
};
struct InGame_SetRoomId {  // Opens a friend room.
    using Reply = Nothing;
    std::string roomId;
};
struct InGame_DelRoomId {
    using Reply = Nothing;
    std::string roomId;
};
struct InGame_GetRoomInfoR {
    GDRoomInfo roomInfo;
};
struct InGame_GetRoomInfo {
    using Reply = InGame_GetRoomInfoR;
    std::string roomId;
};
struct InGame_CheckR {
    bool ok = false;
};
struct InGame_Check {
    using Reply = InGame_CheckR;
    std::string roomName;
};
struct InGame_SetLiveQuest {
    using Reply = RespSync;
    int configId = 0;
};

// ---- quests and rankings --------------------------------------------------------------------------------------------

struct Quest_DailyReward {
    using Reply = RespSyncReward;
    int configId = 0;
};
struct Quest_DailyBoxReward {
    using Reply = RespSyncReward;
    int configId = 0;
};
struct Quest_AchievementReward {
    using Reply = RespSyncReward;
    int configId = 0;
};
struct Quest_AchievementAllReward {
    using Reply = RespSyncReward;
};
struct Quest_LiveQuestReward {
    using Reply = RespSyncReward;
    int configId = 0;
};
struct Quest_SocialReward {
    using Reply = RespSyncReward;
    int configId = 0;
};
struct Quest_ShareQuestReward {
    using Reply = RespSyncReward;
    int configId = 0;
};
struct Quest_SetSocialQuest {
    using Reply = RespSync;
    OrderedMap<int, int> quest;
};
struct Quest_TestNotify {
    using Reply = Nothing;
    int configId = 0, step = 0;
};

struct Rank_ScoreListR {
    std::vector<GDRankingData> rankList;
    std::optional<GDRankingData> myRank;
};
struct Rank_ScoreList {
    using Reply = Rank_ScoreListR;
    int rankType = 0;
};

// ---- shop and collection --------------------------------------------------------------------------------------------

struct Shop_BuyProductR {
    std::shared_ptr<GDRole> role;
    std::vector<GDRewardData> reward;
    int seed = 0;
    bool isFirstBuy = false;
};
struct Shop_BuyProduct {
    using Reply = Shop_BuyProductR;
    int configId = 0;
    std::optional<GDDailyShopItem> slot = {};  // As the player saw it. The purchase is refused if it differs by now.
};
struct Shop_CreateOrderR {
    KivValue orderInfo; /* {orderId, money} */
};
struct Shop_CreateOrder {
    using Reply = Shop_CreateOrderR;
    int configId = 0;
    bool isQR = false;
};
struct Shop_DailyShopReset {
    using Reply = RespSync;
    bool isAds = false;
};
struct Payment_CreateOrder {
    using Reply = Shop_CreateOrderR;
    std::string goodsId;
};

struct Unit_Buy {
    using Reply = RespSync;
    int configId = 0;
};
struct Unit_BuySkin {
    using Reply = RespSync;
    int skinId = 0;
};
struct Unit_RecruitR {
    std::shared_ptr<GDRole> role;
    std::vector<std::vector<GDRewardData>> reward;  // The runners of each day; those with ext 1 don't arrive.
};
struct Unit_Recruit {
    using Reply = Unit_RecruitR;
    int count = 0;
};
struct Unit_BuyRecruitR {
    std::shared_ptr<GDRole> role;
    int boxId = 0, seed = 0;  // The client repeats the roll for its animation.
};
struct Unit_BuyRecruit {
    using Reply = Unit_BuyRecruitR;
    int count = 0;
};
struct Unit_BuyRecruitNewR {
    std::shared_ptr<GDRole> role;
    int days = 0, seed = 0;  // The client rolls the days from the seed; see Data/RecruitRoll.h.
};
struct Unit_BuyRecruitNew {
    using Reply = Unit_BuyRecruitNewR;
    int count = 0;
};
struct Unit_SetFavorite {
    using Reply = RespSync;
    int configId = 0;
};
struct Unit_SetSkin {
    using Reply = RespSync;
    int configId = 0, skinId = 0;
};
struct Unit_Upgrade {
    using Reply = RespSync;
    int configId = 0;
};
struct Unit_ResetMyth {
    using Reply = RespSync;
    int configId = 0;
};
struct Relic_Upgrade {
    using Reply = RespSync;
    int configId = 0;
};

struct WavePass_Boost {
    using Reply = RespSync;
};
struct WavePass_RewardR {
    std::shared_ptr<GDRole> role;
    OrderedMap<int, int> configId;  // By level: 1 for the free reward, 2 for the paid one.
    std::vector<GDRewardData> reward;
    int seed = 0;
};
struct WavePass_Reward {  // Claims all reached levels.
    using Reply = WavePass_RewardR;
};
struct WavePass_RoadReward {
    using Reply = RespSyncReward;
    int configId = 0;
};

// ---- chat and mail --------------------------------------------------------------------------------------------------

enum class EMChatType { none, worldChat, privateChat };
struct Chat_ChangeChannel {
    using Reply = RespSync;
    int64_t channelId = 0;
};
struct Chat_GetMessageR {
    std::vector<int64_t> sessionIds;  // The player's private chat partners.
    std::vector<RIMMsg> messageList;
};
struct Chat_GetMessage {
    using Reply = Chat_GetMessageR;
    int64_t channelId = 0;
    int64_t roleId = 0;  // The partner, for a private chat.
    EMChatType chatType{};
};
struct Chat_PrivateChat {
    using Reply = RespSync;
    int64_t toRoleId = 0;
    std::string content;
    int emojiId = 0;
};
struct Chat_WorldChat {
    using Reply = RespSync;
    int64_t channelId = 0;
    std::string content;
    int emojiId = 0;
};
struct Chat_ShieldRole {
    using Reply = RespSync;
    int64_t roleId = 0;
};

struct Mail_ChangeStateR {
    RMailUserMail mail;
};
struct Mail_ChangeState {
    using Reply = Mail_ChangeStateR;
    int64_t mailId = 0;
    int state = 0;
};
struct Mail_ReceiveMailR {
    std::shared_ptr<GDRole> role;
    std::vector<GDRewardData> reward;
    std::vector<RMailUserMail> list;
};
struct Mail_ReceiveMail {
    using Reply = Mail_ReceiveMailR;
    std::vector<int64_t> mailIds;
};
using Mail_ClaimAllAttachmentR = Mail_ReceiveMailR;
struct Mail_ClaimAllAttachment {
    using Reply = Mail_ClaimAllAttachmentR;
    int64_t category = 0;
};
struct Mail_ClaimAttachmentR {
    std::shared_ptr<GDRole> role;
    std::vector<GDRewardData> reward;
    RMailUserMail mail;
};
struct Mail_ClaimAttachment {
    using Reply = Mail_ClaimAttachmentR;
    int64_t mailId = 0;
};
struct Mail_DeleteById {
    using Reply = Nothing;
    int64_t mailId = 0;
};
struct Mail_ListR {
    std::vector<RMailUserMail> list;
    int64_t left = 0;
};
struct Mail_DeleteUnreceived {
    using Reply = Mail_ListR;
    int64_t category = 0;
};
struct Mail_List {
    using Reply = Mail_ListR;
    int64_t lastId = 0, size = 0;
    std::vector<int64_t> category;
};

// ---- messages between players, and live streaming -------------------------------------------------------------------

struct RIM_GetConversationListResp {
    std::vector<RIMConversation> convs;
};
struct RIM_GetConversationList {
    using Reply = RIM_GetConversationListResp;
};
struct RIM_GetHistoryResp {
    std::vector<RIMMsg> msgs;
};
struct RIM_GetHistory {
    using Reply = RIM_GetHistoryResp;
    RIMConversationType convType{};
    int64_t id = 0, lastId = 0;
};
struct RIM_SendMsg {
    RIMConversationType convType{};
    std::vector<int64_t> toIds;
    RIMContentType contType{};
    std::string content, extra;
};
struct RIM_DelConversation {
    int64_t id = 0;
};
struct Call_LiveCallback {
    std::string gameId, timestamp, content, sign;
};
