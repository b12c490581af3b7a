// The services of the studio that the client was once written against. In this edition it answers for them itself, always the
// same; what reaches a server goes through Platform.h and the game's own link. A test may change the answers.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "Engine/Action.h"
#include "Engine/DateTime.h"
#include "Engine/MainLoop.h"
#include "Engine/Task.h"

// ---- what the client must know before it starts, and packages of content tables
struct AppSetting {
    enum class Flags { None, Version_ToLower, NotFound, NotFound_Version, NotSupported };
    enum class ServerStateType { Close, InternalOpen };
    Flags WarningCode{}, ErrorCode{};
    ServerStateType ServerState{};
    int Version = 0;
    std::string Address;
};
struct TableSetting { std::string SettingName, Version, AdditionalInfo; };

struct KalduneSettingProvider {
    AppSetting app;
    std::vector<TableSetting> tables{{"Setting1", "Version1", "Additional Info1"}, {"Setting2", "Version1", "Additional Info2"}};
    std::string package;  // the file that has come with the first; none

    static Task<KalduneSettingProvider> Download() { 
        co_await NextFrame();
        co_return Service<KalduneSettingProvider>();
     }
};

// ---- reminders while the game is closed
struct CorvaleNotificationManager {
    struct Reminder {
        std::string title, body;
        double seconds = 0;  // from now
    };
    std::vector<Reminder> scheduled;  // a desktop shows none

    static Task<bool> RequestPermission() {
        co_await NextFrame();
        co_return true;
    }
};

// ---- accounts at the studio
struct KalduneAccount {
    Action<std::string> onNotify;  // what has changed of the player's records, as JSON; in this edition nothing does
};

// ---- words that nobody should read
class BanWordProcessor {
  public:
    explicit BanWordProcessor(std::set<std::string> words = {"badword1", "badword2", "badword3"}) : words(std::move(words)) {}
    bool HasBanWord(std::string_view text) const { return ReplaceBanWord(text, "") != text; }
    std::string ReplaceBanWord(std::string_view text, std::string_view by) const;  // whole words, in any case of letters

  private:
    std::set<std::string> words;
};
