/*
 * Shows the player's own profile, changes the nickname, reports another player and reveals granted
 * avatars. ProfilePopup is the hub for the player's own data: it opens the nickname and the avatar
 * popup, waits for them, and redraws from the role afterwards. The nickname and report popups send
 * a request and close only when it succeeds. The reveal popup sends nothing; it fills its cells
 * one after another and blocks going back until it is done.
 */
#include "Screens/Social/ProfilePopups.h"

#include "Data/Split.h"
#include "Data/Tables/Battle.h"
#include "Engine/Device.h"
#include "Engine/Ui/TextInput.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/AccountParams.h"
#include "OutGame/Controller/Report.h"
#include "OutGame/Controller/User.h"
#include "OutGame/OutGameClient.h"
#include "Platform/MiniGameButtons.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/Grow.h"
#include "Screens/Common/LobbyProfileView.h"
#include "Screens/Social/ProfileChangePopup.h"

static void ShowToast(std::string_view key) { Toast::Show(LocalizationManager::GetText(key)); }

// ---- the player's records on a difficulty ---------------------------------------------------------------------------

struct WaveGroupParam {
    // Marks a slot without a record. As the default it makes an unset param draw the empty panel.
    static constexpr int Empty = -1;
    int WaveGroup = Empty;
};

class WaveGroupView final : public View<WaveGroupParam> {
    WIDGET(Label, groupText);
    WIDGET(Label, clearCount);
    WIDGET(Label, bestWaveText);
    WIDGET(Label, bestScoreText);
    WIDGET(Node, objScore);
    WIDGET(Node, objEmpty);

    void OnRefresh(const Param& param) override {
        bool empty = param.WaveGroup == Param::Empty;
        objEmpty.Show(empty);
        objScore.Show(!empty);
        // The labels keep their old texts, but objScore is hidden by now.
        if (empty) return;
        GDWaveGroupItem record = OutGameClient::Role().GetOrNewWaveGroup(param.WaveGroup);
        groupText.Say(fmt::format("lobby_road_{}", param.WaveGroup));
        clearCount.Set("{0}", record.clearCount);
        bestWaveText.Set("{0}", record.bestWave);
        bestScoreText.Set("{0}", record.bestScore);
    }
};
REGISTER_SCREEN(WaveGroupView);

SCREEN_EXAMPLE(WaveGroupView, Played) { return {1}; }
SCREEN_EXAMPLE(WaveGroupView, Empty) { return {}; }

// ---- the local player's profile -------------------------------------------------------------------------------------

class ProfilePopup final : public Popup<ProfilePopupParam> {
    WIDGET(LobbyProfileView, lobbyProfileView);
    WIDGET(Label, userIdText);
    WIDGETS(WaveGroupView, waveGroupViews, 2);
    WIDGETS(Node, listToHideFromRankPage, 2);
    WIDGET(WXAuthComp, authButton);
    OPERATION(OnClickCopyUserId);
    OPERATION(OnClickNickNameChange);
    OPERATION(OnClickProfileChange);

    void OnShow() override { ShowWXAuthButton(); }
    void OnAfterHide() override { authButton.HideButton(); }
    void OnOpen(const Param& param) override {
        // The button is set up only for the lobby's profile, under the same condition as in
        // ShowWXAuthButton().
        if (!param.isOpenFromRankPage) authButton.InitButton();
    }

    void OnRefresh(const Param& param) override {
        for (Node& part : listToHideFromRankPage) part.Show(!param.isOpenFromRankPage);
        lobbyProfileView.Refresh();
        userIdText.SetText(OutGameClient::UserId());
        std::vector<int> groups;
        for (const GDWaveGroupItem& record : OutGameClient::Role().waveGroupList) groups.push_back(record.waveGroup);
        std::ranges::sort(groups);
        // Fits the sorted groups to the two views: {3, 1} becomes 1 and 3, a single {1} becomes 1
        // and Empty, and of three groups the highest is cut off.
        groups.resize(waveGroupViews.size(), WaveGroupParam::Empty);
        waveGroupViews.Fill(groups, [](int group) { return WaveGroupParam{group}; });
    }

    void ShowWXAuthButton() {
        if (!Data.isOpenFromRankPage) authButton.ShowButton();
    }

    void OnClickCopyUserId() {
        Service<Device>().SetClipboard(OutGameClient::UserId());
        ShowToast("popup_profile_copy_userid");
    }

    // The button is out of the way while the nickname popup is open, and returns afterwards unless
    // the profile came from the rank page. The redraw picks up a changed name.
    Task<> OnClickNickNameChange() {
        authButton.HideButton();
        co_await showing.During(Open(NickNameParam{}));
        ShowWXAuthButton();
        Redraw();
    }

