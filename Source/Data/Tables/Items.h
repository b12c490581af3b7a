// Tables of item types, boxes, texts, banned words and mail templates, and the content version.
#pragma once

#include "Data/Lists.h"
#include "Data/Reward.h"
#include "Engine/DateTime.h"

namespace Table {

struct ChargeItem {  // An item that refills over time.
    KEYED_TABLE(ChargeItem, int);
    int Id = 0;
    float Cooltime = 0;  // Seconds per refill.
    int ChargeCount = 0;
    int MaxCount = 0;  // Refilling stops at this count.

    int CalculateChargeCount(DateTime lastCharge) const;
};

struct Item {
    KEYED_TABLE(Item, int);
    static constexpr int Unread[] = {2, 5};

    int Id = 0;             // The item type that rewards and prices name.
    bool HasSubId = false;  // The icon's name has a "{0}" for the item id.
    std::string Name;
    std::string Description;
    std::string IconImageName;
    std::string HighQualityIcon;

    const ChargeItem* Charge = nullptr;

    std::string IconResourcePath() const { return "Icon/" + IconImageName; }
    std::string HighQualityIconPath() const { return "Icon/HighQualityItem/" + HighQualityIcon; }
    void Link() { Charge = ChargeItem::Get(Id); }
};

struct Box {  // The contents of a box, by group and player level.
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
    std::string zh_cn;  // May hold rich-text tags and placeholders.

    void LoadCompleted(int cells) {
        if (cells < 6) zh_cn = "!" + Id;  // The row ends before its text.
    }
};

struct BanWord {
    KEYED_TABLE(BanWord, std::string);
    std::string Text;

    // Ignores case and letters in between.
    static bool IsBanned(std::string_view text);
    static std::string Masked(std::string_view text);  // Replaces each letter of a banned word with *.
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
