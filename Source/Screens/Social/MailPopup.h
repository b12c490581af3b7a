// The mailbox, a page that the lobby menu opens.
#pragma once

struct MailParam {};
