// Item types, boxes, texts, banned words, mail templates, and the version of all tables.
#pragma once

#include "Data/Lists.h"
#include "Data/Reward.h"
#include "Engine/DateTime.h"

namespace Table {

struct ChargeItem {  // an item that refills by itself
    KEYED_TABLE(ChargeItem, int);
    int Id = 0;
    float Cooltime = 0;  // of a step
    int ChargeCount = 0;
    int MaxCount = 0;  // at or above it nothing is added

    int CalculateChargeCount(DateTime lastCharge) const;
};

struct Item {
    KEYED_TABLE(Item, int);
    static constexpr int Unread[] = {2, 5};

    int Id = 0;             // what rewards and prices name
    bool HasSubId = false;  // its icon depends on an item id: "{0}" in the name
    std::string Name;
    std::string Description;
    std::string IconImageName;
    std::string HighQualityIcon;

    const ChargeItem* Charge = nullptr;

    std::string IconResourcePath() const { return "Icon/" + IconImageName; }
    std::string HighQualityIconPath() const { return "Icon/HighQualityItem/" + HighQualityIcon; }
    void Link() { Charge = ChargeItem::Get(Id); }
};

struct Box {  // what is in a box of a group, by the player's level
    KEYED_TABLE(Box, int);
    static constexpr int Unread[] = {3};

    int Id = 0;
    int Group = 0;
    int Level = 0;
    Reward Reward_1, Reward_2, Reward_3, Reward_4, Reward_5;

    std::vector<Reward> Rewards;

    static const Box* GetBox(int group, int level) { return EntryOrLast(GroupOf<Box>(group), std::max(0, level - 1)); }
    static void LinkAll() { MakeGroups(&Box::Group, &Box::Level); }
};

struct Text {
    KEYED_TABLE(Text, std::string);
    static constexpr int Unread[] = {1, 2, 3, 4};
    std::string Id;
    std::string zh_cn;  // with rich-text tags and places for values

    void LoadCompleted(int cells) {
        if (cells < 6) zh_cn = "!" + Id;  // a row that ends before its text
    }
};

struct BanWord {
    KEYED_TABLE(BanWord, std::string);
    std::string Text;

    // Whatever the case, and with other letters in between.
    static bool IsBanned(std::string_view text);
    static std::string Masked(std::string_view text);  // with a * for each letter of what is banned
    static void LinkAll();
};

struct MailFormat {
    KEYED_TABLE(MailFormat, int);
    int Id = 0;
    std::string Title;
    std::string Content;
    float KeepTime = 0;
    int StoreDay = 0;
};

struct ConfigVer {
    CONFIG_TABLE(ConfigVer);
    std::string Version;
};

}  // namespace Table
