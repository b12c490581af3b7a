// Records about other players: rankings, profiles, reports, mail and chat messages.
#pragma once

#include "Data/ResetCalculator.h"
#include "Protocol/Battle.h"
#include "Rpc/KivValue.h"

struct GDRankingPlayerData {
    int64_t roleId = 0;
    std::string avatarUrl;
    int profileId = 0, frameId = 0;
    std::string nickname;
    int level = 0;
    bool hasVIP = false, hasVVIP = false;
    std::vector<int> myths;  // Unit ids only; older entries use this.
    std::vector<GDMythUnit> newMyths;
};

struct GDRankingData {
    int wave = 0;
    float amount = 0;  // The first player's share of the damage, 0 to 1.
    int rank = 0;
    double score = 0;
    std::vector<GDRankingPlayerData> players;
};

struct GDSimpleRole {
    int64_t roleId = 0;
    std::string name;
    std::string avatar;  // The avatar's URL.
    int profileId = 0, frameId = 0;
    int lv = 0;
    bool vIP = false, vVIP = false;
};

struct GDChatInfo {
    std::vector<int64_t> roleList;  // The partners to whom the player wrote today.
    int64_t lastTime = 0;
};

enum class EMTipOff { none, chat, nickName, cheat, uncooperative, other };

struct GDTipOffInfo {  // A report about a player.
    EMTipOff tipOffType{};
    std::string reason;
    int64_t whistleBlower = 0;
    int64_t timeAt = 0;
};

// ---- mail -----------------------------------------------------------------------------------------------------------

enum class RMailMailType { user, global, server };
enum class RMailState { pending, newMail, read, attachmentGot, deleted = 9 };

struct RMailAttachment {
    std::string type, id;  // The reward's item type and id in decimal; empty means 0.
    int64_t num = 0;
    std::string ext;
};

struct RMailUserMail {
    int64_t id = 0;
    int64_t roleId = 0, serverId = 0;
    RMailMailType type{};
    int64_t category = 0;
    int64_t fromId = 0;
    std::string from;
    std::string title, content;
    int64_t createdAt = 0, expireAt = 0;  // Unix milliseconds.
    RMailState state{};
    bool haveAttachments = false;
    std::vector<RMailAttachment> attachments;
    std::string extType, ext;
    KivValue custom;

    DateTime GetExpired() const { return DateTime::FromUnixMs(expireAt).ToChina(); }
    bool IsExpired() const { return ResetCalculator::Now() >= GetExpired(); }
    bool IsNewMail() const { return state == RMailState::newMail; }
    bool IsRewarded() const { return state > RMailState::read; }
    bool CanReceiveMail() const { return haveAttachments && !IsRewarded(); }
    bool CanDeleteMail() const { return !haveAttachments || (IsRewarded() && state < RMailState::deleted); }
};

// ---- messages -------------------------------------------------------------------------------------------------------

enum class RIMConversationType { system, peer, chatRoom = 3, world, server, peerOneWay, peerSelf };
enum class RIMContentType { text, image, voice, custom = 99 };

struct RIMUser {
    int64_t id = 0;
    std::string name;
    std::string avatar;
    std::string extra;  // "level|VIP|VVIP|frame"
};

struct RIMMsg {
    int64_t id = 0;
    RIMUser from;
    int64_t oppId = 0;  // The recipient of a private message.
    int64_t time = 0;   // Unix milliseconds.
    RIMConversationType convType{};
    RIMContentType contType{};
    std::string content;
    std::string extra;
};

struct RIMConversation {
    RIMConversationType convType{};
    int64_t oppId = 0;
    RIMUser oppInfo;
    int64_t time = 0;
};
