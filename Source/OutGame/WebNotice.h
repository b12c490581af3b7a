// Announcements on the web: a list for each game, which tells whether there is something new, and a page for each
// language. Without an address in the settings there are none.
#pragma once

#include <string>
#include <vector>

#include "Engine/Task.h"

struct NoticeSettings {
    std::string contents;  // where the lists are: "https://notices.example/contents"
    std::string site;      // and the pages
    int gameId = 0;
    std::vector<std::string> entryPoints{"notice"};
};

namespace WebNoticeController {
Task<bool> CheckNewNotice();  // one that the player hasn't read
void ShowNotice();
}  // namespace WebNoticeController
