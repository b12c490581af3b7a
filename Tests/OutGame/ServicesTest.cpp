// Rewarded videos, local notifications, announcements and options.
#include <gtest/gtest.h>

#include "Data/TableInfo.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Shops.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Device.h"
#include "Engine/Encoding.h"
#include "Engine/Preferences.h"
#include "Engine/Web/WebServer.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/SystemPopup.h"
#include "OutGame/AccountLogin.h"
#include "OutGame/AdsController.h"
#include "OutGame/NotificationController.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/SettingController.h"
#include "OutGame/WebNotice.h"
#include "Platform/DesktopSdk.h"
#include "Platform/DeveloperServices.h"

namespace {

struct ServicesTest : testing::Test {
    MainLoop loop;
    ServicesTest() {
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
        OutGameClient::Instance().root = std::make_shared<DataRoot>();
    }
    // Steps the loop by 25 ms of real time until the task ends or the seconds are used up. The
    // result can only be had by co_await, so a small second task copies it out. T needs a default
    // value to start from.
    template <class T>
    T Finish(Task<T> task, double seconds = 10) {
        for (; seconds > 0 && !task.Finished(); seconds -= 0.025) loop.Step(RealMs(25));
        T result{};
        Start([&]() -> Task<> { result = co_await task; }).Detach();
        EXPECT_TRUE(task.Succeeded());
        return result;
    }
};

}  // namespace

TEST_F(ServicesTest, RewardVideosEndInOneOfFourWays) {
    using enum DesktopAnswer;
    // What the desktop SDK answers to loading and to showing the video, then the result, the event
    // names in order, each with a space after it, and the text key of the error dialog, empty when
    // none opens.
    struct Case {
        DesktopAnswer preload, show;
        EAdResult result;
        const char *reports, *dialog;
    };
    // Ad_Success is reported whenever showing was answered, even after Cancel or Fail, so it
    // doesn't tell whether the player earned the reward; the result does. Without an answer to
    // showing, or without a loaded video, only the click is reported and a dialog opens.
    const Case cases[] = {
        {Ok, Ok, EAdResult::SUCCESS, "C_Ad_click Ad_Finish_Close Ad_Success ", ""},
        {Ok, Cancel, EAdResult::ADS_NOT_FINISHED, "C_Ad_click Ad_Not_Finish Ad_Success ", ""},
        {Ok, Fail, EAdResult::ADS_NO_ADS, "C_Ad_click C_Ad_Fail Ad_Success ", ""},
        {Ok, Silent, EAdResult::ADS_NO_ADS, "C_Ad_click ", "errorcode_ADS_NO_ADS"},
        {Fail, Ok, EAdResult::ADS_NO_ADS, "C_Ad_click ", "errorcode_ADS_NOT_INITIALIZED"},
        {Silent, Ok, EAdResult::ADS_NO_ADS, "C_Ad_click ", "errorcode_ADS_NOT_INITIALIZED"},
    };
    // Notes the names of reported events and passes every request on to a real DesktopSdk, which
    // gives the answers set below. Parsing comes first because the request is moved away.
    class Listening final : public NativeSdk {
      public:
        void Send(std::string request) override {
            const Json json = Json::Parse(request);
            if (json["action"].text == "report_log_post") reports += json["extra"]["eventName"].text + " ";
            desktop->Send(std::move(request));
        }
        std::string reports;
        Own<DesktopSdk> desktop = Make<DesktopSdk>(PublisherBackend{});
    };
    auto* native = new Listening;
    SDK::Connect(Own<NativeSdk>(native));
    Rehearsal rehearsal;
    for (const Case& one : cases) {
        SCOPED_TRACE(one.reports);
        native->reports.clear();
        Settings<DesktopSdkSettings>().answers = {{"preload_ad", {one.preload}}, {"show_ad", {one.show}}};
        auto watching = AdsController::LoadAndShowRewardVideo(SAdvertPlacement::Stamina);
        // The blocker must be up as soon as the call returns, before the loop has taken a step,
        // and gone when the task ends.
        EXPECT_TRUE(Blocker::IsShow());
        // The long limit leaves room for the Silent cases, which end only when the controller
        // stops waiting.
        AdResult result = Finish(watching, 400);
        EXPECT_FALSE(Blocker::IsShow());
        EXPECT_EQ(result.Success, one.result == EAdResult::SUCCESS);
        EXPECT_EQ(result.ErrorCode, one.result);
        EXPECT_EQ(native->reports, one.reports);
        // Null until a popup of this type exists, hence the checks below.
        auto* dialog = PersistantCanvas::Popups().Find<SystemPopup>();
        std::string message = dialog && dialog->IsShow() ? dialog->Data.Message : "";
        EXPECT_EQ(message, *one.dialog ? LocalizationManager::GetText(one.dialog) : "");
        // Hiding takes some frames. Waiting for the end keeps this dialog from being read as that
        // of the next case.
        if (dialog) dialog->Hide();
        while (dialog && dialog->IsShow()) loop.Step(RealMs(25));
    }

    native->reports.clear();
    // The owner of the VVIP product gets the reward without a video, so nothing is reported, not
    // even the click.
    OutGameClient::Role().AddOrSetShopProduct({.configId = Table::ShopConfig::Get().VVIPProductId,
                                               .buyCount = 1,
                                               .lastResetTime = DateTime::UtcNow().UnixSeconds()});
    EXPECT_TRUE(Finish(AdsController::LoadAndShowRewardVideo("any")).Success);
    EXPECT_EQ(native->reports, "");
}

