// The game's only way to the publisher: start, login, payment, advertisements, reports, switches, sharing, dialogs.
//     LoginResult login = co_await Platform::Login(LoginType::Weak);
// What the native side refuses throws a NativeError. This edition has no use for the second half: those calls are logged and
// answered at once, with none, so that screens needn't know.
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
    static void ShowRewardedVideoAd(ShowRewardedVideoAdOption option);  // one at a time for each id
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

    // ---- not in this edition
    template <class T>
    using Maybe = std::optional<T>;
    static Task<> OpenCustomer(OpenCustomerOption) { return Absent("OpenCustomer"); }
    static Task<> SetScreenKeep(bool) { return Absent("SetScreenKeep"); }
    static Task<> JoinWechatGroup(JoinWechatGroupOption) { return Absent("JoinWechatGroup"); }
    static Task<> AddGameToSideBar() { return Absent(); }
    static Task<> VibrateShort(VibrateShortOption) { return Absent("VibrateShort"); }
    static Task<> VibrateLong() { return Absent("VibrateLong"); }
    static Task<Maybe<PlatformButton>> CreateGameClubButton(CreateGameClubButtonOption) { return Absent<PlatformButton>("CreateGameClubBtn"); }
    static Task<Maybe<PlatformButton>> CreateUserInfoButton(ButtonStyle) { return Absent<PlatformButton>("CreateUserButton"); }
    static Task<Maybe<BatteryInfo>> GetBatteryInfo() { return Absent<BatteryInfo>("GetBatteryInfo"); }
    static Task<Maybe<std::vector<NoticeItem>>> GetNotice(GetNoticeOption) { return Absent<std::vector<NoticeItem>>("GetNotice"); }
    static Task<Maybe<WxGameClubDataResult>> GetClubData(GameClubDataOption) { return Absent<WxGameClubDataResult>("GetClubData"); }
    static Task<Maybe<GetProtocolTextResult>> GetProtocolText() { return Absent<GetProtocolTextResult>("GetProtocolText"); }
    static Task<Maybe<WindowInfo>> GetWindowInfo() { return Absent<WindowInfo>("GetWindowInfo"); }
    static Task<Maybe<Area>> GetMenuButtonBoundingClientRect() { return Absent<Area>("GetMenuButtonBoundingClientRect"); }
    static Task<Maybe<SystemInformation>> GetSystemInformation() { return Absent<SystemInformation>(); }
    static Task<Maybe<CheckHasJoinedWechatGroupResult>> CheckHasJoinedWechatGroup() { return Absent<CheckHasJoinedWechatGroupResult>("CheckHasJoinedWechatGroup"); }
    static Task<bool> CanAddToSideBar() { co_return false; }
    static Task<bool> CheckIsFromSideBar() { co_return false; }
    static bool CanUseDiamondPay() { return false; }
    static bool CheckInGameLive() { return Print("CheckInGameLive"), true; }
    static AppOptions GetLaunchOption() { return Print("GetLaunchOption"), AppOptions{}; }
    static void StartGameLive(Action<>, Action<std::string>) { Print("StartGameLive"); }  // no callback is called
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
    static void AutoPrintSDKInfo();  // the first lines of every run

  private:
    static void PrintAbsent(std::string_view name);
    static Task<> Absent(std::string_view name = {}) { PrintAbsent(name); co_return; }
    template <class T>
    static Task<Maybe<T>> Absent(std::string_view name = {}) { PrintAbsent(name); co_return std::nullopt; }
};

}  // namespace Vemmel

using Vemmel::Platform;
