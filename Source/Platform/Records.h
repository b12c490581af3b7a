// The options and results of the calls in Platform.h. The publisher defines the names and the order of their members.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "Engine/Action.h"
#include "Engine/OrderedMap.h"

namespace Vemmel {

struct VSDKInfo {
    static constexpr std::string_view version = "1.7.9", tagTime = "2024-12-10 10:47";
};

// Fields of mixed types, in insertion order.
using Fields = OrderedMap<std::string, std::variant<std::string, int64_t, float, bool>>;

enum class Env { Test, Production, Audit };
enum class LoginType { Weak, Normal, Update };
enum class EventType { Track, UserSet, UserSetOnce, UserAdd, UserUnset, UserDel };
// Closed is 0, so a value-initialised status reads as Closed and not as NotConfigured.
enum class SwitchStatus { NotConfigured = -1, Closed, Opened };
enum class VibrateShortType { Heavy, Medium, Light };
enum class BusinessEventName {
    GameCharacterCreatedFistTime,
    GameCharacterCreatedNotFirstTime,
    TutorialFinish,
    PaySuccess,
};
// Counting from 1 in this order makes the values a bit mask: Text is 1, Image 2 and Scroll 4, so
// TextAndScroll is 5 and all three together are 7. A new enumerator in the middle would break
// that.
enum class NoticeType { Text = 1, Image, TextAndImage, Scroll, TextAndScroll, ImageAndScroll, TextAndImageAndScroll };
enum class WXMicroAppType { Release, Development, Experience };

// The enumerator is the index into texts, so both lists must keep the same order and length. There
// is no range check: a number cast to the enum must be 0 to 2. The result points to a literal and
// outlives the call.
constexpr std::string_view GetStringValue(VibrateShortType type) {
    constexpr std::string_view texts[] = {"heavy", "medium", "light"};
    return texts[static_cast<size_t>(type)];
}
// Indexed like the function above, in the order of EventType. The spelling is irregular, as in
// "user_setOnce", so the texts cannot be derived by a rule.
constexpr std::string_view GetStringValue(EventType type) {
    constexpr std::string_view texts[] = {"track", "user_set", "user_setOnce", "user_add", "user_unset", "user_del"};
    return texts[static_cast<size_t>(type)];
}
// The texts are independent of the enumerators' spelling, so renaming an enumerator leaves the
// event's text as it is, while reordering them changes it.
constexpr std::string_view GetStringValue(BusinessEventName name) {
    constexpr std::string_view texts[] = {"game_character_created_first_time", "game_character_created_not_first_time",
                                          "tutorial_finish", "pay_success"};
    return texts[static_cast<size_t>(name)];
}

struct Error {
    std::string errMsg;
    // An Error made from a message alone carries -10000, so it does not look like a code of 0.
    int errCode = -10000;
};

// ---- Start-up and login
struct ButtonStyle {
    int width = 0, height = 0, x = 0, y = 0;
};
struct ShareOption {
    std::string title, imageUrl, query, imageUrlId;
    bool toCurrentGroup = false;
    std::string path;
};
struct InitOption {  // Not sent, because the native side has its own copy.
    std::string gameId;
    // Starts as Test, whereas SdkConfig::env starts as Production. An option that leaves it out
    // therefore disagrees with an untouched SdkConfig.
    Env env = Env::Test;
    std::string gameVersion;
    // May be empty, and calling an empty std::function throws, so test it first.
    std::function<ShareOption()> defaultShareOptionDelegate;
    ButtonStyle createUserInfoButtonOption;
    std::string wallKey;
};
struct InitResult {
    std::string gameId, distinctId;
    Env env = Env::Test;
    std::string gameVersion, channel;
};
struct SdkConfig {  // The publisher's settings of this build. Read it with Service<SdkConfig>().
    std::string GameTp = "app";
    Env env = Env::Production;
    std::string CombGameId, SubGameId, GameVersion, DeviceId;
    // Has an env and a version of its own beside those above. Until it is filled in, its env is
    // Test even though the outer one is Production.
    InitResult initResult;

