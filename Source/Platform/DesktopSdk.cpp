/*
 * Answers, inside the process, the JSON requests that the game addresses to its publisher's native
 * side. Send parses a request and starts Answer, which waits, applies any scripted outcome, lets
 * Run pick the code for the action, and passes each resulting `extra` to SDK::NativeSendMsgToVSDK.
 * Failures travel up to Answer as exceptions and leave as errCode 1. Payment, alert and view share
 * tasks are kept in `questions`, so that a newer one can cancel them; the others run detached.
 */
#include "Platform/DesktopSdk.h"

#include "Engine/Assets/Assets.h"
#include "Engine/Device.h"
#include "Engine/Encoding.h"
#include "Engine/Log.h"
#include "Engine/Web/WebServer.h"
#include "Platform/PublisherSheet.h"
#include "Platform/Records.h"
#include "Platform/RuntimeEnv.h"

namespace {

constexpr RealSeconds PublisherLimit{10};  // For each request.
constexpr RealSeconds VideoLength{5};
constexpr RealSeconds ShareNoticeTime{6};  // It closes by itself, because the player leaves to paste the text.

struct Ad {
    std::string callbackName, placementId;
};

// Wraps a single object as a list, the form in which Answer expects its results.
template <class T>
std::vector<std::string> One(const T& extra) {
    return {ToJson(extra)};
}

// The default settings point at the reserved domain ".example", which no browser can open.
bool IsPlaceholder(std::string_view url) {
    size_t scheme = url.find("://");
    // The check for npos must come first, because npos + 3 would wrap around to 2. If nothing
    // follows the host, substr takes the text to its end.
    return scheme != url.npos && url.substr(0, url.find_first_of("/:?", scheme + 3)).ends_with(".example");
}

}  // namespace

Task<std::string> PostToPublisher(std::string url, std::string body) {
    HttpReply reply = co_await Http::Post(std::move(url), std::move(body), {.timeout = PublisherLimit});
    if (!reply.Ok()) throw std::runtime_error(reply.error);
    co_return std::move(reply.body);
}

Task<> ReportPayment(std::string url, std::string body) {
    // The delay stands in the loop's increment, so the first attempt starts at once and only
    // repeats wait a second.
    for (;; co_await Delay(RealSeconds(1))) {
        // Unlike in PostToPublisher, the arguments aren't moved, because a repeat needs them
        // again.
        HttpReply reply = co_await Http::Post(url, body, {.timeout = PublisherLimit});
        if (reply.Ok()) co_return;
        // Only 400 to 499 is final. A 503, for example, leads to another attempt.
        const bool isRefused = reply.status >= 400 && reply.status < 500;
        if (isRefused) throw std::runtime_error(reply.error);
    }
}

// ---- Dispatch -------------------------------------------------------------------------------------------------------

void DesktopSdk::Send(std::string request) {
    Json json = Json::Parse(request, "request");
    const std::string& action = json["action"].text;
    // The third field, the script, stays empty until Answer looks it up.
    Task<> answer = Answer({action, json["extra"], {}});
    // Detached tasks of the same action may overlap, so several switch requests can be open
    // together.
    if (action != "show-pay-dialog" && action != "sdk-alert" && action != "user-share-by-view") return answer.Detach();
    // The game has given up the earlier request, and would take its answer for this one's.
    std::exchange(questions[action], answer).Cancel();
}

// Takes the request by value, because the coroutine goes on after Send has returned and its `json`
// is gone.
Task<> DesktopSdk::Answer(Request request) {
    float delay = 0;
    // Without an entry `scripted` stays empty, which is what lets ShowsSheet return true.
    if (const auto* script = Settings<DesktopSdkSettings>().answers.Get(request.action)) {
        request.scripted = script->answer;
        delay = script->delay;
    }
    // Keeps the answer from arriving inside the call to Send.
    co_await NextFrame();
    if (delay > 0) co_await Delay(RealSeconds(delay));
    // Nothing is sent at all, so whoever asked goes on waiting.
    if (request.scripted == DesktopAnswer::Silent) co_return;

    // Quitting a video or declining an alert is a regular answer. Cancelling anything else is a failure.
    bool canDecline = request.action == "show_ad" || request.action == "sdk-alert";
    // A scripted Cancel of "show-pay-dialog" fails here without running Pay. For "show_ad" it goes
    // on to ShowVideo, where Confirm returns false and only the closing is reported.
    bool fails = request.scripted == DesktopAnswer::Fail || (request.scripted == DesktopAnswer::Cancel && !canDecline);
    // No value means failure. An empty list means success with nothing to send.
    std::optional<Answers> answers;
    try {
        if (!fails) answers = co_await Run(request);
    } catch (const std::exception& error) {
        Log::Warning("{} failed: {}", request.action, error.what());
    }
    // A failure still sends one answer. It has the shape of an ad's, because TakeShow finds the
    // show by placementId and drops an answer that names no known placement.
    for (const std::string& extra : answers.value_or(One(Ad{"", request.extra["placementId"].text}))) {
        // `extra` is JSON already and goes in without quotes. A payment gives
        // {"action":"show-pay-dialog","extra":{},"meta":{"errCode":0}}.
        SDK::NativeSendMsgToVSDK(fmt::format(R"({{"action":"{}","extra":{},"meta":{{"errCode":{}}}}})", request.action,
                                             extra, answers ? 0 : 1));
    }
}

