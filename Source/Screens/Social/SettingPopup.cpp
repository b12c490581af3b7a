/*
 * Lets the player change the sound, vibration and push switches, redeem a gift code, and reach the
 * support, language and policy screens. OnRefresh() draws everything from SettingController,
 * NotificationController and the current role. The handlers of the switches change that state
 * first and then call Redraw(), so the popup keeps no copy of a setting that could go stale. The
 * redeem popup is a widget of this popup's layout and is shown through its member, while the other
 * popups are opened by their param or type. The game circle button is set up on opening, shown
 * before the popup appears and hidden after it has gone.
 */
#include "Screens/Social/SettingPopup.h"

#include "Data/Split.h"
#include "Engine/Device.h"
#include "Engine/Ui/TextInput.h"
#include "Framework/Constants.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/SystemPopup.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/User.h"
#include "OutGame/NotificationController.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "OutGame/SettingController.h"
#include "Platform/MiniGameButtons.h"
#include "Screens/Common/CacheHelper.h"
#include "Screens/Social/LanguagePopup.h"
#include "Screens/Social/PolicyPopups.h"
#include "Screens/Social/WXOfficialQrPopup.h"

// Redeems a gift code. It is part of the settings' layout.
class RedeemPopup final : public Popup<> {
    WIDGET(TextInput, codeInput);
    OPERATION(OnSubmit);

    // Clears what was typed the last time, as the popup belongs to the layout and can be shown
    // again.
    void OnShow() override {
        codeInput.SetText("");
        codeInput.Focus();
    }

    // Surrounding spaces don't count: " AB12 " is sent as "AB12". A field with nothing but spaces
    // gives an empty code; `&&` then skips the request, and the field just gets the focus back.
    Task<> OnSubmit() {
        std::string code(Trim(codeInput.Text()));
        const bool redeemed = !code.empty() && co_await showing.During(Controller::User::Redeem(code));
        redeemed ? Hide() : codeInput.Focus();  // The player may correct a refused code at once.
    }
};
REGISTER_SCREEN(RedeemPopup);

class SettingPopup final : public Popup<SettingParam> {
  public:
    // Shows the entry that links a guest account. This edition's accounts need no linking.
    void RefreshLink(bool isGuestLogin) {
        linkRoot.Show(!OutGameClient::Role().isLinkReward);
        linkText.Say(isGuestLogin ? "button_platform_link" : "button_platform_linked");
    }

  private:
    // The switches are locked while they are off.
    WIDGET(ButtonView, bgmButton);
    WIDGET(ButtonView, soundButton);
    WIDGET(ButtonView, vibeButton);
    WIDGET(ButtonView, pushButton);

    WIDGET(ButtonView, supportButton);
    WIDGET(ButtonView, redeemButton);
    WIDGET(ButtonView, clearCacheButton);
    WIDGET(ButtonView, gameCircleButton);
    WIDGET(ButtonView, wxGroupButton);
    WIDGET(ButtonView, logoutButton);
    WIDGET(ButtonView, deleteAccountButton);
    // Declared after gameCircleButton because members are initialized in the order of their
    // declaration, and this one needs the button's node.
    WXGameCircleComp& gameCircle = gameCircleButton.node.GetOrAdd<WXGameCircleComp>();
    WIDGET(Node, linkRoot);
    WIDGET(Label, linkText);
    WIDGETS(Node, languageNames, 5);  // In the order of ESupportedLanguage.
    WIDGET(Label, userIdText);
    WIDGET(Label, versionText);
    WIDGET(RedeemPopup, redeemPopup);
    OPERATION(OnClickLanguage);
    OPERATION(OnClickCopyUserId);
    OPERATION(OnClickTeams);
    OPERATION(OnClickPrivacy);

