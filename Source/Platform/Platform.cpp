/*
 * Turns the game's calls on Platform into JSON messages for the native side, and the answers into
 * results or callbacks. Answers arrive through the table in SDK::ActionHandlers and find their
 * caller in one of three ways: by action for Ask and Settle, by sequence number for switches, and
 * by placement for videos. The pending requests live in Service objects that both directions
 * share. Each of these requests is stored before its message is sent, so that even an immediate
 * answer finds it.
 */
#include "Platform/Platform.h"

#include <map>

#include "Engine/Encoding.h"
#include "Engine/Log.h"
#include "Platform/Bridge.h"

namespace Vemmel {

namespace {

// ---- Requests with a single answer; one can be pending per action

constexpr std::string_view InitAction = "game-init";
// Settle takes some of these names as template arguments by reference, which needs objects with
// static storage and not literals.
constexpr std::string_view LoginAction = "user_login_show_dialog";
constexpr std::string_view PayAction = "show-pay-dialog";
constexpr std::string_view PreloadAction = "preload_ad";
constexpr std::string_view ShowAction = "show_ad";
constexpr std::string_view GroupAction = "sdk_get_qr_code";
constexpr std::string_view SwitchesAction = "get-check-switchs";
constexpr std::string_view ClipboardAction = "sdk-get-passbord";
constexpr std::string_view CardAction = "wx-share-miniprogram";
constexpr std::string_view ShareAction = "user-share-by-view";
constexpr std::string_view ModalAction = "sdk-alert";

struct Reply {
    Json data;
    std::exception_ptr failure;  // Not the completion's own, which is logged if the task that asked has just ended.
};
struct Waiting {
    // The keys are views, so an action must be a text that outlives the map, as the constants
    // above do.
    std::map<std::string_view, std::weak_ptr<Completion<Reply>>> replies;  // Each ends with the task that asked.
};

// Sends a request and waits for its answer. Throws if the native side reports a failure, or if a
// newer request with the same action takes its place.
template <class Extra>
Task<Json> Ask(std::string_view action, Extra extra) {
    auto pending = std::make_shared<Completion<Reply>>();
    // Puts the new request in the map and fetches the old one, which is null if its task has
    // already ended.
    auto earlier = std::exchange(Service<Waiting>().replies[action], pending).lock();
    auto replaced = std::make_exception_ptr(std::runtime_error(fmt::format("another {} took its place", action)));
    // Without this the earlier task would wait forever, because its place in the map is gone.
    if (earlier) earlier->Set(Reply{.failure = replaced});
    SDK::VSDKSendMsgToNative(action, ToJson(extra));
    // `pending` is the only lasting owner of the completion. If this task is cancelled, the weak
    // pointer in the map expires and a late answer is just logged.
    Reply reply = co_await *pending;
    if (reply.failure) std::rethrow_exception(reply.failure);
    co_return std::move(reply.data);
}

// Does the same, but converts the answer to a struct.
template <class Answer, class Extra>
Task<Answer> Ask(std::string_view action, Extra extra) {
    Json answer = co_await Ask(action, std::move(extra));
    // An answer that tests as false gives a default Answer and isn't parsed.
    co_return answer ? FromJson<Answer>(answer, {.source = action}) : Answer{};
}

void Settle(std::string_view action, const NativeAnswer& answer, bool good) {
    // Clears the entry while reading it, so a second answer to the same request finds nobody
    // waiting.
    auto reply = std::exchange(Service<Waiting>().replies[action], {}).lock();
    if (!reply) return Log::Info("[Platform]: nobody waits for {} any more", action);
    if (good)
        reply->Set(Reply{.data = answer.extra});
    else
        reply->Set(Reply{.failure = std::make_exception_ptr(NativeError(action, answer))});
}

// Builds the action into the function, which gives the handler table a function that takes just
// the answer.
template <const std::string_view& action>
void Settle(const NativeAnswer& answer) {
    Settle(action, answer, answer.errCode == 0);
}

// Whether it names one of the callbacks.
bool HasCallback(const NativeAnswer& answer, std::initializer_list<std::string_view> callbacks) {
    return std::ranges::find(callbacks, answer.extra["callbackName"].text) != callbacks.end();
}

void SettlePreload(const NativeAnswer& answer) {
    // An errCode of 0 isn't enough: an answer with any other callback name fails the preload.
    Settle(PreloadAction, answer, answer.errCode == 0 && HasCallback(answer, {"onAdLoaded", "ads_loadSuccess"}));
}

// ---- Switches; any number of requests can be pending

struct SwitchRequest {
    std::vector<std::string> ids;
    // CheckSwitches awaits its own copy of this completion, while SettleSwitches sets the one
    // stored here.
    Completion<Switches> reply;
};
struct SwitchRequests {
    // Identifies a request and rises by one with each, so the smallest key in `open` is the oldest
    // request.
    int sequence = 1;
    std::map<int, SwitchRequest> open;
};

void SettleSwitches(const NativeAnswer& answer) {
    auto& open = Service<SwitchRequests>().open;
    int sequence = static_cast<int>(answer.extra["sequence"].whole);
    // A failure carries no sequence number, so the oldest request gets it.
    if (answer.errCode != 0 && !open.empty()) sequence = open.begin()->first;
    // Takes the request out of the map before replying, so a repeated answer has no effect. An
    // unknown number is ignored.
    auto request = open.extract(sequence);
    if (!request) return;
    const auto& ids = request.mapped().ids;
    const auto& states = answer.extra["data"].items;
    Switches switches;
    // Pairs ids and states by position, up to the shorter list. The ids a, b and c with the data
    // [1, 0] give states for a and b, and c is left out. Without any data the caller gets an empty
    // result and no exception.
    for (size_t i = 0; i < std::min(ids.size(), states.size()); ++i) {
        switches[ids[i]] = static_cast<SwitchStatus>(states[i].whole);
    }
    request.mapped().reply.Set(std::move(switches));
}

// ---- Rewarded videos; the reward and the closing arrive as separate answers

struct Show {
    ShowRewardedVideoAdOption option;
    bool rewarded = false;
};
struct Shows {
    // Holds one show per placement: showing the same placement again replaces the callbacks.
    // Entries stay after the video closes.
    std::map<std::string, Show> byPlacement;
};

void TakeShow(const NativeAnswer& answer) {
    auto& shows = Service<Shows>().byPlacement;
    auto it = shows.find(answer.extra["placementId"].text);
    // An answer for a placement that was never shown has no callbacks to run.
    if (it == shows.end()) return;
    Show& show = it->second;
    bool unplayable =
        HasCallback(answer, {"onInterstitialAdVideoError", "onRewardedVideoAdPlayFailed", "ads_adPlayError"});
    if (answer.errCode != 0 || unplayable) {
        // Runs a copy, because the callback may show the same placement again, which overwrites
        // `show.option` during the call.
        Action<Error> fail = show.option.onFail;
        fail({answer.text, answer.errCode});
    } else if (HasCallback(answer, {"onReward", "ads_adReward", "onVideoReward"})) {
        // No callback yet; the player's reward is reported when the video closes.
        show.rewarded = true;
    } else if (HasCallback(answer, {"onRewardedVideoAdClosed", "ads_adClose"})) {
        // Resets the flag while reading it, so a second closing without a new reward counts as
        // quitting. The callback is copied for the same reason as above.
        Action<> close = std::exchange(show.rewarded, false) ? show.option.onFinishClose : show.option.onQuitClose;
        close();
    }
}

struct User {
    std::string uniqueId;
};
// A failure is only logged and leaves the earlier id in place.
void TakeUser(const NativeAnswer& answer) {
    if (answer.errCode != 0)
        Log::Info("[VSDK] 获取用户信息失败");
    else
        Service<User>().uniqueId = answer.extra["userId"].text;
}

}  // namespace
}  // namespace Vemmel

