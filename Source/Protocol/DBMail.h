// Mail as the studio's account server keeps it and tells of it: a reward in each, texts by language, and letters to
// everybody that reach each player once. The game server's own mail stands in Social.h.
#pragma once

#include <optional>

#include "Data/ResetCalculator.h"
#include "Data/Reward.h"
#include "Engine/OrderedMap.h"

struct MaillReward {
    int ItemType = 0, ItemId = 0, Count = 0;

    FixedReward ToFixed() const { return {ItemType, ItemId, Count}; }
};

struct DBMailItem {
    std::string MailId, Title, Content;
    OrderedMap<std::string, std::string> TitleMap, ContentMap;  // by language
    DateTime StartAt;
    float KeepTime = 0;  // seconds
    std::optional<MaillReward> FixedReward;
    bool IsRewarded = false;

    std::string GetTitle(const std::string& language) const;
    std::string GetContent(const std::string& language) const;
    DateTime GetExpired() const { return ResetCalculator::GetEndDate(StartAt, KeepTime); }
    TimeSpan GetRemainingTime() const { return GetExpired() - ResetCalculator::Now(); }
    bool IsExpired() const { return ResetCalculator::Now() >= GetExpired(); }
    bool CanReceiveMail() const { return !IsExpired() && !IsRewarded; }
    bool IsHide() const;  // claimed, or run out some days ago
};

struct DBSystemMail {
    int MailTableId = 0;
    int64_t MailId = 0;
    OrderedMap<std::string, std::string> TitleMap, ContentMap;
    DateTime SendTime, EndTime;  // between these it can be received
    int KeepTime = 0;            // seconds that each copy stays
    std::vector<MaillReward> Rewards;
};

struct DBReceivedSystemMail {
    std::string MailId;
    DateTime ExpiredTime;
};

struct DBMail {
    std::vector<DBMailItem> MailList;
    std::vector<DBReceivedSystemMail> ReceivedSystemMailList;

    const DBMailItem* GetMail(const std::string& id) const;  // null when there is none
    bool HasSystemMail(const std::string& id) const;
    DBMailItem AddMail(DBMailItem mail);                                // under a fresh id
    std::vector<DBMailItem> AddSystemMail(const DBSystemMail& letter);  // a mail for each reward; none a second time
    void RemoveMail(const std::string& id);
};