Task<DesktopSdk::Answers> DesktopSdk::Run(Request request) {
    const std::string& action = request.action;
    if (action == "user_login_show_dialog")
        co_return One(co_await backend.login(Settings<DesktopSdkSettings>().player));
    if (action == "show-pay-dialog") co_return co_await Pay(request);
    if (action == "show_ad") co_return co_await ShowVideo(request);
    if (action == "sdk-alert") co_return co_await ShowAlert(request);
    // A card request has no wechatPath or shareLinkUrl, so Share falls back to its webpageUrl.
    if (action == "user-share-by-view" || action == "wx-share-miniprogram") co_return co_await Share(request);
    if (action == "sdk_open_webview") co_return co_await OpenWebview(request);
    co_return RunWithoutUi(action, request.extra);
}

// ---- Requests that the player sees ----------------------------------------------------------------------------------

bool DesktopSdk::Request::ShowsSheet() const { return !scripted && Settings<DesktopSdkSettings>().showsSheets; }

Task<bool> DesktopSdk::Request::Confirm(SheetContent content) const {
    if (ShowsSheet()) co_return co_await PublisherSheet::Show(std::move(content));
    // An empty `scripted` also differs from Cancel, so without sheets and scripts the answer is
    // yes.
    co_return scripted != DesktopAnswer::Cancel;
}

Task<DesktopSdk::Answers> DesktopSdk::Pay(Request request) {
    // A `money` of 600 is shown as ¥6.00.
    bool confirmed = co_await request.Confirm({
        .title = "确认支付",
        .headline = fmt::format("¥{:.2f}", request.extra["money"].number / 100),  // The server counts in hundredths.
        .text = "这是模拟支付，不会收取任何费用。确认后，商品会照常发放到游戏中。",
        .confirm = "模拟支付",
        .cancel = "取消",
    });
    // Answer turns this into errCode 1, so the game's Pay throws.
    if (!confirmed) throw std::runtime_error("the player cancelled");
    // Awaiting a variable instead of a temporary keeps the report running if the player buys something else meanwhile.
    Task<> report = backend.pay(request.extra["orderId"].text);
    co_await report;
    // There is no data to return; errCode 0 alone tells the game that the payment went through.
    co_return Answers{"{}"};
}

Task<DesktopSdk::Answers> DesktopSdk::ShowVideo(Request request) {
    bool watched = co_await request.Confirm({
        .title = "模拟广告",
        .headline = "{0}",
        .text = "桌面版不播放真实的广告。倒计时结束后即可获得奖励，提前退出则没有奖励。",
        .cancel = "退出并放弃奖励",
        .countdown = VideoLength,
    });
    const std::string& placement = request.extra["placementId"].text;
    Answers answers;
    // The reward must come before the closing. TakeShow only notes it, and chooses between
    // finished and quit when the closing arrives.
    if (watched) answers.push_back(ToJson(Ad{"onReward", placement}));
    answers.push_back(ToJson(Ad{"onRewardedVideoAdClosed", placement}));
    co_return answers;
}

Task<DesktopSdk::Answers> DesktopSdk::ShowAlert(Request request) {
    struct Choice {
        std::string action;
    };
    const Json& extra = request.extra;
    bool confirmed = co_await request.Confirm({
        .title = extra["title"].text,
        .text = extra["message"].text,
        .confirm = extra["actionText"].text,
        .cancel = extra["showCancel"].truth ? extra["cancelText"].text : "",
    });
    // Platform::ShowModal compares with exactly these two words.
    co_return One(Choice{confirmed ? "action" : "cancel"});
}

