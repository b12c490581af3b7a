/*
 * Turns platform calls into JSON requests and feeds JSON answers back in, to pin what each side of
 * the bridge sees. The fixture connects an SDK that only records, so a test starts a call, reads
 * the newest recorded request, sends an answer through the bridge and then settles the main loop
 * before it looks at the task. Pending requests are shared by the calls of a test, so the order of
 * calls and answers matters. One test connects DesktopSdk instead, which answers by itself as
 * frames pass. Log lines are collected throughout, to show which messages were reported and that
 * private values stay out.
 */
#include <gtest/gtest.h>

#include "Engine/Encoding.h"
#include "Engine/Log.h"
#include "Engine/Scope.h"
#include "Platform/DesktopSdk.h"
#include "Platform/Platform.h"

using namespace Vemmel;

namespace {

class Recorder final : public NativeSdk {  // Records the requests, so that the test can answer them.
  public:
    void Send(std::string request) override { sent.push_back(std::move(request)); }
    std::vector<std::string> sent;
};

struct PlatformTest : testing::Test {
    MainLoop loop;
    std::string log;
    // Declared after log and so destroyed before it, because the callback appends to log through
    // this.
    Subscription listening = Log::Listen([this](LogLevel, const std::string& line) { log += line + "\n"; });
    // Ownership passes to the SDK in the constructor; this plain pointer stays only to read what
    // was sent. Don't use it once a test connects another SDK.
    Recorder* native = new Recorder;
    PlatformTest() { SDK::Connect(Own<NativeSdk>(native)); }

    // Settles once so that an answer already sent can take effect, then awaits the task in a
    // coroutine and settles again. A task that is still pending fails the expectation and yields a
    // default T.
    template <class T>
    T Finish(Task<T> task) {
        T result{};
        loop.Settle();
        Start([&]() -> Task<> { result = co_await task; }).Detach();
        loop.Settle();
        EXPECT_TRUE(task.Finished());
        return result;
    }
    // Awaits the task and returns the text of its exception. A task that succeeds or is still
    // pending gives "none".
    template <class T>
    std::string Failure(Task<T> task) {
        std::string what = "none";
        Start([&]() -> Task<> {
            try {
                co_await task;
            } catch (const std::exception& error) {
                what = error.what();
            }
        }).Detach();
        loop.Settle();
        return what;
    }
};

// Pastes extra in without quotes, so it must be JSON text itself: "game-init" with "{}" becomes
// {"action":"game-init","extra":{},"meta":{"errCode":0}}. A code other than 0 makes the request
// fail. Doubled braces are literal braces to fmt.
void Answer(std::string_view action, std::string_view extra, int code = 0) {
    SDK::NativeSendMsgToVSDK(
        fmt::format(R"({{"action":"{}","extra":{},"meta":{{"errCode":{}}}}})", action, extra, code));
}

}  // namespace

TEST_F(PlatformTest, EncodesRequestsAndDecodesAnswers) {
    auto login = Platform::Login(LoginType::Weak);
    EXPECT_EQ(native->sent.back(),
              R"({"action":"user_login_show_dialog","extra":{"isHiddenClose":false,"agreeProtocol":false}})");
    // The timestamp is 2^32 + 1 and comes out as 1, its low 32 bits. The unknown key "more" is
    // ignored, and fields that the answer lacks keep their defaults.
    Answer("user_login_show_dialog", R"({"encryptCombUser":"who","sign":"s3cret","timestamp":4294967297,"more":[1]})");
    EXPECT_EQ(ToJson(Finish(login)),
              R"({"encryptCombUser":"who","timestamp":1,"sign":"s3cret","id":"","name":"","authed":false})");

    auto pay = Platform::Pay({.orderId = "o-7", .money = 600});
    EXPECT_EQ(native->sent.back(), R"({"action":"show-pay-dialog","extra":{"orderId":"o-7","money":600}})");
    // The answer to a payment carries another action than its request, yet the error text names
    // the request's action.
    Answer("iap-purchase", R"({"orderID":"s3cret"})", 3);
    EXPECT_EQ(Failure(pay), "show-pay-dialog failed with code 3");

    auto ask = Platform::ShowModal({.content = "really?", .title = "hm"});
    EXPECT_EQ(
        native->sent.back(),
        R"({"action":"sdk-alert","extra":{"cancel":false,"actionText":"确定","showCancel":false,"cancelText":"取消","message":"really?","title":"hm"}})");
    Answer("sdk-alert", R"({"action":"action"})");
    EXPECT_TRUE(Finish(ask).confirm);

    auto paste = Platform::GetClipboardText();
    EXPECT_EQ(native->sent.back(), R"({"action":"sdk-get-passbord","extra":null})");
    // Clipboard text travels as Base64, which the call decodes; the Chinese characters show that
    // UTF-8 survives the trip.
    Answer("sdk-get-passbord", fmt::format(R"({{"text":"{}"}})", ToBase64("s3cret 房间")));
    EXPECT_EQ(Finish(paste).text, "s3cret 房间");

    // No answer is sent for this one, so the task is detached rather than awaited.
    Platform::ShareMsg({.id = "1", .title = "来"}).Detach();
    EXPECT_EQ(
        native->sent.back(),
        R"({"action":"user-share-by-view","extra":{"wechatId":"","qqAppId":"","shareTypeNameEn":"1-appshare","wechatPath":"?","qqPath":"?","shareTitle":"来",)"
        R"("miniprogramType":0,"webpageUrl":"","isDisableForward":false,"isWithShareTicket":true,"isSuccessNoWX":false}})");
    // Each custom value keeps its JSON type, and the float is written as 0.1 rather than with the
    // digits of its binary value.
    Platform::PostGameLog(
        {.eventName = "C_MaxWave", .customData = {{"waveGroup", 1}, {"r", 0.1f}, {"won", true}, {"to", "me"}}});
    EXPECT_EQ(
        native->sent.back(),
        R"({"action":"report_log_post","extra":{"eventName":"C_MaxWave","eventType":"track","extra":{"waveGroup":1,"r":0.1,"won":true,"to":"me"}}})");

    // The login's sign, the order ID and the clipboard text all carried this marker, so a log line
    // that prints their values would show it.
    EXPECT_FALSE(log.contains("s3cret")) << log;
}

