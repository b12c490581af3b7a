// Mail in the format of the studio's account server: one reward per mail, texts by language, and system mails that
// reach each player once. The game server's own mail is in Social.h.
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
    OrderedMap<std::string, std::string> TitleMap, ContentMap;  // By language.
    DateTime StartAt = ResetCalculator::Now();
    float KeepTime = 0;  // Seconds.
    std::optional<MaillReward> FixedReward;
    bool IsRewarded = false;

    std::string GetTitle(const std::string& language) const;
    std::string GetContent(const std::string& language) const;
    DateTime GetExpired() const { return ResetCalculator::GetEndDate(StartAt, KeepTime); }
    TimeSpan GetRemainingTime() const { return GetExpired() - ResetCalculator::Now(); }
    bool IsExpired() const { return ResetCalculator::Now() >= GetExpired(); }
    bool CanReceiveMail() const { return !IsExpired() && !IsRewarded; }
    bool IsHide() const;  // Claimed, or expired for MailHideDays.
};

struct DBSystemMail {
    int MailTableId = 0;
    int64_t MailId = 0;
    OrderedMap<std::string, std::string> TitleMap, ContentMap;
    DateTime SendTime = ResetCalculator::Now(), EndTime = SendTime;  // The period in which it is delivered.
    int KeepTime = 0;                                                // Seconds until each copy expires.
    std::vector<MaillReward> Rewards;
};

struct DBReceivedSystemMail {
    std::string MailId;
    DateTime ExpiredTime = ResetCalculator::Now();
};

struct DBMail {
    std::vector<DBMailItem> MailList;
    std::vector<DBReceivedSystemMail> ReceivedSystemMailList;

    const DBMailItem* GetMail(const std::string& id) const;  // Null if there is no such mail.
    bool HasSystemMail(const std::string& id) const;
    DBMailItem AddMail(DBMailItem mail);                                // Assigns a new id.
    std::vector<DBMailItem> AddSystemMail(const DBSystemMail& letter);  // Adds one mail per reward, only once.
    void RemoveMail(const std::string& id);
};
