/*
 * Picks a mail's texts by language, with the plain text as fallback, and turns a system letter
 * into one mail per reward. AddSystemMail checks and records the letter's id in
 * ReceivedSystemMailList, then passes each reward to AddMail, which gives the mail its own id.
 */
#include "Protocol/DBMail.h"

#include "Data/Lists.h"
#include "Data/Tables/Players.h"
#include "Engine/Random.h"

std::string DBMailItem::GetTitle(const std::string& language) const {
    return TitleMap.contains(language) ? Entry(TitleMap, language) : Title;
}

std::string DBMailItem::GetContent(const std::string& language) const {
    return ContentMap.contains(language) ? Entry(ContentMap, language) : Content;
}

bool DBMailItem::IsHide() const {
    return IsRewarded || ResetCalculator::Now() >= GetExpired().AddDays(Table::UserConfig::Get().MailHideDays);
}

const DBMailItem* DBMail::GetMail(const std::string& id) const { return Find(MailList, &DBMailItem::MailId, id); }

bool DBMail::HasSystemMail(const std::string& id) const {
    return Find(ReceivedSystemMailList, &DBReceivedSystemMail::MailId, id) != nullptr;
}

DBMailItem DBMail::AddMail(DBMailItem mail) {
    mail.MailId = Service<Random>().Guid();
    return MailList.emplace_back(std::move(mail));
}

std::vector<DBMailItem> DBMail::AddSystemMail(const DBSystemMail& letter) {
    std::string id = std::to_string(letter.MailId);
    if (HasSystemMail(id)) return {};
    // Recorded before the loop, so a letter without rewards counts as received too.
    ReceivedSystemMailList.push_back({id, letter.EndTime});
    std::vector<DBMailItem> mails;
    for (const MaillReward& reward : letter.Rewards) {
        // StartAt keeps its default, now, so KeepTime runs from delivery and not from SendTime.
        mails.push_back(AddMail({.TitleMap = letter.TitleMap,
                                 .ContentMap = letter.ContentMap,
                                 .KeepTime = static_cast<float>(letter.KeepTime),
                                 .FixedReward = reward}));
    }
    return mails;
}

void DBMail::RemoveMail(const std::string& id) {
    // The id is captured by copy because the argument may be the MailId of a mail in this very
    // list, and erasing moves those.
    std::erase_if(MailList, [id](const DBMailItem& mail) { return mail.MailId == id; });
}