    Task<> OnClickProfileChange() {
        // The lists are built at each click, so avatars gained since the last visit are sorted
        // among the owned ones.
        co_await showing.During(Open(ProfileChangeParam::For(OutGameClient::Role())));
        ShowWXAuthButton();
        Redraw();
    }
};
REGISTER_SCREEN(ProfilePopup);

// ---- the nickname ---------------------------------------------------------------------------------------------------

class NickNamePopup final : public Popup<NickNameParam> {
    WIDGET(TopGoodsView, topGoodsView);
    WIDGET(ProfileView, profileView);
    WIDGET(Label, descText);
    WIDGET(Label, priceText);
    WIDGET(TextInput, nickNameInput);
    WIDGET(Label, nickNameText);  // Mirrors the input on the name plate.
    WIDGET(Node, noNameObj);
    WIDGET(ButtonView, paidButton);
    OPERATION(OnChangeInputText);
    OPERATION(OnSubmit);

    static int64_t RenameCount() { return OutGameClient::Role().GetStatistics("paid_rename"); }
    // The price depends on the paid_rename statistic: nothing while it is 0, then a value from the
    // cost table looked up by that count. Saturate brings the 64-bit count into the range of an
    // int.
    static int Cost() {
        if (RenameCount() == 0) return 0;
        return EntryOrLast(Table::CostConfig::Get().ChangeNickNameCostNew, Saturate<int>(RenameCount()));
    }

    void OnShow() override {
        nickNameInput.SetText("");
        nickNameInput.Focus();
    }

    void OnRefresh(const Param&) override {
        const auto& rules = Table::NicknameConfig::Get();
        descText.Say("popup_nickname_description", rules.MinLength, rules.MaxLength);
        profileView.Refresh(LookOf(GDSimpleRole{.profileId = OutGameClient::Role().currentProfileId}));
        int cost = Cost();
        if (cost > 0)
            priceText.Set("{0}", cost);
        else
            priceText.Say("title_free");
        // The diamond balance appears only once renaming costs something by count, so a free first
        // rename does not show it.
        topGoodsView.RefreshIf(RenameCount() != 0, {{ItemType::Diamond}});
        // Having exactly the price is enough: at a cost of 100, 99 diamonds lock the button and
        // 100 do not. A free rename shows neither icon nor number.
        paidButton.Refresh({.IsLock = OutGameClient::Diamond() < cost,
                            .IconSpritePath = cost > 0 ? GoodsParam{ItemType::Diamond}.IconPath() : "",
                            .CountText = cost > 0 ? Format("{0}", cost) : "",
                            .OnClick = {this, &NickNamePopup::OnClick}});
    }

    void OnChangeInputText(std::string text) {
        // The text is tested before the next line moves it away.
        noNameObj.Show(text.empty());
        nickNameText.SetText(std::move(text));
    }

    void OnSubmit() {  // Enter may only end the typing, so it pays no diamonds.
        // Goes through the button, so that Enter takes the same path as a tap, including the
        // checks in OnClick().
        if (Cost() == 0) paidButton.node.Get<Button>()->Click();
    }

    // The server checks the length and the characters.
    Task<> OnClick() {
        nickNameInput.Focus();  // The player may correct a refused name at once.
        // The trimmed name is what gets compared and sent, so a name of spaces alone counts as
        // empty.
        std::string name(Trim(nickNameInput.Text()));
        // The balance and the price are read again at the click, since either may have changed
        // since the last refresh.
        if (OutGameClient::Diamond() < Cost()) co_return ShowToast("popup_nickname_toast_diamond");
        if (name.empty()) co_return ShowToast("popup_nickname_toast_empty");
        if (name == OutGameClient::Role().userInfo.name) co_return ShowToast("popup_nickname_toast_same");
        // Remembers this showing, so that a late answer does not close a popup that was opened
        // again during the wait.
        Token asked = showing.Token();
        // A refused name leaves the popup open with the text still in the input.
        if (!co_await Controller::User::SetNickName(name)) co_return;
        EventManager::emit(GlobalSignal::Event_RefreshAvatar);  // Avatars show the name.
        if (!asked.Ended()) Hide();
    }
};
REGISTER_SCREEN(NickNamePopup);

SCREEN_EXAMPLE(NickNamePopup, Free) { return {}; }
SCREEN_EXAMPLE(NickNamePopup, Paid) {
    // Writes to the role itself, so that Cost() takes its price from the table instead of
    // returning 0.
    OutGameClient::Role().statistics["paid_rename"] = 2;
    return {};
}

// ---- reporting a player ---------------------------------------------------------------------------------------------

class ReportPopup final : public Popup<ReportParam> {
    WIDGET(ProfileView, profileView);
    WIDGETS(ButtonView, buttonViews, 4);
    WIDGET(ButtonView, reportButton);
    WIDGET(TextInput, messageInput);

    void OnShow() override { messageInput.SetText(""); }