    void OnRefresh(const Param&) override {
        using Self = SettingPopup;
        using Edition = PlatformController;
        // Most settings are stored as "off" flags, so they map straight to IsLock: a muted BGM
        // gives a locked button. Push is stored the other way round and has to be negated.
        PlayerSettings& kept = SettingController::Kept();
        bgmButton.Refresh({.IsLock = kept.IsMuteBGM.Get(), .OnClick = {this, &Self::OnClickMuteBGM}});
        soundButton.Refresh({.IsLock = kept.IsMuteSound.Get(), .OnClick = {this, &Self::OnClickMuteSound}});
        vibeButton.Refresh({.IsLock = kept.IsIgnoreVibe.Get(), .OnClick = {this, &Self::OnClickIgnoreVibe}});
        pushButton.Refresh(
            {.IsLock = !NotificationController::IsPushEnable(), .OnClick = {this, &Self::OnClickPushNoti}});

        // One row per entry button, with the condition under which this edition offers it. The
        // group button needs two: the game circle must be open and the audit flag must be off. A
        // new entry needs only a widget and a row here.
        const struct {
            ButtonView& button;
            bool isOffered;
            Action<> action;
        } entries[] = {
            {supportButton, true, {this, &Self::OnClickSupport}},
            {redeemButton, true, {this, &Self::OnClickRedeem}},
            {clearCacheButton, true, CacheHelper::ClearGameCache},
            {gameCircleButton, Edition::IsOpenGameCircle,
             [] { Toast::Show(LocalizationManager::GetText("setting_game_circle_unavailable")); }},
            {wxGroupButton, Edition::IsOpenGameCircle && !Edition::IsQRCircleAudit,
             [] { Toast::Show(LocalizationManager::GetText("setting_group_unavailable")); }},
            {logoutButton, Edition::IsOpenGameQuit, [] { SystemPopup::YesNoWait("popup_system_logout").Detach(); }},
            {deleteAccountButton, Edition::IsOpenDelAccount,
             [] { SystemPopup::YesNoWait("delete_account_title", "delete_account_description").Detach(); }},
        };
        for (const auto& [button, isOffered, action] : entries) button.RefreshIf(isOffered, {.OnClick = action});

        languageNames.Only(static_cast<int>(ESupportedLanguage::ZH_CN));  // The only one that this edition has.
        userIdText.Set("{0}", OutGameClient::Role().id);
        versionText.SetText(SettingController::VersionStr());
    }

    void OnOpen(const Param&) override { gameCircle.InitButton(); }
    void OnBeforeShow() override { gameCircle.ShowButton(); }
    void OnAfterHide() override { gameCircle.HideButton(true); }

    // Asks for the consent once the settings are on screen. The check runs at each showing, so the
    // request comes back until the player has agreed. The task is detached because this hook
    // returns nothing that could be awaited.
    void OnAfterShow() override {
        if (!HasAgreedToPolicies()) Open(PrivacyAggreeParam{}).Detach();
    }

    // Redraw() reads the kept value again, so the switch shows what SettingController holds after
    // the call, not merely what was tapped.
    void OnClickMuteBGM() {
        SettingController::TempMuteBGM(!SettingController::Kept().IsMuteBGM.Get());
        Redraw();
    }

    void OnClickMuteSound() {
        SettingController::TempMuteSound(!SettingController::Kept().IsMuteSound.Get());
        Redraw();
    }

    // The flag means that vibration is off: a tap on an unlocked switch turns false into true, and
    // the redraw then locks it.
    void OnClickIgnoreVibe() {
        PlayerVariable<bool>& isOff = SettingController::Kept().IsIgnoreVibe;
        isOff.Set(!isOff.Get());
        Redraw();
    }

    // The redraw has to wait for SetPushEnable(), as OnRefresh() asks the controller for the
    // state. If the call changes nothing, the switch stays as it was.
    Task<> OnClickPushNoti() {
        co_await NotificationController::SetPushEnable(!NotificationController::IsPushEnable());
        Redraw();
    }

    void OnClickCopyUserId() {
        Service<Device>().SetClipboard(std::to_string(OutGameClient::Role().id));
        Toast::Show(LocalizationManager::GetText("popup_profile_copy_userid"));
    }

    Task<> OnClickLanguage() { return Open<LanguagePopup>(); }
    Task<> OnClickSupport() { return Open(WXOfficialQrParam{}); }
    Task<> OnClickRedeem() { return redeemPopup.ShowAndWait(); }
    Task<> OnClickTeams() { return Open(PricyParam{PolicyType::UserPolicy}); }
    Task<> OnClickPrivacy() { return Open(PricyParam{PolicyType::PrivacyPolicy}); }
};
REGISTER_SCREEN(SettingPopup);

// With the agreement recorded, OnAfterShow() doesn't open the privacy popup on top of the example.
SCREEN_EXAMPLE(SettingPopup, Agreed) {
    OutGameClient::Role().customData[std::string(Constants::privacy_agreement_key)] = Constants::privacy_agree_ok;
    return {};
}
