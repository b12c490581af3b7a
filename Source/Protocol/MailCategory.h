// The values of a mail's `category` that the mailbox has a tab for.
#pragma once

#include <cstdint>

inline constexpr int64_t MailCategory = 0, NoticeCategory = 2;