TEST_F(PlatformTest, RoutesAnswersByTheFirstMatchingAction) {
    auto login = Platform::Login(LoginType::Normal);
    // The action field matches no request. The login still gets the answer because its action name
    // occurs in the data, ahead of show_ad.
    Answer("other", R"({"encryptCombUser":"user_login_show_dialog show_ad"})");
    EXPECT_EQ(Finish(login).encryptCombUser, "user_login_show_dialog show_ad");

    // Only one game-init can be pending: the second call makes the first one fail at once and
    // takes over the next answer.
    auto first = Platform::Init({}), second = Platform::Init({});
    EXPECT_EQ(Failure(first), "another game-init took its place");
    SDK::NativeSendMsgToVSDK(R"({"action":"game-init", "extra": s3cret)");  // Malformed, so the request stays pending.
    Answer("game-init", R"({"gameID":"qpmr","env":2})");
    EXPECT_EQ(Finish(second).env, Env::Audit);
    Answer("game-init", "{}");  // No request is pending.
    Answer("unknown", "{}");
    EXPECT_TRUE(log.contains("未匹配到任何处理逻辑"));

    auto direct = Platform::Init({});
    // The second way in takes exactly three parts, "class|method|JSON". Too few parts, too many,
    // an unknown class and an unknown method are each refused without using up the pending
    // request, which the fifth message then answers.
    for (const char* message :
         {"a|b", "a|b|c|d", "Nobody|handleResponse|{}", "VemmelNative.InitHandler|Else|{}",
          R"(VemmelNative.InitHandler|handleResponse|{"extra":{"gameID":"direct"},"meta":{"errCode":0}})"}) {
        SDK::CallStaticMethodViaReflection(message);
    }
    EXPECT_EQ(Finish(direct).gameId, "direct");
    // No request is needed here: the user information is pushed, and UniqueId returns it from then
    // on.
    SDK::CallStaticMethodViaReflection(
        R"(VemmelNative.UserInfo|handleResponse|{"extra":{"userId":"u-5"},"meta":{"errCode":0}})");
    EXPECT_EQ(Platform::UniqueId(), "u-5");
    // A malformed message is logged by its length alone: "a|b" has 3 bytes and "a|b|c|d" has 7.
    for (const char* line : {"Invalid message format: 3 bytes", "Invalid message format: 7 bytes",
                             "Class not found: Nobody", "Method not found: Else"}) {
        EXPECT_TRUE(log.contains(line)) << line;
    }
    EXPECT_FALSE(log.contains("s3cret")) << log;
}

TEST_F(PlatformTest, ForgetsTheRequestsOfAClosedScreen) {
    // Runs the answer both before and after the loop has dealt with the ended screen, since a late
    // failure can arrive at either moment.
    for (bool isLate : {false, true}) {
        Scope screen;
        screen.Start(Platform::ShareMsg({}));
        screen.End();
        if (isLate) loop.Settle();
        // Code 1 makes this a failure, which must not be reported as unawaited when the screen
        // that asked is gone.
        Answer("user-share-by-view", "{}", 1);
        loop.Settle();
        EXPECT_FALSE(log.contains("unawaited")) << log;
    }
}

TEST_F(PlatformTest, MatchesSwitchesToTheirRequests) {
    auto a = Platform::CheckSwitches({{"x", "y"}, {{"nickName", "me"}}}), b = Platform::CheckSwitches({{"z"}, {}}),
         c = Platform::CheckSwitches({{"w"}, {}});
    // The custom parameters are sent twice, once under defCustomParams and once directly in extra.
    // Sequence numbers follow the order of the calls, so a, b and c get 1, 2 and 3.
    EXPECT_EQ(
        native->sent[0],
        R"({"action":"get-check-switchs","extra":{"defCustomParams":{"nickName":"me"},"sequence":1,"switchIdList":["x","y"],"nickName":"me"}})");
    // Sequence 2 belongs to b, although a is older. It asked for one switch, so only the first of
    // the three values is used.
    Answer("get-check-switchs", R"({"sequence":2,"data":[-1,1,1]})");
    Answer("get-check-switchs", "null", 5);  // Fails the oldest pending request.
    Answer("get-check-switchs", R"({"sequence":3,"data":[1]})");
    EXPECT_EQ(ToJson(Finish(b)), R"({"z":-1})");
    EXPECT_EQ(ToJson(Finish(a)), "{}");
    EXPECT_EQ(ToJson(Finish(c)), R"({"w":1})");
}