// A desktop has no chat app to share with, so the player gets something to paste.
Task<DesktopSdk::Answers> DesktopSdk::Share(Request request) {
    const Json& extra = request.extra;
    std::string_view path = extra["wechatPath"].text;
    // For "?roomId=42" this parses "roomId=42" and copies "42". Without a question mark npos + 1
    // wraps to 0, so the entire text is taken as the query.
    std::string copied = HttpRequest{.query = std::string(path.substr(path.find('?') + 1))}.Query("roomId");
    SheetContent notice{.confirm = "知道了", .countdown = ShareNoticeTime};
    if (!copied.empty()) {
        notice.title = "房间号已复制";
        notice.headline = copied;
        notice.text = "房间号已复制到剪贴板。粘贴发送给好友，对方输入房间号即可加入。";
    } else {
        // Without a room the first text that isn't empty wins: the link, the web page, then the
        // invitation from the settings.
        copied = extra["shareLinkUrl"].text;
        if (copied.empty()) copied = extra["webpageUrl"].text;
        if (copied.empty()) copied = Settings<DesktopSdkSettings>().invitation;
        notice.title = "邀请已复制";
        notice.text = "以下内容已复制到剪贴板，粘贴发送给好友吧：\n\n" + copied;
    }
    // Copied before the notice opens, since the notice says that it has already happened.
    Service<Device>().SetClipboard(copied);
    // The result is ignored: however the notice closes, the share counts as done.
    co_await request.Confirm(std::move(notice));
    co_return Answers{"{}"};
}

Task<DesktopSdk::Answers> DesktopSdk::OpenWebview(Request request) {
    const std::string& url = request.extra["url"].text;
    bool agreement = request.extra["userProtocol"].truth;
    // The two policies come from the game's assets and ignore `url`. If both flags are set, the
    // agreement is shown.
    if (agreement || request.extra["userPrivacy"].truth) {
        // A missing file leads to a sheet without text, not to a failure.
        auto text =
            Service<Assets>().ReadFile(agreement ? "Publisher/UserAgreement.txt" : "Publisher/PrivacyPolicy.txt");
        co_await request.Confirm(
            {.title = agreement ? "用户协议" : "隐私协议", .text = text.value_or(""), .confirm = "关闭"});
    } else if (request.ShowsSheet() && IsPlaceholder(url)) {
        co_await request.Confirm({.title = "无法打开网页", .text = "桌面版没有提供这个网页。", .confirm = "关闭"});
    } else {
        // Without sheets a placeholder address ends up here too.
        Service<Device>().OpenAddress(url);
    }
    // An empty list, so the game hears nothing after a success.
    co_return Answers{};
}

// ---- Requests without a user interface ------------------------------------------------------------------------------

DesktopSdk::Answers DesktopSdk::RunWithoutUi(const std::string& action, const Json& extra) {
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
        // The number is sent back unchanged, because SettleSwitches uses it to find the request.
        Answer answer{static_cast<int>(extra["sequence"].whole), {}};
        auto& switches = Settings<DesktopSdkSettings>().switches;
        // The states must keep the order of the ids, as the receiver pairs them by position. For
        // the ids a and b with only b set to 1, `data` is [0, 1].
        for (const Json& id : extra["switchIdList"].items) answer.data.push_back(switches[id.text]);
        return One(answer);
    }
    // SettlePreload accepts the answer only with a callback name that it knows, such as this one.
    if (action == "preload_ad") return One(Ad{"onAdLoaded", extra["placementId"].text});
    struct Text {
        std::string text;
    };
    // Platform::GetClipboardText decodes the Base64 again.
    if (action == "sdk-get-passbord") return One(Text{ToBase64(Service<Device>().Clipboard())});
    if (action == "sdk_get_qr_code") {
        return One(Vemmel::GetWechatGroupQrCodeResult{Settings<DesktopSdkSettings>().groupCode});
    }

    // The remaining requests expect no answer.
    if (action == "sdk-sync-passbord") Service<Device>().SetClipboard(extra["text"].text);
    if (action == "report_log_post") {
        auto folder = Service<Device>().dataFolder;
        // Opened at the first event and then kept open. As long as there is no data folder the
        // stream stays closed and events are dropped.
        if (!reports.is_open() && !folder.empty()) reports.open(folder / "GameLog.jsonl");
        // One event per line; endl flushes, so events written so far survive a crash of the game.
        reports << extra.Write() << std::endl;
    }
    return {};
}
