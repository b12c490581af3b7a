/*
 * Keeps the client's MailList in step with the server and changes it only after a successful
 * reply. Loading and DeleteAll replace the whole list with the one in the reply, while claims and
 * DeleteById remove single mails. A refusal leaves the list as it was, and the caller just gets
 * false, because the requests are made with OnRefusal::Nothing.
 */
#include "OutGame/Controller/Mail.h"

#include "Engine/Numbers.h"
#include "Framework/LocalizationManager.h"
#include "OutGame/Controller/Requests.h"
#include "OutGame/OutGameClient.h"

namespace Controller {

static std::vector<RMailUserMail>& MailList() { return OutGameClient::Instance().MailList; }

static Task<bool> Replace(Task<std::optional<Mail_ListR>> list) {
    auto reply = co_await std::move(list);
    if (reply) MailList() = std::move(reply->list);
    co_return reply.has_value();
}

Task<bool> Mail::LoadMail() { return Replace(Request(Mail_List{}, OnRefusal::Nothing)); }

Task<bool> Mail::ChangeState(int64_t mailId) {
    auto reply = co_await Request(Mail_ChangeState{mailId, static_cast<int>(RMailState::read)}, OnRefusal::Nothing);
    if (!reply) co_return false;
    // The list may have been replaced during the request and no longer contain this mail. The
    // change still counts as successful.
    if (auto* known = Find(MailList(), &RMailUserMail::id, reply->mail.id)) *known = std::move(reply->mail);
    co_return true;
}

// The tables may no longer have something that a mail promised.
static bool HasGrantedAll(const Mail_ReceiveMailR& reply) {
    auto isGranted = [&](const RMailAttachment& one) {
        // An attachment with type "3" and an id that isn't a number matches a reward of type 3
        // with item 0. Amounts aren't compared, and an attachment of zero pieces counts as
        // granted.
        return one.num <= 0 || std::ranges::any_of(reply.reward, [&](const GDRewardData& reward) {
                   return std::to_string(reward.type) == one.type &&
                          reward.itemId == ParseNumber<int>(one.id).value_or(0);
               });
    };
    return std::ranges::all_of(reply.list,
                               [&](const auto& mail) { return std::ranges::all_of(mail.attachments, isGranted); });
}

static Task<bool> ShowClaimed(Task<std::optional<Mail_ReceiveMailR>> claim) {
    auto reply = co_await std::move(claim);
    if (!reply) co_return false;
    // The reply lists the mails that were claimed, which for ReceiveAll the client doesn't know
    // beforehand.
    std::erase_if(MailList(),
                  [&](const RMailUserMail& mail) { return Find(reply->list, &RMailUserMail::id, mail.id); });
    // Detached, so the caller continues while the rewards are on display. If only some attachments
    // were granted, the message below appears as well.
    if (!reply->reward.empty()) RewardController::ShowRewardSingle(RewardController::Granted(reply->reward)).Detach();
    if (!HasGrantedAll(*reply)) ShowError(LocalizationManager::GetText("mail_attachment_gone"));
    co_return true;
}

Task<bool> Mail::Receive(int64_t mailId) {
    return ShowClaimed(RequestRewards(Mail_ReceiveMail{{mailId}}, OnRefusal::Nothing));
}

Task<bool> Mail::ReceiveAll(int category) {
    return ShowClaimed(RequestRewards(Mail_ClaimAllAttachment{category}, OnRefusal::Nothing));
}

Task<bool> Mail::DeleteById(int64_t mailId) {
    if (!co_await BlockUntilAnswered(Succeeds(Mail_DeleteById{mailId}, OnRefusal::Nothing))) co_return false;
    std::erase_if(MailList(), [=](const RMailUserMail& mail) { return mail.id == mailId; });
    co_return true;
}

Task<bool> Mail::DeleteAll(int category) {
    return Replace(BlockUntilAnswered(Request(Mail_DeleteUnreceived{category}, OnRefusal::Nothing)));
}

}  // namespace Controller
