// What the client knows of its player while no battle runs: the player's record and the mails.
//     if (OutGameClient::IsLoggedIn()) OutGameClient::Role().units ...
#pragma once

#include "Engine/MainLoop.h"
#include "Protocol/GDRole.h"

struct OutGameClient {
    std::shared_ptr<DataRoot> root;  // of the last login; none until the first
    std::vector<RMailUserMail> MailList;

    static OutGameClient& Instance() { return Service<OutGameClient>(); }
    static void MakeInitialize() { Instance() = {}; }
    static bool IsLoggedIn() { return Instance().root != nullptr; }
    static GDRole& Role() {
        if (!IsLoggedIn()) throw std::logic_error("nobody is logged in");
        return Instance().root->role;
    }
};