const std::vector<AnswerHandler>& SDK::ActionHandlers() {
    using namespace Vemmel;
    // Built at the first call and kept from then on. An "iap-purchase" answer settles PayAction
    // too, so either payment answer ends a waiting Pay.
    static const std::vector<AnswerHandler> handlers = {
        {InitAction, "VemmelNative.InitHandler", "handleResponse", Settle<InitAction>},
        {LoginAction, "VemmelNative.DialogLoginHandler", "handleResponse", Settle<LoginAction>},
        {PayAction, "VemmelNative.PayHandler", "handleResponse", Settle<PayAction>},
        {"iap-purchase", "VemmelNative.PayHandler", "handleResponse", Settle<PayAction>},
        {PreloadAction, "VemmelNative.AdHandler", "handlePreloadAdResponse", SettlePreload},
        {ShowAction, "VemmelNative.AdHandler", "handleShowAdResponse", TakeShow},
        {GroupAction, "VemmelNative.JoinGroupHandler", "HandleWechatGroupQrCodeResponse", Settle<GroupAction>},
        {SwitchesAction, "VemmelNative.SwitchesHandler", "HandleResponse", SettleSwitches},
        {ClipboardAction, "VemmelNative.DeviceHandler", "handleGetClipboardTextResponse", Settle<ClipboardAction>},
        {CardAction, "VemmelNative.ShareHandler", "HandleResponse", Settle<CardAction>},
        {ShareAction, "VemmelNative.ShareHandler", "HandleShareMsgResponse", Settle<ShareAction>},
        {ModalAction, "VemmelNative.DeviceHandler", "handleShowModalResponse", Settle<ModalAction>},
        {"", "VemmelNative.UserInfo", "handleResponse", TakeUser},
    };
    return handlers;
}

