/*
 * Sends the text to the game server and lets the pass flag in the reply choose between the
 * unchanged text and the server's content.
 */
#include "Battle/Rules/BanWordController.h"

#include "Protocol/Commands.h"
#include "Rpc/Sender.h"

Task<std::string> BanWordController::CheckAndConvertBanWord(std::string text) {
    auto reply = co_await Send(Role_CheckContent{text});
    if (!reply.Ok()) co_return "";
    co_return reply.data.pass ? text : reply.data.content;
}