    // Only Test is told apart; Audit yields "Prod" just as Production does.
    std::string_view EnvString() const { return env == Env::Test ? "Test" : "Prod"; }
};
struct LoginResult {  // Forwarded to the game server unchanged.
    std::string encryptCombUser;
    // A 32-bit int, which is too narrow for Unix milliseconds.
    int timestamp = 0;
    std::string sign, id, name;
    bool authed = false;
};
struct CheckSwitchesOption {
    std::vector<std::string> switchIdList;
    Fields customOptions;
};
using Switches = OrderedMap<std::string, SwitchStatus>;

// ---- Payment and ads
struct PayOption {
    std::string orderId;
    int money = 0;
};
struct PreloadRewardedVideoAdOption {
    std::string id;
};
struct ShowRewardedVideoAdOption {  // Exactly one of the callbacks ends a video.
    std::string id;
    Action<Error> onFail;
    Action<> onFinishClose, onQuitClose;  // The video closed with and without the reward.
};

// ---- Analytics
struct PostGameLogOption {
    std::string eventName;
    // An option that names only the event is a Track event, for which GetStringValue gives
    // "track".
    EventType eventType = EventType::Track;
    // A variant refuses narrowing conversions, so a double has to be cast to float, while a plain
    // int becomes an int64_t.
    Fields customData;
};
struct BusinessData {
    std::string roleId, orderId;
};
struct BusinessOption {
    // Value-initialised, so a forgotten name is not an invalid one but the first enumerator,
    // GameCharacterCreatedFistTime.
    BusinessEventName eventName{};
    BusinessData data;
};
// Platform::onLowFPS drops this option in this edition, so getCustomData is not called.
struct OnLowFPSOption {
    double minFPS = 0, checkInterval = 0;
    std::function<Fields()> getCustomData;
};

// ---- Sharing and groups
struct ShareMsgOption {
    std::string id, title, imgUrl, query, wechatId, qqAppId, desc, link;
    // The two flags in this line start differently: forwarding is not disabled, and the share
    // ticket is on unless the caller turns it off.
    bool isDisableForward = false, isWithShareTicket = true;
    WXMicroAppType miniprogramType = WXMicroAppType::Release;
    std::string from, webpageUrl;
    bool isSuccessNoWX = false;
};
struct ShareWxMiniGameCardOption {
    std::string userName, miniPath, webpageUrl, imagePath, title, description, from;
    WXMicroAppType miniprogramType = WXMicroAppType::Release;
};
struct GetWechatGroupQrCodeOption {
    std::string attr;
};
struct GetWechatGroupQrCodeResult {
    std::string activeQrCode;
};
struct JoinWechatGroupOption {
    std::string attr;
};
// In this edition the call completes with nullopt instead of this record, so callers can tell
// "unknown" from a hasJoined of false.
struct CheckHasJoinedWechatGroupResult {
    bool hasJoined = false;
};
struct GameClubDataOption {
    std::string officialTopicId;
};
// The numbers start at -1, which keeps a value that was not filled in distinct from a real count
// of 0.
struct WxGameClubDataResult {
    int64_t joinDate = -1;
    int userBaned = -1, commentNum = -1, commentOfficialNum = -1, likeCustomNum = -1, likeOfficialNum = -1;
    int topicMsgNum = -1, topicVidNum = -1;
};

// ---- Device
struct ShowModalOption {
    // The default content and title consist of spaces, so empty() is false for them and does not
    // reveal that the caller left them out.
    std::string cancelText = "取消", confirmText = "确定", content = "   ";
    // Holds false rather than nothing, so testing the optional itself succeeds by default. Read
    // the value inside, for example with value_or(false).
    std::optional<bool> showCancel = false;
    std::string title = "  ";
    // The native dialog takes neither colours nor input.
    std::string cancelColor, confirmColor, placeholderText;
    // Unlike showCancel, this starts without a value, so check it before dereferencing it.
    std::optional<bool> editable;
};
// Two flags instead of one, so a fresh result reports neither button.
struct ShowModalResult {
    bool cancel = false, confirm = false;
    std::string content, errMsg;  // Always empty.
};
struct ShowLoadingOption {
    std::string title;
};
struct SetClipboardTextOption {
    std::string text;
};
struct GetClipboardTextResult {
    std::string text, errMsg;
};
struct OpenWebviewOption {
    bool userProtocol = false, userPrivacy = false;
    std::string url;
};
struct VibrateShortOption {
    VibrateShortType type = VibrateShortType::Heavy;
};
struct ShowKeyboardOption {
    std::string defaultValue;
    int maxLength = 20;
    bool multiple = false;
    std::string confirmType = "go";
};
struct BatteryInfo {
    int value = 100;
    bool isCharging = false;
};
struct SystemInformation {
    std::string platform, appName, model, version, brand;
    int batteryLevel = 100;
};
// The size is stored beside the edges and not derived from them. Code that moves an edge must
// update width or height too.
struct Area {
    double left = 0, right = 0, top = 0, bottom = 0, width = 0, height = 0;
};
struct WindowInfo {
    double screenWidth = 0, screenHeight = 0, pixelRatio = 0, statusBarHeight = 0;
    Area safeArea;
};

// ---- The publisher's own pages and launch options
struct OpenCustomerOption {
    std::string playerId, playerName;
    int playerLevel = 0, rechargeTotalAmount = 0;
};
struct GetNoticeOption {
    NoticeType type = NoticeType::TextAndImage;
    std::string param1, param2, param3;
};
struct NoticeItem {
    // A plain int that starts at 0, which is no NoticeType, as those begin at 1.
    int type = 0;
    std::string title, content;
    int64_t startTime = 0, endTime = 0;
    int sort = 0;
    std::string status;
    int interval = 0, speed = 0;
    std::string param1, param2, param3;
};
struct GetProtocolTextResult {
    std::string userPolicyText, privacyPolicyText;
};
struct GameClubButton {
    Action<> Destroy, Hide, Show, OnTap, OffTap;
};
struct UserInfoDetail {
    std::string nickName, avatarUrl, country, province, city, language;
    int gender = 0;
};
struct UserInfoButtonOnTapRes {
    int errCode = 0;
    std::string signature, encryptedData, iv, cloudID;
    UserInfoDetail userInfo;
    std::string userInfoRaw, callbackId, errMsg;
};
// Here OnTap receives a result, whereas the OnTap of GameClubButton takes no argument.
struct UserInfoButton {
    Action<> Destroy, Hide, Show;
    Action<UserInfoButtonOnTapRes> OnTap;
    Action<> OffTap;
};
struct CreateGameClubButtonOption {
    std::string btnImgUrl;
    ButtonStyle gameClubButton;
};
struct CustomOptions {
    // Only channel has a default. It exists only together with the record, so AppOptions without
    // customOptions has no channel at all.
    std::string channel = "vemmel", origChannel, shareConfigId, activityId, h_shareCode, pageQuery, boxCode;
};
struct ReferrerInfo {
    std::string appId;
    OrderedMap<std::string, std::string> extraData;
};
struct AppOptions {
    std::optional<CustomOptions> customOptions;
    std::string rawData, origGameId, origUniqueId;
    OrderedMap<std::string, std::string> query;
    std::optional<ReferrerInfo> referrerInfo;
    int scene = 0;
    // Starts with the value 0 and not as nullopt, so has_value() is true until someone resets it,
    // unlike the two optional records above.
    std::optional<int> chatType = 0;
};

}  // namespace Vemmel