namespace Vemmel {

void Platform::Print(std::string_view text) { Log::Info("[Platform]: {}", text); }

void Platform::AutoPrintSDKInfo() {
    Log::Info("VSDK version {}", VSDKInfo::version);
    Log::Info("VSDK tag time {}", VSDKInfo::tagTime);
}

// For calls without an effect here: logs the name, if there is one, and completes successfully.
Task<> Platform::Absent(std::string_view name) {
    if (!name.empty()) Print(name);
    Print("debug success");
    co_return;
}

bool Platform::CheckInGameLive() {
    Print("CheckInGameLive");
    return true;
}

// Empty until TakeUser has received a successful answer.
const std::string& Platform::UniqueId() { return Service<User>().uniqueId; }

AppOptions Platform::GetLaunchOption() {
    Print("GetLaunchOption");
    return {};
}

void Platform::Business(const BusinessOption& option) {  // The order id is kept out of the log.
    Print(fmt::format("Business {}, role {}", GetStringValue(option.eventName), option.data.roleId));
}

// ---- Native calls --------------------------------------------------------------------------------------------------

Task<InitResult> Platform::Init(InitOption) {  // The native side has its own copy of the options.
    struct Request {
        std::string vsdkVersion{VSDKInfo::version};
        bool hideProtocolView = false;
    };
    struct Answer {
        std::string gameID;
        Env env{};
        std::string gameVersion, channel, distinctId;
    };
    Print("Init");
    // Reads the fields by the names that the native side uses; the next line puts them in the
    // order of InitResult.
    auto answer = co_await Ask<Answer>(InitAction, Request{});
    co_return InitResult{answer.gameID, answer.distinctId, answer.env, answer.gameVersion, answer.channel};
}

Task<LoginResult> Platform::Login(LoginType type) {
    struct Request {
        bool isHiddenClose = false, agreeProtocol = false;
    };
    struct Answer {
        std::string encryptCombUser, sign;
        int64_t timestamp = 0;
    };
    // The type is only logged. The request doesn't carry it.
    Print(fmt::format("Login {}", static_cast<int>(type)));
    auto answer = co_await Ask<Answer>(LoginAction, Request{});
    co_return LoginResult{answer.encryptCombUser, static_cast<int>(answer.timestamp), answer.sign, "", ""};
}

Task<> Platform::Pay(PayOption option) {
    Print("Pay");
    // The answer's data is dropped: returning normally means success, and a refusal or
    // cancellation is thrown by Ask.
    co_await Ask(PayAction, option);
}

Task<Switches> Platform::CheckSwitches(CheckSwitchesOption option) {
    Print("CheckSwitches");
    auto& requests = Service<SwitchRequests>();
    int sequence = requests.sequence++;
    Completion<Switches> reply;
    // Must precede the message, or SettleSwitches couldn't match an answer that comes at once.
    requests.open.emplace(sequence, SwitchRequest{option.switchIdList, reply});

    // Put together by hand, because nickName is present only if the caller gave one. The object
    // stays open, as in {"defCustomParams":{},"sequence":1,"switchIdList":["a"], until the closing
    // brace is added below.
    std::string extra = fmt::format(R"({{"defCustomParams":{},"sequence":{},"switchIdList":{})",
                                    ToJson(option.customOptions), sequence, ToJson(option.switchIdList));
    if (const auto* name = option.customOptions.Get("nickName")) extra += R"(,"nickName":)" + ToJson(*name);
    SDK::VSDKSendMsgToNative(SwitchesAction, extra + '}');
    // Several calls can wait here together, each for its own number.
    co_return co_await reply.Wait();
}

Task<> Platform::PreloadRewardedVideoAd(PreloadRewardedVideoAdOption option) {
    struct Request {
        std::string placementId;
    };
    Print("PreloadRewardedVideoAd");
    // Returns once the ad has loaded, and throws if it can't be.
    co_await Ask(PreloadAction, Request{option.id});
}

// Returns at once. What happens to the video is reported through the option's callbacks, which
// TakeShow runs.
void Platform::ShowRewardedVideoAd(ShowRewardedVideoAdOption option) {
    struct Request {
        std::string placementId;
    };
    Print("ShowRewardedVideoAd " + option.id);
    // Copies the id first, because the next line moves `option` away.
    Request request{option.id};
    Service<Shows>().byPlacement[request.placementId] = {std::move(option)};
    SDK::VSDKSendMsgToNative(ShowAction, ToJson(request));
}

void Platform::PostGameLog(const PostGameLogOption& option) {
    struct Request {
        std::string eventName, eventType;
        Fields extra;
    };
    std::string type(GetStringValue(option.eventType));
    // Sent without waiting, and no handler is registered for an answer.
    SDK::VSDKSendMsgToNative("report_log_post", ToJson(Request{option.eventName, type, option.customData}));
}

Task<> Platform::ShareMsg(ShareMsgOption option) {
    Print("ShareMsg");
    // The paths consist of a question mark and the query alone, and DesktopSdk::Share reads the
    // room from the part after the mark.
    Fields extra{{"wechatId", option.wechatId},
                 {"qqAppId", option.qqAppId},
                 {"shareTypeNameEn", option.id + "-appshare"},
                 {"wechatPath", "?" + option.query},
                 {"qqPath", "?" + option.query}};
    // Leaves out empty texts, whereas the fields set directly are sent even when empty.
    auto add = [&](const char* name, const std::string& text) {
        if (!text.empty()) extra[name] = text;
    };
    add("shareTitle", option.title);
    add("shareDescription", option.desc);
    add("shareLinkUrl", option.link);
    add("shareImgUrl", option.imgUrl);
    add("from", option.from);
    extra["miniprogramType"] = static_cast<int64_t>(option.miniprogramType);
    extra["webpageUrl"] = option.webpageUrl;
    extra["isDisableForward"] = option.isDisableForward;
    extra["isWithShareTicket"] = option.isWithShareTicket;
    extra["isSuccessNoWX"] = option.isSuccessNoWX;
    co_await Ask(ShareAction, std::move(extra));
}

Task<> Platform::ShareWxMiniGameCard(ShareWxMiniGameCardOption option) {
    struct Request {
        std::string wechatRawId, userName, miniPath, webpageUrl, imagePath, title, description, from;
        WXMicroAppType miniprogramType;
        int disableForward = 0, withShareTicket = 0;
    };
    // The user name fills both wechatRawId and userName. The two numbers at the end of the struct
    // keep their 0.
    co_await Ask(CardAction,
                 Request{option.userName, option.userName, option.miniPath, option.webpageUrl, option.imagePath,
                         option.title, option.description, option.from, option.miniprogramType});
}

Task<GetWechatGroupQrCodeResult> Platform::GetWechatGroupQrCode(GetWechatGroupQrCodeOption option) {
    Print("JoinWechatGroup");
    // Hands on the task of Ask, so its failures reach the caller unchanged.
    return Ask<GetWechatGroupQrCodeResult>(GroupAction, option);
}

Task<ShowModalResult> Platform::ShowModal(ShowModalOption option) {
    struct Request {
        std::optional<bool> cancel;
        std::string actionText;
        std::optional<bool> showCancel;
        std::string cancelText, message, title;
    };
    Print("ShowModal");
    // showCancel is sent twice, as `cancel` and as `showCancel`. The values follow the struct's
    // order, so reordering its fields would mix up the texts.
    Json answer = co_await Ask(ModalAction, Request{option.showCancel, option.confirmText, option.showCancel,
                                                    option.cancelText, option.content, option.title});
    const std::string& pressed = answer["action"].text;
    // Any other word leaves both flags false.
    co_return ShowModalResult{.cancel = pressed == "cancel", .confirm = pressed == "action"};
}

Task<GetClipboardTextResult> Platform::GetClipboardText() {
    Print("GetClipboardText");
    // Outside the try block, so a failure of the native side is thrown, while text that can't be
    // decoded is returned as errMsg.
    Json answer = co_await Ask(ClipboardAction, std::optional<int>());
    try {
        co_return GetClipboardTextResult{.text = FromBase64(answer["text"].text)};
    } catch (const std::exception& error) {
        co_return GetClipboardTextResult{.errMsg = error.what()};
    }
}

void Platform::SetClipboardText(const SetClipboardTextOption& option) {
    Print("SetClipboard");
    // Not awaited, so a failure to set the clipboard isn't reported to the caller.
    SDK::VSDKSendMsgToNative("sdk-sync-passbord", ToJson(option));
}

void Platform::ShowLoading(const ShowLoadingOption& option) {
    Print("ShowLoading");
    SDK::VSDKSendMsgToNative("show_loading", ToJson(option));
}

void Platform::HideLoading() {
    Print("HideLoading");
    SDK::VSDKSendMsgToNative("hide_loading", "{}");
}

void Platform::OpenWebview(const OpenWebviewOption& option) {
    Print("OpenWebview");
    // Nothing is awaited here either, so the caller doesn't learn whether a page opened.
    SDK::VSDKSendMsgToNative("sdk_open_webview", ToJson(option));
}

}  // namespace Vemmel
