// The player's data outside of battles: their record and their mail.
//     if (OutGameClient::IsLoggedIn()) OutGameClient::Role().units ...
#pragma once

#include "Engine/MainLoop.h"
#include "Protocol/GDRole.h"

struct OutGameClient {
    std::shared_ptr<DataRoot> root;  // From the last login; null before the first.
    std::vector<RMailUserMail> MailList;

    static OutGameClient& Instance() { return Service<OutGameClient>(); }
    static void MakeInitialize() { Instance() = {}; }
    static bool IsLoggedIn() { return Instance().root != nullptr; }
    static GDRole& Role() {
        if (!IsLoggedIn()) throw std::logic_error("nobody is logged in");
        return Instance().root->role;
    }

    static std::string UserId() { return std::to_string(Role().id); }  // The id used in battles.
    // The key of a setting that this device keeps for the account. The same role ids exist on other servers.
    static std::string AccountKey(std::string_view setting) {
        return fmt::format("{}@{}", setting, Role().platformUId);
    }
    static GDConfig& Config() { return Role().config; }
    static int Stamina() { return Role().GetItemCount(ItemType::Stamina); }
    static int Gold() { return Role().GetItemCount(ItemType::Gold); }
    static int Diamond() { return Role().GetItemCount(ItemType::Diamond); }
    static int ScrollCount() { return Role().GetItemCount(ItemType::Scroll); }
    static int MythicalPoint() { return Role().GetItemCount(ItemType::MythPoint); }
    static int MythicalResetCount() { return Role().GetItemCount(ItemType::MythReset); }
};
