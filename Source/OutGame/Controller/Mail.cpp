#include "OutGame/Controller/Mail.h"

#include "OutGame/Controller/Requests.h"
#include "OutGame/OutGameClient.h"

namespace Controller {

static std::vector<RMailUserMail>& MailList() { return OutGameClient::Instance().MailList; }

Task<bool> Mail::LoadMail() {
    auto reply = co_await Request(Mail_List{}, OnRefusal::Nothing);
    if (reply) MailList() = std::move(reply->list);
    co_return reply.has_value();
}

Task<bool> Mail::ChangeState(int64_t mailId) {
    auto reply = co_await Request(Mail_ChangeState{mailId, static_cast<int>(RMailState::read)}, OnRefusal::Nothing);
    if (!reply) co_return false;
    if (auto* known = Find(MailList(), &RMailUserMail::id, reply->mail.id)) *known = std::move(reply->mail);
    co_return true;
}

static Task<bool> ShowClaimed(Task<std::optional<Mail_ReceiveMailR>> claim) {
    auto reply = co_await std::move(claim);
    if (!reply) co_return false;
    if (!reply->reward.empty()) co_await RewardController::ShowRewardSingle(RewardController::Granted(reply->reward));
    std::erase_if(MailList(),
                  [&](const RMailUserMail& mail) { return Find(reply->list, &RMailUserMail::id, mail.id); });
    co_return true;
}

Task<bool> Mail::Receive(int64_t mailId) {
    return ShowClaimed(Request(Mail_ReceiveMail{{mailId}}, OnRefusal::Nothing));
}

Task<bool> Mail::ReceiveAll(int category) {
    return ShowClaimed(Request(Mail_ClaimAllAttachment{category}, OnRefusal::Nothing));
}

Task<bool> Mail::DeleteById(int64_t mailId) { return Succeeds(Mail_DeleteById{mailId}, OnRefusal::Nothing); }
Task<bool> Mail::DeleteAll(int category) { return Succeeds(Mail_DeleteUnreceived{category}, OnRefusal::Nothing); }

}  // namespace Controller
