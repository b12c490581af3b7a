// What lies outside the battle in general: item types, texts, mail templates, and the version of all tables.
#pragma once

#include "Data/Table.h"

namespace Table {

struct Text {
    KEYED_TABLE(Text, std::string);
    static constexpr int Unread[] = {1, 2, 3, 4};
    std::string Id;
    std::string zh_cn;  // with rich-text tags and places for values
};

struct ConfigVer {
    CONFIG_TABLE(ConfigVer);
    std::string Version;
};

struct MailFormat {
    KEYED_TABLE(MailFormat, int);
    int Id = 0;
    std::string Title;
    std::string Content;
    float KeepTime = 0;
    int StoreDay = 0;
};

}  // namespace Table
