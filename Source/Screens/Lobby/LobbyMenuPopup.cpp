/*
 * Shows the lobby's menu with the player's profile and leads from it to other screens. Visit hides
 * the menu, waits for the chosen screen to close and then calls ComeBack, which shows the menu
 * again if the battle tab is still shown. The ranking goes the same way behind a curtain, while
 * the shop and the mail leave the menu closed.
 */
#include "Screens/Lobby/LobbyMenuPopup.h"

#include "Framework/Signals.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Activities/VideoPopup.h"
#include "Screens/Common/CurtainPopup.h"
#include "Screens/Common/ProfileView.h"
#include "Screens/Common/ScreenOf.h"
#include "Screens/Lobby/BattleHistoryPopup.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Lobby/MainTabView.h"
#include "Screens/Social/MailPopup.h"
#include "Screens/Social/RankPage.h"
#include "Screens/Social/SettingPopup.h"

class LobbyMenuPopup final : public Popup<LobbyMenuParam> {
    WIDGET(ProfileView, profileView);
    WIDGET(Label, nameLabel);
    WIDGET(Node, settingReddot);
    WIDGET(Node, mailReddot);
    WIDGET(Node, noticeReddot);
    OPERATION(OnClickShop);
    OPERATION(OnClickRanking);
    OPERATION(OnClickWebNotice);
    OPERATION(OnClickSetting);
    OPERATION(OnClickMail);
    OPERATION(OnClickHistory);
    OPERATION(OnClickVideo);

    void OnLoad() override {
        for (auto signal : {GlobalSignal::Event_RefreshAvatar, GlobalSignal::Event_Refresh_Main_Reddot})
            life.Listen(EventManager::Of(signal), {this, &LobbyMenuPopup::Redraw});
    }

    void OnRefresh(const Param&) override {
        ProfileParam profile = ProfileParam::Mine();
        // Takes the name out of the profile: nameLabel draws it, and ProfileView gets an empty
        // one.
        nameLabel.SetText(std::exchange(profile.Nickname, ""));
        profileView.Refresh(profile);
        settingReddot.Show(Controller::Reddot::CanSetting());
        mailReddot.Show(Controller::Reddot::CanMail());
        // This answer has to be awaited, so the dot is set later than the other two.
        showing.Start([this]() -> Task<> { noticeReddot.Show(co_await Controller::Reddot::CanWebNotice()); });
    }

    // The menu makes way for the screen, and comes back when it closes.
    template <class Record>
    Task<> Visit() {
        Hide();
        co_await ScreenOf<Record>().ShowAndWait();
        ComeBack();
    }

    void ComeBack() {
        // Repainted even if the menu stays hidden, as the visited screen may have changed what
        // there is to look at.
        Lobby::RefreshReddot();
        if (Lobby::MainTab() && Lobby::MainTab()->IsShow()) Show();  // The screen may have led to the shop.
    }

    Task<> OnClickSetting() { return Visit<SettingParam>(); }
    Task<> OnClickHistory() { return Visit<BattleHistoryParam>(); }
    Task<> OnClickVideo() { return Visit<VideoParam>(); }
    void OnClickWebNotice() { Log::Info("OnWebNotice not implemented yet"); }

    void OnClickShop() {
        Hide();
        Lobby::MoveToShop();
    }

    Task<> OnClickMail() {
        Hide();
        co_await ScreenOf<MailParam>().ShowAndWait();
        Lobby::RefreshReddot();
    }

    Task<> OnClickRanking() {
        Hide();
        co_await Popups().Get<CurtainPopup>().DoPlay([self = Ref(this)]() -> Task<> {
            // Only launches the visit and returns, so the curtain doesn't wait for as long as the
            // player stays in the ranking. The Ref covers a menu that is gone by then.
            if (self) self->VisitRanking().Detach();
            co_return;
        });
    }

    Task<> VisitRanking() {
        co_await Open(RankParam{});
        Ref curtain(Popups().Get<CurtainPopup>());  // The page closes behind it.
        // Without this wait the menu would come back while the curtain is still up. A destroyed
        // curtain counts as hidden.
        co_await Until([curtain] { return !curtain || !curtain->IsShow(); });
        ComeBack();
    }
};
REGISTER_SCREEN(LobbyMenuPopup);