TEST_F(ServicesTest, SchedulesOnlyUsefulNotifications) {
    const auto& scheduled = Service<CorvaleNotificationManager>().scheduled;
    const auto& stamina = *Table::ChargeItem::Get(ItemType::Stamina);
    int box = Table::ShopConfig::RelicBoxs().back()->Id;
    auto& role = OutGameClient::Role();
    auto set = [&](bool on) {
        auto done = NotificationController::SetPushEnable(on);
        loop.Step(RealMs(25));
        EXPECT_TRUE(done.Succeeded());
    };
    // With full stamina and a box that can still be bought there is nothing to remind the player
    // of.
    role.items[ItemType::Stamina] = {.id = ItemType::Stamina, .quantity = stamina.MaxCount};
    set(true);
    EXPECT_TRUE(NotificationController::IsPushEnable());
    EXPECT_TRUE(scheduled.empty());

    role.items[ItemType::Stamina].quantity = 0;
    // Buys the box until its limit is reached. The purchase is changed as a local value and
    // written back each time, or the loop would never end.
    while (role.CanBuyProduct(box)) {
        auto bought = role.GetOrNewShopProduct(box);
        ++bought.buyCount;
        bought.lastResetTime = DateTime::UtcNow().UnixSeconds();
        role.AddOrSetShopProduct(bought);
    }
    NotificationController::RegistAllNotification();
    ASSERT_EQ(scheduled.size(), 2);
    EXPECT_EQ(scheduled[0].title, "免费宝箱");
    EXPECT_GT(scheduled[0].seconds, 0);
    // From 0 the stamina needs one Cooltime for each of its MaxCount points, so the reminder comes
    // when it is full.
    EXPECT_EQ(scheduled[1].seconds, stamina.Cooltime * static_cast<float>(stamina.MaxCount));
    set(false);
    EXPECT_TRUE(scheduled.empty());
}

TEST_F(ServicesTest, DetectsUnreadNoticesAndLoadsTheirPage) {
    auto& notice = Service<CorvaleNotice>();
    // Without an address for the notices the check simply answers false, but opening the window
    // directly throws.
    EXPECT_FALSE(Finish(WebNoticeController::CheckNewNotice())) << "this edition has no notice service";
    WebNoticeController::ShowNotice().Detach();
    EXPECT_THROW(notice.OpenNoticeWindow(), std::logic_error);

    auto server = Make<WebServer>();
    std::string list =
        R"({"data": [{"id": "b", "titles": {"zh-cn": "新"}}, {"id": "c", "titles": {"default": "new"}}, {"id": "d", "titles": {"ko": "-"}}]})";
    // The handler holds list by reference, so a later change to the string changes what the server
    // sends.
    server->On("/prod/notice/7.json", [&](HttpRequest) -> Task<HttpReply> { co_return HttpReply{.body = list}; });
    std::string host = fmt::format("http://127.0.0.1:{}", server->Port());
    Settings<NoticeSettings>() = {.contents = host, .site = "https://notices.example", .gameId = 7};
    auto& preferences = Service<Preferences>();
    // a is no longer in the list and is forgotten, b is read, and c is new through its default
    // title. d has only a Korean title and doesn't count for this reader, which is why b;c below
    // leaves nothing unread.
    preferences.SetText("readNoticeIds", "a;b");
    EXPECT_TRUE(Finish(WebNoticeController::CheckNewNotice()));
    EXPECT_EQ(preferences.GetText("readNoticeIds"), "b");
    preferences.SetText("readNoticeIds", "b;c");
    EXPECT_FALSE(Finish(WebNoticeController::CheckNewNotice()));

    struct Browser final : CorvaleWebView {
        bool loads = false, isOpen = false;
        std::string url;
        Task<bool> LoadUrlAsync(std::string address, int) override {
            url = std::move(address);
            co_return loads;
        }
        void OpenWebView() override { isOpen = true; }
    };
    EXPECT_EQ(Finish(notice.LoadNoticeAsync()), NoticeErrorCode::SystemError) << "this edition has no web view";
    auto browser = std::make_shared<Browser>();
    notice.webView = browser;
    // A web view is present now but its page doesn't load, which gives a different error than
    // having no view.
    EXPECT_EQ(Finish(notice.LoadNoticeAsync()), NoticeErrorCode::LoadFail);
    browser->loads = true;
    WebNoticeController::ShowNotice().Detach();
    EXPECT_TRUE(browser->isOpen);
    EXPECT_EQ(browser->url, "https://notices.example/site/prod/zh-cn/default.html?gameid=7&env=prod");

    // An unreadable reply reports no new notice and keeps the ids already read, so a bad answer
    // can't turn old notices into new ones. The language falls back until a good list arrives.
    std::string known = std::exchange(list, "nonsense");
    EXPECT_FALSE(Finish(notice.RefreshNoticeAsync("ko")).hasNewNotice);
    EXPECT_EQ(notice.LanguageCode(), "defaultLang") << "no notice is in that language";
    EXPECT_EQ(preferences.GetText("readNoticeIds"), "b;c");
    list = known;
    Finish(WebNoticeController::CheckNewNotice());
    EXPECT_EQ(notice.LanguageCode(), "zh-cn");
}

