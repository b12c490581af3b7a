#include "Platform/DesktopSdk.h"

#include "Engine/Device.h"
#include "Engine/Encoding.h"
#include "Engine/Log.h"
#include "Engine/Random.h"
#include "Framework/PlayerVariable.h"
#include "Platform/Records.h"
#include "Platform/RuntimeEnv.h"

namespace {

struct Ad {
    std::string callbackName, placementId;
};

template <class T>
std::vector<std::string> One(const T& extra) {
    return {ToJson(extra)};
}

std::string Player() {
    const std::string& chosen = Settings<DesktopSdkSettings>().player;
    if (!chosen.empty()) return chosen;
    PlayerVariable<std::string> own{"DesktopPlayer"};
    if (own.Get().empty()) own.Set(Service<Random>().Guid());
    return own.Get();
}

}  // namespace

void DesktopSdk::Send(std::string request) {
    Json json = Json::Parse(request, "request");
    Answer(json["action"].text, json["extra"]).Detach();
}

Task<> DesktopSdk::Answer(std::string action, Json extra) {
    const auto& ways = Settings<DesktopSdkSettings>().answers;
    auto found = ways.find(action);
    auto way = found == ways.end() ? DesktopSdkSettings::Way{} : found->second;
    co_await NextFrame();
    if (way.delay > 0) co_await Delay(RealSeconds(way.delay));
    if (way.answer == DesktopAnswer::Silent) co_return;
    bool cancelled = way.answer == DesktopAnswer::Cancel;
    bool failed = way.answer == DesktopAnswer::Fail || (cancelled && action != "show_ad" && action != "sdk-alert");
    auto answers = failed ? One(Ad{"", extra["placementId"].text}) : Do(action, extra, cancelled);
    for (const std::string& answer : answers) {
        SDK::NativeSendMsgToVSDK(
            fmt::format(R"({{"action":"{}","extra":{},"meta":{{"errCode":{}}}}})", action, answer, failed ? 1 : 0));
    }
}

// The `extra` of each answer.
std::vector<std::string> DesktopSdk::Do(const std::string& action, const Json& extra, bool cancelled) {
    const std::string& placement = extra["placementId"].text;

    if (action == "game-init") {
        struct Answer {
            std::string gameID = RuntimeEnv::GAME_ID;
            Vemmel::Env env = Vemmel::Env::Production;
            std::string gameVersion = RuntimeEnv::APP_VERSION, channel = "desktop", apmPostArea, distinctId;
        };
        return One(Answer{.distinctId = "desktop"});
    }
    if (action == "get-check-switchs") {
        struct Answer {
            int sequence;
            std::vector<int> data;
        };
        Answer answer{static_cast<int>(extra["sequence"].whole), {}};
        auto& switches = Settings<DesktopSdkSettings>().switches;
        for (const Json& id : extra["switchIdList"].items) answer.data.push_back(switches[id.text]);
        return One(answer);
    }
    if (action == "user_login_show_dialog") return One(link.login(Player()));
    if (action == "show-pay-dialog") {
        link.paid(extra["orderId"].text);
        return {"{}"};
    }
    if (action == "preload_ad") return One(Ad{"onAdLoaded", placement});
    if (action == "show_ad") {
        std::vector<std::string> answers = One(Ad{"onRewardedVideoAdClosed", placement});
        if (!cancelled) answers.insert(answers.begin(), ToJson(Ad{"onReward", placement}));
        return answers;
    }
    if (action == "sdk-alert") {
        struct Answer {
            std::string action;
        };
        return One(Answer{cancelled ? "cancel" : "action"});
    }
    struct Text {
        std::string text;
    };
    if (action == "sdk-get-passbord") return One(Text{ToBase64(Service<Device>().Clipboard())});
    if (action == "sdk_get_qr_code") {
        return One(Vemmel::GetWechatGroupQrCodeResult{Settings<DesktopSdkSettings>().groupCode});
    }
    if (action == "user-share-by-view" || action == "wx-share-miniprogram") return {"{}"};

    // ---- these expect no answer
    if (action == "sdk-sync-passbord") Service<Device>().SetClipboard(extra["text"].text);
    if (action == "sdk_open_webview") Service<Device>().OpenAddress(extra["url"].text);
    if (action == "report_log_post") {
        auto folder = Service<Device>().dataFolder;
        if (!reports.is_open() && !folder.empty()) reports.open(folder / "GameLog.jsonl");
        reports << extra.Write() << std::endl;
    }
    return {};
}