TEST_F(PlatformTest, RewardsOnlyCompletedVideos) {
    std::string outcomes;
    // The callbacks are given in the order failure, completion, quit.
    auto show = [&] {
        outcomes.clear();
        Platform::ShowRewardedVideoAd({"ad", [&](Error error) { outcomes += fmt::format("failed {};", error.errCode); },
                                       [&] { outcomes += "finished;"; }, [&] { outcomes += "quit;"; }});
    };
    auto notify = [](const char* what, int code = 0) {
        Answer("show_ad", fmt::format(R"({{"callbackName":"{}","placementId":"ad"}})", what), code);
    };
    show();
    // Two closing messages follow the reward, but the quit is reported once, after the completion.
    notify("onReward"), notify("onRewardedVideoAdClosed"), notify("ads_adClose");
    EXPECT_EQ(outcomes, "finished;quit;");
    show();
    // The play error reports its own code, 0; the banner message does nothing; the last message
    // fails through code 9 although it names no callback.
    notify("onReward"), notify("ads_adPlayError"), notify("onBannerClose"), notify("", 9);
    EXPECT_EQ(outcomes, "failed 0;failed 9;");
    show();  // The failed video's reward must not carry over.
    notify("ads_adClose");
    EXPECT_EQ(outcomes, "quit;");

    auto preload = Platform::PreloadRewardedVideoAd({"ad"});
    // The callback name alone makes this a failure, as the code is 0.
    Answer("preload_ad", R"({"callbackName":"onAdFailed"})");
    EXPECT_EQ(Failure(preload), "preload_ad failed with code 0");
}

TEST_F(PlatformTest, DesktopGivesScriptedAnswers) {
    std::string paid;
    SDK::Connect(Make<DesktopSdk>(PublisherBackend{
        .login = [](std::string player) -> Task<PublisherLogin> { co_return PublisherLogin{player, "signed", 5}; },
        .pay = [&](std::string order) -> Task<> {
            paid = order;
            co_return;
        },
    }));
    auto& settings = Settings<DesktopSdkSettings>();
    settings = {.switches = {{"match_ai", 1}}, .player = "me"};
    // Each frame lasts 25 ms, so wait(40) would be one second.
    auto wait = [&](int frames) {
        while (frames--) loop.Step(RealMs(25));
    };

    auto login = Platform::Login(LoginType::Weak);
    EXPECT_FALSE(login.Finished());
    wait(1);
    EXPECT_EQ(Finish(login).encryptCombUser, "me");
    // A switch that the settings don't list, here forceUpdate, is answered with 0.
    auto switches = Platform::CheckSwitches({{"forceUpdate", "match_ai"}, {}});
    auto pay = Platform::Pay({.orderId = "o-7"});
    wait(1);
    EXPECT_EQ(ToJson(Finish(switches)), R"({"forceUpdate":0,"match_ai":1})");
    EXPECT_TRUE(pay.Succeeded());
    EXPECT_EQ(paid, "o-7");

    std::string outcomes;
    // Silent never calls back, so four answers leave only three outcomes.
    for (auto answer : {DesktopAnswer::Ok, DesktopAnswer::Cancel, DesktopAnswer::Fail, DesktopAnswer::Silent}) {
        settings.answers["show_ad"] = {answer};
        Platform::ShowRewardedVideoAd({"ad", [&](Error) { outcomes += "failed;"; }, [&] { outcomes += "finished;"; },
                                       [&] { outcomes += "quit;"; }});
        wait(2);
    }
    EXPECT_EQ(outcomes, "finished;quit;failed;");

    // The second value is a delay in seconds: after 20 frames (0.5 s) the call is still pending,
    // after 45 (1.125 s) it is done.
    settings.answers["game-init"] = {DesktopAnswer::Ok, 1};
    auto late = Platform::Init({});
    wait(20);
    EXPECT_FALSE(late.Finished());
    wait(25);
    EXPECT_TRUE(late.Succeeded());
}

TEST_F(PlatformTest, UnsupportedCallsCompleteLocally) {
    EXPECT_FALSE(Finish(Platform::GetProtocolText()));
    EXPECT_TRUE(log.contains("[Platform]: GetProtocolText\n[Platform]: debug success\n"));
    EXPECT_TRUE(Platform::CheckInGameLive());
    EXPECT_EQ(Platform::GetLaunchOption().chatType, 0);
    // None of the calls above reached the native side; their results were made up locally.
    EXPECT_TRUE(native->sent.empty());
}