TEST_F(ServicesTest, SavesThePlayersOptions) {
    auto& preferences = Service<Preferences>();
    preferences.SetText("IsMuteBGM", "true");  // Only "True" counts as true.
    preferences.SetFloat("BGMVolume", 0.25f);
    auto& options = SettingController::Kept();
    EXPECT_FALSE(options.IsMuteBGM.Get());
    EXPECT_EQ(options.BGMVolume.Get(), 0.25f);
    // An option that was never saved has its default, here full volume.
    EXPECT_EQ(options.EffectVolume.Get(), 1);
    SettingController::TempMuteSound(true);
    EXPECT_EQ(preferences.GetText("IsMuteSound"), "True");

    std::string opened;
    // Catches the address instead of opening a mail program. The body is escaped as a URL, so the
    // expected parts must be escaped in the same way.
    Service<Device>().browser = [&](const std::string& address) { opened = address; };
    OutGameClient::Role().id = 77;
    SettingController::SupportMail();
    EXPECT_TRUE(opened.starts_with("mailto:support@tumblewarden.example?body=" + EscapeUrl("你好！"))) << opened;
    EXPECT_TRUE(opened.contains(EscapeUrl("守护者编号：77\n"))) << opened;
}

TEST_F(ServicesTest, AccountServiceLogsNobodyIn) {
    LoginOption option = AccountLogin::CreateLoginOption();
    EXPECT_EQ(option.host, "localhost:50000");
    EXPECT_EQ(option.userData, R"({"TableVersion":"0.0.0","AppVersion":"0"})");
    // A platform is recognized by its name, with spaces around it ignored, or by its number.
    // Anything else becomes Guest.
    EXPECT_EQ(AccountLogin::ToPlatformType(" SignInWithApple "), PlatformType::Apple);
    EXPECT_EQ(AccountLogin::ToPlatformType("3"), PlatformType::PartnerGames);
    EXPECT_EQ(AccountLogin::ToPlatformType("nobody"), PlatformType::Guest);

    AccountManager account;
    auto result = Finish(account.LoginAsync(option));
    EXPECT_EQ(result.ResultCode, KalduneErrorCode::Success);
    // The call itself succeeds, yet nobody is logged in. A caller must ask IsLoginSuccess and not
    // rely on ResultCode alone.
    EXPECT_FALSE(AccountLogin::IsLoginSuccess(result));
    EXPECT_EQ(account.AccountId, AccountManager().AccountId) << "drawn once per run";
}

TEST(BanWordProcessorTest, ReplacesWholeWords) {
    BanWordProcessor words;
    EXPECT_TRUE(words.HasBanWord("a BadWord2!"));
    // badword2 followed by another digit and badword1 inside a longer word are no matches. Case
    // doesn't matter, as the line above shows.
    EXPECT_FALSE(words.HasBanWord("badword22, mybadword1"));
    auto stars = [](const std::string& word) { return "**" + word.substr(word.size() - 1); };
    // The callback gets the matched word and here keeps its last character, so badword1 becomes
    // **1. The Chinese character counts as part of the word and prevents the first match, while a
    // comma or a full stop ends a word.
    EXPECT_EQ(words.ReplaceBanWord("金badword1 badword1 BADWORD1, badword3.", stars), "金badword1 **1 **1, **3.");
}
