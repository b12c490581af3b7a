#include "OutGame/Controller/Mail.h"

#include "OutGame/OutGameClient.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"

Task<bool> Controller::Mail::LoadMail() {
    auto reply = co_await Send(Mail_List{});
    if (reply.Ok()) OutGameClient::Instance().MailList = std::move(reply.data.list);
    co_return reply.Ok();
}
