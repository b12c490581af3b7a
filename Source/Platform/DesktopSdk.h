// Stands in for the publisher's native services on a desktop and in tests. In the game it shows payment, video,
// sharing, policies and alerts on a PublisherSheet; in tests everything succeeds unseen, unless an answer is scripted.
//     Settings<DesktopSdkSettings>().answers["show_ad"] = {DesktopAnswer::Cancel};
// Analytics events are appended to GameLog.jsonl in the data folder.
#pragma once

#include <fstream>
#include <functional>
#include <map>

#include "Framework/Settings.h"
#include "Platform/Bridge.h"

struct SheetContent;

enum class DesktopAnswer { Ok, Fail, Cancel, Silent };

struct DesktopSdkSettings {
    struct Script {
        DesktopAnswer answer = DesktopAnswer::Ok;
        float delay = 0;  // In seconds. Every answer takes at least a frame.
    };
    OrderedMap<std::string, Script> answers;  // By action. A scripted action never shows a sheet.
    bool showsSheets = false;                 // The game sets it when it opens a window.
    OrderedMap<std::string, int> switches;    // 1 is open; unlisted switches are closed.
    std::string player;                       // The local account's name.
    std::string groupCode = "https://tumblewarden.example/group.png";  // The QR code of the players' chat group.
    std::string invitation = "一起来玩《翻滚守卫》吧！";  // Copied by a share that has no room code or link.
};

struct PublisherLogin {
    std::string encryptCombUser, sign;
    int64_t timestamp = 0;  // Unix seconds.
};

// The publisher's dealings with the game server, supplied by Backstage or UseRemoteServer. Both throw on failure.
struct PublisherBackend {
    std::function<Task<PublisherLogin>(std::string player)> login;
    std::function<Task<>(std::string orderId)> pay;
};

// For backends: returns the reply's body, and throws if the request fails.
Task<std::string> PostToPublisher(std::string url, std::string body);
// Repeats the report of a payment until the server accepts or refuses it: without an answer, it may have been paid.
// Repeats are harmless. Throws if the server refuses.
Task<> ReportPayment(std::string url, std::string body);

class DesktopSdk final : public NativeSdk {
  public:
    explicit DesktopSdk(PublisherBackend backend) : backend(std::move(backend)) {}
    void Send(std::string request) override;

  private:
    using Answers = std::vector<std::string>;  // The `extra` of each answer to a request.
    struct Request {
        std::string action;
        Json extra;
        std::optional<DesktopAnswer> scripted;

        bool ShowsSheet() const;
        Task<bool> Confirm(SheetContent content) const;  // Asks the player, or follows the script.
    };

    Task<> Answer(Request request);
    Task<Answers> Run(Request request);  // Throws if the request fails.
    Task<Answers> Pay(Request request);
    static Task<Answers> ShowVideo(Request request);
    static Task<Answers> ShowAlert(Request request);
    static Task<Answers> Share(Request request);
    static Task<Answers> OpenWebview(Request request);
    Answers RunWithoutUi(const std::string& action, const Json& extra);

    PublisherBackend backend;
    std::map<std::string, Task<>> questions;  // The latest payment, alert and share, by action.
    std::ofstream reports;
};
