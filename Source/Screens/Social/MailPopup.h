// The mailbox, a page that the lobby menu opens.
#pragma once

struct MailParam {
    int CurrentTabIndex = 0;  // 0 is the mail tab, 1 the notices.
};
