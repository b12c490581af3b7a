// Answers in place of the publisher's native services where there are none: on a desktop, and in tests, which make it
// fail, cancel or stay silent. Reports of the game become lines of a file, GameLog.jsonl in the data folder.
//     Settings<DesktopSdkSettings>().answers["show_ad"] = {DesktopAnswer::Cancel};
#pragma once

#include <fstream>
#include <functional>

#include "Framework/Settings.h"
#include "Platform/Bridge.h"

enum class DesktopAnswer { Ok, Fail, Cancel, Silent };

struct DesktopSdkSettings {
    struct Way {
        DesktopAnswer answer = DesktopAnswer::Ok;
        float delay = 0;  // seconds; it comes a frame later at least
    };
    OrderedMap<std::string, Way> answers;                              // by action; the others succeed
    OrderedMap<std::string, int> switches;                             // 1 is open; the others are closed
    std::string player;                                                // who logs in; empty: this device's own player
    std::string groupCode = "https://tumblewarden.example/group.png";  // the picture that leads into the players' group
};

struct PublisherLogin {
    std::string encryptCombUser, sign;
    int64_t timestamp = 0;  // seconds since 1970
};

// What the publisher has to do with the game server. The program that runs both connects them.
struct PublisherBackend {
    std::function<PublisherLogin(const std::string& player)> login;  // signed, so that the server believes it
    std::function<void(const std::string& orderId)> paid;
};

class DesktopSdk final : public NativeSdk {
  public:
    explicit DesktopSdk(PublisherBackend link) : link(std::move(link)) {}
    void Send(std::string request) override;

  private:
    Task<> Answer(std::string action, Json extra);
    std::vector<std::string> Do(const std::string& action, const Json& extra, bool cancelled);

    PublisherBackend link;
    std::ofstream reports;
};
