// The game's interface to the publisher: start-up, login, payment, ads, analytics, feature switches, sharing, dialogs.
//     LoginResult login = co_await Platform::Login(LoginType::Weak);
// A call that the native side refuses throws NativeError. The calls in the second half are not supported in this
// edition: they log a line and complete at once with an empty result, so screens need no special case.
#pragma once

#include "Engine/Task.h"
#include "Platform/Records.h"

namespace Vemmel {

class Platform {
  public:
    static Task<InitResult> Init(InitOption option);
    static Task<LoginResult> Login(LoginType type);
    static Task<Switches> CheckSwitches(CheckSwitchesOption option);
    static Task<> Pay(PayOption option);
    static Task<> PreloadRewardedVideoAd(PreloadRewardedVideoAdOption option);
    static void ShowRewardedVideoAd(ShowRewardedVideoAdOption option);  // Only one video per id can run at a time.
    static void PostGameLog(const PostGameLogOption& option);
    static Task<> ShareMsg(ShareMsgOption option);
    static Task<> ShareWxMiniGameCard(ShareWxMiniGameCardOption option);
    static Task<GetWechatGroupQrCodeResult> GetWechatGroupQrCode(GetWechatGroupQrCodeOption option);
    static Task<ShowModalResult> ShowModal(ShowModalOption option);
    static Task<GetClipboardTextResult> GetClipboardText();
    static void SetClipboardText(const SetClipboardTextOption& option);
    static void ShowLoading(const ShowLoadingOption& option);
    static void HideLoading();
    static void OpenWebview(const OpenWebviewOption& option);
    static const std::string& UniqueId();  // The publisher's id of the player; empty until the native side sends it.

    // ---- Not supported in this edition
    template <class T>
    using Maybe = Task<std::optional<T>>;
    static Task<> OpenCustomer(OpenCustomerOption) { return Absent("OpenCustomer"); }
    static Task<> SetScreenKeep(bool) { return Absent("SetScreenKeep"); }
    static Task<> JoinWechatGroup(JoinWechatGroupOption) { return Absent("JoinWechatGroup"); }
    static Task<> AddGameToSideBar() { return Absent(); }
    static Task<> VibrateShort(VibrateShortOption) { return Absent("VibrateShort"); }
    static Task<> VibrateLong() { return Absent("VibrateLong"); }
    static Maybe<GameClubButton> CreateGameClubButton(CreateGameClubButtonOption) { return None{"CreateGameClubBtn"}; }
    static Maybe<UserInfoButton> CreateUserInfoButton(ButtonStyle) { return None{"CreateUserButton"}; }
    static Maybe<BatteryInfo> GetBatteryInfo() { return None{"GetBatteryInfo"}; }
    static Maybe<std::vector<NoticeItem>> GetNotice(GetNoticeOption) { return None{"GetNotice"}; }
    static Maybe<WxGameClubDataResult> GetClubData(GameClubDataOption) { return None{"GetClubData"}; }
    static Maybe<GetProtocolTextResult> GetProtocolText() { return None{"GetProtocolText"}; }
    static Maybe<WindowInfo> GetWindowInfo() { return None{"GetWindowInfo"}; }
    static Maybe<Area> GetMenuButtonBoundingClientRect() { return None{"GetMenuButtonBoundingClientRect"}; }
    static Maybe<SystemInformation> GetSystemInformation() { return None{}; }
    static Maybe<CheckHasJoinedWechatGroupResult> CheckHasJoinedWechatGroup() {
        return None{"CheckHasJoinedWechatGroup"};
    }
    static Task<bool> CanAddToSideBar() { co_return false; }
    static Task<bool> CheckIsFromSideBar() { co_return false; }
    static bool CanUseDiamondPay() { return false; }
    static bool CheckInGameLive();  // Always true.
    static AppOptions GetLaunchOption();
    // The live-stream calls never invoke their callbacks.
    static void StartGameLive(Action<>, Action<std::string>) { Print("StartGameLive"); }
    static void OpenLiveCollection(Action<>, Action<std::string>) { Print("OpenLiveCollection"); }
    static void UpdateGameLiveInfo(Action<>, Action<std::string>, Env) { Print("UpdateGameLiveInfo"); }
    static void OnGameLiveChanged(Action<>, Action<>) { Print("OnGameLiveChanged"); }
    static void OffGameLiveChanged() { Print("OffGameLiveChanged"); }
    static void StartUserTimeTracker() { Print("StartUserTimeTracker"); }
    static void Business(const BusinessOption& option);
    static void StartGameRecorder(Action<>, Action<>, Action<std::string>) {}
    static void StopGameRecorder(Action<>, Action<>) {}
    static void ShowKeyboard(ShowKeyboardOption, Action<std::string>, Action<std::string>) {}
    static void HideKeyboard(Action<std::string>, Action<std::string>) {}
    static void onLowFPS(OnLowFPSOption) {}

    static void Print(std::string_view text);
    static void AutoPrintSDKInfo();  // Logs the first lines of every run.

  private:
    static Task<> Absent(std::string_view name = {});

    struct None {  // Like Absent, for calls that return a value.
        std::string_view name;
        template <class T>
        operator Maybe<T>() const {
            Absent(name).Detach();
            co_return std::nullopt;
        }
    };
};

}  // namespace Vemmel

using Vemmel::Platform;
