// Server actions on the mailbox, which is OutGameClient::MailList. They show no error: a refusal only returns false and
// leaves the list as it is.
#pragma once

#include "Engine/Task.h"

namespace Controller {

class Mail {
  public:
    static Task<bool> LoadMail();                   // Replaces the list.
    static Task<bool> ChangeState(int64_t mailId);  // Marks the mail as read.

    // These remove the claimed mails from the list, and show the rewards without waiting for the player to close them.
    static Task<bool> Receive(int64_t mailId);
    static Task<bool> ReceiveAll(int category);

    static Task<bool> DeleteById(int64_t mailId);
    static Task<bool> DeleteAll(int category);
};

}  // namespace Controller