    void OnRefresh(const Param& param) override {
        using enum EMTipOff;
        // A copy, so that clearing the VIP marks for display leaves the param as it was.
        ProfileParam player = param.Player;
        player.IsVIP = player.IsVVIP = false;
        profileView.Refresh(player);
        // The order of this array assigns the reasons to the four buttons, so it must match their
        // captions in the layout.
        buttonViews.Fill(std::array{chat, nickName, cheat, uncooperative}, [&](EMTipOff reason) {
            return ButtonParam{.IsOn = std::ranges::count(param.eMTipOffs, reason) > 0,
                               .OnClick = {this, &ReportPopup::OnCheck, reason}};
        });
        reportButton.Refresh(
            {.IsLock = param.eMTipOffs.empty(), .OnClick = {this, &ReportPopup::OnClickReport}, .UseColockLock = true});
    }

    void OnCheck(EMTipOff reason) {
        // Toggles a reason: erase returns 0 if it was off, and only then is it added. From
        // {cheat}, tapping chat gives {cheat, chat}, and tapping cheat then leaves {chat}. No
        // reason is listed twice this way.
        Edit([reason](Param& param) {
            if (std::erase(param.eMTipOffs, reason) == 0) param.eMTipOffs.push_back(reason);
        });
    }

    Task<> OnClickReport() {
        if (Data.eMTipOffs.empty()) co_return ShowToast("errorcode_REPORT_EMPTY");
        // If the report fails, the popup stays open with the reasons and the message, so the
        // player can send it again.
        if (!co_await showing.During(Controller::Report::ReportUser(Data.UserId, Data.eMTipOffs, messageInput.Text())))
            co_return;
        ShowToast("toast_report_success");
        Hide();
    }
};
REGISTER_SCREEN(ReportPopup);

ReportParam ReportParam::Example() {
    return {"42",
            LookOf(GDSimpleRole{.name = "会飞的团子", .profileId = 150020, .frameId = 2, .lv = 23}),
            {EMTipOff::cheat}};
}

// ---- granted avatars ------------------------------------------------------------------------------------------------

class RewardProfilePopup final : public Popup<RewardProfileParam> {
    WIDGET(Node, profileGrid);
    WIDGET(Label, titleText);
    WIDGET(Node, resultTouchPanel);
    VALUE(float, showItemdelay, 0.2f);  // Seconds between two cells.
    VALUE(float, delay, 0.2f);          // Seconds from the last cell until the popup can be closed.
    OPERATION(OnClickDone);
    WidgetList<SelectableProfileView> profileViews;
    // Holds the running reveal, so that closing or opening again can end it.
    Scope reveal;

    // The touch panel doubles as the sign that the reveal is over: it is hidden in OnOpen() and
    // shown at the end of PlayItemAnimation().
    bool CanBack() const override { return resultTouchPanel.ActiveSelf(); }
    void OnHide() override { reveal.End(); }

    void OnRefresh(const Param& param) override {
        titleText.SetText(param.TitleText.empty() ? LocalizationManager::GetText("popup_reward_result_title")
                                                  : param.TitleText);
    }

    void OnOpen(const Param& param) override {
        resultTouchPanel.Show(false);
        // PlayItemAnimation() indexes the cells directly, so there must be one for each item
        // before it starts.
        Grow(profileViews, param.RewardedProfileItems.size(), profileGrid);
        profileViews.First(0);
        SoundController::Play("outgame_get_reward", {.Volume = 0.5f});
        // A reveal left from an earlier opening would otherwise go on filling the same cells.
        reveal.End();
        reveal.Start(PlayItemAnimation(param.RewardedProfileItems));
    }

    // Takes the items by value, because the coroutine still reads them after OnOpen() has
    // returned. With the default delays, three items appear at 0, 0.2 and 0.4 seconds and the
    // panel at 0.8; with no items it appears after 0.2.
    Task<> PlayItemAnimation(std::vector<DBProfileItem> items) {
        for (size_t i = 0; i < items.size(); ++i) {
            // An id without a table row gives null, which the cell draws as the placeholder avatar
            // without a name.
            profileViews[i].Refresh(
                {.ProfileTableData = Table::Profile::Get(items[i].TableDataId), .IsRewarded = items[i].IsRewarded});
            co_await Delay(RealSeconds(showItemdelay));
        }
        co_await Delay(RealSeconds(delay));
        resultTouchPanel.Show();
    }

    void OnClickDone() {
        // From here on CanBack() is false, so going back cannot close the popup a second time.
        resultTouchPanel.Show(false);
        Hide();
    }
};
REGISTER_SCREEN(RewardProfilePopup);

RewardProfileParam RewardProfileParam::Example() {
    return {{{.TableDataId = 150020, .IsRewarded = true}, {.TableDataId = 150051, .IsRewarded = true}}};
}
