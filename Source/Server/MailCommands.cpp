// Mail commands: listing, reading, claiming attachments and deleting.
#include "Engine/Numbers.h"
#include "Server/GameServer.h"
#include "Server/Modules.h"

using enum EErrorCode;

namespace {

// Deleted mails keep their entry in the player's file, so whatever walks that list has to filter
// them by state.
bool IsListed(const RMailUserMail& mail) { return mail.state != RMailState::deleted && !mail.IsExpired(); }

// A deleted mail is refused like an unknown id. The reference points into the player's own mail
// list, so no mail may be added or erased while it is in use.
RMailUserMail& MailOf(Player& player, int64_t id) {
    RMailUserMail* mail = Find(player.file.mail, &RMailUserMail::id, id);
    Demand(mail && mail->state != RMailState::deleted, MAIL_EXPIRED);
    Demand(!mail->IsExpired(), MAIL_EXPIRED);
    return *mail;
}

// Marks the mail as claimed and returns what was attached. Handing the goods out is left to Claim.
Rewards::List Open(RMailUserMail& mail) {
    Demand(mail.CanReceiveMail(), MAIL_ALEADY_REWARDED);
    mail.state = RMailState::attachmentGot;
    Rewards::List goods;
    for (const RMailAttachment& one : mail.attachments) {
        // Mails store type and id as text. Text that is not a number becomes 0.
        auto number = [](const std::string& text) { return ParseNumber<int>(text).value_or(0); };
        goods.push_back({number(one.type), number(one.id), Saturate<int>(one.num), 0});
    }
    return goods;
}

// Equal rewards from several mails are merged. Those that the tables no longer have are left out.
Mail_ReceiveMailR Claim(Player& player, const std::vector<RMailUserMail*>& mails) {
    Mail_ReceiveMailR reply;
    Rewards::List goods;
    for (RMailUserMail* mail : mails) {
        std::ranges::copy(Open(*mail), std::back_inserter(goods));
        reply.list.push_back(*mail);
    }
    for (const FixedReward& one : Rewards::GroupBy(goods)) {
        // Caught for each reward separately, so that one refused by Give doesn't hold back those
        // after it.
        try {
            if (one.Count > 0) reply.reward.push_back(player.Give(one));
        } catch (const Refusal&) {
        }
    }
    return reply;
}

Mail_ChangeStateR Read(Player& player, const Mail_ChangeState& command) {
    RMailUserMail& mail = MailOf(player, command.mailId);
    // The one change accepted here is from new to read. Other requests return the mail as it is,
    // so a client can't mark attachments as claimed or delete a mail this way.
    if (mail.state == RMailState::newMail && command.state == static_cast<int>(RMailState::read))
        mail.state = RMailState::read;
    return {mail};
}

// A size of 0 or less means no limit. With five matching mails and a size of 2, the reply holds
// the first two and left is 3.
Mail_ListR List(Player& player, const Mail_List& command) {
    Mail_ListR reply;
    for (const RMailUserMail& mail : player.file.mail) {
        if (!IsListed(mail) || mail.id <= command.lastId) continue;
        if (!command.category.empty() && !Has(command.category, mail.category)) continue;
        if (command.size > 0 && std::ssize(reply.list) >= command.size)
            ++reply.left;
        else
            reply.list.push_back(mail);
    }
    return reply;
}

Mail_ReceiveMailR ClaimSome(Player& player, const Mail_ReceiveMail& command) {
    std::vector<RMailUserMail*> mails;
    // Looks up all ids before Claim opens the first mail, so an unknown or expired id refuses the
    // request while nothing has changed.
    for (int64_t id : command.mailIds) mails.push_back(&MailOf(player, id));
    return Claim(player, mails);
}

Mail_ReceiveMailR ClaimAll(Player& player, const Mail_ClaimAllAttachment& command) {
    std::vector<RMailUserMail*> mails;
    for (RMailUserMail& mail : player.file.mail) {
        // Open refuses a mail that has nothing to claim, which would end the whole request, so
        // such mails are skipped here.
        if (IsListed(mail) && mail.category == command.category && mail.CanReceiveMail()) mails.push_back(&mail);
    }
    return Claim(player, mails);
}

Mail_ListR DeleteAll(Player& player, const Mail_DeleteUnreceived& command) {
    for (RMailUserMail& mail : player.file.mail) {
        if (mail.category == command.category && mail.CanDeleteMail()) mail.state = RMailState::deleted;
    }
    return List(player, {});
}

}  // namespace

void AddMailCommands(GameServer& server) {
    server.On<Mail_List>(List);
    server.On<Mail_ChangeState>(Read);
    server.On<Mail_ReceiveMail>(ClaimSome);
    server.On<Mail_ClaimAllAttachment>(ClaimAll);
    server.On<Mail_ClaimAttachment>([](Player& player, const Mail_ClaimAttachment& command) {
        // Claim adds one entry to its list for each mail passed in, so front() exists.
        Mail_ReceiveMailR one = Claim(player, {&MailOf(player, command.mailId)});
        return Mail_ClaimAttachmentR{.reward = std::move(one.reward), .mail = std::move(one.list.front())};
    });
    server.On<Mail_DeleteById>([](Player& player, const Mail_DeleteById& command) {
        RMailUserMail& mail = MailOf(player, command.mailId);
        if (!mail.CanDeleteMail()) throw Refusal::WithText(MAIL_ALEADY_REWARDED, "refusal_mail_unclaimed");
        mail.state = RMailState::deleted;
    });
    server.On<Mail_DeleteUnreceived>(DeleteAll);
}
