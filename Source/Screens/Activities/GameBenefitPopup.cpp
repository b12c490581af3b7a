/*
 * Lists the social quests with their gifts and shows QR codes on two further tabs. Opening the
 * popup reports a visit to the server, and the outcome in `gameCircleAuth` decides whether the
 * rows offer their claim buttons. Each row reads its progress from the player's record and claims
 * through ClaimRow, then has the whole popup redrawn through `OnClick`.
 */
#include "Screens/Activities/GameBenefitPopup.h"

#include "Framework/Signals.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Toast.h"
#include "Framework/Ui/Widgets.h"
#include "OutGame/Controller/Quest.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "Screens/Common/ClaimRow.h"
#include "Screens/Common/Grow.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Social/WXOfficialQrPopup.h"

struct GameBenefitItemParam {
    // Must be set before the row is drawn or clicked, since the view dereferences it without a
    // check.
    const Table::SocialQuest* TableData = nullptr;
    Action<> OnClick;             // Called after a claim.
    bool GameCircleAuth = false;  // The visit has been reported to the server; until then the row has no button.
    static GameBenefitItemParam Example() { return {&Table::SocialQuest::Items().front(), {}, true}; }
};

class GameBenefitItemView final : public View<GameBenefitItemParam> {
    ClaimRow& row = node.GetOrAdd<ClaimRow>();
    OPERATION(OnClickComplete);

    // Worked out from the player's record on each call, so a click acts on the current state and
    // not on the one last drawn.
    ClaimState State() const {
        const GDRole& role = OutGameClient::Role();
        int id = Data.TableData->Id;
        return ClaimStateOf(role.SocialQuestCanReward(id), role.SocialQuestIsRewarded(id));
    }

    void OnRefresh(const Param& param) override {
        const Table::SocialQuest& quest = *param.TableData;
        // Null if the record has no entry for this quest; the row then shows a count of 0.
        const GDSocialQuest* progress = OutGameClient::Role().GetSocialQuest(quest.Id);
        row.Draw({.title = Format(LocalizationManager::GetText(quest.Name), quest.NeedPoint),
                  .reward = quest.Reward_1.GetFixedReward(),
                  .count = progress ? progress->count : 0,
                  .target = quest.NeedPoint,
                  .state = State()});
        // Comes after Draw(), so that it overrides the state chosen there, even for a gift that
        // could be claimed.
        if (!param.GameCircleAuth) row.anim.Play("Undone");
    }

    Task<> OnClickComplete() {
        return ClaimRow::Claim(
            State(),
            {.request = [this] { return Request(); }, .celebrate = [this] { Celebrate(); }, .redraw = Data.OnClick});
    }

    Task<bool> Request() {
        co_return co_await showing.During(Controller::Quest::SocialQuestReward(Data.TableData->Id));
    }

    void Celebrate() {
        row.Celebrate(Data.TableData->Reward_1.GetFixedReward());
        Lobby::Refresh();  // The flight doesn't update the counter.
    }
};
REGISTER_SCREEN(GameBenefitItemView);

class GameBenefitPopup final : public Popup<GameBenefitParam> {
    // The order must match the tabs of the strip, because OnClickTab() compares their index with
    // these values.
    enum Tab { GameCircle, PublicAccount, Group };

    WIDGET(TabStrip, tabRootObj);  // It also switches the pages.
    WIDGET(ButtonView, gameCircleButton);
    WIDGET(Node, questRoot);
    WIDGET(Image, wxPublicQRCode);
    WIDGET(Image, wxGroupQRCode);
    WIDGET(Node, wxGroupQRCodeErr);
    OPERATION(OnClickTab);
    WidgetList<GameBenefitItemView> gameBenefitItemViews;
    bool gameCircleAuth = false;

    void OnOpen(const Param&) override {
        auto report = [this] { showing.Start(ReportVisit()); };
        report();
        // At midnight too, because the daily gifts need a visit on the same day.
        showing.Listen(EventManager::Of(GlobalSignal::Event_Data_Refresh), report);
        // Treats the initially selected tab like a click, so that its QR code is loaded as well.
        OnClickTab(tabRootObj.Index());
    }

    void OnRefresh(const Param&) override {
        tabRootObj.node.Show(!PlatformController::IsQRwelfareAudit);
        gameCircleButton.Refresh(
            {.OnClick = [] { Toast::Show(LocalizationManager::GetText("setting_game_circle_unavailable")); }});
        const auto& quests = Table::SocialQuest::Items();
        // There must be a row for each quest before Fill() hands out the data. The rows receive
        // `gameCircleAuth` as a copy, so a change reaches them only through another Redraw().
        Grow(gameBenefitItemViews, quests.size(), questRoot);
        gameBenefitItemViews.Fill(quests, [this](const Table::SocialQuest& quest) {
            return GameBenefitItemParam{&quest, {this, &GameBenefitPopup::Redraw}, gameCircleAuth};
        });
    }

    void OnClickTab(int index) {
        Redraw();
        if (index == PublicAccount) showing.Start(ShowOfficialQrCode(wxPublicQRCode, "social_des_9"));
        if (index == Group) showing.Start(ShowGroupQrCode());
    }

    // Without a lobby page nothing is reported and the flag keeps its value. A failed report
    // clears it, so a failure at midnight takes the buttons away again even if the report on
    // opening had succeeded.
    Task<> ReportVisit() {
        if (!Lobby::Page()) co_return;
        try {
            co_await Lobby::PushWXGameClubData();
            gameCircleAuth = true;
        } catch (const std::runtime_error& error) {
            Log::Info("{}", error.what());
            gameCircleAuth = false;
        }
        // Needed after success and failure alike, since the rows still show the previous flag.
        Redraw();
    }

    Task<> ShowGroupQrCode() {
        std::shared_ptr<Picture> picture;
        try {
            picture = co_await LoadGroupQrCode();
            // No picture and no exception leaves the page as it is. After an exception `picture`
            // is still null, so the code below hides the image and shows the error node instead.
            if (!picture) co_return;
        } catch (const std::runtime_error& error) {
            Log::Info("GetWechatGroupQrCode fail:{}", error.what());
        }
        wxGroupQRCode.picture = picture;
        wxGroupQRCode.Show(picture != nullptr);
        wxGroupQRCodeErr.Show(!picture);
    }
};
REGISTER_SCREEN(GameBenefitPopup);
