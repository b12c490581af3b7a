// Web announcements: a JSON list per game, used to detect unread notices, and a page per language. They are disabled
// unless the settings have an address.
#pragma once

#include <string>
#include <vector>

#include "Engine/Task.h"

struct NoticeSettings {
    std::string contents;  // The base URL of the lists: "https://notices.example/contents"
    std::string site;      // The base URL of the pages.
    int gameId = 0;
    std::vector<std::string> entryPoints{"notice"};
};

namespace WebNoticeController {
Task<bool> CheckNewNotice();  // True if there is an unread notice.
void ShowNotice();
}  // namespace WebNoticeController
